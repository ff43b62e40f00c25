/*
 * Checks ConvertSongs, which turns a list of tracks into MP3 files and hands each finished one to
 * a callback. The tests generate sound with sox, lame and ffmpeg in a temporary folder, describe
 * the files as tracks with Song(), and compare what the callback receives with what they expect.
 * Results must come in list order and on the caller's thread, equal to those of converting each
 * song alone. The other two tests look at the running conversion from outside: how many files it
 * holds open, and whether it ends while one song is stuck.
 */
#include "compilation/mp3_conversion.h"

#include "audioformats/mp3_source.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <thread>

using testing::ElementsAre;

namespace {

LAudioCDTrack Song(const std::string& path)
{
    // With an error code, file_size does not throw for a file that is absent but returns the
    // largest uintmax_t, so "gone.wav" still becomes a track.
    std::error_code missing;
    return {.path = path,
        .name = LGetFileTitle(path),
        .title = LGetFileTitle(path),
        .artist = {},
        .genre = {},
        .duration = 60'000,
        .size = std::filesystem::file_size(path, missing),
        .is_mp3 = LIsMP3File(path)};
}

std::string ContentOf(const std::string& path)
{
    std::string content;
    EXPECT_TRUE(LReadFileBytes(path, content)) << path;
    return content;
}

} // namespace

// The first one takes longest.
TEST(Mp3Conversion, GivesTheSongsInTheirOrderAsEachAloneWouldBe)
{
    const TemporaryFolder folder;
    OutputOf(
        "cd " + folder.Path() +
        " && sox -R -n -r 44100 -c 2 a.wav synth 30 pinknoise && sox a.wav b.flac trim 3 5 && "
        "sox a.wav -r 48000 -c 1 c.wav trim 9 2 && sox a.wav d.ogg trim 5 4 && "
        "ffmpeg -v error -ss 3 -t 6 -i a.wav -c:a aac e.m4a && sox a.wav -t wav - trim 7 5 | lame --quiet - f.mp3");
    std::fstream(folder / "b.flac").seekp(200'000).write("damage", 6);
    std::vector<LAudioCDTrack> songs;
    // The second pass leaves out a.wav, which makes 7 + 6 = 13 songs, and six of the paths occur
    // twice.
    for (int i = 0; i < 2; i++)
        for (const char* name : {"a.wav", "b.flac", "gone.wav", "c.wav", "d.ogg", "e.m4a", "f.mp3"})
            if (i == 0 || name[0] != 'a')
                songs.push_back(Song(folder / name));

    for (const int level : {0, 90}) {
        SCOPED_TRACE(level);
        RecordingProgress progress;
        // Needs no lock, because take has to run on the calling thread, which its first check
        // verifies.
        size_t next = 0;
        const std::thread::id caller = std::this_thread::get_id();
        const auto take = [&](ConvertedSong& song) {
            EXPECT_EQ(std::this_thread::get_id(), caller);
            LAudioCDTrack alone = songs.at(next++);
            EXPECT_EQ(song.track.path, alone.path);
            BurnErrorCode error;
            LNullTaskProgress unseen;
            EXPECT_EQ(song.result, MakeMp3File(unseen, alone, level, error)) << alone.path;
            if (song.result != LTaskResult::Done)
                EXPECT_EQ(song.error.message, error.message);
            else
                EXPECT_TRUE(ContentOf(PathOfMp3(song.track)) == ContentOf(PathOfMp3(alone))) << alone.path;
            // Done even for a song that failed, so the conversion goes on past "gone.wav" and the
            // whole call can still end with Done.
            return LTaskResult::Done;
        };
        EXPECT_EQ(ConvertSongs(progress, songs, level, take), LTaskResult::Done);
        EXPECT_EQ(next, songs.size());
        EXPECT_TRUE(std::ranges::is_sorted(progress.Fractions()));
    }
}

// Whoever is the third or tenth there is refused.
TEST(Mp3Conversion, ReadsOneFileAtOnceFromAnFtpServer)
{
    const TemporaryFolder folder;
    const std::string server = folder / "gvfs/ftp:host=box/";
    std::filesystem::create_directories(server);
    std::vector<LAudioCDTrack> songs;
    for (const char* name : {"a.wav", "b.wav", "c.wav", "d.wav"}) {
        OutputOf("sox -n -r 44100 -c 2 " + (server + name) + " synth 20 pinknoise");
        songs.push_back(Song(server + name));
    }
    struct : LNullTaskProgress {
        std::string folder;
        size_t most = 0;
        void SetProgress(double) override
        {
            // Holds paths, not descriptors, so one song opened twice at the same moment counts
            // once.
            std::set<std::string> open;
            // A descriptor can be closed between the listing and read_symlink. The call then
            // returns an empty path instead of throwing, and the prefix doesn't match.
            std::error_code closed;
            for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd"))
                if (const std::string path = std::filesystem::read_symlink(file, closed); path.starts_with(folder))
                    open.insert(path);
            most = std::max(most, open.size());
        }
    } progress;
    // Must be set before the conversion starts, since each path would match an empty prefix.
    progress.folder = server;
    EXPECT_EQ(ConvertSongs(progress, songs, 0, [](ConvertedSong& song) { return song.result; }), LTaskResult::Done);
    // A value of 0 would mean that no song was ever seen open, so the test demands exactly 1.
    EXPECT_EQ(progress.most, 1);
}

TEST(Mp3Conversion, EndsAtOnceThoughASongDoesNotAnswer)
{
    const SimulatedBurner its_computer;
    const TemporaryFolder folder;
    std::vector<LAudioCDTrack> songs;
    for (const char* name : {"a.wav", "b.wav", "c.wav"}) {
        OutputOf("sox -n -r 44100 -c 2 " + (folder / name) + " synth 2 sine 400");
        songs.push_back(Song(folder / name));
    }
    const std::string stalls = folder / "b.wav.stalls";
    std::ofstream(stalls) << "";
    std::vector<std::string> taken;
    std::atomic<size_t> count = 0;
    CancellableTask task([&](LTaskProgress& progress) {
        return ConvertSongs(progress, songs, 0, [&](ConvertedSong& song) {
            taken.push_back(song.track.name);
            count++;
            return song.result;
        });
    });
    // Waits until "a" was handed over, so that the task is ended while "b" is stuck.
    while (count == 0)
        std::this_thread::yield();
    EXPECT_TRUE(task.EndsWithin(5000));
    // Removed only after the check. Without the stall, b.wav could finish and the test would prove
    // nothing.
    std::filesystem::remove(stalls);
    EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    EXPECT_THAT(taken, ElementsAre("a"));
}
