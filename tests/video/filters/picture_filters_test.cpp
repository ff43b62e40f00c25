/*
 * Runs small painted pictures through the video filters and checks the sizes, colours and errors
 * that come out. A Still source paints in BGRA, converts the result once to the format under test
 * and hands it out with a fixed time and flag. A filter or a whole chain is put on top, ReadOne
 * pulls one frame through it, and GetPixel turns that back to BGRA so that formats can be compared
 * alike. ReadOne keeps its frame in a static variable, so a picture taken from it holds only until
 * the next call.
 */
#include "video/filters/picture_filters.h"

#include "support/grey_film.h"
#include "video/filters/format_chain.h"

#include <gtest/gtest.h>

#include <cstring>
#include <functional>

using enum LPixelFormat;

namespace {

// Shows one picture for ever.
class Still : public LVideoSourceBase {
public:
    // The painter starts from opaque black, so pixels it leaves alone stay black and an empty
    // painter gives a black film.
    Still(const LImageFormat& format, const std::function<void(LImageBuffer&)>& paint)
    {
        m_description.format = format;
        LImageBuffer bgra({BGRA32, format.width, format.height});
        bgra.FillOpaqueBlack();
        paint(bgra);
        m_picture.Create(format);
        EXPECT_TRUE(m_picture.ConvertFrom(bgra));
    }
    bool ReadFrame(LTaskProgress&, LVideoFrame& frame, uint32_t) override
    {
        // Time 70 and the key frame flag are marks that ReadOne looks for behind the filter. A
        // filter that builds a new frame without passing them on fails there.
        frame.SetTime(70);
        frame.SetFlags(LVideoFrame::kWantsKeyFrame);
        return frame.GetImage().CopyFrom(m_picture);
    }
    bool Seek(int64_t) override { return true; }

private:
    LImageBuffer m_picture;
};

void SetPixel(LImageBuffer& bgra, int x, int y, uint32_t color)
{
    // On a little-endian machine 0xFFFF0000 lies in memory as 00 00 FF FF, which is blue, green,
    // red, alpha. The copy by bytes makes no demand on alignment; x and y are not checked.
    std::memcpy(bgra.GetRow(y) + 4 * x, &color, 4);
}

uint32_t GetPixel(const LImageBuffer& picture, int x, int y)
{
    // Formats such as YUV420 have no four bytes per pixel to read, so the whole picture is
    // converted first.
    LImageBuffer bgra({BGRA32, picture.GetWidth(), picture.GetHeight()});
    EXPECT_TRUE(bgra.ConvertFrom(picture));
    uint32_t color;
    std::memcpy(&color, bgra.GetRow(y) + 4 * x, 4);
    return color;
}

// The frame is what the source says of itself, and keeps time and flags.
LVideoFrame* ReadOne(const LVideoSource& source)
{
    // Static, so the pointer stays good after the return, even if the source was a temporary. The
    // price is that the next call overwrites the picture behind earlier references.
    static LVideoFrame frame;
    LNullTaskProgress progress;
    EXPECT_TRUE(source->ReadFrame(progress, frame, kNoTimeLimit)) << int(source->GetError());
    const LImageFormat& format = frame.GetImage().GetFormat();
    EXPECT_TRUE(format.IsSameSize(source->GetFormat())) << format.width << " x " << format.height;
    EXPECT_EQ(format.pixelFormat, source->GetFormat().pixelFormat);
    EXPECT_EQ(format.pixelAspect, source->GetFormat().pixelAspect);
    EXPECT_EQ(frame.GetTime(), 70);
    EXPECT_EQ(frame.GetFlags(), LVideoFrame::kWantsKeyFrame);
    return &frame;
}

constexpr uint32_t kWhite = 0xFFFFFFFF;
constexpr uint32_t kBlack = 0xFF000000;
constexpr uint32_t kRed = 0xFFFF0000;

} // namespace

TEST(VideoRotateFilter, TurnsClockwiseAndCuts)
{
    struct Case {
        int angle;
        // An empty area cuts nothing. Otherwise it is measured in the turned picture, and its
        // edges may come in reverse: {48, 20, 8, 0} keeps columns 8 to 47 and rows 0 to 19, which
        // is 40 x 20.
        LRectangle area;
        LImageSize size;
        int x, y; // of the corner that was at the top left
    };
    // 450 degrees is a full turn and 90 more. The top left corner then lands in column 47 of a 48
    // x 64 picture, and the cut takes 8 columns from the left, so it ends at 39.
    for (const Case& c : std::vector<Case>{
             {0, {}, {64, 48}, 0, 0},
             {90, {}, {48, 64}, 47, 0},
             {180, {}, {64, 48}, 63, 47},
             {-90, {}, {48, 64}, 0, 63},
             {450, {48, 20, 8, 0}, {40, 20}, 39, 0},
         }) {
        for (LPixelFormat format : {BGRA32, RGB24, YUV420, YUYV}) {
            SCOPED_TRACE(testing::Message() << c.angle << " degrees, format " << int(format));
            const LVideoSource still = LMakeVideoSource<Still>(LImageFormat(format, 64, 48), [](LImageBuffer& bgra) {
                // The block of 2 x 2 fills exactly one group of pixels that share their colour
                // samples in YUV420.
                for (int i = 0; i < 4; i++)
                    SetPixel(bgra, i % 2, i / 2, kWhite);
            });
            const LVideoSource turned = LMakeVideoSource<LVideoRotateFilter>(still, c.angle, c.area);
            const LImageBuffer& picture = ReadOne(turned)->GetImage();
            EXPECT_EQ(picture.GetWidth(), c.size.width);
            EXPECT_EQ(picture.GetHeight(), c.size.height);
            EXPECT_EQ(GetPixel(picture, c.x, c.y), kWhite);
            // The opposite corner has to be black, or a picture that is white all over would pass.
            // For 90 degrees this is (0, 63).
            EXPECT_EQ(GetPixel(picture, c.size.width - 1 - c.x, c.size.height - 1 - c.y), kBlack);
        }
    }
}

// What players take for BT.601 and BT.709 arrives as such, and bars are black.
TEST(VideoFit, KeepsShapeAndColors)
{
    struct Case {
        LImageFormat film, target;
        LColorStandard colors;
        // A row inside the upper bar, mirrored below for the lower one. 1920 x 1080 covers 720 x
        // 432 of the DVD's 16:15 pixels and leaves bars of 72 rows; 720 x 300 on 1920 x 1080
        // becomes 800 rows high and leaves 140.
        int middle_of_bar;
    };
    const LImageFormat dvd = [] {
        LImageFormat format(YUV420, 720, 576);
        format.SetPixelAspect({16, 15});
        return format;
    }();
    for (const Case& c : std::vector<Case>{
             {{YUV420, 1920, 1080}, dvd, LColorStandard::BySize, 30},
             {{YUV420Full, 1280, 720}, dvd, LColorStandard::BySize, 30},
             {{BGRA32, 1920, 1080}, dvd, LColorStandard::BySize, 30},
             {{YUV420, 640, 360}, dvd, LColorStandard::BT709, 30},
             {{YUV420, 720, 300}, {YUV420, 1920, 1080}, LColorStandard::BySize, 60},
             {{YUYV, 720, 300}, {YUV420, 1920, 1080}, LColorStandard::BySize, 60},
         }) {
        SCOPED_TRACE(
            testing::Message() << c.film.width << " x " << c.film.height << ", format " << int(c.film.pixelFormat));
        LImageFormat format = c.film;
        format.colors = c.colors;
        const LVideoSource film = LMakeVideoSource<Still>(format, [](LImageBuffer& bgra) { bgra.FillColor(kRed); });
        const LVideoSource fitted = BuildVideoFormatChain(film, c.target, true);
        const LImageBuffer& picture = ReadOne(fitted)->GetImage();
        EXPECT_EQ(picture.GetPixelFormat(), YUV420);
        EXPECT_TRUE(picture.GetFormat().IsSameSize(c.target));
        LImageBuffer as_players_see_it;
        as_players_see_it.CopyFrom(picture);
        // From here the size alone decides how the samples are decoded, so a label set by the
        // chain cannot hide samples written for the other standard.
        as_players_see_it.SetColors(LColorStandard::BySize);
        const uint32_t red = GetPixel(as_players_see_it, c.target.width / 2, c.target.height / 2);
        // The margin allows for rounding but not for a mixed-up standard: red written as BT.709
        // and read as BT.601 drops to about 233, and the other way round green rises to about 25.
        EXPECT_GE(red >> 16 & 0xFF, 250u);
        EXPECT_LE(red & 0xFF, 4u);
        EXPECT_LE(red >> 8 & 0xFF, 4u);
        EXPECT_EQ(GetPixel(as_players_see_it, 5, c.middle_of_bar), kBlack);
        EXPECT_EQ(GetPixel(as_players_see_it, 5, c.target.height - c.middle_of_bar), kBlack);
    }
}

// Films of the disc's size and format go through without a copy.
TEST(VideoFit, LeavesPicturesAloneThatFit)
{
    // Sits between film and chain and notes where the picture lies in memory as it passes. Change
    // is const, hence the mutable field.
    struct Tap : LPictureFilter {
        explicit Tap(const LVideoSource& source) : LPictureFilter(source) {}
        LVideoError Change(LVideoFrame& frame) const override
        {
            data = std::as_const(frame.GetImage()).GetData();
            return kVideoHealthy;
        }
        mutable const uint8_t* data = nullptr;
    };
    for (LImageFormat format : {LImageFormat(YUV420, 720, 576), LImageFormat(YUV420, 1920, 1080)}) {
        // Kept as a shared pointer of its own type, since the test needs the noted address after
        // the chain has taken the source.
        const auto tap = std::make_shared<Tap>(LMakeVideoSource<Still>(format, [](LImageBuffer&) {}));
        const LVideoSource fitted = BuildVideoFormatChain(LVideoSource(tap), format, true);
        const LVideoFrame* frame = ReadOne(fitted);
        // The frame must have been read before this, or the tap has noted nothing. Equal addresses
        // mean that no later step moved the picture to another buffer.
        EXPECT_EQ(frame->GetImage().GetData(), tap->data);
    }
}

TEST(VideoPadding, CutsOrPaintsAroundTheMiddle)
{
    const auto paint = [](LImageBuffer& bgra) {
        bgra.FillColor(kWhite);
        // The last pixel before the middle of 64 x 48. Cutting to 32 x 24 takes 16 columns and 12
        // rows from the left and top, so it moves to (15, 11).
        SetPixel(bgra, 31, 23, kRed);
    };
    for (LPixelFormat format : {BGRA32, YUV420}) {
        const LVideoSource still = LMakeVideoSource<Still>(LImageFormat(format, 64, 48), paint);
        const LImageBuffer& larger = ReadOne(MakePaddingSource(still, 84, 48))->GetImage();
        // (84 - 64) / 2 leaves 10 columns on either side, so the film covers columns 10 to 73.
        // Setting the alpha bits before comparing means that bars of any transparency pass as long
        // as they are black.
        EXPECT_EQ(GetPixel(larger, 9, 20) | kBlack, kBlack);
        EXPECT_EQ(GetPixel(larger, 10, 20), kWhite);
        EXPECT_EQ(GetPixel(larger, 73, 20), kWhite);
        EXPECT_EQ(GetPixel(larger, 74, 20) | kBlack, kBlack);
        // Overwrites the frame that `larger` refers to, so the checks of the larger picture have
        // to stand above.
        const LImageBuffer& smaller = ReadOne(MakePaddingSource(still, 32, 24))->GetImage();
        // In YUV420 the red pixel shares its colour with three white ones, so its exact value is
        // lost and only "not white" can be asked.
        EXPECT_NE(GetPixel(smaller, 15, 11), kWhite);
    }
}

TEST(VideoFormatConverter, PutsTransparentPicturesOnBlack)
{
    const auto paint = [](LImageBuffer& bgra) { bgra.FillColor(0x80FFFFFF); };
    const LVideoSource still = LMakeVideoSource<Still>(LImageFormat(BGRA32, 16, 16), paint);
    // From BGRA to BGRA the alpha stays unless Flatten is given, while YUV420 has no place for it
    // and flattens unasked. White at alpha 0x80 over black gives 255 * 128 / 255 = 128, or 0x80 in
    // each colour.
    EXPECT_EQ(GetPixel(ReadOne(MakeFormatConverterSource(still, BGRA32))->GetImage(), 1, 1), 0x80FFFFFF);
    EXPECT_EQ(
        GetPixel(ReadOne(MakeFormatConverterSource(still, BGRA32, LAlpha::Flatten))->GetImage(), 1, 1), 0xFF808080);
    EXPECT_EQ(GetPixel(ReadOne(MakeFormatConverterSource(still, YUV420))->GetImage(), 1, 1), 0xFF808080);
}

TEST(VideoFilters, SayWhatCannotBeDone)
{
    const LVideoSource still = LMakeVideoSource<Still>(LImageFormat(YUV420, 64, 48), [](LImageBuffer&) {});
    // A size of zero still yields a source, which carries the error; odd sizes are rounded up to
    // even ones.
    EXPECT_EQ(MakeResizeSource(still, 0, 480)->GetError(), kVideoNoSize);
    EXPECT_EQ(MakeResizeSource(still, 721, 481)->GetFormat().width, 722);
    EXPECT_EQ(MakeResizeSource(still, 721, 481)->GetFormat().height, 482);
    // A source that has already failed must pass its own error through, although a size of 10 x 10
    // or default settings would otherwise give the filters something to do.
    for (const auto& make : std::vector<std::function<LVideoSource(const LVideoSource&)>>{
             [](const LVideoSource& s) { return MakeResizeSource(s, 10, 10); },
             [](const LVideoSource& s) { return MakeSquarePixelSource(s); },
             [](const LVideoSource& s) { return MakePaddingSource(s, 10, 10); },
             [](const LVideoSource& s) {
                 return BuildVideoFormatChain(s, {YUV420, 10, 10}, true);
             },
             [](const LVideoSource& s) { return ApplyVideoEditSettings(s, {}); },
         })
        EXPECT_EQ(make(LVideoSource(kVideoReadFailed))->GetError(), kVideoReadFailed);
}

TEST(VideoEdits, GiveTheWantedSize)
{
    struct Case {
        LRational pixel_aspect;
        VideoOutputSettings::Edit edit;
        LImageSize size;
    };
    // Without a resize the film still gets square pixels: 720 * 16 / 15 = 768. With one, the
    // result has exactly the size asked for, whatever the resize type and pixel shape.
    for (const Case& c : std::vector<Case>{
             {{1, 1}, {}, {720, 576}},
             {{16, 15}, {}, {768, 576}},
             {{1, 1}, {.resize = true, .width = 640, .height = 360}, {640, 360}},
             {{16, 15}, {.resize = true, .resize_type = 1, .width = 640, .height = 360}, {640, 360}},
             {{16, 15}, {.resize = true, .resize_type = 2, .width = 1000, .height = 700}, {1000, 700}},
         }) {
        LImageFormat format(YUV420, 720, 576);
        format.SetPixelAspect(c.pixel_aspect);
        const LVideoSource edited =
            ApplyVideoEditSettings(LMakeVideoSource<Still>(format, [](LImageBuffer&) {}), c.edit);
        const LImageBuffer& picture = ReadOne(edited)->GetImage();
        EXPECT_EQ(picture.GetWidth(), c.size.width);
        EXPECT_EQ(picture.GetHeight(), c.size.height);
    }
}
