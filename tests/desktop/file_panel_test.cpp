/*
 * Opens the program's panels for choosing files, choosing folders and saving on a real desktop,
 * and works them with keys and mouse movements from xdotool. A call that opens a panel blocks
 * while the panel is there, so a test first queues its steps with In; a timer of the fixture then
 * carries them out from within the panel's own event loop, each when a window with the right title
 * is active. What the call returns is compared with files that SetUp makes in a temporary folder.
 * The stat and statx defined here take the place of the C library's, so that a test can turn a
 * folder into a share that doesn't answer.
 */
#include "windows/file_panels.h"

#include "foundation/files/paths.h"
#include "foundation/system/unattended.h"
#include "platform/base/folders.h"
#include "platform/ui/application.h"
#include "platform/ui/drag.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/message_box.h"
#include "windows/dragging/promised_files.h"
#include "windows/dragging/received_folders.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <atomic>
#include <deque>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// A folder on another computer. Whoever asks about anything there gets no answer for half a minute.
static std::atomic<const char*> g_share = nullptr;
// Counts the calls that have begun to wait and is never lowered, so a test can also see calls that
// were caught before it looked.
static std::atomic<int> g_waiting = 0;

// Holds up a call about the share or anything below it. The beginnings of the texts are compared,
// so a path that is relative to some folder passes at once.
static void WaitForAnswer(const char* path)
{
    // Read once, as another thread may clear it between the check for null and the comparison.
    const char* const share = g_share;
    if (!share || !std::string_view(path).starts_with(share))
        return;
    ++g_waiting;
    // 3000 pauses of 10 ms make 30 seconds. Clearing g_share from outside lets all who wait go on
    // at their next look.
    for (int i = 0; i < 3000 && g_share; ++i)
        usleep(10000);
    // After a full wait this tells the test that time ran out: it then finds null where it had put
    // the share. It also frees the others who wait.
    g_share = nullptr;
}

// A function of this name in the program is found before the C library's, by shared libraries,
// too. The facts come from fstatat with the current folder and no flags, which does the same;
// calling stat here would call this function again.
extern "C" int stat(const char* path, struct stat* facts) noexcept
{
    WaitForAnswer(path);
    return fstatat(AT_FDCWD, path, facts, 0);
}

// Goes to the kernel directly, since statx by name would be this function. syscall reports failure
// as statx does, with -1 and errno.
extern "C" int statx(int folder, const char* path, int flags, unsigned mask, struct statx* facts) noexcept // Qt's
{
    WaitForAnswer(path);
    return int(syscall(SYS_statx, folder, path, flags, mask, facts));
}

namespace {

using namespace std::literals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Gives each test a window, a fresh folder and the queue of steps. The files contain their own
// names, so that a replaced one can be told by its content or size.
class FilePanels : public testing::Test {
protected:
    TestWindow window;
    TemporaryFolder files;
    std::string folder = files.Path();
    std::string path;
    bool keyboard_is_lost = false; // before each text

    void SetUp() override
    {
        window.Open();
        ASSERT_TRUE(comesToSay("xprop -id " + idOf(*window.GetNativeWindow()) + " WM_STATE", "Normal"));
        for (const char* name : {"one.iso", "two.txt", "three.iso"})
            std::ofstream(files / name) << name;
        std::filesystem::create_directory(files / "folder");
    }

    // The message is put together only when the check fails, so front() is not called on an empty
    // queue. A step that is left means that its window never came, even if the panel returned what
    // was expected.
    void TearDown() override { EXPECT_TRUE(m_steps.empty()) << m_steps.front().title << " has not appeared"; }

    // The person does this as soon as another window with the title has the keyboard: types a text and presses keys.
    void In(const std::string& title, const std::string& text, const std::string& keys)
    {
        // Call this before the panel opens, or from a timer while it is open. Further calls add to
        // the queue, and each starts the patience anew.
        m_steps.push_back({title, text, keys});
        m_tries = 0;
        m_timer = platform::timer(kPause, [this] { TakeStep(); });
    }

private:
    static constexpr uint32_t kPause = 30; // ms
    // Looks without a step done: 1000 times 30 ms, so at least half a minute, and longer by the
    // time that the commands take.
    static constexpr int kPatience = 1000;

    struct Step {
        std::string title, text, keys;
    };

    // Never waits: the next window may open only after this has returned.
    void TakeStep()
    {
        // Set again before anything below can return, or the looking would end at the first window
        // that doesn't fit.
        m_timer = platform::timer(kPause, [this] { TakeStep(); });
        // Stands before the check for an empty queue, so that a panel which stays open after the
        // last step is closed, too. Escape is then pressed at each look until a step succeeds or
        // the panel's call returns.
        if (++m_tries > kPatience)
            OutputOf("xdotool key Escape"); // the test has failed, but must end
        if (m_steps.empty())
            return;
        const Step step = m_steps.front();
        // printf drops the line break, so this is the bare number and can be put into the next
        // command. It is empty when no window is active.
        const std::string active = OutputOf("printf %s $(xdotool getactivewindow 2>/dev/null)");
        const std::string title = OutputOf("xdotool getwindowname " + active + " 2>/dev/null || true");
        // A window that has had a step gets no second one in a row. So two steps for "Save It"
        // mean the panel and then the question over it, and whatever else a person does in the
        // same window must be part of the first step's keys. The title is compared with the line
        // break that xdotool prints after it.
        if (active == m_active || title != step.title + "\n")
            return;
        // When this fails, the step stays in the queue and is tried again at the next look, as
        // m_active hasn't changed yet.
        if (keyboard_is_lost && !desktop::loseKeyboard())
            return;
        m_active = active;
        // The text stands between single quotes for the shell, so it must not contain one itself.
        if (!step.text.empty())
            OutputOf("xdotool type --delay 5 '" + step.text + "'");
        // The keys are not quoted, so a step can go on with further shell commands after a
        // semicolon. Those that need the panel to react in between run in the background, because
        // the panel handles nothing until this call has returned.
        OutputOf("xdotool key " + step.keys);
        m_steps.pop_front();
        m_tries = 0;
    }

    std::deque<Step> m_steps;
    // The window that took the last step. It is kept from one panel to the next within a test.
    std::string m_active;
    platform::Token m_timer;
    int m_tries = 0;
};

TEST_F(FilePanels, ChooseAFile)
{
    In("Pick", "one.iso", "Return");
    int32_t kind = 1;
    // The suffix sv keeps the length of the filter. Without it the text would end at the \0 and
    // the second kind of file would be lost.
    EXPECT_TRUE(LBrowseForFile(
        window.ContentView(), path, "Pick", folder, "Texts (*.txt)\0Images (*.iso)"sv, "txt", {}, &kind));
    EXPECT_EQ(path, files / "one.iso");
    EXPECT_EQ(folder, files.Path());
    EXPECT_EQ(kind, 1);

    In("Pick", "", "Escape");
    EXPECT_FALSE(LBrowseForFile(window.ContentView(), path, "Pick", folder));
    // A cancelled panel leaves the path of the choice before.
    EXPECT_EQ(path, files / "one.iso");

    // No step is queued here: the call has to return by itself. The setting holds for the whole
    // process, so it is taken back for the tests that follow.
    LSetUnattended(true);
    EXPECT_FALSE(LBrowseForFile(window.ContentView(), path, "Nobody would close this", folder));
    LSetUnattended(false);
}

TEST_F(FilePanels, ChooseSeveral)
{
    LStringListTemplate<char> paths;
    // Several names are typed with quotes around each, and they come back in the order in which
    // they were typed.
    In("Pick", "\"one.iso\" \"two.txt\"", "Return");
    EXPECT_TRUE(LBrowseForFiles(window.ContentView(), paths, "Pick", folder));
    EXPECT_THAT(paths, ElementsAre(files / "one.iso", files / "two.txt"));

    // In the list: here a folder counts as a file does.
    for (const std::string key : {"alt+o", "Return"}) {
        In("Mixed", "", "shift+Tab ctrl+a " + key);
        EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
        EXPECT_THAT(
            paths, UnorderedElementsAre(files / "one.iso", files / "two.txt", files / "three.iso", files / "folder"));
        // Emptied so that the next round can't pass with what this one has found.
        paths.clear();
    }

    // One of the names contains quotes itself. If the panel's list of quoted names were simply cut
    // at each quote, "Mix 5" and "12" would fall apart and the three files would not come back
    // whole.
    folder = files / "folder"; // in which nothing else may be taken for what is between the quotes
    for (const char* name : {"/a", "/Mix 5\" and 12\"", "/c"})
        std::ofstream(folder + name) << name;
    for (const bool also_folders : {false, true}) {
        In("Several", "", "shift+Tab ctrl+a Return");
        EXPECT_TRUE(also_folders ? LBrowseForFilesOrFolders(window.ContentView(), paths, "Several", folder)
                                 : LBrowseForFiles(window.ContentView(), paths, "Several", folder));
        EXPECT_THAT(paths, UnorderedElementsAre(folder + "/a", folder + "/Mix 5\" and 12\"", folder + "/c"));
        paths.clear();
    }
}

TEST_F(FilePanels, MoveNoFileThatTheMouseIsDraggedFrom)
{
    // The nine steps below lead from 300,107 to 309,71. The two dashes keep xdotool from taking -4
    // for an option.
    std::string mouse = "xdotool mousemove --window $(xdotool getactivewindow) 300 107 sleep 0.2 mousedown 1";
    for (int step = 0; step < 9; step++)
        mouse += " sleep 0.1 mousemove_relative -- 1 -4"; // from a file to the folder above it
    LStringListTemplate<char> paths;
    In("Mixed", "", "shift+Tab; (" + mouse + " sleep 0.2 mouseup 1 sleep 0.3 key Escape) >/dev/null 2>&1 &");
    EXPECT_FALSE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    // A move would have put the file into this folder, which SetUp leaves empty.
    EXPECT_TRUE(std::filesystem::is_empty(files / "folder"));
}

TEST_F(FilePanels, TakeNoFileFromAFileManager)
{
    const TemporaryFolder settings, others;
    std::ofstream(others / "letter.txt") << "Dear all,";
    const std::string name = others.Path().substr(others.Path().rfind('/') + 1);
    OutputOf("XDG_CONFIG_HOME=" + settings.Path() + " pcmanfm --no-desktop " + others.Path() + " >/dev/null 2>&1 &");
    ASSERT_TRUE(comesToSay("wmctrl -l", name));
    const std::string to_icon = "xdotool mousemove --window " + idOf(name) + " 205 95 ";
    // The number of the panel is taken first, since the file manager is the active window
    // afterwards. The manager reaches from 10 down to about 310 and the panel starts at 400, so
    // neither covers the other. At the end the panel is activated again, or Escape would go to the
    // manager.
    const std::string drag =
        "panel=$(xdotool getactivewindow); xdotool windowmove $panel 10 400; wmctrl -r " + name +
        " -e 0,10,10,640,300; wmctrl -a " + name + "; sleep 1; " + to_icon +
        "sleep 0.2 mousedown 1 sleep 0.1 mousemove_relative 10 10 sleep 0.1 mousemove_relative 10 10 "
        "sleep 0.2 mousemove --window $panel 400 150 sleep 0.3 mousemove_relative 5 5 sleep 0.3 "
        "mouseup 1 sleep 0.5; xdotool windowactivate --sync $panel; xdotool key Escape";
    In("Pick", "", "shift+Tab; (" + drag + ") >/dev/null 2>&1 &");
    EXPECT_FALSE(LBrowseForFile(window.ContentView(), path, "Pick", folder));
    // Looks through subfolders, too, as the file might have been dropped on the folder in the
    // list.
    EXPECT_EQ(OutputOf("cd " + files.Path() + " && find -name letter.txt"), "");
    OutputOf("wmctrl -c " + name);
}

TEST_F(FilePanels, DeleteNothing)
{
    // Chooses the first entry, then presses Delete and alt+y, which would agree to a question
    // about it, and at last Escape. The 300 ms between the keys leave time for such a question to
    // open.
    const std::string keys = "shift+Tab Home space; (xdotool key --delay 300 Delete alt+y Escape) >/dev/null 2>&1 &";
    LStringListTemplate<char> paths;
    In("Pick", "", keys);
    EXPECT_FALSE(LBrowseForFiles(window.ContentView(), paths, "Pick", folder));
    In("Where", "", keys);
    EXPECT_FALSE(LBrowseForFolder(window.ContentView(), path, "Where", {}, folder));
    EXPECT_TRUE(std::filesystem::exists(files / "folder"));
}

TEST_F(FilePanels, NeverWaitForAShareThatDoesNotAnswer)
{
    // Lies inside the folder that the panel will show, and is also named as the folder for videos
    // below. So the panel meets it twice: in its list and among its places.
    const std::string share = files / "share";
    std::filesystem::create_directory(share);
    std::ofstream(share + "/film") << "film";
    std::filesystem::create_directories(platform::configFolder());
    std::ofstream(platform::configFolder() + "/user-dirs.dirs")
        << "XDG_MUSIC_DIR=\"" << files.Path() << "\"\nXDG_VIDEOS_DIR=\"" << share << "\"\n";
    folder = share;
    In("Pick", "film", "Return");
    EXPECT_TRUE(LBrowseForFile(window.ContentView(), path, "Pick", folder));

    // Set only now, because the first panel had to get answers from the share. The folder above
    // doesn't begin with the share's path, so it can still be listed.
    g_share = share.c_str();
    folder = files.Path(); // where it is seen
    // Escape is queued only after both questions have been caught; a panel closed earlier would
    // prove nothing.
    const platform::Token later = platform::timer(100, [&] {
        desktop::waitUntil([] { return g_waiting == 2; }); // for a place beside the files, and for one of these
        In("Mixed", "", "Escape");
    });
    LStringListTemplate<char> paths;
    EXPECT_FALSE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    // Puts null in place of the share, which frees the waiting calls, and looks at what was there.
    // Null would mean that a call had waited its full 30 seconds while the panel was still open.
    EXPECT_TRUE(g_share.exchange(nullptr)) << "it has answered before the panel was gone";
}

TEST_F(FilePanels, ReadNoFiles)
{
    std::ofstream(files / "film") << "film"; // its name doesn't tell what it is
    // Set up after the file was written, so that only later openings are reported. As it doesn't
    // block, the read at the end gives -1 when there were none.
    const int opened = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
    ASSERT_GE(inotify_add_watch(opened, (files / "film").c_str(), IN_OPEN), 0);
    In("Mixed", "film", "Return"); // it is listed by then
    LStringListTemplate<char> paths;
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));

    // A file name can't contain a slash, but in HTML &#47; stands for one. A question that showed
    // this name as HTML would load the picture, and so open the watched file. The replacement
    // contains no slash, so the search can go on from the same place.
    std::string address = "file://" + files / "film";
    for (size_t at = 0; (at = address.find('/', at)) != address.npos;)
        address.replace(at, 1, "&#47;");
    path = "<img src=" + address + ">.iso"; // a name from a stranger, and HTML
    std::ofstream(files / path) << "replaced";
    // The file exists already, so a question with its name in it follows; the next step agrees to
    // it.
    In("Save It", path, "Return"); // another name is proposed
    In("Save It", "", "alt+y");
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    char event[512];
    EXPECT_EQ(read(opened, event, sizeof event), -1);
    close(opened);
}

TEST_F(FilePanels, GoToTheFirstFileWithTheFirstKey)
{
    folder = files / "folder";
    std::ofstream(folder + "/a") << "a";
    // A single Down has to choose the file; if it only brought the keyboard into the list, Return
    // would have nothing to open.
    In("Pick", "", "shift+Tab Down Return");
    EXPECT_TRUE(LBrowseForFile(window.ContentView(), path, "Pick", folder));
    EXPECT_EQ(path, files / "folder/a");
}

TEST_F(FilePanels, ChooseAFolder)
{
    In("Where", "folder", "Return");
    EXPECT_TRUE(LBrowseForFolder(window.ContentView(), path, "Where", {}, folder));
    EXPECT_EQ(path, files / "folder");
}

TEST_F(FilePanels, TakeOnlyWhatIsTypedWhenTheKeyboardIsLost)
{
    keyboard_is_lost = true;
    In("Where", files / "folder", "Return");
    EXPECT_TRUE(LBrowseForFolder(window.ContentView(), path, "Where"));
    EXPECT_EQ(path, files / "folder");

    In("Pick", files / "one.iso", "Return");
    EXPECT_TRUE(LBrowseForFile(window.ContentView(), path, "Pick", folder));
    EXPECT_EQ(path, files / "one.iso");

    LStringListTemplate<char> paths;
    In("Mixed", files / "two.txt", "Return");
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    EXPECT_THAT(paths, ElementsAre(files / "two.txt"));
    In("Mixed", files / "folder", "Return");
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    EXPECT_THAT(paths, ElementsAre(files / "folder"));

    // Typed without an extension, so the panel has to add .iso.
    In("Save It", files / "folder/disc", "Return");
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    EXPECT_EQ(path, files / "folder/disc.iso");

    // From here on the text is typed among the keys, because ctrl+a or another key has to come
    // before it. The ".12" must not pass for an extension: .iso still follows it.
    keyboard_is_lost = false;
    In("Save It", "", "ctrl+a; xdotool type --delay 5 'Holiday 24.12'; xdotool key Return"); // the whole name
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    EXPECT_EQ(LGetFileNameFromPath(path), "Holiday 24.12.iso");

    path = "next.iso";
    // Shift alone types nothing; it only gives the first xdotool command a key. The folder with
    // its slash is entered with Return, and then "there" is typed in place of the proposed name.
    In("Save It", "",
        "Shift_L; xdotool type --delay 5 '" + files.Path() +
            "/folder/'; xdotool key Return; xdotool type --delay 5 there; xdotool key Return");
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    EXPECT_EQ(path, files / "folder/there.iso");

    folder = files / "folder";
    path = files / "folder/Holiday 24.12.iso";
    std::ofstream(path) << "of yesterday";
    path = "next.iso";
    // With .iso added this is the file of yesterday, so Return must not save at once. The Escape a
    // second later then ends it without a result; a panel that replaced unasked would have
    // returned true.
    In("Save It", "",
        "ctrl+a; xdotool type --delay 5 'Holiday 24.12'; xdotool key Return; (xdotool sleep 1 key Escape) >/dev/null "
        "2>&1 &");
    EXPECT_FALSE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
}

TEST_F(FilePanels, TakeNoFolderWhoseNameIsTheBeginningOfWhatIsTyped)
{
    // "t" is where "two.txt" begins, so this folder fits for a moment while the path is being
    // typed.
    std::filesystem::create_directory(files / "t");
    LStringListTemplate<char> paths;
    In("Mixed", files / "two.txt", "Return");
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    EXPECT_THAT(paths, ElementsAre(files / "two.txt"));
}

TEST_F(FilePanels, EnterTheFolderThatIsTypedOnTheWayToAFile)
{
    folder = files / "folder";
    LStringListTemplate<char> paths;
    // Return after ".." only goes up to the folder above and leaves the panel open. The file's
    // name follows as single keys, since the same window would get no second step.
    In("Mixed", "..", "Return t w o period t x t Return");
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    EXPECT_THAT(paths, ElementsAre(files / "two.txt"));

    // What is typed has chosen the folder on the way.
    std::filesystem::create_directory(files / "folder/films");
    std::ofstream(files / "folder/films/film") << "film";
    paths.clear();
    folder = files / "folder";
    // Half a second passes before the keys for the list, so that the panel can show the folder it
    // has entered.
    In("Mixed", "films/", "Return; (xdotool sleep 0.5 key shift+Tab ctrl+space Return) >/dev/null 2>&1 &");
    EXPECT_TRUE(LBrowseForFilesOrFolders(window.ContentView(), paths, "Mixed", folder));
    EXPECT_THAT(paths, ElementsAre(files / "folder/films/film"));
}

// What was dragged out of an archive may have the name of a file that is there.
TEST_F(FilePanels, ChooseWhereReceivedFilesGoWithoutReplacingOthers)
{
    // The saving is marked as done from the start, so the file written below counts as completely
    // received.
    const LPromise promise{.folder = LCreateReceivedFolder(),
        .saving = std::make_shared<std::atomic<platform::Saving>>(platform::Saving::done)};
    std::ofstream(promise.folder + "/two.txt") << "received";
    In("Orvelle", "", "Tab space"); // move to folder
    In("Select Destination Folder", files.Path(), "Return");
    In("Orvelle", "", "Return"); // told of the new name
    In("Orvelle", "", "Escape"); // no look at them
    std::vector<std::string> received;
    EXPECT_EQ(LReceivePromisedFiles(window.ContentView(), promise, received), LTaskResult::Done);
    // The old file contains its name, 7 letters, and the received one the word "received", 8
    // letters. The sizes thus show that the old one is untouched and that the other lies under the
    // path returned.
    EXPECT_EQ(std::filesystem::file_size(files / "two.txt"), 7u);
    ASSERT_EQ(received.size(), 1u);
    EXPECT_EQ(std::filesystem::file_size(received[0]), 8u) << received[0];
}

TEST_F(FilePanels, OpenOverAModalDialog)
{
    TestWindow dialog;
    dialog.CreateDialogWindow(200, 100, window.ContentView());
    // RunModal blocks until the dialog ends, so the panel is opened by a timer in its loop.
    // EndDialog must be reached in any case, which is why the checks before it don't leave the
    // function.
    const platform::Token later = platform::timer(100, [&] {
        In("Where", "folder", "Return");
        EXPECT_TRUE(LBrowseForFolder(dialog.ContentView(), path, "Where", {}, folder));
        EXPECT_TRUE(desktop::waitUntil([&] { return dialog.IsActive(); })) << "the keyboard returns";
        dialog.EndDialog(kCommandOK);
    });
    EXPECT_TRUE(dialog.RunModal(&window, LWindow::ShowAt::CentredOnParent));
    EXPECT_EQ(path, files / "folder");
}

TEST_F(FilePanels, LeaveRoomForAQuestion)
{
    // One timer lies in the other: the outer one asks the question while the panel is open, and
    // the inner one looks at the question while Run blocks. Only after that is the step for the
    // panel queued.
    const platform::Token later = platform::timer(100, [&] {
        const platform::Token look = platform::timer(100, [] {
            platform::Application& application = platform::Application::shared();
            const std::string question = idOf(*application.modalWindow());
            // Written in hexadecimal because xprop prints windows that way. The title is matched
            // as a whole.
            const std::string panel = ask("printf 0x%x $(xdotool search --name '^Pick$')");
            EXPECT_TRUE(comesToSay("xprop -id " + question + " WM_TRANSIENT_FOR", panel))
                << "the panel takes all input";
            // Run returns only through this, and the panel gets its step only after Run.
            application.stopModal(*application.modalWindow(), kCommandOK);
        });
        LMessageBox(window.ContentView(), "Save the project?", "The session ends").Run();
        In("Pick", "one.iso", "Return");
    });
    EXPECT_TRUE(LBrowseForFile(window.ContentView(), path, "Pick", folder));
    EXPECT_EQ(path, files / "one.iso");
    EXPECT_TRUE(desktop::waitUntil([&] { return window.IsActive(); })) << "the keyboard returns";
}

TEST_F(FilePanels, AskAboutTheExtension)
{
    const auto save = [&](std::string_view filter) {
        // Without a name to propose the panel starts with "Untitled.iso".
        path.clear();
        return LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, filter, "iso");
    };
    In("Save It", "", "Return");
    EXPECT_TRUE(save("ISO Image (*.iso)"));
    EXPECT_EQ(path, files / "Untitled.iso");

    In("Save It", "disc", "Return");
    EXPECT_TRUE(save("ISO Image (*.iso)"));
    EXPECT_EQ(path, files / "disc.iso") << "the extension stays while another name is typed";
    In("Save It", "other.iso", "Return");
    EXPECT_TRUE(save("ISO Image (*.iso)"));
    EXPECT_EQ(path, files / "other.iso");

    std::ofstream(files / "disc.iso") << "which nobody wants to replace";
    // ctrl+a takes the extension along, so just "disc" is left. With .iso added it is the file
    // above, and the program asks about it in a box of its own.
    In("Save It", "", "ctrl+a d i s c Return");
    In("Orvelle", "", "Return"); // Repeat Selection
    In("Save It", "", "ctrl+a d i s c period i m g Return");
    In("Orvelle", "", "Tab space"); // Use .img
    EXPECT_TRUE(save("ISO Image (*.iso)"));
    EXPECT_EQ(path, files / "disc.img");

    In("Save It", "", "ctrl+a d i s c Return");
    In("Orvelle", "", "Escape");
    EXPECT_FALSE(save("ISO Image (*.iso)"));
    // Cancelling the question ends the whole choice, and the path stays empty as save left it.
    EXPECT_EQ(path, "");

    // No step for a question is queued: if one came, nobody would answer it, and the Escape after
    // half a minute would make save return false.
    In("Save It", "", "ctrl+a d i s c period i m g Return");
    EXPECT_TRUE(save("ISO Image (*.iso,*.img)")) << "with several extensions, each is right";
}

TEST_F(FilePanels, ReplaceAFileOnlyWhenToldSo)
{
    // "one" becomes one.iso, which exists. The question has the panel's title; after No the panel
    // is active again and takes the third step.
    In("Save It", "one", "Return");
    In("Save It", "", "alt+n"); // No
    In("Save It", "", "Escape");
    EXPECT_FALSE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));

    In("Save It", "one", "Return");
    In("Save It", "", "alt+y");
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    EXPECT_EQ(path, files / "one.iso");
    EXPECT_TRUE(hasKeyboard(*window.GetNativeWindow())) << "two panels have gone at once";

    // The path still names one.iso, so the panel has to propose another name by itself for Return
    // alone to be harmless.
    In("Save It", "", "Return"); // which replaces unasked on some desktops
    EXPECT_TRUE(LBrowseForSaveFile(window.ContentView(), path, "Save It", folder, "ISO Image (*.iso)", "iso"));
    EXPECT_NE(path, files / "one.iso");
    EXPECT_TRUE(path.ends_with(".iso")) << path;
}

} // namespace
