#include "discrec/writejobs/other_program.h"
#include "discrec/writejobs/save_image_job.h"
#include "foundation/texts/format.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/kernel_reader.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <string>
#include <vector>

namespace {

constexpr int kBlock = 2048;

struct TwoSessions {
    const char* disc;
    int second_start;
    const char* first_is;
    const char* second_is; // as genisoimage is told
    const char* file_system;
};

int64_t BlocksOf(const std::string& path)
{
    return int64_t(std::filesystem::file_size(path)) / kBlock;
}

// A disc with the folder "old", to which "new" was added later, as another program writes it.
void Insert(SimulatedBurner& burner, const TwoSessions& sessions, const TemporaryFolder& folder)
{
    const std::string first = folder / "first.iso", second = folder / "second.iso";
    constexpr const char* kWrite = "genisoimage -quiet -r %s -o %s %s -graft-points /%s=%s 2>&1";
    OutputOf(LFormat(kWrite, sessions.first_is, first, "", "old", folder / "all/old"));
    OutputOf(LFormat(kWrite, sessions.second_is, second, LFormat("-M %s -C 0,%d", first, sessions.second_start), "new",
        folder / "all/new"));
    burner.Insert(LFormat("type %s\ntrack 1 0 %d data\ntrack 2 %d %d data\ncomplete\n", sessions.disc, BlocksOf(first),
        sessions.second_start, BlocksOf(second)));
    std::filesystem::copy_file(first, burner.Data());
    std::filesystem::resize_file(burner.Data(), sessions.second_start * kBlock);
    std::ofstream(burner.Data(), std::ios::binary | std::ios::app) << std::ifstream(second, std::ios::binary).rdbuf();
}

} // namespace

TEST(LastSession, IsWhatAnImageShows)
{
    const TemporaryFolder folder;
    for (const char* part : {"old", "new"}) {
        std::filesystem::create_directories(folder / "all/" + part);
        for (int i = 1; i <= 9; i++)
            std::ofstream(LFormat("%s/all/%s/%d.txt", folder.Path(), part, i)) << std::string(i * 12000, part[0]);
    }
    const std::vector<TwoSessions> kinds = {
        {"dvd-r", 768, "-J -udf", "-J -udf", "udf"},
        {"cd-r", 12000, "-J -udf", "-J -udf", "udf"},
        {"cd-r", 12000, "-J -udf", "-J -udf", "iso9660"},
        {"dvd-r", 768, "-J -udf", "-J", "iso9660"},
        {"dvd-r", 768, "-J -udf", "-J", "udf"}, // it would show the old files alone
        {"dvd-r", 768, "-J -udf", "", "udf"},   // and has more descriptors than the new session
        {"dvd-r", 768, "-J", "-J -udf", "iso9660"}, // an old file lies where UDF would have its anchor
    };
    std::vector<KernelMount> mounts; // each disc, and then its image
    for (const TwoSessions& sessions : kinds) {
        SimulatedBurner burner;
        Insert(burner, sessions, folder);
        const std::string disc = folder / std::to_string(mounts.size());
        std::filesystem::copy_file(burner.Data(), disc);
        const char* const option = sessions.file_system == std::string("udf") ? "ro,session=%d" : "ro,sbsector=%d";
        mounts.push_back({disc, sessions.file_system, LFormat(option, sessions.second_start)});

        LNullTaskProgress progress;
        DiscToFileJob save{.drive = 0, .path = disc + ".iso"};
        ASSERT_EQ(SaveDiscImage(progress, save), LTaskResult::Done) << save.result.message;
        mounts.push_back({save.path, sessions.file_system, "ro"});
        EXPECT_THAT(OutputOf("7z l " + save.path), testing::HasSubstr("new/9.txt")) << disc;
    }
    std::vector<std::string> listings;
    ReadWithKernel(mounts, listings);
    if (IsSkipped() || HasFatalFailure())
        return;
    for (size_t i = 0; i < listings.size(); i += 2) {
        EXPECT_EQ(listings[i + 1], listings[i]) << i;
        if (mounts[i].file_system == "iso9660")
            EXPECT_EQ(listings[i], ListFolder(folder / "all")) << i;
        else if (listings[i] != "not mounted")
            EXPECT_THAT(listings[i], testing::HasSubstr("./new/9.txt")) << i;
    }
}

// A backup to which more was added later, and whose checksums its program looks at before it gives files back.
TEST(LastSession, IsFoundSoundByTheProgramThatWroteIt)
{
    const TemporaryFolder folder;
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    for (const char* name : {"old", "new"}) {
        std::ofstream(folder / name) << std::string(900'000, name[0]);
        OutputOfProgram(
            burner, LFormat("xorriso -for_backup -joliet on -dev /dev/sr0 -map %s /%s -commit_eject none 2>&1",
                        folder / name, name));
    }
    LNullTaskProgress progress;
    DiscToFileJob save{.drive = 0, .path = folder / "image.iso"};
    ASSERT_EQ(SaveDiscImage(progress, save), LTaskResult::Done) << save.result.message;
    OutputOf("xorriso -for_backup -osirrox on -indev " + save.path + " -extract / " + (folder / "restored") + " 2>&1");
    for (const char* name : {"old", "new"})
        EXPECT_TRUE(std::filesystem::exists(folder / "restored/" + name)) << name;
}
