#include "discrec/filesystems/abstract_file_system.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

static LFileSystemNode* Add(LFileSystemNode* folder, std::string_view path, uint64_t size = 0, bool is_folder = false)
{
    return folder->AddChild(std::make_unique<LFileSystemNode>(path, is_folder, size, 1));
}

static std::vector<std::string> Names(const LFileSystemNode* folder)
{
    std::vector<std::string> names;
    for (const auto& child : folder->GetChildren())
        names.push_back(child->Name());
    return names;
}

TEST(FileSystemNode, ListsChildrenByBytes)
{
    LAbstractFileSystem tree;
    for (const char* name : {"b", "a", "\xC3\xA4", "B", "a.b", "/home/me/Zebra"})
        Add(tree.GetRoot(), name);
    EXPECT_THAT(Names(tree.GetRoot()), ElementsAre("B", "Zebra", "a", "a.b", "b", "\xC3\xA4"));
    EXPECT_EQ(tree.GetRoot()->FindChild("Zebra")->SourcePath(), "/home/me/Zebra");
    EXPECT_EQ(tree.GetRoot()->FindChild("zebra"), nullptr);
}

TEST(FileSystemNode, NumbersNamesThatTheFolderHas)
{
    LAbstractFileSystem tree;
    for (int i = 0; i < 3; ++i) {
        Add(tree.GetRoot(), "song.mp3");
        Add(tree.GetRoot(), "v1.2", 0, true);
    }
    EXPECT_THAT(
        Names(tree.GetRoot()), ElementsAre("song (2).mp3", "song (3).mp3", "song.mp3", "v1.2", "v1.2 (2)", "v1.2 (3)"));

    LFileSystemNode* renamed = tree.GetRoot()->FindChild("v1.2 (3)");
    renamed->Rename("song.mp3");
    EXPECT_EQ(renamed->Name(), "song.mp3 (2)");
    renamed->Rename("last");
    EXPECT_EQ(tree.GetRoot()->FindChild("last"), renamed);
}

TEST(FileSystemNode, AddsSizesUpToTheRoot)
{
    LAbstractFileSystem tree;
    LFileSystemNode* outer = Add(tree.GetRoot(), "outer", 0, true);
    LFileSystemNode* inner = Add(outer, "inner", 0, true);
    Add(inner, "a", 5'000'000'000);
    LFileSystemNode* file = Add(inner, "b", 7);
    EXPECT_EQ(tree.GetRoot()->TotalSize(), 5'000'000'007u);
    EXPECT_EQ(inner->Size(), 0u);

    inner->RemoveChild(file);
    EXPECT_EQ(tree.GetRoot()->TotalSize(), 5'000'000'000u);

    std::unique_ptr<LFileSystemNode> detached = outer->DetachChild(inner);
    EXPECT_EQ(tree.GetRoot()->TotalSize(), 0u);
    EXPECT_EQ(detached->Parent(), nullptr);
    EXPECT_EQ(outer->DetachChild(inner), nullptr) << "it is no child any more";
    tree.GetRoot()->AddChild(std::move(detached));
    EXPECT_EQ(tree.GetRoot()->TotalSize(), 5'000'000'000u);
    EXPECT_EQ(inner->Parent(), tree.GetRoot());
}

TEST(FileSystemNode, RefusesChildrenOfFiles)
{
    LAbstractFileSystem tree;
    LFileSystemNode* file = Add(tree.GetRoot(), "file", 3);
    EXPECT_EQ(Add(file, "child", 5), nullptr);
    EXPECT_EQ(tree.GetRoot()->TotalSize(), 3u);
}
