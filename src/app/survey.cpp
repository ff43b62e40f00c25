/*
 * Decides who gets a survey about the program, shows it in a wizard of two pages and acts on the
 * answer. ScheduleSurvey draws some people by the clock and gives them either a launch of its own
 * two days later or a flag for the next close. HandleSurveyLaunch recognises the first by its
 * argument, TakeSurveyDue reads the second. Both ways lead to RunSurveyWizard, which opens a page,
 * sends a comment, puts the survey off or stops all asking.
 */
#include "app/survey.h"

#include "controls/wizard.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/http.h"
#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/system/program_start.h"
#include "services/consent.h"
#include "services/scheduled_launch.h"
#include "services/web_queries.h"

#include <algorithm>

namespace {

constexpr const char* kSchedule = "LikeSurvey";
constexpr const char* kArgument = "-surveysched";
constexpr int32_t kPageWidth = 280, kPageHeight = 162;

enum class Answer { Later, Never, Liked, Disliked, TryFirst };

// Stacks the items of a page from top to bottom: Place puts each one below the last and moves
// m_next_line on. A derived page must call this OnInitDialog first, because m_width is 0 until
// then.
class SurveyPage : public LWizardPage {
protected:
    void OnInitDialog() override { m_width = GetClientSize().width - 2 * Left(); }
    void Place(int32_t id, int32_t height)
    {
        SetItemRect(id, Left(), m_next_line, m_width, height);
        m_next_line += height + LCharactersHigh(*this, 0.59f);
    }
    int32_t Left() const { return LCharactersWide(*this, 2); }

    int32_t m_width = 0;
    int32_t m_next_line = 0;
};

class LSurveyRatingPage : public SurveyPage {
public:
    explicit LSurveyRatingPage(SurveyTime time) : m_time(time) {}
    // Read by RunSurveyWizard after the wizard has closed. It begins as Later, so leaving without
    // a choice doesn't count as an opinion.
    Answer answer = Answer::Later;

private:
    enum : int32_t { kText = 111, kLiked = 112, kDisliked = 113, kTryFirst = 114, kNextTime = 115 };

    void OnInitDialog() override
    {
        SurveyPage::OnInitDialog();
        CreateStaticText(kText,
            "We'd love to hear about your experience. Help us to improve our products by selecting one of the answers "
            "below.");
        Place(kText, GetItemCaptionHeight(kText, m_width));
        // When the program is closing, there is no offer to run it again, just one to be asked
        // next time. A survey launched on its own offers the trial instead.
        const bool is_closing = m_time == SurveyTime::AtClose;
        for (const auto& [id, title] :
            {std::pair{kLiked, "Yes, I liked Orvelle."}, {kDisliked, "No, I did not like it or had problems."},
                is_closing ? std::pair{kNextTime, "Ask me next time."}
                           : std::pair{kTryFirst, "I don't remember (run it for me again now)."}}) {
            CreateCommandLinkButton(id, title, {});
            Place(id, GetCommandLinkSize(id).height);
        }
    }

    void OnSetActive() override
    {
        // Set again each time the page is shown, so going back from the comment page takes back
        // Disliked. The finish button, here "Ask Me Later", can then leave the answer as it is.
        answer = Answer::Later;
        Wizard()->SetFinishText("Ask Me Later");
        Wizard()->SetCancelText("Don't Ask Again");
        ShowFinishOnly();
        ShowCancel();
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        switch (command) {
        case kLiked:
            answer = Answer::Liked;
            return Wizard()->Finish();
        case kDisliked:
            answer = Answer::Disliked;
            // The only choice that goes on to the comment page; the others finish at once.
            return Wizard()->Next();
        case kTryFirst:
            answer = Answer::TryFirst;
            return Wizard()->Finish();
        case kNextTime:
            // Needs no assignment, since OnSetActive has set Later already.
            return Wizard()->Finish();
        default:
            LWizardPage::OnCommand(command, extra);
        }
    }

    bool OnCancel() override
    {
        // The cancel button of this page reads "Don't Ask Again", so cancelling is a lasting
        // answer, not a delay.
        answer = Answer::Never;
        return true;
    }

    const SurveyTime m_time;
};

class LSurveyCommentPage : public SurveyPage {
public:
    std::string comment;

private:
    enum : int32_t { kComment = 202, kText = 203 };

    void OnInitDialog() override
    {
        SurveyPage::OnInitDialog();
        CreateEditView(kComment);
        Place(kComment, int32_t(160 * GetScaleFactor()));
        CreateStaticText(kText,
            "This is entirely optional but we appreciate all information that helps us to improve our products.");
        Place(kText, GetItemCaptionHeight(kText, m_width));
    }

    void OnSetActive() override
    {
        Wizard()->SetFinishText("Submit");
        // The comment is filled in OnOK alone. After a refusal it stays empty, and
        // SendCommentReport drops it for its length.
        Wizard()->SetCancelText("I don't want to tell you");
        SetFocus(kComment);
    }

    bool OnOK() override
    {
        comment = GetItemText(kComment);
        return true;
    }
};

bool MayRunSurvey()
{
    // Without a report server there is no survey at all, not even the page for those who liked the
    // program.
    return LMayAsk() && !LServiceHosts().reportServer.empty();
}

void OpenLikeItPage()
{
    std::string address =
        LFormat("https://%s/software/likeit.html?software=Orvelle&version=%sLINUX&appname=%U&domain=tavrin&base=burn",
            LServiceHosts().webSite, kProgramVersion, "Orvelle Disc Burning");
    AppendReferrerQuery(address);
    AppendUsageQuery(address);
    LOpenURL(address);
}

// Whether it arrives or not, the person has done enough.
void SendCommentReport(const std::string& comment)
{
    constexpr size_t kLeastLength = 11;
    constexpr uint32_t kTimeLimit = 23'194;
    // Counted in bytes: a comment of 10 isn't sent, one of 11 is.
    if (comment.size() < kLeastLength)
        return;
    std::string form = LFormat("software=Orvelle&version=%s&report=COMMENT&text=COMMENT-%U&language=en&platform=Linux",
        kProgramVersion, comment);
    AppendUsageQuery(form);
    LNullTaskProgress progress;
    LHttpPostForm(progress, LFormat("https://%s/cgi-bin/report.exe", LServiceHosts().reportServer), form, kTimeLimit);
}

} // namespace

void ScheduleSurvey(LDateTime now)
{
    constexpr LDateTime kDay = 86'400;
    // The seconds of the clock serve as the draw: one in two during the first 21 days after the
    // build, one in ten later.
    const LDateTime period = now < LGetBuildDate() + 21 * kDay ? 2 : 10; // one in so many people
    if (!MayRunSurvey() || now % period != 0)
        return;
    // Divides those drawn into halves. With a period of 10, 1700000010 gives the odd 170000001 and
    // a launch in two days, while 1700000020 gives the even 170000002 and the flag for the next
    // close.
    if (now / period % 2 != 0)
        ScheduleLaunch({}, kSchedule, LGetProgramPath(), kArgument, now + 2 * kDay);
    else
        PutOffSurvey();
}

bool RunSurveyWizard(SurveyTime time)
{
    // Removed before the test, so the launch doesn't stay registered when the survey may no longer
    // run.
    RemoveScheduledLaunch(kSchedule);
    if (!MayRunSurvey())
        return false;
    LSurveyRatingPage rating(time);
    LSurveyCommentPage comment;
    LWizard wizard;
    wizard.AddPage(rating, {}, "You recently downloaded the program Orvelle Disc Burning", kPageWidth, kPageHeight);
    wizard.AddPage(
        comment, {}, "Please let us know what problems you found or why you didn't like it:", kPageWidth, kPageHeight);
    wizard.DoModal(nullptr, "Rate Orvelle");
    switch (rating.answer) {
    case Answer::Later:
    case Answer::TryFirst:
        // Trying the program first isn't an answer yet, so the survey comes back at a later close,
        // as it does for Later.
        PutOffSurvey();
        break;
    case Answer::Never:
        LStopAsking();
        break;
    case Answer::Liked:
        OpenLikeItPage();
        break;
    case Answer::Disliked:
        SendCommentReport(comment.comment);
        break;
    }
    // True tells the caller to go on and run the program, as the person asked.
    return rating.answer == Answer::TryFirst;
}

void PutOffSurvey()
{
    LSettings::SetString("Software", "ShowSurvey", "1");
}

bool TakeSurveyDue()
{
    const bool is_due = LSettings::GetBool("Software", "ShowSurvey");
    // Deleted as it is read, so one flag leads to one survey. A second call in the same run
    // returns false.
    LSettings::DeleteValue("Software", "ShowSurvey");
    return is_due;
}

bool IsSurveyLaunch(const std::vector<std::string>& arguments)
{
    return std::ranges::find(arguments, kArgument) != arguments.end();
}

bool HandleSurveyLaunch()
{
    // True means that this start was for the survey alone and is over. An ordinary start gives
    // false without showing the wizard, and so does a person who wants to try the program first.
    return IsSurveyLaunch(LGetProgramArguments()) && !RunSurveyWizard(SurveyTime::AtItsOwn);
}
