#pragma once

#include "foundation/rational.h"
#include "media/dvd/packs.h"

// The navigation pack opens each VOBU, a group of pictures with its sound: it tells the player where the neighbours
// lie.
namespace dvd {

// Where fields of it lie in the pack.
namespace nav {
constexpr size_t kPci = 45; // presentation control
constexpr size_t kPciSector = 45;
constexpr size_t kStartTime = 57;
constexpr size_t kEndTime = 61;
constexpr size_t kSequenceEndTime = 65;
constexpr size_t kPciElapsedTime = 69;
constexpr size_t kDsi = 1031; // data search
constexpr size_t kClock = 1031;
constexpr size_t kDsiSector = 1035;
constexpr size_t kEndAddress = 1039;
constexpr size_t kReferenceEnds = 1043;
constexpr size_t kVobId = 1055;
constexpr size_t kCellId = 1058;
constexpr size_t kDsiElapsedTime = 1059;
constexpr size_t kVobStartTime = 1075;
constexpr size_t kVobEndTime = 1079;
constexpr size_t kNextVideo = 1265; // 42 addresses of VOBUs, the last is the previous one with pictures
constexpr size_t kHalfSecondForward = 1341;
constexpr size_t kNextVobu = 1345;
constexpr size_t kPreviousVobu = 1349;
constexpr size_t kPreviousVideo = 1429;
constexpr size_t kFirstSound = 1433;
constexpr size_t kEnd = 1577; // only zeros follow
} // namespace nav

constexpr uint32_t kNoVobu = 0x3FFFFFFF;
constexpr uint32_t kNoVideo = 0xBFFFFFFF;
constexpr uint32_t kIsThere = 0x80000000; // together with a distance in sectors

// What the writer of a film knows of a VOBU. Addresses are sectors from the navigation pack on, times 90,000ths.
struct Vobu {
    int64_t clock = 0;
    uint32_t sector = 0; // of the navigation pack in the title
    uint32_t sector_count = 0;
    uint32_t previous_sector_count = 0; // 0 for the first
    bool is_last = false;
    std::array<uint32_t, 3> reference_ends = {}; // where the first pictures end that others need
    uint32_t first_sound = 0;                    // 0 when there is none
    int64_t start_time = 0;
    int64_t end_time = 0;
    int64_t vob_start_time = 0;
    int64_t first_picture = 0; // its number in the title
    uint16_t vob_id = 1;
};

// A playing time as players read it: hours, minutes, seconds and pictures, two decimal digits each, and the frame rate.
uint32_t EncodePlaybackTime(int64_t seconds, int64_t pictures, bool is_pal);

Pack MakeNavPack(const Vobu& vobu, LRational time_base);

} // namespace dvd
