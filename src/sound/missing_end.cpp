#include "sound/missing_end.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/little_endian.h"
#include "sound/pcm_file_source.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>
#include <unistd.h>

static constexpr int64_t kUnknown = int64_t(1) << 48; // or more: nobody came back to tell it

static int64_t Size(uint32_t high, uint32_t low)
{
    return int64_t(std::min(uint64_t(high) << 32 | low, uint64_t(kUnknown)));
}

static int64_t LittleSize(const uint8_t* in)
{
    return Size(ReadLittle32(in + 4), ReadLittle32(in));
}

// Where the chunk ends that holds the sound; 0 when that isn't told. Titles in front of it may have been changed since.
static int64_t FindStatedEnd(LFile& file)
{
    uint8_t start[24] = {}, header[24] = {};
    file.Read(start, sizeof start);
    const auto begins_with = [&start](const char* mark) { return memcmp(start, mark, strlen(mark)) == 0; };
    if (begins_with("RIFF"))
        return LIsToldSize(ReadLittle32(start + 4)) ? 8 + int64_t(ReadLittle32(start + 4)) : 0;
    if (begins_with("riff")) // Wave64
        return LittleSize(start + 16);
    if (begins_with("\x30\x26\xB2\x75\x8E\x66\xCF\x11")) { // Windows Media
        const int64_t data = LittleSize(start + 16);
        return file.Seek(data) && file.Read(header, sizeof header) ? data + LittleSize(header + 16) : 0;
    }
    if (begins_with("caff")) // Core Audio
        for (int64_t at = 8; file.Seek(at) && file.Read(header, 12) == 12;) {
            at += 12 + Size(ReadBig32(header + 4), ReadBig32(header + 8));
            if (memcmp(header, "data", 4) == 0)
                return at;
        }
    return 0;
}

// Nothing was written there, or a memory card has lost it: where they are erased, all bits are set.
static bool IsEmpty(const std::string& bytes)
{
    const char nothing = bytes.starts_with('\xFF') ? '\xFF' : '\0';
    return bytes.find_first_not_of(nothing) == std::string::npos;
}

// Where the zeros begin that end at a place, or the ones: many, because films are padded with these in each packet.
static int64_t FindLastBytes(LFile& file, int64_t end)
{
    constexpr int64_t kBlock = 1 << 16;
    while (end > 0) {
        const int64_t start = (end - 1) / kBlock * kBlock;
        const std::string bytes = file.ReadAt(start, end - start);
        if (!IsEmpty(bytes)) {
            constexpr size_t kMostOnes = 4096;
            const size_t ones = bytes.find_last_not_of('\xFF') + 1;
            return start + int64_t(bytes.size() - ones > kMostOnes ? ones : bytes.find_last_not_of('\0') + 1);
        }
        end = start;
    }
    return 0;
}

double LFindMissingEnd(const std::string& path, bool never_ends_in_zeros)
{
    LFile file = LOpenToRead(path);
    const int64_t size = file.Size();
    const int64_t there = never_ends_in_zeros ? FindLastBytes(file, size) : size;
    file.Seek(0);
    const int64_t stated = std::max(FindStatedEnd(file), size);
    return there > 0 && stated > there && stated < kUnknown ? double(stated - there) / double(there) : 0;
}

// Of a box of MPEG-4 or QuickTime, with its header; 0 when it goes to the end of the file.
static int64_t BoxSize(const uint8_t* header)
{
    const int64_t size = ReadBig32(header);
    return size == 1 ? Size(ReadBig32(header + 8), ReadBig32(header + 12)) : size;
}

// Those of MPEG-4 or QuickTime, one after the other; the last one may go on behind the end of the file.
struct Boxes {
    int64_t end = 0; // 0: it has none, or that of the last one isn't told
    std::string last;
    bool has_fragments = false; // each with its own table, as recorders and streaming sites write them
};

static Boxes LookThroughBoxes(LFile& file)
{
    constexpr int64_t kHeader = 16, kSmallest = 8;
    Boxes boxes;
    for (std::string header; (header = file.ReadAt(boxes.end, kHeader)).size() == kHeader;) {
        const int64_t size = BoxSize(reinterpret_cast<const uint8_t*>(header.data()));
        boxes.last = header.substr(4, 4);
        if (size < kSmallest || (boxes.end == 0 && boxes.last != "ftyp"))
            return {};
        boxes.has_fragments |= boxes.last == "moof";
        boxes.end += size;
    }
    return boxes;
}

// Of Matroska: the first byte tells by its leading zeros how many follow, at most 7. Goes on to what stands behind
// them.
static int64_t ReadVarying(const uint8_t*& at)
{
    const int further = std::min(std::countl_zero(*at), 7);
    int64_t number = *at++ & (0x7F >> further);
    for (int i = 0; i < further; i++)
        number = number << 8 | *at++;
    return number;
}

static int64_t FindEndOfMatroska(LFile& file)
{
    constexpr std::string_view kHeader("\x1A\x45\xDF\xA3"), kSegment("\x18\x53\x80\x67");
    constexpr int64_t kLook = 256, kLongestNumber = 8;
    const std::string start = file.ReadAt(0, kLook);
    const auto* const bytes = reinterpret_cast<const uint8_t*>(start.data());
    if (start.size() < kLook || !start.starts_with(kHeader))
        return 0;
    const uint8_t* at = bytes + kHeader.size();
    const int64_t size = ReadVarying(at), segment = at - bytes + size;
    if (segment > kLook - int64_t(kSegment.size()) - kLongestNumber ||
        start.substr(segment, kSegment.size()) != kSegment)
        return 0;
    at = bytes + segment + kSegment.size();
    const int64_t content = ReadVarying(at);
    return at - bytes + content;
}

// Flash films tell behind each piece how long it was.
static bool EndsInFlashTag(LFile& file)
{
    constexpr int64_t kHeader = 11, kLength = 4;
    if (file.ReadAt(0, 3) != "FLV")
        return false;
    const std::string length = file.ReadAt(std::max<int64_t>(file.Size() - kLength, 0), kLength);
    const int64_t size = length.size() == kLength ? ReadBig32(length.data()) : 0;
    const int64_t start = file.Size() - kLength - size;
    const std::string header = start > 0 ? file.ReadAt(start, kLength) : "";
    return header.size() < kLength || (ReadBig32(header.data()) & 0xFFFFFF) + kHeader != size;
}

bool LIsFilmCut(const std::string& path)
{
    LFile file = LOpenToRead(path);
    const int64_t stated = std::max({FindStatedEnd(file), LookThroughBoxes(file).end, FindEndOfMatroska(file)});
    constexpr int64_t kMostZeros = 1 << 16; // many programs make the file as large as it becomes, and fill it then
    return (stated > file.Size() && stated < kUnknown) || EndsInFlashTag(file) ||
           file.Size() - FindLastBytes(file, file.Size()) > kMostZeros;
}

bool LIsWholeMatroska(const std::string& path)
{
    LFile file = LOpenToRead(path);
    const int64_t end = FindEndOfMatroska(file);
    return end > 0 && end <= file.Size() && !LIsFilmCut(path);
}

static bool EndsInOggPage(LFile& file)
{
    constexpr std::string_view kMark("OggS\0", 5);
    constexpr size_t kLongestPage = 27 + 255 + 255 * 255, kPartCount = 26, kParts = 27;
    if (file.ReadAt(0, kMark.size()) != kMark)
        return false;
    const std::string end = file.ReadAt(std::max<int64_t>(file.Size() - int64_t(kLongestPage), 0), kLongestPage);
    const size_t begin = end.rfind(kMark);
    if (begin == end.npos)
        return false;
    const std::string page = end.substr(begin);
    const size_t parts = page.size() > kPartCount ? uint8_t(page[kPartCount]) : 0;
    if (page.size() < kParts + parts)
        return true;
    const uint8_t* const sizes = reinterpret_cast<const uint8_t*>(&page[kParts]);
    return page.size() < std::accumulate(sizes, sizes + parts, kParts + parts);
}

// Of a camcorder or a Blu-ray disc: these put the time before each packet, and write only whole ones. Recordings of
// television, which have no times there, may end anywhere when they are stopped.
static bool EndsInTimedPacket(LFile& file)
{
    constexpr int64_t kPacket = 192, kMark = 4, kPackets = 16;
    const int64_t rest = file.Size() % kPacket, start = file.Size() - rest - kPackets * kPacket;
    if (rest == 0 || start < 0)
        return false;
    const std::string packets = file.ReadAt(start, kPackets * kPacket);
    int64_t marks = 0;
    for (size_t at = kMark; at < packets.size(); at += kPacket)
        marks += packets[at] == 'G';
    return marks == kPackets;
}

static bool EndsInFragment(LFile& file)
{
    const Boxes boxes = LookThroughBoxes(file);
    return boxes.end > file.Size() && boxes.has_fragments && (boxes.last == "moof" || boxes.last == "mdat");
}

bool LEndsInPacket(const std::string& path)
{
    LFile file = LOpenToRead(path);
    return EndsInOggPage(file) || EndsInTimedPacket(file) || EndsInFragment(file);
}

static constexpr int64_t kFirstLook = 16;

// False where a part can't be read: it may hold anything.
static bool IsEmptyAt(LFile& file, int64_t start, int64_t size)
{
    const std::string bytes = file.ReadAt(start, size);
    return int64_t(bytes.size()) == size && IsEmpty(bytes);
}

// Where a part ends that is to be skipped, when its header lies at a place; else 0.
static int64_t FindEndOfSpareRoom(const uint8_t* header, int64_t position)
{
    const auto has_name = [header](const char* name) { return memcmp(header + 4, name, 4) == 0; };
    if (has_name("free") || has_name("skip")) // MPEG-4 and QuickTime
        return position + BoxSize(header);
    if (has_name("JUNK")) // AVI
        return position + 12 + ReadLittle32(header + 8);
    if (header[0] != 0xEC || header[1] == 0) // Matroska
        return 0;
    const uint8_t* at = header + 1;
    const int64_t size = ReadVarying(at);
    return position + (at - header) + size;
}

// Programs that change a film's titles leave room for more. Where that ends around these zeros, or 0.
static int64_t FindSpareRoomAround(LFile& file, int64_t start, int64_t end)
{
    constexpr int64_t kHeader = 16;
    const int64_t zeros = FindLastBytes(file, start);
    for (int64_t header = std::max<int64_t>(zeros - kHeader, 0); header < zeros; ++header) {
        const std::string bytes = file.ReadAt(header, kHeader);
        const int64_t found =
            bytes.size() == kHeader ? FindEndOfSpareRoom(reinterpret_cast<const uint8_t*>(bytes.data()), header) : 0;
        if (found >= end && found <= file.Size())
            return found;
    }
    return 0;
}

static bool HasZeros(LFile& file, int64_t start, int64_t end, int64_t block)
{
    while (start + block <= end) {
        const int64_t next = start + block;
        const bool is_empty = IsEmptyAt(file, start, kFirstLook) && IsEmptyAt(file, start, block);
        const int64_t spare = is_empty ? FindSpareRoomAround(file, start, next) : next;
        if (spare == 0)
            return true;
        start = spare;
    }
    return false;
}

bool LHasZeros(const std::string& path, int64_t start, int64_t end, int64_t block)
{
    LFile file = LOpenToRead(path);
    return HasZeros(file, start, end, block);
}

bool LHasHole(const std::string& path, int64_t start, int64_t block)
{
    LFile file = LOpenToRead(path);
    return HasZeros(file, start, FindLastBytes(file, file.Size()), block);
}

bool LIsEmptyAtAny(const std::string& path, const std::vector<int64_t>& places)
{
    LFile file = LOpenToRead(path);
    const auto find = [&file](int64_t from, int what) {
        const int64_t found = lseek(file.Descriptor(), from, what);
        return found >= 0 ? found : INT64_MAX; // the disk doesn't know, or there is none
    };
    int64_t unwritten = 0, written = 0; // where the next hole begins and ends
    for (size_t i = 0; i < places.size(); i++) {
        if (places[i] >= written) {
            unwritten = find(places[i], SEEK_HOLE);
            written = find(unwritten, SEEK_DATA);
        }
        const bool is_worth_a_look = places[i] >= unwritten || i % (1 + places.size() / 100) == 0;
        if (is_worth_a_look && IsEmptyAt(file, places[i], kFirstLook))
            return true;
    }
    return false;
}
