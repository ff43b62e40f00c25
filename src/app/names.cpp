// Renaming and removing what is in the compilation.

#include "app/disc_names.h"
#include "app/main_dialog.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"

#include <algorithm>

void MainDialog::OnRename()
{
    if (!IsFamily(DiscFamily::Data))
        ListEditSelectedCell(kList, kNameColumn);
    else if (const LTreeItem item = TreeGetSelectedItem(kTree))
        TreeEditItem(kTree, item);
}

void MainDialog::OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text)
{
    const std::string name = TrimSpaces(text);
    if (item == TreeGetRoot(tree))
        RenameDisc(name);
    else
        RenameNode(item, name);
    TreeSelectItem(tree, item);
}

void MainDialog::RenameDisc(const std::string& typed)
{
    std::string name = typed;
    if (LUTF8CharCount(name) > kLongestDiscName) {
        name.resize(LUTF8ByteCount(name, kLongestDiscName));
        ShowInfoBox("The name must not be longer than 16 characters.", "Disc Volume Name is Trimmed");
    }
    if (const std::string refusal = CheckDiscName(name); !refusal.empty()) {
        ShowErrorBox(refusal, "Invalid Disc Volume Name");
    } else {
        SetDefaultDiscName(m_disk_type, name);
        MarkModified();
    }
    RefreshLabel();
}

void MainDialog::RenameNode(LTreeItem item, const std::string& typed)
{
    LFileSystemNode* const node = NodeOf(item);
    const std::string name = LMakeValidFileName(typed);
    if (name.empty()) {
        ShowErrorBox("The file name must not be empty and cannot contain only special symbols.", "Invalid File Name");
    } else if (name != node->Name()) {
        const auto& siblings = node->Parent()->GetChildren();
        const bool exists = std::any_of(siblings.begin(), siblings.end(),
            [&](const auto& sibling) { return sibling.get() != node && LCompareNoCase(sibling->Name(), name) == 0; });
        if (exists) {
            ShowErrorBox(
                "The name you entered is already existing. Please try again with another name.", "Name Exists");
        } else {
            node->Rename(name);
            MarkModified();
        }
    }
    TreeSetItemText(kTree, item, node->Name());
}

void MainDialog::OnListRowRenamed(int32_t list, const std::string& text)
{
    const int32_t row = ListGetSelectedRow(list);
    const std::string name = TrimSpaces(text);
    bool is_taken = false;
    for (int32_t other = 0; other < ListGetRowCount(list); other++)
        is_taken |= other != row && LCompareNoCase(ListGetRowText(list, other), name) == 0;

    if (name.empty())
        ShowErrorBox("Track name cannot be empty!", "Empty Track Name");
    else if (LCompareNoCase(LMakeValidFileName(name), name) != 0)
        ShowErrorBox("The following characters are not allowed in the name:\n\\ / :", "Invalid Track Name");
    else if (is_taken)
        ShowErrorBox("Track name is already existing, please use a different name!", "Track Name Exists");
    else if (row >= 0) {
        ListSetRowText(list, row, name);
        MarkModified();
    }
}

void MainDialog::RemoveSelected()
{
    const bool is_data = IsFamily(DiscFamily::Data);
    const LTreeItem item = TreeGetSelectedItem(kTree);
    if (is_data ? !item || item == TreeGetRoot(kTree) : ListGetSelectedCount(kList) == 0)
        return;

    if (LSettings::GetInt32("Settings", "NoConfirmRemoveFiles") == 0 && !m_suppress_prompts) {
        LMessageBox box(ContentView(),
            !is_data                   ? "Are you sure you want to remove the selected file(s)?"
            : NodeOf(item)->IsFolder() ? "Are you sure you want to remove the selected folder?"
                                       : "Are you sure you want to remove the selected file or folder?",
            "Confirm Remove");
        box.button1 = "Remove";
        box.button2 = "No";
        box.suppressionTitle = "Do not show this again";
        const int answer = box.Run();
        LSettings::SetInt("Settings", "NoConfirmRemoveFiles", box.suppressed);
        if (answer != 1)
            return;
    }

    if (is_data) {
        LFileSystemNode* const node = NodeOf(item);
        TreeDeleteItem(kTree, item);
        node->Parent()->RemoveChild(node);
    } else {
        ListBeginUpdate(kList);
        for (int32_t row; (row = ListGetSelectedRow(kList)) >= 0;) {
            if (size_t(row) < m_tracks.size())
                m_tracks.erase(m_tracks.begin() + row);
            if (size_t(row) < m_titles.size())
                m_titles.erase(m_titles.begin() + row);
            ListDeleteRow(kList, row);
        }
        RenumberTitles();
        ListEndUpdate(kList);
    }
    MarkModified();
    UpdateCapacityText();
    UpdateListBackground();
}

void MainDialog::RemoveAll(bool ask)
{
    if (EntryCount() == 0)
        return;
    if (ask && !m_suppress_prompts &&
        !LAskTwoButtons(ContentView(), "Are you sure you want to remove all file(s)?", "Confirm Clear", "Remove", "No"))
        return;
    ClearCompilation();
    UpdateCapacityText();
    UpdateListBackground();
}
