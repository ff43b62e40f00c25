/*
 * Checks how the trash is emptied and what a person is asked when a disk has no room left. Files
 * are thrown away and listed with the desktop's own command line tools, so the code has to agree
 * with them on how the trash is kept. The questions are modal and block the caller, so the fixture
 * presses their buttons from a timer. The tests write real files into the program's home, data and
 * cache folders and look at what is left.
 */
#include "windows/low_disk_space.h"

#include "foundation/files/folders.h"
#include "foundation/files/standard_folders.h"
#include "platform/base/folders.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/temporary_folder.h"
#include "windows/test_window.h"
#include "windows/trash.h"

#include <fcntl.h>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

using testing::HasSubstr;

// What the desktop's own tools see.
std::string Desktop(const std::string& shell_line)
{
    // The tools get the same home and data folders as the program, or they would look at another
    // trash. Error output is included, so an empty result also means that no error was printed.
    return OutputOf("export HOME=" + platform::homeFolder() + " XDG_DATA_HOME=" + platform::dataFolder() + "; " +
                    shell_line + " 2>&1");
}

void ThrowAway(const std::string& path)
{
    std::ofstream(path) << "not needed";
    EXPECT_EQ(Desktop("gio trash '" + path + "'"), "");
    EXPECT_FALSE(LFileExists(path));
}

TEST(Trash, IsEmptiedOfWhatTheDesktopHasPutThere)
{
    const std::string home = platform::homeFolder();
    const std::string kept = home + "/kept", thrown = home + "/folder";
    std::ofstream(kept) << "kept";
    mkdir(thrown.c_str(), 0700);
    std::ofstream(thrown + "/inside") << "inside";
    // The link leads back to the home folder. Emptying must delete the link itself and not follow
    // it, or the file "kept" would be lost.
    EXPECT_EQ(symlink(home.c_str(), (thrown + "/link").c_str()), 0);
    // In a folder without write permission an ordinary user cannot delete entries, yet the trash
    // has to come out empty.
    chmod(thrown.c_str(), 0500);
    EXPECT_EQ(Desktop("gio trash " + thrown), "");
    ThrowAway(home + "/a file");
    EXPECT_THAT(Desktop("trash-list"), testing::AllOf(HasSubstr("/folder"), HasSubstr("/a file")));

    EXPECT_TRUE(LEmptyTrash(nullptr));
    EXPECT_EQ(Desktop("trash-list"), "");
    EXPECT_TRUE(LFileExists(kept));
    EXPECT_TRUE(LEmptyTrash(nullptr)) << "nothing is in it";
    // The desktop must still be able to use the trash after it was emptied.
    ThrowAway(home + "/another");
    EXPECT_THAT(Desktop("trash-list"), HasSubstr("/another"));
}

// Runs the question about a full disk and answers it. Ask needs at least one button, and one for
// each window that will appear, in their order.
class LowDiskSpace : public testing::Test {
protected:
    TestWindow window;
    std::string path = "/nowhere/disc.iso"; // to be written
    std::string last_text;                  // of a message box

    void SetUp() override { window.Open(); }

    // The person presses these buttons: from 200 on the choices from the top, from 201 on those of a message box.
    LLowDiskSpaceAnswer Ask(std::vector<int32_t> buttons, bool offers_another_place = true)
    {
        m_buttons = std::move(buttons);
        // The timer must be set before the handler is called, because that returns only when the
        // last window is answered.
        Press();
        const auto handle = offers_another_place ? LHandleLowDiskSpace : LHandleLowDiskSpaceNoRelocate;
        return handle(window.ContentView(), path, "Save Failed", "Too small.");
    }

private:
    void Press()
    {
        m_timer = platform::timer(10, [this] {
            const platform::Window* const modal = platform::Application::shared().modalWindow();
            LWindow* const dialog = modal ? LGetWindowOfView(modal->contentView()) : nullptr;
            // The window of the last answer may still be closing.
            if (dialog && dialog->GetItem(201) && dialog->IsInitialised() &&
                modal->contentView() != m_answered.lock().get()) {
                // Remembered weakly: once the view is gone this yields null, so a new view at the
                // same address is not taken for the answered one.
                m_answered = modal->contentView()->weak_from_this();
                // A window without item 200 is a message box. Its text is read now, before the
                // button closes it.
                if (!dialog->GetItem(200))
                    last_text = dialog->GetItemText(102);
                const int32_t button = m_buttons.front();
                m_buttons.erase(m_buttons.begin());
                dialog->PostCommand(button);
            }
            // As long as buttons are left the timer is set again, also when no window was ready
            // this time.
            if (!m_buttons.empty())
                Press();
        });
    }

    std::vector<int32_t> m_buttons;
    std::weak_ptr<const platform::Object> m_answered;
    platform::Token m_timer;
};

TEST_F(LowDiskSpace, IsLeftToThePerson)
{
    EXPECT_EQ(Ask({202}), LLowDiskSpaceAnswer::ChooseAnotherPlace);
    EXPECT_EQ(Ask({203, 204}), LLowDiskSpaceAnswer::TryAgain) << "the file manager opens, and the question comes again";
    EXPECT_EQ(Ask({kCommandCancel}), LLowDiskSpaceAnswer::GiveUp);
    // Without the choice of another place the later ones move up by one, so 203 now means what 204
    // meant before.
    EXPECT_EQ(Ask({203}, false), LLowDiskSpaceAnswer::TryAgain) << "without another place";
}

TEST_F(LowDiskSpace, IsMadeWhereFilesCanBeDeleted)
{
    setenv("DISPLAY", ":none", 1);
    const std::string home = platform::homeFolder();
    mkdir((home + "/folder").c_str(), 0700);
    struct Case {
        const char* about;
        std::string image, shown;
    };
    // The folder "new" does not exist, so the disk has to be found from a path that is still to be
    // created. On the home folder's disk the file manager gets the home folder itself, on another
    // disk the place where that is mounted.
    for (const Case& c : {Case{"the home folder's disk", home + "/folder/new/disc.iso", home},
             {"another disk", "/dev/shm/disc.iso", "/dev/shm"}}) {
        FakeProgram bus("dbus-send");
        path = c.image;
        // The first button opens the file manager, after which the question returns and has to be
        // cancelled.
        Ask({203, kCommandCancel});
        const std::vector<std::string> call = bus.NextArguments();
        ASSERT_GT(call.size(), 6u) << c.about;
        EXPECT_THAT(call[6], testing::StartsWith("array:string:file://" + c.shown)) << c.about;
        EXPECT_THAT(call[6], testing::Not(HasSubstr("/folder/"))) << c.about;
    }
    unsetenv("DISPLAY");
}

TEST_F(LowDiskSpace, IsGainedByEmptyingTheTrash)
{
    // Begins with an empty trash, since the items are counted below.
    EXPECT_TRUE(LEmptyTrash(nullptr));
    const std::string home = platform::homeFolder();
    mkdir((home + "/folder").c_str(), 0700);
    std::ofstream(home + "/folder/large") << std::string(3'000'000, 'x');
    EXPECT_EQ(Desktop("gio trash " + home + "/folder"), "");
    ThrowAway(home + "/small");
    constexpr int32_t kReturn = 201, kEmptyIt = 202;
    path = home;
    EXPECT_EQ(Ask({200, kReturn, kCommandCancel}), LLowDiskSpaceAnswer::GiveUp);
    // The folder counts as one item with all it contains, the small file as the other. 3,000,000
    // bytes are 3.0 MB, and the 10 bytes of the small file vanish in rounding.
    EXPECT_THAT(last_text, testing::AllOf(HasSubstr("(2 items)"), HasSubstr("makes 3.0 MB free")));
    EXPECT_THAT(Desktop("trash-list"), HasSubstr("/small"));

    // The trash lies on the home folder's disk, so emptying it gains nothing here. The person is
    // told so but may still do it.
    path = "/dev/shm/disc.iso";
    EXPECT_EQ(Ask({200, kEmptyIt}), LLowDiskSpaceAnswer::TryAgain);
    EXPECT_THAT(last_text, HasSubstr("no room on the full disk"));
    EXPECT_EQ(Desktop("trash-list"), "");
}

TEST_F(LowDiskSpace, IsGainedByDeletingOldTemporaryFiles)
{
    const std::string caches = LGetCachesFolder();
    const std::string others = platform::homeFolder() + "/.cache/another program";
    // Writes a file and then sets its times back by so many days. The order matters, as writing
    // would make it new again.
    const auto make = [](const std::string& path, int days) {
        std::ofstream(path) << "x";
        const timespec time = {::time(nullptr) - days * 24 * 60 * 60, 0};
        const timespec times[] = {time, time};
        EXPECT_EQ(utimensat(AT_FDCWD, path.c_str(), times, 0), 0);
    };
    make(caches + "/old", 31);
    make(caches + "/new", 29);
    // Older than all the others, but outside the program's own caches, so it must stay.
    make(others, 400);
    const int listener = socket(AF_UNIX, SOCK_STREAM, 0);
    sockaddr_un address = {AF_UNIX, {}};
    std::snprintf(address.sun_path, sizeof(address.sun_path), "%s/ear", caches.c_str());
    ASSERT_EQ(bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof(address)), 0);
    // Shortly after the beginning of 1970, so the socket cannot have been spared for being too
    // new.
    const timespec long_ago[] = {{1000, 0}, {1000, 0}};
    EXPECT_EQ(utimensat(AT_FDCWD, address.sun_path, long_ago, 0), 0);

    EXPECT_EQ(Ask({201}), LLowDiskSpaceAnswer::TryAgainAfterDeleting);
    EXPECT_FALSE(LFileExists(caches + "/old"));
    EXPECT_TRUE(LFileExists(caches + "/new"));
    EXPECT_TRUE(LFileExists(others));
    EXPECT_TRUE(LFileExists(address.sun_path)) << "somebody may be listening";
    close(listener);
}

} // namespace
