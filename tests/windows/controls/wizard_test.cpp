/*
 * Runs wizards and small text dialogs for real and plays the user against them from timers. A test
 * hands its actions to Steps and then starts a modal call, which doesn't return until the dialog
 * ends, so the actions run inside its event loop. The steps must therefore exist before the modal
 * call, or nothing would press a button. Pages of the Wizard fixture write their callbacks into
 * one shared list, so the order across pages can be compared.
 */
#include "controls/ask_preset_name.h"
#include "controls/ask_text.h"
#include "controls/wizard_progress_page.h"
#include "platform/ui/application.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/content_view.h"

#include <cstdlib>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

constexpr int32_t kBack = 9701;
constexpr int32_t kNext = 9702;

// What a person does, one step after the other, while a dialog runs.
class Steps {
public:
    // The first timer starts here, and its callback holds this, so an object must stay where it
    // was built until the dialog has ended.
    explicit Steps(std::vector<std::function<void()>> steps) : m_steps(std::move(steps)) { Continue(); }

private:
    // The index moves on before a step is called, and the next timer is set after the step
    // returns, so steps run in order with events handled in between.
    void Continue()
    {
        m_timer = platform::timer(1, [this] {
            desktop::handleEvents(); // the dialog finishes opening first
            if (m_next == m_steps.size())
                return;
            m_steps[m_next++]();
            Continue();
        });
    }

    std::vector<std::function<void()>> m_steps;
    size_t m_next = 0;
    platform::Token m_timer;
};

// Notes what it is told.
class TestPage : public LWizardPage {
public:
    TestPage(std::string name, std::vector<std::string>& calls) : m_name(std::move(name)), m_calls(calls) {}

    std::function<void()> on_init;
    std::function<void()> on_active;
    // The answer to both OnOK and OnCancel; false keeps the wizard on this page.
    bool accepts = true;

    using LWizardPage::Wizard;

    void OnInitDialog() override
    {
        CreateStaticText(1, "Everything that you need to know stands on this page.");
        SetItemRect(1, 20, 0, GetClientSize().width - 40, LCharactersHigh(*this, 1.23f));
        Note("init", on_init);
    }
    void OnSetActive() override { Note("shown", on_active); }
    void OnKillActive() override { Note("left", nullptr); }
    bool OnOK() override
    {
        Note("ok", nullptr);
        return accepts;
    }
    bool OnCancel() override
    {
        Note("cancel", nullptr);
        return accepts;
    }

private:
    // Writes the call down before acting on it: an action may turn the page, and the notes of the
    // next page must come later.
    void Note(const std::string& call, const std::function<void()>& action)
    {
        m_calls.push_back(m_name + " " + call);
        if (action)
            action();
    }

    std::string m_name;
    std::vector<std::string>& m_calls;
};

class Wizard : public testing::Test {
protected:
    Wizard()
    {
        platform::Application::shared();
        wizard.AddPage(first, "Language", "Choose the language of the program", 280, 100);
        // Added with false, this page is left out: Next leads from the first page to the second.
        wizard.AddPage(skipped, "Nobody sees this", "", 280, 100, false);
        wizard.AddPage(second, "Optional Programs", "Useful programs and utilities", 300, 120);
    }

    // Clears the notes so that a second run is judged by itself. The extra step comes last and
    // does nothing if the script has closed the wizard.
    bool Run(std::vector<std::function<void()>> script)
    {
        calls.clear();
        script.push_back([this] { // whatever went wrong, the test ends
            if (wizard.IsAlive()) {
                ADD_FAILURE() << "still open";
                wizard.EndDialog(kCommandCancel);
            }
        });
        const Steps steps(std::move(script));
        return wizard.DoModal(nullptr, "Setup");
    }

    std::function<void()> Press(int32_t button)
    {
        return [this, button] { desktop::click(*wizard.GetItem(button)); };
    }
    // Lists the visible buttons in a fixed order, such as "Cancel Back(off) Next ", where (off)
    // marks a disabled one.
    std::string Buttons()
    {
        std::string buttons;
        for (const int32_t id : {kCommandCancel, kBack, kNext, kCommandOK}) {
            platform::View* const button = wizard.GetItem(id);
            if (wizard.IsViewVisible(button))
                buttons += wizard.GetItemCaption(id) + (button->isEnabled() ? " " : "(off) ");
        }
        return buttons;
    }

    std::vector<std::string> calls;
    TestPage first{"1", calls};
    TestPage skipped{"skipped", calls};
    TestPage second{"2", calls};
    LWizard wizard;
};

TEST_F(Wizard, LeadsThroughItsPages)
{
    std::vector<std::string> buttons;
    const auto look = [&] { buttons.push_back(Buttons()); };
    EXPECT_TRUE(Run({look, Press(kNext), look, Press(kBack), Press(kNext),
        [&] {
            if (const char* const folder = std::getenv("PICTURES"))
                desktop::savePicture(*wizard.GetNativeWindow(),
                    std::string(folder) + "/wizard@" + std::to_string(wizard.GetScaleFactor()).substr(0, 3) + ".png");
        },
        Press(kCommandOK)}));
    EXPECT_THAT(buttons, ElementsAre("Cancel Back(off) Next ", "Cancel Back Finish "));
    // Back leaves page 2 without asking OnOK, and page 1 is shown again without a second init.
    // Finish asks OnOK but doesn't tell the page that it was left.
    EXPECT_THAT(calls, ElementsAre("1 init", "1 shown", "1 ok", "1 left", "2 init", "2 shown", "2 left", "1 shown",
                           "1 ok", "1 left", "2 shown", "2 ok"));

    EXPECT_FALSE(Run({Press(kCommandCancel)})) << "and once more";
    EXPECT_THAT(calls, ElementsAre("1 init", "1 shown", "1 cancel"));
}

TEST_F(Wizard, AsksThePageFirst)
{
    first.accepts = false;
    EXPECT_FALSE(Run({Press(kNext), Press(kCommandCancel),
        [&] { desktop::pressKey(*wizard.GetNativeWindow(), platform::kKeyEscape); },
        [&] {
            EXPECT_TRUE(wizard.IsAlive());
            first.accepts = true;
            desktop::requestClose(*wizard.GetNativeWindow());
        }}));
    // Next gives "1 ok"; the Cancel button, Escape and the close request each give "1 cancel". The
    // first two cancels are refused, the third ends the wizard because accepts is true by then.
    EXPECT_THAT(calls, ElementsAre("1 init", "1 shown", "1 ok", "1 cancel", "1 cancel", "1 cancel"));
}

TEST_F(Wizard, PagesRuleTheButtons)
{
    // The first page shows no Next button, so the script calls Next() itself. The second is the
    // last page, yet ShowNext gives it Next instead of Finish.
    first.on_active = [&] {
        first.Wizard()->SetFinishText("Ask Me Later");
        first.ShowFinishOnly();
    };
    second.on_active = [&] {
        second.Wizard()->SetCancelText("Skip");
        second.ShowNext();
        second.EnableNext(false);
        second.EnableBack(false);
    };
    std::vector<std::string> buttons;
    EXPECT_FALSE(Run({[&] { buttons.push_back(Buttons()); }, [&] { wizard.Next(); },
        [&] { buttons.push_back(Buttons()); }, Press(kCommandCancel)}));
    EXPECT_THAT(buttons, ElementsAre("Ask Me Later ", "Skip Back(off) Next(off) "));
}

TEST_F(Wizard, MovesOnAsSoonAsItIsShown)
{
    // Turns the page from within OnInitDialog, before the first page is shown; the wizard must
    // still come to rest on page 2.
    first.on_init = [&] { first.Wizard()->Next(); };
    EXPECT_TRUE(Run({[&] { EXPECT_EQ(calls.back(), "2 shown"); }, [&] { wizard.Finish(); }}));
}

TEST_F(Wizard, IsScrolledWhenAPageIsHigherThanTheScreen)
{
    TestPage high{"high", calls};
    wizard.AddPage(high, "Licence", "", 280, 1000);
    // Builds a step for one page: text and button are in sight without scrolling, and a long turn
    // of the wheel moves the text out completely. The button is captured by value because the step
    // runs after this call has returned.
    const auto look = [&](TestPage& page, int32_t button) {
        return [this, &page, button] {
            const platform::Rect text = page.GetItem(1)->visibleRect(),
                                 screen = wizard.GetNativeWindow()->screen().frame;
            EXPECT_GT(text.height, 10);
            EXPECT_LE(wizard.GetNativeWindow()->frame().height, screen.height);
            EXPECT_GT(wizard.GetItem(button)->visibleRect().height, 10);
            desktop::turnWheel(*wizard.GetNativeWindow(), {20, 20}, -50);
            EXPECT_EQ(page.GetItem(1)->visibleRect().height, 0) << "it doesn't stand over the buttons";
        };
    };
    EXPECT_TRUE(Run({look(first, kNext), Press(kNext), look(second, kNext), Press(kNext), look(high, kCommandOK),
        Press(kCommandOK)}));
}

TEST_F(Wizard, NeedsAPage)
{
    // No steps are set up here, so DoModal has to return by itself.
    LWizard empty;
    EXPECT_FALSE(empty.DoModal(nullptr, "Setup"));
}

// A task of 100 short waits. Wait() returning true means cancelled, and the hook runs at i = 50,
// when the progress stands at 0.5.
class CountingPage : public LWizardProgressPage {
public:
    LTaskResult RunTask(LTaskProgress& progress) override
    {
        progress.SetText("Installing", 0);
        for (int i = 0; i < 100; ++i) {
            progress.SetProgress(i / 100.0);
            if (i == 50 && in_the_middle)
                in_the_middle();
            if (progress.Wait(1))
                return LTaskResult::Cancelled;
        }
        return LTaskResult::Done;
    }

    std::function<void()> in_the_middle;
};

TEST(WizardProgressPage, RunsItsTaskAndMovesOn)
{
    platform::Application::shared();
    CountingPage page;
    LWizard wizard;
    wizard.AddPage(page, "Installing", "Please wait.", 304, 80);
    page.in_the_middle = [&] {
        EXPECT_FALSE(wizard.GetItem(kCommandOK)->isEnabled());
        EXPECT_EQ(page.GetItemText(LWizardProgressPage::kFirstLine), "Installing");
        if (const char* const folder = std::getenv("PICTURES"))
            desktop::savePicture(*wizard.GetNativeWindow(), std::string(folder) + "/wizard-progress.png");
    };
    // No button is pressed: the task's Done ends the wizard as if finished.
    EXPECT_TRUE(wizard.DoModal(nullptr, "Setup"));

    page.in_the_middle = [&] { desktop::click(*wizard.GetItem(kCommandCancel)); };
    EXPECT_FALSE(wizard.DoModal(nullptr, "Setup"));
    page.in_the_middle = [&] { wizard.EndDialog(kCommandOK); };
    EXPECT_TRUE(wizard.DoModal(nullptr, "Setup")) << "ended from outside";
}

TEST(AskText, GivesWhatWasTyped)
{
    platform::Application::shared();
    std::string text = "old";
    const auto run = [&text](uint16_t last_key) {
        // The modal window is looked up inside the steps because it doesn't exist yet when they
        // are made.
        const Steps steps({[] { desktop::type(*platform::Application::shared().modalWindow(), "Größer"); },
            [last_key] { desktop::pressKey(*platform::Application::shared().modalWindow(), last_key); }});
        return LAskText(text, "Preset Name", nullptr, "Enter the name of the preset:", "effects");
    };
    EXPECT_FALSE(run(platform::kKeyEscape));
    EXPECT_EQ(text, "old");
    EXPECT_TRUE(run(platform::kKeyReturn));
    EXPECT_EQ(text, "Größer");
}

TEST(AskPresetName, WantsTheNameOfAFile)
{
    platform::Application::shared();
    std::vector<std::string> titles;
    const auto enter = [&titles](const char* text) {
        return [&titles, text] {
            platform::Window& window = *platform::Application::shared().modalWindow();
            titles.push_back(window.title());
            desktop::type(window, text);
            desktop::pressKey(window, platform::kKeyReturn);
        };
    };
    // Blanks bring a message, which Return closes. Then "a/b" brings another, and the name field
    // is left with "ab", the slash taken out, so a plain Return accepts it.
    const Steps steps({enter("  "), enter(""), enter("a/b"), enter(""), enter("")});
    std::string name;
    EXPECT_TRUE(LAskPresetName(name, nullptr));
    EXPECT_EQ(name, "ab");
    const std::string message = "Orvelle";
    EXPECT_THAT(titles, ElementsAre("Preset Name", message, "Preset Name", message, "Preset Name"));
}

} // namespace
