/*
 * Merges the encoders' packets into one file by the time at which they are decoded. A picture
 * first gets silence filled in before it, where sound has to run throughout; then it is encoded,
 * and the finished packets go into the queues m_pictures and m_sounds. WriteAudio and FinishAudio
 * only fill the queue of sound, while the writer is called from WriteVideoFrame and Finish. The
 * first failure stays in m.failure_reason and stops later calls.
 */
#include "media/output/encoder_output.h"

#include "sound/sound_time.h"

#include <algorithm>
#include <cmath>

// A sound that ends before its film isn't waited for any longer than this.
static constexpr double kLongestWait = 2;

static double FindSeconds(int64_t time, LRational time_base)
{
    return double(time) * time_base.num / time_base.den;
}

bool EncoderOutput::WriteVideoFrame(LVideoFrame& frame)
{
    if (!m.failure_reason.empty())
        return false;
    const int64_t time = frame.GetTime();
    if (!FillSoundUntil(time))
        return false;
    m_last_picture = time;
    if (!WriteFirstPicture(frame) || !m.video->Encode(frame))
        return m.Fail(m.video->GetFailureReason());
    return AskForSubPictures(time) && TakeVideoPackets() && WriteInOrder(false);
}

bool EncoderOutput::WriteFirstPicture(const LVideoFrame& frame)
{
    LVideoFrame first;
    // The exchange stands first so that it happens whatever the other conditions say, and no later
    // picture is taken for the first. When the film's first picture comes at 400 ms, a copy goes
    // in at 0, then the picture itself at 400.
    if (std::exchange(m_has_begun, true) || !m.begins_with_picture || frame.GetTime() <= 0 || !first.CopyFrom(frame))
        return true;
    first.SetTime(0);
    return m.video->Encode(first);
}

bool EncoderOutput::AskForSubPictures(int64_t time)
{
    const int count = m.sub_pictures && m.writer ? m.sub_pictures->GetStreamCount() : 0;
    for (int stream = 0; stream < count; stream++) {
        EncodedPacket packet;
        while (m.sub_pictures->Produce(stream, time, packet)) {
            if (packet.pts == EncodedPacket::kNoTime) {
                packet.pts = packet.dts = time;
                packet.timeBase = {1, 1000};
            }
            const double seconds = FindSeconds(packet.dts, packet.timeBase);
            const auto later = std::ranges::upper_bound(m_sounds, seconds, {}, &WaitingPacket::time);
            m_sounds.insert(later, {ContainerWriter::kFirstSubPicture + stream, seconds, std::move(packet)});
            // The old one was moved from. A fresh one has kNoTime again, which the check above
            // relies on.
            packet = {};
        }
        if (!m.sub_pictures->GetFailureReason().empty())
            return m.Fail(m.sub_pictures->GetFailureReason());
    }
    return true;
}

bool EncoderOutput::TakeVideoPackets()
{
    EncodedPacket packet;
    while (m.video->GetPacket(packet)) {
        // The first pass fetches packets, too, to empty the encoder, and drops them. Both queues
        // stay empty then, so Write isn't reached without a writer.
        if (m.writer) {
            const double time = FindSeconds(packet.dts, packet.timeBase);
            m_pictures.push_back({ContainerWriter::kVideo, time, std::move(packet)});
        }
    }
    return m.video->GetFailureReason().empty() || m.Fail(m.video->GetFailureReason());
}

bool EncoderOutput::WriteAudio(const float* interleaved, int64_t frames)
{
    if (!m.failure_reason.empty())
        return false;
    m_sound_frames += frames;
    return m.sound->Write(interleaved, frames) ? TakeSoundPackets() : m.Fail(m.sound->GetFailureReason());
}

bool EncoderOutput::TakeSoundPackets()
{
    EncodedPacket packet;
    while (m.sound->GetPacket(packet)) {
        // This is where the newest packet begins, not where it ends, so WriteInOrder counts on
        // slightly less sound than there is.
        m_sound_end = FindSeconds(packet.pts, packet.timeBase);
        if (m.writer)
            m_sounds.push_back({ContainerWriter::kAudio, m_sound_end, std::move(packet)});
    }
    return m.sound->GetFailureReason().empty() || m.Fail(m.sound->GetFailureReason());
}

bool EncoderOutput::FillSoundUntil(int64_t time)
{
    if (!m.sound || !m.has_sound_throughout)
        return true;
    // At 48000 Hz a picture at 500 ms wants 24000 samples before it; if 20000 were given, 4000 of
    // silence follow in each channel. When sound is already ahead the number is negative, and max
    // keeps the vector empty.
    const int64_t missing = LMsToSamples(time, m.sound_format->sample_rate) - m_sound_frames;
    const std::vector<float> silence(std::max<int64_t>(missing, 0) * m.sound_format->channels);
    return missing <= 0 || WriteAudio(silence.data(), missing);
}

bool EncoderOutput::FinishAudio()
{
    // Rounded up so that sound covers the whole last picture: 30 pictures a second give 34 ms. A
    // rate below 1 counts as 1, which also avoids dividing by zero.
    const auto picture_length = int64_t(std::ceil(1000 / std::max(m.pictures.frameRate, 1.0)));
    m_has_sound_ended = true;
    return FillSoundUntil(m_last_picture + picture_length) && m.failure_reason.empty() && m.sound->Flush() &&
           TakeSoundPackets();
}

// The encoders' packets come whenever they are ready. In the file they stand in the order in which they are needed.
bool EncoderOutput::WriteInOrder(bool is_last)
{
    while (!m_pictures.empty()) {
        // With sound_ahead at 0.25, a picture due at 1.0 waits until sound has come up to 1.25,
        // sound has ended, or a picture later than 3.0 stands in the queue. The last case keeps
        // the queue from growing while sound stays away.
        const double sound_needed = m_pictures.front().time + m.sound_ahead;
        const bool is_sound_there = !m.sound || m_has_sound_ended || m_sound_end >= sound_needed ||
                                    m_pictures.back().time > m_pictures.front().time + kLongestWait;
        if (!is_last && !is_sound_there)
            break;
        while (!m_sounds.empty() && m_sounds.front().time <= sound_needed)
            if (!Write(m_sounds))
                return false;
        if (!Write(m_pictures))
            return false;
    }
    // Sound and sub-pictures that come after the last picture.
    while (is_last && !m_sounds.empty())
        if (!Write(m_sounds))
            return false;
    return true;
}

bool EncoderOutput::Write(std::deque<WaitingPacket>& packets)
{
    const WaitingPacket first = std::move(packets.front());
    packets.pop_front();
    return m.writer->WritePacket(first.packet, first.stream) || m.FailToWrite();
}

bool EncoderOutput::Finish()
{
    if (m.sound && !m_has_sound_ended && !FinishAudio()) // silence that nobody else finishes
        return false;
    if (!m.failure_reason.empty() || !m.video->Flush() || !TakeVideoPackets() || !WriteInOrder(true))
        return false;
    return !m.writer || m.writer->Finish() || m.FailToWrite();
}
