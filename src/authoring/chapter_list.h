#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The chapters of one video title: where they begin, in milliseconds from the title's beginning, ascending, each once.
class ChapterList {
public:
    static constexpr size_t kMaxCount = 99; // more than a disc can hold

    explicit ChapterList(double frame_rate = 25) : m_frame_rate(frame_rate) {}

    void SetFrameRate(double frame_rate) { m_frame_rate = frame_rate; } // the times stay
    double GetFrameRate() const { return m_frame_rate; }

    const std::vector<int64_t>& GetTimes() const { return m_times; }
    size_t GetCount() const { return m_times.size(); }
    int64_t At(size_t index) const { return index < m_times.size() ? m_times[index] : 0; }
    bool Contains(int64_t time) const;

    void Clear() { m_times.clear(); }
    bool Add(int64_t time); // false when it is there already, lies before the beginning, or the list is full
    void Remove(int64_t time);
    void RemoveAt(size_t index);                  // nothing when there is no such chapter
    void TakeTimes(std::vector<int64_t>&& times); // those of another list, instead of its own

    // As texts: 1:02:03.12, the last two digits being a frame, or the number of the frame in the whole title.
    std::string FormatTimeFrames(int64_t time) const;
    std::string FormatFrameNumber(int64_t time) const;
    std::optional<int64_t> ParseTimeFrames(std::string_view text) const;
    int64_t ParseFrameNumber(std::string_view text) const;
    static std::string FormatTimeMillis(int64_t time); // 1:02:03.480
    static std::optional<int64_t> ParseTimeMillis(std::string_view text);

    // Chapter files have a line for each chapter: a time with milliseconds, or the number of a frame. What lies beyond
    // the title's length is left out.
    std::optional<int64_t> ParseLine(const std::string& line) const;
    bool LoadFromFile(const std::string& path, int64_t length);
    bool SaveToFile(const std::string& path) const;

    // Players need more than two seconds from one chapter to the next, and to the end of the title.
    static constexpr int64_t kAnyLength = INT64_MAX;
    bool CheckSpacing(int64_t length) const;
    void EnforceSpacing(int64_t length);

private:
    double m_frame_rate;
    std::vector<int64_t> m_times;
};
