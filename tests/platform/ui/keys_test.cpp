/*
 * Sends made-up key presses to a window that holds a recording view and a text field, and checks
 * who gets them and in which order. The fixture gives the view the focus, so a test about the
 * field moves the focus there first. The recorders and the menu handler write to one shared log,
 * so a list of entries proves both the receivers and their order. The field writes nothing there;
 * its tests read its text or ask whether it is editing.
 */
#include "platform/ui/keyboard.h"
#include "platform/ui/text_field.h"
#include "recorder.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace platform;
using testing::ElementsAre;

class Keys : public testing::Test {
protected:
    Keys()
    {
        Application::shared();
        content = std::make_shared<Recorder>("content", log);
        view = std::make_shared<Recorder>("view", log, Rect{0, 50, 50, 50});
        field = std::make_shared<TextField>(Rect{0, 0, 100, 21});
        view->takesKeys = true;
        content->addSubview(view);
        content->addSubview(field);
        window = openWindow(content);
        window->makeFirstResponder(view.get());
        // The answer is read from menu_takes at each key, so a test can change it between two
        // presses.
        Application::shared().setMenuKeyHandler([this](const Event& event) {
            log.push_back("menu " + std::to_string(event.keyCode));
            return menu_takes;
        });
    }

    ~Keys()
    {
        // The application outlives the fixture and the handler holds a pointer to it, so a handler
        // left behind would write to a log that is gone.
        Application::shared().setMenuKeyHandler(nullptr);
        window->close();
    }

    Recorder::Log log;
    bool menu_takes = true;
    std::shared_ptr<Recorder> content, view;
    std::shared_ptr<TextField> field;
    std::shared_ptr<Window> window;
};

constexpr uint16_t kS = 1;

TEST_F(Keys, GoToTheFirstResponderAndUp)
{
    // The view logs the key and declines it, which sends it up to content.
    view->handles = false;
    desktop::pressKey(*window, kS);
    EXPECT_THAT(log, ElementsAre("view key 1", "content key 1"));
}

TEST_F(Keys, ShortcutsAskTheViewsThenTheMenuThenTheFirstResponder)
{
    desktop::pressKey(*window, kS, kCtrl);
    EXPECT_THAT(log, ElementsAre("menu 1"));
    log.clear();
    // Now the menu is asked and declines, so the same press goes on to the first responder as a
    // plain key.
    menu_takes = false;
    desktop::pressKey(*window, kS, kCtrl);
    EXPECT_THAT(log, ElementsAre("menu 1", "view key 1"));
    log.clear();
    // A view that takes the shortcut ends the search before the menu, hence no "menu" entry. F1
    // goes the same way with no modifier held.
    view->takesShortcuts = true;
    desktop::pressKey(*window, kS, kCtrl);
    desktop::pressKey(*window, 122); // F1
    EXPECT_THAT(log, ElementsAre("view shortcut 1", "view shortcut 122"));
}

TEST_F(Keys, ThatEditStayWithTheTextThatHasTheFocus)
{
    // content would log a shortcut that is offered to it, so the empty log further down shows that
    // the field keeps its editing keys to itself.
    content->takesShortcuts = true;
    window->makeFirstResponder(field.get());
    desktop::type(*window, "Abc");
    desktop::pressKey(*window, 0, kCtrl); // select all
    desktop::pressKey(*window, 7, kCtrl); // cut
    EXPECT_EQ(field->text(), "");
    desktop::pressKey(*window, 9, kCtrl); // paste
    // Two pastes give "AbcAbc" and one undo leaves "Abc", so each paste is an undo step of its
    // own.
    desktop::pressKey(*window, 9, kCtrl);
    EXPECT_EQ(field->text(), "AbcAbc");
    desktop::pressKey(*window, 6, kCtrl); // undo
    EXPECT_EQ(field->text(), "Abc");
    desktop::pressKey(*window, kKeyDelete);
    EXPECT_EQ(field->text(), "Ab");
    desktop::pressKey(*window, kKeyHome);
    desktop::pressKey(*window, kKeyForwardDelete);
    EXPECT_EQ(field->text(), "b");
    // The cursor stands before "b": Ctrl with Right takes it behind the word, and Ctrl with Delete
    // removes the word to its left.
    desktop::pressKey(*window, kKeyRight, kCtrl);
    desktop::pressKey(*window, kKeyDelete, kCtrl);
    EXPECT_EQ(field->text(), "");
    EXPECT_TRUE(log.empty()) << testing::PrintToString(log);

    desktop::pressKey(*window, kS, kCtrl);
    EXPECT_THAT(log, ElementsAre("content shortcut 1"));
}

TEST_F(Keys, ThatNobodyWantsCancelOrMoveOn)
{
    // Both must decline. The key then climbs the whole chain first, and only after that does the
    // cancel climb it again.
    view->handles = content->handles = false;
    desktop::pressKey(*window, kKeyEscape);
    EXPECT_THAT(log, ElementsAre("view key 53", "content key 53", "view cancel", "content cancel"));
    desktop::pressKey(*window, kKeyTab);
    EXPECT_TRUE(field->isEditing());
    // The view and the field are the only stops, so a second Tab wraps round to the view, and
    // Shift with Tab leads from there to the field as well.
    desktop::pressKey(*window, kKeyTab);
    EXPECT_EQ(window->firstResponder(), view.get());
    desktop::pressKey(*window, kKeyTab, kShift);
    EXPECT_TRUE(field->isEditing());
}

TEST_F(Keys, ReplaceAWordThatWasDoubleClicked)
{
    field->setText("one two");
    // The double click moves the focus from the view to the field and selects "one" without the
    // space after it, so the result is "1 two".
    desktop::doubleClick(*window, {10, 10});
    desktop::type(*window, "1");
    EXPECT_EQ(field->text(), "1 two");
}

TEST_F(Keys, EscapeLeavesATextFieldToTheWindow)
{
    // view is a sibling of the field and not on its way up, so it has no entry here.
    content->handles = false;
    window->makeFirstResponder(field.get());
    desktop::pressKey(*window, kKeyEscape);
    EXPECT_THAT(log, ElementsAre("content key 53", "content cancel"));
}

TEST_F(Keys, ThatAnInputMethodGivesBackGoThroughTheWindow)
{
    window->makeFirstResponder(field.get());
    desktop::type(*window, "Ab");
    desktop::giveBackKey(kKeyDelete);
    EXPECT_EQ(field->text(), "A");
    EXPECT_THAT(log, ElementsAre());
    // Delete was used up by the field and left no entry; Return is passed on and reaches content.
    desktop::giveBackKey(kKeyReturn);
    EXPECT_THAT(log, ElementsAre("content key 36"));
}

TEST_F(Keys, LeaveTheKeyboardToTheWindowThatTheyHaveOpened)
{
    desktop::holdKey(*window, kS);
    const auto opened = openWindow();
    // The release belongs to the window where the key went down. It must not take the keyboard
    // back from the opened window; the next press does.
    desktop::letGoOfKey(*window, kS);
    EXPECT_TRUE(opened->isKey());
    desktop::pressKey(*window, kS);
    EXPECT_TRUE(window->isKey());
    opened->close();
}

TEST_F(Keys, TellModifiersAlone)
{
    class Flags : public View {
    public:
        std::vector<uint32_t> seen;
        bool acceptsFirstResponder() const override { return true; }
        bool flagsChanged(const Event& event) override
        {
            seen.push_back(event.modifiers);
            return true;
        }
    };
    const auto flags = std::make_shared<Flags>();
    content->addSubview(flags);
    window->makeFirstResponder(flags.get());
    desktop::holdKey(*window, 55);
    desktop::letGoOfKey(*window, 55);
    // The modifiers are those after the change: kCtrl once the key is down, 0 once it is up again.
    EXPECT_THAT(flags->seen, ElementsAre(uint32_t(kCtrl), 0u));
}

} // namespace
