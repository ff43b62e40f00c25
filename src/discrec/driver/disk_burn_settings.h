#pragma once

#include <cstdint>
#include <optional>
#include <string>

// How to burn, as the person last chose it; kept in the settings.
struct LDiskBurnSettings {
    LDiskBurnSettings() { Load(); }
    void Load();
    void Save() const;

    bool EraseCDRW = false; // a rewritable disc that is not empty
    bool FullErase = false; // every block instead of the quick way
    bool Overburn = false;  // try to write more than the disc promises to hold
    int CDDrive = 0;        // kImageFileDrive: an image file
    bool CDLoadEject = true;
    bool Verify = false;
    int Copies = 1;
    int Speed = 0;      // in thousands of bytes a second; 0: the highest
    int AudioPause = 2; // seconds between the tracks of an audio CD
    bool SAO = true;    // an audio CD in one session instead of track by track
    bool CDText = true;
    bool Finalize = true;
    bool UnderrunProtection = true;
    bool Bootable = false;
    std::string BootFile; // the boot sectors

    // The chosen drive while it isn't connected: an image file is only its stand-in then, and not stored.
    std::optional<int> AbsentDrive = {};
};
