/*
 * Plays a list of clips as one sound, and edits such lists. A read turns a place in the whole into
 * a clip and a place inside it, then takes samples from that clip's cache file, or zeros for
 * silence. One file is held at a time, so the index, start and sound of the current clip have to
 * change together. The source keeps its own copy of the list, which a later Insert doesn't reach.
 */
#include "audioformats/sound_clips.h"

#include "sound/levels.h"
#include "sound/seekable_source.h"

#include <algorithm>

namespace {

class LSoundClipSource : public LSeekableSource {
public:
    explicit LSoundClipSource(const LSoundClipList& list)
        : LSeekableSource(list.sample_rate, list.channels, kNoFirmPeak), m_list(list), m_length(list.GetLength())
    {
        if (list.clips.empty())
            m_error = kSoundFailed;
    }

    LSoundTime GetLength() const override { return m_length; }

private:
    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    void GoTo(LSoundTime place);
    void ReadClip(const LSoundClip& clip, int64_t start, int64_t frames, float* out);

    const LSoundClipList m_list;
    const LSoundTime m_length;
    size_t m_clip = 0;
    LSoundTime m_clip_start = 0;
    LSoundSource m_sound; // of that clip, once it has been read
    bool m_is_open = false;
};

int64_t LSoundClipSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    GoTo(place);
    const LSoundClip& clip = m_list.clips[m_clip];
    const int64_t start = place - m_clip_start;
    // A read stops at the clip's end and may give fewer frames than asked. With clips of 100 and
    // 50, place 120 is frame 20 of the second, and at most 30 frames come back.
    const int64_t count = std::min(frames, clip.length - start);
    ReadClip(clip, start, count, out);
    return count;
}

void LSoundClipSource::GoTo(LSoundTime place)
{
    const size_t before = m_clip;
    if (place < m_clip_start)
        m_clip = m_clip_start = 0;
    // Clips of length 0 are stepped over. The place has to lie before the end of the list, as
    // nothing else stops this loop.
    while (place >= m_clip_start + m_list.clips[m_clip].length)
        m_clip_start += m_list.clips[m_clip++].length;
    m_is_open = m_is_open && m_clip == before;
}

void LSoundClipSource::ReadClip(const LSoundClip& clip, int64_t start, int64_t frames, float* out)
{
    const int64_t count = frames * GetChannels();
    if (!clip.slot) {
        std::fill_n(out, count, 0.f);
        return;
    }
    if (!m_is_open)
        m_sound = LOpenAudioCacheFile(clip.slot.GetAudPath());
    // Set even when the file had an error, so that it isn't opened again on each read from this
    // clip.
    m_is_open = true;
    if (m_sound->GetError() != kSoundHealthy) {
        m_error = kSoundUnreadable; // somebody has deleted the file
        std::fill_n(out, count, 0.f);
        return;
    }
    m_sound->Seek(clip.offset + start);
    m_sound->Read(out, frames);
    if (clip.gain != 1)
        LApplyGain(out, size_t(count), clip.gain);
}

} // namespace

int64_t LSoundClipList::GetLength() const
{
    int64_t length = 0;
    for (const LSoundClip& clip : clips)
        length += clip.length;
    return length;
}

void LSoundClipList::Insert(int64_t position, const std::vector<LSoundClip>& others)
{
    auto place = clips.begin();
    // Afterwards the position counts from the start of the clip found. With clips of 100 and 50,
    // position 120 becomes 20, which cuts the second into 20 and 30; position 100 becomes 0 and
    // cuts nothing.
    for (; place != clips.end() && position >= place->length; ++place)
        position -= place->length;
    if (place != clips.end() && position > 0) {
        LSoundClip rest = *place;
        rest.offset += position;
        rest.length -= position;
        place->length = position;
        place = clips.insert(place + 1, rest);
    } else if (position > 0) {
        place = clips.insert(place, LSoundClip{.length = position}) + 1;
    }
    clips.insert(place, others.begin(), others.end());
}

LTaskResult RenderSourceAsClip(LTaskProgress& progress, const LSoundSource& source, LSoundClip& clip)
{
    const LAudioCacheSlot slot = LAudioCacheSlot::Allocate();
    const LTaskResult result = RenderSoundToCacheSlot(progress, source, slot);
    // The clip is left as it was unless the rendering is done; then its gain and offset go back to
    // 1 and 0.
    if (result == LTaskResult::Done)
        clip = {.slot = slot, .length = source->GetLength()};
    return result;
}

LSoundSource LMakeClipSource(const LSoundClipList& list)
{
    return LSoundSource(std::make_shared<LSoundClipSource>(list));
}
