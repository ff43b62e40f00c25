/*
 * Turns a clock, a packet header and some data into a pack of exactly 2048 bytes. MakePack first
 * settles how the unused bytes are filled, since that can lengthen the packet header, and then
 * writes pack header, packet and padding one behind the other. ReadPackClock takes back the clock
 * that WritePackHeader has stored.
 */
#include "media/dvd/packs.h"

#include "media/time_stamps.h"

#include <algorithm>

namespace dvd {

namespace {

constexpr size_t kSmallestPadding = 6; // the bytes before a padding packet's own

uint8_t* WritePacketHeader(uint8_t* out, const PacketHeader& header, size_t data_size)
{
    const uint8_t extension[] = {0x1E, 0x60, header.buffer_kilobytes};
    // The private head counts as data for the length in byte 8, but stuffing counts as header.
    // With only a PTS of 5 bytes, byte 8 is 14 - 9 = 5.
    const size_t end_of_own = header.GetSize() - header.private_head.size();
    WriteBig32(out, 0x100 | header.stream);
    WriteBig16(out + 4, header.GetSize() - 6 + data_size);
    out[6] = 0x81;
    out[7] = (header.pts ? 0x80 : 0) | (header.dts ? 0x40 : 0) | (header.buffer_kilobytes ? 1 : 0);
    out[8] = end_of_own - kPlainHeaderSize;
    uint8_t* next = out + kPlainHeaderSize;
    if (header.pts)
        next = WriteTimeStamp(next, header.dts ? 3 : 2, *header.pts);
    if (header.dts)
        next = WriteTimeStamp(next, 1, *header.dts);
    if (header.buffer_kilobytes)
        next = std::ranges::copy(extension, next).out;
    next = std::fill_n(next, header.stuffing, 0xFF);
    return std::ranges::copy(header.private_head, next).out;
}

} // namespace

size_t PacketHeader::GetSize() const
{
    return kPlainHeaderSize + (pts ? kTimeStampSize : 0) + (dts ? kTimeStampSize : 0) + (buffer_kilobytes ? 3 : 0) +
           stuffing + private_head.size();
}

void WritePackHeader(uint8_t* pack, int64_t clock)
{
    const uint64_t base = clock / 300;
    const uint64_t extension = clock % 300;
    WriteBig32(pack, 0x1BA);
    // 33 bits of base in pieces of 3, 15 and 15, then 9 bits of extension, with a set bit behind
    // each piece. A clock of 43885 has base 146 and extension 85.
    const uint64_t time = uint64_t(1) << 46 | (base >> 30 & 7) << 43 | uint64_t(1) << 42 | (base >> 15 & 0x7FFF) << 27 |
                          uint64_t(1) << 26 | (base & 0x7FFF) << 11 | uint64_t(1) << 10 | extension << 1 | 1;
    WriteBig16(pack + 4, time >> 32);
    WriteBig32(pack + 6, time);
    WriteBig32(pack + 10, 0x0189C3F8); // 25,200 x 50 bytes a second
}

int64_t ReadPackClock(const uint8_t* pack)
{
    const uint64_t time = uint64_t(ReadBig16(pack + 4)) << 32 | ReadBig32(pack + 6);
    const uint64_t base = (time >> 43 & 7) << 30 | (time >> 27 & 0x7FFF) << 15 | (time >> 11 & 0x7FFF);
    return int64_t(base * 300 + (time >> 1 & 0x1FF));
}

Pack MakePack(int64_t clock, PacketHeader header, std::span<const uint8_t> data)
{
    Pack pack;
    WritePackHeader(pack.data(), clock);
    // The data must fit into the room, or this wraps around.
    size_t left = GetRoom(header.GetSize()) - data.size();
    // Too few bytes for a padding packet go into the header. With a header of 14 bytes the room is
    // 2020: data of 2016 leaves 4 bytes of stuffing, data of 2000 a padding packet of 20.
    if (left < kSmallestPadding) {
        header.stuffing += left;
        left = 0;
    }
    uint8_t* next = WritePacketHeader(pack.data() + kPackHeaderSize, header, data.size());
    next = std::ranges::copy(data, next).out;
    if (left > 0) {
        WriteBig32(next, 0x100 | kPadding);
        WriteBig16(next + 4, left - kSmallestPadding);
        std::fill(next + kSmallestPadding, pack.end(), 0xFF);
    }
    return pack;
}

} // namespace dvd
