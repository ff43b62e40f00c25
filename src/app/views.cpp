// The tree of a data disc mirrors the files of the compilation, the list mirrors its tracks or films. Nobody else
// writes to them.

#include "app/main_dialog.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "painting/gui_image.h"
#include "sound/sound_time.h"

#include <algorithm>

static constexpr int kDiscIcon = 0, kFileIcon = 1, kFolderIcon = 2; // of the tree's pictures
static constexpr int kIconSize = 16;

// Builds both views anew from the compilation. What belonged to the old content goes first: the
// state of the songs, running drags, and the list of new folders, whose tree items vanish with
// TreeDeleteAll.
void MainDialog::ContentReplaced()
{
    m_songs.Forget();
    EndDrags();
    ShowDiscType();
    TreeBeginUpdate(kTree);
    TreeDeleteAll(kTree);
    m_new_folders.clear();
    m_is_beside_removed = false;
    LFileSystemNode* const root = m_compilation->files.GetRoot();
    const LTreeItem disc = TreeAddItemFirst(kTree, m_compilation->files.Label(), kDiscIcon, root, nullptr);
    // Nodes carry their tree item. The root needs its own as well, because FileAdded takes the
    // parent's item from the parent node.
    root->SetAttachedObject(disc);
    for (const auto& child : root->GetChildren())
        AddNodeToTree(child.get(), disc);
    TreeExpandItem(kTree, disc);
    TreeEndUpdate(kTree);

    ListBeginUpdate(kList);
    ListDeleteAllRows(kList);
    for (size_t row = 0; row < m_compilation->RowCount(); row++)
        RowAdded(row);
    ListEndUpdate(kList);
    ShowChanges();
    LayOut();
}

// Enough when only the type or label has changed: the root's text is replaced in place and the
// tree keeps its items.
void MainDialog::DiscChanged()
{
    ShowDiscType();
    TreeSetItemText(kTree, TreeGetRoot(kTree), m_compilation->files.Label());
}

// Pictures are cached by lower-case extension, so "A.MP3" and "b.mp3" share one and
// LoadForFileType runs once for both. A failed lookup is stored as kFileIcon and isn't tried
// again.
int MainDialog::GetIconIndex(const std::string& path, bool is_folder)
{
    if (is_folder)
        return kFolderIcon;
    const std::string extension = LStrToLower(LGetFileExtension(path));
    if (const auto known = m_extension_icons.find(extension); known != m_extension_icons.end())
        return known->second;
    LGuiIcon icon;
    const int index = icon.LoadForFileType(path, kIconSize) ? TreeSetIcon(kTree, icon) : kFileIcon;
    return m_extension_icons[extension] = index;
}

// The node's item is made before those of its children, which need it as their parent. The item
// gets the node and the node gets the item, so either can be found from the other.
void MainDialog::AddNodeToTree(LFileSystemNode* node, LTreeItem parent)
{
    const int icon = GetIconIndex(node->SourcePath(), node->IsFolder());
    const LTreeItem item = TreeAddItemLast(kTree, node->Name(), icon, node, parent);
    node->SetAttachedObject(item);
    for (const auto& child : node->GetChildren())
        AddNodeToTree(child.get(), item);
}

// The parent must have its item already. A folder may arrive filled: its contents get items too,
// but only the folder itself is noted as new.
void MainDialog::FileAdded(LFileSystemNode& file)
{
    AddNodeToTree(&file, file.Parent()->AttachedObject());
    if (file.IsFolder())
        m_new_folders.push_back(file.AttachedObject());
}

// The item is found through the node, so this has to run while the node still exists.
void MainDialog::FileRemoved(LFileSystemNode& file)
{
    TreeDeleteItem(kTree, file.AttachedObject());
}

void MainDialog::FilesRenamed(const std::vector<LFileSystemNode*>& files)
{
    TreeBeginUpdate(kTree);
    for (const LFileSystemNode* file : files)
        TreeSetItemText(kTree, file->AttachedObject(), file->Name());
    TreeEndUpdate(kTree);
    // New names may belong elsewhere in the order; one sort after the whole batch is enough.
    TreeSort(kTree);
}

// The compilation must hold the row already, as the texts are read from it. The films behind it
// move down by one: after an insertion at row 1, the former number 2 becomes 3, so numbering goes
// on from row 2.
void MainDialog::RowAdded(size_t row)
{
    m_songs.RowAdded(row);
    ListInsertRow(kList, int32_t(row), m_compilation->RowName(row));
    RowChanged(row);
    RenumberFilms(row + 1);
}

// Numbering runs to films.size(), so the compilation must have lost the row already. What followed
// now stands at this index: without row 1 of three, film 3 becomes film 2.
void MainDialog::RowRemoved(size_t row)
{
    m_songs.RowRemoved(row);
    ListDeleteRow(kList, int32_t(row));
    RenumberFilms(row);
}

void MainDialog::RowChanged(size_t index)
{
    const auto row = int32_t(index);
    ListSetRowText(kList, row, m_compilation->RowName(index));
    if (IsFamily(DiscFamily::Video)) {
        const VideoTitleEntry& film = m_compilation->films[index];
        ListSetItemText(kList, row, kPathColumn, film.path);
        ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(film.duration));
        ListSetItemText(kList, row, kTitleNumberColumn, LFormat("%d", row + 1));
        ListSetItemText(kList, row, kChapterColumn, film.ChapterSummary());
    } else {
        const LAudioCDTrack& track = m_compilation->tracks[index];
        ListSetItemText(kList, row, kPathColumn, track.path);
        ListSetItemText(kList, row, kDurationColumn, LFormatTimeHMSTenths(track.duration));
    }
}

void MainDialog::ProjectChanged()
{
    const std::string& path = m_compilation.ProjectPath();
    SetWindowTitle(path.empty() ? "Untitled.ovp" : path);
}

void MainDialog::RenumberFilms(size_t from)
{
    for (size_t i = from; i < m_compilation->films.size(); i++)
        ListSetItemText(kList, int32_t(i), kTitleNumberColumn, LFormat("%d", i + 1));
}

// Moves the selected item into the target, or beside it when the target is a file. The root stays
// where it is, and so does an item dropped on nothing, on itself or into the folder it is already
// in.
void MainDialog::OnTreeItemDropped(int32_t tree, LTreeItem target)
{
    const LTreeItem moved = TreeGetSelectedItem(tree);
    if (!moved || !target || moved == TreeGetRoot(tree) || moved == target)
        return;
    LFileSystemNode* folder = NodeOf(target);
    if (!folder->IsFolder())
        folder = folder->Parent();
    LFileSystemNode* const node = NodeOf(moved);
    if (node->Parent() == folder)
        return;
    // The selection follows the node that MoveFile returns, with that node's item; on null it
    // stays as it is.
    if (const LFileSystemNode* const added = m_compilation.MoveFile(*node, *folder)) {
        TreeSelectItem(tree, added->AttachedObject());
        TreeExpandItem(tree, folder->AttachedObject());
    }
}

// The target is a gap between rows, counted with the moved row still in place. Row 1 dropped at 3
// ends as row 2; dropped at 2 it is where it was, and nothing is moved.
void MainDialog::OnListRowMoved(int32_t list, int32_t target)
{
    const int32_t row = ListGetSelectedRow(list);
    target = std::max(0, target);
    if (row < target)
        target--; // the row itself goes from before it
    if (row < 0 || row == target)
        return;
    m_compilation.MoveRow(row, target);
    ListSelectRow(list, target);
    ShowChanges();
}

void MainDialog::UpdateListBackground()
{
    ListSetBackgroundImage(kList, ListGetRowCount(kList) ? 0 : 370);
}

bool MainDialog::CanEditListRowName(int32_t)
{
    return m_compilation->disk_type != kAudioCd && !m_songs.IsPlaying();
}
