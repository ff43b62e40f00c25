#pragma once

#include <cstdint>
#include <span>
#include <string>

// What comes before and after a disc is the work of other programs: sound is cut, photos are turned, a label is
// printed.
struct RelatedTask {
    const char* category; // a tab of the window "More Programs"
    const char* text;
};

struct RelatedProgram {
    int32_t command; // of the main window, starts it
    const char* role;
    const char* title;
    const char* entry;   // its file in the desktop's folder "applications", without ".desktop"
    const char* flatpak; // the name of this file when it comes as a Flatpak
    const char* package; // of Debian, and mostly also of Snap
    const char* description;
    std::span<const RelatedTask> tasks;
};

enum RelatedProgramCommand : int32_t {
    kDocumentConverter = 1030,
    kMultitrackMixer = 1033,
    kPhotoEditor = 1034,
    kSlideshowProducer = 1035,
    kVideoConverter = 1036,
    kAudioConverter = 1037,
    kVideoEditor = 1038,
    kSoundEditor = 1039,
    kLabelDesigner = 1042,
};

std::span<const RelatedProgram> RelatedPrograms(); // those that people with discs want most come first
const RelatedProgram* FindRelatedProgram(int32_t command);

std::string GetRelatedProgramPath(const RelatedProgram& program); // for LLaunchApplication; empty: not installed
bool IsRelatedProgramInstalled(const RelatedProgram& program);
