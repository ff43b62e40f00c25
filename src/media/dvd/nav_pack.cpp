/*
 * Builds the pack of 2048 bytes that opens a VOBU from a filled Vobu, keeping no state between
 * calls. MakeNavPack lays the headers over zeros, then sets single fields at the offsets of the
 * nav namespace; what it doesn't set stays zero. Playing times pass through WriteElapsedTime,
 * which splits a count of pictures into seconds and a rest, and EncodePlaybackTime, which packs
 * both into four bytes.
 */
#include "media/dvd/nav_pack.h"

#include "foundation/big_endian.h"

#include <algorithm>

namespace dvd {

namespace {

// One stream of pictures, one of sound, and the buffers that they need.
constexpr uint8_t kSystemHeader[] = {0x00, 0x00, 0x01, 0xBB, 0x00, 0x12, 0x80, 0xC4, 0xE1, 0x04, 0xE1, 0x7F, 0xB9, 0xE0,
    0xE8, 0xB8, 0xC0, 0x20, 0xBD, 0xE0, 0x3A, 0xBF, 0xE0, 0x02};
constexpr uint8_t kPciHeader[] = {0x00, 0x00, 0x01, 0xBF, 0x03, 0xD4, 0x00};
constexpr uint8_t kDsiHeader[] = {0x00, 0x00, 0x01, 0xBF, 0x03, 0xFA, 0x01};

// The playing time of so many pictures.
void WriteElapsedTime(uint8_t* out, int64_t pictures, LRational time_base)
{
    const int64_t seconds = pictures * time_base.num / time_base.den;
    // Rounded up to the first picture that begins in this second. At 1/25, 60 pictures give 2
    // seconds, 50 pictures before them and a rest of 10.
    const int64_t before = (seconds * time_base.den + time_base.num - 1) / time_base.num; // this second
    WriteBig32(out, EncodePlaybackTime(seconds, pictures - before, time_base.num == 1));
}

} // namespace

uint32_t EncodePlaybackTime(int64_t seconds, int64_t pictures, bool is_pal)
{
    const auto digits = [](int64_t value) { return uint32_t(value / 10 << 4 | value % 10); };
    // Fewer than 40 pictures leave the top two bits of the last byte free for the frame rate: 3725
    // seconds and 10 pictures of PAL give 0x01020550.
    return digits(seconds / 3600) << 24 | digits(seconds / 60 % 60) << 16 | digits(seconds % 60) << 8 |
           digits(pictures) | (is_pal ? 0x40 : 0xC0);
}

Pack MakeNavPack(const Vobu& vobu, LRational time_base)
{
    Pack pack = {};
    uint8_t* const out = pack.data();
    WritePackHeader(out, vobu.clock);
    std::ranges::copy(kSystemHeader, out + kPackHeaderSize);

    std::ranges::copy(kPciHeader, out + nav::kPci - sizeof kPciHeader);
    WriteBig32(out + nav::kPciSector, vobu.sector);
    WriteBig32(out + nav::kStartTime, vobu.start_time);
    WriteBig32(out + nav::kEndTime, vobu.end_time);
    WriteBig32(out + nav::kSequenceEndTime, vobu.is_last ? vobu.end_time : 0);
    WriteElapsedTime(out + nav::kPciElapsedTime, vobu.first_picture, time_base);

    std::ranges::copy(kDsiHeader, out + nav::kDsi - sizeof kDsiHeader);
    WriteBig32(out + nav::kClock, vobu.clock / 300);
    WriteBig32(out + nav::kDsiSector, vobu.sector);
    // The last sector, counted from this pack, so the count must be at least 1. ScanFile adds the
    // 1 again to find the next VOBU.
    WriteBig32(out + nav::kEndAddress, vobu.sector_count - 1);
    for (size_t i = 0; i < vobu.reference_ends.size(); i++)
        WriteBig32(out + nav::kReferenceEnds + 4 * i, vobu.reference_ends[i]);
    WriteBig16(out + nav::kVobId, std::max<uint16_t>(vobu.vob_id, 1));
    out[nav::kCellId] = 1;
    WriteElapsedTime(out + nav::kDsiElapsedTime, vobu.first_picture, time_base);
    WriteBig32(out + nav::kVobStartTime, vobu.vob_start_time);
    WriteBig32(out + nav::kVobEndTime, vobu.end_time); // until the VOB's is known

    // This must come first, as the lines below overwrite the few addresses that are known.
    for (size_t place = nav::kNextVideo; place < nav::kFirstSound; place += 4)
        WriteBig32(out + place, kNoVobu);
    // VOBUs lie back to back, so the next one is as far away as this one is long: 120 sectors give
    // 0x80000078.
    const uint32_t next = vobu.is_last ? kNoVideo : vobu.sector_count | kIsThere;
    WriteBig32(out + nav::kNextVideo, next);
    WriteBig32(out + nav::kNextVobu, vobu.is_last ? kNoVobu : next);
    if (!vobu.is_last)
        WriteBig32(out + nav::kHalfSecondForward, next);
    const bool is_first = vobu.previous_sector_count == 0;
    const uint32_t previous = vobu.previous_sector_count | kIsThere;
    WriteBig32(out + nav::kPreviousVobu, is_first ? kNoVobu : previous);
    WriteBig32(out + nav::kPreviousVideo, is_first ? kNoVideo : previous);
    WriteBig16(out + nav::kFirstSound, vobu.first_sound);
    return pack;
}

} // namespace dvd
