/*
 * Edits one number, the normalization level in the settings. CreateControls shows the stored
 * level, and OnOK writes back what the combo box holds; Cancel leaves the setting alone.
 */
#include "app/normalize_level_dialog.h"

#include "foundation/settings/settings.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

#include <algorithm>

namespace {

constexpr int32_t kText = 101, kLevel = 102;
// These are suggestions in steps of ten; the box takes other numbers as well.
constexpr const char* kLevels[] = {"100", "90", "80", "70", "60", "50", "40", "30", "20", "10", "0"};

class NormalizeLevelDialog : public LDialog {
public:
    void CreateControls()
    {
        CreateStaticTextAt(kText, "Normalization percentage of peak - default to: 100%", {}, 18, 14, 444, 21);
        CreateComboBoxAt(kLevel, 18, 40, 444);
        ComboSetNumeric(kLevel);
        ComboAddItems(kLevel, kLevels);
        // With nothing stored yet the box starts at 100.
        ComboSetInt(kLevel, LSettings::GetInt32("Settings", "NormalizeLevel", 100));
        CreateSeparatorAt(kButtonRowSeparator, 18, 72, 444);
        CreateHelpButtonAt(18, 88);
        CreateCancelButtonAt(248, 88, 100);
        CreateOkButtonAt(362, 88, 100);
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "normalizeaudio"); }

    bool OnOK() override
    {
        // Caps the level at the peak: 150 is stored as 100, while 85 stays 85. Lower numbers are
        // not changed.
        LSettings::SetInt("Settings", "NormalizeLevel", std::min(ComboGetInt(kLevel), 100));
        return true;
    }
};

} // namespace

bool RunNormalizeLevelDialog(platform::View* parent)
{
    NormalizeLevelDialog dialog;
    return dialog.DoModal(
        parent, {.title = "Normalization Level",
                    .width = 480,
                    .height = 125,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
}
