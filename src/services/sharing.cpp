/*
 * Puts share icons and a menu of the same commands on a tabbed tool bar and carries them out.
 * AddShareItems builds both from one table; the commands they send come back through
 * HandleShareCommand, which opens a page or shows and hides the icons. The addresses come from
 * LServiceHosts: without a product page nothing is added, without a Facebook page just the one
 * item is left out. The choice to hide the icons is kept in the settings and applied when the
 * items are next added.
 */
#include "services/sharing.h"

#include "controls/tabbed_tool_bar.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/texts/format.h"

#include <algorithm>
#include <iterator>
#include <ranges>

namespace {

enum : int32_t {
    kHide = 9301,
    kShow = 9302,
    kShareOnFacebook = 9310,
    kShareOnTwitter = 9311,
    kShareOnLinkedIn = 9316,
    kLikeOnFacebook = 9320,
};

// The tool bar gets this order, the menu the reverse.
constexpr LToolBarItem kItems[] = {
    {.command = kShareOnLinkedIn, .image = 334, .tip = "Share Orvelle on LinkedIn"},
    {.command = kShareOnTwitter, .image = 333, .tip = "Share Orvelle on Twitter"},
    {.command = kShareOnFacebook, .image = 331, .tip = "Share Orvelle on Facebook"},
    {.command = kLikeOnFacebook, .image = 332, .tip = "Like Tavrin Software on Facebook"},
};

bool LeadsSomewhere(const LToolBarItem& item)
{
    return item.command != kLikeOnFacebook || !LServiceHosts().facebookPage.empty();
}

// Stored as "1" or "0", which AddShareItems reads back as a bool.
void ShowIcons(LTabbedToolBar& tool_bar, bool show)
{
    show ? tool_bar.ShowHiddenOptions() : tool_bar.HideHiddenOptions();
    LSettings::SetString("Settings", "ShareIcons", show ? "1" : "0");
}

} // namespace

void AddShareItems(LTabbedToolBar& tool_bar)
{
    if (LServiceHosts().productPage.empty())
        return;
    std::vector<LToolBarItem> items;
    std::ranges::copy_if(kItems, std::back_inserter(items), LeadsSomewhere);
    LMenu menu;
    menu.Create(nullptr, "Share Options");
    for (const LToolBarItem& item : std::views::reverse(items)) { // as the pictures stand
        menu.AddItemWithImage(item.command, item.tip, {}, item.image);
        // The reversed order brings this item to the top, so the separator sets it off from the
        // three share items. When LeadsSomewhere has dropped it, its separator goes too.
        if (item.command == kLikeOnFacebook)
            menu.AddSeparator();
    }
    menu.AddSeparator();
    menu.AddItem(kHide, "Hide share icons");
    menu.AddItem(kShow, "Show share icons");
    // The loop above reads the items, so they can be moved away only now.
    tool_bar.SetExtraItems(std::move(items), std::move(menu));
    if (!LSettings::GetBool("Settings", "ShareIcons", true))
        tool_bar.HideHiddenOptions();
}

// The product page isn't tested here: without one AddShareItems has put up nothing that sends
// these commands.
bool HandleShareCommand(LTabbedToolBar& tool_bar, int32_t command)
{
    const std::string& page = LServiceHosts().productPage;
    switch (command) {
    case kHide:
    case kShow:
        ShowIcons(tool_bar, command == kShow);
        return true;
    case kShareOnFacebook:
        LOpenURL(LFormat("https://www.facebook.com/sharer/sharer.php?u=%U", page));
        return true;
    case kShareOnTwitter:
        LOpenURL(
            LFormat("https://twitter.com/?status=%U%U", "I just downloaded Orvelle Disc Burning. Try it here: ", page));
        return true;
    case kShareOnLinkedIn:
        LOpenURL(LFormat("https://www.linkedin.com/shareArticle?url=%U&title=Tavrin+Software&mini=true", page));
        return true;
    case kLikeOnFacebook:
        LOpenURL(LServiceHosts().facebookPage);
        return true;
    default:
        return false;
    }
}
