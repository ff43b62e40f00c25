/*
 * Creates, sizes and runs dialogs whose controls come from a layout or from a description's
 * callback. Each way in first brings an open dialog to the front; otherwise it makes a tiny window
 * over the owner, and sizes it once its scale factor can be asked. A described dialog that is too
 * large for the screen is then shrunk around its soft column and line. The modal run empties the
 * layout at its end, so the same object can be filled and run again.
 */
#include "windows/dialogs/dialog.h"

#include "platform/ui/scroll_view.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/dialogs/scrolled_controls.h"

#include <algorithm>

using platform::View;

bool LDialog::BringToFront()
{
    if (!IsAlive())
        return false;
    CenterOnParent();
    Show(true);
    return true;
}

// On the screen of its owner, which decides how large everything in it is.
void LDialog::CreateOver(View* owner)
{
    if (m_as_panel)
        CreateDialogPanel(1, 1, owner);
    else
        CreateDialogWindow(1, 1, owner);
}

// Takes the larger of the layout and the description in each direction. The layout is in pixels,
// the description in points: at scale 2, a layout of 500 by 300 with 40 extra against 200 by 200
// points gives 500 by 400.
LPixelSize LDialog::SizeFor(const LDialogGenData& description)
{
    LPixelSize layout;
    if (!m_layout->IsEmpty()) {
        m_layout->Measure();
        m_layout->SetWidth(m_layout->width);
        layout = {m_layout->width, m_layout->height};
    }
    const double scale = GetScaleFactor();
    return {std::max(layout.width, int32_t(description.width * scale)),
        std::max(layout.height + GetExtraHeight(), int32_t(description.height * scale))};
}

platform::Size LDialog::MissingOnScreen(const LDialogGenData& description) const
{
    const platform::Size frame = GetNativeWindow()->frame().size();
    const platform::Size room = GetNativeWindow()->screen().visibleFrame.size();
    // Height gives way first, because what remains too high needs a scroller, and that takes
    // width. With a frame of 1000 by 900, room for 1010 by 800 and at most 60 of height to give,
    // 840 is still too high; a scroller 15 wide then leaves 5 of width missing.
    const double height =
        description.soft_line > 0 ? std::clamp(frame.height - room.height, 0.0, description.most_given.height) : 0;
    const double scroller = frame.height - height > room.height ? platform::ScrollView::scrollerWidth() : 0;
    const double width = description.soft_column > 0
                             ? std::clamp(frame.width + scroller - room.width, 0.0, description.most_given.width)
                             : 0;
    return {width, height};
}

void LGiveWay(const View& content, platform::Point soft, platform::Size missing)
{
    // With the line at 100 and 30 missing, a control at 120 moves to 90, one from 20 to 220
    // shrinks to a length of 170, and one that ends at 100 or before stays. One that starts
    // exactly on the line shrinks and doesn't move.
    const auto give = [](double& start, double& length, double line, double amount) {
        if (start > line)
            start -= amount;
        else if (start + length > line)
            length = std::max(1.0, length - amount);
    };
    for (const std::shared_ptr<View>& control : content.subviews()) {
        platform::Rect frame = control->frame();
        give(frame.x, frame.width, soft.x, missing.width);
        give(frame.y, frame.height, soft.y, missing.height);
        control->setFrame(frame);
    }
}

void LDialog::CreateFromGenData(const LDialogGenData& description, View* owner)
{
    if (BringToFront())
        return;
    CreateOver(owner);
    LPixelSize size = SizeFor(description);
    SetWindowSize(size.width, size.height);
    SetClosable(description.closable);
    if (description.createControls)
        description.createControls(*this, 0, 0, true);
    // Asked only now, since it reads the frame of the real window with its controls in it. The
    // answer is in points, hence the scaling below.
    if (const platform::Size missing = MissingOnScreen(description); missing.width > 0 || missing.height > 0) {
        LGiveWay(*ContentView(), {double(description.soft_column), double(description.soft_line)}, missing);
        size = GetClientSize(); // its controls may have made it wider
        size.width -= LRoundPixels(missing.width * GetScaleFactor());
        size.height -= LRoundPixels(missing.height * GetScaleFactor());
        SetWindowSize(size.width, size.height);
    }
    SetTitle(description.title);
    PlaceDialogButtons(0, 0, size.width, size.height);
}

bool LDialog::DoModal(View* parent, const LDialogGenData& description)
{
    // CreateFromGenData tests this too, but would return here without a sign, and the open dialog
    // would be run a second time.
    if (BringToFront())
        return false;
    CreateFromGenData(description, parent);
    return RunModal(LGetOwnerWindow(parent), ShowAt::CentredOnParent);
}

bool LDialog::DoModalSized(View* parent, int32_t half_width, int32_t half_height)
{
    if (BringToFront())
        return false;
    CreateOver(parent);
    const double scale = GetScaleFactor();
    // Half sizes in points: 200 and 200 at scale 2 make a window of 800 by 800 pixels.
    SetWindowSize(int32_t(2 * half_width * scale), int32_t(2 * half_height * scale));
    return RunModal(LGetOwnerWindow(parent), ShowAt::CentredOnParent);
}

bool LDialog::DoModalSizedInDialogUnits(View* parent, float width, float height)
{
    if (BringToFront())
        return false;
    CreateOver(parent);
    SetWindowSize(LCharactersWide(*this, width), LCharactersHigh(*this, height));
    return RunModal(LGetOwnerWindow(parent), ShowAt::CentredOnParent);
}

bool LDialog::RunModal(LWindow* parent, ShowAt place)
{
    // This copy keeps the layout alive, and nothing after the run touches a member.
    const auto layout = m_layout; // a handler may delete the dialog
    const bool accepted = LWindow::RunModal(parent, place);
    layout->DeleteRows();
    return accepted;
}

// A window that the person can resize, or whose layout does it, has places for its controls in each size.
void LDialog::FitToScreen()
{
    if (!(GetNativeWindow()->style() & platform::kResizable) && m_layout->IsEmpty())
        LScrollControls(*this);
}

void LDialog::LayoutControls(int32_t x, int32_t y, int32_t width, int32_t height)
{
    if (!m_layout->IsEmpty())
        m_layout->Place(*this, x, y, width, height);
}

int32_t LDialog::GetExtraHeight() const
{
    // The margin and the height of a button row, in the same measures that the message box uses
    // for its own.
    return LCharactersHigh(*this, 0.94f) + LCharactersHigh(*this, 1.23f);
}
