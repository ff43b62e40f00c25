#include "discrec/drives/disc_identity.h"

#include "discrec/filesystems/udf_tag.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <functional>
#include <numeric>

// FAT and exFAT have a byte in their first block that tells whether they are in use.
static size_t PlaceOfFatState(std::string_view block)
{
    constexpr size_t kState = 37, kName = 54, kStateOfFat32 = 65, kNameOfFat32 = 82, kStateOfExFat = 106;
    if (block.substr(3).starts_with("EXFAT   "))
        return kStateOfExFat;
    if (block.substr(kNameOfFat32).starts_with("FAT32   "))
        return kStateOfFat32;
    return block.substr(kName).starts_with("FAT1") ? kState : std::string_view::npos;
}

// ext2, ext3 and ext4 count in their first block how often they were used, and go on formatting what stands behind it.
// They have a number of their own.
static bool KeepNumberOfExt(std::span<uint8_t> blocks)
{
    constexpr size_t kMark = 1080, kNumber = 1128, kNumberLength = 16;
    if (blocks[kMark] != 0x53 || blocks[kMark + 1] != 0xef)
        return false;
    std::ranges::fill(blocks.first(kNumber), 0);
    std::ranges::fill(blocks.subspan(kNumber + kNumberLength), 0);
    return true;
}

void ForgetLastUse(std::span<uint8_t> blocks)
{
    constexpr size_t kSum = 4, kTag = 16;
    constexpr const char* kNtfsRecord = "FILE0"; // of a file, with the time when it was last read
    if (blocks.size() >= platform::kDataBlock && KeepNumberOfExt(blocks))
        return;
    for (; blocks.size() >= platform::kDataBlock; blocks = blocks.subspan(platform::kDataBlock)) {
        const std::string_view block(reinterpret_cast<const char*>(blocks.data()), platform::kDataBlock);
        if (const size_t state = PlaceOfFatState(block); state != std::string_view::npos)
            blocks[state] = 0;
        const uint8_t sum = std::accumulate(blocks.begin(), blocks.begin() + kTag, 0) - blocks[kSum];
        const bool is_udf_note =
            sum == blocks[kSum] && (UdfTagOf(block) == UdfTag::Integrity || IsUdfFileRecord(block));
        if (is_udf_note || block.starts_with(kNtfsRecord))
            std::fill_n(blocks.begin(), platform::kDataBlock, 0);
    }
}

// What can't be read, as on a music disc, tells nothing.
static void DigestBeginning(platform::ScsiDevice& drive, int64_t end, DiscIdentity& identity)
{
    std::string bytes;
    for (int64_t block = 0, count; block < end; block += count) {
        count = std::min<int64_t>(platform::kMostBlocksAtOnce, end - block);
        std::vector<uint8_t> part(count * platform::kDataBlock);
        if (!readDataBlocks(drive, block, part))
            break;
        ForgetLastUse(part);
        bytes.append(part.begin(), part.end());
    }
    identity.beginning = std::hash<std::string>()(bytes);
    identity.has_whole_beginning = int64_t(bytes.size()) == end * platform::kDataBlock;
}

DiscIdentity IdentifyDisc(const std::string& device, const platform::DiscState& disc)
{
    constexpr int64_t kBeginning = 512; // UDF has its label behind block 256
    DiscIdentity identity;
    if (disc.isBlank)
        return identity;
    for (const platform::DiscTrack& track : disc.tracks)
        identity.track_lengths.push_back(track.length);
    platform::ScsiDevice drive;
    const bool has_data = !disc.tracks.empty() && !disc.tracks.front().isAudio;
    if (has_data && drive.open(device))
        DigestBeginning(drive, std::min(kBeginning, disc.tracks.front().length), identity);
    return identity;
}

std::optional<DiscIdentity> DiscBeingRead::Identify() const
{
    platform::DiscState disc;
    if (askForDisc(m_device, disc) != platform::DriveAnswer::answered)
        return std::nullopt;
    return IdentifyDisc(m_device, disc);
}

// Where a disc is scratched, the drive reads now more, now less.
static bool MayBeSame(const DiscIdentity& a, const DiscIdentity& b)
{
    return a.track_lengths == b.track_lengths &&
           (a.beginning == b.beginning || !a.has_whole_beginning || !b.has_whole_beginning);
}

const char* DiscBeingRead::FindChange() const
{
    const std::optional<DiscIdentity> now = Identify();
    return !m_identity || !now || MayBeSame(*m_identity, *now) ? nullptr : "Another disc was put in while it was read";
}
