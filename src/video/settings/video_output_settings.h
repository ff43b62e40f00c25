#pragma once

#include "video/settings/film_formats.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

// What the dialogs take.
struct LNumberRange {
    int32_t least, largest;

    constexpr bool Has(int32_t number) const { return number >= least && number <= largest; }
};
constexpr LNumberRange kMpegBitrates = {24, 9000};
constexpr LNumberRange kSmallFilmBitrates = {24, 2500};
constexpr LNumberRange kFilmBitrates = {1, 50'000};
constexpr LNumberRange kFileBitrates = {1, 80'000};
constexpr LNumberRange kKeyFrameIntervals = {1, 30'000};

// How a film looks, for whoever chooses a television for it.
struct LFilmLook {
    double shape = 0; // width to height on the screen; 0 when nobody knows
    double frame_rate = 0;
};

constexpr int32_t kDefaultQuality = 3;
constexpr int32_t LKnownQuality(int32_t quality)
{
    return quality >= 0 && quality <= 4 ? quality : kDefaultQuality;
}

// How good the pictures or the sound of a film become. Bitrates are kilobits per second.
struct QualitySettings {
    bool use_quality_scale = true;           // otherwise the bitrate holds
    int32_t quality_scale = kDefaultQuality; // 0 to 4, the best
    int32_t bitrate = 0;
    int32_t max_bitrate = 0;
    int32_t lossless_type = 0; // pictures of the film as they are: 0 where possible, 1 always, 2 never
    bool use_keyframe_interval = true;
    int32_t keyframe_interval = 300; // pictures

    bool operator==(const QualitySettings&) const = default;
};

struct EncoderParams;

// How a film is to be encoded. All formats keep their choices side by side in one section of the settings; a record
// stores and loads what is common to all and what belongs to its own format.
//
// The values given here are the defaults. Bitrates are kilobits per second, sample rates hertz.
struct VideoOutputSettings {
    static constexpr const char* kSection = "VideoOutput";

    VideoOutputSettings() = default;
    explicit VideoOutputSettings(VideoFormat format) { LoadSection(format, kSection); }

    void LoadSection(VideoFormat format, const std::string& section);
    void SetDefaults();

    // Both do nothing without a section.
    void Load();
    void Save() const;

    std::map<std::string, std::string> Texts() const; // as they are stored, by key

    // What nobody has chosen of a DVD's television is what suits the first film.
    void SuitFilm(const LFilmLook& first_film);

    bool NeedsConstantFrameRate() const;

    // Whether a disc shows a film with more pictures a second than it has itself: each of its own holds two then, in
    // every second row one.
    bool IsInterlaced(double film_rate, double disc_rate) const;

    bool IsH264Output() const;
    bool IsNotGif() const { return format != VideoFormat::Gif; }
    std::optional<EncoderParams> GetEncoderParams() const; // none for a format that has no encoder

    VideoFormat format = VideoFormat::None;
    std::string section;
    LFilmLook film; // that was to be suited. Never stored

    // What the person changes about the pictures, whatever the format.
    struct Edit {
        bool resize = false;
        bool change_frame_rate = false;
        bool force_fixed_frame_rate = false;
        bool keep_aspect = true;
        int32_t resize_type = 0; // 1 bars to the source, 2 cut or bars, otherwise bars
        int32_t width = 768;
        int32_t height = 576;
        double frame_rate = 30;
    } edit;

    struct Generic {
        int32_t video_codec = kCodecNone; // the format's own after SetDefaults
        QualitySettings video = {.bitrate = 1024, .max_bitrate = 5000};
        int32_t audio_codec = kCodecNone;
        QualitySettings audio = {.bitrate = 192};
        bool keep_channels = true;
        int32_t channels = 2;
        bool psp = false; // MP4 and M4V for small players
        bool ipod = false;
    } generic;

    struct Avi {
        int32_t type = 0;  // others than 0 have no encoder
        int32_t codec = 2; // 0 MPEG-4, 1 HuffYUV, 2 H.264
        QualitySettings h264 = {.bitrate = 8192};
        QualitySettings mpeg4 = {.bitrate = 8192};
        int32_t audio_bitrate = 192;
        int32_t sample_rate = 44100;
        int32_t channels = 2;
    } avi;

    struct Wmv {
        int32_t format = 0;
        int32_t average_bitrate = 4096;
        int32_t max_bitrate = 8192;
        int32_t audio_bitrate = 128;
        bool live_source = false;
    } wmv;

    struct Mpg {
        int32_t video_codec = kCodecMpeg2; // or MPEG-1
        int32_t average_bitrate = 4000;
        int32_t max_bitrate = 9000;
        int32_t audio_bitrate = 128;
        int32_t sample_rate = 48000;
    } mpg;

    struct ThreeGp {
        int32_t video_codec = kCodecH263; // or MPEG-4
        bool custom_bitrate = false;
        QualitySettings mpeg4 = {.bitrate = 1024};
        int32_t average_bitrate = 128;
        int32_t max_bitrate = 256;
        int32_t width = 704;
        int32_t height = 576;
        int32_t audio_codec = kCodecAmr;
        int32_t audio_bitrate = 10200; // bits per second
    } three_gp;

    struct Vob {
        int32_t video_codec = kCodecMpeg2;
        int32_t average_bitrate = 4000;
        int32_t max_bitrate = 9000;
        int32_t audio_bitrate = 192; // with 96, FFmpeg leaves out all notes above 7 kHz
        int32_t channels = 2;
        bool pal = false; // otherwise NTSC
        bool two_pass = false;
        bool interlaced = false;
        int32_t quality = 0; // 0 high, 1 medium, 2 as the bitrates say
        bool widescreen = false;

        double GetFrameRate() const { return pal ? 25 : 30'000 / 1001.0; }
        int32_t GetVideoBitrate() const { return std::max(average_bitrate, kLeastBitrate); }

        static constexpr int32_t kLeastBitrate = 1000; // MPEG-2 needs about as much, whatever it is told
    } vob;

    struct Dpg {
        int32_t average_bitrate = 256;
        int32_t max_bitrate = 512;
    } dpg;

    struct Dv {
        bool pal = false;
        bool widescreen = false;
    } dv;

    struct M2ts {
        bool bdav = true;
        QualitySettings video = {.bitrate = 20000};
        bool widescreen = true;
        int32_t video_codec = kCodecH264;
        int32_t audio_codec = kCodecPcmBluray;
        int32_t frame_rate = 5; // 1 progressive 23.976, 3 interlaced 25, 4 interlaced 29.97, 5 as it suits the film

        double FindFrameRate(double film_rate) const;
        int32_t GetVideoBitrate() const; // the average
    } m2ts;

    struct Hls {
        int32_t video_codec = kCodecH264;
        int32_t audio_codec = kCodecAac;
        int32_t sample_rate = 22050;
    } hls;

    struct Profile {
        int32_t profile = 1; // see encoder_profiles.h
        int32_t audio_bitrate = 192;
    } divx, xvid;

    struct Amv {
        int32_t width = 128;
        int32_t height = 128;
        int32_t frame_rate = 16;
    } amv;

    // What the author of a disc tells the writer of one of its files. Never stored: other runs of the program may be
    // making discs at the same time.
    struct DiscFile {
        int32_t vob_number = 1; // of the title set
        std::string vob_mask;   // names the parts of a long film by vob_number and part: "VTS_%.2d_%.1d.VOB"
        bool is_menu = false;   // a DVD's menu is one file, named by vob_number alone
        int64_t start_time = 0; // of a Blu-ray clip on the disc's timeline, in milliseconds
    } disc_file;

    // What whoever opens the dialog for these settings rules out. Never stored.
    struct Limits {
        bool can_change_frame_rate = true;
        double fixed_frame_rate = 0; // shown where it can't be changed
        bool only_mpeg4_and_h264 = false;
    } limits;
};
