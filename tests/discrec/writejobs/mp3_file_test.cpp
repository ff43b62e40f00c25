#include "audioformats/mp3_encoder_settings.h"
#include "audioformats/mp3_source.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/settings/settings.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <sstream>
#include <thread>
#include <unistd.h>
#include <utility>

using testing::HasSubstr;

namespace {

LAudioCDTrack Song(const std::string& path, const std::string& title = {})
{
    return {.path = path,
        .name = title,
        .title = title,
        .artist = {},
        .genre = {},
        .duration = 3000,
        .size = std::filesystem::file_size(path),
        .is_mp3 = LIsMP3File(path)};
}

LTaskResult Make(LAudioCDTrack& song, int level, BurnErrorCode* error = nullptr)
{
    LNullTaskProgress progress;
    BurnErrorCode unused;
    return MakeMp3File(progress, song, level, error ? *error : unused);
}

// In decibels, by another program.
double PeakOf(const std::string& path)
{
    const std::string found = OutputOf("ffmpeg -v error -i " + path +
                                       " -f s16le -ac 2 -ar 44100 - | sox -t raw -r 44100 -c 2 -b 16 -e signed - -n "
                                       "stats 2>&1 | sed -n 's/^Pk lev dB *\\([^ ]*\\).*/\\1/p'");
    return std::stod(found);
}

} // namespace

TEST(Mp3File, IsMadeOnceAndGoesWithTheSong)
{
    const TemporaryFolder folder;
    OutputOf("sox -n -r 48000 -c 1 " + (folder / "song.flac") + " synth 3 sine 400 vol 0.25");
    std::string path;
    {
        LAudioCDTrack song = Song(folder / "song.flac", "A song");
        ASSERT_EQ(Make(song, 0), LTaskResult::Done);
        path = PathOfMp3(song);
        EXPECT_EQ(SizeOfMp3(song), std::filesystem::file_size(path));
        EXPECT_THAT(OutputOf("mp3val " + path), testing::Not(HasSubstr("WARNING")));
        EXPECT_EQ(OutputOf("ffprobe -v error -show_entries format_tags=title -of csv=p=0 " + path), "A song\n");
        EXPECT_NEAR(PeakOf(path), -12, 0.3);

        EXPECT_EQ(Make(song, 0), LTaskResult::Done);
        EXPECT_EQ(PathOfMp3(song), path) << "was made again";
        const LAudioCDTrack in_another_list = song;
        EXPECT_EQ(Make(song, 100), LTaskResult::Done);
        EXPECT_NEAR(PeakOf(PathOfMp3(song)), 0, 0.3);
        EXPECT_TRUE(std::filesystem::exists(PathOfMp3(in_another_list)));
    }
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(path).parent_path()));
}

TEST(Mp3File, IsMadeThoughItsNameWouldBeTooLong)
{
    const TemporaryFolder folder;
    const std::string path = folder / (std::string(252, 'a') + ".au");
    OutputOf("sox -n -r 44100 -c 1 " + path + " synth 1 sine 400");
    LAudioCDTrack song = Song(path);
    EXPECT_EQ(Make(song, 0), LTaskResult::Done);
}

TEST(Mp3File, IsTheSongsOwnWhenThatIsRight)
{
    const TemporaryFolder folder;
    for (const char* volume : {"0.25", "4"})
        OutputOf("sox -n -r 44100 -c 2 -t wav - synth 3 sine 400 2>/dev/null | lame --quiet --scale " +
                 std::string(volume) + " - " + (folder / volume) + ".mp3");
    for (const auto& [name, level, is_own] :
        {std::tuple{"0.25.mp3", 0, true}, {"0.25.mp3", 100, false}, {"4.mp3", 100, true}, {"4.mp3", 80, false}}) {
        SCOPED_TRACE(name);
        LAudioCDTrack song = Song(folder / name);
        EXPECT_EQ(Make(song, level), LTaskResult::Done);
        EXPECT_EQ(PathOfMp3(song) == song.path, is_own) << level;
    }
}

TEST(Mp3File, IsMadeAgainForOtherSettings)
{
    const TemporaryFolder folder;
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "song.wav") + " synth 3 sine 400");
    LAudioCDTrack song = Song(folder / "song.wav");
    ASSERT_EQ(Make(song, 0), LTaskResult::Done);
    const uint64_t size = SizeOfMp3(song);
    MP3EncoderSettings settings;
    const MP3EncoderSettings before = settings;
    settings.cbr_bit_rate = before.cbr_bit_rate / 2;
    settings.Save();
    EXPECT_FALSE(HasMp3File(song, 0));
    EXPECT_EQ(Make(song, 0), LTaskResult::Done);
    before.Save();
    EXPECT_NEAR(double(SizeOfMp3(song)), size / 2.0, size / 20.0);
}

TEST(Mp3File, ThatCannotBeMadeTellsWhy)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "song.wav") << "text";
    LAudioCDTrack song = Song(folder / "song.wav");
    BurnErrorCode error;
    EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
    EXPECT_EQ(error.code, kAudioUnreadable);
    EXPECT_THAT(error.message, HasSubstr(song.path));

    OutputOf("sox -R -n -r 44100 -c 2 " + (folder / "damaged.flac") + " synth 3 pinknoise");
    std::fstream(folder / "damaged.flac").seekp(200'000).write("damage", 6);
    song = Song(folder / "damaged.flac");
    EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
    EXPECT_THAT(error.message, HasSubstr("A part of it is damaged"));

    const std::string written = folder / "written.wav"; // by an editor that isn't done
    OutputOf("sox -n -r 44100 -c 2 " + written + " synth 60 sine 400");
    song = Song(written);
    {
        const std::jthread editor([&written](const std::stop_token& stop) {
            while (!stop.stop_requested())
                std::filesystem::last_write_time(written, std::filesystem::file_time_type::clock::now());
        });
        EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
    }
    EXPECT_THAT(error.message, HasSubstr("It changed while it was read"));

    std::ostringstream content;
    content << std::ifstream(written, std::ios::binary).rdbuf();
    OnShare({{"away.wav", {.content = content.str(), .failures = 1000, .reads = 3}}}, [&](const std::string& share) {
        song = Song(share + "/away.wav");
        EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
        EXPECT_THAT(error.message, HasSubstr("It can't be read to its end"));
    });
}

TEST(Mp3File, IsMadeOfASongThatIsMovedMeanwhileAndOfNoneThatIsEdited)
{
    MeanwhileProgress progress;
    const TemporaryFolder folder;
    const std::string path = folder / "song.flac", moved = folder / "moved.flac";
    OutputOf("sox -n -r 192000 -c 2 --add-comment ALBUM=Summer " + path + " synth 40 sine 400 vol 0.5");
    LAudioCDTrack song = Song(path);
    BurnErrorCode error;
    constexpr int kLevel = 80; // measured first, which takes long at that rate
    progress.change = [&] { std::filesystem::rename(path, moved); };
    EXPECT_EQ(MakeMp3File(progress, song, kLevel, error), LTaskResult::Done) << error.message;
    EXPECT_FALSE(std::filesystem::exists(path));
    EXPECT_EQ(OutputOf("ffprobe -v error -show_entries format_tags=album -of csv=p=0 " + PathOfMp3(song)), "Summer\n");

    std::filesystem::rename(moved, path);
    song.mp3 = nullptr;
    progress.change = [&] { std::ofstream(path, std::ios::app) << "more"; };
    EXPECT_EQ(MakeMp3File(progress, song, kLevel, error), LTaskResult::Failed);
    EXPECT_THAT(error.message, HasSubstr("It changed while it was read"));
}

// Sticks don't tell when a song's titles were edited by a program that keeps its date: it is as long as before.
TEST(Mp3File, IsNotMadeOfTheNextMemoryCardsSong)
{
    const TemporaryFolder folder;
    std::filesystem::create_symlink("/bin/true", folder / "memo.raw"); // older than this program
    LAudioCDTrack song = Song(folder / "memo.raw");
    song.raw_format = {.sample_rate = 8000, .codec = LRawAudioFormat::kUInt8};
    const LSoundTime duration = LSoundTime(song.size) / 8;
    song.size--;
    for (const auto& [difference, result] :
        {std::pair{0, LTaskResult::Done}, {-1000, LTaskResult::Failed}, {1000, LTaskResult::Failed}}) {
        song.duration = duration + difference;
        song.mp3 = nullptr;
        BurnErrorCode error;
        EXPECT_EQ(Make(song, 0, &error), result) << difference;
        EXPECT_THAT(error.message, HasSubstr(result == LTaskResult::Done ? "" : "another file has taken its place"));
    }
}

TEST(Mp3File, IsNotTheOldOneWhenItsFolderWasExportedAnew)
{
    const TemporaryFolder folder;
    const std::string make = "sox -n -r 44100 -c 2 " + (folder / "song.wav") + " synth 3 sine ";
    OutputOf(make + "400");
    LAudioCDTrack song = Song(folder / "song.wav");
    ASSERT_EQ(Make(song, 0), LTaskResult::Done);
    const time_t before = time(nullptr) - kHour / 2; // whole hours are no difference
    song.listed = {.changed = before, .folder = {.made = before}};
    OutputOf(make + "600");
    EXPECT_FALSE(IsMp3FileUpToDate(song));
    song.mp3 = nullptr;
    BurnErrorCode error;
    EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
    EXPECT_THAT(error.message, HasSubstr("another file has taken its place"));
}

TEST(Mp3File, ThatFillsTheDiskTellsSo)
{
    const TemporaryFolder songs;
    OutputOf("sox -n -r 44100 -c 2 " + (songs / "song.wav") + " synth 120 pinknoise");
    OnSmallVolume(400'000, [&songs](const std::string& small) {
        LSettings::SetString("Settings", "TempFolder", small);
        LAudioCDTrack song = Song(songs / "song.wav");
        for (const int64_t told : {song.duration, int64_t(120'000)}) { // too short, so that it is seen late; and right
            song.duration = told;
            BurnErrorCode error;
            EXPECT_EQ(Make(song, 0, &error), LTaskResult::Failed);
            EXPECT_EQ(error.code, kNoHardDriveSpace);
            EXPECT_THAT(error.message, HasSubstr("No space left on device"));
        }
    });
}

// Whoever gives up a disc because its temporary files don't answer isn't held up by what they leave.
TEST(Mp3File, InAFolderThatHangsIsLeftThereAndGoesLater)
{
    const TemporaryFolder songs;
    OutputOf("sox -n -r 44100 -c 2 " + (songs / "song.wav") + " synth 3 sine 400");
    LAudioCDTrack song = Song(songs / "song.wav");
    ASSERT_EQ(Make(song, 0), LTaskResult::Done);
    const std::string folder = std::filesystem::path(PathOfMp3(song)).parent_path(), hangs = folder + ".hangs";
    std::ofstream(hangs) << "";
    const auto given_up = std::async(std::launch::async, [&song] { song.mp3 = nullptr; });
    EXPECT_EQ(given_up.wait_for(std::chrono::seconds(5)), std::future_status::ready);
    EXPECT_EQ(access(folder.c_str(), F_OK), 0);
    std::filesystem::remove(hangs);
    while (std::filesystem::exists(folder))
        std::this_thread::yield();
}
