#include "compilation/video_folders.h"

#include "compilation/disc_types.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "media/bluray/clip_information.h"
#include "media/reader/dvd_film_files.h"
#include "media/reader/encrypted_packets.h"

#include <algorithm>
#include <memory>
#include <set>

namespace {

LFileSystemNode* FindFolder(const LFileSystemNode& parent, std::string_view name)
{
    for (const auto& child : parent.GetChildren())
        if (child->IsFolder() && LCompareNoCase(child->Name(), name) == 0)
            return child.get();
    return nullptr;
}

// Whether a VIDEO_TS folder begins with the files of the disc and at least one title set, all of them there. What
// follows the last title set does no harm.
bool IsCompleteVideoFolder(const LFileSystemNode& folder)
{
    std::vector<std::string> names;
    for (const auto& child : folder.GetChildren())
        names.push_back(LStrToLower(child->Name()));
    std::sort(names.begin(), names.end());
    auto next = names.begin();
    const auto take = [&](const std::string& name) {
        const bool is_there = next != names.end() && *next == LStrToLower(name);
        next += is_there;
        return is_there;
    };

    if (!take("VIDEO_TS.BUP") || !take("VIDEO_TS.IFO"))
        return false;
    take("VIDEO_TS.VOB");
    for (int set = 1; set <= 99; set++) {
        if (!take(LFormat("VTS_%.2d_0.BUP", set)))
            return set > 1;
        if (!take(LFormat("VTS_%.2d_0.IFO", set)))
            return false;
        take(LFormat("VTS_%.2d_0.VOB", set));
        if (!take(LFormat("VTS_%.2d_1.VOB", set)))
            return false;
        for (int part = 2; part <= 9 && take(LFormat("VTS_%.2d_%d.VOB", set, part)); part++)
            ;
    }
    return true;
}

// What players can't do without, in a BDMV folder. Which of it is copied last differs from drive to drive.
std::string FindMissingBluRayPart(const LFileSystemNode& folder)
{
    const bool has_index = std::ranges::any_of(folder.GetChildren(), [](const auto& file) {
        return LCompareNoCase(file->Name(), "index.bdmv") == 0 || LCompareNoCase(file->Name(), "index.bdm") == 0;
    });
    if (!has_index)
        return LMakePath(folder.SourcePath(), "index.bdmv");
    for (const char* part : {"PLAYLIST", "CLIPINF"}) { // this one tells of the films
        const LFileSystemNode* const files = FindFolder(folder, part);
        if (!files || files->GetChildren().empty()) // some desktops make all folders before they copy a file
            return LMakePath(folder.SourcePath(), part);
    }
    return {};
}

// Whoever has copied a folder again, as he was told, still has the old list of its films. The file is one that tells of
// them.
void FindFilmsThatCameLater(
    const std::string& file, const std::set<std::string>& listed, std::vector<std::string>& reasons)
{
    const std::string folder = LGetFolderFromPath(file), streams = LMakePath(LGetFolderFromPath(folder), "STREAM");
    LFolderIterator film;
    for (const auto& [place, pattern] :
        {std::pair(folder, "V*TS*.VOB"), std::pair(streams, "*.m2ts"), std::pair(streams, "*.mts")})
        for (bool more = film.Open(place, pattern); more; more = film.Next())
            if (!film.Name().starts_with("._") && !listed.contains(LStrToLower(film.Name())))
                reasons.push_back(LFormat(
                    "\"%s\" isn't on the list. Remove its folder from the list and add it again.", film.Path()));
}

// A folder that was copied in part has the end of a film neither on the hard drive nor on the disc. The function
// answers the path of the film when a file tells of more than is there. What is known to be missing may be named. And
// the films of a protected disc can be copied, but not the keys, which lie outside of all files.
bool AcceptsFilms(LPerson& person, const LFileSystemNode& folder, std::string (*find_cut)(const std::string& path),
    const std::string& missing = {})
{
    constexpr const char* kCut = "The film of \"%s\" isn't complete. Copy its whole folder again, then remove it from "
                                 "the list and add it once more.";
    std::vector<std::string> files, films;
    for (const auto& file : folder.GetChildren())
        files.push_back(file->SourcePath());
    std::set<std::string> listed;
    for (const LFileSystemNode* file : FilesBelow(*folder.Parent())) {
        const std::string name = LStrToLower(file->Name());
        listed.insert(name);
        if (name.ends_with(".vob") || name.ends_with(".m2ts"))
            films.push_back(file->SourcePath());
    }
    const auto faults =
        LFindOrLeave(person, "Looking at the films", [files, films, listed, missing, find_cut](LTaskProgress&) {
            std::vector<std::string> found;
            if (!missing.empty())
                found.push_back(LFormat(kCut, missing));
            for (const std::string& file : files)
                if (const std::string film = find_cut(file); !film.empty())
                    found.push_back(LFormat(kCut, film));
            for (const std::string& film : films)
                if (const std::string reason = FindCopyProtection(film); !reason.empty())
                    found.push_back(reason);
            if (!files.empty())
                FindFilmsThatCameLater(files.front(), listed, found);
            return found;
        });
    if (!faults)
        return false;
    if (!person.IsThere())
        person.TellLeftOut({}, *faults);
    constexpr int kBurn = 0, kCancel = 1;
    return faults->empty() || person.Ask({.text = Shorten(*faults) + "\n\nDo you want to burn the disc as it is?",
                                  .caption = "Video Disc",
                                  .buttons = {"Burn", "Cancel"},
                                  .by_return = kCancel,
                                  .if_nobody = kBurn,
                                  .kind = LQuestion::Kind::Warning}) == kBurn;
}

// A data disc with a damaged VIDEO_TS folder becomes a video disc of the films in it, for the person to look at.
void MakeVideoDiscOfFolder(LPerson& person, Compilation& compilation)
{
    LNobody quiet(&person); // who has just asked for it
    const auto is_of_video = [](const auto& file) {
        return LCompareNoCase(file->Name(), "VIDEO_TS") == 0 || LCompareNoCase(file->Name(), "AUDIO_TS") == 0;
    };
    const bool has_nothing_else = std::ranges::all_of(compilation->files.GetRoot()->GetChildren(), is_of_video);
    const LTaskResult result = ChangeDiscType(has_nothing_else ? quiet : person, compilation, kVideoDvd);
    person.TellLeftOut(quiet.missing, quiet.not_needed);
    if (result == LTaskResult::Done)
        person.Ask({.text = "Burning has been canceled so you can review the disc and click Burn again when you are "
                            "ready.",
            .caption = "Converted to Video DVD"});
}

} // namespace

bool AcceptsVideoFolders(LPerson& person, Compilation& compilation, const BurnOrder& order, DiskType& disk_type)
{
    const LFileSystemNode& root = *compilation->files.GetRoot();
    if (const LFileSystemNode* const blu_ray = FindFolder(root, "BDMV")) {
        const LFileSystemNode* const clips = FindFolder(*blu_ray, "CLIPINF");
        if (!AcceptsFilms(person, clips ? *clips : *blu_ray, FindCutBlurayClip, FindMissingBluRayPart(*blu_ray)))
            return false;
        // Players find the films in its file system alone, but computers don't start from that.
        if (GetDiskTypeClass(disk_type) == DiscClass::BluRay && !order.settings.Bootable)
            disk_type = kVideoBluRay;
    }
    const LFileSystemNode* const video = FindFolder(root, "VIDEO_TS");
    if (!video || GetDiskTypeClass(disk_type) != DiscClass::Dvd)
        return true;
    if (!IsCompleteVideoFolder(*video)) {
        constexpr int kBurn = 0, kReAuthor = 2;
        if (!person.IsThere())
            person.TellLeftOut(
                {}, {"VIDEO_TS: the Video DVD is incomplete. It needs a full set of VOB, IFO and BUP files."});
        const int answer = person.Ask(
            {.text = "You appear to be trying to burn a Video DVD but it is incomplete. You require a full set "
                     "of VOB, IFO and BUP files. This disc will probably not play in a DVD player. Do you wish "
                     "to burn anyway or re-author as a Video DVD?",
                .caption = "Video DVD File",
                .buttons = {"Burn", "Cancel", "Re-author"},
                .if_nobody = kBurn});
        if (answer == kReAuthor)
            MakeVideoDiscOfFolder(person, compilation);
        return answer == kBurn;
    }
    if (!AcceptsFilms(person, *video, FindCutDvdFilm))
        return false;
    disk_type = kVideoDvd;
    if (FindFolder(root, "AUDIO_TS"))
        return true;
    constexpr int kAdd = 0, kCancel = 1;
    const int answer =
        person.Ask({.text = "You appear to be burning a Video DVD but the folder AUDIO_TS is not present. "
                            "Some players will not play this disc. Do you want this folder added now?",
            .caption = "AUDIO_TS Missing",
            .buttons = {"Add", "Cancel", "Don't Add"},
            .if_nobody = kAdd});
    if (answer == kAdd)
        compilation.AddFile(
            *compilation->files.GetRoot(), std::make_unique<LFileSystemNode>("AUDIO_TS", true, 0, time(nullptr)));
    return answer != kCancel;
}
