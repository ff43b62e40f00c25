#include "discrec/writejobs/disc_music.h"

#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/threads/detached_thread.h"
#include "platform/base/files.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

// A folder that doesn't answer holds up whoever closes its files, too.
static void CloseOrLeave(const platform::Descriptor* file)
{
    constexpr uint32_t kPatience = 500;
    const auto is_closed = std::make_shared<LSignalObject>();
    std::thread([file, is_closed] {
        delete file;
        is_closed->Set();
    }).detach();
    is_closed->Wait(kPatience);
}

int64_t DiscMusic::TrackLength(size_t track) const
{
    return (track + 1 < m_starts.size() ? m_starts[track + 1] : m_end) - m_starts[track];
}

bool DiscMusic::Read(int64_t frame, std::span<uint8_t> out) const
{
    constexpr int kFrame = platform::kAudioBlock / kFramesInBlock;
    for (off_t at = frame * kFrame; !out.empty();) {
        const ssize_t count = pread(m_file->number(), out.data(), out.size(), at);
        if (count <= 0) {
            *m_read_error = count < 0 ? errno : EIO;
            return false;
        }
        out = out.subspan(count);
        at += count;
    }
    return true;
}

std::string DiscMusic::DescribeReadError() const
{
    const int error = *m_read_error;
    return error ? LFormat("%s: %s", LGetTempFolder(), strerror(error)) : std::string();
}

bool DiscMusic::Create(int64_t likely_blocks, BurnErrorCode& error)
{
    *this = {};
    const std::string folder = LGetTempFolder();
    if (platform::freeBytes(folder) < uint64_t(likely_blocks) * platform::kAudioBlock) {
        error = BurnErrorCode(kNoHardDriveSpace, folder);
        return false;
    }
    std::string path = LMakePath(folder, "musicXXXXXX");
    m_file = {new platform::Descriptor(mkostemp(path.data(), O_CLOEXEC)), CloseOrLeave};
    if (!*m_file) {
        error = BurnErrorCode(kAudioConversion, LFormat("%s: %s", folder, strerror(errno)));
        return false;
    }
    unlink(path.c_str());
    m_read_error = std::make_shared<std::atomic<int>>(0);
    return true;
}

static BurnErrorCode DescribeWriteError()
{
    const int code = errno == ENOSPC || errno == EDQUOT ? kNoHardDriveSpace : kAudioConversion;
    return BurnErrorCode(code, LFormat("%s: %s", LGetTempFolder(), strerror(errno)));
}

bool DiscMusic::Append(std::span<const uint8_t> samples, BurnErrorCode& error)
{
    if (platform::writeAll(m_file->number(), {reinterpret_cast<const char*>(samples.data()), samples.size()}))
        return true;
    error = DescribeWriteError();
    return false;
}

bool DiscMusic::AppendSilence(int64_t frames, BurnErrorCode& error)
{
    const std::vector<uint8_t> silence(platform::kAudioBlock);
    constexpr int kFrame = platform::kAudioBlock / kFramesInBlock;
    for (int64_t count; frames > 0; frames -= count) {
        count = std::min<int64_t>(frames, kFramesInBlock);
        if (!Append(std::span(silence).first(count * kFrame), error))
            return false;
    }
    return true;
}

bool DiscMusic::Finish(std::vector<int64_t> starts, int64_t end, int64_t hidden, BurnErrorCode& error)
{
    if (!platform::flushToDisk(m_file->number())) {
        error = DescribeWriteError();
        return false;
    }
    m_starts = std::move(starts);
    m_end = end;
    m_hidden = hidden;
    return true;
}

std::shared_ptr<DiscImageStream> StartReading(const DiscMusic& music)
{
    constexpr size_t kFrame = platform::kAudioBlock / DiscMusic::kFramesInBlock;
    const auto read = [music](ImageOutput& out) {
        const int64_t end = music.BlockCount() * DiscMusic::kFramesInBlock;
        for (int64_t frame = 0, count; frame < end; frame += count) {
            const std::span<char> room = out.Room();
            count = std::min<int64_t>(int64_t(room.size() / kFrame), end - frame);
            if (count == 0 || !music.Read(frame, {reinterpret_cast<uint8_t*>(room.data()), count * kFrame}))
                return;
            out.Advance(count * kFrame);
        }
    };
    return {new DiscImageStream(read), LLeaveThread()};
}
