#include "app/program.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/desktop_session.h"
#include "support/temporary_folder.h"

#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

// From a menu, on Wayland without an X server, nobody sees what the program prints.
TEST(Start, TheDesktopTellsWhatTheProgramNeeds)
{
    const DesktopSession desktop;
    std::future<Outcome> program =
        std::async(std::launch::async, [] { return Orvelle("", "WAYLAND_DISPLAY=wayland-0"); });
    EXPECT_TRUE(desktop::waitUntil([&] { return !desktop.Notified().empty(); }));
    EXPECT_THAT(desktop.Notified(), testing::ElementsAre(testing::HasSubstr("XWayland")));
    EXPECT_EQ(program.get().status, 1);
}

// Some file managers start it where the file lies: on a stick or disc that the person wants to take out.
TEST(Start, LeavesTheFolderButFindsItsFiles)
{
    const TemporaryFolder folder;
    const std::string left_for =
        OutputOf("cd " + folder.Path() +
                 " && echo 'Dear all,' >letter && { QT_QPA_PLATFORM=offscreen " ORVELLE_PROGRAM
                 " -type datadvd -file letter -drive new.iso -burn -hide >/dev/null 2>&1 & } && "
                 "timeout 60 sh -c 'until [ -e new.iso ]; do sleep 0.1; done'; readlink /proc/$!/cwd; kill $!");
    EXPECT_EQ(left_for.find(folder.Path()), left_for.npos) << left_for;
    EXPECT_THAT(OutputOf("7z l " + (folder / "new.iso")), testing::HasSubstr("letter"));
}
