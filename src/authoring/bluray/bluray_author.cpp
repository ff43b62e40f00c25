/*
 * Encodes the films of all titles into clips and builds the folder of a Blu-ray disc around them.
 * Run goes through fixed steps: folders, clips, playlist and common files, the menu if there is
 * one, and last the backup, which can copy only what is already there. Clips gather in m_clips in
 * the order of the films, and playlist and menu rely on that order. The first step that doesn't
 * succeed ends the work, and End keeps its outcome in m_result.
 */
#include "authoring/bluray/bluray_author.h"

#include "authoring/bluray/menu_files.h"
#include "authoring/bluray/playlist.h"
#include "authoring/encode_films.h"
#include "authoring/step_progress.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/texts/format.h"

#include <algorithm>

namespace {

constexpr int32_t kSampleRate = 96'000;
constexpr int64_t kLongestTimeline = 12 * 3'600'000; // milliseconds; the numbers of playlists end after 26 hours

// All clips have sound, and players wait for it.
class Silence : public LSoundSourceBase {
public:
    Silence() : LSoundSourceBase(kSampleRate, 2, 0) {}

    void Read(float* buffer, int64_t frames) override
    {
        std::fill_n(buffer, frames * GetChannels(), 0.f);
        m_position += frames;
    }
    LSoundTime GetPosition() const override { return m_position; }
    // Has no end of its own, so it can go with a film of whatever length.
    LSoundTime GetLength() const override { return INT64_MAX; }

private:
    LSoundTime m_position = 0;
};

} // namespace

BlurayAuthor::BlurayAuthor(const LMovieManager& movie, const std::string& folder)
    : m_movie(movie), m_has_menu(HasMenu(movie)), m_folder(folder), m_settings(movie.LoadSettings())
{
}

// Keeps the outcome for GetResult and passes the result on, so callers can return it in one step.
// The reason counts only for a failure; callers may hand over one that is empty or out of date
// with other results.
LTaskResult BlurayAuthor::End(LTaskResult result, std::string_view reason)
{
    if (result == LTaskResult::Failed)
        m_result = BurnErrorCode(kBluRayAuthoringFailed, reason);
    else
        m_result = result == LTaskResult::Cancelled ? kCanceled : kNoErrors;
    return result;
}

LTaskResult BlurayAuthor::Run(LTaskProgress& progress)
{
    const std::deque<AuthoringItem>& titles = m_movie.GetTitles();
    const auto has_film = [](const AuthoringItem& title) { return !title.items.empty(); };
    if (titles.empty() || !std::ranges::all_of(titles, has_film))
        return End(LTaskResult::Failed);
    progress.SetText("Authoring Video Blu-ray", 0);
    if (!m_folder.Create())
        return End(LTaskResult::Failed, m_folder.GetFailureReason());
    double work = 0;
    for (const AuthoringItem& title : titles)
        work += FindFilmWork(title);
    DiscSteps steps(progress, work, m_folder.Path());
    LTaskResult result = MakeClips(steps);
    // MakeClip has already called End with the reason, and a second call would lose it.
    if (result != LTaskResult::Done)
        return result;
    steps.NoteFiles();
    progress.SetText("Assembling Blu-ray file system", 0);
    if (!WriteDiscStructure())
        return End(LTaskResult::Failed, m_folder.GetFailureReason());
    if (m_has_menu)
        result = WriteMenuFiles(progress, m_movie, m_first_clips, m_folder);
    if (result == LTaskResult::Done && !m_folder.MakeBackup())
        result = LTaskResult::Failed;
    // A loss turns only a finished disc into a failure. If the menu or the backup failed, or the
    // user cancelled, that result stays.
    const std::string loss = steps.DescribeLoss();
    return result == LTaskResult::Done && !loss.empty() ? End(LTaskResult::Failed, loss)
                                                        : End(result, m_folder.GetFailureReason());
}

LTaskResult BlurayAuthor::MakeClips(DiscSteps& steps)
{
    for (const AuthoringItem& title : m_movie.GetTitles()) {
        // The index of the clip that comes next, noted before the films of the title are made:
        // titles with 2 and 3 films give 0 and 2.
        m_first_clips.push_back(m_clips.size());
        for (const TitleItem& film : title.items) {
            StepProgress step = steps.Begin(FindFilmWork(film));
            const LTaskResult result = MakeClip(step, film);
            if (result != LTaskResult::Done)
                return result;
        }
    }
    return LTaskResult::Done;
}

LTaskResult BlurayAuthor::MakeClip(LTaskProgress& progress, const TitleItem& film)
{
    FilmsToEncode films;
    LTaskResult result = OpenFilms(progress, {film}, kSampleRate, films);
    if (result != LTaskResult::Done)
        return End(result);
    // Only films without sound get the silence; it has the same sample rate that OpenFilms was
    // asked for.
    if (films.conversion.film.sound == LSoundSource())
        films.conversion.film.sound = LSoundSource(std::make_shared<Silence>());
    films.conversion.text = LFormat("Encoding %s", LGetFileTitle(film.clip.path));
    // Names count from 1 while m_clips counts from 0, so the first clip is 00001.m2ts. The clip
    // joins m_clips only after encoding, and the next name depends on that.
    const std::string path = m_folder.FindPlace(LFormat("%05d.m2ts", m_clips.size() + 1));
    BlurayClip clip;
    result = EncodeFilms(progress, films, path, m_settings, {.clip = &clip});
    if (result != LTaskResult::Done)
        return End(result, films.conversion.failure_reason);
    m_clips.push_back(clip);
    // A reference into m_settings, which the next EncodeFilms call gets: each clip starts where
    // the last one ended. With films of 2 hours from 0 on, the seventh starts at 12 hours, which
    // is not yet too long; after it the sum is 14 hours, and the eighth starts at 0 again.
    int64_t& start_time = m_settings.disc_file.start_time;
    start_time += films.conversion.duration;
    if (start_time > kLongestTimeline)
        start_time = 0; // each clip may have a clock of its own
    // The encoder leaves the clip information beside the stream under the same number, but it
    // belongs in a folder of its own.
    const bool is_moved = m_folder.Move(LChangeExtension(path, ".clpi"));
    return End(is_moved ? LTaskResult::Done : LTaskResult::Failed, m_folder.GetFailureReason());
}

// The playlist, and the files that all discs of a kind have in common.
bool BlurayAuthor::WriteDiscStructure()
{
    using Names = std::initializer_list<const char*>;
    const bool is_list = m_movie.menu_mode == LMovieManager::MenuMode::Menu;
    // A disc without a menu takes its files from the plain folder, whatever menu_mode says.
    const std::string resources = LGetResourcePath(!m_has_menu ? "bdmv"
                                                   : is_list   ? "bdmv/multititle"
                                                               : "bdmv/simpleplay");
    const auto copy = [&](const Names& names) {
        return std::ranges::all_of(
            names, [&](const char* name) { return m_folder.Copy(LMakePath(resources, name), name); });
    };
    // The steps stop at the first failure, so the reason in m_folder is that of the file which
    // failed. With a menu the playlist has another number.
    return m_folder.Write(m_has_menu ? "01000.mpls" : "00000.mpls", MakePlaylist(m_clips).GetBytes()) &&
           copy({"index.bdmv", "MovieObject.bdmv"}) &&
           (!m_has_menu || copy({"00000.jar", "00000.bdjo", "app.discroot.crt", "id.bdmv"}));
}
