#include "windows/dragging/promised_files.h"

#include "platform/base/child_process.h"
#include "platform/base/system_facts.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

namespace {

// Rests in the middle of a file, and while its unpacker looks for the next one.
class ArchiveManager : public LNullTaskProgress {
public:
    explicit ArchiveManager(const TemporaryFolder& folder) : m_folder(folder) {}
    ~ArchiveManager() override { m_unpacker.kill(); }

    bool Wait(uint32_t) override
    {
        ++m_looks;
        if (m_looks == 1) {
            m_file.open(m_folder / "first");
            m_file << "one" << std::flush;
        } else if (m_looks == 10) {
            m_file << "more";
            m_file.close();
            EXPECT_TRUE(m_unpacker.start({"tail", "-f", m_folder / "first"}, {}, platform::Output::discard));
            while (!platform::isWorkedIn(m_folder.Path()))
                std::this_thread::yield();
        } else if (m_looks == 20) {
            std::ofstream(m_folder / "second") << "two";
        }
        return false;
    }

private:
    const TemporaryFolder& m_folder;
    std::ofstream m_file;
    platform::ChildProcess m_unpacker;
    int m_looks = 0;
};

TEST(PromisedFiles, AreWaitedForUntilAllAreWhole)
{
    const TemporaryFolder folder;
    ArchiveManager manager(folder);
    EXPECT_EQ(LWaitForPromisedFiles(manager, folder.Path()), LTaskResult::Done);
    EXPECT_EQ(std::filesystem::file_size(folder / "first"), 7u);
    EXPECT_TRUE(std::filesystem::exists(folder / "second"));
}

} // namespace
