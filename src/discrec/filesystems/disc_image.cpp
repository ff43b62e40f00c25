#include "discrec/filesystems/disc_image.h"

#include "discrec/filesystems/boot_image.h"
#include "discrec/filesystems/dvd_video_folder.h"
#include "discrec/filesystems/iso9660_tree.h"
#include "discrec/filesystems/open_files.h"
#include "discrec/filesystems/read_ahead.h"
#include "discrec/filesystems/source_file.h"
#include "discrec/filesystems/source_folders.h"
#include "discrec/filesystems/udf_volume.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"
#include "foundation/threads/run_or_leave.h"

#include <algorithm>
#include <ctime>
#include <optional>
#include <random>
#include <sys/stat.h>
#include <utility>

static constexpr uint32_t kFirstDescriptor = 16;
static constexpr uint64_t kMostSectors = 0xFFFF0000; // what 32 bits can count, with some room for the end

struct DiscImage::Layout {
    DiscFormat format;
    std::vector<ImageItem> items;
    std::vector<uint32_t> files; // indexes of items, in the order of their content on the disc
    SourceFolders folders;
    VolumeFacts facts;
    std::optional<Iso9660Tree> iso9660;
    std::optional<Iso9660Tree> joliet;
    std::optional<UdfVolume> udf;
    std::optional<BootImage> boot;

    DiscImageNotes changed_names;
    std::vector<const LFileSystemNode*> unreadable;

    bool Place(DiscImageNotes& notes);
    void LetGoOfTree();
    void WriteDescriptors(ImageOutput& out) const;
};

DiscImage::DiscImage() = default;
DiscImage::~DiscImage() = default;

// An empty set identifier would make two discs look like one to programs that remember discs.
static std::string MakeSetIdentifier(LDateTime time)
{
    return LFormat("%08x%08x", uint32_t(time), uint32_t(std::random_device()()));
}

static void NoteChangedNames(const std::vector<NamedItem>& names, const std::vector<ImageItem>& items,
    const char* file_system, DiscImageNotes& notes)
{
    for (size_t i = 1; i < names.size(); ++i) {
        const LFileSystemNode& node = *items[names[i].item].node;
        const std::string name = LUTF16ToUTF8(names[i].name);
        if (name != node.Name())
            notes.push_back(
                LFormat("\"%s\" is called \"%s\" on the disc, as %s allows.", PathOnDisc(node), name, file_system));
    }
}

LTaskResult DiscImage::Plan(
    LTaskProgress& progress, const LAbstractFileSystem& tree, const DiscImageSettings& settings, DiscImageNotes& notes)
{
    m_layout = std::make_unique<Layout>();
    Layout& layout = *m_layout;
    layout.format = GetDiscFormat(settings.disc_type);
    layout.facts.label = tree.Label();
    layout.facts.time = settings.time ? settings.time : time(nullptr);
    layout.facts.set_identifier = MakeSetIdentifier(layout.facts.time);

    if (!CollectItems(progress, *tree.GetRoot(), settings.left_out, layout.items, notes))
        return LTaskResult::Cancelled;
    auto folders = LFindOrLeave(
        progress, [paths = FindOuterFolders(layout.items)](LTaskProgress&) { return SourceFolders(paths); });
    if (!folders)
        return LTaskResult::Cancelled;
    layout.folders = std::move(*folders);
    layout.items.front().time = layout.facts.time; // the disc itself
    layout.files = OrderOfFiles(layout.items, layout.format.is_dvd_video);

    if (layout.format.iso9660) {
        layout.iso9660.emplace(Iso9660Tree::Kind::Primary, layout.items, layout.facts);
        if (!settings.boot_sectors.empty() && !layout.boot.emplace().Load(settings.boot_sectors, notes))
            return LTaskResult::Failed;
    }
    if (layout.format.joliet) {
        layout.joliet.emplace(Iso9660Tree::Kind::Joliet, layout.items, layout.facts);
        NoteChangedNames(layout.joliet->Names(), layout.items, "Joliet", layout.changed_names);
    }
    if (layout.format.udf_revision) {
        const ItemNameRule name = layout.format.is_dvd_video      ? DvdVideoName
                                  : layout.format.is_bluray_video ? BluRayVideoName
                                                                  : UdfName;
        layout.udf.emplace(layout.format.udf_revision, name, layout.items, layout.facts);
        NoteChangedNames(layout.udf->Names(), layout.items, "UDF", layout.changed_names);
    }
    const bool has_room = layout.Place(notes);
    layout.LetGoOfTree();
    return has_room ? LTaskResult::Done : LTaskResult::Failed;
}

void DiscImage::Layout::LetGoOfTree()
{
    for (uint32_t index : files)
        if (!items[index].is_readable)
            unreadable.push_back(items[index].node);
    for (ImageItem& item : items)
        item.node = nullptr;
}

// Decides where everything lies: descriptors, loader, folders, files, and the copies at the end.
bool DiscImage::Layout::Place(DiscImageNotes& notes)
{
    uint32_t folders = kFirstDescriptor + 4;
    if (udf)
        folders = udf->Place();
    if (boot)
        folders = boot->Place(folders);
    for (std::optional<Iso9660Tree>* tree : {&iso9660, &joliet}) {
        if (!*tree)
            continue;
        if (!(*tree)->CanHoldFolders()) {
            notes.push_back("There are more than 65535 folders. Choose UDF for this disc.");
            return false;
        }
        folders = (*tree)->Place(folders);
    }

    DvdVideoPlaces dvd_video_places;
    uint64_t sector = folders;
    for (uint32_t index : files) {
        ImageItem& file = items[index];
        if (udf && file.size > udf->LargestFile()) {
            notes.push_back(LFormat("\"%s\" is too large for a disc.", PathOnDisc(*file.node)));
            return false;
        }
        sector = RoundUp(sector, format.file_alignment);
        if (format.is_dvd_video && IsVideoFolder(*file.node->Parent()))
            sector = dvd_video_places.Find(file, sector);
        file.sector = uint32_t(sector);
        sector += SectorsFor(file.size);
        if (sector > kMostSectors) {
            notes.push_back("The files are too large for a disc.");
            return false;
        }
    }
    if (udf)
        sector = udf->PlaceSecondRecords(uint32_t(sector)) + 1; // and the last anchor
    facts.sector_count = uint32_t(RoundUp(std::max<uint64_t>(sector, kShortestTrack), format.write_unit));
    return true;
}

const DiscImageNotes& DiscImage::ChangedNames() const
{
    return m_layout->changed_names;
}

uint32_t DiscImage::SectorCount() const
{
    return m_layout->facts.sector_count;
}

const std::vector<const LFileSystemNode*>& DiscImage::UnreadableFiles() const
{
    return m_layout->unreadable;
}

// Files on memory sticks get other numbers once the system has forgotten them, and those on some shares have none.
bool DiscImage::IsSource(const std::string& path) const
{
    struct stat status;
    return stat(path.c_str(), &status) == 0 && std::ranges::any_of(m_layout->items, [&](const ImageItem& item) {
        return item.path == path || (item.inode && item.inode == status.st_ino && item.device == status.st_dev);
    });
}

std::string DiscImage::FindFileOn(uint64_t device) const
{
    const auto file = std::ranges::find_if(
        m_layout->items, [device](const ImageItem& item) { return item.is_readable && item.device == device; });
    return file == m_layout->items.end() ? std::string() : file->path;
}

void DiscImage::Write(ImageOutput& out, DamagedFiles& damaged)
{
    const Layout& layout = *m_layout;
    OpenFiles open(layout.items, layout.files, std::move(m_layout->folders)); // a stick can be unplugged once they go
    layout.WriteDescriptors(out);
    if (layout.udf)
        layout.udf->WriteVolume(out);
    if (layout.boot)
        layout.boot->WriteCatalogAndLoader(out);
    if (layout.iso9660)
        layout.iso9660->WriteFolders(out);
    if (layout.joliet)
        layout.joliet->WriteFolders(out);
    ReadAhead read_ahead(layout.items, layout.files);
    for (size_t i = 0; i < layout.files.size(); i++) {
        if (out.IsStopped())
            return;
        const ImageItem& file = layout.items[layout.files[i]];
        read_ahead.Reach(i);
        out.FillTo(file.sector);
        WriteSourceFile(out, file, open.Take(i).get(), damaged);
    }
    if (layout.udf) {
        layout.udf->WriteSecondRecords(out);
        out.FillTo(SectorCount() - 1);
        layout.udf->WriteAnchor(out);
    }
    out.FillTo(SectorCount());
}

void DiscImage::Layout::WriteDescriptors(ImageOutput& out) const
{
    out.FillTo(kFirstDescriptor);
    if (iso9660) {
        iso9660->WriteDescriptor(out);
        if (boot)
            boot->WriteDescriptor(out);
        if (joliet)
            joliet->WriteDescriptor(out);
        ByteWriter terminator;
        terminator.U8(255);
        terminator.Add("CD001");
        terminator.U8(1);
        terminator.PadToMultipleOf(kSectorSize);
        out.Write(terminator.Bytes());
    }
    if (udf)
        udf->WriteRecognition(out);
    else
        out.FillTo(kFirstDescriptor + 4);
}
