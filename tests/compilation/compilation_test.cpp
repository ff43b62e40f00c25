#include "authoring/current_template.h"
#include "compilation/adding.h"
#include "compilation/burning.h"
#include "compilation/capacity.h"
#include "compilation/disc_types.h"
#include "compilation/edited_files.h"
#include "compilation/late_files.h"
#include "compilation/project.h"
#include "compilation/renamed_files.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/system/unattended.h"
#include "platform/base/files.h"
#include "simulated_burner/simulated_burner.h"
#include "support/film.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <map>
#include <set>
#include <sys/mount.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <utility>

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAreArray;

// Stands before that of the system, so that a test can have a disk that takes its time.
static std::atomic<bool> g_is_disk_busy = false;
static std::atomic<int> g_waiting_for_disk = 0;

extern "C" int fsync(int file)
{
    g_waiting_for_disk++;
    while (g_is_disk_busy)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    g_waiting_for_disk--;
    return int(syscall(SYS_fsync, file));
}

extern bool g_is_on_stick; // with FAT; in video_burning_test.cpp

namespace {

// Presses "Cancel" once a task has looked so often whether somebody did.
class CancellingScript : public LNobody {
public:
    explicit CancellingScript(int looks) : m_looks(looks) {}

    LTaskResult Watch(const LLongTask& task) override
    {
        struct : LNullTaskProgress {
            bool IsCancelled() override { return --looks_left < 0; }
            int looks_left;
        } progress;
        progress.looks_left = m_looks;
        return task.run(progress);
    }

private:
    int m_looks;
};

std::string MakeFile(const TemporaryFolder& folder, const std::string& name)
{
    const std::filesystem::path path = folder / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path) << "content";
    return path;
}

void MoveToAnotherDisk(const std::string& folder, const std::string& path)
{
    std::filesystem::copy(folder, path, std::filesystem::copy_options::recursive);
    std::filesystem::remove_all(folder);
}

std::vector<std::string> Names(const LFileSystemNode& folder, const std::string& above = {})
{
    std::vector<std::string> names;
    for (const auto& child : folder.GetChildren()) {
        names.push_back(above + child->Name());
        for (const std::string& name : Names(*child, above + child->Name() + "/"))
            names.push_back(name);
    }
    return names;
}

std::set<std::pair<uint64_t, uint32_t>> g_older_files; // than they are; the number of a deleted one is used again

void MakeOlder(const std::string& folder)
{
    std::error_code none;
    std::vector<std::string> paths = {folder};
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder, none))
        paths.push_back(file.path());
    for (const std::string& path : paths) {
        struct statx facts = {};
        if (syscall(SYS_statx, AT_FDCWD, path.c_str(), 0, STATX_INO | STATX_BTIME, &facts) == 0)
            g_older_files.emplace(facts.stx_ino, facts.stx_btime.tv_nsec);
    }
}

// Sits at a window and answers every question alike.
class Person : public LNobody {
public:
    explicit Person(int answer) : m_answer(answer) {}

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        read += question.text;
        return m_answer;
    }

    std::string read;

private:
    int m_answer;
};

// What a window would have shown, had it followed each change.
class Mirror : public CompilationWatcher {
public:
    void ContentReplaced() override { rows.clear(); }
    void DiscChanged() override {}
    void FileAdded(LFileSystemNode& file) override { files.push_back(file.Name()); }
    void FileRemoved(LFileSystemNode& file) override { std::erase(files, file.Name()); }
    void FilesRenamed(const std::vector<LFileSystemNode*>&) override {}
    void RowAdded(size_t row) override { rows.insert(rows.begin() + row, (*compilation)->RowName(row)); }
    void RowRemoved(size_t row) override { rows.erase(rows.begin() + row); }
    void RowChanged(size_t row) override { rows[row] = (*compilation)->RowName(row); }
    void ProjectChanged() override {}

    Compilation* compilation = nullptr;
    std::vector<std::string> files, rows;
};

} // namespace

// This stands before that of the system: nobody can set when a file was made, or when it was touched last.
extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* facts) noexcept
{
    constexpr time_t kOlder = 1000;
    const int result = int(syscall(SYS_statx, folder, path, flags, mask, facts));
    if (g_older_files.contains({facts->stx_ino, facts->stx_btime.tv_nsec})) {
        facts->stx_btime.tv_sec -= kOlder;
        facts->stx_ctime.tv_sec -= kOlder;
        facts->stx_mtime.tv_sec -= kOlder;
    }
    return result;
}

TEST(Compilation, IsAsItWasWhenAChangeOfItsTypeIsCancelledHalfWay)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    compilation.SetLabel("HOLIDAY");
    for (const char* name : {"a.mp4", "b.mp4", "c.mp4"})
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {MakeFilm(folder / name, 1)}}), LTaskResult::Done);
    compilation.RenameRow(1, "The second");

    CancellingScript impatient(3);
    EXPECT_EQ(ChangeDiscType(impatient, compilation, kDataDvd), LTaskResult::Cancelled);
    EXPECT_EQ(compilation->disk_type, kVideoDvd);
    EXPECT_EQ(compilation->files.Label(), "HOLIDAY");
    ASSERT_EQ(compilation->films.size(), 3u);
    EXPECT_EQ(compilation->films[1].name, "The second");
    EXPECT_TRUE(compilation->files.GetRoot()->GetChildren().empty());

    ASSERT_TRUE(SaveProject(script, compilation, folder / "films.ovp"));
    EXPECT_EQ(ChangeDiscType(script, compilation, kDataDvd), LTaskResult::Done);
    EXPECT_THAT(Names(*compilation->files.GetRoot()), ElementsAre("a.mp4", "b.mp4", "c.mp4"));
    EXPECT_EQ(compilation.ProjectPath(), "") << "the next save must not replace the project of the films";
    EXPECT_TRUE(compilation.HasChanged());
}

TEST(Compilation, AsksBeforeItLosesWhatAPersonHasMade)
{
    const TemporaryFolder folder;
    const auto add_film = [&](DiscContent& disc, const char* file, const char* name) {
        VideoTitleEntry film;
        film.path = MakeFile(folder, file);
        film.name = name;
        disc.films.push_back(film);
    };
    const auto add_song = [&](DiscContent& disc, const char* file) {
        const std::string path = MakeFile(folder, file);
        disc.tracks.push_back({.path = path, .name = LGetFileTitle(path), .title = "Song", .artist = {}, .genre = {}});
    };
    const struct {
        DiskType from, to;
        std::function<void(DiscContent&)> make;
        const char* question; // empty: none, because the files are all there is
    } cases[] = {
        {kVideoDvd, kDataDvd,
            [&](DiscContent& disc) {
                add_film(disc, "a.mp4", "The Sea");
                disc.films[0].chapters.Add(60'000);
                disc.menu_template = LMovieManager::MenuMode::NextTitle;
            },
            "The menu, the chapters and the names of the films will be lost.  Are you sure that you want to switch to "
            "Data?"},
        {kVideoDvd, kAudioCd,
            [&](DiscContent& disc) {
                add_film(disc, "a.mp4", "a");
                disc.films[0].chapters.Add(60'000);
            },
            "Files which are not compatible with the Audio format will be removed from the file list.  The chapters "
            "will be lost.  Are you sure that you want to switch to Audio?"},
        {kVideoDvd, kDataDvd,
            [&](DiscContent& disc) {
                add_film(disc, "b.mp4", "b");
                add_film(disc, "a.mp4", "a");
            },
            "The order of the films will be lost."},
        {kVideoDvd, kDataDvd,
            [&](DiscContent& disc) {
                add_film(disc, "a.mp4", "a");
                add_film(disc, "b.mp4", "b");
            },
            ""},
        {kAudioCd, kDataCd,
            [&](DiscContent& disc) {
                add_song(disc, "a.mp3");
                disc.tracks[0].SetTexts("Song", "Zoë", "");
                disc.album_title = "Live";
            },
            "The name of the album and the titles of the songs will be lost."},
        {kAudioCd, kDataCd, [&](DiscContent& disc) { add_song(disc, "a.mp3"); }, ""},
        {kAudioCd, kDataCd,
            [&](DiscContent& disc) {
                add_song(disc, "a.mp3");
                std::filesystem::remove(disc.tracks[0].path); // or its stick is unplugged
            },
            "Do you want to remove these files from the list?"},
        {kVideoDvd, kDataDvd,
            [](DiscContent& disc) { // now another memory card is there
                VideoTitleEntry film;
                film.path = "/bin/sh"; // is older than the program
                film.name = "sh";
                film.size = 1;
                disc.films.push_back(film);
            },
            "another file has taken its place"},
        {kDataDvd, kVideoDvd,
            [&](DiscContent& disc) {
                LFileSystemNode* const folder =
                    disc.files.GetRoot()->AddChild(std::make_unique<LFileSystemNode>("Films", true, 0, 0));
                folder->AddChild(std::make_unique<LFileSystemNode>("/a.mp4", false, 1, 0))->Rename("sea.mp4");
            },
            "The folders and the names of the files will be lost.  Are you sure that you want to switch to Video?"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.question);
        DiscContent disc = CreateEmptyDisc(c.from);
        c.make(disc);
        Compilation compilation;
        compilation.Replace(std::move(disc));
        constexpr int kCancel = 1;
        Person person(kCancel);
        const LTaskResult result = ChangeDiscType(person, compilation, c.to);
        EXPECT_THAT(person.read, HasSubstr(c.question));
        EXPECT_EQ(result, *c.question ? LTaskResult::Cancelled : LTaskResult::Done);
        EXPECT_EQ(compilation->disk_type, *c.question ? c.from : c.to);
    }
}

TEST(Compilation, ChaptersStayWhileTheirFilmIsMadeAnew)
{
    const TemporaryFolder folder;
    const std::string path = MakeFilm(folder / "a.mkv", 20);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {path}}), LTaskResult::Done);
    VideoTitleEntry film = compilation->films[0];
    for (const int64_t time : {5'000, 6'500, 10'000, 15'000}) // the second one would be missed by players
        film.chapters.Add(time);
    compilation.SetFilm(0, film);
    for (const int seconds : {4, 20}) {
        MakeFilm(path, seconds);
        LNullTaskProgress progress;
        EXPECT_EQ(ReopenRow(progress, compilation, 0), LTaskResult::Done);
        EXPECT_EQ(compilation->films[0].duration, seconds * 1000);
        EXPECT_THAT(compilation->films[0].chapters.GetTimes(), ElementsAre(0, 5'000, 10'000, 15'000));
    }
}

// An editor may break off while it saves.
TEST(Compilation, ASongWhoseEndIsMissingNowIsTold)
{
    const TemporaryFolder folder;
    const std::string song = folder / "song.wav";
    OutputOf("sox -n -r 44100 -c 2 " + song + " synth 8 sine");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {song}}), LTaskResult::Done);
    RecordingProgress progress;
    EXPECT_EQ(ReopenRow(progress, compilation, 0), LTaskResult::Done);
    EXPECT_THAT(progress.Errors(), IsEmpty());
    std::filesystem::resize_file(song, std::filesystem::file_size(song) / 4);
    EXPECT_EQ(ReopenRow(progress, compilation, 0), LTaskResult::Done);
    EXPECT_THAT(progress.Errors(), ElementsAre(HasSubstr("isn't complete")));
    Person person(0); // who doesn't see that the song in the list is another one
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {song}}), LTaskResult::Done);
    EXPECT_THAT(person.read, HasSubstr("have changed since"));
}

// Projects tell the frames of chapters. Those of the first two are exactly two seconds apart, which is too close.
TEST(Compilation, ChaptersThatAreJustFarEnoughApartStayInTheirProject)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {MakeFilm(folder / "a.mkv", 20)}}), LTaskResult::Done);
    VideoTitleEntry film = compilation->films[0];
    for (const int64_t time : {2'009, 4'012, 15'000})
        film.chapters.Add(time);
    compilation.SetFilm(0, film);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "films.ovp"));
    Compilation opened;
    EXPECT_EQ(OpenProject(script, opened, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(opened->films[0].chapters.GetTimes(), ElementsAre(0, 2'009, 4'012, 15'000));
    OutputOf("sed -i 's/00:15.00</00:16.00</' " + (folder / "films.ovp"));
    EXPECT_EQ(OpenProject(script, opened, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(opened->films[0].chapters.GetTimes(), ElementsAre(0, 2'009, 4'012, 16'000)) << "edited by hand";
}

// The letter, which seems to be a film, is missing on the disc; what else lies beside films is not, unless it is named.
TEST(Compilation, KnowsHowLongItsFilmsAre)
{
    const TemporaryFolder folder;
    MakeFile(folder, "in/letter.avi");
    MakeFile(folder, "in/film.srt");
    for (const char* name : {"in/photo.jpg", "in/photo.jpeg"})
        MakeFilm(folder / name, 0.04);
    MakeFilm(folder / "in/a.mp4", 61.52);
    MakeFilm(folder / "in/b.mkv", 2);
    MakeFilm(folder / "in/c.ts", 3.52); // doesn't state it
    const auto durations = [](const Compilation& compilation) {
        std::vector<int64_t> durations;
        for (const VideoTitleEntry& film : compilation->films)
            durations.push_back(film.duration);
        return durations;
    };
    const auto are_right = ElementsAre(61520, 2000, 3520);
    const auto names_the_letter =
        ElementsAre("This does not appear to be a valid video file: " + (folder / "in/letter.avi"));

    LNobody script;
    Compilation films;
    films.Replace(CreateEmptyDisc(kVideoDvd));
    ASSERT_EQ(AddFiles(script, films, {.paths = {folder / "in"}}), LTaskResult::Done);
    EXPECT_THAT(durations(films), are_right);
    EXPECT_THAT(std::exchange(script.missing, {}), names_the_letter);

    const std::vector<std::string> named = {folder / "in/film.srt", folder / "in/photo.jpg"};
    AddFiles(script, films, {.paths = named});
    EXPECT_THAT(std::exchange(script.missing, {}), ElementsAre(HasSubstr(named[0]), HasSubstr(named[1])));

    ASSERT_TRUE(SaveProject(script, films, folder / "films.ovp"));
    Compilation opened;
    EXPECT_EQ(OpenProject(script, opened, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(durations(opened), are_right);
    EXPECT_THAT(script.missing, IsEmpty());

    Compilation files;
    files.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, files, {.paths = {folder / "in"}}), LTaskResult::Done);
    EXPECT_EQ(ChangeDiscType(script, files, kVideoBluRay), LTaskResult::Done);
    EXPECT_THAT(durations(files), are_right);
    EXPECT_THAT(script.missing, names_the_letter);
}

// Each film of a DVD is there once, however its files were named and whatever an older project lists.
TEST(Compilation, TakesAFilmThatLiesInSeveralFilesOfADvdOnce)
{
    const TemporaryFolder folder;
    MakeFilm(folder / "long", 4, "-g 5 -f vob");
    const std::string first = folder / "VTS_01_1.VOB", second = folder / "VTS_01_2.VOB", menu = folder / "VTS_01_0.VOB";
    OutputOf("cd " + folder.Path() +
             " && split -n 2 -a 1 --numeric-suffixes=1 --additional-suffix=.VOB long VTS_01_ && mv long " + menu);
    const auto paths = [](const Compilation& compilation) {
        std::vector<std::string> paths;
        for (const VideoTitleEntry& film : compilation->films)
            paths.push_back(film.path);
        return paths;
    };
    using Jobs = std::vector<std::vector<std::string>>;
    for (const Jobs& jobs : {Jobs{{menu, first, second}}, Jobs{{first}, {second}}, Jobs{{folder.Path()}}}) {
        LNobody script;
        Compilation films;
        films.Replace(CreateEmptyDisc(kVideoDvd));
        for (const std::vector<std::string>& job : jobs)
            AddFiles(script, films, {.paths = job});
        EXPECT_THAT(paths(films), ElementsAre(first));
        EXPECT_THAT(script.missing, IsEmpty());
        EXPECT_THAT(script.not_needed, IsEmpty()) << "it is all there";
        ChangeDiscType(script, films, kDataDvd);
        EXPECT_THAT(SourcePaths(films.Content()), ElementsAre(first, second));
    }
    LNobody script;
    Compilation nothing;
    nothing.Replace(CreateEmptyDisc(kVideoDvd));
    AddFiles(script, nothing, {.paths = {menu}});
    EXPECT_THAT(script.not_needed, ElementsAre(HasSubstr(menu + ": left out")));

    const auto open = [&](const std::string& videos) {
        std::ofstream(folder / "films.ovp")
            << "<OrvelleProject type=\"1\"><VideoList>" << videos << "</VideoList></OrvelleProject>";
        LNobody script;
        Compilation films;
        EXPECT_EQ(OpenProject(script, films, folder / "films.ovp"), LTaskResult::Done);
        EXPECT_THAT(script.missing, IsEmpty());
        return paths(films);
    };
    const auto video = [](const std::string& path) { return "<Video file=\"" + path + "\"/>"; };
    EXPECT_THAT(open(video(first) + video(second)), ElementsAre(first));
    EXPECT_THAT(open(video(second)), ElementsAre(second)) << "somebody wanted the second part alone";
}

TEST(Compilation, KnowsWhatItsSongsAreCalled)
{
    const TemporaryFolder folder;
    const std::string sound = "ffmpeg -nostdin -v error -f lavfi -i sine=d=1 ";
    const std::string tags = "-metadata title='Größe ' -metadata artist=Zoë -metadata genre=Polka ";
    const std::vector<std::string> songs = {folder / "01.mp3", folder / "02.opus", folder / "03.wav"};
    OutputOf(sound + tags + songs[0]);
    OutputOf(sound + tags + songs[1]);
    OutputOf(sound + songs[2]);

    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = songs}), LTaskResult::Done);
    std::vector<std::string> found;
    for (const LAudioCDTrack& track : compilation->tracks)
        found.push_back(track.name + ": " + track.title + ", " + track.artist + ", " + track.genre);
    EXPECT_THAT(found, ElementsAre("01: Größe, Zoë, Polka", "02: Größe, Zoë, Polka", "03: 03, , "));
}

TEST(Compilation, TakesCorrectedTagsWhenItsProjectIsOpened)
{
    const TemporaryFolder folder;
    const std::string make = "ffmpeg -y -nostdin -v error -f lavfi -i sine=d=1 -metadata title=";
    const std::vector<std::string> songs = {folder / "1.mp3", folder / "2.mp3"};
    for (const std::string& song : songs)
        OutputOf(make + "Tipo " + song);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = songs}), LTaskResult::Done);
    LAudioCDTrack track = compilation->tracks[1];
    track.SetTexts("Our Song", "We", "");
    compilation.SetTrack(1, track);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    for (const std::string& song : songs)
        OutputOf(make + "Typo " + song);
    OpenProject(script, compilation, folder / "x.ovp");
    EXPECT_EQ(compilation->tracks[0].title, "Typo");
    EXPECT_EQ(compilation->tracks[1].title, "Our Song") << "somebody has typed it";
}

TEST(Compilation, IsTheSameAfterItWasSavedAndOpened)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation saved;
    saved.Replace(CreateEmptyDisc(kDataHdDvd));
    saved.SetLabel("PHOTOS");
    MakeFile(folder, "in/a/first");
    MakeFile(folder, "in/b");
    ASSERT_EQ(AddFiles(script, saved, {.paths = {folder / "in"}}), LTaskResult::Done);
    EXPECT_TRUE(saved.HasChanged());
    ASSERT_TRUE(SaveProject(script, saved, folder / "photos.ovp"));
    EXPECT_FALSE(saved.HasChanged());

    Compilation opened;
    for (int looks = 0;; looks++) {
        CancellingScript hasty(looks);
        if (OpenProject(hasty, opened, folder / "photos.ovp") == LTaskResult::Done)
            break;
        EXPECT_EQ(opened.ProjectPath(), "") << "half of it must not replace the whole one";
    }
    EXPECT_EQ(opened->disk_type, kDataHdDvd);
    EXPECT_EQ(opened->files.Label(), "PHOTOS");
    EXPECT_THAT(Names(*opened->files.GetRoot()), ElementsAre("in", "in/a", "in/a/first", "in/b"));
    EXPECT_EQ(opened.ProjectPath(), folder / "photos.ovp");

    std::filesystem::remove(folder / "in/b");
    EXPECT_EQ(OpenProject(script, opened, folder / "photos.ovp"), LTaskResult::Done);
    EXPECT_THAT(script.missing, ElementsAre(testing::AllOf(HasSubstr("1 of 2 files"), HasSubstr(folder / "in/b"))));
    EXPECT_EQ(opened.ProjectPath(), "") << "the next save must not replace the whole one";

    Person person(0);
    EXPECT_EQ(OpenProject(person, opened, folder / "photos.ovp"), LTaskResult::Done);
    EXPECT_THAT(person.read, testing::AllOf(HasSubstr("found 1 of 2 files"), HasSubstr("\n" + (folder / "in/b"))));

    MakeFile(folder, "in/b");
    std::filesystem::resize_file(folder / "photos.ovp", std::filesystem::file_size(folder / "photos.ovp") - 20);
    EXPECT_EQ(OpenProject(script, opened, folder / "photos.ovp"), LTaskResult::Done);
    EXPECT_EQ(opened.ProjectPath(), "") << "what was behind the damage may still be saved";
}

TEST(Compilation, AFolderMissesWhatCameLaterOnADiscWithCreationDates)
{
    const TemporaryFolder folder;
    MakeFile(folder, "photos/a.jpg");
    LSettings::SetString("Settings", "FileModifiedDate", "0");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    Person person(1);
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "photos"}}), LTaskResult::Done);
    EXPECT_TRUE(AcceptsFoldersAsListed(person, compilation)) << person.read;
    MakeFile(folder, "photos/b.jpg");
    OutputOf("touch -d '9 seconds' " + (folder / "photos"));
    EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
    EXPECT_THAT(person.read, HasSubstr("/photos/b.jpg"));
    LSettings::SetString("Settings", "FileModifiedDate", "1");
}

TEST(Compilation, AFolderOfAnOlderProjectMissesWhatCameLaterToo)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "old.ovp") << "<OrvelleProject type='7'><Folder>photos<Folder>rome<File>"
                                      << MakeFile(folder, "photos/rome/a.jpg")
                                      << "</File></Folder></Folder></OrvelleProject>";
    Compilation compilation;
    Person person(1);
    ASSERT_EQ(OpenProject(person, compilation, folder / "old.ovp"), LTaskResult::Done);
    EXPECT_TRUE(AcceptsFoldersAsListed(person, compilation)) << person.read;
    const std::string later = MakeFile(folder, "photos/b.jpg");
    EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
    EXPECT_THAT(person.read, HasSubstr(later));

    Person agrees(0);
    EXPECT_TRUE(AcceptsFoldersAsListed(agrees, compilation));
    std::filesystem::last_write_time(later, std::filesystem::file_time_type::clock::now() + std::chrono::minutes(7));
    EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation)) << "it has changed since";
}

TEST(Compilation, FoldersKeepTheirNamesAndTimes)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation saved;
    saved.Replace(CreateEmptyDisc(kDataDvd));
    constexpr LDateTime kTime = 1'000'000'000;
    for (const char* name : {"lines\n", "  "})
        saved.AddFile(*saved->files.GetRoot(), std::make_unique<LFileSystemNode>(name, true, 0, kTime));
    saved.RenameFile(
        *saved.AddFile(*saved->files.GetRoot(), std::make_unique<LFileSystemNode>("/100CANON", true, 0, kTime)),
        "holiday");
    ASSERT_TRUE(SaveProject(script, saved, folder / "folders.ovp"));
    Compilation opened;
    EXPECT_EQ(OpenProject(script, opened, folder / "folders.ovp"), LTaskResult::Done);
    EXPECT_EQ(Names(*opened->files.GetRoot()), Names(*saved->files.GetRoot()));
    for (const auto& opened_folder : opened->files.GetRoot()->GetChildren())
        EXPECT_EQ(opened_folder->Time(), kTime);
}

TEST(Compilation, AFolderIsNotBurnedUnaskedWithoutWhatCameLater)
{
    struct Case {
        const char* name;
        const char* meanwhile;        // in the folder
        const char* asks_for;         // null: nobody is asked
        bool is_opened_again = false; // from a project
        bool is_memory_card = false;
    };
    for (const Case& c : {
             Case{"nothing", "true", nullptr},
             {"nothing on a memory card", "true", nullptr, true, true},
             {"taken by a camera, which leaves the folder's time",
                 "touch -r day1 ../x; touch day1/b.jpg; touch -r ../x day1", "/holiday/day1/b.jpg", true, true},
             {"copied there by a program that keeps the folder's time",
                 "touch -r day1 ../x; touch day1/b.jpg; touch -r ../x day1", "/holiday/day1/b.jpg"},
             {"of no disc", "mkfifo day1/pipe; ln -s .. day1/up; ln -s / root", nullptr, true},
             {"seen by Windows", "mkdir 'System Volume Information'; touch day1/Thumbs.db", nullptr, true, true},
             {"new in a hidden folder, as the history of a work", "touch .git/2", "/holiday/.git/2", true},
             {"recorded by a camcorder", "touch AVCHD/BDMV/2.mts", "/holiday/AVCHD/BDMV/2.mts"},
             {"saved again after the project was", "echo more >new; mv new day1/a.jpg", nullptr, true},
             {"moved there after the project was saved", "mv ../old.jpg .", "/holiday/old.jpg", true},
             {"still copied", "touch day1/z.jpg; touch -d 2020-01-01 day1", "/holiday/day1/z.jpg"},
             {"moved there", "mv ../old.jpg .", "/holiday/old.jpg"},
             {"moved there on a stick with FAT, which notes no time then", "ln -s /bin/sh .", "/holiday/sh"},
             {"another folder", "mkdir day2; touch day2/a.jpg", "/holiday/day2"},
             {"another photo with the name of one that was taken off the list",
                 "touch -d '2020-01-01 00:07:07' 'day1/not wanted.jpg'", "/holiday/day1/not wanted.jpg", true},
             {"saved again", "echo more >new; mv new day1/a.jpg", nullptr},
             {"open in an office program", "touch .~lock.a.odt# a.odt~", nullptr},
             {"the project", "mv ../disc.ovp .", nullptr},
             {"an image, in a folder made for it", "mkdir images; touch images/disc.iso", nullptr},
             {"more beside the image", "mkdir images; touch images/disc.iso images/a.jpg", "/holiday/images"},
         }) {
        SCOPED_TRACE(c.name);
        g_is_on_stick = c.is_memory_card;
        const TemporaryFolder folder;
        MakeFile(folder, "holiday/day1/a.jpg");
        MakeFile(folder, "holiday/day1/not wanted.jpg");
        MakeFile(folder, "holiday/day1/blurred.jpg");
        MakeFile(folder, "holiday/AVCHD/BDMV/1.mts");
        MakeFile(folder, "holiday/.git/1");
        MakeFile(folder, "old.jpg");
        MakeFile(folder, "disc.ovp");
        OutputOf("cd " + folder.Path() +
                 " && ln -s nowhere holiday/day1/link; ln -s /proc/version holiday/left-out; touch -d '-9 seconds' "
                 "holiday holiday/*/ holiday/*/*/");
        Person person(1);
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "holiday"}}), LTaskResult::Done);
        compilation.SetProject(ProjectFile(folder / "holiday/disc.ovp"));
        compilation.NoteNotMissed(folder / "holiday/images/disc.iso");
        LFileSystemNode* const day = compilation->files.GetRoot()->FindChild("holiday")->FindChild("day1");
        compilation.RemoveFile(*day->FindChild("not wanted.jpg"));
        LFileSystemNode& bad =
            *compilation.AddFile(*compilation->files.GetRoot(), std::make_unique<LFileSystemNode>("Bad", true, 0, 0));
        compilation.MoveFile(*day->FindChild("blurred.jpg"), bad);
        compilation.RemoveFile(bad);
        if (c.is_opened_again) {
            ASSERT_TRUE(SaveProject(person, compilation, folder / "holiday.ovp"));
            ASSERT_EQ(OpenProject(person, compilation, folder / "holiday.ovp"), LTaskResult::Done);
        }

        OutputOf("cd " + (folder / "holiday") + " && " + c.meanwhile);
        EXPECT_EQ(AcceptsFoldersAsListed(person, compilation), !c.asks_for);
        EXPECT_THAT(person.read, HasSubstr(c.asks_for ? c.asks_for : ""));
        LNobody script;
        testing::internal::CaptureStderr();
        EXPECT_TRUE(AcceptsFoldersAsListed(script, compilation));
        const std::string told = testing::internal::GetCapturedStderr();
        EXPECT_EQ(told.empty(), !c.asks_for);
        EXPECT_THAT(told, HasSubstr(c.asks_for ? c.asks_for : ""));
        Person agrees(0);
        EXPECT_TRUE(AcceptsFoldersAsListed(agrees, compilation));
        EXPECT_TRUE(AcceptsFoldersAsListed(person, compilation)); // is not asked again
        // The answer was for this disc, not for those of the next weeks.
        ASSERT_TRUE(SaveProject(agrees, compilation, folder / "later.ovp"));
        ASSERT_EQ(OpenProject(agrees, compilation, folder / "later.ovp"), LTaskResult::Done);
        EXPECT_EQ(AcceptsFoldersAsListed(person, compilation), !c.asks_for);
    }
    g_is_on_stick = false;
}

// As mail that somebody sorts: it has left a folder before that was read, and come into another one after that.
TEST(Compilation, AScriptNamesWhatWasMovedWhileItsFolderWasRead)
{
    const TemporaryFolder folder;
    const std::string moved = folder / "mail/read/2";
    MakeFile(folder, "mail/read/1");
    MakeFile(folder, "unread");
    sleep(1); // the list tells seconds
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "mail"}}), LTaskResult::Done);
    std::filesystem::rename(folder / "unread", moved);
    MakeFile(folder, "mail/read/3"); // is for the next disc
    EXPECT_TRUE(AcceptsFoldersAsListed(script, compilation));
    EXPECT_THAT(script.not_needed, ElementsAre(moved + ": it was moved while its folder was read."));

    script.not_needed.clear();
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    EXPECT_TRUE(AcceptsFoldersAsListed(script, compilation));
    EXPECT_THAT(script.not_needed, IsEmpty()) << "a project lists what it lists, for years";
}

// An audio CD has no room for them, but it may only be a step on the way to an MP3 disc.
TEST(Compilation, NoSongOfADataDiscIsLostWhenItBecomesMusic)
{
    constexpr size_t kSongs = 101;
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + " && mkdir book && sox -n -r 8000 1.wav synth 1 sine && for i in $(seq " +
             std::to_string(kSongs) + "); do cp 1.wav book/$i.wav; done");
    Person person(0);
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataCd));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "book"}}), LTaskResult::Done);
    ASSERT_EQ(ChangeDiscType(person, compilation, kAudioCd), LTaskResult::Done);
    EXPECT_EQ(compilation->tracks.size(), kSongs);
    ASSERT_TRUE(SaveProject(person, compilation, folder / "book.ovp"));
    ASSERT_EQ(OpenProject(person, compilation, folder / "book.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->tracks.size(), kSongs);
}

TEST(Compilation, ADataDiscMissesThePhotosThatLieBesideSongs)
{
    const TemporaryFolder folder;
    const std::string photo = MakeFile(folder, "holiday/photos/a.jpg");
    MakeFile(folder, "holiday/.Trash-1000/files/old.jpg");
    OutputOf("ffmpeg -nostdin -v error -f lavfi -i sine=d=1 " + (folder / "holiday/song.wav"));
    Person person(0);
    for (const DiskType disk_type : {kAudioCd, kVideoDvd}) {
        SCOPED_TRACE(disk_type);
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(disk_type));
        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "holiday"}}), LTaskResult::Done);
        Person declines(1);
        EXPECT_TRUE(AcceptsFoldersAsListed(declines, compilation)) << "a disc of songs has no photos";
        ASSERT_TRUE(SaveProject(person, compilation, folder / "trip.ovp"));
        ASSERT_EQ(OpenProject(person, compilation, folder / "trip.ovp"), LTaskResult::Done);
        ASSERT_EQ(ChangeDiscType(person, compilation, kDataCd), LTaskResult::Done);
        EXPECT_FALSE(AcceptsFoldersAsListed(declines, compilation));
        EXPECT_THAT(declines.read, AllOf(HasSubstr(photo), Not(HasSubstr("old.jpg"))));
        ASSERT_TRUE(SaveProject(person, compilation, folder / "trip.ovp"));
        ASSERT_EQ(OpenProject(person, compilation, folder / "trip.ovp"), LTaskResult::Done);
        EXPECT_FALSE(AcceptsFoldersAsListed(declines, compilation));

        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "holiday"}}), LTaskResult::Done);
        EXPECT_TRUE(AcceptsFoldersAsListed(declines, compilation));
        compilation.RemoveFile(*compilation->files.GetRoot()->FindChild("holiday"));
        EXPECT_TRUE(AcceptsFoldersAsListed(declines, compilation)) << "it was taken off the list";

        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "holiday"}}), LTaskResult::Done);
        ASSERT_EQ(ChangeDiscType(person, compilation, disk_type), LTaskResult::Done);
        ASSERT_EQ(ChangeDiscType(person, compilation, kDataCd), LTaskResult::Done);
        Person misses(1);
        EXPECT_EQ(AcceptsFoldersAsListed(misses, compilation), compilation->IsEmpty());
        EXPECT_THAT(misses.read, HasSubstr(compilation->IsEmpty() ? "" : photo));
    }

    Compilation emptied;
    emptied.Replace(CreateEmptyDisc(kAudioCd));
    ASSERT_EQ(AddFiles(person, emptied, {.paths = {folder / "holiday"}}), LTaskResult::Done);
    emptied.RemoveRow(0);
    ASSERT_EQ(ChangeDiscType(person, emptied, kDataCd), LTaskResult::Done);
    Person asked(1);
    EXPECT_TRUE(AcceptsFoldersAsListed(asked, emptied)) << asked.read;
}

TEST(Compilation, TellsWhenTheNextCardsPhotosTakeThePlaceOfTheFirst)
{
    const TemporaryFolder folder;
    const std::string photo = MakeFile(folder, "import/IMG_1.jpg");
    const std::string other = MakeFile(folder, "import/IMG_2.jpg");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    Person person(0);
    for (int i = 0; i < 2; i++)
        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "import"}}), LTaskResult::Done);
    EXPECT_EQ(person.read, "");
    std::ofstream(photo) << "a photo of another card";
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "import"}}), LTaskResult::Done);
    EXPECT_THAT(person.read, AllOf(HasSubstr("have changed since:\n\n" + photo), Not(HasSubstr(other))));
    // Cameras that don't compress their photos make all of one size.
    std::filesystem::last_write_time(other, std::filesystem::file_time_type::clock::now() - std::chrono::minutes(7));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "import"}}), LTaskResult::Done);
    EXPECT_THAT(person.read, HasSubstr(other));

    // Who comes back next week believes the first photos to be in the project.
    ASSERT_TRUE(SaveProject(person, compilation, folder / "cards.ovp"));
    std::ofstream(other) << "another photo of the next card";
    ASSERT_EQ(OpenProject(person, compilation, folder / "cards.ovp"), LTaskResult::Done);
    person.read.clear();
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "import"}}), LTaskResult::Done);
    EXPECT_THAT(person.read, AllOf(HasSubstr("have changed since:"), HasSubstr(other)));
    ASSERT_TRUE(SaveProject(person, compilation, folder / "cards.ovp"));
    ASSERT_EQ(OpenProject(person, compilation, folder / "cards.ovp"), LTaskResult::Done);
    person.read.clear();
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "import"}}), LTaskResult::Done);
    EXPECT_THAT(person.read, AllOf(HasSubstr("have changed since:"), HasSubstr(other)));
    std::ofstream(photo) << "once more";
    LNobody opened_with_the_file_manager;
    ASSERT_EQ(AddFiles(opened_with_the_file_manager, compilation, {.paths = {photo}}), LTaskResult::Done);
    EXPECT_THAT(opened_with_the_file_manager.not_needed, ElementsAre(HasSubstr(photo)));
}

TEST(Compilation, EachFileThatCameLaterIsNamedOnceAndInOrder)
{
    const TemporaryFolder folder;
    MakeFile(folder, "photos/a.jpg");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    Person person(1);
    for (int i = 0; i < 2; i++)
        ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "photos"}}), LTaskResult::Done);
    std::string list;
    for (const char* name : {"1", "2", "3", "4", "5", "6", "7", "8"})
        list += "\n" + MakeFile(folder, std::string("photos/") + name);
    EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
    EXPECT_THAT(person.read, HasSubstr("\n" + list + "\n\n"));
}

TEST(Compilation, KnowsTheFilesThatWereAwayWhenItWasSaved)
{
    const TemporaryFolder folder;
    const std::string stick = folder / "stick", unplugged = folder / "unplugged";
    const std::string letter = MakeFile(folder, "stick/letter.txt");
    MakeOlder(stick);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {letter}}), LTaskResult::Done);
    std::filesystem::rename(stick, unplugged);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    std::filesystem::rename(unplugged, stick);
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
    std::filesystem::rename(stick, unplugged);
    MakeFile(folder, "stick/letter.txt");
    std::ofstream(letter) << "of the next stick";
    EXPECT_EQ(Burn(script, compilation, order).code, kFileUnreadable);
}

TEST(Compilation, AFolderMissesWhatWasAwayWhenItsProjectWasOpened)
{
    const TemporaryFolder folder;
    const std::string photo = MakeFile(folder, "disk/photos/a.jpg");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    Person person(1);
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "disk/photos"}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(person, compilation, folder / "photos.ovp"));
    std::filesystem::rename(folder / "disk", folder / "unplugged");
    ASSERT_EQ(OpenProject(person, compilation, folder / "photos.ovp"), LTaskResult::Done);
    std::filesystem::rename(folder / "unplugged", folder / "disk");
    Person asked(1);
    EXPECT_FALSE(AcceptsFoldersAsListed(asked, compilation));
    EXPECT_THAT(asked.read, HasSubstr(photo));
}

TEST(Compilation, ADataDiscMissesTheSongsThatAMusicDiscDidNotGet)
{
    constexpr int kContinue = 0, kCancel = 1;
    for (const auto& [disk_type, damage, answer] :
        {std::tuple(kMp3Cd, 200'000, kContinue), {kMp3Cd, 200'000, kCancel}, {kMp3Cd, 0, kCancel},
            {kAudioCd, 0, kContinue}, {kAudioCd, 0, kCancel}}) { // in the sound, or where it tells what it is
        SCOPED_TRACE(testing::Message() << disk_type << " " << answer);
        const TemporaryFolder folder;
        const std::string first = folder / "1.flac", damaged = folder / "2.flac", last = folder / "3.flac";
        for (const std::string& song : {first, damaged, last})
            OutputOf("sox -n -r 44100 -c 2 " + song + " synth 5 pinknoise");
        std::fstream(damaged).seekp(damage).write("damage", 6);
        Person person(answer);
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(disk_type));
        AddFiles(person, compilation, {.paths = {first, damaged, last}});
        const bool tells_end =
            !person.missing.empty() && person.missing.front().starts_with(damaged + ": canceled here");
        EXPECT_EQ(tells_end, answer == kCancel);
        ASSERT_EQ(compilation->tracks.size(), answer == kContinue ? 2u : 1u);
        if (answer == kContinue)
            compilation.RemoveRow(0); // nobody misses what was taken off the list
        Person agrees(0), declines(1);
        ASSERT_EQ(ChangeDiscType(agrees, compilation, kDataCd), LTaskResult::Done);
        EXPECT_FALSE(AcceptsFoldersAsListed(declines, compilation));
        EXPECT_THAT(declines.read, AllOf(Not(HasSubstr(first)), HasSubstr(damaged)));
        EXPECT_EQ(declines.read.find(last) == std::string::npos, answer == kContinue);
    }
}

TEST(Compilation, AFolderDoesNotMissTheImageThatWasMadeOfIt)
{
    const TemporaryFolder folder;
    MakeFile(folder, "photos/a.jpg");
    OutputOf("touch -d '-9 seconds' " + (folder / "photos"));
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    LNobody script;
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "photos"}}), LTaskResult::Done);
    BurnOrder order{.settings = {}, .image_path = folder / "photos/disc.iso"};
    EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
    Person person(1);
    EXPECT_TRUE(AcceptsFoldersAsListed(person, compilation)) << person.read;
}

TEST(Compilation, IsBurnedWhenItsFilesWereMadeSmallerForTheDisc)
{
    const TemporaryFolder folder;
    MakeFile(folder, "film.mkv");
    for (const auto& [size_now, result] : {std::pair(5'000'000'000, kDoesNotFit), {1'000'000, kNoErrors}}) {
        SCOPED_TRACE(size_now);
        std::filesystem::resize_file(folder / "film.mkv", size_now);
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvdUdf));
        compilation.AddFile(*compilation->files.GetRoot(),
            std::make_unique<LFileSystemNode>(folder / "film.mkv", false, 5'000'000'000, time(nullptr)));
        LNobody script;
        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        EXPECT_EQ(Burn(script, compilation, order).code, result);
    }
}

TEST(Compilation, IsCountedLikeTheDiscThatItDoesNotFitOn)
{
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvdUdf));
    compilation.AddFile(
        *compilation->files.GetRoot(), std::make_unique<LFileSystemNode>("film.mkv", false, 4'900'000'000, 0));
    const CapacityText text = DescribeCapacity(compilation.Content(), {}, kImageFileDrive, {});
    EXPECT_GT(text.ratio, 1);
    EXPECT_EQ(text.free.value, "4.7GB");
    EXPECT_EQ(text.used, "4.9GB");
}

TEST(Compilation, HasItsFilesWithTheDatesThatTheyHaveAtTheBurn)
{
    const TemporaryFolder folder;
    MakeFile(folder, "letter.txt");
    OutputOf("touch -d '2001-06-05 12:00' " + (folder / "letter.txt"));
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "letter.txt"}}), LTaskResult::Done);
    const auto date_on_disc = [&] {
        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
        return OutputOf("7z l " + (folder / "disc.iso") + " | awk '/letter.txt/ {print $1}'");
    };
    OutputOf("cd " + folder.Path() + " && echo 'Dear all,' >>letter.txt && touch -d '2011-06-05 12:00' letter.txt");
    EXPECT_EQ(date_on_disc(), "2011-06-05\n");
    LSettings::SetString("Settings", "FileModifiedDate", "0");
    EXPECT_EQ(date_on_disc(), OutputOf("date +%F"));
    LSettings::SetString("Settings", "FileModifiedDate", "1");
}

TEST(Compilation, AsksForRoomForItsFilesAsTheyAreAtTheBurn)
{
    const TemporaryFolder folder;
    MakeFile(folder, "film.mkv");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvdUdf));
    compilation.AddFile(*compilation->files.GetRoot(),
        std::make_unique<LFileSystemNode>(folder / "film.mkv", false, 5'000'000'000, time(nullptr)));
    Person person(0);
    uint64_t asked = 0;
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso", .choose = [&asked](BurnOrder&, uint64_t bytes) {
                        asked = bytes;
                        return false;
                    }};
    EXPECT_EQ(Burn(person, compilation, order).code, kCanceled);
    EXPECT_GT(asked, 0);
    EXPECT_LT(asked, 1'000'000);
}

TEST(Compilation, AFolderOfAPhoneMissesWhatCameLaterThoughItsTimeStays)
{
    OnShare({{"new.jpg", {.content = "photo"}}}, [](const std::string& camera) {
        constexpr LDateTime kTime = 1'000'000'000; // of all that lies there
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        compilation.AddFile(*compilation->files.GetRoot(), std::make_unique<LFileSystemNode>(camera, true, 0, kTime));
        Person person(1);
        EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
        EXPECT_THAT(person.read, HasSubstr("new.jpg"));
    });
}

TEST(Compilation, AFolderMissesAnotherOneWhoseFilesCannotBeListed)
{
    OnShare({{"new.jpg", {.ends_list = true}}}, [](const std::string& camera) {
        const TemporaryFolder holiday;
        std::filesystem::create_directory_symlink(camera, holiday / "camera");
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        compilation.AddFile(
            *compilation->files.GetRoot(), std::make_unique<LFileSystemNode>(holiday.Path(), true, 0, time(nullptr)));
        Person person(1);
        EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
        EXPECT_THAT(person.read, HasSubstr(holiday / "camera"));
    });
}

// A link stands in for a memory stick, where both names lead to the same file.
TEST(Compilation, AFolderDoesNotMissWhatWasRenamedInSmallLetters)
{
    const TemporaryFolder folder;
    for (const char* name : {"photos/IMG_1.JPG", "photos/IMG_2.JPG", "photos/ÜBUNG.DOC"})
        MakeFile(folder, name);
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    Person person(1);
    AddFiles(person, compilation, {.paths = {folder / "photos"}});
    std::filesystem::create_hard_link(folder / "photos/IMG_1.JPG", folder / "photos/img_1.jpg");
    std::filesystem::create_hard_link(folder / "photos/ÜBUNG.DOC", folder / "photos/übung.doc");
    EXPECT_TRUE(AcceptsFoldersAsListed(person, compilation)) << person.read;
    MakeFile(folder, "photos/img_2.jpg");
    EXPECT_FALSE(AcceptsFoldersAsListed(person, compilation));
    EXPECT_THAT(person.read, AllOf(HasSubstr("img_2.jpg"), Not(HasSubstr("img_1.jpg"))));
}

TEST(Compilation, AFolderMissesWhatWasCancelledButNotWhatWasIgnored)
{
    constexpr int kCancel = 1, kIgnoreFile = 2;
    const TemporaryFolder folder;
    for (const char* name : {"films/a.nextcloud", "films/large", "films/z"})
        MakeFile(folder, name);
    std::filesystem::resize_file(folder / "films/a.nextcloud", 1); // the cloud has the rest
    std::filesystem::resize_file(folder / "films/large", 5'000'000'000);
    OutputOf("touch -d '-9 seconds' " + (folder / "films"));
    for (const auto& [answer, missed] : {std::pair(kCancel, "films/z"), {kIgnoreFile, ""}}) {
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        Person person(answer);
        AddFiles(person, compilation, {.paths = {folder / "films"}});
        EXPECT_EQ(person.missing.front().ends_with("what follows it was added."), answer == kCancel)
            << "a long list isn't shown to its end";
        g_is_on_stick = answer == kIgnoreFile; // all folders are looked at there
        Person asked(kCancel);
        EXPECT_EQ(AcceptsFoldersAsListed(asked, compilation), answer == kIgnoreFile) << asked.read;
        EXPECT_THAT(asked.read, HasSubstr(missed));
        // Until next week the cloud may have sent it.
        ASSERT_TRUE(SaveProject(asked, compilation, folder / "films.ovp"));
        ASSERT_EQ(OpenProject(asked, compilation, folder / "films.ovp"), LTaskResult::Done);
        EXPECT_FALSE(AcceptsFoldersAsListed(asked, compilation));
        EXPECT_THAT(asked.read, HasSubstr("films/a.nextcloud"));
    }
    g_is_on_stick = false;
}

TEST(Compilation, AFolderDoesNotGoIntoItself)
{
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    LFileSystemNode& root = *compilation->files.GetRoot();
    const auto add = [&](LFileSystemNode& folder, const char* name, bool is_folder) {
        return compilation.AddFile(folder, std::make_unique<LFileSystemNode>(name, is_folder, 1, 1));
    };
    LFileSystemNode* const outer = add(root, "outer", true);
    LFileSystemNode* const middle = add(*outer, "middle", true);
    LFileSystemNode* const inner = add(*middle, "inner", true);
    LFileSystemNode* const file = add(root, "file", false);
    for (LFileSystemNode* const target : {outer, middle, inner, file})
        EXPECT_EQ(compilation.MoveFile(*outer, *target), nullptr) << target->Name();
    EXPECT_EQ(compilation.MoveFile(root, *inner), nullptr);
    EXPECT_THAT(Names(root), ElementsAre("file", "outer", "outer/middle", "outer/middle/inner"));

    EXPECT_EQ(compilation.MoveFile(*inner, *outer), inner);
    EXPECT_THAT(Names(root), ElementsAre("file", "outer", "outer/inner", "outer/middle"));
}

TEST(Compilation, TakesWhatWasChosenForItAlong)
{
    const TemporaryFolder folder;
    const std::string project = folder / "disc.ovp";
    LNobody script;
    constexpr const char* kFilms = VideoOutputSettings::kSection;
    const struct {
        DiskType disk_type;
        const char *section, *key, *chosen, *otherwise;
    } cases[] = {{kAudioCd, "CDRecorder", "CDText", "0", "1"}, {kAudioCd, "CDRecorder", "AudioPause", "0", "2"},
        {kMp3Dvd, "Settings", "NormalizeLevel", "90", "0"}, {kMp3Cd, "MP3Encoder", "CBRBitRate", "64", "224"},
        {kVideoDvd, kFilms, "VOB_PAL", "1", "0"}, {kVideoDvd, kFilms, "VOB_Quality", "1", "0"},
        {kVideoDvd, "Settings", "LoopedDVD", "1", "0"}, {kVideoBluRay, kFilms, "M2TS_WideScreen", "0", "1"},
        {kVideoBluRay, kFilms, "M2TS_FrameRate", "3", "5"}};
    for (const auto& [disk_type, section, key, chosen, otherwise] : cases) {
        SCOPED_TRACE(key);
        LSettings::SetString(section, key, otherwise);
        Compilation disc;
        disc.Replace(CreateEmptyDisc(disk_type));
        ASSERT_TRUE(SaveProject(script, disc, project));
        EXPECT_FALSE(disc.HasChanged());
        LSettings::SetString(section, key, chosen);
        EXPECT_TRUE(disc.HasChanged()) << "whoever closes the window is asked";
        ASSERT_TRUE(SaveProject(script, disc, project));

        LSettings::SetString(section, key, otherwise); // for another disc
        Compilation opened;
        EXPECT_EQ(OpenProject(script, opened, project), LTaskResult::Done);
        EXPECT_EQ(LSettings::GetString(section, key), chosen);
        EXPECT_FALSE(opened.HasChanged());
        LSettings::UseForDisc({});
        EXPECT_EQ(LSettings::GetString(section, key), otherwise);
        LSettings::DeleteValue(section, key);
    }
}

TEST(Compilation, KnowsWhetherSomebodyElseHasSavedItsProject)
{
    const TemporaryFolder folder;
    const std::string project = folder / "songs.ovp";
    struct : LNobody {
        LTaskResult Watch(const LLongTask& task) override
        {
            std::ofstream(project) << "<OrvelleProject/>";
            return LNobody::Watch(task);
        }
        std::string project;
    } while_somebody_saves;
    while_somebody_saves.project = project;
    LNobody script;
    Compilation compilation;
    ASSERT_TRUE(SaveProject(script, compilation, project));
    EXPECT_FALSE(compilation.Project().WasReplaced());
    std::ofstream(project) << "<OrvelleProject/>";
    EXPECT_TRUE(compilation.Project().WasReplaced());
    ASSERT_TRUE(SaveProject(script, compilation, project));
    EXPECT_FALSE(compilation.Project().WasReplaced());
    std::filesystem::last_write_time(project, std::filesystem::last_write_time(project) + std::chrono::minutes(1));
    EXPECT_TRUE(compilation.Project().WasReplaced()) << "by one of the same size";
    ASSERT_EQ(OpenProject(while_somebody_saves, compilation, project), LTaskResult::Done);
    EXPECT_TRUE(compilation.Project().WasReplaced());
    std::filesystem::remove(project);
    EXPECT_FALSE(compilation.Project().WasReplaced());
}

TEST(Compilation, IsNotHeldUpByAFolderThatDoesNotAnswer)
{
    const TemporaryFolder folder;
    const std::string project = MakeFile(folder, "songs.ovp"), hangs = project + ".hangs";
    std::ofstream(hangs) << "";
    struct : LNobody {
        LTaskResult Watch(const LLongTask&) override { return LTaskResult::Cancelled; }
    } impatient;
    Compilation compilation;
    EXPECT_FALSE(SaveProject(impatient, compilation, project));
    EXPECT_EQ(errno, ECANCELED);
    std::filesystem::remove(hangs);
    EXPECT_EQ(compilation.ProjectPath(), "");
}

TEST(Compilation, IsNotSavedLaterWhenThePersonHasGivenUp)
{
    const TemporaryFolder folder;
    const std::string project = MakeFile(folder, "songs.ovp");
    struct : LNobody {
        LTaskResult Watch(const LLongTask& task) override
        {
            for (int i = 0; i < 1000 && g_waiting_for_disk == 0; i++)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            return g_waiting_for_disk > 0 ? LTaskResult::Cancelled : LNobody::Watch(task);
        }
    } impatient;
    Compilation compilation;
    g_is_disk_busy = true;
    EXPECT_FALSE(SaveProject(impatient, compilation, project));
    g_is_disk_busy = false;
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_EQ(g_waiting_for_disk, 0);
    EXPECT_EQ(std::filesystem::file_size(project), 7u) << "the old one stays";
}

TEST(Compilation, IsNotSavedWithoutItsMenuNorWhileItsProjectIsLocked)
{
    LNobody script;
    const TemporaryFolder folder;
    const std::string project = MakeFile(folder, "films.ovp");
    LDeleteFolder(LGetCurrentTemplateFolder());
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    compilation.SetMenuTemplate(LMovieManager::MenuMode::NextTitle);
    EXPECT_FALSE(SaveProject(script, compilation, project));
    EXPECT_EQ(std::filesystem::file_size(project), 7u) << "the old one stays";
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("template.xml")));

    compilation.SetMenuTemplate(LMovieManager::MenuMode::NotChosen);
    const int reader = platform::openLocked(project, O_RDONLY, platform::FileLock::exclusive); // of another program
    EXPECT_FALSE(SaveProject(script, compilation, project));
    EXPECT_EQ(errno, EBUSY);
    close(reader);
    EXPECT_TRUE(SaveProject(script, compilation, project));
}

// As "films.ovp".
static void SaveFilmsWithMenu(
    LNobody& script, Compilation& compilation, const TemporaryFolder& folder, const std::string& picture)
{
    std::filesystem::create_directory(folder / "template");
    LXmlNode menu_template("template");
    menu_template.AddChild("BaseFolder").SetText(folder / "template");
    menu_template.AddChild("type").SetText("2");
    menu_template.AddChild("menu").AddChild("background").SetAttribute("file", picture);
    LNullTaskProgress progress;
    ASSERT_EQ(LSaveCurrentTemplate(progress, menu_template, folder / "template"), LTaskResult::Done);
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    compilation.SetMenuTemplate(LMovieManager::MenuMode::NextTitle);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "films.ovp"));
}

TEST(Compilation, ItsMenuKeepsAPictureThatHasMoved)
{
    const TemporaryFolder folder;
    const std::string picture = MakeFile(folder, "sea.jpg");
    Compilation compilation;
    LNobody script;
    SaveFilmsWithMenu(script, compilation, folder, picture);

    std::filesystem::remove(picture);
    EXPECT_EQ(OpenProject(script, compilation, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->menu_template, LMovieManager::MenuMode::NextTitle);
    EXPECT_TRUE(LFileExists(LFindTemplateFile(LGetCurrentTemplateFolder(), picture)));

    LDeleteFolder(LGetCurrentTemplateFolder()); // as the next start does
    EXPECT_EQ(OpenProject(script, compilation, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr(picture + ": missing")));
    EXPECT_EQ(compilation.ProjectPath(), "");

    std::filesystem::remove_all(folder / "template");
    EXPECT_EQ(OpenProject(script, compilation, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation.ProjectPath(), "") << "only there is the menu";
    LDeleteFolder(LGetCurrentTemplateFolder());
}

TEST(Compilation, ItsMenuKeepsToItsPhotoWhenThatGetsAnotherNumber)
{
    const TemporaryFolder folder;
    for (const char* number : {"1", "2", "3"})
        std::ofstream(folder / "IMG_" + number + ".jpg") << "photo " << number << std::string(*number - '0', '.');
    sleep(1); // the project tells seconds
    Compilation compilation;
    LNobody script;
    SaveFilmsWithMenu(script, compilation, folder, folder / "IMG_2.jpg");
    LDeleteFolder(LGetCurrentTemplateFolder()); // as the next start does

    std::filesystem::rename(folder / "IMG_2.jpg", folder / "IMG_1.jpg");
    std::filesystem::rename(folder / "IMG_3.jpg", folder / "IMG_2.jpg");
    EXPECT_EQ(OpenProject(script, compilation, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(script.missing, IsEmpty());
    const std::string copy = LFindTemplateFile(LGetCurrentTemplateFolder(), folder / "IMG_1.jpg");
    EXPECT_EQ(OutputOf("cat " + copy), "photo 2..");

    LDeleteFolder(LGetCurrentTemplateFolder());
    std::filesystem::remove(folder / "IMG_1.jpg");
    EXPECT_EQ(OpenProject(script, compilation, folder / "films.ovp"), LTaskResult::Done);
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("IMG_2.jpg: another file has this name now")));
    EXPECT_THAT(LFindMissingBackgrounds(), ElementsAre("IMG_2.jpg")) << "the menu has none in its place";
    LDeleteFolder(LGetCurrentTemplateFolder());
}

// As on a memory stick, which has another path on another computer.
TEST(Compilation, FindsItsFilesWhereTheyHaveMovedWithItsProject)
{
    const TemporaryFolder folder;
    const std::string stick = folder / "STICK", moved = folder / "STICK1", project = "/my projects/x.ovp";
    MakeFile(folder, "letter");
    MakeFile(folder, "STICK/photo.jpg");
    MakeFile(folder, "STICK/photo\r.jpg");
    MakeFile(folder, "STICK/list");
    std::filesystem::create_directory(stick + "/my projects");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {stick, folder / "letter"}}), LTaskResult::Done);
    for (const char* name : {"/photo.jpg", "/photo\r.jpg"})
        std::ofstream(stick + name, std::ios::app) << "rotated";
    ASSERT_TRUE(SaveProject(script, compilation, stick + project));
    const std::vector<std::string> names = Names(*compilation->files.GetRoot());

    MoveToAnotherDisk(stick, moved);
    std::ofstream(moved + "/list", std::ios::app) << "edited there";
    ASSERT_EQ(OpenProject(script, compilation, moved + project), LTaskResult::Done);
    EXPECT_THAT(script.missing, IsEmpty());
    EXPECT_EQ(compilation.ProjectPath(), moved + project);
    EXPECT_EQ(Names(*compilation->files.GetRoot()), names);
    EXPECT_EQ(compilation->files.GetRoot()->FindChild("STICK")->SourcePath(), moved);

    // Who copies a folder for the next disc means the copy.
    std::filesystem::copy(moved, stick, std::filesystem::copy_options::recursive);
    std::filesystem::remove(moved + "/list");
    Person person(0);
    ASSERT_EQ(OpenProject(person, compilation, moved + project), LTaskResult::Done);
    EXPECT_THAT(person.read, HasSubstr("These are missing:\n" + moved + "/list\n"));
    EXPECT_EQ(compilation->files.GetRoot()->FindChild("STICK")->SourcePath(), moved);
    EXPECT_THAT(SourcePaths(compilation.Content()), Contains(moved + "/photo.jpg"));
}

// Who begins each month with a copy of the last one's folder, and edits one letter after the other, means the copy.
TEST(Compilation, FindsItsFilesInACopyOfItsFolderWhenMostWereEdited)
{
    const TemporaryFolder folder;
    const std::string march = folder / "March", april = folder / "April";
    for (const char* name : {"March/a.odt", "March/b.odt", "March/c.odt", "March/photos/1.jpg"})
        MakeFile(folder, name);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {march}});
    ASSERT_TRUE(SaveProject(script, compilation, march + "/x.ovp"));
    std::filesystem::copy(march, april, std::filesystem::copy_options::recursive);
    OutputOf("sed -i 's/ listed=\"[0-9]*/ listed=\"7/' " + april + "/x.ovp"); // long ago
    for (const char* name : {"/a.odt", "/b.odt"}) {
        std::ofstream(april + name, std::ios::app) << "edited";
        OpenProject(script, compilation, april + "/x.ovp");
        EXPECT_THAT(SourcePaths(compilation.Content()),
            ElementsAre(april + "/a.odt", april + "/b.odt", april + "/c.odt", april + "/photos/1.jpg"));
    }
    std::filesystem::rename(april + "/photos/1.jpg", april + "/photos/2.jpg");
    OpenProject(script, compilation, april + "/x.ovp");
    EXPECT_THAT(SourcePaths(compilation.Content()), Not(Contains(march + "/photos/1.jpg")));
}

// A disc must not get an older backup of the files, or the next ones with their names.
TEST(Compilation, KnowsWhichFilesAreMeantWhenItsProjectWasMovedOrCopied)
{
    struct Case {
        const char *before, *done; // in a shell, where "home" is the project's folder and "far" another one
        const char* project;       // then
        const char *letter, *photo;
        bool is_unclear = false;
        TemporaryFolder folder = {};
    } cases[] = {
        {"", "mv home/x.ovp far", "far", "home", "home"},
        {"", "ln -s ../home/x.ovp far", "far", "home", "home"},
        {"", "cp -r home next; sed -i s/$/edited/ home/letter; ln -s ../next/x.ovp far", "far", "next", "next"},
        {"", "cp home/x.ovp far", "far", "home", "home"},
        {"", "mkdir next; cp home/x.ovp next", "next", "home", "home"},
        {"cp -r home/photos home/letter far", "mv home/x.ovp far", "far", "home", "home"},
        {"cp -r home/photos home/letter far", "cp home/x.ovp far", "far", "home", "home", true},
        {"cp -r home/photos far", "cp -r home/photos new; rm -r home/photos; mv new home/photos; mv home/x.ovp far",
            "far", "home", "home", true},
        {"cp home/letter far", "sed -i s/$/edited/ home/letter; mv home/x.ovp far", "far", "home", "home"},
        {"cp -p home/letter far; rm home/letter",
            "sed -i s/$/longer/ far/letter; touch -d yesterday far/letter; "
            "mv home/x.ovp far",
            "far", nullptr, "home"},
        {"", "sed -i s/$/edited/ home/letter; mv home/letter home/x.ovp far", "far", "far", "home"},
        {"cp home/letter far; rm home/letter; sed -i s/$/edited/ far/letter", "mv home/x.ovp far", "far", "far", "home",
            true},
        {"", "cp -r home next; rm -r next/photos", "next", "next", nullptr},
        {"mkdir -p next/photos; cp home/photos/1.jpg next/photos",
            "sed -i s/$/edited/ home/photos/1.jpg; "
            "cp home/letter home/x.ovp next",
            "next", "next", "home", true},
        {"cp -r home next", "rm -r next/photos; mkdir next/photos; echo 2 >next/photos/1.jpg", "next", "next", "next"},
        {"", "cp -r home next", "next", "next", "next"},
        {"", "cp -r home next; sed -i s/$/edited/ next/letter next/photos/1.jpg", "next", "next", "next"},
        {"", "cp -r home next; rm next/photos/1.jpg; echo 2 >next/photos/2.jpg", "next", "next", nullptr},
        {"", "cp -r home next; rm -r home; sed -i s/$/edited/ next/letter", "next", "next", "next"},
        {"", "mv home next; cp -r next home; sed -i s/$/edited/ next/letter home/letter", "next", "next", "next"},
        {"", "mv home/* far; mkdir home/photos; echo 2 | tee home/letter >home/photos/1.jpg", "far", "far", "far"},
        {"", "mv home/letter home/x.ovp far; echo 2 >home/letter", "far", "far", "home"},
        {"", "mv home/letter home/x.ovp far; sed -i s/$/edited/ far/letter; echo 2 >home/letter", "far", "far", "home",
            true},
        {"cp home/letter far", "sed -i s/$/edited/ home/letter; mv home/note home/x.ovp far", "far", "home", "home",
            true},
        {"echo 2 >far/letter", "mv home/note home/x.ovp far", "far", "home", "home"},
        {"cp home/letter far", "rm home/letter; mv home/x.ovp far", "far", nullptr, "home", true},
        {"printf CONTENT >far/letter; touch -d '570 minutes ago' far/letter", "rm home/letter; cp home/x.ovp far",
            "far", nullptr, "home"},
        {"echo 2 >far/letter", "rm home/letter; cp home/x.ovp far", "far", nullptr, "home", true},
        {"", "cp -r home/* far; rm far/letter", "far", "home", "far", true},
        {"", "mv home/* far; rm far/photos/1.jpg; mkdir home/photos; echo 2 >home/photos/1.jpg", "far", "far", nullptr},
        {"", "mv home next; rm -r next/photos; mkdir -p home/photos; echo 2 >home/photos/1.jpg", "next", "next",
            nullptr},
        {"cp home/note far", "cp home/letter home/x.ovp far", "far", "home", "home", true},
        {"mkdir next; cp home/note next", "cp home/letter home/x.ovp next; rm home/letter", "next", "next", "home",
            true},
        {"mkdir next; cp home/note next", "mv home/letter next; echo 2 >home/letter; cp home/x.ovp next", "next",
            "next", "home", true},
        {"cp home/letter far", "mv home/x.ovp far; echo 2 >home/x.ovp", "far", "home", "home"},
        {"", "mv home/* far; sed -i s/$/edited/ far/letter; echo 2 >home/letter", "far", "far", "far"},
        {"cp -p home/letter far; rm home/letter", "cp home/x.ovp far", "far", "far", "home"},
    };
    LNobody script;
    Compilation compilation;
    for (const Case& c : cases)
        for (const char* name : {"home/letter", "home/note", "home/photos/1.jpg", "far/list"})
            MakeFile(c.folder, name);
    sleep(1); // folders tell seconds
    for (const Case& c : cases) {
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(script, compilation,
            {.paths = {c.folder / "home/letter", c.folder / "home/note", c.folder / "home/photos"}});
        ASSERT_TRUE(SaveProject(script, compilation, c.folder / "home/x.ovp"));
        OutputOf("cd " + c.folder.Path() + "; " + c.before);
        for (const char* copy : {"far", "next"})
            MakeOlder(c.folder / copy); // what is copied later isn't copied together
    }
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << c.before << "; " << c.done);
        OutputOf("cd " + c.folder.Path() + "; " + c.done);
        const std::string project = c.folder / c.project + "/x.ovp";
        const bool are_beside_it = c.is_unclear && c.letter && std::string_view(c.letter) == "far";
        Person person(are_beside_it ? 0 : 1);
        OpenProject(person, compilation, project);
        std::vector<std::string> meant;
        if (c.letter)
            meant.push_back(c.folder / c.letter + "/letter");
        if (c.photo)
            meant.push_back(c.folder / c.photo + "/photos/1.jpg");
        std::vector<std::string> found = SourcePaths(compilation.Content());
        std::erase_if(found, [](const std::string& path) { return path.ends_with("/note"); });
        EXPECT_THAT(found, UnorderedElementsAreArray(meant));
        EXPECT_EQ(person.read.find("Do you mean") != person.read.npos, c.is_unclear) << person.read;
        OpenProject(script, compilation, project);
        EXPECT_EQ(script.missing.empty(), !c.is_unclear && c.letter && c.photo);
        script.missing.clear();
    }
}

// Someone has picked the best photos, and gives the folder new numbers. Those of a webcam, which get them each night,
// are all listed.
TEST(Compilation, TakesNoOtherFileForOneThatWasRenamed)
{
    for (const bool are_all_listed : {false, true}) {
        SCOPED_TRACE(are_all_listed);
        const TemporaryFolder folder;
        std::vector<std::string> files;
        for (const char* name : {"1.jpg", "2.jpg"}) {
            files.push_back(folder / name);
            std::ofstream(files.back()) << "taken as " << name;
        }
        std::ofstream(files.back()) << "larger than the first";
        if (!are_all_listed)
            files.pop_back();
        std::ofstream(folder / "0.jpg") << "not chosen";
        sleep(1); // the list tells seconds
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        ASSERT_EQ(AddFiles(script, compilation, {.paths = files}), LTaskResult::Done);
        ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
        std::filesystem::rename(folder / "1.jpg", folder / "2.jpg"); // the oldest goes
        if (are_all_listed)
            std::ofstream(folder / "1.jpg") << "the next one";
        else
            std::filesystem::rename(folder / "0.jpg", folder / "1.jpg");

        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        const BurnErrorCode result = Burn(script, compilation, order);
        EXPECT_EQ(result.code, are_all_listed ? kFileUnreadable : kNoErrors) << result.message;
        if (!are_all_listed)
            EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso") + " 2.jpg"), "taken as 1.jpg");
        OpenProject(script, compilation, folder / "x.ovp");
        EXPECT_EQ(script.missing.empty(), are_all_listed);
        if (are_all_listed)
            EXPECT_EQ(SourcePaths(compilation.Content()), files);
    }
}

// Editors keep the old version under a name of their own. Any other name may be that of the file that is meant.
TEST(Compilation, TakesTheNewVersionWhereTheOldOneWasPutAside)
{
    const struct {
        const char *listed, *renamed;
        bool is_clear;
    } cases[] = {{"cv.odt", "cv.odt~", true}, {"cv.odt", "cv.bak", true}, {"sea.jpg", "sea.jpg_original", true},
        {"cv.odt", "old cv.odt", false}, {"cv.odt", "cv for Anna.odt", false}, {"scan.pdf", "2027 scan.pdf", false},
        {"01.wav", "01 Sea.wav", false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.renamed);
        const TemporaryFolder folder;
        std::ofstream(folder / c.listed) << "before";
        std::ofstream(folder / "next") << "another size";
        sleep(1); // the list tells seconds
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / c.listed}}), LTaskResult::Done);
        std::filesystem::rename(folder / c.listed, folder / c.renamed);
        std::filesystem::rename(folder / "next", folder / c.listed);
        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        EXPECT_EQ(Burn(script, compilation, order).code, c.is_clear ? kNoErrors : kFileUnreadable);
        if (c.is_clear)
            EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso")), "another size");
    }
}

// Such programs count their backups, and the last one is written over each time.
TEST(Compilation, HasBothTheWorkAndItsLastBackup)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "house.blend") << "second";
    std::ofstream(folder / "house.blend1") << "1st";
    sleep(1); // the list tells seconds
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(
        AddFiles(script, compilation, {.paths = {folder / "house.blend", folder / "house.blend1"}}), LTaskResult::Done);
    std::filesystem::rename(folder / "house.blend", folder / "house.blend1");
    std::ofstream(folder / "house.blend") << "the third";
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    const BurnErrorCode result = Burn(script, compilation, order);
    EXPECT_EQ(result.code, kNoErrors) << result.message;
    EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso") + " house.blend house.blend1"), "the thirdsecond");
}

// A disc must not get one file twice and lack another.
TEST(Compilation, HasEachOfItsFilesThoughTheyChangeTheirNames)
{
    struct Case {
        const char *done, *added_then;   // in a shell, and to the list
        const char* on_disc;             // names, and those that the files had first; null: the burn is refused
        TemporaryFolder folders[2] = {}; // for a list that is saved meanwhile, too
    } cases[] = {
        {"mv 1.jpg beach.jpg", nullptr, "Anna.jpg:sea beach.jpg:1 cv.odt:cv old cv.odt:old cv"},
        {"mv 1.jpg x; mv sea.jpg 1.jpg; mv x sea.jpg", nullptr, "Anna.jpg:sea cv.odt:cv old cv.odt:old cv sea.jpg:1"},
        {"mv 'old cv.odt' 'older cv.odt'; mv cv.odt 'old cv.odt'; echo next >cv.odt", nullptr, nullptr},
        {"mv sea.jpg Chelsea.jpg; echo next >sea.jpg", nullptr, nullptr},
        {"mv sea.jpg sea.bak; echo edited >sea.jpg", nullptr, "1.jpg:1 Anna.jpg:edited cv.odt:cv old cv.odt:old cv"},
        {"mv 1.jpg 5.jpg; echo next >1.jpg; touch -d '9 minutes ago' 1.jpg", "5.jpg",
            "1.jpg:next 5.jpg:1 Anna.jpg:sea cv.odt:cv old cv.odt:old cv"},
        {"mv 1.jpg sea.jpg", nullptr, nullptr},
        {"mv 'old cv.odt' older.odt; mv cv.odt cv.odt~; echo next >cv.odt", nullptr,
            "1.jpg:1 Anna.jpg:sea cv.odt:next older.odt:old cv"},
        {"mv 2.jpg 1.jpg", nullptr, nullptr}, // which isn't on the list
        {"mv sea.jpg bay.jpg; echo next >sea.jpg; mv bay.jpg bay.bak; echo edited >bay.jpg", nullptr, nullptr},
        {"mv 1.jpg 3.jpg; echo next >1.jpg; mv 3.jpg 3.bak; echo edited >3.jpg", nullptr,
            "3.jpg:edited Anna.jpg:sea cv.odt:cv old cv.odt:old cv"},
        {"mv 1.jpg bay.jpg_original; echo edited >bay.jpg", nullptr,
            "Anna.jpg:sea bay.jpg:edited cv.odt:cv old cv.odt:old cv"},
        {": >1.jpg", nullptr, nullptr},
        {"mv 2.jpg cv.odt", nullptr, "1.jpg:1 Anna.jpg:sea cv.odt:not chosen old cv.odt:old cv"}, // a better version
        {"mv 1.jpg 1.jpg_original; echo edited >bay.jpg", nullptr, nullptr},
        {"mv sea.jpg sea.jpg_original; mv 1.jpg sea.jpg; echo edited >2.jpg", nullptr, nullptr},
    };
    constexpr const char* kNames[] = {"1.jpg", "cv.odt", "old cv.odt", "sea.jpg"};
    for (const Case& c : cases)
        for (const TemporaryFolder& folder : c.folders) {
            for (const char* name : kNames)
                std::ofstream(folder / name) << LGetFileTitle(name);
            std::ofstream(folder / "2.jpg") << "not chosen";
        }
    sleep(1); // the list tells seconds
    for (const Case& c : cases)
        for (const bool is_saved : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.done << is_saved);
            const TemporaryFolder& folder = c.folders[is_saved];
            LNobody script;
            Compilation compilation;
            compilation.Replace(CreateEmptyDisc(kDataDvd));
            for (const char* name : kNames)
                ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / name}}), LTaskResult::Done);
            compilation.RenameFile(*compilation->files.GetRoot()->FindChild("sea.jpg"), "Anna.jpg");
            OutputOf("cd " + folder.Path() + "; " + c.done);
            if (c.added_then)
                ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / c.added_then}}), LTaskResult::Done);
            if (is_saved)
                ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
            BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
            const BurnErrorCode result = Burn(script, compilation, order);
            EXPECT_EQ(result.code, c.on_disc ? kNoErrors : kFileUnreadable) << result.message;
            if (c.on_disc)
                EXPECT_EQ(
                    OutputOf("cd " + folder.Path() + "; 7z x -odisc disc.iso >/dev/null; cd disc; echo $(grep '' *)"),
                    c.on_disc + std::string("\n"));
        }
}

// Who removes the one that the message names must not remove a good one.
TEST(Compilation, CallsAGoneFileAsItsListDoes)
{
    const TemporaryFolder folder;
    for (const char* name : {"1.jpg", "2.jpg", "3.jpg"})
        std::ofstream(folder / name) << "photo " << name;
    sleep(1); // the list tells seconds
    Person person(0);
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "1.jpg", folder / "2.jpg", folder / "3.jpg"}}),
        LTaskResult::Done);
    std::filesystem::rename(folder / "3.jpg", folder / "2.jpg");
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    Burn(person, compilation, order);
    EXPECT_THAT(Names(*compilation->files.GetRoot()), ElementsAre("1.jpg", "2 (2).jpg", "2.jpg"));
    EXPECT_THAT(person.read, HasSubstr("On the list it is called \"2 (2).jpg\"."));

    ASSERT_TRUE(SaveProject(person, compilation, folder / "x.ovp"));
    LNobody script;
    OpenProject(script, compilation, folder / "x.ovp");
    EXPECT_THAT(Names(*compilation->files.GetRoot()), ElementsAre("1.jpg", "2.jpg"));
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("2.jpg: another file has this name now")));
}

TEST(Compilation, TellsWhichFileIsGoneThoughTheNextOneHasItsNameAndWasEdited)
{
    const TemporaryFolder folder;
    const std::string first = folder / "1.odt", second = folder / "2.odt";
    std::ofstream(first) << "first";
    std::ofstream(second) << "second";
    sleep(1); // the list tells seconds
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {first, second}}), LTaskResult::Done);
    EditedFiles edited;
    std::filesystem::rename(second, first);
    edited.Follow(compilation, {first});
    std::ofstream(folder / "saving") << "second, corrected";
    std::filesystem::rename(folder / "saving", first);
    edited.Follow(compilation, {first});
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    EXPECT_EQ(Burn(script, compilation, order).code, kFileUnreadable);
}

// It may be on the list, too, and younger than the entry of the one that is gone.
TEST(Compilation, TakesNoFileForTheEditedOneThatOnlyGotItsName)
{
    for (const bool is_listed : {false, true}) {
        SCOPED_TRACE(is_listed);
        const TemporaryFolder folder;
        const std::string first = folder / "1.odt", second = folder / "2.odt";
        std::ofstream(first) << "first";
        if (!is_listed) {
            std::ofstream(second) << "second";
            sleep(1); // the list tells seconds
        }
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {first}}), LTaskResult::Done);
        if (is_listed) {
            std::ofstream(second) << "second";
            ASSERT_EQ(AddFiles(script, compilation, {.paths = {second}}), LTaskResult::Done);
        }
        EditedFiles edited;
        std::filesystem::rename(second, first);
        edited.Follow(compilation, {first});
        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        const BurnErrorCode result = Burn(script, compilation, order);
        EXPECT_EQ(result.code, kFileUnreadable);
        ASSERT_EQ(result.entries.size(), 1u);
        EXPECT_THAT(result.entries[0].message, HasSubstr(first)) << "which is gone";
    }
}

// Whoever dislikes what a tool has made of a photo puts the original back.
TEST(Compilation, KeepsToAnOriginalThatIsPutBack)
{
    const TemporaryFolder folder;
    const std::string photo = folder / "1.jpg", original = folder / "1.jpg_original";
    std::ofstream(photo) << "sea";
    sleep(1); // the list tells seconds
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {photo}}), LTaskResult::Done);
    EditedFiles edited;
    std::filesystem::rename(photo, original);
    std::ofstream(photo) << "darker sea";
    edited.Follow(compilation, {photo, original});
    std::filesystem::rename(original, photo);
    edited.Follow(compilation, {photo});
    std::filesystem::rename(photo, folder / "Oma.jpg");
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
    EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso")), "sea");
}

// It has the name that the last one had before it got a proper one. Editors write that anew, before or after it.
TEST(Compilation, HasTheNextLetterBesideTheLastOne)
{
    for (const std::string order :
        {"edit rename add", "rename edit add", "rename add edit", "edit rename", "rename edit"}) {
        SCOPED_TRACE(order);
        const TemporaryFolder folder;
        const std::string next = folder / "New 1.odt", last = folder / "To Anna.odt";
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        std::ofstream(next) << "Dear Anna";
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {next}}), LTaskResult::Done);
        EditedFiles edited;
        const auto give_name = [&](const std::string& file, const std::string& path) {
            std::filesystem::rename(file, path);
            edited.Follow(compilation, {path});
        };
        const auto write_next = [&] {
            std::ofstream(next) << "Dear Bob";
            edited.Follow(compilation, {next});
        };
        std::istringstream steps(order);
        bool has_next = false;
        for (std::string step; steps >> step;) {
            if (step == "edit") {
                std::ofstream(folder / "saving") << "Dearest Anna";
                give_name(folder / "saving", LFileExists(last) ? last : next);
            } else if (step == "rename") {
                give_name(next, last);
            } else {
                write_next();
                has_next = AddFiles(script, compilation, {.paths = {next}}) == LTaskResult::Done;
            }
        }
        if (!has_next)
            write_next();
        BurnOrder order_of_disc{.settings = {}, .image_path = folder / "disc.iso"};
        EXPECT_EQ(Burn(script, compilation, order_of_disc).code, has_next ? kNoErrors : kFileUnreadable);
        if (!has_next)
            continue;
        EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso")), "Dear BobDearest Anna");
        EXPECT_THAT(Names(*compilation->files.GetRoot()), ElementsAre("New 1.odt", "To Anna.odt"));
        EXPECT_THAT(script.not_needed, IsEmpty());
    }
}

// A new one was put in front of them. The names of the disc follow, and what is new is missed, as the last one was not.
TEST(Compilation, KeepsToItsFilesWhenTheyGetNewNumbers)
{
    for (const char* ending : {".jpg", ".wav", ".odt"})
        for (const bool is_saved : {false, true}) {
            SCOPED_TRACE(testing::Message() << ending << is_saved);
            const TemporaryFolder folder;
            const auto path = [&](const std::string& name) { return folder / "trip/" + name + ending; };
            std::filesystem::create_directory(folder / "trip");
            for (const char* name : {"1", "2", "3"})
                std::ofstream(path(name)) << "made as " << name;
            sleep(1); // the list tells seconds
            Person person(0);
            Compilation compilation;
            compilation.Replace(CreateEmptyDisc(kDataDvd));
            ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "trip"}}), LTaskResult::Done);
            LFileSystemNode& trip = *compilation->files.GetRoot()->FindChild("trip");
            compilation.RenameFile(*trip.FindChild(std::string("2") + ending), std::string("2 best") + ending);
            ASSERT_TRUE(SaveProject(person, compilation, folder / "x.ovp"));
            for (const char* name : {"3", "2", "1"})
                std::filesystem::rename(path(name), path(std::string(1, char(name[0] + 1))));
            std::ofstream(path("1")) << "the new one";
            if (is_saved)
                OpenProject(person, compilation, folder / "x.ovp");
            BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
            order.choose = [](BurnOrder&, uint64_t) { return true; };
            EXPECT_EQ(Burn(person, compilation, order).code, kNoErrors) << person.read;
            const bool goes_by_names = is_saved && std::string_view(ending) == ".odt"; // as backups do
            EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso")),
                goes_by_names ? "the new onemade as 1made as 2" : "made as 1made as 2made as 3");
            EXPECT_THAT(person.read, HasSubstr(path(goes_by_names ? "4" : "1")));
            EXPECT_THAT(Names(*compilation->files.GetRoot()),
                AllOf(Contains(std::string("trip/2 best") + ending),
                    Contains((goes_by_names ? "trip/3" : "trip/4") + std::string(ending))));
        }
}

// A link is there to lead to the newest one.
TEST(Compilation, HasTheFileToWhichALinkLeadsNow)
{
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + "; echo first >'trip 1.odt'; ln -s 'trip 1.odt' 'trip 0.odt'; sleep 1");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "trip 0.odt"}}), LTaskResult::Done);
    OutputOf("cd " + folder.Path() + "; sleep 1; echo second >'trip 2.odt'; ln -sf 'trip 2.odt' 'trip 0.odt'");
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
    EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso")), "second\n");
}

TEST(Compilation, KeepsToEachFileOfAFilm)
{
    const TemporaryFolder folder;
    const auto add = [&folder](const char* name) {
        std::ofstream(folder / name) << name;
        return VideoTitleEntry::FurtherFile{folder / name, 5, {.id = FileState(folder / name).id}};
    };
    VideoTitleEntry film;
    film.path = add("1.vob").path;
    film.further_files = {add("2.vob"), add("3.vob")};
    DiscContent content = CreateEmptyDisc(kVideoDvd);
    content.films.push_back(film);
    Compilation compilation;
    compilation.Replace(std::move(content));
    OutputOf("cd " + folder.Path() + "; mv 2.vob x; mv 3.vob 2.vob; mv x 3.vob");
    LNobody script;
    ASSERT_TRUE(FollowRenamedFiles(script, compilation));
    EXPECT_EQ(compilation->films[0].further_files[0].path, folder / "3.vob");
    EXPECT_EQ(compilation->films[0].further_files[1].path, folder / "2.vob");
}

// They are as long as each other, and were made at once: only the disk knows them apart.
TEST(Compilation, TakesNoSongTwiceInPlaceOfOneThatIsGone)
{
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + "; for i in 1 2; do sox -n -r 44100 -c 2 $i.wav synth 5 sine ${i}00; done");
    Person person(0);
    Compilation data, music;
    data.Replace(CreateEmptyDisc(kDataCd));
    music.Replace(CreateEmptyDisc(kAudioCd));
    for (Compilation* compilation : {&data, &music})
        ASSERT_EQ(AddFiles(person, *compilation, {.paths = {folder / "1.wav", folder / "2.wav"}}), LTaskResult::Done);
    std::filesystem::rename(folder / "2.wav", folder / "1.wav");

    SimulatedBurner burner;
    burner.Insert("type cd-r");
    BurnOrder order;
    order.settings.CDDrive = 0;
    LNobody script;
    const BurnErrorCode result = Burn(script, music, order);
    EXPECT_EQ(result.code, kAudioUnreadable);
    EXPECT_THAT(result.message, HasSubstr("On the list it is number 1")); // not the good one
    EXPECT_EQ(burner.DiscText(), "type cd-r");

    EXPECT_EQ(ChangeDiscType(person, data, kAudioCd), LTaskResult::Done);
    EXPECT_EQ(data->tracks.size(), 1u);
    EXPECT_THAT(person.read, HasSubstr("1.wav: another file"));
}

// Each row keeps to its own, and a song may be there twice.
TEST(Compilation, KnowsASongAgainThatIsPutBack)
{
    const TemporaryFolder folder;
    DiscContent content = CreateEmptyDisc(kAudioCd);
    for (const char* name : {"1.wav", "2.wav", "song.wav", "song.wav"}) {
        std::ofstream(folder / "saving") << name; // as sound editors write it
        std::filesystem::rename(folder / "saving", folder / name);
        LAudioCDTrack track;
        track.path = folder / name;
        track.name = LGetFileTitle(name);
        track.listed.id = FileState(track.path).id;
        content.tracks.push_back(track);
    }
    Compilation compilation;
    compilation.Replace(std::move(content));
    const auto follow = [&](const std::string& done) {
        OutputOf("cd " + folder.Path() + "; " + done);
        LNobody script;
        EXPECT_TRUE(FollowRenamedFiles(script, compilation));
        std::string rows;
        for (const LAudioCDTrack& track : compilation->tracks)
            rows += track.listed.is_gone ? "gone " : LGetFileNameFromPath(track.path) + ":" + track.name + " ";
        return rows;
    };
    EXPECT_EQ(follow("mkdir away; mv 1.wav away; mv 2.wav 1.wav"), "gone 1.wav:1 song.wav:song song.wav:song ");
    EXPECT_EQ(follow("mv 1.wav 2.wav; mv away/1.wav ."), "1.wav:1 2.wav:2 song.wav:song song.wav:song ");
}

// Else the disc has another photo by that name. Backups go by the names of their files alone.
TEST(Compilation, KeepsToAPhotoThatHasANameOfItsOwnOnTheDiscOfAScript)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {MakeFile(folder, "1.jpg"), MakeFile(folder, "2.jpg")}}),
        LTaskResult::Done);
    compilation.RenameFile(*compilation->files.GetRoot()->FindChild("1.jpg"), "Anna.jpg");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    OutputOf("cd " + folder.Path() + "; mv 1.jpg x; mv 2.jpg 1.jpg; mv x 2.jpg");
    OpenProject(script, compilation, folder / "x.ovp");
    EXPECT_EQ(compilation->files.GetRoot()->FindChild("Anna.jpg")->SourcePath(), folder / "2.jpg");
}

// Logs are numbered anew each night, and a project means those that have the names.
TEST(Compilation, TellsWhichDocumentsOfItsProjectHaveOtherNumbers)
{
    const TemporaryFolder folder;
    for (const char* name : {"1.odt", "2.odt"})
        std::ofstream(folder / name) << "made as " << name;
    Person person(0);
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "1.odt", folder / "2.odt"}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(person, compilation, folder / "x.ovp"));
    OutputOf("cd " + folder.Path() + "; mv 1.odt x; mv 2.odt 1.odt; mv x 2.odt");
    OpenProject(person, compilation, folder / "x.ovp");
    EXPECT_EQ(person.read, "") << "both are on the list";
    OutputOf("cd " + folder.Path() + "; mv 1.odt 3.odt; echo new > 1.odt");
    OpenProject(person, compilation, folder / "x.ovp");
    EXPECT_THAT(person.read, AllOf(HasSubstr("have other names now"), HasSubstr(folder / "3.odt")));
}

// Titles that were typed stay with their songs, also for a script.
TEST(Compilation, KnowsItsSongsByOtherNumbers)
{
    const struct {
        const char* done;
        std::vector<std::string> songs; // as they were numbered before; "new" wasn't there
    } cases[] = {{"mv 1.wav x; mv 2.wav 1.wav; mv x 2.wav", {"1", "2", "3"}},
        {"mv 3.wav 4.wav; cp new 3.wav", {"1", "2", "3"}}, {"rm 2.wav; mv 3.wav 2.wav", {"1", "3"}},
        {"rm 3.wav; mv 4.wav 3.wav", {"1", "2"}},
        {"rm 3.wav; mv 2.wav 3.wav; mv 1.wav 2.wav; cp new 1.wav", {"1", "2"}},
        {"mv 1.wav x; mv 2.wav 1.wav; mv x 2.wav; cp new 3.wav.part; mv 3.wav.part 3.wav", {"1", "2", "new"}}};
    for (size_t i = 0; i < 2 * std::size(cases); i++) {
        const auto& c = cases[i / 2];
        const bool is_saved = i % 2;
        SCOPED_TRACE(testing::Message() << c.done << is_saved);
        const TemporaryFolder folder;
        const std::string in_folder = "cd " + folder.Path() + "; ";
        OutputOf(in_folder + "for i in 1 2 3 4; do sox -n -r 8000 -c 1 $i.wav synth $((4+i)) sine; done; cp 4.wav new");
        sleep(1); // the list tells seconds
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kAudioCd));
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "1.wav", folder / "2.wav", folder / "3.wav"}}),
            LTaskResult::Done);
        std::map<uint64_t, std::string> names = {{std::filesystem::file_size(folder / "new"), "new"}};
        for (size_t row = 0; row < 3; row++) {
            names[compilation->tracks[row].size] = std::to_string(row + 1);
            compilation.RenameRow(row, "Title " + std::to_string(row + 1));
        }
        ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
        OutputOf(in_folder + c.done);
        if (is_saved)
            OpenProject(script, compilation, folder / "x.ovp");
        else
            ASSERT_TRUE(FollowRenamedFiles(script, compilation));
        std::vector<std::string> songs;
        for (const LAudioCDTrack& track : compilation->tracks) {
            if (FileState(track.path).IsAnotherThan(track.listed, track.size))
                continue;
            songs.push_back(names[std::filesystem::file_size(track.path)]);
            EXPECT_TRUE(songs.back() == "new" || track.name == "Title " + songs.back()) << track.name;
        }
        EXPECT_EQ(songs, c.songs);
        EXPECT_EQ(script.missing.empty(), !is_saved || songs.size() == 3);
    }
}

// It doesn't tell by which number the disk knows them.
TEST(Compilation, KnowsTheEditedSongsOfAnOlderProject)
{
    const TemporaryFolder folder;
    const std::string project = folder / "x.ovp", song = folder / "1.wav";
    OutputOf("sox -n -r 8000 -c 1 " + song + " synth 5 sine; sleep 1");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {song}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(script, compilation, project));
    OutputOf("sed -i -E 's/( listed=\"[0-9]+ [0-9]+ [0-9]+ [0-9]+) [^\"]*/\\1/' " + project);
    OutputOf("sox -n -r 8000 -c 1 " + song + " synth 6 sine");
    EXPECT_EQ(OpenProject(script, compilation, project), LTaskResult::Done);
    EXPECT_EQ(compilation->tracks.size(), 1u);
    EXPECT_THAT(script.missing, IsEmpty());
}

TEST(Compilation, TakesThePhotosOfItsFolderThoughTheyGetNewNumbers)
{
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder / "trip");
    for (const char* name : {"1.jpg", "2.jpg", "3.jpg", "4.jpg"}) {
        std::ofstream(folder / "trip/" + name) << "taken as " << name;
        OutputOf("touch -d '" + std::string(1, name[0]) + " days ago' " + (folder / "trip/") + name);
    }
    sleep(1); // the list tells seconds
    Person person(0);
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "trip"}}), LTaskResult::Done);
    OutputOf("cd " + (folder / "trip") + "; rm 1.jpg; for i in 2 3 4; do mv $i.jpg $((i-1)).jpg; done");
    BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    EXPECT_EQ(Burn(person, compilation, order).code, kNoErrors) << person.read; // without the first
    EXPECT_EQ(OutputOf("7z e -so " + (folder / "disc.iso") + " trip"), "taken as 2.jpgtaken as 3.jpgtaken as 4.jpg");
}

// Else each backup would be one of the old copies from then on.
TEST(Compilation, KeepsItsFilesWhenItIsMovedBesideACopyOfThem)
{
    const TemporaryFolder folder;
    for (const char* name : {"Letters/a.odt", "Letters/b.odt", "Letters/c.odt", "Backup/x"})
        MakeFile(folder, name);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {folder / "Letters"}});
    ASSERT_TRUE(SaveProject(script, compilation, folder / "daily.ovp"));
    for (const char* name : {"Letters/b.odt", "Letters/c.odt"})
        std::ofstream(folder / name, std::ios::app) << "edited";
    std::filesystem::copy(folder / "Letters", folder / "Backup/Letters");
    std::ofstream(folder / "Letters/a.odt", std::ios::app) << "edited";
    std::filesystem::last_write_time(
        folder / "Letters/a.odt", std::filesystem::file_time_type::clock::now() + std::chrono::minutes(1));
    const std::vector<std::string> letters = {
        folder / "Letters/a.odt", folder / "Letters/b.odt", folder / "Letters/c.odt"};
    std::filesystem::create_symlink(folder / "daily.ovp", folder / "Backup/daily.ovp");
    OpenProject(script, compilation, folder / "Backup/daily.ovp");
    EXPECT_EQ(SourcePaths(compilation.Content()), letters);
    std::filesystem::rename(folder / "daily.ovp", folder / "Backup/daily.ovp");
    OpenProject(script, compilation, folder / "Backup/daily.ovp");
    EXPECT_EQ(SourcePaths(compilation.Content()), letters);
}

TEST(Compilation, MissesWhatWasDeletedInACopyOfItsFolderOnAShare)
{
    const TemporaryFolder folder;
    for (const char* name : {"trip/photo", "trip/list"})
        MakeFile(folder, name);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {folder / "trip/photo", folder / "trip/list"}});
    ASSERT_TRUE(SaveProject(script, compilation, folder / "trip/x.ovp"));
    std::map<std::string, SharedFile> copies;
    for (const char* name : {"photo", "x.ovp"})
        copies[name].content = OutputOf("cat " + (folder / "trip/") + name);
    OnShare(copies, [&](const std::string& share) {
        Person person(0);
        OpenProject(person, compilation, share + "/x.ovp");
        EXPECT_THAT(person.read, HasSubstr("These are missing:\n" + share + "/list\n"));
    });
}

TEST(Compilation, IsSavedWhileItsFilesLieOnAShareThatDoesNotAnswer)
{
    struct Waiting : LNobody {
        LTaskResult Watch(const LLongTask& task) override
        {
            titles.push_back(task.title);
            std::filesystem::remove(hangs);
            return LNobody::Watch(task);
        }
        std::string hangs;
        std::vector<std::string> titles;
    } person;
    const SimulatedBurner burner; // keeps those waiting who open the file
    const TemporaryFolder folder;
    std::ofstream(folder / "list") << "";
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(person, compilation, {.paths = {folder / "list"}});
    std::ofstream(person.hangs = folder / "list.hangs") << "";
    EXPECT_TRUE(SaveProject(person, compilation, folder / "x.ovp"));
    EXPECT_THAT(person.titles, Not(Contains("Looking at the files")));
    std::filesystem::remove(person.hangs);
}

TEST(Compilation, TellsWhenOtherFilesHaveTakenThePlaceOfItsOwn)
{
    for (const bool are_alike : {false, true}) { // as scans are, and the photos of many a camera
        SCOPED_TRACE(are_alike);
        const TemporaryFolder folder;
        const std::string photos = folder / "New Folder", project = folder / "x.ovp";
        const auto write_to_each = [&](std::string_view text) {
            for (const char* name : {"1.jpg", "2.jpg", "3.jpg"})
                std::ofstream(photos + "/" + name, std::ios::app) << std::string(are_alike ? 1 : name[0], 'x') << text;
        };
        std::filesystem::create_directory(photos);
        write_to_each("");
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(script, compilation, {.paths = {photos}});
        ASSERT_TRUE(SaveProject(script, compilation, project));
        const auto open = [&] {
            Person person(0);
            OpenProject(person, compilation, project);
            return person.read;
        };
        write_to_each("edited");
        EXPECT_EQ(open(), "");
        ASSERT_TRUE(SaveProject(script, compilation, project));

        sleep(3); // folders tell seconds, and memory sticks round them
        std::filesystem::rename(photos, folder / "Rome");
        std::filesystem::copy(folder / "Rome", photos);
        const std::string text = "most of its files in these folders have changed:\n" + photos + "\n";
        const std::string read = open(); // a backup may have been restored
        EXPECT_EQ(read.find(text) != read.npos, are_alike) << read;
        write_to_each("of the next trip");
        EXPECT_THAT(open(), HasSubstr(text));
    }
}

// Cameras and scanners begin at 1 again.
TEST(Compilation, TellsWhenItsFolderHoldsThePhotosOfTheNextCard)
{
    for (const std::string ending : {".jpg", ".mp3", ".txt"}) {
        SCOPED_TRACE(ending);
        const TemporaryFolder folder;
        const std::string project = folder / "x.ovp", import = folder / "import";
        std::filesystem::create_directory(import);
        std::ofstream(import + "/1" + ending) << "one";
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        Person person(0);
        AddFiles(person, compilation, {.paths = {import}});
        ASSERT_TRUE(SaveProject(person, compilation, project));
        OutputOf("sed -i 's/ listed=\"[0-9]*/ listed=\"7/' " + project); // long ago
        OpenProject(person, compilation, project);
        EXPECT_EQ(person.read, "");
        std::ofstream(import + "/1" + ending) << "another one";
        OpenProject(person, compilation, project);
        EXPECT_EQ(person.read.find("have changed:\n" + import + "\n") != person.read.npos, ending != ".txt");
    }
}

// Else its disc would have the photos of the next memory card.
TEST(Compilation, DoesNotTakeOtherFilesForItsOwnWhenItIsSaved)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    const std::string path = MakeFile(folder, "1.jpg"), unplugged = folder / "stick";
    AddFiles(script, compilation, {.paths = {path}});
    LFileSystemNode& photo = **compilation->files.GetRoot()->GetChildren().begin();
    const time_t now = time(nullptr);
    std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::minutes(1));
    // Of the photo on the list, that here is too old to be a new version, or was copied there with its own time, or is
    // what a power cut has left.
    for (const auto& [since, is_emptied] : {std::pair(now + 9, false), {now - 9, false}, {now - 9, true}}) {
        SCOPED_TRACE(testing::Message() << since - now << " " << is_emptied);
        if (is_emptied)
            std::filesystem::resize_file(path, 0);
        photo.SetListed({.changed = now - 900, .since = since});
        ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
        BurnOrder order{.settings = {}, .image_path = folder / "disc.iso"};
        EXPECT_EQ(Burn(script, compilation, order).code, kFileUnreadable);
    }

    const uint64_t size = photo.Size();
    std::filesystem::rename(path, unplugged);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    EXPECT_EQ(photo.Size(), size) << "by which it is known again";
}

TEST(Compilation, ItsFilesFollowAFolderThatIsRenamedWhileItIsOpen)
{
    const TemporaryFolder folder;
    const std::string year = folder / "2024", renamed = folder / "2024 Rome";
    const std::string project = "/projects/x.ovp", moved = "/lists/x.ovp";
    MakeFile(folder, "letter");
    MakeFile(folder, "2024/photos/1.jpg");
    MakeFile(folder, "2024/projects/plan");
    const std::string film = MakeFilm(year + "/VTS_01_1.VOB", 1), picture = MakeFile(folder, "2024/sea.jpg");
    std::filesystem::copy(film, year + "/VTS_01_2.VOB"); // in which it goes on
    LXmlNode menu_template("template");
    menu_template.AddChild("BaseFolder").SetText(folder.Path());
    menu_template.AddChild("type").SetText("2");
    menu_template.AddChild("menu").AddChild("background").SetAttribute("file", picture);
    LNullTaskProgress progress;
    ASSERT_EQ(LSaveCurrentTemplate(progress, menu_template, folder.Path()), LTaskResult::Done);
    LNobody script;
    Compilation films, files;
    films.Replace(CreateEmptyDisc(kVideoDvd));
    films.SetMenuTemplate(LMovieManager::MenuMode::NextTitle);
    files.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, films, {.paths = {film}});
    AddFiles(script, files, {.paths = {year + "/photos", year + "/projects/plan", folder / "letter"}});
    files.SetBootFile(year + "/projects/plan");
    files.NoteNotMissed(year + "/photos/2.jpg");
    files.NoteUnplayed({year + "/photos/3.jpg"});
    ASSERT_TRUE(SaveProject(script, films, year + project));
    ASSERT_TRUE(SaveProject(script, files, year + project + "2"));

    std::filesystem::rename(year, renamed);
    std::filesystem::rename(renamed + "/projects", renamed + "/lists");
    for (int save : {1, 2}) {
        SCOPED_TRACE(save);
        ASSERT_TRUE(SaveProject(script, films, renamed + moved));
        ASSERT_TRUE(SaveProject(script, files, renamed + moved + "2"));
        EXPECT_THAT(SourcePaths(films.Content()), ElementsAre(renamed + "/VTS_01_1.VOB", renamed + "/VTS_01_2.VOB"));
        EXPECT_THAT(SourcePaths(files.Content()),
            ElementsAre(folder / "letter", renamed + "/photos/1.jpg", renamed + "/lists/plan"));
        EXPECT_EQ(files->boot_file, renamed + "/lists/plan");
        EXPECT_TRUE(files.NotMissed().contains(renamed + "/photos/2.jpg"));
        EXPECT_THAT(files.Unplayed(), ElementsAre(renamed + "/photos/3.jpg"));
    }
    LDeleteFolder(LGetCurrentTemplateFolder()); // as the next start does
    for (const char* again : {"", "2"}) {
        Compilation opened;
        EXPECT_EQ(OpenProject(script, opened, renamed + moved + again), LTaskResult::Done);
        EXPECT_EQ(opened.ProjectPath(), renamed + moved + again) << "all was found";
    }
    EXPECT_THAT(script.missing, IsEmpty());
    LDeleteFolder(LGetCurrentTemplateFolder());
}

TEST(Compilation, ItsMenuKeepsItsCopiesOfPicturesThatLayInARenamedFolder)
{
    const TemporaryFolder folder;
    const std::string project = "/projects/x.ovp";
    LXmlNode menu_template("template");
    for (const char* const picture : {"trip/sea.jpg", "trip/projects/sky.jpg"})
        menu_template.AddChild("menu").AddChild("background").SetAttribute("file", MakeFile(folder, picture));
    LNullTaskProgress progress;
    ASSERT_EQ(LSaveCurrentTemplate(progress, menu_template, folder.Path()), LTaskResult::Done);
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    compilation.SetMenuTemplate(LMovieManager::MenuMode::NextTitle);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "trip" + project));
    std::filesystem::remove(folder / "trip/sea.jpg");
    std::filesystem::remove(folder / "trip/projects/sky.jpg");
    std::filesystem::rename(folder / "trip", folder / "Rome");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "Rome" + project));
    EXPECT_THAT(LFindMissingBackgrounds(), IsEmpty());
    LDeleteFolder(LGetCurrentTemplateFolder());
}

// Nor when it gets the number that the deleted one had on the disk.
TEST(Compilation, ItsFilesFollowNoOtherFolder)
{
    const TemporaryFolder folder;
    const std::string photo = MakeFile(folder, "2024/1.jpg");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {photo}});
    ASSERT_TRUE(SaveProject(script, compilation, folder / "2024/x.ovp"));
    std::filesystem::remove_all(folder / "2024");
    MakeFile(folder, "2025/1.jpg");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "2025/x.ovp"));
    EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(photo));

    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {folder / "2025/1.jpg"}});
    std::filesystem::rename(folder / "2025", folder / "Rome");
    MakeFile(folder, "2025/1.jpg");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "Rome/x.ovp"));
    EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(folder / "2025/1.jpg")) << "it may be meant by now";
}

TEST(Compilation, FindsFilesThatWereEditedWhenItsFolderWasOnlyRenamed)
{
    const TemporaryFolder folder;
    MakeFile(folder, "trip/table.ods");
    MakeFile(folder, "trip/photos/1.jpg");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {folder / "trip/table.ods", folder / "trip/photos"}});
    ASSERT_TRUE(SaveProject(script, compilation, folder / "trip/x.ovp"));

    std::ofstream(folder / "trip/table.ods", std::ios::app) << "edited";
    std::filesystem::rename(folder / "trip", folder / "trip to Rome");
    ASSERT_EQ(OpenProject(script, compilation, folder / "trip to Rome/x.ovp"), LTaskResult::Done);
    EXPECT_THAT(Names(*compilation->files.GetRoot()), ElementsAre("photos", "photos/1.jpg", "table.ods"));
    EXPECT_THAT(script.missing, IsEmpty());
}

// As when the next photos of a camera come into another "New Folder". A backup shows the same folder twice.
TEST(Compilation, TakesNoFilesOfAFolderThatHasTheOldNameOfItsOwn)
{
    for (const std::string project : {"/x.ovp", "/projects/x.ovp"}) {
        SCOPED_TRACE(project);
        const TemporaryFolder folder;
        const std::string photos = folder / "New Folder", renamed = folder / "Rome", link = folder / "link";
        MakeFile(folder, "New Folder/photos/1.jpg");
        std::filesystem::create_directory(photos + "/projects");
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(script, compilation, {.paths = {photos}});
        ASSERT_TRUE(SaveProject(script, compilation, photos + project));
        std::filesystem::create_symlink(photos, link);
        OpenProject(script, compilation, link + project);
        EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(photos + "/photos/1.jpg"))
            << "it has no other name";

        std::filesystem::rename(photos, renamed);
        sleep(1); // folders tell seconds
        MakeFile(folder, "New Folder/photos/1.jpg");
        std::filesystem::create_directory(photos + "/projects");
        OpenProject(script, compilation, renamed + project);
        EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(renamed + "/photos/1.jpg"));
        EXPECT_EQ(compilation->files.GetRoot()->FindChild("New Folder")->SourcePath(), renamed);

        std::filesystem::create_directory(folder / "2026");
        std::filesystem::rename(renamed, folder / "2026/Rome");
        std::filesystem::rename(folder / "2026/Rome/projects", folder / "2026/Rome/old");
        const std::string moved = folder / "2026/Rome" + (project == "/x.ovp" ? project : "/old/x.ovp");
        OpenProject(script, compilation, moved);
        EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(folder / "2026/Rome/photos/1.jpg"));

        std::filesystem::remove(folder / "2026/Rome/photos/1.jpg");
        OpenProject(script, compilation, moved);
        EXPECT_THAT(SourcePaths(compilation.Content()), IsEmpty()) << "it was deleted, and this one is as large";
        std::ofstream(photos + "/photos/1.jpg") << "another photo";
        OpenProject(script, compilation, moved);
        EXPECT_THAT(SourcePaths(compilation.Content()), IsEmpty()) << "it was deleted";
    }
}

TEST(Compilation, FindsItsFilesOnAShareThatPlasmaShowsElsewhereAfterEachLogin)
{
    const TemporaryFolder folder;
    const std::string photo = MakeFile(folder, "kio-fuse-QwErTy/smb/nas/1.jpg");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {photo}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "x.ovp"));
    std::filesystem::rename(folder / "kio-fuse-QwErTy", folder / "kio-fuse-ZuIoPa");
    std::filesystem::create_directory(folder / "kio-fuse-AbCdEf"); // of somebody else's login
    OpenProject(script, compilation, folder / "x.ovp");
    EXPECT_THAT(SourcePaths(compilation.Content()), ElementsAre(folder / "kio-fuse-ZuIoPa/smb/nas/1.jpg"));
}

// As a project that is copied from the photos of one year to those of the next. The title only looks like a path.
TEST(Compilation, TellsWhenItMayHaveTakenOtherFilesOfTheSameNamesWhereItsProjectHasMoved)
{
    const TemporaryFolder folder;
    const std::string old_year = folder / "2024", year = folder / "2025", title = old_year + "/1.jpg";
    MakeFile(folder, "2024/1.jpg");
    MakeFile(folder, "2024/letters/1.jpg");
    MakeFile(folder, "2024/letters/2.jpg");
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    ASSERT_EQ(
        AddFiles(script, compilation, {.paths = {old_year + "/letters", old_year + "/1.jpg"}}), LTaskResult::Done);
    compilation.SetLabel(title);
    ASSERT_TRUE(SaveProject(script, compilation, old_year + "/x.ovp"));

    MoveToAnotherDisk(old_year, year);
    OpenProject(script, compilation, year + "/x.ovp");
    EXPECT_THAT(
        Names(*compilation->files.GetRoot()), ElementsAre("1.jpg", "letters", "letters/1.jpg", "letters/2.jpg"));
    EXPECT_EQ(compilation->files.Label(), title);

    // There is nothing else that could be meant.
    OutputOf("sed -i 's/ listed=\"[0-9]*/ listed=\"7/' " + year + "/x.ovp"); // long ago
    std::ofstream(year + "/1.jpg", std::ios::app) << "turned, or of another year";
    Person person(0);
    OpenProject(person, compilation, year + "/x.ovp");
    EXPECT_THAT(
        Names(*compilation->files.GetRoot()), ElementsAre("1.jpg", "letters", "letters/1.jpg", "letters/2.jpg"));
    EXPECT_THAT(person.read, HasSubstr("have changed:\n" + year + "\n"));
}

// A stranger's project may name anything.
TEST(Compilation, ItsMenuCopiesPicturesOnlyAndForNobodyElse)
{
    const TemporaryFolder folder;
    const std::string current = LGetCurrentTemplateFolder();
    OutputOf("truncate -s 1G " + (folder / "huge.png")); // which is all that there is room for
    LXmlNode menu_template("template");
    for (const std::string& file :
        {MakeFile(folder, "sea.jpg"), folder / "huge.png", std::string("/proc/self/pagemap")})
        menu_template.AddChild("background").SetAttribute("file", file);
    LNullTaskProgress progress;
    ASSERT_EQ(LSaveCurrentTemplate(progress, menu_template, folder.Path()), LTaskResult::Done);
    EXPECT_EQ(OutputOf("find '" + current + "' -type f ! -name template.xml -printf '%f %m\\n'"), "sea.jpg 600\n");

    struct : LNullTaskProgress {
        bool IsCancelled() override { return true; }
    } cancelled;
    EXPECT_EQ(LSaveCurrentTemplate(cancelled, menu_template, folder.Path()), LTaskResult::Cancelled);
    EXPECT_TRUE(LFileExists(LFindTemplateFile(current, folder / "sea.jpg"))) << "the menu before stays";
    EXPECT_FALSE(LFileExists(current + ".new"));
    LDeleteFolder(current);
}

TEST(Compilation, ItsMenuIsNotSavedWithoutItsPicturesOnAFullDisk)
{
    const TemporaryFolder folder;
    OutputOf("head -c 300000 /dev/zero >" + (folder / "sea.jpg"));
    OutputOf("head -c 60000 /dev/zero >" + (folder / "bay.jpg"));
    OnSmallVolume(100'000, [&](const std::string& full) {
        LCreateFolder(LGetUserTemplatesFolder());
        ASSERT_EQ(mount(full.c_str(), LGetUserTemplatesFolder().c_str(), nullptr, MS_BIND, nullptr), 0);
        const auto save = [&folder](const std::string& file) {
            LNullTaskProgress progress;
            LXmlNode menu_template("template");
            menu_template.AddChild("background").SetAttribute("file", file);
            return LSaveCurrentTemplate(progress, menu_template, folder.Path());
        };
        EXPECT_EQ(save("./sea.jpg"), LTaskResult::Failed);
        EXPECT_EQ(save(folder / "sea.jpg"), LTaskResult::Done) << "it is read in its place";
        EXPECT_EQ(save(folder / "bay.jpg"), LTaskResult::Done);
        std::filesystem::remove(folder / "bay.jpg");
        EXPECT_EQ(save(folder / "bay.jpg"), LTaskResult::Failed) << "the menu has the last copy";
    });
}

TEST(Compilation, AKilledScriptLeavesNoMenuForGood)
{
    const pid_t script = fork();
    if (script == 0) {
        LSetUnattended(true);
        for (const char* part : {"", ".new", ".old"})
            LCreateFolder(LGetCurrentTemplateFolder() + part);
        raise(SIGKILL);
    }
    int status = 0;
    waitpid(script, &status, 0);
    LDeleteFolder(LGetCurrentTemplateFolder()); // as the next run does at its end
    for (const auto& left : std::filesystem::directory_iterator(LGetUserTemplatesFolder()))
        EXPECT_FALSE(left.is_directory()) << left;
}

TEST(Compilation, AnAlbumBelongsToItsDisc)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.SetAlbum("Live", "The Band");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "live.ovp"));
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    EXPECT_EQ(compilation->album_title, "");
    EXPECT_EQ(OpenProject(script, compilation, folder / "live.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->album_title + " by " + compilation->album_artist, "Live by The Band");
}

// Editors and encoders get the paths.
TEST(Compilation, NoNameInAProjectLooksLikeAnOption)
{
    const TemporaryFolder folder;
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    MakeFilm(folder / "--config=x.mp4", 1);
    std::ofstream("films.ovp") << "<OrvelleProject type=\"1\"><VideoList><Video file=\"--config=x.mp4\"/></VideoList>"
                                  "</OrvelleProject>";
    std::ofstream("files.ovp") << "<OrvelleProject type=\"7\"><File>--config=x.mp4</File></OrvelleProject>";
    LNobody script;
    Compilation films, files;
    EXPECT_EQ(OpenProject(script, films, "films.ovp"), LTaskResult::Done);
    EXPECT_EQ(OpenProject(script, files, "files.ovp"), LTaskResult::Done);
    std::filesystem::current_path(before);
    ASSERT_EQ(films->films.size(), 1u);
    EXPECT_EQ(films->films[0].path, folder / "--config=x.mp4");
    EXPECT_THAT(SourcePaths(files.Content()), ElementsAre(folder / "--config=x.mp4"));
}

TEST(Compilation, ItsWatcherCanFollowEveryChangeOfTheRows)
{
    const TemporaryFolder folder;
    LNobody script;
    Mirror mirror;
    Compilation compilation(&mirror);
    mirror.compilation = &compilation;
    compilation.Replace(CreateEmptyDisc(kVideoDvd));
    AddFiles(script, compilation,
        {.paths = {MakeFilm(folder / "a.mp4", 1), MakeFilm(folder / "b.mp4", 1), MakeFilm(folder / "c.mp4", 1)}});
    compilation.MoveRow(0, 2);
    compilation.RenameRow(0, "B");
    EXPECT_THAT(mirror.rows, ElementsAre("B", "c", "a"));
    compilation.RemoveRow(1);
    EXPECT_THAT(mirror.rows, ElementsAre("B", "a"));
}

TEST(Compilation, AnMp3DiscKeepsItsNameInItsProject)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kMp3Cd));
    compilation.SetLabel("PARTY");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "party.ovp"));
    EXPECT_EQ(OpenProject(script, compilation, folder / "party.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->files.Label(), "PARTY");
}

TEST(Compilation, KeepsItsNameUntilItBecomesAnotherDisc)
{
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    compilation.SetLabel("MINE");
    LSettings::SetString("Settings", "DataDVD", "OTHERS"); // as another program's window or script may do
    ChangeDiscType(script, compilation, kDataDvdUdf);
    EXPECT_EQ(compilation->files.Label(), "MINE");
    ChangeDiscType(script, compilation, kDataCd);
    EXPECT_EQ(compilation->files.Label(), "CDData");
    LSettings::DeleteValue("Settings", "DataDVD");
}

// Else a wedding that has no room on a DVD becomes a Blu-ray disc with the name of the last one.
TEST(Compilation, KeepsTheNameOfItsFilesWhenTheyGoOnAnotherKindOfDisc)
{
    const TemporaryFolder folder;
    const std::string film = MakeFilm(folder / "film.mp4", 1, "-f lavfi -i sine=d=1");
    LSettings::SetString("Settings", "DataBD", "BIRTHDAY"); // as the person called the last ones
    LSettings::SetString("Settings", "VideoBD", "BIRTHDAY");
    const struct {
        DiskType from, to;
        const char *name, *name_then;
    } cases[] = {
        {kDataDvd, kDataBluRay, "WEDDING", "WEDDING"},
        {kVideoDvd, kVideoBluRay, "WEDDING", "WEDDING"},
        {kVideoDvd, kDataDvd, "WEDDING", "WEDDING"},
        // Nobody has named them. An audio CD may have been that Blu-ray disc a moment ago.
        {kVideoDvd, kDataDvd, "DVDVideo", "DVDData"},
        {kVideoDvd, kVideoBluRay, "DVDVideo", "BDVideo"},
        {kAudioCd, kDataBluRay, "", "BIRTHDAY"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.from << " to " << c.to);
        LNobody script;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(c.from));
        compilation.SetLabel(c.name);
        AddFiles(script, compilation, {.paths = {film}});
        EXPECT_EQ(ChangeDiscType(script, compilation, c.to), LTaskResult::Done);
        EXPECT_EQ(compilation->files.Label(), c.name_then);
    }
    for (const char* key : {"DataBD", "VideoBD"})
        LSettings::DeleteValue("Settings", key);
}

TEST(Compilation, AScriptHearsOfEachFileItNamesThatIsNoSong)
{
    const TemporaryFolder folder;
    const std::string letter = MakeFile(folder, "album/letter.odt"), cover = MakeFile(folder, "album/cover.jpg");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    LNobody script;
    AddFiles(script, compilation, {.paths = {folder / "album"}});
    EXPECT_THAT(script.missing, ElementsAre());
    AddFiles(script, compilation, {.paths = {letter, cover}});
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("letter.odt"), HasSubstr("cover.jpg")));

    script.missing.clear();
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, compilation, {.paths = {letter, cover}});
    EXPECT_EQ(ChangeDiscType(script, compilation, kAudioCd), LTaskResult::Done);
    EXPECT_THAT(script.missing, ElementsAre()) << "who changes the type knows that these go";
}

TEST(Compilation, EachRawSongKeepsWhatWasToldOfIt)
{
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    for (const int32_t rate : {8000, 48000}) {
        LRawAudioFormat{.sample_rate = rate}.Store(kRawAudioSection);
        AddFiles(script, compilation, {.paths = {MakeFile(folder, std::to_string(rate) + ".raw")}});
    }
    ASSERT_EQ(compilation->tracks.size(), 2u);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "raw.ovp"));
    for (const bool is_opened : {false, true}) {
        if (is_opened)
            ASSERT_EQ(OpenProject(script, compilation, folder / "raw.ovp"), LTaskResult::Done);
        EXPECT_EQ(compilation->tracks[0].raw_format->sample_rate, 8000) << is_opened;
        EXPECT_EQ(compilation->tracks[1].raw_format->sample_rate, 48000) << is_opened;
    }
}

TEST(Compilation, ADiscThatIsNotEmptyDoesNotLookSo)
{
    const auto describe = [](DiskType disk_type, const BurnErrorCode& state) {
        const MediaType media = disk_type == kAudioCd ? MediaType::CdRw : MediaType::DvdPlusRw;
        const LDiscCapacity disc = {.media = media, .free_blocks = 300'000, .error = state};
        return DescribeCapacity(CreateEmptyDisc(disk_type), disc, 0, {}).free.label;
    };
    for (const DiskType disk_type : {kAudioCd, kDataDvdUdf, kVideoDvd}) {
        EXPECT_THAT(describe(disk_type, kDiscAlreadyBurned), testing::EndsWith(" once Erased:"));
        EXPECT_THAT(describe(disk_type, kNoErrors), testing::Not(HasSubstr("Erased")));
    }
    const LDiscCapacity full = {.media = MediaType::BdR, .free_blocks = 12'000'000, .error = kDiscAlreadyBurned};
    EXPECT_EQ(DescribeCapacity(CreateEmptyDisc(kVideoBluRay), full, 0, {}).free.value, "--:--:--");
}

TEST(Compilation, ABoughtDiscIsOfItsKindAndUsed)
{
    const auto describe = [](MediaType media, DiskType disk_type) {
        const LDiscCapacity disc = {.media = media, .free_blocks = 300'000, .error = kDiscAlreadyBurned};
        return DescribeCapacity(CreateEmptyDisc(disk_type), disc, 0, {}).free;
    };
    EXPECT_EQ(describe(MediaType::CdRom, kAudioCd).value, "--:--:--");
    EXPECT_EQ(describe(MediaType::BdRom, kVideoBluRay).value, "--:--:--");
    for (const auto& [media, disk_type] : {std::pair{MediaType::CdRom, kMp3Cd}, {MediaType::DvdRom, kDataDvd},
             {MediaType::DvdRom, kVideoDvd}, {MediaType::BdRom, kDataBluRay}})
        EXPECT_THAT(describe(media, disk_type).label, testing::EndsWith("is used")) << disk_type;
    EXPECT_THAT(describe(MediaType::CdRom, kVideoDvd).label, testing::StartsWith("Not a DVD"));
}

// Most people put the disc in last. Who reads then that the songs are too long for it takes some off.
TEST(Compilation, SongsThatFitOnTheUsualCdAreNotTooLongForAnEmptyDrive)
{
    const LDiscCapacity nothing = {.media = MediaType::NoDisc, .error = kNoDisc};
    const LDiscCapacity burned = {.media = MediaType::CdR, .error = kDiscAlreadyBurned};
    for (const LDiscCapacity& disc : {nothing, burned}) {
        const auto is_too_long = [&disc](int64_t minutes) {
            DiscContent content = CreateEmptyDisc(kAudioCd);
            content.tracks.resize(1);
            content.tracks[0].duration = minutes * 60 * 1000;
            return DescribeCapacity(content, disc, 0, {}).ratio > 1;
        };
        EXPECT_FALSE(is_too_long(79));
        EXPECT_TRUE(is_too_long(81));
    }
}
