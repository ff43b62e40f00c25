#pragma once

#include "controls/wizard.h"
#include "windows/language_offer.h"

// Offers the program's installer in the language of the desktop, on a page of the wizard of the first start. Add the
// page only when there is an offer. Taking it finishes the wizard.
class LLanguageOfferPage : public LWizardPage {
public:
    static constexpr int32_t kAccept = 7611; // its button

    LLanguageOfferPage() : m_offer(LFindLanguageOffer(LGetDesktopLanguage())) {}

    bool HasOffer() const { return m_offer; }
    const LLanguageOffer* Offer() const { return m_offer; }
    const LLanguageOffer* Accepted() const { return m_accepted ? m_offer : nullptr; }

    void OnInitDialog() override;
    void OnSetActive() override { m_accepted = false; }
    void OnCommand(int32_t command, int32_t extra) override;

private:
    const LLanguageOffer* const m_offer;
    bool m_accepted = false;
};
