#include "compilation/adding.h"
#include "compilation/disc_types.h"
#include "compilation/mp3_disc.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/file_kind.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>

namespace {

// Goes on without what doesn't suit the disc.
class Person : public LNobody {
public:
    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        missing.push_back(question.text);
        return int(std::ranges::find(question.buttons, "Skip") - question.buttons.begin()) %
               int(question.buttons.size());
    }
};

// Each holds the same film with sound: only the extension differs.
class FilesOfAllKinds {
public:
    FilesOfAllKinds()
    {
        OutputOf("cd " + m_folder.Path() +
                 " && ffmpeg -v error -f lavfi -i sine=d=0.1 song.wav && "
                 "ffmpeg -v error -f lavfi -i testsrc=s=64x48:d=0.2 -i song.wav film.mkv");
    }
    std::vector<std::string> Make(LFileKind kind) const
    {
        std::istringstream patterns(kind == LFileKind::Unknown ? "*.dat,*.m3u,*.jpeg,*" : LGetFilePatterns(kind));
        std::vector<std::string> paths;
        for (std::string pattern; std::getline(patterns, pattern, ',');) {
            paths.push_back(m_folder / ("file" + pattern.substr(1)));
            std::filesystem::remove(paths.back());
            std::filesystem::create_hard_link(m_folder / "film.mkv", paths.back());
        }
        return paths;
    }

private:
    const TemporaryFolder m_folder;
};

} // namespace

TEST(Adding, TakesFilesByTheirKindWhoeverAddsThem)
{
    using enum LFileKind;
    const struct {
        LFileKind kind;
        bool is_song, is_film; // for a disc of these
    } kKinds[] = {{Unknown, true, true}, {Song, true, false}, {RareSong, true, false}, {Recording, true, true},
        {RawSound, true, true}, {Film, true, true}, {DvdTables, true, false}, {Picture, false, false},
        {DiscImage, false, false}, {Project, false, false}, {WebFilm, false, false}, {NoFilm, true, false},
        {NoMedia, false, false}};
    const FilesOfAllKinds files;
    for (const DiskType disc : {kAudioCd, kMp3Cd, kVideoDvd, kVideoBluRay, kDataDvd}) {
        const DiscFamily family = GetDiscFamily(disc);
        for (const auto& [kind, is_song, is_film] : kKinds) {
            const std::vector<std::string> paths = files.Make(kind);
            const bool suits = family == DiscFamily::Audio ? is_song : family == DiscFamily::Video ? is_film : true;
            Person person;
            LNobody script;
            for (LNobody* const who : {static_cast<LNobody*>(&person), &script}) {
                SCOPED_TRACE(testing::Message()
                             << GetDiskTypeName(disc) << ", " << paths[0] << (who == &script ? ", script" : ""));
                Compilation compilation;
                compilation.Replace(CreateEmptyDisc(disc));
                EXPECT_EQ(AddFiles(*who, compilation, {.paths = paths}), LTaskResult::Done);
                std::vector<std::string> taken = SourcePaths(compilation.Content());
                EXPECT_THAT(taken, testing::UnorderedElementsAreArray(suits ? paths : std::vector<std::string>()));
                EXPECT_EQ(who->missing.empty(), suits) << testing::PrintToString(who->missing);
            }
            EXPECT_EQ(script.missing.size(), suits ? 0 : paths.size()) << "a script hears of each";
        }
    }
}

// The letter is closed while the disc is burned, and a good one was called bad. The text of an editor that has crashed
// is in its swap file only.
TEST(Adding, AFolderComesWithoutTheLocksOfItsOpenDocuments)
{
    const TemporaryFolder folder;
    for (const char* name :
        {"letter.odt", ".~lock.letter.odt#", "~$letter.docx", ".profile", "~letter", ".lost.swp", ".lost.kate-swp"})
        std::ofstream(folder / name) << "Dear";
    for (const char* lock : {"lock", "SingletonLock", ".#letter.txt"})
        std::filesystem::create_symlink("127.0.1.1:+4711", folder / lock);
    std::filesystem::create_symlink("/proc/self/mounts", folder / "mtab");
    std::ofstream(folder / "~$900 trip.pdf") << std::string(1000, 'x'); // nobody locks such a name
    const std::ofstream vim(folder / ".open.swo"), kate(folder / ".open.kate-swp"), log(folder / "log.txt");
    Person person;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(person, compilation, {.paths = {folder.Path()}});
    EXPECT_THAT(SourcePaths(compilation.Content()),
        testing::UnorderedElementsAre(folder / "letter.odt", folder / ".profile", folder / "~letter",
            folder / ".lost.swp", folder / ".lost.kate-swp", folder / "log.txt", folder / "~$900 trip.pdf"));
    EXPECT_THAT(person.not_needed, testing::IsEmpty());
}

// Beside the songs and films of a folder lie notes, covers and playlists. Locked ones are missed, whatever their name.
TEST(Adding, NobodyIsAskedAboutWhatBelongsToNoDisc)
{
    const TemporaryFolder folder;
    OutputOf(
        "cd " + folder.Path() +
        " && ffmpeg -v error -f lavfi -i testsrc=s=64x48:d=0.5 -f lavfi -i sine=d=0.5 film.mp4 && cp film.mp4 "
        "small.LRV && "
        "ffmpeg -v error -i film.mp4 -frames 1 cover.jpeg && echo 'Dear all,' | tee notes.nfo list.m3u text.txt && "
        "ffmpeg -v error -i film.mp4 -c copy -encryption_scheme cenc-aes-ctr -encryption_key "
        "76a6c65c5ea762046bd749a2e632ccbb -encryption_kid a7e61c373e219033c21091fa607bf3b8 -f mp4 locked.m4p");
    for (const DiskType disc : {kAudioCd, kVideoDvd}) {
        SCOPED_TRACE(GetDiskTypeName(disc));
        Person person;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(disc));
        AddFiles(person, compilation, {.paths = {folder.Path()}});
        EXPECT_THAT(SourcePaths(compilation.Content()), testing::ElementsAre(folder / "film.mp4"));
        EXPECT_THAT(person.missing, testing::ElementsAre(testing::HasSubstr("locked.m4p")));
    }
}

TEST(Adding, SongsAndFilmsAreMissedAlsoByWhoeverWantsToHearNoMoreOfOtherFiles)
{
    struct : LNobody {
        bool IsThere() const override { return true; }
        int Ask(const LQuestion& question) override
        {
            EXPECT_TRUE(question.never_again && *question.never_again) << question.text;
            return question.if_nobody;
        }
    } person;
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + " && echo 'Dear all,' | tee notes.dat song.mp3 film.mp4");
    const std::vector<std::string> paths = {folder / "notes.dat", folder / "song.mp3", folder / "film.mp4"};
    bool tell_no_more = true;
    for (const DiskType disc : {kAudioCd, kVideoDvd}) {
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(disc));
        AddFiles(person, compilation, {.paths = paths, .tell_no_more = &tell_no_more});
    }
    using testing::HasSubstr;
    EXPECT_THAT(
        person.missing, testing::ElementsAre(HasSubstr("song.mp3"), HasSubstr("film.mp4"), HasSubstr("film.mp4")));
}

// All are opened before the first is encoded, which may take minutes.
TEST(Adding, SongsOfAnMp3DiscHaveTheTitlesThatWereCorrectedWhileTheyWaited)
{
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() +
             " && sox -n -r 44100 --comment TITLE=Wrong a.flac synth 1 sine && cp a.flac b.flac && "
             "sox b.flac -t wav - | lame --quiet --tt Right - c.mp3");
    struct Editor : LNullTaskProgress {
        explicit Editor(std::string song) : m_song(std::move(song)) {}
        void SetText(std::string_view text, int) override
        {
            if (text == "b.flac")
                OutputOf("sox -n -r 44100 --comment TITLE=Corrected " + m_song + " synth 1 sine");
        }
        std::string m_song;
    };
    struct Busy : LNobody {
        explicit Busy(std::string song) : editor(std::move(song)) {}
        LTaskResult Watch(const LLongTask& task) override { return task.run(editor); }
        Editor editor;
    } person(folder / "a.flac");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kMp3Cd));
    ASSERT_EQ(AddFiles(person, compilation, {.paths = {folder / "a.flac", folder / "b.flac", folder / "c.mp3"}}),
        LTaskResult::Done);
    ASSERT_EQ(BringMp3FilesToLevel(person, compilation), kNoErrors);
    std::vector<std::string> titles;
    for (const LAudioCDTrack& song : compilation->tracks)
        titles.push_back(
            OutputOf("ffprobe -v error -show_entries format_tags=title -of csv=p=0 '" + PathOfMp3(song) + "'"));
    EXPECT_THAT(titles, testing::ElementsAre(testing::StartsWith("Corrected"), testing::StartsWith("Wrong"),
                            testing::StartsWith("Right")));
}

// Whoever makes an MP3 disc of the list then would miss the others on it.
TEST(Adding, WhatAnAudioCdHasNoRoomForIsNamed)
{
    const TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + " && ffmpeg -v error -f lavfi -i sine=d=0.1 first.wav && cp first.wav next.wav");
    const std::vector<std::string> songs = {folder / "first.wav", folder / "next.wav"};
    Person person;
    Compilation compilation;
    DiscContent disc = CreateEmptyDisc(kAudioCd);
    disc.tracks.resize(98);
    compilation.Replace(std::move(disc));
    AddFiles(person, compilation, {.paths = songs});
    EXPECT_EQ(compilation->tracks.size(), 99u);
    EXPECT_THAT(person.missing, testing::ElementsAre(testing::HasSubstr("\"next.wav\" and the songs after it")));
}

// Most come with a folder.
TEST(Adding, TheFileThatAQuestionIsAboutIsNamed)
{
    const TemporaryFolder folder;
    for (const auto& [name, size] :
        {std::pair(std::string("film.mkv"), int64_t(5) << 30), {"VIDEO_TS/letter.txt", 5}}) {
        SCOPED_TRACE(name);
        std::filesystem::create_directories(std::filesystem::path(folder / ("new/" + name)).parent_path());
        std::ofstream(folder / ("new/" + name));
        std::filesystem::resize_file(folder / ("new/" + name), size);
        Person person;
        Compilation compilation;
        compilation.Replace(CreateEmptyDisc(kDataDvd));
        AddFiles(person, compilation, {.paths = {folder / "new"}});
        EXPECT_THAT(person.missing, testing::ElementsAre(testing::HasSubstr(folder / ("new/" + name))));
        std::filesystem::remove_all(folder / "new");
    }
}
