/*
 * Drives the text controls of a real test window the way a user and the program would, and checks
 * the text, number, selection and size that the window reports for them. The fixture opens one
 * window per test; typing goes to whichever control has the focus, and the window gathers the ids
 * of the commands it receives in a list. Tests take that list and empty it as they go, so the
 * order of typing, committing and checking matters: a check that leaves commands behind, or a step
 * moved across one, changes what the next check sees.
 */
#include "../test_window.h"
#include "controls/decimal_input.h"
#include "controls/edit_view.h"
#include "controls/up_down.h"
#include "painting/gui_font.h"
#include "painting/paint_context.h"
#include "platform/ui/field_editor.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/window.h"
#include "support/desktop.h"
#include "windows/command_routing.h"
#include "windows/screens.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Texts : public testing::Test {
protected:
    // Events left over from opening are handled first and the commands they caused are dropped, so
    // that a test starts with an empty list.
    Texts()
    {
        window.Open();
        desktop::handleEvents();
        window.commands.clear();
    }

    // Selecting everything first makes the typed text replace the old one. Moving the focus can
    // also end the editing of the field that had it, which may add that field's command before
    // those for the new letters.
    void Type(int32_t id, const std::string& text)
    {
        window.SetFocus(id);
        window.SelectAllItemText(id);
        desktop::type(*window.GetNativeWindow(), text);
    }

    // Hands over the commands received since the last call and leaves the list empty. A call whose
    // result is ignored throws away what earlier steps caused.
    std::vector<int32_t> Commands() { return std::exchange(window.commands, {}); }

    // Gives start and length, not start and end. The pair of -1 means that the focus is on nothing
    // that edits text, which cannot be mistaken for an empty selection.
    std::pair<int, int> Selection() const
    {
        const auto* const text = dynamic_cast<platform::TextEditing*>(window.GetNativeWindow()->firstResponder());
        return text ? std::pair(text->selectionStart(), text->selectionLength()) : std::pair(-1, -1);
    }

    TestWindow window;
};

TEST_F(Texts, AreReadFromEveryControlThatHasOne)
{
    const std::string long_text(1000, 'x');
    window.CreateStaticText(1, "Caption");
    window.CreateTextInput(2);
    window.SetItemText(2, long_text);
    window.CreateEditView(3);
    window.SetItemText(3, "One\nTwo");
    window.CreateComboBoxAt(4, 0, 0, 100);
    window.SetItemText(4, "128 kbps");
    window.CreateHyperLink(5, "Link");
    window.CreatePushButton(6, "Button");
    EXPECT_EQ(window.GetItemText(1), "Caption");
    EXPECT_EQ(window.GetItemText(2), long_text);
    EXPECT_EQ(window.GetItemText(3), "One\nTwo");
    EXPECT_EQ(window.GetItemText(4), "128 kbps");
    EXPECT_EQ(window.GetItemText(5), "Link");
    // A push button's caption is not read as its text, and an id without a control gives an empty
    // text too.
    EXPECT_EQ(window.GetItemText(6), "");
    EXPECT_EQ(window.GetItemText(7), "");
}

TEST_F(Texts, AreReadAsNumbers)
{
    window.CreateTextInput(1);
    // Reading stops at the first character that does not belong to the number, so "12abc" gives
    // 12. Numbers too large for 32 bits end at the nearest limit instead of wrapping round.
    for (const auto& [text, number] : std::vector<std::pair<std::string, int32_t>>{
             {"12abc", 12}, {"abc", 0}, {"-5", -5}, {"99999999999", INT32_MAX}, {"-99999999999", INT32_MIN}, {"", 0}}) {
        window.SetItemText(1, text);
        EXPECT_EQ(window.GetItemInt(1), number) << text;
    }
    EXPECT_EQ(window.GetItemInt(2), 0);
}

TEST_F(Texts, SelectionsEndWithTheText)
{
    window.CreateTextInput(1);
    window.CreateEditView(2);
    for (const int32_t id : {1, 2}) {
        SCOPED_TRACE(id);
        window.SetItemText(id, "0123456789");
        window.SetFocus(id);
        // The last argument is the last character selected, not the one after it: 2 to 4 selects
        // three. Both ends are cut to the ten characters there are, so 8 to 400 leaves two, and a
        // start of 400 becomes an empty selection at 10. INT32_MAX must get through without
        // overflowing when one is added for the length.
        window.SetItemTextSelection(id, 2, 4);
        EXPECT_EQ(Selection(), std::pair(2, 3));
        window.SetItemTextSelection(id, 8, 400);
        EXPECT_EQ(Selection(), std::pair(8, 2));
        window.SetItemTextSelection(id, 400, INT32_MAX);
        EXPECT_EQ(Selection(), std::pair(10, 0));
        window.SelectAllItemText(id);
        EXPECT_EQ(Selection(), std::pair(0, 10));
    }
    EXPECT_TRUE(window.IsItemFocused(2));
    EXPECT_FALSE(window.IsItemFocused(1));
    EXPECT_TRUE(window.IsFocusEditable());
    EXPECT_FALSE(window.IsFocusRichText());
}

TEST_F(Texts, TextInputsTellChangesAndTheEndOfEditing)
{
    window.CreateTextInput(1);
    window.CreateTextInput(2);
    window.CreateTextInput(3, {.password = true});
    // The first call sets the command sent for each change, the second the one sent when editing
    // ends. Field 1 keeps its own id for both, which is why "ab" gives 1 twice and leaving the
    // field gives another 1.
    window.UpDownSetCommand(2, 20);
    window.ComboSetCommand(2, 21);
    Type(1, "ab");
    EXPECT_THAT(Commands(), ElementsAre(1, 1));
    Type(2, "c");
    EXPECT_THAT(Commands(), ElementsAre(1, 20)) << "the first field was left";
    window.CommitText();
    EXPECT_THAT(Commands(), ElementsAre(21));
    window.SetItemText(1, "by the program");
    EXPECT_THAT(Commands(), ElementsAre(1));
    window.SetItemText(1, "by the program");
    EXPECT_THAT(Commands(), IsEmpty()) << "nothing has changed";
    Type(3, "secret");
    window.CommitText();
    EXPECT_THAT(Commands(), IsEmpty()) << "a password has no commands unless they are set";
    EXPECT_EQ(window.GetItemText(3), "secret");
}

TEST_F(Texts, TextInputsTakeWhatTheyAreMeantFor)
{
    window.CreateTextInput(1, {.numbersOnly = true});
    // The letter and the second point are refused one by one while the rest is kept, so "-1x2.5."
    // becomes "-12.5".
    Type(1, "-1x2.5.");
    EXPECT_EQ(window.GetItemText(1), "-12.5");
    window.SetItemFilter(1, [](LWindow*, std::string_view) { return false; });
    Type(1, "7");
    EXPECT_EQ(window.GetItemText(1), "7") << "a number's own rule stays";

    window.CreateTextInput(2, {.readOnly = true});
    Type(2, "a");
    EXPECT_EQ(window.GetItemText(2), "");

    window.CreateTextInput(3);
    window.TextInputSetMaxLength(3, 3);
    LWindow* asked = nullptr;
    window.SetItemFilter(3, [&asked](LWindow* owner, std::string_view text) {
        asked = owner;
        return text.find('?') == text.npos;
    });
    // The question mark is refused by the filter and does not use up any of the three places; "b"
    // and "c" still fit and "d" is one too many.
    Type(3, "a?bcd");
    EXPECT_EQ(window.GetItemText(3), "abc");
    EXPECT_EQ(asked, &window);
}

TEST_F(Texts, EditViewsFollowTheirFlags)
{
    struct Case {
        const char* name;
        LEditFlags flags;
        std::string typed;
        std::string text;
    };
    int32_t id = 1;
    for (const Case& c : std::vector<Case>{
             {"plain", {}, "Ab 1", "Ab 1"},
             {"digits", {.numbersOnly = true}, "Ab 12", "12"},
             {"lower case", {.lowerCase = true}, "Ab 1", "ab 1"},
             {"upper case", {.upperCase = true}, "ä 1", "Ä 1"},
             {"read only", {.readOnly = true}, "Ab 1", ""},
         }) {
        SCOPED_TRACE(c.name);
        window.CreateEditView(++id, c.flags);
        window.UpDownSetCommand(id, 100);
        window.ComboSetCommand(id, 200);
        Type(id, c.typed);
        EXPECT_EQ(window.GetItemText(id), c.text);
        // This also holds for an empty list, which the read-only view needs because nothing typed
        // reaches it. Committing before the next case keeps this view's 200 from turning up among
        // the next one's commands.
        EXPECT_THAT(Commands(), testing::Each(100));
        window.CommitText();
        EXPECT_THAT(Commands(), ElementsAre(200));
    }
    window.CreateEditView(99, {.singleLine = true});
    window.SetItemText(99, "One\nTwo");
    EXPECT_EQ(window.GetItemText(99), "One Two");
    Type(99, "x");
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    EXPECT_EQ(window.GetItemText(99), "x");

    for (const bool rich : {false, true}) {
        window.CreateEditView(98, {.richText = rich});
        window.UpDownSetCommand(98, 100);
        Commands();
        window.SetItemText(98, "by the program");
        // The flag serves as the count: no command for a plain view, one for a rich one.
        EXPECT_EQ(Commands(), std::vector<int32_t>(rich, 100)) << "only rich texts tell what happens behind their back";
        Type(98, "x.org www.x.org");
        // The typed text has 15 characters, and the addresses in it must not cause further
        // commands. The view is removed afterwards so that the next round can use the id again.
        EXPECT_EQ(Commands(), std::vector<int32_t>(15, 100)) << "once for each letter";
        window.GetItem(98)->removeFromSuperview();
    }
}

TEST_F(Texts, UpDownFieldsKeepToTheirRange)
{
    window.CreateUpDownAt(200, {}, 10, 10, 100);
    // The range is 1 to 10 in steps of 2, and the text field belonging to 200 has the next id,
    // 201. The value is held to the range while the raw value is what was typed, cut to 32 bits:
    // "15" reads as 10 and 15.
    window.UpDownSetRange(200, 1, 10, 2);
    for (const auto& [typed, value, raw] : std::vector<std::tuple<std::string, int32_t, int32_t>>{
             {"15", 10, 15}, {"-3", 1, -3}, {"7.9", 7, 7}, {"99999999999999", 10, INT32_MAX}}) {
        SCOPED_TRACE(typed);
        Commands();
        Type(201, typed);
        EXPECT_EQ(window.GetItemText(201), typed) << "it can be typed";
        EXPECT_EQ(window.UpDownGetValue(200), value);
        EXPECT_EQ(window.UpDownGetRawValue(200), raw);
        EXPECT_EQ(Commands(), std::vector<int32_t>(typed.size(), 200));
    }
    window.CommitText();
    Commands();
    window.UpDownSetValue(200, 4);
    // A value set by the program is told with the field's id, while typing, clicks and arrow keys
    // are told with 200. Handlers can tell the two apart by this.
    EXPECT_THAT(Commands(), ElementsAre(201));
    EXPECT_EQ(window.GetItemText(201), "4");

    // The upper arrow.
    const platform::Rect rect = window.GetItem(200)->frame();
    desktop::click(*window.GetNativeWindow(), {rect.right() - 6, rect.y + 6});
    EXPECT_EQ(window.GetItemText(201), "6");
    EXPECT_THAT(Commands(), ElementsAre(200));
    EXPECT_TRUE(window.IsItemFocused(201));
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDown);
    EXPECT_EQ(window.GetItemText(201), "4");
    EXPECT_EQ(Selection(), std::pair(0, 1)) << "screen readers say it";
    EXPECT_THAT(Commands(), ElementsAre(200));
    Type(201, "15");
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyUp);
    // A step from a typed 15 ends at the upper limit of 10, not at 17.
    EXPECT_EQ(window.GetItemText(201), "10");

    window.CommitText();
    window.SetFocus(200);
    EXPECT_TRUE(window.IsItemFocused(201));

    window.CreateUpDownAt(210, {.readOnly = true}, 10, 50, 100);
    const platform::Rect fixed = window.GetItem(210)->frame();
    desktop::click(*window.GetNativeWindow(), {fixed.right() - 6, fixed.y + 6});
    EXPECT_EQ(window.GetItemText(211), "0");

    // The value is set again from inside the update that setting it causes. The 8 must win over
    // the outer 2, and setting 8 once more must not start another round.
    window.on["update"] = [this] { window.UpDownSetValue(200, 8); }; // must come to an end
    window.UpDownSetValue(200, 2);
    EXPECT_EQ(window.UpDownGetValue(200), 8);
}

TEST_F(Texts, DecimalInputsKeepTheirDecimals)
{
    LDecimalInputControl rate;
    // Attaching before the control exists must do no harm and reads as 0; it has to be repeated
    // once the control is there.
    rate.Attach(window, 115, 2, 10, 1000000, 0.5); // not there yet
    EXPECT_EQ(rate.GetValue(), 0);
    window.CreateUpDownAt(115, {}, 10, 10, 100);
    rate.Attach(window, 115, 2, 10, 1000000, 0.5);
    rate.SetValue(25);
    EXPECT_EQ(window.GetItemText(116), "25.00");
    const platform::Rect rect = window.GetItem(115)->frame();
    desktop::click(*window.GetNativeWindow(), {rect.right() - 6, rect.y + 6});
    EXPECT_EQ(window.GetItemText(116), "25.50");
    Type(116, "29.976");
    // The third decimal is refused as it is typed, so the text is cut to 29.97 and not rounded to
    // 29.98.
    EXPECT_EQ(window.GetItemText(116), "29.97");
    EXPECT_EQ(rate.GetValue(), 29.97);
}

TEST_F(Texts, AreMeasuredAsTheyAreShown)
{
    window.SetCharacterSize({16, 34, 8, 17});
    EXPECT_EQ(window.MeasureText(""), 0);
    EXPECT_EQ(window.MeasureTextHeight("", 100), 0);
    // One line gives 42 and two give 76: each line adds 34, and 8 is added once for the whole
    // text. An empty text gets neither.
    EXPECT_EQ(window.MeasureTextHeight("One line", 1000), 2 * 21);
    EXPECT_EQ(window.MeasureTextHeight("Two\nlines", 1000), 2 * 38);
    window.CreateProgressBar(1);
    // No control has the id 0, so the window's own font is used.
    EXPECT_EQ(window.MeasureItemText(0, "text"), window.MeasureText("text"));
    window.CreateStaticText(2, "A heading");
    const int32_t width = window.GetItemTextWidth(2);
    LGuiFont large;
    large.CreateScaled(LGetViewBackingScale(window.GetItem(2)), {}, {.bold = true}, 2);
    window.SetItemFont(window.GetItem(2), large);
    // More than double, because the font is bold as well as twice the size.
    EXPECT_GT(window.GetItemTextWidth(2), 2 * width);
    EXPECT_EQ(LGetViewFont(window.GetItem(2)).GetHeight(), large.GetHeight());
    EXPECT_TRUE(LGetViewFont(window.GetItem(2)).IsBold());
    EXPECT_GT(window.GetItemFontMetrics(2).ascender, window.GetItemFontMetrics(0).ascender);

    window.CreatePullDown(4);
    EXPECT_EQ(window.GetItemContentWidth(4), 0);
    window.PullDownAddItem(4, "16x");
    window.PullDownSelect(4, 0);
    EXPECT_EQ(window.GetItemContentWidth(4), window.MeasureText("16x"));

    // A text fits the room that was measured for it: every row of letters is seen.
    const std::string text = "Words that go on for several lines, with tall ones and long gaps: pqgjy ÄÖÜ.";
    window.CreateStaticText(3, text);
    const int32_t height = window.GetItemCaptionHeight(3, 200);
    window.SetItemRect(3, 20, 20, 200, height);
    const platform::Rect ink = desktop::inkOf(*window.GetItem(3));
    window.SetItemRect(3, 20, 20, 200, height + 100);
    // If the measured height were too small, the extra 100 would bring more ink into view. The
    // next check guards the other side: the height may not exceed the ink by a whole line of 34 or
    // more. Ink is counted in units twice as large as the height's, hence the factor of 2.
    EXPECT_EQ(desktop::inkOf(*window.GetItem(3)), ink);
    EXPECT_GT(ink.height * 2, height - 34);
    window.SetItemRect(3, 20, 20, 200, height / 2);
    EXPECT_LE(desktop::inkOf(*window.GetItem(3)).height * 4, height) << "lines are shown whole or not at all";
}

} // namespace
