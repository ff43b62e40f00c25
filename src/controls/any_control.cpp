/*
 * Finds, places, shows and focuses the controls of a window by their number. AddItem tags a view
 * with its number, and the other methods look it up through GetItem; changing a number that isn't
 * there does nothing. Callers count in pixels but views in points, so sizes are divided by the
 * scale factor on the way in and converted back on the way out. The functions at the end that take
 * a view accept null.
 */
#include "windows/window_controls.h"

#include "controls/button.h"
#include "controls/up_down.h"
#include "platform/ui/application.h"
#include "platform/ui/decorations.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/scroll_view.h"

using platform::Point;
using platform::Rect;
using platform::View;
using platform::Window;

View* LWindowControls::GetItem(int32_t id) const
{
    return LFindViewById(ContentView(), id);
}

// For a scroll view this is the view inside it, which is the one that can have the keyboard.
View* LWindowControls::GetControlView(int32_t id) const
{
    View* const view = GetItem(id);
    const auto* const scroll_view = dynamic_cast<LNativeScrollView*>(view);
    return scroll_view ? scroll_view->documentView() : view;
}

// A label describes the control added right after it, so the order of the calls matters. After a
// label, a button and a field, the field gets no description, because the button is then the last
// view.
void LWindowControls::AddItem(int32_t id, const std::shared_ptr<View>& control)
{
    control->setTag(id);
    if (!ContentView())
        return;
    // The last view has to be taken before addSubview, or it would be the new control itself.
    const auto& present = ContentView()->subviews();
    auto* const text = present.empty() ? nullptr : dynamic_cast<platform::Label*>(present.back().get());
    ContentView()->addSubview(control);
    if (!text || dynamic_cast<platform::Label*>(control.get()) || dynamic_cast<platform::Button*>(control.get()) ||
        dynamic_cast<platform::Decoration*>(control.get()))
        return;
    // The arrows and the field are separate views, so each needs the description.
    if (const auto* const up_down = dynamic_cast<const LUpDownField*>(control.get())) {
        text->describe(up_down->arrows());
        text->describe(up_down->field());
    } else {
        text->describe(*control);
    }
}

void LWindowControls::SetViewFrame(View* view, int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (!view)
        return;
    const double scale = GetScaleFactor();
    view->setFrame({x / scale, y / scale, width / scale, height / scale});
}

void LWindowControls::SetItemRect(int32_t id, int x, int y, int width, int height)
{
    View* const view = GetItem(id);
    const auto* const scroll_view = dynamic_cast<LNativeScrollView*>(view);
    // The owning scroll view is given the pixels undivided.
    if (scroll_view && scroll_view->ownerScrollView()) {
        scroll_view->ownerScrollView()->SetRect(x, y, width, height);
    } else if (view) {
        // What is seen of the control gets this size; its frame may be larger.
        const double scale = GetScaleFactor();
        // With a width of 200 pixels, a scale of 2 and insets of 3 on both sides, the frame
        // becomes 100 + 3 + 3 = 106 points wide and starts 3 points further left.
        const platform::Insets& room = view->insets();
        view->setFrame({x / scale - room.left, y / scale - room.top, width / scale + room.left + room.right,
            height / scale + room.top + room.bottom});
    }
}

void LWindowControls::SetItemPosition(int32_t id, int32_t x, int32_t y)
{
    const double scale = GetScaleFactor();
    if (View* const view = GetItem(id))
        view->setFrameOrigin({x / scale, y / scale});
}

void LWindowControls::MoveItemBy(int32_t id, int32_t dx, int32_t dy)
{
    const View* const view = GetItem(id);
    // GetItemRect measures from the content view but SetItemPosition from the superview. The two
    // agree only for a direct child.
    if (!view || view->superview() != ContentView())
        return; // a part of another control moves with it
    const LRectangle rect = GetItemRect(id);
    SetItemPosition(id, rect.left + dx, rect.top + dy);
}

void LWindowControls::SetItemWidth(int32_t id, int32_t width)
{
    // The height is read from the frame in points already, so only the width is divided.
    if (View* const view = GetItem(id))
        view->setFrameSize({width / GetScaleFactor(), view->frame().height});
}

void LWindowControls::SetItemHeight(int32_t id, int32_t height)
{
    if (View* const view = GetItem(id))
        view->setFrameSize({view->frame().width, height / GetScaleFactor()});
}

LRectangle LWindowControls::GetItemRect(int32_t id) const
{
    const View* const view = GetItem(id);
    if (!view || !ContentView())
        return {};
    // Going through window coordinates works however deep the view is nested. A view at 120 in a
    // window whose content view begins at 100 gets 20 points.
    platform::Rect rect = view->toWindow(view->bounds());
    const platform::Point origin = ContentView()->toWindow(platform::Point{}); // of an embedded window
    rect.x -= origin.x;
    rect.y -= origin.y;
    return PointsRectToPixels(rect);
}

LRectangle LWindowControls::GetItemClientRect(int32_t id) const
{
    // In the view's own coordinates, so its place in the window isn't part of the answer.
    const View* const view = GetItem(id);
    return view ? PointsRectToPixels(view->bounds()) : LRectangle();
}

void LWindowControls::ShowItem(int32_t id, bool show)
{
    LSetViewVisible(GetItem(id), show);
}

void LWindowControls::ShowItemRange(int32_t first, int32_t last, bool show)
{
    // Both ends are included. The wider counter lets the loop end even when last is the largest
    // int32_t, where a narrower one would overflow.
    for (int64_t id = first; id <= last; ++id)
        ShowItem(int32_t(id), show);
}

bool LWindowControls::IsViewVisible(const View* view) const
{
    // A view that was taken out of its parent isn't hidden, yet can't be seen, hence the test for
    // a superview.
    return view && view->superview() && !view->isHiddenOrHasHiddenAncestor();
}

void LWindowControls::SetFocus(int32_t id)
{
    View* const view = GetItem(id);
    auto* const button = dynamic_cast<LButton*>(view);
    // An up-down control passes the keyboard on to its field.
    const auto* const up_down = dynamic_cast<const LUpDownField*>(view);
    if (button && button->type() == LButton::Type::Cool)
        button->setKey(platform::kKeyReturn); // it is pressed without having the keyboard
    else if (view)
        SetFocusView(up_down ? &up_down->field() : view);
}

void LWindowControls::SetFocusView(View* view)
{
    Window* const window = ContentView() ? ContentView()->window() : nullptr;
    // Null is allowed and leaves the window without a focused view. Scrolling happens only when
    // the window has accepted a view.
    if (window && window->makeFirstResponder(view) && view)
        platform::revealInScrollViews(*view);
}

bool LWindowControls::IsViewFocused(const View* view) const
{
    const Window* const window = view ? view->window() : nullptr;
    if (!window)
        return false;
    // While a text field is edited, the first responder is its editor and not the field, so the
    // editor is asked whose it is.
    const auto* const editor = dynamic_cast<const platform::FieldEditor*>(window->firstResponder());
    return editor ? editor->field() == view : window->firstResponder() == view;
}

bool LWindowControls::IsItemFocused(int32_t id) const
{
    return IsViewFocused(GetControlView(id));
}

// Looks at the key window of the whole application, which needn't be the one whose method asks.
// Null when the focus isn't in a text.
static const platform::TextEditing* EditedText()
{
    const Window* const window = platform::Application::shared().keyWindow();
    return window ? dynamic_cast<const platform::TextEditing*>(window->firstResponder()) : nullptr;
}

bool LWindowControls::IsFocusEditable() const
{
    const platform::TextEditing* const text = EditedText();
    return text && text->isEditable();
}

bool LWindowControls::IsFocusRichText() const
{
    const platform::TextEditing* const text = EditedText();
    return text && text->isRichText();
}

void LSetViewVisible(View* view, bool show)
{
    if (view)
        view->setHidden(!show);
}

void LSetViewEnabled(View* view, bool enable)
{
    if (!view)
        return;
    view->setEnabled(enable);
    view->setNeedsDisplay();
}

bool LIsViewEnabled(const View* view)
{
    // A missing view counts as enabled.
    return !view || view->isEnabled();
}

void LFocusView(View* view)
{
    Window* const window = view ? view->window() : nullptr;
    if (!window)
        return;
    // Unlike SetFocusView, this also makes the window the key one, so that typing reaches the
    // view.
    window->makeKey();
    window->makeFirstResponder(view);
}

View* LGetKeyWindowFocusView()
{
    const Window* const window = platform::Application::shared().keyWindow();
    platform::Responder* const responder = window ? window->firstResponder() : nullptr;
    const auto* const editor = dynamic_cast<const platform::FieldEditor*>(responder);
    // Answers the edited field in place of its editor. Null without a key window, or when the
    // responder isn't a view, such as the window itself.
    return editor ? editor->field() : dynamic_cast<View*>(responder);
}
