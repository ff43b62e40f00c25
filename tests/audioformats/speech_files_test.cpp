/*
 * Checks the GSM, VOX and compressed WAVE readers in three ways: against what sox unpacks, against
 * lengths worked out by hand, and with random or damaged bytes. The fixture keeps its files in a
 * temporary folder, where sox or Write puts them, and Open picks the reader. A file must be
 * complete before its reader opens it, and names are reused, so each source is finished with
 * before its file is written again.
 */
#include "audioformats/adpcm_sources.h"
#include "audioformats/gsm_source.h"
#include "audioformats/wave_reader.h"

#include "audioformats/wave_bytes.h"
#include "support/command.h"
#include "support/memory_sound.h"
#include "support/sound_checks.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <random>

namespace {

// GSM and ADPCM, as telephones and dictation machines packed their sound.
class SpeechFiles : public testing::Test {
protected:
    std::string Make(const std::string& command) { return OutputOf("cd " + m_folder.Path() + " && " + command); }

    std::string Write(std::string_view name, std::string_view bytes)
    {
        // The stream is a temporary that closes at the end of this statement, so the bytes are on
        // file before a reader gets the path.
        std::ofstream(m_folder / name, std::ios::binary) << bytes;
        return m_folder / name;
    }

    // Chooses the reader by the ending of the name. A .vox file is opened with a stated rate of
    // 8000, the same that sox is told below.
    LSoundSource Open(const std::string& name)
    {
        const std::string path = m_folder / name;
        return name.ends_with(".gsm")   ? LOpenGsmSource(path)
               : name.ends_with(".vox") ? LOpenVoxFile(path, 8000)
                                        : LOpenWaveFile(path);
    }

    TemporaryFolder m_folder;
};

} // namespace

TEST_F(SpeechFiles, SoundAsInOtherPrograms)
{
    struct Case {
        const char* name;
        const char* options;
        double scale;
        double difference;
        SoundTolerance tolerance = {};
    };
    Make("sox -n -r 8000 -c 1 -b 16 in.wav synth 3 pinknoise synth 3 sine amod 3 synth 3 sine mix 200-2000 gain -3");
    for (const Case& c : {
             Case{"a.gsm", "", 1, 0.002, {.difference = 0.01}},
             {"a.wav", "-e gsm-full-rate", 1, 0.002, {.difference = 0.01}},
             {"a.wav", "-e ima-adpcm", 32768 * 16 / 524287., 1e-4},
             {"a.vox", "", 0.5, 0.01},
         }) {
        SCOPED_TRACE(std::string(c.name) + c.options);
        Make(std::string("sox in.wav ") + c.options + " " + c.name);
        const bool is_raw = std::string(c.name).ends_with(".vox");
        const std::vector<float> samples = CheckSoundSource(Open(c.name), c.tolerance);
        // Of the telephone's format, sox leaves out that it forgets slowly.
        const std::string theirs =
            std::string(is_raw ? "sox -r 8000 " : "sox ") + c.name + " -t f32 -" + (is_raw ? " highpass -1 20" : "");
        EXPECT_LT(LargestDifference(samples, Make(theirs), c.scale), c.difference);
    }
}

TEST_F(SpeechFiles, AreAsLongAsTheirBlocks)
{
    // GSM frames take 33 bytes for 160 samples and begin with the four bits 0xD, which every byte
    // here has. 3310 bytes are 100 frames and 10 bytes that don't count, so 16000 samples.
    const std::string gsm = std::string(3310, '\xD0');
    EXPECT_EQ(LOpenGsmSource(Write("a.gsm", gsm))->GetLength(), 16000);
    // Each byte holds two codes of 4 bits: 1000 bytes give 2000 samples.
    EXPECT_EQ(LOpenVoxFile(Write("a.vox", gsm.substr(0, 1000)), 8000)->GetLength(), 2000);
    const auto wave = [&](int tag, int channels, int frame_size, int size) {
        const std::string format = Format(tag, channels, 8000, 4, frame_size);
        return LOpenWaveFile(Write("a.wav", Wave(format + Chunk("data", std::string(size, '\0')))));
    };
    // Ten blocks of 65 bytes, with two GSM frames or 320 samples in each.
    EXPECT_EQ(wave(0x31, 1, 65, 650)->GetLength(), 3200);
    // A block of 256 bytes has a 4-byte header with the first sample, then 252 * 2 codes: 505
    // samples. The last 88 bytes still give 1 + 84 * 2 = 169.
    EXPECT_EQ(wave(0x11, 1, 256, 600)->GetLength(), 505 + 505 + 169);
    // Format works out 1 * 4 / 8 = 0 as well, so the header really states 0. The length expected
    // is one sample for every 4 bytes.
    EXPECT_EQ(wave(0x11, 1, 0, 600)->GetLength(), 150);
    EXPECT_EQ(wave(0x11, 2, 512, 600)->GetError(), kSoundBadCompression);
    EXPECT_EQ(LOpenGsmSource(Write("a.gsm", "a text that is longer than a frame"))->GetError(), kSoundCorrupt);
    EXPECT_EQ(LOpenGsmSource(m_folder / "missing")->GetError(), kSoundUnreadable);
    EXPECT_EQ(LOpenVoxFile(m_folder / "missing", 8000)->GetError(), kSoundUnreadable);
}

TEST_F(SpeechFiles, MayHoldAnything)
{
    std::mt19937 random(1);
    std::string noise(20000, '\0');
    for (char& byte : noise)
        byte = char(random());
    // The first byte needs the 0xD of a GSM frame, or a.gsm would be refused at once; later frames
    // may begin with anything.
    noise[0] = '\xD5';
    Write("a.gsm", noise);
    Write("a.vox", noise);
    Write("ima.wav", Wave(Format(0x11, 1, 8000, 4, 256) + Chunk("data", noise)));
    Write("gsm.wav", Wave(Format(0x31, 1, 8000, 0, 65) + Chunk("data", noise)));
    for (const std::string name : {"a.gsm", "a.vox", "ima.wav", "gsm.wav"}) {
        SCOPED_TRACE(name);
        const LSoundSource source = Open(name);
        ASSERT_EQ(source->GetError(), kSoundHealthy);
        for (const float sample : ReadSound(source, source->GetLength()))
            ASSERT_TRUE(std::isfinite(sample));
    }
    for (const std::string name : {"ima.wav", "gsm.wav"}) {
        // Kept in memory first, because the loop writes its damaged copies under the same name.
        const std::string whole = Make("cat " + name);
        for (int i = 0; i < 500; i++) {
            // Odd rounds damage the whole file, even ones a piece of at most 399 bytes, which may
            // be empty.
            std::string bytes = whole.substr(0, i % 2 ? whole.size() : random() % 400);
            // Changes 1, 2, 4 or 8 bytes within the first 44, which are all the headers: 12 for
            // RIFF, 24 for the format and 8 for the data chunk. An empty piece is left alone, as
            // there would be nothing to divide by.
            for (int flips = 1 << i % 4; flips > 0 && !bytes.empty(); flips--)
                bytes[random() % std::min<size_t>(bytes.size(), 44)] = char(random());
            Write(name, bytes);
            const LSoundSource source = Open(name);
            if (source->GetError() != kSoundHealthy)
                continue;
            ReadSound(source, 1000);
            // Reads across the end; in a sound shorter than 10 frames this asks for a place before
            // the start.
            source->Seek(source->GetLength() - 10);
            ReadSound(source, 100);
        }
    }
}
