#pragma once

#include "foundation/threads/task_progress.h"
#include "video/sources/video_frame.h"

#include <memory>
#include <optional>
#include <string>

// What a stream of pictures says of itself. A source hands out frames of this format.
struct LVideoDescription {
    LImageFormat format;
    double frameRate = 30;
    double averageFrameRate = 30; // as the decoder reports it
};

enum LVideoError : uint8_t {
    kVideoHealthy = 0,
    kVideoNone = 1,
    kVideoFilterFailed = 2, // a format that can't be, or scaling, turning or flattening failed
    kVideoReadFailed = 3,   // the file could not be read to its end
    kVideoNoSize = 6,       // scaling to nothing was asked for
    kVideoNotConverted = 7, // no way leads to the pixel format that was asked for
    kVideoProtected = 10,   // only the seller's own program can show it
};

// A stream of pictures that is read one by one: a film, a generator, or a filter before one. Times are milliseconds. A
// source with an error delivers no frames. One thread uses a source at a time.
class LVideoSourceBase {
public:
    // The length of a recording is known only at its end: after the last frame the true one takes the place of this.
    static constexpr int64_t kUnknownDuration = 2147483647;

    LVideoSourceBase() = default;
    virtual ~LVideoSourceBase() = default;
    LVideoSourceBase(const LVideoSourceBase&) = delete;
    LVideoSourceBase& operator=(const LVideoSourceBase&) = delete;

    virtual uint8_t GetError() const { return m_error; }
    bool HasError() const { return GetError() != kVideoHealthy; }
    virtual std::string GetFailureReason() const { return m_failure_reason; } // for the person; may be empty

    const LVideoDescription& GetDescription() const { return m_description; }
    const LImageFormat& GetFormat() const { return m_description.format; }
    int64_t GetDuration() const { return m_duration; }

    int64_t GetFrameLength() const; // of most frames

    // When the last frame is over, once there are no more.
    int64_t FindEndAfter(int64_t last_time) const;

    // False at the end, after a cancel, and when reading failed; GetError tells the last from the others. The time
    // limit is for the component that makes the frames.
    virtual bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) = 0;

    // The next frame is read from there on. False when the source can't go anywhere.
    virtual bool Seek(int64_t time) = 0;

    // The time of the next frame, which stays to be read; the duration when none follows. Only some sources can tell.
    virtual bool CanPeek() const { return false; }
    virtual std::optional<int64_t> PeekNextTime(LTaskProgress&, uint32_t /* wait_milliseconds */) { return {}; }

protected:
    LVideoDescription m_description;
    int64_t m_duration = 0;
    uint8_t m_error = kVideoHealthy;
    std::string m_failure_reason;
};

// No pictures at all, and the reason.
class LVideoSourceNull : public LVideoSourceBase {
public:
    explicit LVideoSourceNull(uint8_t error) { m_error = error; }

    bool ReadFrame(LTaskProgress&, LVideoFrame&, uint32_t) override { return false; }
    bool Seek(int64_t) override { return false; }
};

// Holds a source, which lives as long as somebody does so. It is never empty: without a source of its own it has the
// one without pictures that all share.
class LVideoSource {
public:
    LVideoSource();
    explicit LVideoSource(uint8_t error);
    explicit LVideoSource(std::shared_ptr<LVideoSourceBase> source);
    LVideoSource(const LVideoSource&) = default; // moving copies, so that nothing is left empty
    LVideoSource& operator=(const LVideoSource&) = default;

    bool IsValid() const { return !m_source->HasError(); }
    LVideoSourceBase* operator->() const { return m_source.get(); }
    bool operator==(const LVideoSource&) const = default; // the same source

private:
    std::shared_ptr<LVideoSourceBase> m_source;
};

template<class Source, class... Arguments>
LVideoSource LMakeVideoSource(Arguments&&... arguments)
{
    return LVideoSource(std::make_shared<Source>(std::forward<Arguments>(arguments)...));
}
