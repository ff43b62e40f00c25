#include "sound/concat.h"

#include "sound/convert_format.h"
#include "sound/levels.h"
#include "sound/seekable_source.h"
#include "sound/sound_time.h"

#include <algorithm>

namespace {

class LSoundSourceConcat : public LSeekableSource {
public:
    LSoundSourceConcat(const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels);

    LSoundTime GetLength() const override;
    bool IsPending() const override { return std::ranges::any_of(m_parts, &Part::IsPending); }
    void WaitForData(uint32_t milliseconds) override;

private:
    struct Part {
        LSoundSource source;
        LSoundTime silence = 0; // instead of it

        bool IsHealthy() const { return source->GetError() == kSoundHealthy; }
        bool IsPending() const { return IsHealthy() && source->IsPending(); }
        LSoundTime Length() const { return silence > 0 ? silence : source->GetLength(); }
    };

    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    void ReadPart(const Part& part, LSoundTime place, int64_t frames, float* out);

    std::vector<Part> m_parts;
};

LSoundSourceConcat::LSoundSourceConcat(
    const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels)
    : LSeekableSource(sample_rate, channels, kSoundFullScale)
{
    for (const LSoundConcatEntry& entry : entries) {
        if (entry.source->GetError() != kSoundHealthy) {
            m_parts.push_back({.source = {}, .silence = LMsToSamples(entry.fallback_length, GetSampleRate())});
            continue;
        }
        m_parts.push_back({.source = LConvertSoundFormat(entry.source, GetSampleRate(), GetChannels())});
        m_peak = std::max(m_peak, m_parts.back().source->GetPeak());
    }
}

LSoundTime LSoundSourceConcat::GetLength() const
{
    LSoundTime length = 0;
    for (const Part& part : m_parts)
        length += part.Length();
    return length;
}

void LSoundSourceConcat::WaitForData(uint32_t milliseconds)
{
    const auto pending = std::ranges::find_if(m_parts, &Part::IsPending);
    if (pending != m_parts.end())
        pending->source->WaitForData(milliseconds);
}

int64_t LSoundSourceConcat::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    for (const Part& part : m_parts) {
        const LSoundTime length = part.Length();
        if (place < length) {
            const int64_t count = std::min(frames, length - place);
            ReadPart(part, place, count, out);
            return count;
        }
        place -= length;
    }
    std::fill_n(out, frames * GetChannels(), 0.f); // a file has just become shorter
    return frames;
}

void LSoundSourceConcat::ReadPart(const Part& part, LSoundTime place, int64_t frames, float* out)
{
    if (part.silence > 0) {
        std::fill_n(out, frames * GetChannels(), 0.f);
        return;
    }
    if (part.source->GetPosition() != place)
        part.source->Seek(place);
    part.source->Read(out, frames);
    if (!part.IsHealthy())
        m_error = kSoundInputFailed;
}

} // namespace

LSoundSource LMakeConcatSource(const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels)
{
    return LSoundSource(std::make_shared<LSoundSourceConcat>(entries, sample_rate, channels));
}
