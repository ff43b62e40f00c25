#include "sound/concat.h"

#include "sound/convert_format.h"
#include "sound/levels.h"
#include "sound/sound_time.h"

#include <algorithm>

namespace {

class LSoundSourceConcat : public LSoundSourceBase {
public:
    LSoundSourceConcat(const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels);

    void Read(float* buffer, int64_t frames) override;
    LSoundTime GetPosition() const override { return m_position; }
    LSoundTime GetLength() const override;
    void Seek(LSoundTime frame) override { m_position = frame; }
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

    std::vector<Part> m_parts;
    LSoundTime m_position = 0;
};

LSoundSourceConcat::LSoundSourceConcat(
    const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels)
    : LSoundSourceBase(sample_rate, channels, kSoundFullScale)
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

void LSoundSourceConcat::Read(float* buffer, int64_t frames)
{
    const LSoundTime end = m_position + frames;
    const auto fill_up_to = [&](LSoundTime place) {
        const int64_t count = std::clamp<int64_t>(place - m_position, 0, end - m_position);
        buffer = std::fill_n(buffer, count * GetChannels(), 0.f);
        m_position += count;
    };
    fill_up_to(0);
    LSoundTime start = 0;
    for (const Part& part : m_parts) {
        const LSoundTime length = part.Length();
        const int64_t count = std::min(end, start + length) - m_position;
        if (count > 0 && part.silence > 0) {
            fill_up_to(m_position + count);
        } else if (count > 0) {
            if (part.source->GetPosition() != m_position - start)
                part.source->Seek(m_position - start);
            part.source->Read(buffer, count);
            if (!part.IsHealthy())
                m_error = kSoundInputFailed;
            buffer += count * GetChannels();
            m_position += count;
        }
        start += length;
    }
    fill_up_to(end);
}

} // namespace

LSoundSource LMakeConcatSource(const std::vector<LSoundConcatEntry>& entries, int32_t sample_rate, uint8_t channels)
{
    return LSoundSource(std::make_shared<LSoundSourceConcat>(entries, sample_rate, channels));
}
