/*
 * Drives the prompts shown at closing and after login, with a fake browser and a test server
 * catching what a choice sends out. A test writes the settings that should bring up a prompt, arms
 * the button press, and only then runs the prompts, because a modal window holds the call until it
 * is answered. Afterwards it looks at the browser's arguments, the server's requests, the settings
 * or the files in the configuration folder.
 */
#include "app/prompts.h"

#include "app/survey.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/system/program_start.h"
#include "platform/base/folders.h"
#include "platform/ui/keyboard.h"
#include "services/consent.h"
#include "services/person.h"
#include "support/fake_program.h"

#include <ctime>
#include <filesystem>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::StartsWith;

namespace {

using Values = std::map<std::string, std::string>;

class Prompts : public testing::Test {
protected:
    Prompts()
    {
        platform::Application::shared();
        setenv("DISPLAY", ":none", 1);
        LServiceHosts().webSite = "example.org";
        // Members are built before this body runs, so the server already has its address.
        LServiceHosts().reportServer = server.Address();
    }
    ~Prompts() override
    {
        unsetenv("DISPLAY");
        LServiceHosts() = {};
    }

    // All prompts have been seen, but for what the values say.
    void Set(Values values)
    {
        // merge() adds only missing keys, so a test's own value wins: given Runs as 9, it stays 9
        // and the other six come from here.
        values.merge(Values{{"Thanks", "1"}, {"InstallDateFirst", "0"}, {"LongTermDays", "0"}, {"Runs", "20"},
            {"RelatedRuns", "4"}, {"DontAsk", "0"}, {"LookForNews", "1"}});
        LSettings::SetStrings("Settings", values);
        LSettings::SetStrings("Software", {{"ShowSurvey", "0"}, {"SVar", "CFRcon"}});
    }

    // Fails if any prompt opens. The timer fires inside the prompt's modal loop, reports the
    // window's title and stops it, so the test goes on instead of waiting for an answer.
    void CloseInSilence()
    {
        const platform::Token late = platform::timer(200, [] {
            platform::Window& modal = *platform::Application::shared().modalWindow();
            ADD_FAILURE() << modal.title();
            platform::Application::shared().stopModal(modal, 0);
        });
        RunClosePrompts();
    }

    SecureServer server;
    FakeProgram browser{"xdg-open"};
    FakeProgram manager{"systemctl"};
};

// The settings keep dates as seconds in text: 180 days ago is the present time less 15,552,000.
std::string DaysAgo(int days)
{
    return std::to_string(time(nullptr) - days * 86'400);
}

TEST_F(Prompts, AskOnceAndOpenWhatThePersonChooses)
{
    const struct {
        Values settings;
        const char* button;
        std::string address; // none opens when it is empty
    } cases[] = {
        {{{"Thanks", "0"}}, "Open Page", "https://example.org/software/thanks.html?software=Orvelle&"},
        {{{"Thanks", "0"}}, "Not Now", ""},
        {{{"InstallDateFirst", DaysAgo(180)}}, "Open Page", "https://example.org/software/thanksforusing.html?"},
        {{{"InstallDateFirst", DaysAgo(370)}, {"LongTermDays", "200"}}, "Open Page",
            "https://example.org/software/thanksforusing.html?"},
        {{{"Runs", "9"}}, "It's OK",
            "https://example.org/software/rateit.html?software=Orvelle&appname=Orvelle%20Disc%20Burning&version=12.02&"
            "rating=2&"},
        {{{"Runs", "9"}}, "Cancel", ""},
        {{{"RelatedRuns", "3"}}, "Ask Me Later", ""},
    };
    for (const auto& [settings, button, address] : cases) {
        SCOPED_TRACE(settings.begin()->first + ": " + button);
        Set(settings);
        LSetConsent(false);
        // Without consent nothing may open, and this silent close must not use the prompt up: the
        // same settings have to bring it up once consent is given.
        CloseInSilence();
        LSetConsent(true);
        PressWhenAsked(button);
        RunClosePrompts();
        if (!address.empty())
            EXPECT_THAT(browser.NextArguments(), ElementsAre(StartsWith(address)));
        // A run count of 9 would ask for a rating again, and a survey drawn meanwhile would open
        // too. Both are cleared, so the silent close tests only whether the answered prompt stays
        // away.
        LSettings::SetString("Settings", "Runs", "10");
        TakeSurveyDue(); // drawn by the page of thanks
        CloseInSilence();
        EXPECT_FALSE(browser.WasCalled());
    }
    // Near misses of the cases above: 178 days instead of 180, 250 instead of 370 with
    // LongTermDays at 200, and RelatedRuns at 2 instead of 3. The last would ask, but for DontAsk.
    for (const Values& settings :
        {Values{{"InstallDateFirst", DaysAgo(178)}}, {{"InstallDateFirst", DaysAgo(250)}, {"LongTermDays", "200"}},
            {{"RelatedRuns", "-1"}}, {{"RelatedRuns", "2"}}, {{"Runs", "9"}, {"DontAsk", "1"}}}) {
        SCOPED_TRACE(settings.begin()->first);
        Set(settings);
        CloseInSilence();
    }
}

TEST_F(Prompts, EachOffersNotToAskAgain)
{
    const std::pair<Values, const char*> cases[] = {
        {{{"Thanks", "0"}}, "Not Now"}, {{{"InstallDateFirst", DaysAgo(400)}}, "Not Now"}, {{{"Runs", "9"}}, "Cancel"},
        {{{"RelatedRuns", "3"}}, nullptr}, // it has a button for that
        {{}, nullptr},                     // the survey, too
    };
    for (const auto& [settings, way_out] : cases) {
        SCOPED_TRACE(settings.empty() ? "survey" : settings.begin()->first);
        Set(settings);
        // With no values of its own the case leaves all other prompts seen, so the survey has to
        // be made due by hand.
        if (settings.empty())
            PutOffSurvey();
        WhenModal([way_out](platform::Window& window) {
            if (!way_out)
                return Press(window, "Don't Ask Again");
            // The box must be ticked before the way out is pressed, since that ends the prompt.
            // Space toggles whatever has the focus, hence the first responder.
            window.makeFirstResponder(FindButton(window.contentView(), "Don't ask again"));
            desktop::pressKey(window, platform::kKeySpace);
            Press(window, way_out);
        });
        RunClosePrompts();
        EXPECT_FALSE(LMayAsk());
    }
}

TEST_F(Prompts, TheSurveyIsDrawn)
{
    const std::string timer = platform::configFolder() + "/systemd/user/orvelle-schedule-LikeSurvey.timer";
    // Rounds down to a multiple of 4 and goes one step on, so 1001 becomes 1004. The cases then
    // leave remainders 0, 1 and 2, which stand for a survey at closing, none, and one by timer.
    const LDateTime now = time(nullptr) / 4 * 4 + 4; // soon after the build
    const struct {
        LDateTime time;
        bool at_close, later;
    } cases[] = {{now, true, false}, {now + 1, false, false}, {now + 2, false, true}};
    for (const auto& [time, at_close, later] : cases) {
        SCOPED_TRACE(time - now);
        Set({});
        ScheduleSurvey(time);
        EXPECT_EQ(TakeSurveyDue(), at_close);
        // remove() returns true only if the file was there, so this checks for the timer and
        // clears it away for the check without consent.
        EXPECT_EQ(std::filesystem::remove(timer), later);
        // The round ends without consent, yet the third case expects a timer, so Set at the top
        // must bring consent back.
        LSetConsent(false);
        ScheduleSurvey(time);
        EXPECT_FALSE(TakeSurveyDue() || std::filesystem::exists(timer));
    }
}

TEST_F(Prompts, TheSurveySendsWhatThePersonHasWritten)
{
    for (const std::string text : {"too slow..", "too slow & loud"}) {
        Set({});
        PutOffSurvey();
        WhenModal([&text](platform::Window& window) {
            Press(window, "No, I did not like it or had problems.");
            desktop::type(window, text);
            Press(window, "Submit");
        });
        RunClosePrompts();
    }
    // The request may arrive after the prompt has closed. The comparison covers all requests, so
    // the first text must have sent nothing; in the second, & becomes %26, or it would end the
    // text field early.
    EXPECT_TRUE(desktop::waitUntil([this] { return !server.Requests().empty(); }));
    EXPECT_EQ(server.Requests(),
        "POST /cgi-bin/report.exe HTTP/1.0 software=Orvelle&version=12.02&report=COMMENT&text=COMMENT-too%20slow%20%26"
        "%20loud&language=en&platform=Linux\n");

    PutOffSurvey();
    PressWhenAsked("Yes, I liked Orvelle.");
    RunClosePrompts();
    EXPECT_THAT(browser.NextArguments(),
        ElementsAre(StartsWith("https://example.org/software/likeit.html?software=Orvelle&version=12.02LINUX&")));
    PutOffSurvey();
    PressWhenAsked("Ask Me Later");
    RunClosePrompts();
    // Putting the answer off must leave the survey due.
    EXPECT_TRUE(TakeSurveyDue());
}

TEST_F(Prompts, TheThanksWaitForTheNextLogin)
{
    const std::string entry = platform::configFolder() + "/autostart/orvelle-once.desktop";
    // The order matters: "1" must leave no entry, and "0" comes last so that its entry is still
    // there for the login below.
    for (const char* thanks : {"1", "0"}) {
        Set({{"Thanks", thanks}});
        PutOffThanksPage();
        EXPECT_EQ(std::filesystem::exists(entry), *thanks == '0');
    }
    PressWhenAsked("Open Page");
    ShowThanksPageAfterLogin(nullptr);
    EXPECT_THAT(browser.NextArguments(), ElementsAre(StartsWith("https://example.org/software/thanks.html?")));
    EXPECT_FALSE(std::filesystem::exists(entry));

    Set({{"Thanks", "0"}});
    PutOffThanksPage();
    // Consent is withdrawn only after the entry is written, so the login finds an entry but may
    // not ask.
    LSetConsent(false);
    ShowThanksPageAfterLogin(nullptr);
    EXPECT_FALSE(std::filesystem::exists(entry)) << "also when nobody is asked any more";

    Set({{"Thanks", "0"}});
    PutOffThanksPage();
    // No press is armed here, so a prompt would go unanswered. With these arguments the entry must
    // go while Thanks stays unset, leaving the page still to be offered.
    LSetProgramArguments({"orvelle", "-type", "data", "-exit"});
    ShowThanksPageAfterLogin(nullptr); // a script would wait for the answer
    LSetProgramArguments({});
    EXPECT_FALSE(std::filesystem::exists(entry) || LSettings::GetBool("Settings", "Thanks"));
}

} // namespace
