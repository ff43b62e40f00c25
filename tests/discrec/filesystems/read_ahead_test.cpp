#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/filesystems/source_tree.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>

// What is read ahead changes nothing on the disc, whatever has become of the files meanwhile.
TEST(ReadAheadThreads, LeavesTheWordToTheWriter)
{
    SourceTree source;
    size_t expected = 0;
    for (int i = 0; i < 1000; ++i) {
        const std::string content(i * 37, i % 26 ? '-' : 'z');
        source.WriteFile(std::to_string(i % 9) + "/" + std::to_string(i), content);
        expected += std::ranges::count(content, 'z');
    }
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {.time = 1}, notes), LTaskResult::Done);
    std::filesystem::remove(source / "1/10");
    std::filesystem::remove(source / "2/200");
    ASSERT_EQ(mkfifo((source / "2/200").c_str(), 0600), 0); // nobody writes to it
    for (int time = 0; time < 5; ++time) {
        DamagedFiles damaged;
        DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
        std::span<const char> part;
        size_t letters = 0;
        while (stream.Next(progress, part) == LTaskResult::Done && !part.empty())
            letters += std::ranges::count(part, 'z');
        EXPECT_NEAR(double(letters), double(expected), 900) << "a few bytes of the tables are the same";
        EXPECT_TRUE(stream.Finish(progress));
        EXPECT_EQ(damaged.unreadable.size(), 2);
    }
}
