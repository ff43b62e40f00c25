/*
 * Runs whole conversions from generated films and sounds into the writers of test_film.h and
 * checks what arrives there. A job is made, opened with OpenInto and, if that succeeded, run by
 * RunVideoConversion. Formats and lengths, failures at several stages, cancelling in the middle of
 * the work and the progress texts are covered. Written is declared before the job in each test,
 * since the job's writers refer to it.
 */
#include "films/conversion/video_conversion.h"

#include "support/recording_progress.h"
#include "test_film.h"

#include <gmock/gmock.h>

#include <atomic>
#include <thread>

namespace {

const LImageFormat kFilm(LPixelFormat::YUV420, 160, 90);

VideoOutputSettings SettingsFor(VideoFormat format)
{
    VideoOutputSettings settings;
    settings.format = format;
    settings.SetDefaults();
    return settings;
}

VideoConversionJob MakeJob(int64_t picture, int64_t sound, double rate = 25)
{
    VideoConversionJob job;
    job.film.video = LMakeVideoSource<GreyFilm>(kFilm, rate, picture);
    // A length of 0 leaves the job without sound, and OpenInto then makes no sound writer. The
    // sound has 44100 Hz and one channel, the writer 48000 Hz and two, so it must be converted on
    // its way.
    if (sound > 0)
        job.film.sound = LSoundSource(std::make_shared<ToneSound>(0, sound, 44100, 1));
    return job;
}

} // namespace

TEST(VideoConversionThreads, WritePicturesAndSoundSideBySide)
{
    struct Case {
        VideoFormat format;
        int64_t picture, sound;
        LImageSize size;
    };
    // M2ts has far more sound than picture, the second Mp4 film less and the first none. Vob and
    // M2ts must arrive larger than the 160 x 90 of the film, the others in its own size.
    for (const Case& c : std::vector<Case>{
             {VideoFormat::Vob, 2000, 2000, {720, 480}},
             {VideoFormat::M2ts, 400, 9000, {1920, 1080}},
             {VideoFormat::Mp4, 5000, 0, {160, 90}},
             {VideoFormat::Mp4, 5000, 2000, {160, 90}},
             {VideoFormat::Mpg, 5000, 5000, {160, 90}},
         }) {
        SCOPED_TRACE(testing::Message() << int(c.format) << ", sound " << c.sound);
        Written written;
        VideoConversionJob job = MakeJob(c.picture, c.sound);
        job.repeat_last_frame = c.format == VideoFormat::M2ts;
        RecordingProgress progress;
        ASSERT_EQ(OpenInto(written, progress, job, SettingsFor(c.format)), LTaskResult::Done);
        ASSERT_EQ(RunVideoConversion(progress, job), LTaskResult::Done) << job.failure_reason;
        EXPECT_TRUE(written.is_picture_finished);
        EXPECT_EQ(job.duration, c.picture);

        // At 25 pictures a second each lasts 40 ms, so 2000 ms make 50 frames, the last at 1960.
        // Repeating the last one adds a frame.
        const size_t frames = c.picture / 40;
        ASSERT_EQ(written.frames.size(), frames + job.repeat_last_frame);
        for (size_t i = 0; i < frames; i++) {
            EXPECT_EQ(written.frames[i].time, int64_t(40 * i));
            EXPECT_EQ(written.frames[i].second, int(i / 25));
            EXPECT_EQ(written.frames[i].format.width, c.size.width);
            EXPECT_EQ(written.frames[i].format.height, c.size.height);
        }
        if (job.repeat_last_frame) {
            // In the film of 400 ms the last picture stands at 360 and its repetition at 405.
            EXPECT_EQ(written.frames.back().time, c.picture - 40 + 45);
            EXPECT_EQ(written.frames.back().flags, LVideoFrame::kRepeatedAtEnd);
        }
        if (c.sound == 0)
            continue;
        // Sound is cut where the pictures end, but may end before them: 400 of 9000 ms remain for
        // M2ts, and the second Mp4 film keeps its 2000.
        const int64_t heard = std::min(c.picture, c.sound);
        EXPECT_NEAR(LSamplesToMs(written.samples.size() / 2, 48000), heard, 1);
        for (int64_t time = 20; time + 40 < heard; time += 20) {
            // Windows close to a change of second are left out, as they may hold some of both
            // tones: after 940 the next one tested is 1020.
            if (time % 1000 >= 20 && time % 1000 < 960)
                EXPECT_EQ(written.SecondHeardAt(time), time / 1000) << "at " << time;
        }
    }
}

TEST(VideoConversionThreads, FailWithTheReason)
{
    struct Case {
        const char* name;
        Faults faults;
        size_t unreadable_after;
        // False where the sound writer has its error from the start; the conversion is then not
        // run, and the reason must come from opening.
        bool opens;
        const char* reason;
        int64_t silent_after = 0;
    };
    for (const Case& c : std::vector<Case>{
             {"film", {}, 60, true, "The stick is gone."},
             {"full disk", {.full_after = 50}, SIZE_MAX, true, "film.vob: The disk is full."},
             {"full disk at the end", {.finish_fails = true}, SIZE_MAX, true, "film.vob: The disk is full."},
             {"sound encoder", {.no_sound = true}, SIZE_MAX, false, "The sound of this film can't be encoded."},
             {"sound breaks", {.sound_breaks = true}, SIZE_MAX, true, "The sound of this film can't be encoded."},
             {"sound", {}, SIZE_MAX, true, "The sound of this film can't be read to its end.", 3000},
         }) {
        SCOPED_TRACE(c.name);
        Written written;
        VideoConversionJob job = MakeJob(5000, 5000);
        const auto film = std::make_shared<GreyFilm>(kFilm, 25, 5000);
        film->FailAfter(c.unreadable_after);
        job.film.video = LVideoSource(film);
        const auto sound = std::make_shared<ToneSound>(0, 5000);
        // 0 stands for a sound that can be read to its end; FailAfter(0) would make the first read
        // fail.
        if (c.silent_after > 0)
            sound->FailAfter(c.silent_after);
        job.film.sound = LSoundSource(sound);
        RecordingProgress progress;
        const LTaskResult opened = OpenInto(written, progress, job, SettingsFor(VideoFormat::Vob), c.faults);
        ASSERT_EQ(opened, c.opens ? LTaskResult::Done : LTaskResult::Failed);
        if (c.opens)
            EXPECT_EQ(RunVideoConversion(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.failure_reason, c.reason);
        // When the sound breaks, its writer can't finish, and without that the picture isn't
        // marked as finished either.
        EXPECT_FALSE(written.is_picture_finished);
    }
}

TEST(VideoConversionThreads, EndAtOnceWhenCancelled)
{
    // Blocks one of the stages until it is cancelled.
    class StuckFilm : public LVideoSourceBase {
    public:
        explicit StuckFilm(std::atomic<bool>& reached) : m_reached(reached)
        {
            m_description.format = kFilm;
            m_duration = 5000;
        }
        bool ReadFrame(LTaskProgress& progress, LVideoFrame&, uint32_t) override
        {
            // Has to be set before the wait, or the loop of the test would never see it.
            m_reached = true;
            progress.WaitForCancel();
            return false;
        }
        bool Seek(int64_t) override { return false; }

    private:
        std::atomic<bool>& m_reached;
    };
    class EndlessFilm : public LVideoSourceBase {
    public:
        explicit EndlessFilm(std::atomic<bool>& reached) : m_reached(reached)
        {
            m_description.format = kFilm;
            m_duration = kUnknownDuration;
        }
        bool ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t) override
        {
            frame.GetImage().Create(kFilm);
            frame.GetImage().FillBlack();
            frame.SetTime(40 * m_index++);
            // Becomes true with the 51st frame, so that pictures are already flowing when the test
            // goes on. ReadFrame never returns false, so the film has no end of its own.
            m_reached = m_index > 50;
            return true;
        }
        bool Seek(int64_t) override { return false; }

    private:
        std::atomic<bool>& m_reached;
        int64_t m_index = 0;
    };
    for (bool endless : {false, true}) {
        // The film refers to reached and the writers to written, so both are declared before the
        // task and outlive it.
        std::atomic<bool> reached = false;
        Written written;
        CancellableTask task([&](LTaskProgress& progress) {
            VideoConversionJob job = MakeJob(5000, 5000);
            job.film.video = endless ? LMakeVideoSource<EndlessFilm>(reached) : LMakeVideoSource<StuckFilm>(reached);
            EXPECT_EQ(OpenInto(written, progress, job, SettingsFor(VideoFormat::Vob)), LTaskResult::Done);
            return RunVideoConversion(progress, job);
        });
        while (!reached)
            std::this_thread::yield();
        EXPECT_TRUE(task.EndsWithin(3000)); // far more than it takes, for a busy machine
        EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
        EXPECT_FALSE(written.is_picture_finished);
    }
}

TEST(VideoConversion, TellsHowFarItIs)
{
    Written written;
    VideoConversionJob job = MakeJob(400, 0);
    RecordingProgress progress;
    ASSERT_EQ(OpenInto(written, progress, job, SettingsFor(VideoFormat::Vob)), LTaskResult::Done);
    EXPECT_EQ(RunVideoConversion(progress, job), LTaskResult::Done);
    // With three texts the last one can't be the position checked before it.
    ASSERT_GE(progress.Texts().size(), 3u);
    EXPECT_EQ(progress.Texts()[0], "0 Converting video file...");
    EXPECT_EQ(progress.Texts()[1], "1 Video position:  00:00:00.000");
    EXPECT_EQ(progress.Texts().back(), "1 ");
    EXPECT_EQ(progress.Fractions().back(), 1);
}
