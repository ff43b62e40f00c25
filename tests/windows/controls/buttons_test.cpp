/*
 * Tries the kinds of buttons in an open window, and the row of buttons at the bottom of a dialog.
 * The fixture clicks a control and returns the commands that the window was sent for it. A
 * container gives cool buttons separate commands for press and release, a state of being down, and
 * drawing by their owner. Either the window or the container may go while the button is in use,
 * and the other has to cope. Items are placed in pixels, while the frames of their views are in
 * points.
 */
#include "../test_window.h"
#include "controls/button.h"
#include "controls/cool_button_container.h"
#include "painting/paint_context.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/content_view.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Buttons : public testing::Test {
protected:
    Buttons()
    {
        window.Open();
        desktop::handleEvents();
    }

    // What the window hears when somebody clicks on the control.
    std::vector<int32_t> Click(int32_t id)
    {
        window.commands.clear();
        desktop::click(*window.GetItem(id));
        return window.commands;
    }

    void Place(int32_t id, int x, int y) { window.SetItemRect(id, x, y, 200, 42); }

    TestWindow window;
};

TEST_F(Buttons, SendTheirIds)
{
    window.CreatePushButton(5, "Burn");
    window.CreateCheckBox(6, "Verify");
    window.CreateCoolTextButton(7, "Add");
    window.CreateCommandLinkButton(8, "Copy", "Reads a disc");
    for (const int32_t id : {5, 6, 7, 8}) {
        SCOPED_TRACE(id);
        Place(id, 20, 20);
        EXPECT_THAT(Click(id), ElementsAre(id));
        LSetViewEnabled(window.GetItem(id), false);
        EXPECT_THAT(Click(id), IsEmpty());
        // All four stand in the same place, so each has to be hidden before the next one is
        // clicked.
        window.ShowItem(id, false);
    }
}

TEST_F(Buttons, TellPressAndReleaseApart)
{
    window.CreateCoolButton(5);
    Place(5, 20, 20);
    LCoolButtonContainer container;
    container.SetButtonCommands(5, 10, 11, true); // no window yet
    container.SetWindow(&window);
    // Given again now that there is a window; the call before SetWindow only has to do no harm.
    container.SetButtonCommands(5, 10, 11, true);
    const platform::Rect rect = window.GetItem(5)->frame();
    const platform::Point middle{rect.x + rect.width / 2, rect.y + rect.height / 2};
    desktop::press(*window.GetNativeWindow(), middle);
    EXPECT_THAT(window.commands, ElementsAre(kCommandWindowReady, 11));
    desktop::release(*window.GetNativeWindow(), {190, 140});
    // Pressing sends 11; letting go sends 10 and then the button's own 5, even with the mouse off
    // the button. The list wasn't cleared, so it begins with kCommandWindowReady.
    EXPECT_THAT(window.commands, ElementsAre(kCommandWindowReady, 11, 10, 5)) << "wherever it is let go";

    EXPECT_FALSE(container.IsButtonDown(5));
    container.CheckButton(5);
    EXPECT_TRUE(container.IsButtonDown(5));
    container.UncheckButton(5);
    EXPECT_FALSE(container.IsButtonDown(5));
    EXPECT_FALSE(container.IsButtonDown(6));
}

TEST_F(Buttons, TheWindowMayEndBetweenTwoCommands)
{
    window.CreateCoolButton(5);
    Place(5, 20, 20);
    LCoolButtonContainer container;
    container.SetWindow(&window);
    container.SetButtonCommands(5, 10, 11, false);
    // Letting go would send 10 and then 5. Once the window has ended on 10, the 5 must not follow.
    window.on["command"] = [this] {
        if (window.commands.back() == 10)
            window.Destroy();
    };
    desktop::click(*window.GetItem(5));
    EXPECT_EQ(window.commands.back(), 10);
    EXPECT_FALSE(window.IsAlive());
}

TEST_F(Buttons, AnswerReturnAndEscape)
{
    window.CreatePushButton(5, "Yes");
    window.CreatePushButton(6, "No");
    window.ButtonSetDefault(5);
    window.ButtonSetCancel(6);
    window.commands.clear();
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyEscape);
    EXPECT_THAT(window.commands, ElementsAre(5, 6));

    window.CreateCoolButton(7);
    window.ButtonSetDefault(8); // no such button
    window.SetFocus(7);
    EXPECT_FALSE(window.IsItemFocused(7)) << "it becomes the default button instead";
}

TEST_F(Buttons, RadioButtonsOfAGroupTurnEachOtherOff)
{
    for (int i = 0; i < 5; ++i) {
        // The order of creation parts the groups, not the place: button 13 stands at 10 + 20 * 3 =
        // 70, above the box that begins at 90, and yet it is no longer in the group of 10, 11 and
        // 12 because the box was created before it.
        if (i == 3)
            window.CreateGroupAt(1, "Second group", 10, 90, 150, 50);
        window.CreateRadioButtonAt(10 + i, "Choice", 10, 10 + 20 * i, 100, 20);
    }
    const auto checked = [this] {
        std::vector<int32_t> ids;
        for (int32_t id = 10; id < 15; ++id)
            if (window.GetItemCheck(id))
                ids.push_back(id);
        return ids;
    };
    window.SetItemCheck(10, true);
    window.SetItemCheck(13, true);
    EXPECT_THAT(checked(), ElementsAre(10, 13));
    // 12 is in the group of 10 and turns it off; 13 is in the other group and stays on.
    EXPECT_THAT(Click(12), ElementsAre(12));
    EXPECT_THAT(checked(), ElementsAre(12, 13));
    Click(12);
    EXPECT_THAT(checked(), ElementsAre(12, 13)) << "a second click leaves it on";

    window.SetFocus(12);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDown);
    EXPECT_THAT(checked(), ElementsAre(10, 13)) << "from the last of a group to its first";
    EXPECT_TRUE(window.IsItemFocused(10));
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyUp);
    EXPECT_THAT(checked(), ElementsAre(12, 13));

    // A check box in a group box stays by itself, and the box takes no clicks.
    window.CreateCheckBoxAt(20, "Verify", 120, 110, 50, 20);
    // The box covers 10 to 160 across and 90 to 140 down, so this check box lies inside it and the
    // click has to get past the box.
    EXPECT_THAT(Click(20), ElementsAre(20));
    EXPECT_THAT(checked(), ElementsAre(12, 13));
}

TEST_F(Buttons, OnlyButtonsAreChecked)
{
    window.CreateStaticText(5, "Text");
    // A text can't be checked and 6 doesn't exist; both must read as unchecked.
    window.SetItemCheck(5, true);
    EXPECT_FALSE(window.GetItemCheck(5));
    EXPECT_FALSE(window.GetItemCheck(6));
    window.CreateCheckBox(7, "Verify");
    window.SetItemCheck(7, true);
    EXPECT_TRUE(window.GetItemCheck(7));
    window.ButtonSetText(7, "R&D");
    EXPECT_EQ(window.GetItemCaption(7), "R&D");
}

TEST_F(Buttons, KeepRoomInsideTheirFrames)
{
    window.CreateHelpButtonAt(10, 20);
    EXPECT_EQ(window.GetItem(kCommandHelp)->frame(), (platform::Rect{8, 20, 25, 25}));

    struct Case {
        const char* name;
        LButton::Type type;
        platform::Rect frame; // pixels
    };
    window.CreateButton(5, "Button");
    auto* const button = window.FindItem<LButton>(5);
    // The same place is asked for each time, and the frame grows by the room that the type needs.
    // A push button gets 12 at each side, 2 above and 4 below: 100 - 12 = 88, 50 - 2 = 48, 80 + 24
    // = 104 and 20 + 6 = 26. A radio button gets none. So GetItemRect needn't return what
    // SetItemRect was given.
    for (const Case& c : std::vector<Case>{
             {"push", LButton::Type::Push, {88, 48, 104, 26}},
             {"check box", LButton::Type::CheckBox, {96, 48, 88, 26}},
             {"cool", LButton::Type::Cool, {96, 46, 88, 28}},
             {"radio", LButton::Type::Radio, {100, 50, 80, 20}},
         }) {
        SCOPED_TRACE(c.name);
        button->setType(c.type);
        window.SetItemRect(5, 100, 50, 80, 20);
        const LRectangle rect = window.GetItemRect(5);
        EXPECT_EQ((platform::Rect{double(rect.left), double(rect.top), double(rect.Width()), double(rect.Height())}),
            c.frame);
    }
}

TEST_F(Buttons, MayBeDrawnByTheirOwner)
{
    static constexpr desktop::Color kRed{200, 0, 0};
    class RedButtons : public LCoolButtonContainer {
        void OnDrawButton(LPaintContext& context, int32_t) override
        {
            const LPixelSize size = context.GetSize();
            context.FillRect(LGuiColor{200, 0, 0}, 0, 0, size.width, size.height);
        }
    };
    window.CreateCoolButton(5);
    // Held by a pointer so that the test can end the container while its button lives on.
    auto owner = std::make_unique<RedButtons>();
    owner->SetWindow(&window);
    owner->SetOwnerDrawn(5);
    Place(5, 20, 20);
    const platform::Rect frame = window.GetItem(5)->frame();
    const platform::Point corner{frame.right() - 2, frame.bottom() - 2};
    EXPECT_EQ(desktop::colorAt(*window.GetNativeWindow(), corner), kRed);
    EXPECT_THAT(Click(5), ElementsAre(5));
    owner->CheckButton(5);
    EXPECT_TRUE(owner->IsButtonDown(5));
    EXPECT_EQ(desktop::colorAt(*window.GetNativeWindow(), corner), kRed);
    // The button must no longer ask the container to draw it, and goes back to its own looks.
    owner.reset(); // before its button
    EXPECT_NE(desktop::colorAt(*window.GetNativeWindow(), corner), kRed);
}

TEST(ButtonRow, StandsAtTheBottomOfTheDialog)
{
    TestWindow window;
    window.Open(800, 600);
    window.SetCharacterSize({16, 34, 8, 17});
    for (const int32_t id : {kCommandHelp, kCommandOK, kCommandCancel, 5})
        window.CreatePushButton(id, id == kCommandOK ? "A very long title for a button" : "Button");
    window.CreateSeparator(kButtonRowSeparator);
    window.CreateCheckBox(6, "Verify");

    // What is seen of the control, in points.
    const auto seen = [&window](int32_t id) {
        // The frame of a view is larger than what is drawn; the insets are the room around it.
        const platform::View& view = *window.GetItem(id);
        const platform::Rect frame = view.frame();
        const platform::Insets& room = view.insets();
        return platform::Rect{frame.x + room.left, frame.y + room.top, frame.width - room.left - room.right,
            frame.height - room.top - room.bottom};
    };
    // These numbers are for a scale of 2, where 800 by 600 pixels are 400 by 300 points. With 16
    // left free at the edges, the row ends at 400 - 16 = 384 across and 263 + 21 = 284 = 300 - 16
    // down.
    window.PlaceDialogButtons(0, 0, 800, 600);
    const platform::Rect ok = seen(kCommandOK);
    const platform::Rect cancel = seen(kCommandCancel);
    EXPECT_EQ(seen(kButtonRowSeparator), (platform::Rect{16, 246, 368, 2}));
    EXPECT_EQ(seen(kCommandHelp), (platform::Rect{16, 263, 21, 21}));
    EXPECT_EQ(ok.right(), 384);
    EXPECT_EQ(ok.y, 263);
    EXPECT_EQ(ok.height, 21);
    EXPECT_GT(ok.width, 96);
    EXPECT_EQ(cancel.right(), ok.x - 10);
    EXPECT_EQ(cancel.width, 96) << "short titles too";

    window.PlaceDialogButtonsWithExtra(6, 0, 0, 800, 600);
    EXPECT_EQ(seen(6).right(), cancel.x - 10);
    // One width is in points and the other in pixels, hence the 2.
    EXPECT_EQ(seen(6).width * 2, window.GetCheckBoxWidth(6));
}

} // namespace
