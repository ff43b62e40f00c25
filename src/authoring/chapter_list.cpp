/*
 * Keeps a title's chapter times in a sorted vector and turns them into texts and back. Contains
 * and Add search by halves, so they depend on the ascending order; Add keeps it by inserting at
 * the right place. LoadFromFile passes each line through ParseLine and Add, so lines may come in
 * any order and more than once. SaveToFile writes milliseconds, whatever the frame rate.
 */
#include "authoring/chapter_list.h"

#include "foundation/files/file.h"
#include "foundation/files/file_locks.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <filesystem>

namespace {

constexpr int64_t kSpacing = 2000;
constexpr uint32_t kLockTimeLimit = 1000;

// A 9 or a 5 in the pattern stands for the digits up to it. The first digit may be missing.
bool Matches(std::string_view text, std::string_view pattern)
{
    // The text "1:02:03.480" is one character shorter than "99:59:59.999" and is compared with
    // "9:59:59.999".
    if (text.size() + 1 == pattern.size())
        pattern.remove_prefix(1);
    // With both ends given, texts of another length don't match.
    return std::equal(text.begin(), text.end(), pattern.begin(), pattern.end(),
        [](char c, char limit) { return limit == '9' || limit == '5' ? c >= '0' && c <= limit : c == limit; });
}

// Of the whole seconds in a text that matches.
int64_t MillisecondsOf(std::string_view text)
{
    // Minutes and seconds have two digits each in a text that matches, so the seconds begin three
    // characters after the minutes. "1:02:03.480" gives (1 * 60 + 2) * 60 + 3 = 3723 seconds, or
    // 3,723,000.
    const size_t minutes = text.find(':') + 1;
    return ((LStringToInt64(text) * 60 + LStringToInt64(text.substr(minutes))) * 60 +
               LStringToInt64(text.substr(minutes + 3))) *
           1000;
}

} // namespace

bool ChapterList::Contains(int64_t time) const
{
    return std::binary_search(m_times.begin(), m_times.end(), time);
}

bool ChapterList::Add(int64_t time)
{
    if (time < 0 || m_times.size() >= kMaxCount || Contains(time))
        return false;
    m_times.insert(std::upper_bound(m_times.begin(), m_times.end(), time), time);
    return true;
}

void ChapterList::Remove(int64_t time)
{
    std::erase(m_times, time);
}

void ChapterList::RemoveAt(size_t index)
{
    if (index < m_times.size())
        m_times.erase(m_times.begin() + ptrdiff_t(index));
}

void ChapterList::TakeTimes(std::vector<int64_t>&& times)
{
    // The times are taken as they are, so they have to be ascending and each there once. With too
    // many, the list keeps its own.
    if (times.size() <= kMaxCount)
        m_times = std::move(times);
}

std::string ChapterList::FormatTimeFrames(int64_t time) const
{
    // The nearest frame: at 25 frames a second 480 ms are frame 12. For 990 ms it comes to 25,
    // which this second doesn't have.
    const int frame = int(double(std::abs(time) % 1000) * m_frame_rate / 1000 + 0.5);
    if (frame < m_frame_rate)
        return LFormatTimeHMS(time) + LFormat(".%.2d", frame);
    // Nearer to the next second than to the last frame of this one.
    return LFormatTimeHMS(time < 0 ? time - 1000 : time + 1000) + ".00";
}

std::string ChapterList::FormatFrameNumber(int64_t time) const
{
    // Rounded up because ParseFrameNumber rounds down: at 29.97 frames a second frame 1 is read as
    // 33 ms, which is 0.989 frames and has to become 1 again.
    return LFormat("%d", int64_t(std::ceil(double(time) * m_frame_rate / 1000)));
}

std::optional<int64_t> ChapterList::ParseTimeFrames(std::string_view text) const
{
    const bool has_long_numbers = m_frame_rate > 100; // in films of phones that are to be played slowly
    if (!Matches(text, "99:59:59.99") && !(has_long_numbers && Matches(text, "99:59:59.999")))
        return std::nullopt;
    const int64_t frame = LStringToInt64(text.substr(text.rfind('.') + 1));
    // Frames count from 0, so at 25 frames a second 24 is the last.
    if (double(frame) >= m_frame_rate)
        return std::nullopt;
    return MillisecondsOf(text) + int64_t(double(frame) * 1000 / m_frame_rate);
}

int64_t ChapterList::ParseFrameNumber(std::string_view text) const
{
    // Kept within 32 bits, so that a huge number in a file doesn't overflow when it is multiplied
    // and turned back into an integer.
    const int64_t frame = std::clamp<int64_t>(LStringToInt64(text), INT32_MIN, INT32_MAX);
    return int64_t(double(frame) * 1000 / m_frame_rate);
}

std::string ChapterList::FormatTimeMillis(int64_t time)
{
    return LFormatTimeHMSMillis(time);
}

std::optional<int64_t> ChapterList::ParseTimeMillis(std::string_view text)
{
    if (!Matches(text, "99:59:59.999"))
        return std::nullopt;
    return MillisecondsOf(text) + LStringToInt64(text.substr(text.size() - 3));
}

std::optional<int64_t> ChapterList::ParseLine(const std::string& line) const
{
    return line.find(':') == std::string::npos ? ParseFrameNumber(line) : ParseTimeMillis(line);
}

bool ChapterList::LoadFromFile(const std::string& path, int64_t length)
{
    // Whatever fails below, the old chapters are gone.
    Clear();
    // Pipes and devices have no size: they might never answer, or never end.
    constexpr uintmax_t kLargest = 1 << 20;
    std::error_code reason;
    // On an error file_size returns the largest number there is, so this one test catches that
    // too. The reason goes into errno for the caller.
    if (std::filesystem::file_size(path, reason) > kLargest) {
        errno = reason ? reason.value() : EFBIG;
        return false;
    }
    LFile lock;
    LBufferedFile file;
    if (!lock.Open(path) || !LLockFile(lock.Descriptor(), LOCK_SH, kLockTimeLimit) || !file.Open(path))
        return false;
    Add(0); // first, so that a full list has it too
    const int64_t half_a_frame = int64_t(500 / m_frame_rate);
    // Without a length no line is read, and the film's beginning is the sole chapter.
    for (std::string line; length > 0 && file.ReadLine(line);) {
        // Times may lie up to half a frame beyond the end, 20 ms at 25 frames a second; numbers of
        // frames may not.
        const int64_t slack = line.find(':') == std::string::npos ? 0 : half_a_frame;
        if (const auto time = ParseLine(line); time && *time <= length + slack)
            Add(*time);
    }
    return true;
}

bool ChapterList::SaveToFile(const std::string& path) const
{
    std::string lines;
    for (int64_t time : m_times)
        lines += FormatTimeMillis(time) + "\n";
    return !LIsFileLocked(path) && LReplaceFile(path, lines);
}

bool ChapterList::CheckSpacing(int64_t length) const
{
    // Tried on a copy: when nothing falls out, the spacing is right.
    ChapterList spaced = *this;
    spaced.EnforceSpacing(length);
    return spaced.GetCount() == GetCount();
}

void ChapterList::EnforceSpacing(int64_t length)
{
    std::vector<int64_t> kept;
    // The first chapter stays however short the title is. Others are measured from the last one
    // kept: of 0, 2000 and 2001 the second goes and the third stays. With a length of 10,000, 7999
    // stays and 8000 goes. kAnyLength is so large that the end excludes no real time.
    for (int64_t time : m_times)
        if (kept.empty() || (time < length - kSpacing && time - kept.back() > kSpacing))
            kept.push_back(time);
    m_times = std::move(kept);
}
