#include "discrec/writejobs/track_source.h"

#include "audioformats/open_audio_file.h"
#include "foundation/threads/threaded_task.h"
#include "sound/convert_format.h"
#include "sound/limiter.h"

LTaskResult OpenTrackSource(LTaskProgress& progress, const LAudioCDTrack& track, LSoundSource& source)
{
    constexpr int32_t kSampleRate = 44100;
    constexpr uint8_t kChannels = 2;
    const LTaskResult result = LRunThreaded(progress, [&source, &track](LTaskProgress& task) {
        return LOpenAudioFileSource(source, track.path, task, true, track.raw_format);
    });
    if (result == LTaskResult::Done)
        source = LLimiterPlugin().CreateFilter(LConvertSoundFormat(source, kSampleRate, kChannels));
    return result;
}
