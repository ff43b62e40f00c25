/*
 * Shows a modal dialog of fixed size whose controls are made in a callback: the explanation, a
 * read-only box with the names, and an OK button. The callback holds the names by reference, so
 * the caller's string has to outlive DoModal.
 */
#include "app/long_names_dialog.h"

#include "windows/dialogs/dialog.h"

void RunLongNamesDialog(platform::View* parent, const std::string& names)
{
    constexpr int32_t kText = 2000, kNames = 2001;
    constexpr double kLeft = 18, kWidth = 560, kHeight = 280;
    LDialog dialog;
    dialog.DoModal(parent, {.title = "File or Folder Name(s) Too Long",
                               .width = int32_t(kWidth),
                               .height = int32_t(kHeight),
                               .createControls = [&names](LWindow& window, int32_t, int32_t, bool) {
                                   window.CreateStaticTextAt(kText,
                                       "The following names are too long to be compatible with the ISO/Joliet file "
                                       "system. Please rename them on the list to no longer than 64 characters per "
                                       "name, or change to use a UDF file system.",
                                       {}, kLeft, 14, kWidth - 2 * kLeft, 63);
                                   // It scrolls sideways, so a name wider than the box (560 - 2 *
                                   // 18 = 524) can still be read to its end.
                                   window.CreateEditViewAt(kNames, {.readOnly = true, .horizontalScroller = true},
                                       kLeft, 84, kWidth - 2 * kLeft, 140);
                                   window.SetItemText(kNames, names);
                                   // Placed from the right edge: 560 - 118 + 100 = 542 leaves 18
                                   // free, as much as kLeft at the other side.
                                   window.CreateOkButtonAt(kWidth - 118, kHeight - 37, 100);
                               }});
}
