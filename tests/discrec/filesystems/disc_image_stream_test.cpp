/*
 * Checks the stream that lets one side write a disc image while the other takes it part by part.
 * The writing function given to the stream fills an ImageOutput, Next hands out the parts, and an
 * empty part with the result Done marks the end. The tests cover a taker that is slow, one that
 * stops early, and a writer that hangs.
 */
#include "discrec/filesystems/disc_image_stream.h"

#include "discrec/filesystems/source_tree.h"
#include "foundation/threads/detached_thread.h"
#include "support/recording_progress.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

static void FillWithSmallAndLargeFiles(SourceTree& source)
{
    // The first file is empty and the last has 2990 bytes, so sizes below and above one sector
    // occur. Neighbours have different letters, which shows parts that are mixed up.
    for (int i = 0; i < 300; ++i)
        source.WriteFile("small/" + std::to_string(i), std::string(i * 10, char('a' + i % 26)));
    source.WriteFile("large", std::string(20'000'000, 'L'));
}

TEST(DiscImageStreamThreads, GivesEveryByteOnceAndInOrder)
{
    SourceTree source;
    FillWithSmallAndLargeFiles(source);
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {.time = 1}, notes), LTaskResult::Done);
    TemporaryFolder folder;
    WriteSparse(image, folder / "image.iso");
    std::ifstream file(folder / "image.iso", std::ios::binary);

    DamagedFiles damaged;
    // The function holds references to the image and the list of damaged files. Both are declared
    // before the stream, so they are destroyed after it.
    DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
    uint64_t size = 0;
    std::span<const char> part;
    std::string expected;
    for (int i = 0; stream.Next(progress, part) == LTaskResult::Done && !part.empty(); ++i) {
        if (i % 20 == 0)
            progress.Wait(5); // a taker that is slower for a while, so that the buffer fills up
        expected.resize(part.size());
        file.read(expected.data(), std::streamsize(expected.size()));
        ASSERT_TRUE(std::equal(part.begin(), part.end(), expected.begin(), expected.end())) << "at " << size;
        size += part.size();
    }
    EXPECT_EQ(size, image.ByteCount());
    // Asking again after the end is allowed and gives another empty part, no error.
    EXPECT_EQ(stream.Next(progress, part), LTaskResult::Done);
    EXPECT_TRUE(part.empty());
    EXPECT_TRUE(stream.Finish(progress));
    EXPECT_THAT(damaged.unreadable, testing::IsEmpty());
}

TEST(DiscImageStreamThreads, EndsEarlyWhenNobodyTakesTheRest)
{
    SourceTree source;
    FillWithSmallAndLargeFiles(source);
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {}, notes), LTaskResult::Done);
    // With 0 the stream is destroyed before anyone has asked for a part. In each round its
    // destructor has to end the writing while most of the image may still be waiting.
    for (int taken : {0, 1, 50}) {
        DamagedFiles damaged;
        DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
        std::span<const char> part;
        for (int i = 0; i < taken; ++i)
            ASSERT_EQ(stream.Next(progress, part), LTaskResult::Done);
    }
}

// As after a burn that failed in the middle.
TEST(DiscImageStreamThreads, TellsOfDamagedFilesOnlyOnceItHasEnded)
{
    SourceTree source;
    for (int i = 0; i < 2000; ++i)
        source.WriteFile(std::to_string(i), std::string(2048, 'x'));
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {}, notes), LTaskResult::Done);
    // The files vanish after the plan, so the writer has something new to report for as long as it
    // runs. An entry added after Finish would show in the comparison below.
    for (int i = 0; i < 2000; ++i)
        std::filesystem::remove(source / std::to_string(i));
    DamagedFiles damaged;
    DiscImageStream stream([&](ImageOutput& out) { image.Write(out, damaged); });
    std::span<const char> part;
    ASSERT_EQ(stream.Next(progress, part), LTaskResult::Done);
    EXPECT_TRUE(stream.Finish(progress));
    const DiscImageNotes unreadable = damaged.unreadable;
    progress.Wait(20);
    EXPECT_EQ(damaged.unreadable, unreadable);
}

// As when a file lies in a folder of another computer that has gone.
TEST(DiscImageStreamThreads, HoldsUpNobodyWhenAFileHangs)
{
    // The writing function shares ownership of both signals by value, because its thread goes on
    // after the stream has been let go.
    const auto answers = std::make_shared<LSignalObject>(), has_ended = std::make_shared<LSignalObject>();
    LLeavableThread<DiscImageStream> stream(new DiscImageStream([=](ImageOutput& out) {
        out.WriteZeros(1'000'000);
        answers->Wait(kNoTimeLimit);
        out.WriteZeros(100'000'000); // nobody wants them any more
        has_ended->Set();
    }));
    CancellableTask taker([&](LTaskProgress& progress) {
        std::span<const char> part;
        LTaskResult result;
        while ((result = stream->Next(progress, part)) == LTaskResult::Done && !part.empty()) {
        }
        return result;
    });
    EXPECT_FALSE(taker.Finished().Wait(100));
    EXPECT_TRUE(taker.EndsWithin(10'000));
    EXPECT_EQ(taker.Result(), LTaskResult::Cancelled);
    // This has to return while the writer still waits for its answer, which the unset signal
    // proves. Once answered, the writer must get through its remaining zeros though nobody takes
    // them.
    stream.reset();
    EXPECT_FALSE(has_ended->IsSet());
    answers->Set();
    EXPECT_TRUE(has_ended->Wait(10'000));
}
