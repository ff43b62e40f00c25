// The row of buttons at the bottom of a dialog.

#include "controls/button.h"
#include "windows/command_ids.h"
#include "windows/window_controls.h"

#include <algorithm>

// OK and Cancel are never made narrower than this, so that short titles still give buttons of a
// usual size.
constexpr int kLeastButtonWidth = 96; // points

// The width that the title needs with the insets on both sides, turned from points into pixels by
// the scale factor. A missing button has the width 0.
int32_t LWindowControls::GetButtonWidth(int32_t id) const
{
    const auto* const button = FindItem<LButton>(id);
    if (!button)
        return 0;
    const platform::Insets& room = button->insets();
    return int32_t(int32_t(room.left + button->preferredSize().width + room.right) * GetScaleFactor());
}

int32_t LWindowControls::GetCancelButtonWidth() const
{
    return std::max(GetButtonWidth(kCommandCancel), int32_t(kLeastButtonWidth * GetScaleFactor()));
}

int32_t LWindowControls::GetCheckBoxWidth(int32_t id) const
{
    // Three characters' width are added to the caption, as room for the box and the space around
    // it.
    return MeasureText(GetItemCaption(id)) + LCharactersWide(*this, 3);
}

int32_t LWindowControls::ButtonRowTop(int32_t y, int32_t height) const
{
    // Counts up from the lower edge: 0.94 of a character height stays free below the buttons,
    // which are 1.23 high themselves. That height must agree with the one in PlaceButtonFromRight.
    return y + height - LCharactersHigh(*this, 1.23f) - LCharactersHigh(*this, 0.94f);
}

// Answers where the next button to its left ends.
int32_t LWindowControls::PlaceButtonFromRight(int32_t id, int32_t right, int32_t top, int32_t width)
{
    // A missing button takes no room: the next one gets the same right edge, and no gap is left in
    // the row.
    if (!FindItem<LButton>(id))
        return right;
    // With a right edge of 500 and a width of 96, the button starts at 404, and the next one ends
    // a gap of 1.25 characters before that.
    SetItemRect(id, right - width, top, width, LCharactersHigh(*this, 1.23f));
    return right - width - LCharactersWide(*this, 1.25f);
}

// Answers what PlaceButtonFromRight does.
int32_t LWindowControls::PlaceButtonRow(int32_t help_x, int32_t top, int32_t width, int32_t separator_height)
{
    const int32_t margin = LCharactersWide(*this, 2);
    const int32_t help_size = LCharactersHigh(*this, 1.23f);
    // The separator lies one character height above the buttons and keeps the margin on both
    // sides.
    SetItemRect(kButtonRowSeparator, margin, top - LCharactersHigh(*this, 1), width - 2 * margin, separator_height);
    SetItemRect(kCommandHelp, help_x, top, help_size, help_size);

    const int32_t least_width = int32_t(kLeastButtonWidth * GetScaleFactor());
    int32_t right = width - margin;
    // Goes from right to left, so OK stands outermost and Cancel to its left.
    for (const int32_t id : {kCommandOK, kCommandCancel})
        right = PlaceButtonFromRight(id, right, top, std::max(GetButtonWidth(id), least_width));
    return right;
}

void LWindowControls::PlaceDialogButtons(int32_t x, int32_t y, int32_t width, int32_t height)
{
    const int32_t margin = LCharactersWide(*this, 2);
    PlaceButtonRow(std::max(x, 0) + margin, ButtonRowTop(y, height), width, LRoundPixels(2 * GetScaleFactor()));
}

void LWindowControls::PlaceDialogButtonsWithExtra(int32_t extra_id, int32_t x, int32_t y, int32_t width, int32_t height)
{
    const int32_t top = ButtonRowTop(y, height);
    // The row is placed first, because the extra button goes to the left of the last one placed
    // there.
    const int32_t right = PlaceButtonRow(x + LCharactersWide(*this, 2), top, width, LCharactersHigh(*this, 1));
    const auto* const extra = FindItem<LButton>(extra_id);
    // The caption of a check box is measured by itself, as GetButtonWidth goes by the preferred
    // size and insets of a button.
    const bool is_check_box = extra && extra->type() == LButton::Type::CheckBox;
    PlaceButtonFromRight(extra_id, right, top, is_check_box ? GetCheckBoxWidth(extra_id) : GetButtonWidth(extra_id));
}
