// A device that can't be heard: for tests, and for machines without sound.

#include "platform/audio/output_thread.h"
#include "platform/base/descriptor.h"

#include <algorithm>
#include <condition_variable>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <string>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

// Goes to the file just as it lies in memory, so the order and widths of the fields are the
// format. Those that begin as 0 are filled in by open() and writeHeader().
struct WaveHeader {
    char riff[4] = {'R', 'I', 'F', 'F'};
    uint32_t rest = 0; // of the file
    char wave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t format_size = 16;
    uint16_t format = 1; // whole numbers
    uint16_t channels = 0;
    uint32_t rate = 0;
    uint32_t bytes_per_second = 0;
    uint16_t bytes_per_frame = 0;
    uint16_t bits = 32;
    char data[4] = {'d', 'a', 't', 'a'};
    uint32_t data_size = 0;
};
static_assert(sizeof(WaveHeader) == 44);

class FileOutput : public OutputThread {
public:
    FileOutput(const char* path, SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
        : OutputThread(format, std::move(supply), is_paused), m_path(path)
    {
    }

private:
    bool play() override;
    void wake() override;

    void open();
    bool add(const std::vector<int32_t>& samples);
    bool writeHeader(int64_t data_size);
    void cutUnheard();
    void waitUntil(Clock::time_point time); // or until there are new wishes

    const std::string m_path;
    Descriptor m_file;
    WaveHeader m_header;
    // Counts what this output has added, not what the file held before, so cutUnheard() can't
    // reach into older sound.
    int64_t m_written = 0; // frames
    std::mutex m_lock;     // for the file, too
    std::condition_variable m_changed;
    // Stays set until waitUntil() has seen it, so a wish that comes just before the wait isn't
    // slept through.
    bool m_has_woken = false;
};

// What has been heard before stays; a sound of another format begins the file anew.
void FileOutput::open()
{
    std::lock_guard guard(m_lock);
    m_header.channels = uint16_t(m_format.channels);
    m_header.rate = uint32_t(m_format.rate);
    m_header.bytes_per_frame = uint16_t(m_format.channels * sizeof(int32_t));
    m_header.bytes_per_second = m_header.rate * m_header.bytes_per_frame;
    // Not truncated, as the header of an earlier sound is read next. An empty file gives too few
    // bytes for one, and data_size stays 0.
    m_file.reset(::open(m_path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666));
    WaveHeader before;
    if (pread(m_file.number(), &before, sizeof before, 0) == sizeof before && before.rate == m_header.rate &&
        before.channels == m_header.channels)
        m_header.data_size = before.data_size;
}

bool FileOutput::add(const std::vector<int32_t>& samples)
{
    std::lock_guard guard(m_lock);
    // Asked under the lock that wake() holds while it cuts: a block is either written before the
    // cut and counted in it, or not written at all.
    if (isEnding())
        return true;
    const size_t size = samples.size() * sizeof samples[0];
    // Samples first, then the header, so that the header doesn't count sound that isn't in the
    // file yet.
    if (pwrite(m_file.number(), samples.data(), size, off_t(sizeof m_header + m_header.data_size)) != ssize_t(size))
        return false;
    m_written += int64_t(samples.size()) / m_format.channels;
    return writeHeader(m_header.data_size + int64_t(size));
}

bool FileOutput::writeHeader(int64_t data_size)
{
    m_header.data_size = uint32_t(data_size);
    // All that follows the first 8 bytes: one block of 441 stereo frames makes 3528 bytes of data
    // and 3564 here.
    m_header.rest = m_header.data_size + sizeof m_header - 8;
    return pwrite(m_file.number(), &m_header, sizeof m_header, 0) == sizeof m_header;
}

// Who stops in the middle of a block goes on from there: the rest would be in the file twice.
void FileOutput::cutUnheard()
{
    // With 882 frames written and 600 heard, 282 are cut, in stereo 2256 bytes. A block that is
    // taken but not yet written can put the heard frames ahead of the written ones, hence the 0.
    const int64_t unheard = std::max<int64_t>(m_written - heardFrames(), 0);
    m_written -= unheard;
    std::error_code ignored; // readers go by the header
    if (unheard > 0 && writeHeader(m_header.data_size - unheard * m_header.bytes_per_frame))
        std::filesystem::resize_file(m_path, sizeof m_header + m_header.data_size, ignored);
}

void FileOutput::wake()
{
    std::lock_guard guard(m_lock);
    if (isEnding())
        cutUnheard();
    m_has_woken = true;
    m_changed.notify_all();
}

void FileOutput::waitUntil(Clock::time_point time)
{
    std::unique_lock guard(m_lock);
    m_changed.wait_until(guard, time, [this] { return m_has_woken; });
    m_has_woken = false;
}

bool FileOutput::play()
{
    open();
    const int frames = std::max(m_format.rate / 100, 1);
    // Reckoned from the whole frames, not as a flat 10 ms: at 11025 Hz a block has 110 frames and
    // lasts 9977324 ns.
    const auto duration = std::chrono::nanoseconds(frames * 1'000'000'000ll / m_format.rate);
    std::vector<int32_t> samples(size_t(frames) * m_format.channels);
    Clock::time_point next = Clock::now();
    while (true) {
        const Wishes wishes = takeWishes();
        if (wishes.ends)
            return true;
        if (wishes.is_paused) {
            setHeard(m_taken, next, false);
            waitUntil(Clock::time_point::max());
            // Without this, the blocks that fell into the pause would all follow at once.
            next = Clock::now();
        } else if (Clock::now() < next) {
            waitUntil(next);
        } else {
            // The earlier blocks were over when this one was due, even if the thread woke later.
            // Told before take(), which passes the heard frames on to the supply.
            setHeard(m_taken, next, true);
            take(samples.data(), frames);
            if (!add(samples))
                return false;
            // Added to the due time and not to the present, so that late wake-ups don't add up.
            next += duration;
        }
    }
}

} // namespace

std::shared_ptr<OutputThread> makeFileOutput(
    const char* path, SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
{
    return std::make_shared<FileOutput>(path, format, std::move(supply), is_paused);
}

} // namespace platform
