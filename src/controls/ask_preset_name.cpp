/*
 * Asks the questions that saving and loading effect presets need: one for a name that can also be
 * a file name, and two for a file to write or read. The name is asked for again until it passes or
 * the user cancels. Both file questions go through AskPath, which reads the starting folder before
 * the panel and stores it afterwards, each under its own settings key.
 */
#include "controls/ask_preset_name.h"

#include "controls/ask_text.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "windows/dialogs/message_box.h"
#include "windows/file_panels.h"

static constexpr std::string_view kFilter = "Program File (*.aupreset)", kExtension = "aupreset";

bool LAskPresetName(std::string& name, platform::View* parent)
{
    // Works on a copy, so a cancelled question leaves the caller's name untouched.
    std::string text = name;
    while (LAskText(text, "Preset Name", parent, "Enter the name of the preset:", "effects")) {
        const std::string valid = LMakeValidFileName(text);
        // Comes before the test for validity, so that a name of nothing but spaces gets the
        // message about an empty name.
        if (TrimSpaces(text).empty()) {
            LMessageBox(parent, "Please enter a name for the preset", "No Name Entered").Run();
        } else if (valid != text) {
            LMessageBox(parent,
                "The name you have chosen contains one or more of the following invalid characters: \\ / < > | : \" * "
                "? "
                "Please choose another name or accept the new suggested name.",
                "Invalid Name")
                .Run();
            // The corrected name stands in the field the next time round, where it can be accepted
            // or changed.
            text = valid;
        } else {
            name = text;
            return true;
        }
    }
    return false;
}

template<class Ask>
static bool AskPath(const char* folder_key, Ask ask)
{
    std::string folder = LSettings::GetString("Settings", folder_key, LGetDocumentsFolder());
    if (!ask(folder))
        return false;
    // A cancelled panel has returned by now and leaves the remembered folder as it was.
    LSettings::SetString("Settings", folder_key, folder);
    return true;
}

bool LAskPresetExportPath(std::string& path, platform::View* parent)
{
    return AskPath("AUPresetsFolder", [&](std::string& folder) {
        return LBrowseForSaveFile(parent, path, "Save Preset(s)", folder, kFilter, kExtension);
    });
}

bool LAskPresetImportPath(std::string& path, platform::View* parent)
{
    return AskPath("AUPresetImportFolder", [&](std::string& folder) {
        return LBrowseForFile(parent, path, "Import a Preset", folder, kFilter, kExtension);
    });
}
