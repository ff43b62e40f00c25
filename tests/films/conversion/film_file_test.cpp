/*
 * Synthetic pictures and sounds with events at known milliseconds are encoded, or existing films
 * are copied without encoding, and the written files are then measured with ffmpeg, ffprobe and
 * gifsicle. The video sources make frames on demand and are put into a VideoConversionJob; Convert
 * opens the pipeline for that job and runs it, while the tests of copying call
 * OpenLosslessPipeline and RunVideoConversion themselves. The tools' printed reports come back as
 * text, from which FindNumber picks single figures. The sources only run forwards, so a job serves
 * for one conversion and a second pass needs a new one. Failures are judged by the job's
 * failure_reason and by what is left in the folder.
 */
#include "films/conversion/encoding_pipeline.h"
#include "media/ffmpeg_codecs.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "support/command.h"
#include "support/film.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"
#include "test_film.h"

#include <arpa/inet.h>
#include <array>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <list>
#include <random>
#include <sched.h>
#include <sstream>
#include <thread>

namespace {

// Black, and white from a moment on.
class Flash : public LVideoSourceBase {
public:
    // moment and duration are milliseconds of film time. A moment of 0 makes the whole film white,
    // and one at or behind the duration leaves it black to the end.
    Flash(double rate, int64_t moment, int64_t duration) : m_moment(moment)
    {
        m_description.format = LImageFormat(LPixelFormat::YUV420, 320, 240);
        m_description.frameRate = rate;
        m_duration = duration;
    }
    bool ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t) override
    {
        // The time is computed from the picture's number and not added up, so rounding never
        // accumulates: at 30000/1001 pictures a second the first ones are at 0, 33, 67 and 100 ms.
        const int64_t time = std::lround(double(m_next) * 1000 / m_description.frameRate);
        // The end is exclusive. At 25 pictures a second a duration of 1200 gives 30 pictures, the
        // last one at 1160 ms.
        if (time >= m_duration)
            return false;
        frame.GetImage().Create(m_description.format);
        frame.GetImage().FillColor(time >= m_moment ? 0xFFFFFFFF : 0xFF000000);
        frame.SetTime(time);
        m_next++;
        return true;
    }
    // There is no way back to the beginning, which is why tests with two passes make a new source
    // for each.
    bool Seek(int64_t) override { return false; }

private:
    const int64_t m_moment;
    int64_t m_next = 0;
};

// Has no picture at its beginning.
class LateFlash : public Flash {
public:
    // 25 pictures a second for two seconds, white from the first second on.
    LateFlash() : Flash(25, 1000, 2000) {}
    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t time) override
    {
        // Reads and drops pictures until one is at 400 ms or later. Numbers 0 to 9, at 0 to 360
        // ms, are lost, and the first one handed out keeps its own time of 400 instead of being
        // moved to 0. At the end of the film the loop stops and false goes on to the caller.
        while (Flash::ReadFrame(progress, frame, time))
            if (frame.GetTime() >= 400)
                return true;
        return false;
    }
};

// Grains, which take more room than anything else.
class Grains : public LVideoSourceBase {
public:
    // strength is how many levels of brightness the noise has. It must be above 0, being a
    // divisor, and not much above 250, or the values would no longer fit into a byte.
    Grains(LImageSize size, int strength) : m_strength(strength)
    {
        m_description.format = LImageFormat(LPixelFormat::YUV420, size.width, size.height);
        m_description.frameRate = 30000 / 1001.0;
        // Agrees with the 12 pictures that ReadFrame gives: 12 * 1001 / 30 is about 400 ms.
        m_duration = 400;
    }
    bool ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t) override
    {
        if (m_next == 12)
            return false;
        frame.GetImage().Create(m_description.format);
        // Gives the whole picture a neutral grey first. The loop then writes one byte per pixel of
        // brightness, so the noise has no colour.
        frame.GetImage().FillColor(0xFF808080);
        // The noise lies around 128: a strength of 250 gives 3 to 252, one of 60 gives 98 to 157.
        // Neighbouring pixels have nothing in common, which leaves an encoder little to predict.
        for (int y = 0; y < m_description.format.height; y++)
            for (int x = 0; x < m_description.format.width; x++)
                frame.GetImage().GetRow(y)[x] = uint8_t(128 + int(m_random() % m_strength) - m_strength / 2);
        frame.SetTime(std::lround(m_next++ * 1000 / m_description.frameRate));
        return true;
    }
    bool Seek(int64_t) override { return false; }

private:
    const int m_strength;
    int m_next = 0;
    // Has the standard's fixed default seed, so two sources of the same size and strength give
    // identical pictures. The comparison of encoded bytes and the tests with two passes depend on
    // that.
    std::minstd_rand m_random;
};

// Sets nothing but the format and the television system; the rest stays as VideoOutputSettings
// constructs it.
VideoOutputSettings DvdSettings(bool is_pal)
{
    VideoOutputSettings settings;
    settings.format = VideoFormat::Vob;
    settings.vob.pal = is_pal;
    return settings;
}

VideoOutputSettings BluraySettings(bool is_bluray = true) // otherwise another transport stream
{
    VideoOutputSettings settings;
    settings.format = VideoFormat::M2ts;
    settings.m2ts.bdav = is_bluray;
    // Codecs are chosen only for the other kind of stream. For discs the defaults stay, with which
    // the first test expects h264 and pcm_bluray.
    if (!is_bluray) {
        settings.m2ts.video_codec = kCodecMpeg2;
        settings.m2ts.audio_codec = kCodecAc3;
    }
    return settings;
}

// A sound goes with the white. Another, of 10 ms, begins with the film.
VideoConversionJob MakeFlashAndClick(bool is_pal, int64_t moment, int64_t duration)
{
    VideoConversionJob job;
    // is_pal decides on the picture rate of the source only. The settings have a flag of their
    // own, so a test can combine the two freely.
    job.film.video = LMakeVideoSource<Flash>(is_pal ? 25 : 30000 / 1001.0, moment, duration);
    // 48 sound frames make a millisecond. The click takes frames 0 to 479, and silence follows
    // until 48 * moment. With a moment of 600 the silence lasts from 10 to 600 ms, hence the 0.59
    // seconds that a test looks for. With a moment of 0 there is no silence at all.
    job.film.sound = MakeSound(48000, 2, 48 * duration, [=](int64_t frame, int) {
        // A sine of about 955 Hz at half of full scale, far above the -30 dB under which
        // silencedetect hears silence. The channel is ignored, so both have the same sound.
        return frame >= 48 * moment || frame < 480 ? float(0.5 * std::sin(double(frame) / 8)) : 0.0f;
    });
    return job;
}

// Opens the pipeline and runs it only if that succeeded; otherwise the result of opening is
// returned as it is. In both cases the caller finds the explanation in job.failure_reason.
LTaskResult Convert(LTaskProgress& progress, VideoConversionJob& job, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras = {})
{
    const LTaskResult opened = OpenEncodingPipeline(progress, job, settings, path, extras);
    // A job whose pipeline didn't open must not be run.
    return opened == LTaskResult::Done ? RunVideoConversion(progress, job) : opened;
}

double FindNumber(const std::string& text, const std::string& name)
{
    // Takes the first place where the name occurs. std::stod skips blanks, so \"black_end:0.6\"
    // and \"silence_end: 0.6\" are both read as 0.6. Without the name the result is -1, which is
    // near none of the expected times.
    const size_t place = text.find(name);
    return place == text.npos ? -1 : std::stod(text.substr(place + name.size()));
}

} // namespace

TEST(FilmFileThreads, PicturesAndSoundBelongTogether)
{
    // streams has what ffprobe is to print: codec and height of the picture, then codec, sample
    // rate and channels of the sound. The source has 48,000 sound frames a second, so 96000 also
    // shows that the sound was resampled.
    struct {
        VideoOutputSettings settings;
        bool is_pal;
        const char* streams[2];
    } const cases[] = {
        {DvdSettings(true), true, {"mpeg2video,576", "ac3,48000,2"}},
        {DvdSettings(false), false, {"mpeg2video,480", "ac3,48000,2"}},
        {BluraySettings(), true, {"h264,1080", "pcm_bluray,96000,2"}},
        {BluraySettings(), false, {"h264,1080", "pcm_bluray,96000,2"}},
        {BluraySettings(false), true, {"mpeg2video,1080", "ac3,48000,2"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.streams[0]);
        const TemporaryFolder folder;
        // The name has no ending, so only the settings tell which format is wanted.
        const std::string film = folder / "film";
        LNullTaskProgress progress;
        // White and sound begin at 600 ms. The filters below report only what lasts half a second,
        // so the moment has to be at least 510: the click takes 10 ms off the silence.
        VideoConversionJob job = MakeFlashAndClick(c.is_pal, 600, 1200);
        ASSERT_EQ(Convert(progress, job, film, c.settings), LTaskResult::Done) << job.failure_reason;

        // The filters write their findings to the error stream, hence 2>&1. The null format
        // decodes everything and stores nothing.
        const std::string found =
            OutputOf("ffmpeg -i " + film + " -vf blackdetect=d=0.5 -af silencedetect=n=-30dB:d=0.5 -f null - 2>&1");
        // One picture of tolerance at 25 a second. At 29.97 the first white picture is number 18,
        // at 601 ms.
        EXPECT_NEAR(FindNumber(found, "black_end:"), 0.6, 0.04);
        // Compares picture and sound with each other, more strictly than with the clock. Both
        // figures would be -1 if neither filter found anything, so this relies on the check above.
        EXPECT_NEAR(FindNumber(found, "silence_end: "), FindNumber(found, "black_end:"), 0.02);
        // The distance between click and tone, 600 - 10 ms. It shows sound that was lost or added
        // on the way even where the end of the silence looks right.
        EXPECT_NEAR(FindNumber(found, "silence_duration: "), 0.59, 0.005);
        // With -v error FFmpeg prints nothing but errors, so an empty text means that the whole
        // file was decoded without a complaint.
        EXPECT_EQ(OutputOf("ffmpeg -v error -i " + film + " -f null - 2>&1"), "");
        EXPECT_THAT(
            OutputOf(
                "ffprobe -v error -show_entries stream=codec_name,height,sample_rate,channels -of csv=p=0 " + film),
            testing::AllOf(testing::HasSubstr(c.streams[0]), testing::HasSubstr(c.streams[1])));
    }
}

// What moves fifty times a second goes on doing so where a disc has half as many pictures: each shows two moments.
TEST(FilmFile, KeepsTheMovementOfFastFilms)
{
    // A bar that goes on with each picture.
    class MovingBar : public LVideoSourceBase {
    public:
        explicit MovingBar(double rate)
        {
            m_description.format = LImageFormat(LPixelFormat::YUV420, 640, 480);
            m_description.frameRate = rate;
            m_duration = 500;
        }
        bool ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t) override
        {
            // Half a second of film: 25 pictures at a rate of 50, 30 at 60, and 13 at 25.
            if (m_next >= m_description.frameRate / 2)
                return false;
            frame.GetImage().Create(m_description.format);
            frame.GetImage().FillColor(0xFF000000);
            // The bar is 40 pixels wide and goes 10 pixels further with each picture. At most 30
            // pictures put its right edge at 330, well within the row of 640. The step makes the
            // two fields of an interlaced picture differ, which is what idet looks for.
            for (int y = 0; y < 480; y++)
                std::fill_n(frame.GetImage().GetRow(y) + 10 * m_next, 40, 235);
            frame.SetTime(std::lround(m_next++ * 1000 / m_description.frameRate));
            return true;
        }
        bool Seek(int64_t) override { return false; }

    private:
        int m_next = 0;
    };
    // frame_rate is a code and no number of pictures a second: with 3, half a second of film has
    // about 12 pictures.
    const auto bluray = [](int frame_rate) {
        VideoOutputSettings settings = BluraySettings();
        settings.m2ts.frame_rate = frame_rate;
        return settings;
    };
    const auto dvd = [](bool is_interlaced) {
        VideoOutputSettings settings = DvdSettings(true);
        settings.vob.interlaced = is_interlaced;
        return settings;
    };
    // pictures counts what the disc has for half a second. 60 moments a second are 30 in that
    // time, and two to a picture make 15; 50 a second are 25 moments and so 12 pictures. A film of
    // 25, or settings that don't allow fields, must give whole pictures instead.
    struct {
        VideoOutputSettings settings;
        double film_rate;
        int pictures;
        bool is_interlaced;
    } const cases[] = {
        {bluray(3), 50, 12, true},
        {bluray(5), 60, 15, true},
        {bluray(3), 25, 12, false},
        {bluray(1), 50, 12, false},
        {dvd(true), 50, 12, true},
        {dvd(false), 50, 12, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        const TemporaryFolder folder;
        const std::string film = folder / "film";
        LNullTaskProgress progress;
        // The job gets no sound, so the file has pictures alone.
        VideoConversionJob job;
        job.film.video = LMakeVideoSource<MovingBar>(c.film_rate);
        ASSERT_EQ(Convert(progress, job, film, c.settings), LTaskResult::Done) << job.failure_reason;
        const std::string found = OutputOf("ffmpeg -i " + film + " -vf idet -f null - 2>&1");
        // idet prints its counts several times, first for single frames. Only the summary over
        // multiple frames is wanted, and FindNumber would take the earlier one, so the text before
        // it is cut off.
        const std::string pictures = found.substr(found.find("Multi frame detection"));
        // TFF counts pictures whose top field is the earlier one. A picture more or less is
        // allowed, as half a second isn't a whole number of pairs.
        EXPECT_NEAR(FindNumber(pictures, c.is_interlaced ? "TFF:" : "Progressive:"), c.pictures, 1) << pictures;
    }
}

// Players stretch whatever a Blu-ray disc has over a wide screen.
TEST(FilmFile, KeepsItsShapeOnBlurayDiscs)
{
    // A film of 4:3 fills the height: 1080 * 4 / 3 = 1440 columns, with (1920 - 1440) / 2 = 240 on
    // the left. For a television that isn't wide the picture has to fit into these same 1440
    // columns, so 16:9 becomes 810 lines high with 135 above. cropdetect rounds to even numbers
    // and reports 808 and 136.
    struct {
        LImageSize film;
        bool is_wide_television;
        const char* place; // of the picture: size, left, top
    } const cases[] = {
        {{640, 480}, true, "crop=1440:1080:240:0"},
        {{640, 480}, false, "crop=1440:1080:240:0"},
        {{640, 360}, true, "crop=1920:1080:0:0"},
        {{640, 360}, false, "crop=1440:808:240:136"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.place);
        const TemporaryFolder folder;
        const std::string film = folder / "film.m2ts";
        LNullTaskProgress progress;
        VideoConversionJob job;
        job.film.video =
            LMakeVideoSource<GreyFilm>(LImageFormat(LPixelFormat::YUV420, c.film.width, c.film.height), 25, 400);
        VideoOutputSettings settings = BluraySettings();
        settings.m2ts.widescreen = c.is_wide_television;
        ASSERT_EQ(Convert(progress, job, film, settings), LTaskResult::Done) << job.failure_reason;
        // The pixels must be square and the size that of the disc, whatever the film's shape: the
        // shape is kept by black borders and not by an aspect ratio in the file.
        EXPECT_THAT(
            OutputOf("ffprobe -v error -show_entries stream=width,height,sample_aspect_ratio -of csv=p=0 " + film),
            testing::HasSubstr("1920,1080,1:1\n"));
        // limit=20 separates the grey picture from the black borders, and skip=0 makes the filter
        // look at the very first pictures too, since the film is short.
        EXPECT_THAT(OutputOf("ffmpeg -i " + film + " -vf cropdetect=limit=20:round=2:skip=0 -f null - 2>&1"),
            testing::HasSubstr(c.place));
    }
}

// Every format with every codec that its settings offer.
TEST(FilmFileSlow, CanHaveAnyFormat)
{
    // A codec that a row doesn't name stays kCodecNone, and the loop then keeps the default of the
    // format. The source is 240 lines high, so 576, 480 and 128 in the rows for h263, dvvideo and
    // amv mean that the picture was scaled.
    struct Case {
        const char* name;
        VideoFormat format;
        const char* streams; // codec, height; codec, sample rate, channels
        int32_t video_codec = kCodecNone;
        int32_t audio_codec = kCodecNone;
    };
    for (const Case& c : {
             // Naming the type in the first row lets the compiler deduce the list's element type;
             // the other rows can then be plain braces.
             Case{"film.mp4", VideoFormat::Mp4, "h264,240 aac,48000,2", kCodecH264},
             {"film.mp4", VideoFormat::Mp4, "hevc,240 aac,48000,2", kCodecH265},
             {"film.mp4", VideoFormat::Mp4, "mpeg4,240 aac,48000,2", kCodecMpeg4},
             {"film.mov", VideoFormat::Mov, "h264,240 aac,48000,2", kCodecH264},
             {"film.mov", VideoFormat::Mov, "hevc,240 aac,48000,2", kCodecH265},
             {"film.mov", VideoFormat::Mov, "mpeg4,240 aac,48000,2", kCodecMpeg4},
             {"film.m4v", VideoFormat::M4v, "h264,240 aac,48000,2", kCodecH264},
             {"film.m4v", VideoFormat::M4v, "mpeg4,240 aac,48000,2", kCodecMpeg4},
             {"film.mkv", VideoFormat::Mkv, "h264,240 aac,48000,2", kCodecH264},
             {"film.mkv", VideoFormat::Mkv, "mpeg4,240 aac,48000,2", kCodecMpeg4},
             {"film.mkv", VideoFormat::Mkv, "vp8,240 aac,48000,2", kCodecVp8},
             {"film.mkv", VideoFormat::Mkv, "vp9,240 aac,48000,2", kCodecVp9},
             {"film.webm", VideoFormat::WebM, "vp8,240 vorbis,48000,2", kCodecVp8},
             {"film.webm", VideoFormat::WebM, "vp9,240 vorbis,48000,2", kCodecVp9},
             {"film.ogv", VideoFormat::Ogg, "theora,240 vorbis,48000,2"},
             {"film.flv", VideoFormat::Flv, "h264,240 aac,44100,2", kCodecH264, kCodecAac},
             {"film.flv", VideoFormat::Flv, "flv1,240 mp3,44100,2", kCodecFlashVideo, kCodecMp3},
             {"film.swf", VideoFormat::Swf, "flv1,240 mp3,44100,2"},
             {"film.rm", VideoFormat::Rm, "rv20,240 ac3,48000,2"},
             {"film.avi", VideoFormat::Avi, "h264,240 mp3,44100,2"},
             {"film.avi", VideoFormat::Avi, "mpeg4,240 mp3,44100,2", kCodecMpeg4},
             {"film.avi", VideoFormat::Avi, "huffyuv,240 mp3,44100,2", kCodecHuffYuv},
             {"divx.avi", VideoFormat::DivX, "mpeg4,240 ac3,48000,2"},
             {"xvid.avi", VideoFormat::Xvid, "mpeg4,240 ac3,48000,2"},
             {"film.wmv", VideoFormat::Wmv, "wmv2,240 wmav2,48000,2"},
             {"film.mpg", VideoFormat::Mpg, "mpeg2video,240 mp2,48000,2"},
             {"film.mpg", VideoFormat::Mpg, "mpeg1video,240 mp2,48000,2", kCodecMpeg1},
             {"film.3gp", VideoFormat::ThreeGp, "mpeg4,240 aac,48000,2", kCodecMpeg4},
             {"film.3gp", VideoFormat::ThreeGp, "h263,576 aac,48000,2"},
             {"film.dv", VideoFormat::Dv, "dvvideo,480 pcm_s16le,48000,2"},
             {"film.amv", VideoFormat::Amv, "amv,128 adpcm_ima_amv,22050,1"},
         }) {
        SCOPED_TRACE(std::string(c.name) + ": " + c.streams);
        const TemporaryFolder folder;
        const std::string film = folder / c.name;
        LNullTaskProgress progress;
        VideoOutputSettings settings;
        settings.format = c.format;
        // The defaults come before the codecs of the row, which they might otherwise replace.
        settings.SetDefaults();
        // The codec is written to the settings of several formats at once, so the table needn't
        // say which of them a format reads.
        if (c.video_codec)
            settings.generic.video_codec = settings.mpg.video_codec = settings.three_gp.video_codec = c.video_codec;
        // The AVI settings have a choice of their own in place of a codec number: 1 for HuffYUV, 0
        // for MPEG-4. Rows without a codec leave the default, for which h264 is expected.
        if (c.video_codec == kCodecMpeg4 || c.video_codec == kCodecHuffYuv)
            settings.avi.codec = c.video_codec == kCodecHuffYuv;
        if (c.audio_codec)
            settings.generic.audio_codec = c.audio_codec;
        VideoConversionJob job = MakeFlashAndClick(true, 2000, 5000);
        ASSERT_EQ(Convert(progress, job, film, settings), LTaskResult::Done) << job.failure_reason;

        // -xerror makes FFmpeg stop at the first error and -v error makes it print that, so the
        // text is empty only for a file that decodes to its end.
        EXPECT_EQ(OutputOf("ffmpeg -v error -xerror -i " + film + " -f null - 2>&1"), "");
        // pix_th=0.2 is twice the filter's default, so black that a lossy codec has made a little
        // brighter still counts.
        const std::string found = OutputOf(
            "ffmpeg -i " + film + " -vf blackdetect=d=0.5:pix_th=0.2 -af silencedetect=n=-30dB:d=0.5 -f null - 2>&1");
        EXPECT_NEAR(FindNumber(found, "black_end:"), 2, 0.1); // after the start that decoders of sound need
        // Whatever the format does to the start of the file has to move picture and sound alike,
        // so this allows ten times less than the line above.
        EXPECT_NEAR(FindNumber(found, "silence_end: "), FindNumber(found, "black_end:"), 0.01);
        EXPECT_NEAR(FindNumber(found, "silence_duration: "), 1.99, 0.005);
        // ffprobe prints a line for each stream, in the order of the file. The two halves are
        // looked for separately, so either stream may come first.
        const std::string streams = c.streams;
        const size_t blank = streams.find(' ');
        EXPECT_THAT(
            OutputOf(
                "ffprobe -v error -show_entries stream=codec_name,height,sample_rate,channels -of csv=p=0 " + film),
            testing::AllOf(
                testing::HasSubstr(streams.substr(0, blank)), testing::HasSubstr(streams.substr(blank + 1))));
        if (c.format == VideoFormat::DivX || c.format == VideoFormat::Xvid)
            EXPECT_THAT(OutputOf("ffprobe -v error -show_entries stream=profile -of csv=p=0 " + film),
                testing::HasSubstr("Advanced Simple Profile"));
    }
}

// Some formats have little room for a picture, and some encoders know no low bitrates.
TEST(FilmFile, FitsItsFormat)
{
    // An empty reason means that the conversion has to succeed. The two rows for Rm differ in size
    // and strength of the noise, and only the larger picture is refused.
    struct {
        VideoFormat format;
        LImageSize size;
        int strength;
        int32_t sound_bitrate;
        const char* reason;
    } const cases[] = {
        {VideoFormat::Rm, {1280, 720}, 50, 128, ""},
        {VideoFormat::Rm, {1920, 1080}, 250, 128,
            "A picture of this film is too large for this kind of file. A smaller size or a lower bitrate helps."},
        {VideoFormat::WebM, {320, 240}, 10, 32, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        const TemporaryFolder folder;
        LNullTaskProgress progress;
        VideoOutputSettings settings;
        settings.format = c.format;
        settings.SetDefaults();
        settings.generic.audio = {.use_quality_scale = false, .bitrate = c.sound_bitrate};
        VideoConversionJob job = MakeFlashAndClick(false, 0, 400);
        // Takes the place of the flash; the sound stays. Both last 400 ms.
        job.film.video = LMakeVideoSource<Grains>(c.size, c.strength);
        // The result isn't looked at: the reason and the folder tell success from failure.
        Convert(progress, job, folder / "film", settings);
        EXPECT_EQ(job.failure_reason, c.reason);
        // After a failure the folder has to be empty, so a file that was begun must have been
        // removed.
        EXPECT_EQ(OutputOf("ls " + folder.Path()), *c.reason ? "" : "film\n");
    }
}

TEST(FilmFile, BeginsWithAPicture)
{
    const TemporaryFolder folder;
    LNullTaskProgress progress;
    VideoOutputSettings settings;
    settings.format = VideoFormat::Mp4;
    settings.SetDefaults();
    VideoConversionJob job;
    job.film.video = LMakeVideoSource<LateFlash>();
    ASSERT_EQ(Convert(progress, job, folder / "film.mp4", settings), LTaskResult::Done) << job.failure_reason;
    // LateFlash gives its first picture at 400 ms, yet the file has to have one at 0. The next one
    // is at 0.4 and none is at 0.36, so the gap is covered by a single picture and not filled at
    // the usual rate.
    EXPECT_THAT(OutputOf("ffprobe -v error -show_entries packet=pts_time -of csv=p=0 " + (folder / "film.mp4")),
        testing::AllOf(testing::StartsWith("0.000000"), testing::HasSubstr("\n0.400000"),
            testing::Not(testing::HasSubstr("0.360000"))));
}

TEST(FilmFile, CanBeAnAnimatedPicture)
{
    const TemporaryFolder folder;
    LNullTaskProgress progress;
    VideoOutputSettings settings;
    settings.format = VideoFormat::Gif;
    VideoConversionJob job = MakeFlashAndClick(false, 1000, 2000); // 29.97 pictures a second, and no place for a sound
    ASSERT_EQ(Convert(progress, job, folder / "film.gif", settings), LTaskResult::Done) << job.failure_reason;
    const std::string film = folder / "film.gif";
    // 60 pictures begin before 2000 ms, the last at 1969. GIF counts in hundredths of a second,
    // and a picture here lasts 3.34 of them, so the delays have to alternate between 3 and 4 to
    // keep the speed of the film.
    EXPECT_THAT(OutputOf("gifsicle --info " + film),
        testing::AllOf(testing::HasSubstr("60 images"), testing::HasSubstr("logical screen 320x240"),
            testing::HasSubstr("loop forever"), testing::HasSubstr("delay 0.03s"), testing::HasSubstr("delay 0.04s")));
    EXPECT_EQ(OutputOf("ffmpeg -v error -xerror -i " + film + " -f null - 2>&1"), "");
    const std::string found = OutputOf("ffmpeg -i " + film + " -vf blackdetect=d=0.5 -f null - 2>&1");
    EXPECT_NEAR(FindNumber(found, "black_end:"), 1, 0.04);

    VideoConversionJob fast; // viewers would slow down what is shown for a hundredth of a second
    // A picture lasts 1.67 hundredths at this rate, so plain rounding would give delays of 1 as
    // well as 2.
    fast.film.video = LMakeVideoSource<Flash>(60, 0, 1000);
    // Writes over the first film, so gifsicle reads the new one below.
    ASSERT_EQ(Convert(progress, fast, film, settings), LTaskResult::Done) << fast.failure_reason;
    EXPECT_THAT(OutputOf("gifsicle --info " + film),
        testing::AllOf(testing::HasSubstr("delay 0.02s"), testing::Not(testing::HasSubstr("delay 0.01s"))));
}

// In some formats each picture has a piece of sound, whatever the film has.
TEST(FilmFile, HasSilenceWhereSoundIsMissing)
{
    // sound is in milliseconds, while the film lasts 2000. 500 ends early, and 0 stands for a film
    // with no sound source.
    struct {
        VideoFormat format;
        const char* name;
        int64_t sound;
    } const cases[] = {
        {VideoFormat::Dv, "film.dv", 500}, {VideoFormat::Amv, "film.amv", 500}, {VideoFormat::Amv, "film.amv", 0}};
    for (const auto& c : cases) {
        const TemporaryFolder folder;
        LNullTaskProgress progress;
        VideoOutputSettings settings;
        settings.format = c.format;
        settings.SetDefaults();
        VideoConversionJob job = MakeFlashAndClick(false, 0, 2000);
        job.film.sound = c.sound > 0 ? MakeSound(48000, 2, 48 * c.sound, Tone(440, 48000)) : LSoundSource();
        ASSERT_EQ(Convert(progress, job, folder / c.name, settings), LTaskResult::Done) << job.failure_reason;
        // Counts the packets that are really in the file; a header might claim another number. The
        // blank separates the stream's letter from the path.
        const auto count = [&](const char* stream) {
            return std::stoi(OutputOf("ffprobe -v error -count_packets -show_entries stream=nb_read_packets -of "
                                      "csv=p=0 -select_streams " +
                                      (stream + (" " + (folder / c.name)))));
        };
        // Without this, two streams that are both nearly empty would pass the comparison below.
        EXPECT_GE(count("v"), 30) << c.name;
        EXPECT_EQ(count("a"), count("v")) << c.name;
    }
}

// Where there are few processors, or other codecs want them.
TEST(FilmFileThreads, IsTheSameOnEveryComputer)
{
    // The mask of allowed processors is kept to be restored later. Threads inherit the mask of the
    // thread that starts them, so narrowing it here also confines what the encoder starts
    // afterwards.
    cpu_set_t all, one;
    ASSERT_EQ(sched_getaffinity(0, sizeof all, &all), 0);
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    for (const int32_t codec : {kCodecMpeg1, kCodecMpeg2, kCodecMpeg4, kCodecH264}) {
        SCOPED_TRACE(codec);
        const TemporaryFolder folder;
        VideoOutputSettings settings;
        // MPEG-1 and MPEG-2 go into a program stream, the other two into Matroska.
        settings.format = codec == kCodecMpeg4 || codec == kCodecH264 ? VideoFormat::Mkv : VideoFormat::Mpg;
        settings.SetDefaults();
        settings.generic.video_codec = settings.mpg.video_codec = codec;
        // Declared inside the loop, so the counts are gone before the next codec begins. A list
        // can grow without moving its elements.
        std::list<OpenCodecCount> others;
        // \"alone\" is encoded with all processors and no other codecs. Only at the end of that
        // round are two counts added and the thread confined to one processor, so \"beside\" runs
        // under both restrictions.
        for (const char* name : {"alone", "beside"}) {
            LNullTaskProgress progress;
            VideoConversionJob job;
            job.film.video = LMakeVideoSource<Grains>(LImageSize{640, 480}, 60);
            ASSERT_EQ(Convert(progress, job, folder / name, settings), LTaskResult::Done) << job.failure_reason;
            others.resize(2);
            sched_setaffinity(0, sizeof one, &one);
        }
        // Restored before the next codec, whose first film must again have all processors.
        sched_setaffinity(0, sizeof all, &all);
        // With -c copy the hash covers the encoded packets and not the decoded pictures, so a
        // single different byte is noticed. The number of threads must therefore have no influence
        // on the encoding.
        const auto pictures = [&folder](const char* name) {
            return OutputOf("ffmpeg -v error -i " + (folder / name) + " -c copy -f md5 -");
        };
        EXPECT_EQ(pictures("alone"), pictures("beside"));
    }
}

// Sound that ends before, or goes on behind the pictures, leaves none of them out.
TEST(FilmFileThreads, AllPicturesAreThere)
{
    // Milliseconds: one single picture with a second of sound, pictures that go on for three
    // seconds after the sound, and pictures without any sound.
    struct {
        int64_t picture, sound;
    } const cases[] = {{40, 1000}, {4000, 1000}, {3000, 0}};
    for (const auto& c : cases) {
        const TemporaryFolder folder;
        LNullTaskProgress progress;
        VideoConversionJob job = MakeFlashAndClick(true, 0, c.picture);
        // 44.1 frames a millisecond, written as 441 / 10 to stay with whole numbers: 1000 ms are
        // 44,100 frames.
        job.film.sound = c.sound > 0 ? MakeSound(44100, 1, 441 * c.sound / 10, Tone(440, 44100)) : LSoundSource();
        ASSERT_EQ(Convert(progress, job, folder / "film.vob", DvdSettings(true)), LTaskResult::Done)
            << job.failure_reason;
        // A picture lasts 40 ms, so 1, 100 and 75 packets are expected. The last pictures are the
        // ones that could be lost when the sound ends at another time.
        EXPECT_THAT(OutputOf("ffprobe -v error -count_packets -select_streams v -show_entries stream=nb_read_packets "
                             "-of csv=p=0 " +
                             (folder / "film.vob")),
            testing::StartsWith(std::to_string(c.picture / 40)));
        EXPECT_EQ(OutputOf("ffmpeg -v error -i " + (folder / "film.vob") + " -f null - 2>&1"), "");
    }
}

TEST(FilmFileThreads, LeaveNothingBehindAfterACancel)
{
    // Ten minutes at 25 pictures a second are 15,000 pictures, so the conversion is still running
    // when it is cancelled. The count is atomic because the test reads it while the conversion
    // raises it.
    struct CountedFlash : Flash {
        explicit CountedFlash(std::atomic<int>& count) : Flash(25, 0, 600'000), count(count) {}
        bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t time) override
        {
            count++;
            return Flash::ReadFrame(progress, frame, time);
        }
        std::atomic<int>& count;
    };
    // Shared by all cases: whatever one of them left would also be seen by those after it.
    const TemporaryFolder folder;
    // pictures is how many have to be read before the cancel. 0 doesn't wait at all, so the cancel
    // may come while the pipeline is still being opened.
    struct {
        VideoOutputSettings settings;
        int pictures;
    } const cases[] = {
        {DvdSettings(true), 0},
        {DvdSettings(true), 20},
        {DvdSettings(true), 50},
        {BluraySettings(), 0},
        {BluraySettings(), 20},
        {BluraySettings(), 50},
    };
    for (const auto& c : cases) {
        // Has to be declared before the task, whose function refers to it, so that it is destroyed
        // after it.
        std::atomic<int> count = 0;
        CancellableTask task([&](LTaskProgress& progress) {
            // The job belongs to the function and is destroyed when that returns, with the
            // pipeline it holds.
            VideoConversionJob job = MakeFlashAndClick(true, 0, 600'000);
            job.film.video = LMakeVideoSource<CountedFlash>(count);
            return Convert(progress, job, folder / "film", c.settings);
        });
        while (count < c.pictures)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_NE(task.Result(), LTaskResult::Done);
        EXPECT_LT(count, 5000) << "of 15,000 pictures: it went on after the cancel";
        // -A lists hidden files too, so temporary ones would be noticed.
        EXPECT_EQ(OutputOf("ls -A " + folder.Path()), "");
    }
}

// Pictures that are taken over as they are look the same, at the same times, and the same way up.
TEST(FilmFile, CanKeepThePicturesOfAFilm)
{
    const TemporaryFolder folder;
    // -bf 2 allows pictures that are stored in another order than they are shown in. The refusals
    // below need such a film, while the \"plain\" ones are made with -bf 0 and have no such order.
    MakeFilm(folder / "h264.mp4", 3, "-f lavfi -i sine=d=3 -c:v libx264 -bf 2 -g 30 -c:a aac");
    // Copies the encoded pictures and only notes in the file that players have to turn them.
    OutputOf("ffmpeg -nostdin -v error -i " + (folder / "h264.mp4") + " -c copy -metadata:s:v rotate=90 " +
             (folder / "turned.mp4"));
    // wide.mp4 gets the same pictures with another shape noted in the file, again without new
    // encoding.
    MakeFilm(folder / "plain.mp4", 3, "-c:v libx264 -bf 0");
    OutputOf(
        "ffmpeg -nostdin -v error -i " + (folder / "plain.mp4") + " -c copy -aspect 16:9 " + (folder / "wide.mp4"));
    MakeFilm(folder / "h264.ts", 3, "-c:v libx264 -bf 2 -g 30");
    MakeFilm(folder / "plain.mkv", 3, "-c:v libx264 -bf 0");
    MakeFilm(folder / "mpeg4.avi", 3, "-c:v mpeg4 -bf 2"); // tells only when pictures are decoded
    MakeFilm(folder / "dvd.vob", 3, "-c:v mpeg2video -bf 2");
    MakeFilm(folder / "vp8.webm", 3, "-c:v libvpx");
    // Lists a hash and a time for each decoded picture. Files may begin at different times, so the
    // first is moved to 0, and passthrough keeps ffmpeg from repeating or dropping pictures to get
    // an even rate. Errors go into the text too and would make it differ.
    const auto pictures = [&](const std::string& film) {
        return OutputOf("ffmpeg -nostdin -v error -i " + film +
                        " -map 0:v -vf setpts=PTS-STARTPTS -fps_mode passthrough -f framemd5 - 2>&1");
    };
    struct {
        const char* from;
        const char* to;
        VideoFormat format;
    } const cases[] = {
        {"h264.mp4", "film.mkv", VideoFormat::Mkv},
        {"turned.mp4", "film.mov", VideoFormat::Mov},
        {"h264.ts", "film.mp4", VideoFormat::Mp4},
        {"plain.mp4", "film.avi", VideoFormat::Avi},
        {"plain.mkv", "film.avi", VideoFormat::Avi},
        {"mpeg4.avi", "film.mkv", VideoFormat::Mkv},
        {"dvd.vob", "film.mkv", VideoFormat::Mkv},
        {"vp8.webm", "film.mkv", VideoFormat::Mkv},
        {"wide.mp4", "film.mkv", VideoFormat::Mkv},
    };
    LNullTaskProgress progress;
    VideoOutputSettings settings;
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.from) + " to " + c.to);
        settings.format = c.format;
        settings.SetDefaults();
        VideoConversionJob job;
        ASSERT_EQ(OpenLosslessPipeline(progress, job, folder / c.from, folder / c.to, settings), LTaskResult::Done)
            << job.failure_reason;
        ASSERT_EQ(RunVideoConversion(progress, job), LTaskResult::Done) << job.failure_reason;
        EXPECT_EQ(pictures(folder / c.to), pictures(folder / c.from));
        EXPECT_EQ(OutputOf("ffmpeg -v error -xerror -i " + (folder / c.to) + " -f null - 2>&1"), "");
    }
    // film.mov was made from turned.mp4. Equal pictures alone wouldn't show whether the note about
    // turning was taken over as such.
    EXPECT_THAT(
        OutputOf("ffprobe -v error -show_entries stream_side_data=rotation -of csv=p=0 " + (folder / "film.mov")),
        testing::HasSubstr("90"));
    EXPECT_EQ(
        OutputOf("ffprobe -v error -show_entries stream=display_aspect_ratio -of csv=p=0 " + (folder / "film.mkv")),
        "16:9\n");

    // Each film here is also copied successfully above, so it is the format that can't take it:
    // the codec isn't possible, there is no place for the turning or the shape, or the order of
    // the pictures can't be stored.
    struct {
        const char* from;
        VideoFormat format;
        const char* reason;
    } const refused[] = {
        {"h264.mp4", VideoFormat::WebM, "h264"},
        {"vp8.webm", VideoFormat::Mov, "vp8"},
        {"mpeg4.avi", VideoFormat::Flv, "mpeg4"},
        {"turned.mp4", VideoFormat::Mkv, "players would have to turn them"},
        {"turned.mp4", VideoFormat::Flv, "players would have to turn them"},
        {"wide.mp4", VideoFormat::Flv, "players would have to stretch them"},
        {"h264.mp4", VideoFormat::Avi, "some are stored before others that are shown earlier"},
        {"h264.mp4", VideoFormat::Wmv, "some are stored before others that are shown earlier"},
    };
    for (const auto& c : refused) {
        // A new job for each row, so no reason of an earlier one can be mistaken for this one's.
        VideoConversionJob impossible;
        settings.format = c.format;
        settings.SetDefaults();
        EXPECT_EQ(OpenLosslessPipeline(progress, impossible, folder / c.from, folder / "refused", settings),
            LTaskResult::Failed);
        EXPECT_EQ(impossible.failure_reason,
            std::string("Files of this kind can't have the pictures of this film as they are: ") + c.reason + ".");
    }
}

// Programs that shorten films often leave the rest in the file, with a list of the parts that are shown.
static void ListParts(const std::string& film, std::initializer_list<std::array<uint32_t, 2>> milliseconds)
{
    // Rewrites the edit list of an MP4 file in place. The file must have one track, 32-bit fields
    // and a list with a single entry, and the box with the description must lie behind the
    // pictures: it may grow, and positions of data that are stored in the file stay right only if
    // nothing before that data moves.
    std::stringstream read;
    read << std::ifstream(film, std::ios::binary).rdbuf();
    std::string bytes = read.str();
    // Numbers in MP4 files have their highest byte first, hence ntohl here and htonl in the
    // function below.
    const auto number = [&](size_t place) {
        return ntohl(*reinterpret_cast<const uint32_t*>(bytes.substr(place, 4).data()));
    };
    const auto text = [](uint32_t number) {
        const uint32_t turned = htonl(number);
        return std::string(reinterpret_cast<const char*>(&turned), 4);
    };
    // Places are counted from the box's name: 4 bytes name, 4 version and flags, the number of
    // entries at 8, and from 12 on the entry with length, start and speed. The start is therefore
    // at 16.
    const size_t list = bytes.find("elst");
    // The track's units a second, after the name, the flags and two dates of 4 bytes each.
    const uint32_t units_a_second = number(bytes.find("mdhd") + 16);
    const uint32_t first = number(list + 16); // picture's time
    std::string parts;
    // An entry has 12 bytes. The start is in units of the track: with 12,800 a second, 1520 ms
    // become 19,456, added to the time of the first picture. The length is written unchanged,
    // which needs a movie clock that counts milliseconds. 1 << 16 is normal speed as a fixed-point
    // number.
    for (const auto& [start, length] : milliseconds)
        parts += text(length) + text(first + start * units_a_second / 1000) + text(1 << 16);
    // The size of a box is in the 4 bytes before its name. One entry was there already, so a
    // single part changes no size and two parts add 12 bytes, to the list and to the boxes around
    // it.
    for (const char* box : {"moov", "trak", "edts", "elst"}) { // the last one in the file, and those inside it
        const size_t size = bytes.find(box) - 4;
        bytes.replace(size, 4, text(uint32_t(number(size) + parts.size() - 12)));
    }
    // Replaces the count and the old entry, 4 + 12 bytes.
    bytes.replace(list + 8, 16, text(uint32_t(milliseconds.size())) + parts);
    // The temporary stream is closed at the end of this statement, so the file is complete when
    // the function returns.
    std::ofstream(film, std::ios::binary) << bytes;
}

TEST(FilmFile, LeavesOutWhatWasCutOff)
{
    // A start at 1000 is a key frame, and a copy can begin there. 1520 isn't: the copy has to
    // begin at 1000 and have the 520 ms before the start hidden, which is accepted for Mp4 and
    // refused for Mkv. Two parts with a gap between them are refused for Mp4 as well.
    struct {
        std::initializer_list<std::array<uint32_t, 2>> parts; // start and length; there is a key frame in each second
        VideoFormat format;
        const char* reason;
    } const cases[] = {
        {{{0, 2000}}, VideoFormat::Mkv, ""},
        {{{1000, 2000}}, VideoFormat::Mkv, ""},
        {{{1520, 2480}}, VideoFormat::Mp4, ""},
        {{{1520, 2480}}, VideoFormat::Mkv,
            "Files of this kind can't have the pictures of this film as they are: some were cut off the beginning, but "
            "are still there."},
        {{{0, 2000}, {3000, 2000}}, VideoFormat::Mp4,
            "A part was cut out of this film. Its pictures have to be encoded anew."},
    };
    const TemporaryFolder folder;
    MakeFilm(folder / "whole.mp4", 6, "-c:v libx264 -bf 2 -g 25");
    const auto pictures = [&](const std::string& film) {
        return OutputOf("ffmpeg -nostdin -v error -i " + film + " -vf setpts=PTS-STARTPTS -f framemd5 - 2>&1");
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.parts.begin()->front() << " " << int(c.format));
        const std::string film = folder / "film.mp4";
        // ListParts changes the file itself, so each case begins with a new copy of the whole
        // film.
        std::filesystem::copy_file(folder / "whole.mp4", film, std::filesystem::copy_options::overwrite_existing);
        ListParts(film, c.parts);
        LNullTaskProgress progress;
        VideoOutputSettings settings;
        settings.format = c.format;
        settings.SetDefaults();
        VideoConversionJob job;
        // Success isn't asserted, since some cases have to be refused; the reason below decides.
        if (OpenLosslessPipeline(progress, job, film, folder / "copy", settings) == LTaskResult::Done)
            RunVideoConversion(progress, job);
        EXPECT_EQ(job.failure_reason, c.reason);
        if (job.failure_reason.empty())
            EXPECT_EQ(pictures(folder / "copy"), pictures(film));
    }
}

TEST(FilmFile, TellsWhyItFails)
{
    LNullTaskProgress progress;
    VideoConversionJob nowhere = MakeFlashAndClick(true, 0, 1000);
    // The folder doesn't exist, so the message has to have the path and the system's own
    // explanation.
    EXPECT_EQ(Convert(progress, nowhere, "/missing/film.vob", DvdSettings(true)), LTaskResult::Failed);
    EXPECT_EQ(nowhere.failure_reason, "\"/missing/film.vob\" can't be written: No such file or directory.");

    VideoOutputSettings unknown;
    unknown.format = VideoFormat::Mp4;
    unknown.SetDefaults();
    unknown.generic.video_codec = 12345; // somebody has changed the stored settings
    VideoConversionJob impossible = MakeFlashAndClick(true, 0, 1000);
    EXPECT_EQ(Convert(progress, impossible, "film.mp4", unknown), LTaskResult::Failed);
    EXPECT_EQ(impossible.failure_reason, "Films can't be written in this format.");

    // Not every FFmpeg has all encoders. The one for the sound of old phones has a package of its own.
    if (!platform::GetFFmpegLibrary()->avcodec_find_encoder_by_name("libopencore_amrnb")) {
        // Runs only where the encoder is absent. The message then has to name it, so that the user
        // knows what to install.
        VideoOutputSettings old_phone;
        old_phone.format = VideoFormat::Mp4;
        old_phone.SetDefaults();
        old_phone.generic.audio_codec = kCodecAmr;
        VideoConversionJob lacking = MakeFlashAndClick(true, 0, 1000);
        EXPECT_EQ(Convert(progress, lacking, "film.mp4", old_phone), LTaskResult::Failed);
        EXPECT_THAT(lacking.failure_reason, testing::HasSubstr("\"libopencore_amrnb\""));
    }

    OnSmallVolume(60'000, [&](const std::string& full) {
        VideoOutputSettings mp4;
        mp4.format = VideoFormat::Mp4;
        mp4.SetDefaults();
        mp4.generic.video = {.use_quality_scale = false, .bitrate = 50'000};
        // Three ways of writing a file, each of which has to report the full volume with the
        // system's words and take the unfinished film away again. The empty listing also gives the
        // next one its room back.
        for (const VideoOutputSettings& settings : {DvdSettings(true), BluraySettings(), mp4}) {
            VideoConversionJob job = MakeFlashAndClick(true, 1000, 20'000);
            EXPECT_EQ(Convert(progress, job, full + "/film", settings), LTaskResult::Failed);
            EXPECT_EQ(job.failure_reason, "\"" + full + "/film\" can't be written: No space left on device.");
            EXPECT_EQ(OutputOf("ls -A " + full), "");
        }
    });
}

// Subtitles are asked for as the film goes by, and each is shown with its picture.
TEST(FilmFile, HasSubPictures)
{
    // Has two streams, of which only the second ever gives something: one packet, at the first
    // request for a time of 1000 ms or later. Requests before that, for stream 0, or after it get
    // false.
    struct Subtitles : SubPictureSource {
        int GetStreamCount() const override { return 2; }
        bool Produce(int stream, int64_t time, EncodedPacket& packet) override
        {
            if (stream != 1 || time < 1000 || is_given)
                return false;
            // A sub-picture of a DVD begins with its own size, high byte first: 5000 is 0x1388, so
            // the bytes are 0x13 and 0x88.
            packet.data.assign(5000, 0x11);
            packet.data[0] = 5000 >> 8;
            packet.data[1] = 5000 & 0xFF;
            return is_given = true;
        }
        bool is_given = false;
    };
    const TemporaryFolder folder;
    LNullTaskProgress progress;
    VideoConversionJob job = MakeFlashAndClick(true, 0, 3000);
    const FilmExtras extras = {.sub_pictures = std::make_shared<Subtitles>()};
    ASSERT_EQ(Convert(progress, job, folder / "film.vob", DvdSettings(true), extras), LTaskResult::Done);
    // The packet has to arrive whole, with its 5000 bytes. It was given at 1000 ms and is expected
    // at 1.2, as times in this file are ahead of those of the film. DVDs number sub-picture
    // streams from 0x20, so the second is 0x21.
    EXPECT_THAT(
        OutputOf("ffprobe -v error -select_streams s -show_entries stream=id:packet=pts_time,size -of csv=p=0 " +
                 (folder / "film.vob")),
        testing::AllOf(testing::HasSubstr("1.200000,5000"), testing::HasSubstr("0x21")));
}

// Texts, styled texts and pictures, all of each track.
TEST(FilmFile, HasSubtitles)
{
    // A picture with index 1 in rows 100 to 199 and index 0 elsewhere. The check below looks at a
    // square within these rows.
    const auto box = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::Index8, 320, 240));
    for (int y = 0; y < 240; y++)
        std::fill_n(box->GetRow(y), 320, y >= 100 && y < 200);
    FilmExtras extras = {.subtitles = new SubtitleTrackSet};
    std::vector<SubtitleTrack>& tracks = extras.subtitles->tracks;
    tracks.resize(3);
    tracks[0].kind = SubtitleTrack::kText;
    tracks[0].title = "Deutsch";
    // Start and end in milliseconds. The first text lasts only 10 ms and the second follows
    // without a gap, so times that were rounded coarsely would show. The braces in the last one
    // must come out as text and not be taken for a style.
    tracks[0].items = {{500, 510, "Zwei\nZeilen"}, {510, 950, "Gleich danach"}, {2000, 2500, "Schluss {!}"}};
    tracks[1].kind = SubtitleTrack::kStyledText;
    // The fields of an event as Matroska stores styled subtitles, eight of them before the text;
    // {\\i1} and {\\i0} switch italics on and off.
    tracks[1].items = {{500, 900, "0,0,Default,,0,0,0,,{\\i1}slanted{\\i0}"}};
    // The kind is left at its default, and the items have pictures in place of texts.
    tracks[2].items = {{1000, 2000, "", box}, {2500, 2600, "", box}};
    const TemporaryFolder folder;
    const auto write = [&](VideoFormat format, const std::string& path) {
        VideoOutputSettings settings;
        settings.format = format;
        settings.SetDefaults();
        LNullTaskProgress progress;
        // The white would begin at 10 seconds, after the end of the film, so the pictures stay
        // black and only a subtitle can brighten them.
        VideoConversionJob job = MakeFlashAndClick(true, 10'000, 3000);
        job.film.sound = LSoundSource(); // whose start would move all times a little
        Convert(progress, job, path, settings, extras);
        return job.failure_reason;
    };
    for (const auto& [format, name] : {std::pair(VideoFormat::Mkv, "film.mkv"), {VideoFormat::Mp4, "film.mp4"}}) {
        SCOPED_TRACE(name);
        const std::string film = folder / name;
        ASSERT_EQ(write(format, film), "");
        const std::string read = "ffmpeg -nostdin -v error -i " + film;
        // Stream 0 is the picture, so the tracks are streams 1 to 3 in their order. Carriage
        // returns are removed to compare the texts alone.
        EXPECT_EQ(OutputOf(read + " -map 0:1 -f srt - | tr -d '\\r'"),
            "1\n00:00:00,500 --> 00:00:00,510\nZwei\nZeilen\n\n"
            "2\n00:00:00,510 --> 00:00:00,950\nGleich danach\n\n"
            "3\n00:00:02,000 --> 00:00:02,500\nSchluss {!}\n\n");
        EXPECT_EQ(OutputOf(read + " -map 0:2 -f srt -"), "1\n00:00:00,500 --> 00:00:00,900\n<i>slanted</i>\n\n");
        // Lays the third track over the film and cuts out 80 by 80 pixels inside the box. They are
        // black except while a subtitle is shown: from 1 to 2 and from 2.5 to 2.6 seconds.
        const std::string seen = OutputOf("ffmpeg -nostdin -i " + film +
                                          " -filter_complex '[0:0][0:3]overlay,crop=80:80:100:110,blackdetect=d=0.2' "
                                          "-f null - 2>&1");
        EXPECT_NEAR(FindNumber(seen, "black_end:"), 1, 0.05);
        EXPECT_THAT(seen, testing::HasSubstr("black_start:2 black_end:2.5"));
    }
    // The message names the first track by its title. The listing after it shows that the refused
    // film left no file beside the two good ones.
    EXPECT_EQ(write(VideoFormat::Avi, folder / "film.avi"), "Files of this kind can't have the subtitles \"Deutsch\".");
    EXPECT_EQ(OutputOf("ls " + folder.Path()), "film.mkv\nfilm.mp4\n");
}

// FFmpeg can put the film of a DVD together, too. Its author hears of each group of pictures.
TEST(FilmFile, CanBeADvdOfFFmpeg)
{
    const TemporaryFolder folder;
    LNullTaskProgress progress;
    VobuTable vobus;
    VideoConversionJob job = MakeFlashAndClick(true, 1000, 3000);
    ASSERT_EQ(Convert(progress, job, folder / "film.vob", DvdSettings(true), {.vobus = &vobus}), LTaskResult::Done)
        << job.failure_reason;
    const std::string found = OutputOf(
        "ffmpeg -i " + (folder / "film.vob") + " -vf blackdetect=d=0.5 -af silencedetect=n=-30dB:d=0.5 -f null - 2>&1");
    EXPECT_NEAR(FindNumber(found, "black_end:"), 1, 0.04);
    EXPECT_NEAR(FindNumber(found, "silence_end: "), FindNumber(found, "black_end:"), 0.02);
    // 3000 ms are 75 pictures, and 15 to a group make 5 groups. An assertion, because the last
    // check reads entry 4.
    ASSERT_EQ(vobus.size(), 5u);
    for (const VobuTableEntry& vobu : vobus)
        EXPECT_EQ(vobu.end_time - vobu.start_time, 15 * 3600);
    // A DVD sector has 2048 bytes. The last group has to end exactly where the file does.
    EXPECT_EQ((vobus[4].start_sector + vobus[4].sector_count) * 2048, std::filesystem::file_size(folder / "film.vob"));
}

// The second pass gives hard scenes more of the same number of bits.
TEST(FilmFileThreads, CanBeEncodedTwice)
{
    const TemporaryFolder folder;
    LNullTaskProgress progress;
    // Outlives both passes: the first one fills it and the second reads it. The job is made anew
    // for each.
    PassStats stats;
    for (const int pass : {1, 2}) {
        VideoConversionJob job = MakeFlashAndClick(true, 1000, 3000);
        const FilmExtras extras = {.pass = pass, .stats = &stats};
        ASSERT_EQ(Convert(progress, job, folder / "film.vob", DvdSettings(true), extras), LTaskResult::Done)
            << job.failure_reason;
        // The text has one semicolon for each picture, 3000 / 40 = 75, and the second pass must
        // leave that as it is.
        EXPECT_EQ(std::ranges::count(stats.text, ';'), 75);
        // The first pass only gathers figures and must not write a film.
        EXPECT_EQ(OutputOf("ls " + folder.Path()), pass == 1 ? "" : "film.vob\n");
    }
    EXPECT_EQ(OutputOf("ffmpeg -v error -i " + (folder / "film.vob") + " -f null - 2>&1"), "");
}

// Each of these encoders has a way of its own to write down what it learns.
TEST(FilmFile, CanBeEncodedTwice)
{
    VideoOutputSettings settings;
    settings.format = VideoFormat::Mkv;
    settings.SetDefaults();
    // Two passes need a bitrate to aim at; the end of this test shows the refusal with a quality
    // scale.
    settings.generic.video = {.use_quality_scale = false, .bitrate = 200};
    LNullTaskProgress progress;
    for (const int32_t codec : {kCodecMpeg4, kCodecH264, kCodecH265, kCodecVp8}) {
        SCOPED_TRACE(codec);
        settings.generic.video_codec = codec;
        const TemporaryFolder folder;
        // New for each codec, as what one encoder noted is of no use to another.
        PassStats stats;
        for (const int pass : {1, 2}) {
            VideoConversionJob job;
            // Also covers a film whose first picture isn't at 0, for which both passes must agree
            // on the pictures.
            job.film.video = LMakeVideoSource<LateFlash>();
            const FilmExtras extras = {.pass = pass, .stats = &stats};
            ASSERT_EQ(Convert(progress, job, folder / "film", settings, extras), LTaskResult::Done)
                << job.failure_reason;
            EXPECT_EQ(OutputOf("ls " + folder.Path()), pass == 1 ? "" : "film\n");
            // Depending on the encoder the notes are in the text or in a file at GetPath(); either
            // will do.
            EXPECT_TRUE(!stats.text.empty() || std::filesystem::exists(stats.GetPath()));
        }
        EXPECT_EQ(OutputOf("ffmpeg -v error -i " + (folder / "film") + " -f null - 2>&1"), "");
    }

    settings.generic.video.use_quality_scale = true;
    VideoConversionJob job = MakeFlashAndClick(true, 1000, 3000);
    PassStats stats;
    EXPECT_EQ(Convert(progress, job, "film", settings, {.pass = 1, .stats = &stats}), LTaskResult::Failed);
    EXPECT_EQ(job.failure_reason, "Only a film that is to have a certain bitrate can be encoded twice.");
}

// The film gets larger than was asked for, in place of none.
TEST(FilmFile, CanBeEncodedTwiceWithFewerBitsThanItNeeds)
{
    // Both bitrates are far too low for noise of 720 by 576 pixels. Only success and a file that
    // decodes are asked for; the size isn't checked.
    VideoOutputSettings dvd = DvdSettings(true);
    dvd.vob.average_bitrate = 300;
    VideoOutputSettings mkv;
    mkv.format = VideoFormat::Mkv;
    mkv.SetDefaults();
    mkv.generic.video_codec = kCodecMpeg4;
    mkv.generic.video = {.use_quality_scale = false, .bitrate = 20};
    for (const VideoOutputSettings& settings : {dvd, mkv}) {
        const TemporaryFolder folder;
        PassStats stats;
        for (const int pass : {1, 2}) {
            LNullTaskProgress progress;
            VideoConversionJob job;
            // The fixed seed gives both passes the same noise, so the figures of the first fit the
            // pictures of the second.
            job.film.video = LMakeVideoSource<Grains>(LImageSize{720, 576}, 100);
            ASSERT_EQ(
                Convert(progress, job, folder / "film", settings, {.pass = pass, .stats = &stats}), LTaskResult::Done)
                << job.failure_reason;
        }
        EXPECT_EQ(OutputOf("ffmpeg -v error -i " + (folder / "film") + " -f null - 2>&1"), "");
    }
}
