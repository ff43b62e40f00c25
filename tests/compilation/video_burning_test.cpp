/*
 * Burns small films to simulated discs and to image files, and checks what is left, asked and
 * reported when a disc, drive, disk, film or person lets the work down. The fixture gives the
 * tests a temporary folder, a short film, a compilation for a video DVD and a simulated person. A
 * test fills the compilation, builds an order and calls Burn, which asks its questions and runs
 * its tasks through that person. Answers and callbacks keyed by caption, task title or progress
 * text change the world at a chosen moment, and the recorded questions and tasks then show which
 * path was taken. Free space and the kind of file system come from two globals, which have to be
 * reset before the next test.
 */
#include "compilation/adding.h"
#include "compilation/burning.h"
#include "compilation/capacity.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/video_burning.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/film.h"
#include "support/open_files.h"
#include "support/viewer.h"

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <linux/magic.h>
#include <map>
#include <sys/statfs.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace files = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

// While true, the statfs below reports FAT for whatever path is asked about, the folder for
// temporary data included. A test sets it just around its call of Burn.
bool g_is_on_stick = false;
// Zero leaves the real free space alone. Any other value holds for all paths at once, so the
// temporary folder and the folder of an image seem to share one disk.
static uint64_t g_free_bytes = 0; // where a test says so

// Stands before that of the system, so that a test can be on a large stick with FAT, or on a disk that is almost full.
extern "C" int statfs(const char* path, struct statfs* volume) noexcept
{
    // The real call comes first, as it fills in the fields that aren't replaced, and the block
    // size f_frsize is needed for the division below.
    const int failed = int(syscall(SYS_statfs, path, volume));
    if (g_is_on_stick) {
        volume->f_type = MSDOS_SUPER_MAGIC;
        // The number counts blocks, not bytes: with blocks of 4096 bytes it is 4 TiB. Room can
        // then never be the reason why something is refused on the stick, only the FAT.
        volume->f_bavail = 1 << 30;
    }
    // Rounds down to whole blocks: 4096 free bytes are one block of 4096, and 4095 would be none.
    if (g_free_bytes > 0)
        volume->f_bavail = g_free_bytes / volume->f_frsize;
    return failed;
}

namespace {

// Because the destructor looks into the temporary folder, each test here also checks that burning
// has cleared up after itself, whether it succeeded, failed or was cancelled.
class VideoBurning : public testing::Test {
protected:
    VideoBurning()
    {
        files::create_directory(m_temp);
        // The setting is not a member of the fixture and would outlive it, so the destructor
        // deletes it again. It has to be set before a test calls Burn.
        LSettings::SetString("Settings", "TempFolder", m_temp);
        m_compilation.Replace(CreateEmptyDisc(kVideoDvd));
    }
    ~VideoBurning() override
    {
        // Runs while m_folder still exists, as members are destroyed after this body. A test that
        // leaves an encoded film behind fails here, even if its own checks have passed.
        EXPECT_TRUE(files::is_empty(m_temp));
        LSettings::DeleteValue("Settings", "TempFolder");
    }

    // Cuts one film of 20 seconds in the middle, as a DVD does with long titles: VTS_01_1.VOB
    // holds the first half of the bytes and VTS_01_2.VOB the rest. Tests add just the first and
    // expect the second to be treated as part of the same film.
    void MakeFilmOfTwoFiles()
    {
        OutputOf("cd " + m_folder.Path() +
                 " && ffmpeg -v error -f lavfi -i testsrc2=d=20 -target pal-dvd whole.vob"
                 " && split -n 2 -a 1 --numeric-suffixes=1 --additional-suffix=.VOB whole.vob VTS_01_");
    }
    void AddFilm(const std::string& path)
    {
        // An empty row is appended first, since SetFilm fills a row that is there. Its index is
        // the new size less one.
        m_compilation.InsertFilm(m_compilation->films.size(), {});
        VideoTitleEntry film;
        film.path = path;
        // Milliseconds, and the same for any file. It is right for m_film, which is made one
        // second long; tests that need another length overwrite it, so hours of film cost no
        // encoding.
        film.duration = 1000;
        // Notes the state of the file at this moment. Tests that alter the film afterwards rely on
        // the difference from this size.
        film.size = ExamineFile(path).size;
        m_compilation.SetFilm(m_compilation->films.size() - 1, film);
    }
    static BurnOrder OrderTwoCopies()
    {
        BurnOrder order;
        order.copies = 2;
        order.settings.CDDrive = 0;
        // Stands for the panel in which the person chooses drive and speed: true goes on, false
        // closes it.
        order.choose = [](BurnOrder&, uint64_t) { return true; };
        return order;
    }
    BurnOrder OrderImage()
    {
        BurnOrder order;
        // Nothing exists at this path yet. A test that burns more than once to the same folder
        // therefore checks or removes the file between its rounds.
        order.image_path = m_folder / "disc.iso";
        order.choose = [](BurnOrder&, uint64_t) { return true; };
        return order;
    }

    // The order of the members matters: m_temp and m_film are built from m_folder, so it must be
    // declared before them, and it is destroyed after them.
    const TemporaryFolder m_folder;
    const std::string m_temp = m_folder / "temp";
    const std::string m_film = MakeFilm(m_folder / "film.mp4", 1);
    Viewer m_person;
    Compilation m_compilation;
};

} // namespace

TEST_F(VideoBurning, EncodesOnceForAllDiscs)
{
    SimulatedBurner burner;
    // Makes an answer that puts a disc into the drive and then agrees, as 0 is the first button.
    // The text is captured as a pointer, which is enough for string literals.
    const auto insert = [&burner](const char* disc) {
        return [&burner, disc] {
            burner.Insert(disc);
            return 0;
        };
    };
    // The first disc breaks off at 100, so three burns are needed for two copies: one that fails
    // and two that succeed.
    burner.Insert("type dvd+r\nfail-at 100");
    // The second copy is declined at first with 1, which leads to the question whether to discard
    // the films. Returning from that brings the question for copy 2 back, now with an answer that
    // inserts a disc.
    m_person.answers = {{"Confirmation", insert("type dvd+r")}, {"Ready to burn copy 2", [] { return 1; }},
        {"Discard Films", [&] { // one Escape doesn't
             m_person.answers["Ready to burn copy 2"] = insert("type dvd+r");
             return Viewer::kReturn;
         }}};
    AddFilm(m_film);
    BurnOrder order = OrderTwoCopies();
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    EXPECT_THAT(m_person.questions,
        ElementsAre("Confirmation", "Ready to burn copy 2", "Discard Films", "Ready to burn copy 2"));
    // One authoring task against three burns is the point of the test: neither the failed disc nor
    // the second copy has the film encoded again.
    EXPECT_THAT(m_person.tasks, ElementsAre("Getting Disc details", "Authoring Video DVD", "Burn Video DVD",
                                    "Getting Disc details", "Burn Video DVD", "Burn Video DVD"));
}

TEST_F(VideoBurning, AsksForAnEmptyDiscInPlaceOfABoughtOne)
{
    SimulatedBurner burner;
    // A finished disc with a data track, of a type that can't be written. It has to be noticed and
    // replaced by way of a question, not by a failed burn.
    burner.Insert("type dvd-rom\ntrack 1 0 100 data\ncomplete");
    m_person.answers = {{"Orvelle Disc Burning", [&burner] {
                             burner.Insert("type dvd+r");
                             return 0;
                         }}};
    AddFilm(m_film);
    BurnOrder order = OrderTwoCopies();
    order.copies = 1;
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    // Lists the written data as a disc image, so that success means a readable file system with
    // the film in it and not just a good return code.
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), HasSubstr("VTS_01_1.VOB"));
}

// Who is told to take a lower speed must find it, and may want no more discs. Who closes the panel for the image is
// asked again.
TEST_F(VideoBurning, LetsThePersonChooseAgainWhenADiscFails)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nfail-at 100");
    m_person.answers = {{"Discard Films", [] { return Viewer::kReturn; }}};
    AddFilm(m_film);
    BurnOrder order;
    order.settings.CDDrive = 0;
    order.settings.EraseCDRW = true;
    // Called again each time the person may choose anew. The number of questions asked so far
    // tells the calls apart: with none it is the choice at the start, with one the panel is
    // closed, and with more an image file is chosen.
    order.choose = [this](BurnOrder& chosen, uint64_t) {
        if (m_person.questions.empty())
            return true;
        chosen.settings.CDDrive = kImageFileDrive;
        // Must also hold after the panel was closed, although the name "Video Disc.iso" was left
        // in the order then. A path that stayed would be taken as chosen.
        EXPECT_EQ(chosen.image_path, "") << "it would not be asked for";
        EXPECT_FALSE(chosen.settings.EraseCDRW) << "it was meant for the disc before";
        const bool is_closed = m_person.questions.size() == 1; // then the name that was proposed stays
        chosen.image_path = is_closed ? "Video Disc.iso" : m_folder / "disc.iso";
        return !is_closed;
    };
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    EXPECT_THAT(OutputOf("7z l " + m_folder / "disc.iso"), HasSubstr("VTS_01_1.VOB"));
    // The second burn goes to the image file and follows without another authoring task, so the
    // films made for the disc serve for the image too.
    EXPECT_THAT(
        m_person.tasks, ElementsAre("Getting Disc details", "Authoring Video DVD", "Burn Video DVD", "Burn Video DVD"));
}

// Hours of work went with one Escape, or with a disc whose writing was stopped.
TEST_F(VideoBurning, KeepsTheFilmsUntilThePersonGivesThemUp)
{
    SimulatedBurner burner;
    AddFilm(m_film);
    // The first round has a disc that fails, the second a good disc on which the person stops the
    // writing. Both have to end with the films on a disc after one encoding.
    for (const bool is_stopped : {false, true}) {
        SCOPED_TRACE(is_stopped);
        burner.Insert(is_stopped ? "type dvd+r" : "type dvd+r\nfail-at 100");
        // No step bears the text "?", so nothing is stopped with it.
        m_person.stop_at = is_stopped ? "Preparing the drive..." : "?";
        m_person.answers = {{"Confirmation", [] { return 1; }}, // also when the question is closed
            {"Discard Films", [&] {
                 // What went wrong is put right only here, in the question about discarding. If
                 // that were not asked, the burn could not succeed.
                 burner.Insert("type dvd+r");
                 m_person.stop_at = "?";
                 m_person.answers["Confirmation"] = [] { return 0; };
                 return Viewer::kReturn;
             }}};
        m_person.tasks.clear();
        BurnOrder order = OrderTwoCopies();
        order.copies = 1;
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
        EXPECT_THAT(OutputOf("7z l " + burner.Data()), HasSubstr("VTS_01_1.VOB"));
        // The tasks are cleared in each round, so this is one encoding per round. The questions
        // are not cleared, and the list below covers both rounds.
        EXPECT_EQ(std::ranges::count(m_person.tasks, "Authoring Video DVD"), 1);
    }
    EXPECT_THAT(m_person.questions, ElementsAre("Confirmation", "Discard Films", "Confirmation", "Discard Films"));
}

TEST_F(VideoBurning, LetsThePersonChooseAgainWhenTheNextDiscIsUsedOrItsDriveCannotWrite)
{
    SimulatedBurner burner;
    AddFilm(m_film);
    for (const bool is_reader : {false, true}) {
        SCOPED_TRACE(is_reader);
        burner.Insert("type dvd+r\nfail-at 100");
        m_person.answers = {{"Confirmation",
                                [&] {
                                    burner.Insert("type dvd-rom\ntrack 1 0 100 data\ncomplete");
                                    const std::string abilities = burner.Folder() + "/proc/sys/dev/cdrom";
                                    files::create_directories(abilities);
                                    std::ofstream(abilities + "/info")
                                        << "\ndrive name: sr0\ndrive speed: 48\nCan write CD-R: " << !is_reader << "\n";
                                    return 0;
                                }},
            {"Discard Films", [] { return Viewer::kReturn; }}};
        m_person.questions.clear();
        m_person.tasks.clear();
        BurnOrder order;
        order.settings.CDDrive = 0;
        // Goes by the questions again. Fewer than two: the drive is kept. Exactly two: the panel
        // is closed, which has to lead to "Discard Films". Three: the image file is chosen.
        order.choose = [this](BurnOrder& chosen, uint64_t) {
            if (m_person.questions.size() < 2)
                return true;
            chosen.settings.CDDrive = kImageFileDrive;
            if (m_person.questions.size() == 2)
                return false;
            chosen.image_path = m_folder / "disc.iso";
            return true;
        };
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
        EXPECT_THAT(m_person.questions, ElementsAre("Confirmation", "Orvelle Disc Burning", "Discard Films"));
        EXPECT_EQ(std::ranges::count(m_person.tasks, "Authoring Video DVD"), 1);
    }
}

// Hours have passed since the room for it was looked at.
TEST_F(VideoBurning, LetsThePersonChooseAnotherPlaceWhenTheDiskOfTheImageFillsUpOrIsUnplugged)
{
    AddFilm(m_film);
    const std::string stick = m_folder / "stick", elsewhere = m_folder / "elsewhere.iso";
    for (const bool is_unplugged : {false, true}) {
        SCOPED_TRACE(is_unplugged);
        // In the second round the folder is there already, which is no error. The image elsewhere
        // has to go, or the listing at the end could show that of the round before.
        files::create_directory(stick);
        files::remove(elsewhere);
        BurnOrder order = OrderImage();
        order.image_path = stick + "/disc.iso";
        order.choose = [&elsewhere](BurnOrder& chosen, uint64_t) {
            // The path is filled on the first call and has to be emptied by Burn once writing
            // there has failed. That is how this tells a new choice from the old one.
            if (chosen.image_path.empty())
                chosen.image_path = elsewhere;
            return true;
        };
        m_person.tasks.clear();
        // Runs between encoding and writing, when the check of the room is already over. Removing
        // the folder works only if it is empty, so nothing may have been put there during the
        // encoding.
        m_person.before["Burn Video DVD"] = [&] {
            if (is_unplugged)
                files::remove(stick);
            else
                g_free_bytes = 4096;
        };
        m_person.answers = {{"Confirmation", [] {
                                 // Ends the shortage before the next attempt, as the pretended
                                 // free space holds for the other place too.
                                 g_free_bytes = 0;
                                 return 0;
                             }}};
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
        EXPECT_THAT(OutputOf("7z l " + elsewhere), HasSubstr("VTS_01_1.VOB"));
        EXPECT_FALSE(files::exists(stick + "/disc.iso"));
        EXPECT_THAT(m_person.tasks, ElementsAre("Authoring Video DVD", "Burn Video DVD", "Burn Video DVD"));
    }
}

TEST_F(VideoBurning, EncodesAgainWhatACleaningProgramHasDeleted)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nfail-at 100");
    // Empties the folder of the encoded films in answer to either question, so both copies find
    // their films gone. From a third question on it returns 1 and declines, which keeps a failing
    // test from asking for ever.
    const auto clean_and_insert = [&] {
        for (const auto& folder : files::directory_iterator(m_temp))
            files::remove_all(folder);
        burner.Insert("type dvd+r");
        return m_person.questions.size() > 2; // no other disc helps
    };
    m_person.answers = {{"Confirmation", clean_and_insert}, {"Ready to burn copy 2", clean_and_insert}};
    AddFilm(m_film);
    BurnOrder order = OrderTwoCopies();
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    // Both losses are made good without a word: the films are still there and can be encoded anew,
    // so no question is added for it.
    EXPECT_THAT(m_person.questions, ElementsAre("Confirmation", "Ready to burn copy 2"));
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), HasSubstr("VTS_01_1.VOB"));
}

// Another disc wouldn't help, and there is nothing left to be kept.
TEST_F(VideoBurning, NamesTheFilmThatCannotBeEncodedAgain)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    // A copy outside the folder of the fixture, which can be deleted without touching m_film.
    const std::string film = burner.Folder() + "/gone.mp4";
    files::copy_file(m_film, film);
    m_person.answers = {
        {"Confirmation", [] { return 1; }}, {"Ready to burn copy 2", [&] {
                                                 // Takes away both the encoded film and its source
                                                 // after the first copy has succeeded. The second
                                                 // copy can then neither be written nor prepared
                                                 // again.
                                                 for (const auto& folder : files::directory_iterator(m_temp))
                                                     files::remove_all(folder);
                                                 files::remove(film);
                                                 burner.Insert("type dvd+r");
                                                 return 0;
                                             }}};
    AddFilm(film);
    BurnOrder order = OrderTwoCopies();
    EXPECT_THAT(Burn(m_person, m_compilation, order).message, HasSubstr("gone.mp4"));
    // Neither "Confirmation" nor "Discard Films" may follow: the call ends with an error that
    // names the film.
    EXPECT_THAT(m_person.questions, ElementsAre("Ready to burn copy 2"));
}

// A USB recorder may be off when hours of encoding end.
TEST_F(VideoBurning, CanBeTriedAgainOnceTheDriveIsBack)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    const std::string drive = burner.Folder() + "/sys/block/sr0", unplugged = burner.Folder() + "/unplugged";
    AddFilm(m_film);
    BurnOrder order;
    order.settings.ChooseDrive(0);
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    // Hides the drive by renaming its folder before the encoding starts, so it is missing when the
    // disc is due. The answer below renames it back.
    m_person.before["Authoring Video DVD"] = [&] { files::rename(drive, unplugged); };
    m_person.answers = {{"Confirmation", [&] {
                             files::rename(unplugged, drive);
                             return 0;
                         }}};
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    EXPECT_THAT(m_person.questions, ElementsAre("Confirmation"));
}

TEST_F(VideoBurning, LeavesNothingWhenItIsCancelled)
{
    AddFilm(m_film);
    // One text for each stage: encoding the film, authoring the DVD and writing the image. The
    // last is where a half-written image would be left behind.
    for (const char* text : {"Encoding Title 1", "Updating VOB NAV Packs", "Writing the image file..."}) {
        m_person.stop_at = text;
        BurnOrder order = OrderImage();
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kCanceled) << text;
        EXPECT_FALSE(files::exists(order.image_path)) << text;
        EXPECT_TRUE(files::is_empty(m_temp)) << text;
    }
}

// Linux lists each thread of the process as a folder here, and an empty iterator marks the end.
// Tests compare the number with an earlier one to see whether a thread that was left behind has
// ended.
static size_t CountThreads()
{
    return size_t(std::distance(files::directory_iterator("/proc/self/task"), {}));
}

// In a folder that doesn't answer, since the films were looked at.
TEST_F(VideoBurning, IsCancelledAtOnceWhileAFilmHangs)
{
    SimulatedBurner burner; // its files hang
    AddFilm(m_film);
    const std::string hangs = m_film + ".hangs";
    struct : Viewer {
        LTaskResult Watch(const LLongTask& task) override
        {
            // Created only once a task runs, so the checks before it can still look at the film.
            // The member is needed because a local class can't use the variables of the function
            // around it.
            std::ofstream(hangs) << "";
            CancellableTask running(task.run);
            // First it has to be seen that the task really hangs, or the cancelling would prove
            // nothing. Then the task has to end while the film still doesn't answer, which is why
            // the file is removed only afterwards.
            EXPECT_FALSE(running.Finished().Wait(500));
            EXPECT_TRUE(running.EndsWithin(5000));
            files::remove(hangs);
            return running.Result();
        }
        std::string hangs;
    } impatient;
    impatient.hangs = hangs;
    BurnOrder order = OrderImage();
    // Counted before Burn, so that the thread it leaves behind shows as one too many. The wait for
    // it below gives up after 1000 times 10 ms, that is ten seconds.
    const size_t threads = CountThreads();
    EXPECT_EQ(Burn(impatient, m_compilation, order).code, kCanceled);
    EXPECT_TRUE(files::is_empty(m_temp));
    // The one that was left opens the film now. It must not load FFmpeg while the test's process ends.
    for (int i = 0; i < 1000 && CountThreads() > threads; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

TEST_F(VideoBurning, IsCancelledWhileAFilmThatHasChangedIsMeasured)
{
    SimulatedBurner burner; // its files stall
    AddFilm(m_film);
    // Replaces the film of one second by one of two after its size was noted. Burn has to measure
    // it again, and that happens in a task before the authoring.
    MakeFilm(m_film, 2);
    const std::string stalls = m_film + ".stalls";
    std::ofstream(stalls) << "";
    struct : Viewer {
        LTaskResult Watch(const LLongTask& task) override
        {
            titles.push_back(task.title);
            // Cancels without running anything, so the titles contain just what was asked for up
            // to the first cancel.
            return LTaskResult::Cancelled;
        }
        std::vector<std::string> titles;
    } impatient;
    BurnOrder order = OrderImage();
    const size_t threads = CountThreads();
    EXPECT_EQ(Burn(impatient, m_compilation, order).code, kCanceled);
    EXPECT_THAT(impatient.titles, testing::Not(testing::Contains("Authoring Video DVD")));
    files::remove(stalls);
    for (int i = 0; i < 1000 && CountThreads() > threads; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

TEST_F(VideoBurning, KeepsItsFilmsWhenNobodyWaitsForThemOnTheWayToAnotherKindOfDisc)
{
    SimulatedBurner burner; // its files hang
    AddFilm(m_film);
    const std::string hangs = m_film + ".hangs";
    std::ofstream(hangs) << "";
    struct : Viewer {
        LTaskResult Watch(const LLongTask& task) override
        {
            // Gives up on the first task without running it and lets later ones run as usual,
            // since exchange returns the old value and sets the flag.
            return std::exchange(is_patient, true) ? Viewer::Watch(task) : LTaskResult::Cancelled;
        }
        bool is_patient = false; // at first
    } impatient;
    EXPECT_EQ(ChangeDiscType(impatient, m_compilation, kDataDvd), LTaskResult::Cancelled);
    files::remove(hangs);
    // A cancelled change must be no change at all: the type of disc and the film are as before.
    EXPECT_EQ(m_compilation->disk_type, kVideoDvd);
    EXPECT_EQ(m_compilation->films.size(), 1u);
}

TEST_F(VideoBurning, IsCancelledAtOnceWhileTheFolderOfTheImageHangs)
{
    SimulatedBurner burner; // its files hang
    AddFilm(m_film);
    struct : Viewer {
        LTaskResult Watch(const LLongTask& task) override
        {
            // Here the hanging file belongs to the image, not to a film. It stays until Burn has
            // returned, so the cancelling can't depend on the folder answering again.
            CancellableTask running(task.run);
            EXPECT_FALSE(running.Finished().Wait(500));
            EXPECT_TRUE(running.EndsWithin(5000));
            return running.Result();
        }
    } impatient;
    BurnOrder order = OrderImage();
    const std::string hangs = order.image_path + ".hangs";
    const size_t threads = CountThreads();
    std::ofstream(hangs) << "";
    EXPECT_EQ(Burn(impatient, m_compilation, order).code, kCanceled);
    files::remove(hangs);
    for (int i = 0; i < 1000 && CountThreads() > threads; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
}

TEST_F(VideoBurning, IsNoSuccessWhenAFilmChangesMeanwhile)
{
    struct Case {
        DiskType type;
        // The film that is added, the file that is tampered with, and the progress text at which
        // it happens. The first two differ for the film in two parts: the second part was never
        // added by name, but a change to it has to count.
        const char *film, *changed, *text;
        int error;
        bool is_on_failing_share = false;
        bool is_renamed = false; // then
    };
    MakeFilm(m_folder / "holiday.mp4", 20);
    files::copy(m_folder / "holiday.mp4", m_folder / "remote.mp4");
    MakeFilm(m_folder / "short.mp4", 3);
    MakeFilmOfTwoFiles();
    // The holiday film is used twice, and the bytes appended in the first case stay. That does no
    // harm, as AddFilm notes the size afresh. Renaming comes last because the file is gone under
    // its name afterwards.
    for (const Case& c : {Case{kVideoDvd, "holiday.mp4", "holiday.mp4", "Encoding Title 1", kDvdAuthoringFailed},
             {kVideoDvd, "VTS_01_1.VOB", "VTS_01_2.VOB", "Encoding Title 1", kDvdAuthoringFailed},
             {kVideoBluRay, "short.mp4", "short.mp4", "Encoding short", kBluRayAuthoringFailed},
             {kVideoDvd, "remote.mp4", "remote.mp4", "Encoding Title 1", kDvdAuthoringFailed, true},
             {kVideoDvd, "holiday.mp4", "holiday.mp4", "Encoding Title 1", kDvdAuthoringFailed, false, true}}) {
        m_compilation.Replace(CreateEmptyDisc(c.type));
        AddFilm(m_folder / c.film);
        const std::string changed = m_folder / c.changed;
        m_person.meanwhile = {{c.text, [&] {
                                   if (c.is_on_failing_share) {
                                       files::remove(changed);
                                       // A link to itself can't be opened by anyone, and the
                                       // system reports it as too many levels of symbolic links.
                                       // The message has to pass this reason on rather than speak
                                       // of a change.
                                       files::create_symlink(changed, changed);
                                   } else {
                                       std::ofstream(changed, std::ios::app) << "and more";
                                   }
                                   if (c.is_renamed)
                                       files::rename(changed, changed + ".mp4");
                               }}};
        BurnOrder order = OrderImage();
        const BurnErrorCode result = Burn(m_person, m_compilation, order);
        EXPECT_EQ(result.code, c.error);
        EXPECT_THAT(result.message, HasSubstr(changed + ": " +
                                              (c.is_on_failing_share ? "Too many levels of symbolic links"
                                                                     : "It changed while the disc was made")));
        EXPECT_FALSE(files::exists(order.image_path));
    }
}

// A memory stick counts deleting as a change.
static void DeleteAsOnStick(const std::string& path)
{
    std::vector<files::path> deleted = {path};
    if (files::is_directory(path))
        deleted.assign(files::directory_iterator(path), {});
    // Touching each file first gives it a new time of writing, which a program that still has it
    // open sees even after the deletion. Such a new time alone must not pass for a changed film.
    for (const files::path& file : deleted)
        files::last_write_time(file, files::file_time_type::clock::now());
    files::remove_all(path);
}

// Encoding takes hours, in which people tidy up their folders.
TEST_F(VideoBurning, GoesOnWhenTheFilmIsMovedMeanwhile)
{
    MakeFilmOfTwoFiles();
    const std::string dvd = m_folder / "dvd", next = m_folder / "next.mp4", name = files::path(m_film).stem();
    files::create_directory(dvd);
    for (const char* file : {"VTS_01_1.VOB", "VTS_01_2.VOB"})
        files::rename(m_folder / file, dvd + "/" + file);
    files::copy_file(m_film, next);
    // Two films go on each disc. The one that is moved can be the one being encoded, one whose
    // turn is still to come, a whole folder, or the second part of a film.
    struct Case {
        DiskType type;
        std::string film, next, moved, text;
        const char* has_two_passes = "0";
    };
    // Keeps the size of the first image for each set of films and type of disc. The cases with the
    // DVD folder hold the same two films in either order, so they share an entry.
    std::map<std::pair<DiskType, bool>, double> sizes;
    for (const Case& c :
        {Case{kVideoDvd, m_film, next, m_film, "Encoding Title 1"},
            {kVideoDvd, m_film, next, m_film, "Encoding Title 1", "1"},
            {kVideoBluRay, m_film, next, m_film, "Encoding " + name},
            {kVideoDvd, m_film, next, next, "Encoding Title 1"}, {kVideoBluRay, m_film, next, next, "Encoding " + name},
            {kVideoDvd, m_film, dvd + "/VTS_01_1.VOB", dvd, "Encoding Title 1"},
            {kVideoDvd, dvd + "/VTS_01_1.VOB", next, dvd + "/VTS_01_2.VOB", "Encoding Title 1"}}) {
        for (const bool is_to_other_disk : {false, true}) {
            SCOPED_TRACE(c.moved + (is_to_other_disk ? " copied and deleted" : " renamed"));
            m_compilation.Replace(CreateEmptyDisc(c.type));
            LSettings::SetString(VideoOutputSettings::kSection, "VOB_TwoPass", c.has_two_passes);
            AddFilm(c.film);
            AddFilm(c.next);
            const std::string elsewhere = c.moved + ".moved";
            m_person.meanwhile = {{c.text, [&] {
                                       // With two passes the same text comes twice. The film has
                                       // already been moved the second time, and copying or
                                       // renaming it again would throw.
                                       if (!files::exists(c.moved)) // in the second pass
                                           return;
                                       if (is_to_other_disk) {
                                           files::copy(c.moved, elsewhere);
                                           DeleteAsOnStick(c.moved);
                                       } else {
                                           files::rename(c.moved, elsewhere);
                                       }
                                   }}};
            BurnOrder order = OrderImage();
            const BurnErrorCode result = Burn(m_person, m_compilation, order);
            EXPECT_EQ(result, kNoErrors) << result.message;
            double& size = sizes[{c.type, c.moved.starts_with(dvd)}]; // that of discs with the same films
            const double size_now = result == kNoErrors ? double(files::file_size(order.image_path)) : 0;
            size = size == 0 ? size_now : size;
            // A film that was cut short when its file went away would still give a disc without an
            // error, but a smaller one. The first image of a set is compared with itself; a failed
            // burn counts as 0 and shows up against it.
            EXPECT_NEAR(size_now, size, size / 10);
            files::remove(order.image_path);
            // Puts the film back for the next round, which expects it at its old place.
            files::rename(elsewhere, c.moved);
        }
    }
    LSettings::DeleteValue(VideoOutputSettings::kSection, "VOB_TwoPass");
}

TEST_F(VideoBurning, ReplacesNoFileThatCameWhileItWasEncoded)
{
    AddFilm(m_film);
    BurnOrder order = OrderImage();
    const std::string image = order.image_path;
    m_person.answers = {{"Confirmation", [] { return 1; }}};
    // The path was free when Burn started, so a check at the beginning finds nothing. The six
    // bytes of "letter" must still be there at the end.
    m_person.meanwhile = {{"Encoding Title 1", [&] { std::ofstream(image) << "letter"; }}};
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kImageNotWritten);
    EXPECT_EQ(files::file_size(image), 6u);
}

// The stick of a film that is encoded can be taken out, while the others take hours.
TEST_F(VideoBurning, LetsGoOfEachFilmOnceItIsEncoded)
{
    const std::string next = m_folder / "next.mp4";
    files::copy_file(m_film, next);
    for (const auto& [type, text] : {std::pair{kVideoDvd, "Encoding Title 2"}, {kVideoBluRay, "Encoding next"}}) {
        m_compilation.Replace(CreateEmptyDisc(type));
        AddFilm(m_film);
        AddFilm(next);
        // Starts as true, so the test also fails if the second film never gets as far as being
        // encoded.
        bool is_held = true;
        m_person.meanwhile = {{text, [&] { is_held = IsOpenHere(m_film); }}};
        BurnOrder order = OrderImage();
        EXPECT_EQ(Burn(m_person, m_compilation, order), kNoErrors);
        EXPECT_FALSE(is_held) << text;
        files::remove(order.image_path);
    }
}

TEST_F(VideoBurning, IsNotBegunWithoutAllFilms)
{
    AddFilm(m_film);
    // AddFilm takes the missing file without complaint, so it is left to Burn to find out. No task
    // may have started by then.
    AddFilm(m_folder / "gone.mp4");
    BurnOrder order = OrderImage();
    const BurnErrorCode result = Burn(m_person, m_compilation, order);
    EXPECT_EQ(result.code, kFileUnreadable);
    EXPECT_THAT(result.message, HasSubstr("gone.mp4: No such file or directory"));
    EXPECT_TRUE(m_person.tasks.empty());

    m_compilation.RemoveRow(1);
    // The film is now half a second long, while the row still says 1000 milliseconds.
    MakeFilm(m_film, 0.5);
    EXPECT_THAT(Burn(m_person, m_compilation, order).message, HasSubstr(m_film + ": It is shorter than when"));
}

TEST_F(VideoBurning, IsNotBegunForAnImageThatItsDriveCannotTake)
{
    AddFilm(m_film);
    VideoTitleEntry film = m_compilation->films[0];
    // Three hours, or 10,800,000 milliseconds, noted for a film that lasts one second. The
    // expected size follows from the noted length, and it exceeds the 4 GiB that FAT allows for
    // one file.
    film.duration = 3 * 3600 * 1000;
    m_compilation.SetFilm(0, film);
    BurnOrder order = OrderImage();
    g_is_on_stick = true;
    const BurnErrorCode result = Burn(m_person, m_compilation, order);
    // Reset before the checks, as the flag is global and would make later tests run on a FAT stick
    // too.
    g_is_on_stick = false;
    EXPECT_EQ(result.code, kImageNotWritten);
    EXPECT_THAT(result.message, HasSubstr("disc.iso: this drive is formatted with FAT"));
    EXPECT_TRUE(m_person.tasks.empty());
}

// As a memory stick does with "Summer: 2026.iso".
TEST_F(VideoBurning, IsNotBegunForAnImageWhoseNameItsDriveRefuses)
{
    AddFilm(m_film);
    BurnOrder order = OrderImage();
    // The proc file system lets nobody create files, so the path fails for its own sake however
    // much room there is.
    order.image_path = "/proc/disc.iso";
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kImageNotWritten);
    EXPECT_TRUE(m_person.tasks.empty());
}

TEST_F(VideoBurning, AsksBeforeABlurayFilmIsEncodedThatItsFolderCannotTake)
{
    m_compilation.Replace(CreateEmptyDisc(kVideoBluRay));
    AddFilm(m_film);
    m_person.answers = {{"Temporary Data Folder", [] { return 1; }}};
    // Both rounds end as cancelled, for different reasons. With 10 minutes nothing is asked, and
    // choose is reached and declines; with 120 the question about the temporary folder is declined
    // before that. The short film comes first because the questions aren't cleared.
    for (const int minutes : {10, 120}) {
        VideoTitleEntry film = m_compilation->films[0];
        film.duration = minutes * 60'000;
        m_compilation.SetFilm(0, film);
        BurnOrder order = OrderImage();
        bool goes_on = false;
        order.choose = [&goes_on](BurnOrder&, uint64_t) {
            goes_on = true;
            return false;
        };
        g_is_on_stick = true;
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kCanceled);
        g_is_on_stick = false;
        EXPECT_EQ(m_person.questions.size(), minutes == 120);
        EXPECT_EQ(goes_on, minutes == 10);
    }
}

// Their image lies beside the films for a while. A full disk would be noticed after hours of encoding.
TEST_F(VideoBurning, IsNotBegunWithoutRoomForTheFilmsAndTheirImage)
{
    AddFilm(m_film);
    VideoTitleEntry film = m_compilation->films[0];
    film.duration = 3600 * 1000;
    m_compilation.SetFilm(0, film);
    for (const auto& [percent, is_image, result] :
        {std::tuple(90, false, kNoHardDriveSpace), {150, false, kCanceled}, {150, true, kNoHardDriveSpace}}) {
        BurnOrder order = is_image ? OrderImage() : BurnOrder();
        order.choose = [](BurnOrder&, uint64_t) { return false; };
        // Were the estimate 2,000,000,000 bytes, 90 percent would be 1.8 billion, too little for
        // any order, and 150 percent 3 billion. That does for a disc, but not for an image that
        // goes to the same disk as the films.
        g_free_bytes = SizeOnDisc(m_compilation.Content()) / 100 * percent;
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, result) << percent << is_image;
        g_free_bytes = 0;
    }
    EXPECT_TRUE(m_person.tasks.empty());
}

// Whoever sets fewer bits than MPEG-2 can do with would be told that more films fit on the disc than do.
TEST_F(VideoBurning, CountsNoLessThanTheFilmsTake)
{
    const std::map<std::string, std::string> bitrates = {
        {"VOB_Quality", "2"}, {"VOB_MaximumBitrate", "100"}, {"VOB_AverageBitrate", "100"}};
    // Set before the film is added and deleted at the end, because settings outlast the test.
    LSettings::SetStrings(VideoOutputSettings::kSection, bitrates);
    LNobody script;
    // Noise hardly compresses, so the encoder can't get down to the low rate that is asked for,
    // and the title becomes larger than the settings suggest.
    const std::string film = MakeFilm(m_folder / "noise.mp4", 8, "-vf scale=640:480,noise=alls=12:allf=t -crf 18");
    EXPECT_EQ(AddFiles(script, m_compilation, {.paths = {film}}), LTaskResult::Done);
    BurnOrder order = OrderImage();
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kNoErrors);
    const std::string title = OutputOf("7z e -so " + order.image_path + " VIDEO_TS/VTS_01_1.VOB | wc -c");
    // Makes sure that the film did turn out large; otherwise the comparison below could hold for a
    // title of a few bytes.
    EXPECT_GT(std::stoll(title), 500'000);
    EXPECT_GE(int64_t(SizeOnDisc(m_compilation.Content())), std::stoll(title));
    for (const auto& [key, value] : bitrates)
        LSettings::DeleteValue(VideoOutputSettings::kSection, key);
}

TEST_F(VideoBurning, KnowsThatADvdHasNoMoreThan99Titles)
{
    for (int i = 0; i < 100; i++)
        AddFilm(m_film);
    BurnOrder order = OrderImage();
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kDoesNotFit);
    EXPECT_THAT(m_person.questions, ElementsAre("Too Many Titles"));
    // Tells the caller that the person knows the reason from the question already and need not be
    // told again.
    EXPECT_TRUE(order.is_told);
}

TEST_F(VideoBurning, ADamagedVideoFolderBecomesAListOfItsFilms)
{
    files::create_directory(m_folder / "VIDEO_TS");
    files::copy_file(m_film, m_folder / "VIDEO_TS/VTS_01_1.VOB");
    MakeFilm(m_folder / "long", 4, "-f vob");
    MakeFilm(m_folder / "VIDEO_TS/VIDEO_TS.VOB", 1, "-f vob"); // menus
    MakeFilm(m_folder / "VIDEO_TS/VTS_02_0.VOB", 1, "-f vob");
    // The empty VIDEO_TS.IFO is the damage. The film of four seconds is cut after 51,200 bytes,
    // which is 25 sectors of 2048, and tail starts at the next byte, so the two parts together are
    // the whole film.
    OutputOf("cd " + m_folder.Path() +
             "/VIDEO_TS && touch VIDEO_TS.IFO && head -c 51200 ../long > VTS_02_1.VOB && "
             "tail -c +51201 ../long > VTS_02_2.VOB");
    LNobody script;
    m_compilation.Replace(CreateEmptyDisc(kDataDvd));
    AddFiles(script, m_compilation, {.paths = {m_folder / "VIDEO_TS"}});
    m_person.answers = {{"Video DVD File", [] { return 2; }}};
    BurnOrder order = OrderImage();
    EXPECT_EQ(Burn(m_person, m_compilation, order).code, kCanceled);
    EXPECT_THAT(m_person.questions, ElementsAre("Video DVD File", "Converted to Video DVD"));
    EXPECT_EQ(m_compilation->disk_type, kVideoDvd);
    // Two films from five VOB files: both menus are left out, and the two parts of the second
    // title become one entry with their joint length of four seconds.
    ASSERT_EQ(m_compilation->films.size(), 2u);
    EXPECT_EQ(m_compilation->films[1].name, "VTS_02_1");
    EXPECT_EQ(m_compilation->films[1].duration, 4000);
}

TEST_F(VideoBurning, IsLeftWhenNobodySaysThatHalfAFolderWillDo)
{
    // Twelve letters and 51 zero bytes bring the byte 2 to offset 63, the lower half of the number
    // of title sets. The folder has the files of just one set, so half is missing. The BDMV folder
    // contains nothing but an empty CLIPINF.
    OutputOf("cd " + m_folder.Path() +
             " && mkdir -p BDMV/CLIPINF VIDEO_TS && cd VIDEO_TS && "
             "touch VIDEO_TS.BUP VTS_01_0.BUP VTS_01_0.IFO VTS_01_1.VOB && "
             "(printf DVDVIDEO-VMG; head -c 51 /dev/zero; printf '\\2') > VIDEO_TS.IFO"); // tells of two films
    LNobody script;
    m_person.answers = {{"Video Disc", [] { return Viewer::kReturn; }}};
    for (const auto& [type, folder] : {std::pair(kDataBluRay, "BDMV"), {kDataDvd, "VIDEO_TS"}}) {
        m_compilation.Replace(CreateEmptyDisc(type));
        AddFiles(script, m_compilation, {.paths = {m_folder / folder}});
        BurnOrder order = OrderImage();
        EXPECT_EQ(Burn(m_person, m_compilation, order).code, kCanceled) << folder;
        // Takes the questions out and leaves an empty list, so the second folder is judged by its
        // own question alone.
        EXPECT_THAT(std::exchange(m_person.questions, {}), ElementsAre("Video Disc"));
    }
}

// Whoever reads only that the comparison has failed throws a good disc away.
TEST_F(VideoBurning, AsksForAnotherDiscWithTheReason)
{
    struct : Viewer {
        std::string text;
        int Ask(const LQuestion& question) override
        {
            // Agreeing to discard ends the copying. Its text isn't kept, so what is checked below
            // is the question that asked for another disc.
            if (question.caption == "Discard Films")
                return 0;
            text = question.text;
            return 1;
        }
    } person;
    BurnOrder order = OrderTwoCopies();
    // Marks the order as having finished films to lose, without encoding any. WriteCopies is
    // called directly, with a writer that fails each time.
    order.ready_work = &kEncodedFilms;
    WriteCopies(person, order, [](bool) { return BurnErrorCode(kVerificationFailed, "Nothing was compared."); });
    EXPECT_THAT(person.text, testing::StartsWith("Nothing was compared.\n"));
    EXPECT_THAT(person.text, HasSubstr("Image File")); // not everybody has another disc, and the films took hours
}
