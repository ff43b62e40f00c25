/*
 * Checks how the settings chosen for a format become parameters for the encoder, and the helpers
 * that estimate bitrates and limit sizes. The tests start from DefaultsFor, change single fields
 * as a dialog could, and look at what GetEncoderParams or ApplyProfileLimits makes of them. Zeros
 * and missing results count as answers of their own.
 */
#include "video/settings/encoder_params.h"

#include "video/settings/encoder_profiles.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

VideoOutputSettings DefaultsFor(VideoFormat format)
{
    VideoOutputSettings settings;
    // The format has to be known before SetDefaults, as the defaults differ with it: VP8 for Mkv,
    // H.264 for Mp4.
    settings.format = format;
    settings.SetDefaults();
    return settings;
}

} // namespace

TEST(EncoderParams, FollowTheFormat)
{
    struct Case {
        VideoFormat format;
        std::function<void(VideoOutputSettings&)> change;
        int32_t video_codec, audio_codec, audio_bitrate, sample_rate, channels;
        bool global_header = false;
    };
    const auto nothing = [](VideoOutputSettings&) {};
    // The numbers after the codecs are audio bitrate, sample rate and channels. A single channel
    // in Avi doubles the bitrate from 192 to 384, and Flash Video brings its own sample rate and
    // mono. Avi of type 1 still has parameters, with zeros in them.
    const std::vector<Case> cases = {
        {VideoFormat::Avi, nothing, kCodecH264, kCodecMp3, 192, 44100, 2},
        {VideoFormat::Avi, [](auto& s) { s.avi.channels = 1; }, kCodecH264, kCodecMp3, 384, 44100, 1},
        {VideoFormat::Avi, [](auto& s) { s.avi.channels = 0; }, kCodecH264, kCodecMp3, 192, 44100, 0},
        {VideoFormat::Avi, [](auto& s) { s.avi.codec = 0; }, kCodecMpeg4, kCodecMp3, 192, 44100, 2},
        {VideoFormat::Avi, [](auto& s) { s.avi.type = 1; }, 0, 0, 0, 0, 0},
        {VideoFormat::Wmv, nothing, kCodecWmv8, kCodecWma2, 128, 48000, 2},
        {VideoFormat::Mp4, nothing, kCodecH264, kCodecAac, 0, 0, 0, true},
        {VideoFormat::Mp4, [](auto& s) { s.generic.psp = true; }, kCodecH264, kCodecAac, 0, 0, 0, true},
        {VideoFormat::M4v,
            [](auto& s) {
                // The Mp4 row above sets psp alone and keeps a sample rate of 0; with MPEG-4 video
                // as well, the rate is fixed at 24000.
                s.generic.psp = true;
                s.generic.video_codec = kCodecMpeg4;
            },
            kCodecMpeg4, kCodecAac, 0, 24000, 0, true},
        {VideoFormat::Mov, nothing, kCodecH264, kCodecAac, 0, 0, 0, true},
        {VideoFormat::Mkv, nothing, kCodecVp8, kCodecAac, 0, 0, 0},
        {VideoFormat::Flv, nothing, kCodecH264, kCodecAac, 0, 44100, 0},
        {VideoFormat::Flv, [](auto& s) { s.generic.video_codec = kCodecFlashVideo; }, kCodecFlashVideo, kCodecAac, 0,
            22050, 1},
        {VideoFormat::Vob, nothing, kCodecMpeg2, kCodecAc3, 192, 48000, 2},
        {VideoFormat::M2ts, nothing, kCodecH264, kCodecPcmBluray, 0, 96000, 2},
        {VideoFormat::Hls, nothing, kCodecH264, kCodecAac, 0, 22050, 0},
        {VideoFormat::Xvid, nothing, kCodecMpeg4, kCodecAc3, 0, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(&c - cases.data());
        VideoOutputSettings settings = DefaultsFor(c.format);
        c.change(settings);
        const auto params = settings.GetEncoderParams();
        // Leaves the test at once if there are no parameters, since the lines below dereference
        // them.
        ASSERT_TRUE(params);
        EXPECT_EQ(params->video_codec, c.video_codec);
        EXPECT_EQ(params->audio_codec, c.audio_codec);
        EXPECT_EQ(params->audio_bitrate, c.audio_bitrate);
        EXPECT_EQ(params->sample_rate, c.sample_rate);
        EXPECT_EQ(params->channels, c.channels);
        EXPECT_EQ(params->global_header, c.global_header);
    }
    // These formats have no parameters at all, unlike Avi of type 1, so callers must test the
    // result before using it.
    EXPECT_FALSE(DefaultsFor(VideoFormat::Dpg).GetEncoderParams());
    EXPECT_FALSE(DefaultsFor(VideoFormat::None).GetEncoderParams());
}

TEST(EncoderParams, HoldTheQualityOfTheirFormat)
{
    VideoOutputSettings mp4 = DefaultsFor(VideoFormat::Mp4);
    // 7 is no valid quality, so the parameters fall back to 3 instead of passing it on.
    mp4.generic.video.quality_scale = 7;
    // The number of channels becomes a limit here, where the film's own channels are not to be
    // kept.
    mp4.generic.keep_channels = false;
    mp4.generic.channels = 6;
    EXPECT_EQ(mp4.GetEncoderParams()->video.quality_scale, 3);
    EXPECT_EQ(mp4.GetEncoderParams()->max_channels, 6);
    EXPECT_EQ(DefaultsFor(VideoFormat::M2ts).GetEncoderParams()->video.bitrate, 20000);
    // An unknown quality gives the same kind of usable value, 23, while a codec without such a
    // scale answers -1.
    EXPECT_EQ(GetCodecQualityScale(kCodecH264, 7), 23);
    EXPECT_EQ(GetCodecQualityScale(kCodecH264, 4), 17);
    EXPECT_EQ(GetCodecQualityScale(kCodecMpeg2, 3), -1);
}

TEST(EncoderParams, EstimateABitrateForCodecsWithoutQualities)
{
    struct Case {
        int32_t width, height, quality;
        double frame_rate;
        int32_t average, max;
    };
    // The average is cut to a whole number before the maximum is taken as one and a half times it.
    // At 29.97 the average falls just short of 900 and becomes 899, and 899 * 1.5 = 1348.5 becomes
    // 1348. The last case has 36 times the area of the first, which would give 32400 even at
    // quality 3, so 25000 is a ceiling.
    for (const Case& c : std::vector<Case>{
             {640, 360, 3, 30000.0 / 1001, 900, 1350},
             {640, 360, 3, 60000.0 / 1001, 1800, 2700},
             {640, 360, 3, 29.97, 899, 1348},
             {320, 240, 0, 30000.0 / 1001, 187, 280},
             {3840, 2160, 4, 30000.0 / 1001, 25000, 37500},
         }) {
        SCOPED_TRACE(c.average);
        const auto estimate = EstimateVideoBitrate(kCodecVp8, c.width, c.height, c.quality, c.frame_rate);
        ASSERT_TRUE(estimate);
        EXPECT_EQ(estimate->average, c.average);
        EXPECT_EQ(estimate->max, c.max);
    }
    // H.264 has a quality scale, so there is nothing to estimate.
    EXPECT_FALSE(EstimateVideoBitrate(kCodecH264, 640, 360, 3, 25));
}

TEST(EncoderProfiles, LimitSizeAndFrameRate)
{
    struct Case {
        LImageSize size, limit, expected;
    };
    // The tighter side decides: 1080 x 1920 is held by its height and becomes 576 * 1080 / 1920 =
    // 324 wide. Smaller pictures are not enlarged, and 8000 x 2 keeps 2 rows although 2 * 720 /
    // 8000 would round to none.
    for (const Case& c : std::vector<Case>{
             {{1920, 1080}, {720, 576}, {720, 406}}, // 405, made even
             {{640, 480}, {720, 576}, {640, 480}},
             {{1440, 1152}, {720, 576}, {720, 576}},
             {{1080, 1920}, {720, 576}, {324, 576}},
             {{8000, 2}, {720, 576}, {720, 2}},
         }) {
        LImageSize size = c.size;
        // The size is changed in place, and the result tells whether it was, so the comparison
        // needs the untouched c.size.
        EXPECT_EQ(FitFrameSize(size, c.limit), c.size != c.expected);
        EXPECT_EQ(size, c.expected) << size.width << " x " << size.height;
    }

    VideoOutputSettings settings = DefaultsFor(VideoFormat::Xvid);
    LImageSize size = {1920, 1080};
    double frame_rate = 30;
    // Size and rate are changed in place, and the new size is also written into the edit settings,
    // with resizing switched on.
    ApplyProfileLimits(size, frame_rate, settings);
    EXPECT_EQ(size, (LImageSize{720, 406}));
    EXPECT_EQ(frame_rate, 25);
    EXPECT_TRUE(settings.edit.resize);
    EXPECT_EQ(settings.edit.height, 406);
}
