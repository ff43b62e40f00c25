/*
 * Compares what the platform reports about the system, its processes, components and host names
 * with command line tools, a program started for the purpose and known addresses.
 */
#include "platform/base/child_process.h"
#include "platform/base/components.h"
#include "platform/base/name_lookup.h"
#include "platform/base/system_facts.h"

#include "support/temporary_folder.h"

#include <arpa/inet.h>
#include <filesystem>
#include <gmock/gmock.h>
#include <poll.h>

using namespace platform;

static std::string shell(const std::string& command)
{
    std::string output = run({"sh", "-c", command}, {}, Output::capture).output;
    // Keeps the first line; without a line break find returns npos, and substr takes the whole
    // output.
    return output.substr(0, output.find('\n'));
}

TEST(SystemFacts, AgreeWithTheSystemsOwnTools)
{
    const SystemVersion version = systemVersion();
    const std::string told = shell(". /etc/os-release; echo \"$VERSION_ID\"");
    EXPECT_EQ(version.major, std::atoi(told.c_str()));
    EXPECT_EQ(processorName(), shell("lscpu | sed -n 's/^Model name: *//p'"));
}

TEST(SystemFacts, KnowWhetherAProgramRuns)
{
    const TemporaryFolder folder;
    // Linux keeps 15 characters of a process name and puts them in brackets in its stat file. This
    // name is longer and has a bracket and spaces of its own. The other name tried below shares
    // the first 15, "a) program with", so those can't tell the two apart.
    const std::string name = "a) program with a long name";
    std::filesystem::copy_file(findProgram("sleep"), folder / name);
    EXPECT_FALSE(isProcessRunning(name));
    {
        ChildProcess program;
        ASSERT_TRUE(program.start({folder / name, "60"}));
        while (!isProcessRunning(name)) // it bears its name a moment after it has started
            std::this_thread::yield();
        EXPECT_FALSE(isProcessRunning("a) program with another name"));
        program.kill();
        pollfd ended{program.exitDescriptor(), POLLIN, 0};
        // Waits for the end without collecting the exit status, so the process may still be listed
        // as a zombie.
        poll(&ended, 1, -1);
        EXPECT_FALSE(isProcessRunning(name)) << "it has ended, though nobody has asked how";
    }
}

TEST(Components, AreNamedWithTheirPackage)
{
    const Component unzip = findComponent("unzip");
    EXPECT_EQ(unzip.path, findProgram("unzip"));
    EXPECT_EQ(unzip.package, "unzip");
    EXPECT_TRUE(std::filesystem::exists(findComponent("zlib").path));
    EXPECT_EQ(findComponent("").package, "");
    EXPECT_EQ(findComponent("unknown").path, "");
}

TEST(NameLookupThreads, Answers)
{
    struct Case {
        const char* name;
        std::vector<uint32_t> addresses;
    };
    for (const Case& c : std::vector<Case>{
             {"localhost", {htonl(INADDR_LOOPBACK)}},
             {"127.0.0.2", {htonl(INADDR_LOOPBACK + 1)}},
             {"", {}},
             {"not a name", {}},
         }) {
        SCOPED_TRACE(c.name);
        const NameLookup lookup(c.name);
        pollfd answer{lookup.descriptor(), POLLIN, 0};
        // The descriptor has to become readable after a failed lookup too; the list of addresses
        // is then empty.
        ASSERT_EQ(poll(&answer, 1, 60'000), 1);
        EXPECT_EQ(lookup.addresses(), c.addresses);
    }
}
