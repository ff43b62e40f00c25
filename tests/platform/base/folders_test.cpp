/*
 * Puts chosen values into environment variables, asks for the platform's folders and compares the
 * paths. A Variable holds a setting for its scope and then puts the former one back, so it must
 * exist before the call that depends on it. ORVELLE_HOME outranks HOME and the XDG variables,
 * which is why the tests of those take it away first.
 */
#include "platform/base/folders.h"

#include "platform/base/files.h"
#include "support/other_user.h"
#include "support/temporary_folder.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <optional>
#include <sys/stat.h>

using platform::UserFolder;

namespace {

// Sets an environment variable, or takes it away, until the end of the test.
class Variable {
public:
    Variable(const char* name, const char* value) : m_name(name)
    {
        // The old text is copied before the change, because setenv and unsetenv may invalidate
        // what getenv returned.
        if (const char* old = getenv(name))
            m_old = old;
        value ? setenv(name, value, 1) : unsetenv(name);
    }
    ~Variable() { m_old ? setenv(m_name, m_old->c_str(), 1) : unsetenv(m_name); }

private:
    // Kept as a pointer, so the name has to outlive the object; the tests pass literals.
    const char* m_name;
    // Without a value the variable was not set, and the destructor unsets it; one that was set but
    // empty comes back empty.
    std::optional<std::string> m_old;
};

} // namespace

TEST(Folders, FollowTheDesktopsRules)
{
    const Variable no_trial("ORVELLE_HOME", nullptr);
    const Variable home("HOME", "/home/ann");
    const Variable config("XDG_CONFIG_HOME", "/etc/ann");
    const Variable data("XDG_DATA_HOME", nullptr);
    // A relative path doesn't count, so the cache falls back to .cache under HOME.
    const Variable cache("XDG_CACHE_HOME", "not/absolute");
    EXPECT_EQ(platform::homeFolder(), "/home/ann");
    EXPECT_EQ(platform::configFolder(), "/etc/ann");
    EXPECT_EQ(platform::dataFolder(), "/home/ann/.local/share");
    EXPECT_EQ(platform::cacheFolder(), "/home/ann/.cache/orvelle");
}

TEST(Folders, StayInsideTheFolderOfATrial)
{
    const TemporaryFolder trial;
    const Variable home("ORVELLE_HOME", trial.Path().c_str());
    const Variable config("XDG_CONFIG_HOME", "/etc/ann");
    const Variable runtime("XDG_RUNTIME_DIR", "/run/user/1");
    const Variable temporary("TMPDIR", "/var/tmp");
    for (const std::string& folder : {platform::homeFolder(), platform::configFolder(), platform::dataFolder(),
             platform::cacheFolder(), platform::runtimeFolder(), platform::temporaryFolder()})
        EXPECT_TRUE(folder.starts_with(trial.Path())) << folder;
    struct stat facts;
    ASSERT_EQ(stat(platform::runtimeFolder().c_str(), &facts), 0);
    EXPECT_EQ(facts.st_mode & 0777, 0700u);
}

TEST(Folders, OfAnotherUserAreLeftToThem)
{
    const TemporaryFolder of_before, home_of_now;
    const Variable no_trial("ORVELLE_HOME", nullptr);
    const Variable home("HOME", home_of_now.Path().c_str());
    const Variable runtime("XDG_RUNTIME_DIR", of_before.Path().c_str());
    EXPECT_EQ(platform::runtimeFolder(), of_before / "orvelle");
    std::string folder;
    // XDG_RUNTIME_DIR names a folder of the first user, so the other one gets a folder under HOME.
    // When RunAsOtherUser returns false, nothing is compared.
    if (RunAsOtherUser([&folder] { folder = platform::runtimeFolder(); }))
        EXPECT_EQ(folder, home_of_now / ".cache/runtime/orvelle");

    chmod(of_before.Path().c_str(), 01777); // where others could have made ours
    // Once everybody may write to the folder, even its owner is sent to the one under HOME.
    EXPECT_EQ(platform::runtimeFolder(), home_of_now / ".cache/runtime/orvelle");
}

TEST(Folders, AreTheOnesThatTheUserHasChosen)
{
    const TemporaryFolder trial;
    const Variable home("ORVELLE_HOME", trial.Path().c_str());
    EXPECT_EQ(platform::userFolder(UserFolder::music), "");
    platform::createFolders(platform::configFolder());
    // $HOME in this file means the trial folder. Escaped quotes lose their backslashes, and a
    // relative path counts as no choice, giving an empty text.
    ASSERT_TRUE(platform::replaceAtomically(platform::configFolder() + "/user-dirs.dirs",
        "# This file is written by xdg-user-dirs-update\n"
        "XDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\n"
        "XDG_MUSIC_DIR=\"/media/\\\"big\\\" disk/Musik\"\n"
        "XDG_PICTURES_DIR=\"$HOME/\"\n"
        "XDG_VIDEOS_DIR=\"relative\"\n"));
    EXPECT_EQ(platform::userFolder(UserFolder::desktop), trial / "Schreibtisch");
    EXPECT_EQ(platform::userFolder(UserFolder::music), "/media/\"big\" disk/Musik");
    EXPECT_EQ(platform::userFolder(UserFolder::pictures), trial / "");
    EXPECT_EQ(platform::userFolder(UserFolder::videos), "");
}
