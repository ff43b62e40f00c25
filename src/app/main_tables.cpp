/*
 * Lays out the main window's menu bar, shortcut keys and toolbar tabs as tables tied together by
 * command numbers. The same number, such as kAddFiles, stands in a menu row, a key row and on
 * three toolbar tabs, so a handler needn't know where a command came from. At compile time the
 * menu is held against kDiscLooks and kNormalizeLooks, and the toolbar against kDiscLooks. The row
 * arrays are static, since the spans handed out point into them. The Suite tab takes its texts
 * from the related programs at run time.
 */
#include "app/main_tables.h"

#include "app/disc_looks.h"
#include "services/related_programs.h"

#include <algorithm>

using platform::kAlt;
using platform::kCtrl;
using platform::kShift;

// Whether one of the tables has a row for each choice.
static constexpr bool CanChooseAll(const auto& choices, const auto&... tables)
{
    // A choice is covered when a row has its command; titles, order and doubled rows aren't
    // compared. An empty list of choices passes.
    return std::ranges::all_of(choices, [&](const auto& choice) {
        const auto is_it = [&choice](const auto& row) { return row.command == choice.command; };
        // The fold asks the tables from left to right and stops at the first hit: kMakeVideoDvd
        // isn't in kAudio but is in kVideo, so kData is no longer searched.
        return (std::ranges::any_of(tables, is_it) || ...);
    });
}

// The list is flat and the nesting lies in the order of the rows: -1 with a title opens a menu, -1
// alone closes the innermost open one, and 0 is a separator. Two closing rows follow the Launch
// programs, the first for Launch and the second for File. Without one of them, Burner would end up
// inside File.
std::span<const LMenuRow> MainMenuRows()
{
    // Being constexpr as well as static lets the assertions below read the rows while compiling.
    static constexpr LMenuRow kRows[] = {
        {-1, "&File"},
        {kNewDisc, "&New Disc..."},
        {0},
        {kAddFiles, "Add File(s)..."},
        {kAddFolder, "Add &Folder of Files..."},
        {kRemove, "Re&move"},
        {kRemoveAll, "Remove All"},
        {kRename, "Rename"},
        {kNewFolder, "New Fo&lder"},
        {0},
        {kOpenProject, "Open Project..."},
        {kSaveProject, "Save Project..."},
        {kSaveProjectAs, "Save Project As..."},
        {0},
        {kEditAudioFile, "Edit Audio..."},
        {kEditVideoFile, "Edit with Video Editor"},
        {kPlayCommand, "Play"},
        {kStopCommand, "Stop"},
        {0},
        {-1, "Launch"}, // named by MainDialog::ShowRelatedPrograms
        {kDocumentConverter, ""},
        {kMultitrackMixer, ""},
        {kPhotoEditor, ""},
        {kSlideshowProducer, ""},
        {kVideoConverter, ""},
        {kAudioConverter, ""},
        {kVideoEditor, ""},
        {kSoundEditor, ""},
        {kLabelDesigner, ""},
        {0},
        {kMorePrograms, "More Programs..."},
        {-1},
        {-1},
        {-1, "&Burner"},
        {kSelectBurner, "Select Burne&r..."},
        {kWriteToImageFile, "Write to Image File"},
        {0},
        {kEraseDisc, "&Erase Rewritable Disc"},
        {kEjectDisc, "E&ject Disc From Drive"},
        {kLoadDisc, "&Load Disc Into Drive"},
        {0},
        {kCreateIso, "&Create ISO Image from a Disc..."},
        {kWriteIso, "&Write ISO Image to a Disc..."},
        {0},
        {kBurnDisc, "&Burn CD..."},
        {kCopyDisc, "Co&py Disc..."},
        {-1},
        {-1, "&This Disc"},
        {kSetDiscLabel, "Set disc label"},
        {-1, "&Disc Type"},
        {kMakeAudioCd, "A&udio CD"},
        {kMakeMp3Cd, "&MP3 CD"},
        {kMakeMp3Dvd, "MP3 DVD"},
        {kMakeDataCd, "&Data CD"},
        {kMakeDataDvd, "Data D&VD"},
        {kMakeVideoDvd, "V&ideo DVD"},
        {kMakeDataBluRay, "Data &Blu-ray"},
        {kMakeVideoBluRay, "Video Blu-ray"},
        {-1},
        {0},
        {-1, "&Normalize Level"},
        {kNormalizeOff, "&Disable normalization"},
        {kNormalize80, "&80%"},
        {kNormalize90, "90%"},
        {kNormalize95, "&95%"},
        {kNormalize100, "&100%"},
        {-1},
        {-1, "&Chapters"},
        {kManageChapters, "Manage Chapters"},
        {kImportChapters, "Import from File"},
        {kClearChapters, "Clear all Chapters"},
        {-1},
        {-1},
    };
    // The types are listed by hand both here and in kDiscLooks. One added there without a row
    // above stops the build instead of silently missing from the menu.
    static_assert(CanChooseAll(kDiscLooks, kRows), "The menu offers all disc types.");
    // Neither the toolbar nor the key table has rows for the levels, so of these tables the menu
    // alone offers them.
    static_assert(CanChooseAll(kNormalizeLooks, kRows), "The menu offers all levels.");
    return kRows;
}

LAcceleratorTable MainAccelerators()
{
    // A key may stand in two rows: Ctrl+Y goes with kPlayCommand and kPlayFromMenu, Ctrl+T with
    // kStopCommand and kStopFromMenu, so a key doesn't identify one command. 'clos' and 'pref' are
    // written as letters because their names, kClose and kOptions, are local to main_window.cpp;
    // the letters must stay the same in both places.
    static const LAccelerator kKeys[] = {
        {{kCtrl | 'N'}, kNewDisc},
        {{kCtrl | 'A'}, kSelectAll},
        {{kAlt | 'A'}, kAddFiles},
        {{kCtrl | 'F'}, kAddFolder},
        {{LSpecialKey(platform::kKeyDelete)}, kRemove},
        {{LFunctionKey(2)}, kRename},
        {{kCtrl | LSpecialKey(platform::kKeyDelete)}, kRemoveAll},
        {{kCtrl | 'L'}, kNewFolder},
        {{kCtrl | 'E'}, kEditAudioFile},
        {{kCtrl | kShift | 'E'}, kEditVideoFile},
        {{kCtrl | 'Y'}, kPlayCommand},
        {{kCtrl | 'Y'}, kPlayFromMenu},
        {{kCtrl | 'T'}, kStopCommand},
        {{kCtrl | 'T'}, kStopFromMenu},
        {{kCtrl | 'X'}, kBurnDisc},
        {{kCtrl | 'U'}, kMakeAudioCd},
        {{kCtrl | 'D'}, kMakeDataCd},
        {{kCtrl | kShift | 'O'}, kMakeMp3Dvd},
        {{kCtrl | kShift | 'T'}, kMakeDataDvd},
        {{kCtrl | 'I'}, kMakeVideoDvd},
        {{kCtrl | 'B'}, kMakeDataBluRay},
        {{kCtrl | 'K'}, kMakeVideoBluRay},
        {{kCtrl | 'J'}, kMakeMp3Cd},
        {{kCtrl | 'R'}, kSelectBurner},
        {{kCtrl | 'G'}, kWriteToImageFile},
        {{kCtrl | 'W'}, 'clos'},
        {{kCtrl | 'P'}, kCopyDisc},
        {{kCtrl | 'O'}, kOpenProject},
        {{kCtrl | 'S'}, kSaveProject},
        {{kCtrl | kShift | 'S'}, kSaveProjectAs},
        {{kCtrl | kShift | 'I'}, kImportChapters},
        {{kCtrl | 'C'}, kClearChapters},
        {{kCtrl | ','}, 'pref'},
    };
    return kKeys;
}

static LToolBarItem RelatedItem(int32_t command, int32_t image)
{
    // The command must have an entry among the related programs, because the pointer is
    // dereferenced at once. Title and description come from that entry; the image number is given
    // by the caller.
    const RelatedProgram& program = *FindRelatedProgram(command);
    return {LToolBarItem::Style::Button, command, image, program.title, program.description};
}

std::span<const LToolBarTab> MainToolBarTabs()
{
    using Style = LToolBarItem::Style;
    // These shared items are copied into the arrays below, so Remove, for example, looks the same
    // on the Audio, Video and Data tabs. Add File(s) and Add Folder are written out on each of the
    // three, as their descriptions differ.
    constexpr LToolBarItem kSeparator = {Style::Separator};
    constexpr LToolBarItem kRemoveItem = {Style::Button, kRemove, 388, "Remove", "Remove the selection"};
    constexpr LToolBarItem kRemoveAllItem = {Style::Button, kRemoveAll, 389, "Remove All", "Empty the compilation"};
    constexpr LToolBarItem kNewDiscItem = {Style::Button, kNewDisc, 386, "New Disc", "Create a New Compilation"};
    constexpr LToolBarItem kCopyDiscItem = {Style::Button, kCopyDisc, 376, "Copy Disc", "Copy a Disc"};

    static constexpr LToolBarItem kAudio[] = {
        {Style::Radio, kMakeAudioCd, 374, "Audio CD", "Create a Music CD"},
        {Style::Radio, kMakeMp3Cd, 384, "MP3 CD", "Create an MP3 CD"},
        {Style::Radio, kMakeMp3Dvd, 385, "MP3 DVD", "Create an MP3 DVD"},
        kSeparator,
        {Style::Button, kAddFiles, 372, "Add File(s)", "Add audio file(s) to Project"},
        {Style::Button, kAddFolder, 373, "Add Folder", "Add folder of audio files"},
        kRemoveItem,
        kRemoveAllItem,
        kSeparator,
        kNewDiscItem,
        kCopyDiscItem,
    };
    static constexpr LToolBarItem kVideo[] = {
        {Style::Radio, kMakeVideoDvd, 391, "Video DVD", "Create a DVD Video"},
        {Style::Radio, kMakeVideoBluRay, 390, "Video Blu-ray", "Create a Blu-ray Video"},
        kSeparator,
        {Style::Button, kAddFiles, 372, "Add File(s)", "Add video file(s) to project"},
        {Style::Button, kAddFolder, 373, "Add Folder", "Add folder of video files"},
        kRemoveItem,
        kRemoveAllItem,
        kSeparator,
        kNewDiscItem,
        kCopyDiscItem,
    };
    static constexpr LToolBarItem kData[] = {
        {Style::Radio, kMakeDataCd, 379, "Data CD", "Create a Data CD"},
        {Style::Radio, kMakeDataDvd, 380, "Data DVD", "Create a Data DVD"},
        {Style::Radio, kMakeDataBluRay, 378, "Data Blu-ray", "Create a Data Blu-ray"},
        kSeparator,
        {Style::Button, kAddFiles, 372, "Add File(s)", "Add file(s) to project"},
        {Style::Button, kAddFolder, 373, "Add Folder", "Add folder of files"},
        {Style::Button, kNewFolder, 387, "New Folder", "Create a New Folder"},
        kRemoveItem,
        kRemoveAllItem,
        kSeparator,
        kNewDiscItem,
        kCopyDiscItem,
    };
    // The three tabs are checked as one, so a type may stand on whichever suits it, as
    // kMakeAudioCd does on Audio and kMakeDataCd on Data.
    static_assert(CanChooseAll(kDiscLooks, kAudio, kVideo, kData), "The toolbar offers all disc types.");
    static constexpr LToolBarItem kIso[] = {
        {Style::Button, kCreateIso, 377, "Create ISO", "Create ISO Image from a Disc"},
        {Style::Button, kWriteIso, 392, "Write ISO", "Write ISO Image to a Disc"},
    };
    // 'pref' is the kOptions of main_window.cpp: this button, Ctrl+comma and the Settings row of
    // the application menu send the same command.
    static constexpr LToolBarItem kTools[] = {
        {Style::Button, 'pref', 371, "Settings", "Settings"},
        {Style::Button, kEraseDisc, 382, "Erase disc", "Erase Rewritable Disc"},
        {Style::Button, kEjectDisc, 381, "Eject disc", "Eject Disc from Drive"},
        {Style::Button, kLoadDisc, 383, "Load disc", "Load Disc into Drive"},
    };
    // Not constexpr, because RelatedItem looks the programs up when it runs. The rows are filled
    // on the first call of MainToolBarTabs and kept for later calls.
    static const LToolBarItem kSuite[] = {
        RelatedItem(kDocumentConverter, 409),
        RelatedItem(kMultitrackMixer, 410),
        RelatedItem(kPhotoEditor, 411),
        RelatedItem(kVideoEditor, 412),
        RelatedItem(kSoundEditor, 413),
        RelatedItem(kAudioConverter, 414),
        RelatedItem(kVideoConverter, 415),
        RelatedItem(kSlideshowProducer, 416),
        RelatedItem(kLabelDesigner, 408),
    };
    // Has to come after kSuite: local statics are initialised in the order in which control
    // reaches them.
    static const LToolBarTab kTabs[] = {{"Audio", kAudioTab, kAudio}, {"Video", kVideoTab, kVideo},
        {"Data", kDataTab, kData}, {"ISO", kIsoTab, kIso}, {"Tools", kToolsTab, kTools}, {"Suite", kSuiteTab, kSuite}};
    return kTabs;
}
