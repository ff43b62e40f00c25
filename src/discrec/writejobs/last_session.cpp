#include "discrec/writejobs/last_session.h"

#include "discrec/filesystems/udf_tag.h"
#include "discrec/filesystems/udf_volume.h"
#include "discrec/writejobs/disc_track_info.h"

#include <algorithm>
#include <numeric>
#include <unistd.h>
#include <utility>

namespace {

constexpr int64_t kFirstDescriptor = 16, kMostDescriptors = 16, kAnchor = UdfVolume::kAnchorSector;

bool IsDescriptor(const std::string& sector)
{
    return sector.size() == kSectorSize && sector.compare(1, 5, "CD001") == 0;
}

bool TellsOfUdf(const std::string& sector)
{
    const std::string mark = sector.size() == kSectorSize ? sector.substr(1, 5) : "";
    return mark == "BEA01" || mark == "NSR02" || mark == "NSR03" || mark == "TEA01";
}

// A checksum of the descriptors, behind them: xorriso refuses discs on which it is another one.
bool IsChecksum(const std::string& sector)
{
    return sector.starts_with("libisofs_sb_checksum_tag");
}

// A session counts its size from its own start, or already from that of the disc.
void CountFromStartOfDisc(std::string& descriptor, int64_t session_start, int64_t disc_end)
{
    constexpr char kPrimary = 1, kUnicode = 2;
    constexpr size_t kVolumeSize = 80;
    if (descriptor[0] != kPrimary && descriptor[0] != kUnicode)
        return;
    ByteWriter size;
    size.Both32(uint32_t(std::min(session_start + ReadU32(descriptor, kVolumeSize), disc_end)));
    descriptor.replace(kVolumeSize, size.Size(), size.Bytes());
}

// A sector of UDF knows where it stands.
void MoveUdfSector(std::string& sector, int64_t distance)
{
    constexpr size_t kSum = 4, kPlace = 12, kTag = 16;
    ByteWriter number;
    number.U32(uint32_t(ReadU32(sector, kPlace) + distance));
    sector.replace(kPlace, number.Size(), number.Bytes());
    sector[kSum] = 0;
    sector[kSum] = char(std::accumulate(sector.begin(), sector.begin() + kTag, 0));
}

bool WriteSector(int image, int64_t number, const std::string& sector)
{
    return pwrite(image, sector.data(), kSectorSize, number * kSectorSize) == ssize_t(kSectorSize);
}

} // namespace

bool ShowLastSession(platform::ScsiDevice& drive, int64_t session_start, int image)
{
    if (session_start == 0)
        return true;
    const int64_t disc_end = lseek(image, 0, SEEK_END) / int64_t(kSectorSize);
    std::string anchor = ReadSectors(drive, session_start + kAnchor, 1);
    // Without UDF in the first session there may be a file in the anchor's place.
    const bool has_udf =
        IsUdfAnchor(anchor, uint32_t(session_start + kAnchor)) && IsUdfAnchor(ReadSectors(drive, kAnchor, 1), kAnchor);
    if (has_udf) {
        MoveUdfSector(anchor, -session_start);
        if (!WriteSector(image, kAnchor, anchor))
            return false;
    }
    bool hides_udf = false;
    for (int64_t number = kFirstDescriptor; number < kFirstDescriptor + kMostDescriptors; number++) {
        std::string sector = ReadSectors(drive, session_start + number, 1);
        if (IsDescriptor(sector)) {
            CountFromStartOfDisc(sector, session_start, disc_end);
        } else if (!has_udf || !TellsOfUdf(sector)) {
            // What only an older session had, such as UDF, would hide the new files.
            const std::string older = ReadSectors(drive, number, 1);
            if (number == kFirstDescriptor || (!IsDescriptor(older) && !TellsOfUdf(older) && !IsChecksum(older)))
                break;
            hides_udf |= TellsOfUdf(older);
            sector.assign(kSectorSize, '\0');
        }
        if (!WriteSector(image, number, sector))
            return false;
    }
    // Archive managers look for nothing but the anchor.
    return !hides_udf || !IsUdfAnchor(ReadSectors(drive, kAnchor, 1), kAnchor) ||
           WriteSector(image, kAnchor, std::string(kSectorSize, '\0'));
}

std::optional<MovedSector> FindLastSectorAgain(const DiscImageReader::ReadSectors& read, int64_t end)
{
    constexpr uint32_t kLargestUnit = 32; // of a Blu-ray disc
    const int64_t new_end = int64_t(RoundUp(uint64_t(end), kLargestUnit));
    DiscImageReader reader;
    reader.Open(read);
    if (new_end == end || !reader.IsReadFromEnd())
        return {};
    std::string last = read(uint32_t(end - 1), 1);
    if (last.size() != kSectorSize || !IsUdfFileRecord(last))
        return {};
    MoveUdfSector(last, new_end - end);
    return MovedSector{new_end - 1, std::move(last)};
}

bool KeepLastSectorLast(platform::ScsiDevice& drive, int64_t end, int image)
{
    const auto last =
        FindLastSectorAgain([&drive](uint32_t first, uint32_t count) { return ReadSectors(drive, first, count); }, end);
    return !last || WriteSector(image, last->number, last->content);
}
