/*
 * Records an install in the settings twice, first over nothing and then over the traces of an
 * older version, and checks which values are kept, moved or reset.
 */
#include "services/install_record.h"

#include "foundation/program_version.h"
#include "foundation/settings/settings.h"

#include <gtest/gtest.h>

TEST(InstallRecord, TellsWhenAndWhichVersion)
{
    const auto setting = [](const char* key) { return LSettings::GetString("Settings", key); };
    EXPECT_TRUE(IsFirstRunAfterInstall());
    RecordInstall();
    EXPECT_FALSE(IsFirstRunAfterInstall());
    EXPECT_EQ(setting("CurrentVersion"), kProgramVersion);
    EXPECT_EQ(setting("InstallDateFirst"), setting("InstallDate"));
    EXPECT_EQ(setting("PreviousVersion"), "");

    // An update from 11.9: the old version moves to PreviousVersion, the first date stays,
    // NewerVersion is cleared and the runs start at 0 again.
    LSettings::SetStrings("Settings", {{"CurrentVersion", "11.9"}, {"InstallDateFirst", "1000"},
                                          {"NewerVersion", "1202"}, {"RunsSinceLastInstall", "9"}});
    EXPECT_TRUE(IsFirstRunAfterInstall());
    RecordInstall();
    EXPECT_FALSE(IsFirstRunAfterInstall());
    EXPECT_EQ(setting("PreviousVersion"), "11.9");
    EXPECT_EQ(setting("InstallDateFirst"), "1000");
    EXPECT_EQ(setting("NewerVersion"), "");
    EXPECT_EQ(setting("RunsSinceLastInstall"), "0");

    // The versions still agree here, so only the date can change the answer.
    LSettings::SetString("Settings", "InstallDate", "1000");
    EXPECT_TRUE(IsFirstRunAfterInstall()) << "the program's file is newer: the same version was installed again";
}
