#include "discrec/writejobs/audio_cd_job.h"
#include "discrec/writejobs/other_program.h"
#include "foundation/files/standard_folders.h"
#include "platform/optical/disc_writer.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/temporary_folder.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <sstream>
#include <thread>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr size_t kBlock = 2352;

std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

std::string DiscSound(const SimulatedBurner& burner)
{
    return ContentOf(burner.Folder() + "/disc.audio");
}

// The samples as a disc has them.
std::string SamplesOf(const std::string& path, const std::string& effects = {})
{
    return OutputOf("sox -D " + path + " -t raw -r 44100 -c 2 -b 16 -e signed - " + effects);
}

LAudioCDTrack Song(
    const std::string& path, int milliseconds, const std::string& title = {}, const std::string& artist = {})
{
    return {.path = path,
        .name = title,
        .title = title,
        .artist = artist,
        .genre = {},
        .duration = milliseconds,
        .size = std::filesystem::file_size(path)};
}

AudioCdBurnJob ToDisc(std::vector<LAudioCDTrack> songs, int pause = 2)
{
    AudioCdBurnJob job(std::move(songs));
    job.settings = {};
    job.settings.CDDrive = 0;
    job.settings.CDLoadEject = false;
    job.settings.AudioPause = pause;
    job.settings.SAO = job.settings.CDText = true;
    return job;
}

LTaskResult Write(AudioCdBurnJob& job)
{
    LNullTaskProgress progress;
    return WriteAudioCd(progress, job);
}

// A concert of 13 seconds, cut where no block ends.
class Concert : public testing::Test {
protected:
    Concert()
    {
        OutputOf("sox -R -n -r 44100 -c 2 -b 16 " + whole + " synth 13.0007 pinknoise vol 0.6 fade 0.5 0");
        OutputOf("sox " + whole + " " + (folder / "1.wav") + " trim 0 180811s");
        OutputOf("sox " + whole + " " + (folder / "2.flac") + " trim 180811s 186688s");
        OutputOf("sox " + whole + " " + (folder / "3.wav") + " trim 367499s");
        songs = {Song(folder / "1.wav", 4100, "One", "Dvo\u0159\u00e1k"), Song(folder / "2.flac", 4233, "Two"),
            Song(folder / "3.wav", 4667, "Three")};
    }

    const TemporaryFolder folder;
    const std::string whole = folder / "whole.wav";
    std::vector<LAudioCDTrack> songs;
};

} // namespace

TEST_F(Concert, GoesOnWithoutAPauseByteForByte)
{
    ASSERT_TRUE(
        SamplesOf(folder / "1.wav") + SamplesOf(folder / "2.flac") + SamplesOf(folder / "3.wav") == SamplesOf(whole))
        << "cut wrongly";
    SimulatedBurner burner;
    burner.Insert("type cd-r\nshift 600");
    AudioCdBurnJob job = ToDisc(songs);
    LNullTaskProgress progress;
    ASSERT_EQ(PrepareMusic(progress, job), LTaskResult::Done);
    job.settings.AudioPause = 0; // chosen when another disc was needed
    job.settings.Verify = true;
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;

    const std::string disc = DiscSound(burner), samples = SamplesOf(whole);
    EXPECT_EQ(disc.size(), (samples.size() + kBlock - 1) / kBlock * kBlock);
    EXPECT_TRUE(disc.starts_with(samples));
    EXPECT_EQ(disc.find_first_not_of('\0', samples.size()), std::string::npos);
    // The block in which one song ends and the next begins belongs to the next.
    EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 307 audio\ntrack 1 307 317 audio\ntrack 1 624 352 audio"));
}

TEST_F(Concert, GoesToNoDriveThatHasTheNumberOfTheChosenOneByNow)
{
    SimulatedBurner chosen;
    const SimulatedBurner other(&chosen);
    chosen.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    job.settings.ChooseDrive(0);
    chosen.SwapNumbers();
    EXPECT_EQ(Write(job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kDriveNotResponding);
    EXPECT_FALSE(std::filesystem::exists(chosen.Folder() + "/disc.audio"));
}

TEST_F(Concert, IsTheSameDiscAsOtherProgramsWrite)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    job.SetAlbum("Live in Zürich", "Somebody");
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    ASSERT_EQ(job.result.entries.size(), 1u);
    EXPECT_EQ(job.result.entries[0].code, kNameChanged);
    EXPECT_THAT(job.result.entries[0].message, HasSubstr("\"Dvorák\""));
    EXPECT_THAT(OutputOfProgram(burner, "cdrskin dev=/dev/sr0 cdtext_to_v07t=- 2>/dev/null | iconv -f latin1 -t utf8"),
        AllOf(HasSubstr("Album Title         = Live in Zürich\n"), HasSubstr("Track 01 Artist     = Dvorák\n"),
            HasSubstr("Track 03 Title      = Three\n")));

    std::ofstream toc(folder / "album.toc");
    toc << "CD_DA\nCD_TEXT { LANGUAGE_MAP { 0 : EN } LANGUAGE 0 { TITLE \"Live in Z\\374rich\" PERFORMER \"Somebody\" "
           "} }\n";
    OutputOf("sox " + (folder / "2.flac") + " " + (folder / "2.wav"));
    for (const char* track : {"1", "2", "3"})
        toc << "TRACK AUDIO\nCD_TEXT { LANGUAGE 0 { TITLE \"" << songs[track[0] - '1'].title << "\" PERFORMER \""
            << (track[0] == '1' ? "Dvor\\341k" : "") << "\" } }\n"
            << (track[0] == '1' ? "" : "PREGAP 0:2:0\n") << "FILE \"" << folder / track << ".wav\" 0\n";
    toc.close();
    SimulatedBurner other;
    other.Insert("type cd-r");
    OutputOfProgram(other, "cdrdao write --device /dev/sr0 --driver generic-mmc:0x10 -n " + (folder / "album.toc"));
    EXPECT_EQ(burner.DiscText(), other.DiscText());
    EXPECT_TRUE(DiscSound(burner) == DiscSound(other));
    const size_t texts = 18 * 6; // what follows tells their sizes
    EXPECT_EQ(ContentOf(burner.Folder() + "/disc.cdtext").substr(0, texts),
        ContentOf(other.Folder() + "/disc.cdtext").substr(0, texts));
}

// Rows of question marks would stand there in place of "Track 1".
TEST_F(Concert, HasOnlyTitlesThatCanBeRead)
{
    songs[0].title = "Песня";
    songs[0].artist = "Кино 1988";
    songs[1].title = "Fu\u0308\u00DFe"; // as a Mac writes names
    songs[2].title = "F\xFC\xDF"
                     "e";
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    EXPECT_THAT(OutputOfProgram(burner, "cdrskin dev=/dev/sr0 cdtext_to_v07t=- 2>/dev/null | iconv -f latin1 -t utf8"),
        AllOf(HasSubstr("Track 02 Title      = Füße\n"), HasSubstr("Track 03 Title      = Füße\n"), Not(HasSubstr("?")),
            Not(HasSubstr("1988"))));
    ASSERT_EQ(job.result.entries.size(), 2u);
    EXPECT_THAT(job.result.entries[0].message, HasSubstr("don't show \"Песня\""));
}

TEST_F(Concert, IsComparedWithTheDisc)
{
    struct Case {
        const char* disc;
        int error;
    };
    for (const Case& c :
        {Case{"shift -1999", kNoErrors}, {"shift 2001", kVerificationFailed}, {"forgets 700", kVerificationFailed},
            {"scratch 700", kVerificationFailed}, {"hides-tracks", kVerificationFailed}}) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        burner.Insert(std::string("type cd-r\n") + c.disc);
        AudioCdBurnJob job = ToDisc(songs);
        job.settings.Verify = true;
        EXPECT_EQ(Write(job), c.error ? LTaskResult::Failed : LTaskResult::Done);
        EXPECT_EQ(job.result.code, c.error) << job.result.message;
    }
}

// It lies ready on a stick or share, which goes away in the middle.
TEST_F(Concert, DoesNotBlameTheDiscWhenItsOwnFileIsLost)
{
    struct : LNullTaskProgress {
        void SetText(std::string_view text, int) override
        {
            if (text != lost_at)
                return;
            std::error_code ignored;
            for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd"))
                if (std::filesystem::read_symlink(file, ignored).native().find("/music") != std::string::npos)
                    std::filesystem::resize_file(file, 500 * kBlock);
        }
        std::string_view lost_at;
    } progress;
    for (const auto& [lost_at, error] : {std::pair("Looking at the disc...", kAudioUnreadable),
             {"Comparing the disc with your songs...", kVerificationFailed}}) {
        SCOPED_TRACE(lost_at);
        progress.lost_at = lost_at;
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        AudioCdBurnJob job = ToDisc(songs);
        job.settings.Verify = true;
        EXPECT_EQ(WriteAudioCd(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, error);
        EXPECT_THAT(job.result.message, HasSubstr(LGetTempFolder() + ": "));
    }
}

TEST_F(Concert, TellsWhenItsTitlesAreNotOnTheDisc)
{
    for (const auto& [disc, in_one_session, pause, second_track] :
        {std::tuple("type cd-r\nhides-lead-in", true, 0, "track 1 307 "),
            {"type cd-r\nrefuses-texts", true, 0, "track 1 307 "}, {"type cd-r", false, 2, "track 1 458 "}}) {
        SCOPED_TRACE(disc);
        SimulatedBurner burner;
        burner.Insert(disc);
        AudioCdBurnJob job = ToDisc(songs, pause);
        job.settings.SAO = in_one_session;
        job.settings.Verify = true;
        ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
        ASSERT_EQ(job.result.entries.size(), 1u);
        EXPECT_EQ(job.result.entries[0].code, kTextsMissing);
        EXPECT_THAT(burner.DiscText(), HasSubstr(second_track));
    }
}

TEST_F(Concert, HasItsTitlesAlsoWhenTheRecorderCantReadThem)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\nhides-texts");
    AudioCdBurnJob job = ToDisc(songs);
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    EXPECT_THAT(ContentOf(burner.Folder() + "/disc.cdtext"), HasSubstr("Two"));
    for (const BurnErrorEntry& entry : job.result.entries)
        EXPECT_NE(entry.code, kTextsMissing);
}

TEST_F(Concert, TellsWhenItHasPausesThatNobodyWanted)
{
    for (const auto& [pause, in_one_session, remarks] : {std::tuple{0, false, 1u}, {0, true, 0u}, {2, false, 0u}}) {
        SCOPED_TRACE(testing::Message() << pause << in_one_session);
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        AudioCdBurnJob job = ToDisc(songs, pause);
        job.settings.SAO = in_one_session;
        job.settings.CDText = false;
        ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
        ASSERT_EQ(job.result.entries.size(), remarks);
        if (remarks)
            EXPECT_THAT(job.result.entries[0].message, HasSubstr("pauses of 2 seconds"));
    }
}

// Songs that run into each other keep the differences between them; others become as loud as they can.
TEST_F(Concert, IsNormalizedAsOnePiece)
{
    const std::string quiet = folder / "quiet.wav", full = folder / "full.wav";
    OutputOf("sox -R -n -r 44100 -c 2 -b 16 " + quiet + " synth 5 sine 441 vol 0.25 fade 0.5 0 0.5");
    OutputOf("sox -R -n -r 44100 -c 2 -b 16 " + full + " synth 5 sine 441 fade 0.5 0 0.5 gain -n");
    songs.push_back(Song(quiet, 5000));
    songs.push_back(Song(full, 5000));
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs, 0);
    job.normalize_level = 100;
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;

    const auto peak = [](const std::string& samples) {
        int largest = 0;
        for (size_t at = 0; at + 1 < samples.size(); at += 2) {
            int16_t sample;
            memcpy(&sample, &samples[at], 2);
            largest = std::max(largest, std::abs(int(sample)));
        }
        return largest;
    };
    const std::string disc = DiscSound(burner), concert = SamplesOf(whole);
    const double gain = 32767.0 / peak(concert);
    const size_t first = SamplesOf(songs[0].path).size();
    EXPECT_GE(peak(disc.substr(0, concert.size())), 32766);
    EXPECT_NEAR(peak(disc.substr(0, first)), gain * peak(concert.substr(0, first)), 1);
    EXPECT_GE(peak(disc.substr(concert.size(), SamplesOf(quiet).size())), 32766);
    EXPECT_NE(disc.find(SamplesOf(full)), std::string::npos) << "was at its peak already";
}

TEST_F(Concert, IsReadyForFurtherCopies)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    const std::string first = DiscSound(burner);
    for (const LAudioCDTrack& song : songs)
        std::filesystem::remove(song.path);
    burner.Insert("type cd-r");
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    EXPECT_TRUE(DiscSound(burner) == first);
}

// Whatever is wrong with a song shows before the disc is touched.
TEST_F(Concert, WithABrokenSongCostsNoDisc)
{
    const std::string song = songs[1].path, good = ContentOf(song);
    struct Case {
        const char* what;
        std::function<void()> harm;
    };
    for (const Case& c : {Case{"is gone", [&] { std::filesystem::remove(song); }},
             Case{"is no song", [&] { std::ofstream(song) << "text"; }},
             Case{"is damaged", [&] { std::fstream(song).seekp(good.size() / 2).write("damage", 6); }},
             Case{"is cut", [&] { std::filesystem::resize_file(song, good.size() / 2); }},
             Case{"is that of the next folder",
                 [&] { songs[1].listed = {.changed = time(nullptr) - kHour / 2, .since = time(nullptr) + 9}; }}}) {
        SCOPED_TRACE(c.what);
        std::ofstream(song, std::ios::binary) << good;
        c.harm();
        SimulatedBurner burner;
        burner.Insert("type cd-rw\ntrack 1 0 100 data\ncomplete");
        const std::string disc = burner.DiscText();
        AudioCdBurnJob job = ToDisc(songs);
        job.settings.EraseCDRW = true;
        EXPECT_EQ(Write(job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kAudioUnreadable);
        EXPECT_THAT(job.result.message, HasSubstr(song));
        EXPECT_EQ(burner.DiscText(), disc);
    }
}

TEST_F(Concert, IsNotSilentFromWhereItsShareHasGoneAway)
{
    const SharedFile song{.content = ContentOf(whole), .failures = 1000, .reads = 3};
    OnShare({{"song.wav", song}}, [](const std::string& share) {
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        AudioCdBurnJob job = ToDisc({Song(share + "/song.wav", 13000)});
        EXPECT_EQ(Write(job), LTaskResult::Failed);
        EXPECT_THAT(job.result.message, HasSubstr("song.wav: It can't be read to its end"));
        EXPECT_FALSE(std::filesystem::exists(burner.Folder() + "/disc.audio"));
    });
}

TEST_F(Concert, IsNotBurnedWhileASongIsStillWritten)
{
    OutputOf("sox " + whole + " " + songs[1].path + " repeat 29"); // so long that the editor gets its turn
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    {
        const std::jthread editor([song = songs[1].path](const std::stop_token& stop) {
            while (!stop.stop_requested())
                std::filesystem::last_write_time(song, std::filesystem::file_time_type::clock::now());
        });
        EXPECT_EQ(Write(job), LTaskResult::Failed);
    }
    EXPECT_EQ(job.result.code, kAudioUnreadable);
    EXPECT_THAT(job.result.message, AllOf(HasSubstr(songs[1].path), HasSubstr("It changed while it was read")));
    EXPECT_EQ(burner.DiscText(), "type cd-r");
}

TEST_F(Concert, HasTheSongThatIsMovedOrDeletedMeanwhile)
{
    struct : LNullTaskProgress {
        void SetText(std::string_view text, int) override
        {
            if (text == "2.wav")
                tidy();
        }
        std::function<void()> tidy;
    } progress;
    const std::string song = folder / "2.wav", moved = folder / "moved.wav";
    OutputOf("sox " + whole + " " + song + " repeat 29"); // so long that somebody gets his turn
    songs[1] = Song(song, 13000 * 30);
    for (const std::function<void()>& tidy : {std::function([&] { std::filesystem::rename(song, moved); }),
             std::function([&] { std::filesystem::remove(song); })}) {
        progress.tidy = tidy;
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        AudioCdBurnJob job = ToDisc(songs);
        EXPECT_EQ(WriteAudioCd(progress, job), LTaskResult::Done) << job.result.message;
        EXPECT_FALSE(std::filesystem::exists(song));
        if (std::filesystem::exists(moved))
            std::filesystem::rename(moved, song);
    }
}

// What an interrupted copy has left: the player's time still stands in its beginning.
TEST_F(Concert, NeverSkipsAHoleInASong)
{
    const std::string song = folder / "hole.mp3";
    OutputOf("lame --quiet -b 128 " + whole + " " + song);
    std::fstream(song).seekp(100'000).write(std::string(50'000, '\0').data(), 50'000);
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc({Song(song, 13001)});
    EXPECT_EQ(Write(job), LTaskResult::Failed);
    EXPECT_THAT(job.result.message, AllOf(HasSubstr(song), HasSubstr("A part of it is damaged")));
    EXPECT_EQ(burner.DiscText(), "type cd-r");
}

// With one drive: they are read before it takes another disc.
// Its folder doesn't answer: from the start, or once all is decoded and the disc is about to be erased.
TEST_F(Concert, IsCancelledAtOnceWhileASongHangs)
{
    SimulatedBurner burner;
    const std::string used = "type cd-rw\ntrack 1 0 1000 audio\ncomplete";
    burner.Insert(used);
    const std::string hangs = songs[1].path + ".hangs";
    AudioCdBurnJob job = ToDisc(songs);
    job.settings.EraseCDRW = true;
    for (const bool is_decoded : {false, true}) {
        SCOPED_TRACE(is_decoded);
        LNullTaskProgress progress;
        if (is_decoded)
            ASSERT_EQ(PrepareMusic(progress, job), LTaskResult::Done) << job.result.message;
        std::ofstream(hangs) << "";
        CancellableTask task([&job](LTaskProgress& progress) { return WriteAudioCd(progress, job); });
        EXPECT_FALSE(task.Finished().Wait(500));
        EXPECT_TRUE(task.EndsWithin(5000));
        std::filesystem::remove(hangs);
        EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
        EXPECT_EQ(job.result.code, kCanceled);
        EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 1000 audio"));
    }
}

TEST_F(Concert, MayLieOnTheDiscInTheBurner)
{
    struct Case {
        const char* type;
        bool may_erase;
        int reason;
    };
    for (const std::string folder : {"/mounted", "/gvfs/cdda:host=sr0"}) // the second has the songs of a music CD
        for (const auto& [type, may_erase, reason] : {Case{"cd-rw", true, kDiscAlreadyBurned},
                 {"cd-rw", false, kDiscNotEmpty}, {"cd-rom", true, kDiscNotEmpty}, {"cd-rom", false, kDiscNotEmpty}}) {
            SCOPED_TRACE(folder + " " + type + (may_erase ? ", may be erased" : ""));
            SimulatedBurner burner;
            burner.Insert(LFormat("type %s\ntrack 1 0 100 data\ncomplete", type));
            std::filesystem::create_directories(burner.Folder() + folder);
            const std::string on_disc = burner.Folder() + folder + "/1.wav";
            std::filesystem::copy(songs[0].path, on_disc);
            AudioCdBurnJob job = ToDisc({Song(on_disc, 4100)});
            job.settings.EraseCDRW = may_erase;
            EXPECT_EQ(Write(job), LTaskResult::Failed);
            EXPECT_EQ(job.result.code, reason) << job.result.message;
            EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 100 data"));

            std::filesystem::remove(on_disc);
            burner.Insert("type cd-r");
            EXPECT_EQ(Write(job), LTaskResult::Done) << job.result.message;
        }
}

// Whatever its rate and its encoder. A filter that takes silence for what stands beside a song makes it tick there.
TEST(AudioCd, GoesOnFromSongToSongAsOneRecording)
{
    for (const std::string how :
        {"rate=48000 to=flac", "rate=96000 to=wav", "rate=48000 to=opus", "rate=44100 to=mp3"}) {
        SCOPED_TRACE(how);
        const TemporaryFolder folder;
        OutputOf(
            "cd " + folder.Path() + " && " + how +
            " && sox -V1 -R -n -r $rate -c 2 -b 24 all.wav synth 9 sine 80 vol 0.25 fade 0.5 0 0.5 && "
            "sox -V1 all.wav 1.wav trim 0 4.1001 && sox -V1 all.wav 2.wav trim 4.1001 && for i in 1 2; do "
            "[ $to = wav ] || ffmpeg -v error -i $i.wav $i.$to; ffmpeg -v error -i $i.$to -c:a pcm_f32le heard$i.wav; "
            "ln -s $i.$to $i; done && sox -V1 heard1.wav heard2.wav whole.wav");
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        AudioCdBurnJob job = ToDisc({Song(std::filesystem::canonical(folder / "1"), 4100),
                                        Song(std::filesystem::canonical(folder / "2"), 4899)},
            0);
        ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;

        const std::string disc = DiscSound(burner), wanted = SamplesOf(folder / "whole.wav");
        ASSERT_EQ(disc.size(), (wanted.size() + kBlock - 1) / kBlock * kBlock);
        int largest = 0;
        for (size_t at = 0; at < wanted.size(); at += 2) {
            int16_t ours, theirs;
            memcpy(&ours, &disc[at], 2);
            memcpy(&theirs, &wanted[at], 2);
            largest = std::max(largest, std::abs(ours - theirs));
        }
        EXPECT_LT(largest, 33) << "a thousandth of full scale";
    }
}

TEST(AudioCd, RefusesWhatNoDiscTakes)
{
    const TemporaryFolder folder;
    OutputOf("sox -n -r 8000 -c 1 " + (folder / "short.wav") + " synth 1 sine 400");
    const LAudioCDTrack song = Song(folder / "short.wav", 1000);
    struct Case {
        const char* disc;
        size_t songs;
        int error;
        bool tries_more = false;
    };
    for (const Case& c : {Case{"", 1, kNoDisc}, {"type dvd-r", 1, kWrongDisc},
             {"type cd-r\ntrack 1 0 100 audio\ncomplete", 1, kDiscNotEmpty},
             {"type cd-r\ncapacity 749", 2, kDoesNotFit}, // twice the shortest track and a pause
             {"type cd-r\ncapacity 750", 2, kNoErrors},
             {"type cd-r\ncapacity 749", 2, platform::canOverburn() ? kWriteFailed : kDoesNotFit, true},
             {"type cd-r", 100, kTooManyTracks}}) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        if (*c.disc)
            burner.Insert(c.disc);
        AudioCdBurnJob job = ToDisc(std::vector(c.songs, song));
        job.settings.Overburn = c.tries_more;
        EXPECT_EQ(Write(job), c.error ? LTaskResult::Failed : LTaskResult::Done);
        EXPECT_EQ(job.result.code, c.error) << job.result.message;
        if (c.error)
            EXPECT_TRUE(DiscSound(burner).empty());
    }
}

TEST(AudioCd, HasRoomForManyLongTitles)
{
    const TemporaryFolder folder;
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "short.wav") + " synth 1 sine 400");
    std::vector<LAudioCDTrack> songs;
    for (int i = 1; i <= 98; i++) // with one more, the judge would fail
        songs.push_back(Song(folder / "short.wav", 1000, std::to_string(i) + std::string(45, 'x'), "Me"));
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    AudioCdBurnJob job = ToDisc(songs);
    ASSERT_EQ(Write(job), LTaskResult::Done) << job.result.message;
    EXPECT_EQ(job.result.entries.size(), 98u) << "are called otherwise";
    EXPECT_THAT(OutputOfProgram(burner, "cdrskin dev=/dev/sr0 cdtext_to_v07t=-"),
        AllOf(HasSubstr("Track 98 Title      = 98xxxxxxxxxx"), HasSubstr("Track 98 Artist     = Me")));
}
