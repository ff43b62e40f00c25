/*
 * Checks what a modal run returns, how runs nest and what they keep from other windows. RunIt
 * creates a dialog and blocks until its run is over, so the action hooked to "ready", or something
 * that action posts, has to end the run. Acceptance gives true; cancelling, closing, ending too
 * early and deleting the window give false.
 */
#include "support/desktop.h"
#include "windows/modal_menus.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>
#include <memory>

namespace {

using ShowAt = LWindow::ShowAt;

// Runs a window modally; `meanwhile` is called inside its run.
bool RunIt(TestWindow& window, LWindow* parent, std::function<void()> meanwhile)
{
    window.on["ready"] = std::move(meanwhile);
    window.CreateDialogWindow(200, 100, parent ? parent->ContentView() : nullptr);
    return window.RunModal(parent, ShowAt::CentredOnParent);
}

TEST(Modal, AnswersWhetherItWasAccepted)
{
    TestWindow window;
    EXPECT_TRUE(RunIt(window, nullptr, [&] {
        EXPECT_TRUE(LMenusAreDisabled());
        window.PostCommand(kCommandOK);
    }));
    EXPECT_FALSE(window.IsAlive());
    EXPECT_EQ(window.calls.back(), "destroy");
    EXPECT_FALSE(LMenusAreDisabled());

    // The same object is run again after its native window was destroyed; RunIt creates a new one
    // each time.
    EXPECT_FALSE(RunIt(window, nullptr, [&] { window.PostCommand(kCommandCancel); }));
    EXPECT_FALSE(RunIt(window, nullptr, [&] {
        // The posted action shares ownership of the native window, so that window still exists
        // when the key arrives.
        const auto native = window.GetNativeWindow()->shared<platform::Window>();
        platform::post([native] { desktop::pressKey(*native, platform::kKeyEscape); });
    }));
    EXPECT_FALSE(RunIt(window, nullptr, [&] {
        const auto native = window.GetNativeWindow()->shared<platform::Window>();
        platform::post([native] { desktop::requestClose(*native); });
    }));
}

TEST(Modal, DoesNotRunWhenItEndsBeforeItIsShown)
{
    TestWindow window;
    // Ending during "init" comes before the window is shown. The run is skipped and gives false
    // even though the command was OK, but the window is still destroyed, once.
    window.on["init"] = [&] { window.EndDialog(kCommandOK); };
    EXPECT_FALSE(RunIt(window, nullptr, [] { ADD_FAILURE() << "it ran"; }));
    EXPECT_EQ(window.Count("destroy"), 1);
    EXPECT_EQ(window.Count("update"), 0);
}

TEST(Modal, EndedFromOutsideWaitsForTheRunInsideItsOwn)
{
    TestWindow outer;
    TestWindow inner;
    std::vector<std::string> order;
    // Kept outside the handlers, so that the timer's token outlives the handler that starts it.
    platform::Token later;
    const bool outer_result = RunIt(outer, nullptr, [&] {
        const bool inner_result = RunIt(inner, &outer, [&] {
            // The outer run is told to end while the inner one is still on the stack above it. Its
            // accepted result has to be kept until the inner window is cancelled by the timer.
            outer.EndDialog(kCommandOK);
            later = platform::timer(50, [&] {
                order.push_back(inner.IsAlive() && inner.IsVisible() ? "inner stays" : "inner gone");
                inner.SendCommand(kCommandCancel);
            });
        });
        order.push_back(inner_result ? "inner accepted" : "inner cancelled");
    });
    order.push_back(outer_result ? "outer accepted" : "outer cancelled");
    EXPECT_THAT(order, testing::ElementsAre("inner stays", "inner cancelled", "outer accepted"));
}

TEST(Modal, EndsWhenItsObjectIsDeleted)
{
    auto window = std::make_unique<TestWindow>();
    // The object is deleted inside its own run, so neither RunModal nor RunIt may use it
    // afterwards. The menus must be enabled again all the same.
    EXPECT_FALSE(RunIt(*window, nullptr, [&] { window.reset(); }));
    EXPECT_FALSE(LMenusAreDisabled());
}

TEST(Modal, TakesTheInputOfOtherWindows)
{
    TestWindow behind;
    behind.Open();
    desktop::handleEvents();
    TestWindow window;
    RunIt(window, &behind, [&] {
        platform::post([&] {
            behind.calls.clear();
            desktop::requestClose(*behind.GetNativeWindow());
            desktop::pressKey(*behind.GetNativeWindow(), platform::kKeyEscape);
            EXPECT_EQ(behind.Count("cancel"), 0);
            EXPECT_TRUE(behind.IsAlive());
            window.EndDialog(kCommandCancel);
        });
    });
    // The same request now closes the window, which shows that it was the modal run that held it
    // back.
    desktop::requestClose(*behind.GetNativeWindow());
    EXPECT_FALSE(behind.IsAlive());
}

} // namespace
