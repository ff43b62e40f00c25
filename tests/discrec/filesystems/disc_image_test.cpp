#include "discrec/filesystems/source_tree.h"
#include "support/command.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// One of each kind of disc, and a type that is not named anywhere.
constexpr int kDvdVideo = 1;
constexpr int kBluRayVideo = 2;
constexpr int kDataCd = 3;
constexpr int kUdfCd = 5;
constexpr int kHybridCd = 6;
constexpr int kUdfBluRay = 17;

void FillWithEverything(SourceTree& source)
{
    source.WriteFile("hello.txt", "hello");
    source.WriteFile("empty", "");
    source.WriteFile("Case", "upper");
    source.WriteFile("case", "lower");
    source.WriteFile("exactly one sector", std::string(2048, 'x'));
    source.WriteFile("\xC3\x9C\x6E\xC3\xAF\xF0\x9F\x92\xBF/\xE6\x96\x87.txt", "letters of all countries");
    source.WriteFile("some/folders/deep/file.tar.gz", std::string(3'000'000, 'y'));
    source.MakeFolder("empty folder");
}

} // namespace

TEST(DiscImage, IsExtractedUnchangedByAnotherProgram)
{
    SourceTree source;
    FillWithEverything(source);
    for (int type : {kDvdVideo, kBluRayVideo, kDataCd, kUdfCd, kHybridCd, kUdfBluRay, 99}) {
        SCOPED_TRACE(type);
        TemporaryFolder folder;
        WriteImage(source, {.disc_type = type}, folder / "image.iso");
        OutputOf("7z x -y -o'" + (folder / "out") + "' '" + (folder / "image.iso") + "'");
        EXPECT_EQ(OutputOf("diff -r '" + source.Path() + "' '" + (folder / "out") + "'"), "");
    }
}
