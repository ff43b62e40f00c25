/*
 * Builds the page from the offer, a question with a command link below it, and ends the wizard
 * when the link is pressed.
 */
#include "controls/language_offer_page.h"

#include <algorithm>

static constexpr int32_t kQuestion = 7610;

void LLanguageOfferPage::OnInitDialog()
{
    if (!m_offer)
        return;
    const int32_t margin = LCharactersWide(*this, 2);
    const int32_t width = GetClientSize().width - 2 * margin;
    const int32_t line = LCharactersHigh(*this, 1.23f);
    CreateStaticText(kQuestion, m_offer->question);
    const int32_t question_height = GetItemCaptionHeight(kQuestion, width);
    SetItemRect(kQuestion, margin, line, width, question_height);
    CreateCommandLinkButton(kAccept, m_offer->button, {});
    const LPixelSize link = GetCommandLinkSize(kAccept);
    // The link starts one line below the question, whose height depends on how it wraps within
    // this width. A wide link is cut to the same width.
    SetItemRect(kAccept, margin, 2 * line + question_height, std::min(link.width, width), link.height);
}

void LLanguageOfferPage::OnCommand(int32_t command, int32_t extra)
{
    if (command != kAccept) {
        LWizardPage::OnCommand(command, extra);
        return;
    }
    // Set before Finish, so that Accepted already returns the offer while the wizard ends.
    m_accepted = true;
    Wizard()->Finish();
}
