#pragma once

#include "foundation/containers/ptr.h"
#include "video/sources/video_source.h"

#include <string>

// Where pictures end: a film file, or a view. One thread uses it.
//
// Errors are remembered, with a reason for the person. A film counts as written only once Finish has said so; a writer
// that goes without it was given up and leaves nothing behind.
class LVideoWriter : public LReferenceCounted {
public:
    bool HasError() const { return m_error != kVideoHealthy; }
    uint8_t GetError() const { return m_error; }
    const std::string& GetFailureReason() const { return m_failure_reason; } // names the file

    const LVideoDescription& GetDescription() const { return m_description; } // of the frames that it takes
    int64_t GetLastTime() const { return m_last_time; }

    virtual bool Write(LVideoFrame& frame) = 0; // may keep the picture

    // Writes what is still missing: delayed pictures, an index. False when anything has failed since the start.
    virtual bool Finish() = 0;

protected:
    bool Fail(uint8_t error, std::string reason) // false; the first failure is the one that counts
    {
        if (!HasError()) {
            m_error = error;
            m_failure_reason = std::move(reason);
        }
        return false;
    }

    LVideoDescription m_description;
    int64_t m_last_time = 0;

private:
    std::string m_failure_reason;
    uint8_t m_error = kVideoHealthy;
};

using LVideoWriterPtr = LPtr<LVideoWriter>;

// Stands for a writer that could not be made.
class LVideoWriterNull : public LVideoWriter {
public:
    explicit LVideoWriterNull(std::string reason) { Fail(kVideoFilterFailed, std::move(reason)); }

    bool Write(LVideoFrame&) override { return false; }
    bool Finish() override { return false; }
};
