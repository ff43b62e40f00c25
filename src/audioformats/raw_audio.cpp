/*
 * Opens files of bare samples in a format that the settings remember. LFindRawAudioSection chooses
 * the section for a path, LLoadRawAudioFormat reads it over the usual values, and
 * LOpenRawAudioFile makes a source from the result. Store writes the same keys that loading reads,
 * so both must change together.
 */
#include "audioformats/raw_audio.h"

#include "audioformats/adpcm_sources.h"
#include "audioformats/au_reader.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "sound/pcm_file_source.h"

#include <algorithm>

std::string_view LFindRawAudioSection(const std::string& path)
{
    if (LGetFileKind(path) != LFileKind::RawSound)
        return {};
    // Decided by the name alone; only the other raw files are searched for an AU header.
    if (LCompareNoCase(LGetFileExtension(path), ".vox") == 0)
        return kVoxAudioSection;
    return LIsAuFile(path) ? "" : kRawAudioSection;
}

LRawAudioFormat LUsualRawAudioFormat(std::string_view section)
{
    if (section == kVoxAudioSection)
        return {.sample_rate = 8000, .codec = LRawAudioFormat::kDialogicAdpcm};
    return {};
}

LRawAudioFormat LLoadRawAudioFormat(std::string_view section)
{
    // These values stay wherever the settings have none.
    LRawAudioFormat format = LUsualRawAudioFormat(section);
    format.sample_rate = LSettings::GetInt32(section, "SampleRate", format.sample_rate);
    // 0 counts as one channel, and so does 256, which becomes 0 in eight bits.
    format.channels = std::max<uint8_t>(LSettings::GetInt32(section, "Channels", format.channels), 1);
    format.codec = LSettings::GetInt32(section, "Codec", format.codec);
    format.match_source_channels = LSettings::GetBool(section, "MatchSourceChannels");
    format.match_source_sample_rate = LSettings::GetBool(section, "MatchSourceSampleRate");
    return format;
}

void LRawAudioFormat::Store(std::string_view section) const
{
    LSettings::SetInt(section, "SampleRate", sample_rate);
    LSettings::SetInt(section, "Channels", std::max<uint8_t>(channels, 1));
    LSettings::SetInt(section, "Codec", codec);
    LSettings::SetInt(section, "MatchSourceChannels", match_source_channels);
    LSettings::SetInt(section, "MatchSourceSampleRate", match_source_sample_rate);
}

LSoundSource LOpenRawAudioFile(const std::string& path, const LRawAudioFormat& format)
{
    static constexpr LPcmFormat kSamples[] = {LPcmFormat::MuLaw, LPcmFormat::ALaw, LPcmFormat::Int16, LPcmFormat::UInt8,
        LPcmFormat::Int8, LPcmFormat::Int16BE, LPcmFormat::Float32, LPcmFormat::Float32BE};
    // Has to come first: its number, 0, lies below kMuLaw and would be refused by the next test.
    // The channels of the format aren't used here.
    if (format.codec == LRawAudioFormat::kDialogicAdpcm)
        return LOpenVoxFile(path, format.sample_rate);
    // The number can come from the settings, which nothing has checked; beyond the list it would
    // read outside kSamples.
    if (format.codec < LRawAudioFormat::kMuLaw || format.codec > LRawAudioFormat::kFloat32BE)
        return LSoundSource(kSoundNoCodec);

    LFile file = LOpenToRead(path);
    // Taken before the file is moved into the source. A negative size counts as 0.
    const int64_t size = std::max<int64_t>(file.Size(), 0);
    // kSamples follows the order of Codec without its first entry: kInt16 is 3, and 3 - 1 = 2
    // finds LPcmFormat::Int16.
    const LPcmFormat samples = kSamples[format.codec - LRawAudioFormat::kMuLaw];
    return LSoundSource(
        std::make_shared<LPcmFileSource>(std::move(file), format.sample_rate, format.channels, samples, size));
}
