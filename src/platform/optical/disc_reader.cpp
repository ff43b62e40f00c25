#include "platform/optical/disc_reader.h"

#include <array>

namespace platform {

static constexpr int kReadSeconds = 60; // a scratched disc is tried again and again

static bool readAll(ScsiDevice& drive, std::span<const uint8_t> command, std::span<uint8_t> out)
{
    const auto read = [&] {
        size_t received;
        return drive.receive(command, out, received, kReadSeconds) && received == out.size();
    };
    if (read())
        return true;
    // A drive that starts anew, as after the computer's sleep, says nothing against the disc. Nor does one without an
    // answer: a USB cable may have lost it.
    const bool starts_anew = drive.sense().isMediumChanged() || drive.sense().isBecomingReady() || !drive.sense().key;
    return starts_anew && drive.waitUntilReady(kReadSeconds) && read();
}

bool readDataBlocks(ScsiDevice& drive, int64_t block, std::span<uint8_t> out)
{
    size_t count = out.size() / kDataBlock;
    return readAll(drive,
        std::array<uint8_t, 10>{0x28, 0, uint8_t(block >> 24), uint8_t(block >> 16), uint8_t(block >> 8),
            uint8_t(block), 0, uint8_t(count >> 8), uint8_t(count)},
        out);
}

bool readAudioBlocks(ScsiDevice& drive, int64_t block, std::span<uint8_t> out)
{
    constexpr uint8_t kAudioOnly = 1 << 2, kAsPlayed = 1 << 1, kUserData = 0x10;
    const size_t count = out.size() / kAudioBlock;
    const auto read = [&](uint8_t how) {
        return readAll(drive,
            std::array<uint8_t, 12>{0xbe, how, uint8_t(block >> 24), uint8_t(block >> 16), uint8_t(block >> 8),
                uint8_t(block), uint8_t(count >> 16), uint8_t(count >> 8), uint8_t(count), kUserData},
            out);
    };
    // Where a scratch has destroyed samples, players hide it. The bare bytes crack; some drives have nothing else.
    return read(kAudioOnly | kAsPlayed) || (drive.sense().isRefused() && read(kAudioOnly));
}

} // namespace platform
