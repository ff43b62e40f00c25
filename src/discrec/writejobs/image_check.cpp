#include "discrec/writejobs/image_check.h"

#include "discrec/filesystems/byte_writer.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/filesystems/source_file.h"
#include "foundation/files/file.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/base/files.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <filesystem>
#include <optional>
#include <string_view>

namespace {

constexpr int64_t kRawSector = 2352; // with what surrounds the 2048 bytes of data, or of music
constexpr int64_t kPause = 150;      // sectors before the first track

// The file systems of discs begin behind these bytes, and no other one is as small.
constexpr int64_t kFreeBytes = 16 * int64_t(kSectorSize);

// Several programs save CDs like that, as ".img" or ".bin". 0 for other images.
int64_t FindRawSectorSize(LFile& file, const std::string& path, const DiscImageReader& image)
{
    if (image.FindDataEnd())
        return 0;
    // The label of the data, behind what surrounds it. Some have the pause before it.
    constexpr int64_t kLabel = 16;
    constexpr std::string_view kLabelMark = "CD001";
    for (const int64_t sector : {int64_t(2336), kRawSector, int64_t(2448)})
        for (const int64_t first : {int64_t(0), kPause})
            for (const int64_t header : {0, 8, 16, 24})
                if (file.ReadAt((first + kLabel) * sector + header + 1, kLabelMark.size()) == kLabelMark)
                    return sector;
    constexpr std::string_view kSectorMark("\0\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\0", 12);
    const int64_t size = file.Size();
    constexpr int64_t kWithSubchannels = 2448;
    const bool may_be_data = size % int64_t(kSectorSize) == 0 && LStrToLower(LGetFileExtension(path)) != ".bin";
    const bool may_be_music = size > 0 && !may_be_data && (size % kRawSector == 0 || size % kWithSubchannels == 0);
    return may_be_music || file.ReadAt(0, kSectorMark.size()) == kSectorMark ? kRawSector : 0;
}

// Images are often downloaded like that, and some keep the name that they have when they are unpacked.
bool IsPacked(LFile& file)
{
    constexpr const char* kBeginnings[] = {"\x1f\x8b\x08", "BZh", "\xfd\x37zXZ", "\x28\xb5\x2f\xfd", "PK\3\4",
        "7z\xbc\xaf\x27\x1c", "Rar!", "IsZ!", "CISO", "DAA", "MSWIM", "QFI\xfb", "KDMV", "ECM"};
    constexpr int64_t kEndOfDmg = 512;
    const std::string beginning = file.ReadAt(0, 8);
    return std::ranges::any_of(kBeginnings, [&beginning](const char* mark) { return beginning.starts_with(mark); }) ||
           file.ReadAt(std::max<int64_t>(file.Size() - kEndOfDmg, 0), 4) == "koly";
}

// Those that hold music, or several tracks, with a list of them that no other program writes to the disc.
bool IsOfOneProgram(const std::string& path)
{
    constexpr std::string_view kExtensions[] = {".nrg", ".cdi", ".b5t", ".bwt", ".c2d", ".mdx", ".pdi", ".uif"};
    return std::ranges::find(kExtensions, LStrToLower(LGetFileExtension(path))) != std::end(kExtensions);
}

// Servers send one in place of the download: it asks something, or tells that the image has moved.
bool IsWebPage(LFile& file)
{
    const std::string beginning = LStrToLower(file.ReadAt(0, 512));
    return beginning.find("<!doctype html") != std::string::npos || beginning.find("<html") != std::string::npos;
}

// File panels show them, too, under "All Files". Photos have many extensions.
bool IsFilmOrSuch(LFile& file, const std::string& path)
{
    const std::string beginning = file.ReadAt(0, 8);
    if (beginning.starts_with("\xff\xd8\xff") || beginning.ends_with("ftyp")) // JPEG, and what phones save
        return true;
    using enum LFileKind;
    const LFileKind kind = LGetFileKind(path);
    return kind == Film || kind == Song || kind == Picture || kind == Project || kind == NoMedia;
}

// Other file systems than those of discs know how large the blocks of their disk are. Computers don't take them from a
// disc when its own are larger.
bool HasSmallBlocks(LFile& file)
{
    const std::string start = file.ReadAt(0, 2048);
    if (start.size() < 2048)
        return false;
    const std::string_view text = start;
    constexpr size_t kNtfs = 3, kFat = 54, kFat32 = 82, kBlockSize = 11;
    if (text.substr(kNtfs).starts_with("NTFS") || text.substr(kFat).starts_with("FAT") ||
        text.substr(kFat32).starts_with("FAT"))
        return ReadU16(start, kBlockSize) < kSectorSize;
    constexpr size_t kExFat = 3, kBlockBits = 108;
    if (text.substr(kExFat).starts_with("EXFAT"))
        return start[kBlockBits] < 11;
    constexpr size_t kExt = 1024, kExtMark = kExt + 56, kExtBlocks = kExt + 24;
    if (ReadU16(start, kExtMark) == 0xEF53)
        return start[kExtBlocks] == 0; // 1 KB
    constexpr int64_t kAnchor = 256;   // the block of UDF that leads to all others
    return std::ranges::any_of(std::array<int64_t, 2>{512, 1024}, [&file](int64_t block_size) {
        const std::string anchor = file.ReadAt(kAnchor * block_size, 16);
        return anchor.size() == 16 && ReadU16(anchor, 0) == 2 && ReadU32(anchor, 12) == kAnchor;
    });
}

// Many systems are offered as an image for discs and as another one for memory sticks, which has partitions. Images of
// floppy disks have none.
bool IsForOtherDisks(LFile& file)
{
    constexpr size_t kTable = 446, kEntry = 16, kType = 4, kSignature = 510, kSize = 512;
    const std::string start = file.ReadAt(0, kSize);
    if (HasSmallBlocks(file))
        return true;
    if (start.size() < kSize || ReadU16(start, kSignature) != 0xAA55)
        return false;
    bool has_partition = false;
    for (size_t at = kTable; at < kSignature; at += kEntry) {
        const bool is_entry = (start[at] & 0x7F) == 0; // else it is the program of a file system without partitions
        if (!is_entry)
            return false;
        has_partition |= start[at + kType] != 0;
    }
    return has_partition;
}

// Some programs save the silent pause before the first track, too.
bool BeginsWithPause(LFile& file)
{
    DiscImageReader behind_pause;
    behind_pause.Open([&file](uint32_t first, uint32_t count) {
        return file.ReadAt((kPause + first) * int64_t(kSectorSize), count * kSectorSize);
    });
    return behind_pause.FindDataEnd().has_value() &&
           file.ReadAt(0, kPause * kSectorSize).find_first_not_of('\0') == std::string::npos;
}

ImageFault FindFault(const std::string& path)
{
    LFile file = LOpenToRead(path);
    DiscImageReader image;
    if (!file.IsOpen() || !image.Open(path))
        return {}; // who writes it will tell
    if (platform::hidesSize(path))
        return {LFormat("%s: %s", path, kHidesSize), true};
    if (const int64_t sector = FindRawSectorSize(file, path, image))
        return {LFormat("%s holds raw CD sectors of %d bytes, which no computer could read on the disc", path, sector),
            true};
    const bool is_known = image.FindDataEnd().has_value();
    if (!is_known && IsPacked(file))
        return {LFormat("%s is packed, and no computer could read it on the disc. Unpack it first", path), true};
    if (!is_known && IsOfOneProgram(path))
        return {LFormat("%s can only be burned with the program that made it", path), true};
    if (!is_known && IsWebPage(file))
        return {LFormat("%s is no image, but a web page that came in its place. Download it again", path), true};
    if (!is_known && BeginsWithPause(file))
        return {LFormat("%s begins with the pause before the first track, which no computer expects on the disc", path),
            true};
    if (!is_known && IsFilmOrSuch(file, path))
        return {LFormat("%s is no image of a disc, and nothing could open it there", path)};
    if (LFileExists(path + ".aria2")) // which has given it its full size at once
        return {LFormat("%s is incomplete: it is still being downloaded", path)};
    const int64_t size = file.Size(), end = image.FindFileSystemEnd(size / kSectorSize) * int64_t(kSectorSize);
    constexpr std::string_view kLists[] = {".cue", ".ccd", ".mds", ".toc"};
    if (!is_known && std::ranges::find(kLists, LStrToLower(LGetFileExtension(path))) != std::end(kLists))
        return {LFormat("%s only tells what is in the image beside it. Choose that one", path), true};
    if (!is_known && size > 0 && size <= kFreeBytes) // such as "Not Found", or a list of the tracks of a ".bin"
        return {LFormat("%s is too small for an image. Failed downloads leave such files", path)};
    if (!is_known && end == 0 && IsForOtherDisks(file))
        return {LFormat("%s is made for memory sticks, cards or floppy disks. On a disc no computer starts from it or "
                        "finds its files",
            path)};
    std::string half = DescribeHalf(size, end);
    if (half.empty() && size < end && image.HasFileBehind(int64_t(SectorsFor(size)))) // not only padding
        half = "is incomplete: its end is missing";
    return {half.empty() ? half : path + " " + half};
}

} // namespace

std::string DescribeHalf(int64_t bytes, int64_t whole)
{
    constexpr int64_t kPadding = kPaddingBlocks * int64_t(kSectorSize), kMegabyte = 1000000;
    if (whole <= bytes + kPadding)
        return {};
    return LFormat("is incomplete: %d of %d MB are there", bytes / kMegabyte, (whole + kMegabyte - 1) / kMegabyte);
}

bool IsNameTaken(const std::string& path)
{
    std::error_code failed;
    return std::filesystem::exists(path, failed) && std::filesystem::file_size(path, failed) != 0;
}

std::optional<ImageFault> FindImageFault(LPerson& person, const std::string& path)
{
    return LFindOrLeave(person, "Looking at the image", [path](LTaskProgress&) { return FindFault(path); });
}

BurnErrorCode FindReasonAgainstImage(const std::string& path, uint64_t size)
{
    std::error_code failed;
    if (std::filesystem::is_block_file(path, failed))
        return BurnErrorCode(kImageNotWritten, LFormat("%s: this is a disk, and all its files would be lost", path));
    if (!platform::mayReplace(path))
        return BurnErrorCode(kImageNotWritten, LFormat("%s: %s", path, LFindReasonNotToWrite(path, errno)));
    platform::deleteUnfinished(LGetFolderFromPath(path));
    if (platform::freeBytes(path) < size)
        return BurnErrorCode(kNoHardDriveSpace, path);
    if (platform::largestFile(path) < size)
        return BurnErrorCode(
            kImageNotWritten, LFormat("%s: this drive is formatted with FAT and takes no files of 4 GB or more", path));
    return kNoErrors;
}

BurnErrorCode FindReasonAgainstImage(LPerson& person, const std::string& path, uint64_t size)
{
    return LFindOrLeave(person, "Looking at the image's folder", [path, size](LTaskProgress&) {
        return FindReasonAgainstImage(path, size);
    }).value_or(kCanceled);
}
