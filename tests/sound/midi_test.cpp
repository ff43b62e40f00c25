/*
 * Builds MIDI files from lines of text with the command csvmidi and follows them through loading,
 * saving and playing. Make returns the bytes of a file; Load parses them into an LMidiSequence,
 * while Open writes them to the test's folder and opens them as a source. Ticks become time by the
 * division of 96 and the tempos, and time becomes frames at 44100 a second. The sound is stereo,
 * so an index into samples is twice the frame.
 */
#include "sound/midi/midi_sequence.h"
#include "sound/midi/midi_source.h"

#include "support/command.h"
#include "support/recording_progress.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>
#include <random>
#include <span>

namespace {

class MidiFiles : public testing::Test {
protected:
    // A file from lines as csvmidi reads them; its header names a division of 96.
    std::string Make(int format, int tracks, const std::string& lines)
    {
        // The unnamed stream closes the file at the end of this statement, before csvmidi reads
        // it.
        std::ofstream(m_folder / "song.csv") << "0, 0, Header, " << format << ", " << tracks << ", 96\n"
                                             << lines << "0, 0, End_of_file\n";
        return OutputOf("csvmidi " + m_folder / "song.csv");
    }

    LMidiSequence Load(const std::string& file)
    {
        LMidiSequence song;
        EXPECT_EQ(song.Load(m_progress, file), LTaskResult::Done);
        return song;
    }

    LSoundSource Open(const std::string& file)
    {
        // Each call writes over the same song.mid, even while a source opened before is still to
        // be read, so a source must not need the file after opening.
        const std::string path = m_folder / "song.mid";
        std::ofstream(path, std::ios::binary) << file;
        return LOpenMidiFileSource(path, m_progress);
    }

    TemporaryFolder m_folder;
    RecordingProgress m_progress;
};

// Eight quarter notes at the usual tempo, eight at half of it, and a violin that begins a second behind the change.
constexpr const char* kSlowerSong = "1, 0, Start_track\n"
                                    "1, 768, Tempo, 1000000\n"
                                    "1, 1536, End_track\n"
                                    "2, 0, Start_track\n"
                                    "2, 0, Program_c, 0, 40\n"
                                    "2, 864, Note_on_c, 0, 69, 120\n"
                                    "2, 1536, Note_off_c, 0, 69, 0\n"
                                    "2, 1536, End_track\n";

// Gives a frame, as halving makes left and right one. If nothing is louder than 0.003, the result
// is the number of frames read.
size_t FirstSoundIn(const std::vector<float>& samples)
{
    return size_t(std::ranges::find_if(samples, [](float s) { return std::abs(s) > 0.003f; }) - samples.begin()) / 2;
}

} // namespace

TEST_F(MidiFiles, OfOneTrackGetOneForEachChannel)
{
    const LMidiSequence song = Load(Make(0, 1,
        "1, 0, Start_track\n1, 0, Title_t, \"Waltz\"\n1, 10, Note_on_c, 0, 60, 100\n1, 20, Note_on_c, 9, 35, 90\n"
        "1, 40, Note_off_c, 0, 60, 0\n1, 40, End_track\n"));
    // Only channels 0 and 9 are used, yet ten tracks come of it: the channel's number is the
    // track's index, and channel 5 between them is empty.
    ASSERT_EQ(song.tracks.size(), 10);
    EXPECT_EQ(song.name, "Waltz");
    EXPECT_THAT(
        song.tracks[0].events, testing::ElementsAre(LMidiEvent{10, 0x90, 60, 100}, LMidiEvent{40, 0x80, 60, 0}));
    EXPECT_THAT(song.tracks[9].events, testing::ElementsAre(LMidiEvent{20, 0x99, 35, 90}));
    EXPECT_THAT(song.tracks[5].events, testing::IsEmpty());
}

TEST_F(MidiFiles, KeepTheirNotesWhenTheyAreWrittenAgain)
{
    const std::string long_name(200, 'n');
    // Lengths and waiting times in MIDI files take seven bits a byte, so 200 and 300 need two
    // bytes, and the 19700 ticks up to the pitch bend need three. The two Program_c at one tick
    // must keep their order.
    const std::string notes = "2, 0, Start_track\n"
                              "2, 0, Title_t, \"" +
                              long_name +
                              "\"\n"
                              "2, 0, Program_c, 1, 5\n"
                              "2, 0, Program_c, 1, 7\n"
                              "2, 300, Note_on_c, 1, 0, 64\n"
                              "2, 20000, Pitch_bend_c, 1, 8191\n"
                              "2, 40000, Note_off_c, 1, 0, 0\n"
                              "2, 40000, End_track\n";
    const std::string file = Make(1, 3,
        "1, 0, Start_track\n1, 0, Copyright_t, \"us\"\n1, 0, Title_t, \"Song\"\n1, 96, Tempo, 250000\n1, 96, "
        "End_track\n" +
            notes +
            "3, 0, Start_track\n3, 5, System_exclusive, 3, 67, 18, 247\n3, 48, Tempo, 600000\n"
            "3, 48, Time_signature, 3, 2, 24, 8\n3, 50, Note_on_c, 2, 60, 1\n3, 50, End_track\n");
    const LMidiSequence song = Load(file);
    EXPECT_EQ(song.name, "Song");
    EXPECT_EQ(song.notice, "us");
    ASSERT_EQ(song.tracks.size(), 2) << "a chunk without notes makes no track";

    // What others read in ours: tempos in order of time, then the tracks.
    std::ofstream(m_folder / "ours.mid", std::ios::binary) << song.Save();
    // The tempo and time signature of the third chunk move into the first, sorted by time: 48
    // before 96. With two tracks of notes that makes three, as the header says.
    const std::string ours = OutputOf("midicsv " + m_folder / "ours.mid");
    EXPECT_THAT(ours, testing::HasSubstr("0, 0, Header, 1, 3, 96\n"));
    EXPECT_THAT(
        ours, testing::HasSubstr("1, 48, Time_signature, 3, 2, 24, 8\n1, 48, Tempo, 600000\n1, 96, Tempo, 250000\n"));
    EXPECT_THAT(ours, testing::HasSubstr(notes));
    EXPECT_THAT(ours, testing::HasSubstr("3, 50, Note_on_c, 2, 60, 1\n"));
}

TEST_F(MidiFiles, TellTheTimeByTheirTempos)
{
    EXPECT_EQ(LMidiTicksToMs(96, 96, {}), 500);
    EXPECT_EQ(LMidiTicksToMs(192, 96, {{96, 250000}}), 750);
    const LSoundSource source = Open(Make(1, 2, kSlowerSong));
    EXPECT_EQ(source->GetError(), kSoundHealthy);
    // 768 ticks are eight quarter notes of half a second, the next 768 are eight of a whole one:
    // 12 s * 44100.
    EXPECT_EQ(source->GetLength(), 529'200);
}

TEST_F(MidiFiles, SoundWhereTheirNotesStand)
{
    const LSoundSource source = Open(Make(1, 2, kSlowerSong));
    constexpr int kNote = 5 * 44'100;
    EXPECT_NEAR(double(FirstSoundIn(ReadSound(source, source->GetLength()))), kNote, 1764);

    constexpr int kPlace = 4 * 44'100 + 333; // behind the change of tempo
    // A seek has to reckon with both tempos. The note begins at 5 s, so from here it must come
    // 43767 frames later, give or take 40 ms.
    source->Seek(kPlace);
    EXPECT_NEAR(double(FirstSoundIn(ReadSound(source, 3 * 44'100))), kNote - kPlace, 1764);

    source->Seek(-1000);
    EXPECT_NEAR(double(FirstSoundIn(ReadSound(source, 6 * 44'100))), kNote + 1000, 1764);
    source->Seek(source->GetLength() - 10);
    const std::vector<float> end = ReadSound(source, 1000);
    EXPECT_THAT(std::span(end).subspan(20), testing::Each(0));
}

// Normalising measures the first pass, and the second is burned.
// Many songs choose them in a track without notes.
TEST_F(MidiFiles, BeginWithTheirInstruments)
{
    const std::string notes = "0, Note_on_c, 0, 69, 120\n2, 192, Note_off_c, 0, 69, 0\n2, 192, End_track\n";
    const std::string start = "1, 0, Start_track\n", next = "1, 0, End_track\n2, 0, Start_track\n";
    const LSoundSource apart = Open(Make(1, 2, start + "1, 0, Program_c, 0, 56\n" + next + "2, " + notes));
    const LSoundSource together = Open(Make(1, 2, start + next + "2, 0, Program_c, 0, 56\n2, " + notes));
    // A program change in another track at the same tick must reach the channel before the note
    // does, or the two songs would sound different.
    EXPECT_EQ(ReadSound(apart, apart->GetLength()), ReadSound(together, together->GetLength()));
}

TEST_F(MidiFiles, EndWithoutAClick)
{
    const LSoundSource source = Open(Make(1, 1,
        "1, 0, Start_track\n1, 0, Program_c, 0, 56\n1, 0, Note_on_c, 0, 69, 120\n1, 192, Note_off_c, 0, 69, 0\n1, 192, "
        "End_track\n"));
    const std::vector<float> sound = ReadSound(source, source->GetLength());
    // Both numbers count samples, two to a frame: 10000 from the end is about 113 ms, where the
    // note still sounds. The last 50 are 25 frames and have to be nearly silent.
    const auto loudest = [&](size_t from_end, size_t count) {
        return *std::max_element(sound.end() - from_end, sound.end() - from_end + count);
    };
    EXPECT_GT(loudest(10000, 1000), 0.02);
    EXPECT_LT(loudest(50, 50), 0.002);
}

TEST_F(MidiFiles, LetTheirLastChordRingOut)
{
    const std::string notes =
        "1, 0, Start_track\n1, 0, Program_c, 0, 0\n1, 0, Note_on_c, 0, 57, 120\n"
        "1, 0, Note_on_c, 0, 69, 120\n1, 192, Note_off_c, 0, 57, 0\n1, 192, Note_off_c, 0, 69, 0\n";
    const LSoundSource source = Open(Make(1, 1, notes + "1, 192, End_track\n"));
    const LSoundTime end = source->GetLength();
    // The last 50 ms are left out of the comparison, since a song that does not ring out is turned
    // down at its end.
    const std::vector<float> song = ReadSound(source, end - 44'100 / 20);
    source->LetRingOut();
    const LSoundTime length = source->GetLength();
    EXPECT_GT(length, end + 4410);
    EXPECT_LE(length, end + 3 * 44'100);
    source->LetRingOut();
    EXPECT_EQ(source->GetLength(), length);

    source->Seek(0);
    const std::vector<float> sound = ReadSound(source, length);
    EXPECT_TRUE(std::equal(song.begin(), song.end(), sound.begin()));
    const auto peak = [&sound](LSoundTime from) {
        return *std::max_element(sound.begin() + 2 * from, sound.begin() + 2 * (from + 441));
    };
    EXPECT_GT(peak(end), 0.005);
    EXPECT_LT(peak(length - 441), 0.003);

    // The notes end after 1 s and the track after 10 s, so nothing rings any more and the length
    // stays.
    const LSoundSource silent_end = Open(Make(1, 1, notes + "1, 1920, Control_c, 0, 7, 100\n1, 1920, End_track\n"));
    const LSoundTime told = silent_end->GetLength();
    silent_end->LetRingOut();
    EXPECT_EQ(silent_end->GetLength(), told);
}

TEST_F(MidiFiles, SoundTheSameEachTime)
{
    const LSoundSource source = Open(Make(1, 2, kSlowerSong));
    const std::vector<float> first = ReadSound(source, source->GetLength());
    // Leaves the source in the middle of the note; what still sounds there must not leak into the
    // next pass.
    source->Seek(300'000);
    ReadSound(source, 5000);
    source->Seek(0);
    EXPECT_TRUE(ReadSound(source, source->GetLength()) == first);
}

TEST_F(MidiFiles, MayBeDamagedAnywhere)
{
    LMidiSequence song;
    // The 14 has to be given, as the text holds zero bytes. The header claims 65535 tracks and
    // none follow, which is no failure.
    const std::string many_tracks("MThd\0\0\0\6\0\1\xFF\xFF\0\x60", 14);
    EXPECT_EQ(song.Load(m_progress, many_tracks), LTaskResult::Done);
    EXPECT_EQ(song.tracks.size(), 0);
    const std::string no_division("MThd\0\0\0\6\0\1\0\1\0\0", 14);
    EXPECT_EQ(song.Load(m_progress, no_division), LTaskResult::Failed);
    // The chunk claims almost 4 GB and three bytes follow, so its size has to be held against what
    // is left.
    const std::string long_chunk = many_tracks + std::string("MTrk\xFF\xFF\xFF\xF0", 8) + "abc";
    EXPECT_EQ(song.Load(m_progress, long_chunk), LTaskResult::Failed);

    const std::string whole = Make(1, 2, kSlowerSong);
    // No result is asked for: a file cut off anywhere may load or fail, but must not crash. The
    // same song is loaded into each time.
    for (size_t size = 0; size < whole.size(); size++)
        song.Load(m_progress, whole.substr(0, size));
    std::mt19937 random(1);
    for (int i = 0; i < 20'000; i++) {
        std::string file = whole;
        for (int flips = 1 + i % 5; flips > 0; flips--)
            file[random() % file.size()] = char(random());
        if (song.Load(m_progress, file) != LTaskResult::Done)
            continue;
        LMidiSequence again;
        // What could be loaded from a damaged file must be readable once saved. Every thousandth
        // file is played too, if it loads.
        EXPECT_EQ(again.Load(m_progress, song.Save()), LTaskResult::Done);
        if (i % 1000 == 0)
            ReadSound(Open(file), 44'100);
    }
}

TEST_F(MidiFiles, WhoseTrackRunsOverItsEndPlayUpToThere)
{
    std::string file =
        Make(0, 1, "1, 0, Start_track\n1, 0, Note_on_c, 0, 60, 100\n1, 96, Note_off_c, 0, 60, 0\n1, 96, End_track\n");
    file[file.size() - 1] = 100; // the end of the track claims 100 bytes
    EXPECT_EQ(Load(file).tracks[0].events.size(), 2);
}
