/*
 * Builds a small modal dialog around one text input and hands the result back through the caller's
 * string. LAskText creates the controls in a callback that DoModal is given, and the dialog object
 * copies the input's text out when OK is chosen.
 */
#include "controls/ask_text.h"

#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

namespace {

constexpr int32_t kPrompt = 101;
constexpr int32_t kText = 102;

class AskTextDialog : public LDialog {
public:
    AskTextDialog(std::string& text, std::string_view help_topic) : m_text(text), m_help_topic(help_topic) {}

    bool OnOK() override
    {
        // The one place where the caller's string is written, so leaving the dialog by another way
        // keeps the old text.
        m_text = GetItemText(kText);
        return true;
    }
    void OnHelp() override { ShowHelpPage(ContentView(), m_help_topic); }

private:
    // Refers to the string given to LAskText, which outlives the dialog because DoModal runs
    // inside that call.
    std::string& m_text;
    std::string m_help_topic;
};

} // namespace

bool LAskText(std::string& text, std::string_view caption, platform::View* parent, std::string_view prompt,
    std::string_view help_topic, std::string_view ok_title)
{
    AskTextDialog dialog(text, help_topic);
    const auto create_controls = [&](LWindow& window, int32_t, int32_t, bool) {
        window.CreateStaticTextAt(kPrompt, prompt, {}, 18, 14, 444, 21);
        window.CreateTextInputAt(kText, {}, 18, 40, 444);
        // The field is filled before its text is selected below, so that typing replaces the
        // suggestion at once.
        window.SetItemText(kText, text);
        if (!help_topic.empty())
            window.CreateHelpButtonAt(18, 88);
        window.CreateCancelButtonAt(248, 88, 100);
        window.CreateOkButtonAt(362, 88, 100, ok_title);
        window.SetFocus(kText);
        window.SelectAllItemText(kText);
    };
    return dialog.DoModal(parent, {.title = caption, .width = 480, .height = 125, .createControls = create_controls});
}
