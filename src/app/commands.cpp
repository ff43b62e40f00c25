/*
 * Carries out commands by their number and works out which of them can be given at the moment.
 * OnCommand sends a number to one method or, where it has no case for it, through a chain of other
 * takers down to the base class. The methods work on m_compilation, m_songs and m_on_tool_page,
 * and OnUpdate derives the state of the commands and controls from these. Whatever would discard
 * the project goes through AskToSave first, where true means that the caller may go on.
 */
#include "app/commands.h"

#include "app/disc_looks.h"
#include "app/main_dialog.h"
#include "app/main_tables.h"
#include "app/mp3_settings_dialog.h"
#include "app/new_disc_dialog.h"
#include "app/normalize_level_dialog.h"
#include "app/options_dialog.h"
#include "app/volume_label_dialog.h"
#include "audioformats/mp3_encoder_settings.h"
#include "compilation/adding.h"
#include "compilation/mp3_disc.h"
#include "discrec/burnui/cd_text_dialog.h"
#include "discrec/burnui/select_burner_dialog.h"
#include "discrec/drives/drive_list.h"
#include "foundation/settings/settings.h"
#include "platform/ui/item_view.h"
#include "platform/ui/power.h"
#include "platform/ui/window.h"
#include "services/consent.h"
#include "services/related_programs.h"
#include "services/suite_launcher.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/menus/main_menu.h"

#include <algorithm>

void MainDialog::OnCommand(int32_t command, int32_t extra)
{
    if (IsMenuItemEnabled(command)) // else it comes from a control or a timer
        CountCommand(command);
    switch (command) {
    case kNewDisc:
        OnNewDisc();
        break;
    case kAddFiles:
        OnAddFiles();
        break;
    case kAddFolder:
        OnAddFolder();
        break;
    case kNewFolder:
        OnNewFolder();
        break;
    case kRename:
        OnRename();
        break;
    case kRemove:
        RemoveSelected();
        break;
    case kRemoveAll:
        RemoveAll(true);
        break;
    case kSelectAll:
        ListSelectAll(kList);
        break;
    case kSetDiscLabel:
        OnSetDiscLabel();
        break;
    case kSaveProject:
        SaveProject();
        break;
    case kSaveProjectAs:
        SaveProject(true);
        break;
    case kOpenProject:
        ChooseProject();
        break;

    case kNormalizeChosen:
        // The row is used as an index into kNormalizeLooks, so the list must be filled in the
        // order of that table: row 2 gives 90 percent. A negative row means that nothing is
        // chosen.
        if (const int32_t item = PullDownGetSelection(kNormalizeList); item >= 0)
            SetNormalizeLevel(kNormalizeLooks[item].percent);
        break;
    case kAspectChosen:
        StoreAspect();
        break;
    case kFileSystemChosen:
        // Only the file system changes; the class of disc is taken from the present type, so a
        // data DVD stays a data DVD. On other families the choice has no effect.
        if (const int32_t item = PullDownGetSelection(kFileSystemList); item >= 0 && IsFamily(DiscFamily::Data))
            ChangeDiscType(GetDataType(GetDiskTypeClass(m_compilation->disk_type), kFileSystemLooks[item].file_system));
        break;

    case kSelectBurner:
        ChooseDrive();
        break;
    case kWriteToImageFile:
        ChooseImageFile();
        break;
    case kEjectDisc:
        OpenOrCloseDrive(false);
        break;
    case kLoadDisc:
        OpenOrCloseDrive(true);
        break;
    case kEraseDisc:
        EraseDisc(false);
        break;
    case kCreateIso:
        CreateIsoFromDisc();
        break;
    case kWriteIso:
        WriteIsoToDisc();
        break;
    case kBootSectors:
        SaveBootSectors();
        break;
    case kCopyDisc:
        CopyDisc();
        break;
    case kBurnDisc:
        if (IsFocusEditable() && !Rows().waitsForOtherText())
            CommitText(); // an assistive program presses the button while a name is being typed
        // The rows are asked again because CommitText may have changed their answer. The page is
        // tested here too, since a command can arrive without its button.
        if (!m_on_tool_page && !Rows().waitsForOtherText()) // the click that ends a name also tells why it is refused
            Burn();
        break;
    case kComputerFallsAsleep:
        SetTimer(kLookAtDiscAgain, 3000); // timers stand still meanwhile, and the disc may be another one then
        break;
    case kVolumeMounted:
    case kVolumeUnmounted:
        LookAtDiscAgain();
        break;

    case kAudioTab:
        ChangeToFamily(DiscFamily::Audio);
        break;
    case kVideoTab:
        ChangeToFamily(DiscFamily::Video);
        break;
    case kDataTab:
        ChangeToFamily(DiscFamily::Data);
        break;
    case kIsoTab:
        // This tab stops the song, while the two below share the page but let it play on.
        m_songs.Stop();
        [[fallthrough]];
    case kToolsTab:
    case kSuiteTab:
        ShowToolPage();
        break;

    case kContextMenu:
        ShowContextMenu();
        break;
    case kSelectionChanged:
        m_is_beside_removed = false;
        if (const std::optional<size_t> row = SelectedRow())
            m_songs.Choose(*row);
        break;
    case kTrackBarMoved:
        m_songs.OnTrackBarMoved();
        break;
    case kStopCommand:
    case kStopFromMenu:
        m_songs.Stop();
        break;
    case kCdTextCommand:
        EditCdText();
        break;
    case kPlayCommand:
    case kPlayFromMenu:
        Play();
        break;
    case kNormalizeVolume:
        // The dialog hands back only whether it was confirmed; the level itself is read from the
        // settings, with 100 where none is stored.
        if (RunNormalizeLevelDialog(ContentView()))
            SetNormalizeLevel(LSettings::GetInt32("Settings", "NormalizeLevel", 100));
        break;
    case kMp3SettingsCommand: {
        MP3EncoderSettings settings;
        settings.Load();
        if (!LRunMP3EncoderOptionsDialog(settings, ContentView()))
            break;
        // Whoever lacks room on the disc sees what it has brought, or why it brings nothing.
        const BurnErrorCode result = BringMp3FilesToLevel(m_at_work, m_compilation);
        // Done after a failure or a cancel as well, because some songs may have been converted by
        // then.
        UpdateCapacityText();
        // A cancel is the person's own doing and needs no message.
        if (result != kNoErrors && result != kCanceled)
            m_person->Ask({.text = "Not all songs could be converted.\n\n" + result.message,
                .caption = "Conversion error",
                .kind = LQuestion::Kind::Error});
        break;
    }
    case kVideoSettingsCommand:
        EditVideoSettings();
        break;
    case kDiscMenu:
        CreateMenu();
        break;
    case kManageChaptersButton:
    case kManageChapters:
        ManageChapters();
        break;
    case kImportChapters:
        ImportChapters();
        break;
    case kClearChapters:
        ClearChapters();
        break;
    case kMorePrograms:
        RunSuiteLauncher(ContentView(), "Audio");
        break;
    case kStopOffers:
        LStopAsking();
        break;
    case kEditAudioFile:
    case kEditVideoFile:
        EditInSiblingEditor();
        break;
    default:
        // The menu items for levels have no cases of their own, so a new row in kNormalizeLooks
        // works without a change here. Command 123, kNormalize90, ends as SetNormalizeLevel(90).
        for (const NormalizeLook& look : kNormalizeLooks)
            if (look.command == command)
                return SetNormalizeLevel(look.percent);
        // Each of the three tells whether it took the command, and the first that did ends the
        // chain. The base class sees only what all of them refused.
        if (!ChooseDiscType(command) && !StartRelatedProgram(command) && !m_help_links.OnCommand(command))
            LMainWindow::OnCommand(command, extra);
    }
}

// Needs exactly one selected row on a disc page that isn't a data disc. It tests this itself, as a
// double call or a sent command need not have passed CanPlay.
void MainDialog::Play()
{
    const std::optional<size_t> row = SelectedRow();
    if (m_on_tool_page || IsFamily(DiscFamily::Data) || !row || ListGetSelectedCount(kList) != 1)
        return;
    if (IsFamily(DiscFamily::Video))
        WatchFilm(*row);
    else if (*row < m_compilation->tracks.size())
        m_songs.Play(*row, m_compilation->tracks[*row]);
}

// The controls are brought up to date in both cases. The rest is for the end of a song only, since
// the capacity text shares its place with the position.
void MainDialog::OnPlayOrStop()
{
    OnUpdate();
    if (m_songs.IsPlaying())
        return;
    UpdateCapacityText(); // in place of the position
    LookForChangedFiles();
}

// A project that was changed and then emptied counts as nothing to save, so adding a file and
// removing it again raises no question.
bool MainDialog::HasUnsavedWork() const
{
    return m_compilation.HasChanged() && !m_compilation->IsEmpty();
}

// Returns true when the caller may go on: nothing was unsaved, the project was saved, or the
// person declined to save it. A save that doesn't succeed gives false, so the work isn't dropped.
bool MainDialog::AskToSave(const char* text, const char* caption, bool can_cancel)
{
    if (IsFocusEditable())
        CommitText(); // the last name may still be typed
    if (!HasUnsavedWork())
        return true;
    // The answers are positions in the list of buttons. kClosed lies beyond both lists, so closing
    // the box matches no button and gives false; with nobody there to ask, kNobody lets the caller
    // go on unsaved.
    constexpr int kSave = 0, kClosed = 3, kNobody = -1;
    // Must match the buttons below: "No" is 1 in the short list, but in the long one 1 is "Cancel"
    // and "Don't Save" is 2.
    const int dont_save = can_cancel ? 2 : 1;
    std::vector<std::string> buttons = {"Save Project", "No"};
    if (can_cancel)
        buttons = {"Save", "Cancel", "Don't Save"};
    const int answer = m_person->Ask(
        {.text = text, .caption = caption, .buttons = buttons, .if_closed = kClosed, .if_nobody = kNobody});
    if (answer == kSave)
        return SaveProject();
    return answer == dont_save || answer == kNobody;
}

// This box has no cancel button, yet closing it still returns false and stops what the caller was
// about to do.
bool MainDialog::AskToSaveProject()
{
    return AskToSave("Your project has been modified, would you like to save it?", "Save Project", false);
}

bool MainDialog::OnCancel()
{
    return AskToSave("The current project has not been saved.  Would you like to save the project before exiting?",
        "Confirm Exit", true);
}

void MainDialog::OnNewDisc(bool at_start)
{
    // Both questions come before anything is touched, so whoever backs out of either keeps the
    // compilation and the song that plays.
    if (!AskToSaveProject() || !RunNewDiscDialog(ContentView(), at_start))
        return;
    m_songs.Stop();
    NewCompilation(); // before the files of another start, which has waited for the answer
}

void MainDialog::OnSetDiscLabel()
{
    std::string label = m_compilation->files.Label();
    if (RunVolumeLabelDialog(ContentView(), label))
        NameDisc(label);
}

void MainDialog::OnOptions()
{
    if (!RunOptionsDialog(ContentView()))
        return;
    // The level and the burn settings are also held in memory, so they are taken over from the
    // stored settings once the dialog is confirmed.
    SetNormalizeLevel(LSettings::GetInt32("Settings", "NormalizeLevel", 100));
    m_burn_settings.Load();
}

// The dialog works on a copy of the texts, so a cancel leaves the compilation as it was. Texts and
// tracks belong together by position; the dialog must therefore return as many tracks as it was
// given, in the same order.
void MainDialog::EditCdText()
{
    CdText text{.album_title = m_compilation->album_title, .album_artist = m_compilation->album_artist, .tracks = {}};
    for (const LAudioCDTrack& track : m_compilation->tracks)
        text.tracks.push_back({track.title, track.artist, track.genre});
    if (!RunCdTextDialog(ContentView(), text))
        return;

    m_compilation.SetAlbum(text.album_title, text.album_artist);
    for (size_t i = 0; i < m_compilation->tracks.size(); i++) {
        LAudioCDTrack track = m_compilation->tracks[i];
        track.SetTexts(text.tracks[i].title, text.tracks[i].artist, text.tracks[i].genre);
        // A track whose title was left empty keeps its old name, so that its row doesn't go blank.
        if (!track.title.empty())
            track.name = track.title;
        m_compilation.SetTrack(i, std::move(track));
    }
}

void MainDialog::ShowToolPage()
{
    // Set before the calls below, because OnUpdate enables commands by this flag.
    m_on_tool_page = true;
    HideDiscTypeControls();
    OnUpdate();
    LayOut();
    LookAtDiscAgain(); // one that was put in by hand may be erasable
}

void MainDialog::ShowContextMenu()
{
    const DiscFamily family = m_compilation->Family();
    LMenu menu(MainAccelerators());
    menu.Create(this);
    menu.AddItem(kAddFiles, "&Add...");
    menu.AddItem(kAddFolder, "Add &Folder of Files...");
    menu.AddItem(kRemove, "Remove");
    menu.AddItem(kRemoveAll, "Remove All");
    menu.AddItem(kRename, "Rename");
    if (family == DiscFamily::Data) {
        menu.AddSeparator();
        menu.AddItem(kNewFolder, "New Folder");
    } else {
        menu.AddItem(kPlayFromMenu, "Play");
    }
    if (family == DiscFamily::Audio)
        menu.AddItem(kStopFromMenu, "Stop");
    // Data discs have no editor of their own, and without a selection there would be nothing to
    // edit, so the item is left out rather than greyed.
    if (family != DiscFamily::Data && ListGetSelectedCount(kList) > 0)
        menu.AddItem(family == DiscFamily::Audio ? kEditAudioFile : kEditVideoFile,
            LFormat(
                "&Edit with %s", FindRelatedProgram(family == DiscFamily::Audio ? kSoundEditor : kVideoEditor)->title));
    if (family == DiscFamily::Video) {
        menu.AddSeparator();
        menu.AddItem(kManageChapters, "Manage Chapters");
        menu.AddItem(kImportChapters, "Import Chapters from File");
        menu.AddItem(kClearChapters, "Clear all Chapters");
    }
    // The states are copied from the main menu, so that both menus agree. The list also names
    // items that this family's menu wasn't given.
    for (int32_t command : {kAddFiles, kAddFolder, kRemove, kRemoveAll, kRename, kEditAudioFile, kEditVideoFile,
             kManageChapters, kImportChapters, kClearChapters})
        menu.EnableItem(command, IsMenuItemEnabled(command));
    if (family == DiscFamily::Data && TreeGetSelectedItem(kTree) == TreeGetRoot(kTree))
        menu.EnableItem(kRename, false); // the disc has its own command
    // Play and Stop have numbers of their own in this menu and take the state of their
    // counterparts in the main menu.
    menu.EnableItem(kPlayFromMenu, IsMenuItemEnabled(kPlayCommand));
    menu.EnableItem(kStopFromMenu, IsMenuItemEnabled(kStopCommand));
    menu.PopupAt(*this, nullptr, Rows().menuLocation());
}

void MainDialog::OnUpdate()
{
    if (!m_ready)
        return;
    // The hold on logging out is asked for once, when unsaved work appears, and let go by the
    // nullptr when it is gone. If the platform grants none, the two sides still differ and the
    // next update asks again.
    if (HasUnsavedWork() != bool(m_stay_logged_in))
        m_stay_logged_in = HasUnsavedWork() ? platform::preventLogout("The project is not saved.") : nullptr;
    EnableCommands();
    ShowControls();
}

bool MainDialog::CanPlay() const
{
    return !m_on_tool_page && !IsFamily(DiscFamily::Data) && SelectedCount() == 1 && !m_songs.IsPlaying();
}

void MainDialog::EnableCommands()
{
    const bool is_audio = IsFamily(DiscFamily::Audio), is_video = IsFamily(DiscFamily::Video);
    const bool is_data = IsFamily(DiscFamily::Data), on_page = !m_on_tool_page;
    const bool is_empty = m_compilation->IsEmpty();
    const int32_t selected = SelectedCount();
    // The root of the tree stands for the disc itself and can't be removed.
    const bool can_remove = selected > 0 && !(is_data && TreeGetSelectedItem(kTree) == TreeGetRoot(kTree));
    const bool has_drive = m_burn_settings.CDDrive != kImageFileDrive;
    const bool can_add = on_page && !IsAudioCdFull(m_compilation.Content());
    const std::optional<size_t> film = SelectedFilm();
    // A film with a single chapter has nothing to clear; from two on the command is enabled.
    const bool has_chapters = film && m_compilation->films[*film].chapters.GetCount() > 1;

    struct Command {
        int32_t id;
        bool enabled;
    };
    // The first entry names Command so that the type of the list can be deduced, and the others
    // can do with braces. Renaming and labelling depend on the disk type kAudioCd, not on the
    // audio family. Erasing needs a real drive, erasable media and a disc that is present.
    for (const Command& command :
        {Command{kNewFolder, is_data && on_page}, {kSaveProject, !is_empty}, {kSaveProjectAs, !is_empty},
            {kEraseDisc, has_drive && IsErasableMedia(m_disc.media) && m_disc.error != kNoDisc},
            {kSetDiscLabel, m_compilation->disk_type != kAudioCd && on_page}, {kAddFiles, can_add},
            {kAddFolder, can_add}, {kRename, on_page && m_compilation->disk_type != kAudioCd && selected == 1},
            {kRemove, on_page && can_remove}, {kRemoveAll, on_page && !is_empty}, {kBurnDisc, on_page && !is_empty},
            {kEjectDisc, has_drive}, {kLoadDisc, has_drive}, {kPlayCommand, CanPlay()},
            {kEditAudioFile, on_page && is_audio && selected == 1},
            {kEditVideoFile, on_page && is_video && selected == 1}, {kStopCommand, m_songs.IsPlaying()},
            {kManageChapters, is_video && selected == 1}, {kImportChapters, is_video && selected == 1},
            {kClearChapters, has_chapters}})
        m_tool_bar.EnableCommand(command.id, command.enabled);
    // An audio CD is never shown as going to an image file: with kImageFileDrive chosen, a data CD
    // checks the image item, but an audio CD checks the burner.
    const bool to_image = !has_drive && m_compilation->disk_type != kAudioCd;
    CheckMenuItem(kSelectBurner, !to_image);
    CheckMenuItem(kWriteToImageFile, to_image);
    LMainMenuEnableSubmenu("&Normalize Level", is_audio);
    // Opens for several films too, although managing and importing chapters need exactly one.
    LMainMenuEnableSubmenu("&Chapters", is_video && selected > 0);
}
