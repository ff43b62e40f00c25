// Makes the image of a DVD of films, and tells how long each step took:
//
//     bench_dvd disc.iso [pal|ntsc] [4:3|16:9] [menu] [chapters=300] [kbit=4000] film.mp4 film2.mkv ...
//     bench_dvd disc.iso finished=VIDEO_TS
//
// Chapters are so many seconds long, and the pictures take so many kbit/s. The second way takes VOB files that are there
// already, one title for each VTS_nn_1.VOB, and makes only what comes after the last encoded picture.

#include "authoring/dvd/dvd_author.h"
#include "authoring/movie_author.h"
#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_file.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "media/reader/film_length.h"
#include "platform/graphics/desktop.h"

#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <sys/resource.h>
#include <sys/stat.h>

namespace {

// A signal handler may do little more than set such a flag. The work goes on after Ctrl+C until it
// next asks IsCancelled().
volatile std::sig_atomic_t s_is_interrupted = 0;

struct Progress : LNullTaskProgress {
    bool IsCancelled() override { return s_is_interrupted; }
    // A string_view need not end with a zero, so its length is passed along.
    void ShowError(std::string_view text) override { fprintf(stderr, "%.*s\n", int(text.size()), text.data()); }
};

class Watch {
public:
    // Prints the time since the last call, or since the watch was made, and starts anew. The steps
    // therefore join without gaps, and each call belongs right after the step it names.
    void Tell(const char* what)
    {
        const auto now = std::chrono::steady_clock::now();
        printf("%-10s %8.2f s\n", what, std::chrono::duration<double>(now - m_last).count());
        m_last = now;
    }

private:
    std::chrono::steady_clock::time_point m_last = std::chrono::steady_clock::now();
};

struct Wishes {
    VideoOutputSettings settings{VideoFormat::Vob};
    std::vector<std::string> films;
    bool has_menu = false;
    int64_t chapter_length = 0;
    std::string finished;

    // Words may come in any order, and the last of a kind wins. Whatever matches no option is
    // taken for a film, so a new option has to be tested before that last branch. Chapter lengths
    // are kept in milliseconds: chapters=300 becomes 300,000.
    void Take(const std::string& word)
    {
        if (word == "pal" || word == "ntsc")
            settings.vob.pal = word == "pal";
        else if (word == "4:3" || word == "16:9")
            settings.vob.widescreen = word == "16:9";
        else if (word == "menu")
            has_menu = true;
        else if (word.starts_with("chapters="))
            chapter_length = std::atoi(word.c_str() + 9) * 1000;
        else if (word.starts_with("kbit="))
            settings.vob.average_bitrate = std::atoi(word.c_str() + 5);
        else if (word.starts_with("finished="))
            finished = word.substr(9);
        else
            films.push_back(word);
    }
};

TitleItem MakeItem(LTaskProgress& progress, const std::string& film, int64_t chapter_length)
{
    TitleItem item;
    item.clip.path = film;
    // The loop below needs this duration to know where to stop.
    ScanVideoDuration(progress, film, item.clip.duration); // as when a film is added to a disc
    // A film of 700,000 ms with chapters of 300,000 gets them at 0, 300,000 and 600,000. A length
    // of 0 means no chapters, and has to be tested or the loop would never end.
    for (int64_t time = 0; chapter_length > 0 && time < item.clip.duration; time += chapter_length)
        item.chapters.Add(time);
    return item;
}

// One button for each film, from the top down.
MenuPage MakePage(const LMovieManager& movie)
{
    MenuPage page;
    for (const AuthoringItem& title : movie.GetTitles()) {
        // Taken before the button is added, so it starts at 1. It is both the number of the title
        // to play and the row: the first button is at 40, the second at 80, and a height of 36
        // leaves 4 between them.
        const int number = int(page.buttons.size()) + 1;
        MenuButton button;
        button.x = 60;
        button.y = 40 * number;
        button.width = 400;
        button.height = 36;
        button.label = title.name;
        button.align = MenuItem::kLeft;
        button.target = {.title = number, .chapter = 1};
        page.AddButton(button);
    }
    return page;
}

bool WriteImage(LTaskProgress& progress, const LAbstractFileSystem& disc, const std::string& path)
{
    DiscImage image;
    DiscImageNotes notes;
    DamagedFiles damaged;
    LFile file;
    // The plan comes before the file is opened, because opening empties it: if planning fails, an
    // image that is there stays as it was.
    if (image.Plan(progress, disc, {.disc_type = kVideoDvd}, notes) != LTaskResult::Done ||
        !file.Open(path, O_RDWR | O_CREAT | O_TRUNC))
        return false;
    DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
    // Closing counts as part of the success, since a write error may show up only then.
    return WriteImageFile(progress, stream, image.ByteCount(), file.Descriptor()) == LTaskResult::Done && file.Close();
}

bool MakeDisc(LTaskProgress& progress, const Wishes& wishes, const std::string& image)
{
    Watch watch;
    LMovieAuthor author;
    author.Create(LMovieAuthor::Kind::Dvd, LGetFolderFromPath(image), "FILMS", VideoOutputSettings::kSection);
    for (const std::string& film : wishes.films) {
        // One more than the titles so far is the number of the next, as they count from 1.
        AuthoringItem& title = author.movie.GetTitleSet(int(author.movie.GetTitles().size()) + 1);
        title.name = LGetFileTitle(film);
        title.items = {MakeItem(progress, film, wishes.chapter_length)};
    }
    // The page takes its labels from the titles, so it can be made only after the loop has named
    // them all.
    if (wishes.has_menu) {
        author.movie.menu_mode = LMovieManager::MenuMode::Menu;
        author.movie.GetDiscTitleSet().pages = {MakePage(author.movie)};
    }
    // This step includes reading the length of each film.
    watch.Tell("open");
    if (RunAuthoring(progress, author) != LTaskResult::Done) {
        progress.ShowErrorF("%s: %s", BurnErrorCode::GetCodeMessage(author.result.code), author.result.message);
        return false;
    }
    watch.Tell("author");
    const bool is_written = WriteImage(progress, author.disc, image);
    watch.Tell("image");
    return is_written;
}

// Does the work of MakeDisc for pictures that are already encoded: it authors the folder in place,
// then builds the tree of the disc from what lies there.
bool FinishDisc(LTaskProgress& progress, const std::string& folder, const std::string& image)
{
    Watch watch;
    LMovieManager movie;
    // Looks for VTS_01_1.VOB, VTS_02_1.VOB and so on, and stops at the first that is missing, so
    // the numbers must have no gap. Each title gets one empty item.
    for (int title = 1; LFileExists(LMakePath(folder, LFormat("VTS_%.2d_1.VOB", title))); title++)
        movie.GetTitleSet(title).items.emplace_back();
    DvdAuthor author(movie, folder);
    // Has to be set before Run().
    author.KeepVobFiles();
    if (author.Run(progress) != LTaskResult::Done) {
        progress.ShowError(author.GetResult().message);
        return false;
    }
    watch.Tell("author");

    LAbstractFileSystem disc("FILMS");
    // The tree owns the node; this pointer is only for adding files to it.
    LFileSystemNode* const video = disc.GetRoot()->AddChild(std::make_unique<LFileSystemNode>("VIDEO_TS", true, 0, 0));
    LFolderIterator files;
    // Listed after the author has run, so that the files it wrote are included with their final
    // sizes.
    for (bool more = files.Open(folder); more; more = files.Next()) {
        struct stat facts = {};
        stat(files.Path().c_str(), &facts);
        video->AddChild(std::make_unique<LFileSystemNode>(files.Path(), false, facts.st_size, facts.st_mtime));
    }
    const bool is_written = WriteImage(progress, disc, image);
    watch.Tell("image");
    return is_written;
}

} // namespace

int main(int count, char** words)
{
    if (count < 3) {
        fprintf(stderr, "Which image, and what films? See the top of bench/dvd.cpp.\n");
        return 2;
    }
    platform::prepareGraphicsWithoutWindows();
    signal(SIGINT, [](int) { s_is_interrupted = 1; });
    Wishes wishes;
    for (int i = 2; i < count; i++)
        wishes.Take(words[i]);
    // MakeDisc gives the author only the name of the settings' section, not the settings
    // themselves, so they have to be saved before.
    wishes.settings.Save();
    Progress progress;
    // The word finished= alone decides between the two ways; with it the list of films is not
    // looked at.
    const bool is_made = wishes.finished.empty() ? MakeDisc(progress, wishes, words[1])
                                                 : FinishDisc(progress, wishes.finished, words[1]);
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    printf("at most %ld MB\n", usage.ru_maxrss / 1024);
    return is_made ? 0 : 1;
}
