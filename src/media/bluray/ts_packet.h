#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// Packets of an MPEG-2 transport stream: 188 bytes each, on a Blu-ray disc behind 4 more that tell when the packet
// arrives. Each stream has a number, by which players tell its packets from others (PID).
namespace ts {

constexpr size_t kPacketSize = 188;
constexpr size_t kHeaderSize = 4;
constexpr size_t kRoom = kPacketSize - kHeaderSize;
constexpr size_t kArrivalTimeSize = 4;

enum Pid : uint16_t {
    kPatPid = 0,
    kSitPid = 0x1F,
    kPmtPid = 0x100,
    kClockPid = 0x1001,
    kVideoPid = 0x1011,
    kAudioPid = 0x1100,
    kNullPid = 0x1FFF,
};

using Packet = std::array<uint8_t, kPacketSize>;

// A packet takes the first bytes from the data, as many as it has room for. What a last piece leaves free is stuffed.
Packet TakeData(std::span<const uint8_t>& data, uint16_t pid, uint8_t counter, bool is_start);

Packet MakeClockPacket(int64_t clock); // in 27,000,000ths of a second
Packet MakeNullPacket();

// Tables of what a stream is made of.
struct Program {
    uint16_t number;
    uint16_t pid; // of its own table
};
struct Stream {
    uint8_t type;
    uint16_t pid;
    std::span<const uint8_t> descriptors = {};
};
Packet MakePat(std::span<const Program> programs);
Packet MakePmt(std::span<const uint8_t> descriptors, std::span<const Stream> streams);
Packet MakeSit();

void SetCounter(Packet& packet, uint8_t counter);

} // namespace ts
