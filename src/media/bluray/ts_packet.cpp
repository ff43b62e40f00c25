/*
 * Builds the 188-byte packets of a transport stream in memory: pieces of picture or sound data,
 * clock packets, stuffing and tables. MakePacket is the start of them all and fills the packet
 * with 0xFF, so what later steps leave untouched is stuffing already. PAT and PMT get their
 * section header and checksum from MakeTable, while the SIT is copied in ready-made. Nothing is
 * remembered between calls: counters come from the caller, through TakeData or afterwards through
 * SetCounter.
 */
#include "media/bluray/ts_packet.h"

#include "foundation/big_endian.h"

#include <algorithm>
#include <cassert>
#include <vector>

namespace ts {

namespace {

constexpr uint8_t kHasPayload = 0x10;
constexpr uint8_t kHasAdaptation = 0x20;
constexpr uint8_t kHasClock = 0x10; // flag of an adaptation field
// Lies above the 13 bits of a PID, so both can be joined and written as one 16-bit number.
constexpr uint16_t kIsStart = 0x4000;

Packet MakePacket(uint16_t pid, uint8_t flags)
{
    Packet packet;
    packet.fill(0xFF);
    packet[0] = 0x47;
    WriteBig16(&packet[1], pid);
    packet[3] = flags;
    return packet;
}

// Takes the highest bit first and does not invert the result. Run over a section with its checksum
// behind it, it gives 0, which is how readers check a table.
uint32_t FindCrc(std::span<const uint8_t> bytes)
{
    uint32_t crc = 0xFFFFFFFF;
    for (const uint8_t byte : bytes) {
        crc ^= uint32_t(byte) << 24;
        for (int bit = 0; bit < 8; bit++)
            crc = crc << 1 ^ (crc >> 31 ? 0x04C11DB7 : 0);
    }
    return crc;
}

// A section is one table. All of ours fit into one packet.
Packet MakeTable(uint16_t pid, uint8_t id, uint16_t owner, std::span<const uint8_t> content)
{
    constexpr size_t kSectionHeader = 8;
    constexpr size_t kCrc = 4;
    // The content may have 171 bytes at most: 184 less the pointer byte, 8 of header and 4 of
    // checksum.
    assert(1 + kSectionHeader + content.size() + kCrc <= kRoom);
    Packet packet = MakePacket(pid | kIsStart, kHasPayload);
    uint8_t* const section = &packet[kHeaderSize + 1];
    section[-1] = 0; // it begins at once
    section[0] = id;
    // The length counts what follows it: 5 more header bytes, the content and the checksum. A PAT
    // of two programs has 8 bytes of content, so 17 is told, written as 0xB011.
    WriteBig16(section + 1, 0xB000 | (kSectionHeader - 3 + content.size() + kCrc));
    WriteBig16(section + 3, owner);
    section[5] = 0xC1; // version 0, in force
    section[6] = section[7] = 0;
    uint8_t* const end = std::ranges::copy(content, section + kSectionHeader).out;
    WriteBig32(end, FindCrc({section, end}));
    return packet;
}

void Add16(std::vector<uint8_t>& bytes, uint32_t value)
{
    bytes.push_back(value >> 8);
    bytes.push_back(value);
}

} // namespace

// Moves the data on past what it took, so a caller loops until nothing is left. With 100 bytes
// left, the adaptation field has length 83: one byte of flags and 82 of stuffing, then the data up
// to the packet's end. With 183 left the length is 0 and there is no room for the flags.
Packet TakeData(std::span<const uint8_t>& data, uint16_t pid, uint8_t counter, bool is_start)
{
    Packet packet = MakePacket(pid | (is_start ? kIsStart : 0), kHasPayload | (counter & 15));
    const size_t size = std::min(data.size(), kRoom);
    if (size < kRoom) {
        packet[3] |= kHasAdaptation;
        packet[4] = kRoom - size - 1;
        if (packet[4] > 0)
            packet[5] = 0; // no flags
    }
    std::ranges::copy(data.first(size), packet.end() - size);
    data = data.subspan(size);
    return packet;
}

Packet MakeClockPacket(int64_t clock)
{
    const uint64_t base = clock / 300;
    const uint32_t extension = clock % 300;
    // Without payload a packet does not advance its counter, so the counter's four bits stay 0.
    Packet packet = MakePacket(kClockPid, kHasAdaptation);
    packet[4] = kRoom - 1;
    packet[5] = kHasClock;
    // The base has 33 bits: 32 go here, and the lowest one leads the next two bytes, before six
    // reserved bits and the extension of 0 to 299. A clock of 301 gives base 1 and extension 1,
    // thus four zero bytes and 0xFE01.
    WriteBig32(&packet[6], base >> 1);
    WriteBig16(&packet[10], (base & 1) << 15 | 0x7E00 | extension);
    return packet;
}

Packet MakeNullPacket()
{
    return MakePacket(kNullPid, kHasPayload);
}

Packet MakePat(std::span<const Program> programs)
{
    constexpr uint16_t kStreamId = 1;
    std::vector<uint8_t> content;
    for (const Program& program : programs) {
        Add16(content, program.number);
        Add16(content, 0xE000 | program.pid);
    }
    return MakeTable(kPatPid, 0, kStreamId, content);
}

Packet MakePmt(std::span<const uint8_t> descriptors, std::span<const Stream> streams)
{
    constexpr uint16_t kProgram = 1;
    std::vector<uint8_t> content;
    Add16(content, 0xE000 | kClockPid);
    // Lengths have 12 bits below four reserved ones that are set; PIDs have 13 below three.
    Add16(content, 0xF000 | descriptors.size());
    content.insert(content.end(), descriptors.begin(), descriptors.end());
    for (const Stream& stream : streams) {
        content.push_back(stream.type);
        Add16(content, 0xE000 | stream.pid);
        Add16(content, 0xF000 | stream.descriptors.size());
        content.insert(content.end(), stream.descriptors.begin(), stream.descriptors.end());
    }
    return MakeTable(kPmtPid, 2, kProgram, content);
}

Packet MakeSit()
{
    constexpr uint8_t kSection[] = {0, 0x7F, 0xF0, 0x19, 0xFF, 0xFF, 0xC1, 0, 0, 0xF0, 0x0A, 0x63, 0x08, 0xC1, 0x5A,
        0xAE, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0, 1, 0x80, 0, 0x34, 0x1E, 0xE7, 0x4E};
    Packet packet = MakePacket(kSitPid | kIsStart, kHasPayload);
    // The bytes begin with the pointer byte, so they go right behind the packet header. No
    // checksum is computed here.
    std::ranges::copy(kSection, &packet[kHeaderSize]);
    return packet;
}

// Can be used on a finished table, as the checksum covers only the section and not the packet
// header.
void SetCounter(Packet& packet, uint8_t counter)
{
    packet[3] = (packet[3] & 0xF0) | (counter & 15);
}

} // namespace ts
