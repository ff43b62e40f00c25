/*
 * Runs message boxes and checks the number of the button that comes back, counted from 1, or the
 * yes or no of the short forms. Run blocks, so each test first tells WhenModal what to do with the
 * box and then runs it. The fixture's window is the usual parent, and the tests also look at what
 * a box leaves behind: menus that work again, a held key, a ticked check box, text on the
 * clipboard. When nobody is there, no box opens and the answer comes at once.
 */
#include "during_modal.h"
#include "foundation/system/unattended.h"
#include "platform/ui/keyboard.h"
#include "windows/dialogs/message_box.h"
#include "windows/modal_menus.h"
#include "windows/test_window.h"

#include <gtest/gtest.h>

namespace {

using platform::Window;

class MessageBox : public testing::Test {
protected:
    MessageBox() { window.Open(); }

    // The list needs at least one title, since the first is read unasked. Buttons without a title
    // in the list get an empty one, so the number of titles decides what kind of box it is.
    LMessageBox Box(const std::vector<std::string>& buttons)
    {
        LMessageBox box(window.ContentView(), "All files are on the disc.", "Done");
        box.button1 = buttons[0];
        box.button2 = buttons.size() > 1 ? buttons[1] : "";
        box.button3 = buttons.size() > 2 ? buttons[2] : "";
        return box;
    }

    TestWindow window;
};

// Whatever the person does, only an answer that was meant comes back.
TEST_F(MessageBox, TellsWhatWasPressed)
{
    // These make functions that run later, when the box is open, so title and key code are
    // captured by value.
    const auto press = [](const std::string& title) { return [title](Window& box) { Press(box, title); }; };
    const auto key = [](uint16_t code) { return [code](Window& box) { desktop::pressKey(box, code); }; };
    const auto tab_and_return = [](Window& box) {
        desktop::pressKey(box, platform::kKeyTab);
        desktop::pressKey(box, platform::kKeyReturn);
    };
    // The first asks the box to close, as its close box does, and may count as an answer. The
    // second takes the window away, which never counts as one in the cases below.
    const auto close = [](Window& box) { desktop::requestClose(box); };
    const auto end = [](Window& box) { box.close(); };
    const std::vector<std::string> ok = {"OK"}, yes_no = {"Yes", "No"}, save = {"Save", "Don't Save", "Cancel"};
    struct Case {
        const char* name;
        std::vector<std::string> buttons;
        std::function<void(Window&)> act;
        int answer;
        // Only the cases in which nobody chose anything say false.
        bool was_answered = true;
    };
    // Escape and the close box mean Cancel where there is one, and the only button of a plain
    // message. A question with Yes and No has neither, so it gives its last button, 2, and says
    // that it wasn't answered. A window that goes gives the last button too: 3 of three, 2 of two.
    for (const Case& c : std::vector<Case>{
             {"the first", save, press("Save"), 1},
             {"the second", save, press("Don't Save"), 2},
             {"the third", save, press("Cancel"), 3},
             {"Return", save, key(platform::kKeyReturn), 1},
             {"Return on the Cancel that Tab led to", save, tab_and_return, 3},
             {"Escape with a Cancel", save, key(platform::kKeyEscape), 3},
             {"close box with a Cancel", save, close, 3},
             {"Escape in a message", ok, key(platform::kKeyEscape), 1},
             {"close box of a message", ok, close, 1},
             {"Escape in a question", yes_no, key(platform::kKeyEscape), 2, false},
             {"close box of a question", yes_no, close, 2, false},
             {"the window goes", save, end, 3, false},
             {"a question goes", yes_no, end, 2, false},
         }) {
        SCOPED_TRACE(c.name);
        WhenModal(c.act);
        LMessageBox box = Box(c.buttons);
        const int answer = box.Run();
        EXPECT_EQ(answer, c.answer);
        EXPECT_EQ(box.wasAnswered, c.was_answered);
        // Menus are disabled for as long as a box runs, and must come back whichever way it ends.
        EXPECT_FALSE(LMenusAreDisabled());
    }
}

TEST_F(MessageBox, AHeldKeyAnswersOneQuestion)
{
    for (const uint16_t key : {platform::kKeyReturn, platform::kKeyEscape}) {
        // The key ends the first box and stays down, so the next box opens with it still held.
        WhenModal([key](Window& box) { desktop::holdKey(box, key); });
        EXPECT_TRUE(Box({"OK"}).Run());
        WhenModal([key](Window& box) {
            // A repeat of the held key must leave the question open. If it counted, Return would
            // erase and Escape would decline before the person had read anything.
            desktop::repeatKey(box, key);
            EXPECT_EQ(platform::Application::shared().modalWindow(), &box);
            // The key is let go before the press, so the 2 below can only come from the No button.
            desktop::letGoOfKey(box, key);
            Press(box, "No");
        });
        EXPECT_EQ(Box({"Erase", "No"}).Run(), 2);
    }
}

TEST_F(MessageBox, HasShortForms)
{
    // Takes either of the two functions. An empty title presses nothing and closes the box, which
    // must come back as false, just like No.
    const auto ask = [&](auto form, const std::string& title) {
        WhenModal([title](Window& box) { title.empty() ? box.close() : Press(box, title); });
        return form(window.ContentView(), "Erase the disc?", "It is not empty.", "Yes", "No");
    };
    EXPECT_TRUE(ask(LAskTwoButtons, "Yes"));
    EXPECT_FALSE(ask(LAskTwoButtons, "No"));
    EXPECT_FALSE(ask(LAskTwoButtons, ""));
    EXPECT_TRUE(ask(LAskTwoButtonsSecondDefault, "Yes"));
    EXPECT_FALSE(ask(LAskTwoButtonsSecondDefault, "No"));
    EXPECT_FALSE(ask(LAskTwoButtonsSecondDefault, ""));

    // Return presses the default button, which is No in this form, so the result is false although
    // Yes comes first.
    WhenModal([](Window& box) { desktop::pressKey(box, platform::kKeyReturn); });
    EXPECT_FALSE(LAskTwoButtonsSecondDefault(window.ContentView(), "", "Erase?", "Yes", "No"));

    WhenModal([](Window& box) { Press(box, "Proceed"); });
    EXPECT_EQ(LAskThreeButtons(window.ContentView(), "", "No extension", "Repeat", "Proceed", "Cancel"), 2);
}

TEST_F(MessageBox, RemembersItsCheckBox)
{
    LMessageBox box = Box({"OK"});
    box.suppressionTitle = "Don't show this again";
    // The same box runs twice. The first press ticks the check box, and the second can only clear
    // it if the box opened with the state that it had kept.
    for (const bool state : {true, false}) {
        WhenModal([&](Window& shown) {
            Press(shown, box.suppressionTitle);
            desktop::pressKey(shown, platform::kKeyEscape);
        });
        box.Run();
        EXPECT_EQ(box.suppressed, state);
    }
}

TEST_F(MessageBox, CopiesItsTexts)
{
    WhenModal([](Window& box) {
        // Copying leaves the box open, so Escape has to end it afterwards.
        desktop::pressKey(box, 8 /* C */, platform::kCtrl);
        desktop::pressKey(box, platform::kKeyEscape);
    });
    Box({"OK"}).Run();
    EXPECT_EQ(desktop::clipboardText(), "Done\n\nAll files are on the disc.\n");
}

TEST_F(MessageBox, HasItsButtonsOnTheScreenWhenAllIsLarge)
{
    desktop::setScale(0, 6 * 96);
    LMessageBox box = Box({"Continue", "Cancel"});
    // Together with the first line this makes 41 lines, too many for the screen at this scale. The
    // box has to limit its own size and still show a Cancel that can be clicked.
    for (int i = 0; i < 40; ++i)
        box.text += "\n\"/home/me/Photos/" + std::to_string(i) + ".jpeg\" cannot be read.";
    box.suppressionTitle = "Don't show this again";
    WhenModal([](Window& shown) {
        EXPECT_LE(shown.frame().width, shown.screen().visibleFrame.width);
        EXPECT_LE(shown.frame().height, shown.screen().visibleFrame.height);
        Press(shown, "Cancel");
    });
    EXPECT_EQ(box.Run(), 2);
}

TEST_F(MessageBox, NeedsNoParent)
{
    WhenModal([](Window& box) { Press(box, "OK"); });
    EXPECT_EQ(LMessageBox(nullptr, "There is no display.", "").Run(), 1);
}

TEST_F(MessageBox, EndsWithItsParent)
{
    WhenModal([&](Window& box) {
        // The parent closes while the question is open. The box stays and its answer still counts,
        // so Run gives the 2 of the No button.
        window.Close();
        EXPECT_TRUE(box.isVisible()) << "what is being asked stays";
        Press(box, "No");
    });
    EXPECT_EQ(Box({"Yes", "No"}).Run(), 2);
}

TEST_F(MessageBox, OpensNothingWhenNobodyIsThere)
{
    // No WhenModal is needed from here on, as no box opens. The switch holds for the whole program
    // and is turned back at the end, or later tests would get no windows.
    LSetUnattended(true);
    testing::internal::CaptureStderr();
    EXPECT_EQ(Box({"Replace", "Skip", "Cancel"}).Run(), 3);
    EXPECT_FALSE(LAskTwoButtonsSecondDefault(window.ContentView(), "", "Erase?", "Yes", "No"));
    // A button called Cancel is taken wherever it is. Here it comes first, so the result is true,
    // whereas Yes and No above gave the last button and so false.
    EXPECT_TRUE(LAskTwoButtonsSecondDefault(window.ContentView(), "", "Erase?", "Cancel", "Erase"));
    // Each box writes its title and its text on lines of their own. The two with an empty title
    // leave no blank line.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Done\nAll files are on the disc.\nErase?\nErase?\n");
    LSetUnattended(false);
}

} // namespace
