// How a cell of an item view is edited: in a text field that lies over it, or by a choice from a menu.

#include "platform/base/loop.h"
#include "platform/ui/application.h"
#include "platform/ui/item_rows_qt.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"

#include <QMenu>
#include <utility>

namespace platform {

// The text of a cell while it is edited.
class ItemView::Editor : public TextField {
public:
    Editor(ItemView& view, Item& item, int column) : item(item.shared_from_this()), column(column), m_view(view)
    {
        setText(item.text(column));
        before = text();
    }

    const std::shared_ptr<Item> item;
    const int column;
    std::string before;  // not always the item's text: old names have letters that no field can hold
    std::string refused; // which nobody needs to hear twice
    bool isEntered = false;
    bool isCancelled = false;

    // As in file managers: who types another name for a file keeps its extension.
    void selectAllButExtension()
    {
        if (const auto end = QString::fromStdString(text()).lastIndexOf('.'); end > 0)
            editor()->select(0, int(end));
    }

    bool isGivenUp() const { return isCancelled || (!isEntered && !refused.empty() && text() == refused); }

    bool keyDown(const Event& event) override
    {
        switch (event.keyCode) {
        case kKeyEscape:
            isCancelled = true;
            m_view.takeKeys();
            return true;
        case kKeyReturn:
        case kKeyEnter:
            isEntered = true;
            m_view.takeKeys();
            return true;
        case kKeyTab:
            m_view.editNext(event.modifiers & kShift ? -1 : 1);
            return true;
        case kKeyUp:
        case kKeyDown:
            return true; // a screen reader would name the next row, while letters still go here
        default:
            return false;
        }
    }

    void didChangeText() override { m_view.didChangeEditedText(*item, column, text()); }
    void didEndEditing() override { m_view.editorEnded(); }

private:
    ItemView& m_view; // its superview
};

bool ItemView::canEdit(int column) const
{
    const ItemModel& items = itemsOf(*this);
    return items.isEditable && hasColumn(column) && items.columns[column].isEditable &&
           !rowsOf(*this).isColumnHidden(column);
}

void ItemView::edit(Item& item, int column)
{
    const std::shared_ptr<View> self = shared<View>(); // what is told here may end the window or the row
    const std::shared_ptr<Item> held = item.shared_from_this();
    takeKeys(); // another cell's text is taken over first
    if (!window() || !canEdit(column) || !isShown(item))
        return;
    select(item);
    if (!willEdit(item, column) || !isShown(item) || !window())
        return;
    if (const std::vector<std::string> texts = choices(item, column); !texts.empty()) {
        choose(item, column, texts);
        return;
    }
    m_editor = std::make_shared<Editor>(*this, item, column);
    addSubview(m_editor);
    // Qt has measured the font for the first screen, which may have another scale.
    QFont font = rowsOf(*this).font();
    font.setPixelSize(rowsOf(*this).fontInfo().pixelSize());
    widgetOf(*m_editor).setFont(font);
    widgetOf(*m_editor).setAccessibleName(QString::fromStdString(itemsOf(*this).columns[column].title));
    placeEditor();
    window()->makeFirstResponder(m_editor.get());
    selectNameOfFile();
}

void ItemView::selectNameOfFile()
{
    const auto& folders = itemsOf(*this).openImages; // these lie in a disc, whose name has no extension
    if (m_editor && !folders.empty() && m_editor->item->parent() && !folders.contains(m_editor->item->image()))
        m_editor->selectAllButExtension();
}

void ItemView::editAgain(Item& item, int column, const std::string& text)
{
    // The keyboard is on its way from the editor to another view.
    m_willEditAgain = true;
    post([weak = weak_from_this(), item = item.shared_from_this(), column, text] {
        const auto view = std::dynamic_pointer_cast<ItemView>(weak.lock());
        if (!view)
            return;
        view->m_willEditAgain = false;
        if (!view->window() || !Application::shared().takesInput(*view->window()))
            return;
        view->edit(*item, column);
        if (!view->m_editor || view->m_editor->item != item)
            return;
        view->m_editor->setText(text);
        view->m_editor->editor()->selectAll();
        view->m_editor->refused = text;
        view->selectNameOfFile();
    });
}

bool ItemView::waitsForOtherText() const
{
    return m_willEditAgain || (m_editor && !m_editor->refused.empty() && m_editor->text() == m_editor->refused);
}

void ItemView::choose(Item& item, int column, const std::vector<std::string>& texts)
{
    const QRect cell = rowsOf(*this).visualRect(itemsOf(*this).indexOf(item, column));
    QMenu menu(&rowsOf(*this));
    menu.setMinimumWidth(cell.width());
    for (const std::string& text : texts)
        menu.addAction(QString::fromStdString(text).replace("&", "&&"));
    const QAction* const chosen = menu.exec(rowsOf(*this).viewport()->mapToGlobal(cell.bottomLeft()));
    const int choice = int(menu.actions().indexOf(chosen));
    if (choice >= 0 && item.row() >= 0) {
        didEdit(item, column, texts[choice]);
        didChoose(item, column, choice);
    }
    didEndEditing(item, column);
}

void ItemView::placeEditor()
{
    if (!m_editor)
        return;
    const QRect text = rowsOf(*this).textRect(itemsOf(*this).indexOf(*m_editor->item, m_editor->column));
    constexpr int kFrame = 3; // pixels that Qt puts round the text
    m_editor->setFrame(rowsOf(*this).toView(text.adjusted(-kFrame, 0, kFrame, 0)));
}

void ItemView::takeKeys()
{
    if (m_editor && window())
        window()->makeFirstResponder(this);
}

void ItemView::editorEnded()
{
    const std::shared_ptr<Editor> editor = std::exchange(m_editor, nullptr);
    if (!editor)
        return;
    const std::shared_ptr<View> self = shared<View>();
    const std::string text = editor->text();
    editor->removeFromSuperview();
    if (!editor->isGivenUp() && isShown(*editor->item) && text != editor->before)
        didEdit(*editor->item, editor->column, text);
    didEndEditing(*editor->item, editor->column);
}

void ItemView::dropEditorOfRemovedItem()
{
    if (m_editor && !isShown(*m_editor->item))
        takeKeys();
}

// The next cell of the list that can be edited, in reading order.
void ItemView::editNext(int step)
{
    const std::shared_ptr<View> self = shared<View>();
    const std::shared_ptr<Item> item = m_editor->item;
    const int column = m_editor->column;
    takeKeys();
    if (item->parent() || item->row() < 0)
        return;
    const int column_count = int(columns().size());
    const int cell_count = int(items().size()) * column_count;
    for (int cell = item->row() * column_count + column + step; cell >= 0 && cell < cell_count; cell += step)
        if (canEdit(cell % column_count)) {
            const std::shared_ptr<Item> next = items()[cell / column_count];
            edit(*next, cell % column_count);
            return;
        }
}

} // namespace platform
