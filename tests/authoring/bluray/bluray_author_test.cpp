/*
 * Authors whole Blu-ray discs from short generated films and checks both the good result and the
 * ways to fail. The first tests read playlist, clip information and streams back with separate
 * tools. The others stop the work by cancelling, by films that can't be read, by a full volume, by
 * a place that is taken or by lost program files. They check the result code or the message, and
 * several also that the target folder is empty again. Most go through RunAuthoring, while two
 * drive BlurayAuthor directly.
 */
#include "authoring/bluray/bluray_author.h"

#include "foundation/files/standard_folders.h"
#include "judged_bluray.h"
#include "support/small_volume.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <sys/mount.h>

TEST(BlurayAuthorSlow, FilmsFollowEachOtherWithTheirChapters)
{
    BlurayDisc disc;
    // The films of both title sets end up in one playlist, 4 + 2 + 3 = 9 seconds long. Each film
    // counts its seconds from where the one before it ended, so the second seen at a chapter also
    // proves that the right film is playing there.
    disc.Movie().GetTitleSet(1).items = {
        MakeWideFilm({.chapters = {0, 1500, 3000}}), MakeWideFilm({.duration = 2000, .has_sound = false}, 4)};
    disc.Movie().GetTitleSet(2).items = {MakeWideFilm({.duration = 3000, .chapters = {2000, 9000}}, 6)};
    disc.Movie().GetDiscTitleSet().pages.resize(1); // of a template without a menu
    disc.Make();
    // Of a chapter behind the end nobody would see anything. The pictures of a film follow each other in 40 ms.
    EXPECT_EQ(disc.Judge(), "disc \"FILMS\": first play movie object 0, menu key nothing, 1 titles\n"
                            "playlist 00000: 0:00:09.000, 3 clips, 6 chapters\n"
                            "clip 00001: at 0:00:00.000 for 0:00:04.000, video 1b/4/3, sound 80/3/4\n"
                            "clip 00002: at 0:00:04.000 for 0:00:02.000, video 1b/4/3, sound 80/3/4\n"
                            "clip 00003: at 0:00:06.000 for 0:00:03.000, video 1b/4/3, sound 80/3/4\n"
                            "chapter 1: at 0:00:00.000 in clip 00001, second 0 +0 ms\n"
                            "chapter 2: at 0:00:01.520 in clip 00001, second 1 +0 ms\n"
                            "chapter 3: at 0:00:03.000 in clip 00001, second 3 +0 ms\n"
                            "chapter 4: at 0:00:04.000 in clip 00002, second 4 +0 ms\n"
                            "chapter 5: at 0:00:06.000 in clip 00003, second 6 +0 ms\n"
                            "chapter 6: at 0:00:08.000 in clip 00003, second 8 +0 ms\n"
                            "1 playlists, 0 problems\n");
    EXPECT_THAT(OutputOf(BLURAY_TITLES " " + disc.GetFolder()), testing::EndsWith("1 playlists, 0 problems\n"));
    EXPECT_EQ(OutputOf("ls " + disc.GetFolder() + "/BDMV/AUXDATA"), "");
    // Clip 2 comes from the film without sound and must have a sound stream all the same, like its
    // neighbours.
    EXPECT_THAT(OutputOf("ffprobe -v error -show_entries stream=codec_name,sample_rate -of csv=p=0 " +
                         disc.GetFolder() + "/BDMV/STREAM/00002.m2ts"),
        testing::HasSubstr("pcm_bluray,96000\n"));
}

// Playlist, clip information and the stream itself tell the same.
TEST(BlurayAuthorSlow, EachFrameRateIsNamedEverywhere)
{
    const struct {
        double rate;
        const char* in_playlist;
        uint8_t in_clip_information;
        const char* in_stream;
    } cases[] = {
        {24000 / 1001.0, "video 1b/6/1", 0x61, "24000/1001\n"},
        {25, "video 1b/4/3", 0x43, "25/1\n"},
        {30000 / 1001.0, "video 1b/4/4", 0x44, "30000/1001\n"},
    };
    for (const auto& [rate, in_playlist, in_clip_information, in_stream] : cases) {
        BlurayDisc disc;
        disc.Movie().GetTitleSet(1).items = {MakeWideFilm({.duration = 1000, .frame_rate = rate})};
        disc.Make();
        EXPECT_THAT(disc.Judge(), testing::HasSubstr(in_playlist));
        constexpr int kPlace = 264;
        const std::string folder = disc.GetFolder() + "/BDMV";
        // tail counts bytes from 1, so the byte at offset 264 is number 265.
        const std::string code = OutputOf(LFormat("tail -c +%d %s/CLIPINF/00001.clpi | head -c 1", kPlace + 1, folder));
        EXPECT_EQ(code, std::string(1, char(in_clip_information)));
        // ffprobe can list a stream of a transport stream more than once, so only the first line
        // is compared.
        EXPECT_EQ(OutputOf("ffprobe -v error -select_streams v -show_entries stream=r_frame_rate -of csv=p=0 " +
                           folder + "/STREAM/00001.m2ts | head -1"),
            in_stream);
    }
}

TEST(BlurayAuthorSlow, ACancelledDiscLeavesNothingBehind)
{
    // These texts must match what the author shows to the letter. If one never appeared, nothing
    // would be cancelled and the test would fail.
    for (const char* phase :
        {"Encoding Lake", "Encoding Sea", "Assembling Blu-ray file system", "Building menu system..."}) {
        const TemporaryFolder folder;
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::BluRay, folder.Path(), "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = {MakeWideFilm({.duration = 200})};
        // The path only supplies the name Lake for the progress text; the pictures come from the
        // source that is already set.
        author.movie.GetTitleSet(1).items[0].clip.path = "/films/Lake.mp4";
        author.movie.GetTitleSet(2).items = {MakeWideFilm({.duration = 200})};
        author.movie.GetTitleSet(2).items[0].clip.path = "/films/Sea.mp4";
        author.movie.menu_mode = LMovieManager::MenuMode::Menu;
        // Together with the menu mode, a page with a button gives the author a menu to build.
        author.movie.GetDiscTitleSet().pages.emplace_back().buttons.emplace_back();
        ImpatientProgress progress(phase);
        EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Cancelled) << phase;
        EXPECT_EQ(author.result.code, kCanceled);
        // The author still exists here, so the cleaning up has to be part of the run and can't be
        // left to its destructor.
        EXPECT_TRUE(std::filesystem::is_empty(folder.Path())) << phase;
    }
}

// The first failure is the one that counts, also when films follow that could be read.
TEST(BlurayAuthorSlow, FailuresAreExplained)
{
    const auto broken_film = std::make_shared<GreyFilm>(LImageFormat(LPixelFormat::YUV420, 160, 120), 25, 4000);
    // The film has 4000 / 40 = 100 pictures, so reading breaks off halfway, when encoding is well
    // under way.
    broken_film->FailAfter(50);
    TitleItem broken;
    broken.clip.sources.video = LVideoSource(broken_film);
    TitleItem missing;
    // No source is set, so the film has to be opened from its path, which fails.
    missing.clip.path = "/nowhere/film.mp4";
    const TitleItem good = MakeWideFilm({.duration = 400});
    const struct {
        std::vector<TitleItem> films;
        std::string reason;
        std::vector<std::string> shown;
    } cases[] = {
        {{}, "", {}},
        {{broken, good}, "The stick is gone.", {}},
        {{missing, good}, "", {"The file \"/nowhere/film.mp4\" could not be read: No such file or directory."}},
    };
    for (const auto& [films, reason, shown] : cases) {
        const TemporaryFolder folder;
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::BluRay, folder.Path(), "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = films;
        RecordingProgress progress;
        EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Failed);
        EXPECT_EQ(author.result.code, kBluRayAuthoringFailed);
        EXPECT_EQ(author.result.message, reason);
        EXPECT_EQ(progress.Errors(), shown);
        EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
    }
}

TEST(BlurayAuthorSlow, AFullDiskIsNoDisc)
{
    const auto make = [](const std::string& folder, uint64_t& byte_count) {
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::BluRay, folder, "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = {MakeWideFilm({.duration = 400})};
        LNullTaskProgress progress;
        RunAuthoring(progress, author);
        // The size is handed out after failed runs too.
        byte_count = author.disc.GetRoot()->TotalSize();
        return author.result;
    };
    const TemporaryFolder folder;
    uint64_t byte_count = 0;
    EXPECT_EQ(make(folder.Path(), byte_count).code, kNoErrors);
    constexpr uint64_t kPage = 4096; // each file takes whole ones
    // It ends with the film, its description, the playlist and the last copy.
    for (const uint64_t room : {byte_count / 2, byte_count, byte_count + kPage, byte_count + 7 * kPage}) {
        OnSmallVolume(room, [&](const std::string& small) {
            const BurnErrorCode result = make(small, byte_count);
            EXPECT_EQ(result.code, kBluRayAuthoringFailed);
            EXPECT_THAT(result.message, testing::HasSubstr("can't be written: No space left on device"));
            EXPECT_TRUE(std::filesystem::is_empty(small));
        });
    }
}

TEST(BlurayAuthorSlow, ASingleFileThatCannotBeWrittenIsNoDisc)
{
    struct : LNullTaskProgress {
        std::string place; // taken by a folder as soon as it can be
        void SetText(std::string_view, int) override
        {
            std::error_code not_yet;
            // This makes one level only, so it fails quietly until the author has created the
            // parent folder. From then on a folder bears the name of the file, which can't be
            // opened for writing.
            std::filesystem::create_directory(place, not_yet);
        }
    } progress;
    LMovieManager movie;
    // Nothing but the test sets this when BlurayAuthor is used directly.
    movie.is_blu_ray = true;
    for (const char* name : {"/BDMV/CLIPINF/00001.clpi", "/BDMV/PLAYLIST/00000.mpls"}) {
        const TemporaryFolder folder;
        movie.GetTitleSet(1).items = {MakeWideFilm({.duration = 400})};
        progress.place = folder.Path() + name;
        BlurayAuthor author(movie, folder.Path());
        EXPECT_EQ(author.Run(progress), LTaskResult::Failed);
        EXPECT_EQ(author.GetResult().message, "\"" + progress.place + "\" can't be written: Is a directory.");
    }
}

// It may be removed while films are encoded for hours.
TEST(BlurayAuthorSlow, IsNoDiscWithoutTheFilesOfTheProgram)
{
    OnSmallVolume(4096, [](const std::string& empty) {
        // The empty volume covers the folder, so the path still exists but its files can't be
        // found. Mounting needs the rights of an administrator.
        ASSERT_EQ(mount(empty.c_str(), LGetResourcePath("bdmv").c_str(), nullptr, MS_BIND, nullptr), 0);
        const TemporaryFolder folder;
        LMovieManager movie;
        movie.is_blu_ray = true;
        movie.GetTitleSet(1).items = {MakeWideFilm({.duration = 400})};
        BlurayAuthor author(movie, folder.Path());
        LNullTaskProgress progress;
        EXPECT_EQ(author.Run(progress), LTaskResult::Failed);
        EXPECT_THAT(author.GetResult().message, testing::HasSubstr("can't be read: No such file or directory"));
    });
}
