/*
 * Opens the file behind a CD track, compares its length with the one noted for the track, and
 * turns its sound into what a disc takes. The file's own format stays until MakeDiscSound, so
 * neighbours can be joined before that.
 */
#include "discrec/writejobs/track_source.h"

#include "audioformats/open_audio_file.h"
#include "foundation/threads/threaded_task.h"
#include "sound/convert_format.h"
#include "sound/limiter.h"

#include <cstdlib>

LTaskResult OpenTrackFile(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source)
{
    return LRunThreaded(progress, [&source, &track](LTaskProgress& task) {
        const LTaskResult result = LOpenAudioFileSource(source, track.path, task, true, track.raw_format);
        source->LetRingOut();
        return result;
    });
}

static LSoundTime DurationOf(const LSoundSource& source)
{
    return LSamplesToMs(source->GetLength(), source->GetSampleRate());
}

bool HasLostItsEnd(const LSoundSource& source, const LAudioCDTrack& track)
{
    // A track of 180,000 ms has lost its end at 179,899 ms, but not yet at 179,900; a longer file
    // never counts.
    return DurationOf(source) + kLengthTolerance < track.duration;
}

bool HasAnotherLength(const LSoundSource& source, const LAudioCDTrack& track)
{
    return std::abs(DurationOf(source) - track.duration) > kLengthTolerance;
}

LSoundSource MakeDiscSound(const LSoundSource& source)
{
    constexpr int32_t kSampleRate = 44100;
    constexpr uint8_t kChannels = 2;
    // The limiter comes last, because converting can lift peaks over full scale.
    return LLimiterPlugin().CreateFilter(LConvertSoundFormat(source, kSampleRate, kChannels));
}

LTaskResult OpenTrackSource(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source)
{
    const LTaskResult result = OpenTrackFile(progress, track, source);
    if (result == LTaskResult::Done)
        source = MakeDiscSound(source);
    return result;
}
