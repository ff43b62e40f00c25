#include "discrec/filesystems/image_file.h"

#include "discrec/filesystems/source_tree.h"
#include "support/small_volume.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

static std::string ReadFile(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

static size_t CountFiles(const std::string& folder)
{
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

namespace {

// Cancels after a while.
class ImpatientProgress : public LNullTaskProgress {
public:
    bool IsCancelled() override { return true; }
    LWaitResult WaitForSignal(const LSignalObject&, uint32_t) override { return LWaitResult::Cancelled; }
};

} // namespace

class ImageFile : public testing::Test {
protected:
    void SetUp() override
    {
        m_source.WriteFile("one", std::string(3'000'000, '1'));
        m_source.WriteFile("two", "2");
        LNullTaskProgress progress;
        ASSERT_EQ(m_image.Plan(progress, m_source.Compilation(), {.time = 1}, m_notes), LTaskResult::Done);
    }

    SourceTree m_source;
    DiscImage m_image;
    DiscImageNotes m_notes;
    TemporaryFolder m_folder;
    LNullTaskProgress m_progress;
};

TEST_F(ImageFile, ReplacesAFileWhenItIsComplete)
{
    const std::string path = m_folder / "disc.iso";
    std::ofstream(path) << "old";
    std::filesystem::create_symlink(path, m_folder / "link.iso");

    ImpatientProgress impatient;
    EXPECT_EQ(WriteImageFile(impatient, m_image, path, m_notes), LTaskResult::Cancelled);
    EXPECT_EQ(ReadFile(path), "old");

    EXPECT_EQ(WriteImageFile(m_progress, m_image, m_folder / "link.iso", m_notes), LTaskResult::Done);
    EXPECT_THAT(m_notes, testing::IsEmpty());
    WriteSparse(m_image, m_folder / "expected", m_notes);
    EXPECT_TRUE(ReadFile(path) == ReadFile(m_folder / "expected"));
    EXPECT_TRUE(std::filesystem::is_symlink(m_folder / "link.iso"));
    EXPECT_EQ(CountFiles(m_folder.Path()), 3u);
}

TEST_F(ImageFile, IsNeverOneOfItsSources)
{
    std::filesystem::create_hard_link(m_source / "one", m_folder / "other name");
    std::filesystem::create_symlink(m_source / "two", m_folder / "link");
    for (const std::string& path : {m_source / "one", m_folder / "other name", m_folder / "link"}) {
        m_notes.clear();
        EXPECT_EQ(WriteImageFile(m_progress, m_image, path, m_notes), LTaskResult::Failed);
        EXPECT_THAT(m_notes, ElementsAre(HasSubstr("one of the files to put on the disc")));
    }
    EXPECT_EQ(ReadFile(m_source / "two"), "2");
    EXPECT_EQ(WriteImageFile(m_progress, m_image, m_folder.Path(), m_notes), LTaskResult::Failed) << "a folder";
}

TEST_F(ImageFile, LeavesNothingOnAFullDisk)
{
    OnSmallVolume(1'000'000, [&](const std::string& folder) {
        std::ofstream(folder + "/disc.iso") << "old";
        EXPECT_EQ(WriteImageFile(m_progress, m_image, folder + "/disc.iso", m_notes), LTaskResult::Failed);
        EXPECT_THAT(m_notes, ElementsAre(HasSubstr("disc.iso\" cannot be written: No space left")));
        EXPECT_EQ(ReadFile(folder + "/disc.iso"), "old");
        EXPECT_EQ(CountFiles(folder), 1u);
    });
}

TEST_F(ImageFile, IsNoPlainSuccessWhenAFileIsMissingInIt)
{
    std::filesystem::remove(m_source / "two");
    EXPECT_EQ(WriteImageFile(m_progress, m_image, m_folder / "disc.iso", m_notes), LTaskResult::Failed);
    EXPECT_THAT(m_notes, ElementsAre(HasSubstr("two\" could not be read: No such file")));
    EXPECT_EQ(std::filesystem::file_size(m_folder / "disc.iso"), m_image.ByteCount()) << "the others are there";
}
