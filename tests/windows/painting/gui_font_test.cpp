/*
 * Checks how fonts are made from a height, a style and a family name, how one font is derived from
 * another or from a control's, and how text is measured. The Font helper builds the plain cases;
 * tests that derive or change a font start from an empty object or from the helper's result.
 */
#include "painting/gui_font.h"
#include "platform/ui/button.h"
#include "windows/screens.h"
#include "windows/window_controls.h"

#include <gtest/gtest.h>

static LGuiFont Font(int32_t height, const LFontStyle& style = {}, std::string_view face = "DejaVu Sans")
{
    LGuiFont font;
    font.Create(height, style, face);
    return font;
}

TEST(GuiFont, HeightsAndPointsHaveAFixedRelation)
{
    // The ratio is 13 points to 17 units of height: 16 * 13 / 17 = 12.235294. The native size is
    // therefore fractional, yet the heights below come back exactly.
    EXPECT_NEAR(Font(16).Native().points(), 12.235294, 0.0001);
    for (const int32_t height : {1, 12, 17, 33, 100})
        EXPECT_EQ(Font(height).GetHeight(), height);
    LGuiFont font = Font(20);
    // A negative height counts by its absolute value.
    font.SetHeight(-14);
    EXPECT_EQ(font.GetHeight(), 14);
}

TEST(GuiFont, KeepsTheNameOfAFontThatIsMissing)
{
    // A missing family is replaced by the system font, but the font still reports the name it was
    // asked for, and its styles are kept.
    const LGuiFont missing = Font(17, {.bold = true, .italic = true}, "No Such Font");
    EXPECT_TRUE(missing.IsSystemFont());
    EXPECT_TRUE(missing.IsBold());
    EXPECT_TRUE(missing.IsItalic());
    EXPECT_EQ(missing.GetFamilyName(), "No Such Font");
    EXPECT_FALSE(Font(17, {}, "Arial").IsSystemFont());
    EXPECT_EQ(Font(17, {}, "Arial").GetFamilyName(), "Arial");
    EXPECT_TRUE(Font(17, {}, "").IsSystemFont());
    EXPECT_EQ(LGuiFont().GetFamilyName(), "");
}

TEST(GuiFont, StylesAreTakenOverOrChanged)
{
    const LGuiFont bold = Font(20, {.bold = true, .underline = true});
    LGuiFont font;
    // Styles that are not named come from the source: bold and underline stay, italic is added,
    // and the factor 2 turns height 20 into 40. Only a style given as false, as below, switches
    // one off.
    font.CreateFrom(bold, "DejaVu Serif", {.italic = true}, 2);
    EXPECT_TRUE(font.IsBold());
    EXPECT_TRUE(font.IsItalic());
    EXPECT_TRUE(font.IsUnderline());
    EXPECT_EQ(font.GetHeight(), 40);
    font.CreateFrom(bold, "DejaVu Serif", {.bold = false});
    EXPECT_FALSE(font.IsBold());

    font.SetFamily("");
    EXPECT_EQ(font.GetFamilyName(), "DejaVu Serif");
    font.SetFamily("DejaVu Sans");
    EXPECT_EQ(font.GetFamilyName(), "DejaVu Sans");
    EXPECT_TRUE(font.IsUnderline());
    font.SetBold(true);
    font.SetItalic(true);
    EXPECT_TRUE(font.IsBold() && font.IsItalic());
}

TEST(GuiFont, HeavyWeightsAreBold)
{
    EXPECT_TRUE(Font(20, {.weight = 700}).IsBold());
    EXPECT_FALSE(Font(20, {.weight = 500}).IsBold());
    LGuiFont font = Font(20, {.weight = 900});
    // Clearing bold also gives up the weight of 900, so the text becomes as wide as in the plain
    // font.
    font.SetBold(false);
    EXPECT_FALSE(font.IsBold());
    EXPECT_EQ(font.MeasureText("Width"), Font(20).MeasureText("Width"));
}

TEST(GuiFont, FollowsAControl)
{
    const auto button = std::make_shared<platform::Button>(platform::Rect{});
    button->setFont(platform::Font::named("DejaVu Serif", 20, {.bold = true}).value(), true);
    // The control's size is in points and has to be scaled to pixels before it is converted to a
    // height.
    const int32_t height = LGuiFontPointsToHeight(20 * LGetViewBackingScale(button.get()));
    LGuiFont font;
    font.CreateFrom(LGetViewFont(button.get()), "DejaVu Sans", {.underline = false}, 0.5);
    EXPECT_EQ(font.GetFamilyName(), "DejaVu Sans");
    EXPECT_TRUE(font.IsBold());
    EXPECT_FALSE(font.IsUnderline());
    EXPECT_NEAR(font.GetHeight(), height / 2, 1);
    // This takes the family of the control's font and adds 6 to its height, but does not take over
    // bold.
    font.CreateControlFamily(LGetViewFont(button.get()), 6);
    EXPECT_EQ(font.GetFamilyName(), "DejaVu Serif");
    EXPECT_FALSE(font.IsBold());
    EXPECT_EQ(font.GetHeight(), height + 6);
}

TEST(GuiFont, MeasuresOneLine)
{
    const LGuiFont font = Font(20);
    // Line breaks add nothing to the width, because the text is measured as one line.
    EXPECT_EQ(font.MeasureText("ab"), font.MeasureText("a\r\nb"));
    // The limit counts characters, not bytes: 1 covers the whole "ä", which takes two bytes in
    // UTF-8. A limit beyond the end means the whole text.
    EXPECT_EQ(font.MeasureText("äö", 1), font.MeasureText("ä"));
    EXPECT_EQ(font.MeasureText("ab", 0), LPixelSize());
    EXPECT_EQ(font.MeasureText("ab", 9), font.MeasureText("ab"));
    // Twice the height gives about twice the width; the slack allows for rounding.
    EXPECT_GT(Font(40).MeasureText("ab").width, 1.9 * font.MeasureText("ab").width - 2);
}
