/*
 * Loads, stores and interprets the settings of a film's output format. The For...Keys templates
 * tie each key to its field once; Load runs them with a Reader and Texts with a Writer, so both
 * agree on the names. ForAllKeys picks the group by format, which therefore has to be set before
 * either. SuitFilm fills in DVD choices that have no stored key, so it belongs after Load. The
 * remaining methods work out frame rates, bitrates and the like from the loaded fields without
 * changing them.
 */
#include "video/settings/video_output_settings.h"

#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"

#include <algorithm>
#include <cmath>

namespace {

// For keys that are read without a check, such as the codec numbers. The fields behind them can
// hold any number that was stored.
constexpr LNumberRange kAllNumbers = {INT32_MIN, INT32_MAX};
// The same five steps that the tables of bitrates and quality scales are indexed with.
constexpr LNumberRange kQualities = {0, 4};
constexpr LNumberRange kLosslessTypes = {0, 2};
constexpr LNumberRange kMpegSoundBitrates = {32, 384};
constexpr LNumberRange kSmallSoundBitrates = {4, 256};

// Where nothing is stored, or a number that no dialog takes, the field keeps its value.
class Reader {
public:
    explicit Reader(const std::string& section) : m_section(section) {}

    void operator()(const std::string& key, int32_t& field, LNumberRange range = kAllNumbers) const
    {
        // The field's present value is the fallback, so defaults have to be in place before
        // reading.
        const int32_t stored = LSettings::GetInt32(m_section, key, field);
        field = range.Has(stored) ? stored : field;
    }
    void operator()(const std::string& key, double& field) const
    {
        field = LSettings::GetDouble(m_section, key, field);
    }
    void operator()(const std::string& key, bool& field) const { field = LSettings::GetBool(m_section, key, field); }
    void Opposite(const std::string& key, bool& field) const
    {
        // The key means the reverse of the field, so the fallback has to be turned round before
        // the read as well. A true field with nothing stored goes to false, is read back as false
        // and ends as true again; a stored 1 ends as false.
        field = !field;
        (*this)(key, field);
        field = !field;
    }

private:
    // Only a reference: the string has to outlive the reader and stay unchanged while it reads.
    const std::string& m_section;
};

// Takes the same calls as Reader but only collects texts, so nothing is stored until Save hands
// them on. The range has no name because it is there just to match the calls: values are written
// unchecked, and one outside its range is ignored at the next reading.
struct Writer {
    void operator()(const std::string& key, int32_t field, LNumberRange = kAllNumbers)
    {
        texts[key] = std::to_string(field);
    }
    void operator()(const std::string& key, bool field) { texts[key] = field ? "1" : "0"; }
    void operator()(const std::string& key, double field) { texts[key] = LFormat("%f", field); }
    void Opposite(const std::string& key, bool field) { (*this)(key, !field); }

    std::map<std::string, std::string> texts;
};

// The functions below name each stored field once, with its key, for reading and for writing.

template<class Settings, class Action>
void ForEditKeys(Settings& edit, Action& action)
{
    // Settings is a const type when writing and a plain one when reading. An action therefore
    // needs an overload for each type of field used here: bool, int32_t and double.
    action("EditOutput_Resize", edit.resize);
    action("EditOutput_ChangeFramerate", edit.change_frame_rate);
    action("EditOutput_ForceFixedFramerate", edit.force_fixed_frame_rate);
    action("EditOutput_ResizeType", edit.resize_type);
    action("EditOutput_Width", edit.width, {1, 3840});
    action("EditOutput_Height", edit.height, {1, 2160});
    action("EditOutput_ResizeKeepRatio", edit.keep_aspect);
    action("EditOutput_Framerate", edit.frame_rate);
}

template<class Settings, class Action>
void ForGenericKeys(Settings& generic, const FilmFormat& format, Action& action)
{
    // These names are the same for every format with a choice of codecs. Two such formats stored
    // in one section would share the values, except for the keys below that carry the format's
    // name.
    action("VIDEO_USE_QUALITY_SCALE", generic.video.use_quality_scale);
    action("VIDEO_QUALITY_SCALE", generic.video.quality_scale, kQualities);
    action("VIDEO_BITRATE", generic.video.bitrate, kFileBitrates);
    action("VIDEO_MAX_BITRATE", generic.video.max_bitrate);
    action("VIDEO_USE_KEYFRAME_INTERVAL", generic.video.use_keyframe_interval);
    action("VIDEO_KEYFRAME_INTERVAL", generic.video.keyframe_interval, kKeyFrameIntervals);
    action("AUDIO_USE_QUALITY_SCALE", generic.audio.use_quality_scale);
    action("AUDIO_QUALITY_SCALE", generic.audio.quality_scale, kQualities);
    action("AUDIO_BITRATE", generic.audio.bitrate, kFileBitrates);
    action("AUDIO_KEEP_CHANNEL", generic.keep_channels);
    action("AUDIO_CHANNEL_NUM", generic.channels, {1, 8});

    // The key must not be null here, which ForAllKeys makes sure of by asking HasCodecChoice
    // first. MP4 gives VIDEO_CODEC_MP4, so a codec chosen for one format does not turn up in
    // another.
    const std::string name = format.codecs.key;
    action("VIDEO_CODEC_" + name, generic.video_codec);
    action("AUDIO_CODEC_" + name, generic.audio_codec);
    if (format.format == VideoFormat::Mp4)
        action("VIDEO_LOSSLESS_TYPE_MP4", generic.video.lossless_type, kLosslessTypes);
    // Both formats keep these two choices, under names such as MP4_PSPMuxer and M4V_PSPMuxer.
    if (format.format == VideoFormat::Mp4 || format.format == VideoFormat::M4v) {
        action(name + "_PSPMuxer", generic.psp);
        action(name + "_iPodMuxer", generic.ipod);
    }
}

template<class Settings, class Action>
void ForAviKeys(Settings& avi, Action& action)
{
    action("AVI_Type", avi.type);
    action("AVI_FFMPEG_Type", avi.codec, {0, 2});
    // The key asks for a custom bitrate and the field for the quality scale, hence Opposite. The
    // H.264 key below has the same sense as its field and needs no turning.
    action.Opposite("AVI_FFMPEG_CustomBitrate", avi.mpeg4.use_quality_scale);
    action("AVI_FFMPEG_Quality", avi.mpeg4.quality_scale, kQualities);
    action("AVI_FFMPEG_AverageBitrate", avi.mpeg4.bitrate, kFilmBitrates);
    action("AVI_FFMPEG_LosslessType", avi.mpeg4.lossless_type, kLosslessTypes);
    action("AVI_FFMPEG_AudioBitrate", avi.audio_bitrate, {8, 320});
    action("AVI_FFMPEG_Samplerate", avi.sample_rate, {8000, 48000});
    action("AVI_FFMPEG_Channels", avi.channels, {1, 2});
    action("AVI_FFMPEG_USE_QUALITYSCALE_H264", avi.h264.use_quality_scale);
    action("AVI_FFMPEG_QualityH264", avi.h264.quality_scale, kQualities);
    action("AVI_FFMPEG_BITRATE_H264", avi.h264.bitrate, kFilmBitrates);
    action("AVI_FFMPEG_LosslessType_H264", avi.h264.lossless_type, kLosslessTypes);
    action("AVI_FFMPEG_USE_KEYFRAME_INTERVAL", avi.h264.use_keyframe_interval);
    action("AVI_FFMPEG_KEYFRAME_INTERVAL", avi.h264.keyframe_interval, kKeyFrameIntervals);
}

template<class Settings, class Action>
void ForWmvKeys(Settings& wmv, Action& action)
{
    action("WindowsMedia_Format", wmv.format);
    action("WindowsMedia_AverageBitrate", wmv.average_bitrate, kFileBitrates);
    action("WindowsMedia_MaximumBitrate", wmv.max_bitrate, kFileBitrates);
    action("WindowsMedia_AudioBitrate", wmv.audio_bitrate, {32, 320});
    action("WindowsMedia_LiveSource", wmv.live_source);
}

template<class Settings, class Action>
void ForMpgKeys(Settings& mpg, Action& action)
{
    action("MPG_VideoCodec", mpg.video_codec);
    action("MPG_AverageBitrate", mpg.average_bitrate, kMpegBitrates);
    action("MPG_MaximumBitrate", mpg.max_bitrate, kMpegBitrates);
    action("MPG_AudioBitrate", mpg.audio_bitrate, kMpegSoundBitrates);
    action("MPG_Samplerate", mpg.sample_rate, {8000, 48000});
}

template<class Settings, class Action>
void For3gpKeys(Settings& three_gp, Action& action)
{
    action("3GP_VideoCodec", three_gp.video_codec);
    action("3GP_CustomBitrate", three_gp.custom_bitrate);
    action("3GP_USE_QUALITY_MPEG4", three_gp.mpeg4.use_quality_scale);
    action("3GP_MPEG4Quality", three_gp.mpeg4.quality_scale, kQualities);
    action("3GP_BITRATE_MPEG4", three_gp.mpeg4.bitrate, kFilmBitrates);
    action("3GP_AverageBitrate", three_gp.average_bitrate, kSmallFilmBitrates);
    action("3GP_MaximumBitrate", three_gp.max_bitrate, kSmallFilmBitrates);
    // Runs from 128x96 to 1408x1152, the smallest and largest standard pictures of H.263. Each
    // side is checked alone, so 128 by 1152 passes too.
    action("3GP_Width", three_gp.width, {128, 1408});
    action("3GP_Height", three_gp.height, {96, 1152});
    action("3GP_SoundCodec", three_gp.audio_codec);
    action("3GP_AudioBitrate", three_gp.audio_bitrate, {4, 12200});
}

template<class Settings, class Action>
void ForVobKeys(Settings& vob, Action& action)
{
    action("VOB_VideoCodec", vob.video_codec);
    action("VOB_AverageBitrate", vob.average_bitrate, kMpegBitrates);
    action("VOB_MaximumBitrate", vob.max_bitrate, kMpegBitrates);
    action("VOB_AudioBitrate", vob.audio_bitrate, kMpegSoundBitrates);
    action("VOB_Channels", vob.channels);
    // Once this key or the one for the wide screen is stored, SuitFilm no longer sets that field
    // from the film.
    action("VOB_PAL", vob.pal);
    action("VOB_TwoPass", vob.two_pass);
    // 2 stands for custom; Load treats the sound bitrate differently for it.
    action("VOB_Quality", vob.quality, {0, 2});
    action("VOB_WideScreen", vob.widescreen);
    action("VOB_Interlaced", vob.interlaced);
}

template<class Settings, class Action>
void ForM2tsKeys(Settings& m2ts, Action& action)
{
    action("M2TS_BDAV", m2ts.bdav);
    action("M2TS_USE_QUALITY", m2ts.video.use_quality_scale);
    action("M2TS_CRF", m2ts.video.quality_scale, kQualities);
    action("M2TS_BITRATE", m2ts.video.bitrate, kFilmBitrates);
    action("M2TS_WideScreen", m2ts.widescreen);
    action("M2TS_VideoCodec", m2ts.video_codec);
    action("M2TS_AudioCodec", m2ts.audio_codec);
    // 1, 3 and 4 name fixed rates in FindFrameRate; 2 and 5 have it choose by the film.
    action("M2TS_FrameRate", m2ts.frame_rate, {1, 5});
    action("M2TS_LosslessType", m2ts.video.lossless_type, kLosslessTypes);
    action("M2TS_USE_KEYFRAME_INTERVAL", m2ts.video.use_keyframe_interval);
    action("M2TS_KEYFRAME_INTERVAL", m2ts.video.keyframe_interval, kKeyFrameIntervals);
}

template<class Settings, class Action>
void ForSmallFormatKeys(Settings& settings, Action& action)
{
    switch (settings.format) {
    case VideoFormat::Dpg:
        action("DPG_AverageBitrate", settings.dpg.average_bitrate, kFileBitrates);
        action("DPG_MaximumBitrate", settings.dpg.max_bitrate, kFileBitrates);
        break;
    case VideoFormat::Dv:
        action("DV_PAL", settings.dv.pal);
        action("DV_WideScreen", settings.dv.widescreen);
        break;
    case VideoFormat::Hls:
        action("HLS_VideoCodec", settings.hls.video_codec);
        action("HLS_AudioCodec", settings.hls.audio_codec);
        action("HLS_Samplerate", settings.hls.sample_rate);
        break;
    case VideoFormat::DivX:
        // The same four rows that GetDivxProfile and GetXvidProfile know.
        action("DIVX_Profile", settings.divx.profile, {0, 3});
        action("DIVX_AudioBitrate", settings.divx.audio_bitrate, kSmallSoundBitrates);
        break;
    case VideoFormat::Xvid:
        action("XVID_Profile", settings.xvid.profile, {0, 3});
        action("XVID_AudioBitrate", settings.xvid.audio_bitrate, kSmallSoundBitrates);
        break;
    case VideoFormat::Amv:
        action("AMV_WIDTH", settings.amv.width, {128, 208});
        action("AMV_HEIGHT", settings.amv.height, {96, 176});
        action("AMV_FRAMERATE", settings.amv.frame_rate, {10, 16});
        break;
    // A format without keys of its own, such as GIF, stores only the edit settings.
    default:
        break;
    }
}

template<class Settings, class Action>
void ForAllKeys(Settings& settings, Action& action)
{
    // These belong to every format; after them comes just one group, so a section holds no keys
    // for the other formats' settings.
    ForEditKeys(settings.edit, action);
    // Has to be asked before the switch: formats with a choice of codecs have no case there and
    // would end up in the default without their generic settings.
    if (const FilmFormat& format = GetFilmFormat(settings.format); format.HasCodecChoice())
        return ForGenericKeys(settings.generic, format, action);
    switch (settings.format) {
    case VideoFormat::Avi:
        return ForAviKeys(settings.avi, action);
    case VideoFormat::Wmv:
        return ForWmvKeys(settings.wmv, action);
    case VideoFormat::Mpg:
        return ForMpgKeys(settings.mpg, action);
    case VideoFormat::ThreeGp:
        return For3gpKeys(settings.three_gp, action);
    case VideoFormat::Vob:
        return ForVobKeys(settings.vob, action);
    case VideoFormat::M2ts:
        return ForM2tsKeys(settings.m2ts, action);
    default:
        return ForSmallFormatKeys(settings, action);
    }
}

} // namespace

void VideoOutputSettings::LoadSection(VideoFormat new_format, const std::string& new_section)
{
    // Set before Load, which takes the default codecs and the group of keys from it.
    format = new_format;
    section = new_section;
    Load();
}

void VideoOutputSettings::SetDefaults()
{
    // Starting from a fresh object resets each field that is not copied here. A new field that
    // describes the film or the place of storage, rather than a choice, has to be added to the
    // copies, or every Load would lose it.
    VideoOutputSettings fresh;
    fresh.format = format;
    fresh.section = section;
    fresh.disc_file = disc_file;
    fresh.limits = limits;
    fresh.film = film;
    // Formats without a choice of codecs get kCodecNone from the table here.
    fresh.generic.video_codec = GetFilmFormat(format).codecs.video_codec;
    fresh.generic.audio_codec = GetFilmFormat(format).codecs.audio_codec;
    *this = fresh;
}

void VideoOutputSettings::Load()
{
    // Without a section nothing is reset either: the fields keep what they hold.
    if (section.empty())
        return;
    // Needed first, because Reader leaves a field alone when its key is missing. Values from the
    // section loaded before would otherwise stay.
    SetDefaults();
    Reader reader(section);
    ForAllKeys(*this, reader);
    constexpr int32_t kCustom = 2, kOfEarlierVersions = 96;
    // A bitrate of 96 counts as a choice only together with the custom quality. With quality 0 or
    // 1 it gives way to the default below, and its key goes too, so that the next Load finds the
    // default at once.
    if (vob.quality == kCustom || vob.audio_bitrate != kOfEarlierVersions)
        return;
    vob.audio_bitrate = Vob().audio_bitrate;
    LSettings::DeleteValue(section, "VOB_AudioBitrate");
    // A stored 1 stays, since it can only be meant. Deleting a 0 matters to SuitFilm, which asks
    // whether the key exists and not what it says.
    for (const char* key : {"VOB_PAL", "VOB_WideScreen"}) // were stored, too, when nobody had chosen them
        if (!LSettings::GetBool(section, key))
            LSettings::DeleteValue(section, key);
}

void VideoOutputSettings::Save() const
{
    if (!section.empty())
        LSettings::SetStrings(section, Texts());
}

std::map<std::string, std::string> VideoOutputSettings::Texts() const
{
    Writer writer;
    // In this const method the settings are deduced as const, so the key functions cannot change a
    // field while they write.
    ForAllKeys(*this, writer);
    return writer.texts;
}

// Cameras lose a picture now and then, and discs have 23.976 and 29.97 pictures for 24 and 30.
static constexpr double kTolerance = 0.015;

// Whether each picture of a film is seen as often as the next, or every so many of them.
static bool IsEvenIn(double disc_rate, double film_rate)
{
    // The larger rate over the smaller, so it is at least 1 and works both ways: 50 and 12.5 are
    // each 2 against 25. 24 against 23.976 is 1.001 and counts as even, while 24 against 25 is
    // 1.042, more than the tolerance away from 1. A film rate of 0 leads to infinity and then to
    // NaN, which compares as false.
    const double ratio = std::max(disc_rate / film_rate, film_rate / disc_rate);
    return std::abs(ratio - std::round(ratio)) < kTolerance * ratio;
}

double VideoOutputSettings::M2ts::FindFrameRate(double film_rate) const
{
    constexpr double kFilm = 24'000 / 1001.0;
    constexpr double kPal = 25;
    constexpr double kNtsc = 30'000 / 1001.0;
    switch (frame_rate) {
    case 1:
        return kFilm;
    case 3:
        return kPal;
    case 4:
        return kNtsc;
    default:
        // The first rate that fits wins: 50 gives PAL, 60 gives NTSC with a ratio of 2.002, and 24
        // fails both and gives the film rate.
        for (const double rate : {kPal, kNtsc, kFilm})
            if (IsEvenIn(rate, film_rate))
                return rate;
        // Nothing fits evenly: 20 goes to the film rate and 40 to NTSC. An unknown rate of 0 also
        // ends at the film rate.
        return film_rate < kFilm ? kFilm : kNtsc;
    }
}

void VideoOutputSettings::SuitFilm(const LFilmLook& first_film)
{
    // Kept for every format, before the test that only DVDs with a known shape pass.
    film = first_film;
    constexpr double kWide = 1.55; // between 4:3 and 16:9
    constexpr double kPal = 25;
    if (format != VideoFormat::Vob || film.shape <= 0)
        return;
    // An upright film is as high on either television, and a phone's other films are wide.
    const bool is_upright = film.shape < 1;
    // A key that exists counts as the person's choice, whatever its value. Otherwise 1.78 is wide,
    // 1.33 is not, and an upright 0.56 is wide again.
    if (!LSettings::FindString(section, "VOB_WideScreen"))
        vob.widescreen = film.shape > kWide || is_upright;
    // The lower bound, 24.625, is there for films such as 12.5, which would fit evenly into 25 but
    // are not PAL. 24.7, from a camera that lost pictures, still passes, as does 50; 30 has a
    // ratio of 1.2 and does not.
    if (!LSettings::FindString(section, "VOB_PAL"))
        vob.pal = film.frame_rate > kPal * (1 - kTolerance) && IsEvenIn(kPal, film.frame_rate);
}

int32_t VideoOutputSettings::M2ts::GetVideoBitrate() const
{
    constexpr int32_t kBitrates[] = {2000, 2000, 5000, 10'000, 20'000}; // of each quality
    // Qualities 0 and 1 share 2000. One outside 0 to 4 counts as 3 and gives 10'000, so the index
    // stays inside the table.
    return video.use_quality_scale ? kBitrates[LKnownQuality(video.quality_scale)] : video.bitrate;
}

bool VideoOutputSettings::NeedsConstantFrameRate() const
{
    switch (format) {
    case VideoFormat::Mpg:
    case VideoFormat::Swf:
    case VideoFormat::Rm:
    case VideoFormat::Dv:
        return true;
    case VideoFormat::Mp4:
        return generic.psp;
    default:
        return false;
    }
}

bool VideoOutputSettings::IsInterlaced(double film_rate, double disc_rate) const
{
    constexpr double kLeastGain = 1.5;
    constexpr double kSlowest = 25; // with fewer pictures, players know only whole ones
    const bool is_wanted = format == VideoFormat::M2ts || (format == VideoFormat::Vob && vob.interlaced);
    // Interlacing shows two moments in each picture, which pays only if the film has clearly more
    // pictures than the disc. 50 on a disc of 25 passes the 37.5 that is needed; 30 on 29.97 does
    // not reach 44.96. 60 on 23.976 is refused because the disc is too slow. Blu-ray needs no
    // setting for this, DVD does.
    return is_wanted && disc_rate >= kSlowest && film_rate >= kLeastGain * disc_rate;
}

bool VideoOutputSettings::IsH264Output() const
{
    if (format == VideoFormat::Avi)
        return avi.type == 0 && avi.codec == 2;
    if (format == VideoFormat::M2ts)
        return m2ts.video_codec == kCodecH264;
    const std::span<const int32_t> choice = GetFilmFormat(format).codecs.video_codecs;
    // The codec alone is not enough, because it is read without a check and may be one the format
    // doesn't offer. H.264 stored for WebM gives false, since its list has only VP8 and VP9, and a
    // format with an empty list, such as DVD, gives false as well.
    return generic.video_codec == kCodecH264 && std::ranges::find(choice, kCodecH264) != choice.end();
}
