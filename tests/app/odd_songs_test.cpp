// Songs as others leave them: old, damaged, half copied, joined, locked. Each goes onto a music CD of its own: either
// its whole sound is there, or somebody is told and no disc is spoilt.

#include "app/program.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <iterator>
#include <regex>

namespace {

struct Song {
    const char* name;
    std::string command;          // makes the file, mostly of in.wav: 12 seconds of stereo tones
    double seconds = 12;          // on the disc
    const char* words = "";       // that a script reads; then nothing is burned, and the status tells it, too
    const char* sound = "in.wav"; // what sox reads to get the same sound
};

void PrintTo(const Song& song, std::ostream* out)
{
    *out << song.name;
}

class OddSongs : public testing::TestWithParam<Song> {
protected:
    std::string Make(const std::string& command) const
    {
        return OutputOf(
            "ffmpeg() { command ffmpeg -v error -nostdin -y \"$@\"; }; "
            "first() { head -c $(($(stat -c %s $2) * $1 / 100)) $2; }; "
            "zero() { size=$(stat -c %s $3); dd if=/dev/zero of=$3 conv=notrunc status=none oflag=seek_bytes "
            "iflag=count_bytes bs=64k seek=$((size * $1 / 100)) count=$((size * $2 / 100 - size * $1 / 100)); }; "
            "cd " +
            m_folder.Path() + " && " + command);
    }

    const TemporaryFolder m_folder;
    SimulatedBurner m_burner;
};

std::vector<int16_t> Samples(const std::string& bytes)
{
    std::vector<int16_t> samples(bytes.size() / 2);
    std::copy_n(bytes.data(), samples.size() * 2, reinterpret_cast<char*>(samples.data()));
    return samples;
}

// On average, over the second from one to two. Some formats can't tell by how much their encoder is late.
double Difference(const std::vector<int16_t>& disc, const std::vector<int16_t>& song)
{
    constexpr size_t kSecond = 2 * 44100, kLatest = 2 * 2112;
    double least = 1;
    for (size_t late = 0; late <= kLatest && disc.size() >= 2 * kSecond + kLatest; late += 2) {
        double sum = 0;
        for (size_t i = kSecond; i < 2 * kSecond; i += 31)
            sum += std::abs(disc[i + late] - song[i]);
        least = std::min(least, sum * 31 / kSecond / 32768);
    }
    return least;
}

} // namespace

TEST_P(OddSongs, AreWholeOrSomebodyIsTold)
{
    const Song& song = GetParam();
    Make("sox -R -n -r 44100 -b 16 in.wav synth 12 sine 200-2000 sine 1500-300 gain -6 fade 0.05 12 0.05");
    Make(song.command);
    m_burner.Insert("type cd-r");
    const Outcome run = Orvelle("-drive /dev/sr0 -type audio -file '" + (m_folder / song.name) + "' -hide -burn -exit",
        "SIMULATED_BURNER=" + m_burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);

    std::ifstream file(m_burner.Folder() + "/disc.audio", std::ios::binary);
    const std::vector<int16_t> disc = Samples({std::istreambuf_iterator<char>(file), {}});
    if (*song.words) {
        EXPECT_EQ(run.status, 1);
        EXPECT_THAT(run.output, testing::AllOf(testing::HasSubstr(song.name), testing::HasSubstr(song.words)));
        EXPECT_TRUE(disc.empty());
        return;
    }
    EXPECT_EQ(run.status, 0);
    EXPECT_EQ(run.output, "");
    EXPECT_NEAR(double(disc.size()) / 2 / 44100, song.seconds, song.seconds / 200);
    ASSERT_GT(disc.size(), 2 * 2 * 44100);
    EXPECT_LT(Difference(disc, Samples(Make(std::string("sox -D ") + song.sound + " -t s16 -r 44100 -c 2 -"))), 0.02);
    EXPECT_GT(*std::max_element(disc.end() - 44100, disc.end()), 3000) << "silence in place of its last part";
}

// clang-format off
#define CENC "-encryption_scheme cenc-aes-ctr -encryption_key 76a6c65c5ea762046bd749a2e632ccbb -encryption_kid a7e61c373e219033c21091fa607bf3b8"
#define LANGUAGES "-metadata:s:a:0 language=ger -metadata:s:a:1 language=fre -disposition:a default"
INSTANTIATE_TEST_SUITE_P(Each, OddSongs, testing::Values(
    // From other computers.
    Song{"sun.snd", "sox in.wav -t au sun.snd"},
    Song{"unix.wav", "sox -B in.wav unix.wav"},
    Song{"musepack.mpc", "mpcenc --silent in.wav musepack.mpc"},
    // A part of it has arrived.
    Song{"third.mp3", "lame --quiet in.wav a.mp3 && first 33 a.mp3 > third.mp3", 0, "Only the first 0:00:04 of 0:00:12"},
    Song{"half.wav", "first 50 in.wav > half.wav", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.aiff", "sox in.wav a.aiff && first 50 a.aiff > half.aiff", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.au", "sox in.wav a.au && first 50 a.au > half.au", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.voc", "sox in.wav a.voc && first 50 a.voc > half.voc", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.flac", "ffmpeg -i in.wav a.flac && first 50 a.flac > half.flac", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.wma", "ffmpeg -i in.wav a.wma && first 50 a.wma > half.wma", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"half.caf", "ffmpeg -i in.wav a.caf && first 50 a.caf > half.caf", 0, "Only the first 0:00:06 of 0:00:12"},
    Song{"most.wv", "ffmpeg -i in.wav a.wv && first 75 a.wv > most.wv", 0, "Only the first 0:00:09 of 0:00:12"},
    Song{"most.m4a", "ffmpeg -i in.wav -movflags +faststart a.m4a && first 75 a.m4a > most.m4a", 0, "Only the first 0:00:09 of 0:00:12"},
    Song{"half.m4a", "ffmpeg -i in.wav a.m4a && first 50 a.m4a > half.m4a", 0, "because a part of it is missing"},
    Song{"most.mka", "ffmpeg -i in.wav -c:a flac a.mka && first 75 a.mka > most.mka", 0, "Only the first 0:00:09 of 0:00:12"},
    Song{"most.mpc", "mpcenc --silent in.wav a.mpc && first 75 a.mpc > most.mpc", 0, "Only the first 0:00:0"},
    Song{"half.opus", "ffmpeg -i in.wav a.opus && first 50 a.opus > half.opus", 0, "Its end is missing"},
    // A download has left a hole in it.
    Song{"hole.mp3", "lame --quiet -t in.wav hole.mp3 && dd if=/dev/zero of=hole.mp3 bs=1k seek=80 count=50 conv=notrunc status=none",
        0, "A part of it is damaged"},
    // A part of a photo lies in it, since a memory card was repaired.
    Song{"photo.mp3", "lame --quiet -t in.wav photo.mp3 && convert -size 800x600 plasma: -quality 97 a.jpg && "
        "dd if=a.jpg of=photo.mp3 bs=1k skip=40 seek=80 count=50 conv=notrunc status=none", 0, "A part of it is damaged"},
    // A memory card has lost its second half.
    Song{"ones.mp3", "lame --quiet -t in.wav a.mp3 && (first 50 a.mp3; first 50 a.mp3 | tr '\\0-\\377' '\\377') >ones.mp3",
        0, "Only the first 0:00:06 of 0:00:12"},
    Song{"ones.ac3", "ffmpeg -i in.wav a.ac3 && (first 50 a.ac3; first 50 a.ac3 | tr '\\0-\\377' '\\377') >ones.ac3",
        0, "Only the first 0:00:06 of 0:00:12"},
    Song{"hole.tta", "ffmpeg -i in.wav hole.tta && dd if=/dev/zero of=hole.tta bs=1k seek=500 count=200 conv=notrunc status=none",
        0, "A part of it is damaged"},
    Song{"hole.ogg", "ffmpeg -f lavfi -i anoisesrc=d=12:a=0.3 -c:a flac hole.ogg && "
        "dd if=/dev/zero of=hole.ogg bs=1k seek=200 count=100 conv=notrunc status=none",
        0, "A part of it is damaged"},
    Song{"torn.ogg", "ffmpeg -f lavfi -i anoisesrc=d=12:a=0.3:c=pink -ac 2 -c:a flac torn.ogg && zero 30 31 torn.ogg && zero 55 56 torn.ogg && "
        "zero 80 81 torn.ogg", 0, "A part of it is damaged"},
    // Its last page says that the song ends before it has begun.
    Song{"back.ogg", "ogg() { ffmpeg -i in.wav -fflags +bitexact -avoid_negative_ts disabled -output_ts_offset $1 $2; }; ogg 0 a.ogg; "
        "ogg -12.7 b.ogg; at=$(grep -abo OggS a.ogg | tail -1 | cut -d: -f1); (head -c $at a.ogg; tail -c +$((at + 1)) b.ogg) > back.ogg"},
    Song{"hole.ts", "ffmpeg -f lavfi -i testsrc2=s=320x240:d=12 -i in.wav -c:a mp2 hole.ts && zero 40 60 hole.ts", 0, "A part of it is damaged"},
    Song{"hole.ac3", "ffmpeg -i in.wav hole.ac3 && zero 40 60 hole.ac3", 0, "A part of it is damaged"},
    Song{"letters.ac3", "ffmpeg -i in.wav letters.ac3 && yes | dd of=letters.ac3 bs=1k seek=120 count=40 conv=notrunc iflag=fullblock status=none",
        0, "A part of it is damaged"},
    Song{"hole.webm", "ffmpeg -f lavfi -i testsrc2=s=320x240:d=12 -i in.wav hole.webm && zero 40 60 hole.webm", 0, "A part of it is damaged"},
    // Its end has never come, though there is room for it.
    Song{"begun.avi", "ffmpeg -i in.wav begun.avi && zero 60 100 begun.avi", 0, "Only the first 0:00:07 of 0:00:12"},
    Song{"begun.aac", "ffmpeg -i in.wav begun.aac && zero 60 100 begun.aac", 0, "Only the first 0:00:07 of 0:00:12"},
    Song{"begun.mp3", "lame --quiet -t in.wav begun.mp3 && zero 60 100 begun.mp3", 0, "Only the first 0:00:07 of 0:00:12"},
    Song{"project.aup", "mkdir -p p/e00/d00 && sox in.wav p/e00/d00/e0000001.au remix 1 && echo '<project projname=\"p\"><wavetrack><waveclip>"
        "<sequence><waveblock><simpleblockfile filename=\"e0000001.au\"/></waveblock><waveblock start=\"529200\"><simpleblockfile "
        "filename=\"e0000002.au\" len=\"44100\"/></waveblock></sequence></waveclip></wavetrack></project>' > project.aup",
        0, "1 of 2 pieces of sound"},
    // Nobody came back to tell its length.
    Song{"live.avi", "ffmpeg -i in.wav -f avi - | cat > live.avi"},
    Song{"live.m4a", "ffmpeg -i in.wav -movflags frag_keyframe+delay_moov live.m4a && LC_ALL=C sed -i 's/\\(mdhd.\\{16\\}\\)..../\\1\\xFF\\xFF\\xFF\\xFF/' live.m4a"},
    // A second track, in 3D, is the better one, but only the phone itself plays it.
    Song{"phone.mov", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=12:r=10 -i in.wav -map 0 -map 1 -map 1 -c:a:1 ac3 -b:a:1 640k -disposition:a default phone.mov && "
        "sed -i 's/ac-3/apac/; s/dac3/dapa/' phone.mov"},
    // Newer programs write uncompressed sound so: its entry says 16 bits, and only a box in there tells that there are 24.
    Song{"plain|24.mp4", "ffmpeg -i in.wav -c:a pcm_s24le -brand isom -f mov plain.mp4 && LC_ALL=C sed -i 's/in24\\(.\\{8\\}\\)..\\(.\\{18\\}\\).\\{16\\}\\(....\\)wave/"
        "ipcm\\1\\x00\\x00\\2\\x00\\x00\\x00\\x10pcmC\\x00\\x00\\x00\\x00\\x01\\x18\\x00\\x00\\3free/' plain.mp4 && mv plain.mp4 'plain|24.mp4'"},
    // One station has pictures, and another one the sound.
    Song{"stations.ts", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=12:r=10 -i in.wav -map 0 -map 1 -program st=0 -program st=1 stations.ts"},
    // The second language has more to hear.
    Song{"languages.mp4", "ffmpeg -i in.wav -f lavfi -i anoisesrc=d=12:r=44100 -map 0 -map 1 -ac 2 " LANGUAGES " languages.mp4"},
    Song{"speakers.mkv", "ffmpeg -i in.wav -f lavfi -i anoisesrc=d=12:r=44100 -map 0 -map 1 -c:a ac3 -ac:a:1 6 " LANGUAGES " speakers.mkv"},
    Song{"dubbed.mkv", "ffmpeg -i in.wav -f lavfi -i anoisesrc=d=12:r=44100 -map 0 -map 1 -map 0 -ac 2 -c:a ac3 -b:a:2 640k " LANGUAGES " -metadata:s:a:2 language=ger dubbed.mkv"},
    // The first track of a screen recorder, for a microphone, is silent.
    Song{"screen.mp4", "ffmpeg -f lavfi -i anullsrc=d=12 -i in.wav -map 0 -map 1 -ac 2 -disposition:a default screen.mp4"},
    // Its pictures go on when the sound has ended.
    Song{"film.mkv", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=22:r=10 -i in.wav film.mkv"},
    Song{"film.wmv", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=22:r=10 -i in.wav film.wmv"},
    // They have begun before the sound.
    Song{"late.wmv", "ffmpeg -f lavfi -i testsrc2=s=64x48:d=22:r=10 -itsoffset 4 -i in.wav late.wmv"},
    // Other recordings are joined to it.
    Song{"podcast.mp3", "for kind in j m j; do lame --quiet -t -m $kind in.wav -; done > podcast.mp3", 36},
    Song{"album.mp3", "for kind in 2 1 2; do ffmpeg -i in.wav -ac $kind -metadata title=Part a.mp3 && cat a.mp3; done > album.mp3", 36.1},
    Song{"radio.aac", "for rate in 44100 22050 44100; do ffmpeg -i in.wav -ar $rate -f adts -; done > radio.aac", 36},
    Song{"radio.ogg", "for rate in 44100 22050 44100; do ffmpeg -i in.wav -ar $rate -f ogg -; done > radio.ogg", 36},
    // The camera was set to another quality.
    Song{"tape.dv", "tape() { ffmpeg -f lavfi -i testsrc2=d=12 -i in.wav $1 -target pal-dv -ar $2 $2.dv; cat $2.dv; }; "
        "(tape '-t 0.52' 48000; tape '-ss 0.52' 32000) > tape.dv"},
    // Speech comes from the middle.
    Song{"film.ac3", "sox -n -r 44100 a.wav synth 12 sine 440 vol 0.5 && ffmpeg -f lavfi -i \"aevalsrc=0|0|sin(440*2*PI*t)/2:c=3.0:s=44100:d=12\" film.ac3",
        12, "", "-v 0.708 a.wav"},
    Song{"old.ac3", "sox -n -r 44100 a.wav synth 12 sine 440 vol 0.5 && ffmpeg -f lavfi -i \"aevalsrc=0|0|sin(440*2*PI*t)/2|0:c=4.0:s=44100:d=12\" old.ac3",
        12, "", "-v 0.708 a.wav"},
    // Nobody can play it.
    Song{"locked.m4a", "ffmpeg -i in.wav " CENC " locked.m4a", 0, "because it is encrypted"},
    Song{"book.aax", "ffmpeg -i in.wav a.m4a && sed 's/mp4a/aavd/' a.m4a > book.aax", 0, "because it is encrypted"},
    Song{"program.mp3", "head -c 300000 /bin/bash > program.mp3", 0, "Cannot open the file"}
), [](const auto& info) { return std::regex_replace(std::string(info.param.name), std::regex("[.|]"), "_"); });
// clang-format on
