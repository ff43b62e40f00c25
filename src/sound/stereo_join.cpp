/*
 * Converts both inputs to one rate and one channel, so that equal positions mean equal moments,
 * and then weaves their samples into frames of two.
 */
#include "sound/stereo_join.h"

#include "sound/convert_format.h"

#include <algorithm>
#include <vector>

static const LSoundSource& ChooseRate(const LSoundSource& left, const LSoundSource& right)
{
    // When both failed it is the right one's rate, which is positive even then.
    return left->GetError() == kSoundHealthy ? left : right;
}

LStereoJoinSource::LStereoJoinSource(const LSoundSource& left, const LSoundSource& right)
    : LSoundSourceBase(ChooseRate(left, right)->GetSampleRate(), 2, 0)
    , m_left(LConvertSoundFormat(left, GetSampleRate(), 1))
    , m_right(LConvertSoundFormat(right, GetSampleRate(), 1))
{
    m_peak = std::max(m_left->GetPeak(), m_right->GetPeak());
    if (left->GetError() != kSoundHealthy && right->GetError() != kSoundHealthy)
        m_error = kSoundInputFailed;
}

void LStereoJoinSource::Read(float* buffer, int64_t frames)
{
    std::vector<float> samples(frames);
    for (const LSoundSource* side : {&m_left, &m_right}) {
        (*side)->Read(samples.data(), frames);
        // Left sample i goes to 2 * i, the right one to 2 * i + 1.
        float* to = buffer + (side == &m_right);
        for (int64_t i = 0; i < frames; i++)
            to[2 * i] = samples[i];
    }
}

LSoundTime LStereoJoinSource::GetLength() const
{
    return std::max(m_left->GetLength(), m_right->GetLength());
}

void LStereoJoinSource::Seek(LSoundTime frame)
{
    // Both must move together: GetPosition asks only the left one.
    m_left->Seek(frame);
    m_right->Seek(frame);
}
