#include "services/sharing.h"

#include "controls/tabbed_tool_bar.h"
#include "foundation/network/service_hosts.h"
#include "support/desktop.h"
#include "support/fake_program.h"
#include "windows/dialogs/dialog.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class ShareWindow : public LDialog {
public:
    ShareWindow()
    {
        CreateDialogWindow(600, 200, nullptr);
        InitAndShow(ShowAt::CentredOnScreen, true);
    }
    void OnInitDialog() override
    {
        tool_bar.Create(*this, {}, {});
        tool_bar.Layout(0, 600);
        AddShareItems(tool_bar);
    }
    std::vector<std::string> Items() { return desktop::spokenItems(*GetItem(9598)); }

    LTabbedToolBar tool_bar;
};

TEST(Sharing, LeadsToTheProgramsPage)
{
    EXPECT_THAT(ShareWindow().Items(), testing::IsEmpty()) << "there is no page";

    LServiceHosts().productPage = "https://example.org/burn?a=ä";
    EXPECT_THAT(ShareWindow().Items(),
        ElementsAre("Share Orvelle on LinkedIn", "Share Orvelle on Twitter", "Share Orvelle on Facebook"));
    LServiceHosts().facebookPage = "https://facebook.example.org/us";
    ShareWindow window;
    EXPECT_THAT(window.Items(), testing::SizeIs(4));

    setenv("DISPLAY", ":none", 1);
    FakeProgram browser("xdg-open");
    const std::string page = "https%3A%2F%2Fexample.org%2Fburn%3Fa%3D%C3%A4";
    const struct {
        int32_t command;
        std::string address;
    } cases[] = {
        {9310, "https://www.facebook.com/sharer/sharer.php?u=" + page},
        {9311, "https://twitter.com/?status=I%20just%20downloaded%20Orvelle%20Disc%20Burning.%20Try%20it%20here%3A%20" +
                   page},
        {9316, "https://www.linkedin.com/shareArticle?url=" + page + "&title=Tavrin+Software&mini=true"},
        {9320, "https://facebook.example.org/us"},
    };
    for (const auto& [command, address] : cases) {
        EXPECT_TRUE(HandleShareCommand(window.tool_bar, command));
        EXPECT_THAT(browser.NextArguments(), ElementsAre(address));
    }
    unsetenv("DISPLAY");
    EXPECT_FALSE(HandleShareCommand(window.tool_bar, 9303));

    HandleShareCommand(window.tool_bar, 9301);
    EXPECT_THAT(window.Items(), testing::IsEmpty());
    EXPECT_THAT(ShareWindow().Items(), testing::IsEmpty()) << "hidden pictures stay hidden";
    HandleShareCommand(window.tool_bar, 9302);
    EXPECT_THAT(ShareWindow().Items(), testing::SizeIs(4));
    LServiceHosts() = {};
}

} // namespace
