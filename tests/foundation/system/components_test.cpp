#include "foundation/system/components.h"

#include "support/fake_program.h"

#include <cstdlib>
#include <gtest/gtest.h>

TEST(Components, AMissingOneIsToldByItsPackageUntilItIsInstalled)
{
    struct : LNullTaskProgress {
        void ShowError(std::string_view text) override { errors += text; }
        std::string errors;
    } task;
    const std::string path_before = getenv("PATH");
    setenv("PATH", "/nowhere", 1);
    std::string path = "old";
    EXPECT_FALSE(LEnsureComponent(task, "oggdec", path));
    EXPECT_EQ(path, "");
    EXPECT_EQ(task.errors,
        "This needs the package \"vorbis-tools\", which is not installed. Please install it and try again.");

    task.errors.clear();
    {
        const FakeProgram installed("oggdec");
        EXPECT_TRUE(LEnsureComponent(task, "oggdec", path));
    }
    EXPECT_TRUE(path.ends_with("/oggdec")) << path;
    EXPECT_EQ(task.errors, "");

    EXPECT_FALSE(LEnsureComponent(task, "unheard of", path));
    EXPECT_EQ(task.errors, "This needs the component \"unheard of\", which is not available.");
    setenv("PATH", path_before.c_str(), 1);
}
