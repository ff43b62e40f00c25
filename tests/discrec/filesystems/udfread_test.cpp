#include "discrec/filesystems/source_tree.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <memory>
#include <udfread/udfread.h>

// The library through which free Blu-ray players read their discs.
TEST(DiscImage, IsReadByTheLibraryOfBluRayPlayers)
{
    SourceTree source;
    source.WriteFile("BDMV/index.bdmv", "INDX0200");
    source.WriteFile("BDMV/BACKUP/index.bdmv", "INDX0200");
    source.WriteFile("BDMV/STREAM/00000.m2ts", std::string(1'000'000, 'G'));
    source.WriteFile("BDMV/STREAM/00001.m2ts", std::string(70'000, 'H'));
    source.MakeFolder("BDMV/AUXDATA");
    TemporaryFolder folder;
    WriteImage(source.Compilation(), {.disc_type = kVideoBluRay}, folder / "image.iso");

    const std::unique_ptr<udfread, void (*)(udfread*)> disc(udfread_init(), udfread_close);
    ASSERT_EQ(udfread_open(disc.get(), (folder / "image.iso").c_str()), 0);
    EXPECT_STREQ(udfread_get_volume_id(disc.get()), "My Disc");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(source.Path())) {
        const std::string path = entry.path().string().substr(source.Path().size());
        SCOPED_TRACE(path);
        if (entry.is_directory()) {
            const std::unique_ptr<UDFDIR, void (*)(UDFDIR*)> found(
                udfread_opendir(disc.get(), path.c_str()), udfread_closedir);
            EXPECT_TRUE(found);
            continue;
        }
        const std::unique_ptr<UDFFILE, void (*)(UDFFILE*)> file(
            udfread_file_open(disc.get(), path.c_str()), udfread_file_close);
        ASSERT_TRUE(file);
        std::string content(size_t(udfread_file_size(file.get())), '\0');
        EXPECT_EQ(udfread_file_read(file.get(), content.data(), content.size()), ssize_t(content.size()));
        std::ifstream original(entry.path(), std::ios::binary);
        EXPECT_TRUE(content == std::string(std::istreambuf_iterator<char>(original), {}));
        EXPECT_EQ(udfread_file_lba(file.get(), 0) % 32, 0u) << "players read whole clusters";
    }
}
