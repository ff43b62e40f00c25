#include "foundation/settings/shared_settings.h"

#include "foundation/files/file.h"
#include "foundation/settings/settings.h"
#include "support/command.h"
#include "support/small_volume.h"

#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

std::string Content()
{
    std::string content;
    LReadFileBytes(LSharedSettings::GetFilePath(), content);
    return content;
}

// Each test begins without the file.
class SharedSettings : public testing::Test {
protected:
    void SetUp() override { std::filesystem::remove(LSharedSettings::GetFilePath()); }
};

} // namespace

TEST_F(SharedSettings, StandInTheOrderInWhichTheyWereMade)
{
    EXPECT_EQ(LSharedSettings::GetString("Distributor", "Name", "nobody"), "nobody");
    EXPECT_TRUE(LSharedSettings::SetString("Software", "Ref", "1"));
    EXPECT_TRUE(LSharedSettings::SetString("Distributor", "Name", "A & B <\"C\">"));
    EXPECT_TRUE(LSharedSettings::SetString("Software", "Other", ""));
    EXPECT_TRUE(LSharedSettings::SetString("Software", "Ref", "2"));
    EXPECT_EQ(LSharedSettings::GetString("Distributor", "Name"), "A & B <\"C\">");
    EXPECT_EQ(LSharedSettings::GetString("Distributor", "URL", "none"), "none");
    EXPECT_EQ(LSharedSettings::GetString("Software", "Other", "default"), "");
    EXPECT_TRUE(
        Content().starts_with("<Software>\n\t<Ref value=\"2\"/>\n\t<Other value=\"\"/>\n</Software>\n<Distributor>\n"))
        << Content();

    // The file has no root of its own.
    const std::string wrapped = "(echo '<r>'; cat '" + LSharedSettings::GetFilePath() + "'; echo '</r>') | ";
    EXPECT_EQ(OutputOf(wrapped + "xmllint --xpath 'string(//Name/@value)' -"), "A & B <\"C\">\n");
    EXPECT_EQ(LSettings::FindString("Software", "Ref"), std::nullopt);
}

TEST_F(SharedSettings, OfAFileWithErrorsAreReadButNotOverwritten)
{
    const std::string damaged = "<!--ours--><Software><Ref value=\"1\"/></Softw";
    ASSERT_TRUE(LReplaceFile(LSharedSettings::GetFilePath(), damaged));
    EXPECT_EQ(LSharedSettings::GetString("Software", "Ref"), "1");
    EXPECT_FALSE(LSharedSettings::SetString("Software", "Ref", "2"));
    EXPECT_EQ(Content(), damaged);
}

TEST_F(SharedSettings, LoseNothingWhenTwoProcessesWriteAtOnce)
{
    constexpr int kEach = 150;
    const auto write = [](const std::string& who) {
        bool all = true;
        for (int i = 0; i < kEach; ++i)
            all &= LSharedSettings::SetString(who, "key" + std::to_string(i), std::to_string(i));
        return all;
    };
    const pid_t other = fork();
    if (other == 0)
        _exit(write("Other") ? 0 : 1);
    EXPECT_TRUE(write("Mine"));
    int status;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    for (const char* who : {"Mine", "Other"}) {
        for (int i = 0; i < kEach; ++i)
            ASSERT_EQ(LSharedSettings::GetString(who, "key" + std::to_string(i)), std::to_string(i)) << who;
    }
}

TEST_F(SharedSettings, AreWholeWhenAWriterIsKilled)
{
    ASSERT_TRUE(LSharedSettings::SetString("Kept", "key", std::string(100'000, 'x')));
    for (int round = 0; round < 30; ++round) {
        const pid_t writer = fork();
        if (writer == 0) {
            for (int i = 0;; ++i)
                LSharedSettings::SetString("Changed", "key", std::to_string(i));
        }
        usleep(3000 + 100 * round);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        ASSERT_TRUE(LSharedSettings::SetString("Kept", "round", std::to_string(round)));
        ASSERT_EQ(LSharedSettings::GetString("Kept", "key").size(), 100'000u);
    }
}

TEST(FullVolume, KeepsTheSettingsThatWereThere)
{
    OnSmallVolume(1 << 20, [](const std::string& folder) {
        setenv("ORVELLE_HOME", folder.c_str(), 1);
        EXPECT_TRUE(LSharedSettings::SetString("Software", "Ref", "old"));
        LSettings::SetString("Software", "Ref", "old");
        LFile filling;
        const std::string rest(1 << 20, 'x');
        EXPECT_TRUE(filling.Open(folder + "/filling", O_WRONLY | O_CREAT));
        EXPECT_FALSE(filling.WriteString(rest));
        EXPECT_FALSE(filling.Close());

        EXPECT_FALSE(LSharedSettings::SetString("Software", "Ref", "new"));
        LSettings::SetString("Software", "Ref", "new");
        EXPECT_EQ(LSharedSettings::GetString("Software", "Ref"), "old");
        EXPECT_EQ(LSettings::GetString("Software", "Ref"), "new") << "counts for this run";
        EXPECT_EQ(OutputOf("grep -rh Ref= '" + folder + "'"), "Software/Ref=old\n");
    });
}
