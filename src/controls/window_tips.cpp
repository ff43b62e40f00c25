/*
 * Shows a window's tips: bubbles at a control or a pixel, plain tips at a pixel, and the tooltips
 * set on the controls themselves. A BubbleTip holds its LTooltip, made when text is first set, and
 * a weak reference to the control it is anchored to. Text has to be set before a tip is shown, as
 * showing does nothing without an LTooltip.
 */
#include "controls/tooltip.h"
#include "controls/up_down.h"
#include "platform/ui/screen.h"
#include "platform/ui/text_field.h"
#include "windows/content_view.h"
#include "windows/window.h"

using platform::View;

namespace {

void Prepare(BubbleTip& tip, LTooltip::Shape shape, LWindow& window, std::string_view text)
{
    // The shape counts only here. A BubbleTip that already has its LTooltip keeps the first shape,
    // so use separate ones for bubbles and plain tips.
    if (!tip.tip)
        tip.tip = std::make_shared<LTooltip>(shape);
    tip.tip->setParentWindow(window);
    tip.tip->setText(std::string(text));
}

void ShowAtPixel(BubbleTip& tip, const LWindow& window, int32_t x, int32_t y)
{
    if (!tip.tip)
        return;
    if (!window.IsVisible()) {
        tip.tip->hide();
        return;
    }
    // The one-pixel rectangle finds the screen it lies on, and that screen converts it to points.
    const platform::Rect pixel = {double(x), double(y), 1, 1};
    tip.tip->moveToScreenPoint(platform::screenOfPixels(pixel).toPoints(pixel).origin());
    tip.tip->show();
}

} // namespace

void LWindowControls::HideBubbleTip(BubbleTip& tip)
{
    if (!IsAlive() || !tip.tip)
        return;
    // Without an anchor, ShowBubbleTipAtControl and ShowControlBubbleTipAt do nothing until
    // ShowBubbleTip sets a new one.
    tip.anchor.reset();
    tip.tip->hide();
}

void LWindowControls::HideBubbleTipElsewhere(const View& control)
{
    // A control that is gone locks to null, which differs from any control's address, so its tip
    // is hidden too.
    if (m_bubble_tip.anchor.lock().get() != &control)
        HideBubbleTip();
}

void LWindowControls::ShowBubbleTip(BubbleTip& tip, int32_t id, std::string_view text)
{
    if (!IsAlive())
        return;
    // Comes before the lookup, so an unknown id still takes the old tip down, and before the new
    // anchor is set, as hiding clears it.
    HideBubbleTip(tip);
    View* const anchor = GetItem(id);
    if (!anchor)
        return;
    tip.anchor = anchor->shared<View>();
    SetBubbleTipText(tip, text);
    ShowBubbleTipAtControl(tip);
}

void LWindowControls::SetBubbleTipText(BubbleTip& tip, std::string_view text)
{
    if (IsAlive())
        Prepare(tip, LTooltip::Shape::Bubble, *Self(), text);
}

void LWindowControls::ShowBubbleTipAtControl(BubbleTip& tip)
{
    const auto anchor = tip.anchor.lock();
    if (!IsAlive() || !tip.tip || !anchor)
        return;
    if (!IsVisible()) {
        tip.tip->hide();
        return;
    }
    tip.tip->moveToControl(*anchor);
    tip.tip->show();
}

void LWindowControls::ShowControlBubbleTipAt(BubbleTip& tip, int32_t x, int32_t y)
{
    if (!tip.anchor.expired())
        ShowBubbleTipAtPixel(tip, x, y);
}

void LWindowControls::ShowBubbleTipAtPixel(BubbleTip& tip, int32_t x, int32_t y)
{
    if (IsAlive())
        ShowAtPixel(tip, *Self(), x, y);
}

void LWindowControls::ShowBubbleTipAtPoint(std::string_view text, int32_t x, int32_t y)
{
    // Also drops the anchor, so ShowControlBubbleTipAt won't move this tip as if it belonged to a
    // control.
    HideBubbleTip();
    SetBubbleTipText(m_bubble_tip, text);
    ShowBubbleTipAtPixel(m_bubble_tip, x, y);
}

void LWindowControls::SetToolTipText(BubbleTip& tip, std::string_view text)
{
    if (IsAlive())
        Prepare(tip, LTooltip::Shape::Plain, *Self(), text);
}

void LWindowControls::ShowToolTipAtPixel(BubbleTip& tip, int32_t x, int32_t y)
{
    ShowBubbleTipAtPixel(tip, x, y);
}

void LWindowControls::ShowToolTipAtScreen(BubbleTip& tip, std::string_view text, int32_t x, int32_t y)
{
    SetToolTipText(tip, text);
    ShowToolTipAtPixel(tip, x, y);
}

void LWindowControls::ShowToolTipAt(BubbleTip& tip, std::string_view text, int32_t x, int32_t y)
{
    const LPixelPoint on_screen = ClientToScreen(ContentView(), {x, y});
    ShowToolTipAtScreen(tip, text, on_screen.x, on_screen.y);
}

void LWindowControls::HideToolTip(BubbleTip& tip)
{
    // The anchor stays as it is, unlike in HideBubbleTip.
    if (IsAlive() && tip.tip)
        tip.tip->hide();
}

void LWindowControls::SetItemToolTip(int32_t id, std::string_view text, std::span<const LAccelerator> shortcuts)
{
    View* const view = GetControlView(id);
    if (!view)
        return;
    const std::string tip = LTipWithShortcut(text, id, shortcuts);
    // This control is made of a text field and arrows, so each part gets the tip.
    if (const auto* const up_down = dynamic_cast<const LUpDownField*>(view)) {
        up_down->field().setToolTip(tip);
        up_down->arrows().setToolTip(tip);
    } else {
        view->setToolTip(tip); // screen readers call it by that when it has no other name
    }
}

void LWindowControls::SetItemToolTips(std::span<const LToolTipText> texts, std::span<const LAccelerator> shortcuts)
{
    for (const LToolTipText& text : texts)
        SetItemToolTip(text.id, text.text, shortcuts);
}
