/*
 * Authors small DVDs from generated films and lets outside programs judge them: which chapter
 * follows which, whether the tables hold, and how bright the pictures are. Most discs are made
 * through Disc, which yields an image. Others run DvdAuthor on a bare VIDEO_TS folder, which has
 * to exist before, with SetFormat called first, so that VOB files can be cut, replaced or kept
 * between runs. The last tests go through RunAuthoring and check what a cancel, a failure or a
 * full volume leaves behind: a result code, a reason and an empty folder.
 */
#include "authoring/dvd/dvd_author.h"

#include "authoring/dvd/encode_menu.h"
#include "authoring/movie_author.h"
#include "foundation/files/file.h"
#include "judged_disc.h"
#include "media/dvd/vob_splitter.h"
#include "support/film.h"
#include "support/small_volume.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>
#include <map>
#include <sstream>

TEST(DvdAuthor, AFilmPlaysWithItsChaptersAndStops)
{
    // The four combinations of the two flags have to give the same walk through the disc.
    for (const Format& format : {Format{true, false}, {true, true}, {false, false}, {false, true}}) {
        Disc disc(format);
        // Of a chapter at its very end nobody would see anything.
        disc.Movie().GetTitleSet(1).items.push_back(MakeFilm({.duration = 6000, .chapters = {2000, 5900}}));
        disc.Make();
        // The beginning becomes chapter 1 although the list doesn't name it, and 2000 becomes
        // chapter 2. The one at 5900 has just 100 ms left and is dropped.
        EXPECT_EQ(disc.Walk(), "first play -> title 1 chapter 1\n"
                               "title 1 chapter 1 at 0:00:00.000 -> title 1 chapter 2\n"
                               "title 1 chapter 2 at 0:00:02.000 -> stop\n"
                               "title 1 ends -> stop\n"
                               "title 1 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                               "1 titles, 0 menus, 0 buttons, 0 problems\n");
        // An empty answer means that there is nothing to complain about, here and in the other
        // tests.
        EXPECT_EQ(disc.CheckTables(), "");
    }
}

// A player that can't read a table takes its copy, and a scratch takes 16 sectors at once.
TEST(DvdAuthor, TablesLieFarFromTheirCopies)
{
    for (const size_t pages : {0, 1}) { // a black one takes only a few sectors
        Disc disc({});
        disc.Movie().menu_mode = LMovieManager::MenuMode::Menu;
        disc.Movie().GetDiscTitleSet().pages.resize(pages);
        disc.Movie().GetTitleSet(1).items = {MakeFilm({.duration = 600})};
        disc.Make();
        // Each line gives the place of a file as numbers between commas; without the commas,
        // sscanf can skip the first number and take the second, the start sector.
        std::istringstream files(OutputOf(
            "xorriso -indev " + disc.GetImage() + " -find /VIDEO_TS -type f -exec report_lba 2>/dev/null | tr -d ,"));
        std::map<std::string, int> sectors;
        for (std::string line; std::getline(files, line);) {
            int sector = 0;
            char name[64] = "";
            if (sscanf(line.c_str(), "File data lba: %*d %d %*d %*d '/VIDEO_TS/%63[^']", &sector, name) == 2)
                sectors[name] = sector;
        }
        // The film and two tables with their copies make five files, and a menu page adds one.
        // This also guards the lines below, where a missing name would count as sector 0.
        EXPECT_EQ(sectors.size(), 5u + pages);
        EXPECT_GE(sectors["VIDEO_TS.BUP"] - sectors["VIDEO_TS.IFO"], 32);
        EXPECT_GE(sectors["VTS_01_0.BUP"] - sectors["VTS_01_0.IFO"], 16);
    }
}

// Films in which each second is brighter by 10 than the one before.
TEST(DvdAuthor, ChaptersShowTheirOwnScene)
{
    Disc disc({});
    // The second argument is the second at which the brightness goes on. Second 0 shows 25, so
    // chapters at 0, 1 and 3 seconds show 25, 35 and 55. The next film starts with second 4 and
    // gives 65 and 75, and the one of title 2 starts with second 8 and gives 105.
    disc.Movie().GetTitleSet(1).items = {MakeFilm({.chapters = {1000, 3000}}), MakeFilm({.chapters = {0, 1000}}, 4)};
    disc.Movie().GetTitleSet(2).items = {MakeFilm({.chapters = {2000}}, 8)};
    disc.Make();
    EXPECT_EQ(disc.LookAtPictures(), "title 1 chapter 1: 25\n"
                                     "title 1 chapter 2: 35\n"
                                     "title 1 chapter 3: 55\n"
                                     "title 1 chapter 4: 65\n"
                                     "title 1 chapter 5: 75\n"
                                     "title 2 chapter 1: 105\n"
                                     "title 2 chapter 2: 125\n");
}

// A white box in the middle of the picture.
static std::shared_ptr<const LImageBuffer> MakeSubtitlePicture()
{
    const auto picture = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::Index8, 720, 576));
    // Index 1 inside the box, from 300 to 399 across and from 200 to 399 down, and index 0 around
    // it.
    for (int y = 0; y < 576; y++)
        for (int x = 0; x < 720; x++)
            picture->GetRow(y)[x] = x >= 300 && x < 400 && y >= 200 && y < 400;
    return picture;
}

TEST(DvdAuthor, SubtitlesAreSeenFromTheirStartToTheirEnd)
{
    SetFormat({});
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder / "VIDEO_TS");
    TitleItem film = MakeFilm({.duration = 3000});
    film.subtitles = new SubtitleTrackSet;
    film.subtitles->tracks.resize(2); // texts can't be shown
    film.subtitles->tracks[0].AddItem({.start = 0, .end = 3000, .text = "Hello"});
    film.subtitles->tracks[1].AddItem({.start = 1000, .end = 2000, .text = "", .image = MakeSubtitlePicture()});
    LMovieManager movie;
    // The first film has no subtitles and lasts 2 seconds, so the picture shown from 1000 to 2000
    // of the second film is due from 3 to 4 seconds of the title.
    movie.GetTitleSet(1).items = {MakeFilm({.duration = 2000}), film};
    LNullTaskProgress progress;
    ASSERT_EQ(DvdAuthor(movie, folder / "VIDEO_TS").Run(progress), LTaskResult::Done);
    EXPECT_EQ(OutputOf(DVD_TABLES " " + folder.Path()), "");

    // The brightness of the box in the middle of each second.
    const std::string box = OutputOf(
        "ffmpeg -v error -palette 0000ff,ffff00,ff00,ff0000,ffff,ff00ff,0,ffffff,0,0,0,0,0,0,0,0 "
        "-i " +
        (folder / "VIDEO_TS/VTS_01_1.VOB") +
        " -filter_complex '[0:v][0:s]overlay,crop=80:80:310:250,scale=2:2,select=eq(mod(n\\,25)\\,12)' -vsync 0 "
        "-pix_fmt yuv420p -f rawvideo -");
    // A picture of 2 x 2 pixels in yuv420p takes 6 bytes: four of brightness, then two of colour.
    // The command keeps frame 12 of every 25, one picture for each second, and crops to an area
    // that lies inside the box. The cast is needed because char may be signed, and 200 would then
    // never be reached.
    std::string seen;
    for (size_t i = 0; i + 6 <= box.size(); i += 6)
        seen += uint8_t(box[i]) > 200 ? 'X' : '.';
    // Five seconds of title, with the box in the fourth.
    EXPECT_EQ(seen, "...X.");
}

TEST(DvdAuthor, FilmsFollowEachOther)
{
    for (const bool is_looped : {false, true}) {
        LSettings::SetString("Settings", "LoopedDVD", is_looped ? "1" : "0");
        Disc disc({});
        // The second film begins at 2 seconds of the title, so its chapters at 0 and 2000 are
        // found at 0:00:02 and 0:00:04. Together with the beginning of the first film that makes
        // three.
        disc.Movie().GetTitleSet(1).items = {MakeFilm({.duration = 2000}), MakeFilm({.chapters = {0, 2000}})};
        disc.Movie().GetTitleSet(2).items = {MakeFilm({.duration = 1000, .has_sound = false})};
        disc.Movie().GetTitleSet(3).items = {MakeFilm({.duration = 500})};
        disc.Make();
        // The loop changes nothing but the way on from the last title; the earlier ones lead to
        // the next title in both cases.
        const std::string end = is_looped ? "title 1 chapter 1" : "stop";
        EXPECT_EQ(disc.Walk(), "first play -> title 1 chapter 1\n"
                               "title 1 chapter 1 at 0:00:00.000 -> title 1 chapter 2\n"
                               "title 1 chapter 2 at 0:00:02.000 -> title 1 chapter 3\n"
                               "title 1 chapter 3 at 0:00:04.000 -> title 2 chapter 1\n"
                               "title 1 ends -> title 2 chapter 1\n"
                               "title 1 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                               "title 2 chapter 1 at 0:00:00.000 -> title 3 chapter 1\n"
                               "title 2 ends -> title 3 chapter 1\n"
                               "title 2 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                               "title 3 chapter 1 at 0:00:00.000 -> " +
                                   end +
                                   "\n"
                                   "title 3 ends -> " +
                                   end +
                                   "\n"
                                   "title 3 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                                   "3 titles, 0 menus, 0 buttons, 0 problems\n");
        EXPECT_EQ(disc.CheckTables(), "");
    }
    // Settings outlive the test, and later discs have to end with a stop again.
    LSettings::DeleteValue("Settings", "LoopedDVD");
}

// A DVD can't hold more than 99 titles. The suite has a name of its own, so a filter can leave it
// out.
TEST(DvdAuthorSlow, ADiscHasUpTo99Films)
{
    Disc disc({});
    for (int title = 1; title <= 99; title++)
        disc.Movie().GetTitleSet(title).items = {MakeFilm({.duration = 200})};
    disc.Make();
    const std::string walk = disc.Walk();
    EXPECT_THAT(walk, testing::HasSubstr("title 98 ends -> title 99 chapter 1\n"));
    EXPECT_THAT(walk, testing::EndsWith("99 titles, 0 menus, 0 buttons, 0 problems\n"));
    EXPECT_EQ(disc.CheckTables(), "");
}

// Sources can't go back, so each pass opens the films anew and finds the same chapters.
TEST(DvdAuthor, FilesCanBeEncodedTwice)
{
    const TemporaryFolder folder;
    // A real file, since the point is that it is opened and decoded again for each pass.
    OutputOf("ffmpeg -v error -f lavfi -i testsrc=s=320x240:r=25:d=3 -f lavfi -i sine=d=3 " + (folder / "film.mkv"));
    TitleItem film;
    film.clip.path = folder / "film.mkv";
    film.clip.duration = 3000;
    film.chapters.Add(0);
    Disc disc({.is_two_pass = true});
    // The same film twice: its chapter at 0 becomes chapter 2 at 3 seconds when the film comes
    // second.
    disc.Movie().GetTitleSet(1).items = {film, film};
    disc.Make();
    EXPECT_THAT(disc.Walk(), testing::HasSubstr("title 1 chapter 2 at 0:00:03.000 -> stop\n"));
    EXPECT_EQ(disc.CheckTables(), "");
}

// A long film goes on in another file. Finished files are only described anew.
TEST(DvdAuthor, ChaptersAreFoundInTheSecondFileOfAFilm)
{
    SetFormat({});
    const TemporaryFolder folder;
    const std::string video_folder = folder / "VIDEO_TS";
    LMovieManager movie;
    movie.GetTitleSet(1).items = {MakeFilm({.duration = 6000, .chapters = {1000, 4000}})};
    LNullTaskProgress progress;
    std::filesystem::create_directory(video_folder);
    ASSERT_EQ(DvdAuthor(movie, video_folder).Run(progress), LTaskResult::Done);

    const std::string first = video_folder + "/VTS_01_1.VOB";
    const std::string second = video_folder + "/VTS_01_2.VOB";
    VobuTable vobus;
    ASSERT_TRUE(ScanVobFiles(video_folder, "VTS_%.2d_%.1d.VOB", 1, vobus));
    // The cut has to lie where a VOBU begins, as each file is scanned for whole ones. Index 4 is
    // the fifth.
    const uint64_t cut = vobus[4].file_offset;
    // tail counts bytes from 1, so cut + 1 starts with the byte at offset cut. The first file is
    // shortened after its rest has been copied; the other way round the rest would be lost.
    OutputOf(LFormat("tail -c +%d %s > %s && truncate -s %d %s", cut + 1, first, second, cut, first));
    DvdAuthor author(movie, video_folder);
    // Without this, Run would encode the film again and replace the two files that were just made.
    author.KeepVobFiles();
    ASSERT_EQ(author.Run(progress), LTaskResult::Done);
    EXPECT_EQ(OutputOf(DVD_TABLES " " + folder.Path()), "");
    // 25, 35 and 65 are the seconds 0, 1 and 4, so the chapter at 4000 is found although the film
    // now lies in two files.
    EXPECT_EQ(OutputOf(DVD_PICTURES " " DVD_WALK " " + folder.Path()),
        "title 1 chapter 1: 25\ntitle 1 chapter 2: 35\ntitle 1 chapter 3: 65\n");

    // Half a film is no disc.
    std::filesystem::remove(second);
    std::filesystem::create_symlink("/sys/kernel/uevent_seqnum", second); // ends before the size that it states
    // The author is the same as before, so a run that succeeded doesn't hide what has happened to
    // the files since.
    EXPECT_EQ(author.Run(progress), LTaskResult::Failed);
    EXPECT_EQ(author.GetResult().message, "The film of title 1 can't be read any more.");
}

// FFmpeg leaves the navigation packs empty, and knows nothing of files. Some VOBUs lie in two of them.
TEST(DvdAuthor, TakesTheFilmsThatFFmpegWrites)
{
    SetFormat({});
    const TemporaryFolder folder;
    const std::string video_folder = folder / "VIDEO_TS";
    std::filesystem::create_directory(video_folder);
    // The huge threshold keeps scene changes from starting additional groups of pictures, so the
    // VOBUs are evenly long: 150 frames give the 10 that are counted below.
    OutputOf("ffmpeg -nostdin -v error -f lavfi -i testsrc2=duration=6:rate=25 -f lavfi -i sine=duration=6 "
             "-target pal-dvd -ac 2 -sc_threshold 1000000000 " +
             (folder / "film.vob"));
    std::string film;
    ASSERT_TRUE(LReadFileBytes(folder / "film.vob", film));
    std::filesystem::remove(folder / "film.vob");

    // A whole number of packs, small enough for these 6 seconds to need more than one file.
    constexpr int64_t kLargestFile = 400 * dvd::kPackSize;
    const std::string first = video_folder + "/VTS_01_1.VOB";
    OutputFileSink sink(first);
    VobuTable vobus;
    VobSplitter splitter(sink, first, {1, "VTS_%.2d_%.1d.VOB"}, {1, 25}, vobus);
    splitter.SetLargestFile(kLargestFile);
    // Pieces of 5000 bytes don't match the packs, so the splitter has to put together packs that
    // arrive in parts.
    for (size_t place = 0; place < film.size(); place += 5000)
        ASSERT_TRUE(splitter.OnOutputWrite(
            reinterpret_cast<const uint8_t*>(&film[place]), std::min<size_t>(5000, film.size() - place)));
    // The splitter goes first, as it may still have something to write to the sink.
    ASSERT_TRUE(splitter.Finish() && sink.Finish());
    EXPECT_EQ(std::filesystem::file_size(first), kLargestFile);

    VobuTable scanned;
    // The table gathered while writing and the one read back from the finished files have to
    // agree, because an author that keeps the files relies on the second way alone.
    ASSERT_TRUE(ScanVobFiles(video_folder, "VTS_%.2d_%.1d.VOB", 1, scanned));
    ASSERT_EQ(vobus.size(), 10u);
    ASSERT_EQ(scanned.size(), vobus.size());
    for (size_t i = 0; i < vobus.size(); i++) {
        // Gathers the fields to compare into one tuple. A field that is missing here isn't
        // compared.
        const auto facts = [](const VobuTableEntry& vobu) {
            return std::tuple(vobu.start_sector, vobu.sector_count, vobu.file_number, vobu.file_offset, vobu.start_time,
                vobu.end_time, vobu.first_decoding_time, vobu.first_audio, vobu.reference_ends);
        };
        EXPECT_EQ(facts(vobus[i]), facts(scanned[i])) << i;
    }

    LMovieManager movie;
    // The pictures of this film are not used, since the files are kept; it lends its length and
    // its chapters to the tables.
    movie.GetTitleSet(1).items = {MakeFilm({.duration = 6000, .chapters = {3000}})};
    DvdAuthor author(movie, video_folder);
    author.KeepVobFiles();
    LNullTaskProgress progress;
    ASSERT_EQ(author.Run(progress), LTaskResult::Done);
    EXPECT_EQ(OutputOf(DVD_TABLES " " + folder.Path()), "");
}

// Otherwise the time that is told to be left would be that of one film.
TEST(DvdAuthor, OneBarServesTheWholeDisc)
{
    const TemporaryFolder folder;
    Disc disc({.is_two_pass = true});
    // Two titles in two passes each, and the menu pages after them: each of these steps could
    // start the bar anew.
    for (const int title : {1, 2})
        disc.Movie().GetTitleSet(title).items = {
            {.clip = {.path = MakeFilm(folder / "film.mp4", 3), .duration = 3000}}};
    disc.Movie().GetDiscTitleSet().pages.resize(2);
    disc.Movie().menu_mode = LMovieManager::MenuMode::Menu;
    RecordingProgress progress;
    ASSERT_EQ(RunAuthoring(progress, disc.Author()), LTaskResult::Done);
    std::vector<int> percents;
    // Whole percents, so that tiny steps back from rounding don't count as a bar that goes back.
    for (const double fraction : progress.Fractions())
        percents.push_back(int(std::lround(fraction * 100)));
    EXPECT_TRUE(std::ranges::is_sorted(percents)) << testing::PrintToString(percents);
    EXPECT_EQ(percents.back(), 100);
}

TEST(DvdAuthor, ACancelledDiscLeavesNothingBehind)
{
    // The texts at which the cancel comes. They cover both titles, the step between them and the
    // menu, so files of different kinds exist already when the work is given up.
    for (const char* phase :
        {"Encoding Title 1", "Updating VOB NAV Packs", "Encoding Title 2", "Encoding Root Title Menus"}) {
        const TemporaryFolder folder;
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::Dvd, folder.Path(), "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = {MakeFilm({})};
        author.movie.GetTitleSet(2).items = {MakeFilm({.duration = 1000})};
        author.movie.menu_mode = LMovieManager::MenuMode::Menu;
        author.movie.GetDiscTitleSet().pages.emplace_back();
        ImpatientProgress progress(phase);
        EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Cancelled) << phase;
        // A cancel has a code of its own, apart from that of a failure.
        EXPECT_EQ(author.result.code, kCanceled);
        EXPECT_TRUE(std::filesystem::is_empty(folder.Path())) << phase;
    }
}

TEST(DvdAuthor, ACancelBetweenThePagesOfAMenuIsNoFailure)
{
    const TemporaryFolder folder;
    const std::vector<MenuPage> pages(1);
    VideoOutputSettings settings;
    settings.format = VideoFormat::Vob;
    EncodeMenuJob job = {pages, {folder.Path(), "VIDEO_TS.VOB", 0}, settings, {}};
    ImpatientProgress progress("Cancel");
    // Announces the text that the progress waits for by hand, so the cancel is in place before
    // EncodeMenu begins.
    progress.SetText("Cancel", 0);
    EXPECT_EQ(EncodeMenu(progress, job), LTaskResult::Cancelled);
    // An empty reason is what tells a cancel from a failure, which would be reported to the user.
    EXPECT_EQ(job.failure_reason, "");
}

TEST(DvdAuthor, FailuresAreExplained)
{
    const auto broken_film = std::make_shared<GreyFilm>(LImageFormat(LPixelFormat::YUV420, 160, 120), 25, 4000);
    // 50 frames at 25 per second: the film breaks off after 2 of its 4 seconds, in the middle of
    // the encoding.
    broken_film->FailAfter(50);
    TitleItem broken;
    broken.clip.sources.video = LVideoSource(broken_film);
    TitleItem missing;
    missing.clip.path = "/nowhere/film.mp4";
    // A title without films fails without a word, a source that breaks off gives its reason in the
    // result, and a file that can't be opened is reported through the progress while the message
    // stays empty.
    const struct {
        std::vector<TitleItem> second_title;
        std::string reason;
        std::vector<std::string> shown;
    } cases[] = {
        {{}, "", {}},
        {{broken}, "The stick is gone.", {}},
        {{missing}, "", {"The file \"/nowhere/film.mp4\" could not be read: No such file or directory."}},
    };
    for (const auto& [second_title, reason, shown] : cases) {
        const TemporaryFolder folder;
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::Dvd, folder.Path(), "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = {MakeFilm({.duration = 400})};
        // The first title is sound and is encoded before, so the empty folder below shows that
        // finished files are removed too.
        author.movie.GetTitleSet(2).items = second_title;
        RecordingProgress progress;
        EXPECT_EQ(RunAuthoring(progress, author), LTaskResult::Failed);
        EXPECT_EQ(author.result.code, kDvdAuthoringFailed);
        EXPECT_EQ(author.result.message, reason);
        EXPECT_EQ(progress.Errors(), shown);
        EXPECT_TRUE(std::filesystem::is_empty(folder.Path()));
    }
}

TEST(DvdAuthor, AFullDiskIsNoDisc)
{
    // Makes the same disc each time and hands out its size as the sum of the files in its tree,
    // which works without looking into the folder.
    const auto make = [](const std::string& folder, uint64_t& byte_count) {
        LMovieAuthor author;
        author.Create(LMovieAuthor::Kind::Dvd, folder, "FILMS", "VideoOutput");
        author.movie.GetTitleSet(1).items = {MakeFilm({.duration = 400})};
        author.movie.menu_mode = LMovieManager::MenuMode::Menu;
        author.movie.GetDiscTitleSet().pages.resize(1);
        LNullTaskProgress progress;
        RunAuthoring(progress, author);
        byte_count = author.disc.GetRoot()->TotalSize();
        return author.result;
    };
    const TemporaryFolder folder;
    uint64_t byte_count = 0;
    // With enough room the disc succeeds, and this run gives the size up to which the volumes
    // below are too small.
    EXPECT_EQ(make(folder.Path(), byte_count).code, kNoErrors);
    constexpr uint64_t kStep = 16384;
    for (uint64_t room = kStep; room < byte_count; room += kStep) { // it ends with the film, the menu, and each table
        OnSmallVolume(room, [&](const std::string& small) {
            const BurnErrorCode result = make(small, byte_count);
            EXPECT_EQ(result.code, kDvdAuthoringFailed);
            // Whichever file is cut short, the message names the cause that the system gave.
            EXPECT_THAT(result.message, testing::HasSubstr("can't be written: No space left on device"));
            EXPECT_TRUE(std::filesystem::is_empty(small));
        });
    }
}
