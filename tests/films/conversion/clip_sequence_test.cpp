#include "films/conversion/clip_sequence.h"

#include "films/conversion/still_image_source.h"
#include "foundation/files/file.h"
#include "image/files/image_files.h"
#include "media/film_maker.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/temporary_folder.h"
#include "test_film.h"
#include "video/filters/constant_frame_rate.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

const LImageFormat kFilm(LPixelFormat::YUV420, 64, 48);

struct Clip {
    int64_t picture, sound; // how long they last
    LImageFormat format = kFilm;
    double frame_rate = 25;
};

TitleClip MakeClip(const Clip& clip, int first_second)
{
    TitleClip result;
    const auto film = std::make_shared<GreyFilm>(clip.format, clip.frame_rate, clip.picture);
    film->StartWithSecond(first_second);
    result.sources.video = LVideoSource(film);
    if (clip.sound > 0)
        result.sources.sound = LSoundSource(
            std::make_shared<ToneSound>(first_second, clip.sound, clip.frame_rate > 25 ? 44100 : 48000, 1));
    return result;
}

LMediaSources Join(const std::vector<TitleClip>& clips)
{
    LNullTaskProgress progress;
    LMediaSources joined;
    EXPECT_EQ(MakeClipSequenceSources(progress, clips, 48000, 2, joined), LTaskResult::Done);
    return joined;
}

// What is to be seen and heard at a time of the title.
struct Moment {
    int seen, heard;
};
Moment FindMoment(const std::vector<Clip>& clips, int64_t time)
{
    int first_second = 0;
    for (const Clip& clip : clips) {
        const int64_t length = std::max(clip.picture, clip.sound);
        if (time < length) {
            const int64_t last_picture = clip.picture - 1;
            return {first_second + int(std::min(time, last_picture) / 1000),
                time < clip.sound ? first_second + int(time / 1000) : -1};
        }
        time -= length;
        first_second += 3;
    }
    return {-1, -1};
}

} // namespace

TEST(ClipSequenceThreads, PlayEachFilmInItsTime)
{
    const LImageFormat large(LPixelFormat::YUV420, 160, 90);
    const std::vector<std::vector<Clip>> titles = {
        {{2000, 2000}},
        {{2000, 2000}, {2000, 2000}},
        {{2000, 0}, {2000, 0}},
        {{2000, 0}, {2000, 2000}, {1000, 0}},
        {{3000, 1000}, {2000, 2000}},
        {{1000, 2500}, {2000, 2000, large}, {1000, 3000}},
        {{2000, 2000, kFilm, 30000.0 / 1001}, {2000, 1800, large, 50}, {2400, 2600, kFilm, 24}},
        {{40, 0}, {40, 2000}, {40, 0}},
        {{6000, 6400, kFilm, 1}, {1000, 1000}},
    };
    for (const std::vector<Clip>& title : titles) {
        SCOPED_TRACE(testing::Message() << "title " << &title - titles.data());
        std::vector<TitleClip> clips;
        std::vector<int64_t> starts;
        int64_t length = 0;
        bool has_sound = false;
        for (const Clip& clip : title) {
            clips.push_back(MakeClip(clip, 3 * clips.size()));
            starts.push_back(length);
            length += std::max(clip.picture, clip.sound);
            has_sound |= clip.sound > 0;
        }

        Written written;
        VideoConversionJob job;
        job.film = Join(clips);
        const LImageFormat largest = job.film.video->GetFormat();
        job.film.video = CreateConstantFrameRateSource(job.film.video, 25);
        VideoOutputSettings settings;
        settings.format = VideoFormat::Mpg;
        RecordingProgress progress;
        ASSERT_EQ(OpenInto(written, progress, job, settings), LTaskResult::Done);
        ASSERT_EQ(RunVideoConversion(progress, job), LTaskResult::Done) << job.failure_reason;
        EXPECT_TRUE(written.is_picture_finished);
        EXPECT_NEAR(job.duration, length, 40);
        EXPECT_EQ(written.sample_rate > 0, has_sound);

        std::vector<int64_t> started;
        for (const Written::Frame& frame : written.frames)
            if (frame.flags & LVideoFrame::kStartsClip)
                started.push_back(frame.time);
        ASSERT_EQ(started.size(), starts.size());
        for (size_t i = 0; i < starts.size(); i++)
            EXPECT_NEAR(started[i], starts[i], 40);
        EXPECT_NEAR(written.frames.size(), length / 40, 1);
        for (size_t i = 0; i < written.frames.size(); i++) {
            const Written::Frame& frame = written.frames[i];
            EXPECT_EQ(frame.time, int64_t(40 * i));
            EXPECT_TRUE(frame.format.IsSameSize(largest));
            // At a border either side is right: frames have their places, and sound that is longer by less than half a
            // frame is cut.
            const int before = FindMoment(title, std::max<int64_t>(frame.time - 40, 0)).seen;
            const int after = FindMoment(title, std::min(frame.time + 21, length - 1)).seen;
            EXPECT_TRUE(frame.second == before || frame.second == after) << frame.second << " at " << frame.time;
        }
        for (int64_t time = 20; has_sound && time + 40 < length; time += 20) {
            const Moment now = FindMoment(title, time);
            if (FindMoment(title, time - 20).heard == now.heard && FindMoment(title, time + 40).heard == now.heard)
                EXPECT_EQ(written.SecondHeardAt(time), now.heard) << "at " << time;
        }
    }
}

// As of a recorded lecture, or a song with one picture.
TEST(ClipSequence, KeepsItsLastPictureForAsLongAsTheFilmSays)
{
    for (const int64_t sound : {0, 25000}) {
        constexpr int64_t kLength = 25000;
        TitleClip clip;
        clip.duration = kLength;
        clip.sources.video = LMakeVideoSource<GreyFilm>(kFilm, std::vector<int64_t>{0, 40, 80}, kLength);
        if (sound > 0)
            clip.sources.sound = LSoundSource(std::make_shared<ToneSound>(0, sound, 48000, 1));
        VideoConversionJob job;
        job.film = Join({clip});
        job.film.video = CreateConstantFrameRateSource(job.film.video, 25);
        Written written;
        RecordingProgress progress;
        VideoOutputSettings settings;
        settings.format = VideoFormat::Mpg;
        ASSERT_EQ(OpenInto(written, progress, job, settings), LTaskResult::Done);
        ASSERT_EQ(RunVideoConversion(progress, job), LTaskResult::Done) << job.failure_reason;
        EXPECT_NEAR(job.duration, kLength, 40);
        EXPECT_NEAR(written.frames.size(), kLength / 40, 1);
        if (sound > 0)
            EXPECT_EQ(written.SecondHeardAt(kLength - 500), 24);
    }
}

// Films as people have them. Each second has its grey and its tone.
TEST(ClipSequence, JoinsFilmsOfAllKinds)
{
    const FilmMaker films;
    const auto make = [&](const std::string& name, const std::string& size, int first_second,
                          const std::string& options) {
        const std::string second = "floor(T)+" + std::to_string(first_second);
        films.Run("-f lavfi -i \"color=size=" + size + ":rate=25:duration=2,format=yuv420p,geq=lum='25+10*(" + second +
                  ")':cb=128:cr=128\" -f lavfi -i \"aevalsrc=0.5*sin(2*PI*250*(floor(t)+1+" +
                  std::to_string(first_second) + ")*t):s=48000:d=2\" " + options + " '" + name + "'");
        return TitleClip{films / name};
    };
    const std::vector<TitleClip> clips = {
        make("a.mp4", "320x240", 0, "-c:v libx264 -c:a aac -ar 44100"),
        make("b.mpg", "352x288", 3, "-c:v mpeg2video -b:v 2M -c:a mp2"),
        make("c.mkv", "640x360", 6, "-c:v mpeg4 -b:v 2M -an"),
        make("d.ts", "320x180", 9, "-c:v libx264 -c:a ac3 -ac 6"),
    };
    const std::vector<Clip> title = {{2000, 2000}, {2000, 2000}, {2000, 0}, {2000, 2000}};
    RecordingProgress progress;
    VideoConversionJob job;
    ASSERT_EQ(MakeClipSequenceSources(progress, clips, 48000, 2, job.film), LTaskResult::Done);
    job.film.video = CreateConstantFrameRateSource(job.film.video, 25);
    VideoOutputSettings settings;
    settings.format = VideoFormat::Vob;
    Written written;
    ASSERT_EQ(OpenInto(written, progress, job, settings), LTaskResult::Done);
    ASSERT_EQ(RunVideoConversion(progress, job), LTaskResult::Done) << job.failure_reason;

    // Sound comes in blocks: each film may be one longer than its pictures.
    constexpr int64_t kBlocks = 100;
    EXPECT_NEAR(written.frames.size(), 200, 1 + kBlocks / 40);
    const auto is_clear = [&](int64_t time) { return time % 1000 >= kBlocks && time % 1000 < 960; };
    for (const Written::Frame& frame : written.frames) {
        if (is_clear(frame.time) && frame.time < 8000)
            EXPECT_EQ(frame.second, FindMoment(title, frame.time).seen) << "at " << frame.time;
    }
    for (int64_t time = 0; time < 8000; time += 20) {
        if (is_clear(time))
            EXPECT_EQ(written.SecondHeardAt(time), FindMoment(title, time).heard) << "at " << time;
    }
}

// As when a person's stick is pulled out.
TEST(ClipSequence, FailsWithTheNameOfTheFile)
{
    const FilmMaker films;
    const std::vector<TitleClip> clips = {
        {films.Make("good.mp4", "-c:v libx264 -an", 1)}, {films.Make("gone.mp4", "-c:v libx264 -an", 1)}};
    RecordingProgress progress;
    LMediaSources joined;
    ASSERT_EQ(MakeClipSequenceSources(progress, clips, 48000, 2, joined), LTaskResult::Done);
    std::filesystem::remove(clips[1].path);
    LVideoFrame frame;
    int count = 0;
    while (joined.video->ReadFrame(progress, frame, kNoTimeLimit))
        count++;
    EXPECT_EQ(count, 25);
    EXPECT_EQ(joined.video->GetError(), kVideoReadFailed);
    EXPECT_THAT(joined.video->GetFailureReason(), testing::HasSubstr("gone.mp4"));

    EXPECT_EQ(MakeClipSequenceSources(progress, clips, 48000, 2, joined), LTaskResult::Failed);
    EXPECT_THAT(progress.Errors(),
        ElementsAre("The file \"" + clips[1].path + "\" could not be read: No such file or directory."));
}

// It isn't called invalid, too.
TEST(ClipSequence, TellsOnceWhyAFilmCannotBeOpened)
{
    const TemporaryFolder folder;
    const std::string path = folder / "protected.m2ts";
    std::string packet(6144, '\0');
    packet[0] = '\300';
    packet[4] = 'G';
    std::ofstream(path) << packet;
    RecordingProgress progress;
    LMediaSources joined;
    EXPECT_EQ(MakeClipSequenceSources(progress, {{path}}, 48000, 2, joined), LTaskResult::Failed);
    EXPECT_THAT(progress.Errors(), ElementsAre(testing::HasSubstr("copy protected")));
}

// Also where the pictures could go on.
TEST(ClipSequence, FailsWhenSoundCannotBeRead)
{
    for (const int64_t place : {0, 1000, 1990}) {
        SCOPED_TRACE(place);
        std::vector<TitleClip> clips = {MakeClip({2000, 2000}, 0), MakeClip({2000, 2000}, 3)};
        const auto sound = std::make_shared<ToneSound>(0, 2000);
        sound->FailAfter(place);
        clips[0].path = "stick/film.mkv";
        clips[0].sources.sound = LSoundSource(sound);
        const LMediaSources joined = Join(clips);
        LNullTaskProgress progress;
        std::vector<float> samples(2 * 1920);
        int count = 0;
        for (LVideoFrame frame; joined.video->ReadFrame(progress, frame, kNoTimeLimit); count++)
            joined.sound->Read(samples.data(), 1920);
        EXPECT_LE(count, 51);
        EXPECT_EQ(joined.video->GetFailureReason(), "The sound of this film can't be read any more: stick/film.mkv");
    }
}

// Pictures and sound are read side by side. Some phones and servers give a file to one reader at a time.
TEST(ClipSequence, FailsWhenTheFileCannotBeOpenedForItsSound)
{
    const FilmMaker maker;
    std::string film, silent;
    ASSERT_TRUE(LReadFileBytes(maker.Make("a.mp4", "-c:v libx264 -c:a aac", 1), film));
    ASSERT_TRUE(LReadFileBytes(maker.Make("b.mp4", "-c:v libx264 -an", 1), silent));
    OnShare({{"a.mp4", {.content = film, .in_turns = true}}, {"b.mp4", {.content = silent, .in_turns = true}}},
        [](const std::string& folder) {
            RecordingProgress progress;
            LMediaSources joined;
            EXPECT_EQ(MakeClipSequenceSources(progress, {{folder + "/a.mp4"}}, 48000, 2, joined), LTaskResult::Failed);
            EXPECT_THAT(
                progress.Errors(), testing::Contains("The sound of this film can't be read: " + folder + "/a.mp4"));
            EXPECT_EQ(MakeClipSequenceSources(progress, {{folder + "/b.mp4"}}, 48000, 2, joined), LTaskResult::Done)
                << "it has none";
        });
}

// Recordings know their length only at their end; it was measured when they were added.
TEST(ClipSequence, KnowsTheLengthThatWasMeasured)
{
    TitleClip recording;
    recording.sources.video = LMakeVideoSource<GreyFilm>(kFilm, std::vector<int64_t>{0, 40}, INT32_MAX);
    EXPECT_EQ(Join({recording, recording}).video->GetDuration(), LVideoSourceBase::kUnknownDuration);
    recording.duration = 80;
    const LVideoSource video = Join({recording, recording}).video;
    EXPECT_EQ(video->GetDuration(), 160);
}

TEST(StillImage, IsShownForItsTime)
{
    LImageBuffer white({LPixelFormat::BGRA32, 16, 16});
    white.FillColor(0xFFFFFFFF);
    LNullTaskProgress progress;
    for (double rate : {30.0, 0.0}) {
        LStillImageVideoSource still(white, 1000, rate);
        std::vector<int64_t> times;
        for (LVideoFrame frame; still.ReadFrame(progress, frame, 0);)
            times.push_back(frame.GetTime());
        ASSERT_EQ(times.size(), 30u);
        EXPECT_THAT(std::vector(times.begin(), times.begin() + 4), ElementsAre(0, 33, 67, 100));
        EXPECT_EQ(times.back(), 967);

        LVideoFrame frame;
        ASSERT_TRUE(still.Seek(500));
        ASSERT_TRUE(still.ReadFrame(progress, frame, 0));
        EXPECT_EQ(frame.GetTime(), 500);
    }
    EXPECT_TRUE(LStillImageVideoSource(LImageBuffer(), 1000, 30).HasError());

    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/white.png";
    ASSERT_TRUE(SaveToFile(white, path));
    LStillImageVideoSource from_file(path, 1000, 30);
    LVideoFrame frame;
    ASSERT_TRUE(from_file.ReadFrame(progress, frame, 0));
    EXPECT_EQ(frame.GetImage().GetWidth(), 16);
    EXPECT_TRUE(LStillImageVideoSource(path + "x", 1000, 30).HasError());
}
