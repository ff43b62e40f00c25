#include "compilation/disc_types.h"

#include "compilation/adding.h"
#include "compilation/disc_names.h"
#include "compilation/file_to_add.h"
#include "compilation/mp3_disc.h"
#include "compilation/renamed_files.h"
#include "foundation/files/file_state.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <set>

namespace {

struct FamilySetting {
    const char* key; // of the type last used
    DiskType otherwise;
};

constexpr FamilySetting kFamilySettings[] = {
    {"DefaultAudioType", kAudioCd}, {"DefaultVideoType", kVideoDvd}, {"DefaultDataType", kDataCd}};

// The disc of another family takes the files alone. These are what a person has made of them.
std::vector<std::string> FindWhatIsLost(const DiscContent& content, DiscFamily family)
{
    std::vector<std::string> lost;
    const auto add = [&lost](bool is_lost, const char* what) {
        if (is_lost)
            lost.push_back(what);
    };
    const auto has_chapters = [](const VideoTitleEntry& film) { return film.chapters.GetCount() > 1; };
    const auto is_film_named = [](const VideoTitleEntry& film) { return film.name != LGetFileTitle(film.path); };
    const auto is_song_named = [](const LAudioCDTrack& track) {
        return track.has_own_texts || track.name != LGetFileTitle(track.path);
    };
    const auto is_file_named = [](const LFileSystemNode* file) {
        return file->Name() != LGetFileNameFromPath(file->SourcePath());
    };
    std::vector<std::string> names; // as a data disc sorts them
    for (const std::string& path : SourcePaths(content))
        names.push_back(LGetFileNameFromPath(path));
    const bool loses_order = family == DiscFamily::Data && !std::ranges::is_sorted(names);
    const LFileSystemNode& files = *content.files.GetRoot();

    add(content.HasMenu(), "the menu");
    add(std::ranges::any_of(content.films, has_chapters), "the chapters");
    add(!content.films.empty() && loses_order, "the order of the films");
    add(std::ranges::any_of(content.films, is_film_named), "the names of the films");
    add(!content.album_title.empty() || !content.album_artist.empty(), "the name of the album");
    add(!content.tracks.empty() && loses_order, "the order of the songs");
    add(std::ranges::any_of(content.tracks, is_song_named), "the titles of the songs");
    add(std::ranges::any_of(files.GetChildren(), &LFileSystemNode::IsFolder), "the folders");
    add(std::ranges::any_of(FilesBelow(files), is_file_named), "the names of the files");
    return lost;
}

// "The menu, the chapters and the names of the films will be lost.  "
std::string DescribeLoss(const std::vector<std::string>& lost)
{
    std::string text;
    for (size_t i = 0; i < lost.size(); i++)
        text += (i == 0 ? "" : i + 1 < lost.size() ? ", " : " and ") + lost[i];
    if (text.empty())
        return text;
    text[0] = 'T';
    return text + " will be lost.  ";
}

bool ConfirmSwitch(LPerson& person, const Compilation& compilation, DiscFamily family)
{
    constexpr const char* kNames[] = {"Audio", "Video", "Data"};
    constexpr int kSwitch = 0, kCancel = 1;
    const char* const name = kNames[int(family)];
    const std::string loss = DescribeLoss(FindWhatIsLost(compilation.Content(), family));
    const bool takes_all_files = family == DiscFamily::Data;
    if (compilation->IsEmpty() || (takes_all_files && loss.empty()))
        return true;
    const std::string files =
        LFormat("Files which are not compatible with the %s format will be removed from the file list.  ", name);
    return person.Ask({.text = LFormat(
                           "%s%sAre you sure that you want to switch to %s?", takes_all_files ? "" : files, loss, name),
               .caption = "Confirm Switch",
               .buttons = {LFormat("Switch to %s", name), "Cancel"},
               .by_return = kCancel, // people look at the other tabs, and no song is a film
               .if_nobody = kSwitch}) == kSwitch;
}

// With the next disc or memory card, a file may have the path of another one. Not every memory stick tells when a song
// was edited: with other titles it is as long as before.
bool IsAnotherFile(
    LPerson& person, const DiscContent& content, size_t number, const KnownFile& known, const FileToAdd& now)
{
    const bool has_same_size = now.size == known.size;
    const bool has_same_time = known.listed.HasTime(now.listed.changed, has_same_size);
    if (known.listed.is_gone)
        return true;
    if ((has_same_size && has_same_time) || !IsNeverEditedSince(now, known.listed))
        return false;
    int64_t growth = 0;
    return !has_same_time || content.tracks.empty() ||
           MeasureGrowth(person, content, number, growth) != LTaskResult::Done || growth != 0;
}

// Nothing when the person would rather keep the disc, because the stick with the others is only unplugged.
std::optional<std::vector<std::string>> FindFilesToMove(LPerson& person, const DiscContent& content)
{
    const std::vector<std::string> paths = SourcePaths(content);
    if (!person.IsThere())
        return paths;
    const std::vector<KnownFile> known = FindKnownFiles(content);
    const std::vector<FileToAdd> files = ExamineFiles(person, paths);
    std::vector<std::string> there, missing;
    for (size_t i = 0; i < files.size(); i++) {
        std::string reason = FindReasonNotToRead(files[i]);
        if (reason.empty() && IsAnotherFile(person, content, i, known[i], files[i]))
            reason = kAnotherFile;
        if (reason.empty())
            there.push_back(files[i].path);
        else
            missing.push_back(files[i].path + ": " + reason);
    }
    if (files.size() < paths.size() || !AcceptsDiscWithout(person, missing))
        return std::nullopt;
    return there;
}

// The new disc is filled beside the old one, and takes its place once it is complete.
LTaskResult MoveToFamily(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    const auto paths = FindFilesToMove(person, compilation.Content());
    if (!paths)
        return LTaskResult::Cancelled;
    const DiscFamily family = GetDiscFamily(disk_type);
    Compilation next;
    next.Replace(CreateEmptyDisc(disk_type));
    if (!compilation->IsEmpty()) {
        LNobody quiet(&person); // the person knows that unsuitable files go
        const bool takes_all = family == DiscFamily::Data;
        const LTaskResult result = AddFiles(takes_all ? person : quiet, next,
            {.paths = *paths,
                .title = family == DiscFamily::Video ? "Moving Video Files" : "Add Files",
                .takes_what_suits = true});
        person.TellLeftOut(quiet.missing, quiet.not_needed);
        if (result == LTaskResult::Cancelled)
            return result;
    }
    LSettings::UseForDisc({});
    std::set<std::string> unplayed = compilation.Unplayed();
    if (compilation->Family() == DiscFamily::Data) // it may become one again
        unplayed.insert(paths->begin(), paths->end());
    for (const std::string& path : SourcePaths(next.Content()))
        unplayed.erase(path);
    if (family == DiscFamily::Data && compilation->IsEmpty()) // a person sees that nothing is there
        unplayed.clear();
    compilation.Replace(next.Take());
    compilation.NoteUnplayed(unplayed);
    // The saved project has titles, chapters and a menu that this disc has no room for. The next Save must not
    // replace it.
    compilation.SetProject({}, true);
    return LTaskResult::Done;
}

// Joliet alone has no room for such a size in its folders. A hybrid disc has UDF beside it.
std::vector<LFileSystemNode*> FindOversizeFiles(const DiscContent& content, DiskType disk_type)
{
    std::vector<LFileSystemNode*> files = FilesBelow(*content.files.GetRoot());
    const bool has_room =
        disk_type == content.disk_type || GetDiskTypeFacts(disk_type).file_system != DataFileSystem::IsoJoliet;
    std::erase_if(files, [=](const LFileSystemNode* file) { return has_room || file->Size() <= kLargestIsoFile; });
    return files;
}

bool ConfirmRemoval(LPerson& person, const std::vector<LFileSystemNode*>& files)
{
    std::vector<std::string> names;
    for (const LFileSystemNode* file : files)
        names.push_back(file->Name());
    constexpr int kRemove = 0, kCancel = 1;
    return files.empty() ||
           person.Ask({.text = LFormat("Files are present that exceed the maximum file size for the ISO Filesystem "
                                       "(4.3GB). These will be removed from the compilation.\n\n%s",
                           Shorten(names)),
               .caption = "Orvelle Disc Burning",
               .buttons = {"Remove", "Cancel"},
               .by_return = kCancel,
               .if_nobody = kRemove,
               .for_script = "Files were present that exceed the maximum file size for the ISO Filesystem (4.3GB). "
                             "These have been removed from the compilation.",
               .kind = LQuestion::Kind::Warning}) == kRemove;
}

LTaskResult ChangeWithinFamily(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    const std::vector<LFileSystemNode*> too_large = FindOversizeFiles(compilation.Content(), disk_type);
    if (!ConfirmRemoval(person, too_large))
        return LTaskResult::Cancelled;
    if (compilation->disk_type == kAudioCd && disk_type != kAudioCd)
        if (const LTaskResult result = ConvertTracksToMp3(person, compilation); result != LTaskResult::Done)
            return result;
    compilation.SetDiskType(disk_type);
    for (LFileSystemNode* file : too_large)
        compilation.RemoveFile(*file);
    return LTaskResult::Done;
}

// What it is called as another kind of disc. The usual name may be that of last year's disc: it is for those without
// files, and for those that were an audio CD, which has no name.
std::string FindNextName(const DiscContent& content, DiskType disk_type)
{
    const auto ours = [](DiskType type) { return GetDiskTypeFacts(type).usual_name.ours; };
    const std::string& name = content.files.Label();
    if (HaveSameDefaultDiscName(content.disk_type, disk_type))
        return name;
    if (content.IsEmpty() || content.disk_type == kAudioCd || disk_type == kAudioCd)
        return GetDefaultDiscName(disk_type);
    return name == ours(content.disk_type) ? ours(disk_type) : name; // "DVDData" would be wrong on a CD
}

} // namespace

bool AcceptsDiscWithout(LPerson& person, const std::vector<std::string>& failed)
{
    constexpr int kRemove = 0, kCancel = 1;
    constexpr const char* kQuestion =
        "Do you want to remove these files from the list? Otherwise the disc stays as it is.\n\n";
    return failed.empty() || !person.IsThere() ||
           person.Ask({.text = kQuestion + Shorten(failed),
               .caption = "Confirm Switch",
               .buttons = {"Remove", "Cancel"},
               .by_return = kCancel,
               .kind = LQuestion::Kind::Warning}) == kRemove;
}

LTaskResult ChangeDiscType(LPerson& person, Compilation& compilation, DiskType disk_type)
{
    if (!FollowRenamedFiles(person, compilation))
        return LTaskResult::Cancelled;
    const DiscFamily family = GetDiscFamily(disk_type);
    const std::string next_name = FindNextName(compilation.Content(), disk_type);
    LTaskResult result = LTaskResult::Done;
    if (compilation->Family() == family)
        result = ChangeWithinFamily(person, compilation, disk_type);
    else if (ConfirmSwitch(person, compilation, family))
        result = MoveToFamily(person, compilation, disk_type);
    else
        result = LTaskResult::Cancelled;
    if (result == LTaskResult::Done)
        compilation.SetLabel(next_name);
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

VideoOutputSettings GetVideoSettings(const DiscContent& content)
{
    VideoOutputSettings settings(content.disk_type == kVideoBluRay ? VideoFormat::M2ts : VideoFormat::Vob);
    if (!content.films.empty())
        settings.SuitFilm(content.films[0].look);
    return settings;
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

std::vector<KnownFile> FindKnownFiles(const DiscContent& content)
{
    std::vector<KnownFile> files;
    for (const LAudioCDTrack& track : content.tracks)
        files.push_back({track.path, track.size, track.listed});
    for (const VideoTitleEntry& film : content.films) {
        files.push_back({film.path, film.size, film.listed});
        for (const VideoTitleEntry::FurtherFile& file : film.further_files)
            files.push_back({file.path, file.size, file.listed});
    }
    for (const LFileSystemNode* file : FilesBelow(*content.files.GetRoot()))
        files.push_back({file->SourcePath(), file->Size(), file->Listed()});
    return files;
}

std::vector<std::string> SourcePaths(const DiscContent& content)
{
    std::vector<std::string> paths;
    for (const KnownFile& file : FindKnownFiles(content))
        paths.push_back(file.path);
    return paths;
}
