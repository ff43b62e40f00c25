/*
 * Runs windows through opening, commands, focus and closing, and checks what they call and in
 * which order. TestWindow records its calls and commands, runs the hook stored in "on" under a
 * call's name, and agrees to close or not by "accepts". Posted work arrives only when
 * desktop::handleEvents runs, so many tests open, handle events, clear the records and only then
 * act. Several tests end a window, or delete its object, from inside its own calls.
 */
#include "platform/ui/clipboard.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/text_field.h"
#include "support/desktop.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>
#include <memory>

namespace {

using testing::ElementsAre;

TEST(Window, IsReadyAfterItsFirstShow)
{
    TestWindow window;
    EXPECT_FALSE(window.IsAlive());
    window.Open();
    EXPECT_TRUE(window.IsAlive());
    EXPECT_TRUE(window.IsVisible());
    EXPECT_EQ(window.calls.front(), "init");
    // Readiness is posted, not called from Open, so it shows up only after events are handled.
    EXPECT_EQ(window.Count("ready"), 0);
    desktop::handleEvents();
    EXPECT_EQ(window.Count("ready"), 1);

    window.Destroy();
    EXPECT_FALSE(window.IsAlive());
    EXPECT_EQ(window.calls.back(), "destroy");
    window.Open();
    EXPECT_TRUE(window.IsAlive()) << "an object can show its window again";
}

TEST(Window, AnswersTheStandardCommands)
{
    // One command with the window's answer. A refused OK or Cancel is followed by an update and
    // leaves the window open; an accepted one destroys it. A command without a meaning of its own,
    // such as 4711, just brings an update.
    struct Case {
        int32_t command;
        bool accepts;
        std::vector<std::string> calls;
        bool stays_open;
    };
    for (const Case& c : std::vector<Case>{
             {kCommandOK, false, {"ok", "update"}, true},
             {kCommandOK, true, {"ok", "destroy"}, false},
             {kCommandCancel, false, {"cancel", "update"}, true},
             {kCommandCancel, true, {"cancel", "destroy"}, false},
             {kCommandHelp, true, {"help"}, true},
             {4711, true, {"update"}, true},
         }) {
        SCOPED_TRACE(c.command);
        TestWindow window;
        window.Open();
        desktop::handleEvents();
        window.calls.clear();
        window.accepts = c.accepts;
        window.OnCommand(c.command, 0);
        EXPECT_EQ(window.calls, c.calls);
        EXPECT_EQ(window.IsAlive(), c.stays_open);
    }
}

TEST(Window, CommitsTheTextBeforeOKReadsIt)
{
    class Field : public platform::TextField {
    public:
        using TextField::TextField;
        int ended = 0;
        void didEndEditing() override { ++ended; }
    };
    TestWindow window;
    window.Open();
    const auto field = std::make_shared<Field>(platform::Rect{10, 10, 100, 21});
    window.ContentView()->addSubview(field);
    window.SetFocusView(field.get());
    desktop::type(*window.GetNativeWindow(), "disc");
    ASSERT_EQ(field->text(), "disc");
    ASSERT_EQ(field->ended, 0);
    int ended_before_ok = 0;
    // Takes the count at the moment OK is called. Looking after SendCommand couldn't tell whether
    // the editing ended before OK or after it.
    window.on["ok"] = [&] { ended_before_ok = field->ended; };
    // Refused, so that the window stays open and the focus can be checked afterwards.
    window.accepts = false;
    window.SendCommand(kCommandOK);
    EXPECT_EQ(ended_before_ok, 1);
    EXPECT_TRUE(window.IsViewFocused(field.get())) << "the keyboard was nowhere when OK had been refused";
}

TEST(Window, PostsArriveInOrderAndNotAfterTheEnd)
{
    auto window = std::make_unique<TestWindow>();
    window->Open();
    desktop::handleEvents();
    window->commands.clear();
    window->PostCommand(1);
    window->PostCommand(2);
    EXPECT_THAT(window->commands, ElementsAre());
    desktop::handleEvents();
    EXPECT_THAT(window->commands, ElementsAre(1, 2));

    // Posted to a window that ends before events are handled. The same object opens again, but
    // gets only the ready command of its new window, not the 3.
    window->PostCommand(3);
    window->Destroy();
    window->Open();
    desktop::handleEvents();
    EXPECT_THAT(window->commands, ElementsAre(1, 2, kCommandWindowReady)) << "the new window isn't the old one";

    // Nothing is left to ask here; the test is that handling the events copes with a deleted
    // receiver.
    window->PostCommand(4);
    window.reset();
    desktop::handleEvents();
}

// A window may be closed, or its object deleted, from inside any call that it gets.
class ClosedInside : public testing::TestWithParam<std::string> {};

TEST_P(ClosedInside, AndClosed)
{
    TestWindow window;
    window.on[GetParam()] = [&window] { window.EndDialog(kCommandCancel); };
    window.Open();
    desktop::handleEvents();
    // Hooks such as "init" or "ready" have closed the window by now. The others need a command,
    // and "cancel" is reached only by Cancel.
    if (window.IsAlive())
        window.SendCommand(GetParam() == "cancel" ? kCommandCancel : kCommandOK);
    desktop::handleEvents();
    EXPECT_FALSE(window.IsAlive());
    EXPECT_EQ(window.Count("destroy"), 1);
}

TEST_P(ClosedInside, AndDeleted)
{
    auto window = std::make_unique<TestWindow>();
    // The hook takes the pointer by reference, so the test sees it become null. The reset clears
    // the pointer before it deletes, so a second call of the hook during deletion does nothing.
    window->on[GetParam()] = [&window] { window.reset(); };
    window->Open();
    desktop::handleEvents();
    if (window)
        window->SendCommand(GetParam() == "cancel" ? kCommandCancel : kCommandOK);
    desktop::handleEvents();
    EXPECT_FALSE(window);
}

// The names must be those under which TestWindow looks up its hooks. They also become part of the
// test names, so they have to be unique and made of letters, digits or underscores.
INSTANTIATE_TEST_SUITE_P(Window, ClosedInside,
    testing::Values("init", "ready", "update", "activate", "ok", "cancel", "command", "destroy"),
    [](const auto& info) { return info.param; });

TEST(Window, AParentThatGoesFirstIsForgotten)
{
    auto parent = std::make_unique<TestWindow>();
    parent->Open();
    TestWindow child;
    child.CreateDialogWindow(100, 100, parent->ContentView());
    child.ShowModeless(parent.get(), LWindow::ShowAt::CentredOnParent, true);
    EXPECT_EQ(child.GetParentWindow(), parent.get());
    parent->commands.clear();
    child.PostCommandToParent(7);
    desktop::handleEvents();
    // The ready command of the parent is still waiting when 7 is posted and arrives too, so the
    // list isn't compared as a whole.
    EXPECT_THAT(parent->commands, testing::Contains(7));
    parent.reset();
    EXPECT_EQ(child.GetParentWindow(), nullptr);
    child.PostCommandToParent(8);
    desktop::handleEvents();
}

TEST(Window, DeletesWhatItOwnsWhileItsControlsCanStillBeRead)
{
    auto window = std::make_unique<TestWindow>();
    std::vector<std::string> gone;
    const auto own = [&](const std::string& name) {
        // A shared_ptr made from nullptr with a deleter still runs that deleter when its last
        // owner goes, so nothing has to be allocated. The plain window pointer is captured because
        // the unique_ptr is already null while it deletes the window.
        window->Own(std::shared_ptr<void>(nullptr, [&gone, name, window = window.get()](void*) {
            gone.push_back(name + (LGetWindowOfView(window->ContentView()) ? " in an open window" : ""));
        }));
    };
    window->Open();
    own("first");
    own("second");
    window->Destroy();
    EXPECT_THAT(gone, ElementsAre("first in an open window", "second in an open window"));
    // Handed over after the window has ended, so it goes with the object instead.
    own("third");
    window.reset();
    EXPECT_THAT(gone, testing::SizeIs(3));
}

TEST(Window, MayGoWhenAnotherGetsTheKeyboard)
{
    for (const bool parent_too : {false, true}) {
        auto parent = std::make_unique<TestWindow>();
        parent->Open();
        auto child = std::make_unique<TestWindow>();
        child->CreateDialogWindow(100, 100, parent->ContentView());
        child->ShowModeless(parent.get(), LWindow::ShowAt::CentredOnParent, true);
        desktop::handleEvents();
        // Set after the first events, so that the activation from opening doesn't run it. Closing
        // the child gives the keyboard back to the parent, whose hook then deletes the child and,
        // in the second round, the parent itself from inside its own call.
        parent->on["activate"] = [&] {
            child.reset();
            if (parent_too)
                parent.reset();
        };
        child->EndDialog(kCommandOK);
        desktop::handleEvents();
        EXPECT_FALSE(child);
        EXPECT_EQ(!parent, parent_too);
    }
}

TEST(Window, ATextFieldTellsWhatHappensInIt)
{
    TestWindow window;
    window.Open();
    const auto field = std::make_shared<platform::TextField>(platform::Rect{10, 10, 100, 21});
    window.ContentView()->addSubview(field);
    setCommandId(*field, 70, LCommandKeyFocus);
    setCommandId(*field, 71, LCommandKeyClick);
    desktop::handleEvents();
    window.commands.clear();
    desktop::click(*field);
    EXPECT_THAT(window.commands, testing::UnorderedElementsAre(70, 71));

    platform::copyToClipboard("pasted");
    // The key is looked up by its character, as its code depends on the keyboard layout.
    const uint16_t v = *platform::keyOfCharacter('v');
    desktop::pressKey(*window.GetNativeWindow(), v, platform::kCtrl);
    EXPECT_EQ(field->text(), "pasted");
    // With a paste command set, the window gets 72 and the field leaves its text alone. A paste by
    // the field itself would add to "pasted". Both key combinations must act alike.
    setCommandId(*field, 72, LCommandKeyPaste);
    for (const auto& [key, modifier] :
        {std::pair(v, platform::kCtrl), std::pair(uint16_t(platform::kKeyHelp), platform::kShift)}) {
        window.commands.clear();
        desktop::pressKey(*window.GetNativeWindow(), key, modifier);
        EXPECT_EQ(field->text(), "pasted");
        EXPECT_THAT(window.commands, testing::ElementsAre(72));
    }
}

TEST(Window, ClosesOnlyWhenItAgrees)
{
    TestWindow window;
    window.Open();
    window.accepts = false;
    // Asks as the desktop does, which counts as Cancel and can be refused.
    desktop::requestClose(*window.GetNativeWindow());
    EXPECT_TRUE(window.IsAlive());
    EXPECT_EQ(window.Count("cancel"), 1);
    window.accepts = true;
    desktop::requestClose(*window.GetNativeWindow());
    EXPECT_FALSE(window.IsAlive());
}

TEST(Window, EscapeCloses)
{
    TestWindow window;
    window.Open();
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyEscape);
    EXPECT_FALSE(window.IsAlive());
}

TEST(Window, GivesControlsTheirOwnStateBack)
{
    // Keeps its own enabled flag, so the test can see what the content view sets on it.
    class Control : public platform::View {
    public:
        bool enabled = true;
        bool isEnabled() const override { return enabled; }
        void setEnabled(bool enable) override { enabled = enable; }
    };
    TestWindow window;
    window.Open();
    const auto on = std::make_shared<Control>();
    const auto off = std::make_shared<Control>();
    off->enabled = false;
    window.ContentView()->addSubview(on);
    window.ContentView()->addSubview(off);
    // Disabling reaches both controls, but enabling again brings back the state each had before:
    // "on" becomes true, while "off", which was false already, stays so.
    window.ContentView()->setEnabled(false);
    EXPECT_FALSE(on->enabled);
    window.ContentView()->setEnabled(true);
    EXPECT_TRUE(on->enabled);
    EXPECT_FALSE(off->enabled);
}

} // namespace
