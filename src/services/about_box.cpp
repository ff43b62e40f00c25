/*
 * Builds one dialog with tabs and switches between a small page of centred items and a larger page
 * with read-only text. OnInitDialog creates everything once, then ShowTab resizes the window,
 * shows what belongs to the chosen tab and hides the rest. A click on a tab comes back through
 * OnCommand to ShowTab. The texts are read anew each time a text tab is shown, so nothing is kept
 * between switches.
 */
#include "services/about_box.h"

#include "foundation/component_notices.h"
#include "foundation/network/service_hosts.h"
#include "foundation/program_version.h"
#include "foundation/settings/shared_settings.h"
#include "foundation/texts/format.h"
#include "painting/gui_font.h"
#include "platform/base/folders.h"
#include "windows/content_view.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <string>

namespace {

enum : int32_t {
    kIcon = 101,
    kName = 102,
    kVersion = 103,
    kDistributor = 104,
    kWebPage = 107,
    kTabs = 108,
    kText = 110,
};
constexpr int32_t kAboutItems[] = {kIcon, kName, kVersion, kDistributor, kWebPage};

// In characters.
constexpr float kWidth = 42.5f, kHeight = 15;
constexpr float kTextWidth = 62.5f, kTextHeight = 35.3f;
constexpr float kMargin = 1.25f, kGap = 0.59f, kTabHeight = 1.2f;

// Its lines are broken for a terminal; here each paragraph takes the width that there is.
std::string ReadLicence()
{
    // The width at which the file's lines are taken to be broken. A line carries on the one before
    // when its first word would not have fitted there: after 70 characters a word of 3 makes 70 +
    // 1 + 3 = 74, so the two are joined. After 40 characters it makes 44, so the break was meant
    // and stays.
    constexpr size_t kTerminalWidth = 72;
    std::ifstream file(platform::resourceFolder() + "/LICENSE");
    std::string text;
    size_t length_before = 0;
    for (std::string line; std::getline(file, line);) {
        // In an empty line both searches find nothing, so word is the line's size and word_length
        // is 0. Such a line is never joined and keeps paragraphs apart.
        const size_t word = std::min(line.find_first_not_of(' '), line.size());
        const size_t word_length = std::min(line.find(' ', word), line.size()) - word;
        const bool is_text = word_length > 0 && (word == 0 || word == 4); // else a title or a notice
        if (is_text && length_before + 1 + word_length > kTerminalWidth)
            text += " " + line.substr(word);
        else
            text += (text.empty() ? "" : "\n") + line;
        // The length in the file, not that of the paragraph put together so far, because the test
        // asks where the file was broken.
        length_before = line.size();
    }
    return text;
}

bool HasCredits()
{
    std::string licences, credits;
    LGetComponentNotices(licences, credits);
    return !credits.empty();
}

// Stays empty when there is no address, which tells CreateAboutItems to make no link. One without
// "://" gets a scheme in front.
std::string DistributorAddress()
{
    const std::string address = LSharedSettings::GetString("Distributor", "URL", LServiceHosts().productPage);
    return address.empty() || address.find("://") != std::string::npos ? address : "http://" + address;
}

} // namespace

void LAboutBox::Open(platform::View* parent)
{
    DoModalSizedInDialogUnits(parent, kWidth, kHeight);
}

void LAboutBox::OnInitDialog()
{
    SetTitle("About Orvelle");
    CreateTabView(kTabs);
    TabInsertTabs(kTabs, std::to_array<const char*>({"About", "License Terms", "Credits"}));
    // The credits are the last tab, so without them the other two keep their numbers. OnCommand
    // relies on this when it turns the tab's number into a Tab.
    if (!HasCredits())
        TabRemove(kTabs, kCreditsTab);
    TabSetCommand(kTabs, kTabs);
    CreateAboutItems();
    CreateEditView(kText, {.readOnly = true});
    // Comes after all items exist, because it places and shows them, and before centring, because
    // it sets the window's size.
    ShowTab(kAboutTab);
    CenterOnParent();
}

// Stacks the items downwards from below the tabs, with y as the next free place, and at the end
// moves them all to the middle of the height that is left.
void LAboutBox::CreateAboutItems()
{
    const int32_t width = GetClientSize().width;
    const int32_t gap = LCharactersHigh(*this, kGap);
    const int32_t icon_size = int32_t(64 * GetScaleFactor());
    int32_t y = LCharactersHigh(*this, kTabHeight) + 2 * gap;
    CreateResourceImageAt(kIcon, 300, (width - icon_size) / 2, y, icon_size, icon_size);
    y += icon_size + gap;

    const auto place_text = [&](int32_t id, const std::string& text, const LGuiFont& font) {
        CreateStaticText(id, text, {.align = LStaticTextFormat::Align::Centre});
        // The font has to be set before the height is asked for, since the height depends on it.
        SetItemFont(GetItem(id), font);
        const int32_t height = GetItemCaptionHeight(id, width);
        SetItemRect(id, 0, y, width, height);
        y += height;
    };
    const LGuiFont small = CreateScaledFont({}, 0.8);
    place_text(kName, "Orvelle Disc Burning", CreateScaledFont({.bold = true}, 1.25));
    y += gap;
    place_text(kVersion, LFormat("Version %s", kProgramVersion), small);
    place_text(kDistributor,
        LFormat("Distributed by %s", LSharedSettings::GetString("Distributor", "Name", "Tavrin Software")), small);
    y += gap;

    if (const std::string address = DistributorAddress(); !address.empty()) {
        constexpr const char* kTitle = "Orvelle Web Page";
        const int32_t text_width = MeasureText(kTitle);
        CreateHyperLinkAt(kWebPage, kTitle, address, (width - text_width) / 2, y, text_width);
        y += GetItemRect(kWebPage).Height();
    }
    // With a height of 400, a gap of 10 and y at 300, 80 are left and each item moves down by 40.
    const int32_t room_below = GetClientSize().height - 2 * gap - y;
    for (int32_t id : kAboutItems)
        MoveItemBy(id, 0, room_below / 2);
}

void LAboutBox::OnCommand(int32_t command, int32_t extra)
{
    if (command == kTabs)
        ShowTab(Tab(TabGetCurrent(kTabs)));
    else
        LToolWindow::OnCommand(command, extra);
}

void LAboutBox::ShowTab(Tab tab)
{
    const int32_t margin = LCharactersWide(*this, kMargin), gap = LCharactersHigh(*this, kGap);
    const LPixelSize size = tab == kAboutTab
                                ? LPixelSize{LCharactersWide(*this, kWidth), LCharactersHigh(*this, kHeight)}
                                : LPixelSize{LCharactersWide(*this, kTextWidth), LCharactersHigh(*this, kTextHeight)};
    SetWindowSize(size.width, size.height);
    const LRectangle frame = GetWindowRect();
    SetWindowRect(frame.left, frame.top, frame.Width(), frame.Height(), true);
    SetItemRect(kTabs, margin, gap, size.width - 2 * margin, size.height - 2 * gap);
    ShowAboutItems(tab == kAboutTab);
    ShowItem(kText, tab != kAboutTab);
    if (tab == kAboutTab)
        return;

    // The same top as in CreateAboutItems, so that both kinds of page begin equally far below the
    // tabs.
    const int32_t top = LCharactersHigh(*this, kTabHeight) + 2 * gap;
    SetItemRect(kText, 2 * margin, top, size.width - 4 * margin, size.height - top - 2 * gap);
    // The program's own licence goes in before the call, so that the tab shows it together with
    // the notices of the libraries.
    std::string licences = tab == kLicenceTab ? ReadLicence() : "", credits;
    LGetComponentNotices(licences, credits);
    SetItemText(kText, tab == kLicenceTab ? licences : credits);
}

void LAboutBox::ShowAboutItems(bool show)
{
    for (int32_t id : kAboutItems)
        ShowItem(id, show);
}
