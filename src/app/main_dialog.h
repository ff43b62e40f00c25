#pragma once

#include "app/capacity_bar.h"
#include "app/command_line_run.h"
#include "app/file_states.h"
#include "app/main_window.h"
#include "app/song_player.h"
#include "compilation/edited_files.h"
#include "controls/cool_button_container.h"
#include "controls/help_links.h"
#include "controls/list_handlers.h"
#include "discrec/drives/capacity_thread.h"
#include "discrec/drives/disk_burn_settings.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/painting/picture_controls.h"
#include "windows/timer_owner.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

struct LBurnSettingsQuestion;

namespace platform {
class Item;
class ItemView;
} // namespace platform

// The main window, which shows a compilation. One source file for each topic; its functions stand under its name below.
//
//   main_dialog.cpp     the window, timers
//   main_controls.cpp   its controls: made, placed, shown
//   commands.cpp        commands, and what is enabled
//   disc_type_look.cpp  how the disc type is shown
//   views.cpp           tree and list, dragging
//   chosen_files.cpp    files that are chosen or dropped
//   names.cpp           renaming, removing
//   films.cpp           watching films, and their chapters
//   video_settings.cpp  how films are encoded, and the shape of the television
//   disc_menu.cpp       the menu of a video disc
//   disc_jobs.cpp       burning, images, copies, erasing
//   image_target.cpp    where images go
//   project_files.cpp   which project is saved or opened
//   other_programs.cpp  editors, labels and others, and what they have changed
//
// Songs are played by its SongPlayer. What command lines ask for is done by CommandLineRun, from which it derives.
// Menus and toolbar are tables in main_tables.cpp, and what is offered for a disc those in disc_looks.h.
//
// A long job runs on the main thread in a progress window that keeps the interface alive. Requests from outside
// (another start of the program, an opened document) wait until it is done.
class MainDialog : public LMainWindow,
                   private CompilationWatcher,
                   private CommandLineRun,
                   private LTimerOwner,
                   private LListViewDragHandler,
                   private LListViewLabelEditHandler,
                   private LTreeViewDragHandler,
                   private LTreeViewLabelEditHandler,
                   private LDragDropHandler,
                   private LQueuedNotifyDataHandler {
public:
    MainDialog();
    ~MainDialog() override;

    void OnInitDialog() override;
    void OnDestroy() override;
    bool OnCancel() override; // asks to save what was changed
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    void OnActivate() override;
    void OnDeactivate() override;

private:
    enum Control : int32_t {
        kTree = 101,
        kList = 102,
        kCapacityGauge = 104,
        kTrackBar = 105,
        kEditAudio = 132,
        kMenuButton = 134,
        kEditVideo = 138,
        kCdTextButton = 140,
        kChaptersButton = 141,
        kNormalizeButton = 142,
        kVideoSettings = 143,
        kNormalizeList = 144,
        kAspectList = 145,
        kFileSystemList = 146,
        kMp3Settings = 147,
        kFreeLabel = 201,
        kUsedLabel = 202,
        kFreeValue = 203,
        kUsedValue = 204,
        kPullDownLabel = 205,
        kPlayButton = 1003,
        kStopButton = 1007,
        kBurnButton = 2005,
        kLogo = 6010,
    };

    enum Column : int32_t {
        kNameColumn,
        kPathColumn,
        kDurationColumn,
        kTitleNumberColumn,
        kChapterColumn,
        kColumnCount
    };

    enum Timer : int32_t {
        kCapacityWhileAdding = 2,
        kCapacityOnce = 3,
        kWriteImageLater = 6,
        kCopyDiscLater = 9,
        kStartUpWizard = 10,
        kLookAtDiscAgain = 12,
        kFollowEditedFiles = 13,
    };

    // main_dialog.cpp
    void NewCompilation() override;
    void ShowChanges(); // of the compilation or the drive: in texts, and in what is enabled
    void UpdateCapacityText();
    void OnDriveChanged();
    void LookAtDiscAgain(); // which may lie in a drive that was plugged in again
    bool IsFamily(DiscFamily family) const { return m_compilation->Family() == family; }
    platform::ItemView& Rows() const; // the tree or the list
    LFileSystemNode* NodeOf(LTreeItem item) const;
    LFileSystemNode& SelectedFolder() const; // or the one with the selected file; where nobody has chosen, as before
    std::optional<size_t> SelectedRow() const;
    int32_t SelectedCount() const; // in the tree or the list
    void OnTimer(int32_t id) override;
    void OnNotifyData(int32_t code, const void* data, int64_t length) override; // the capacity is known
    void StartCapacityThread() { m_capacity_thread.Ask(m_burn_settings.CDDrive, LQueuedNotifyDataHandler::Address()); }
    int HandleArguments(const std::vector<std::string>& arguments, std::string& result) override;
    void SetHidden(bool hidden) override;
    void StopWizard() override { KillTimer(kStartUpWizard); }
    void Exit() override
    {
        CloseQuietly();
        PostCommand(kCommandCancel);
    }

    // main_controls.cpp
    void CreateControls(); // by those below
    void CreateTimes();
    void CreateFileList();
    void CreateFileTree();
    void CreatePullDowns();
    void CreateButtons();
    void SetToolTips();
    void OnDesktopColorsChanged() override;
    void PlaceControls(const LRectangle& area) override;
    void ShowControls();

    // commands.cpp
    void EnableCommands();
    bool CanPlay() const;
    void ShowContextMenu();
    void Play();
    void OnPlayOrStop(); // of a song
    void OnNewDisc(bool at_start = false);
    void OnSetDiscLabel();
    void OnOptions() override;
    void ShowToolPage();
    void EditCdText();
    bool HasUnsavedWork() const;
    // True when the compilation was saved or may be lost.
    bool AskToSave(const char* text, const char* caption, bool can_cancel);
    bool AskToSaveProject() override;

    // films.cpp
    void WatchFilm(size_t row);
    bool IsFilmThere(const std::string& path);
    std::optional<size_t> SelectedFilm() const; // when it is the only one
    void ManageChapters();
    void ImportChapters();
    void ClearChapters();

    // video_settings.cpp
    void EditVideoSettings();
    void ShowAspect();
    void StoreAspect();

    // disc_menu.cpp
    void CreateMenu();

    // disc_type_look.cpp
    void ShowDiscType();
    void ShowCompilation(); // in place of a tool page
    LTaskResult ChangeDiscType(DiskType disk_type) override;
    void ChangeToFamily(DiscFamily family); // the type last used of it
    bool ChooseDiscType(int32_t command);   // false when this command is for none; data discs keep their file system
    void SetNormalizeLevel(int percent) override;
    void ShowNormalizeLevel();
    void HideDiscTypeControls();

    // views.cpp
    void ContentReplaced() override;
    void DiscChanged() override;
    void FileAdded(LFileSystemNode& file) override;
    void FileRemoved(LFileSystemNode& file) override;
    void FilesRenamed(const std::vector<LFileSystemNode*>& files) override;
    void RowAdded(size_t row) override;
    void RowRemoved(size_t row) override;
    void RowChanged(size_t row) override;
    void ProjectChanged() override;
    void RenumberFilms(size_t from);
    void AddNodeToTree(LFileSystemNode* node, LTreeItem parent);
    int GetIconIndex(const std::string& path, bool is_folder);
    void OnListRowMoved(int32_t list, int32_t target) override;
    bool CanEditListRowName(int32_t list) override;
    void OnTreeItemDropped(int32_t tree, LTreeItem target) override;
    void UpdateListBackground(); // a picture while the list is empty

    // chosen_files.cpp
    void OnAddFiles();
    void OnAddFolder();
    void TellWhatSuited(const std::vector<std::string>& paths, size_t rows_before);
    void OnNewFolder();
    bool OfferProject(const std::vector<std::string>& paths);
    void OnDrop(const std::vector<std::string>& paths, platform::Point place) override;
    void OnDragOver(platform::Point place) override;
    void OnDragLeave() override;
    LFileSystemNode* FolderForDrop(platform::Point place) const; // null on discs without any
    bool IsOnBurner(const std::vector<std::string>& paths); // asks whether the disc is to be copied instead
    LTaskResult AddFolderPath(const std::string& path);
    LTaskResult AddPaths(AddFilesJob job) override;
    bool ShowsFiles() const { return !m_compilation->IsEmpty() && !m_on_tool_page; }
    std::optional<bool> IsLoneImage(const std::vector<std::string>& paths) const;
    bool AskWhetherToBurnImage(const std::string& path);

    // names.cpp
    void EndDrags();
    void OnRename();
    void OnListRowRenamed(int32_t list, const std::string& text) override;
    void OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text) override;
    void RenameDisc(const std::string& name);
    void RenameNode(LTreeItem item, const std::string& name);
    void ShowTreeTip(LTreeItem item, const char* title, std::string_view text);
    void ShowTipBelow(const LRectangle& cell, std::string_view text);
    bool AskToRemoveSelected();
    void MissNextOfGoneFiles();
    void RemoveSelected();
    void RemoveAll(bool ask);

    // disc_jobs.cpp
    BurnOrder BeginBurning(DiskType disk_type, const std::string& image_name) override;
    void EndBurning(const BurnOrder& order) override;
    void ShowResult(const BurnOrder& order, const char* success_text, const BurnErrorCode& result,
        std::optional<DiskType> disk_type) override;
    bool ChooseBurnSettings(BurnOrder& order, DiskType disk_type, const std::string& image_name, uint64_t needed_bytes);
    MediaType MediaInOpenTray(uint64_t image_bytes) const;
    bool AskWhetherImageFits(uint64_t bytes);
    bool ChooseDrive(const char* title = nullptr);
    BurnErrorCode ReadFromChosenDrive(const char* title, const std::function<BurnErrorCode()>& read);
    void OpenOrCloseDrive(bool close);
    BurnErrorCode Burn() override;
    BurnErrorCode WriteIsoToDisc(const std::string& path = {}) override; // an empty path asks
    BurnErrorCode CreateIsoFromDisc(const std::string& path = {}) override;
    BurnErrorCode CopyDisc() override;
    void SaveBootSectors();

    // image_target.cpp
    void ChooseImageFile(); // instead of a drive
    bool AskImageFilePath(const char* title, std::string& path, uint64_t needed_bytes) override;
    bool AskToOverwrite(const std::string& path);
    bool AcceptsAbsentDisk(const std::string& folder); // true as well when the disk that belongs there is connected
    bool ChooseImageTarget(std::string& path, const std::string& proposal, uint64_t needed_bytes);
    enum class Space { Cancelled, Enough, AnotherPlace };
    bool HasRoom(const std::string& folder, uint64_t bytes) override
    {
        return CheckFreeSpace(false, bytes, folder) == Space::Enough;
    }
    Space CheckFreeSpace(bool offer_another_place, uint64_t needed_bytes, const std::string& folder);

    // other_programs.cpp
    void ShowRelatedPrograms();
    bool StartRelatedProgram(int32_t command); // false when this command is for none
    void OpenLabelMaker();
    void EditInSiblingEditor();
    bool SaveSoundOfFilm(size_t row);
    std::vector<std::string> FilesOfRows() const;
    void NoteFileStates();
    void LookForChangedFiles();
    enum class ShorterFiles { Reopen, Leave };
    void WatchListedFolders();
    bool FollowRenamedRows(const FileStates& now);
    void ReopenChangedFiles(const FileStates& now, ShorterFiles shorter);
    void OfferProgram(int32_t command);
    void OfferConverter();

    // project_files.cpp
    bool SaveProject(bool as_another_file = false);
    void ChooseProject();
    LTaskResult OpenProject(const std::string& path) override;
    void OpenDocumentPath(const std::string& path) override;

    SongPlayer m_songs;

    // Burning.
    ThreadGetCapacity m_capacity_thread;
    LDiscCapacity m_disc{.error = kNoErrors}; // what the drive told last
    MediaType m_last_media = MediaType::NoDisc; // of the last burn

    // The window.
    LCapacityBar m_capacity_bar;
    LCoolButtonContainer m_buttons;
    LHelpLinks m_help_links;
    LTavrinLogoBackgroundControl m_logo;
    std::map<std::string, int> m_extension_icons; // of the tree, by extension
    FileStates m_file_states;                     // of tracks and films, when they were opened
    FileStateReader m_file_state_reader, m_removed_file_reader;
    EditedFiles m_edited_files;
    platform::Token m_watched_folders;
    std::set<std::string> m_arrived_files;     // in these, and not looked at yet
    std::vector<LTreeItem> m_new_folders;      // of the tree, to be opened
    std::deque<std::string> m_images_to_write; // that were opened, one after the other
    bool m_is_beside_removed = false;          // what is selected since then, and nobody has chosen
    bool m_ready = false;                      // the controls exist
    bool m_on_tool_page = false;               // a tab without a compilation
    bool m_changing_type = false;
    LPersonAtWindow m_at_window{*this};
    platform::Token m_stay_logged_in;        // while there is something to save
    bool m_no_invalid_media_message = false; // "Do not tell me this again"
    bool m_has_missing_files = false;        // among those that were added last
};
