/*
 * Puts a QTextEdit behind TextView and holds what the user enters to the options. Typed and
 * composed text, and pasted text that comes in plain, passes through allowed(), while setText by
 * the program goes round it. Links are not stored: linksIn finds them anew in a block's text, both
 * to colour them and to tell what was clicked. Changes and clicks go back to the view's virtual
 * methods, and Ctrl keys come in through performEditingKey, which the text field uses too.
 */
#include "platform/ui/text_view.h"

#include "platform/ui/text_field_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QAbstractTextDocumentLayout>
#include <QKeyEvent>
#include <QMimeData>
#include <QRegularExpression>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QSyntaxHighlighter>
#include <QTextBlock>
#include <QTextEdit>
#include <algorithm>

namespace platform {

namespace {

// The place counts QString's UTF-16 units from the start of the searched text. The address can be
// longer than length, because a scheme may have been put before it.
struct FoundLink {
    int start;
    int length;
    QString address;
};

// The pattern first takes closing marks along and then gives them back until the last character is
// none of them, so of an address followed by "!)." none of the three marks becomes part of the
// link.
std::vector<FoundLink> linksIn(const QString& text)
{
    // What stands behind an address ends the sentence, not the address.
    static const QRegularExpression pattern(R"(\b(?:(?:https?|ftp)://|(www\.))[^\s<>"]*[^\s<>"'.,;:!?)\]])"
                                            R"(|\b([\w.+-]+@[\w-]+(?:\.[\w-]+)+))",
        QRegularExpression::UseUnicodePropertiesOption);
    std::vector<FoundLink> links;
    for (auto matches = pattern.globalMatch(text); matches.hasNext();) {
        const QRegularExpressionMatch match = matches.next();
        const char* const scheme = match.hasCaptured(1) ? "http://" : match.hasCaptured(2) ? "mailto:" : "";
        links.push_back({int(match.capturedStart()), int(match.capturedLength()), scheme + match.captured()});
    }
    return links;
}

// Shows the links without changing the text, so there is nothing to undo.
class LinkMarker : public QSyntaxHighlighter {
public:
    explicit LinkMarker(QTextEdit& text) : QSyntaxHighlighter(text.document()), m_text(text) {}

protected:
    void highlightBlock(const QString& text) override
    {
        QTextCharFormat format;
        // The colour is fixed when a block is highlighted, which is why changeEvent highlights
        // again when the palette changes.
        format.setForeground(m_text.palette().link());
        format.setFontUnderline(true);
        for (const FoundLink& link : linksIn(text))
            setFormat(link.start, link.length, format);
    }

private:
    QTextEdit& m_text;
};

class TextWidget : public QTextEdit {
public:
    std::function<std::string(const std::string&)> rule;
    // Called without a check for an empty function, so it must be set before a link can be
    // clicked; the constructor of TextView does that.
    std::function<void(const std::string&)> clickedLink;
    int maximumLength = 0; // 0: none
    bool singleLine = false;
    LetterCase letterCase = LetterCase::AsTyped;

    void findLinks()
    {
        m_links = new LinkMarker(*this); // goes with the document
        // Without tracking, moves arrive only while a button is held, and the cursor would not
        // change over a link.
        viewport()->setMouseTracking(true);
    }

protected:
    void mousePressEvent(QMouseEvent* event) override
    {
        // Other buttons store an empty string, which mouseReleaseEvent takes as no link.
        m_pressed_link = event->button() == Qt::LeftButton ? linkAt(event->position()) : QString();
        QTextEdit::mousePressEvent(event);
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        QTextEdit::mouseMoveEvent(event);
        if (m_links)
            viewport()->setCursor(linkAt(event->position()).isEmpty() ? Qt::IBeamCursor : Qt::PointingHandCursor);
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        QTextEdit::mouseReleaseEvent(event);
        const QString pressed = std::exchange(m_pressed_link, QString());
        // A click needs the same address at press and release and no selected text, so dragging
        // over a link to copy it does not open it. QTextEdit has handled the release by now, so
        // the selection is up to date.
        if (!pressed.isEmpty() && pressed == linkAt(event->position()) && !textCursor().hasSelection())
            clickedLink(pressed.toStdString());
    }

    void changeEvent(QEvent* event) override
    {
        QTextEdit::changeEvent(event);
        if (event->type() == QEvent::PaletteChange && m_links)
            m_links->rehighlight();
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool is_line_end = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (singleLine && is_line_end) {
            // An ignored key goes on to the parent widget, which can use Return for something
            // else.
            event->ignore();
            return;
        }
        const QString text = event->text();
        // Backspace and the like carry a text that is not printable, and shortcuts have a
        // modifier; both are left to QTextEdit.
        const bool types = !text.isEmpty() && text[0].isPrint() &&
                           !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        if (types && !isReadOnly())
            insertPlainText(allowed(text));
        else if (!is_line_end || isReadOnly() || !allowed("\n").isEmpty())
            QTextEdit::keyPressEvent(event);
    }

    void inputMethodEvent(QInputMethodEvent* event) override
    {
        // Text still being composed is shown as it is, since it is not in the document yet. What
        // gets committed has to pass allowed().
        QInputMethodEvent changed(event->preeditString(), event->attributes());
        changed.setCommitString(allowed(event->commitString()), event->replacementStart(), event->replacementLength());
        QTextEdit::inputMethodEvent(&changed);
    }

    void insertFromMimeData(const QMimeData* source) override
    {
        // A rule, a maximum and a letter case work on bare characters, so with one of them even a
        // rich view takes the plain text.
        if (acceptRichText() && !rule && !maximumLength && letterCase == LetterCase::AsTyped)
            QTextEdit::insertFromMimeData(source);
        else
            insertPlainText(allowed(source->text()));
    }

    void dropEvent(QDropEvent* event) override
    {
        // The view becomes first responder before the text arrives. QTextEdit then hands the drop
        // to insertFromMimeData.
        beginEditing(*this);
        QTextEdit::dropEvent(event);
    }

private:
    QString linkAt(QPointF point) const
    {
        if (!m_links)
            return {};
        // The mouse gives a point in the viewport, the layout wants one in the document. Beside
        // the text the hit is -1, which finds no block and so no link. In a block at 10, a link
        // with start 4 and length 6 covers positions 14 to 19.
        const QPointF scrolled(horizontalScrollBar()->value(), verticalScrollBar()->value());
        const int position = document()->documentLayout()->hitTest(point + scrolled, Qt::ExactHit);
        const QTextBlock block = document()->findBlock(position);
        for (const FoundLink& link : linksIn(block.text()))
            if (const int start = block.position() + link.start; position >= start && position < start + link.length)
                return link.address;
        return {};
    }

    // What may be inserted of a text.
    QString allowed(QString text) const
    {
        // The order matters: the rule sees the text in its final case, and the length is cut last
        // because the steps before can lengthen the text, as upper case makes "SS" of "ß".
        if (singleLine)
            text.replace('\n', ' ');
        if (letterCase != LetterCase::AsTyped)
            text = letterCase == LetterCase::Lower ? text.toLower() : text.toUpper();
        if (rule)
            text = QString::fromStdString(rule(text.toStdString()));
        if (maximumLength) {
            // characterCount includes a closing separator, and selected text is about to be
            // replaced. With 8 characters, 2 of them selected, present is 9 - 1 - 2 = 6, so a
            // maximum of 10 leaves room for 4. Present can exceed the maximum, as setText is not
            // limited; then the room is 0.
            const int present = document()->characterCount() - 1 - int(textCursor().selectedText().size());
            text.truncate(std::max(0, maximumLength - present));
            if (!text.isEmpty() && text.back().isHighSurrogate())
                text.chop(1); // no half characters
        }
        return text;
    }

    LinkMarker* m_links = nullptr;
    QString m_pressed_link;
};

std::unique_ptr<Peer> makePeer(const TextView::Options& options)
{
    auto widget = std::make_unique<TextWidget>();
    widget->setReadOnly(options.readOnly);
    widget->setAcceptRichText(options.rich);
    widget->singleLine = options.singleLine;
    widget->letterCase = options.letterCase;
    if (options.findsLinks)
        widget->findLinks();
    widget->setTabChangesFocus(true);
    widget->setFrameShape(options.bordered ? QFrame::StyledPanel : QFrame::NoFrame);
    const auto policy = [&](bool shown) {
        // A single line gets no scrollers whatever the options say; verticalScroller is true by
        // default.
        return shown && !options.singleLine ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    };
    widget->setHorizontalScrollBarPolicy(policy(options.horizontalScroller));
    widget->setVerticalScrollBarPolicy(policy(options.verticalScroller));
    // Lines that wrap at the widget's width would leave a horizontal scroller nothing to do.
    const bool wraps = !options.singleLine && !options.horizontalScroller;
    widget->setLineWrapMode(wraps ? QTextEdit::WidgetWidth : QTextEdit::NoWrap);
    auto peer = nativePeer(std::move(widget));
    peer->focusOnClick = true;
    return peer;
}

// The cast holds because the constructor of TextView gives each view a peer from makePeer.
TextWidget& textOf(const TextView& view)
{
    return static_cast<TextWidget&>(widgetOf(view));
}

} // namespace

TextView::TextView(const Rect& frame, const Options& options) : Control(frame, makePeer(options))
{
    QObject::connect(&textOf(*this), &QTextEdit::textChanged, &textOf(*this), [this] { didChangeText(); });
    textOf(*this).clickedLink = [this](const std::string& address) { didClickLink(address); };
}

std::string TextView::text() const
{
    return textOf(*this).toPlainText().toStdString();
}

void TextView::setText(const std::string& text)
{
    // Keeps didChangeText for changes by the user. The document is not silenced, so links in the
    // new text are still marked.
    const QSignalBlocker silent(&textOf(*this));
    QString shown = QString::fromStdString(text);
    if (textOf(*this).singleLine)
        shown.replace('\n', ' ');
    textOf(*this).setPlainText(shown);
}

void TextView::setAlignment(Alignment alignment)
{
    // Changes the default for the whole document; QTextEdit::setAlignment would reach just the
    // paragraphs at the caret or in the selection.
    QTextOption option = textOf(*this).document()->defaultTextOption();
    option.setAlignment(alignment == Alignment::Left    ? Qt::AlignLeft
                        : alignment == Alignment::Right ? Qt::AlignRight
                                                        : Qt::AlignHCenter);
    textOf(*this).document()->setDefaultTextOption(option);
}

// Holds for later input and does not shorten what is there. 0 takes the limit away.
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
    // Ctrl+C must not copy from this view while another one is first responder.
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
    // The closing separator is not a place to select. With 5 characters end is 5, so select(3, 10)
    // puts the anchor at 3 and the caret at 5; the first setPosition moves both, the second only
    // the caret.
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
    // Comes back through insertFromMimeData, so the limits hold here as well.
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
