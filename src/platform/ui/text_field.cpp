/*
 * Puts a QLineEdit behind TextField and lets a FieldEditor, which the window's delegate may
 * supply, carry out the editing commands. The editor's m_field is the shared state:
 * becomeFirstResponder sets it, resignFirstResponder clears it, and without it the editor's
 * commands do nothing. Keys, menu, middle button and drops arrive in LineEdit, which asks the
 * editor's willPaste before foreign text comes in and makes one line of it. Changes by the user go
 * back to the field as didChangeText.
 */
#include "platform/ui/text_field.h"

#include "platform/ui/keyboard.h"
#include "platform/ui/text_field_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QAction>
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>
#include <QRegularExpression>
#include <QValidator>
#include <algorithm>

namespace platform {

namespace {

// A refused text is Invalid, not Intermediate, so QLineEdit drops the change at once. The function
// must therefore accept unfinished input too: one that demands three characters would refuse the
// first one typed.
class Filter : public QValidator {
public:
    Filter(QObject* parent, std::function<bool(const std::string&)> accepts)
        : QValidator(parent), m_accepts(std::move(accepts))
    {
    }

    State validate(QString& text, int&) const override { return m_accepts(text.toStdString()) ? Acceptable : Invalid; }

private:
    std::function<bool(const std::string&)> m_accepts;
};

// Who copies a line often takes its end along, which must not get into a name.
QString oneLine(QString text)
{
    // The end is removed first, so that "name\r\n" becomes "name" without a trailing space. In the
    // second pattern \r\n stands before the single characters, which makes "a\r\nb" into "a b"
    // with one space, not two.
    static const QRegularExpression end_of_text("[\\n\\r\\x{2028}\\x{2029}]+$"),
        end_of_line("\\r\\n|[\\n\\r\\x{2028}\\x{2029}]");
    return text.remove(end_of_text).replace(end_of_line, " ");
}

std::unique_ptr<Peer> makePeer(bool password)
{
    auto edit = std::make_unique<LineEdit>();
    edit->setEchoMode(password ? QLineEdit::Password : QLineEdit::Normal);
    auto peer = nativePeer(std::move(edit));
    peer->focusOnClick = true;
    return peer;
}

} // namespace

void LineEdit::pasteLine(QClipboard::Mode from)
{
    const QString text = QGuiApplication::clipboard()->text(from);
    const QString line = oneLine(text);
    if (line.isEmpty()) // a picture leaves the selected text alone
        return;
    // paste() reads the clipboard again by itself, so it will do just when oneLine changed
    // nothing. The selection of the middle button has to go through insert.
    if (from == QClipboard::Clipboard && line == text)
        paste(); // can be undone by itself
    else
        insert(line);
}

void LineEdit::keyPressEvent(QKeyEvent* event)
{
    // Others than Ctrl+V paste, too.
    if (event->matches(QKeySequence::Paste) && !isReadOnly())
        pasteIfAllowed();
    else
        QLineEdit::keyPressEvent(event);
}

void LineEdit::contextMenuEvent(QContextMenuEvent* event)
{
    // The menu's own action calls QLineEdit's paste, which neither asks the editor nor joins
    // lines, so it is connected anew. It is found by its object name because its text is
    // translated.
    const std::unique_ptr<QMenu> menu(createStandardContextMenu());
    for (QAction* action : menu->actions())
        if (action->objectName() == QLatin1String("edit-paste")) {
            action->disconnect();
            QObject::connect(action, &QAction::triggered, this, &LineEdit::pasteIfAllowed);
        }
    menu->exec(event->globalPos());
}

void LineEdit::mouseReleaseEvent(QMouseEvent* event)
{
    // The middle button pastes what is selected elsewhere.
    if (event->button() != Qt::MiddleButton)
        QLineEdit::mouseReleaseEvent(event);
    else if (!isReadOnly() && mayPaste()) {
        // insert would replace selected text, but the middle button adds at the caret. When
        // pasting is not allowed the event goes nowhere, since QLineEdit would paste on its own.
        deselect();
        pasteLine(QClipboard::Selection);
    }
}

void LineEdit::dropEvent(QDropEvent* event)
{
    // Asked first, so that a refused drop does not move the editing here.
    if (!mayPaste()) {
        event->ignore();
        return;
    }
    beginEditing(*this);
    // QLineEdit takes the text from the event, so it gets a copy of the event with the joined
    // line. The source of the drag looks at the original one, which is why the action and the
    // acceptance are copied back.
    QMimeData line;
    line.setText(oneLine(event->mimeData()->text()));
    QDropEvent dropped(event->position(), event->possibleActions(), &line, event->buttons(), event->modifiers());
    QLineEdit::dropEvent(&dropped);
    event->setDropAction(dropped.dropAction());
    event->setAccepted(dropped.isAccepted());
}

// A line whose view is no TextField has no editor to ask and may paste. Otherwise editor() makes
// one if need be, so the question can be put before editing has begun.
bool LineEdit::mayPaste()
{
    auto* const field = dynamic_cast<TextField*>(viewOf(this));
    return !field || field->editor()->willPaste();
}

void LineEdit::pasteIfAllowed()
{
    if (mayPaste())
        pasteLine();
}

void beginEditing(const QWidget& text)
{
    View* const view = viewOf(&text);
    if (Window* const window = view ? view->window() : nullptr)
        window->makeFirstResponder(view);
}

// The widget is the line itself or holds it as a child. The cast relies on it being a LineEdit, so
// a peer given to the protected constructor must contain one.
LineEdit& lineEditOf(const TextField& field)
{
    QWidget& widget = widgetOf(field);
    auto* const edit = qobject_cast<QLineEdit*>(&widget);
    return static_cast<LineEdit&>(edit ? *edit : *widget.findChild<QLineEdit*>());
}

TextField::TextField(const Rect& frame, bool password) : TextField(frame, makePeer(password)) {}

TextField::TextField(const Rect& frame, std::unique_ptr<Peer> peer) : Control(frame, std::move(peer))
{
    QLineEdit& edit = lineEditOf(*this);
    edit.setFocusPolicy(Qt::NoFocus);
    // textEdited, unlike textChanged, stays silent on setText, so a program that sets the text
    // does not get didChangeText for it.
    QObject::connect(&edit, &QLineEdit::textEdited, &edit, [this] { didChangeText(); });
}

std::string TextField::text() const
{
    return lineEditOf(*this).text().remove(QChar::Null).toStdString(); // Qt may leave some after Undo
}

void TextField::setText(const std::string& text)
{
    lineEditOf(*this).setText(QString::fromStdString(text));
}

void TextField::insert(const std::string& text)
{
    QLineEdit& line = lineEditOf(*this);
    if (!isEditing())
        line.end(false);
    line.insert(QString::fromStdString(text));
}

void TextField::setPrompt(const std::string& prompt)
{
    lineEditOf(*this).setPlaceholderText(QString::fromStdString(prompt));
}

std::string TextField::prompt() const
{
    return lineEditOf(*this).placeholderText().toStdString();
}

void TextField::setAlignment(Alignment alignment)
{
    const Qt::Alignment horizontal = alignment == Alignment::Left    ? Qt::AlignLeft
                                     : alignment == Alignment::Right ? Qt::AlignRight
                                                                     : Qt::AlignHCenter;
    lineEditOf(*this).setAlignment(horizontal | Qt::AlignVCenter);
}

void TextField::setReadOnly(bool read_only)
{
    lineEditOf(*this).setReadOnly(read_only);
}

bool TextField::isReadOnly() const
{
    return lineEditOf(*this).isReadOnly();
}

void TextField::setMaximumLength(int characters)
{
    lineEditOf(*this).setMaxLength(characters);
}

void TextField::setFilter(std::function<bool(const std::string&)> filter)
{
    QLineEdit& edit = lineEditOf(*this);
    // The line is the parent of its Filter but would keep a replaced one until its own end. With
    // an empty function no new one is made.
    delete edit.validator();
    if (filter)
        edit.setValidator(new Filter(&edit, std::move(filter)));
}

std::shared_ptr<FieldEditor> TextField::editor()
{
    // The first answer is kept. A field that is asked before it is in a window gets a plain
    // FieldEditor and does not ask the delegate later.
    if (m_editor)
        return m_editor;
    Window* const window = this->window();
    const auto delegate = window ? window->delegate() : nullptr;
    if (delegate)
        m_editor = delegate->fieldEditorFor(*window, *this);
    if (!m_editor)
        m_editor = std::make_shared<FieldEditor>();
    return m_editor;
}

bool TextField::becomeFirstResponder()
{
    const std::shared_ptr<FieldEditor> editor = this->editor();
    // Set before the editor is asked, so that it already knows its field when it decides; taken
    // back if it refuses.
    editor->m_field = this;
    if (!editor->becomeFirstResponder()) {
        editor->m_field = nullptr;
        return false;
    }
    editor->selectAll(); // a click puts the caret where it was made
    return true;
}

TextField::~TextField()
{
    if (m_editor)
        m_editor->m_field = nullptr;
}

namespace {

// Does something with the line of the editor's field, if there is one.
template<class Do>
auto withLine(const FieldEditor& editor, Do action) -> decltype(action(std::declval<LineEdit&>()))
{
    using Result = decltype(action(std::declval<LineEdit&>()));
    // Without a field the result is Result(): 0 for a position or length, and nothing for
    // commands, as void() is valid too.
    return editor.field() ? action(lineEditOf(*editor.field())) : Result();
}

} // namespace

// Shared by FieldEditor and TextView. A known key counts as handled even if the text is read-only
// and nothing happens, so Ctrl+V there returns true.
bool performEditingKey(TextEditing& text, const Event& event)
{
    const auto change = [&text](void (TextEditing::*how)()) {
        if (text.isEditable()) // Qt's own operations don't ask
            (text.*how)();
    };
    const char16_t character = characterOfKey(event.keyCode, kCtrl);
    // Tested first because the next branch turns away everything but Ctrl alone; Ctrl+Shift+C, for
    // instance, returns false.
    if (event.modifiers == (kCtrl | kShift) && character == u'z')
        change(&TextEditing::redo);
    else if (event.modifiers != kCtrl)
        return false;
    else if (character == u'x')
        change(&TextEditing::cut);
    else if (character == u'c')
        text.copy();
    else if (character == u'v')
        change(&TextEditing::paste);
    else if (character == u'a')
        text.selectAll();
    else if (character == u'z')
        change(&TextEditing::undo);
    else
        return false;
    return true;
}

bool FieldEditor::performKeyEquivalent(const Event& event)
{
    return performEditingKey(*this, event);
}

bool FieldEditor::resignFirstResponder()
{
    if (!m_field)
        return true;
    // Keeps the field alive through didEndEditing, which may drop it. m_field is cleared before
    // that call, so isEditing() is already false in it and a second resign returns at once.
    const std::shared_ptr<TextField> field = m_field->shared<TextField>();
    m_field = nullptr;
    lineEditOf(*field).deselect();
    field->didEndEditing();
    return true;
}

bool FieldEditor::isEditable() const
{
    return m_field && !m_field->isReadOnly();
}

int FieldEditor::selectionStart() const
{
    // QLineEdit gives -1 as the start when nothing is selected, so the caret stands in: after the
    // "b" of "abcd" the result is 2, with length 0.
    return withLine(
        *this, [](QLineEdit& line) { return line.hasSelectedText() ? line.selectionStart() : line.cursorPosition(); });
}

int FieldEditor::selectionLength() const
{
    return withLine(*this, [](QLineEdit& line) { return line.selectionLength(); });
}

void FieldEditor::select(int start, int length)
{
    withLine(*this, [&](QLineEdit& line) {
        const int end = int(line.text().size());
        // In a text of 5, select(3, 10) gives from 3 and length 2; select(-2, 3) gives from 0 and
        // length 3.
        const int from = std::clamp(start, 0, end);
        line.setSelection(from, std::clamp(length, 0, end - from));
    });
}

void FieldEditor::selectAll()
{
    withLine(*this, [](QLineEdit& line) { line.selectAll(); });
}

void FieldEditor::cut()
{
    withLine(*this, [](QLineEdit& line) { line.cut(); });
}

void FieldEditor::copy()
{
    withLine(*this, [](QLineEdit& line) { line.copy(); });
}

void FieldEditor::paste()
{
    // pasteLine does not ask by itself. The ways in through LineEdit ask in mayPaste, this one
    // asks here.
    if (m_field && willPaste())
        withLine(*this, [](LineEdit& line) { line.pasteLine(); });
}

void FieldEditor::undo()
{
    withLine(*this, [](QLineEdit& line) { line.undo(); });
}

void FieldEditor::redo()
{
    withLine(*this, [](QLineEdit& line) { line.redo(); });
}

Responder* FieldEditor::nextResponder() const
{
    return m_field;
}

} // namespace platform
