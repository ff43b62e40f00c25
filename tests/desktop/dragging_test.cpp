#include "foundation/files/folders.h"
#include "foundation/files/standard_folders.h"
#include "platform/base/child_process.h"
#include "platform/ui/drag.h"
#include "platform/ui/window.h"
#include "platform/ui/x11.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/dragging/drag_source.h"
#include "windows/dragging/drop_target.h"
#include "windows/mouse_handler.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <chrono>
#include <fstream>
#include <gmock/gmock.h>
#include <memory>
#include <sstream>
#include <xcb/xcb.h>

namespace {

constexpr std::chrono::seconds kPause(5); // before a drag that took nothing along is tried again

// Takes files, in the upper left corner of the screen.
class DropWindow : public TestWindow, private LDragDropHandler {
public:
    DropWindow()
    {
        CreateDialogWindow(200, 200, nullptr);
        SetWindowRect(10, 10, 200, 200, true);
        ShowModeless(nullptr, LWindow::ShowAt::Unchanged, true);
        LDragDropHandler::Attach(this);
    }

    std::vector<std::string> paths;

private:
    void OnDrop(const std::vector<std::string>& dropped, platform::Point) override { paths = dropped; }
};

TEST(Dragging, FilesComeFromAFileManager)
{
    DropWindow window;
    const TemporaryFolder settings, folder;
    std::ofstream(folder / "100% caf\xC3\xA9.wav") << "one";
    std::ofstream(folder / "two.wav") << "two";
    ask("XDG_CONFIG_HOME=" + settings.Path() + " pcmanfm --no-desktop " + folder.Path() + " >/dev/null 2>&1 &");
    const std::string name = folder.Path().substr(folder.Path().rfind('/') + 1);
    ASSERT_TRUE(comesToSay("wmctrl -l", name));
    ask("wmctrl -r " + name + " -e 0,400,100,640,480");
    ask("wmctrl -a " + name);

    const std::string to_first_icon = "xdotool mousemove --window " + idOf(name) + " 205 95 ";
    // The icons appear some time after the window; a drag that began too early takes nothing along.
    for (int attempt = 0; attempt < 5 && window.paths.empty(); ++attempt) {
        ask(to_first_icon + "click 1 key ctrl+a sleep 0.2 mousedown 1");
        for (const char* place : {"600 400", "300 300", "120 120", "110 120", "110 110"})
            ask(std::string("xdotool mousemove ") + place + " sleep 0.05");
        ask("xdotool mouseup 1 sleep 0.1");
        desktop::waitUntil([&] { return !window.paths.empty(); }, kPause);
    }
    EXPECT_THAT(window.paths, testing::UnorderedElementsAre(folder / "100% caf\xC3\xA9.wav", folder / "two.wav"));
    ask("wmctrl -c " + name);
}

// The file manager may cover the middle of the window, where questions about the files appear.
TEST(Dragging, AQuestionAboutTheFilesTakesTheKeyboardFromTheFileManager)
{
    DropWindow window;
    ASSERT_TRUE(hasKeyboard(*window.GetNativeWindow()));
    const std::string other = OutputOf("xev > /dev/null 2>&1 & echo $!");
    ASSERT_TRUE(comesToSay("xdotool getactivewindow getwindowname || true", "Event Tester"));
    EXPECT_TRUE(desktop::waitUntil([&] { return !window.GetNativeWindow()->isKey(); }));

    EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), {50, 50}, {"/song.wav"}));
    TestWindow question;
    question.Open();
    EXPECT_TRUE(hasKeyboard(*question.GetNativeWindow()));
    OutputOf("kill " + other);
}

// Drags the only file of the archive to the window. Programs in the folder stand before the system's.
void DragOutOf(const std::string& archive, const TemporaryFolder& folder, const std::function<bool()>& has_ended)
{
    const TemporaryFolder settings;
    // Without the variable GTK doesn't take xdotool's mouse for one that drags.
    ask("GDK_CORE_DEVICE_EVENTS=1 GSETTINGS_BACKEND=memory XDG_CONFIG_HOME=" + settings.Path() +
        " PATH=" + folder.Path() + ":$PATH file-roller " + (folder / archive) + " >/dev/null 2>&1 &");
    ASSERT_TRUE(comesToSay("wmctrl -l", archive));
    ask("wmctrl -r " + archive + " -e 0,400,100,640,480");
    ask("wmctrl -a " + archive);
    const std::string window = idOf(archive);
    for (int attempt = 0; attempt < 10 && !has_ended(); ++attempt) {
        // The drag before may come only now, and end the manager.
        ask("xdotool mousemove --window " + window + " 200 140 sleep 0.3 mousedown 1 || true");
        for (const char* place : {"600 240", "500 230", "300 200", "120 120", "110 120", "110 110"})
            ask(std::string("xdotool mousemove ") + place + " sleep 0.1");
        ask("xdotool mouseup 1 sleep 0.1");
        desktop::waitUntil(has_ended, kPause);
    }
}

// Answers each question that comes with files out of an archive. On a busy computer the archive manager may have
// nothing to hand over at first, which is told, too; then the drag is tried again.
class Answers {
public:
    explicit Answers(std::function<void()> while_copying = [] {}) : m_while_copying(std::move(while_copying)) {}

    bool was_told_that_copying_stopped = false;

private:
    void Look()
    {
        if (platform::Window* const box = platform::Application::shared().modalWindow())
            Answer(*box);
        m_timer = platform::timer(kBetweenLooks, [this] { Look(); });
    }

    void Answer(platform::Window& box)
    {
        for (const auto& [question, answer] :
            {std::pair{"Copy", "Copy"}, {"OK", "OK"}, {"Continue", "Continue"}, {"Show in file manager", "Cancel"}})
            if (FindButton(box.contentView(), question)) {
                was_told_that_copying_stopped |= question == std::string_view("Continue");
                return Press(box, answer);
            }
        m_while_copying(); // it shows the progress
    }

    static constexpr uint32_t kBetweenLooks = 100;
    std::function<void()> m_while_copying;
    platform::Token m_timer = platform::timer(kBetweenLooks, [this] { Look(); });
};

// A next archive would be handed to a manager that is about to end.
void CloseAndWait(const std::string& archive)
{
    ask("manager=$(xdotool getwindowpid " + idOf(archive) + "); wmctrl -c " + archive +
        "; timeout 20 tail --pid=$manager -f /dev/null");
}

void ExpectSongOutOf(const std::string& archive, const TemporaryFolder& folder)
{
    DropWindow window;
    const Answers answers;
    DragOutOf(archive, folder, [&] { return !window.paths.empty(); });
    ASSERT_EQ(window.paths.size(), 1u);
    LNullTaskProgress progress;
    LDeleteOldFiles(progress, LGetCachesFolder(), 86'400); // as on a full disk
    std::stringstream content;
    content << std::ifstream(window.paths[0]).rdbuf();
    EXPECT_EQ(content.str(), "la la la") << window.paths[0];
    CloseAndWait(archive);
}

TEST(Dragging, FilesComeOutOfAnArchive)
{
    const TemporaryFolder folder;
    std::ofstream(folder / "song.wav") << "la la la";
    ask("touch -d 2010-01-01 " + (folder / "song.wav")); // it keeps its date
    ask("cd " + folder.Path() + " && tar czf songs.tar.gz song.wav");
    ExpectSongOutOf("songs.tar.gz", folder);
}

xcb_atom_t Atom(xcb_connection_t* x, std::string_view name)
{
    const auto cookie = xcb_intern_atom(x, false, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(x, cookie, nullptr), &std::free);
    return reply->atom;
}

// Has what is dropped on it written into a folder.
class Taker : public platform::View {
public:
    const TemporaryFolder folder;

private:
    bool dragEntered(const platform::Drag&) override { return true; }
    bool dropped(const platform::Drag& drag) override
    {
        return drag.savePromisedFiles && drag.savePromisedFiles(folder.Path());
    }
};

class Browser : public testing::Test {
protected:
    Browser()
    {
        window->setContentView(taker);
        window->makeKeyAndOrderFront();
    }

    const std::shared_ptr<platform::Window> window =
        std::make_shared<platform::Window>(platform::Rect{10, 10, 200, 200}, platform::kTitled);
    const std::shared_ptr<Taker> taker = std::make_shared<Taker>();
};

// Chromium promises a picture, too, but wants it to be written by whoever takes it.
TEST_F(Browser, LetsAPictureBeDraggedOut)
{
    xcb_connection_t* const x = platform::x11Connection();
    const xcb_window_t browser = xcb_generate_id(x);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
    xcb_create_window(x, 0, browser, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
    constexpr std::string_view kName = "sea.jpg";
    xcb_change_property(x, XCB_PROP_MODE_REPLACE, browser, Atom(x, platform::kPromisedFile), Atom(x, "text/plain"), 8,
        kName.size(), kName.data());
    constexpr uint32_t kVersion = 5 << 24;
    xcb_client_message_event_t enter{.response_type = XCB_CLIENT_MESSAGE,
        .format = 32,
        .sequence = 0,
        .window = xcb_window_t(std::stoul(idOf(*window), nullptr, 0)),
        .type = Atom(x, "XdndEnter"),
        .data = {}};
    enter.data.data32[0] = browser;
    enter.data.data32[1] = kVersion;
    xcb_send_event(x, false, enter.window, 0, reinterpret_cast<const char*>(&enter));
    ASSERT_TRUE(desktop::waitUntil([&] { return platform::promisedFileName() == kName; }));

    EXPECT_TRUE(
        desktop::dropData(*window, {50, 50}, {{platform::kPromisedFile, "F"}, {"application/octet-stream", "waves"}}));
    EXPECT_EQ(OutputOf("cat '" + (taker->folder / "sea.jpg") + "'"), "waves");
    xcb_destroy_window(x, browser);
}

// There its type tells the name.
TEST_F(Browser, LetsAPictureBeDraggedOutUnderWayland)
{
    EXPECT_TRUE(
        desktop::dropData(*window, {50, 50}, "application/octet-stream;name=\"../sea \xC3\x83\xC2\xBC.jpg\"", "waves"));
    EXPECT_EQ(OutputOf("cat '" + (taker->folder / "sea \xC3\xBC.jpg") + "'"), "waves");
}

constexpr const char* kHalfASong = "printf la >\"${argument#-o}/song.wav\"";

// The unpacker rests once it has done something.
void MakeSlowArchive(const TemporaryFolder& folder, int seconds, const std::string& beginning)
{
    std::ofstream(folder / "song.wav") << "la la la";
    ask("cd " + folder.Path() + " && 7z a songs.7z song.wav");
    std::ofstream(folder / "7z") << "#!/bin/sh\n"
                                    "for argument; do case $argument in -o*)\n"
                                    "    " +
                                        beginning + "; sleep " + std::to_string(seconds) +
                                        ";;\n"
                                        "esac; done\n"
                                        "exec " +
                                        platform::findProgram("7z") + " \"$@\"\n";
    ask("chmod +x " + (folder / "7z"));
}

// The manager answers only once all is unpacked.
TEST(Dragging, FilesComeOutOfAnArchiveThatTakesLong)
{
    for (const char* beginning : {kHalfASong, "true"}) {
        SCOPED_TRACE(beginning);
        const TemporaryFolder folder;
        MakeSlowArchive(folder, 9, beginning);
        ExpectSongOutOf("songs.7z", folder);
    }
}

// Ends the unpacking with a command.
void ExpectNoSongAfter(const std::string& stop)
{
    const TemporaryFolder folder;
    MakeSlowArchive(folder, 30, kHalfASong);
    DropWindow window;
    const Answers answers([&stop] { ask(stop + " || true"); }); // again when the manager was too busy
    const bool& was_told = answers.was_told_that_copying_stopped;
    DragOutOf("songs.7z", folder, [&] { return was_told || !window.paths.empty(); });
    EXPECT_TRUE(was_told);
    EXPECT_THAT(window.paths, testing::IsEmpty());
}

TEST(Dragging, HalfAFileIsNotTakenFromAnArchiveManagerThatIsCancelled)
{
    ExpectNoSongAfter("wmctrl -a 'Archive Manager' && sleep 0.3 && xdotool key Escape");
    CloseAndWait("songs.7z");
}

TEST(Dragging, HalfAFileIsNotTakenFromAnArchiveManagerThatEnds)
{
    ExpectNoSongAfter("kill $(wmctrl -lp | awk '/songs.7z/ { print $3 }')");
}

// Gives away what it offers as soon as the mouse moves with the button down.
class Giver : public LMouseHandler {
public:
    explicit Giver(TestWindow& window)
    {
        Attach(window.ContentView());
        m_source.Attach(window.ContentView());
    }

    platform::DragOffer offer;
    int taken = 0, refused = 0;

    void OnLButtonDown(int32_t, int32_t) override { m_is_down = true; }
    void OnLButtonUp(int32_t, int32_t) override { m_is_down = false; }
    void OnMouseMove(int32_t, int32_t) override
    {
        if (m_is_down && !m_source.IsDragging())
            ++(m_source.Drag(offer) ? taken : refused);
    }
    bool IsDown() const { return m_is_down; }

private:
    LDragSource m_source;
    bool m_is_down = false;
};

class DraggingOut : public testing::Test {
protected:
    TestWindow window;
    Giver giver{Show(window, 10)};

    static TestWindow& Show(TestWindow& window, int x)
    {
        window.CreateDialogWindow(200, 200, nullptr);
        window.SetWindowRect(x, 10, 200, 200, true);
        window.ShowModeless(nullptr, LWindow::ShowAt::Unchanged, true);
        EXPECT_TRUE(hasKeyboard(*window.GetNativeWindow()));
        return window;
    }

    // The call in which the drag runs returns only after the button is up, so the person works at the same time.
    void DragTo(int x, int y)
    {
        const int before = giver.taken + giver.refused;
        // A file manager looks at the data first and takes them after some further steps.
        ask("(xdotool mousemove 100 100 mousedown 1 mousemove 110 110 sleep 0.2 mousemove 130 120 sleep 0.2; "
            "xdotool mousemove " +
            std::to_string(x) + " " + std::to_string(y) +
            "; for step in 1 2 3 4 5; do sleep 0.1; xdotool mousemove_relative 3 3; done; xdotool mouseup 1) "
            ">/dev/null 2>&1 &");
        EXPECT_TRUE(desktop::waitUntil(
            [&] { return giver.taken + giver.refused > before && !(window.IsAlive() && giver.IsDown()); }));
    }
};

TEST_F(DraggingOut, FilesGoToAFileManager)
{
    const TemporaryFolder settings, from, to;
    std::ofstream(from / "100% caf\xC3\xA9.wav") << "one";
    giver.offer.files = {from / "100% caf\xC3\xA9.wav"};
    ask("XDG_CONFIG_HOME=" + settings.Path() + " pcmanfm --no-desktop " + to.Path() + " >/dev/null 2>&1 &");
    const std::string name = to.Path().substr(to.Path().rfind('/') + 1);
    ASSERT_TRUE(comesToSay("wmctrl -l", name));
    ask("wmctrl -r " + name + " -e 0,400,100,640,480");
    const auto has_arrived = [&] { return std::ifstream(to / "100% caf\xC3\xA9.wav").good(); };
    for (int attempt = 0; attempt < 5 && !has_arrived(); ++attempt) {
        DragTo(850, 450);
        desktop::waitUntil(has_arrived, kPause);
    }
    EXPECT_TRUE(has_arrived());
    EXPECT_TRUE(std::ifstream(from / "100% caf\xC3\xA9.wav").good()) << "it was copied";
    ask("wmctrl -c " + name);
}

TEST_F(DraggingOut, DataIsMadeWhenSomebodyTakesIt)
{
    class Target : public LDropTarget {
    public:
        Target() : LDropTarget("application/x-row") {}
        std::string bytes;
        std::function<void()> action = [] {};
        void OnDrop(const LDropData& data, LPixelPoint) override
        {
            bytes = data.bytes;
            action();
        }
    };
    TestWindow other;
    Show(other, 400);
    Target target;
    target.Attach(other.ContentView());
    int made = 0;
    giver.offer.type = "application/x-row";
    giver.offer.data = [&made] { return "row " + std::to_string(++made); };

    DragTo(900, 900); // the bare desktop
    EXPECT_EQ(giver.refused, 1);
    EXPECT_EQ(made, 0);
    DragTo(500, 100);
    EXPECT_EQ(giver.taken, 1);
    EXPECT_EQ(target.bytes, "row 1");

    target.action = [this] { window.Destroy(); }; // from which the data comes
    DragTo(500, 100);
    EXPECT_EQ(giver.taken, 2);
}

} // namespace
