/*
 * Runs a modal dialog that leads through a list of pages, each an embedded window between a shared
 * header and one row of buttons. OnInitDialog builds the controls, makes the window large enough
 * for every page and shows the first enabled one; Next and Back then move with ShowPage. m_current
 * is the index of the page in view, or -1 for none, and FindPage does the stepping, so disabled
 * pages are skipped both ways. Page callbacks can end the wizard, so a LWindowGuard is tested
 * after them before work goes on.
 */
#include "controls/wizard.h"

#include "controls/bar_colors.h"
#include "painting/gui_font.h"
#include "painting/paint_context.h"
#include "platform/ui/scroll_view.h"
#include "windows/paint_control.h"
#include "windows/window_guard.h"

#include <algorithm>
#include <utility>

using platform::AccessibleContent;

namespace {

// Finish and Cancel use kCommandOK and kCommandCancel instead, which OnCommand leaves to LDialog.
constexpr int32_t kHeader = 9700;
constexpr int32_t kBack = 9701;
constexpr int32_t kNext = 9702;

} // namespace

// The band above the page, with its title and what to do there.
class LWizardHeader : public LPaintControl {
public:
    void SetTexts(const std::string& title, const std::string& subtitle)
    {
        m_title = title;
        m_subtitle = subtitle;
        Invalidate();
    }

    // Takes the texts as arguments, so OnInitDialog can measure the header of every page before
    // one is shown. If the margin is 13 pixels and the gap 5, a title 20 high and a subtitle 16
    // high need 26 + 20 + 5 + 16 = 67. The gap counts only when both texts are there.
    int32_t HeightFor(const std::string& title, const std::string& subtitle, int32_t width) const
    {
        if (title.empty() && subtitle.empty())
            return 0;
        const int32_t gap = title.empty() || subtitle.empty() ? 0 : DialogUnitsY(0.3f);
        return 2 * DialogUnitsY(0.8f) + TextHeight(title, TitleFont(), width) + gap +
               TextHeight(subtitle, SubtitleFont(), width);
    }

    void Paint(LPaintContext& context) override
    {
        const LBarColors colors;
        const LPixelSize size = Size();
        const int32_t line = Points(1);
        const int32_t margin = DialogUnitsX(2);
        const int32_t width = size.width - 2 * margin;
        context.FillRect(colors.raised, 0, 0, float(size.width), float(size.height));
        context.FillRect(colors.line, 0, float(size.height - line), float(size.width), float(line));

        int32_t y = DialogUnitsY(0.8f);
        const auto draw = [&](const std::string& text, const LGuiFont& font) {
            // Gets the full width, since TextHeight takes off both margins itself; passing the
            // narrowed width would subtract them twice.
            const int32_t height = TextHeight(text, font, size.width);
            context.font = font;
            context.DrawText(text, float(margin), float(y), float(width), float(height), {});
            // An empty text doesn't move y, so a subtitle without a title starts at the top
            // margin. From y = 13, a title 20 high and a gap of 5 put the subtitle at 38.
            y += height + (height ? DialogUnitsY(0.3f) : 0);
        };
        context.textColor = colors.text;
        draw(m_title, TitleFont());
        draw(m_subtitle, SubtitleFont());
    }

    AccessibleContent DescribeContent() const override
    {
        // The size is in pixels and the frame in points, hence the division. Both texts get the
        // frame of the whole band.
        const double scale = BackingScale();
        const platform::Rect frame{0, 0, Size().width / scale, Size().height / scale};
        AccessibleContent content{.kind = AccessibleContent::Kind::Message};
        for (const std::string& text : {m_title, m_subtitle}) {
            if (!text.empty())
                content.items.push_back({.name = text, .frame = frame});
        }
        return content;
    }

private:
    // Needs the window's scale, so the header must be attached before anything is measured or
    // painted.
    LGuiFont TitleFont() const
    {
        LGuiFont font;
        font.CreateScaled(Window()->GetScaleFactor(), {}, {.bold = true}, 1.15);
        return font;
    }

    LGuiFont SubtitleFont() const
    {
        LGuiFont font;
        font.CreateSystemFont(Window()->GetScaleFactor());
        return font;
    }

    int32_t TextHeight(const std::string& text, const LGuiFont& font, int32_t width) const
    {
        if (text.empty())
            return 0;
        const double text_width = width - 2 * DialogUnitsX(2);
        // The cast drops the fraction and the 1 makes up for it, so the text isn't cut off: 17.25
        // becomes 18, and so does 17.
        return int32_t(platform::TextLayout(text, font.Native(), {.width = text_width}).size().height + 1);
    }

    std::string m_title;
    std::string m_subtitle;
};

LWizard::LWizard() : m_header(std::make_unique<LWizardHeader>()) {}

LWizard::~LWizard()
{
    // Once this destructor has finished, a virtual call no longer reaches LWizard::OnDestroy.
    Destroy(); // while the pages can still be told
}

void LWizard::AddPage(
    LWizardPage& page, std::string_view title, std::string_view subtitle, int32_t width, int32_t height, bool enabled)
{
    m_pages.push_back({&page, std::string(title), std::string(subtitle), {width, height}, {}, enabled});
}

void LWizard::AddPageFromLayout(LWizardPage& page, const LDialogGenData& description, std::string_view title,
    std::string_view subtitle, bool enabled)
{
    // The description's width must not be 0, as that marks a page from AddPage, and the size
    // stored here is empty.
    m_pages.push_back({&page, std::string(title), std::string(subtitle), {}, description, enabled});
}

bool LWizard::DoModal(platform::View* parent, std::string_view title)
{
    // Starting at -1, the search begins with page 0. With no enabled page nothing is opened, as
    // ShowPage needs a valid index.
    if (FindPage(-1, 1) < 0)
        return false;
    m_title = title;
    // Only a starting size; OnInitDialog sets the real one.
    return DoModalSized(parent, 100, 100);
}

LPixelSize LWizard::SizeOf(const Page& page) const
{
    // A page from AddPage: 200 by 160 means 50 characters wide and 20 high.
    if (page.description.width == 0)
        return {
            LCharactersWide(*this, float(page.size.width) / 4), LCharactersHigh(*this, float(page.size.height) / 8)};
    const double scale = GetScaleFactor();
    return {int32_t(page.description.width * scale), int32_t(page.description.height * scale)};
}

void LWizard::OnInitDialog()
{
    SetTitle(m_title);
    CreatePaintControl(kHeader, {.ignoresMouse = true});
    m_header->Attach(this, kHeader);
    CreateSeparator(kButtonRowSeparator);
    CreatePushButton(kCommandCancel, m_cancel_text);
    CreatePushButton(kBack, "Back");
    CreatePushButton(kNext, "Next");
    CreatePushButton(kCommandOK, m_finish_text);
    ButtonSetCancel(kCommandCancel);

    // Every page fits into the window, which keeps its size.
    LPixelSize size;
    for (const Page& page : m_pages) {
        size.width = std::max(size.width, SizeOf(page).width);
        size.height = std::max(size.height, SizeOf(page).height);
    }
    int32_t header = 0;
    // Measured once the width is final, because the width decides how the texts wrap. The tallest
    // header sets the height for all pages.
    for (const Page& page : m_pages)
        header = std::max(header, m_header->HeightFor(page.title, page.subtitle, size.width));
    // The row's height plus the space above and below it. PlaceButtons uses the same factors, so
    // change them together.
    const int32_t buttons = LCharactersHigh(*this, 1.23f) + 2 * LCharactersHigh(*this, 0.94f);
    SetItemRect(kHeader, 0, 0, size.width, header);
    SetWindowSize(size.width, header + LCharactersHigh(*this, 0.94f) + size.height + buttons);
    // Reset before the first page is shown: a Next or Finish that the page asks for while it is
    // being shown then waits for OnWindowReady and isn't wiped out here.
    m_waiting = Waiting::No;
    m_is_on_screen = false;
    ShowPage(FindPage(-1, 1));
}

// The search leaves out from itself. With pages 0 and 2 enabled and 1 disabled, FindPage(0, 1)
// gives 2 and FindPage(0, -1) gives -1.
int LWizard::FindPage(int from, int step) const
{
    for (int i = from + step; i >= 0 && i < int(m_pages.size()); i += step) {
        if (m_pages[size_t(i)].enabled)
            return i;
    }
    return -1;
}

// Each of the page's operations may end the wizard.
void LWizard::ShowPage(int index)
{
    const LWindowGuard still_there(*this);
    // m_current changes only after OnKillActive, so the page that leaves is still the current one
    // while it is told.
    if (LWizardPage* const before = CurrentPage()) {
        before->OnKillActive();
        if (!still_there)
            return;
        before->Show(false);
    }
    m_current = index;
    const Page& page = m_pages[size_t(index)];
    const bool is_last = FindPage(index, 1) < 0;
    const bool is_first = FindPage(index, -1) < 0;
    m_header->SetTexts(page.title, page.subtitle);
    // Back is hidden only when there is a single enabled page; on the first of several it is shown
    // but disabled. Setting everything again undoes what the last page did to the buttons.
    for (const auto& [id, show] :
        {std::pair{kBack, !is_first || !is_last}, {kNext, !is_last}, {kCommandOK, is_last}, {kCommandCancel, true}})
        ShowItem(id, show);
    LSetViewEnabled(GetItem(kBack), !is_first);
    LSetViewEnabled(GetItem(kNext), true);
    LSetViewEnabled(GetItem(kCommandOK), true);
    PlaceButtons();

    // Set before the page is created, so its OnInitDialog can already reach the wizard and its
    // buttons.
    page.page->m_wizard = this;
    const LPixelSize size = SizeOf(page);
    // A page is created on its first visit and then only hidden and shown, so its controls keep
    // their contents until the wizard is destroyed.
    if (!page.page->IsAlive()) {
        if (page.description.width != 0)
            page.page->CreateFromGenData(*this, page.description);
        else
            page.page->Create(*this, size.width, size.height);
        if (!still_there)
            return;
        // With the first page, which is scrolled on a small screen.
        if (platform::View* const scrolled = GetItem(kHeader)->superview(); scrolled != ContentView())
            scrolled->addSubview(page.page->StandingView()->shared<platform::View>());
    }
    // An earlier page may have been scrolled down, so the top is brought back into view.
    platform::revealInScrollViews(*GetItem(kHeader));
    const int32_t top = GetItemRect(kHeader).bottom + LCharactersHigh(*this, 0.94f);
    page.page->SetRect(0, top, size.width, size.height);
    page.page->Show(true);
    page.page->OnSetActive();
    // OnSetActive may have closed the wizard or moved to another page, and then this one must not
    // be updated. The guard comes first, before the wizard's own state is read.
    if (still_there && CurrentPage() == page.page)
        page.page->OnUpdate();
}

void LWizard::ShowButton(int32_t id, bool show)
{
    ShowItem(id, show);
    // Showing one of the two hides the other, but hiding one doesn't bring the other back.
    if (show && (id == kNext || id == kCommandOK))
        ShowItem(id == kNext ? kCommandOK : kNext, false);
    PlaceButtons();
}

void LWizard::PlaceButtons()
{
    const LPixelSize size = GetClientSize();
    const int32_t margin = LCharactersWide(*this, 2);
    const int32_t height = LCharactersHigh(*this, 1.23f);
    const int32_t top = size.height - height - LCharactersHigh(*this, 0.94f);
    // At least 96 points wide, which is 192 pixels at a scale of 2, and wider if the text needs
    // it.
    const auto width = [this](int32_t id) { return std::max(GetButtonWidth(id), int32_t(96 * GetScaleFactor())); };
    SetItemRect(kButtonRowSeparator, margin, top - LCharactersHigh(*this, 0.94f), size.width - 2 * margin,
        LRoundPixels(2 * GetScaleFactor()));
    SetItemRect(kCommandCancel, margin, top, width(kCommandCancel), height);

    const bool has_finish = IsViewVisible(GetItem(kCommandOK));
    // Next and Finish share the right end, and Back is placed beside the visible one. In a client
    // width of 1000, with a margin of 24, buttons of 192 and a space of 15, right is 769 and Back
    // starts at 577.
    const int32_t last = has_finish ? kCommandOK : kNext;
    for (const int32_t id : {kNext, kCommandOK}) // also the one that waits for its page
        SetItemRect(id, size.width - margin - width(id), top, width(id), height);
    const int32_t right = size.width - margin - width(last) - LCharactersWide(*this, 1.25f);
    SetItemRect(kBack, right - width(kBack), top, width(kBack), height);
    ButtonSetDefault(last);
}

void LWizard::Next()
{
    // The request is only noted; OnWindowReady carries it out. A later request replaces an earlier
    // one.
    if (!m_is_on_screen) {
        m_waiting = Waiting::Next;
        return;
    }
    const LWindowGuard still_there(*this);
    CommitText();
    // The order matters: CommitText may end the wizard, so the guard is tested before CurrentPage
    // is used, and again because OnOK may end it even when it answers true.
    if (!still_there || !CurrentPage()->OnOK() || !still_there)
        return;
    const int next = FindPage(m_current, 1);
    // The page has just agreed through OnOK, so the dialog is ended directly and not with a
    // command as in Finish.
    next < 0 ? EndDialog(kCommandOK) : ShowPage(next);
}

void LWizard::Finish()
{
    if (m_is_on_screen)
        SendCommand(kCommandOK);
    else
        m_waiting = Waiting::Finish;
}

void LWizard::Back()
{
    // The page's OnOK isn't asked, so a page that isn't filled in can still be left this way.
    if (const int previous = FindPage(m_current, -1); previous >= 0)
        ShowPage(previous);
}

void LWizard::OnWindowReady()
{
    m_is_on_screen = true;
    // m_is_on_screen is already true here, or Next and Finish would only wait again. The exchange
    // clears the request before it is carried out, so it can't run twice.
    switch (std::exchange(m_waiting, Waiting::No)) {
    case Waiting::Next:
        Next();
        break;
    case Waiting::Finish:
        Finish();
        break;
    case Waiting::No:
        break;
    }
}

void LWizard::OnDestroy()
{
    m_is_on_screen = false;
    // Cleared before the pages are destroyed, so none counts as current meanwhile. Each page keeps
    // its m_wizard until its own Destroy has returned.
    m_current = -1;
    for (const Page& page : m_pages) {
        page.page->Destroy();
        page.page->m_wizard = nullptr;
    }
}

bool LWizard::OnOK()
{
    return !CurrentPage() || CurrentPage()->OnOK();
}

bool LWizard::OnCancel()
{
    return !CurrentPage() || CurrentPage()->OnCancel();
}

void LWizard::OnCommand(int32_t command, int32_t extra)
{
    if (command == kNext)
        Next();
    else if (command == kBack)
        Back();
    else
        LDialog::OnCommand(command, extra);
}

void LWizard::SetFinishText(std::string_view text)
{
    // Kept even when no window is open, as OnInitDialog creates the button with it. In an open
    // wizard the buttons are placed again, since the text affects their width.
    m_finish_text = text;
    if (!IsAlive())
        return;
    ButtonSetText(kCommandOK, text);
    PlaceButtons();
}

void LWizard::SetCancelText(std::string_view text)
{
    m_cancel_text = text;
    if (!IsAlive())
        return;
    ButtonSetText(kCommandCancel, text);
    PlaceButtons();
}

void LWizardPage::ShowNext(bool show)
{
    if (m_wizard)
        m_wizard->ShowButton(kNext, show);
}

void LWizardPage::ShowFinish(bool show)
{
    if (m_wizard)
        m_wizard->ShowButton(kCommandOK, show);
}

void LWizardPage::ShowFinishOnly()
{
    if (!m_wizard)
        return;
    m_wizard->ShowItem(kBack, false);
    m_wizard->ShowItem(kCommandCancel, false);
    // Comes last, because it hides Next and places the buttons after the other two are gone.
    m_wizard->ShowButton(kCommandOK, true);
}

void LWizardPage::ShowCancel(bool show)
{
    if (m_wizard)
        m_wizard->ShowButton(kCommandCancel, show);
}

void LWizardPage::EnableNext(bool enable)
{
    // Lasts until the next ShowPage, which enables Next again.
    if (m_wizard)
        LSetViewEnabled(m_wizard->GetItem(kNext), enable);
}

void LWizardPage::EnableFinish(bool enable)
{
    if (m_wizard)
        LSetViewEnabled(m_wizard->GetItem(kCommandOK), enable);
}

void LWizardPage::EnableBack(bool enable)
{
    if (m_wizard)
        LSetViewEnabled(m_wizard->GetItem(kBack), enable);
}
