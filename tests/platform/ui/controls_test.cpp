/*
 * Drives the controls with simulated pointer and key input in an open window and compares their
 * values and the callbacks they make. The fixture opens a window for each test, and add() puts a
 * control into whatever content view that window has at the time. Small subclasses override the
 * hooks and write each call into a log, so a test can check the order of the calls and also that
 * changes made by the program stay silent. Logs only grow, so tests clear them between steps.
 */
#include "platform/ui/button.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/combo_box.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/label.h"
#include "platform/ui/pull_down.h"
#include "platform/ui/slider.h"
#include "platform/ui/stepper.h"
#include "platform/ui/tab_view.h"
#include "platform/ui/text_view.h"
#include "recorder.h"
#include "support/desktop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using namespace platform;
using testing::ElementsAre;

class Controls : public testing::Test {
protected:
    Controls() { window = openWindow(); }
    ~Controls() { window->close(); }

    // Keeps the concrete type, so that a test can make a control, add it and go on using its own
    // methods.
    template<class T>
    std::shared_ptr<T> add(std::shared_ptr<T> view)
    {
        window->contentView()->addSubview(view);
        return view;
    }

    // Declared before the window, so it is destroyed after it: a LoggedButton that the window
    // still holds keeps a reference to this log.
    Recorder::Log log;
    std::shared_ptr<Window> window;
};

// The log is held by reference, must outlive the button and may be shared by several of them.
class LoggedButton : public Button {
public:
    LoggedButton(Recorder::Log& log, const Rect& frame, ButtonKind kind = ButtonKind::Push)
        : Button(frame, kind), m_log(log)
    {
    }
    void didPress() override { m_log.push_back("press"); }
    void didRelease() override { m_log.push_back("release"); }
    // Asks for the state during the call, which shows that a check box has already switched when
    // it tells of the click. Push buttons stay off and log a plain "click".
    void didClick() override { m_log.push_back(isOn() ? "click on" : "click"); }

private:
    Recorder::Log& m_log;
};

TEST_F(Controls, ButtonsTellPressesAndClicks)
{
    const auto button = add(std::make_shared<LoggedButton>(log, Rect{10, 10, 100, 25}));
    for (const ButtonKind kind : {ButtonKind::Push, ButtonKind::Flat, ButtonKind::Help}) {
        button->setKind(kind);
        log.clear();
        desktop::click(*button);
        EXPECT_THAT(log, ElementsAre("press", "release", "click"));
        log.clear();
        // The press at 20, 20 lies within the button, which reaches from 10, 10 to 110, 35. The
        // release at 200, 150 lies outside, so the button hears that it was let go but counts no
        // click.
        desktop::press(*window, {20, 20});
        desktop::release(*window, {200, 150});
        EXPECT_THAT(log, ElementsAre("press", "release")) << "let go elsewhere";
    }
    log.clear();
    button->setEnabled(false);
    desktop::click(*button);
    EXPECT_TRUE(log.empty());
}

TEST_F(Controls, ButtonsAnswerTheirKeys)
{
    const auto ok = add(std::make_shared<LoggedButton>(log, Rect{10, 10, 100, 25}));
    ok->setKey(kKeyReturn);
    // The button does not have the keyboard yet, so Return can reach it only through the key it
    // was given. Space further down works the other way round: it needs the button to be first
    // responder.
    desktop::pressKey(*window, kKeyReturn);
    EXPECT_THAT(log, ElementsAre("press", "release", "click"));
    log.clear();
    desktop::pressKey(*window, kKeyEscape);
    EXPECT_TRUE(log.empty());
    window->makeFirstResponder(ok.get());
    desktop::pressKey(*window, kKeySpace);
    EXPECT_THAT(log, ElementsAre("press", "release", "click"));

    // A check box leaves Return to the default button, also where Tab led to it.
    log.clear();
    // A plain Button that logs nothing, so the three entries at the end can only come from ok.
    const auto check = add(std::make_shared<Button>(Rect{10, 40, 100, 25}, ButtonKind::CheckBox));
    desktop::pressKey(*window, kKeyTab);
    ASSERT_EQ(window->firstResponder(), check.get());
    desktop::pressKey(*window, kKeyReturn);
    EXPECT_FALSE(check->isOn());
    EXPECT_THAT(log, ElementsAre("press", "release", "click"));
}

TEST_F(Controls, ReturnInATextFieldReachesTheDefaultButton)
{
    const auto field = add(std::make_shared<TextField>(Rect{10, 50, 100, 21}));
    const auto ok = add(std::make_shared<LoggedButton>(log, Rect{10, 10, 100, 25}));
    ok->setKey(kKeyReturn);
    window->makeFirstResponder(field.get());
    // Typing first makes sure that the field is being edited when Return arrives. The key has to
    // end up at the button although the field's editor has the keyboard.
    desktop::type(*window, "x");
    desktop::pressKey(*window, kKeyReturn);
    EXPECT_THAT(log, ElementsAre("press", "release", "click"));
}

TEST_F(Controls, CheckBoxesAndRadioButtonsKeepTheirState)
{
    const auto check = add(std::make_shared<LoggedButton>(log, Rect{10, 10, 100, 20}, ButtonKind::CheckBox));
    desktop::click(*window, {20, 20});
    EXPECT_TRUE(check->isOn());
    // Contains is enough here, as the press and the release are in the same log.
    EXPECT_THAT(log, testing::Contains("click on"));
    desktop::click(*window, {20, 20});
    EXPECT_FALSE(check->isOn());

    // Nothing joins the two radio buttons explicitly. They lie in the same content view, and a
    // click on the second at y 70 switches the first one off.
    const auto first = add(std::make_shared<Button>(Rect{10, 40, 100, 20}, ButtonKind::Radio));
    const auto second = add(std::make_shared<Button>(Rect{10, 60, 100, 20}, ButtonKind::Radio));
    first->setOn(true);
    desktop::click(*window, {20, 70});
    EXPECT_FALSE(first->isOn());
    EXPECT_TRUE(second->isOn());
    desktop::click(*window, {20, 70});
    EXPECT_TRUE(second->isOn()) << "a second click leaves it on";

    // The keyboard goes on from what was clicked: out of the group, and back to the one that is on.
    EXPECT_EQ(window->firstResponder(), second.get());
    desktop::pressKey(*window, kKeyTab);
    EXPECT_EQ(window->firstResponder(), check.get());
    desktop::pressKey(*window, kKeyTab);
    EXPECT_EQ(window->firstResponder(), second.get());
    desktop::pressKey(*window, kKeyUp);
    EXPECT_TRUE(first->isOn());
    // The arrow key has just turned first on, and now the program turns second on. Shift+Tab must
    // still leave the group in one step and reach check, not stop at the other radio button.
    second->setOn(true); // by the program
    desktop::pressKey(*window, kKeyTab, kShift);
    EXPECT_EQ(window->firstResponder(), check.get());

    first->setOn(true);
    // Tab normally enters a group at the button that is on. With that one disabled it has to take
    // another, or the keyboard could not get into the group at all.
    first->setEnabled(false);
    window->makeFirstResponder(check.get());
    desktop::pressKey(*window, kKeyTab);
    EXPECT_EQ(window->firstResponder(), second.get()) << "the one that is on can't be used";
}

TEST_F(Controls, LinksClickAndLabelsLetClicksThrough)
{
    class LoggedLink : public Link {
    public:
        int clicks = 0;
        void didClick() override { ++clicks; }
    };
    const auto behind = std::make_shared<Recorder>("behind", log);
    // Must come before the calls of add(), which put the label and the link into the content view
    // of that moment. Both then lie in front of the recorder and decide whether it sees the click.
    window->setContentView(behind);
    const auto label = add(std::make_shared<Label>(Rect{10, 10, 50, 20}));
    label->setText("Name:");
    const auto link = add(std::make_shared<LoggedLink>());
    link->setFrame({10, 40, 50, 20});
    desktop::click(*label);
    EXPECT_THAT(log, testing::Contains("behind down 1"));
    log.clear();
    desktop::click(*link);
    EXPECT_EQ(link->clicks, 1);
    // The recorder lies behind the link too, so a missing "down" shows that the link kept the
    // click for itself.
    EXPECT_THAT(log, testing::Not(testing::Contains(testing::HasSubstr("down"))));
    link->setEnabled(false);
    desktop::click(*link);
    EXPECT_EQ(link->clicks, 1);
}

// The slider covers x 10 to 210. A press at 208 gives the largest value, 7, and moving to 11 gives
// 0. The log "[..]" holds the start, these two changes and the end: the release at the same place
// adds no third dot, and setValue() before it added none.
TEST_F(Controls, SlidersFollowThePointer)
{
    class LoggedSlider : public Slider {
    public:
        std::string log;
        void didBeginTracking() override { log += "["; }
        void didChangeValue() override { log += "."; }
        void didEndTracking() override { log += "]"; }
    };
    const auto slider = add(std::make_shared<LoggedSlider>());
    slider->setFrame({10, 10, 200, 20});
    slider->setRange(0, 7);
    slider->setValue(2);
    EXPECT_EQ(slider->value(), 2) << "what was set is kept exactly";
    EXPECT_EQ(slider->log, "");
    desktop::press(*window, {208, 29}); // at the very edge
    EXPECT_EQ(slider->value(), 7);
    desktop::moveTo(*window, {11, 20});
    desktop::release(*window, {11, 20});
    EXPECT_EQ(slider->value(), 0);
    EXPECT_EQ(slider->log, "[..]");

    // Higher than wide, the slider stands upright. It is still at 0 from the drag, so the 7 comes
    // from the click at y 12, close to its upper edge at 10.
    slider->setFrame({10, 10, 20, 150});
    desktop::click(*window, {20, 12});
    EXPECT_EQ(slider->value(), 7) << "the largest value is at the top";
}

TEST_F(Controls, PullDownsTellWhatIsChosen)
{
    class LoggedPullDown : public PullDown {
    public:
        Recorder::Log log;
        void willOpen() override { log.push_back("open"); }
        void didClose() override { log.push_back("closed"); }
        void didSelect() override { log.push_back(itemTitle(selectedIndex())); }
    };
    const auto list = add(std::make_shared<LoggedPullDown>());
    list->setFrame({10, 10, 100, 25});
    list->addItem("A");
    EXPECT_EQ(list->addItem("B"), 1);
    // Choosing by program calls no hook. It also gives the arrow key a known place to start from,
    // so that one step down leads from A to B.
    list->select(0);
    EXPECT_TRUE(list->log.empty());
    desktop::click(*list);
    desktop::pressKey(*window, kKeyDown);
    desktop::pressKey(*window, kKeyReturn);
    EXPECT_EQ(list->selectedIndex(), 1);
    // The order of "closed" and "B" is left open on purpose; only "open" has to come first, which
    // the next line checks.
    EXPECT_THAT(list->log, testing::UnorderedElementsAre("open", "closed", "B"));
    EXPECT_EQ(list->log.front(), "open");
}

TEST_F(Controls, ComboBoxesAreTextFieldsWithAList)
{
    const auto box = add(std::make_shared<ComboBox>(Rect{10, 10, 120, 25}));
    box->addItem("x");
    box->addSeparator();
    box->addItem("y");
    EXPECT_EQ(box->text(), "") << "nothing is chosen by itself";
    EXPECT_EQ(box->rowCount(), 3);
    // The separator takes a row of its own: x is 0, the separator 1 and y 2. Whoever selects by
    // index has to count it.
    box->select(2);
    EXPECT_EQ(box->text(), "y");
    desktop::click(*window, {30, 22});
    EXPECT_TRUE(box->isEditing());
    window->makeFirstResponder(box.get());
    // The box passes the keyboard on to an editor, so the first responder is that editor and not
    // the box. The pointer is used again after editing has ended, which needs the editor to live
    // on.
    auto* const editing = dynamic_cast<TextEditing*>(window->firstResponder());
    editing->selectAll();
    desktop::type(*window, "typed");
    EXPECT_EQ(box->text(), "typed");
    // What is typed changes only the text; no row is added to the list.
    EXPECT_EQ(box->rowCount(), 3);
    editing->selectAll();
    desktop::type(*window, "x");
    window->makeFirstResponder(nullptr);
    EXPECT_EQ(editing->selectionLength(), 0) << "though it is a text of the list";
}

TEST_F(Controls, SteppersStepWithinTheirRange)
{
    class LoggedStepper : public Stepper {
    public:
        int steps = 0;
        void didStep() override { ++steps; }
    };
    const auto stepper = add(std::make_shared<LoggedStepper>());
    stepper->setFrame({10, 10, 16, 24});
    stepper->setRange(1, 3, 1);
    stepper->setValue(2);
    EXPECT_EQ(stepper->steps, 0);
    // The stepper reaches from y 10 to 34, so 14 lies in its upper half, which steps up, and 30 in
    // its lower half, which steps down. The second click finds the value at its limit of 3: it
    // changes nothing and does not call didStep(), so the count stays at 1.
    desktop::click(*window, {20, 14});
    EXPECT_EQ(stepper->value(), 3);
    desktop::click(*window, {20, 14});
    EXPECT_EQ(stepper->value(), 3);
    EXPECT_EQ(stepper->steps, 1);
    desktop::click(*window, {20, 30});
    EXPECT_EQ(stepper->value(), 2);
}

TEST_F(Controls, TabsShowTheirPages)
{
    class LoggedTabs : public TabView {
    public:
        // Hides the fixture's log of the same name inside this class. Here go the tab changes,
        // while the page writes its clicks into the fixture's log.
        Recorder::Log log;
        // Runs while the old tab is still selected, didSelect() when the new one is. That is why
        // the same expression gives "General" in one and "Audio & Video" in the other.
        void willSelect() override { log.push_back("from " + label(selectedTab())); }
        void didSelect() override { log.push_back("to " + label(selectedTab())); }
    };
    const auto tabs = add(std::make_shared<LoggedTabs>());
    tabs->setFrame({10, 10, 250, 150});
    const auto page = std::make_shared<Recorder>("page", log);
    tabs->insertTab(0, "General");
    tabs->insertTab(1, "Audio & Video", page);
    // The first tab is selected as soon as it is there, without a call of the hooks, and the page
    // of the second one is hidden at once.
    EXPECT_EQ(tabs->selectedTab(), 0);
    EXPECT_EQ(tabs->label(1), "Audio & Video");
    EXPECT_TRUE(page->isHidden());
    EXPECT_TRUE(tabs->log.empty());
    // An index past the end selects the last tab: with two tabs, 5 becomes 1.
    tabs->select(5);
    EXPECT_THAT(tabs->log, ElementsAre("from General", "to Audio & Video"));
    EXPECT_FALSE(page->isHidden());
    EXPECT_EQ(page->frame(), tabs->pageRect());
    EXPECT_GT(page->frame().height, 100);
    desktop::click(*page);
    EXPECT_THAT(log, testing::Contains("page down 1"));
    tabs->log.clear();
    desktop::click(*window, {30, 20});
    EXPECT_THAT(tabs->log, ElementsAre("from Audio & Video", "to General"));
    tabs->removeTab(1);
    EXPECT_EQ(tabs->tabCount(), 1);
    // Removing a tab also takes its page out of the view. The page itself lives on here through
    // the test's own pointer.
    EXPECT_EQ(page->superview(), nullptr);
}

TEST_F(Controls, TextViewsEditManyLines)
{
    class LoggedText : public TextView {
    public:
        using TextView::TextView;
        std::string log;
        void didChangeText() override { log += "."; }
        void didEndEditing() override { log += "!"; }
    };
    const auto text = add(std::make_shared<LoggedText>(Rect{10, 10, 200, 100}, TextView::Options{}));
    text->setText("one");
    EXPECT_EQ(text->log, "");
    window->makeFirstResponder(text.get());
    // Puts the caret behind the three letters of "one" with nothing selected, so that Return
    // begins a second line and does not split or replace the first.
    text->select(3, 0);
    desktop::pressKey(*window, kKeyReturn);
    desktop::type(*window, "T");
    EXPECT_EQ(text->text(), "one\nT");
    // One dot for the line break and one for the letter; setText() before them added none.
    EXPECT_EQ(text->log, "..");
    desktop::pressKey(*window, 6, kCtrl);
    EXPECT_NE(text->text(), "one\nT");
    window->makeFirstResponder(nullptr);
    // Only the last entry counts, since the key before it may have added further dots.
    EXPECT_EQ(text->log.back(), '!');

    text->setText("12345");
    text->setMaximumLength(6);
    // The rule returns what goes in instead of what was typed, and an empty string drops it. Five
    // of the six characters are taken by "12345", so of "a78" the a is dropped, the 7 fills the
    // last place and the 8 finds no room.
    text->setInputRule([](const std::string& typed) { return typed == "a" ? "" : typed; });
    window->makeFirstResponder(text.get());
    desktop::type(*window, "a78");
    EXPECT_EQ(text->text().size(), 6u);
    EXPECT_EQ(text->text().find('a'), std::string::npos);
}

TEST_F(Controls, AddressesInATextCanBeClicked)
{
    class LoggedText : public TextView {
    public:
        using TextView::TextView;
        std::vector<std::string> log;
        void didClickLink(const std::string& address) override { log.push_back(address); }
    };
    const auto text =
        add(std::make_shared<LoggedText>(Rect{10, 10, 250, 100}, TextView::Options{.rich = true, .findsLinks = true}));
    text->setText("www.example.org/a, https://x.org.\nme@example.org.");
    // The first three points hit one address each. The fourth lies to the right of the second line
    // and the fifth below the text, so five clicks give three entries. The comma and the full
    // stops after the addresses do not belong to them, and missing schemes are filled in.
    for (const Point at : {Point{40, 22}, Point{200, 22}, Point{40, 38}, Point{200, 38}, Point{40, 90}})
        desktop::click(*window, at);
    EXPECT_THAT(text->log, ElementsAre("http://www.example.org/a", "https://x.org", "mailto:me@example.org"));
    text->log.clear();
    // Pressed and let go within the same address, but moved by 40 in between, which selects text.
    desktop::press(*window, {40, 22});
    desktop::moveTo(*window, {80, 22});
    desktop::release(*window, {80, 22});
    EXPECT_THAT(text->log, testing::IsEmpty()) << "selecting is no click";
}

TEST_F(Controls, ReadOnlyTextsStayAsTheyAre)
{
    // Without something on the clipboard the pasting below would do nothing, and the test would
    // pass for the wrong reason.
    copyToClipboard("pasted");
    const auto field = add(std::make_shared<TextField>(Rect{10, 10, 200, 21}));
    field->setReadOnly(true);
    field->setText("Song");
    const auto text = add(std::make_shared<TextView>(Rect{10, 50, 200, 100}, TextView::Options{.readOnly = true}));
    text->setText("Song");
    for (Responder* const responder : {static_cast<Responder*>(field.get()), static_cast<Responder*>(text.get())}) {
        window->makeFirstResponder(responder);
        // Paste, select all, cut, in this order: cutting comes after selecting, so that there is
        // something it could take away.
        for (const char16_t key : {u'v', u'a', u'x'})
            desktop::pressKey(*window, *keyOfCharacter(key), kCtrl);
        desktop::pressKey(*window, kKeyHelp, kShift); // Insert, which pastes, too
    }
    EXPECT_EQ(field->text(), "Song");
    EXPECT_EQ(text->text(), "Song");
}

// Who copies a line takes its end along, and names of files and discs come from such fields.
TEST_F(Controls, TextFieldsMakeOneLineOfWhatIsPasted)
{
    const auto field = add(std::make_shared<TextField>(Rect{10, 10, 150, 21}));
    const auto combo = add(std::make_shared<ComboBox>(Rect{10, 40, 150, 24}));
    // A combo box is a text field as well, so both go through the same steps: pasting by key, then
    // by a call to the editor.
    for (const std::shared_ptr<TextField>& text : {field, std::shared_ptr<TextField>(combo)}) {
        window->makeFirstResponder(text.get());
        copyToClipboard("Summer\r\nHoliday\n");
        desktop::pressKey(*window, keyOfCharacter(u'v').value(), kCtrl);
        // The pair \r\n counts as one break and becomes one space, while the break at the end
        // leaves nothing behind.
        EXPECT_EQ(text->text(), "Summer Holiday");
        text->editor()->selectAll();
        copyToClipboard("Winter\n");
        text->editor()->paste();
        EXPECT_EQ(text->text(), "Winter");
    }
    // Dropped at the left edge, the text goes in before "Winter". Only the line break is taken
    // off; the space before it stays, so "1. \n" gives "1. Winter".
    EXPECT_TRUE(desktop::dropData(*window, {12, 20}, "text/plain", "1. \n"));
    EXPECT_EQ(field->text(), "1. Winter");
}

TEST_F(Controls, TextFieldsRefuseWhatTheirFilterRefuses)
{
    const auto field = add(std::make_shared<TextField>(Rect{10, 50, 100, 21}));
    field->setFilter([](const std::string& text) { return text.find('/') == std::string::npos; });
    field->setMaximumLength(4);
    window->makeFirstResponder(field.get());
    // The slash is refused without using up any of the four places, so a, b, c and d go in and the
    // e is one too many.
    desktop::type(*window, "a/bcde");
    EXPECT_EQ(field->text(), "abcd");
}

} // namespace
