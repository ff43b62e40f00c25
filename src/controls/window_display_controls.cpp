#include "controls/alignment.h"
#include "controls/display_controls.h"
#include "controls/waiting_frame.h"
#include "foundation/system/open_url.h"
#include "painting/gui_brush.h"
#include "platform/graphics/program_pictures.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/window_controls.h"

using platform::LongText;
using platform::Rect;

void LHyperLink::didClick()
{
    if (m_address.empty())
        sendCommand(*this, int32_t(tag()), LGetOwnerWindow(this));
    else
        LOpenURL(m_address);
}

namespace {

std::shared_ptr<platform::Label> MakeText(const Rect& frame, std::string_view text, const LStaticTextFormat& format)
{
    auto label = std::make_shared<platform::Label>(frame);
    label->setText(std::string(text));
    label->setAlignment(LToPlatform(format.align));
    label->setVerticalAlignment(LToPlatform(format.verticalAlign));
    if (format.cut != LStaticTextFormat::Cut::No)
        label->setLongText(
            format.cut == LStaticTextFormat::Cut::Middle ? LongText::HasDotsInTheMiddle : LongText::EndsInDots);
    return label;
}

} // namespace

double LWindowControls::LineHeight() const
{
    return LCharactersHigh(*this, 1.23f) / GetScaleFactor();
}

void LWindowControls::CreateStaticText(int32_t id, std::string_view text, const LStaticTextFormat& format)
{
    AddItem(id, MakeText(LWaitingFrame(8, LineHeight()), text, format));
}

void LWindowControls::CreateStaticTextAt(
    int32_t id, std::string_view text, const LStaticTextFormat& format, double x, double y, double width, double height)
{
    // The place is that of the letters. A label keeps room above them, which would put its text below that of a field
    // on the same line.
    constexpr double kRoomAbove = 2;
    AddItem(id, MakeText({x, y - kRoomAbove, width, height}, text, format));
}

void LWindowControls::StaticTextSetText(int32_t id, std::string_view text)
{
    if (auto* const label = FindItem<platform::Label>(id))
        label->setText(std::string(text));
}

void LWindowControls::StaticTextSetColor(int32_t id, const LGuiColor& color)
{
    if (auto* const label = FindItem<platform::Label>(id))
        label->setColor(color);
}

void LWindowControls::StaticTextSetBackground(int32_t id, const LGuiBrush& background)
{
    auto* const label = FindItem<platform::Label>(id);
    if (!label)
        return;
    platform::Color color = background.Color();
    const bool is_drawn = color.alpha > 0;
    color.alpha = 255;
    label->setBackground(is_drawn ? std::optional(color) : std::nullopt);
}

void LWindowControls::StaticTextSetColors(int32_t id, const LGuiColor& color, const LGuiBrush& background)
{
    StaticTextSetColor(id, color);
    StaticTextSetBackground(id, background);
}

void LWindowControls::StaticTextSetAlignment(int32_t id, LStaticTextFormat::Align align)
{
    if (auto* const label = FindItem<platform::Label>(id))
        label->setAlignment(LToPlatform(align));
}

void LWindowControls::CreateHyperLink(int32_t id, std::string_view text)
{
    const auto link = std::make_shared<LHyperLink>(LWaitingFrame(8, LineHeight()));
    link->setText(std::string(text));
    AddItem(id, link);
}

platform::View* LWindowControls::CreateHyperLinkAt(int32_t id, std::string_view text, std::string_view address,
    int32_t x, int32_t y, int32_t width, int32_t height, LStaticTextFormat::Align align)
{
    CreateHyperLink(id, text);
    HyperLinkSetURL(id, address);
    auto* const link = FindItem<LHyperLink>(id);
    if (!link)
        return nullptr;
    const double scale = GetScaleFactor();
    link->setAlignment(LToPlatform(align));
    link->setFrame({x / scale, y / scale, width / scale, height ? height / scale : LineHeight()});
    return link;
}

void LWindowControls::HyperLinkSetURL(int32_t id, std::string_view address)
{
    if (auto* const link = FindItem<LHyperLink>(id))
        link->setURL(std::string(address));
}

void LWindowControls::CreateGroupAt(int32_t id, std::string_view title, double x, double y, double width, double height)
{
    const auto group = std::make_shared<LGroupBox>(Rect{x, y, width, height}, std::string(title));
    AddItem(id, group);
    group->sendToBack();
    RadioBeginGroup();
}

void LWindowControls::CreateSeparator(int32_t id)
{
    AddItem(id, std::make_shared<platform::Separator>(LWaitingFrame()));
}

void LWindowControls::CreateSeparatorAt(int32_t id, double x, double y, double width)
{
    AddItem(id, std::make_shared<platform::Separator>(Rect{x, y, width, 1}));
}

void LWindowControls::CreateImage(int32_t id)
{
    AddItem(id, std::make_shared<platform::PictureView>(LWaitingFrame()));
}

void LWindowControls::CreateImageAt(int32_t id, int32_t x, int32_t y, int32_t width, int32_t height)
{
    CreateImage(id);
    SetViewFrame(FindItem<platform::PictureView>(id), x, y, width, height);
}

void LWindowControls::CreateResourceImageAt(
    int32_t id, int32_t image_id, int32_t x, int32_t y, int32_t width, int32_t height)
{
    CreateImageAt(id, x, y, width, height);
    ImageSetResource(id, image_id);
}

void LWindowControls::ImageSet(int32_t id, const LGuiImage& image)
{
    if (auto* const view = FindItem<platform::PictureView>(id))
        view->setPicture(image.GetImage());
}

void LWindowControls::ImageSetResource(int32_t id, int32_t image_id)
{
    if (auto* const view = FindItem<platform::PictureView>(id))
        view->setPicture(platform::programPicture(image_id));
}
