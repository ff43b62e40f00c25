#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"
#include "video/settings/video_output_settings.h"

// From one disc type to another. Keeps what the new type can hold; asks before something is lost, and tells what is.
// Cancelled: everything is as it was.
LTaskResult ChangeDiscType(LPerson& person, Compilation& compilation, DiskType disk_type);

// Before a disc of another kind leaves files out, with the reasons. Their stick may only be unplugged: whoever just
// looks at that kind mustn't lose the list with its titles.
bool AcceptsDiscWithout(LPerson& person, const std::vector<std::string>& failed);

DiskType GetLastDiscType(DiscFamily family); // the one last used
void RememberDiscType(DiskType disk_type);
DiscContent CreateEmptyDisc(DiskType disk_type);
VideoOutputSettings GetVideoSettings(const DiscContent& content); // how its films are encoded

// Everything below a folder that is no folder itself.
std::vector<LFileSystemNode*> FilesBelow(const LFileSystemNode& folder);
std::vector<std::string> SourcePaths(const DiscContent& content); // of all files, songs or films

struct KnownFile {
    std::string path;
    uint64_t size; // when it was added
    LListedFile listed;
};

std::vector<KnownFile> FindKnownFiles(const DiscContent& content); // the same, in their order
