#pragma once

#include "platform/optical/scsi.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

namespace platform {

struct WriteSettings {
    int speed = 0; // in thousands of bytes a second; 0: as fast as drive and disc can
    bool underrunProtection = true;
    bool finalise = true;  // nothing can be added later; players want it so
    bool overburn = false; // goes on behind the end that the disc promises, see canOverburn
};

// Older versions of libburn stop at the promised end, and the disc is lost.
bool canOverburn();

// Tracks of sound for players of music CDs: 16 bits, stereo, 44,100 frames a second, in blocks of kAudioBlock.
struct MusicDisc {
    struct Track {
        int64_t blocks = 0;
        int pause = 0;            // blocks of silence before it; the first one has what discs need
        int64_t hidden = 0;       // so many of the blocks lie before its start: who winds back there hears them
        bool hasEmphasis = false; // sound with more treble, which players take back
    };
    std::vector<Track> tracks;
    std::vector<uint8_t> texts; // packs of 18 bytes, see cd_text.h
    bool inOneSession = true;   // else, or when the drive can't, track by track: with pauses of its own, without texts
};

struct WriteState {
    enum Phase { preparing, writing, finishing, done } phase = preparing;
    double fraction = 0;    // of the writing, or of the erasing
    int bufferPercent = 0;  // how full the drive's own buffer is
    int speed = 0;          // in thousands of bytes a second
    int64_t blocksLeft = 0; // of the writing
};

struct WriteResult {
    // In use by another program: it has files of the disc open, or the drive itself.
    enum How { succeeded, cancelled, failed, discInUse, driveInUse, driveGone } how = failed;
    std::string reason; // as the drive or its library tells it
    SenseData sense;
    // Some discs are written in one go, such as a DVD-RW that was erased the quick way, and can't stay open. With a
    // failure: nothing was written, because the drive learned that too late.
    bool hadToBeClosed = false;
    bool leftOutTexts = false; // of a music disc, because the drive can't write them
};

// Writes or erases one disc, on threads of its own: start it, look at state() from time to time until it is done, then
// take the result. The disc is not mounted meanwhile, and no other program can use the drive.
class DiscWriter {
public:
    // Once it has opened the drive, it asks whether that is another one than was meant: two drives that are plugged in
    // again may have changed names. From then on the name can't go to another.
    explicit DiscWriter(std::string device, std::function<bool()> isOther = {})
        : m_device(std::move(device)), m_isOther(std::move(isOther))
    {
    }
    ~DiscWriter(); // cancels what still runs and waits for its end
    DiscWriter(const DiscWriter&) = delete;
    DiscWriter& operator=(const DiscWriter&) = delete;

    // Fills the whole span with what comes next; false ends the writing as failed. Called on another thread.
    using ReadNext = std::function<bool(std::span<uint8_t>)>;

    // The disc must be blank or overwritable; it is formatted first where it needs that.
    void write(int64_t blockCount, ReadNext read, const WriteSettings& settings);

    // The tracks come one after the other, without the pauses. The disc must be a blank CD.
    void writeMusic(MusicDisc disc, ReadNext read, const WriteSettings& settings);

    // Quickly: what makes the disc look empty. Everything: no block keeps its content. Can only be
    // cancelled while the drive is being prepared.
    void erase(bool everything);

    WriteState state() const;
    void cancel() { m_cancelled = true; }
    WriteResult result(); // waits for the end

private:
    struct Drive;

    void start(std::function<bool(Drive&)> work);
    bool writeDisc(Drive& drive, int64_t blockCount, ReadNext read, const WriteSettings& settings);
    bool writeMusicDisc(Drive& drive, MusicDisc& disc, const ReadNext& read, const WriteSettings& settings);
    bool writeTracks(Drive& drive, MusicDisc& music, const ReadNext& read, const WriteSettings& settings);
    bool eraseDisc(Drive& drive, bool everything);
    bool clearEnds(Drive& drive);
    bool formatWhereNeeded(Drive& drive);
    bool waitUntilIdle(Drive& drive, int64_t blockCount, const std::vector<int64_t>& trackStarts = {0});
    void setPhase(WriteState::Phase phase);
    bool isCancelled() const;

    std::string m_device;
    std::function<bool()> m_isOther;
    std::thread m_thread;
    std::atomic<bool> m_cancelled = false;
    std::atomic<bool> m_source_failed = false;
    mutable std::mutex m_lock;
    WriteState m_state;
    WriteResult m_result;
};

// For the end of the program: returns when no disc is written or erased any more, and lets nobody begin. What is
// written is cancelled as soon as the function says so.
void finishDiscs(const std::function<bool()>& isGivenUp);

} // namespace platform
