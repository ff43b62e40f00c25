/*
 * Draws a Picture through Qt's icon engine interface, rendering it afresh for each size and mode
 * that is asked for instead of scaling one stored pixmap.
 */
#include "platform/graphics/picture_qt.h"
#include "platform/ui/picture_icon_qt.h"

#include <QIconEngine>
#include <QPainter>
#include <QPixmap>

namespace platform {

namespace {

class PictureEngine : public QIconEngine {
public:
    PictureEngine(const Picture& picture, const Picture& selected) : m_picture(picture), m_selected(selected) {}

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const QPixmap shown = pixmap(rect.size(), mode, state);
        painter->drawPixmap(rect.center() - shown.rect().center(), shown);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override
    {
        const Picture& picture = mode == QIcon::Selected && !m_selected.isEmpty() ? m_selected : m_picture;
        const QSizeF own(picture.size().width, picture.size().height);
        // Keeps the proportions, so the pixmap can be smaller than asked for: a picture of 32 by
        // 16 in a square of 24 becomes 24 by 12, and paint() centres it.
        const QSize fitting = own.scaled(size, Qt::KeepAspectRatio).toSize();
        return QPixmap::fromImage(toImage(mode == QIcon::Disabled ? picture.greyed() : picture, fitting));
    }

    QIconEngine* clone() const override { return new PictureEngine(m_picture, m_selected); }

private:
    Picture m_picture;
    Picture m_selected;
};

} // namespace

QIcon iconOf(const Picture& picture, const Picture& selected)
{
    // Without a picture the icon is null, too, rather than one that draws nothing. QIcon owns the
    // engine it is given.
    return picture.isEmpty() ? QIcon() : QIcon(new PictureEngine(picture, selected));
}

} // namespace platform
