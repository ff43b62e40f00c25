#include "authoring/movie_author.h"

#include "authoring/bluray/bluray_author.h"
#include "authoring/dvd/dvd_author.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "media/reader/dvd_film_files.h"

#include <cerrno>
#include <cstring>
#include <sys/stat.h>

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
        const int failed = kind == Kind::BluRay ? kBluRayAuthoringFailed : kDvdAuthoringFailed;
        const bool is_full = errno == ENOSPC || errno == EDQUOT;
        result = BurnErrorCode(is_full ? kNoHardDriveSpace : failed, work_folder + ": " + strerror(errno));
    }
}

void LMovieAuthor::DeleteFiles() const
{
    if (m_folder)
        m_folder.Delete();
}

static void AddFiles(LFileSystemNode& node, const std::string& folder)
{
    LFolderIterator files;
    for (bool more = files.Open(folder); more; more = files.Next()) {
        struct stat facts = {};
        stat(files.Path().c_str(), &facts);
        const bool is_folder = S_ISDIR(facts.st_mode);
        LFileSystemNode* const child = node.AddChild(std::make_unique<LFileSystemNode>(
            files.Path(), is_folder, is_folder ? 0 : uint64_t(facts.st_size), facts.st_mtime));
        if (is_folder)
            AddFiles(*child, files.Path());
    }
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
    for (int title = 1; title <= int(author.movie.GetTitles().size()); title++)
        for (TitleItem& film : author.movie.GetTitleSet(title).items)
            films.push_back(&film.clip);
    for (TitleClip* film : films)
        film->files = FindFiles(*film);
    if (progress.IsCancelled()) // in a film's folder that didn't answer: the work folder is gone by now
        return LTaskResult::Cancelled;
    author.disc.SetLabel(author.movie.volume_label);
    const auto make = author.movie.is_blu_ray ? MakeBluray : MakeDvd;
    const LTaskResult result = make(progress, author.movie, author.m_folder.Path(), author.result);
    for (TitleClip* film : films)
        film->files.clear(); // kept ones would hold their disc in the drive, which may be wanted for the new one
    if (result == LTaskResult::Done)
        AddFiles(*author.disc.GetRoot(), author.m_folder.Path());
    else
        author.DeleteFiles();
    return result;
}
