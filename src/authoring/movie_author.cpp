/*
 * Runs the job of making a video disc. Create empties the job and makes its folder, the caller
 * fills in the movie, and RunAuthoring has a DVD or Blu-ray author write into that folder, then
 * lists the files in the disc's tree. Create has to come first, because without a folder
 * RunAuthoring fails at once. The folder outlives the run only when all went well.
 */
#include "authoring/movie_author.h"

#include "authoring/bluray/bluray_author.h"
#include "authoring/dvd/dvd_author.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "media/reader/dvd_film_files.h"

#include <cerrno>
#include <cstring>
#include <sys/stat.h>

static int CodeOfFailure(const LMovieManager& movie)
{
    return movie.is_blu_ray ? kBluRayAuthoringFailed : kDvdAuthoringFailed;
}

void LMovieAuthor::Create(Kind kind, const std::string& work_folder, const std::string& label, const char* section)
{
    m_folder = {};
    movie = {};
    movie.is_blu_ray = kind == Kind::BluRay;
    movie.volume_label = label;
    movie.settings_section = section;
    disc.Clear();
    result = {};
    LCreateFolder(work_folder);
    m_folder = LWorkFolder::Create(work_folder);
    if (!m_folder) {
        // A used-up quota counts as a full drive. Other errors get the code of the kind of disc,
        // which is why movie.is_blu_ray is set before the folder is made.
        const bool is_full = errno == ENOSPC || errno == EDQUOT;
        result =
            BurnErrorCode(is_full ? kNoHardDriveSpace : CodeOfFailure(movie), work_folder + ": " + strerror(errno));
    }
}

void LMovieAuthor::DeleteFiles() const
{
    if (m_folder)
        m_folder.Delete();
}

// 0, or why a folder can't be read.
static int AddFiles(LFileSystemNode& node, const std::string& folder)
{
    // Goes down into each folder before its next neighbour. The first error ends everything and
    // leaves a tree that is filled in part, which RunAuthoring clears.
    LFolderIterator files;
    for (bool more = files.Open(folder); more; more = files.Next()) {
        struct stat facts = {};
        if (stat(files.Path().c_str(), &facts) != 0)
            return errno;
        const bool is_folder = S_ISDIR(facts.st_mode);
        LFileSystemNode* const child = node.AddChild(std::make_unique<LFileSystemNode>(
            files.Path(), is_folder, is_folder ? 0 : uint64_t(facts.st_size), facts.st_mtime));
        if (const int error = is_folder ? AddFiles(*child, files.Path()) : 0)
            return error;
    }
    // The loop ends in the same way after the last file and after a failure, so the error has to
    // be asked for.
    return files.Error();
}

static LTaskResult MakeDvd(
    LTaskProgress& progress, const LMovieManager& movie, const std::string& folder, BurnErrorCode& result)
{
    const std::string video_folder = LMakePath(folder, "VIDEO_TS");
    LCreateFolder(video_folder);
    LCreateFolder(LMakePath(folder, "AUDIO_TS")); // some players look for it
    DvdAuthor author(movie, video_folder);
    const LTaskResult answer = author.Run(progress);
    result = author.GetResult();
    return answer;
}

static LTaskResult MakeBluray(
    LTaskProgress& progress, const LMovieManager& movie, const std::string& folder, BurnErrorCode& result)
{
    BlurayAuthor author(movie, folder);
    const LTaskResult answer = author.Run(progress);
    result = author.GetResult();
    return answer;
}

static std::vector<LKeptFile> FindFiles(const TitleClip& clip)
{
    if (clip.path.empty())
        return {};
    std::vector<LKeptFile> files = {LKeptFile(clip.path)};
    for (const std::string& part : FindFurtherDvdFiles(clip.path))
        files.emplace_back(part);
    return files;
}

LTaskResult RunAuthoring(LTaskProgress& progress, LMovieAuthor& author)
{
    if (!author.m_folder)
        return LTaskResult::Failed;
    std::vector<TitleClip*> films;
    // GetTitleSet counts from 1. The pointers stay valid because no film is added or removed
    // during the run.
    for (int title = 1; title <= int(author.movie.GetTitles().size()); title++)
        for (TitleItem& film : author.movie.GetTitleSet(title).items)
            films.push_back(&film.clip);
    for (TitleClip* film : films)
        film->files = FindFiles(*film);
    if (progress.IsCancelled()) // in a film's folder that didn't answer: the work folder is gone by now
        return LTaskResult::Cancelled;
    author.disc.SetLabel(author.movie.volume_label);
    const auto make = author.movie.is_blu_ray ? MakeBluray : MakeDvd;
    LTaskResult result = make(progress, author.movie, author.m_folder.Path(), author.result);
    for (TitleClip* film : films)
        film->files.clear(); // kept ones would hold their disc in the drive, which may be wanted for the new one
    const std::string folder = author.m_folder.Path();
    // Files are only listed after success; any other result skips this block and stays as it is.
    if (const int error = result == LTaskResult::Done ? AddFiles(*author.disc.GetRoot(), folder) : 0) {
        author.disc.Clear();
        author.result = BurnErrorCode(CodeOfFailure(author.movie), folder + ": " + strerror(error));
        result = LTaskResult::Failed;
    }
    // Comes after the listing, so that a folder which couldn't be listed is deleted as well.
    if (result != LTaskResult::Done)
        author.DeleteFiles();
    return result;
}
