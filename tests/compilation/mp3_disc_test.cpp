/*
 * Checks how the songs of a compilation become the MP3 files of a disc, and when those files are
 * made again. The fixture writes three short songs and Add() puts them into the compilation; the
 * tests then change titles, settings, the disc type or the source files, and call
 * BringMp3FilesToLevel, Burn or OpenProject. PathOfMp3 tells which file would go on the disc: the
 * same path as before means that the earlier file is still used, another path that a new one was
 * made. Outside tools judge the content: ffprobe the tags, mp3val the structure, ffmpeg the sound.
 * A test that changes a setting deletes it again, so that the next one starts without it.
 */
#include "compilation/mp3_disc.h"

#include "compilation/adding.h"
#include "compilation/burning.h"
#include "compilation/capacity.h"
#include "compilation/disc_sources.h"
#include "compilation/disc_types.h"
#include "compilation/project.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/file.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"
#include "support/viewer.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

// Gives up each long task without looking at it, as a person would who clicks on "Cancel" at once.
// The tests use it to see that a cancelled step leaves the compilation as it was.
struct Impatient : LNobody {
    LTaskResult Watch(const LLongTask&) override { return LTaskResult::Cancelled; }
};

// GoogleTest builds a new fixture for each test, so a test may damage, retag or delete the songs
// in its folder without harm to the others.
class Mp3Disc : public testing::Test {
protected:
    Mp3Disc()
    {
        // a.wav must be there before c.mp3 is encoded from it. Neither of these two gets a title,
        // while c.mp3 gets the title "Song"; several tests depend on that difference.
        for (const char* name : {"b.flac", "a.wav"})
            OutputOf("sox -n -r 44100 -c 2 " + (folder / name) + " synth 2 sine 400 vol 0.3");
        OutputOf("sox " + (folder / "a.wav") + " -t wav - | lame --quiet --tt Song - " + (folder / "c.mp3"));
    }

    // Starts from an empty disc, so a test can call it repeatedly. The order b, a, c is not
    // alphabetical, which makes a lost order visible. A failed ASSERT leaves only this method, not
    // the test that called it.
    void Add(DiskType disk_type)
    {
        compilation.Replace(CreateEmptyDisc(disk_type));
        ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "b.flac", folder / "a.wav", folder / "c.mp3"}}),
            LTaskResult::Done);
        ASSERT_EQ(compilation->tracks.size(), 3u);
    }
    static BurnOrder OrderTwoCopies()
    {
        // The choose callback accepts the order as it is, so the burn goes ahead with these
        // settings.
        BurnOrder order{.settings = {}, .copies = 2, .choose = [](BurnOrder&, uint64_t) { return true; }};
        order.settings.CDDrive = 0;
        return order;
    }

    // Declared first, so it exists before the constructor writes the songs, and is deleted only
    // after the compilation is gone.
    const TemporaryFolder folder;
    LNobody script;
    Compilation compilation;
};

} // namespace

TEST_F(Mp3Disc, TakesSongsOfAnyFormatInTheirOrder)
{
    Add(kMp3Cd);
    LAbstractFileSystem disc("Disc");
    ASSERT_TRUE(CollectMp3Files(script, compilation->tracks, *disc.GetRoot()));
    std::vector<std::string> names;
    for (const auto& file : disc.GetRoot()->GetChildren()) {
        names.push_back(file->Name());
        EXPECT_THAT(OutputOf("mp3val '" + file->SourcePath() + "'"), Not(HasSubstr("WARNING")));
    }
    // By name, a.mp3 would come before b.mp3, so each name gets its position in front: the second
    // song becomes "MP302-a.mp3".
    EXPECT_THAT(names, ElementsAre("MP301-b.mp3", "MP302-a.mp3", "MP303-c.mp3"));
    // A song that is an MP3 file already is used where it lies, with no copy made.
    EXPECT_EQ(PathOfMp3(compilation->tracks[2]), folder / "c.mp3");

    std::string project;
    ASSERT_TRUE(SaveProject(script, compilation, folder / "disc.ovp"));
    ASSERT_TRUE(LReadTextFile(folder / "disc.ovp", project));
    // The project names the source, not the MP3 file made from it, so the file can be made again
    // from the song.
    EXPECT_THAT(project, HasSubstr("file=\"" + (folder / "b.flac") + "\""));
}

// Its players go by the names on the disc, which are cut: those of Joliet late, the others early. What is in order
// keeps its names.
TEST_F(Mp3Disc, KeepsSongsWithLongNamesInTheirOrder)
{
    const std::string symphony(62, 'S'), album(30, 'A');
    // The symphony names first differ at character 64 and the album names at character 33, so a
    // cut there or earlier makes them equal. "Queen" precedes "abba" by character codes but not
    // when case is ignored, so it is numbered too. "Song (live)" and "Song" stay as they are,
    // because with the extension a space is compared with a dot, and the space sorts first.
    for (const auto& [first, second, is_numbered] : {std::tuple{symphony + " 1 Allegro", symphony + " 2 Andante", true},
             {album + " 01", album + " 02", true}, {"Queen - One", "abba - Two", true}, {"1 Zebra", "2 ape", false},
             {"3 Cats", "30 dogs", false}, {"Song (live)", "Song", false}}) {
        std::vector<LAudioCDTrack> songs(2);
        songs[0].name = first;
        songs[1].name = second;
        for (LAudioCDTrack& song : songs) {
            song.path = folder / song.name + ".mp3";
            // copy_file throws when the target exists, so no name may occur in two of the cases.
            std::filesystem::copy_file(folder / "c.mp3", song.path);
        }
        LAbstractFileSystem disc("Disc");
        ASSERT_TRUE(CollectMp3Files(script, songs, *disc.GetRoot()));
        std::vector<std::string> names;
        for (const auto& file : disc.GetRoot()->GetChildren())
            names.push_back(file->Name());
        EXPECT_THAT(names, ElementsAre((is_numbered ? "MP301-" : "") + first + ".mp3",
                               (is_numbered ? "MP302-" : "") + second + ".mp3"));
    }
}

// Players show these, not the names of the files.
TEST_F(Mp3Disc, KeepsTheTextsOfItsSongsInItsProject)
{
    Add(kAudioCd);
    LAudioCDTrack song = compilation->tracks[0];
    song.SetTexts("Told by the person", "An artist", "Polka");
    compilation.SetTrack(0, song);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "disc.ovp"));
    // Opened into the same compilation, so the texts checked next come from the project file and
    // not from memory.
    ASSERT_EQ(OpenProject(script, compilation, folder / "disc.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->tracks[0].title + ", " + compilation->tracks[0].genre, "Told by the person, Polka");
    ASSERT_EQ(ChangeDiscType(script, compilation, kMp3Cd), LTaskResult::Done);
    // The song has a title of its own, so the new name changes only the name on the disc. For a
    // song without a title, the name would become the title as well.
    compilation.RenameRow(0, "name of the file");
    const auto texts = [this] {
        return OutputOf("ffprobe -v error -show_entries format_tags=title,artist -of csv=p=0 '" +
                        PathOfMp3(compilation->tracks[0]) + "'");
    };
    EXPECT_EQ(texts(), "Told by the person,An artist\n");
    ASSERT_TRUE(SaveProject(script, compilation, folder / "disc.ovp"));
    ASSERT_EQ(OpenProject(script, compilation, folder / "disc.ovp"), LTaskResult::Done);
    EXPECT_EQ(compilation->tracks[0].name, "name of the file");
    EXPECT_EQ(compilation->tracks[0].genre, "Polka") << "it may become an audio CD again";
    EXPECT_EQ(texts(), "Told by the person,An artist\n");

    LSettings::SetInt("Settings", "NormalizeLevel", 90); // they are made anew
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(texts(), "Told by the person,An artist\n");
    LSettings::DeleteValue("Settings", "NormalizeLevel");
}

TEST_F(Mp3Disc, WithoutADamagedSongDoesNotTakeThePlaceOfItsProject)
{
    Add(kMp3Cd);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "disc.ovp"));
    const std::string song = folder / "b.flac";
    // Overwrites six bytes in the middle. The length and the start of the file stay as they were,
    // so the damage shows only when the song is decoded that far.
    std::fstream(song).seekp(std::filesystem::file_size(song) / 2).write("damage", 6);
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "a.wav") + " synth 3 sine 400"); // edited, but whole
    EXPECT_EQ(OpenProject(script, compilation, folder / "disc.ovp"), LTaskResult::Done);
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("b.flac"), HasSubstr("2 of 3 files")));
    ASSERT_EQ(compilation->tracks.size(), 2u);
    // With b.flac left out, a.wav moves to row 0 and c.mp3 to row 1.
    EXPECT_EQ(PathOfMp3(compilation->tracks[1]), folder / "c.mp3");
    EXPECT_EQ(compilation.ProjectPath(), "") << "the next save must not replace the whole one";
}

// A player in a car goes by the names.
TEST_F(Mp3Disc, HasNoOtherSoundUnderThatName)
{
    // Writes AAC in an MP4 container under an .mp3 name, so the extension alone would mislead. The
    // content has to decide, and the song must be encoded like any other format.
    OutputOf("ffmpeg -v error -nostdin -i " + (folder / "a.wav") + " -c:a aac -f ipod " + (folder / "download.mp3"));
    compilation.Replace(CreateEmptyDisc(kMp3Cd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {folder / "download.mp3"}}), LTaskResult::Done);
    EXPECT_THAT(OutputOf("mp3val '" + PathOfMp3(compilation->tracks.at(0)) + "'"), Not(HasSubstr("WARNING")));
}

TEST_F(Mp3Disc, IsMadeOfAnAudioCd)
{
    Add(kAudioCd);
    Impatient impatient;
    // The cancelled switch must leave the disc type as it was; the same compilation is then
    // switched in earnest.
    EXPECT_EQ(ChangeDiscType(impatient, compilation, kMp3Dvd), LTaskResult::Cancelled);
    EXPECT_EQ(compilation->disk_type, kAudioCd);
    // A song that can't be read is left out and reported, and the switch still ends with Done. The
    // two that remain are b.flac and c.mp3.
    std::ofstream(folder / "a.wav") << "no song any more";
    EXPECT_EQ(ChangeDiscType(script, compilation, kMp3Dvd), LTaskResult::Done);
    EXPECT_EQ(compilation->disk_type, kMp3Dvd);
    ASSERT_EQ(compilation->tracks.size(), 2u);
    EXPECT_NE(PathOfMp3(compilation->tracks[0]), folder / "b.flac");
    EXPECT_THAT(script.missing, ElementsAre(HasSubstr("a.wav")));
}

TEST_F(Mp3Disc, ItsImageNeverTakesThePlaceOfASong)
{
    Add(kMp3Cd);
    const std::string song = folder / "a.wav";
    const uint64_t size = std::filesystem::file_size(song);
    BurnOrder order{.settings = {}, .image_path = song};
    EXPECT_EQ(Burn(script, compilation, order).code, kImageIsSource);
    // Opening the song for writing as an image would have cut it to zero bytes, so the unchanged
    // size shows that the refusal came before that.
    EXPECT_EQ(std::filesystem::file_size(song), size);
}

// Some tag editors keep the date of the file.
TEST_F(Mp3Disc, IsMadeOfAnAudioCdWhoseTitlesWereEdited)
{
    // In the second round touch gives the edited file the date of the old one, so the date can't
    // tell that it was edited.
    for (const std::string keep_date : {"", " && touch -r b.flac.old b.flac"}) {
        Add(kAudioCd);
        // The title is the numbers 1 to 9999 joined by dashes, 48,883 characters long, so the tags
        // take far more room than before. Because of "-c copy" the encoded sound is the same, and
        // the song must still count as the one that was added.
        OutputOf("cd " + folder.Path() +
                 " && mv b.flac b.flac.old && ffmpeg -v error -i b.flac.old -c copy -metadata " +
                 "title=$(seq -s- 9999) b.flac" + keep_date);
        EXPECT_EQ(ChangeDiscType(script, compilation, kMp3Cd), LTaskResult::Done);
        EXPECT_EQ(compilation->tracks.size(), 3u);
        EXPECT_THAT(script.missing, testing::IsEmpty());
    }
}

TEST_F(Mp3Disc, IsNotMadeOfAnAudioCdWhileTheDiskIsFull)
{
    Add(kAudioCd);
    // The volume holds 65,536 bytes, too few for the converted songs. Unlike a damaged song, which
    // is left out, a full disk cancels the whole switch and keeps all three tracks.
    OnSmallVolume(1 << 16, [this](const std::string& full) {
        LSettings::SetString("Settings", "TempFolder", full);
        EXPECT_EQ(ChangeDiscType(script, compilation, kMp3Cd), LTaskResult::Cancelled);
        EXPECT_EQ(compilation->disk_type, kAudioCd);
        EXPECT_EQ(compilation->tracks.size(), 3u);
        EXPECT_THAT(script.missing, ElementsAre(HasSubstr("No space left on device")));
        // Deleted before OnSmallVolume returns, so that the setting doesn't go on naming the small
        // volume.
        LSettings::DeleteValue("Settings", "TempFolder");
    });
}

TEST_F(Mp3Disc, HasTheLevelThatIsSetAtTheBurn)
{
    Add(kMp3Cd);
    const std::string before = PathOfMp3(compilation->tracks[0]);
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(PathOfMp3(compilation->tracks[0]), before) << "was encoded again";

    LSettings::SetInt("Settings", "NormalizeLevel", 90);
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    // At this level even c.mp3, which was used as it is before, has to be encoded again, so no
    // track may point to its source.
    for (const LAudioCDTrack& track : compilation->tracks)
        EXPECT_NE(PathOfMp3(track), track.path);
    LSettings::DeleteValue("Settings", "NormalizeLevel");
    // Taken after the setting is gone but before the files are brought back to it. The size must
    // already be that of the files to come, not of those left from level 90, and so equal the size
    // after the next call.
    const uint64_t size = SizeOnDisc(compilation.Content());
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(PathOfMp3(compilation->tracks[2]), folder / "c.mp3");
    EXPECT_EQ(SizeOnDisc(compilation.Content()), size) << "a disc that has room is refused before";
}

// Converting many songs takes long, and is cancelled where it seems to be in the way.
TEST_F(Mp3Disc, FitsWithALowerBitRateWhoseConversionWasCancelled)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\ncapacity 600");
    // Only a.wav grows to 45 seconds. c.mp3 was encoded from the short one in the constructor and
    // keeps its length.
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "a.wav") + " synth 45 sine 400 vol 0.3");
    Add(kMp3Cd);
    BurnOrder order = OrderTwoCopies();
    order.copies = 1;
    EXPECT_EQ(Burn(script, compilation, order).code, kDoesNotFit);

    // Nothing but the bit rate changes between the two burns, so Burn itself has to encode the
    // songs again. At 32 kbit/s, 45 seconds take about 45 × 4,000 = 180,000 bytes.
    LSettings::SetInt(MP3EncoderSettings::kSection, "CBRBitRate", 32);
    EXPECT_EQ(Burn(script, compilation, order).code, kNoErrors);
    LSettings::DeleteValue(MP3EncoderSettings::kSection, "CBRBitRate");
}

TEST_F(Mp3Disc, IsNotBurnedWhenASongCannotBeMadeAgain)
{
    Add(kMp3Cd);
    const std::string song = folder / "b.flac";
    std::fstream(song).seekp(std::filesystem::file_size(song) / 2).write("damage", 6);
    Impatient impatient;
    // Giving up is reported as kCanceled, not as a failed song. It must also leave b.flac still to
    // be done, since the next call is expected to name it.
    EXPECT_EQ(BringMp3FilesToLevel(impatient, compilation).code, kCanceled);
    EXPECT_THAT(BringMp3FilesToLevel(script, compilation).message, HasSubstr("b.flac"));
}

// They lie among the caches.
TEST_F(Mp3Disc, MakesFilesAgainThatACleaningProgramHasDeleted)
{
    Add(kMp3Cd);
    const std::string before = PathOfMp3(compilation->tracks[0]);
    // Removes the whole folder and not just the one file, so the folder has to be created again as
    // well.
    std::filesystem::remove_all(std::filesystem::path(before).parent_path());
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_TRUE(std::filesystem::exists(PathOfMp3(compilation->tracks[0])));
}

TEST_F(Mp3Disc, HasASongAsItWasEditedMeanwhile)
{
    Add(kMp3Cd);
    const std::string untouched = PathOfMp3(compilation->tracks[0]), edited = PathOfMp3(compilation->tracks[1]);
    // A tone of 900 instead of 400 Hz, in the same format and of the same length, gives a WAV file
    // of the same size. The size alone can't show the edit.
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "a.wav") + " synth 2 sine 900 vol 0.3"); // as long as before
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    // Only the edited song may be encoded again; the file of the other one must be kept.
    EXPECT_EQ(PathOfMp3(compilation->tracks[0]), untouched);
    EXPECT_NE(PathOfMp3(compilation->tracks[1]), edited);
}

TEST_F(Mp3Disc, HasTheTitlesThatItsSongsWereGivenAfterTheFirstOne)
{
    const auto texts = [this](size_t row) {
        return OutputOf("ffprobe -v error -show_entries format_tags=title,artist -of csv=p=0 " +
                        PathOfMp3(compilation->tracks[row]));
    };
    Add(kMp3Cd);
    const std::string untouched = PathOfMp3(compilation->tracks[0]);
    // Goes to an audio CD and back with only row 1 changed in between. Row 0 must come back with
    // the file it had, which shows that the finished file is found again.
    ASSERT_EQ(ChangeDiscType(script, compilation, kAudioCd), LTaskResult::Done);
    LAudioCDTrack track = compilation->tracks[1];
    track.SetTexts("Right title", "Zoë", "");
    compilation.SetTrack(1, track);
    ASSERT_EQ(ChangeDiscType(script, compilation, kMp3Cd), LTaskResult::Done);
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(PathOfMp3(compilation->tracks[0]), untouched);
    EXPECT_EQ(texts(1), "Right title,Zoë\n");

    // Row 0 has no title, so its new name becomes the title in the file. Row 1 has a typed title,
    // which the renaming must not touch.
    compilation.RenameRow(0, "New name"); // of a song without a title
    compilation.RenameRow(1, "New name of the file");
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(texts(0), "New name\n");
    EXPECT_EQ(texts(1), "Right title,Zoë\n");

    const auto change_tags = [&](size_t row, const std::string& how) { // by another program
        // The song is moved away first, because ffmpeg can't write to the file it is reading. The
        // old file keeps the extension, as in "old.flac".
        const std::string song = compilation->tracks[row].path, old = folder / "old" + song.substr(song.rfind('.'));
        std::filesystem::rename(song, old);
        OutputOf("ffmpeg -v error -y -i " + old + " " + how + " -c copy " + song);
        LNullTaskProgress progress;
        // Reads the row's file anew, so that tags set by another program reach the compilation.
        EXPECT_EQ(ReopenRow(progress, compilation, row), LTaskResult::Done);
    };
    change_tags(0, "-metadata title=Corrected");
    change_tags(1, "-metadata title=Corrected");
    // A title that comes from the file's tags replaces one that was only taken from the name, but
    // not one that was typed, as row 1 shows.
    EXPECT_EQ(texts(0), "Corrected\n");
    EXPECT_EQ(texts(1), "Right title,Zoë\n") << "the person's own words";
    // Drops all tags. A file without them must not erase the title known so far.
    change_tags(0, "-map_metadata -1"); // some sound editors don't know them
    EXPECT_EQ(texts(0), "Corrected\n");
}

// Players show what the file tells. The picture in it stays, and the sound isn't encoded again.
TEST_F(Mp3Disc, HasTheTitlesThatWereTypedForMp3Files)
{
    // The lengths are given because these strings contain zero bytes, and a string_view made
    // without a length would end at the first one.
    constexpr std::string_view kOldItunes("ID3\2\0\0\0\0\0\x1ATT2\0\0\5\0SongTP2\0\0\x09\0Composer", 36);
    // The literal is split after \xFE because the "C" that follows is a hexadecimal digit and
    // would be read as part of the escape.
    constexpr std::string_view kForOldPlayers("ID3\4\0\x80\0\0\0\x1ETPE2\0\0\0\x14\0\0\1\xFF\0\xFE"
                                              "C\0o\0m\0p\0o\0s\0e\0r\0",
        40); // which take 0xFF and a high byte for sound
    const std::string song = folder / "c.mp3", sound = folder / "sound.mp3";
    OutputOf("cd " + folder.Path() +
             " && ffmpeg -v error -f lavfi -i color=red:s=80x80 -frames:v 1 red.png && "
             "sox a.wav -t wav - | lame --quiet - sound.mp3");
    // Ends just before the version number, so each use adds "3 " or "4 " and the output path. The
    // ID3v1 tag that it also asks for is a block of 128 bytes at the end of the file, starting
    // with "TAG".
    const std::string with_picture = "ffmpeg -v error -y -i " + sound + " -i " + (folder / "red.png") +
                                     " -map 0 -map 1 -c copy -metadata title=Song -metadata album_artist=Composer "
                                     "-write_id3v1 1 -id3v2_version ";
    // Functions rather than finished files, because each of them writes the same c.mp3 and must
    // run just before its own round.
    const std::pair<const char*, std::function<void()>> kTags[] = {
        {"2.3", [&] { OutputOf(with_picture + "3 " + song); }},
        {"2.4", [&] { OutputOf(with_picture + "4 " + song); }},
        {"2.2", [&] { std::ofstream(song) << kOldItunes << std::ifstream(sound).rdbuf(); }},
        {"2.4 for old players", [&] { std::ofstream(song) << kForOldPlayers << std::ifstream(sound).rdbuf(); }},
    };
    const auto ask = [](const std::string& what, const std::string& path) {
        return OutputOf("ffprobe -v error -show_entries " + what + " -of default=nw=1 '" + path + "'");
    };
    // A checksum of the decoded streams, so tags don't affect it and two files with different
    // titles can be compared by their content.
    const auto md5 = [](const std::string& path) { return OutputOf("ffmpeg -v error -i '" + path + "' -f md5 -"); };
    LAudioCDTrack track;
    for (const auto& [version, write] : kTags) {
        SCOPED_TRACE(version);
        write();
        compilation.Replace(CreateEmptyDisc(kMp3Cd));
        AddFiles(script, compilation, {.paths = {song}});
        EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
        track = compilation->tracks.at(0);
        // Before a title is typed, the song itself goes on the disc, whatever kind of tag it has.
        EXPECT_EQ(PathOfMp3(track), song);
        track.SetTexts("Żółta łódź", "Zoë", "");
        compilation.SetTrack(0, track);
        // The second call meets a file that already has its titles, and must neither fail nor
        // spoil it.
        for (int time = 0; time < 2; time++)
            EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
        const std::string path = PathOfMp3(compilation->tracks[0]);
        // Only the title and the artist are replaced. The album artist, which was not typed, has
        // to survive.
        EXPECT_EQ(ask("format_tags=title,artist,album_artist", path),
            "TAG:title=Żółta łódź\nTAG:artist=Zoë\nTAG:album_artist=Composer\n");
        // The list of codecs includes that of the picture, so a lost picture would show here.
        EXPECT_EQ(ask("stream=codec_name", path), ask("stream=codec_name", song));
        EXPECT_EQ(md5(path), md5(song));
        EXPECT_THAT(OutputOf("mp3val '" + path + "'"), Not(HasSubstr("WARNING")));
        EXPECT_NE(OutputOf("tail -c 128 '" + path + "' | head -c 3"), "TAG") << "old players show its old titles";
    }

    track.SetTexts("Typed while the disk is full", "", "");
    compilation.SetTrack(0, track);
    // Only 4,096 bytes, too few for the copy of the song that is to get the typed title.
    OnSmallVolume(1 << 12, [this](const std::string& full) {
        LSettings::SetString("Settings", "TempFolder", full);
        EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoHardDriveSpace);
        LSettings::DeleteValue("Settings", "TempFolder");
    });
}

// Its old titles would be on the disc.
TEST_F(Mp3Disc, IsNotBurnedWhenAnMp3FileCannotGetItsTitles)
{
    Add(kMp3Cd);
    LAudioCDTrack track = compilation->tracks[2];
    track.SetTexts("Typed", "", "");
    compilation.SetTrack(2, track);
    // By default this signal ends the process when a write goes past the file size limit. Ignored,
    // it lets the write fail with "File too large", the text expected in the message.
    const auto before = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. The hard one stays unlimited, so the process may raise the
    // soft limit again without special rights.
    const rlimit one_block{4096, RLIM_INFINITY}, all{RLIM_INFINITY, RLIM_INFINITY};
    setrlimit(RLIMIT_FSIZE, &one_block);
    const BurnErrorCode result = BringMp3FilesToLevel(script, compilation);
    // The limit holds for every file the process writes, so it is lifted before the checks, and
    // before the signal gets its old effect back.
    setrlimit(RLIMIT_FSIZE, &all);
    std::signal(SIGXFSZ, before);
    EXPECT_EQ(result.code, kAudioConversion);
    EXPECT_THAT(result.message, HasSubstr("c.mp3: File too large"));
}

// The copy that gets them would be of the old song in part.
TEST_F(Mp3Disc, IsNotBurnedWhenAnMp3FileChangesWhileItGetsItsTitles)
{
    const SimulatedBurner burner; // its files stall
    Add(kMp3Cd);
    LAudioCDTrack track = compilation->tracks[2];
    track.SetTexts("Typed", "", "");
    compilation.SetTrack(2, track);
    // A shell in the background waits until c.mp3.stalls is no longer empty, which tells that the
    // reader has reached the song. It then appends to c.mp3 and removes the stall, so the change
    // falls into the middle of the reading. Its output goes to /dev/null, so that OutputOf need
    // not wait for it.
    OutputOf("cd " + folder.Path() +
             "; touch c.mp3.stalls; (while [ -e c.mp3.stalls ] && ! [ -s c.mp3.stalls ]; do "
             "sleep 0.01; done; echo more >>c.mp3; rm c.mp3.stalls) >/dev/null 2>&1 &");
    const BurnErrorCode result = BringMp3FilesToLevel(script, compilation);
    EXPECT_EQ(result.code, kAudioUnreadable);
    EXPECT_THAT(result.message, HasSubstr("c.mp3: It changed while it was read"));
}

// Who corrects the tags of songs with another program finds them on the disc, unless other titles were typed for it.
TEST_F(Mp3Disc, HasTheTagsThatItsSongsHaveWhenItsProjectIsOpened)
{
    Add(kMp3Cd);
    LAudioCDTrack track = compilation->tracks[1];
    track.SetTexts("Typed", "", "");
    compilation.SetTrack(1, track);
    ASSERT_TRUE(SaveProject(script, compilation, folder / "disc.ovp"));
    for (const std::string name : {"b.flac", "a.wav", "c.mp3"}) {
        // All three songs are retagged after the project was saved, so the new titles can only
        // come from reading the files when it is opened.
        std::filesystem::rename(folder / name, folder / "old-" + name);
        OutputOf(
            "ffmpeg -v error -i " + (folder / "old-" + name) + " -metadata title=Corrected -c copy " + (folder / name));
    }
    ASSERT_EQ(OpenProject(script, compilation, folder / "disc.ovp"), LTaskResult::Done);
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    std::string titles;
    for (const LAudioCDTrack& song : compilation->tracks)
        titles += OutputOf("ffprobe -v error -show_entries format_tags=title -of csv=p=0 '" + PathOfMp3(song) + "'");
    // Rows 0 and 2 had no typed title and take that of the file; row 1 keeps the typed one,
    // although its file says "Corrected" too.
    EXPECT_EQ(titles, "Corrected\nTyped\nCorrected\n");
}

TEST_F(Mp3Disc, LooksAgainAtASongThatHadTheRightLevel)
{
    const auto make = [this](const char* scale) {
        OutputOf(
            "sox " + (folder / "a.wav") + " -t wav - | lame --quiet --scale " + scale + " - " + (folder / "c.mp3"));
    };
    // a.wav peaks at 0.3 of full scale. Nine times that is 2.7, which is clipped, so c.mp3 is as
    // loud as it can be and needs no change for level 100. With 0.5 the peak is only 0.15, and the
    // song has to be encoded again.
    make("9");
    // Set before Add, because the songs are converted while they are added.
    LSettings::SetInt("Settings", "NormalizeLevel", 100);
    Add(kMp3Cd);
    EXPECT_EQ(PathOfMp3(compilation->tracks[2]), folder / "c.mp3");
    make("0.5");
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_NE(PathOfMp3(compilation->tracks[2]), folder / "c.mp3");
    LSettings::DeleteValue("Settings", "NormalizeLevel");
}

TEST_F(Mp3Disc, KeepsTheSongOfADiscWhenAnotherOneHasOneOfThatName)
{
    const SimulatedBurner burner;
    const std::string song = burner.Folder() + "/mounted/a.wav";
    std::filesystem::create_directory(burner.Folder() + "/mounted");
    std::filesystem::copy(folder / "a.wav", song);
    compilation.Replace(CreateEmptyDisc(kMp3Cd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {song}}), LTaskResult::Done);
    const std::string before = PathOfMp3(compilation->tracks.at(0));
    // Stands for another disc with a song at the same path, here one second long instead of two.
    // An edited song on the hard disk would be encoded again, but for this one the file made from
    // the first disc must stay.
    OutputOf("sox -n -r 44100 -c 2 " + song + " synth 1 sine 900");
    const BurnOrder order{.settings = {}, .image_path = folder / "new.iso"};
    EXPECT_EQ(DiscSources(compilation, order.settings).Check(script, compilation, order).code, kNoErrors);
    EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
    EXPECT_EQ(PathOfMp3(compilation->tracks.at(0)), before);
}

// With one drive, the empty disc is there before the click on "Burn".
TEST_F(Mp3Disc, HasTitlesThatWereTypedForSongsOfACdThatIsNoLongerThere)
{
    const SimulatedBurner burner;
    const std::string song = burner.Folder() + "/mounted/Track 1.wav";
    std::filesystem::create_directory(burner.Folder() + "/mounted");
    std::filesystem::copy(folder / "a.wav", song);
    compilation.Replace(CreateEmptyDisc(kMp3Cd));
    ASSERT_EQ(AddFiles(script, compilation, {.paths = {song}}), LTaskResult::Done);
    const auto sound = [this] {
        return OutputOf("ffmpeg -v error -i '" + PathOfMp3(compilation->tracks.at(0)) + "' -f md5 -");
    };
    const std::string before = sound();
    // From here on the only sound left is in the MP3 file made when the song was added, so new
    // titles must be put in without encoding.
    std::filesystem::remove(song);
    // The second title is longer and has letters beyond ASCII: 25 bytes in UTF-8 against 9 for
    // "Yesterday". The tag has to grow, and the size reported for the song must follow the file.
    for (const std::string title : {"Yesterday", "Żółta łódź podwodna"}) {
        compilation.RenameRow(0, title);
        EXPECT_EQ(BringMp3FilesToLevel(script, compilation).code, kNoErrors);
        const std::string path = PathOfMp3(compilation->tracks.at(0));
        EXPECT_EQ(
            OutputOf("ffprobe -v error -show_entries format_tags=title -of csv=p=0 '" + path + "'"), title + "\n");
        EXPECT_THAT(OutputOf("mp3val '" + path + "'"), Not(HasSubstr("WARNING")));
        EXPECT_EQ(SizeOfMp3(compilation->tracks.at(0)), std::filesystem::file_size(path));
        EXPECT_EQ(sound(), before);
    }
}

// With one drive, the songs of all music CDs have the same paths.
TEST_F(Mp3Disc, HasNoSongOfTheSecondCdInPlaceOfTheFirstOnes)
{
    const SimulatedBurner burner;
    const std::string song = burner.Folder() + "/mounted/Track 1.wav";
    std::filesystem::create_directory(burner.Folder() + "/mounted");
    // Both orders are tried, so the outcome can't depend on whether the longer song comes first.
    for (const auto& [first, second] : {std::pair{"1", "2"}, {"2", "1"}}) {
        SCOPED_TRACE(first);
        compilation.Replace(CreateEmptyDisc(kAudioCd));
        // The file is overwritten between the two additions, so two tracks share one path, and
        // only the second still matches what lies there.
        for (const std::string seconds : {first, second}) {
            OutputOf("sox -n -r 44100 -c 2 '" + song + "' synth " + seconds + " sine 900");
            ASSERT_EQ(AddFiles(script, compilation, {.paths = {song}}), LTaskResult::Done);
        }
        ASSERT_TRUE(SaveProject(script, compilation, folder / "cds.ovp"));
        // A separate compilation, so that the first one keeps both tracks for the checks that
        // follow.
        Compilation opened;
        LNobody reader;
        EXPECT_EQ(OpenProject(reader, opened, folder / "cds.ovp"), LTaskResult::Done);
        EXPECT_THAT(reader.missing, ElementsAre(HasSubstr("1 of 2 files could be opened")));

        constexpr const char* kAdvice = "copy what lies on discs and memory cards to the hard drive first";
        const BurnOrder order{.settings = {}, .image_path = folder / "new.iso"};
        EXPECT_THAT(DiscSources(compilation, order.settings).Check(script, compilation, order).message,
            HasSubstr(kAdvice)); // for an audio CD

        for (const DiskType next : {kMp3Cd, kDataCd}) {
            Viewer person;
            // Asked to confirm, the person goes back. The switch must then end as cancelled, with
            // both tracks still there.
            person.answers = {{"Confirm Switch", [] { return Viewer::kReturn; }}};
            EXPECT_EQ(ChangeDiscType(person, compilation, next), LTaskResult::Cancelled) << next;
            EXPECT_EQ(compilation->tracks.size(), 2u);
        }

        LNobody nobody;
        // LNobody lets the switch go on, and the song whose file was replaced is left out.
        EXPECT_EQ(ChangeDiscType(nobody, compilation, kMp3Cd), LTaskResult::Done);
        EXPECT_THAT(nobody.missing, ElementsAre(HasSubstr(kAdvice)));
        ASSERT_EQ(compilation->tracks.size(), 1u);
        // The remaining track is the second one. Durations are in milliseconds, so "2" gives 2000
        // in the first round and "1" gives 1000 in the second.
        EXPECT_EQ(compilation->tracks[0].duration, std::stoi(second) * 1000);
    }
}

TEST_F(Mp3Disc, IsCopiedAsItIsWhenASongIsEditedMeanwhile)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    Add(kMp3Cd);
    // Set only after Add, so the files made there no longer fit.
    LSettings::SetInt("Settings", "NormalizeLevel", 90); // the files are made at the burn
    Viewer person;
    // Runs between the two copies: a.wav becomes another song, and an empty disc is put in. The
    // second copy must use the files of the first, so no other question may appear.
    person.answers = {{"Ready to burn copy 2", [&] {
                           OutputOf("sox -n -r 44100 -c 2 " + (folder / "a.wav") + " synth 3 sine 900 vol 0.3");
                           burner.Insert("type cd-r");
                           return 0;
                       }}};
    BurnOrder order = OrderTwoCopies();
    const BurnErrorCode result = Burn(person, compilation, order);
    EXPECT_EQ(result.code, kNoErrors) << result.message;
    EXPECT_THAT(person.questions, ElementsAre("Ready to burn copy 2"));
    LSettings::DeleteValue("Settings", "NormalizeLevel");
}

TEST_F(Mp3Disc, IsCopiedInFullWhenACleaningProgramHasDeletedItsFiles)
{
    const std::string temp = folder / "temp";
    LSettings::SetString("Settings", "TempFolder", temp);
    for (const bool is_song_left_out : {false, true}) {
        SCOPED_TRACE(is_song_left_out);
        std::filesystem::create_directory(temp);
        Add(kMp3Cd);
        // Removed after it was added, so the burn itself finds it missing and has to ask.
        if (is_song_left_out)
            std::filesystem::remove(folder / "c.mp3");
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        // Unpacks the disc and lists a checksum with the name of each song, so equal texts mean
        // equal names and content. The folder is removed afterwards, so nothing of the first copy
        // can turn up in the second listing.
        const auto songs = [&] {
            const std::string disc = folder / "disc";
            return OutputOf(
                "7z x -y -o" + disc + " " + burner.Data() + " >/dev/null; cd " + disc + " && md5sum *; rm -r " + disc);
        };
        std::string first;
        Viewer person;
        person.answers = {{"Ready to burn copy 2", [&] {
                               // Read before the next disc goes in, because the burner's data is
                               // then that of the new one.
                               first = songs();
                               // Deletes the finished files but leaves an empty folder, so the
                               // second copy can only be burned from files that are made again.
                               std::filesystem::remove_all(temp);
                               std::filesystem::create_directory(temp);
                               burner.Insert("type cd-r");
                               return 0;
                           }}};
        BurnOrder order = OrderTwoCopies();
        const BurnErrorCode result = Burn(person, compilation, order);
        EXPECT_EQ(result.code, kNoErrors) << result.message;
        // If unpacking failed, both listings could be equal without any song in them. This makes
        // sure that the first one has content.
        EXPECT_THAT(first, HasSubstr("MP302-a.mp3"));
        EXPECT_EQ(songs(), first);
        if (is_song_left_out) // the person hears of it with each disc that is made anew
            EXPECT_THAT(
                person.questions, ElementsAre("Files Are Missing", "Ready to burn copy 2", "Files Are Missing"));
        else
            EXPECT_THAT(person.questions, ElementsAre("Ready to burn copy 2"));
    }
    LSettings::DeleteValue("Settings", "TempFolder");
}
