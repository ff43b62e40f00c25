/*
 * Turns a compilation into the files of a video DVD in one folder. Run first makes the films of
 * all titles, then the menus, and last the tables that describe both. The order is needed:
 * navigation takes its chapter counts from the cells found in the films, and the tables need the
 * finished menus and commands. The title sets collect what each stage finds out for the later
 * ones, and a step that fails or is cancelled ends the run.
 */
#include "authoring/dvd/dvd_author.h"

#include "authoring/dvd/encode_menu.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"
#include "foundation/threads/threaded_task.h"

#include <algorithm>
#include <cstring>
#include <unistd.h>

// Title 3, part 1 gives "VTS_03_1.VOB".
static constexpr const char* kTitleVobs = "VTS_%.2d_%.1d.VOB";

// Has to add up the same work that MakeTitle and MakeMenus announce with Begin, or the progress
// shown would not match the steps.
static double FindWholeWork(const LMovieManager& movie)
{
    double work = FindMenuWork(movie.GetDiscTitleSet());
    for (const AuthoringItem& title : movie.GetTitles())
        work += FindFilmWork(title) + FindMenuWork(title);
    return work;
}

DvdAuthor::DvdAuthor(const LMovieManager& movie, const std::string& folder)
    : m_movie(movie), m_folder(folder), m_settings(movie.LoadSettings())
{
}

LTaskResult DvdAuthor::Fail(std::string_view reason)
{
    m_result = BurnErrorCode(kDvdAuthoringFailed, reason);
    return LTaskResult::Failed;
}

// Translates how a task ended into the result kept for the caller, and passes the task's own
// result on so that it can be returned directly. The reason counts only for a failure.
LTaskResult DvdAuthor::End(LTaskResult result, std::string_view reason)
{
    if (result == LTaskResult::Failed)
        return Fail(reason);
    m_result = result == LTaskResult::Cancelled ? kCanceled : kNoErrors;
    return result;
}

LTaskResult DvdAuthor::Run(LTaskProgress& progress)
{
    const std::deque<AuthoringItem>& titles = m_movie.GetTitles();
    const auto has_film = [](const AuthoringItem& title) { return !title.items.empty(); };
    if (titles.empty() || !std::ranges::all_of(titles, has_film))
        return Fail();
    if (m_keeps_vob_files)
        RemoveOldTables();
    progress.SetText("Authoring Video DVD", 0);
    DiscSteps steps(progress, FindWholeWork(m_movie), m_folder);
    // Sized once before the loop: MakeTitle holds references into it, which growing would break.
    m_title_sets.resize(titles.size());
    for (int number = 1; number <= int(titles.size()); number++) {
        const LTaskResult result = MakeTitle(steps, number);
        if (result != LTaskResult::Done)
            return result;
    }
    std::vector<int> chapter_counts;
    // Each cell counts as one chapter, so this has to wait until MakeTitle has found the cells of
    // every title.
    for (const DvdTitleSet& title_set : m_title_sets)
        chapter_counts.push_back(int(title_set.chain.cells.size()));
    DvdNavigation navigation(m_movie, chapter_counts);
    LTaskResult result = MakeMenus(steps, navigation);
    if (result != LTaskResult::Done)
        return result;
    steps.NoteFiles();
    progress.SetText("Authoring Video DVD", 0);
    ConnectTitles(navigation);
    result = WriteTables(navigation.GetFirst());
    // Asked after the tables are written, so that a loss during that time counts, too. It turns
    // success into failure, but an earlier failure keeps its own reason.
    const std::string loss = steps.DescribeLoss();
    return result == LTaskResult::Done && !loss.empty() ? Fail(loss) : result;
}

void DvdAuthor::RemoveOldTables() const
{
    for (const char* pattern : {"*.ifo", "*.bup"}) {
        LFolderIterator files;
        for (bool more = files.Open(m_folder, pattern); more; more = files.Next())
            unlink(files.Path().c_str());
    }
}

LTaskResult DvdAuthor::MakeTitle(DiscSteps& steps, int number)
{
    constexpr double kEncoding = 0.97; // of the time
    const AuthoringItem& title = m_movie.GetTitles()[number - 1];
    StepProgress progress = steps.Begin(FindFilmWork(title));
    DvdTitleSet& title_set = m_title_sets[number - 1];
    EncodeTitleJob job = {title.items, {m_folder, kTitleVobs, number}, m_settings};
    // Either way, the job has to hold the files, chapters and sub-pictures afterwards, since the
    // steps below read them from it.
    if (m_keeps_vob_files) {
        TakeFinishedTitle(job);
    } else {
        StepProgress encoding(progress, 0, kEncoding);
        const LTaskResult encoded = EncodeTitle(encoding, job);
        if (encoded != LTaskResult::Done)
            return End(encoded, job.failure_reason);
    }

    steps.NoteFiles(); // an open file is read and written to its end, though it was deleted
    VobuTable& vobus = title_set.vobs.vobus;
    // The scan fills the table of the title set directly, through a reference; the lines below may
    // use it only because the result is waited for.
    const LTaskResult scanned = LRunThreaded(progress, [&](LTaskProgress&) {
        return ScanVobFiles(m_folder, kTitleVobs, number, vobus) ? LTaskResult::Done : LTaskResult::Failed;
    });
    if (scanned != LTaskResult::Done)
        return Fail(LFormat("The film of title %d can't be read any more.", number));
    // One VOBU with sound is enough for the title to count as having it; a first_audio of 0 stands
    // for none.
    const auto has_sound = [](const VobuTableEntry& vobu) { return vobu.first_audio != 0; };
    title_set.vobs.streams = {.is_pal = m_settings.vob.pal,
        .is_widescreen = m_settings.vob.widescreen,
        .has_sound = std::ranges::any_of(vobus, has_sound),
        .sub_pictures = job.sub_pictures};
    // The table is divided at the chapters before the cells are read from it. The navigation packs
    // come last, because they are written from the finished table.
    DivideIntoCells(vobus, job.chapters);
    title_set.chain.cells = FindCells(vobus);
    // Takes up where encoding ended: of a step with 200 units of work, 194 go to encoding and 6 to
    // this.
    StepProgress updating(progress, kEncoding, 1 - kEncoding);
    const LTaskResult updated = UpdateNavPacks(updating, job.files, title_set.vobs, job.failure_reason);
    return End(updated, job.failure_reason);
}

LTaskResult DvdAuthor::MakeMenus(DiscSteps& steps, DvdNavigation& navigation)
{
    LTaskResult result = LTaskResult::Done;
    // Number 0 is the menu of the disc and the titles count from 1, so three titles make four
    // rounds.
    for (int title = 0; title <= int(m_title_sets.size()) && result == LTaskResult::Done; title++) {
        StepProgress step = steps.Begin(FindMenuWork(FindItem(title)));
        result = MakeMenu(step, navigation, title);
    }
    return result;
}

LTaskResult DvdAuthor::MakeMenu(LTaskProgress& progress, DvdNavigation& navigation, int title)
{
    const AuthoringItem& item = FindItem(title);
    // Having no menu is no failure; the menu in the title set stays empty.
    if (!navigation.HasMenus() || item.pages.empty())
        return LTaskResult::Done;
    // The films of title 2 begin with "VTS_02_1.VOB"; the 0 in "VTS_02_0.VOB" marks its menu.
    const std::string name = title == 0 ? "VIDEO_TS.VOB" : LFormat("VTS_%.2d_0.VOB", title);
    // The commands of the buttons are asked for while the menu is encoded. The function refers to
    // the navigation and the title number here, so it must not be used after this method returns.
    EncodeMenuJob job = {item.pages, {m_folder, name, title}, m_settings,
        [&](const MenuTarget& target) { return navigation.GetCommand(title, target); }};
    const LTaskResult result = EncodeMenu(progress, job);
    (title == 0 ? m_menu : m_title_sets[title - 1].menu) = std::move(job.menu);
    return End(result, job.failure_reason);
}

void DvdAuthor::ConnectTitles(const DvdNavigation& navigation)
{
    // Chains are appended only when all menus are made: MakeMenu assigns the whole menu and would
    // discard any that were added before.
    const auto add_chains = [&](DvdMenu& menu, int title) {
        std::ranges::move(navigation.GetChains(title), std::back_inserter(menu.chains));
    };
    add_chains(m_menu, 0);
    for (int title = 1; title <= int(m_title_sets.size()); title++) {
        DvdTitleSet& title_set = m_title_sets[title - 1];
        add_chains(title_set.menu, title);
        title_set.chain.before = navigation.GetCommandsBefore(title);
        title_set.chain.after = {navigation.GetCommandAfter(title)};
    }
}

LTaskResult DvdAuthor::WriteTables(const DvdCommand& first)
{
    // Index 0 is written as "VTS_01_0". The table of the disc follows when those of all titles are
    // written, so a failure before that leaves it unwritten.
    for (size_t i = 0; i < m_title_sets.size(); i++) {
        const LTaskResult result = WriteTable(LFormat("VTS_%.2d_0", i + 1), MakeTitleSetIfo(m_title_sets[i]));
        if (result != LTaskResult::Done)
            return result;
    }
    return WriteTable("VIDEO_TS", MakeDiscIfo(first, m_menu, m_title_sets));
}

// Players that can't read the first file look for its twin.
LTaskResult DvdAuthor::WriteTable(const std::string& name, const IfoTable& table)
{
    for (const char* extension : {".IFO", ".BUP"}) {
        const std::string path = LMakePath(m_folder, name, extension);
        LFile file;
        const bool is_open = file.Open(path, O_WRONLY | O_CREAT | O_TRUNC);
        // Flush and Close are checked as well, because a full disk may show only when buffered
        // data is written out. The first call that fails ends the chain, and its error is the one
        // reported.
        if (!is_open || !file.Write(table.GetBytes().data(), table.GetSize()) || !file.Flush() || !file.Close())
            return Fail(LFormat("\"%s\" can't be written: %s.", path, strerror(file.Error())));
    }
    return LTaskResult::Done;
}
