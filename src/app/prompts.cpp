/*
 * Offers pages of thanks, a rating, a survey and related programs, mostly when the program closes.
 * RunClosePrompts goes through the prompts in a fixed order and tests LMayAsk before each, so a
 * refusal in one also spares the person the rest. Counters and flags in the settings decide which
 * prompt is due, and they are stored before the question appears. If the desktop ends first,
 * PutOffThanksPage arranges a start at login, which ShowThanksPageAfterLogin recognises and
 * undoes.
 */
#include "app/prompts.h"

#include "app/survey.h"
#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/system/program_start.h"
#include "foundation/texts/format.h"
#include "services/consent.h"
#include "services/launch_at_login.h"
#include "services/optional_programs.h"
#include "services/usage.h"
#include "services/web_queries.h"
#include "windows/dialogs/choice_dialog.h"
#include "windows/dialogs/message_box.h"

#include <ctime>
#include <functional>

namespace {

void OfferPage(platform::View* parent, std::string_view text, const std::string& address)
{
    LMessageBox box(parent, text, "Thank You");
    box.button1 = "Open Page";
    box.button2 = "Not Now";
    box.suppressionTitle = "Don't ask again";
    const bool wants_page = box.Run() == 1;
    // The tick and the button count separately: someone can open the page and still ask not to be
    // asked again.
    if (box.suppressed)
        LStopAsking();
    if (wants_page)
        LOpenURL(address);
}

std::string PageAddress(const char* page)
{
    // The queries are begun here, because callers go on with fields that start with "&".
    std::string address = LFormat("https://%s/software/%s.html", LServiceHosts().webSite, page);
    AppendProductQuery(address);
    AppendUsageQuery(address);
    return address;
}

// Once for each installation.
void ShowThanksPage(platform::View* parent)
{
    if (!LMayAsk() || LSettings::GetBool("Settings", "Thanks"))
        return;
    // Stored before the box opens, so the offer isn't repeated even if the program ends while the
    // box waits.
    LSettings::SetString("Settings", "Thanks", "1");
    std::string address = PageAddress("thanks");
    if (const int seconds = LSettings::GetInt32("Settings", "FirstRunDurationSeconds"); seconds > 0)
        address += LFormat("&secsfr=%d", seconds);
    address += LFormat("&active10s=%d", LSettings::GetInt32("Settings", "FirstRunActive10sec"));
    AppendRefDataQuery(address);
    OfferPage(
        parent, "Thank you for installing Orvelle. Do you want to see what else there is to know about it?", address);
    // Comes after the offer, so that "Don't ask again" there holds back the survey too:
    // ScheduleSurvey tests LMayAsk itself.
    ScheduleSurvey(time(nullptr));
}

// After half a year, and after a year.
void ShowLongTermThanksPage()
{
    constexpr int kHalfYear = 180, kYear = 365;
    const int last = LSettings::GetInt32("Settings", "LongTermDays");
    int days;
    // With last at 0, day 179 does nothing and day 180 offers the page and stores 180. Days 181 to
    // 364 are then silent, and day 365 offers it once more. If the first chance comes on day 400,
    // 400 is stored and the half-year offer is skipped.
    if (!GetDaysSinceInstall(days) || days < kHalfYear || last >= kYear || (last >= kHalfYear && days < kYear))
        return;
    LSettings::SetInt("Settings", "LongTermDays", days);
    std::string address = PageAddress("thanksforusing");
    address += LFormat("&days=%d&runs=%d", days, LSettings::GetInt32("Settings", "Runs"));
    AppendRefDataQuery(address);
    OfferPage(nullptr, "Thank you for using Orvelle for so long. Do you want to see our page for you?", address);
}

// On the ninth run.
void ShowRatingPrompt()
{
    constexpr int kRun = 9;
    constexpr int32_t kFirstChoice = 5000;
    // Equality, not a lower limit: when a survey takes the place of this prompt on that run, it
    // isn't made up for later.
    if (LSettings::GetInt("Settings", "Runs") != kRun)
        return;
    LChoiceDialog dialog(nullptr, {.title = "Rate Orvelle",
                                      .message = "Enjoying Orvelle?",
                                      .detail = {},
                                      .choices = {{kFirstChoice, "I Love It", "This is a really good program"},
                                          {kFirstChoice + 1, "It's OK", "This is an acceptable program"},
                                          {kFirstChoice + 2, "It Needs Work", "It is usable but could be improved"},
                                          {kFirstChoice + 3, "I Hate It", "If you don't like Orvelle"}}});
    dialog.showAgainBox = true;
    dialog.showAgainText = "Don't ask again"; // so a tick has the opposite meaning
    dialog.showAgain = false;
    const int32_t choice = dialog.DoModal();
    // Comes before the test of the choice, so a tick counts even when the dialog is closed without
    // a rating.
    if (dialog.showAgain)
        LStopAsking();
    if (choice < kFirstChoice)
        return;
    // The rating is the place in the list, counted from 1: "I Love It" (5000) gives 1 and "I Hate
    // It" (5003) gives 4. The choices must therefore keep their order and consecutive numbers.
    std::string address = LFormat("https://%s/software/rateit.html?software=Orvelle&appname=%U&version=%s&rating=%d&"
                                  "upgradeoffer=burn&os=Linux&lang=en&appbits=64&base=burn&domain=tavrin&instby=%U&"
                                  "iid=%U",
        LServiceHosts().webSite, "Orvelle Disc Burning", kProgramVersion, choice - kFirstChoice + 1,
        LSettings::GetString("Software", "InstalledBy", "dl"), LSettings::GetString("Software", "IID"));
    AppendReferrerQuery(address);
    AppendRefDataQuery(address);
    AppendUsageQuery(address);
    LOpenURL(address);
}

// On the fourth run, and on the fourth one after "Ask Me Later".
void PromptRelatedPrograms()
{
    constexpr int kRunsBefore = 3;
    const int runs = LSettings::GetInt32("Settings", "RelatedRuns");
    // The counter passes 0, 1 and 2 silently, offers at 3 and is left at 4, which ends it. A
    // negative value keeps the prompt off.
    if (runs < 0 || runs > kRunsBefore)
        return;
    // Moves on even if no program turns out to be missing, so the fourth run is the only chance in
    // this count.
    LSettings::SetInt("Settings", "RelatedRuns", runs + 1);
    if (runs == kRunsBefore && !FindMissingPrograms().empty() && LGetSVarSwitch("CFRc"))
        OptionalProgramsDialog().DoModalSized(nullptr, 200, 200);
}

} // namespace

void RunClosePrompts()
{
    const bool is_survey_due = TakeSurveyDue(); // before the page of thanks sets it for the next run
    // A due survey takes the place of the rating, so one run doesn't ask for an opinion twice. The
    // wizard's result can be dropped, since its page has no button for trying the program first at
    // this time.
    const std::function<void()> prompts[] = {
        ShowLongTermThanksPage,
        [] { ShowThanksPage(nullptr); },
        [is_survey_due] { is_survey_due ? void(RunSurveyWizard(SurveyTime::AtClose)) : ShowRatingPrompt(); },
        PromptRelatedPrograms,
    };
    for (const auto& prompt : prompts)
        if (LMayAsk()) // until "Don't ask again"
            prompt();
}

void PutOffThanksPage()
{
    // EnableLaunchAtLogin stands last because it changes the system. If the launch was on already,
    // the flag isn't set, and so ShowThanksPageAfterLogin won't switch off what the person had
    // chosen.
    if (LMayAsk() && !LSettings::GetBool("Settings", "Thanks") && !IsLaunchAtLoginEnabled() && EnableLaunchAtLogin())
        LSettings::SetString("Settings", "LaunchAtLogin", "1");
}

void ShowThanksPageAfterLogin(platform::View* parent)
{
    if (!LSettings::GetBool("Settings", "LaunchAtLogin"))
        return;
    LSettings::SetString("Settings", "LaunchAtLogin", "0");
    const bool is_called_for_more = LGetProgramArguments().size() > 1; // a question would hold up a script
    // The launch is switched off first, even when arguments hold back the page. Thanks is then
    // still unset, so RunClosePrompts can offer it.
    if (DisableLaunchAtLogin() && !is_called_for_more)
        ShowThanksPage(parent);
}
