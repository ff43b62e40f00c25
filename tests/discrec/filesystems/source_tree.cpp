#include "discrec/filesystems/source_tree.h"

#include "discrec/filesystems/image_file.h"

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

void WriteImage(SourceTree& source, const DiscImageSettings& settings, const std::string& path, DiscImageNotes* notes)
{
    LNullTaskProgress progress;
    DiscImageNotes own_notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), settings, notes ? *notes : own_notes), LTaskResult::Done);
    WriteImageFile(progress, image, path, notes ? *notes : own_notes);
    EXPECT_EQ(std::filesystem::file_size(path), image.ByteCount());
    EXPECT_THAT(own_notes, testing::IsEmpty());
}
