/*
 * Paints a menu page into a picture: first the background, fitted as the page asks, then texts,
 * then buttons. DrawMenuBackground creates the picture and so has to run before the items are
 * painted; DrawMenuPage does both in that order. Items are painted at the positions they hold,
 * without scaling, so the picture must have the size for which the page was laid out.
 */
#include "authoring/menus/draw_menu_page.h"

#include "foundation/texts/encodings.h"
#include "foundation/threads/task_progress.h"
#include "painting/image_paint_context.h"

#include <algorithm>

// The part of a picture, in its middle, that has the shape of a box.
static LRectangle FindMiddle(LImageSize picture, LImageSize box)
{
    // The largest size of the box's shape within the picture. For a picture of 1600 x 1200 and a
    // box of 1920 x 1080 it is 1600 x 900, which leaves 150 lines out above and below.
    const LImageSize size = LImageFitInside(box, picture);
    const int32_t x = (picture.width - size.width) / 2;
    const int32_t y = (picture.height - size.height) / 2;
    return {x, y, x + size.width, y + size.height};
}

// In the middle of a black picture.
static void Place(const LImageBuffer& source, LImageBuffer& picture)
{
    LNullTaskProgress progress;
    const int32_t x = (picture.GetWidth() - source.GetWidth()) / 2;
    const int32_t y = (picture.GetHeight() - source.GetHeight()) / 2;
    picture.FillOpaqueBlack();
    // A source that is too large has a negative offset, which becomes the place in the source
    // where copying starts. At 800 wide in 720, x is -40: columns 40 to 759 are copied to 0. At
    // 640 wide, x is 40, and black stays on both sides.
    LImageBuffer::CopyRect(progress, source, picture, std::max(x, 0), std::max(y, 0), std::max(-x, 0), std::max(-y, 0),
        std::min(source.GetWidth(), picture.GetWidth()), std::min(source.GetHeight(), picture.GetHeight()));
}

void DrawMenuBackground(const MenuPage& page, int32_t width, int32_t height, LImageBuffer& picture)
{
    constexpr uint32_t kWhite = 0xFFFFFF;
    constexpr LScaleMethod kSmooth = LScaleMethod::Smooth;
    LNullTaskProgress progress;
    picture.Create(LImageFormat(LPixelFormat::BGRA32, width, height));
    LImageBuffer background;
    // Transparent parts turn white here, whereas a page without a usable background is all black.
    if (!page.background || !page.background->FlattenOntoColor(background, kWhite)) {
        picture.FillOpaqueBlack();
        return;
    }
    const LImageSize size = {background.GetWidth(), background.GetHeight()};
    LImageBuffer fitted;
    switch (page.fit) {
    case MenuPage::kUnscaled:
        Place(background, picture);
        break;
    case MenuPage::kCrop:
        background.ScaleRectTo(progress, picture, FindMiddle(size, {width, height}), width, height, false, kSmooth);
        break;
    case MenuPage::kLetterbox:
        // Scaled with its shape kept, it may be smaller than the page; Place then adds the black
        // bars.
        background.ScaleTo(fitted, width, height, true, kSmooth);
        Place(fitted, picture);
        break;
    case MenuPage::kStretch:
        background.ScaleTo(picture, width, height, false, kSmooth);
        break;
    }
}

std::string FitMenuLabel(const MenuItem& item)
{
    const auto fits = [&](const std::string& text) { return item.font.MeasureText(text).width <= item.width; };
    if (fits(item.label))
        return item.label;
    std::string text = item.label;
    // Measured together with the dots, so that the result fits as a whole. Each turn drops at
    // least one byte, which ends the loop. If nothing fits, the dots alone remain, even where they
    // are wider than the item.
    while (!text.empty() && !fits(text + "..."))
        text = LCutUTF8(text, text.size() - 1);
    return text + "...";
}

static void Draw(const MenuItem& item, LPaintContext& context)
{
    constexpr int32_t kShadow = 2;
    using Vertical = LDrawTextFormat::VerticalAlign;
    if (item.image) {
        LImageBuffer scaled;
        // Stretched to the item's box, without regard to the picture's own shape.
        item.image->ScaleTo(scaled, item.width, item.height, false, LScaleMethod::Smooth);
        LDrawImageBuffer(context, scaled, item.x, item.y);
    }
    if (item.label.empty())
        return;
    LDrawTextFormat format = {.wrap = false};
    // One value sets both directions: left and right stand at the top, centre is in the middle
    // both ways, and bottom is centred across. Anything else is centred at the top.
    format.align = item.align == MenuItem::kLeft    ? platform::TextAlignment::Left
                   : item.align == MenuItem::kRight ? platform::TextAlignment::Right
                                                    : platform::TextAlignment::Center;
    format.verticalAlign = item.align == MenuItem::kCentre   ? Vertical::Centre
                           : item.align == MenuItem::kBottom ? Vertical::Bottom
                                                             : Vertical::Top;
    const std::string label = FitMenuLabel(item);
    const auto draw = [&](const LGuiColor& color, int32_t offset) {
        context.textColor = color;
        context.DrawText(label, item.x + offset, item.y + offset, item.width, item.height, format);
    };
    context.font = item.font;
    // The black shadow, two pixels to the right and down, must come first, or it would cover the
    // text.
    draw({{0, 0, 0}}, kShadow);
    draw(item.color, 0);
}

void DrawMenuItem(const MenuItem& item, LImageBuffer& picture)
{
    // The temporary context lives until the end of this statement, and so through the whole of
    // Draw.
    Draw(item, LImageDirectPaintContext(picture).Context());
}

void DrawMenuPage(const MenuPage& page, int32_t width, int32_t height, LImageBuffer& picture)
{
    DrawMenuBackground(page, width, height, picture);
    DrawMenuItems(page, picture);
}

void DrawMenuItems(const MenuPage& page, LImageBuffer& picture)
{
    LImageDirectPaintContext target(picture);
    for (const MenuItem& text : page.texts)
        Draw(text, target.Context());
    // Painted after the texts, so a button covers a text where they overlap.
    for (const MenuButton& button : page.buttons)
        Draw(button, target.Context());
}
