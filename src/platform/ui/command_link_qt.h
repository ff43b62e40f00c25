#pragma once

// For this folder only.

#include <QPushButton>

namespace platform {

// A wide button with an arrow, a title and below it a note that says what will happen.
class CommandLinkWidget : public QPushButton {
public:
    void setNote(const QString& note);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    struct Measures;
    QFont titleFont() const;

    QString m_note;
};

} // namespace platform
