/*
 * Puts up message boxes for a window's errors, warnings and information. The public calls differ
 * in the style they pass to one helper, which builds the box over the window's content view and
 * runs it.
 */
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/window_controls.h"

static void Show(platform::View* parent, LMessageBox::Style style, std::string_view text, std::string_view caption)
{
    LMessageBox box(parent, text, caption);
    box.style = style;
    box.Run();
}

void LWindowControls::ShowErrorBox(std::string_view text, std::string_view caption)
{
    Show(ContentView(), LMessageBox::Style::Critical, text, caption);
}

void LWindowControls::ShowProductErrorBox(std::string_view text)
{
    ShowErrorBox(text, "Orvelle");
}

void LWindowControls::ShowWarningBox(std::string_view text, std::string_view caption)
{
    Show(ContentView(), LMessageBox::Style::Warning, text, caption);
}

void LWindowControls::ShowInfoBox(std::string_view text, std::string_view caption)
{
    Show(ContentView(), LMessageBox::Style::Information, text, caption);
}
