/*
 * Checks that video output settings survive a trip through the stored settings, and how odd, wrong
 * or old values are read. The tables list the keys of each format with their first values; the
 * storage tests load a section, save it and compare the whole of it with them. Later tests cover
 * values that are deliberately not stored and the choices that follow from the look of a film.
 * Tests use section names of their own, so that what one stores does not reach another.
 */
#include "video/settings/video_output_settings.h"

#include "foundation/settings/settings.h"
#include "support/comma_locale.h"

#include <gmock/gmock.h>

#include <map>

using Texts = std::map<std::string, std::string>;

namespace {

// Stored for the formats in the table below in addition to their own keys, Gif included, which has
// no others. The frame rate is the one text here with a decimal point, so it shows whether the
// language of the system leaks into the file.
const Texts kEditKeys = {
    {"EditOutput_Resize", "0"},
    {"EditOutput_ChangeFramerate", "0"},
    {"EditOutput_ForceFixedFramerate", "0"},
    {"EditOutput_ResizeType", "0"},
    {"EditOutput_Width", "768"},
    {"EditOutput_Height", "576"},
    {"EditOutput_ResizeKeepRatio", "1"},
    {"EditOutput_Framerate", "30.000000"},
};

// Shared by the formats marked as generic below; codecs are not among them, since those have keys
// with the format in their name.
const Texts kGenericKeys = {
    {"VIDEO_USE_QUALITY_SCALE", "1"},
    {"VIDEO_QUALITY_SCALE", "3"},
    {"VIDEO_BITRATE", "1024"},
    {"VIDEO_MAX_BITRATE", "5000"},
    {"VIDEO_USE_KEYFRAME_INTERVAL", "1"},
    {"VIDEO_KEYFRAME_INTERVAL", "300"},
    {"AUDIO_USE_QUALITY_SCALE", "1"},
    {"AUDIO_QUALITY_SCALE", "3"},
    {"AUDIO_BITRATE", "192"},
    {"AUDIO_KEEP_CHANNEL", "1"},
    {"AUDIO_CHANNEL_NUM", "2"},
};

struct Format {
    VideoFormat format;
    Texts keys; // with what stands there at first
    bool is_generic = false;

    // insert leaves a key alone that is already there, so a value listed with the format would win
    // over the common one.
    Texts AllKeys() const
    {
        Texts all = keys;
        all.insert(kEditKeys.begin(), kEditKeys.end());
        if (is_generic)
            all.insert(kGenericKeys.begin(), kGenericKeys.end());
        return all;
    }
};

// A new key in the settings has to be added here with its first value, because the comparison is
// of whole sections and fails on keys too many as well as too few.
const std::vector<Format> kFormats = {
    {VideoFormat::Avi,
        {{"AVI_Type", "0"}, {"AVI_FFMPEG_Type", "2"}, {"AVI_FFMPEG_CustomBitrate", "0"}, {"AVI_FFMPEG_Quality", "3"},
            {"AVI_FFMPEG_AverageBitrate", "8192"}, {"AVI_FFMPEG_LosslessType", "0"}, {"AVI_FFMPEG_AudioBitrate", "192"},
            {"AVI_FFMPEG_Samplerate", "44100"}, {"AVI_FFMPEG_Channels", "2"}, {"AVI_FFMPEG_USE_QUALITYSCALE_H264", "1"},
            {"AVI_FFMPEG_QualityH264", "3"}, {"AVI_FFMPEG_BITRATE_H264", "8192"}, {"AVI_FFMPEG_LosslessType_H264", "0"},
            {"AVI_FFMPEG_USE_KEYFRAME_INTERVAL", "1"}, {"AVI_FFMPEG_KEYFRAME_INTERVAL", "300"}}},
    {VideoFormat::Wmv,
        {{"WindowsMedia_Format", "0"}, {"WindowsMedia_AverageBitrate", "4096"}, {"WindowsMedia_MaximumBitrate", "8192"},
            {"WindowsMedia_AudioBitrate", "128"}, {"WindowsMedia_LiveSource", "0"}}},
    {VideoFormat::Mpg, {{"MPG_VideoCodec", "2"}, {"MPG_AverageBitrate", "4000"}, {"MPG_MaximumBitrate", "9000"},
                           {"MPG_AudioBitrate", "128"}, {"MPG_Samplerate", "48000"}}},
    {VideoFormat::ThreeGp,
        {{"3GP_VideoCodec", "5"}, {"3GP_CustomBitrate", "0"}, {"3GP_USE_QUALITY_MPEG4", "1"}, {"3GP_MPEG4Quality", "3"},
            {"3GP_BITRATE_MPEG4", "1024"}, {"3GP_AverageBitrate", "128"}, {"3GP_MaximumBitrate", "256"},
            {"3GP_Width", "704"}, {"3GP_Height", "576"}, {"3GP_SoundCodec", "73728"}, {"3GP_AudioBitrate", "10200"}}},
    {VideoFormat::Mp4,
        {{"VIDEO_CODEC_MP4", "28"}, {"AUDIO_CODEC_MP4", "86018"}, {"VIDEO_LOSSLESS_TYPE_MP4", "0"},
            {"MP4_PSPMuxer", "0"}, {"MP4_iPodMuxer", "0"}},
        true},
    {VideoFormat::Mov, {{"VIDEO_CODEC_MOV", "28"}, {"AUDIO_CODEC_MOV", "86018"}}, true},
    {VideoFormat::Flv, {{"VIDEO_CODEC_FLV", "28"}, {"AUDIO_CODEC_FLV", "86018"}}, true},
    {VideoFormat::Vob, {{"VOB_VideoCodec", "2"}, {"VOB_AverageBitrate", "4000"}, {"VOB_MaximumBitrate", "9000"},
                           {"VOB_AudioBitrate", "192"}, {"VOB_Channels", "2"}, {"VOB_PAL", "0"}, {"VOB_TwoPass", "0"},
                           {"VOB_Quality", "0"}, {"VOB_WideScreen", "0"}, {"VOB_Interlaced", "0"}}},
    {VideoFormat::Dpg, {{"DPG_AverageBitrate", "256"}, {"DPG_MaximumBitrate", "512"}}},
    {VideoFormat::Swf, {{"VIDEO_CODEC_SWF", "22"}, {"AUDIO_CODEC_SWF", "86017"}}, true},
    {VideoFormat::Rm, {{"VIDEO_CODEC_RM", "7"}, {"AUDIO_CODEC_RM", "86019"}}, true},
    {VideoFormat::Gif, {}},
    {VideoFormat::Dv, {{"DV_PAL", "0"}, {"DV_WideScreen", "0"}}},
    {VideoFormat::M2ts,
        {{"M2TS_BDAV", "1"}, {"M2TS_USE_QUALITY", "1"}, {"M2TS_CRF", "3"}, {"M2TS_BITRATE", "20000"},
            {"M2TS_WideScreen", "1"}, {"M2TS_VideoCodec", "28"}, {"M2TS_AudioCodec", "65560"}, {"M2TS_FrameRate", "5"},
            {"M2TS_LosslessType", "0"}, {"M2TS_USE_KEYFRAME_INTERVAL", "1"}, {"M2TS_KEYFRAME_INTERVAL", "300"}}},
    {VideoFormat::Hls, {{"HLS_VideoCodec", "28"}, {"HLS_AudioCodec", "86018"}, {"HLS_Samplerate", "22050"}}},
    {VideoFormat::Mkv, {{"VIDEO_CODEC_MKV", "141"}, {"AUDIO_CODEC_MKV", "86018"}}, true},
    {VideoFormat::Ogg, {{"VIDEO_CODEC_OGG", "31"}, {"AUDIO_CODEC_OGG", "86021"}}, true},
    {VideoFormat::WebM, {{"VIDEO_CODEC_WEBM", "141"}, {"AUDIO_CODEC_WEBM", "86021"}}, true},
    {VideoFormat::M4v,
        {{"VIDEO_CODEC_M4V", "28"}, {"AUDIO_CODEC_M4V", "86018"}, {"M4V_PSPMuxer", "0"}, {"M4V_iPodMuxer", "0"}}, true},
    {VideoFormat::DivX, {{"DIVX_Profile", "1"}, {"DIVX_AudioBitrate", "192"}}},
    {VideoFormat::Xvid, {{"XVID_Profile", "1"}, {"XVID_AudioBitrate", "192"}}},
    {VideoFormat::Amv, {{"AMV_WIDTH", "128"}, {"AMV_HEIGHT", "128"}, {"AMV_FRAMERATE", "16"}}},
};

Texts ReadSection(const std::string& section)
{
    Texts texts;
    // Walks from key to key, asking for the one after the last found, until there is none.
    for (auto key = LSettings::GetNextSubKeyName(section + "/", ""); key;
         key = LSettings::GetNextSubKeyName(section + "/", *key))
        texts[*key] = LSettings::GetString(section, *key);
    return texts;
}

// Goes two ways through the store: an untouched section must save as the table says, and a section
// with changed values must come back the same. The prefix keeps the callers' sections apart.
void ExpectThatAllFormatsAreStoredWhole(const std::string& prefix)
{
    for (const Format& format : kFormats) {
        const std::string name = prefix + std::to_string(int(format.format));
        SCOPED_TRACE(name);
        VideoOutputSettings settings;
        // The section has not been written yet, so the load finds nothing and leaves the first
        // values, which Save then writes out.
        settings.LoadSection(format.format, name);
        settings.Save();
        EXPECT_EQ(ReadSection(name), format.AllKeys());

        Texts changed = format.AllKeys();
        int number = 1;
        // Changes values so that a key which is dropped, or read into another's field, shows up.
        // Large numbers get a growing offset: the two 8192 of Avi become 8190 and 8189, so
        // swapping them fails. Small ones go down by one. Some zeros stay, such as those of types,
        // where 1 would be another choice and not just another number. Amv goes up from 128, not
        // down.
        for (auto& [key, text] : changed) {
            if (text == "30.000000")
                text = "29.970000";
            else if (text == "1" && !key.ends_with("Profile"))
                text = "0";
            else if (text == "0" && !key.ends_with("Type") && !key.ends_with("_MP4") && !key.ends_with("_H264") &&
                     key != "WindowsMedia_Format" && key != "VOB_Quality")
                text = "1";
            else if (const int before = std::stoi(text); before > 100) // all different, and such as the dialogs take
                text = std::to_string(format.format == VideoFormat::Amv ? before + number++ : before - number++);
            else if (before > 0)
                text = std::to_string(before - 1);
        }
        LSettings::SetStrings(name, changed);
        settings.LoadSection(format.format, name);
        // Saving under a new name means that the texts compared have passed through the fields; in
        // the old section they would be there even if Save wrote nothing.
        settings.section = name + "copy";
        settings.Save();
        EXPECT_EQ(ReadSection(name + "copy"), changed);
    }
}

} // namespace

TEST(VideoOutputSettings, AreStoredWholeForEachFormat)
{
    ExpectThatAllFormatsAreStoredWhole("Stored");
}

TEST(VideoOutputSettings, AreStoredAlikeInEveryLanguage)
{
    const CommaLocale comma;
    // Without a language that writes a decimal comma the test would prove nothing. With one,
    // output that follows the language would turn "30.000000" into "30,000000".
    if (!comma.IsSet())
        GTEST_SKIP() << "no such language here";
    ExpectThatAllFormatsAreStoredWhole("Comma");
}

TEST(VideoOutputSettings, ReadWhatOtherVersionsMayHaveStored)
{
    LSettings::SetString("Odd", "EditOutput_Resize", "yes");
    LSettings::SetString("Odd", "EditOutput_ResizeKeepRatio", "");
    LSettings::SetString("Odd", "EditOutput_Framerate", "fast");
    LSettings::SetString("Odd", "EditOutput_Width", "wide");
    LSettings::SetString("Odd", "AVI_FFMPEG_CustomBitrate", "1");
    VideoOutputSettings settings;
    settings.LoadSection(VideoFormat::Avi, "Odd");
    // A text that is no number counts as true for a switch. An empty one leaves the switch at its
    // first value, which is true for the aspect ratio.
    EXPECT_TRUE(settings.edit.resize);
    EXPECT_TRUE(settings.edit.keep_aspect);
    // Texts that are no numbers end differently by type: the fraction becomes 0, the whole number
    // keeps its first value of 768.
    EXPECT_EQ(settings.edit.frame_rate, 0);
    EXPECT_EQ(settings.edit.width, 768);
    // The key says the opposite of the field: a stored 1 for the custom bitrate switches the
    // quality scale off.
    EXPECT_FALSE(settings.avi.mpeg4.use_quality_scale);
}

// Such as somebody has written into the file of settings: no dialog would let him go on with them.
TEST(VideoOutputSettings, LeaveOutNumbersThatNoDialogTakes)
{
    struct {
        const char* key;
        int32_t stored, expected;
    } const cases[] = {{"VOB_AudioBitrate", 20000, 192}, {"VOB_AudioBitrate", 384, 384}, {"VOB_AudioBitrate", -1, 192},
        {"VOB_AverageBitrate", 9001, 4000}, {"VOB_MaximumBitrate", 0, 9000}, {"VOB_Quality", 7, 0}};
    for (const auto& c : cases) {
        // Cases with the same key share a section, which does no harm, as each stores its number
        // anew before loading.
        const std::string section = std::string("Wrong") + c.key;
        LSettings::SetInt(section, c.key, c.stored);
        VideoOutputSettings settings;
        settings.LoadSection(VideoFormat::Vob, section);
        settings.Save();
        // Save writes the replaced value back. The fallback of -2 is no expected value, so a
        // missing key fails too.
        EXPECT_EQ(LSettings::GetInt32(section, c.key, -2), c.expected) << c.key << " " << c.stored;
    }
}

// Two runs of the program may make discs at the same time, with the same settings.
TEST(VideoOutputSettings, DoNotStoreWhatIsToldToTheWriterOfAFile)
{
    VideoOutputSettings settings;
    settings.LoadSection(VideoFormat::Vob, "Run");
    settings.Save();
    const Texts before = ReadSection("Run");
    // Filled after the first Save, so that the second would show up as a difference if any of it
    // were stored.
    settings.disc_file = {3, "VTS_%.2d_%.1d.VOB", true, 90000};
    settings.Save();
    EXPECT_EQ(ReadSection("Run"), before);

    // Reads the section named by LoadSection once more. The stored fields are replaced, but what
    // was told for this run has to outlast it.
    settings.Load();
    EXPECT_EQ(settings.disc_file.vob_number, 3) << "lost by reading the settings again";
}

// A choice that somebody has stored stays.
TEST(VideoOutputSettings, SuitTheFirstFilmOfADvd)
{
    constexpr double kWide = 16.0 / 9, kNarrow = 4.0 / 3;
    struct {
        LFilmLook film;
        bool widescreen, pal;
        const char* stored = "";
    } const cases[] = {
        {{kWide, 25}, true, true},
        {{kWide, 50}, true, true},
        {{kWide, 24.75}, true, true},
        {{kWide, 24}, true, false},
        {{kNarrow, 25}, false, true},
        {{2.39, 24000 / 1001.0}, true, false},
        {{kNarrow, 30000 / 1001.0}, false, false},
        {{9.0 / 16, 30}, true, false}, // upright, from a phone
        {{kWide, 0.2}, true, false},
        {{}, false, false},
        {{kWide, 25}, true, false, "VOB_PAL"},
        {{kWide, 25}, false, true, "VOB_WideScreen"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.film.shape << " " << c.film.frame_rate << " " << c.stored);
        // A case with a stored key gets a section of its own, so its 0 does not reach the others.
        // The test saves nothing, so the section the rest share stays without choices.
        const std::string section = std::string("Suits") + c.stored;
        if (*c.stored)
            LSettings::SetInt(section, c.stored, 0);
        VideoOutputSettings settings;
        settings.LoadSection(VideoFormat::Vob, section);
        // Has to follow the load, which finds out what has been stored and must therefore stay.
        settings.SuitFilm(c.film);
        EXPECT_EQ(settings.vob.widescreen, c.widescreen);
        EXPECT_EQ(settings.vob.pal, c.pal);
    }
}

// Those stored all of them with each "OK".
TEST(VideoOutputSettings, OfEarlierVersionsAreNoChoice)
{
    // Here both choices stand beside another setting, unlike the lone key in the test above, and
    // so the zeros do not count and the film decides.
    for (const char* key : {"VOB_PAL", "VOB_WideScreen"})
        LSettings::SetInt("Earlier", key, 0);
    LSettings::SetInt("Earlier", "VOB_AudioBitrate", 96);
    VideoOutputSettings settings;
    settings.LoadSection(VideoFormat::Vob, "Earlier");
    settings.SuitFilm({16.0 / 9, 25});
    EXPECT_TRUE(settings.vob.widescreen && settings.vob.pal);
    // The same 0 counts once the section has been loaded and the key is written again, so the old
    // zeros are passed over only the first time.
    LSettings::SetInt("Earlier", "VOB_WideScreen", 0); // chosen today
    settings.Load();
    settings.SuitFilm({16.0 / 9, 25});
    EXPECT_FALSE(settings.vob.widescreen);
}

TEST(VideoOutputSettings, FindTheFrameRateOfABlurayFilm)
{
    constexpr double kFilm = 24000 / 1001.0;
    constexpr double kNtsc = 30000 / 1001.0;
    struct {
        // 5 goes by the film and is also the first value stored for the format. 1, 3 and 4 stand
        // for fixed rates, so 3 gives 25 whatever the film has.
        int32_t choice;
        double film, expected;
    } const cases[] = {
        {5, 1, 25},
        {5, 12, kFilm},
        {5, 12.5, 25},
        {5, 15, kNtsc},
        {5, 18, kFilm},
        {5, kFilm, kFilm},
        {5, 23.98, kFilm},
        {5, 24, kFilm},
        {5, 25, 25},
        {5, 25.001, 25},
        {5, 24.75, 25},
        {5, 23.75, kFilm},
        {5, 29.7, kNtsc},
        {5, 49.5, 25},
        {5, kNtsc, kNtsc},
        {5, 30, kNtsc},
        {5, 50, 25},
        {5, 60000 / 1001.0, kNtsc},
        {5, 60, kNtsc},
        {5, 100, 25},
        {1, 50, kFilm},
        {3, 50, 25},
        {4, 25, kNtsc},
    };
    for (const auto& c : cases) {
        VideoOutputSettings::M2ts m2ts;
        m2ts.frame_rate = c.choice;
        // Compared exactly, so the function has to return the fraction 24000 / 1001 itself and not
        // a rounded 23.976 or the film's own 23.98.
        EXPECT_EQ(m2ts.FindFrameRate(c.film), c.expected) << c.choice << ", " << c.film;
    }
}
