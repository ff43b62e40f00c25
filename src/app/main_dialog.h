#pragma once

#include "app/audio_track.h"
#include "app/capacity_bar.h"
#include "app/main_window.h"
#include "app/video_title.h"
#include "controls/list_handlers.h"
#include "discrec/driver/capacity_thread.h"
#include "discrec/driver/disk_burn_settings.h"
#include "discrec/filesystems/abstract_file_system.h"
#include "windows/timer_owner.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// What a compilation can be; the disc types themselves stand in discrec/driver/media_types.h.
enum class DiscFamily { Audio, Video, Data };
DiscFamily GetDiscFamily(int disk_type);

// The main window, and the compilation that it shows. One source file for each topic:
//
//   main_dialog.cpp          the window and its controls       commands.cpp    commands, menus, what is enabled
//   disc_types.cpp           from one disc type to another     views.cpp       tree and list, dragging
//   adding.cpp               files and folders                 names.cpp       renaming, removing
//   burning.cpp              the Burn command                  disc_tools.cpp  images, copies, erasing
//   capacity.cpp             what fits on the disc             project.cpp     project files
//   arguments.cpp            the command line
//
// A long job runs on the main thread in a progress window that keeps the interface alive. Requests from outside
// (another start of the program, an opened document) wait until it is done.
class MainDialog : public LMainWindow,
                   private LTimerOwner,
                   private LListViewDragHandler,
                   private LListViewLabelEditHandler,
                   private LTreeViewDragHandler,
                   private LTreeViewLabelEditHandler,
                   private LQueuedNotifyDataHandler {
public:
    MainDialog();
    ~MainDialog() override;

    void OnInitDialog() override;
    void OnDestroy() override;
    bool OnCancel() override; // asks to save what was changed
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    bool OnKey(LKey key) override;
    bool OnOptions() override;
    bool OnResize(int32_t width, int32_t height) override;
    void OpenDocumentPath(const std::string& path) override;
    int HandleArguments(const std::vector<std::string>& arguments, std::string& result) override;

private:
    enum Control : int32_t {
        kTree = 101,
        kList = 102,
        kCapacityBar = 104,
        kTrackBar = 105,
        kEditAudio = 132,
        kMenu = 134,
        kEditVideo = 138,
        kCdText = 140,
        kChapters = 141,
        kNormalize = 142,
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
        kPlay = 1003,
        kStop = 1007,
        kBurn = 2005,
        kLogo = 6010,
    };

    enum Column : int32_t { kName, kPath, kDuration, kTitleNumber, kChapterCount, kColumnCount };

    enum Timer : int32_t {
        kCapacityWhileAdding = 2,
        kCapacityOnce = 3,
        kNewCompilationLater = 4,
        kWriteImageLater = 6,
        kCopyDiscLater = 9,
        kStartUpWizard = 10,
        kStartAfresh = 11,
    };

    // What became of one file that was to be added.
    enum class Added { Yes, Skipped, StopAll, TypeChanged };

    struct AddItem {
        std::string path;
        uint64_t size = 0;
        LDateTime time = 0;
        bool is_folder = false;
    };

    // main_dialog.cpp
    void CreateControls();
    void NewCompilation();
    void ClearCompilation();
    void MarkModified();
    void SetDocument(const std::string& path); // the saved project; empty: a new one
    void OnDriveChanged();
    bool AskImageFilePath(const char* title, std::string& path, uint64_t needed_bytes);
    enum class Space { Cancelled, Enough, AnotherPlace };
    Space CheckFreeSpace(bool offer_another_place, uint64_t needed_bytes, const std::string& folder);
    int32_t EntryCount() const; // rows, or tree items besides the root
    bool IsFamily(DiscFamily family) const { return GetDiscFamily(m_disk_type) == family; }
    void OnTimer(int32_t id) override;
    void OnNotifyData(int32_t code, const void* data, int64_t length) override; // the capacity is known
    void StartCapacityThread();

    // commands.cpp
    void ShowContextMenu();
    void OnNewDisc();
    void OnSetDiscLabel();
    void ShowCompilationPage(DiscFamily family);
    void ShowToolPage();
    void EditCdText();
    bool AskToSave(const char* text, const char* caption, bool can_cancel); // false: the person wants to stay

    // disc_types.cpp
    void SelectDiscType(int disk_type);        // shows it, converts nothing
    void ChangeToDataType(int disk_type = -1); // -1: the one last used
    void ChangeToAudioType(int disk_type = -1);
    void ChangeToVideoType(int disk_type = -1);
    void ApplyDiscType();
    void SetNormalizeLevel(int percent);
    void HideDiscTypeControls();

    // views.cpp
    void OnListRowMoved(int32_t list, int32_t target) override;
    bool CanEditListRowName(int32_t list) override;
    void OnTreeItemDropped(int32_t tree, LTreeItem target) override;
    void AddNodeToTree(LFileSystemNode* node, LTreeItem parent);
    void RefreshTreeIcons(LTreeItem item);
    std::vector<std::string> CollectFolderFiles(const LFileSystemNode& folder) const;
    bool RemoveOversizeFiles(LFileSystemNode* node, uint64_t& removed_bytes);
    std::string CollectLongNames(LTreeItem parent, const std::string& prefix) const;
    int GetIconIndex(const std::string& path, bool is_folder);

    // adding.cpp
    void OnAddFiles();
    void OnAddFolder();
    void OnNewFolder();
    void OnFilesDropped(const std::vector<std::string>& paths) override;
    LTreeItem AddFolderPath(const std::string& path, int32_t insert_row = -1);
    LTaskResult AddPath(LTaskProgress& progress, const AddItem& item, int32_t insert_row, LTreeItem parent,
        LTreeItem* created, bool offer_image);
    Added AddAudioFile(LTaskProgress& progress, const std::string& path, int32_t insert_row);
    Added AddVideoFile(LTaskProgress& progress, const AddItem& item, int32_t insert_row);
    Added AddDataItem(const AddItem& item, LTreeItem& parent, LTreeItem* created);

    // names.cpp
    void OnRename();
    void OnListRowRenamed(int32_t list, const std::string& text) override;
    void OnTreeItemRenamed(int32_t tree, LTreeItem item, const std::string& text) override;
    void RemoveSelected();
    void RemoveAll(bool ask);

    // capacity.cpp
    void UpdateCapacityText();
    void RefreshLabel();
    void UpdateListBackground();

    // burning.cpp
    BurnErrorCode Burn();

    // disc_tools.cpp
    BurnErrorCode CreateIsoFromDisc(const std::string& path = {}); // an empty path asks
    BurnErrorCode WriteIsoToDisc(
        const std::string& path = {}, const char* title = "Write ISO Image", bool silent = false);
    BurnErrorCode SaveBootSectors(const std::string& path = {});
    BurnErrorCode EraseDisc(bool confirm, bool leave_in_drive);
    BurnErrorCode CopyDisc();

    // project.cpp
    bool SaveProject();
    void OpenProject(std::string path = {}); // an empty path asks

    // The compilation. Row i of the list and track i belong together.
    int m_disk_type = 0;
    LAbstractFileSystem m_files;
    std::vector<std::unique_ptr<LAudioCDTrack>> m_tracks;
    uint64_t m_total_size = 0;
    uint32_t m_files_added = 0; // since it was new
    bool m_modified = false;
    std::string m_saved_path; // of the project; empty until it was saved or opened

    // Burning.
    LDiskBurnSettings m_burn_settings;
    ThreadGetCapacity m_capacity_thread;
    LDiscCapacity m_disc; // what the drive told last
    double m_capacity_ratio = 0;
    bool m_over_capacity = false;
    bool m_busy = false; // a job uses a drive

    // The window.
    LCapacityBar m_capacity_bar;
    std::map<std::string, int> m_extension_icons; // of the tree, by extension
    bool m_ready = false;                         // the controls exist
    bool m_on_tool_page = false;                  // a tab without a compilation
    bool m_changing_type = false;
    bool m_type_changed_by_command = false;
    bool m_suppress_prompts = false;
    bool m_no_invalid_video_message = false; // "Do not tell me this again"
    std::string m_edited_row_text;

    // From the command line.
    std::string m_image_to_write;  // -isowrite, or an image that was added and is to be burned itself
    std::string m_image_to_create; // -drive with a path, -isocreate, -copy
};
