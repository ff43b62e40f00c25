/*
 * Tests how old Audacity projects are opened as sound, how clips are inserted into a list, and how
 * the audio cache stores sound. The fixture builds a project from the inside out: each block of
 * samples goes to disk and comes back as XML, which is wrapped in clips, tracks and at last a
 * project file that is opened like any other audio file. The tests that look for cache files
 * search the common temporary folder, so they need it to be empty when they start.
 */
#include "audioformats/audio_cache.h"
#include "audioformats/open_audio_file.h"
#include "audioformats/sound_clips.h"
#include "audioformats/wave_bytes.h"
#include "foundation/files/standard_folders.h"
#include "support/memory_sound.h"
#include "support/recording_progress.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class AudacityProject : public testing::Test {
protected:
    // A piece of the project: samples that all have that value.
    std::string Block(int number, float value, int64_t start, int length = 1000)
    {
        // Adding 100 keeps the number at three digits, so block 3 is e0a0b103.au. Blocks of one
        // project need different numbers, or the later one overwrites the file of the earlier.
        const std::string name = "e0a0b" + std::to_string(100 + number) + ".au";
        const std::string folder = m_folder / "song_data/e0a/d0b/";
        std::filesystem::create_directories(folder);
        std::ofstream file(folder + name, std::ios::binary);
        // Six fields of four bytes and the 20 letters behind them make 44 bytes, which is where
        // the second field says the samples begin. The mark is ".snd" backwards because the file
        // is little-endian, 6 means 32-bit floats, and 0xFFFFFFFF leaves the length open, so it
        // has to follow from the file itself.
        file << "dns." << Number(44, 4) << Number(0xFFFFFFFF, 4) << Number(6, 4) << Number(8000, 4) << Number(1, 4)
             << "AudacityBlockFile112";
        for (int i = 0; i < length; i++)
            file.write(reinterpret_cast<const char*>(&value), sizeof value);
        return "<waveblock start=\"" + std::to_string(start) + "\"><simpleblockfile filename=\"" + name +
               "\" len=\"1000\"/></waveblock>";
    }

    // The offset of a clip is in seconds, while the start of a block counts samples within its
    // clip. At 8000 Hz an offset of 0.5 moves a block with start 0 to sample 4000.
    static std::string Clip(const std::string& blocks, const std::string& offset = "0.00000000")
    {
        return "<waveclip offset=\"" + offset + "\"><sequence maxsamples=\"262144\">" + blocks +
               "</sequence></waveclip>";
    }

    static std::string Track(const std::string& clips, const std::string& attributes = {})
    {
        return "<wavetrack rate=\"8000\" " + attributes + ">" + clips + "</wavetrack>";
    }

    LSoundSource Import(const std::string& tracks)
    {
        // The stream is a temporary object that is closed at the end of this statement, so the
        // project is complete on disk before it is opened.
        std::ofstream(m_folder / "song.aup")
            << "<?xml version=\"1.0\" standalone=\"no\" ?>\n<!DOCTYPE project PUBLIC \"-//audacityproject-1.3.0//DTD//"
               "EN\" \"http://audacity.sourceforge.net/xml/audacityproject-1.3.0.dtd\" >\n"
               "<project xmlns=\"http://audacity.sourceforge.net/xml/\" projname=\"song_data\" rate=\"8000.0\">\n"
            << tracks << "</project>\n";
        LSoundSource source;
        LOpenAudioFileSource(source, m_folder / "song.aup", m_progress);
        return source;
    }

    TemporaryFolder m_folder;
    RecordingProgress m_progress;
};

std::vector<std::string> FilesOfCache()
{
    std::vector<std::string> names;
    // The iterator also yields folders, so they are part of the counts below. Its order is not
    // specified, hence the sorting.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(LGetTempFolder()))
        names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
}

} // namespace

TEST_F(AudacityProject, IsTheSumOfItsTracks)
{
    {
        const std::string missing = Block(3, 0.25, 3000);
        // The first track has a gap from 2000 to 3000, where no block lies. In the second, the
        // clip that sounds last is listed first, so the order in the file must not matter. The end
        // is at 4000 + 1000 = 5000.
        const LSoundSource mix = Import(Track(Clip(Block(1, 0.25, 0) + Block(2, 0.125, 1000) + missing)) +
                                        Track(Clip(Block(4, 0.5, 0), "0.5") + Clip(Block(5, 0.0625, 500))));
        ASSERT_EQ(mix->GetChannels(), 1);
        EXPECT_EQ(mix->GetSampleRate(), 8000);
        EXPECT_THAT(m_progress.Errors(), IsEmpty());
        const std::vector<float> sound = CheckSoundSource(mix);
        ASSERT_EQ(sound.size(), 5000);
        for (size_t i = 0; i < sound.size(); i++) {
            const float first = i < 1000 ? 0.25f : i < 2000 ? 0.125f : i >= 3000 && i < 4000 ? 0.25f : 0;
            const float second = i >= 500 && i < 1500 ? 0.0625f : i >= 4000 ? 0.5f : 0;
            // Exact comparison works because these values are sums of powers of two. Sample 1200,
            // for example, is 0.125 + 0.0625.
            ASSERT_EQ(sound[i], first + second) << i;
        }
        // Five blocks were imported, and a cache slot has three paths: sound, outline and info.
        EXPECT_THAT(FilesOfCache(), testing::SizeIs(2 + 5 * 3));
    }
    // The source went out of scope with the block above, and its cache files have to go with it.
    EXPECT_THAT(FilesOfCache(), IsEmpty());
}

// As a record that was digitised: its sides are two tracks, and what shall not be heard is muted.
TEST_F(AudacityProject, SoundsAsItDoesThere)
{
    const LSoundSource mix = Import(Track(Clip(Block(1, 0.25, 0)), "channel=\"0\" linked=\"1\"") +
                                    Track(Clip(Block(2, 0.5, 0)), "channel=\"1\"") +
                                    Track(Clip(Block(3, 0.0625, 0)), "channel=\"2\" mute=\"0\"") +
                                    Track(Clip(Block(4, 0.125, 0)), "channel=\"2\" mute=\"1\""));
    ASSERT_EQ(mix->GetChannels(), 2);
    const std::vector<float> sound = CheckSoundSource(mix);
    ASSERT_EQ(sound.size(), 2000);
    // Samples alternate between left and right. The mono track goes to both sides, which gives
    // 0.25 + 0.0625 on the left and 0.5 + 0.0625 on the right; the muted 0.125 is in neither.
    EXPECT_EQ(sound[0], 0.3125);
    EXPECT_EQ(sound[1999], 0.5625);
}

TEST_F(AudacityProject, TellsHowMuchIsMissing)
{
    const std::string blocks = Block(1, 0.25, 0) + Block(2, 0.25, 1000) + Block(3, 0.25, 2000);
    std::filesystem::remove(m_folder / "song_data/e0a/d0b/e0a0b102.au");
    // This name leads out of the folder of the project, and it counts as a piece that can't be
    // read.
    const std::string strange =
        "<waveblock start=\"5000\"><simpleblockfile filename=\"../../../secret.au\"/></waveblock>";
    const std::string of_a_song = "<waveblock start=\"6000\">\n<pcmaliasblockfile summaryfile=\"e0a0b104.auf\" "
                                  "aliasfile=\"/music/song.wav\" aliasstart=\"0\" aliaslen=\"1000\"/></waveblock>";
    const std::string silence = "<waveblock start=\"7000\"><silentblockfile len=\"1000\"/></waveblock>";
    const std::vector<float> sound = CheckSoundSource(Import(Track(Clip(blocks + strange + of_a_song + silence))));
    ASSERT_EQ(sound.size(), 8000);
    EXPECT_EQ(sound[999], 0.25);
    EXPECT_EQ(sound[1500], 0);
    EXPECT_EQ(sound[2000], 0.25);
    // Unreadable are the deleted block, the one with the strange name and the one that refers to a
    // song elsewhere. The silent block is not counted at all, so the total is 5 although there are
    // six blocks.
    EXPECT_THAT(m_progress.Errors(), ElementsAre("3 of 5 pieces of sound in the project \"" + m_folder / "song.aup" +
                                                 "\" can't be read. There is silence in their place."));

    // With nothing left to read the import ends in an error instead of pure silence, and so does a
    // project without tracks.
    std::filesystem::remove_all(m_folder / "song_data");
    EXPECT_EQ(Import(Track(Clip(blocks)))->GetError(), kSoundMissing);
    EXPECT_EQ(Import("")->GetError(), kSoundMissing);
}

TEST(SoundClips, AreInsertedWhereTheyBelong)
{
    const auto list = [](std::vector<int64_t> lengths) {
        LSoundClipList clips(44100, 1);
        for (const int64_t length : lengths)
            clips.clips.push_back({.length = length});
        return clips;
    };
    const std::vector<LSoundClip> other = {{.length = 7}};
    struct Case {
        int64_t position;
        std::vector<int64_t> lengths;
        std::vector<int64_t> offsets;
    };
    // Two clips of 200 and 100 get one of 7. Position 250 is 50 into the second clip, which is cut
    // in two: the rear part keeps 50 and begins at offset 50. Position 500 is 200 behind the end
    // at 300, so a clip of 200 fills the gap. At 0, 200 and 300 nothing is cut.
    for (const Case& c :
        {Case{0, {7, 200, 100}, {0, 0, 0}}, {200, {200, 7, 100}, {0, 0, 0}}, {250, {200, 50, 7, 50}, {0, 0, 0, 50}},
            {300, {200, 100, 7}, {0, 0, 0}}, {500, {200, 100, 200, 7}, {0, 0, 0, 0}}}) {
        LSoundClipList clips = list({200, 100});
        clips.Insert(c.position, other);
        std::vector<int64_t> lengths, offsets;
        for (const LSoundClip& clip : clips.clips) {
            lengths.push_back(clip.length);
            offsets.push_back(clip.offset);
        }
        EXPECT_EQ(lengths, c.lengths) << c.position;
        EXPECT_EQ(offsets, c.offsets) << c.position;
    }
}

TEST(AudioCache, KeepsSoundWithItsOutline)
{
    const LAudioCacheSlot slot = LAudioCacheSlot::Allocate();
    LAudioCacheWriter writer(8000, 2, slot);
    std::vector<float> samples(2 * 600);
    for (int frame = 0; frame < 512; frame++) {
        samples[2 * frame] = 0.5;
        samples[2 * frame + 1] = frame < 256 ? -0.001f : -1.5f;
    }
    // The first call ends at frame 100, within a group of 256 frames, so the outline must carry
    // its peaks over to the next call.
    writer.Write(samples.data(), 100);
    writer.Write(samples.data() + 200, 500);
    ASSERT_TRUE(writer.Finish());
    std::ifstream outline(slot.GetGrfPath(), std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(outline), {});
    // Each 256 frames give two bytes per channel, the peak upwards and the peak downwards, and the
    // 88 frames left over get a group of their own. On a scale to 255, 0.5 becomes 127, the faint
    // -0.001 still shows as 1, and -1.5 stops at 255. The length is given because the text
    // contains zeros.
    EXPECT_EQ(bytes, std::string("\x7F\0\0\1\x7F\0\0\xFF\0\0\0\0", 12));

    const LSoundSource source = LOpenAudioCacheFile(slot.GetAudPath());
    EXPECT_EQ(source->GetSampleRate(), 8000);
    // Unlike the outline, the sound itself keeps -1.5 unclipped.
    EXPECT_EQ(CheckSoundSource(source), samples);
    std::filesystem::remove(slot.GetInfoPath());
    EXPECT_EQ(LOpenAudioCacheFile(slot.GetAudPath())->GetError(), kSoundCacheMissing);
}

// As on a full disk, files end at some size.
TEST(AudioCache, NoticesThatNotAllIsWritten)
{
    RecordingProgress progress;
    const auto silence = [](int64_t, int) { return 0.f; };
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // By default this signal ends the process when a file reaches the limit. Ignored, it lets the
    // write fail with an error that the code can notice.
    const auto old_handler = signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered. An ordinary process could not raise the hard one again
    // afterwards.
    const rlimit small = {100000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    LSoundClip clip;
    const LTaskResult result = RenderSourceAsClip(progress, MakeSound(8000, 1, 100000, silence), clip);
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, old_handler);
    EXPECT_EQ(result, LTaskResult::Failed);
    EXPECT_FALSE(clip.slot);
    EXPECT_THAT(FilesOfCache(), IsEmpty());
}
