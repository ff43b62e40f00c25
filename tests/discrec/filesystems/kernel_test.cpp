#include "discrec/filesystems/source_tree.h"
#include "support/kernel_reader.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>

namespace {

// Names that every file system can hold as they are.
void FillWithUsualFiles(SourceTree& source)
{
    source.WriteFile("Letter to \xC3\x85sa.txt", "Dear \xC3\x85sa");
    source.WriteFile("\xE6\x97\xA5\xE6\x9C\xAC/\xE9\x9F\xB3\xE6\xA5\xBD.mp3", std::string(100'000, 'm'));
    source.WriteFile("disc \xF0\x9F\x92\xBF/one sector", std::string(2048, 's'));
    source.WriteFile("disc \xF0\x9F\x92\xBF/empty", "");
    source.MakeFolder("an empty folder");
}

// Each file holds its own name.
void FillWithHardNames(SourceTree& source)
{
    std::vector<std::string> names;
    for (size_t length = 1; length < 255; ++length)
        names.push_back("lengths/" + (std::to_string(length) + std::string(length, 'x')).substr(0, length));
    for (char c = ' '; c <= '~'; ++c) {
        if (c != '/')
            names.push_back(std::string("printable/a") + c + "b");
    }
    for (const char* name : {"Same", "same", "SAME"})
        names.push_back(std::string("case/") + name);
    std::string path;
    for (int depth = 0; depth < 40; ++depth)
        path += "folder " + std::to_string(depth) + "/";
    names.push_back(path + "end");
    for (const std::string& name : names)
        source.WriteFile(name, name);
}

// A file with marks where extents of the different file systems end.
void FillWithLargeFile(SourceTree& source)
{
    source.WriteSparseFile("5 GB", 5ull << 30);
    std::fstream file(source / "5 GB");
    for (uint64_t gigabytes = 0; gigabytes <= 5; ++gigabytes) {
        file.seekp(std::max<int64_t>(int64_t(gigabytes << 30) - 2050, 0));
        file << "This is near gigabyte " << gigabytes;
    }
    source.WriteFile("after it", "after it");
}

// Only the sizes and checksums, sorted.
std::vector<std::string> WithoutNames(const std::string& listing)
{
    std::vector<std::string> lines;
    std::istringstream in(listing);
    for (std::string line; std::getline(in, line);)
        lines.push_back(line.substr(0, line.find(' ')));
    std::sort(lines.begin(), lines.end());
    return lines;
}

// What a scratch would do to the records that readers look at first.
void DamageRecords(const std::string& image)
{
    std::fstream file(image, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(-96 * 2048, std::ios::end);
    file << std::string(95 * 2048, '\0');
}

} // namespace

TEST(DiscImageInKernelSlow, ShowsEveryFileOfEveryDiscType)
{
    enum { kUsual, kHard, kLarge, kEmpty, kSourceCount };
    SourceTree sources[kSourceCount];
    FillWithUsualFiles(sources[kUsual]);
    FillWithHardNames(sources[kHard]);
    FillWithLargeFile(sources[kLarge]);

    struct Case {
        int source;
        DiskType disc_type;
        const char* file_system;
        const char* options;
        bool same_names = true;
        bool damaged = false;
    };
    constexpr const char* kJoliet = "ro,utf8";
    constexpr const char* kPlain = "ro,nojoliet";
    const std::vector<Case> cases = {
        {kUsual, kVideoDvd, "udf", "ro"},
        {kUsual, kVideoDvd, "iso9660", kPlain, false},
        {kUsual, kVideoBluRay, "udf", "ro"},
        {kUsual, kVideoBluRay, "udf", "ro", true, true},
        {kUsual, kDataCd, "iso9660", kJoliet},
        {kUsual, kDataCdUdf, "udf", "ro"},
        {kUsual, kDataCdHybrid, "udf", "ro"},
        {kUsual, kDataCdHybrid, "iso9660", kJoliet},
        {kUsual, kDataHdDvdUdf, "udf", "ro"},
        {kHard, kDataCd, "iso9660", kJoliet, false},
        {kHard, kDataCd, "iso9660", kPlain, false},
        {kHard, kDataDvdUdf, "udf", "ro"},
        {kHard, kDataBluRayUdf, "udf", "ro"},
        {kLarge, kDataBluRayHybrid, "iso9660", kJoliet},
        {kLarge, kDataBluRayHybrid, "udf", "ro"},
        {kLarge, kDataBluRayUdf, "udf", "ro"},
        {kEmpty, kDataBluRay, "iso9660", kJoliet},
        {kEmpty, kDataBluRayUdf, "udf", "ro"},
    };

    TemporaryFolder folder;
    std::vector<KernelMount> mounts;
    for (const Case& c : cases) {
        const std::string path = folder / LFormat("%d-%d-%d", c.source, int(c.disc_type), int(c.damaged));
        if (!std::filesystem::exists(path)) {
            WriteImage(sources[c.source].Compilation(), {.disc_type = c.disc_type}, path);
            if (c.damaged)
                DamageRecords(path);
        }
        mounts.push_back({path, c.file_system, c.options});
    }
    std::vector<std::string> listings;
    ReadWithKernel(mounts, listings);
    if (IsSkipped() || HasFatalFailure())
        return;

    for (size_t i = 0; i < cases.size(); ++i) {
        SCOPED_TRACE("type " + std::to_string(int(cases[i].disc_type)) + ", " + cases[i].file_system + " " +
                     cases[i].options + ", image " + std::to_string(i));
        const std::string expected = ListFolder(sources[cases[i].source].Path());
        if (cases[i].same_names)
            EXPECT_EQ(listings[i], expected);
        else
            EXPECT_EQ(WithoutNames(listings[i]), WithoutNames(expected));
    }
}
