#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/dragging/drag_drop_handler.h"
#include "windows/test_window.h"
#include "x_server.h"

#include <fstream>
#include <gmock/gmock.h>

namespace {

TEST(Dragging, FilesComeFromAFileManager)
{
    class Files : public LDragDropHandler {
    public:
        std::vector<std::string> paths;
        void OnDrop(const std::vector<std::string>& dropped) override { paths = dropped; }
    };
    TestWindow window;
    window.CreateDialogWindow(200, 200, nullptr);
    window.SetWindowRect(10, 10, 200, 200, true);
    window.ShowModeless(nullptr, LWindow::ShowAt::Unchanged, true);
    Files files;
    files.Attach(&window);

    const TemporaryFolder settings, folder;
    std::ofstream(folder / "100% caf\xC3\xA9.wav") << "one";
    std::ofstream(folder / "two.wav") << "two";
    ask("XDG_CONFIG_HOME=" + settings.Path() + " pcmanfm --no-desktop " + folder.Path() + " >/dev/null 2>&1 &");
    const std::string name = folder.Path().substr(folder.Path().rfind('/') + 1);
    ASSERT_TRUE(comesToSay("wmctrl -l", name));
    ask("wmctrl -r " + name + " -e 0,400,100,640,480");
    ask("wmctrl -a " + name);

    const std::string to_first_icon = "xdotool search --name " + name + " mousemove --window %1 205 95 ";
    // The icons appear some time after the window; a drag that began too early takes nothing along.
    for (int attempt = 0; attempt < 5 && files.paths.empty(); ++attempt) {
        ask(to_first_icon + "click 1 key ctrl+a sleep 0.2 mousedown 1");
        for (const char* place : {"600 400", "300 300", "120 120", "110 120", "110 110"})
            ask(std::string("xdotool mousemove ") + place + " sleep 0.05");
        ask("xdotool mouseup 1 sleep 0.1");
        desktop::waitUntil([&] { return !files.paths.empty(); });
    }
    EXPECT_THAT(files.paths, testing::UnorderedElementsAre(folder / "100% caf\xC3\xA9.wav", folder / "two.wav"));
    ask("wmctrl -c " + name);
}

} // namespace
