/*
 * Asks a question whose answers are large buttons, and returns the id of the chosen one. DoModal
 * starts the modal run and OnInitDialog then builds the window: it creates the controls, measures
 * the width they need, and places them to find the height. OnCommand turns a button back into its
 * choice and stores the answer, which DoModal returns once the run is over. Buttons are found by
 * consecutive control ids, so creating, measuring and placing must count from the same first id.
 */
#include "windows/dialogs/choice_dialog.h"

#include "foundation/system/unattended.h"
#include "painting/gui_font.h"
#include "windows/content_view.h"

#include <algorithm>

namespace {

constexpr int32_t kMessage = 101;
constexpr int32_t kDetail = 102;
constexpr int32_t kShowAgain = 104;
constexpr int32_t kFirstChoice = 200;

} // namespace

int32_t LChoiceDialog::DoModal()
{
    // Stays -1 when the dialog is cancelled, or when nobody is there to ask. The size passed below
    // is provisional, since OnInitDialog sets the real one.
    m_answer = -1;
    if (LIsUnattended())
        LTellUnattended(m_question.message, m_question.detail);
    else
        DoModalSized(m_parent, 200, 200);
    return m_answer;
}

void LChoiceDialog::OnCommand(int32_t command, int32_t extra)
{
    // Widened first, because subtracting from a very low command could overflow 32 bits. Command
    // 202 gives index 2, the third choice.
    const int64_t index = int64_t(command) - kFirstChoice;
    if (index < 0 || index >= int64_t(m_question.choices.size())) {
        LDialog::OnCommand(command, extra);
        return;
    }
    m_answer = m_question.choices[index].id;
    EndDialog(kCommandOK);
}

void LChoiceDialog::OnDestroy()
{
    if (showAgainBox)
        showAgain = GetItemCheck(kShowAgain);
}

void LChoiceDialog::OnInitDialog()
{
    SetTitle(m_question.title);
    SetClosable(m_question.closable && m_cancellable);
    CreateControls();
    // The width has to be settled first: the captions wrap within it, and so it decides their
    // height.
    const int width = MeasureWidth();
    const int height = PlaceControls(width);
    const int window_width = width + 2 * LCharactersWide(*this, 2);
    SetWindowSize(window_width, height);
    PlaceDialogButtons(0, 0, window_width, height);
}

void LChoiceDialog::CreateControls()
{
    CreateStaticText(kMessage, m_question.message);
    SetItemFont(GetItem(kMessage), CreateScaledFont({}, 1.3));
    if (!m_question.detail.empty())
        CreateStaticText(kDetail, m_question.detail);

    // Stays on the first button unless a choice has the default id; if several have it, the last
    // one wins.
    int32_t default_link = kFirstChoice;
    for (int32_t id = kFirstChoice; const Choice& choice : m_question.choices) {
        CreateCommandLinkButton(id, choice.title, choice.note);
        if (choice.id == m_question.defaultId)
            default_link = id;
        ++id;
    }
    ButtonSetDefault(default_link);
    SetFocusView(GetItem(default_link));

    if (showAgainBox) {
        CreateCheckBox(kShowAgain, showAgainText);
        SetItemCheck(kShowAgain, showAgain);
    }
    if (HasCancelButton()) {
        CreatePushButton(kCommandCancel, m_question.closable ? "Close" : "Cancel");
        ButtonSetCancel(kCommandCancel);
    }
    if (showAgainBox || HasCancelButton())
        CreateSeparator(kButtonRowSeparator);
}

int LChoiceDialog::MeasureWidth() const
{
    const int gap = LCharactersWide(*this, 1.25f);
    const int last_row =
        (showAgainBox ? GetCheckBoxWidth(kShowAgain) + gap : 0) + (HasCancelButton() ? GetCancelButtonWidth() : 0);
    int width = std::max(LCharactersWide(*this, 54), last_row);
    for (int32_t id = kFirstChoice; GetItem(id); ++id)
        width = std::max(width, GetCommandLinkSize(id).width);
    return width;
}

int LChoiceDialog::PlaceControls(int width)
{
    const int left = LCharactersWide(*this, 2);
    const int margin = LCharactersHigh(*this, 0.94f);
    const int gap = LCharactersHigh(*this, 0.59f);
    int y = margin;
    // Stacks one control below the last and leaves y one gap beneath it.
    const auto place = [&](int32_t id, int height) {
        SetItemRect(id, left, y, width, height);
        y += height + gap;
    };
    place(kMessage, GetItemCaptionHeight(kMessage, width));
    if (GetItem(kDetail))
        place(kDetail, GetItemCaptionHeight(kDetail, width));
    y += gap;
    for (int32_t id = kFirstChoice; GetItem(id); ++id)
        place(id, GetCommandLinkSize(id).height);
    // Takes back the gap after the last button. With margin 16, gap 10, a message of 30 and one
    // button of 50, y is 126 and the result 132.
    if (!GetItem(kButtonRowSeparator))
        return y - gap + margin;

    // Below the line; "Cancel" stands at the other end of the row.
    y += LCharactersHigh(*this, 1);
    const int row = LCharactersHigh(*this, 1.23f);
    SetItemRect(kShowAgain, left, y, GetCheckBoxWidth(kShowAgain), row);
    return y + row + margin;
}
