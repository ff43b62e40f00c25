#include "discrec/filesystems/source_tree.h"

#include "discrec/filesystems/image_output.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/stat.h>

void SourceTree::WriteFile(const std::string& name, std::string_view content)
{
    std::filesystem::create_directories(std::filesystem::path(m_folder / name).parent_path());
    std::ofstream(m_folder / name, std::ios::binary) << content;
}

void SourceTree::WriteSparseFile(const std::string& name, uint64_t size)
{
    WriteFile(name, "");
    std::filesystem::resize_file(m_folder / name, size);
}

void SourceTree::MakeFolder(const std::string& name)
{
    std::filesystem::create_directories(m_folder / name);
}

static void AddContent(LFileSystemNode* folder, const std::string& path)
{
    for (const auto& entry : std::filesystem::directory_iterator(path)) {
        struct stat status = {};
        stat(entry.path().c_str(), &status);
        const bool is_folder = S_ISDIR(status.st_mode);
        LFileSystemNode* added = folder->AddChild(std::make_unique<LFileSystemNode>(
            entry.path().string(), is_folder, uint64_t(status.st_size), status.st_mtime));
        added->SetListed({.changed = status.st_mtime, .folder = LFindFolderMark(path)});
        if (is_folder)
            AddContent(added, entry.path());
    }
}

const LAbstractFileSystem& SourceTree::Compilation()
{
    m_compilation.Clear();
    AddContent(m_compilation.GetRoot(), m_folder.Path());
    return m_compilation;
}

namespace {

// Leaves out what is zero, so that images of many gigabytes take neither time nor room.
class SparseFile : public ImageOutput {
public:
    explicit SparseFile(const std::string& path) : m_file(fopen(path.c_str(), "wb")) {}
    ~SparseFile() override { fclose(m_file); }

    std::span<char> Room() override { return m_block; }
    void Advance(size_t byte_count) override
    {
        const bool is_zero = m_block[0] == 0 && memcmp(&m_block[0], &m_block[1], byte_count - 1) == 0;
        if (!is_zero) {
            fseeko(m_file, off_t(m_position), SEEK_SET);
            fwrite(m_block.data(), 1, byte_count, m_file);
        }
        m_position += byte_count;
    }

private:
    FILE* m_file;
    std::vector<char> m_block = std::vector<char>(1 << 20);
};

} // namespace

DamagedFiles WriteSparse(DiscImage& image, const std::string& path)
{
    DamagedFiles damaged;
    {
        SparseFile file(path);
        image.Write(file, damaged);
        EXPECT_EQ(file.Position(), image.ByteCount()) << "the size was not known beforehand";
    }
    std::filesystem::resize_file(path, image.ByteCount());
    return damaged;
}

void WriteImage(const LAbstractFileSystem& compilation, const DiscImageSettings& settings, const std::string& path)
{
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, compilation, settings, notes), LTaskResult::Done);
    const DamagedFiles damaged = WriteSparse(image, path);
    EXPECT_THAT(damaged.unreadable, testing::IsEmpty());
    EXPECT_THAT(damaged.changed, testing::IsEmpty());
}
