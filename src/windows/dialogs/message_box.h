#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {
class View;
}

// A question or a message with one to three buttons, over the window of the given view; without one in the middle of
// the screen. Ctrl+C copies its texts.
struct LMessageBox {
    enum class Style { Warning, Information, Critical };

    LMessageBox(platform::View* parent, std::string_view text, std::string_view caption)
        : parentView(parent), text(text), caption(caption)
    {
    }

    // The number of the button that was pressed. Escape and the close box press "Cancel", or the only button. When a
    // box without either is closed, when it ends for another reason, or when nobody is there to see it, the answer is
    // "Cancel", else 2.
    int Run();

    platform::View* parentView;
    Style style = Style::Information;
    std::string text;
    std::string caption;
    std::string button1 = "OK"; // at the right; pressed by Return
    std::string button2;        // left of it; empty: none
    std::string button3;

    std::string suppressionTitle; // of a check box below the text; empty: none
    bool suppressed = false;      // its state, before and after

    bool wasAnswered = false; // somebody has pressed a button
};

// True when the first button was pressed.
bool LAskTwoButtons(platform::View* parent, std::string_view text, std::string_view caption, std::string_view first,
    std::string_view second);

// The same, but Return presses the second button.
bool LAskTwoButtonsSecondDefault(platform::View* parent, std::string_view text, std::string_view caption,
    std::string_view first, std::string_view second);

// 1, 2 or 3, as LMessageBox::Run.
int LAskThreeButtons(platform::View* parent, std::string_view text, std::string_view caption, std::string_view first,
    std::string_view second, std::string_view third);
