/*
 * Carries the settings that belong to one disc between the program's settings and the disc's
 * project. Two tables drive both directions: one gives a child element per setting of a disc
 * family, the other the attributes of a single element for encoding. Writing takes what suits the
 * films first, then what is stored, then the default in the table. Reading turns the texts back
 * into numbers and hands them over in one map. The description is the written form as text, so it
 * changes along with what writing puts out.
 */
#include "compilation/disc_settings.h"

#include "audioformats/mp3_encoder_settings.h"
#include "compilation/disc_types.h"
#include "compilation/mp3_disc.h"
#include "discrec/drives/disk_burn_settings.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

namespace {

using Texts = std::map<std::string, std::string>; // by key, as they are stored

// Older projects have CD-TEXT alone.
struct DiscSetting {
    DiscFamily family;
    const char* element;
    const char *section, *key;
    std::optional<int> otherwise;         // none: open until somebody chooses, or there are films
    int (*find_known)(int64_t) = nullptr; // of a number; all others are true or false here, 1 or 0 in the settings
};
int FindKnownLevel(int64_t percent)
{
    return KnownNormalizeLevel(int(percent));
}
int FindKnownPause(int64_t seconds)
{
    // Clamped while still 64 bits wide, so that a huge number in a project cannot wrap in the
    // cast: -5 becomes 0, and 5000000000 becomes kLongestPause.
    return int(std::clamp<int64_t>(seconds, 0, LDiskBurnSettings::kLongestPause));
}
// The element names are what saved projects hold. When one is renamed here, older projects lose
// that setting without an error, as reading skips elements that it doesn't find.
constexpr DiscSetting kDiscSettings[] = {
    {DiscFamily::Audio, "CD-TEXT", "CDRecorder", "CDText", 1},
    {DiscFamily::Audio, "NormalizeLevel", "Settings", "NormalizeLevel", 0, FindKnownLevel},
    {DiscFamily::Audio, "AudioPause", "CDRecorder", "AudioPause", LDiskBurnSettings::kUsualPause, FindKnownPause},
    {DiscFamily::Video, "WideDVD", VideoOutputSettings::kSection, "VOB_WideScreen", {}},
    {DiscFamily::Video, "PalDVD", VideoOutputSettings::kSection, "VOB_PAL", {}},
    {DiscFamily::Video, "WideBluRay", VideoOutputSettings::kSection, "M2TS_WideScreen", {}},
    {DiscFamily::Video, "LoopedDVD", "Settings", "LoopedDVD", 0},
    {DiscFamily::Data, "ModifiedDates", "Settings", "FileModifiedDate", 1},
};

// How films and songs are encoded, as far as dialogs offer it: attributes of one element, which are called like the
// keys. Whoever loads the settings knows which numbers are possible.
constexpr const char* kEncoder = "Encoder";
// The key alone names the attribute and finds the value, without its section, so keys must differ
// across the sections, too.
constexpr struct {
    const char *section, *key;
} kEncoderSettings[] = {
    {VideoOutputSettings::kSection, "VOB_Quality"},
    {VideoOutputSettings::kSection, "VOB_MaximumBitrate"},
    {VideoOutputSettings::kSection, "VOB_AverageBitrate"},
    {VideoOutputSettings::kSection, "VOB_AudioBitrate"},
    {VideoOutputSettings::kSection, "VOB_TwoPass"},
    {VideoOutputSettings::kSection, "VOB_Interlaced"},
    {VideoOutputSettings::kSection, "M2TS_USE_QUALITY"},
    {VideoOutputSettings::kSection, "M2TS_CRF"},
    {VideoOutputSettings::kSection, "M2TS_BITRATE"},
    {VideoOutputSettings::kSection, "M2TS_FrameRate"},
    {MP3EncoderSettings::kSection, "ConstantBitRate"},
    {MP3EncoderSettings::kSection, "CBRBitRate"},
    {MP3EncoderSettings::kSection, "HighQuality"},
    {MP3EncoderSettings::kSection, "VBRMinBitRate"},
    {MP3EncoderSettings::kSection, "VBRMaxBitRate"},
    {MP3EncoderSettings::kSection, "VBRQuality"},
    {MP3EncoderSettings::kSection, "ErrorProtection"},
    {MP3EncoderSettings::kSection, "ChannelMode"},
};

Texts GetEncoderSettings(const DiscContent& content)
{
    if (content.Family() == DiscFamily::Video)
        return GetVideoSettings(content).Texts();
    // Nothing is encoded for these, and the empty result makes WriteDiscSettings leave out the
    // element. What remains are the other discs of the audio family, which take the MP3 settings.
    if (content.Family() == DiscFamily::Data || content.disk_type == kAudioCd)
        return {};
    MP3EncoderSettings settings;
    settings.Load();
    return settings.Texts();
}

std::optional<std::string> FindSetting(const DiscSetting& setting, const DiscContent& content, const Texts& encoder)
{
    // The television that suits the films of this disc stays so when somebody chooses another one for another disc.
    if (const auto suits = encoder.find(setting.key); suits != encoder.end() && !content.films.empty())
        return suits->second;
    const std::optional<std::string> chosen = LSettings::FindString(setting.section, setting.key);
    // With nothing stored, NormalizeLevel gives "0", while WideDVD gives no value and gets no
    // element in the project.
    return chosen || !setting.otherwise ? chosen : std::to_string(*setting.otherwise);
}

} // namespace

void WriteDiscSettings(LXmlNode& project, const DiscContent& content)
{
    const Texts encoder = GetEncoderSettings(content);
    for (const DiscSetting& setting : kDiscSettings) {
        if (setting.family != content.Family())
            continue;
        // Without find_known, a stored "0" becomes "false" and other values become "true". With
        // it, the number is written as it is stored.
        if (const std::optional<std::string> value = FindSetting(setting, content, encoder))
            project.AddChild(setting.element).SetText(setting.find_known ? *value : *value == "0" ? "false" : "true");
    }
    if (encoder.empty())
        return;
    LXmlNode& element = project.AddChild(kEncoder);
    for (const auto& setting : kEncoderSettings)
        if (const auto value = encoder.find(setting.key); value != encoder.end())
            element.SetAttribute(setting.key, value->second);
}

void UseDiscSettings(const LXmlNode& project, DiscFamily family)
{
    Texts values; // by path
    for (const DiscSetting& setting : kDiscSettings) {
        const LXmlNode* const element = project.FindChild(setting.element);
        if (setting.family != family || !element)
            continue;
        const std::string text = TrimSpaces(element->GetText());
        // Numbers from a project may be out of range, so find_known has to see them first: an
        // AudioPause of "-3" is passed on as "0". For the others "TRUE" counts as "1", and a text
        // that isn't "true" as "0", an empty one included.
        values[LMakePath(setting.section, setting.key)] = setting.find_known
                                                              ? std::to_string(setting.find_known(LStringToInt64(text)))
                                                              : (LCompareNoCase(text, "true") == 0 ? "1" : "0");
    }
    // The family isn't asked here: the element is there only if the disc had something to encode
    // when it was written.
    if (const LXmlNode* const element = project.FindChild(kEncoder))
        for (const auto& setting : kEncoderSettings)
            if (element->HasAttribute(setting.key))
                values[LMakePath(setting.section, setting.key)] =
                    std::to_string(LStringToInt64(element->GetAttribute(setting.key)));
    LSettings::UseForDisc(std::move(values));
}

// Defaults are written like chosen values, so a NormalizeLevel that is not stored and one stored
// as 0 give the same text. For WideDVD, which has no default, choosing 0 does change it.
std::string DescribeDiscSettings(const DiscContent& content)
{
    LXmlNode settings("settings");
    WriteDiscSettings(settings, content);
    std::string text;
    settings.Write(text);
    return text;
}
