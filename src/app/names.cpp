// Renaming and removing what is in the compilation.

#include "app/main_dialog.h"
#include "compilation/disc_names.h"
#include "compilation/disc_types.h"
#include "controls/list_iterators.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ui/application.h"
#include "platform/ui/item_view.h"
#include "windows/content_view.h"

#include <algorithm>
#include <functional>

void MainDialog::EndDrags()
{
    LListViewDragHandler::ResetDraggingSession();
    LTreeViewDragHandler::ResetDraggingSession();
}

void MainDialog::OnRename()
{
    if (m_songs.IsPlaying())
        return;
    EndDrags();
    m_is_beside_removed = false; // whoever names it has chosen it
    if (IsFamily(DiscFamily::Data))
        TreeEditItem(kTree, TreeGetSelectedItem(kTree));
    else if (ListGetSelectedCount(kList) == 1)
        ListEditSelectedCell(kList, kNameColumn);
}

void MainDialog::ShowTreeTip(LTreeItem item, const char* title, std::string_view text)
{
    ShowTipBelow(TreeGetItemRect(kTree, item), LFormat("%s\n%s", title, text));
}

// Cells may be as wide as the window, and their texts short.
void MainDialog::ShowTipBelow(const LRectangle& cell, std::string_view text)
{
    const int32_t in_text = std::min(cell.Width() / 2, LCharactersWide(*this, 12));
    const LPixelPoint below = ClientToScreen(ContentView(), {cell.left + in_text, cell.bottom});
    ShowBubbleTipAtPoint(text, below.x, below.y);
}

void MainDialog::OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text)
{
    const std::string name = TrimSpaces(text);
    if (item == TreeGetRoot(tree))
        RenameDisc(name);
    else
        RenameNode(item, name);
}

void MainDialog::RenameDisc(const std::string& typed)
{
    const std::string name = TrimSpaces(typed.substr(0, LUTF8ByteCount(typed, kLongestDiscName)));
    const LTreeItem disc = TreeGetRoot(kTree);
    if (typed.empty()) {
        ShowTreeTip(disc, "Invalid Disc Volume Name", "The disc volume name must not be empty.");
    } else if (!std::ranges::all_of(typed, IsValidDiscLabelChar)) {
        ShowTreeTip(disc, "Invalid Disc Volume Name", kForbiddenInDiscNames);
        Rows().editAgain(*static_cast<platform::Item*>(disc), 0, typed);
    } else {
        if (name != typed)
            ShowTreeTip(disc, "Disc Volume Name is Trimmed", "The name must not be longer than 16 characters.");
        NameDisc(name);
    }
    TreeSetItemText(kTree, disc, m_compilation->files.Label());
}

void MainDialog::RenameNode(LTreeItem item, const std::string& typed)
{
    // A name may be nothing but an extension, such as ".profile".
    const std::string extension = LGetFileExtension(typed);
    const std::string name = LMakeValidFileName(typed.substr(0, typed.size() - extension.size())) + extension;
    LFileSystemNode* const node = NodeOf(item);
    // Only the name's first part is selected, and the extension is left when that is deleted.
    const bool is_rest = !node->IsFolder() && name != node->Name() && name == LGetFileExtension(node->Name());
    if (is_rest || name.find_first_not_of('.') == std::string::npos) {
        ShowTreeTip(
            item, "Invalid File Name", "The file name must not be empty and cannot contain only special symbols.");
    } else if (name != node->Name()) {
        const bool exists = std::ranges::any_of(node->Parent()->GetChildren(),
            [&](const auto& sibling) { return sibling.get() != node && LCompareNoCase(sibling->Name(), name) == 0; });
        if (exists) {
            m_person->Ask({.text = "The name you entered is already existing. Please try again with another name.",
                .caption = "Name Exists",
                .kind = LQuestion::Kind::Error});
            Rows().editAgain(*static_cast<platform::Item*>(item), 0, typed);
        } else {
            m_compilation.RenameFile(*node, name);
        }
    }
    TreeSetItemText(kTree, item, node->Name()); // what was typed may have been refused
}

void MainDialog::OnListRowRenamed(int32_t list, const std::string& text)
{
    const int32_t row = ListGetSelectedRow(list);
    if (row < 0)
        return;
    std::string name = TrimSpaces(text);
    const bool is_file_name = IsFamily(DiscFamily::Audio); // of an MP3 disc; films have titles
    const bool is_allowed = !is_file_name || name.find_first_of("\\/:") == name.npos;
    if (is_file_name && is_allowed)
        name = TrimSpaces(LMakeValidFileName(name)); // players don't show files whose names begin with a dot
    bool is_taken = false;
    for (size_t other = 0; other < m_compilation->RowCount(); other++)
        is_taken |= other != size_t(row) && LCompareNoCase(m_compilation->RowName(other), name) == 0;

    const auto refuse = [&](std::string_view why) {
        ShowTipBelow(ListGetCellRect(list, row, kNameColumn), why);
        if (!name.empty())
            Rows().editAgain(*Rows().firstSelected(), kNameColumn, text);
    };
    if (name.empty())
        refuse("Empty Track Name\nTrack name cannot be empty!");
    else if (!is_allowed)
        refuse("Invalid Track Name\nThe following characters are not allowed in the name:\n\\ / :");
    else if (is_taken)
        refuse("Track Name Exists\nTrack name is already existing, please use a different name!");
    else if (name != m_compilation->RowName(row))
        m_compilation.RenameRow(row, name);
}

bool MainDialog::AskToRemoveSelected()
{
    const LFileSystemNode* const node = IsFamily(DiscFamily::Data) ? NodeOf(TreeGetSelectedItem(kTree)) : nullptr;
    const bool is_folder = node && node->IsFolder();
    const char* const question = !node       ? "Are you sure you want to remove the selected file(s)?"
                                 : is_folder ? "Are you sure you want to remove the selected folder?"
                                             : "Are you sure you want to remove the selected file or folder?";
    std::vector<std::string> names; // whoever types fast may mean another one
    const size_t files = is_folder ? FilesBelow(*node).size() : 0; // some may have been moved there
    if (node)
        names.push_back(files ? LFormat("%s, with %d file(s)", node->Name(), int(files)) : node->Name());
    for (LVSelectedIterator row(this, kList); !node && row.IsValid(); row.Next())
        names.push_back(m_compilation->RowName(row.GetRow()));

    constexpr int kRemove = 0, kNo = 1;
    // Who removes photo after photo comes to the next folder.
    const char* const setting = names.size() > 1 ? "NoConfirmRemoveSeveral"
                                : files > 0      ? "NoConfirmRemoveFolders"
                                                 : "NoConfirmRemoveFiles";
    bool never_again = LSettings::GetInt32("Settings", setting) != 0;
    const int answer = m_person->Ask({.text = LFormat("%s\n\n%s", question, Shorten(names)),
        .caption = "Confirm Remove",
        .buttons = {"Remove", "No"},
        .by_return = is_folder ? kNo : kRemove, // it goes with all that is in it
        .never_again = &never_again,
        .never_again_text = "Do not show this again"});
    LSettings::SetInt("Settings", setting, never_again);
    return answer == kRemove;
}

// Who takes off the list what is gone doesn't mean the next "New Folder" of that name.
void MainDialog::MissNextOfGoneFiles()
{
    std::vector<std::string> paths;
    for (const auto& [path, changed] : m_compilation.NotMissed())
        paths.insert(paths.end(), {path, LGetFolderFromPath(path)});
    m_removed_file_reader.Read(paths, [this, paths](const FileStates& there) {
        for (size_t i = 0; i < paths.size(); i += 2)
            if (!there.contains(paths[i]) && there.contains(paths[i + 1])) // else its disk is only unplugged
                m_compilation.ForgetNotMissed(paths[i]);
    });
}

void MainDialog::RemoveSelected()
{
    const bool is_data = IsFamily(DiscFamily::Data);
    const LTreeItem item = TreeGetSelectedItem(kTree);
    const bool has_selection = is_data ? item && item != TreeGetRoot(kTree) : ListGetSelectedCount(kList) > 0;
    if (m_on_tool_page || !has_selection)
        return;
    // Whoever holds Delete removes file after file. Behind them the next folder would go, with all that is in it. Songs
    // and films go one by one.
    const platform::Event* const event = platform::Application::shared().currentEvent();
    if (event && event->isRepeat && (!is_data || NodeOf(item)->IsFolder()))
        return;
    EndDrags();

    if (!AskToRemoveSelected())
        return;

    m_songs.Stop();
    if (is_data) {
        const LFileSystemNode* const folder = NodeOf(item)->Parent();
        m_compilation.RemoveFile(*NodeOf(item));
        MissNextOfGoneFiles();
        const LTreeItem next = TreeGetSelectedItem(kTree);
        TreeSelectItem(kTree, next); // shows it: it may have moved far up
        m_is_beside_removed = NodeOf(next)->Parent() == folder;
    } else {
        std::vector<int32_t> rows;
        for (LVSelectedIterator row(this, kList); row.IsValid(); row.Next())
            rows.push_back(row.GetRow());
        std::ranges::sort(rows, std::greater()); // from the end nothing has to move up
        ListBeginUpdate(kList);
        for (int32_t row : rows)
            m_compilation.RemoveRow(row);
        ListEndUpdate(kList);
        ListSelectRow(kList, std::min(rows.back(), ListGetRowCount(kList) - 1)); // who sees nothing hears it
        m_is_beside_removed = true;
    }
    ShowChanges();
}

void MainDialog::RemoveAll(bool ask)
{
    constexpr int kRemove = 0, kNo = 1;
    if (m_compilation->IsEmpty() || (ask && m_person->Ask({.text = "Are you sure you want to remove all file(s)?",
                                                .caption = "Confirm Clear",
                                                .buttons = {"Remove", "No"},
                                                .by_return = kNo}) != kRemove))
        return;
    m_songs.Stop();
    const std::string label = m_compilation->files.Label();
    Clear();
    m_compilation.SetLabel(label); // else it would be the last one that was typed, perhaps for another disc
}
