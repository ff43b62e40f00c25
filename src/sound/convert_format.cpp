#include "sound/convert_format.h"

#include "sound/channel_converter.h"
#include "sound/resampler.h"

LSoundSource LConvertSoundFormat(const LSoundSource& source, int32_t sample_rate, uint8_t channels)
{
    const LChannelConverterPlugin converter(channels);
    const LResamplerPlugin resampler(sample_rate);
    // The rate is changed where there are fewer channels.
    if (channels < source->GetChannels())
        return resampler.CreateFilter(converter.CreateFilter(source));
    return converter.CreateFilter(resampler.CreateFilter(source));
}
