#include "during_modal.h"
#include "foundation/settings/settings.h"
#include "platform/ui/keyboard.h"
#include "windows/dialogs/choice_dialog.h"
#include "windows/dialogs/encoder_options_dialog.h"
#include "windows/dialogs/resizable_dialog.h"
#include "windows/test_window.h"
#include "windows/unattended.h"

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
        EXPECT_EQ(dialog.GetClientSize(), (LPixelSize{int32_t(480 * scale), int32_t(125 * scale)}));
        EXPECT_EQ(dialog.GetItemText(kText), "A text");
        EXPECT_EQ(modal.title(), "Options");
        Press(modal, "OK");
    });
    EXPECT_TRUE(dialog.DoModal(window.ContentView(), Description()));

    class LaidOut : public LDialog {
    public:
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

TEST_F(Dialog, OpensOnce)
{
    LDialog dialog;
    WhenModal([&](Window& modal) {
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
    auto* const dialog = new LDialog;
    WhenModal([&](Window&) { delete dialog; });
    EXPECT_FALSE(dialog->DoModal(window.ContentView(), Description()));
}

TEST_F(Dialog, IsCancelledWhenNobodyIsThere)
{
    LSetUnattended(true);
    LDialog dialog;
    EXPECT_FALSE(dialog.DoModal(window.ContentView(), Description()));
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
    const auto run = [&](std::function<void(Window&)> act) {
        WhenModal([act](Window& modal) {
            act(modal);
            desktop::pressKey(modal, platform::kKeyEscape);
        });
        preview.DoModal(window.ContentView(), "Preview", {50, 20}, {30, 10});
    };
    run([&](Window&) {
        const LCharacterSize unit = preview.CharacterSize();
        EXPECT_EQ(
            preview.GetClientSize(), (LPixelSize{int32_t(50 * unit.widthPixels), int32_t(20 * unit.heightPixels)}));
        preview.SetWindowRect(300, 200, 900, 700, false);
        const LRectangle text = preview.GetItemRect(kText);
        EXPECT_EQ((LPixelSize{text.Width(), text.Height()}), preview.GetClientSize()) << "it is laid out anew";
    });
    run([&](Window&) { EXPECT_EQ(preview.GetWindowRect(), (LRectangle{300, 200, 1200, 900})); });
}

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
