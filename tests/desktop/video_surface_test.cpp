/*
 * Shows pictures of a single colour in a video surface and reads pixels of the window back with
 * ImageMagick, in the picture and beside it.
 */
#include "platform/ui/video_surface.h"

#include "support/desktop.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <gtest/gtest.h>

namespace {

// By the software that stands for a graphics card here.
TEST(VideoSurface, ShowsPicturesInTheirColours)
{
    TestWindow window;
    window.Open(300, 200);
    const auto surface = std::make_shared<platform::VideoSurface>(platform::Rect{0, 0, 300, 200});
    window.ContentView()->addSubview(surface);
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));

    struct Case {
        uint8_t y, u, v;
        bool is_full_range, is_hd;
        const char* color;
    };
    // The first three are red in different encodings, so mixing up the range or the colour matrix
    // changes the result. The last is white in limited range, where 235 is the brightest.
    for (const Case& c : {
             Case{81, 90, 240, false, false, "254,0,0"},
             Case{63, 102, 240, false, true, "255,1,0"},
             Case{76, 85, 255, true, false, "254,0,0"},
             Case{235, 128, 128, false, false, "255,255,255"},
         }) {
        constexpr int kWidth = 30, kHeight = 20;
        // The colour planes have half the width and half the height: 600 bytes of y, but 150 each
        // of u and v.
        const std::vector<uint8_t> y(kWidth * kHeight, c.y), u(kWidth * kHeight / 4, c.u), v(kWidth * kHeight / 4, c.v);
        ASSERT_TRUE(surface->show({.data = {y.data(), u.data(), v.data()},
                                      .bytesPerRow = {kWidth, kWidth / 2, kWidth / 2},
                                      .width = kWidth,
                                      .height = kHeight,
                                      .isFullRange = c.is_full_range,
                                      .hasHDColors = c.is_hd},
            {0, 50, 300, 100}));
        const std::string id = idOf(*window.GetNativeWindow());
        // Cuts out one pixel and prints its red, green and blue from 0 to 255, rounded by adding a
        // half before the fraction is dropped.
        const auto color_at = [&id](const char* point) {
            return "import -window " + id + " -crop 1x1+" + point +
                   " -depth 8 -format '%[fx:int(255*r+.5)],%[fx:int(255*g+.5)],%[fx:int(255*b+.5)]' info:-";
        };
        EXPECT_TRUE(comesToSay(color_at("150+100"), c.color)) << ask(color_at("150+100"));
        // The picture's area begins at 50, so a point at 20 lies above it.
        EXPECT_TRUE(comesToSay(color_at("150+20"), "0,0,0")) << "what is around it is black";
    }
}

} // namespace
