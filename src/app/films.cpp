// Watching the films of a video disc, and their chapters.

#include "app/main_dialog.h"
#include "authoring/chaptermanager/chapter_manager.h"
#include "authoring/chaptermanager/import_chapters.h"
#include "compilation/file_to_add.h"
#include "films/preview/video_preview.h"

// Gives a row only when exactly one film can be meant: with 3 films, rows 0 to 2 count, while no
// selection, a row past the films or several selected rows give nothing.
std::optional<size_t> MainDialog::SelectedFilm() const
{
    const int32_t row = ListGetSelectedRow(kList);
    if (row < 0 || size_t(row) >= m_compilation->films.size() || ListGetSelectedCount(kList) > 1)
        return std::nullopt;
    return row;
}

// Tells the person when it isn't, as before a burn.
bool MainDialog::IsFilmThere(const std::string& path)
{
    const std::vector<FileToAdd> film = ExamineFiles(*m_person, {path});
    // An empty result from ExamineFiles has no reason to show, so no message appears, but the last
    // line still returns false.
    const std::string reason = film.empty() ? "" : FindReasonNotToRead(film[0]);
    if (!reason.empty())
        m_person->Ask(
            {.text = LFormat("%s: %s", path, reason), .caption = "Open error", .kind = LQuestion::Kind::Error});
    return !film.empty() && reason.empty();
}

// The row must be a valid index into films, as it isn't checked here.
void MainDialog::WatchFilm(size_t row)
{
    // A copy, so that path and duration stay the same while IsFilmThere or the preview has a
    // dialog open.
    const VideoTitleEntry film = m_compilation->films[row];
    if (IsFilmThere(film.path))
        ShowVideoPreview(ContentView(), film.path, film.duration);
}

// The film also tells how long its pictures last: chapters may be given by their numbers.
static bool OpenForChapters(LPerson& person, VideoTitleEntry& film, LFilmToShow& pictures)
{
    const LTaskResult opened = LOpenFilm(person, "Opening the video file to display...", film.path, pictures);
    // Only a failure is reported. A result that is neither Failed nor Done returns false without a
    // message.
    if (opened == LTaskResult::Failed)
        person.Ask({.text = LFormat("The file %s is not readable as a video. Please check that the file can be "
                                    "played using the preview dialog first",
                        film.path),
            .caption = film.path,
            .kind = LQuestion::Kind::Error});
    // Done comes first because pictures.video is dereferenced here, and the frame rate must be set
    // before chapters are edited or imported.
    if (opened == LTaskResult::Done)
        film.chapters.SetFrameRate(pictures.video->GetDescription().frameRate);
    return opened == LTaskResult::Done;
}

void MainDialog::ManageChapters()
{
    const auto row = SelectedFilm();
    if (!row)
        return;
    // The dialog works on this copy. SetFilm stores it only when RunChapterManager returns true,
    // so otherwise the compilation also keeps its old frame rate.
    VideoTitleEntry film = m_compilation->films[*row];
    LFilmToShow pictures;
    if (!IsFilmThere(film.path) || !OpenForChapters(*m_person, film, pictures))
        return;
    const int64_t length = LLengthToShow(pictures, film.duration);
    // The chapter manager needs a length above zero; without one the film stays as it is.
    if (length <= 0) {
        m_person->Ask(
            {.text = LFormat("No duration information provided in %s.\n\nCould not manage chapters.", film.path),
                .caption = "Could Not Manage Chapters",
                .kind = LQuestion::Kind::Warning});
        return;
    }
    const char* const title =
        m_compilation->disk_type == kVideoBluRay ? "Manage Blu-ray Chapters" : "Manage Video Chapters";
    if (RunChapterManager(ContentView(), title, pictures, length, film.chapters))
        m_compilation.SetFilm(*row, std::move(film));
}

void MainDialog::ImportChapters()
{
    const auto row = SelectedFilm();
    if (!row)
        return;
    VideoTitleEntry film = m_compilation->films[*row];
    LFilmToShow pictures;
    // The order matters: OpenForChapters fills pictures, which LLengthToShow then reads. If any
    // step returns false, the changed copy is dropped.
    if (IsFilmThere(film.path) && OpenForChapters(*m_person, film, pictures) &&
        ImportChapterFile(ContentView(), *m_person, LLengthToShow(pictures, film.duration), film.chapters))
        m_compilation.SetFilm(*row, std::move(film));
}

void MainDialog::ClearChapters()
{
    const auto row = SelectedFilm();
    if (!row)
        return;
    VideoTitleEntry film = m_compilation->films[*row];
    constexpr int kRemove = 0, kCancel = 1; // by Return: its key copies things elsewhere
    // With one chapter or none there is nothing to lose, so the question is skipped. The constants
    // must match the order of the buttons, since Ask's result is compared with them.
    if (film.chapters.GetCount() > 1 &&
        m_person->Ask(
            {.text = LFormat("Do you want to remove the %d chapters of \"%s\"?", film.chapters.GetCount(), film.name),
                .caption = "Clear all Chapters",
                .buttons = {"Remove", "Cancel"},
                .by_return = kCancel,
                .if_nobody = kCancel}) != kRemove)
        return;
    film.chapters.Clear();
    // A film keeps one chapter at its start: 12 chapters become 1, and clearing again asks nothing
    // because 1 > 1 is false.
    film.chapters.Add(0);
    m_compilation.SetFilm(*row, std::move(film));
}
