/*
 * Opens four kinds of message box over a test window and checks that each one names its text and
 * its caption to screen readers. The call that shows a box must not return before it is answered,
 * so a task posted beforehand reads the box and presses Return.
 */
#include "../test_window.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"

#include <gtest/gtest.h>

namespace {

TEST(WindowMessages, ShowTheirTextUntilTheyAreAnswered)
{
    struct Case {
        const char* name;
        std::function<void(LWindow&)> show;
        std::string caption;
    };
    TestWindow window;
    window.Open();
    for (const Case& c : std::vector<Case>{
             {"error", [](LWindow& owner) { owner.ShowErrorBox("The text", "Error"); }, "Error"},
             {"product", [](LWindow& owner) { owner.ShowProductErrorBox("The text"); }, "Orvelle"},
             {"warning", [](LWindow& owner) { owner.ShowWarningBox("The text", "Warning"); }, "Warning"},
             {"information", [](LWindow& owner) { owner.ShowInfoBox("The text", "Note"); }, "Note"},
         }) {
        SCOPED_TRACE(c.name);
        std::string texts;
        // Posted before the box is shown, as nothing after that call runs while the box waits. If
        // no box is modal, the assertion leaves just this lambda and the empty text fails below.
        platform::post([&texts] {
            platform::Window* const box = platform::Application::shared().modalWindow();
            ASSERT_TRUE(box);
            for (const auto& view : box->contentView()->subviews())
                texts += desktop::spokenName(*view) + "|";
            desktop::pressKey(*box, platform::kKeyReturn);
        });
        c.show(window);
        EXPECT_NE(texts.find("The text|"), texts.npos) << texts;
        EXPECT_NE(texts.find(c.caption + "|"), texts.npos) << texts;
        EXPECT_TRUE(window.IsAlive());
    }
}

} // namespace
