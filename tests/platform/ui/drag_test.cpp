#include "platform/ui/drag.h"

#include "platform/ui/application.h"
#include "platform/ui/window.h"
#include "support/desktop.h"

#include <gmock/gmock.h>

namespace {

using namespace platform;
using testing::ElementsAre;

class Target : public View {
public:
    using View::View;
    bool accepts = true;
    std::vector<std::string> heard;
    std::vector<std::string> files;

    bool dragEntered(const Drag&) override
    {
        heard.push_back("entered");
        return accepts;
    }
    void dragMoved(const Drag&) override { heard.push_back("moved"); }
    void dragExited() override { heard.push_back("exited"); }
    bool dropped(const Drag& drag) override
    {
        heard.push_back("dropped");
        files = drag.files;
        EXPECT_EQ(drag.source, nullptr);
        return true;
    }
};

TEST(Drag, GoesToTheDeepestViewThatTakesIt)
{
    Application::shared();
    const auto window = std::make_shared<Window>(Rect{100, 100, 200, 100}, kTitled);
    const auto outer = std::make_shared<Target>();
    const auto inner = std::make_shared<Target>(Rect{0, 0, 50, 50});
    window->setContentView(outer);
    outer->addSubview(inner);
    window->makeKeyAndOrderFront();

    const std::vector<std::string> files = {"/tmp/one", "/tmp/a name with % and \xC3\xA4"};
    EXPECT_TRUE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_EQ(inner->files, files);
    EXPECT_EQ(inner->heard.front(), "entered");
    EXPECT_EQ(inner->heard.back(), "dropped");
    EXPECT_THAT(outer->heard, ElementsAre());

    inner->accepts = false;
    EXPECT_TRUE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_EQ(outer->heard.back(), "dropped");

    outer->accepts = false;
    outer->heard.clear();
    EXPECT_FALSE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_THAT(outer->heard, testing::Not(testing::Contains("dropped")));
}

} // namespace
