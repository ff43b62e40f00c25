#include "films/conversion/film_sound.h"

#include "sound/channel_layouts.h"
#include "sound/convert_format.h"
#include "sound/mixer.h"

static LSoundSource MixChannels(const LSoundSource& sound, uint8_t channels)
{
    const int from = LGetDefaultLayoutIndex(sound->GetChannels());
    const int to = LGetDefaultLayoutIndex(channels);
    return from == to || from < 0 || to < 0 ? sound : LMixerPlugin(from, to).CreateFilter(sound);
}

LSoundSource LConvertFilmSound(const LSoundSource& sound, int32_t sample_rate, uint8_t channels)
{
    // The rate is changed where there are fewer channels. Layouts that nobody knows are left to the plain converter.
    if (channels < sound->GetChannels())
        return LConvertSoundFormat(MixChannels(sound, channels), sample_rate, channels);
    return LConvertSoundFormat(
        MixChannels(LConvertSoundFormat(sound, sample_rate, sound->GetChannels()), channels), sample_rate, channels);
}
