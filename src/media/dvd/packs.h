#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

// A DVD's films lie in packs of one sector each. Clocks tick 27,000,000 times a second, time stamps 90,000 times.
namespace dvd {

constexpr size_t kPackSize = 2048;
constexpr size_t kPackHeaderSize = 14;
constexpr int64_t kPackTicks = 43885; // a pack's time on its way to the player, at 10.08 Mbit/s

using Pack = std::array<uint8_t, kPackSize>;

enum StreamId : uint8_t { kPrivateStream1 = 0xBD, kPadding = 0xBE, kPrivateStream2 = 0xBF, kVideoStream = 0xE0 };

// What stands before the data of a packet.
struct PacketHeader {
    StreamId stream;
    std::optional<int64_t> pts = {};
    std::optional<int64_t> dts = {};
    uint8_t buffer_kilobytes = 0;               // told once for each stream
    uint8_t stuffing = 0;                       // bytes
    std::span<const uint8_t> private_head = {}; // of private stream 1: which sound or sub-picture it is

    size_t GetSize() const;
};

constexpr size_t kPlainHeaderSize = 9; // without times
constexpr size_t GetRoom(size_t header_size)
{
    return kPackSize - kPackHeaderSize - header_size;
}

void WritePackHeader(uint8_t* pack, int64_t clock);
int64_t ReadPackClock(const uint8_t* pack);

// A pack with one packet; what its data doesn't fill is padded.
Pack MakePack(int64_t clock, PacketHeader header, std::span<const uint8_t> data);

} // namespace dvd
