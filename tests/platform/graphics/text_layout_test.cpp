#include "platform/graphics/canvas.h"
#include "platform/graphics/text_layout.h"
#include "support/temporary_folder.h"

#include <cmath>
#include <cstdio>
#include <gtest/gtest.h>
#include <thread>

using namespace platform;

namespace {

const std::string kSentence = "The quick brown fox jumps over the lazy dog and then runs home again";

Font font(double points = 20, const char* name = "DejaVu Sans")
{
    return Font::named(name, points).value();
}

// What another text engine makes of the same text, in pixels.
Size pangoSize(const std::string& text, const std::string& font, int width)
{
    const TemporaryFolder folder;
    const std::string picture = folder.Path() + "/text.png";
    const std::string wrap = width ? "--wrap=word --width=" + std::to_string(width) : "";
    const std::string command = "pango-view -q --pixels --subpixel-positions --margin=0 " + wrap + " --font='" + font +
                                "' --text='" + text + "' -o " + picture + " && identify -format '%w %h' " + picture;
    Size size;
    if (FILE* output = popen(command.c_str(), "r")) {
        EXPECT_EQ(fscanf(output, "%lf %lf", &size.width, &size.height), 2);
        pclose(output);
    }
    return size;
}

TEST(TextLayout, MeasuresLikePango)
{
    for (const char* name : {"DejaVu Sans", "DejaVu Serif", "Liberation Sans"}) {
        for (const int points : {11, 20, 37}) {
            SCOPED_TRACE(name + std::to_string(points));
            const std::string pango_font = std::string(name) + " " + std::to_string(points);
            EXPECT_NEAR(measureText(kSentence, font(points, name)).width, pangoSize(kSentence, pango_font, 0).width, 2);

            const double line = pangoSize("x", pango_font, 0).height;
            const double lines = std::round(pangoSize(kSentence, pango_font, points * 12).height / line);
            const TextLayout wrapped(kSentence, font(points, name), {.width = points * 12.0});
            EXPECT_EQ(wrapped.lineCount(), lines);
        }
    }
}

// The columns and rows that a text on white has touched.
Rect inkOf(const TextLayout& layout, const TextColors& colors = {}, int size = 400, Point origin = {100, 100})
{
    std::vector<uint8_t> memory(static_cast<size_t>(size * size) * 4, 255);
    Canvas canvas({reinterpret_cast<std::byte*>(memory.data()), size, size, static_cast<size_t>(size) * 4});
    layout.draw(canvas, origin, colors);
    int left = size, top = size, right = 0, bottom = 0;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            if (memory[static_cast<size_t>(y * size + x) * 4 + 1] < 128) {
                left = std::min(left, x);
                right = std::max(right, x + 1);
                top = std::min(top, y);
                bottom = std::max(bottom, y + 1);
            }
    return {left - origin.x, top - origin.y, double(right - left), double(bottom - top)};
}

TEST(TextLayout, AlignsInItsBox)
{
    const double width = measureText("HHH", font()).width;
    struct Case {
        TextAlignment alignment;
        const char* text;
        double left;
    };
    for (const Case& c : std::vector<Case>{
             {TextAlignment::Left, "HHH", 0},
             {TextAlignment::Center, "HHH", (200 - width) / 2},
             {TextAlignment::Right, "HHH", 200 - width},
             {TextAlignment::Natural, "HHH", 0},
         }) {
        const Rect ink = inkOf(TextLayout(c.text, font(), {.width = 200, .alignment = c.alignment}));
        EXPECT_NEAR(ink.x, c.left, 4);
        EXPECT_NEAR(ink.width, width, 5);
    }
    const TextLayout hebrew("שלום", font(), {.width = 200, .alignment = TextAlignment::Natural});
    EXPECT_NEAR(inkOf(hebrew).right(), 200, 4);
}

TEST(TextLayout, EndsTheLastLineAsAsked)
{
    const double line = measureText("x", font()).height;
    struct Case {
        const char* name;
        bool wrap;
        LineEnd end;
        double height;
        int lines;
    };
    for (const Case& c : std::vector<Case>{
             {"words, all lines", true, LineEnd::Word, 2.5 * line, 4},
             {"any character, all lines", true, LineEnd::Character, 2.5 * line, 4},
             {"cut in the second line", true, LineEnd::Clip, 2.5 * line, 2},
             {"ellipsis in the second line", true, LineEnd::Ellipsis, 2.5 * line, 2},
             {"ellipsis although not one line fits", true, LineEnd::Ellipsis, line / 2, 1},
             {"room for all", true, LineEnd::Ellipsis, 10 * line, 4},
             {"one line, cut", false, LineEnd::Word, 2.5 * line, 1},
             {"one line, ellipsis", false, LineEnd::Ellipsis, 2.5 * line, 1},
         }) {
        SCOPED_TRACE(c.name);
        const TextLayout layout(
            kSentence, font(), {.width = 200, .height = c.height, .wrap = c.wrap, .lineEnd = c.end});
        EXPECT_EQ(layout.lineCount(), c.lines);
        EXPECT_LE(layout.size().width, 200);
        EXPECT_NEAR(layout.size().height, c.lines * line, 0.01);
        EXPECT_LE(inkOf(layout).right(), 200);
    }
}

TEST(TextLayout, FitsIntoTheSizeThatItWasMeasuredTo)
{
    for (const double points : {11.0, 12.7, 20.0, 33.3}) {
        SCOPED_TRACE(points);
        const auto width = float(measureText(kSentence, font(points)).width);
        for (const LineEnd end : {LineEnd::Word, LineEnd::Ellipsis})
            EXPECT_EQ(TextLayout(kSentence, font(points), {.width = width, .lineEnd = end}).lineCount(), 1);
    }
}

TEST(TextLayout, EveryEndOfLineStartsALine)
{
    EXPECT_EQ(TextLayout("a\nb\r\nc\rd", font()).lineCount(), 4);
    EXPECT_EQ(TextLayout("a\n\nb", font()).lineCount(), 3);
    EXPECT_EQ(TextLayout("one\ntwo\nthree", font(), {.wrap = false, .lineEnd = LineEnd::Ellipsis}).lineCount(), 3);
}

TEST(TextLayout, LinesAndOutlinesGoWithTheLetters)
{
    const TextLayout layout("nnn", font(40));
    const Rect plain = inkOf(layout);
    EXPECT_GT(inkOf(layout, {.underline = true}).bottom(), plain.bottom() + 2);
    EXPECT_EQ(inkOf(layout, {.strikeOut = true}).height, plain.height);
    // Ten percent of 40 is a line 4 wide, half of it outside the letters.
    const Rect outlined = inkOf(layout, {.outlinePercent = -10, .outline = {0, 0, 0}});
    EXPECT_NEAR(outlined.width, plain.width + 4, 1);
    EXPECT_NEAR(outlined.height, plain.height + 4, 1);
}

TEST(TextLayout, OutlinesCoverWhatIsDrawn)
{
    const TextLayout layout("Ag\nwide", font(40), {.alignment = TextAlignment::Center});
    const Rect drawn = inkOf(layout);
    const TextOutline outline = layout.outline({100, 100}, true, true);
    const Rect letters = outline.letters.bounds().movedBy({-100, -100});
    EXPECT_NEAR(letters.x, drawn.x, 1.5);
    EXPECT_NEAR(letters.y, drawn.y, 1.5);
    EXPECT_NEAR(letters.right(), drawn.right(), 1.5);
    EXPECT_NEAR(letters.bottom(), drawn.bottom(), 1.5);
    EXPECT_EQ(outline.rules.elements().size(), 4 * 5u); // two for each line
    EXPECT_TRUE(layout.outline({}).rules.isEmpty());
}

TEST(TextLayout, LettersSmallerThanAUnitKeepTheirProportions)
{
    const Size large = measureText(kSentence, font(64));
    const Size small = measureText(kSentence, font(0.064));
    EXPECT_NEAR(small.width * 1000, large.width, 1);
    EXPECT_NEAR(small.height * 1000, large.height, 1);
}

TEST(TextLayoutThreads, DrawAtTheSameTime)
{
    const Rect expected = inkOf(TextLayout(kSentence, font(), {.width = 200}));
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 20; ++round)
                EXPECT_EQ(inkOf(TextLayout(kSentence, font(), {.width = 200})), expected);
        });
    for (std::thread& thread : threads)
        thread.join();
}

} // namespace
