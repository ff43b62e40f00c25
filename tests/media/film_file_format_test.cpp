/*
 * Checks the rules by which a film is adapted to its file format: size and frame rate in
 * FitFilmToFormat, the bitrate of pictures in FindFilmRates, and the sound in FindFilmSound.
 * Settings start from the defaults of a format, and each test changes only what it is about. The
 * expected numbers are fixed ones, so a change of the rules shows here.
 */
#include "media/filewriter/film_file_format.h"

#include "video/settings/codecs.h"

#include <gtest/gtest.h>

static VideoOutputSettings SettingsOf(VideoFormat format)
{
    VideoOutputSettings settings;
    settings.format = format;
    settings.SetDefaults();
    return settings;
}

static LVideoDescription MakeFilm(int32_t width, int32_t height, double frame_rate)
{
    LVideoDescription film;
    film.format = LImageFormat(LPixelFormat::YUV420, width, height);
    film.frameRate = frame_rate;
    return film;
}

TEST(FilmFileFormat, FitsPicturesIntoWhatCodecsCanHave)
{
    // Some codecs need even sizes and get a row or column more, others go down to a multiple of
    // 16, as from 1001 to 992. Flash stops at 255 pictures a second. For DivX 1280x720 shrinks to
    // a width of 720, and its 405 lines become 406.
    const struct {
        VideoFormat format;
        int32_t codec;
        LImageSize film, file;
        double film_rate, file_rate;
    } cases[] = {
        {VideoFormat::Mp4, kCodecH264, {321, 241}, {322, 242}, 25, 25},
        {VideoFormat::WebM, kCodecVp8, {321, 241}, {321, 241}, 25, 25},
        {VideoFormat::Rm, kCodecRealVideo2, {323, 243}, {320, 240}, 25, 25},
        {VideoFormat::Wmv, 0, {321, 241}, {322, 241}, 25, 25},
        {VideoFormat::Mpg, 0, {1001, 577}, {992, 578}, 23.5, 24'000 / 1001.0},
        {VideoFormat::Swf, kCodecFlashVideo, {320, 240}, {320, 240}, 300, 255},
        {VideoFormat::DivX, 0, {1280, 720}, {720, 406}, 30, 25},
    };
    for (const auto& c : cases) {
        VideoOutputSettings settings = SettingsOf(c.format);
        settings.generic.video_codec = c.codec;
        LVideoDescription film = MakeFilm(c.film.width, c.film.height, c.film_rate);
        FitFilmToFormat(settings, film);
        EXPECT_EQ(film.format.width, c.file.width) << int(c.format);
        EXPECT_EQ(film.format.height, c.file.height) << int(c.format);
        EXPECT_DOUBLE_EQ(film.frameRate, c.file_rate) << int(c.format);
    }
}

TEST(FilmFileFormat, KnowsWhatH264Needs)
{
    VideoOutputSettings settings = SettingsOf(VideoFormat::Mp4);
    // Twice the frame rate takes only half as many bits again: 9227 becomes 13,841.
    EXPECT_EQ(FindFilmRates(settings, MakeFilm(1920, 1080, 30)).average, 9227);
    EXPECT_EQ(FindFilmRates(settings, MakeFilm(1920, 1080, 60)).average, 13'841);
    EXPECT_EQ(FindFilmRates(settings, MakeFilm(1280, 720, 25)).average, 4806);
    // The lowest quality takes a quarter of the default: 9227 / 4 is 2306.
    settings.generic.video.quality_scale = 0;
    EXPECT_EQ(FindFilmRates(settings, MakeFilm(1920, 1080, 30)).average, 2306);
}

TEST(FilmFileFormat, KnowsTheSoundOfEachFormat)
{
    // The chosen bitrate is for two channels: 128 gives one channel 64,000 and six 384,000. What a
    // format can't have is moved to the nearest it can: Flash takes 44100 or 22050 Hz here, Ogg
    // makes two channels of one, and low rates limit the bitrate.
    const struct {
        VideoFormat format;
        int32_t bitrate; // that the person has chosen, for stereo
        int32_t film_rate;
        uint8_t film_channels;
        SoundEncoding sound;
    } cases[] = {
        {VideoFormat::Mp4, 128, 48000, 1, {48000, 1, 64'000}},
        {VideoFormat::Mp4, 128, 8000, 1, {8000, 1, 36'000}},
        {VideoFormat::Mp4, 128, 48000, 6, {48000, 6, 384'000}},
        {VideoFormat::Swf, 32, 48000, 2, {44100, 2, 112'000}},
        {VideoFormat::Swf, 32, 11025, 1, {22050, 1, 32'000}},
        {VideoFormat::Swf, 320, 22050, 2, {22050, 2, 160'000}},
        {VideoFormat::Ogg, 64, 96000, 1, {48000, 2, 64'000}},
        {VideoFormat::Ogg, 192, 8000, 2, {8000, 2, 56'000}},
    };
    for (const auto& c : cases) {
        VideoOutputSettings settings = SettingsOf(c.format);
        settings.generic.audio = {.use_quality_scale = false, .bitrate = c.bitrate};
        const SoundEncoding sound = FindFilmSound(settings, c.film_rate, c.film_channels);
        EXPECT_EQ(sound.sample_rate, c.sound.sample_rate) << int(c.format);
        EXPECT_EQ(sound.channels, c.sound.channels) << int(c.format);
        EXPECT_EQ(sound.bits_per_second, c.sound.bits_per_second) << int(c.format);
    }

    VideoOutputSettings avi = SettingsOf(VideoFormat::Avi); // where a bitrate is chosen together with the channels
    // The film has two channels and the file one. The 64 already belong to that one, so they
    // aren't halved again.
    avi.avi.channels = 1;
    avi.avi.audio_bitrate = 64;
    EXPECT_EQ(FindFilmSound(avi, 48000, 2).bits_per_second, 64'000);
}
