/*
 * Drops files and text on windows and checks which view gets them. A drag is offered to the view
 * under the pointer, and when that one refuses, to the views around it. Target notes each call and
 * answers as its switch says. The tests turn these switches between drops, so their steps build on
 * each other.
 */
#include "platform/ui/drag.h"

#include "platform/ui/application.h"
#include "platform/ui/text_field.h"
#include "platform/ui/text_view.h"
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

    // The answer decides whether this view takes the drag. After a refusal it goes on to the view
    // around this one.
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
        // A drop that comes from outside the program has no source view.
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

    // The second name has spaces, a percent sign and a letter outside ASCII, which would arrive
    // changed if names were escaped or decoded wrongly on the way.
    const std::vector<std::string> files = {"/tmp/one", "/tmp/a name with % and \xC3\xA4"};
    EXPECT_TRUE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_EQ(inner->files, files);
    EXPECT_EQ(inner->heard.front(), "entered");
    EXPECT_EQ(inner->heard.back(), "dropped");
    // As long as the inner view accepts, the outer one does not even hear that a drag has entered.
    EXPECT_THAT(outer->heard, ElementsAre());

    inner->accepts = false;
    EXPECT_TRUE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_EQ(outer->heard.back(), "dropped");

    outer->accepts = false;
    // Needed because the drop before this left a "dropped" in the list, which the last check would
    // find.
    outer->heard.clear();
    EXPECT_FALSE(desktop::dropFiles(*window, {10, 10}, files));
    EXPECT_THAT(outer->heard, testing::Not(testing::Contains("dropped")));
}

TEST(Drag, ATextIsDroppedIntoTheTextUnderThePointer)
{
    Application::shared();
    const auto window = std::make_shared<Window>(Rect{100, 100, 200, 100}, kTitled);
    const auto behind = std::make_shared<Target>();
    const auto field = std::make_shared<TextField>(Rect{0, 0, 200, 20});
    const auto fixed = std::make_shared<TextField>(Rect{0, 20, 200, 20});
    const auto text = std::make_shared<TextView>(Rect{0, 40, 200, 60}, TextView::Options{});
    fixed->setReadOnly(true);
    // Refuses at first, so that the drops are left to the texts in front of it. Once it accepts,
    // further down, it gets them before the text does.
    behind->accepts = false;
    window->setContentView(behind);
    for (const std::shared_ptr<View>& view :
        {std::shared_ptr<View>(field), std::shared_ptr<View>(fixed), std::shared_ptr<View>(text)})
        behind->addSubview(view);
    window->makeKeyAndOrderFront();

    // The three texts lie below one another: y 10 hits the field, 30 the read-only one and 50 the
    // text view.
    const auto drop = [&](double y) { return desktop::dropData(*window, {10, y}, "text/plain", "Holiday"); };
    EXPECT_TRUE(drop(10));
    EXPECT_EQ(field->text(), "Holiday");
    EXPECT_TRUE(field->isEditing()); // so that the end of editing is told
    EXPECT_FALSE(drop(30));
    EXPECT_EQ(fixed->text(), "");
    EXPECT_TRUE(drop(50));
    EXPECT_EQ(text->text(), "Holiday");
    EXPECT_EQ(window->firstResponder(), text.get());

    // A window that waits for a dialog takes nothing.
    const auto dialog = std::make_shared<Window>(Rect{400, 100, 100, 100}, kTitled);
    // Has to be ended by endModal() before the next drop, as the window refuses every drop for as
    // long as the session runs.
    const auto session = Application::shared().beginModal(*dialog);
    EXPECT_FALSE(drop(10));
    Application::shared().endModal(session);

    behind->accepts = true; // and comes before the text
    EXPECT_TRUE(drop(10));
    // Still there once, not twice: the drop was taken, but by the view behind.
    EXPECT_EQ(field->text(), "Holiday");
}

} // namespace
