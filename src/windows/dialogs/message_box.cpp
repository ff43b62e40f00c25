/*
 * Shows a message with a picture, up to three buttons and an optional check box, and reports the
 * number of the button pressed. LMessageBox::Run waits in a modal run, while LOpenMessageBox
 * returns at once and hands the answer to a callback; both use the same MessageWindow. That window
 * creates its controls, measures them, places them and only then sets its own size. It keeps a
 * reference to the message and writes the check box back into it, so the message must outlive the
 * window. The functions at the end translate button numbers for common questions.
 */
#include "windows/dialogs/message_box.h"

#include "foundation/system/unattended.h"
#include "painting/gui_font.h"
#include "platform/ui/application.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/spoken_text.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/open_message_box.h"
#include "windows/key_handler.h"

#include <algorithm>
#include <utility>
#include <vector>

using platform::View;

namespace {

constexpr int32_t kCaption = 101;
constexpr int32_t kText = 102;
constexpr int32_t kSuppression = 104;
constexpr int32_t kPicture = 110;
constexpr int32_t kFirstButton = 201;

constexpr double kPictureSize = 48;      // points
constexpr double kLeastButtonWidth = 96; // points

int32_t PictureOf(LMessageBox::Style style)
{
    switch (style) {
    case LMessageBox::Style::Information:
        return 422;
    case LMessageBox::Style::Warning:
        return 423;
    default:
        return 424;
    }
}

std::vector<std::string> ButtonsOf(const LMessageBox& message)
{
    std::vector<std::string> buttons{message.button1, message.button2, message.button3};
    // Empty titles drop out and the rest close up, so numbers count the buttons shown: "Yes", ""
    // and "Cancel" make "Cancel" number 2.
    std::erase(buttons, "");
    return buttons;
}

// The number of "Cancel", or 0.
int CancelButtonOf(const std::vector<std::string>& buttons)
{
    const auto cancel = std::find(buttons.begin(), buttons.end(), "Cancel");
    return cancel == buttons.end() ? 0 : int(cancel - buttons.begin()) + 1;
}

class MessageWindow : public LDialog, private LKeyHandler {
public:
    // A sole button also serves as the closing one. "Yes", "No" and "Cancel" give 3; "Yes" and
    // "No" give 0.
    explicit MessageWindow(LMessageBox& message)
        : m_message(message)
        , m_buttons(ButtonsOf(message))
        , m_closing_button(m_buttons.size() == 1 ? 1 : CancelButtonOf(m_buttons))
    {
    }

    int Run();
    void Open(std::function<void(int button)> on_answer);

    void OnInitDialog() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnCancel() override
    {
        // Closing is allowed even when no button stands for it; the answer is then 0, and
        // LMessageBox::Run chooses a substitute.
        m_answer = m_closing_button;
        return true;
    }
    void OnDestroy() override
    {
        m_message.suppressed = GetItemCheck(kSuppression);
        // The member is emptied before endModal gets the session, so a further call meanwhile
        // would find nothing to end.
        if (m_open)
            platform::Application::shared().endModal(std::exchange(m_open, nullptr));
    }

private:
    bool OnKeyDown(LKey key) override;

    LWindow* CreateUnderParent(); // answers the parent
    int CreateButtons();          // each returns the width that it needs
    int CreateTexts();
    int PlaceTexts(int x, int y, int width); // returns where they end
    void PlaceButtons(int right, int y);
    int WidestText() const;
    int HighestText() const;
    int ButtonWidth(int32_t id) const
    {
        return std::max(GetButtonWidth(id), int(kLeastButtonWidth * GetScaleFactor()));
    }

    LMessageBox& m_message;
    const std::vector<std::string> m_buttons;
    // Must stay declared after m_buttons: members are initialised in the order of declaration, and
    // this one is computed from that list.
    const int m_closing_button; // pressed by Escape and the close box; 0: they press none
    int m_answer = 0;

    // Without a loop of its own.
    std::shared_ptr<platform::ModalSession> m_open;
    // Empty in a modal run, where Run returns the answer instead.
    std::function<void(int button)> m_on_answer;
};

// What is longer is scrolled: the buttons below it have to stay on the screen. Ten files, some of them with long paths,
// and the question below them are seen at once.
int MessageWindow::HighestText() const
{
    const double screen = GetNativeWindow()->screen().visibleFrame.height * GetScaleFactor();
    const int all_around = LCharactersHigh(*this, 10);
    // With characters 20 pixels high, a screen of 1000 leaves 800, which is cut to 600; a screen
    // of 500 leaves 300.
    return std::clamp(int(screen) - all_around, LCharactersHigh(*this, 1), LCharactersHigh(*this, 30));
}

// Longer lines are hard to read, and on a small screen with large letters they would take "Cancel" beyond its edge.
int MessageWindow::WidestText() const
{
    const double screen = GetNativeWindow()->screen().visibleFrame.width * GetScaleFactor();
    // The picture and its margins: three margins of two characters each, and one character to
    // spare.
    const int all_around = int(kPictureSize * GetScaleFactor()) + LCharactersWide(*this, 7);
    return std::clamp(int(screen) - all_around, LCharactersWide(*this, 25), LCharactersWide(*this, 60));
}

LWindow* MessageWindow::CreateUnderParent()
{
    CreateDialogWindow(1, 1, m_message.parentView);
    LWindow* const parent = LGetOwnerWindow(m_message.parentView);
    // A parent that is embedded in another window can't carry a modal one, so its top-level window
    // stands in for it. Null when there is no parent.
    return parent && !parent->IsTopLevel() ? parent->GetTopLevelWindow() : parent;
}

// The number of the button, 0 when the window ended without one.
int MessageWindow::Run()
{
    RunModal(CreateUnderParent(), ShowAt::CentredOnParent);
    return m_answer;
}

void MessageWindow::Open(std::function<void(int button)> on_answer)
{
    m_on_answer = std::move(on_answer);
    SetParentWindow(CreateUnderParent());
    SetModalPanelLevel();
    // If this fails, no session begins and m_open stays null, so OnDestroy has none to end.
    if (!InitAndShow(ShowAt::CentredOnParent, true))
        return;
    PutOverParent();
    m_open = platform::Application::shared().beginModal(*GetNativeWindow());
}

void MessageWindow::OnCommand(int32_t command, int32_t extra)
{
    // The inverse of the numbering in CreateButtons: 201 is button 1, 203 is button 3. Other
    // commands go to the base.
    const int button = command - kFirstButton + 1;
    if (button < 1 || button > int(m_buttons.size())) {
        LDialog::OnCommand(command, extra);
        return;
    }
    m_answer = button;
    EndDialog(kCommandOK);
    // Called after EndDialog, so the window has already been told to end when the receiver acts on
    // the answer.
    if (m_on_answer)
        m_on_answer(button);
}

bool MessageWindow::OnKeyDown(LKey key)
{
    // Only a window without a loop of its own handles Escape here; in a modal run the key is
    // passed on.
    if (m_open && key.key == LSpecialKey(platform::kKeyEscape)) {
        EndDialog(kCommandCancel);
        return true;
    }
    if (key.key != ('C' | platform::kCtrl))
        return false;
    platform::copyToClipboard(m_message.caption + "\n\n" + m_message.text + "\n");
    return true;
}

void MessageWindow::OnInitDialog()
{
    SetTitle("Orvelle");
    Attach(this);

    const int margin = LCharactersWide(*this, 2);
    const int top = LCharactersHigh(*this, 0.94f);
    const int picture = int(kPictureSize * GetScaleFactor());
    CreateResourceImage(kPicture);
    ImageSetResource(kPicture, PictureOf(m_message.style));
    SetItemRect(kPicture, margin, top, picture, picture);

    const int text_left = margin + picture + margin;
    // The row of buttons may reach left under the picture, so the text column needs that much
    // less. With margin 16, picture 48 and buttons of 400 it is at least 336 wide: it starts at 80
    // and ends at 416, and the buttons fill 16 to 416.
    const int least_width = std::max(CreateButtons() - picture - margin, LCharactersWide(*this, 25));
    // The limit for readable lines holds for the texts alone; a wide row of buttons may still
    // stretch the column beyond it.
    const int width = std::max(std::min(CreateTexts(), WidestText()), least_width);
    const int end_of_texts = PlaceTexts(text_left, top, width);

    // Below the picture or the texts, whichever ends lower, so that a short message doesn't pull
    // the buttons up beside the picture.
    const int buttons = std::max(end_of_texts, top + picture) + LCharactersHigh(*this, 1);
    PlaceButtons(text_left + width, buttons);
    SetWindowSize(text_left + width + margin, buttons + LCharactersHigh(*this, 1.23f) + top);
}

int MessageWindow::CreateTexts()
{
    CreateStaticText(kCaption, m_message.caption);
    SetItemFont(GetItem(kCaption), CreateScaledFont({.bold = true}));
    int width = GetItemTextWidth(kCaption);

    // Measured at the greatest width, where the text is lowest. If it is too high even there, no
    // narrower column would help.
    if (MeasureTextHeight(m_message.text, WidestText()) > HighestText()) {
        CreateEditView(kText, {.readOnly = true}); // a list of a thousand files has to be scrolled
        // Screen readers read labels by themselves, and would read them twice.
        platform::setSpokenText(*GetNativeWindow(), m_message.caption + "\n" + m_message.text);
        width = WidestText();
    } else {
        CreateStaticText(kText);
        width = std::max(width, MeasureText(m_message.text));
    }
    SetItemText(kText, m_message.text);

    if (!m_message.suppressionTitle.empty()) {
        CreateCheckBox(kSuppression, m_message.suppressionTitle);
        SetItemCheck(kSuppression, m_message.suppressed);
        width = std::max(width, GetCheckBoxWidth(kSuppression));
    }
    return width;
}

int MessageWindow::PlaceTexts(int x, int y, int width)
{
    const int gap = LCharactersHigh(*this, 0.59f);
    const auto place = [&](int32_t id, int height) {
        SetItemRect(id, x, y, width, height);
        // A control without height takes no gap either, so an empty caption leaves no hole above
        // the text.
        y += height ? height + gap : 0;
    };
    place(kCaption, GetItemCaptionHeight(kCaption, width));
    // The same limit that made CreateTexts choose the scrolled view; a narrower column can also
    // make a label reach it.
    place(kText, std::min(MeasureTextHeight(m_message.text, width), HighestText()));
    if (GetItem(kSuppression))
        place(kSuppression, LCharactersHigh(*this, 1.23f));
    return y - gap;
}

int MessageWindow::CreateButtons()
{
    const int gap = LCharactersWide(*this, 1.25f);
    // Starts one gap below zero, because the loop adds a gap for each button: two of 96 with a gap
    // of 10 give 202.
    int width = -gap;
    for (int32_t id = kFirstButton; const std::string& title : m_buttons) {
        CreatePushButton(id, title);
        width += ButtonWidth(id++) + gap;
    }
    ButtonSetDefault(kFirstButton);
    SetFocus(kFirstButton);
    return width;
}

// The first one at the right.
void MessageWindow::PlaceButtons(int right, int y)
{
    // Goes leftwards until an id has no control. From 416, with widths of 96 and gaps of 10, the
    // first button spans 320 to 416 and the second 214 to 310.
    for (int32_t id = kFirstButton; GetItem(id); ++id) {
        const int width = ButtonWidth(id);
        SetItemRect(id, right - width, y, width, LCharactersHigh(*this, 1.23f));
        right -= width + LCharactersWide(*this, 1.25f);
    }
}

} // namespace

LOpenMessageBox::LOpenMessageBox(LMessageBox message, std::function<void(int button)> on_answer)
    : m_message(std::move(message))
{
    // The window refers to the member, not to the parameter, which is gone after the constructor.
    auto window = std::make_unique<MessageWindow>(m_message);
    window->Open(std::move(on_answer));
    m_window = std::move(window);
}

LOpenMessageBox::~LOpenMessageBox()
{
    // Done in the body, while the message still exists: OnDestroy writes the state of the check
    // box into it.
    m_window->Destroy();
}

bool LOpenMessageBox::IsOpen() const
{
    return m_window->IsAlive();
}

int LMessageBox::Run()
{
    int answer = 0;
    if (LIsUnattended())
        LTellUnattended(caption, text);
    else
        answer = MessageWindow(*this).Run();
    wasAnswered = answer;
    if (answer)
        return answer;
    // Closed without an answer, or nobody there: "Save", "Don't Save" and "Cancel" give 3, "Yes"
    // and "No" give 2.
    const int cancel = CancelButtonOf(ButtonsOf(*this));
    return cancel ? cancel : 2;
}

bool LAskTwoButtons(
    View* parent, std::string_view text, std::string_view caption, std::string_view first, std::string_view second)
{
    LMessageBox box(parent, text, caption);
    box.button1 = first;
    box.button2 = second;
    // Without an answer this is false, unless the first button is the one called "Cancel".
    return box.Run() == 1;
}

bool LAskTwoButtonsSecondDefault(
    View* parent, std::string_view text, std::string_view caption, std::string_view first, std::string_view second)
{
    LMessageBox box(parent, text, caption);
    // The two change places because button1 is the one that Return presses and that has the focus.
    // The caller's first button is therefore number 2 below. Closing a box with "Delete" and
    // "Keep" also yields 2, and wasAnswered tells that from a real press of "Delete".
    box.button1 = second;
    box.button2 = first;
    // Without an answer it is what "Cancel" means, or else the second button.
    return box.Run() == 2 && (box.wasAnswered || first == "Cancel");
}

int LAskThreeButtons(View* parent, std::string_view text, std::string_view caption, std::string_view first,
    std::string_view second, std::string_view third)
{
    LMessageBox box(parent, text, caption);
    box.button1 = first;
    box.button2 = second;
    box.button3 = third;
    // The number counts only the buttons with a title, so an empty one in the middle shifts those
    // after it.
    return box.Run();
}
