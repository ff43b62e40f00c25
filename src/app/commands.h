#pragma once

#include <cstdint>

// What the main window can be asked to do, by menu, toolbar, button, key or timer. The numbers are known outside: they
// are counted, and other programs may send them.
enum MainCommand : int32_t {
    // Disc types.
    kMakeAudioCd = 109,
    kMakeDataCd = 110,
    kMakeDataDvd = 111,
    kMakeDataBluRay = 113,
    kMakeVideoDvd = 114,
    kMakeVideoBluRay = 3015,
    kMakeMp3Cd = 3016,
    kMakeMp3Dvd = 3017,

    // The compilation.
    kNewFolder = 119,
    kNormalizeOff = 121,
    kNormalize80,
    kNormalize90,
    kNormalize95,
    kNormalize100,
    kEditAudioFile = 132,
    kDiscMenu = 134,
    kEditVideoFile = 138,
    kCdTextCommand = 140,
    kManageChaptersButton = 141,
    kNormalizeVolume = 142,
    kVideoSettingsCommand = 143,
    kMp3SettingsCommand = 147,
    kRemove = 1002,
    kPlayCommand = 1003,
    kAddFiles = 1004,
    kSelectAll = 1005,
    kStopCommand = 1007,
    kAddFolder = 1008,
    kNewDisc = 1009,
    kRename = 1014,
    kRemoveAll = 1015,
    kPlayFromMenu = 1050,
    kStopFromMenu = 1051,
    kSetDiscLabel = 3009,
    kManageChapters = 3010,
    kImportChapters = 3011,
    kClearChapters = 3012,
    kSaveProject = 3013,
    kOpenProject = 3014,
    kSaveProjectAs = 3018,

    // Discs.
    kCreateIso = 1011,
    kWriteIso = 1012,
    kSelectBurner = 2001,
    kEraseDisc = 2002,
    kEjectDisc = 2003,
    kLoadDisc = 2004,
    kBurnDisc = 2005,
    kCopyDisc = 2006,
    kWriteToImageFile = 2007,
    kBootSectors = 2008,

    kMorePrograms = 98,
    kStopOffers = 6001,

    // Tabs of the toolbar.
    kAudioTab = 4000,
    kVideoTab,
    kDataTab,
    kToolsTab,
    kIsoTab,
    kSuiteTab,

    // From the controls and the computer.
    kComputerFallsAsleep = 5000,
    kVolumeMounted = 5010,
    kContextMenu = 5011,
    kSelectionChanged = 5012,
    kVolumeUnmounted = 5020,
    kTrackBarMoved = 5030,
    kNormalizeChosen = 5061,
    kAspectChosen = 5602,
    kFileSystemChosen = 5603,
};
