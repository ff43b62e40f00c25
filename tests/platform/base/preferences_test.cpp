/*
 * Stores preferences by domain and key, then reads them back through the functions or straight
 * from the domain's file. Some tests edit or block that file between calls, to see how its content
 * is merged with values that could not be written. Others let threads and processes write to one
 * domain at once, or kill a writer halfway. In these the value equals the key, so CountStored can
 * recognise a damaged entry.
 */
#include "platform/base/preferences.h"

#include "platform/base/folders.h"
#include "support/small_volume.h"

#include <csignal>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using platform::preference;
using platform::preferenceKeys;
using platform::removePreference;
using platform::setPreference;
using testing::ElementsAre;

namespace {

// Runs body in a process of its own.
template<class Body>
pid_t Start(Body body)
{
    const pid_t child = fork();
    if (child == 0) {
        body();
        // Leaves without the exit handlers and static destructors that the child has inherited
        // from the test program.
        _exit(0);
    }
    return child;
}

int CountStored(const std::string& domain, const std::string& start)
{
    int count = 0;
    for (const std::string& key : preferenceKeys(domain)) {
        EXPECT_EQ(preference(domain, key), key);
        count += key.starts_with(start);
    }
    return count;
}

} // namespace

TEST(Preferences, KeepAnyBytes)
{
    // The length is given because the text contains a zero byte. It also has a backslash followed
    // by n, which must not come back as a line break.
    const std::string any("=a\\n=\n\0\\", 8);
    const std::string texts[] = {"", "x", "Größe", any, "\n", "\\"};
    for (const std::string& key : texts) {
        for (const std::string& value : texts) {
            EXPECT_TRUE(setPreference("bytes", key, value));
            EXPECT_EQ(preference("bytes", key), value);
        }
    }
    EXPECT_EQ(preferenceKeys("bytes").size(), std::size(texts));
    EXPECT_TRUE(removePreference("bytes", any));
    EXPECT_EQ(preference("bytes", any), std::nullopt);
    // Each key was overwritten with every text in turn, so the last one remains.
    EXPECT_EQ(preference("bytes", "x"), "\\");
}

TEST(Preferences, TakeWhatTheUserHasWrittenIntoTheFile)
{
    EXPECT_TRUE(setPreference("edited", "a", "1"));
    // This replaces the whole file, so a is gone. A line without an equals sign is skipped, the
    // first equals sign ends the key, and the last line needs no line break.
    std::ofstream(platform::configFolder() + "/tavrinsoftware/edited") << "b=2\nnonsense\nc=3=4";
    EXPECT_THAT(preferenceKeys("edited"), ElementsAre("b", "c"));
    EXPECT_EQ(preference("edited", "c"), "3=4");
}

TEST(Preferences, AreNotOverwrittenWhenTheyCantBeRead)
{
    const std::string path = platform::configFolder() + "/tavrinsoftware/broken";
    EXPECT_TRUE(setPreference("other", "a", "1"));
    // A directory in the file's place makes reading and writing fail. The call returns false, yet
    // the value counts within this process.
    std::filesystem::create_directory(path);
    EXPECT_FALSE(setPreference("broken", "a", "1"));
    EXPECT_EQ(preference("broken", "a"), "1") << "as on a full disk";
    EXPECT_THAT(preferenceKeys("broken"), ElementsAre("a"));

    std::filesystem::remove(path);
    std::ofstream(path) << "b=2\n";
    // This successful write also brings in a, left over from the failed one, and keeps b, which
    // was written into the file meanwhile.
    EXPECT_TRUE(setPreference("broken", "c", "3"));
    std::stringstream content;
    content << std::ifstream(path).rdbuf();
    EXPECT_EQ(content.str(), "a=1\nb=2\nc=3\n");
}

// A person whose disk is full has to be able to choose another one for temporary files.
TEST(Preferences, CountForThisRunWhenTheDiskIsFull)
{
    OnSmallVolume(1 << 20, [](const std::string& folder) {
        setenv("ORVELLE_HOME", folder.c_str(), 1);
        EXPECT_TRUE(setPreference("full", "old", "1"));
        // Two MiB don't fit on a volume of one, so this fills it up.
        std::ofstream(folder + "/large") << std::string(2 << 20, 'x');
        EXPECT_FALSE(setPreference("full", "TempFolder", "/media/disk"));
        EXPECT_FALSE(removePreference("full", "old"));
        EXPECT_FALSE(setPreference("new", "a", "1"));
        EXPECT_EQ(preference("full", "TempFolder"), "/media/disk");
        EXPECT_EQ(preference("full", "old"), std::nullopt);
        EXPECT_EQ(preference("new", "a"), "1");

        std::filesystem::remove(folder + "/large");
        EXPECT_TRUE(setPreference("full", "TempFolder", "/media/disk"));
        std::stringstream content;
        content << std::ifstream(platform::configFolder() + "/tavrinsoftware/full").rdbuf();
        // The removal of old, which could not be stored before, has reached the file together with
        // the new value.
        EXPECT_EQ(content.str(), "TempFolder=/media/disk\n");
    });
}

TEST(PreferencesThreads, LoseNothingWhenManyWriteAtOnce)
{
    constexpr int kEach = 50;
    const auto write = [](const std::string& who) {
        for (int i = 0; i < kEach; ++i)
            ASSERT_TRUE(setPreference("shared", who + std::to_string(i), who + std::to_string(i)));
    };
    // The processes are forked before the threads start, since a child gets a copy of the calling
    // thread alone and could inherit a lock that nobody releases.
    const pid_t processes[] = {Start([&] { write("one "); }), Start([&] { write("two "); })};
    std::thread threads[] = {std::thread(write, "three "), std::thread(write, "four ")};
    for (std::thread& thread : threads)
        thread.join();
    for (pid_t process : processes) {
        int status;
        waitpid(process, &status, 0);
        EXPECT_EQ(status, 0);
    }
    for (const char* who : {"one ", "two ", "three ", "four "})
        EXPECT_EQ(CountStored("shared", who), kEach) << who;
}

TEST(Preferences, SurviveTheDeathOfAWriter)
{
    for (int round = 0; round < 20; ++round) {
        int pipes[2];
        ASSERT_EQ(pipe(pipes), 0);
        const pid_t writer = Start([&] {
            for (int i = 0;; ++i) {
                const std::string key = std::to_string(round) + "/" + std::to_string(i);
                // The byte is sent after the preference is stored, so the parent never counts a
                // key that might be missing.
                if (setPreference("killed", key, key))
                    (void)!write(pipes[1], "x", 1);
            }
        });
        char told[1000];
        ssize_t stored = 0;
        while (stored < 5)
            stored += read(pipes[0], told, 5 - stored);
        // The pause grows from 0 to 1900 microseconds over the rounds, so that the kill hits the
        // writer at different points.
        usleep(100 * round);
        kill(writer, SIGKILL);
        waitpid(writer, nullptr, 0);
        // At least the five reported keys must be there; the writer may have stored more before it
        // died.
        EXPECT_GE(CountStored("killed", std::to_string(round) + "/"), stored);
        close(pipes[0]);
        close(pipes[1]);
    }
    // A dead writer must not leave anything behind that keeps the next one from storing.
    EXPECT_TRUE(setPreference("killed", "after", "after"));
}
