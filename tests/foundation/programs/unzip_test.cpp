#include "foundation/programs/unzip.h"

#include "platform/base/child_process.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Works in a folder of its own, so that archives also have relative names.
class Unzip : public testing::Test {
protected:
    Unzip()
    {
        std::filesystem::create_directory(m_folder / "out");
        std::filesystem::current_path(m_folder.Path());
    }
    ~Unzip() override { std::filesystem::current_path(m_folder_before); }

    static void MakeArchive(const std::string& path, const std::vector<std::string>& names)
    {
        platform::Arguments arguments{"python3", "-c",
            "import sys, zipfile\n"
            "with zipfile.ZipFile(sys.argv[1], 'w') as archive:\n"
            "    for name in sys.argv[2:]: archive.writestr(name, name)\n",
            path};
        arguments.insert(arguments.end(), names.begin(), names.end());
        ASSERT_TRUE(platform::run(arguments).succeeded());
    }

    // What has been unpacked since the last call.
    static std::set<std::string> Unpacked()
    {
        std::set<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator("out"))
            names.insert(entry.path().filename());
        for (const std::string& name : names)
            std::filesystem::remove("out/" + name);
        return names;
    }

private:
    std::filesystem::path m_folder_before = std::filesystem::current_path();
    TemporaryFolder m_folder;
};

} // namespace

TEST_F(Unzip, TheArchiveIsTheOneWithThisName)
{
    MakeArchive("plain.zip", {"right"});
    std::ofstream("aXb1.zip") << "fits the names below as a pattern";
    for (const char* archive : {"a*b[1].zip", "a?b1.zip", "back\\slash*.zip", "-d.zip", "$(touch x)\"`y`'.zip"}) {
        SCOPED_TRACE(archive);
        std::filesystem::copy_file("plain.zip", archive);
        EXPECT_TRUE(LUnzipFile(archive, "out"));
        EXPECT_THAT(Unpacked(), ElementsAre("right"));
    }
}

TEST_F(Unzip, TheEntryIsTheOneWithThisName)
{
    const std::vector<std::string> names{"a*", "a?", "ab", "-data", "[b]"};
    MakeArchive("archive.zip", names);
    for (const std::string& name : names) {
        SCOPED_TRACE(name);
        EXPECT_TRUE(LUnzipFileEntry("archive.zip", name, "out"));
        EXPECT_THAT(Unpacked(), ElementsAre(name));
    }
    EXPECT_FALSE(LUnzipFileEntry("archive.zip", "missing", "out"));
    EXPECT_TRUE(LUnzipFileEntry("archive.zip", "", "out"));
    EXPECT_EQ(Unpacked().size(), names.size());
}

TEST_F(Unzip, NothingLeavesTheFolder)
{
    MakeArchive("archive.zip", {"../outside", "inside"});
    LUnzipFile("archive.zip", "out");
    EXPECT_FALSE(std::filesystem::exists("outside"));
    EXPECT_THAT(Unpacked(), ElementsAre("inside", "outside"));
}

TEST_F(Unzip, AnEncryptedArchiveFailsWithoutAQuestion)
{
    std::ofstream("secret") << "text";
    ASSERT_TRUE(
        platform::run({"7z", "a", "-tzip", "-ppassword", "encrypted.zip", "secret"}, {}, platform::Output::discard)
            .succeeded());
    EXPECT_FALSE(LUnzipFile("encrypted.zip", "out"));
}

TEST_F(Unzip, TellsTheTaskWhatFails)
{
    MakeArchive("good.zip", {"file"});
    RecordingProgress good;
    EXPECT_EQ(LExtractZipWithProgress(good, "good.zip", "out"), LTaskResult::Done);
    EXPECT_THAT(good.Texts(), ElementsAre("0 good.zip"));
    EXPECT_THAT(good.Errors(), IsEmpty());

    std::filesystem::resize_file("good.zip", 50);
    RecordingProgress bad;
    EXPECT_EQ(LExtractZipWithProgress(bad, "good.zip", "out"), LTaskResult::Failed);
    EXPECT_THAT(bad.Errors(), ElementsAre("File could not be extracted from Zip file: \"good.zip\""));
}
