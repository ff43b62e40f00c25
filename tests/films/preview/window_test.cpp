/*
 * Drives the film preview as a person would. The tests of playing make a short film and hand it to
 * Watch with a callback, which presses keys, clicks and reads the time while ShowVideoPreview is
 * still running. Watch registers its callback with WhenModal before that call, because control
 * comes back only once the window is closed. The fixture gives each test its own temporary folder
 * and parent window. The last test opens no preview and checks only the arithmetic that fits a
 * picture into a view.
 */
#include "films/preview/video_preview.h"

#include "films/preview/video_preview_picture.h"
#include "foundation/settings/settings.h"
#include "support/desktop.h"
#include "support/film.h"
#include "support/login_manager.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"
#include "windows/test_window.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

enum : int32_t { kPicture = 3000, kTimeline = 3001, kPlay = 3004, kTime = 3007, kNoSeekText = 3012 };

class PreviewWindow : public Test {
protected:
    PreviewWindow()
    {
        // Set anew for each test, as gtest builds the fixture again each time; the test without a
        // sound device takes it away.
        setenv("ORVELLE_SOUND", (folder / "heard.wav").c_str(), 1);
        parent.Open();
    }

    // Opens the film and does something in its window, which is closed then.
    void Watch(const std::string& path, const std::function<void(platform::Window&, LWindow&)>& act)
    {
        bool was_there = false;
        // Hands itself to WhenModal again, so it needs a name and is captured by reference; it and
        // was_there live until Watch returns.
        const std::function<void(platform::Window&)> watch = [&](platform::Window& native) {
            if (native.title() != path)
                return WhenModal(watch); // it is being opened
            was_there = true;
            act(native, *LGetOwnerWindow(native.contentView()));
            desktop::requestClose(native);
        };
        WhenModal(watch);
        ShowVideoPreview(parent.ContentView(), path, 0);
        EXPECT_TRUE(was_there);
    }

    // The text keeps its width while the hours have one digit, so times can be compared as
    // strings: "0:00:00.3" is greater than "0:00:00.2".
    static std::string Time(LWindow& window) { return desktop::spokenItems(*window.GetItem(kTime)).at(0); }

    const TemporaryFolder folder;
    TestWindow parent;
};

TEST_F(PreviewWindow, PlaysAndGoesWhereItIsTold)
{
    const std::string film = MakeFilm(folder / "film.mkv", 10);
    Watch(film, [](platform::Window& native, LWindow& window) {
        EXPECT_EQ(desktop::spokenName(*window.GetItem(kPicture)), "Picture of the film") << "it has the keyboard";
        EXPECT_TRUE(desktop::waitUntil([&] { return Time(window) > "0:00:00.2"; })) << "it plays at once";
        // Pauses the film, so that from here on the time changes only through the clicks and keys
        // below.
        desktop::pressKey(native, platform::kKeySpace);
        // Part 0 is the first column and part 1 the last, hence width - 1. In a film of 10 seconds
        // 0.502 means 5.02 seconds, shown as 0:00:05.0.
        const auto click_at = [&](double part) {
            const platform::Rect timeline = window.GetItem(kTimeline)->frame();
            desktop::click(native, {timeline.x + part * (timeline.width - 1), timeline.y + 3});
        };
        click_at(0.502);
        EXPECT_EQ(Time(window), "0:00:05.0") << "before its picture is there";
        // A press makes two steps, so 5.0 to 5.8 is 0.4 seconds a step, and Left takes both back.
        const std::pair<uint32_t, const char*> kKeys[] = {
            {platform::kKeyRight, "0:00:05.8"}, // once when it goes down, once when it is let go
            {platform::kKeyLeft, "0:00:05.0"},
        };
        for (const auto& [key, time] : kKeys) {
            desktop::pressKey(native, uint16_t(key));
            EXPECT_EQ(Time(window), time);
        }
        desktop::pressKey(native, platform::kKeyRight, platform::kCtrl);
        EXPECT_EQ(Time(window), "0:00:10.0");
        desktop::click(*window.GetItem(kPlay));
        // The upper bound is needed because the time stood at 0:00:10.0, which is already greater
        // than the lower one.
        EXPECT_TRUE(desktop::waitUntil([&] { return Time(window) > "0:00:00.1" && Time(window) < "0:00:02"; }))
            << "after the end it begins again";
    });
}

TEST_F(PreviewWindow, StopsSteppingWhenAnotherWindowGetsTheHeldKey)
{
    Watch(MakeFilm(folder / "film.mkv", 60), [](platform::Window& native, LWindow& window) {
        desktop::pressKey(native, platform::kKeySpace);
        desktop::holdKey(native, platform::kKeyRight);
        // Read after the key went down, so a later change comes from the key being held and not
        // from the first press.
        const std::string start = Time(window);
        EXPECT_TRUE(desktop::waitUntil([&] { return Time(window) != start; }));
        window.OnDeactivate();
        const std::string left_at = Time(window);
        for (int i = 0; i < 10; i++)
            platform::runOnce(100);
        EXPECT_EQ(Time(window), left_at);
    });
}

TEST_F(PreviewWindow, KeepsTheComputerAwakeWhileItPlays)
{
    const LoginManager manager;
    const auto keeps_awake = [&](bool expected) {
        // True waits until the list has an entry, false until it is empty.
        return desktop::waitUntil([&] { return manager.Inhibited().empty() != expected; });
    };
    Watch(MakeFilm(folder / "film.mkv", 60), [&](platform::Window& native, LWindow&) {
        EXPECT_TRUE(keeps_awake(true));
        desktop::pressKey(native, platform::kKeySpace);
        EXPECT_TRUE(keeps_awake(false));
        desktop::pressKey(native, platform::kKeySpace);
        EXPECT_TRUE(keeps_awake(true));
    });
    EXPECT_TRUE(keeps_awake(false)) << "the window is closed";
}

TEST_F(PreviewWindow, PlaysInSilenceWithoutASoundDevice)
{
    unsetenv("ORVELLE_SOUND");
    setenv("PULSE_SERVER", "unix:/nowhere", 1);
    const std::string film = MakeFilm(folder / "film.mkv", 10, "-f lavfi -i sine=duration=10");
    Watch(film, [](platform::Window&, LWindow& window) {
        bool was_told = false;
        WhenModal([&](platform::Window& box) {
            was_told = true;
            Press(box, "OK");
        });
        // Both are needed: the box has to be answered, and the film has to go on playing without
        // its sound.
        EXPECT_TRUE(desktop::waitUntil([&] { return was_told && Time(window) > "0:00:00.5"; })) << Time(window);
    });
}

TEST_F(PreviewWindow, TellsWhatCantBeShown)
{
    const std::string text = folder / "no film.mkv";
    OutputOf("echo nothing > '" + text + "'");
    std::string message;
    const std::function<void(platform::Window&)> read = [&](platform::Window& box) {
        if (!FindButton(box.contentView(), "OK"))
            return WhenModal(read); // it is being opened
        for (const auto& view : box.contentView()->subviews())
            message += desktop::spokenName(*view) + "\n";
        Press(box, "OK");
    };
    WhenModal(read);
    ShowVideoPreview(parent.ContentView(), text, 0);
    EXPECT_THAT(message, AllOf(HasSubstr("Could not open the video file."), HasSubstr("no film.mkv")));
}

TEST_F(PreviewWindow, ShowsPicturesInTheirShape)
{
    struct Case {
        LImageSize picture;
        LRational pixel_aspect;
        LImageSize view;
        LRectangle place;
    };
    // A place is left, top, right, bottom. 1920x1080 scaled to a width of 800 is 450 high, so (600
    // - 450) / 2 = 75 stays free above. 720 pixels of 64:45 are 1024 wide on the screen, and
    // 1024x576 scaled to 640 is 360 high, which leaves 60.
    for (const Case& c : {
             Case{{1920, 1080}, {1, 1}, {800, 600}, {0, 75, 800, 525}},
             Case{{640, 480}, {1, 1}, {1000, 480}, {180, 0, 820, 480}},
             Case{{720, 576}, {64, 45}, {640, 480}, {0, 60, 640, 420}},
         }) {
        LImageFormat format(LPixelFormat::YUV420, c.picture.width, c.picture.height);
        format.SetPixelAspect(c.pixel_aspect);
        EXPECT_EQ(LCentreInView(LSizeOnScreen(format, c.view), c.view), c.place);
    }
}

} // namespace
