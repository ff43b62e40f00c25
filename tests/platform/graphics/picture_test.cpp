#include "platform/graphics/canvas.h"
#include "platform/graphics/cursor.h"
#include "platform/graphics/picture.h"
#include "platform/graphics/program_pictures.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

struct Image {
    Image(int width, int height) : width(width), height(height), data(static_cast<size_t>(width * height)) {}
    Pixels pixels()
    {
        return {reinterpret_cast<std::byte*>(data.data()), width, height, static_cast<size_t>(width) * 4};
    }
    uint32_t at(int x, int y) const { return data[static_cast<size_t>(y * width + x)]; }

    int width, height;
    std::vector<uint32_t> data; // 0xAARRGGBB
};

TEST(Picture, ShapesAreSharpAtEverySize)
{
    const std::string svg = R"(<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4">)"
                            R"(<rect x="1" width="2" height="4" fill="#ff0000"/></svg>)";
    const Picture picture = Picture::decode(std::as_bytes(std::span(svg)));
    EXPECT_EQ(picture.size(), (Size{4, 4}));
    for (const int scale : {1, 2, 5}) {
        Image image(4 * scale, 4 * scale);
        Canvas canvas(image.pixels());
        canvas.scale(scale, scale);
        canvas.draw(picture, {0, 0, 4, 4});
        EXPECT_EQ(image.at(scale - 1, 0), 0u);
        EXPECT_EQ(image.at(scale, 0), 0xffff0000u);
        EXPECT_EQ(image.at(3 * scale - 1, 4 * scale - 1), 0xffff0000u);
        EXPECT_EQ(image.at(3 * scale, 0), 0u);
    }
}

TEST(Picture, PixelsAreScaledAndCut)
{
    Image source(64, 64);
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x)
            source.data[static_cast<size_t>(y * 64 + x)] = x < 32 ? (y % 2 ? 0xff000000 : 0xffffffff) : 0xff0000ff;
    const Picture picture = Picture::fromPixels(source.pixels());

    // Stripes that are too fine to see become grey, not black or white.
    Image small(16, 16);
    Canvas canvas(small.pixels());
    canvas.draw(picture, {0, 0, 16, 16});
    EXPECT_NEAR(small.at(2, 7) & 0xff, 128, 4);
    EXPECT_EQ(small.at(12, 7), 0xff0000ffu);

    canvas.draw(picture, {0, 0, 16, 16}, {40, 0, 16, 16});
    EXPECT_EQ(small.at(0, 0), 0xff0000ffu);
}

TEST(Picture, WhatIsNoPictureIsEmpty)
{
    const TemporaryFolder folder;
    const std::string path = folder.Path() + "/picture.png";
    EXPECT_TRUE(Picture::load(path).isEmpty());
    std::ofstream(path) << "not a picture";
    EXPECT_TRUE(Picture::load(path).isEmpty());
    std::ofstream(path) << "<svg";
    EXPECT_TRUE(Picture::load(path).isEmpty());
}

TEST(Picture, DisabledAndPressedLookDifferent)
{
    Image red(1, 1);
    red.data[0] = 0xffff0000;
    const Picture picture = Picture::fromPixels(red.pixels());
    Image result(1, 1);
    picture.greyed().copyTo(result.pixels());
    EXPECT_EQ(result.at(0, 0) >> 24, 127u);
    EXPECT_EQ(result.at(0, 0) & 0xff, result.at(0, 0) >> 16 & 0xff); // no colour left
    picture.darkened().copyTo(result.pixels());
    EXPECT_EQ(result.at(0, 0) >> 24, 255u);
    EXPECT_LT(result.at(0, 0) >> 16 & 0xff, 140u);
}

TEST(ProgramPictures, AllCanBeDrawn)
{
    const std::vector<int> numbers = programPictureNumbers();
    EXPECT_GE(numbers.size(), 88u);
    for (const int number : numbers) {
        SCOPED_TRACE(number);
        const Picture picture = programPicture(number);
        ASSERT_FALSE(picture.isEmpty());
        Image image(static_cast<int>(picture.size().width), static_cast<int>(picture.size().height));
        picture.copyTo(image.pixels());
        EXPECT_TRUE(std::ranges::any_of(image.data, [](uint32_t pixel) { return pixel != 0; }));
    }
    EXPECT_TRUE(programPicture(299).isEmpty());
    EXPECT_EQ(programCursorHotSpot(342), (Point{16, 16}));
    EXPECT_FALSE(programCursorHotSpot(372));
}

TEST(PictureThreads, DrawTheSamePicturesAtTheSameTime)
{
    const auto draw = [] {
        Image image(64, 64);
        Canvas canvas(image.pixels());
        for (const int number : {374, 375, 376, 377})
            canvas.draw(programPicture(number), {number % 2 * 32.0, number / 2 % 2 * 32.0, 32, 32});
        return image.data;
    };
    const auto expected = draw();
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] { EXPECT_EQ(draw(), expected); });
    for (std::thread& thread : threads)
        thread.join();
}

TEST(Cursor, HidingKeepsTheCursor)
{
    const Cursor wait(programPicture(342), {16, 16});
    wait.set();
    Cursor::hide();
    EXPECT_TRUE(Cursor::isHidden());
    Cursor::show();
    EXPECT_EQ(Cursor::current(), wait);
    Cursor().set();
    EXPECT_EQ(Cursor::current(), Cursor(CursorShape::Arrow));
}

} // namespace
