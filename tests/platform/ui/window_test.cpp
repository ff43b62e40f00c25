#include "platform/ui/window.h"

#include "platform/graphics/canvas.h"
#include "platform/ui/application.h"
#include "support/desktop.h"

#include <gtest/gtest.h>

namespace {

using namespace platform;

class RedView : public View {
public:
    using View::View;
    void draw(Canvas& canvas, const Rect&) override
    {
        canvas.setFillColor({255, 0, 0});
        canvas.fill(bounds());
    }
};

TEST(Window, ShowsItsViews)
{
    Application::shared();
    const auto window = std::make_shared<Window>(Rect{100, 100, 200, 100}, kTitled | kClosable);
    window->setContentView(std::make_shared<View>());
    window->contentView()->addSubview(std::make_shared<RedView>(Rect{10, 10, 50, 20}));
    window->makeKeyAndOrderFront();
    EXPECT_TRUE(window->isVisible());
    EXPECT_EQ(desktop::colorAt(*window, {11, 11}), (desktop::Color{255, 0, 0}));
    EXPECT_NE(desktop::colorAt(*window, {9, 11}), (desktop::Color{255, 0, 0}));
    EXPECT_EQ(desktop::colorAt(*window, {59, 29}), (desktop::Color{255, 0, 0}));
    EXPECT_NE(desktop::colorAt(*window, {61, 29}), (desktop::Color{255, 0, 0}));
}

} // namespace
