#include "compilation/disc_types.h"

#include "compilation/adding.h"
#include "compilation/disc_names.h"
#include "compilation/mp3_disc.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

struct FamilySetting {
    const char* key; // of the type last used
    DiskType otherwise;
};

constexpr FamilySetting kFamilySettings[] = {
    {"DefaultAudioType", kAudioCd}, {"DefaultVideoType", kVideoDvd}, {"DefaultDataType", kDataCd}};

// Data discs take every file.
bool ConfirmSwitch(LPerson& person, const Compilation& compilation, DiscFamily family)
{
    if (family == DiscFamily::Data || compilation->IsEmpty())
        return true;
    const char* const name = family == DiscFamily::Audio ? "Audio" : "Video";
    constexpr int kSwitch = 0;
    return person.Ask(
               {.text = LFormat("Files which are not compatible with the %s format will be removed from the file "
                                "list.  Are you sure that you want to switch to %s?",
                    name, name),
                   .caption = "Confirm Switch",
                   .buttons = {LFormat("Switch to %s", name), "Cancel"},
                   .if_nobody = kSwitch}) == kSwitch;
}

// The new disc is filled beside the old one, and takes its place once it is complete.
LTaskResult MoveToFamily(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    const DiscFamily family = GetDiscFamily(disk_type);
    Compilation next;
    next.Replace(CreateEmptyDisc(disk_type));
    if (!compilation->IsEmpty()) {
        LNobody quiet(&person); // the person knows that unsuitable files go
        const bool takes_all = family == DiscFamily::Data;
        const LTaskResult result = AddFiles(takes_all ? person : quiet, next,
            {.paths = SourcePaths(compilation.Content()),
                .title = family == DiscFamily::Video ? "Moving Video Files" : "Add Files",
                .takes_what_suits = true});
        person.TellLeftOut(quiet.missing, quiet.not_needed);
        if (result == LTaskResult::Cancelled)
            return result;
    }
    compilation.Replace(next.Take());
    // The saved project has titles, chapters and a menu that this disc has no room for. The next Save must not
    // replace it.
    compilation.SetProject({}, true);
    return LTaskResult::Done;
}

// Joliet alone has no room for such a size in its folders. A hybrid disc has UDF beside it.
bool RemoveOversizeFiles(Compilation& compilation)
{
    std::vector<LFileSystemNode*> files = FilesBelow(*compilation->files.GetRoot());
    std::erase_if(files, [](const LFileSystemNode* file) { return file->Size() <= kLargestIsoFile; });
    for (LFileSystemNode* file : files)
        compilation.RemoveFile(*file);
    return !files.empty();
}

LTaskResult ChangeWithinFamily(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    if (compilation->disk_type == kAudioCd && disk_type != kAudioCd)
        if (const LTaskResult result = ConvertTracksToMp3(person, compilation); result != LTaskResult::Done)
            return result;
    const DiskType before = compilation->disk_type;
    compilation.SetDiskType(disk_type);
    if (!HaveSameDefaultDiscName(before, disk_type))
        compilation.SetLabel(GetDefaultDiscName(disk_type));
    if (disk_type == before || GetDiscFamily(disk_type) != DiscFamily::Data ||
        GetDiskTypeFacts(disk_type).file_system != DataFileSystem::IsoJoliet || !RemoveOversizeFiles(compilation))
        return LTaskResult::Done;
    constexpr const char* kRemoved =
        "Files were present that exceed the maximum file size for the ISO Filesystem (4.3GB). These have been removed "
        "from the compilation.";
    constexpr int kNobody = -1;
    if (person.Ask({.text = kRemoved,
            .caption = "Orvelle Disc Burning",
            .if_nobody = kNobody,
            .kind = LQuestion::Kind::Warning}) == kNobody)
        person.TellLeftOut({kRemoved}, {});
    return LTaskResult::Done;
}

} // namespace

LTaskResult ChangeDiscType(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    const DiscFamily family = GetDiscFamily(disk_type);
    LTaskResult result = LTaskResult::Done;
    if (compilation->Family() == family)
        result = ChangeWithinFamily(person, compilation, disk_type);
    else if (ConfirmSwitch(person, compilation, family))
        result = MoveToFamily(person, compilation, disk_type);
    else
        result = LTaskResult::Cancelled;
    RememberDiscType(compilation->disk_type);
    return result;
}

DiskType GetLastDiscType(DiscFamily family)
{
    const FamilySetting& setting = kFamilySettings[int(family)];
    const auto last = FindDiskType(LSettings::GetInt32("Settings", setting.key, setting.otherwise));
    return last && GetDiscFamily(*last) == family ? *last : setting.otherwise;
}

void RememberDiscType(DiskType disk_type)
{
    LSettings::SetInt("Settings", "DiskType", disk_type);
    LSettings::SetInt("Settings", kFamilySettings[int(GetDiscFamily(disk_type))].key, disk_type);
}

VideoOutputSettings GetVideoSettings(DiskType disk_type)
{
    return VideoOutputSettings(disk_type == kVideoBluRay ? VideoFormat::M2ts : VideoFormat::Vob);
}

DiscContent CreateEmptyDisc(DiskType disk_type)
{
    DiscContent content;
    content.disk_type = disk_type;
    content.files.SetLabel(GetDefaultDiscName(disk_type));
    return content;
}

std::vector<LFileSystemNode*> FilesBelow(const LFileSystemNode& folder)
{
    std::vector<LFileSystemNode*> files;
    for (const auto& child : folder.GetChildren()) {
        if (child->IsFolder())
            std::ranges::copy(FilesBelow(*child), std::back_inserter(files));
        else
            files.push_back(child.get());
    }
    return files;
}

std::vector<std::string> SourcePaths(const DiscContent& content)
{
    std::vector<std::string> paths;
    for (const LAudioCDTrack& track : content.tracks)
        paths.push_back(track.path);
    for (const VideoTitleEntry& film : content.films)
        paths.push_back(film.path);
    for (const LFileSystemNode* file : FilesBelow(*content.files.GetRoot()))
        paths.push_back(file->SourcePath());
    return paths;
}
