/*
 * Lists the files that a disc depends on and checks them before burning or erasing. The
 * constructor turns the content into sources, whose error, frees_drive, file and row decide which
 * checks apply to them. ExamineFiles then looks at the paths, and its results are matched to the
 * sources by index, so both must stay in the same order; fewer results than paths mean that the
 * person has canceled. Check first compares with the image and takes over dates, then tests
 * readability, the disc in the burner and lengths, and stops at the first step that fails. The
 * checks can change the compilation: files are removed, or a song loses its MP3 file.
 */
#include "compilation/disc_sources.h"

#include "authoring/current_template.h"
#include "compilation/adding.h"
#include "compilation/disc_types.h"
#include "compilation/mp3_disc.h"
#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/file_state.h"

#include <algorithm>

DiscSources::DiscSources(const Compilation& compilation, const LDiskBurnSettings& settings, bool is_encoded)
{
    const DiscContent& content = compilation.Content();
    // Without a row, CheckLengths passes over the source: what is encoded already no longer
    // depends on the length of the original.
    const auto to_measure = [is_encoded](size_t row) { return is_encoded ? kNoRow : row; };
    // Neither an error nor frees_drive is set, so a missing file doesn't stop CheckReadable, yet
    // IsNeeded() is true and FindReasonsNotToErase reports it.
    for (LFileSystemNode* file : FilesBelow(*content.files.GetRoot()))
        m_sources.push_back({.path = file->SourcePath(), .file = file});
    for (size_t row = 0; row < content.tracks.size(); row++) {
        const LAudioCDTrack& track = content.tracks[row];
        // A song with a finished MP3 file can do without its original, unless that file is the
        // original itself: then frees_drive stays false and the song is still needed. On an audio
        // CD, has_mp3 is false, so the original must be readable.
        const bool has_mp3 = content.disk_type != kAudioCd && HasMp3File(track, GetNormalizeLevel());
        m_sources.push_back({.path = track.path,
            .error = has_mp3 || is_encoded ? kNoErrors : kAudioUnreadable,
            .frees_drive = !has_mp3 || PathOfMp3(track) != track.path,
            .row = to_measure(row),
            .size = track.size,
            .listed = track.listed});
    }
    for (size_t row = 0; row < content.films.size(); row++) {
        const VideoTitleEntry& film = content.films[row];
        const auto add = [&](const std::string& path, uint64_t size, const LListedFile& listed) {
            m_sources.push_back({.path = path,
                .error = is_encoded ? kNoErrors : kFileUnreadable,
                .frees_drive = is_encoded, // that takes so long that the right disc has to be there before
                .row = to_measure(row),
                .size = size,
                .listed = listed});
        };
        add(film.path, film.size, film.listed);
        for (const VideoTitleEntry::FurtherFile& file : film.further_files)
            add(file.path, file.size, file.listed);
    }
    // These are not needed, but they are listed so that an image cannot overwrite them and erasing
    // a disc that holds them is objected to.
    if (content.HasMenu())
        for (const std::string& file : LFindFilesOfCurrentTemplate())
            m_sources.push_back({.path = file, .frees_drive = true}); // there is a copy of it
    if (settings.Bootable && GetDiscFormat(content.disk_type).iso9660)
        m_sources.push_back({.path = settings.BootFile, .error = kBootFileUnreadable});
    if (!compilation.ProjectPath().empty())
        m_sources.push_back({.path = compilation.ProjectPath(), .frees_drive = true});
}

std::vector<std::string> DiscSources::Paths() const
{
    // One path per source, duplicates included, as callers use the index to get back to the
    // source.
    std::vector<std::string> paths;
    for (const Source& source : m_sources)
        paths.push_back(source.path);
    return paths;
}

std::vector<std::string> DiscSources::Originals() const
{
    std::vector<std::string> paths;
    // Files with a node are left out, since the compilation's file tree already has them.
    for (const Source& source : m_sources)
        if (!source.file)
            paths.push_back(source.path);
    return paths;
}

std::vector<std::string> DiscSources::FindReasonsNotToErase(LPerson& person, const std::string& drive) const
{
    const Files files = ExamineFiles(person, Paths());
    if (files.size() < m_sources.size())
        return {"canceled while the files were looked at."};
    std::vector<std::string> reasons;
    for (size_t i = 0; i < files.size(); i++) {
        const std::string missing = FindReasonNotToRead(files[i]);
        // A missing file gives one reason, even if its drive matches, too. Sources that aren't
        // needed are still tested against the drive, as erasing would destroy them all the same.
        // With an empty drive, only missing files are reported.
        if (m_sources[i].IsNeeded() && !missing.empty())
            reasons.push_back(LFormat("%s: %s", files[i].path, missing));
        else if (!drive.empty() && files[i].drive == drive)
            reasons.push_back(LFormat("%s lies on the disc. Copy it to the hard drive first.", files[i].path));
    }
    return reasons;
}

BurnErrorCode DiscSources::Check(LPerson& person, Compilation& compilation, const BurnOrder& order) const
{
    std::vector<std::string> paths = Paths();
    // Added last, so that the indices of the sources stay valid and the image is found at the
    // back.
    paths.push_back(order.image_path);
    const Files files = ExamineFiles(person, paths);
    if (files.size() < paths.size())
        return kCanceled;
    const FileToAdd& image = files.back();
    // Inode and device together identify a file, so a hard link to a source is recognized although
    // its path differs. With an inode of 0 there is nothing to compare.
    for (size_t i = 0; i < m_sources.size() && image.inode; i++)
        if (files[i].inode == image.inode && files[i].device == image.device)
            return BurnErrorCode(kImageIsSource, order.image_path);
    TakeDates(files);
    BurnErrorCode result = CheckReadable(files);
    if (result == kNoErrors && !order.IsForImage())
        result = CheckBurner(person, compilation, order, files);
    // This comes after CheckBurner, which may have removed nodes that m_sources still points to.
    // CheckLengths uses rows only and doesn't touch them.
    if (result == kNoErrors)
        result = CheckLengths(person, compilation, files);
    return result;
}

// Nobody wants to hear after an hour that the last film is missing. Files that are burned as they are may be left out.
BurnErrorCode DiscSources::CheckReadable(const Files& files) const
{
    BurnErrorCode result;
    for (size_t i = 0; i < m_sources.size(); i++)
        if (const std::string reason = FindReasonNotToRead(files[i]);
            m_sources[i].error != kNoErrors && !reason.empty())
            result.entries.push_back({m_sources[i].error, LFormat("%s: %s", files[i].path, reason), {}});
    // All unreadable files stay in the entries. The first is also copied into the result itself,
    // so that Check sees a failure and goes no further.
    if (!result.entries.empty())
        static_cast<BurnErrorEntry&>(result) = result.entries.front();
    return result;
}

// The disc has them as they are now: files may have been edited since they were added, and the settings may ask for the
// other kind of date. One that has taken a file's place is refused later.
void DiscSources::TakeDates(const Files& files) const
{
    for (size_t i = 0; i < m_sources.size(); i++) {
        LFileSystemNode* const file = m_sources[i].file;
        // A file without content keeps the date it had.
        if (file && files[i].has_content)
            file->SetTime(files[i].time);
    }
}

// The disc that lies in the burner now makes room for the one to be written, and takes its files with it.
BurnErrorCode DiscSources::CheckBurner(
    LPerson& person, Compilation& compilation, const BurnOrder& order, const Files& files) const
{
    const std::string drive = GetDriveDevice(order.settings.CDDrive);
    if (drive.empty())
        return kDriveNotResponding;
    const bool is_erased = order.settings.EraseCDRW && IsErasableMedia(order.disc.media);
    std::vector<LFileSystemNode*> on_disc;
    for (size_t i = 0; i < m_sources.size(); i++) {
        const Source& source = m_sources[i];
        // A source that frees the drive may lie on this disc as long as somebody is there to
        // change discs. If the disc is to be erased, or nobody is there, it counts as an obstacle
        // like the others.
        if (files[i].drive != drive || (source.frees_drive && !is_erased && person.IsThere()))
            continue;
        // Only files of a data disc can be left out, and only a person can agree to that.
        if (!source.file || !person.IsThere())
            return BurnErrorCode(kDiscAlreadyBurned, LFormat("%s %s", source.path, kLiesOnDisc));
        on_disc.push_back(source.file);
    }
    if (on_disc.empty())
        return kNoErrors;
    constexpr const char* kCaption = "Same Source and Destination";
    // Removing them would leave no files to burn, so there is nothing to choose.
    if (on_disc.size() == FilesBelow(*compilation->files.GetRoot()).size()) {
        person.Ask(
            {.text = "The files lie on the disc in the burner and cannot be written to it. Copy them to the hard "
                     "drive first.",
                .caption = kCaption,
                .kind = LQuestion::Kind::Error});
        return kCanceled;
    }
    constexpr int kRemove = 0, kCancel = 1;
    if (person.Ask(
            {.text = LFormat("Files that lie on the disc in the burner cannot be written to it, such as \"%s\". Do "
                             "you want to burn the disc without them?%s",
                 on_disc.front()->SourcePath(),
                 order.settings.EraseCDRW ? " Erasing the disc would destroy them." : ""),
                .caption = kCaption,
                .buttons = {"Remove Files", "Cancel"},
                .by_return = kCancel,
                .if_nobody = kCancel}) != kRemove)
        return kCanceled;
    // Removed through the compilation, so that its watcher is told and the list matches what is
    // burned.
    for (LFileSystemNode* file : on_disc)
        compilation.RemoveFile(*file);
    return kNoErrors;
}

// Songs and films are measured when they are added. What has changed since then may have lost its end.
BurnErrorCode DiscSources::CheckLengths(LPerson& person, Compilation& compilation, const Files& files) const
{
    const bool is_audio = compilation->Family() == DiscFamily::Audio;
    for (size_t i = 0; i < m_sources.size(); i++) {
        const size_t row = m_sources[i].row;
        if (row == kNoRow || !files[i].has_content)
            continue;
        const LListedFile& listed = m_sources[i].listed;
        const int error = is_audio ? kAudioUnreadable : kFileUnreadable;
        // Tested before size and time, which would describe the file that now has the path and not
        // the one on the list.
        if (listed.is_gone && m_sources[i].IsNeeded()) // another row may have its path by now
            return BurnErrorCode(
                error, LFormat("%s: %s. On the list it is number %d, \"%s\"", files[i].path,
                           FileState(files[i].path).NameAnother(listed), row + 1, compilation->RowName(row)));
        const bool has_same_size = files[i].size == m_sources[i].size;
        const bool has_same_time = listed.HasTime(files[i].listed.changed, has_same_size);
        if (has_same_size && has_same_time)
            continue;
        const bool is_another = IsNeverEditedSince(files[i], listed); // with the same path
        // An edited file of the same size is taken as it is, without measuring. Another file in
        // its place is measured even at the same size, unless the source isn't needed.
        if (is_another ? !m_sources[i].IsNeeded() : has_same_size)
            continue;
        int64_t growth = 0;
        if (MeasureGrowth(person, compilation.Content(), row, growth) == LTaskResult::Cancelled)
            return kCanceled;
        // Equal size and time have been passed over above, so another file gets through here only
        // if its time matches, its size differs and it measures the same length.
        if (is_another && (growth != 0 || !has_same_time))
            return BurnErrorCode(error, LFormat("%s: %s", files[i].path, FileState(files[i].path).NameAnother(listed)));
        // Growth is accepted: a song that became 3 longer goes on, one with -3 ends the burning.
        if (growth < 0)
            return BurnErrorCode(error, LFormat("%s: %s", files[i].path, kIsShorter));
        if (is_audio && compilation->tracks[row].mp3) { // made of what it was before
            // The content is read-only here, so a copy is changed and put back. Size and time are
            // renewed with it, or a later check would compare with the old ones again.
            LAudioCDTrack track = compilation->tracks[row];
            track.size = files[i].size;
            track.listed = files[i].listed;
            track.mp3 = nullptr;
            compilation.SetTrack(row, std::move(track));
        }
    }
    return kNoErrors;
}
