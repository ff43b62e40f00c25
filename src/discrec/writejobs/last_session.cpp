#include "discrec/writejobs/last_session.h"

#include "discrec/filesystems/byte_writer.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/filesystems/udf_volume.h"
#include "discrec/writejobs/disc_track_info.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <unistd.h>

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

// An anchor knows where it stands.
void MoveAnchor(std::string& anchor, int64_t place)
{
    constexpr size_t kSum = 4, kPlace = 12, kTag = 16;
    ByteWriter number;
    number.U32(uint32_t(place));
    anchor.replace(kPlace, number.Size(), number.Bytes());
    anchor[kSum] = 0;
    anchor[kSum] = char(std::accumulate(anchor.begin(), anchor.begin() + kTag, 0));
}

} // namespace

bool ShowLastSession(platform::ScsiDevice& drive, int64_t session_start, int image)
{
    if (session_start == 0)
        return true;
    const auto write = [image](int64_t number, const std::string& sector) {
        return pwrite(image, sector.data(), kSectorSize, number * kSectorSize) == ssize_t(kSectorSize);
    };
    const int64_t disc_end = lseek(image, 0, SEEK_END) / int64_t(kSectorSize);
    std::string anchor = ReadSectors(drive, session_start + kAnchor, 1);
    // Without UDF in the first session there may be a file in the anchor's place.
    const bool has_udf =
        IsUdfAnchor(anchor, uint32_t(session_start + kAnchor)) && IsUdfAnchor(ReadSectors(drive, kAnchor, 1), kAnchor);
    if (has_udf) {
        MoveAnchor(anchor, kAnchor);
        if (!write(kAnchor, anchor))
            return false;
    }
    for (int64_t number = kFirstDescriptor; number < kFirstDescriptor + kMostDescriptors; number++) {
        std::string sector = ReadSectors(drive, session_start + number, 1);
        if (IsDescriptor(sector)) {
            CountFromStartOfDisc(sector, session_start, disc_end);
        } else if (!has_udf || !TellsOfUdf(sector)) {
            // What only an older session had, such as UDF, would hide the new files.
            const std::string older = ReadSectors(drive, number, 1);
            if (number == kFirstDescriptor || (!IsDescriptor(older) && !TellsOfUdf(older) && !IsChecksum(older)))
                break;
            sector.assign(kSectorSize, '\0');
        }
        if (!write(number, sector))
            return false;
    }
    return true;
}
