/*
 * Installs the build into a temporary folder and asks gio which type a project has and which
 * program opens it.
 */
#include "support/command.h"
#include "support/temporary_folder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::HasSubstr;

// As the desktop's own programs see it.
TEST(Installation, ADoubleClickOnAProjectOpensOrvelle)
{
    const TemporaryFolder folder;
    const std::string project = folder / "a.ovp";
    OutputOf("cmake --install '" BUILD_FOLDER "' --prefix '" + folder.Path() + "' && echo '<x/>' > '" + project + "'");
    // Replacing XDG_DATA_DIRS shuts out the system-wide entries; PATH is extended because gio
    // skips a desktop entry whose program it can't find.
    const std::string gio = "XDG_DATA_DIRS='" + (folder / "share") + "' PATH='" + (folder / "bin") + "':$PATH gio ";
    EXPECT_THAT(OutputOf(gio + "info -a standard::content-type '" + project + "'"),
        HasSubstr("standard::content-type: application/x-orvelle-project\n"));
    EXPECT_THAT(OutputOf(gio + "mime application/x-orvelle-project"),
        HasSubstr("Recommended applications:\n\torvelle.desktop"));
}
