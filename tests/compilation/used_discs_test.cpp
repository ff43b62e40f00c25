// Rewritable discs with something on them, and "Erase" is on.

#include "compilation/adding.h"
#include "compilation/burning.h"
#include "compilation/disc_sources.h"
#include "compilation/disc_types.h"
#include "compilation/project.h"
#include "discrec/writejobs/disc_tools.h"
#include "discrec/writejobs/recorder_lock.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/film.h"
#include "support/viewer.h"

#include <algorithm>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// One way to write a disc, and the window in which that happens.
struct Way {
    // Title of the window that the writing shows. Tests use it as a key in Viewer::before to step
    // in at that moment, so it has to match the program's text exactly.
    const char* task;
    std::function<BurnErrorCode(LPerson& person, BurnOrder& order)> write;
};

// Another start of the program, which writes or copies a disc until it is ended.
pid_t StartThatHasDrive()
{
    // The child keeps the lock for as long as it lives: pause() holds it inside the block, so the
    // lock's destructor isn't reached before End() kills the process.
    const pid_t other = fork();
    if (other == 0) {
        const RecorderLock lock("/dev/sr0");
        pause();
    }
    // Without this wait the caller could go on before the child has got as far as the lock, and
    // would find the drive free.
    while (!RecorderLock::IsHeldByOther("/dev/sr0"))
        usleep(1000);
    return other;
}

void End(pid_t start)
{
    // SIGKILL can't be held up by the child, and waitpid() returns once the process is gone. The
    // drive is therefore free again when this function returns, which the tests rely on when they
    // write right after it.
    kill(start, SIGKILL);
    waitpid(start, nullptr, 0);
}

// A data DVD with one file, an order that may erase, and a simulated drive 0 are ready for each
// test; the tests differ in what lies in the drive and what happens while a window or question is
// open. The members are built in the order of their declaration, so m_folder must stay above
// m_iso, whose path is made from it.
class UsedDiscs : public testing::Test {
protected:
    UsedDiscs()
    {
        // The stream is a temporary and closes at the end of the statement, so the file has its
        // full 100,000 bytes, the size that the node below is given.
        std::ofstream(m_iso) << std::string(100'000, 'x');
        m_compilation.Replace(CreateEmptyDisc(kDataDvd));
        m_compilation.AddFile(
            *m_compilation->files.GetRoot(), std::make_unique<LFileSystemNode>(m_iso, false, 100'000, time(nullptr)));
        m_order.settings.CDDrive = 0;
        m_order.settings.EraseCDRW = true;
        m_order.choose = [](BurnOrder&, uint64_t) { return true; };
    }

    // Puts in a rewritable disc that already has a complete track. The content should have seven
    // characters, like "photos." and "holiday", because Content() reads back that many.
    void Insert(const std::string& content)
    {
        m_burner.Insert("type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete\n");
        std::ofstream(m_burner.Data()) << content;
    }
    std::string Content() const
    {
        // Filled with zero bytes first: if the disc has fewer than seven, the rest stays zero, and
        // the result still differs from the words that the tests put on it.
        std::string content(7, 0);
        std::ifstream(m_burner.Data()).read(content.data(), content.size());
        return content;
    }

    const TemporaryFolder m_folder;
    const std::string m_iso = m_folder / "disc.iso";
    Compilation m_compilation;
    BurnOrder m_order;
    SimulatedBurner m_burner;
    // The functions refer to the fixture's own m_compilation, so they burn what is in it at the
    // time of the call, not what was in it when the list was made.
    const std::vector<Way> m_ways = {
        {"Burn Data DVD", [this](LPerson& person, BurnOrder& order) { return Burn(person, m_compilation, order); }},
        {"Write ISO Image", [this](LPerson& person, BurnOrder& order) { return WriteIsoToDisc(person, order, m_iso); }},
    };
};

} // namespace

TEST_F(UsedDiscs, TheNextCopyNeverGoesOverTheOneBefore)
{
    for (const Way& way : m_ways) {
        SCOPED_TRACE(way.task);
        Insert("photos.");
        std::vector<std::string> discs; // as they are at each question
        Viewer person;
        // At the first question copy 1 is still in the drive and nothing is changed, so the same
        // question has to come again. At the second one discs has two entries, and "holiday" is
        // put in for copy 2. Equal entries show that the first copy was left alone in between, and
        // the last check that "holiday" was written over.
        person.answers = {{"Ready to burn copy 2", [&] {
                               discs.push_back(Content());
                               if (discs.size() > 1) // the first time, Return is pressed once too often
                                   Insert("holiday");
                               return 0;
                           }}};
        BurnOrder order = m_order;
        order.copies = 2;
        EXPECT_EQ(way.write(person, order).code, kNoErrors);
        ASSERT_EQ(discs.size(), 2u);
        EXPECT_EQ(discs[0], discs[1]);
        EXPECT_NE(Content(), "holiday");
    }
}

TEST_F(UsedDiscs, FurtherCopiesFollowOnlyAGoodOneAndOnlyWhileTheyAreWanted)
{
    constexpr int kCancel = 1;
    // A failed first copy ends the series without a question. After a good one the question comes
    // once, and canceling there still gives kNoErrors, as one copy is done. The third row stops
    // the comparison: the copy counts as written all the same, and the next one is offered.
    const struct {
        const char *disc, *stop_at;
        int result, asked;
    } cases[] = {{"type dvd+r\nfail-at 20", "", kWriteFailed, 0}, {"type dvd+r", "", kNoErrors, 1},
        {"type dvd+r", "Comparing the disc with your files...", kNoErrors, 1}};
    for (const auto& [disc, stop_at, result, asked] : cases) {
        SCOPED_TRACE(LFormat("%s %s", disc, stop_at));
        m_burner.Insert(disc);
        Viewer person;
        person.stop_at = *stop_at ? stop_at : "?";
        person.answers = {{"Ready to burn copy 2", [] { return kCancel; }}};
        BurnOrder order = m_order;
        order.copies = 2;
        order.settings.Verify = true;
        EXPECT_EQ(Burn(person, m_compilation, order).code, result);
        EXPECT_EQ(std::ranges::count(person.questions, "Ready to burn copy 2"), asked);
    }
}

TEST_F(UsedDiscs, ABadOneInASeriesTellsThatTheOthersAreGood)
{
    m_burner.Insert("type dvd+r");
    Viewer person;
    // Copy 1 goes to the good disc; the one that fails is put in at the question for copy 2, so
    // the error belongs to the second of three.
    person.answers = {{"Ready to burn copy 2", [&] {
                           m_burner.Insert("type dvd+r\nfail-at 20");
                           return 0;
                       }}};
    BurnOrder order = m_order;
    order.copies = 3;
    const BurnErrorCode result = Burn(person, m_compilation, order);
    EXPECT_EQ(result.code, kWriteFailed);
    EXPECT_THAT(result.message, HasSubstr("copy 2 of 3; the ones before it are complete"));

    // Set afresh, so that the calls below start with three copies whatever the burn has left in
    // the order. With a failure at the first copy there is no good one to tell of, and the message
    // stays empty.
    order.copies = 3;
    EXPECT_EQ(WriteCopies(person, order, [](bool) { return BurnErrorCode(kWriteFailed); }).message, "");
    // Nothing is burned here, the function just returns codes: written is 0 at the first call,
    // which gives kNoErrors, and 1 at the second, which gives kVerificationFailed. Hence "copy 2
    // of 3".
    int written = 0; // the second can't even be read again
    const BurnErrorCode unreadable = WriteCopies(
        person, order, [&written](bool) { return BurnErrorCode(written++ ? kVerificationFailed : kNoErrors); });
    EXPECT_THAT(unreadable.message, testing::StartsWith("Verification of the burn failed (copy 2 of 3;"));
}

// The one that was copied is still in the drive when there is no other.
TEST_F(UsedDiscs, AreNotTheirOwnCopyForWhoeverCancels)
{
    constexpr int kCancel = 1;
    for (const char* disc :
        {"type cd-rw\ntrack 1 0 100 data\ncomplete\n", "type cd-rw\ntrack 1 0 400 audio\ncomplete\n"}) {
        SCOPED_TRACE(disc);
        m_burner.Insert(disc);
        Viewer person;
        person.answers = {{"Copy Disc", [] { return kCancel; }}};
        EXPECT_EQ(CopyDisc(person, m_order, {}).code, kCanceled);
        // Canceling at the question for the blank disc leads to a second one, about the copy that
        // would be lost. The source disc being rewritable must not make it a target, which the
        // unchanged disc text below confirms.
        EXPECT_THAT(person.questions, ElementsAre("Copy Disc", "Discard Copy"));
        EXPECT_EQ(m_burner.DiscText(), disc);
    }
}

TEST_F(UsedDiscs, AreNotTheirOwnCopyWhenTheyCannotBeReadAgain)
{
    constexpr int kCancel = 1;
    m_burner.Insert("type cd-rw\ntrack 1 0 100 data\ncomplete\n");
    std::ofstream(m_burner.Data()) << "photos.";
    Viewer person;
    // Appends to the description of the disc instead of calling Insert(), so the same disc stays
    // in with its track and merely gains a scratch when this window comes up.
    person.before = {{"Looking at the disc",
        [this] { std::ofstream(m_burner.Folder() + "/disc.txt", std::ios::app) << "scratch 0\n"; }}};
    person.answers = {{"Copy Disc", [] { return kCancel; }}};
    EXPECT_EQ(CopyDisc(person, m_order, {}).code, kCanceled);
    EXPECT_THAT(person.questions, ElementsAre("Copy Disc", "Discard Copy"));
}

// Without these files it could be burned: the disc that they lie on would be erased for it.
TEST_F(UsedDiscs, KeepTheFilesThatAPersonWouldRatherCopyFirst)
{
    constexpr int kCancel = 1;
    // This folder plays the mount point of the disc in the drive: files added from it count as
    // lying on that disc.
    const std::string mounted = m_burner.Folder() + "/mounted";
    std::filesystem::create_directory(mounted);
    std::ofstream(mounted + "/letter") << "Dear";
    Insert("photos.");
    Viewer person;
    ASSERT_EQ(AddFiles(person, m_compilation, {.paths = {mounted + "/letter"}}), LTaskResult::Done);
    person.answers = {{"Same Source and Destination", [] { return kCancel; }}};
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kCanceled);
    EXPECT_THAT(person.questions, ElementsAre("Same Source and Destination"));
    EXPECT_EQ(Content(), "photos.");
    // The file of the fixture and the letter. Canceling must not take anything out of the list,
    // neither here nor after the second burn, where one is left.
    EXPECT_EQ(FilesBelow(*m_compilation->files.GetRoot()).size(), 2u);

    // Without all of them there is nothing to burn, whatever is pressed.
    m_compilation.RemoveFile(**m_compilation->files.GetRoot()->GetChildren().begin());
    person.answers.clear();
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kCanceled);
    EXPECT_EQ(Content(), "photos.");
    EXPECT_EQ(FilesBelow(*m_compilation->files.GetRoot()).size(), 1u);
}

// As for some seconds after the tray has closed, and for good where the desktop waits for a click.
TEST_F(UsedDiscs, AreKeptWithTheFilesThatAreMissingBecauseNobodyHasMountedThem)
{
    constexpr int kLeaveOut = 0;
    const std::string folder = m_burner.Folder(), mounted = folder + "/mounted";
    std::filesystem::create_directory(mounted);
    std::ofstream(mounted + "/letter") << "Dear";
    Insert("photos.");
    Viewer person;
    ASSERT_EQ(AddFiles(person, m_compilation, {.paths = {mounted + "/letter"}}), LTaskResult::Done);
    // The letter is in the list by now, and moving the folder away makes it vanish as it would
    // with an unmounted disc.
    std::filesystem::rename(mounted, folder + "/unmounted");
    // Plays the desktop's mounting tool: when called with "mount" it brings the folder back and
    // writes a line in the format of /proc/mounts, with the device, the mount point, the type and
    // the options.
    const FakeProgram desktop("udisksctl", 0,
        "cd " + folder + "; [ $1 = mount ] && mv unmounted mounted && echo /dev/sr0 $PWD/mounted udf ro 0 0 >mounts");
    person.answers = {{"Files Are Missing", [] { return kLeaveOut; }}};
    const BurnErrorCode result = Burn(person, m_compilation, m_order);
    // Leaving the letter out is not enough to have the disc erased: it was mounted after all, and
    // the letter was found on it.
    EXPECT_EQ(result.code, kDiscAlreadyBurned);
    EXPECT_THAT(result.message, HasSubstr("letter lies on it"));
    EXPECT_EQ(Content(), "photos.");
}

TEST_F(UsedDiscs, AreMountedForTheProjectWhoseFilesLieOnThem)
{
    const std::string folder = m_burner.Folder(), mounted = folder + "/mounted", project = m_iso + ".ovp";
    std::filesystem::create_directory(mounted);
    std::ofstream(mounted + "/letter") << "Dear";
    Insert("photos.");
    Viewer person;
    ASSERT_EQ(AddFiles(person, m_compilation, {.paths = {mounted + "/letter"}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(person, m_compilation, project));
    // The rmdir is for the round in which an empty mount point exists: without it, mv would put
    // the folder inside as mounted/unmounted. In the other round rmdir fails, which the semicolon
    // ignores so that mv still runs.
    const FakeProgram desktop("udisksctl", 0,
        "cd " + folder +
            "; [ $1 = mount ] && { rmdir mounted; mv unmounted mounted; } 2>/dev/null && "
            "echo /dev/sr0 $PWD/mounted udf ro 0 0 >mounts");
    for (const bool folder_stays : {false, true}) { // as that of a drive in /etc/fstab
        // Opening the project in the round before has mounted the disc, so the entry has to go and
        // the folder has to move away again before the next try.
        std::filesystem::remove(folder + "/mounts");
        std::filesystem::rename(mounted, folder + "/unmounted");
        if (folder_stays)
            std::filesystem::create_directory(mounted);
        ASSERT_EQ(OpenProject(person, m_compilation, project), LTaskResult::Done);
        // The list of questions grows over both rounds, so an empty one means that the letter was
        // not reported as missing in either of them.
        EXPECT_THAT(person.questions, ElementsAre()) << folder_stays;
    }
    // The disc is still mounted from the last round. With nobody to ask, the burn has to refuse
    // instead of erasing the project's own file.
    LNobody script;
    const BurnErrorCode result = Burn(script, m_compilation, m_order);
    EXPECT_EQ(result.code, kDiscAlreadyBurned);
    EXPECT_THAT(result.message, HasSubstr("letter lies on"));
    EXPECT_EQ(Content(), "photos.");
}

TEST_F(UsedDiscs, AreNotWaitedForWhenAFileOfAProjectWasOnlyDeleted)
{
    const TemporaryFolder photos;
    // With "beach" left, the folder still exists and isn't empty after "sea" is deleted, unlike
    // the bare mount point in the test before.
    for (const char* name : {"sea", "beach"})
        std::ofstream(photos / name) << name;
    Insert("photos.");
    Viewer person;
    ASSERT_EQ(AddFiles(person, m_compilation, {.paths = {photos / "sea", photos / "beach"}}), LTaskResult::Done);
    ASSERT_TRUE(SaveProject(person, m_compilation, m_iso + ".ovp"));
    std::filesystem::remove(photos / "sea");
    const FakeProgram desktop("udisksctl", 1); // it can't mount this one, and would be asked again for seconds
    EXPECT_EQ(OpenProject(person, m_compilation, m_iso + ".ovp"), LTaskResult::Done);
    EXPECT_FALSE(desktop.WasCalled());
}

// Who has first left out what was missing removes it when the desktop has mounted the disc at last.
TEST_F(UsedDiscs, AreErasedOnceTheFilesOnThemAreRemovedThatWereLeftOutBefore)
{
    constexpr int kLeaveOut = 0, kRemove = 0;
    const std::string mounted = m_burner.Folder() + "/mounted", unmounted = m_burner.Folder() + "/unmounted";
    std::filesystem::create_directory(mounted);
    std::ofstream(mounted + "/letter") << "Dear";
    Insert("photos.");
    Viewer person;
    ASSERT_EQ(AddFiles(person, m_compilation, {.paths = {mounted + "/letter"}}), LTaskResult::Done);
    std::filesystem::rename(mounted, unmounted);
    m_order.settings.EraseCDRW = false;
    // Erasing is switched on only if the folder is back. A call before the second question leaves
    // it off, a call after it turns it on, and then the letter lies on a disc that is to be
    // erased, which brings up the third question.
    m_order.choose = [&](BurnOrder& order, uint64_t) {
        order.settings.EraseCDRW = std::filesystem::exists(mounted);
        return true;
    };
    person.answers = {{"Files Are Missing", [] { return kLeaveOut; }},
        {"Orvelle Disc Burning",
            [&] {
                std::filesystem::rename(unmounted, mounted);
                return 0;
            }},
        {"Same Source and Destination", [] { return kRemove; }}};
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kNoErrors);
    EXPECT_THAT(
        person.questions, ElementsAre("Files Are Missing", "Orvelle Disc Burning", "Same Source and Destination"));
    EXPECT_NE(Content(), "photos.");
}

TEST_F(UsedDiscs, NoneIsErasedThatThePersonWasNotAskedAbout)
{
    constexpr int kErase = 0, kCancel = 1;
    Insert("photos.");
    int questions = 0;
    Viewer person;
    // The first answer agrees to erase "photos.", but the disc is exchanged before it is returned.
    // That consent must not carry over to "holiday", so the question comes a second time, and
    // there it is canceled.
    person.answers = {{"Erase Re-writable disc", [&] {
                           if (++questions > 1)
                               return kCancel;
                           Insert("holiday"); // by somebody else: the question was open overnight
                           return kErase;
                       }}};
    EXPECT_EQ(EraseDisc(person, m_order, true).code, kCanceled);
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(Content(), "holiday");

    person.answers.clear();
    EXPECT_EQ(EraseDisc(person, m_order, true).code, kNoErrors);
    EXPECT_NE(Content(), "holiday");
}

TEST_F(UsedDiscs, WithTheBootFileOfTheNextOneAreKept)
{
    const std::string mounted = m_burner.Folder() + "/mounted";
    std::filesystem::create_directory(mounted);
    std::ofstream(mounted + "/boot") << std::string(2048, 'b');
    Insert("photos.");
    m_order.settings.Bootable = true;
    m_order.settings.BootFile = mounted + "/boot";
    Viewer person;
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kDiscAlreadyBurned);
    EXPECT_EQ(Content(), "photos.");
    // EraseDisc() is given no compilation, so this list is how it learns which files are needed.
    // The burn above found the boot file through the settings, although it is not among the files
    // of the compilation.
    m_order.in_use = {m_order.settings.BootFile};
    EXPECT_EQ(EraseDisc(person, m_order, true).code, kDiscAlreadyBurned);
    EXPECT_EQ(Content(), "photos.");
}

// A script may erase one before it writes.
TEST_F(UsedDiscs, AreKeptWhenAFileOfTheNextOneHasGoneOrDoesNotAnswer)
{
    LNobody script;
    const DiscSources files(m_compilation, {});
    EXPECT_THAT(files.FindReasonsNotToErase(script, {}), IsEmpty());

    // Returns without having run the task, as when the person gives up on a check that takes too
    // long. What could not be checked has to count as a reason to keep the disc.
    struct : LNobody {
        LTaskResult Watch(const LLongTask&) override { return LTaskResult::Cancelled; }
    } impatient;
    const std::string hangs = m_iso + ".hangs";
    std::ofstream(hangs) << "";
    EXPECT_THAT(files.FindReasonsNotToErase(impatient, {}), ElementsAre(HasSubstr("canceled")));
    std::filesystem::remove(hangs);

    // From here on the file itself is missing, and the reason must name its path.
    std::filesystem::remove(m_iso);
    EXPECT_THAT(files.FindReasonsNotToErase(script, {}), ElementsAre(HasSubstr(m_iso)));
}

TEST_F(UsedDiscs, OnlyTheOneInTheChosenDriveIsErasedWhateverItsNumberIsByNow)
{
    const std::string full = "type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete\n";
    SimulatedBurner other(&m_burner);
    m_burner.Insert(full);
    other.Insert(full);
    std::ofstream(m_burner.Data()) << "holiday";
    std::ofstream(other.Data()) << "photos.";
    m_order.settings.ChooseDrive(0);
    Viewer person;
    // After SwapNumbers() each object stands for the same number as before, but for the other
    // drive. The contents are therefore exchanged by way of a third name, so that both discs stay
    // in their drives: "holiday" in the chosen one, now number 1, and "photos." under number 0.
    // The descriptions are equal and need no exchange.
    const auto plug_in_again = [&] {
        m_burner.SwapNumbers();
        std::filesystem::rename(m_burner.Data(), m_folder / "disc");
        std::filesystem::rename(other.Data(), m_burner.Data());
        std::filesystem::rename(m_folder / "disc", other.Data());
    };
    person.answers = {{"Erase Re-writable disc", [&] {
                           // Just at the first question, as a second swap would undo the first.
                           if (person.questions.size() == 1)
                               plug_in_again();
                           return 0;
                       }}};
    EXPECT_EQ(EraseDisc(person, m_order, true).code, kNoErrors);
    EXPECT_THAT(person.questions, ElementsAre("Erase Re-writable disc"));
    // Number 0 is now the drive that was not chosen, so its disc must have survived.
    EXPECT_EQ(Content(), "photos.");
}

// Gives one fixed reply to whatever is asked and keeps the latest text. It doesn't pass the
// question on to Viewer, so tests that look at wording use this, and tests that need a reply by
// title use Viewer itself. The default of 1 cancels, so the disc is kept.
struct Reader : Viewer {
    int Ask(const LQuestion& question) override
    {
        text = question.text;
        return answer;
    }
    std::string text;
    int answer = 1;
};

// It takes an hour or two, and can't be stopped.
TEST_F(UsedDiscs, ErasingEveryPartIsNotCalledQuick)
{
    Reader person;
    Insert("photos.");
    for (const bool everything : {true, false}) {
        m_order.settings.FullErase = everything;
        EXPECT_EQ(EraseDisc(person, m_order, true).code, kCanceled);
        // The words must be there for the quick way and missing for the full one. Both rounds can
        // use the same disc, since neither erases it.
        EXPECT_EQ(person.text.find("quick erase") == std::string::npos, everything) << person.text;
    }
}

// A script may have chosen the other one meanwhile.
TEST_F(UsedDiscs, TheirDriveIsNamedWhereThereAreSeveral)
{
    const SimulatedBurner other(&m_burner);
    Reader person;
    Insert("photos.");
    EXPECT_EQ(EraseDisc(person, m_order, true).code, kCanceled);
    // The full stop and the next word belong to the check: they show that the sentence ends with
    // the name of the drive.
    EXPECT_THAT(person.text, HasSubstr("the loaded re-writable disc in ORVELLE SIMULATED BURNER. Once"));
}

// Whoever is told to insert a larger disc than a CD comes with a DVD.
TEST_F(UsedDiscs, ADvdIsNotCalledTooSmallForAListThatIsMadeForACd)
{
    m_burner.Insert("type dvd+r");
    m_compilation.Replace(CreateEmptyDisc(kDataCd));
    // 900 MB are too much for a CD but fit on the DVD in the drive. File and node get the same
    // size, so this is not a file that has grown.
    std::filesystem::resize_file(m_iso, 900'000'000);
    m_compilation.AddFile(
        *m_compilation->files.GetRoot(), std::make_unique<LFileSystemNode>(m_iso, false, 900'000'000, time(nullptr)));
    m_order.settings.EraseCDRW = false;
    Reader person;
    // Even agreeing doesn't start the burn, as the list has to be changed first.
    person.answer = 0;
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kCanceled);
    EXPECT_THAT(person.text, AllOf(HasSubstr("do not fit on the CD"), HasSubstr("choose another kind of disc")));
}

// Else the window tells of a few megabytes, and no disc is large enough.
TEST_F(UsedDiscs, AreNotTooSmallWithoutAWordOfTheFileThatHasGrown)
{
    m_burner.Insert("type dvd+r\ncapacity 9000");
    m_compilation.Replace(CreateEmptyDisc(kDataDvd));
    const std::string letter = m_iso + ".txt";
    std::ofstream(letter) << "Dear";
    LFileSystemNode& root = *m_compilation->files.GetRoot();
    // Recorded with 7 bytes, while the file is enlarged to 50,000,000 below. The letter has the 4
    // bytes that its node says, so it must not be reported, and one entry is expected. The pointer
    // is kept to see that the burn has corrected the size in the node.
    const LFileSystemNode* const file =
        m_compilation.AddFile(root, std::make_unique<LFileSystemNode>(m_iso, false, 7, time(nullptr)));
    m_compilation.AddFile(root, std::make_unique<LFileSystemNode>(letter, false, 4, time(nullptr)));
    std::filesystem::resize_file(m_iso, 50'000'000);
    Reader person;
    const BurnErrorCode result = Burn(person, m_compilation, m_order);
    EXPECT_EQ(result.code, kDoesNotFit);
    ASSERT_EQ(result.entries.size(), 1u);
    EXPECT_THAT(result.entries[0].message, AllOf(HasSubstr(m_iso), HasSubstr("larger now")));
    EXPECT_EQ(file->Size(), 50'000'000u);
}

TEST_F(UsedDiscs, TheNextCopyIsLookedAtInTheSameDriveUnderItsNewNumber)
{
    SimulatedBurner other(&m_burner);
    m_burner.Insert("type dvd+r");
    m_order.settings.ChooseDrive(0);
    m_order.copies = 2;
    Viewer person;
    // The swap turns the chosen drive from number 0 into number 1, which other stands for. The
    // disc for copy 2 is therefore put there. Looking at number 0 would find the first copy and
    // ask again.
    person.answers = {{"Ready to burn copy 2", [&] {
                           other.Insert("type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete\n");
                           std::ofstream(other.Data()) << "photos.";
                           m_burner.SwapNumbers();
                           return 0;
                       }}};
    EXPECT_EQ(WriteIsoToDisc(person, m_order, m_iso).code, kNoErrors);
    EXPECT_THAT(person.questions, ElementsAre("Ready to burn copy 2")) << "it is no other disc than before";
}

// Encoding takes long, and drives get each other's numbers when they are plugged in again.
TEST_F(UsedDiscs, InAnotherDriveAreKeptWhenItGetsTheNumberMeanwhile)
{
    const std::string film = MakeFilm(m_folder / "film.mp4", 1), song = m_folder / "song.wav";
    OutputOf("sox -n -r 44100 -c 2 " + song + " synth 5 sine 400");
    const struct {
        DiskType disk_type;
        std::string source, while_shown, blank;
        bool is_unplugged = false; // the chosen drive, for good
    } cases[] = {{kVideoDvd, film, "Encoding Title 1", "type dvd+rw\n"},
        {kAudioCd, song, "Preparing the songs...", "type cd-rw\n"},
        {kAudioCd, song, "Preparing the songs...", "type cd-rw\n", true}};
    SimulatedBurner other(&m_burner);
    // The chosen drive starts as number 0 and is number 1 after the swap, so taking sr1 away
    // unplugs the chosen one.
    const std::string drive = m_burner.Folder() + "/sys/block/sr1", unplugged = m_folder / "unplugged";
    for (const auto& c : cases) {
        SCOPED_TRACE(c.source);
        const std::string full = c.blank + "formatted\ntrack 1 0 400 data\ncomplete\n";
        // What lies in the drive that was not chosen and has to be the same afterwards. When the
        // chosen drive is gone this is a blank disc, which would be easy to write to by mistake.
        const std::string kept = c.is_unplugged ? c.blank : full; // an empty one, too
        m_burner.Insert(c.blank);
        other.Insert(kept);
        Viewer person;
        m_compilation.Replace(CreateEmptyDisc(c.disk_type));
        AddFiles(person, m_compilation, {.paths = {c.source}});
        BurnOrder order = m_order;
        order.settings.ChooseDrive(0);
        // Happens while the files are still being prepared. Both discs are put in again after the
        // swap because they have to move with their drives: number 0 gets the one to keep, number
        // 1 the blank one.
        person.meanwhile[c.while_shown] = [&] {
            m_burner.SwapNumbers();
            m_burner.Insert(kept);
            other.Insert(c.blank);
            if (c.is_unplugged)
                std::filesystem::rename(drive, unplugged);
        };
        EXPECT_EQ(Burn(person, m_compilation, order).code, c.is_unplugged ? kDriveNotResponding : kNoErrors);
        EXPECT_EQ(m_burner.DiscText(), kept);
        // The blank disc may stay blank only if its drive was unplugged; otherwise it must have
        // been written, though its number has changed.
        EXPECT_EQ(other.DiscText() == c.blank, c.is_unplugged);
        // The drive has to be back before the numbers are swapped again, so that the next round
        // starts like the first.
        if (c.is_unplugged)
            std::filesystem::rename(unplugged, drive);
        m_burner.SwapNumbers();
    }
}

TEST_F(UsedDiscs, AnotherOneThanBeforeIsErasedOnlyWhenThePersonSaysSo)
{
    constexpr int kErase = 0;
    for (const Way& way : m_ways)
        for (const int answer : {kErase, Viewer::kReturn}) {
            SCOPED_TRACE(way.task);
            Insert("photos.");
            Viewer person;
            // The disc changes when the window for writing opens, after the order was confirmed
            // for "photos.".
            person.before = {{way.task, [this] { Insert("holiday"); }}};
            person.answers = {{"Another Disc", [answer] { return answer; }}};
            BurnOrder order = m_order;
            int chosen = 0; // again once it was kept, as another one may be put in
            // At the first call erasing is on, and returning true starts the writing. If "holiday"
            // is kept there is a second call, by which erasing must have been switched off; it
            // returns false, which ends in kCanceled. So chosen is 1 or 2 at the end.
            order.choose = [&chosen](BurnOrder& choice, uint64_t) {
                EXPECT_EQ(choice.settings.EraseCDRW, chosen == 0);
                return ++chosen < 2;
            };
            EXPECT_EQ(way.write(person, order).code, answer == kErase ? kNoErrors : kCanceled);
            EXPECT_EQ(Content() == "holiday", answer != kErase);
            EXPECT_THAT(person.questions, Contains("Another Disc"));
            EXPECT_EQ(chosen, answer == kErase ? 1 : 2);
        }
}

// A script at night may begin while the person's disc is written, and get the drive before its tray has opened.
TEST_F(UsedDiscs, ADiscThatSomebodyElseHasInUseIsNotErased)
{
    const pid_t other = StartThatHasDrive();
    for (const Way& way : m_ways) {
        SCOPED_TRACE(way.task);
        Insert("holiday");
        LNobody script;
        BurnOrder order = m_order;
        order.choose = {};
        EXPECT_EQ(way.write(script, order).code, kDriveNotOpened);
        EXPECT_EQ(EraseDisc(script, order, true).code, kDriveNotOpened);
        EXPECT_EQ(Content(), "holiday");
    }
    End(other);
    Insert("holiday");
    LNobody script;
    // The same kind of disc is erased without trouble once the other process has ended, so it was
    // the lock that had stopped the calls above.
    EXPECT_EQ(m_ways[0].write(script, m_order).code, kNoErrors);
}

// Whoever has waited for the drive finds there what the other start has written.
TEST_F(UsedDiscs, ADiscThatSomebodyElseHasJustWrittenIsNotErased)
{
    const pid_t other = StartThatHasDrive();
    Viewer person;
    // The other start holds the drive when the burn begins and gives it up here, leaving its disc
    // behind. The person must be asked about that one although no disc was confirmed before it.
    person.before = {{"Getting Disc details", [&] {
                          End(other);
                          Insert("holiday");
                      }}};
    person.answers = {{"Another Disc", [] { return Viewer::kReturn; }}};
    m_order.choose = [chosen = 0](BurnOrder&, uint64_t) mutable { return ++chosen < 2; };
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kCanceled);
    EXPECT_EQ(Content(), "holiday");
}

// As while the tray still closes: the other start writes its disc then, and the script gets the drive after that.
TEST_F(UsedDiscs, ADiscThatSomebodyElseBeginsMeanwhileIsNotErased)
{
    struct Script : LNobody {
        // Takes the drive away at the first task, when EraseDisc() has already begun. The check
        // for zero keeps later tasks from starting a second process, which would wait for the same
        // lock.
        LTaskResult Watch(const LLongTask& task) override
        {
            if (!other)
                other = StartThatHasDrive();
            return LNobody::Watch(task);
        }
        pid_t other = 0;
    } script;
    Insert("holiday");
    EXPECT_EQ(EraseDisc(script, m_order, true).code, kDriveNotOpened);
    End(script.other);

    Viewer person;
    pid_t other = 0;
    // The drive is taken while the disc is looked at and given back when writing begins. The disc
    // is in fact the same, but as somebody else had the drive in between, the question has to come
    // all the same.
    person.before = {
        {"Getting Disc details", [&] { other = StartThatHasDrive(); }}, {"Burn Data DVD", [&] { End(other); }}};
    person.answers = {{"Another Disc", [] { return Viewer::kReturn; }}};
    m_order.choose = [chosen = 0](BurnOrder&, uint64_t) mutable { return ++chosen < 2; };
    EXPECT_EQ(Burn(person, m_compilation, m_order).code, kCanceled);
    EXPECT_EQ(Content(), "holiday");
}

TEST_F(UsedDiscs, ADriveThatSomebodyElseHasDoesNotBecomeOursByAskingTwice)
{
    const pid_t other = StartThatHasDrive();
    {
        // This attempt fails but stays alive during the next two checks: our own failed lock must
        // neither let a second one succeed nor hide that another process has the drive.
        const RecorderLock copying("/dev/sr0");
        EXPECT_FALSE(RecorderLock("/dev/sr0").IsOurs());
        EXPECT_TRUE(RecorderLock::IsHeldByOther("/dev/sr0"));
    }
    End(other);
}

TEST_F(UsedDiscs, AreInUseForOtherStartsOfTheProgramWhileTheyAreWrittenOrRead)
{
    constexpr const char* kFull = "type dvd+r\ntrack 1 0 100 data\ncomplete";
    // A copy, because the list of the fixture is constant. The two ways added here read a disc, so
    // they put in a full one themselves, in place of the blank one that the loop inserts.
    std::vector<Way> ways = m_ways;
    ways.push_back({"Create ISO Image", [this](LPerson& person, BurnOrder& order) {
                        m_burner.Insert(kFull);
                        return CreateIsoFromDisc(person, order, m_folder / "saved.iso", {});
                    }});
    ways.push_back({"Copy Disc", [this](LPerson& person, BurnOrder& order) {
                        m_burner.Insert(kFull);
                        order.image_path = m_folder / "copied.iso";
                        return CopyDisc(person, order, {});
                    }});
    for (const Way& way : ways) {
        SCOPED_TRACE(way.task);
        m_burner.Insert("type dvd+r");
        const pid_t other = fork();
        // The child looks from outside, since a lock held by the test counts as another's only in
        // a different process. It leaves with _exit(), which skips the destructors and exit
        // handlers that it shares with the test since the fork, such as those that would remove
        // the folders.
        if (other == 0) {
            while (!RecorderLock::IsHeldByOther("/dev/sr0"))
                usleep(1000);
            _exit(0);
        }
        LNobody script;
        BurnOrder order = m_order;
        EXPECT_EQ(way.write(script, order).code, kNoErrors);
        // If the child has seen the lock, it has already ended with status 0, and the signal
        // changes nothing because it has not been waited for yet. If it is still looking, it dies
        // by the signal and its status is not 0.
        kill(other, SIGKILL);
        int status = 0;
        waitpid(other, &status, 0);
        EXPECT_EQ(status, 0) << "it has seen nothing";
    }
}
