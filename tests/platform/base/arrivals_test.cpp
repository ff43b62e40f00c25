/*
 * Watches a folder and a missing one inside it, then saves and renames files to see which paths
 * arrive. Events come only while the loop runs, so the test turns it itself; dropping the token
 * ends the watch.
 */
#include "platform/base/arrivals.h"

#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <vector>

TEST(Arrivals, AreFilesThatGetANameInAFolder)
{
    const TemporaryFolder folder, other;
    std::vector<std::string> arrived;
    platform::Token watch = platform::watchArrivals(
        {folder.Path(), folder / "none"}, [&arrived](std::string path) { arrived.push_back(std::move(path)); });
    std::ofstream(folder / "saving") << "letter";
    std::filesystem::rename(folder / "saving", folder / "letter");
    // Leaving the watched folder is no arrival, so this rename adds nothing to the list; the way
    // back does.
    std::filesystem::rename(folder / "letter", other / "letter");
    std::filesystem::rename(other / "letter", folder / "moved");
    const std::vector<std::string> expected = {folder / "saving", folder / "letter", folder / "moved"};
    for (int i = 0; i < 100 && arrived.size() < expected.size(); i++)
        platform::runOnce(10);
    EXPECT_EQ(arrived, expected);
    watch = nullptr;
    std::filesystem::rename(folder / "moved", folder / "later");
    platform::runOnce(10);
    EXPECT_EQ(arrived, expected);
    EXPECT_EQ(platform::watchArrivals({folder / "none"}, {}), nullptr);
}
