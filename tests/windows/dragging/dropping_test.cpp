/*
 * Drops files and other data on open windows and checks what reaches a handler for the whole
 * window or a target on one view. A handler gets plain paths, made from the addresses that a drag
 * carries, while a target also hears the drag enter, move and leave. Most drags come through the
 * desktop helpers, and a few are handed to the content view directly, to set what the helpers
 * don't. The files of the mail test are real, as their contents have to outlast their folders.
 */
#include "platform/ui/drag.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/dragging/drop_target.h"
#include "windows/test_window.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

using testing::ElementsAre;

class Files : public LDragDropHandler {
public:
    std::vector<std::string> paths;
    std::function<void()> onDrop = [] {};
    // The paths are stored before onDrop is called, since a test may destroy the window there and
    // still look at them afterwards.
    void OnDrop(const std::vector<std::string>& dropped, platform::Point) override
    {
        paths = dropped;
        onDrop();
    }
};

TEST(DroppedFiles, KeepTheirWholePaths)
{
    TestWindow window;
    window.Open();
    Files files;
    files.Attach(&window);
    // The path has 5 + 250 + 1 + 250 = 506 bytes, while each name in it stays below the usual
    // limit of 255.
    const std::string long_path = "/tmp/" + std::string(250, 'x') + "/" + std::string(250, 'y');
    // Percent, hash and question mark have a meaning in addresses, and the last name isn't ASCII.
    // All must be escaped on the way and come back unchanged.
    const std::vector<std::string> paths = {long_path, "/tmp/100% #1?.iso", "/tmp/\xC3\xA4 b"};
    EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), {20, 20}, paths));
    EXPECT_EQ(files.paths, paths);

    // Others are not on this computer, and come with their addresses.
    EXPECT_TRUE(desktop::dropData(*window.GetNativeWindow(), {20, 20}, "text/uri-list",
        "http://example.org/a\r\nfile:///tmp/folder/\r\nfile://elsewhere/tmp/b\r\nsftp://host/c\r\n"
        "file://localhost/tmp/d\r\nfile:///tmp/%FF\r\nfile:///%00\r\n"));
    // Local files come first and the rest follow in their order. A slash at the end is dropped,
    // localhost is this computer, and %FF becomes its byte although that isn't valid UTF-8. A path
    // can't contain a zero byte, so the address with %00 stays as it came.
    EXPECT_THAT(files.paths, ElementsAre("/tmp/folder", "/tmp/d", "/tmp/\xFF", "http://example.org/a",
                                 "file://elsewhere/tmp/b", "sftp://host/c", "file:///%00"));
    // An address that isn't local may come along with files, but a drop with nothing else is
    // refused, and so is plain text that looks like a path.
    EXPECT_FALSE(desktop::dropData(*window.GetNativeWindow(), {20, 20}, "text/uri-list", "http://example.org/a\r\n"));
    EXPECT_FALSE(desktop::dropData(*window.GetNativeWindow(), {20, 20}, "text/plain", "/tmp/a"));

    // The window goes while it is still handling the drop, which must nevertheless end properly
    // and count as taken.
    files.onDrop = [&window] { window.Destroy(); };
    EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), {20, 20}, {"/tmp/a"}));
    EXPECT_FALSE(window.IsAlive());
}

// Thunderbird deletes an attachment five minutes after it was dragged out.
TEST(DroppedFiles, StayWhenAMailProgramDeletesThem)
{
    const TemporaryFolder folder;
    // This one lies directly in /tmp, and the process number keeps test runs at the same time
    // apart.
    const std::string of_evolution = "/tmp/evolution-test-" + std::to_string(getpid());
    std::vector<std::string> attachments;
    for (const std::string& place : {folder / "dnd_file", folder / "dnd_file-1", of_evolution}) {
        std::filesystem::create_directory(place);
        attachments.push_back(place + "/image.png");
        // The number of attachments so far, 1 to 3, is the content of each file. The stream is a
        // temporary, so the file is complete at the end of the line.
        std::ofstream(attachments.back()) << attachments.size();
    }
    std::filesystem::create_directory(folder / "dnd_files"); // of a person, for whom it may be a game
    const std::string own = folder / "dnd_files/own.png";
    std::ofstream(own) << "own";

    TestWindow window;
    window.Open();
    Files files;
    files.Attach(&window);
    // The person's own file comes first, so the attachments are at 1 to 3 and each index equals
    // the content of its file.
    EXPECT_TRUE(
        desktop::dropFiles(*window.GetNativeWindow(), {20, 20}, {own, attachments[0], attachments[1], attachments[2]}));
    for (const std::string& attachment : attachments)
        std::filesystem::remove_all(std::filesystem::path(attachment).parent_path());
    ASSERT_EQ(files.paths.size(), 4);
    // The folder's name only resembles those of the attachments, so this path must come through as
    // it was dropped.
    EXPECT_EQ(files.paths[0], own);
    for (size_t i = 1; i < files.paths.size(); i++) {
        // Another process reads the file, so the path has to work outside this program too, after
        // the original folder was removed.
        EXPECT_EQ(OutputOf("cat '" + files.paths[i] + "'"), std::to_string(i));
        EXPECT_TRUE(files.paths[i].ends_with("/image.png"));
    }
}

// A mail program writes an attachment anew each time, which may be large.
TEST(DroppedFiles, AreAskedForOnceWhileTheyAreDraggedOverAWindow)
{
    TestWindow window;
    window.Open();
    Files files;
    files.Attach(&window);
    // Three points make three movements over the window, but the files may be asked for only once.
    EXPECT_EQ(
        desktop::dragFileAndCountQuestions(*window.GetNativeWindow(), {{20, 20}, {25, 20}, {30, 30}}, "/tmp/a"), 1);
}

// GNOME's archive manager offers to write files, and then doesn't.
TEST(DroppedFiles, ThatDoNotComeAreToldOf)
{
    TestWindow window;
    window.Open();
    Files files;
    files.Attach(&window);
    platform::Drag drag;
    // The promise is accepted and nothing comes of it, as the null result says.
    drag.savePromisedFiles = [](const std::string&) { return nullptr; };
    bool was_told = false;
    WhenModal([&was_told](platform::Window& box) {
        was_told = true;
        Press(box, "OK");
    });
    EXPECT_FALSE(window.GetNativeWindow()->contentView()->dropped(drag));
    // The drop has already returned false by now. The message comes later, so the test handles
    // events until it has been seen.
    EXPECT_TRUE(desktop::waitUntil([&] { return was_told; }));
    EXPECT_THAT(files.paths, testing::IsEmpty());
}

// Notes every call with its point in the order of arrival, and keeps the dropped data so that a
// test can read it after the drop.
class Target : public LDropTarget {
public:
    using LDropTarget::LDropTarget;
    std::vector<std::string> heard;
    LDropData data;

    void OnDragEnter(LPixelPoint point) override { Note("enter", point); }
    void OnDragOver(LPixelPoint point) override { Note("over", point); }
    void OnDragLeave() override { heard.push_back("leave"); }
    void OnDrop(const LDropData& dropped, LPixelPoint point) override
    {
        data = dropped;
        Note("drop", point);
    }

private:
    void Note(const std::string& what, LPixelPoint point)
    {
        heard.push_back(what + " " + std::to_string(point.x) + "," + std::to_string(point.y));
    }
};

TEST(DropTarget, FollowsADragAndSortsItsFiles)
{
    TestWindow window;
    window.Open();
    Files files;
    files.Attach(&window);
    Target target(kDroppedFiles);
    target.Attach(window.ContentView());
    // Drags are given in the window's own units, but a target hears pixels. At a factor of 2 the
    // point 30, 40 arrives as 60, 80.
    const int scale = int(window.GetScaleFactor());
    const std::string at = std::to_string(30 * scale) + "," + std::to_string(40 * scale);
    EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), {30, 40}, {"/b", "/A", "/c"}));
    // Only the first and the last call are compared, as the number of movements between them isn't
    // fixed.
    EXPECT_EQ(target.heard.front(), "enter " + at);
    EXPECT_EQ(target.heard.back(), "drop " + at);
    EXPECT_THAT(target.data.files, ElementsAre("/A", "/b", "/c"));
    EXPECT_THAT(files.paths, ElementsAre()) << "the target comes first";
}

TEST(DropTarget, TakesOtherDataFromThisProgramOnly)
{
    TestWindow window;
    window.Open();
    Target target("application/x-row");
    target.Attach(window.ContentView());
    // The type is the right one but the data comes from elsewhere, so the target isn't even told
    // that a drag entered.
    EXPECT_FALSE(desktop::dropData(*window.GetNativeWindow(), {30, 40}, "application/x-row", "7"));
    EXPECT_THAT(target.heard, ElementsAre());

    // The view given as the source marks the drag as this program's own. The data names the type
    // that was asked for, which shows that the target chose its own type and not the text offered
    // before it.
    const platform::Drag own = {{30, 40}, window.ContentView()->shared<platform::View>(), {},
        {"text/plain", "application/x-row"}, [](const std::string& type) { return "bytes of " + type; }};
    EXPECT_TRUE(window.ContentView()->dragEntered(own));
    EXPECT_TRUE(window.ContentView()->dropped(own));
    EXPECT_EQ(target.data.bytes, "bytes of application/x-row");
}

} // namespace
