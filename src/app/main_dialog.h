#pragma once

#include "app/audio_track.h"
#include "app/capacity_bar.h"
#include "app/file_to_add.h"
#include "app/main_window.h"
#include "app/video_title.h"
#include "authoring/movie_author.h"
#include "controls/help_links.h"
#include "controls/list_handlers.h"
#include "discrec/driver/capacity_thread.h"
#include "discrec/driver/disk_burn_settings.h"
#include "discrec/driver/media_types.h"
#include "discrec/filesystems/abstract_file_system.h"
#include "foundation/xml/xml_node.h"
#include "sound/sound_player.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/painting/picture_controls.h"
#include "windows/timer_owner.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class DataBurnJob;
struct LBurnSettingsQuestion;

// What a compilation can be; the disc types themselves stand in discrec/driver/media_types.h.
enum class DiscFamily { Audio, Video, Data };
DiscFamily GetDiscFamily(int disk_type);
enum class DataFileSystem : int32_t { IsoJoliet, Hybrid, Udf }; // as in the pull-down list
DataFileSystem GetDataFileSystem(int disk_type);
int GetDataType(DiscClass disc_class, DataFileSystem file_system);

// What a project names, and what of it is still there.
struct ProjectFiles {
    int all = 0;
    int found = 0;
};

// The main window, and the compilation that it shows. One source file for each topic:
//
//   main_dialog.cpp    the window, its controls, timers   commands.cpp       commands, and what is enabled
//   disc_types.cpp     from one disc type to another      views.cpp          tree and list, dragging
//   adding.cpp         files and folders                  names.cpp          renaming, removing
//   burning.cpp        the Burn command                   disc_tools.cpp     images, copies, erasing
//   image_files.cpp    where images go                    capacity.cpp       what fits on the disc
//   project.cpp        project files                      arguments.cpp      the command line
//   preview.cpp        listening to tracks
//
// A long job runs on the main thread in a progress window that keeps the interface alive. Requests from outside
// (another start of the program, an opened document) wait until it is done.
class MainDialog : public LMainWindow,
                   public LSoundPlayerNotify,
                   private LTimerOwner,
                   private LListViewDragHandler,
                   private LListViewLabelEditHandler,
                   private LTreeViewDragHandler,
                   private LTreeViewLabelEditHandler,
                   private LDragDropHandler,
                   private LQueuedNotifyDataHandler {
public:
    ~MainDialog() override;

    void OnInitDialog() override;
    void OnDestroy() override;
    bool OnCancel() override; // asks to save what was changed
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;

    // How the last command line ended, for the program's exit status.
    int LastAnswer() const { return m_last_answer; }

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
        kSeek = 8,
        kCopyDiscLater = 9,
        kStartUpWizard = 10,
        kStartAfresh = 11,
        kLookAtDiscAgain = 12,
    };

    static constexpr int kNormalizeLevels[] = {0, 80, 90, 95, 100}; // of the menu and the list; others are possible

    // What became of one file that was to be added.
    enum class Added { Yes, Skipped, StopAll, TypeChanged };

    // main_dialog.cpp
    void CreateControls();
    void PlaceControls(const LRectangle& area) override;
    void NewCompilation();
    void ClearCompilation();
    void CreateMovieAuthor();                  // anew, for what the compilation is now
    void SetDocument(const std::string& path); // the saved project; empty: a new one
    void BeginDriveJob();
    void OnDriveChanged();      // also ends such a job
    int32_t EntryCount() const; // rows, or tree items besides the root
    bool IsFamily(DiscFamily family) const { return GetDiscFamily(m_disk_type) == family; }
    LFileSystemNode* NodeOf(LTreeItem item) const;
    void OnTimer(int32_t id) override;
    void OnNotifyData(int32_t code, const void* data, int64_t length) override; // the capacity is known
    void StartCapacityThread() { m_capacity_thread.Ask(m_burn_settings.CDDrive, LQueuedNotifyDataHandler::Address()); }

    // commands.cpp
    void ShowContextMenu();
    void OnNewDisc(bool at_start = false);
    void OnSetDiscLabel();
    void OnOptions() override;
    void ShowToolPage();
    void EditCdText();
    void ClearChapters();
    void TellNotYet(const char* what);
    // True when the compilation was saved or may be lost.
    bool AskToSave(const char* text, const char* caption, bool can_cancel);

    // disc_types.cpp
    void SelectDiscType(int disk_type); // shows it, converts nothing
    void ApplyDiscType();               // the one in the settings
    void ChangeDiscType(int disk_type) { ChangeDiscType(disk_type, GetDiscFamily(disk_type)); }
    void ChangeDiscType(int disk_type, DiscFamily family); // -1: the family's last one
    void ChangeToDataType(int disk_type = -1) { ChangeDiscType(disk_type, DiscFamily::Data); }
    void ChangeToDataDisc(DiscClass disc_class) // of the same file system
    {
        ChangeToDataType(GetDataType(disc_class, GetDataFileSystem(m_disk_type)));
    }
    void ChangeToAudioType(int disk_type = -1) { ChangeDiscType(disk_type, DiscFamily::Audio); }
    void ChangeToVideoType(int disk_type = -1) { ChangeDiscType(disk_type, DiscFamily::Video); }
    void ChangeWithinFamily(int disk_type);
    bool ConfirmSwitch(DiscFamily family);
    struct Compilation;
    std::vector<std::string> SourcePaths() const;
    Compilation TakeCompilation();
    void PutBack(Compilation compilation);
    void MoveToFamily(int disk_type); // a cancel leaves everything as it was
    void SetNormalizeLevel(int percent);
    void HideDiscTypeControls();

    // views.cpp
    void OnListRowMoved(int32_t list, int32_t target) override;
    bool CanEditListRowName(int32_t list) override;
    void OnTreeItemDropped(int32_t tree, LTreeItem target) override;
    LTreeItem AddNodeToTree(LFileSystemNode* node, LTreeItem parent);
    void ShowFiles();                                     // the whole tree
    void ShowTrack(int32_t row, const std::string& name); // in a new row
    void ShowTitle(int32_t row, const std::string& name);
    static std::vector<LFileSystemNode*> FilesBelow(const LFileSystemNode& folder);
    void RemoveFiles(const std::vector<LFileSystemNode*>& files);
    bool RemoveOversizeFiles();
    std::string CollectLongNames(const LFileSystemNode& folder, const std::string& prefix) const;
    int GetIconIndex(const std::string& path, bool is_folder);
    void RenumberTitles();
    void UpdateListBackground(); // a picture while the list is empty

    // adding.cpp
    void OnAddFiles();
    void OnAddFolder();
    void OnNewFolder();
    void OnDrop(const std::vector<std::string>& paths) override;
    bool IsAudioCdFull() const;
    bool IsOnBurner(const std::vector<std::string>& paths); // asks whether the disc is to be copied instead
    LTreeItem AddFolderPath(const std::string& path);
    // A row says where new tracks go: before the one that is there now; -1: at the end.
    LTaskResult AddPaths(const char* title, const std::vector<std::string>& paths, int32_t insert_row = -1,
        LTreeItem* created = nullptr);
    LTaskResult AddPath(
        LTaskProgress& progress, const FileToAdd& item, int32_t& insert_row, LTreeItem parent, LTreeItem* created);
    LTaskResult AddFolderContent(
        LTaskProgress& progress, const std::string& folder, int32_t& insert_row, LTreeItem item);
    Added AddOne(
        LTaskProgress& progress, const FileToAdd& item, int32_t& insert_row, LTreeItem parent, LTreeItem* created);
    Added AddAudioFile(LTaskProgress& progress, const FileToAdd& item, int32_t insert_row);
    bool ChooseRawFormat(std::string_view extension); // asked once in a run; false: not this file
    Added OpenTrackSource(LTaskProgress& progress, const std::string& path, LSoundSource& source);
    Added AddVideoFile(const FileToAdd& item);
    Added AddDataItem(const FileToAdd& item, LTreeItem parent, LTreeItem* created);
    Added AskWhetherToGoOn(const std::string& text, const char* caption); // without this file
    Added AskWhetherToMakeAudioDisc(const std::string& path);
    bool AskWhetherToBurnImage(const std::string& path);
    void LeaveOut(const std::string& path, int error);
    void TellWhatWasLeftOut(const char* caption = "Not everything was added to the disc");

    // preview.cpp
    void StopPlayback();
    void OnPlay() override;
    void OnStop() override;
    void OnPosition(LSoundTime& position) override;
    void UpdatePlayButtons();
    void OnTrackBarMoved();
    void Seek();
    void OnSelectionChanged();

    // names.cpp
    void OnRename();
    void OnListRowRenamed(int32_t list, const std::string& text) override;
    void OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text) override;
    void RenameDisc(const std::string& name);
    void RefreshLabel(); // the disc's name is that of its type
    void RenameNode(LTreeItem item, const std::string& name);
    void ShowTreeTip(const char* title, std::string_view text);
    void RemoveSelected();
    void RemoveAll(bool ask);

    // capacity.cpp
    void UpdateCapacityText();
    uint64_t TotalSize() const;    // on the disc; of films an estimate
    int64_t TotalDuration() const; // of the films, in milliseconds

    // burning.cpp
    BurnErrorCode Burn();
    bool AskBurnSettings(const LBurnSettingsQuestion& question);
    BurnErrorCode BurnOneCopy(bool ask, const std::string& title, int disk_type, LAbstractFileSystem& files,
        std::set<const LFileSystemNode*>& left_out);
    bool AskToLeaveOut(const DataBurnJob& job);
    BurnErrorCode RunBurnJob(DataBurnJob& job, const std::string& title, const char* stop_question);
    BurnErrorCode WriteCopies(const std::function<BurnErrorCode(bool ask)>& write_one);
    void CollectMp3Files(LFileSystemNode& folder) const;
    std::optional<BurnErrorCode> FindReasonNotToBurn();
    bool CheckVideoFolder(int& disk_type);
    bool AskImageTarget();
    bool CheckSourcesOnBurner(LAbstractFileSystem& files);
    bool LookAtDisc();
    bool CheckSpaceOnDisc();

    // disc_tools.cpp
    bool ChooseDrive(const char* title = nullptr);
    void OpenOrCloseDrive(bool close);
    BurnErrorCode CreateIsoFromDisc(const std::string& path = {}); // an empty path asks
    BurnErrorCode WriteIsoToDisc(
        std::string path = {}, const char* title = "Write ISO Image", std::optional<int> copied_from = {});
    BurnErrorCode WriteIsoOnce(bool ask, const std::string& path, const char* title, std::optional<int> copied_from);
    BurnErrorCode SaveBootSectors(const std::string& path = {});
    BurnErrorCode EraseDisc(bool confirm, bool leave_in_drive);
    BurnErrorCode CopyDisc();
    bool WaitForOtherDisc(int source_drive, const std::string& image);

    // image_files.cpp
    void ChooseImageFile(); // instead of a drive
    bool AskImageFilePath(const char* title, std::string& path, uint64_t needed_bytes);
    bool AskToOverwrite(const std::string& path);
    bool ChooseImageTarget(const std::string& proposal, uint64_t needed_bytes);
    enum class Space { Cancelled, Enough, AnotherPlace };
    Space CheckFreeSpace(bool offer_another_place, uint64_t needed_bytes, const std::string& folder);

    // project.cpp
    bool SaveProject(bool as_another_file = false);
    void WriteProject(LXmlNode& root) const;
    void OpenProject(std::string path = {}); // an empty path asks
    void OpenDocumentPath(const std::string& path) override;
    LTaskResult ReadProject(LTaskProgress& progress, const LXmlNode& root, ProjectFiles& files);
    void TellHowManyWereFound(const std::string& project, const ProjectFiles& files, bool others_are_named);
    void ReadAlbumTexts(const LXmlNode& root);
    bool RestoreMenuTemplate(const LXmlNode& root);

    // arguments.cpp
    struct CommandLine;
    int HandleArguments(const std::vector<std::string>& arguments, std::string& result) override;
    bool TakeDiscOption(CommandLine& line, const std::string& option); // these answer whether they know the option
    bool TakeContentOption(CommandLine& line, const std::string& option);
    bool TakeJobOption(CommandLine& line, const std::string& option);
    void TakeFile(CommandLine& line, const std::string& path);
    void AddNamedFiles(CommandLine& line);
    void OpenNamedProject(CommandLine& line, const std::string& path);
    void WithQuestions(CommandLine& line, const std::function<void()>& action);
    void CheckJobs(const CommandLine& line);
    void RunJobs(CommandLine& line);

    // The compilation. Row i of the list and track or title i belong together.
    int m_disk_type = kAudioCd;
    LAbstractFileSystem m_files;
    std::vector<std::unique_ptr<LAudioCDTrack>> m_tracks;
    std::vector<std::unique_ptr<VideoTitleEntry>> m_titles;
    int m_menu_template = -1; // kind of the menu template that is chosen, see authoring/current_template.h; -1: none
    bool m_modified = false;
    std::string m_saved_path; // of the project; empty until it was saved or opened

    LMovieAuthor m_movie_author;

    // Listening.
    LSoundPlayer m_player;
    int32_t m_played_row = -1;
    LSoundTime m_play_length = 0, m_play_position = 0; // milliseconds
    bool m_seeking = false;                            // the track bar has moved, the player hasn't yet

    // Burning.
    LDiskBurnSettings m_burn_settings;
    ThreadGetCapacity m_capacity_thread;
    LDiscCapacity m_disc; // what the drive told last
    double m_capacity_ratio = 0;
    bool m_over_capacity = false;
    bool m_busy = false;          // a job uses a drive
    platform::Token m_stay_awake; // meanwhile

    // The window.
    LCapacityBar m_capacity_bar;
    LHelpLinks m_help_links;
    LTavrinLogoBackgroundControl m_logo;
    std::map<std::string, int> m_extension_icons; // of the tree, by extension
    bool m_ready = false;                         // the controls exist
    bool m_on_tool_page = false;                  // a tab without a compilation
    bool m_changing_type = false;
    bool m_suppress_prompts = false;
    bool m_no_invalid_media_message = false;        // "Do not tell me this again"
    std::vector<std::string> m_left_out;            // of what is being added, with the reasons
    std::set<std::string_view> m_known_raw_formats; // asked for in this run; sections of the settings
    std::vector<std::string> m_not_needed;          // the same; a script burns the disc without them

    // From the command line.
    std::string m_image_to_write;             // an image that is to be burned itself
    std::string m_image_target;               // where an image goes, instead of asking
    int m_copies_for_script = 1;              // the settings are the person's
    std::vector<std::string> m_missing_paths; // what could not be had, with the reasons: then nothing is burned
    int m_last_answer = 0;
};
