// What holds for all controls.

#include "gallery.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"

#include <cstdlib>
#include <gmock/gmock.h>
#include <set>

namespace {

// Each test begins with an open Gallery. Actions must reach it through the member at the time they
// run, since EndWindowIn puts a new window in its place for each of its rounds.
class EveryControl : public testing::Test {
protected:
    EveryControl() { Open(); }

    void Open()
    {
        // The new window is made before the assignment deletes the old one. Its size is meant in
        // points and given in pixels: at a scale of 2 it opens with 1400 x 1120.
        window = std::make_unique<Gallery>();
        const double scale = platform::mainScreen().scale;
        window->Open(int(700 * scale), int(560 * scale));
        desktop::handleEvents();
    }

    // The action makes the window hear a command, in which it ends.
    void EndWindowIn(const std::function<void(platform::Window&)>& action)
    {
        // In the first round the window is destroyed but its object lives on; in the second the
        // object itself is deleted while the code that sent the command is still running.
        for (const bool deletes : {false, true}) {
            SCOPED_TRACE(deletes ? "deleted" : "destroyed");
            Open();
            // What was heard while the window opened does not belong to the action.
            window->commands.clear();
            bool ended = false;
            window->on["command"] = [&] {
                // This comes before the end of the window, because window.reset() also takes away
                // the map that holds this very function.
                ended = true;
                if (deletes)
                    window.reset();
                else
                    window->Destroy();
            };
            // Holding the native window here keeps it usable for the action and for the events
            // that follow, after the Gallery has let go of it.
            const auto native = window->GetNativeWindow()->shared<platform::Window>();
            desktop::moveTo(*native, {}); // or two clicks at the same place are a double click
            action(*native);
            desktop::handleEvents();
            // Without this check an action that sends no command would pass, although nothing was
            // ended.
            EXPECT_TRUE(ended);
        }
    }

    std::unique_ptr<Gallery> window;
};

// With PICTURES naming a folder, the test leaves a picture there to look at.
TEST_F(EveryControl, StandsBesideTheOthers)
{
    if (const char* const folder = std::getenv("PICTURES"))
        desktop::savePicture(*window->GetNativeWindow(), std::string(folder) + "/controls.png");

    const auto& views = window->ContentView()->subviews();
    for (const auto& one : views) {
        for (const auto& other : views) {
            // The group box is left out on either side of the comparison; its frame may share room
            // with others.
            if (one == other || one->tag() == Gallery::kGroup || other->tag() == Gallery::kGroup)
                continue;
            // A view's frame can have unseen room around what is drawn, so frames may overlap
            // where the controls do not. A frame at x 10 with a width of 100 and insets of 3 left
            // and right counts as 13 with a width of 94.
            const auto seen = [](const platform::View& view) {
                const platform::Insets& room = view.insets();
                const platform::Rect frame = view.frame();
                return platform::Rect{frame.x + room.left, frame.y + room.top, frame.width - room.left - room.right,
                    frame.height - room.top - room.bottom};
            };
            EXPECT_TRUE(seen(*one).intersection(seen(*other)).isEmpty()) << one->tag() << " and " << other->tag();
        }
    }
}

TEST_F(EveryControl, HasANameAndIsReachedByTab)
{
    // Where a control has no caption of its own, the name comes from elsewhere: from the label for
    // inputs and the slider, from the tooltip for kCool, from the open tab for kTabs. The up-down
    // control is reached in its inner field, hence kSpeedField and not kSpeed.
    const std::map<int64_t, std::string> names = {
        {Gallery::kName, "Disc name:"},
        {Gallery::kPassword, "Password:"},
        {Gallery::kSpeedField, "Copies:"},
        {Gallery::kList, "Write speed:"},
        {Gallery::kCombo, "Bit rate:"},
        {Gallery::kCheck, "Verify the disc after writing"},
        {Gallery::kRadio1, "Disc at once"},
        {Gallery::kSlider, "Volume:"},
        {Gallery::kTabs, "General"},
        {Gallery::kLink, "More about discs"},
        {Gallery::kCoolText, "Add files"},
        {Gallery::kCool, "Options"},
        {Gallery::kCheckButton, "Bold"},
        {Gallery::kCommandLink, "Copy a disc"},
        {Gallery::kEdit, "Comment:"},
        {kCommandHelp, "Help"},
        {kCommandOK, "OK"},
        {kCommandCancel, "Cancel"},
    };
    std::map<int64_t, std::string> reached;
    // With 18 names this makes 23 presses, enough to go round once and begin again. A control
    // reached twice just writes its entry again, while a stop that is not expected adds one and
    // fails the comparison.
    for (size_t i = 0; i < names.size() + 5; ++i) {
        desktop::pressKey(*window->GetNativeWindow(), platform::kKeyTab);
        auto* responder = window->GetNativeWindow()->firstResponder();
        // The first responder need not be a view itself, so the search climbs the chain to the
        // nearest one that is.
        while (responder && !dynamic_cast<platform::View*>(responder))
            responder = responder->nextResponder();
        if (auto* const view = dynamic_cast<platform::View*>(responder))
            reached[view->tag()] = desktop::spokenName(*view);
    }
    EXPECT_EQ(reached, names);
    EXPECT_EQ(desktop::spokenName(*window->GetItem(Gallery::kRadio2)), "Track at once"); // the arrows lead there
    EXPECT_EQ(desktop::spokenName(*window->GetItem(Gallery::kProgress)), "Progress:");
}

// To those who have the window read to them.
TEST_F(EveryControl, SpeaksATextAsItStands)
{
    // A tooltip can give a control its name, as it does for kCool. Here the text has one too, and
    // must still be spoken with its own words.
    window->SetItemToolTip(Gallery::kText, "What is on the disc", {});
    // The ampersand and the angle brackets could be taken for an access key or for markup; they
    // have to arrive unchanged.
    for (const std::string text : {"Rock & Roll.flac", "<b>Holiday</b> 1 < 2"}) {
        window->SetItemText(Gallery::kText, text);
        const auto is_spoken = [&] { return desktop::spokenName(*window->GetItem(Gallery::kText)) == text; };
        // The spoken name may follow the change only after some events, so it is waited for and
        // not read at once.
        EXPECT_TRUE(desktop::waitUntil(is_spoken, std::chrono::seconds(20))) << text;
    }
}

TEST_F(EveryControl, MayEndItsWindowWithItsCommand)
{
    // Each action has to lead to at least one command, or EndWindowIn reports it. The functions
    // hold the fixture and not the window, because every round runs on a new one.
    const std::map<std::string, std::function<void(platform::Window&)>> actions = {
        {"button", [this](auto&) { desktop::click(*window->GetItem(Gallery::kCommandLink)); }},
        {"check box", [this](auto&) { desktop::click(*window->GetItem(Gallery::kCheck)); }},
        {"radio button", [this](auto&) { desktop::click(*window->GetItem(Gallery::kRadio2)); }},
        {"Return", [](auto& native) { desktop::pressKey(native, platform::kKeyReturn); }},
        {"Space",
            [this](auto& native) {
                // Space presses the button that has the focus, so one must get it first.
                window->SetFocus(kCommandCancel);
                desktop::pressKey(native, platform::kKeySpace);
            }},
        {"link", [this](auto&) { desktop::click(*window->GetItem(Gallery::kLink)); }},
        {"text",
            [this](auto& native) {
                window->SetFocus(Gallery::kName);
                desktop::type(native, "a");
            }},
        {"end of a text",
            [this](auto& native) {
                window->UpDownSetCommand(Gallery::kName, kNoCommand);
                window->SetFocus(Gallery::kName);
                native.makeFirstResponder(nullptr);
            }},
        {"up-down field",
            [this](auto& native) {
                window->SetFocus(Gallery::kSpeedField);
                desktop::type(native, "5");
            }},
        {"arrow",
            [this](auto& native) {
                // A point 6 points in from the right edge and from the top meets an arrow and not
                // the field.
                const platform::Rect rect = window->GetItem(Gallery::kSpeed)->frame();
                desktop::click(native, {rect.right() - 6, rect.y + 6});
            }},
        {"edit view",
            [this](auto& native) {
                window->UpDownSetCommand(Gallery::kEdit, Gallery::kEdit);
                window->SetFocus(Gallery::kEdit);
                desktop::type(native, "a");
            }},
        {"pull-down",
            [this](auto& native) {
                window->SetFocus(Gallery::kList);
                desktop::pressKey(native, platform::kKeyDown);
            }},
        {"open pull-down",
            [this](auto& native) {
                // The click opens the list, the keys then choose in it; the command belongs to the
                // choice.
                desktop::click(*window->GetItem(Gallery::kList));
                desktop::pressKey(native, platform::kKeyDown);
                desktop::pressKey(native, platform::kKeyReturn);
            }},
        {"combo box",
            [this](auto& native) {
                window->UpDownSetCommand(Gallery::kCombo, Gallery::kCombo);
                window->SetFocus(Gallery::kCombo);
                desktop::type(native, "a");
            }},
        {"slider",
            [this](auto&) {
                window->TrackBarSetCommand(Gallery::kSlider, Gallery::kSlider);
                desktop::click(*window->GetItem(Gallery::kSlider));
            }},
        {"tab",
            [this](auto& native) {
                window->TabSetCommand(Gallery::kTabs, Gallery::kTabs);
                const platform::Rect rect = window->GetItem(Gallery::kTabs)->frame();
                desktop::click(native, {rect.x + 110, rect.y + 16});
            }},
    };
    for (const auto& [name, action] : actions) {
        SCOPED_TRACE(name);
        EndWindowIn(action);
    }
}

// Covers the further notices a control can send beside its main command. Each is stored under a
// key of its own, so a case names that key along with what sets the notice off.
TEST_F(EveryControl, MayEndItsWindowWhateverItTells)
{
    const auto click = [this](int32_t id) { desktop::click(*window->GetItem(id)); };
    // Giving the focus and taking it away again ends the editing without a change to the text.
    const auto leave = [this](int32_t id) {
        window->SetFocusView(window->GetItem(id));
        window->SetFocusView(nullptr);
    };
    const auto type = [this](int32_t id) {
        window->SetFocus(id);
        desktop::type(*window->GetNativeWindow(), "a");
    };
    // Opens the list first, since a list that is not open has nothing to close.
    const auto close_list = [&](int32_t id) {
        click(id);
        desktop::pressKey(*window->GetNativeWindow(), platform::kKeyEscape);
    };
    const auto right_click = [this](int32_t id) {
        const platform::Rect rect = window->GetItem(id)->frame();
        desktop::press(*window->GetNativeWindow(), {rect.x + 5, rect.y + 5}, desktop::Button::Right);
    };
    struct Case {
        const char* name;
        int32_t id;
        // A reference to one of the keys, so the object it names must outlive the table.
        const platform::Key& slot;
        std::function<void(int32_t id)> action;
    };
    for (const Case& c : std::vector<Case>{
             {"press of a button", Gallery::kCool, LCommandKeyButtonDown, click},
             {"press of a radio button", Gallery::kRadio2, LCommandKeyButtonDown, click},
             {"typed password", Gallery::kPassword, LCommandKeyTextChange, type},
             {"end of a password", Gallery::kPassword, LCommandKeyEditEnd, leave},
             {"end of a combo box", Gallery::kCombo, LCommandKeyEditEnd, leave},
             {"end of an edit view", Gallery::kEdit, LCommandKeyEditEnd, leave},
             {"end of a pull-down", Gallery::kList, LCommandKeyEditEnd, leave},
             {"opened list", Gallery::kList, LCommandKeyMenuOpen, click},
             {"closed list", Gallery::kList, LCommandKeyMenuClose, close_list},
             {"right click on a text", Gallery::kName, LCommandKeyRightClick, right_click},
             {"start of a slide", Gallery::kSlider, LCommandKeyTrackStart, click},
             {"end of a slide", Gallery::kSlider, LCommandKeyTrackEnd, click},
         }) {
        SCOPED_TRACE(c.name);
        EndWindowIn([&](platform::Window&) {
            // The command has to be set inside the action, as the control belongs to the window
            // just opened for this round. The handler ends the window at the first command it
            // hears, whichever that is.
            setCommandId(*window->GetItem(c.id), 1000, c.slot);
            c.action(c.id);
        });
    }
}

} // namespace
