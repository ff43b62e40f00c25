/*
 * Opens dialogs for real and checks their size and place, how they cope with a small screen, their
 * results, and that they may be deleted while they run. A test first hands WhenModal the code that
 * looks at the dialog and ends it, then calls DoModal, which returns once the dialog is gone. Many
 * dialogs are built from an LDialogGenData whose createControls fills the window. DoModal gives
 * true for OK and false for the other endings tried here; the choice dialog gives the chosen id,
 * or -1.
 */
#include "during_modal.h"
#include "foundation/settings/settings.h"
#include "foundation/system/unattended.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/tab_view.h"
#include "windows/dialogs/choice_dialog.h"
#include "windows/dialogs/encoder_options_dialog.h"
#include "windows/dialogs/resizable_dialog.h"
#include "windows/test_window.h"

#include <gtest/gtest.h>

using platform::Window;

namespace {

constexpr int32_t kText = 5;

LDialogGenData Description(const std::string& title = "Options")
{
    return {.title = title, .width = 480, .height = 125, .createControls = [](LWindow& window, int32_t, int32_t, bool) {
                window.CreateStaticText(kText, "A text");
                window.CreateOkButtonAt(0, 0, 96);
                window.CreateCancelButtonAt(0, 0, 96);
            }};
}

class Dialog : public testing::Test {
protected:
    Dialog() { window.Open(); }

    TestWindow window;
};

TEST_F(Dialog, IsAsLargeAsItsDescriptionOrItsLayout)
{
    LDialog dialog;
    const double scale = window.GetScaleFactor();
    WhenModal([&](Window& modal) {
        // The description is scaled and the fraction cut: at a scale of 1.5, 480 by 125 becomes
        // 720 by 187.
        EXPECT_EQ(dialog.GetClientSize(), (LPixelSize{int32_t(480 * scale), int32_t(125 * scale)}));
        EXPECT_EQ(dialog.GetItemText(kText), "A text");
        EXPECT_EQ(modal.title(), "Options");
        Press(modal, "OK");
    });
    EXPECT_TRUE(dialog.DoModal(window.ContentView(), Description()));

    class LaidOut : public LDialog {
    public:
        // A layout overrides the description's 480 by 125. Its sizes are pixels and aren't scaled,
        // and the dialog adds its extra height to them.
        LaidOut() { Layout().Add<LGUILayoutSpace>(LGUILayoutSize{.width = 1500, .height = 700}); }
        bool IsLaidOut() { return !Layout().IsEmpty(); }
    } laid_out;
    WhenModal([&](Window& modal) {
        EXPECT_EQ(laid_out.GetClientSize(), (LPixelSize{1500, 700 + laid_out.GetExtraHeight()}));
        Press(modal, "Cancel");
    });
    EXPECT_FALSE(laid_out.DoModal(window.ContentView(), Description()));
    EXPECT_FALSE(laid_out.IsLaidOut()) << "the next run starts with an empty layout";
}

void ExpectInTheMiddle(const Window& dialog, const platform::Rect& owner)
{
    EXPECT_NEAR(dialog.frame().x + dialog.frame().width / 2, owner.x + owner.width / 2, 1);
    EXPECT_NEAR(dialog.frame().y + dialog.frame().height / 2, owner.y + owner.height / 2, 1);
}

TEST_F(Dialog, OpensInTheMiddleOfItsWindow)
{
    const platform::Rect area = window.GetNativeWindow()->screen().visibleFrame;
    const platform::Rect owner = {area.x + 40, area.y + 30, 700, 500};
    window.GetNativeWindow()->setFrame(owner);
    LDialog dialog;
    WhenModal([&](Window& modal) {
        ExpectInTheMiddle(modal, owner);
        Press(modal, "OK");
    });
    dialog.DoModal(window.ContentView(), Description());

    LResizableDialog resizable; // as long as nobody has moved it
    WhenModal([&](Window& modal) {
        ExpectInTheMiddle(modal, owner);
        desktop::pressKey(modal, platform::kKeyEscape);
    });
    resizable.DoModal(window.ContentView(), "Never moved", {50, 20}, {30, 10});
}

TEST_F(Dialog, GivesWayOnASmallScreen)
{
    constexpr int32_t kPicture = 6, kBelow = 7, kTooMuch = 200;
    const platform::Size screen = window.GetNativeWindow()->screen().visibleFrame.size();
    // Half the screen's width fits, but the height is 200 too much, so something has to shrink.
    const auto width = int32_t(screen.width) / 2, height = int32_t(screen.height) + kTooMuch;
    LDialog dialog;
    WhenModal([&](Window& modal) {
        EXPECT_LE(modal.frame().height, screen.height);
        const LPixelSize size = dialog.GetClientSize();
        const LRectangle picture = dialog.GetItemRect(kPicture), below = dialog.GetItemRect(kBelow);
        // The picture has to give up the whole excess. With a screen 1000 high, the dialog is
        // described as 1200 and the picture as 1100, which must come down to 900 times the scale,
        // with 1 allowed for rounding.
        EXPECT_LT(picture.Height(), (height - 100 - kTooMuch) * dialog.GetScaleFactor() + 1);
        EXPECT_GE(below.top, picture.bottom);
        EXPECT_LE(below.bottom, size.height);
        EXPECT_EQ(size.width, int32_t(width * dialog.GetScaleFactor())) << "which fits";
        Press(modal, "OK");
    });
    dialog.DoModal(window.ContentView(), {.title = "Picture",
                                             .width = width,
                                             .height = height,
                                             .createControls =
                                                 [height](LWindow& made, int32_t, int32_t, bool) {
                                                     // The picture spans 0 to height - 100, so soft_line
                                                     // 50 runs through it and it is what gives way; the
                                                     // text and the button lie below that line and move
                                                     // up.
                                                     made.CreatePaintControlAt(kPicture, 0, 0, 100, height - 100, {});
                                                     made.CreateStaticTextAt(
                                                         kBelow, "Below", {}, 0, height - 90, 90, 21);
                                                     made.CreateOkButtonAt(0, height - 30, 96);
                                                 },
                                             .soft_column = 50,
                                             .soft_line = 50});
}

TEST_F(Dialog, IsScrolledWhereNothingGivesWay)
{
    constexpr int32_t kFirst = 6, kLast = 8;
    const platform::Size screen = window.GetNativeWindow()->screen().visibleFrame.size();
    // Too large both ways, and described without a soft line or column, so the dialog has to
    // scroll.
    const auto width = int32_t(screen.width) + 50, height = int32_t(screen.height) + 200;
    LDialog dialog;
    WhenModal([&](Window& modal) {
        EXPECT_LE(modal.frame().width, screen.width);
        EXPECT_LE(modal.frame().height, screen.height);
        const auto is_in_sight = [&](int32_t id) {
            const platform::Rect seen = dialog.GetItem(id)->visibleRect();
            return seen.height > 10 && seen.right() > 10;
        };
        // The buttons are described beyond the bottom of the screen, yet are in sight together
        // with the first field, so they can't be part of what is scrolled away with kLast.
        EXPECT_TRUE(is_in_sight(kCommandOK) && is_in_sight(kCommandCancel) && is_in_sight(kFirst));
        EXPECT_FALSE(is_in_sight(kLast));
        EXPECT_TRUE(dialog.IsItemFocused(kFirst));
        // Tab moves the focus to a field outside the view, which has to scroll there: with a
        // screen 1000 high, the field is described at 1200 - 70 = 1130.
        desktop::pressKey(modal, platform::kKeyTab);
        EXPECT_TRUE(dialog.IsItemFocused(kLast)) << "it comes before the buttons";
        EXPECT_TRUE(is_in_sight(kLast));
        // Scrolls back to the top, which puts the field out of sight again. The focus then goes to
        // the first field and returns, and that return must bring the last one back into sight.
        desktop::turnWheel(modal, {20, 20}, 50);
        EXPECT_FALSE(is_in_sight(kLast));
        dialog.SetFocus(kFirst);
        dialog.SetFocus(kLast); // whose text was refused
        EXPECT_TRUE(is_in_sight(kLast));
        desktop::type(modal, "text");
        EXPECT_EQ(dialog.GetItemText(kLast), "text");
        Press(modal, "OK");
    });
    EXPECT_TRUE(dialog.DoModal(window.ContentView(), {.title = "Settings",
                                                         .width = width,
                                                         .height = height,
                                                         .createControls = [=](LWindow& made, int32_t, int32_t, bool) {
                                                             made.CreateTextInputAt(kFirst, {}, 18, 18, 100);
                                                             made.CreateTextInputAt(kLast, {}, 18, height - 70, 100);
                                                             made.CreateOkButtonAt(width - 118, height - 37, 100);
                                                             made.CreateCancelButtonAt(width - 232, height - 37, 100);
                                                         }}));
}

TEST_F(Dialog, OpensOnce)
{
    LDialog dialog;
    WhenModal([&](Window& modal) {
        // The views are counted first, since a refused second run mustn't add the controls again
        // to the dialog that is open.
        const size_t controls = modal.contentView()->subviews().size();
        EXPECT_FALSE(dialog.DoModal(window.ContentView(), Description()));
        EXPECT_FALSE(dialog.DoModalSized(window.ContentView(), 10, 10));
        EXPECT_EQ(modal.contentView()->subviews().size(), controls);
        Press(modal, "OK");
    });
    EXPECT_TRUE(dialog.DoModal(window.ContentView(), Description()));
}

TEST_F(Dialog, MayBeDeletedInTheMiddleOfItsRun)
{
    // On the heap because the step deletes it while DoModal is still on the stack. DoModal must
    // then return false without touching the object again.
    auto* const dialog = new LDialog;
    WhenModal([&](Window&) { delete dialog; });
    EXPECT_FALSE(dialog->DoModal(window.ContentView(), Description()));
}

// Deletes itself at its first command.
class ShortLived : public LDialog {
public:
    explicit ShortLived(std::function<void(LWindow&)> create) : m_create(std::move(create)) {}

    void OnInitDialog() override { m_create(*this); }
    // The ready command goes to the base class; deleting the dialog there would end it before a
    // control was used. Nothing may touch a member after delete this, and the object must come
    // from new.
    void OnCommand(int32_t command, int32_t extra) override
    {
        if (command == kCommandWindowReady)
            LDialog::OnCommand(command, extra);
        else
            delete this;
    }

private:
    std::function<void(LWindow&)> m_create;
};

// The control that sends the command is destroyed before its own handling of the click or key is
// over, and it has to cope with that. Fields, slider, list and tabs are given command 1 to send
// when they change.
TEST_F(Dialog, MayGoInTheCommandOfAnyControl)
{
    const auto click = [](platform::View& control) { desktop::click(control); };
    const auto type = [](platform::View& control) {
        desktop::click(control);
        desktop::holdKey(*control.window(), 26 /* 7 */);
    };
    // Takes the focus directly, as a click could itself change the value. Down then moves the
    // slider from 5 or the list from its first item.
    const auto choose = [](platform::View& control) {
        control.window()->makeFirstResponder(&control);
        desktop::holdKey(*control.window(), platform::kKeyDown);
    };
    // One kind of control: create puts it into the dialog, and use makes it send its command. It
    // is looked up as kText, which is why the OK button has its tag changed to that.
    struct Case {
        const char* name;
        std::function<void(LWindow&)> create;
        std::function<void(platform::View&)> use;
    };
    for (const Case& c : std::vector<Case>{
             {"push button", [](LWindow& w) { w.CreatePushButton(kText, "Press"); }, click},
             {"OK", [](LWindow& w) { w.CreateOkButtonAt(0, 0, 96), w.GetItem(kCommandOK)->setTag(kText); }, click},
             {"check box", [](LWindow& w) { w.CreateCheckBox(kText, "Check"); }, click},
             {"radio button", [](LWindow& w) { w.CreateRadioButtonAt(kText, "Choose", 0, 0, 1, 1); }, click},
             {"command link", [](LWindow& w) { w.CreateCommandLinkButton(kText, "Choose", "this"); }, click},
             {"link", [](LWindow& w) { w.CreateHyperLink(kText, "More"); }, click},
             {"text field", [](LWindow& w) { w.CreateTextInput(kText), w.UpDownSetCommand(kText, 1); }, type},
             {"edit view", [](LWindow& w) { w.CreateEditView(kText), w.UpDownSetCommand(kText, 1); }, type},
             {"slider",
                 [](LWindow& w) {
                     w.CreateTrackBar(kText);
                     w.TrackBarSetRange(kText, 0, 9);
                     w.TrackBarSetPos(kText, 5);
                     w.TrackBarSetCommand(kText, 1);
                 },
                 choose},
             {"pull-down list",
                 [](LWindow& w) {
                     w.CreatePullDown(kText);
                     w.PullDownAddItem(kText, "One");
                     w.PullDownAddItem(kText, "Two");
                     w.PullDownSelect(kText, 0);
                 },
                 choose},
             {"tabs",
                 [](LWindow& w) {
                     w.CreateTabView(kText);
                     w.TabInsert(kText, "One", 0);
                     w.TabInsert(kText, "Two", 1);
                     w.TabSetCommand(kText, 1);
                 },
                 [](platform::View& tabs) { dynamic_cast<platform::TabView&>(tabs).select(1); }},
         }) {
        SCOPED_TRACE(c.name);
        auto* const dialog = new ShortLived(c.create);
        WhenModal([&](Window& modal) {
            // Keeps the native window alive past the dialog's deletion, so that it can still be
            // asked whether it is visible.
            const auto held = modal.shared<Window>();
            dialog->SetItemRect(kText, 20, 20, 200, 100);
            c.use(*dialog->GetItem(kText));
            EXPECT_FALSE(modal.isVisible());
            // If no command came, the dialog is still open; deleting it here lets DoModal return
            // and the next case run.
            if (modal.isVisible())
                delete dialog;
        });
        EXPECT_FALSE(dialog->DoModalSized(window.ContentView(), 200, 100));
    }
}

TEST_F(Dialog, IsCancelledWhenNobodyIsThere)
{
    // A global switch, set back at the end so that later tests can open dialogs. No step is set
    // up: DoModal returns false by itself and names the dialog's title on stderr.
    LSetUnattended(true);
    testing::internal::CaptureStderr();
    LDialog dialog;
    EXPECT_FALSE(dialog.DoModal(window.ContentView(), Description()));
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Options"), std::string::npos);
    EXPECT_FALSE(dialog.IsAlive());
    LSetUnattended(false);
}

TEST_F(Dialog, OfEncodersSaysWhatOkDoes)
{
    LEncoderOptionsDialog dialog;
    dialog.SetOkText("Convert");
    WhenModal([&](Window& modal) { Press(modal, "Convert"); });
    EXPECT_TRUE(dialog.DoModal(window.ContentView(), Description()));
}

TEST_F(Dialog, ReopensWhereItWasClosed)
{
    class Preview : public LResizableDialog {
    public:
        Preview() { Layout().Add<LGUILayoutControl>(kText, LGUILayoutSize{.hStretch = 100, .vStretch = 100}); }
        void OnInitDialog() override { CreateStaticText(kText, "A picture"); }
    } preview;
    // Runs end with Escape, so a cancelled dialog has to remember its place too.
    const auto run = [&](std::function<void(Window&)> act) {
        WhenModal([act](Window& modal) {
            act(modal);
            desktop::pressKey(modal, platform::kKeyEscape);
        });
        preview.DoModal(window.ContentView(), "Preview", {50, 20}, {30, 10});
    };
    run([&](Window&) {
        const LCharacterSize unit = preview.CharacterSize();
        // The opening size of 50 by 20 counts characters: with a unit of 8 by 16 pixels it is 400
        // by 320.
        EXPECT_EQ(
            preview.GetClientSize(), (LPixelSize{int32_t(50 * unit.widthPixels), int32_t(20 * unit.heightPixels)}));
        // The rectangle is given as position and size but read back as edges in the next run: 300
        // + 900 = 1200 and 200 + 700 = 900.
        preview.SetWindowRect(300, 200, 900, 700, false);
        const LRectangle text = preview.GetItemRect(kText);
        EXPECT_EQ((LPixelSize{text.Width(), text.Height()}), preview.GetClientSize()) << "it is laid out anew";
    });
    run([&](Window&) { EXPECT_EQ(preview.GetWindowRect(), (LRectangle{300, 200, 1200, 900})); });
}

// DoModal returns the id of the choice, 11 or 22, and Return picks the default, 22. A test that
// changes the question has to do so before it builds the dialog.
class ChoiceDialog : public Dialog {
protected:
    LChoiceDialog::Question question = {.title = "Rate",
        .message = "Enjoying it?",
        .detail = "Your answer helps.",
        .choices = {{11, "Yes", "It is good"}, {22, "No", "It needs work"}},
        .defaultId = 22};
};

TEST_F(ChoiceDialog, TellsTheChoice)
{
    LChoiceDialog dialog(window.ContentView(), question);
    dialog.showAgainBox = true;
    // The box starts ticked, so one press clears it. The third run starts from that cleared state
    // and one press ticks it again, which is kept even though Cancel gives -1.
    WhenModal([](Window& modal) {
        Press(modal, "Show this dialog again");
        Press(modal, "Yes");
    });
    EXPECT_EQ(dialog.DoModal(), 11);
    EXPECT_FALSE(dialog.showAgain);
    WhenModal([](Window& modal) { desktop::pressKey(modal, platform::kKeyReturn); });
    EXPECT_EQ(dialog.DoModal(), 22);
    WhenModal([](Window& modal) {
        Press(modal, "Show this dialog again");
        Press(modal, "Cancel");
    });
    EXPECT_EQ(dialog.DoModal(), -1);
    EXPECT_TRUE(dialog.showAgain);
}

TEST_F(ChoiceDialog, MayInsistOnAChoice)
{
    question.closable = true;
    LChoiceDialog dialog(window.ContentView(), question);
    WhenModal([](Window& modal) { Press(modal, "Close"); });
    EXPECT_EQ(dialog.DoModal(), -1);

    // Takes the Close button away, but Escape still ends the dialog with -1.
    dialog.showCancel = false;
    WhenModal([](Window& modal) {
        EXPECT_EQ(FindButton(modal.contentView(), "Close"), nullptr);
        desktop::pressKey(modal, platform::kKeyEscape);
    });
    EXPECT_EQ(dialog.DoModal(), -1);

    // Now Escape and the close request do nothing. "No" is pressed last and gives 22, which shows
    // that neither of them ended the dialog before.
    dialog.DisableCancel();
    WhenModal([](Window& modal) {
        EXPECT_EQ(FindButton(modal.contentView(), "Close"), nullptr);
        desktop::pressKey(modal, platform::kKeyEscape);
        desktop::requestClose(modal);
        Press(modal, "No");
    });
    EXPECT_EQ(dialog.DoModal(), 22);
}

} // namespace
