#include "platform/ui/text_view.h"

#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QKeyEvent>
#include <QMimeData>
#include <QSignalBlocker>
#include <QTextEdit>
#include <algorithm>

namespace platform {

namespace {

class TextWidget : public QTextEdit {
public:
    std::function<std::string(const std::string&)> rule;
    int maximumLength = 0; // 0: none
    bool singleLine = false;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        const bool is_line_end = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (singleLine && is_line_end) {
            event->ignore();
            return;
        }
        const QString text = event->text();
        const bool types = !text.isEmpty() && text[0].isPrint() &&
                           !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        if (types && !isReadOnly())
            insertPlainText(allowed(text));
        else if (!is_line_end || isReadOnly() || !allowed("\n").isEmpty())
            QTextEdit::keyPressEvent(event);
    }

    void inputMethodEvent(QInputMethodEvent* event) override
    {
        QInputMethodEvent changed(event->preeditString(), event->attributes());
        changed.setCommitString(allowed(event->commitString()), event->replacementStart(), event->replacementLength());
        QTextEdit::inputMethodEvent(&changed);
    }

    void insertFromMimeData(const QMimeData* source) override
    {
        if (acceptRichText() && !rule && !maximumLength)
            QTextEdit::insertFromMimeData(source);
        else
            insertPlainText(allowed(source->text()));
    }

private:
    // What may be inserted of a text.
    QString allowed(QString text) const
    {
        if (singleLine)
            text.replace('\n', ' ');
        if (rule)
            text = QString::fromStdString(rule(text.toStdString()));
        if (maximumLength) {
            const int present = document()->characterCount() - 1 - int(textCursor().selectedText().size());
            text.truncate(std::max(0, maximumLength - present));
            if (!text.isEmpty() && text.back().isHighSurrogate())
                text.chop(1); // no half characters
        }
        return text;
    }
};

std::unique_ptr<Peer> makePeer(const TextView::Options& options)
{
    auto widget = std::make_unique<TextWidget>();
    widget->setReadOnly(options.readOnly);
    widget->setAcceptRichText(options.rich);
    widget->singleLine = options.singleLine;
    widget->setTabChangesFocus(true);
    widget->setFrameShape(options.bordered ? QFrame::StyledPanel : QFrame::NoFrame);
    const auto policy = [&](bool shown) {
        return shown && !options.singleLine ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    };
    widget->setHorizontalScrollBarPolicy(policy(options.horizontalScroller));
    widget->setVerticalScrollBarPolicy(policy(options.verticalScroller));
    const bool wraps = !options.singleLine && !options.horizontalScroller;
    widget->setLineWrapMode(wraps ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
    auto peer = nativePeer(std::move(widget));
    peer->focusOnClick = true;
    return peer;
}

TextWidget& textOf(const TextView& view)
{
    return static_cast<TextWidget&>(widgetOf(view));
}

} // namespace

TextView::TextView(const Rect& frame, const Options& options) : Control(frame, makePeer(options))
{
    QObject::connect(&textOf(*this), &QTextEdit::textChanged, &textOf(*this), [this] { didChangeText(); });
}

std::string TextView::text() const
{
    return textOf(*this).toPlainText().toStdString();
}

void TextView::setText(const std::string& text)
{
    const QSignalBlocker silent(&textOf(*this));
    QString shown = QString::fromStdString(text);
    if (textOf(*this).singleLine)
        shown.replace('\n', ' ');
    textOf(*this).setPlainText(shown);
}

void TextView::setAlignment(Alignment alignment)
{
    QTextOption option = textOf(*this).document()->defaultTextOption();
    option.setAlignment(alignment == Alignment::Left    ? Qt::AlignLeft
                        : alignment == Alignment::Right ? Qt::AlignRight
                                                        : Qt::AlignHCenter);
    textOf(*this).document()->setDefaultTextOption(option);
}

void TextView::setMaximumLength(int characters)
{
    textOf(*this).maximumLength = characters;
}

void TextView::setInputRule(std::function<std::string(const std::string&)> rule)
{
    textOf(*this).rule = std::move(rule);
}

bool TextView::performKeyEquivalent(const Event& event)
{
    return window() && window()->firstResponder() == this && performEditingKey(*this, event);
}

bool TextView::resignFirstResponder()
{
    didEndEditing();
    return true;
}

bool TextView::isEditable() const
{
    return !textOf(*this).isReadOnly();
}

bool TextView::isRichText() const
{
    return textOf(*this).acceptRichText();
}

int TextView::selectionStart() const
{
    return textOf(*this).textCursor().selectionStart();
}

int TextView::selectionLength() const
{
    const QTextCursor cursor = textOf(*this).textCursor();
    return cursor.selectionEnd() - cursor.selectionStart();
}

void TextView::select(int start, int length)
{
    const int end = textOf(*this).document()->characterCount() - 1;
    QTextCursor cursor = textOf(*this).textCursor();
    const int from = std::clamp(start, 0, end);
    cursor.setPosition(from);
    cursor.setPosition(from + std::clamp(length, 0, end - from), QTextCursor::KeepAnchor);
    textOf(*this).setTextCursor(cursor);
}

void TextView::selectAll()
{
    textOf(*this).selectAll();
}

void TextView::cut()
{
    textOf(*this).cut();
}

void TextView::copy()
{
    textOf(*this).copy();
}

void TextView::paste()
{
    textOf(*this).paste();
}

void TextView::undo()
{
    textOf(*this).undo();
}

void TextView::redo()
{
    textOf(*this).redo();
}

} // namespace platform
