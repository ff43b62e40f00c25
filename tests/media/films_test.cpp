/*
 * Makes small films with the ffmpeg program, damages, joins or cuts some of them, and reads them
 * with the program's own sources. Pictures are compared with those that ffmpeg decodes, sound is
 * judged by where FindClick hears the tone of FilmMaker, and ScanVideoDuration must give the
 * length and the right message. Measuring also prepares Seek: several tests open a film after it
 * was measured and count on every place being found. Some tests change the environment or FFmpeg's
 * memory limit, which hold for the whole process.
 */
#include "film_maker.h"
#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/system/components.h"
#include "foundation/texts/format.h"
#include "media/encoders/ffmpeg_mpeg2_encoder.h"
#include "media/noise.h"
#include "media/reader/film_length.h"
#include "media/reader/open_media.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/ext_audio_file_source.h"
#include "sound/missing_end.h"

#include "support/other_user.h"
#include "support/own_desktop.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/small_volume.h"
#include "support/sound_checks.h"

#include <algorithm>
#include <atomic>
#include <climits>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <map>
#include <random>
#include <thread>

#include <dlfcn.h>
#include <sys/mount.h>
#include <sys/stat.h>

using enum LPixelFormat;

namespace {

// Holds a copy of the pixels, so that pictures can be kept and compared after their frame is gone.
struct Picture {
    int64_t time;
    std::string bytes;
};

// Goes row by row, since rows in memory may be longer than the picture is wide. The result is laid
// out as ffmpeg's rawvideo: a film of 160x120 in YUV420 gives 19,200 + 2 * 4800 bytes.
std::string Bytes(const LImageBuffer& picture)
{
    std::string bytes;
    const LImageFormat& format = picture.GetFormat();
    for (int plane = 0; plane < format.GetPlaneCount(); ++plane) {
        for (int y = 0; y < format.GetPlaneHeight(plane); ++y)
            bytes.append(reinterpret_cast<const char*>(picture.GetRow(y, plane)), format.GetRowSize(plane));
    }
    return bytes;
}

// The end of the film and a failure both give false. Who needs to know which it was must ask the
// film for its error.
bool ReadPicture(const LVideoSource& film, Picture& picture)
{
    LNullTaskProgress progress;
    LVideoFrame frame;
    if (!film->ReadFrame(progress, frame, kNoTimeLimit))
        return false;
    picture = {frame.GetTime(), Bytes(std::as_const(frame).GetImage())};
    return true;
}

std::vector<Picture> ReadPictures(const LVideoSource& film)
{
    std::vector<Picture> pictures;
    for (Picture picture; ReadPicture(film, picture);)
        pictures.push_back(picture);
    return pictures;
}

LVideoSource Open(const std::string& path)
{
    LNullTaskProgress progress;
    return OpenVideoSource(progress, path);
}

// For films that can be measured; one that can't be fails the test with its path. Messages are
// lost here, so tests that want them call ScanVideoDuration themselves.
int64_t LengthOf(const std::string& path)
{
    LNullTaskProgress progress;
    int64_t length = 0;
    EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done) << path;
    return length;
}

// The mean difference per byte, from 0 to 255. Pictures of different sizes get a value above every
// tolerance in this file, so a wrong size never passes. Without the casts bytes from 128 on could
// count as negative.
double AverageDifference(const std::string& a, const std::string& b)
{
    if (a == b)
        return 0;
    if (a.size() != b.size())
        return 1e9;
    double sum = 0;
    for (size_t i = 0; i < a.size(); ++i)
        sum += std::abs(uint8_t(a[i]) - uint8_t(b[i]));
    return sum / double(a.size());
}

// With B pictures the file holds them in another order than they are shown, and with a key frame
// at least every 25 a seek often has to decode from an earlier picture.
constexpr const char* kH264 = "-c:v libx264 -preset veryfast -bf 3 -g 25 ";

// One film of the table below. Where difference stays 0 the pictures have to be the same byte for
// byte; the others go through a conversion that may round differently. Both tolerances of length
// are milliseconds, and 40 is one picture.
struct Film {
    const char* name;
    std::string options;
    double difference = 0; // of the pictures from ffmpeg's, on average
    const char* pixels = "yuv420p";
    double length_error = 40; // where the file states another one
};

// GoogleTest calls this when it names a parameter. It finds the function through the type of its
// argument, so it has to stay in the namespace of Film.
void PrintTo(const Film& film, std::ostream* out)
{
    *out << film.name;
}

// Each container with the codecs that are usual in it, and each kind of picture once.
const Film kFilms[] = {
    {"a.mp4", std::string(kH264) + "-c:a aac"},
    {"a.mov", std::string(kH264) + "-c:a aac"},
    {"a.mkv", std::string(kH264) + "-c:a aac"},
    {"a.avi", "-c:v mpeg4 -bf 2 -g 25 -c:a libmp3lame"},
    {"a.flv", std::string(kH264) + "-c:a aac", 0, "yuv420p", 60},
    {"a.wmv", "-c:v wmv2 -g 25 -c:a wmav2", 0, "yuv420p", 60},
    {"a.ts", std::string(kH264) + "-c:a aac"},
    {"a.m2ts", std::string(kH264) + "-x264-params open-gop=1 -c:a ac3"},
    {"a.mpg", "-c:v mpeg2video -bf 2 -g 12 -c:a mp2"},
    {"a.vob", "-c:v mpeg2video -bf 2 -g 12 -c:a ac3 -f vob"},
    {"a.dv", "-vf scale=720:576 -target pal-dv -ac 2", 3},
    {"open.mp4", std::string(kH264) + "-x264-params open-gop=1 -an"},
    {"odd.mkv", std::string(kH264) + "-vf scale=161:121,format=yuv444p -c:v ffv1 -an", 0.5, "bgra"},
    {"deep.mp4", "-c:v libx265 -preset ultrafast -x265-params log-level=none -pix_fmt yuv420p10 -an", 1},
    {"bright.mp4",
        "-c:v libx265 -preset ultrafast -x265-params log-level=none:range=full -vf scale=out_range=full "
        "-pix_fmt yuv420p10 -color_range pc -an",
        1},
    {"wide.mov", "-c:v prores_ks -pix_fmt yuv422p10 -an", 1.5},
    {"interlaced.mp4", std::string(kH264) + "-flags +ildct+ilme -vf setfield=tff -an", 3},
    {"phone.mp4", std::string(kH264) + "-pix_fmt yuvj420p -an", 0, "yuvj420p"},
};

// Lets ffmpeg write the decoded pictures one behind the other and cuts the file into pieces of the
// given size. The size is that of our own picture, so a wrong one shows as a wrong number of
// pieces. An incomplete piece at the end is dropped. With passthrough ffmpeg neither doubles nor
// drops pictures to keep a steady rate.
std::vector<std::string> PicturesOfFFmpeg(const FilmMaker& maker, const Film& film, size_t size)
{
    maker.Run(
        "-i " + std::string(film.name) + " -an -fps_mode passthrough -pix_fmt " + film.pixels + " -f rawvideo raw");
    std::ifstream file(maker / "raw", std::ios::binary);
    std::vector<std::string> pictures;
    for (std::string picture(size, 0); file.read(picture.data(), std::streamsize(size));)
        pictures.push_back(picture);
    return pictures;
}

} // namespace

class EveryFilm : public testing::TestWithParam<Film> {};

TEST_P(EveryFilm, GivesEachPictureAtItsTimeAndAgainAfterASeek)
{
    const Film& film = GetParam();
    const FilmMaker maker;
    const std::string path = maker.Make(film.name, film.options);
    const LVideoSource source = Open(path);
    ASSERT_TRUE(source.IsValid());
    const std::vector<Picture> pictures = ReadPictures(source);
    // 3 seconds of 25 pictures. The test has to stop otherwise, as the next line and the loop use
    // the pictures by index.
    ASSERT_EQ(pictures.size(), 75u);
    const std::vector<std::string> expected = PicturesOfFFmpeg(maker, film, pictures[0].bytes.size());
    ASSERT_EQ(expected.size(), 75u);
    for (size_t i = 0; i < pictures.size(); ++i) {
        ASSERT_EQ(pictures[i].time, int64_t(i) * 40);
        ASSERT_LE(AverageDifference(pictures[i].bytes, expected[i]), film.difference) << i;
    }
    EXPECT_NEAR(double(source->GetDuration()), 3000, film.length_error);
    EXPECT_NEAR(double(LengthOf(path)), 3000, film.length_error);

    std::vector<size_t> places;
    for (size_t i = 0; i < pictures.size(); i += 7)
        places.push_back(i);
    places.insert(places.end(), places.rbegin(), places.rend());
    for (const size_t place : places) {
        Picture picture;
        ASSERT_TRUE(source->Seek(pictures[place].time));
        ASSERT_TRUE(ReadPicture(source, picture));
        ASSERT_EQ(picture.time, pictures[place].time);
        // No tolerance here, whatever the film's own is: both pictures come from the same decoder,
        // once after reading through and once after a jump.
        ASSERT_TRUE(picture.bytes == pictures[place].bytes) << "another picture at " << picture.time;
    }
}

// GoogleTest allows only letters, digits and underscores in these names, so "a.mp4" becomes
// "a_mp4".
INSTANTIATE_TEST_SUITE_P(Films, EveryFilm, testing::ValuesIn(kFilms), [](const auto& film) {
    std::string name = film.param.name;
    std::ranges::replace(name, '.', '_');
    return name;
});

TEST(Films, ShowBetweenTwoTimesThePictureBefore)
{
    const FilmMaker maker;
    const LVideoSource film = Open(maker.Make("a.mp4", kH264));
    const std::vector<Picture> pictures = ReadPictures(film);
    // Picture 25 is shown from 1000 to 1039 ms, so it is the one for 1015. A time behind the end
    // gives the last picture, number 74, instead of a failure.
    for (const auto& [time, shown] : {std::pair(1015, 25), {2990, 74}, {100000, 74}, {0, 0}}) {
        Picture picture;
        ASSERT_TRUE(film->Seek(time));
        ASSERT_TRUE(ReadPicture(film, picture));
        EXPECT_TRUE(picture.bytes == pictures[size_t(shown)].bytes) << time;
        // After a seek, reading goes on with the next picture, and behind number 74 there is none.
        EXPECT_EQ(ReadPicture(film, picture), shown < 74);
        if (shown < 74)
            EXPECT_EQ(picture.time, (shown + 1) * 40);
    }
}

// Such a film holds pictures before its first one, which the others need.
TEST(Films, CutBetweenKeyFramesBeginThere)
{
    const FilmMaker maker;
    maker.Make("a.mp4", std::string(kH264) + "-an");
    // Without encoding anew, the cut can only begin at the key frame at one second. The file notes
    // that what lies before 1.3 is not to be shown, and the first visible picture has to get the
    // time 0.
    maker.Run("-ss 1.3 -i a.mp4 -c copy cut.mp4");
    const std::vector<Picture> pictures = ReadPictures(Open(maker / "cut.mp4"));
    ASSERT_FALSE(pictures.empty());
    EXPECT_EQ(pictures[0].time, 0);
    const std::vector<std::string> expected = PicturesOfFFmpeg(maker, {"cut.mp4", ""}, pictures[0].bytes.size());
    ASSERT_EQ(pictures.size(), expected.size());
    for (size_t i = 0; i < pictures.size(); ++i)
        EXPECT_TRUE(pictures[i].bytes == expected[i]) << i;
}

TEST(Films, OfFlashCanOnlyBeReadThrough)
{
    const FilmMaker maker;
    const LVideoSource film = Open(maker.Make("a.swf", "-an"));
    Picture picture;
    ASSERT_TRUE(ReadPicture(film, picture));
    // A refused seek must not disturb the reading: the 74 pictures behind the first one are still
    // to come.
    EXPECT_FALSE(film->Seek(1000));
    EXPECT_EQ(ReadPictures(film).size(), 74u);
    EXPECT_EQ(film->GetDuration(), 3000);
}

TEST(Films, WithoutTimesAreCounted)
{
    const FilmMaker maker;
    for (const char* name : {"a.h264", "a.m2v"}) {
        SCOPED_TRACE(name);
        const std::string path = maker.Make(name, "-r 30000/1001 -an", 10);
        const LVideoSource film = Open(path);
        const std::vector<Picture> all = ReadPictures(film);
        ASSERT_EQ(all.size(), 300u);
        // 300 pictures at 30000/1001 a second last 300 * 1001 / 30 milliseconds.
        EXPECT_EQ(film->GetDuration(), 10010);
        EXPECT_EQ(LengthOf(path), 10010);
        // Far forward, back and forth, to the very beginning, and to one place a second time.
        for (const int number : {299, 75, 150, 30, 0, 75}) {
            SCOPED_TRACE(number);
            // Times are rounded from the number of the picture: 299 * 1001 / 30 is 9976.6, so 9977
            // is expected.
            const int64_t time = std::lround(number * 1001 / 30.0);
            Picture picture;
            ASSERT_TRUE(film->Seek(time));
            ASSERT_TRUE(ReadPicture(film, picture));
            EXPECT_EQ(picture.time, time);
            EXPECT_TRUE(picture.bytes == all[size_t(number)].bytes);
        }
    }
}

// A film is measured when it is added. After that, no place in it is reached by decoding all that comes before.
TEST(Films, WithoutTimesAreReadFromAnyPlace)
{
    const FilmMaker maker;
    for (const char* options : {"-f h264 -c:v libx264 -g 25",
             "-f hevc -c:v libx265 -x265-params log-level=none:keyint=25", "-f mpeg2video -c:v mpeg2video -bf 2",
             "-f mpeg2video -c:v mpeg2video -bf 2 -flags +cgop -sc_threshold 1000000000"}) {
        SCOPED_TRACE(options);
        const std::string path = maker.Make("film", options + std::string(" -an"), 4);
        const std::vector<Picture> all = ReadPictures(Open(path));
        ASSERT_EQ(all.size(), 100u);
        // Measuring notes the places in the film that the seeks below depend on, so it has to come
        // before the file is changed.
        EXPECT_EQ(LengthOf(path), 4000);
        const LVideoSource film = Open(path);

        // The old time is put back after writing, so that the file looks untouched and what was
        // noted about it still counts.
        const auto changed = std::filesystem::last_write_time(path);
        std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
        // The second quarter of the file is erased. The last 24 pictures lie far behind it, but
        // whoever decoded from the beginning to reach them would run into the zeros and show
        // something else.
        file.seekp(std::streamoff(std::filesystem::file_size(path) / 4));
        file << std::string(std::filesystem::file_size(path) / 4, '\0');
        file.close();
        std::filesystem::last_write_time(path, changed);
        // Backwards, so that no picture can be had by simply reading on from the one before.
        for (size_t i = 99; i >= 76; i--) {
            Picture picture;
            ASSERT_TRUE(film->Seek(int64_t(i) * 40) && ReadPicture(film, picture));
            EXPECT_EQ(picture.time, int64_t(i) * 40);
            EXPECT_TRUE(picture.bytes == all[i].bytes) << i;
        }
    }
}

// Whoever plays a film would rather see the last picture again than wait for one that is late.
TEST(Films, RepeatAPictureWhenThereIsNoTime)
{
    const FilmMaker maker;
    const LVideoSource film = Open(maker.Make("a.ts", std::string(kH264) + "-c:a aac"));
    LNullTaskProgress progress;
    LVideoFrame frame;
    std::map<int64_t, int> times;
    int shown = 0;
    // With a limit of 0 ReadFrame need not wait for the decoder. Pictures given again keep their
    // time, so the map holds each picture once, while shown counts the repetitions, too.
    for (; film->ReadFrame(progress, frame, 0); ++shown)
        ++times[frame.GetTime()];
    EXPECT_EQ(times.size(), 75u);
    EXPECT_GT(shown, 75);
}

TEST(Films, HaveTheShapeOfTheirFile)
{
    const FilmMaker maker;
    const LVideoSource film =
        Open(maker.Make("a.mkv", std::string(kH264) + "-vf setsar=16/15,setparams=colorspace=bt709"));
    EXPECT_EQ(film->GetFormat().pixelFormat, YUV420);
    EXPECT_EQ(film->GetFormat().width, 160);
    // The shape is stated in the file and has to arrive unchanged: the pixels stay 160 wide and
    // only their aspect says that they are broader.
    EXPECT_EQ(film->GetFormat().pixelAspect, (LRational{16, 15}));
    EXPECT_EQ(film->GetFormat().colors, LColorStandard::BT709);
    EXPECT_EQ(film->GetDescription().frameRate, 25);
}

// As when a television station goes over to another format.
TEST(Films, KeepTheSizeThatTheyBeginWith)
{
    const FilmMaker maker;
    maker.Make("small.ts", kH264, 1);
    maker.Make("large.ts", std::string(kH264) + "-vf scale=320:240", 1);
    OutputOf("cd " + (maker / ".") + " && cat small.ts large.ts > both.ts");
    const std::vector<Picture> pictures = ReadPictures(Open(maker / "both.ts"));
    ASSERT_EQ(pictures.size(), 50u);
    // The large pictures must come out in the size of the small ones, as AverageDifference gives
    // 1e9 for unequal sizes. The tolerance is for what scaling loses.
    for (size_t i = 0; i < 25; ++i)
        EXPECT_LT(AverageDifference(pictures[i].bytes, pictures[i + 25].bytes), 8);
}

// The squares of a wide film stay squares between its bars.
TEST(Films, KeepTheShapeThatTheyBeginWith)
{
    const FilmMaker maker;
    // Each film shows a white square. At 4:3 a pixel of 720x576 is 16/15 as wide as it is high, so
    // 188 of them match 200 lines; at 16:9 it is 64/45, and 140 are enough.
    const std::string square =
        "-f lavfi -i color=black:s=720x576:r=25:d=1 -c:v mpeg2video -an -vf drawbox=y=188:h=200:";
    maker.Run(square + "x=266:w=188:c=white:t=fill,setdar=4/3 narrow.ts");
    maker.Run(square + "x=290:w=140:c=white:t=fill,setdar=16/9 wide.ts");
    // Width and height of the square in the last picture. The wide film in a 4:3 frame keeps its
    // width and gets bars above and below: 200 * 3/4 is 150 lines. The narrow one in a 16:9 frame
    // has bars at its sides, and 188 * 3/4 is about 140.
    for (const auto& [files, width, height] :
        {std::tuple("narrow.ts wide.ts", 140, 150), {"wide.ts narrow.ts", 140, 200}}) {
        SCOPED_TRACE(files);
        OutputOf("cd " + (maker / ".") + " && cat " + files + " > both.ts");
        const LVideoSource film = Open(maker / "both.ts");
        const std::vector<Picture> pictures = ReadPictures(film);
        ASSERT_GT(pictures.size(), 40u);
        const std::string& last = pictures.back().bytes;
        // Walks through the brightness of the picture. A step of 1 follows a row and a step of 720
        // a column, so the two calls measure row 288 and column 360, both through the middle.
        const auto count_white = [&](size_t first, size_t step, size_t count) {
            int white = 0;
            for (size_t i = 0; i < count; ++i)
                white += uint8_t(last[first + i * step]) > 128;
            return white;
        };
        EXPECT_NEAR(count_white(288 * 720, 1, 720), width, 3);
        EXPECT_NEAR(count_white(360, 720, 576), height, 3);
        EXPECT_EQ(uint8_t(last[0]), 16) << "bars are black";
        // The first byte behind the brightness belongs to the colors, where 128 means none.
        EXPECT_EQ(uint8_t(last[720 * 576]), 128);
    }
}

// They are HDR, which no disc can hold.
TEST(Films, OfPhonesKeepTheirColors)
{
    const FilmMaker maker;
    // The same bars in ordinary colors are the measure: after the way to HDR and back the film has
    // to look nearly like them.
    maker.Run("-f lavfi -i smptehdbars=s=320x180:d=1 -pix_fmt yuv420p -f rawvideo bars");
    std::string bars;
    ASSERT_TRUE(LReadFileBytes(maker / "bars", bars));
    // Each curve has a name for the filter and a number for the encoder, and both must mean the
    // same one, or the film would be labelled wrongly.
    for (const auto& [curve, number] : {std::pair("arib-std-b67", "18"), {"smpte2084", "16"}}) {
        SCOPED_TRACE(curve);
        maker.Run(
            LFormat("-f lavfi -i smptehdbars=s=320x180:d=1 -vf format=yuv444p10,zscale=tin=709:min=709:pin=709:"
                    "rin=limited:t=%s:p=2020:m=2020_ncl:r=limited:npl=203:agamma=0,format=yuv420p10 -c:v libx265 "
                    "-x265-params log-level=none:crf=10:colorprim=9:transfer=%s:colormatrix=9:range=limited a.mp4",
                curve, number));
        Picture picture;
        ASSERT_TRUE(ReadPicture(Open(maker / "a.mp4"), picture));
        EXPECT_LT(AverageDifference(picture.bytes, bars.substr(0, picture.bytes.size())), 6);
    }
}

TEST(Films, OfPhonesStandUpright)
{
    const FilmMaker maker;
    maker.Make("a.mp4", std::string(kH264) + "-an", 1);
    for (const int angle : {90, 180, 270}) {
        SCOPED_TRACE(angle);
        maker.Run("-i a.mp4 -c copy -metadata:s:v rotate=" + std::to_string(angle) + " turned.mp4");
        const LVideoSource film = Open(maker / "turned.mp4");
        // A quarter turn exchanges the sides of 160x120, half a turn doesn't.
        EXPECT_EQ(film->GetFormat().width, angle == 180 ? 160 : 120);
        const std::vector<Picture> pictures = ReadPictures(film);
        ASSERT_EQ(pictures.size(), 25u);
        // The ffmpeg program turns pictures as the file asks when it decodes them, so its output
        // shows the direction, too.
        const std::vector<std::string> expected = PicturesOfFFmpeg(maker, {"turned.mp4", ""}, pictures[0].bytes.size());
        ASSERT_EQ(expected.size(), 25u);
        EXPECT_TRUE(pictures[7].bytes == expected[7]);
    }
}

TEST(Films, OfPhonesStandUprightWhenTheyAreMirrored)
{
    const FilmMaker maker;
    maker.Make("a.mp4", std::string(kH264) + "-an", 1);
    std::ifstream file(maker / "a.mp4", std::ios::binary);
    const std::string film(std::istreambuf_iterator<char>(file), {});
    // Behind the name "tkhd" are 40 bytes of other fields, then the matrix by which the track is
    // shown. Its numbers have 16 bits before the point and 16 behind it, so the first one is 1.0,
    // which the next line makes sure of.
    const size_t matrix = film.find("tkhd") + 44;
    ASSERT_EQ(film.substr(matrix, 4), std::string("\0\1\0\0", 4));
    // 0xFFFF0000 is -1.0. At 0 it turns the picture's x around and at 16 its y. The mirroring
    // itself isn't expected to be shown: the first film appears as it is stored, the second turned
    // by 180 degrees.
    for (const auto& [place, shown] : {std::pair(0, "a.mp4"), {16, "a.mp4 -vf hflip,vflip"}}) {
        std::string mirrored = film;
        mirrored.replace(matrix + place, 4, std::string("\xff\xff\0\0", 4));
        std::ofstream(maker / "mirrored.mp4") << mirrored;
        const std::vector<Picture> pictures = ReadPictures(Open(maker / "mirrored.mp4"));
        ASSERT_EQ(pictures.size(), 25u);
        const std::vector<std::string> expected = PicturesOfFFmpeg(maker, {shown, ""}, pictures[0].bytes.size());
        ASSERT_EQ(expected.size(), 25u);
        EXPECT_TRUE(pictures[7].bytes == expected[7]) << shown;
    }
}

// Some programs leave all of a film in its file, and write only which pieces are to be played.
static std::string WithPieceCutOut(std::string film, uint32_t from, uint32_t to, uint32_t end) // milliseconds
{
    // An entry of the list holds its duration, the place where it starts in the track and its
    // speed, 4 bytes each.
    constexpr size_t kEntry = 12;
    // Goes from the last list to the first: the bytes that are inserted move what lies behind
    // them, but not the lists still to be found. The index is behind the pictures in these files,
    // so their stored places remain right.
    for (size_t list = film.rfind("elst"); list != film.npos; list = film.rfind("elst", list - 1)) {
        const auto number = [&film](size_t place) { return reinterpret_cast<uint8_t*>(&film[place]); };
        const size_t first = list + 12;
        // The track counts time in a unit of its own, which stands in the "mdhd" that follows this
        // list.
        const uint64_t scale = ReadBig32(number(film.find("mdhd", list) + 16));
        const uint32_t start = ReadBig32(number(first + 4));
        // The only entry is doubled first, then both copies are changed, so the second one
        // inherits the speed.
        film.insert(first + kEntry, film.substr(first, kEntry));
        WriteBig32(number(list + 8), 2);
        // Durations count in the unit of the whole film, here milliseconds: the first piece lasts
        // 3000, the second 8000 - 5400 = 2600. Together they are 140 pictures.
        WriteBig32(number(first), from);
        WriteBig32(number(first + kEntry), end - to);
        // Where the second piece starts counts in the unit of the track: with a scale of 12,800 a
        // second, 5400 ms are 69,120, to which the start of the original entry is added.
        WriteBig32(number(first + kEntry + 4), uint32_t(start + to * scale / 1000));
        // The boxes around the list have grown by an entry and must say so. Each states its size
        // in the 4 bytes before its name, and searching backwards from the list finds the one that
        // encloses it.
        for (const char* box : {"elst", "edts", "trak", "moov"}) {
            const size_t size = film.rfind(box, list) - 4;
            WriteBig32(number(size), ReadBig32(number(size)) + kEntry);
        }
    }
    return film;
}

TEST(Films, GoOnBehindPiecesThatWereCutOut)
{
    const FilmMaker maker;
    maker.Make("a.mp4", std::string(kH264) + "-g 25 -an", 8);
    std::ifstream file(maker / "a.mp4", std::ios::binary);
    std::ofstream(maker / "cut.mp4") << WithPieceCutOut({std::istreambuf_iterator<char>(file), {}}, 3000, 5400, 8000);
    const std::vector<Picture> pictures = ReadPictures(Open(maker / "cut.mp4"));
    ASSERT_EQ(pictures.size(), 140u);
    const std::vector<std::string> expected = PicturesOfFFmpeg(maker, {"cut.mp4", ""}, pictures[0].bytes.size());
    constexpr double kReordered = 80; // the first pictures behind a cut may come late, as with FFmpeg
    // 74 is the last picture before the cut and 75 the first behind it; 139 is the last of all.
    for (const size_t i : {74, 75, 100, 139}) {
        EXPECT_NEAR(double(pictures[i].time), double(i) * 40, kReordered);
        EXPECT_TRUE(pictures[i].bytes == expected.at(i)) << i;
    }
}

TEST(Films, OfJoinedRecordingsAreAsLongAsAll)
{
    const FilmMaker maker;
    maker.Make("a.ts", std::string(kH264) + "-c:a aac", 3);
    maker.Make("b.ts", std::string(kH264) + "-c:a aac", 2);
    maker.Make("a.mpg", "-c:v mpeg2video -bf 2 -c:a mp2", 3);
    maker.Make("b.mpg", "-c:v mpeg2video -bf 2 -c:a mp2", 2);
    // Its clock starts an hour later than that of the others, which makes a jump at the joint, in
    // the one order forwards and in the other backwards.
    maker.Run("-i b.ts -c copy -output_ts_offset 3600 later.ts");
    for (const char* files : {"a.ts b.ts", "b.ts a.ts", "a.ts later.ts", "later.ts a.ts", "a.mpg b.mpg"}) {
        SCOPED_TRACE(files);
        OutputOf("cd " + (maker / ".") + " && cat " + files + " > joined.ts");
        const LVideoSource film = Open(maker / "joined.ts");
        // The clocks at both ends of such a file don't tell its length, so it is unknown until the
        // film has been read through or measured.
        EXPECT_EQ(film->GetDuration(), LVideoSourceBase::kUnknownDuration);
        const std::vector<Picture> pictures = ReadPictures(film);
        ASSERT_EQ(pictures.size(), 125u);
        for (size_t i = 1; i < pictures.size(); ++i)
            EXPECT_NEAR(double(pictures[i].time - pictures[i - 1].time), 40, 20) << i;
        EXPECT_NEAR(film->GetDuration(), 5000, 20);
        EXPECT_NEAR(LengthOf(maker / "joined.ts"), 5000, 20);

        // Once it has been measured, every place can be found, though some times come twice.
        for (const size_t place : {110u, 10u, 90u, 60u, 0u, 124u}) {
            // Opened anew for each place, so that nothing can come from the reading above but only
            // from what measuring has left.
            const LVideoSource again = Open(maker / "joined.ts");
            Picture picture;
            ASSERT_TRUE(again->Seek(pictures[place].time));
            ASSERT_TRUE(ReadPicture(again, picture));
            EXPECT_TRUE(picture.bytes == pictures[place].bytes) << place;
        }
    }
}

// A file of a DVD ends anywhere, also in the middle of a picture.
TEST(Films, OfDvdsGoOnInTheNextFile)
{
    const FilmMaker maker;
    const std::vector<Picture> whole = ReadPictures(Open(maker.Make("whole.vob", "-c:v mpeg2video -bf 2 -c:a ac3")));
    // split cuts by size and takes no care of pictures. The folder has a "|" in its name because
    // FFmpeg uses that sign to separate files that are joined; it must not be taken for one here.
    OutputOf("cd " + (maker / ".") +
             " && mkdir 'one|two' && split -n 3 -a 1 --numeric-suffixes=1 --additional-suffix=.VOB whole.vob "
             "'one|two/VTS_03_'");
    const std::string first = maker / "one|two/VTS_03_1.VOB";
    EXPECT_EQ(LengthOf(first), 3000);
    const LVideoSource film = Open(first);
    const std::vector<Picture> pictures = ReadPictures(film);
    ASSERT_EQ(pictures.size(), 75u);
    for (size_t i = 0; i < pictures.size(); ++i)
        EXPECT_TRUE(pictures[i].bytes == whole[i].bytes && pictures[i].time == whole[i].time) << i;
    Picture picture;
    // 2600 ms are picture 65, which lies in the third file.
    ASSERT_TRUE(film->Seek(2600) && ReadPicture(film, picture));
    EXPECT_TRUE(picture.bytes == whole[65].bytes);
}

TEST(Films, OfRecordingsOfDifferentKindsTellWhatIsMissing)
{
    const FilmMaker maker;
    const std::string mpeg = "-c:v mpeg2video -b:v 2M -minrate 2M -maxrate 2M -bufsize 1M ";
    maker.Make("a.ts", mpeg + "-c:a mp2", 3);
    maker.Make("sound.ts", mpeg + "-c:a ac3", 3);
    maker.Make("pictures.ts", std::string(kH264) + "-b:v 2M -c:a mp2", 3);
    maker.Make("places.ts", mpeg + "-c:a mp2 -streamid 0:700 -streamid 1:701", 3);
    maker.Make("silent.ts", mpeg + "-an", 3);
    for (const std::string second : {"sound", "pictures", "places", "a", "silent"}) {
        SCOPED_TRACE(second);
        OutputOf("cd " + (maker / ".") + " && cat a.ts " + second + ".ts > joined.ts");
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / "joined.ts", length), LTaskResult::Done);
        // Another codec or other stream numbers can't be followed from the first recording, and
        // the message says from which time on something is missing. The same kind again is no
        // problem, and neither is a recording that has no sound to lose.
        if (second == "a" || second == "silent")
            EXPECT_THAT(progress.Errors(), testing::IsEmpty());
        else
            EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("missing from 0:00:03 on")));
    }
}

// Such as interrupted downloads, whose first part tells the length of the whole.
TEST(Films, OfWhichOnlyAPartIsThereSaySo)
{
    const FilmMaker maker;
    // With faststart the index is at the beginning, so half of the file can still be opened and
    // tells the length of the whole.
    maker.Run("-f lavfi -i testsrc2=s=160x120:r=25:d=40 -f lavfi -i sine=d=40 " + std::string(kH264) +
              "-movflags +faststart film.mp4");
    for (const char* name : {"film.mov", "film.mkv", "film.flv"})
        maker.Run(std::string("-i film.mp4 -c copy -movflags +faststart ") + name);
    for (const char* name : {"film.mp4", "film.mov", "film.mkv", "film.flv"}) {
        SCOPED_TRACE(name);
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done);
        EXPECT_NEAR(double(length), 40'000, 100);
        EXPECT_THAT(progress.Errors(), testing::IsEmpty());

        std::filesystem::resize_file(maker / name, std::filesystem::file_size(maker / name) / 2);
        // The same progress is used again. It was empty until now, so one message in total means
        // that this second measuring gave it.
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done);
        EXPECT_NEAR(double(length), 20'000, 3000);
        EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("of 0:00:40 are there")));
    }

    // Less than that is usual, but not that the film ends with a still.
    std::filesystem::remove(maker / "film.mkv");
    // film.mp4 has been cut to 20 seconds above, so this copy holds 20, and 7/8 of it are the 17.5
    // expected below.
    maker.Run("-i film.mp4 -c copy film.mkv");
    std::filesystem::resize_file(maker / "film.mkv", std::filesystem::file_size(maker / "film.mkv") * 7 / 8);
    EXPECT_NEAR(double(LengthOf(maker / "film.mkv")), 17'500, 1000);

    // Sound may go on behind the pictures, and a picture may be shown for long.
    maker.Run("-i film.mp4 -f lavfi -i sine=d=60 -map 0:v -map 1 -c:v copy music.flv");
    maker.Run("-f lavfi -i testsrc2=r=1/30:d=90 " + std::string(kH264) + "slides.mp4");
    // Neither lacks anything: the one has 40 seconds of sound behind its last picture, and the
    // other has 30 seconds between two pictures.
    for (const char* name : {"music.flv", "slides.mp4"}) {
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done);
        EXPECT_THAT(progress.Errors(), testing::IsEmpty()) << name;
    }
}

// Headers that tell another time: on the clock of a longer recording, or from before the film was written, or that it
// is unknown. Or a time in the middle is damaged: it would leave a still.
TEST(Films, AreWholeWhateverTheirHeaderSays)
{
    const FilmMaker maker;
    maker.Make("film.mkv", std::string(kH264) + "-c:a aac", 15);
    maker.Run("-i film.mkv -c copy -output_ts_offset 3600 later.mkv");
    // Into a pipe ffmpeg can't go back to the header when it is done, so the length there is never
    // filled in.
    maker.Run("-i film.mkv -c:v mpeg4 -c:a libmp3lame -f avi - > piped.avi");
    maker.Run("-i film.mkv -c copy -f matroska - > piped.mkv");
    maker.Run("-i film.mkv -c copy -f flv - > piped.flv");
    std::string damaged;
    ASSERT_TRUE(LReadFileBytes(maker / "film.mkv", damaged));
    // Looks for the beginning of a cluster in the second half, then for its time, whose upper byte
    // is overwritten. The packets around it keep their right times.
    const size_t cluster = damaged.find("\x1F\x43\xB6\x75", damaged.size() / 2);
    damaged[damaged.find("\xE7\x82", cluster) + 2] = '\xFF'; // the upper half of its time: a minute later
    std::ofstream(maker / "damaged.mkv", std::ios::binary) << damaged;
    maker.Run("-i film.mkv -c copy -movflags frag_keyframe+delay_moov live.mp4");
    std::string live;
    ASSERT_TRUE(LReadFileBytes(maker / "live.mp4", live));
    // In each "mdhd" the unit of time stands 16 bytes behind the name and the duration 20. Four
    // bytes of 0xFF there mean that the duration is unknown. Replacing keeps the length, so
    // nothing moves.
    for (size_t at = 0; (at = live.find("mdhd", at + 1)) != live.npos;)
        live.replace(at + 20, 4, 4, '\xFF');
    std::ofstream(maker / "live.mp4", std::ios::binary) << live;
    for (const char* name : {"live.mp4", "later.mkv", "piped.avi", "piped.mkv", "piped.flv", "damaged.mkv"}) {
        SCOPED_TRACE(name);
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done);
        EXPECT_NEAR(double(length), 15'000, 100);
        EXPECT_THAT(progress.Errors(), testing::IsEmpty());
        const std::vector<Picture> pictures = ReadPictures(Open(maker / name));
        ASSERT_FALSE(pictures.empty());
        // Picture 374, the last of 15 seconds, is shown at 374 * 40 ms.
        EXPECT_NEAR(double(pictures.back().time), 14'960, 100);
    }
}

// Hours of sound may lie between them, in small packets, and they come in another order than they are shown.
TEST(Films, MayBeSlideShows)
{
    const FilmMaker maker;
    // Ten pictures, each shown for 10 seconds. TrueHD has 1200 packets a second at 48 kHz, so
    // 12,000 of them lie between two pictures, and the reader must neither give up nor run out of
    // room on the way.
    const std::string show = "-f lavfi -i testsrc2=s=160x120:r=1/10:d=100 -f lavfi -i sine=d=100:r=48000 -bf 3 ";
    maker.Run(show + kH264 + "-c:a truehd -strict -2 slides.mkv");
    maker.Run(show + kH264 + "-c:a libopus -frame_duration 2.5 slides.ts");
    maker.Run(show + kH264 + "-c:a aac late.mkv"); // by a few milliseconds
    maker.Run("-i slides.mkv -map 0:v -c copy silent.mkv");
    for (const char* name : {"slides.mkv", "slides.ts", "late.mkv", "silent.mkv"}) {
        SCOPED_TRACE(name);
        EXPECT_NEAR(double(LengthOf(maker / name)), 100'000, 30);
        const std::vector<Picture> pictures = ReadPictures(Open(maker / name));
        ASSERT_EQ(pictures.size(), 10u);
        for (size_t i = 0; i < pictures.size(); ++i)
            EXPECT_NEAR(double(pictures[i].time), double(i) * 10000, 30);
    }
}

// The card's pictures are negatives, so that one can see who has decoded them.
TEST(Films, AreDecodedByAGraphicsCardAsLongAsItWorks)
{
    const OwnDesktop desktop; // by way of which the card is found
    const FilmMaker maker;
    maker.Make("a.mkv", "-c:v libx265 -x265-params keyint=-1:log-level=none -an");
    const std::string size = std::to_string(160 * 120 * 3 / 2);
    maker.Run("-i a.mkv -f rawvideo -pix_fmt nv12 true");
    maker.Run("-i a.mkv -vf negate -f rawvideo -pix_fmt nv12 negative");
    // What the simulated card will answer: the true first picture, then negatives from the second
    // on. tail counts from 1, so it starts one byte behind the first picture.
    OutputOf("cd " + (maker / ".") + " && (head -c " + size + " true; tail -c +$((" + size + "+1)) negative) > card");
    // The driver is chosen by these variables, which must be set before a film is opened. They
    // stay set for the rest of the process.
    setenv("LIBVA_DRIVERS_PATH", SIMULATED_CARD_FOLDER, 1);
    setenv("LIBVA_DRIVER_NAME", "simulated", 1);
    setenv("SIMULATED_CARD_SIZE", "160x120", 1);

    const std::vector<std::string> expected = PicturesOfFFmpeg(maker, {"a.mkv", ""}, 160 * 120 * 3 / 2);
    struct Case {
        const char* about;
        const char* pictures;
        const char* fail_after;
        size_t from_card; // how many pictures, at least and at most
        size_t up_to;
    };
    // A working card gives 74 negatives, all but the true first picture. One whose first picture
    // is already wrong must not be used at all. The last one stops after 30, and the film has to
    // go on without it, with no picture lost.
    for (const Case& c : {
             Case{"a card that works", "card", nullptr, 74, 74},
             {"a card that decodes something else", "negative", nullptr, 0, 0},
             {"a card that fails on the way", "card", "30", 10, 30},
         }) {
        SCOPED_TRACE(c.about);
        setenv("SIMULATED_CARD_PICTURES", (maker / c.pictures).c_str(), 1);
        // This is not taken back afterwards, so the failing card has to be the last case.
        if (c.fail_after)
            setenv("SIMULATED_CARD_FAIL_AFTER", c.fail_after, 1);
        const std::vector<Picture> pictures = ReadPictures(Open(maker / "a.mkv"));
        ASSERT_EQ(pictures.size(), 75u);
        size_t negatives = 0;
        for (size_t i = 0; i < pictures.size(); ++i) {
            EXPECT_EQ(pictures[i].time, int64_t(i) * 40);
            // Counts the pictures that came from the card, as they are the ones that differ from
            // ffmpeg's.
            negatives += AverageDifference(pictures[i].bytes, expected[i]) > 0;
        }
        EXPECT_GE(negatives, c.from_card);
        EXPECT_LE(negatives, c.up_to);
        EXPECT_TRUE(pictures[0].bytes == expected[0]);
    }
}

// Where the sound clicks, in milliseconds; below 0 when it doesn't.
static double FindClick(const LSoundSource& sound)
{
    // Reads from wherever the sound stands, in blocks of 512, up to the first sample above 0.3.
    // The tone of FilmMaker has 0.9 and gets there within a tenth of a millisecond. While the
    // sound is pending its length isn't final, so the loop must not trust it before.
    const int channels = sound->GetChannels();
    std::vector<float> samples(size_t(512 * channels));
    while (sound->IsPending() || sound->GetPosition() < sound->GetLength()) {
        // Has to be asked before Read, which moves the position on by the whole block.
        const LSoundTime position = sound->GetPosition();
        sound->Read(samples.data(), 512);
        for (size_t i = 0; i < samples.size(); ++i) {
            if (std::abs(samples[i]) > 0.3)
                return 1000. * double(position + int64_t(i) / channels) / sound->GetSampleRate();
        }
    }
    return -1;
}

TEST(Films, HaveTheirSoundWithTheirPictures)
{
    const FilmMaker maker;
    for (const auto& [name, options] : std::map<std::string, std::string>{
             {"a.mp4", "-c:a aac"},
             {"a.mkv", "-c:a aac"},
             {"mp3.mkv", "-c:a libmp3lame"},
             {"a.avi", "-c:v mpeg4 -bf 2 -c:a libmp3lame"},
             {"a.flv", "-c:a libmp3lame -ar 44100"},
             {"a.wmv", "-c:v wmv2 -c:a wmav2"},
             {"a.ts", "-c:a aac"},
             {"a.mpg", "-c:v mpeg2video -c:a mp2"},
             {"a.vob", "-c:v mpeg2video -c:a ac3 -f vob"},
             {"loud.mov", "-c:a pcm_f64le"},
             {"bytes.mov", "-c:a pcm_s8"},
         }) {
        SCOPED_TRACE(name);
        const std::string path = maker.Make(name, options);
        LNullTaskProgress progress;
        const LSoundSource sound = OpenSoundSource(progress, path);
        ASSERT_EQ(sound->GetError(), kSoundHealthy);
        EXPECT_NEAR(FindClick(sound), 1000, 2);
        // From 2500 the click is already over and must not be heard; from 990 it follows almost at
        // once. Going back to 500 and 300 shows that a seek doesn't stop where the last one was.
        for (const int time : {2500, 0, 500, 990, 300}) {
            sound->Seek(LMsToSamples(time, sound->GetSampleRate()));
            EXPECT_NEAR(FindClick(sound), time > 1000 ? -1 : 1000, 2) << "from " << time;
        }
    }
}

// Cameras have a clock for the sound and another one for the pictures.
TEST(Films, CatchUpWithTheirSoundUnheard)
{
    const FilmMaker maker;
    maker.Run("-f lavfi -i sine=r=48000:d=45,volume=4 -c:a ac3 sound.mka");
    // Stretches the times of the packets but not their samples. Over 45 seconds the two drift
    // apart by 22.5 ms, which the reader has to make up by leaving out or adding a little.
    for (const double speed : {0.9995, 1.0005}) {
        SCOPED_TRACE(speed);
        maker.Run("-itsscale " + std::to_string(speed) + " -i sound.mka -c copy film.mka");
        LNullTaskProgress progress;
        const LSoundSource sound = OpenSoundSource(progress, maker / "film.mka");
        const std::vector<float> samples = ReadSound(sound, 44 * 48000);
        // ffmpeg's tone has an amplitude of 1/8, here 4 times that. Its steepest step is 2 * pi *
        // 440 / 48000 * 0.5, about 0.029, so a larger one would be a cut that can be heard.
        float largest_step = 0; // of a tone of 440 Hz it is 0.03
        for (size_t i = 4800; i < samples.size(); ++i)
            largest_step = std::max(largest_step, std::abs(samples[i] - samples[i - 1]));
        EXPECT_LT(largest_step, 0.04);
        // The length is final only when nothing is pending any more, so the rest is read in small
        // pieces first.
        while (sound->IsPending())
            ReadSound(sound, 480);
        // AC-3 comes in blocks of 32 ms, and 45 seconds need 1407 of them. With a tolerance of 17
        // ms, sound that didn't follow the 22.5 would be noticed.
        constexpr double kWholeBlocks = 45'024;
        EXPECT_NEAR(double(sound->GetLength()) / 48, kWholeBlocks * speed, 17);
    }
}

TEST(Films, OfJoinedRecordingsKeepTheirSoundWithTheirPictures)
{
    const FilmMaker maker;
    maker.Make("a.ts", std::string(kH264) + "-c:a aac");
    maker.Make("48.dv", "-target pal-dv");
    maker.Make("32.dv", "-target pal-dv -ar 32000");
    // Both halves last 3 seconds and click at one second, so the second click belongs at 4000.
    // With the dv files the sample rate changes at the joint, while positions go on counting in
    // the rate that the sound was opened with.
    for (const char* names : {"a.ts a.ts", "48.dv 32.dv", "32.dv 48.dv"}) {
        SCOPED_TRACE(names);
        OutputOf("cd " + (maker / ".") + " && cat " + names + " > joined");
        LNullTaskProgress progress;
        const LSoundSource sound = OpenSoundSource(progress, maker / "joined");
        const int rate = sound->GetSampleRate();
        EXPECT_NEAR(FindClick(sound), 1000, 2);
        // Reads past the first click, or FindClick would find that one again.
        while (sound->GetPosition() < 2 * rate)
            ReadSound(sound, 480);
        EXPECT_NEAR(FindClick(sound), 4000, 2);
        sound->Seek(LMsToSamples(3500, rate));
        EXPECT_NEAR(FindClick(sound), 4000, 2);
    }
}

TEST(Films, AreSilentUntilTheirSoundBegins)
{
    const FilmMaker maker;
    maker.Make("a.mkv", "-c:a flac", 3);
    // Pictures come from the first input and sound from the second, which is shifted by two
    // seconds. The click moves to 3000, and what lies before the sound must be filled with
    // silence.
    maker.Run("-i a.mkv -itsoffset 2 -i a.mkv -map 0:v -map 1:a -c copy late.mkv");
    LNullTaskProgress progress;
    const LSoundSource sound = OpenSoundSource(progress, maker / "late.mkv");
    EXPECT_NEAR(FindClick(sound), 3000, 2);
    sound->Seek(LMsToSamples(1000, 48000));
    EXPECT_NEAR(FindClick(sound), 3000, 2);
}

// FFmpeg looks for sound only at the beginning of a recording.
TEST(Films, AreHeardHoweverLateTheirSoundBegins)
{
    const FilmMaker maker;
    const std::string pictures = "-i pictures.mpg ", sound = "-itsoffset 69 -i sound.mka ";
    // Noise is hard to compress, so much data lies between the beginning of the file and its
    // sound.
    maker.Run("-f lavfi -i testsrc2=s=176x144:d=72,noise=alls=90:allf=t -c:v mpeg2video -q:v 20 pictures.mpg");
    maker.Make("sound.mka", "-vn -c:a flac");
    for (const auto& [name, options] : std::map<std::string, std::string>{
             {"mp2.ts", "-c:a mp2 "},
             {"aac.ts", "-c:a aac "},
             {"ac3.m2ts", "-c:a ac3 "},
             {"mp2.mpg", "-c:a mp2 "},
             {"ac3.vob", "-c:a ac3 -f vob "},
             {"pcm.vob", "-c:a pcm_s16be -f vob "},
         }) {
        SCOPED_TRACE(name);
        // Three films from the same pictures: sound from 69 seconds on, no sound at all, and a
        // track that the header lists but from which every packet was dropped.
        maker.Run(pictures + sound + "-map 0:v -map 1:a -c:v copy " + options + "late-" + name);
        maker.Run(pictures + "-c:v copy " + options + "silent-" + name);
        maker.Run(pictures + "-i sound.mka -c:v copy -bsf:a noise=drop=1 " + options + "listed-" + name);
        maker.Make(name, "-c:v mpeg2video " + options);
        OutputOf("cd " + (maker / ".") + " && cat silent-" + name + " " + name + " > joined-" + name);
        // In the first film the click is at 69 + 1 seconds. In the second a film of 3 seconds
        // follows 72 silent ones, which makes 73. The seek to 2000 goes back into the silence,
        // after which the sound must be found again.
        for (const auto& [film, click] : {std::pair("late-", 70'000), std::pair("joined-", 73'000)}) {
            LNullTaskProgress progress;
            const LSoundSource heard = OpenSoundSource(progress, maker / (film + name));
            EXPECT_NEAR(FindClick(heard), click, 41) << film; // by a picture where recordings are joined
            heard->Seek(LMsToSamples(2000, heard->GetSampleRate()));
            EXPECT_NEAR(FindClick(heard), click, 41) << film;
        }
        LNullTaskProgress progress;
        EXPECT_TRUE(OpenSoundSource(progress, maker / ("listed-" + name)) == LSoundSource()) << "none ever comes";
    }
    // Two tracks begin equally late, the first with one channel and the second with two.
    maker.Run(
        pictures + sound + "-map 0:v -map 1:a -map 1:a -c:v copy -c:a ac3 -ac:a:0 1 -ac:a:1 2 -b:a:0 64k two.vob");
    LNullTaskProgress progress;
    EXPECT_EQ(OpenSoundSource(progress, maker / "two.vob")->GetChannels(), 2) << "the best of them";
    // Pictures and sound are in different programs of one transport stream, so the sound doesn't
    // belong to the pictures.
    maker.Run(pictures + sound +
              "-map 0:v -map 1:a -c:v copy -c:a mp2 -program title=TV:st=0 -program title=Radio:st=1 radio.ts");
    EXPECT_TRUE(OpenSoundSource(progress, maker / "radio.ts") == LSoundSource()) << "of another station";
    // Looking at the beginning and the end isn't enough here, as the sound is only in the middle.
    OutputOf("cd " + (maker / ".") + " && cat joined-mp2.ts silent-mp2.ts > between.ts");
    const LSoundSource between = OpenSoundSource(progress, maker / "between.ts");
    ASSERT_FALSE(between == LSoundSource()) << "silent at its end, too";
    EXPECT_NEAR(FindClick(between), 73'000, 41);
}

// As when a station sends a film in 5.1 after the news: those who speak are in the middle.
TEST(Films, AreHeardWholeWhenTheirSpeakersChange)
{
    const FilmMaker maker;
    // The name of each film and how ffmpeg places the tone: in the only channel, in both, or just
    // in the middle one of six.
    const std::pair<const char*, const char*> kinds[] = {
        {"mono", "mono|FC=c0"}, {"stereo", "stereo|FL=c0|FR=c0"}, {"surround", "5.1|FC=c0"}};
    for (const auto& [name, speakers] : kinds)
        maker.Run("-f lavfi -i testsrc2=s=160x120:r=25:d=2 -f lavfi -i \"sine=f=1000:r=48000:d=2,volume=4,pan=" +
                  std::string(speakers) + "\" -c:v mpeg2video -c:a ac3 " + name + ".ts");
    // How loud the tone is behind the joint, compared with before it. The middle channel goes into
    // left and right with 0.707 when the film began with fewer channels. When it began with six,
    // stereo leaves the middle silent.
    struct Case {
        const char* first;
        const char* second;
        double louder; // the left or only channel, or the middle one
    };
    for (const Case& c : {Case{"stereo", "surround", 0.707}, {"stereo", "mono", 1}, {"mono", "stereo", 1},
             {"mono", "surround", 0.707}, {"surround", "stereo", 0}}) {
        SCOPED_TRACE(std::string(c.first) + " and " + c.second);
        OutputOf("cd " + (maker / ".") + " && cat " + c.first + ".ts " + c.second + ".ts > both.ts");
        LNullTaskProgress progress;
        const LSoundSource sound = OpenSoundSource(progress, maker / "both.ts");
        const int channels = sound->GetChannels();
        const std::vector<float> samples = ReadSound(sound, 4 * 48000);
        // The peak between 0.42 and 0.63 seconds after the given second, well away from the joint
        // at 2. Second 1 is therefore the first recording and second 2 the other one.
        const auto loudness = [&](int second, int channel) {
            float peak = 0;
            for (int i = second * 48000 + 20000; i < second * 48000 + 30000; ++i)
                peak = std::max(peak, std::abs(samples[size_t(i * channels + channel)]));
            return peak;
        };
        // In 5.1 the channels are left, right, middle and so on, so the middle has the index 2.
        const int speaking = channels > 2 ? 2 : 0;
        EXPECT_NEAR(loudness(2, speaking), c.louder * loudness(1, speaking), 0.02);
        // Then the sound must be in the left channel instead, as loud as it was in the middle
        // before.
        if (channels == 6)
            EXPECT_NEAR(loudness(2, 0), loudness(1, 2), 0.02);
    }
}

// Steps on the sound's way read behind its end: the film would never be over.
TEST(Films, DontGetLongerBehindTheirEnd)
{
    const FilmMaker maker;
    LNullTaskProgress progress;
    const LSoundSource sound = OpenSoundSource(progress, maker.Make("a.mkv", "-c:a flac", 1));
    std::vector<float> samples(2 * 48000 * sound->GetChannels());
    // Two seconds are asked of a film that has one. The length must stay at 48,000 samples, and
    // the second round shows that the same holds after going back to the beginning.
    for (int i = 0; i < 2; i++) {
        sound->Read(samples.data(), 2 * 48000);
        EXPECT_EQ(sound->GetLength(), 48000);
        EXPECT_FALSE(sound->IsPending());
        sound->Seek(0);
    }
}

TEST(Films, AreNotWhatOnlyLooksLikeOne)
{
    const FilmMaker maker;
    maker.Make("film.mp4", std::string(kH264) + "-c:a aac", 1);
    maker.Run("-f lavfi -i testsrc2=d=0.04 photo.jpeg");
    maker.Run("-f lavfi -i testsrc2=d=0.04 photo.gif");
    maker.Run("-f lavfi -i testsrc2=s=64x64:d=0.04 -c:v libaom-av1 -still-picture 1 photo.avif");
    // A picture in a song is its cover. It is stored like a video track, but marked as attached.
    maker.Run("-f lavfi -i sine=d=1 -i photo.jpeg -map 0 -map 1 -c:v copy -disposition:v attached_pic song.m4a");
    maker.Run("-f lavfi -i sine=d=1 song.mp3");
    std::ofstream(maker / "letter.nfo") << "Dear Sir, I have seen your film.";
    // A list for FFmpeg, which would lead it to open another file although the name says avi.
    std::ofstream(maker / "list.avi") << "ffconcat version 1.0\nfile film.mp4\n";
    std::ofstream(maker / "empty.mp4");
    // A real film, refused for its name alone.
    std::filesystem::copy(maker / "film.mp4", maker / "film.TXT");
    std::filesystem::create_directory(maker / "folder.mp4");
    for (const char* name : {"photo.jpeg", "photo.gif", "photo.avif", "song.m4a", "song.mp3", "letter.nfo", "list.avi",
             "empty.mp4", "film.TXT", "folder.mp4", "missing.mp4"}) {
        SCOPED_TRACE(name);
        RecordingProgress progress;
        // Begins with 1 to see that a failure sets it to 0.
        int64_t length = 1;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Failed);
        EXPECT_EQ(length, 0);
        LVideoSource video;
        LSoundSource sound;
        OpenMediaSources(progress, maker / name, video, sound);
        EXPECT_FALSE(video.IsValid());
        EXPECT_NE(sound->GetError(), kSoundHealthy);
        // Refusing such files is the normal case when a folder is added, so nobody is told.
        EXPECT_TRUE(progress.Errors().empty());
    }
    LNullTaskProgress progress;
    // The song is no film, but its sound can be measured all the same.
    EXPECT_NEAR(double(GetMediaAudioDuration(progress, maker / "song.mp3")), 1000, 60);
}

TEST(Films, MayHaveASinglePicture)
{
    const FilmMaker maker;
    for (const char* name : {"film.mp4", "film.avi", "film.mkv"}) {
        maker.Run(std::string("-f lavfi -i testsrc2=r=25:d=0.04 -pix_fmt yuv420p ") + name);
        LNullTaskProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done) << name;
        // There is no next picture whose time would end the first one, so its length has to come
        // from the frame rate of 25.
        EXPECT_EQ(length, 40) << name;
        const LVideoSource video = OpenVideoSource(progress, maker / name);
        LVideoFrame frame;
        EXPECT_TRUE(video->ReadFrame(progress, frame, kNoTimeLimit)) << name;
        EXPECT_FALSE(video->ReadFrame(progress, frame, kNoTimeLimit)) << name;
    }
}

TEST(Films, ThatAreProtectedAreNamed)
{
    const FilmMaker maker;
    const std::string path = maker.Make("film.m4v", "-an -f mp4", 1);
    std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
    std::string bytes((std::istreambuf_iterator<char>(file)), {});
    // The kind of codec stands in the list behind "stsd". The same letters may come earlier, among
    // the brands at the beginning of the file, so the search starts from there.
    const size_t codec = bytes.find("avc1", bytes.find("stsd"));
    ASSERT_NE(codec, std::string::npos);
    file.clear();
    file.seekp(std::streamoff(codec));
    // The stream stays open while the film is read, so the new name must be written out at once.
    file << "drmi" << std::flush;

    RecordingProgress progress;
    EXPECT_EQ(OpenVideoSource(progress, path)->GetError(), kVideoProtected);
    ASSERT_EQ(progress.Errors().size(), 1u);
    const std::string reason = "\"" + path + "\" is DRM or copy protected. Orvelle is not authorized to use it.";
    EXPECT_EQ(progress.Errors()[0], reason);
    int64_t length = 0;
    EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Failed);
    // Measuring adds its own message to the one from opening, and both have the same words.
    EXPECT_EQ(progress.Errors().back(), reason);

    maker.Make("film.mp4", std::string(kH264) + "-an", 1);
    maker.Run("-i film.mp4 -c copy -encryption_scheme cenc-aes-ctr -encryption_key 76a6c65c5ea762046bd749a2e632ccbb "
              "-encryption_kid a7e61c373e219033c21091fa607bf3b8 encrypted.mp4");
    RecordingProgress again;
    EXPECT_EQ(ScanVideoDuration(again, maker / "encrypted.mp4", length), LTaskResult::Failed);
    EXPECT_THAT(again.Errors(), testing::ElementsAre(testing::HasSubstr("encrypted.mp4\" is DRM")));
}

// Those of pay television, and copies of bought DVDs. Their packets tell it.
TEST(Films, OfEncryptedPacketsAreNamed)
{
    const FilmMaker maker;
    const std::string mpeg = "-c:v mpeg2video -b:v 2M -c:a ac3";
    // A fixed seed, so that each run makes the same files.
    std::minstd_rand random(1);
    // Makes packets look encrypted. From begin percent of the file on, each packet gets the flag
    // at the place flags and random bytes from plain to its end. The first plain bytes stay
    // readable, as they do in real ones, since they say how the packet is to be treated.
    const auto encrypt = [&](const std::string& path, size_t begin, size_t packet, size_t flags, char flag,
                             size_t plain) {
        std::string bytes;
        ASSERT_TRUE(LReadFileBytes(path, bytes));
        // Rounds down to the beginning of a packet: half of 1,000,000 bytes is 500,000, and with
        // packets of 188 bytes it starts at 499,892.
        for (size_t at = begin * bytes.size() / 100 / packet * packet; at + packet <= bytes.size(); at += packet) {
            bytes[at + flags] = char(bytes[at + flags] | flag);
            std::generate(bytes.begin() + ptrdiff_t(at + plain), bytes.begin() + ptrdiff_t(at + packet),
                [&] { return char(random() >> 8); });
        }
        std::ofstream(path, std::ios::binary) << bytes;
    };
    // A new progress for each call, so that messages of an earlier measuring don't count.
    const auto measure = [](const std::string& path, LTaskResult expected) {
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, path, length), expected);
        return progress.Errors();
    };
    const std::string dvd = maker.Make("a.vob", mpeg, 10), broadcast = maker.Make("a.ts", mpeg, 10);
    EXPECT_THAT(measure(dvd, LTaskResult::Done), testing::IsEmpty());
    maker.Run(
        "-f lavfi -i testsrc=s=352x288:r=25:d=60 -f lavfi -i sine=d=60 -c:v mpeg2video -c:a mp2 -f dvd small.vob");
    EXPECT_THAT(measure(maker / "small.vob", LTaskResult::Done), testing::IsEmpty()); // has other flags in many sectors
    EXPECT_THAT(measure(broadcast, LTaskResult::Done), testing::IsEmpty());
    encrypt(dvd, 0, 2048, 20, 0x30, 128);
    EXPECT_THAT(measure(dvd, LTaskResult::Failed), testing::ElementsAre(testing::HasSubstr("a.vob\" is DRM")));
    const std::string bluray = maker.Make("a.m2ts", mpeg + " -mpegts_m2ts_mode 1", 10);
    EXPECT_THAT(measure(bluray, LTaskResult::Done), testing::IsEmpty());
    // Encrypted units of a Blu-ray disc are 6144 bytes, which are 32 packets of 192, and their
    // first 16 bytes stay plain.
    encrypt(bluray, 0, 6144, 0, char(0xC0), 16);
    EXPECT_THAT(measure(bluray, LTaskResult::Failed), testing::ElementsAre(testing::HasSubstr("a.m2ts\" is DRM")));
    // Only the second half is made unreadable. The film then has a beginning that can be used, so
    // it is measured and the message merely names the rest.
    encrypt(broadcast, 50, 188, 3, char(0x80), 4);
    EXPECT_THAT(
        measure(broadcast, LTaskResult::Done), testing::ElementsAre(testing::HasSubstr("it is copy protected")));
}

TEST(Films, ThatWouldBeSilentSayWhy)
{
    const FilmMaker maker;
    const std::string path = maker.Make("film.mp4", std::string(kH264) + "-c:a aac", 1);
    std::ifstream file(path, std::ios::binary);
    const std::string whole((std::istreambuf_iterator<char>(file)), {});
    // The four letters of the sound's codec are exchanged. The last pair puts the old ones back,
    // which shows that the method itself causes no message.
    for (const auto& [codec, reason] : {std::pair("ac-4", "its format is unknown"), {"enca", "it is copy protected"},
             {"mhm1", "no decoder for mpegh_3d_audio"}, {"mp4a", ""}}) {
        SCOPED_TRACE(codec);
        std::string bytes = whole;
        bytes.replace(bytes.find("mp4a"), 4, codec);
        if (codec != std::string_view("mp4a"))
            bytes.replace(bytes.find("esds"), 4, "free"); // which says that it is AAC
        std::ofstream(path, std::ios::binary) << bytes;
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done);
        // The pictures can still be used, so the film is accepted at its full length.
        EXPECT_EQ(length, 1000);
        if (*reason == '\0')
            EXPECT_THAT(progress.Errors(), testing::IsEmpty());
        else
            EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::StartsWith(
                                               "The sound of \"" + path + "\" can't be played here (" + reason)));
    }
}

TEST(Films, ThatCannotBeReadAreNamedWithTheReason)
{
    const FilmMaker maker;
    const std::string path = maker.Make("a.mp4", "-an", 1);
    std::filesystem::permissions(path, std::filesystem::perms::none);
    // The other user must be able to enter the folder, or the failure would concern that and not
    // the file.
    std::filesystem::permissions(maker / ".", std::filesystem::perms(0755));
    RecordingProgress progress;
    int64_t length = 0;
    // Permissions don't stop the superuser, so the film is read as somebody for whom they count.
    RunAsOtherUser([&] { EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Failed); });
    ASSERT_EQ(progress.Errors().size(), 1u);
    EXPECT_EQ(progress.Errors()[0], "The file \"" + path + "\" could not be read: Permission denied.");
}

// Of a scratched DVD a later file may end after a few sectors.
TEST(Films, OfDvdsWhoseNextFileCannotBeReadAreNamed)
{
    const FilmMaker maker;
    const auto read = [](const std::string& path) {
        // The temporary stream lives until the whole expression has been worked out, so its buffer
        // may be read here.
        return std::string(std::istreambuf_iterator(std::ifstream(path, std::ios::binary).rdbuf()), {});
    };
    const std::string film = read(maker.Make("film.vob", "-c:v mpeg2video -c:a ac3"));
    // The second file is shortened to 40 KiB, 20 sectors of a DVD. Its failing reads must fail the
    // whole film and not pass for an early end.
    const std::map<std::string, SharedFile> files = {
        {"VTS_01_1.VOB", {.content = film}}, {"VTS_01_2.VOB", {.content = film.substr(0, 40 << 10), .failures = 1000}}};
    OnShare(files, [](const std::string& folder) {
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, folder + "/VTS_01_1.VOB", length), LTaskResult::Failed);
        EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("could not be read to its end")));
    });
}

TEST(Films, OfWhichHalfHasArrivedAreNamed)
{
    const FilmMaker maker;
    for (const auto& [name, codec] : {std::pair("a.mkv", "mpeg4"), {"a.avi", "mpeg4"}, {"a.wmv", "mpeg4"},
             {"a.ogv", "libtheora"}, {"a.m2ts", "mpeg2video"}, {"a.mp4", "mpeg4 -movflags frag_keyframe+empty_moov"},
             {"b.mp4", "mpeg4 -movflags +faststart"}, {"a.flv", "flv1"}})
        for (const int seconds : {40, 12}) {
            SCOPED_TRACE(name + std::string(" of ") + std::to_string(seconds));
            const std::string path = maker.Make(name, std::string("-c:v ") + codec, seconds);
            EXPECT_NEAR(double(LengthOf(path)), seconds * 1000, 100);
            // The 100 bytes more put the cut at no special place in the file.
            std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2 + 100);
            RecordingProgress progress;
            int64_t length = 0;
            EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done);
            // Half the film is expected, with much room, as pictures don't all take the same
            // space.
            EXPECT_NEAR(double(length), seconds * 500, 3000);
            EXPECT_THAT(
                progress.Errors(), testing::ElementsAre(testing::HasSubstr(std::string(name) + "\" isn't complete")));
        }
}

TEST(Films, EndWithTheirPicturesAndNotWithTheirSubtitles)
{
    const FilmMaker maker;
    const std::string film = maker.Make("film.mkv", "-c:v mpeg4", 4), path = maker / "a.mkv";
    std::ofstream(maker / "a.srt") << "1\n00:00:01,000 --> 00:01:30,000\nTranslated by Ann\n";
    // The subtitle stays until 1:30, so the file claims to last that long. Measured against that,
    // the 4 seconds of pictures would look like a film of which most is missing.
    maker.Run("-i " + film + " -i " + (maker / "a.srt") + " -map 0 -map 1 -c copy -c:s srt a.mkv");
    RecordingProgress progress;
    int64_t length = 0;
    EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done);
    EXPECT_THAT(progress.Errors(), testing::IsEmpty());
    EXPECT_NEAR(double(length), 4000, 100);
}

// Many programs make a file as large as it becomes before they fill it.
TEST(Films, OfWhichOnlyTheirSizeHasArrivedAreNamed)
{
    const FilmMaker maker;
    for (const char* name : {"a.mkv", "a.avi"}) {
        SCOPED_TRACE(name);
        const std::string path = maker.Make(name, "-c:v mpeg4 -b:v 1M", 12);
        const auto size = std::filesystem::file_size(path);
        for (const char nothing : {'\0', '\xFF'}) { // as memory cards have it
            // Cuts the film to its first half again before it is filled up, so the second filling
            // replaces the first. In the end the file has its full size, and only its contents can
            // tell that something is missing.
            std::filesystem::resize_file(path, size / 2);
            std::ofstream(path, std::ios::app) << std::string(size - size / 2, nothing);
            RecordingProgress progress;
            int64_t length = 0;
            EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done);
            EXPECT_THAT(progress.Errors(), testing::Contains(testing::HasSubstr("isn't complete")));
        }
    }
}

// A download, or a scratched disc, has left zeros there. The film goes on behind them.
TEST(Films, WithAHoleAreNamed)
{
    const FilmMaker maker;
    for (const char* name : {"a.ts", "a.mpg"}) {
        const std::string path = maker.Make(name, "-c:v mpeg2video -c:a mp2", 40);
        const int64_t size = int64_t(std::filesystem::file_size(path));
        EXPECT_NEAR(double(LengthOf(path)), 40000, 100) << name;
        std::string whole;
        ASSERT_TRUE(LReadFileBytes(path, whole));
        // The hole starts in the middle. A quarter of the file is 10 seconds, which the film then
        // lacks; an eighth is 5 seconds and 1/25 is 1.6, and such gaps still count as part of the
        // length. A message is due each time.
        for (const auto& [hole, length] : {std::pair(size / 4, 30000), {size / 8, 40000}, {size / 25, 40000}}) {
            SCOPED_TRACE(name + std::string(" lacks ") + std::to_string(40.0 * double(hole) / double(size)));
            std::ofstream(path, std::ios::binary)
                << whole.substr(0, size / 2) << std::string(hole, '\0') << whole.substr(size / 2 + hole);
            RecordingProgress progress;
            int64_t measured = 0;
            EXPECT_EQ(ScanVideoDuration(progress, path, measured), LTaskResult::Done);
            EXPECT_NEAR(double(measured), length, 1500);
            EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("there is a hole in the file")));
        }
    }
}

// It may hold anything. The film fails with the reason when it is burned.
TEST(Films, HaveNoHoleWhereTheyCannotBeRead)
{
    const std::string bytes(1 << 20, 'x');
    OnShare({{"a.mp4", {.content = bytes, .failures = 1000}}}, [&](const std::string& folder) {
        const auto size = int64_t(bytes.size());
        // A place that can't be read is unknown and must not be counted as empty.
        EXPECT_FALSE(LIsEmptyAtAny(folder + "/a.mp4", {0, size * 3 / 4}));
        EXPECT_FALSE(LHasZeros(folder + "/a.mp4", 0, size, size / 8));
    });
}

// A share may go away, or a stick, once the film has been measured. Half of it must not pass for the whole.
TEST(Films, FailWhereTheyCannotBeReadAnyMore)
{
    const FilmMaker maker;
    for (const auto& [name, options, ends_early] :
        {std::tuple("a.avi", "-c:v mpeg4", false), {"a.ts", "-c:v mpeg2video", false},
            {"a.ts", "-c:v mpeg2video", true}, {"a.mpg", "-c:v mpeg2video", true}}) {
        SCOPED_TRACE(name);
        std::string bytes; // so many that the second half isn't read with the first
        // Strong noise at 4 Mbit/s makes the file large.
        ASSERT_TRUE(
            LReadFileBytes(maker.Make(name, options + std::string(" -b:v 4M -vf noise=alls=50:allf=t")), bytes));
        const SharedFile file = {.content = bytes, .failures = 1000, .ends_early = ends_early};
        OnShare({{name, file}}, [&](const std::string& folder) {
            const LVideoSource film = Open(folder + "/" + name);
            // Fewer pictures alone would look like a short film, so the source must also say that
            // reading failed, with the reason from the system.
            EXPECT_LT(ReadPictures(film).size(), 75u);
            EXPECT_EQ(film->GetError(), kVideoReadFailed);
            EXPECT_THAT(film->GetFailureReason(), testing::HasSubstr("Input/output error"));
        });
    }
}

// Their times come from an index, which tells of all pictures as if they were there.
TEST(Films, WithAHoleAreNamedWhateverTheirFormat)
{
    const FilmMaker maker;
    for (const auto& [name, options] : {std::pair("a.mp4", "-c:v mpeg4 -movflags +faststart"), {"a.mov", "-c:v mpeg4"},
             {"a.mkv", "-c:v mpeg4"}, {"a.avi", "-c:v mpeg4"}, {"a.wmv", "-c:v wmv2"}, {"a.flv", "-c:v flv -ar 44100"},
             {"a.ogv", "-c:v libtheora -c:a libvorbis"}, {"a.fragments.mp4", "-c:v mpeg4 -movflags +frag_keyframe"}}) {
        SCOPED_TRACE(name);
        const std::string path = maker.Make(name, std::string(options) + " -b:v 500k", 40);
        const size_t size = std::filesystem::file_size(path);
        RecordingProgress whole, damaged;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(whole, path, length), LTaskResult::Done);
        EXPECT_THAT(whole.Errors(), testing::IsEmpty());
        // Opened for reading and writing, so that the rest of the file is kept. An eighth of it,
        // about 5 of the 40 seconds, becomes zeros, while the index stays as it was.
        std::fstream(path, std::ios::binary | std::ios::in | std::ios::out).seekp(std::streamoff(size / 2))
            << std::string(size / 8, '\0');
        EXPECT_EQ(ScanVideoDuration(damaged, path, length), LTaskResult::Done);
        EXPECT_THAT(damaged.Errors(), testing::ElementsAre(testing::HasSubstr("there is a hole in the file")));
    }
}

TEST(Films, OfDvdsAreNamedWhenAnyOfTheirFilesLacksAPart)
{
    const FilmMaker maker;
    std::string whole;
    ASSERT_TRUE(LReadFileBytes(maker.Make("film.vob", "-c:v mpeg2video -c:a ac3", 60), whole));
    // The film lasts 60 seconds, so a sixtieth of its bytes is about one second, and each of the
    // three parts holds about 20.
    const size_t third = whole.size() / 3, second = whole.size() / 60;
    const std::string parts[] = {whole.substr(0, third), whole.substr(third, third), whole.substr(2 * third)};
    // The part keeps its size, so only what is in it can give the hole away.
    const auto with_hole = [&](const std::string& part, size_t begin, size_t size) {
        return part.substr(0, begin) + std::string(size, '\0') + part.substr(begin + size);
    };
    const struct {
        const char* about;
        std::string first, middle, last;
        bool is_whole = false;
    } cases[] = {
        {"whole", parts[0], parts[1], parts[2], true},
        {"a hole in the first", with_hole(parts[0], third / 2, 2 * second), parts[1], parts[2]},
        {"a hole in the second", parts[0], with_hole(parts[1], third / 2, 2 * second), parts[2]},
        {"a hole in the last", parts[0], parts[1], with_hole(parts[2], third / 2, 2 * second)},
        {"a first one that was cut", parts[0].substr(0, third / 3), parts[1], parts[2]},
        {"a first one that ends in zeros", with_hole(parts[0], third / 3, third - third / 3), parts[1], parts[2]},
        {"a last one that ends in zeros", parts[0], parts[1], with_hole(parts[2], third / 2, third / 2)},
        {"a last one of zeros", parts[0], parts[1], std::string(third, '\0')},
    };
    // All three files are written anew for each case, so no hole is left from the one before.
    for (const auto& one_case : cases) {
        SCOPED_TRACE(one_case.about);
        std::ofstream(maker / "VTS_01_1.VOB", std::ios::binary) << one_case.first;
        std::ofstream(maker / "VTS_01_2.VOB", std::ios::binary) << one_case.middle;
        std::ofstream(maker / "VTS_01_3.VOB", std::ios::binary) << one_case.last;
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / "VTS_01_1.VOB", length), LTaskResult::Done);
        if (one_case.is_whole)
            EXPECT_THAT(progress.Errors(), testing::IsEmpty());
        else
            EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("is missing: there is a hole")));
    }

    std::filesystem::remove(maker / "VTS_01_2.VOB");
    // Opening a pipe to which nobody writes would block for ever. It must be recognized before
    // that, and then counts as a file that isn't there.
    ASSERT_EQ(mkfifo((maker / "VTS_01_2.VOB").c_str(), 0600), 0); // from a stranger; nobody will ever write into it
    RecordingProgress progress;
    int64_t length = 0;
    EXPECT_EQ(ScanVideoDuration(progress, maker / "VTS_01_1.VOB", length), LTaskResult::Done);
    EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("there is no \"VTS_01_2.VOB\".")));
}

TEST(Films, OfDvdsAreNamedWhenTheirTablesTellOfMore)
{
    const FilmMaker maker;
    const size_t sectors = std::filesystem::file_size(maker.Make("VTS_01_1.VOB", "-c:v mpeg2video -c:a ac3", 5)) / 2048;
    for (const size_t missing : {0, 100, 1000}) {
        // The least that a table of a DVD needs; what isn't written stays 0. At 0xE0 is the number
        // of the sector with the list of cells, so the list is at 2048. It says that its last byte
        // is number 19 and has one cell, whose last sector stands at 16.
        uint8_t tables[2048 + 20] = "DVDVIDEO-VTS";
        WriteBig32(tables + 0xE0, 1); // where the list of cells is
        WriteBig32(tables + 2048 + 4, 19);
        // Sectors count from 0, so without anything missing the last one is the size minus 1.
        WriteBig32(tables + 2048 + 16, sectors + missing - 1);
        std::ofstream(maker / "VTS_01_0.IFO", std::ios::binary).write(reinterpret_cast<char*>(tables), sizeof tables);
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / "VTS_01_1.VOB", length), LTaskResult::Done);
        // A difference of 100 sectors, 200 KiB, is let pass. 1000 sectors are about 2 MB and give
        // one message.
        EXPECT_EQ(progress.Errors().size(), missing > 500) << missing;
    }
}

TEST(Films, OfCamcordersAreNamedWhenTheirFolderTellsOfMore)
{
    const FilmMaker maker;
    std::filesystem::create_directories(maker / "BDMV/STREAM");
    std::filesystem::create_directories(maker / "BDMV/CLIPINF");
    const std::string film =
        maker.Make("BDMV/STREAM/00001.MTS", "-c:v libx264 -c:a ac3 -mpegts_m2ts_mode 1 -f mpegts", 5);
    // A packet has 188 bytes, and 4 more with its time in this kind of file.
    const size_t packets = std::filesystem::file_size(film) / 192;
    for (const size_t missing : {0, 100, 10'000}) {
        uint8_t information[60] = "HDMV0100";
        // At this place the file about the clip states how many packets it has. Again a small
        // difference, 100 packets, is no reason for a message, but 10,000 are.
        WriteBig32(information + 56, packets + missing);
        std::ofstream(maker / "BDMV/CLIPINF/00001.CPI", std::ios::binary)
            .write(reinterpret_cast<char*>(information), sizeof information);
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, film, length), LTaskResult::Done);
        EXPECT_EQ(progress.Errors().size(), missing > 5000) << missing;
    }
}

// Nothing of them is missing: pictures that stay, silence in zeros, pauses, and what was recorded later.
TEST(Films, WithPausesHaveNoHoles)
{
    const FilmMaker maker;
    const std::string mpeg = "-c:v mpeg2video -c:a mp2 ";
    maker.Make("a.ts", mpeg, 12);
    // a.ts lasts 12 seconds, so the clock of b.ts leaves a pause of 5. That of c.ts makes a long
    // jump, which in joined.ts is followed by one back.
    maker.Make("b.ts", mpeg + "-output_ts_offset 17", 12);
    maker.Make("c.ts", mpeg + "-output_ts_offset 500", 12);
    OutputOf("cd " + (maker / ".") + " && cat a.ts b.ts > pause.ts && cat a.ts c.ts a.ts > joined.ts");
    const std::string slides = "-f lavfi -i testsrc2=s=1280x720:r=1/4:d=60 ";
    // With so little compression each picture is large, and there are 4 seconds from one to the
    // next.
    maker.Run(slides + kH264 + "-qp 1 slides.ts");
    maker.Run(slides + "-f lavfi -i anullsrc=r=48000:d=60 -s 720x576 -r 25 -c:v mpeg2video -q:v 31 -c:a pcm_dvd "
                       "-shortest silence.vob");
    // Lets pictures through only from 0 to 5, from 9 to 12 and from 20 seconds on, so the times
    // between them have none, as when nothing moves.
    maker.Run("-f lavfi -i \"testsrc2=s=640x360:r=25:d=40,select='between(t,0,5)+between(t,9,12)+gte(t,20)'\" "
              "-fps_mode vfr " +
              std::string(kH264) + "changing.ts");
    const std::string black = "-f lavfi -i color=black:s=160x120:d=25 -f lavfi -i anullsrc=d=25 ";
    // Black pictures and silence that aren't compressed are long runs of zeros, just like a hole,
    // but they lie in packets of the right size.
    maker.Run(black + "-c:v r210 -an black.mov");
    maker.Run(black + "-c:v rawvideo -pix_fmt bgr24 -allow_raw_vfw 1 -an black.mkv");
    maker.Run(black + "-c:v flv -c:a pcm_s16le -ar 44100 black.flv");
    for (const char* name :
        {"pause.ts", "joined.ts", "slides.ts", "silence.vob", "changing.ts", "black.mov", "black.mkv", "black.flv"}) {
        SCOPED_TRACE(name);
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, maker / name, length), LTaskResult::Done);
        EXPECT_GT(length, 20000);
        EXPECT_THAT(progress.Errors(), testing::IsEmpty());
    }
}

// Programs that change titles leave it behind the pictures.
TEST(Films, WithRoomForMoreTitlesHaveNoHoles)
{
    const FilmMaker maker;
    using namespace std::string_literals;
    const std::string zeros(1 << 20, '\0');
    // Room of 1 MiB, which is 0x100000, as each format writes it. In MP4 the size includes the
    // header, 8 bytes or 16 with the long form that a size of 1 announces. AVI writes sizes with
    // the low byte first and fills odd ones up, hence "xx" for one byte. In Matroska the first
    // byte of the size also tells how long the size is. The suffix s keeps zeros inside the
    // strings.
    const struct {
        const char* name;
        std::string before; // this part, or at the end when it is empty
        std::string room;
    } cases[] = {
        {"a.mp4", "moov", "\x00\x10\x00\x08"s + "free" + zeros},
        {"b.mp4", "moov", "\x00\x00\x00\x01"s + "skip" + "\x00\x00\x00\x00\x00\x10\x00\x10"s + zeros},
        {"a.avi", "", "JUNK" + "\x00\x00\x10\x00"s + zeros + "JUNK" + "\x01\x00\x00\x00xx"s},
        {"a.mkv", "", "\xEC\x10\x10\x00\x00"s + zeros + "\xEC\x81x"s},
    };
    for (const auto& [name, before, room] : cases) {
        SCOPED_TRACE(name);
        const std::string path = maker.Make(name, "-c:v mpeg4", 10);
        std::string film;
        ASSERT_TRUE(LReadFileBytes(path, film));
        // A box begins with its size, 4 bytes before its name. In MP4 the room goes in front of
        // the index and so behind the pictures, whose places don't change.
        film.insert(before.empty() ? film.size() : film.rfind(before) - 4, room);
        std::ofstream(path, std::ios::binary) << film;
        RecordingProgress progress;
        int64_t length = 0;
        EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Done);
        EXPECT_NEAR(double(length), 10000, 100);
        EXPECT_THAT(progress.Errors(), testing::IsEmpty());
    }
}

TEST(Films, CanBeCancelledWhileTheyAreMeasured)
{
    const FilmMaker maker;
    const std::string path = maker.Make("a.ts", kH264, 1);
    // Already cancelled at the first question. That is its own result, apart from Failed, and
    // opening must not give a source.
    struct : LNullTaskProgress {
        bool IsCancelled() override { return true; }
    } progress;
    int64_t length = 0;
    EXPECT_EQ(ScanVideoDuration(progress, path, length), LTaskResult::Cancelled);
    EXPECT_FALSE(OpenVideoSource(progress, path).IsValid());
}

// It may begin late, or never: until then the whole film is read.
TEST(Films, CanBeCancelledWhileTheirSoundIsSought)
{
    const FilmMaker maker;
    maker.Make("a.mkv", "-c:a flac", 3);
    maker.Run("-i a.mkv -itsoffset 2 -i a.mkv -map 0:v -map 1:a -c copy late.mkv");
    struct : LNullTaskProgress {
        int asked = 0;
        // Says no three times, so that the cancelling comes later, during the work, and not with
        // the first question.
        bool IsCancelled() override { return ++asked > 3; }
    } progress;
    EXPECT_NE(OpenSoundSource(progress, maker / "late.mkv")->GetError(), kSoundHealthy);

    struct : LNullTaskProgress {
        // Here IsCancelled would still say no; the cancelling shows only in the result of waiting.
        // Both sources have to be given up then, not just the one that was waited for.
        LWaitResult WaitForSignal(const LSignalObject&, uint32_t) override { return LWaitResult::Cancelled; }
    } cancelled_with_first_picture;
    LVideoSource video;
    LSoundSource sound;
    OpenMediaSources(cancelled_with_first_picture, maker / "late.mkv", video, sound);
    EXPECT_FALSE(video.IsValid());
    EXPECT_NE(sound->GetError(), kSoundHealthy);
}

// Else the disc would lack what the film has.
TEST(Films, FailWhereMemoryIsShort)
{
    // Limits the largest piece of memory that FFmpeg gives out. The library is asked for by its
    // version, so that the limit reaches the copy that the sources use. library has to be declared
    // before limit, which is looked up in it. The destructor restores FFmpeg's own limit, or later
    // tests would fail.
    struct ShortMemory {
        platform::LoadedLibrary library{"libavutil.so." AV_STRINGIFY(LIBAVUTIL_VERSION_MAJOR)};
        decltype(&::av_max_alloc) limit = library("av_max_alloc");
        explicit ShortMemory(size_t largest_piece) { limit(largest_piece); }
        ~ShortMemory() { limit(INT_MAX); }
    };
    const auto expect_reason = [](const LVideoSource& video) {
        EXPECT_EQ(video->GetError(), kVideoReadFailed);
        EXPECT_THAT(video->GetFailureReason(), testing::HasSubstr(".mp4\" could not be read to its end: Cannot alloc"));
    };
    const FilmMaker maker;
    LNullTaskProgress progress;
    // One song is meant to fail while it is opened and the other while it is decoded. ffmpeg makes
    // them as a process of its own, which the limit doesn't touch.
    const std::string songs[] = {maker.Make("opening.mkv", "-vn -c:a flac -ac 8 -frame_size 60000", 2),
        maker.Make("decoding.mkv", "-vn -c:a tta -sample_fmt s32 -ac 8", 2)};
    for (const std::string codec : {"libx264", "mpeg2video"}) {
        SCOPED_TRACE(codec);
        const std::string path = maker.Make("a.mp4", "-an -s 1920x1080 -frames:v 3 -c:v " + codec);
        // A picture of 1920x1080 in YUV420 has 3,110,400 bytes, more than the largest piece
        // allowed.
        const ShortMemory too_little_to_decode(1'000'000);
        expect_reason(Open(path));
        for (const std::string& song : songs) {
            EXPECT_EQ(OpenSoundSource(progress, song)->GetError(), kSoundNoMemory) << song;
            EXPECT_EQ(LOpenExtAudioFileSource(song, progress)->GetError(), kSoundNoMemory) << song;
        }
    }

    const std::string path = maker.Make("b.mp4", std::string(kH264) + "-c:a ac3 -b:a 448k");
    const LVideoSource video = Open(path);
    const LSoundSource sounds[] = {OpenSoundSource(progress, path), LOpenExtAudioFileSource(path, progress)};
    FFmpegMpeg2Encoder encoder;
    ASSERT_TRUE(encoder.Open(DescribeDvdFilm(true), {}));
    LVideoFrame frame;
    MakeNoisyFrame(frame, DescribeDvdFilm(true).format, 0);
    // Film, sounds and encoder are open by now, so that what runs out of memory is the reading and
    // encoding, not the opening.
    const ShortMemory too_little_to_read(1000);
    EXPECT_FALSE(encoder.Encode(frame));
    EXPECT_THAT(encoder.GetFailureReason(), testing::StartsWith("A picture can't be encoded"));
    EXPECT_LT(ReadPictures(video).size(), 75u);
    expect_reason(video);
    for (const LSoundSource& sound : sounds) {
        ReadSound(sound, 3 * 48000);
        // The sound that was decoded before may still come, but in the end the source must not
        // claim to be complete.
        EXPECT_NE(sound->GetError(), kSoundHealthy);
    }
}

// A private view of the disk, in which FFmpeg has been damaged.
TEST(Films, ArentBlamedForTheirLibrary)
{
    std::string library;
    ASSERT_TRUE(LGetComponentPath("ffmpeg", library));
    if (dlopen(library.c_str(), RTLD_LAZY | RTLD_NOLOAD))
        GTEST_SKIP() << "an earlier test of this process has opened it";
    const FilmMaker maker;
    // Made before the library is damaged, since the ffmpeg program may need the same files.
    const std::string film = maker.Make("film.mkv", "-c:v mpeg4", 1);
    std::ofstream(maker / "damaged") << "no library";
    for (const char* name : {"libavcodec", "libswscale"}) {
        SCOPED_TRACE(name);
        // The folder of the library that the program found, and in it the first file of this name
        // with a version.
        const std::string damaged =
            OutputOf("printf %s $(ls $(dirname " + library + ")/" + name + ".so.* | head -n 1)");
        OnSmallVolume(4096, [&](const std::string&) {
            // Lays the damaged file over the real one, which stays untouched beneath. The message
            // must then speak of the library, as the film itself is in order.
            ASSERT_EQ(mount((maker / "damaged").c_str(), damaged.c_str(), nullptr, MS_BIND, nullptr), 0) << damaged;
            RecordingProgress progress;
            int64_t length = 0;
            EXPECT_EQ(ScanVideoDuration(progress, film, length), LTaskResult::Failed);
            EXPECT_THAT(progress.Errors(), testing::ElementsAre(testing::HasSubstr("which is damaged")));
        });
    }
}

// Cut films end earlier, damaged ones have gaps: none of them hangs, and none is worse than that.
TEST(Films, ThatAreDamagedComeToAnEnd)
{
    const FilmMaker maker;
    for (const auto& [name, options] : std::map<std::string, std::string>{
             {"a.mp4", std::string(kH264) + "-c:a aac -movflags +faststart"},
             {"a.mkv", std::string(kH264) + "-c:a aac"},
             {"a.avi", "-c:v mpeg4 -c:a libmp3lame"},
             {"a.ts", std::string(kH264) + "-c:a aac"},
             {"a.vob", "-c:v mpeg2video -c:a ac3 -f vob"},
             {"a.wmv", "-c:v wmv2 -c:a wmav2"},
         }) {
        const std::string path = maker.Make(name, options, 2);
        std::ifstream file(path, std::ios::binary);
        const std::string whole((std::istreambuf_iterator<char>(file)), {});
        // The seed decides how bad it gets: even ones cut the film at a random place, and seed /
        // 2000 of the bytes are overwritten, from 0.05% to 0.4%. Equal seeds give equal damage, so
        // a failure can be repeated.
        for (unsigned seed = 1; seed <= 8; ++seed) {
            SCOPED_TRACE(name + " " + std::to_string(seed));
            std::minstd_rand random(seed);
            std::string damaged = whole;
            if (seed % 2 == 0)
                damaged.resize(random() % whole.size());
            // With nothing left after cutting the loop doesn't run, so there is no division by 0.
            for (size_t i = 0; i < damaged.size() * seed / 2000; ++i)
                damaged[random() % damaged.size()] = char(random() >> 8);
            std::ofstream(maker / "damaged", std::ios::binary) << damaged;

            LNullTaskProgress progress;
            LVideoSource video;
            LSoundSource sound;
            OpenMediaSources(progress, maker / "damaged", video, sound);
            // The whole film has 50 pictures. Damage may cost some, but must not lead to an
            // endless stream of repeated ones.
            EXPECT_LE(ReadPictures(video).size(), 60u);
            if (video->Seek(500))
                ReadPictures(video);
            FindClick(sound);
            int64_t length = 0;
            // Any result will do, as long as it comes back.
            ScanVideoDuration(progress, maker / "damaged", length);
        }
    }
}

TEST(FilmThreads, ReadPicturesAndSoundWhileAnotherSeeks)
{
    const FilmMaker maker;
    const std::string path = maker.Make("a.mp4", std::string(kH264) + "-c:a aac");
    LNullTaskProgress progress;
    LVideoSource video;
    LSoundSource sound;
    OpenMediaSources(progress, path, video, sound);
    // Declared after the sources and before the threads. The threads are destroyed first, and so
    // are joined while stops and the sources still exist.
    std::atomic<bool> stops = false;
    std::jthread pictures([&] {
        // At the end of the film reading simply fails, and the loop tries again until a seek has
        // brought it back.
        for (Picture picture; !stops;)
            ReadPicture(video, picture);
    });
    std::jthread samples([&] {
        std::vector<float> buffer(4096);
        while (!stops)
            sound->Read(buffer.data(), 2048);
    });
    for (int i = 0; i < 50; ++i) {
        // Jumps over the whole film in a fixed order: 0, 977, 1954, 2931, 908. The sound counts
        // samples, 48 to a millisecond.
        EXPECT_TRUE(video->Seek(i * 977 % 3000));
        sound->Seek(i * 977 % 3000 * 48);
    }
    // Without this the joining at the end of the test would wait for ever.
    stops = true;
}
