#include "platform/graphics/font.h"
#include "platform/graphics/text_layout.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>
#include <iterator>
#include <sys/stat.h>

using namespace platform;
using namespace std::string_literals;

TEST(Font, OnlyWhatIsInstalledIsFound)
{
    struct Case {
        const char* name;
        const char* same_widths_as; // empty: no such font
    };
    for (const Case& c : std::vector<Case>{
             {"DejaVu Sans", "DejaVu Sans"},
             {"dejavu sans", "DejaVu Sans"},
             {"Arial", "Liberation Sans"},
             {"Times New Roman", "Liberation Serif"},
             {"No Such Font", ""},
             {"", ""},
         }) {
        SCOPED_TRACE(c.name);
        const auto font = Font::named(c.name, 20);
        EXPECT_EQ(font.has_value(), *c.same_widths_as != 0);
        if (!font)
            continue;
        EXPECT_EQ(font->family(), c.name);
        EXPECT_EQ(
            measureText("Hamburgefonts", *font), measureText("Hamburgefonts", *Font::named(c.same_widths_as, 20)));
    }
}

TEST(Font, FullNamesSayTheStyle)
{
    const auto font = Font::named("DejaVuSans-Bold", 20);
    ASSERT_TRUE(font);
    EXPECT_EQ(measureText("Bold", *font), measureText("Bold", *Font::named("DejaVu Sans", 20, {.bold = true})));
}

TEST(Font, SizeAndStyleChangeTheWidth)
{
    const Font font = *Font::named("DejaVu Sans", 20);
    const double width = measureText("Width", font).width;
    EXPECT_NEAR(measureText("Width", font.withPoints(40)).width, 2 * width, 0.5);
    EXPECT_NEAR(measureText("Width", font.withPoints(12.5)).width, 0.625 * width, 0.5);
    EXPECT_GT(measureText("Width", font.withStyle({.bold = true})).width, width + 2);
}

TEST(Font, ComesFromAFile)
{
    EXPECT_FALSE(Font::fromFile(TEST_DATA "/font_test.cpp", 20));
    const TemporaryFolder folder;
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0); // nobody will ever write into it
    EXPECT_FALSE(Font::fromFile(folder / "pipe", 20));
    const auto font = Font::fromFile("/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", 20);
    ASSERT_TRUE(font);
    EXPECT_EQ(font->family(), "DejaVu Serif");
    EXPECT_EQ(measureText("File", *font), measureText("File", *Font::named("DejaVu Serif", 20)));
    const auto bold = Font::fromFile("/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf", 20);
    ASSERT_TRUE(bold);
    EXPECT_TRUE(bold->style().isBold());
    EXPECT_EQ(measureText("File", *bold), measureText("File", *Font::named("DejaVu Sans", 20, {.bold = true})));
}

TEST(Font, IsKnownByNameOnceItsFileIsLoaded)
{
    EXPECT_FALSE(Font::named("Sample Sans", 20));

    // The same font under a name of its own.
    std::ifstream installed("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    std::string bytes(std::istreambuf_iterator<char>(installed), {});
    for (const auto& [from, to] : {std::pair{"DejaVu"s, "Sample"s}, {"D\0e\0j\0a\0V\0u"s, "S\0a\0m\0p\0l\0e"s}})
        for (size_t at = bytes.find(from); at != std::string::npos; at = bytes.find(from, at))
            bytes.replace(at, to.size(), to);
    const TemporaryFolder folder;
    std::ofstream(folder / "sample.ttf", std::ios::binary) << bytes;

    ASSERT_TRUE(Font::fromFile(folder / "sample.ttf", 20));
    const auto font = Font::named("Sample Sans", 20);
    ASSERT_TRUE(font);
    EXPECT_EQ(measureText("File", *font), measureText("File", *Font::named("DejaVu Sans", 20)));
}
