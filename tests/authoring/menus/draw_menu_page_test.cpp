/*
 * Paints menu pages into a picture and looks at single pixels to tell where background, button
 * image and label ended up. A background of two colours shows by the colour at a place whether it
 * was cut, scaled or given borders. Labels are measured with the item's own font, so the checks
 * don't depend on the widths of one particular font.
 */
#include "authoring/menus/draw_menu_page.h"

#include <gmock/gmock.h>

namespace {

constexpr uint32_t kBlack = 0xFF000000;
constexpr uint32_t kGreen = 0xFF00FF00;
constexpr uint32_t kWhite = 0xFFFFFFFF;

// Read as a number on a little-endian machine, BGRA bytes become 0xAARRGGBB, the order of the
// constants above. Nothing checks x.
uint32_t PixelAt(const LImageBuffer& picture, int x, int y)
{
    return reinterpret_cast<const uint32_t*>(picture.GetRow(y))[x];
}

// 200 x 100, green with a white square in the middle.
std::shared_ptr<LImageBuffer> MakeBackground()
{
    const auto picture = std::make_shared<LImageBuffer>(LImageFormat(LPixelFormat::BGRA32, 200, 100));
    for (int y = 0; y < 100; y++)
        for (int x = 0; x < 200; x++)
            reinterpret_cast<uint32_t*>(picture->GetRow(y))[x] = x >= 50 && x < 150 ? kWhite : kGreen;
    return picture;
}

} // namespace

TEST(DrawMenuPage, TheBackgroundFitsAsWished)
{
    // At 300 x 300 cropping enlarges three times to 600 x 300 and shows the white middle;
    // letterboxing enlarges 1.5 times to 300 x 150, with 75 black lines above and below. Unscaled
    // at 100 x 50, just the white columns 50 to 149 remain.
    const struct {
        MenuPage::Fit fit;
        int width, height;
        uint32_t corner, left_edge;
    } cases[] = {
        {MenuPage::kUnscaled, 300, 200, kBlack, kBlack},
        {MenuPage::kUnscaled, 100, 50, kWhite, kWhite},
        {MenuPage::kCrop, 300, 300, kWhite, kWhite},
        {MenuPage::kLetterbox, 300, 300, kBlack, kGreen},
        {MenuPage::kStretch, 300, 300, kGreen, kGreen},
    };
    MenuPage page;
    page.background = MakeBackground();
    for (const auto& [fit, width, height, corner, left_edge] : cases) {
        page.fit = fit;
        LImageBuffer picture;
        DrawMenuPage(page, width, height, picture);
        ASSERT_EQ(picture.GetWidth(), width);
        ASSERT_EQ(picture.GetHeight(), height);
        EXPECT_EQ(PixelAt(picture, 2, 2), corner) << fit;
        EXPECT_EQ(PixelAt(picture, 2, height / 2), left_edge) << fit;
        EXPECT_EQ(PixelAt(picture, width / 2, height / 2), kWhite) << fit;
    }
}

TEST(DrawMenuPage, LongLabelsAreCutBetweenCharacters)
{
    MenuItem item;
    item.width = 200;
    item.label = "Été";
    EXPECT_EQ(FitMenuLabel(item), "Été");
    // Each letter takes two bytes in UTF-8, so a cut at any byte could leave half a letter, which
    // the pattern wouldn't match.
    item.label = "ééééééééééééééééééééééééééééééé";
    const std::string label = FitMenuLabel(item);
    EXPECT_THAT(label, testing::MatchesRegex("(é)+\\.\\.\\."));
    EXPECT_LE(item.font.MeasureText(label).width, 200);
    // One more letter would be too wide: the label is cut no shorter than needed.
    EXPECT_GT(item.font.MeasureText("é" + label).width, 200);
}

// Texts have a shadow, so that they are seen on every background.
TEST(DrawMenuPage, ItemsArePaintedInTheirPlace)
{
    MenuButton button;
    button.x = 100;
    button.y = 100;
    button.width = 200;
    button.height = 60;
    button.label = "Play";
    button.color = {{255, 0, 0}};
    button.image = MakeBackground();
    MenuPage page;
    page.AddButton(button);
    LImageBuffer picture;
    DrawMenuPage(page, 400, 300, picture);
    EXPECT_EQ(PixelAt(picture, 99, 130), kBlack);
    EXPECT_EQ(PixelAt(picture, 102, 130), kGreen);
    // Green this close to the corner means that the image fills the button. Fitted in whole at its
    // own proportions it would be 120 wide and begin at x 140.
    EXPECT_EQ(PixelAt(picture, 298, 102), kGreen);
    EXPECT_EQ(PixelAt(picture, 200, 161), kBlack);
    int red = 0;
    int black = 0;
    for (int y = 100; y < 160; y++) {
        // These columns lie over the white part of the image, so red comes from the label and
        // black from its shadow.
        for (int x = 150; x < 250; x++) {
            red += PixelAt(picture, x, y) == 0xFFFF0000;
            black += PixelAt(picture, x, y) == kBlack;
        }
    }
    EXPECT_GT(red, 100);
    EXPECT_GT(black, 20);
}
