/*
 * Lets the user edit a disc's label in a modal dialog and hands the result back through the
 * caller's string. CreateControls fills the field and notes what it then shows; OnOK compares with
 * that note, checks a changed label and stores it. Until a changed label has passed, the caller's
 * string stays as it was.
 */
#include "app/volume_label_dialog.h"

#include "compilation/disc_names.h"
#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

namespace {

constexpr int32_t kText = 103, kLabel = 104;

class VolumeLabelDialog : public LDialog {
public:
    explicit VolumeLabelDialog(std::string& label) : m_label(label) {}

    void CreateControls()
    {
        CreateStaticTextAt(kText, "Disc Volume Label:", {}, 18, 16, 219, 21);
        CreateTextInputAt(kLabel, {}, 243, 14, 219);
        TextInputSetMaxLength(kLabel, kLongestDiscName);
        SetItemText(kLabel, m_label);
        // Read back from the field, not copied from m_label, so that a text the field itself has
        // shortened doesn't count as edited.
        m_shown = GetItemText(kLabel);
        CreateHelpButtonAt(18, 46);
        CreateOkButtonAt(362, 46, 100);
        CreateCancelButtonAt(248, 46, 100);
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "editdiscvolumelabel"); }

    bool OnOK() override
    {
        // An untouched label is accepted without the check, even one that CheckDiscName would
        // refuse, and m_label keeps its value.
        if (GetItemText(kLabel) == m_shown)
            return true;
        const std::string label = TrimSpaces(GetItemText(kLabel));
        const std::string refusal = CheckDiscName(label);
        if (!refusal.empty()) {
            SetFocus(kLabel);
            ShowBubbleTip(m_tip, kLabel, refusal);
            return false;
        }
        m_label = label;
        return true;
    }

    std::string& m_label;
    std::string m_shown; // when it opened: scripts may name a disc as they like
    BubbleTip m_tip;
};

} // namespace

bool RunVolumeLabelDialog(platform::View* parent, std::string& label)
{
    VolumeLabelDialog dialog(label);
    return dialog.DoModal(
        parent, {.title = "Edit Disc Volume Label",
                    .width = 480,
                    .height = 83,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
