/*
 * Sets up and closes the main window, keeps its capacity display current and runs work that was
 * put off. StartCapacityThread asks the drive, OnNotifyData stores the answer in m_disc and sets a
 * timer, and OnTimer then brings texts and commands up to date. Timers also hold back jobs while
 * menus are disabled. Until m_ready is set the capacity display leaves the controls alone, and the
 * family of the disc decides whether the tree or the list is asked for the selection.
 */
#include "app/main_dialog.h"

#include "app/command_line_options.h"
#include "app/commands.h"
#include "app/main_tables.h"
#include "authoring/current_template.h"
#include "compilation/capacity.h"
#include "compilation/file_to_add.h"
#include "discrec/drives/drive_list.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/url_encoding.h"
#include "painting/gui_color.h"
#include "platform/graphics/desktop.h"
#include "platform/ui/item_view.h"
#include "platform/ui/window.h"
#include "services/sharing.h"
#include "windows/dragging/received_folders.h"
#include "windows/modal_menus.h"

#include <algorithm>
#include <iterator>
#include <utility>

// The player gets a function that looks up m_person at each call, not the person itself, because
// OnDestroy exchanges that pointer.
MainDialog::MainDialog()
    : CommandLineRun(static_cast<CompilationWatcher*>(this))
    , m_songs(
          *this, {.track_bar = kTrackBar, .label = kFreeLabel, .time = kFreeValue},
          [this]() -> LPerson& { return *m_person; }, [this] { OnPlayOrStop(); })
{
    m_nobody = LNobody(&m_at_window);
    m_person = &m_at_window;
}

MainDialog::~MainDialog()
{
    KillAllTimers();
    ReleaseImpl();
}

void MainDialog::OnInitDialog()
{
    SetMainMenu(MainMenuRows(), MainAccelerators());
    m_tool_bar.Create(*this, MainToolBarTabs(), MainAccelerators());
    AddShareItems(m_tool_bar);
    CreateControls();
    ShowRelatedPrograms();
    LDragDropHandler::Attach(this);
    m_status_bar.SetPartText(0, LFormat("Orvelle Disc Burning %s", kProgramVersion));
    SetSleepCommand(kComputerFallsAsleep);
    SetVolumeMountedCommand(kVolumeMounted, true);
    SetVolumeUnmountedCommand(kVolumeUnmounted, true);

    // Belongs after CreateControls and before NewCompilation: PlaceControls and UpdateCapacityText
    // return at once without it, and the new compilation has to reach the controls.
    m_ready = true;
    NewCompilation();
    SetFocus(IsFamily(DiscFamily::Data) ? kTree : kList);
    StartCapacityThread();
    SetTimer(kStartUpWizard, 1000);
}

platform::ItemView& MainDialog::Rows() const
{
    return static_cast<platform::ItemView&>(*GetItem(IsFamily(DiscFamily::Data) ? kTree : kList));
}

// No item, or one without data, stands for the root, so callers get a node even when nothing is
// selected.
LFileSystemNode* MainDialog::NodeOf(LTreeItem item) const
{
    auto* node = item ? static_cast<LFileSystemNode*>(TreeGetItemData(kTree, item)) : nullptr;
    return node ? node : m_compilation->files.GetRoot();
}

LFileSystemNode& MainDialog::SelectedFolder() const
{
    LFileSystemNode* const selected = NodeOf(TreeGetSelectedItem(kTree));
    // After a removal the selection sits on a neighbor that nobody chose. If a file in folder A
    // was removed and its subfolder B is now selected, the answer is A, not B. The root counts as
    // chosen, as it has no parent to go to.
    const bool is_chosen = !m_is_beside_removed || !selected->Parent();
    return selected->IsFolder() && is_chosen ? *selected : *selected->Parent();
}

std::optional<size_t> MainDialog::SelectedRow() const
{
    const int32_t row = ListGetSelectedRow(kList);
    return row < 0 ? std::nullopt : std::optional<size_t>(row);
}

int32_t MainDialog::SelectedCount() const
{
    // The tree has one selected item at most, so the comparison gives 0 or 1.
    return IsFamily(DiscFamily::Data) ? TreeGetSelectedItem(kTree) != nullptr : ListGetSelectedCount(kList);
}

void MainDialog::NewCompilation()
{
    m_on_tool_page = false;
    CommandLineRun::NewCompilation();
    // Deleted and made again, so that no files of the previous menu template stay behind.
    LDeleteFolder(LGetCurrentTemplateFolder());
    LCreateFolder(LGetCurrentTemplateFolder());
}

int MainDialog::HandleArguments(const std::vector<std::string>& arguments, std::string& result)
{
    if (m_busy) {
        result = ReasonToWait();
        return -1;
    }
    std::vector<std::string> opened; // by the file manager
    // Paths count as opened only if there is no option but -show. For "-show a.mp3" that is a.mp3;
    // with another option the list stays empty and Run alone deals with the arguments.
    if (std::ranges::none_of(FindOptions(arguments), [&](size_t i) { return arguments[i] != "-show"; }))
        std::ranges::copy_if(arguments, std::back_inserter(opened), [](const auto& path) { return path != "-show"; });
    std::ranges::transform(opened, opened.begin(), FindWholePath);
    // The person may want an image written.
    if (opened.size() == 1 && LGetFileKind(opened[0]) == LFileKind::DiscImage && !ShowsFiles()) {
        // The wizard's timer is stopped first, or it could come up while the person decides about
        // the image.
        StopWizard();
        AddPaths({.paths = opened});
        return 0;
    }
    // Counted before Run adds anything, since TellWhatSuited needs the number from before.
    const size_t rows = m_compilation->RowCount();
    const int answer = Run(arguments, result);
    if (answer == 0)
        TellWhatSuited(opened, rows);
    return answer;
}

void MainDialog::SetHidden(bool hidden)
{
    if (hidden)
        GetNativeWindow()->miniaturize();
    else
        BringToFront();
}

void MainDialog::ShowChanges()
{
    UpdateCapacityText();
    ShowAspect(); // a DVD's may follow the first film
    UpdateListBackground();
    OnUpdate();
}

void MainDialog::UpdateCapacityText()
{
    // While a song plays, the player writes its time into the same label and value.
    if (!m_ready || m_songs.IsPlaying())
        return;
    const int drive = m_image_target.empty() ? m_burn_settings.CDDrive : kImageFileDrive;
    const CapacityText text = DescribeCapacity(m_compilation.Content(), m_disc, drive, m_burn_settings);
    constexpr platform::Color kWarning = {255, 0, 0}, kWarningOnDark = {255, 125, 115};
    const platform::DesktopColors desktop = platform::desktopColors();
    // A window color with green below 128 is taken as dark and gets the lighter red.
    const platform::Color warning = desktop.window.green < 128 ? kWarningOnDark : kWarning;
    StaticTextSetText(kFreeLabel, text.free.label);
    StaticTextSetColor(kFreeLabel, LGuiColor{text.free.is_warning ? warning : desktop.windowText});
    StaticTextSetText(kFreeValue, text.free.value);
    StaticTextSetText(kUsedLabel, "Total Used:");
    StaticTextSetText(kUsedValue, text.used);
    m_capacity_bar.SetFraction(text.ratio);
    if (text.needs_other_disc)
        SetTimer(kLookAtDiscAgain, 3000); // only discs with files tell when they are put in
}

void MainDialog::OnDestroy()
{
    // Comes before Close, so that whatever the player still asks goes to m_nobody and not to a
    // window that is closing.
    m_person = &m_nobody;
    m_songs.Close();
    KillAllTimers();
    // Waits for the thread to end, as it reports to this object.
    m_capacity_thread.StopAndWait();
    LDeleteReceivedFolders();
}

// For the page that thanks a new user.
static void RememberDrives(const LDiscCapacity& disc)
{
    const std::string known = LSettings::GetString("Settings", "ThanksCustom");
    LQueryMap facts = LParseQueryString(known);
    if (disc.blu_ray_drive_found)
        facts.Set("bddrive", "true");
    if (disc.dvd_drive_found)
        facts.Set("dvddrive", "true");
    // Facts are only added, so a drive once seen stays known after it is unplugged. The setting is
    // written only if the text has changed.
    if (const std::string now = LMakeQueryString(facts); now != known)
        LSettings::SetString("Settings", "ThanksCustom", now);
}

void MainDialog::OnNotifyData(int32_t, const void*, int64_t)
{
    m_disc = m_capacity_thread.Result();
    RememberDrives(m_disc);
    SetTimer(kCapacityOnce, 20);
    const bool is_in_use = m_disc.error == kDriveNotOpened; // by another program
    const bool has_drive = m_burn_settings.CDDrive != kImageFileDrive;
    const bool waits_for_erasable = has_drive && m_on_tool_page && !IsErasableMedia(m_disc.media);
    // Keeps looking: the timer leads to LookAtDiscAgain, which asks the thread, whose answer comes
    // back here, until none of the three reasons holds.
    if (m_burn_settings.AbsentDrive || is_in_use || waits_for_erasable)
        SetTimer(kLookAtDiscAgain, 3000);
}

// Whatever should happen again, or has to wait, sets its own timer anew.
void MainDialog::OnTimer(int32_t id)
{
    const bool is_job = id == kWriteImageLater || id == kCopyDiscLater;
    if (is_job && LMenusAreDisabled()) // another start of the program was faster
        return SetTimer(id, 200);
    switch (id) {
    case kCapacityWhileAdding:
        UpdateCapacityText();
        SetTimer(kCapacityWhileAdding, 2000);
        break;
    case kCapacityOnce:
        UpdateCapacityText();
        OnUpdate();
        break;
    case kWriteImageLater: {
        const std::string image = m_images_to_write.front();
        m_images_to_write.pop_front();
        // The next image is scheduled before this one is written. If its timer fires during the
        // job, the test at the top puts it off by 200 ms at a time while the menus are disabled.
        if (!m_images_to_write.empty())
            SetTimer(kWriteImageLater, 0);
        WriteIsoToDisc(image);
        break;
    }
    case kCopyDiscLater:
        CopyDisc();
        break;
    // Tries again at intervals of 50 ms until the window is active and its menus work, then
    // decides once. A setting that was never stored is not "0" and lets the wizard appear.
    case kStartUpWizard:
        // Whoever has begun already needs no wizard.
        if (!IsActive() || LMenusAreDisabled()) // a file panel counts as the window
            SetTimer(kStartUpWizard, 50);
        else if (m_compilation->IsEmpty() && m_person->IsThere() &&
                 LSettings::GetString("Settings", "ShowWizard") != "0")
            OnNewDisc(true);
        break;
    case kLookAtDiscAgain:
        LookAtDiscAgain();
        break;
    case kFollowEditedFiles:
        if (m_busy || LMenusAreDisabled()) // a task works with the list
            return SetTimer(id, 300);
        // The exchange empties m_arrived_files before Follow starts, so names that arrive
        // meanwhile are kept for the next round.
        m_edited_files.Follow(m_compilation, std::exchange(m_arrived_files, {}));
        break;
    }
}

void MainDialog::LookAtDiscAgain()
{
    if (m_busy)
        return;
    if (m_burn_settings.FindChosenDrive())
        OnDriveChanged();
    StartCapacityThread();
}

void MainDialog::OnDriveChanged()
{
    // An image file has no drive that could fail, so an error left from the last drive must not
    // remain.
    if (m_burn_settings.CDDrive == kImageFileDrive)
        m_disc.error = kNoErrors;
    UpdateCapacityText();
    OnUpdate();
}
