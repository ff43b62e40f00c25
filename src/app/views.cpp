// The tree of a data disc mirrors the files of the compilation, the list mirrors its tracks or titles.

#include "app/main_dialog.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "painting/gui_image.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <iterator>

static constexpr int kDiscIcon = 0, kFileIcon = 1, kFolderIcon = 2; // of the tree's pictures
static constexpr int kIconSize = 16;

int MainDialog::GetIconIndex(const std::string& path, bool is_folder)
{
    if (is_folder)
        return kFolderIcon;
    const std::string extension = LStrToLower(LGetFileExtension(path));
    if (const auto known = m_extension_icons.find(extension); known != m_extension_icons.end())
        return known->second;
    LGuiIcon icon;
    const int index = icon.LoadForFile(path, kIconSize) ? TreeSetIcon(kTree, icon) : kFileIcon;
    return m_extension_icons[extension] = index;
}

LTreeItem MainDialog::AddNodeToTree(LFileSystemNode* node, LTreeItem parent)
{
    const int icon = GetIconIndex(node->SourcePath(), node->IsFolder());
    const LTreeItem item = TreeAddItemLast(kTree, node->Name(), icon, node, parent);
    node->SetAttachedObject(item);
    for (const auto& child : node->GetChildren())
        AddNodeToTree(child.get(), item);
    return item;
}

void MainDialog::ShowFiles()
{
    TreeBeginUpdate(kTree);
    TreeDeleteAll(kTree);
    const LTreeItem root = TreeAddItemFirst(kTree, m_files.Label(), kDiscIcon, m_files.GetRoot(), nullptr);
    for (const auto& child : m_files.GetRoot()->GetChildren())
        AddNodeToTree(child.get(), root);
    TreeEndUpdate(kTree);
}

void MainDialog::OnTreeItemDropped(int32_t tree, LTreeItem target)
{
    const LTreeItem moved = TreeGetSelectedItem(tree);
    if (!moved || !target || moved == TreeGetRoot(tree) || moved == target)
        return;
    LFileSystemNode* folder = NodeOf(target);
    if (!folder->IsFolder()) {
        folder = folder->Parent();
        target = TreeGetParent(tree, target);
    }
    LFileSystemNode* const node = NodeOf(moved);
    if (node->Parent() == folder)
        return;
    for (const LFileSystemNode* above = folder; above; above = above->Parent())
        if (above == node)
            return; // a folder cannot go into itself

    std::unique_ptr<LFileSystemNode> detached = node->Parent()->DetachChild(node);
    TreeDeleteItem(tree, moved);
    if (LFileSystemNode* const added = folder->AddChild(std::move(detached)))
        TreeSelectItem(tree, AddNodeToTree(added, target));
    TreeExpandItem(tree, target);
    m_modified = true;
}

template<class Item>
static void Move(std::vector<std::unique_ptr<Item>>& items, size_t from, size_t to)
{
    if (from >= items.size() || to >= items.size())
        return;
    std::unique_ptr<Item> item = std::move(items[from]);
    items.erase(items.begin() + from);
    items.insert(items.begin() + to, std::move(item));
}

void MainDialog::OnListRowMoved(int32_t list, int32_t target)
{
    const int32_t row = ListGetSelectedRow(list);
    target = std::max(0, target);
    if (row < target)
        target--; // the row itself goes from before it
    if (row < 0 || row == target)
        return;
    std::string texts[kColumnCount];
    for (int32_t column = 0; column < kColumnCount; column++)
        texts[column] = ListGetItemText(list, row, column);
    Move(m_tracks, row, target);
    Move(m_titles, row, target);
    ListDeleteRow(list, row);
    const int32_t inserted = ListInsertRow(list, target, texts[kNameColumn]);
    for (int32_t column = kPathColumn; column < kColumnCount; column++)
        ListSetItemText(list, inserted, column, texts[column]);
    RenumberTitles();
    ListSelectRow(list, inserted);
    m_modified = true;
}

void MainDialog::ShowTrack(int32_t row, const std::string& name)
{
    const LAudioCDTrack& track = *m_tracks[row];
    ListInsertRow(kList, row, name);
    ListSetItemText(kList, row, kPathColumn, track.path);
    ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(track.duration));
}

void MainDialog::ShowTitle(int32_t row, const std::string& name)
{
    const VideoTitleEntry& title = *m_titles[row];
    ListInsertRow(kList, row, name);
    ListSetItemText(kList, row, kPathColumn, title.path);
    ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(title.duration));
    ListSetItemText(kList, row, kTitleNumberColumn, LFormat("%d", row + 1));
    ListSetItemText(kList, row, kChapterColumn, title.ChapterSummary());
}

void MainDialog::RenumberTitles()
{
    for (size_t i = 0; i < m_titles.size(); i++)
        ListSetItemText(kList, int32_t(i), kTitleNumberColumn, LFormat("%d", i + 1));
}

void MainDialog::UpdateListBackground()
{
    ListSetBackgroundImage(kList, ListGetRowCount(kList) ? 0 : 370);
}

bool MainDialog::CanEditListRowName(int32_t)
{
    return m_disk_type != kAudioCd && !m_player.IsPlaying();
}

std::vector<LFileSystemNode*> MainDialog::FilesBelow(const LFileSystemNode& folder)
{
    std::vector<LFileSystemNode*> files;
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder())
            std::ranges::copy(FilesBelow(*child), std::back_inserter(files));
        else
            files.push_back(child.get());
    }
    return files;
}

void MainDialog::RemoveFiles(const std::vector<LFileSystemNode*>& files)
{
    for (LFileSystemNode* file : files) {
        TreeDeleteItem(kTree, file->AttachedObject());
        file->Parent()->RemoveChild(file);
    }
    m_modified |= !files.empty();
}

// ISO 9660 has no room for such a size in its folders.
bool MainDialog::RemoveOversizeFiles()
{
    constexpr uint64_t kTooLarge = uint64_t(1) << 32;
    std::vector<LFileSystemNode*> files = FilesBelow(*m_files.GetRoot());
    std::erase_if(files, [](const LFileSystemNode* file) { return file->Size() < kTooLarge; });
    RemoveFiles(files);
    return !files.empty();
}

std::string MainDialog::CollectLongNames(const LFileSystemNode& folder, const std::string& prefix) const
{
    constexpr size_t kLongestName = 64; // characters of Joliet
    std::string names;
    for (const auto& child : folder.GetChildren()) {
        const std::string path = prefix + "/" + child->Name();
        if (LUTF8ToUTF16(child->Name()).size() > kLongestName)
            names += path + "\n";
        if (child->IsFolder())
            names += CollectLongNames(*child, path);
    }
    return names;
}
