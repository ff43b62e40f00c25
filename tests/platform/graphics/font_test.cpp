#include "platform/graphics/font.h"
#include "platform/graphics/text_layout.h"

#include <gtest/gtest.h>

using namespace platform;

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
    const auto font = Font::fromFile("/usr/share/fonts/truetype/dejavu/DejaVuSerif.ttf", 20);
    ASSERT_TRUE(font);
    EXPECT_EQ(font->family(), "DejaVu Serif");
    EXPECT_EQ(measureText("File", *font), measureText("File", *Font::named("DejaVu Serif", 20)));
}
