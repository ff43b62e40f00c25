#include "audioformats/raw_audio.h"

#include "foundation/settings/settings.h"

#include <algorithm>

static bool IsOn(std::string_view section, std::string_view key)
{
    const std::string value = LSettings::GetString(section, key);
    return !value.empty() && value[0] != '0';
}

void LRawAudioFormat::Load(std::string_view section)
{
    sample_rate = LSettings::GetInt32(section, "SampleRate", sample_rate);
    channels = std::max<uint8_t>(LSettings::GetInt32(section, "Channels", channels), 1);
    codec = LSettings::GetInt32(section, "Codec", codec);
    match_source_channels = IsOn(section, "MatchSourceChannels");
    match_source_sample_rate = IsOn(section, "MatchSourceSampleRate");
}

void LRawAudioFormat::Store(std::string_view section) const
{
    LSettings::SetInt(section, "SampleRate", sample_rate);
    LSettings::SetInt(section, "Channels", std::max<uint8_t>(channels, 1));
    LSettings::SetInt(section, "Codec", codec);
    LSettings::SetInt(section, "MatchSourceChannels", match_source_channels);
    LSettings::SetInt(section, "MatchSourceSampleRate", match_source_sample_rate);
}
