/*
 * Writes through a file sink into temporary folders and checks what it tells and what it leaves
 * there. Pieces go in by Write or WriteAt, StartFile begins the next file, and Finish makes all of
 * them appear under their names. Failures are brought about by a missing folder, a descriptor
 * closed behind the sink, a failing flush and a volume that is too small; the reason must then
 * name the file that failed.
 */
#include "media/output/output_file_sink.h"

#include "platform/base/loop.h"
#include "support/command.h"
#include "support/small_volume.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <gmock/gmock.h>
#include <sys/syscall.h>
#include <unistd.h>

// Stands before that of the system: some servers tell only then that they are full.
static std::atomic<bool> g_is_found_full = false;

// The exchange takes the flag back at once, so one flush fails and the next ones reach the system.
// The direct syscall keeps this function from calling itself.
extern "C" int fsync(int file)
{
    if (!g_is_found_full.exchange(false))
        return int(syscall(SYS_fsync, file));
    errno = ENOSPC;
    return -1;
}

namespace {

struct Receiver : LQueuedNotifyDataHandler {
    void OnNotifyData(int32_t code, const void* data, int64_t length) override
    {
        uint64_t count = 0;
        ASSERT_EQ(length, int64_t(sizeof count));
        memcpy(&count, data, sizeof count);
        EXPECT_EQ(code, 500);
        counts.push_back(count);
    }
    std::vector<uint64_t> counts;
};

} // namespace

TEST(OutputFileSink, TellsHowMuchIsWritten)
{
    const TemporaryFolder folder;
    Receiver receiver;
    OutputFileSink sink(folder / "film", receiver.Address());
    const std::string piece(100'000, 'x');
    // A notice needs more than 1,000,000 new bytes: ten pieces aren't enough, eleven make
    // 1,100,000 and eleven more 2,200,000. The last ten bring no third notice.
    for (int i = 0; i < 32; i++)
        ASSERT_TRUE(sink.Write(piece.data(), piece.size()));
    while (platform::runOnce(0)) {
    }
    EXPECT_THAT(receiver.counts, testing::ElementsAre(1'100'000, 2'200'000));
    EXPECT_EQ(sink.GetBytesWritten(), 3'200'000u);
}

TEST(OutputFileSink, FilesAppearTogether)
{
    const TemporaryFolder folder;
    for (const bool finish : {false, true}) {
        OutputFileSink sink(folder / "part1");
        // WriteAt doesn't move the place of the next Write: "first" becomes "fIrst", and then "!"
        // follows at the end as the sixth byte.
        EXPECT_TRUE(sink.Write("first", 5) && sink.WriteAt(1, "I", 1) && sink.Write("!", 1));
        EXPECT_TRUE(sink.StartFile(folder / "part2") && sink.Write("second", 6));
        EXPECT_EQ(sink.GetFileSize(), 6);
        EXPECT_EQ(OutputOf("ls " + folder.Path()), "");
        if (finish) {
            EXPECT_TRUE(sink.Finish());
        }
    }
    EXPECT_EQ(OutputOf("cd " + folder.Path() + "; tail -n +1 *"), "==> part1 <==\nfIrst!\n==> part2 <==\nsecond");
}

TEST(OutputFileSink, RemembersAFailure)
{
    const TemporaryFolder folder;
    OutputFileSink nowhere(folder / "missing/film");
    EXPECT_FALSE(nowhere.Write("x", 1));
    EXPECT_FALSE(nowhere.Finish());
    EXPECT_EQ(nowhere.GetFailureReason(),
        "\"" + (folder / "missing/film") + "\" can't be written: No such file or directory.");

    for (const bool has_next : {false, true}) { // a share may tell only when a file is closed that it is full
        OutputFileSink lost(folder / "film");
        EXPECT_TRUE(lost.Write("x", 1));
        // The open path ends in the number of the sink's descriptor. With that closed here, the
        // sink's own later calls on it fail.
        close(std::stoi(lost.GetOpenPath().substr(strlen("/proc/self/fd/"))));
        EXPECT_FALSE(has_next ? lost.StartFile(folder / "next") : lost.Finish());
        EXPECT_THAT(lost.GetFailureReason(), testing::StartsWith("\"" + (folder / "film") + "\" can't be written"));
    }

    OutputFileSink late(folder / "film");
    EXPECT_TRUE(late.Write("x", 1));
    g_is_found_full = true;
    EXPECT_FALSE(late.Finish());
    EXPECT_EQ(late.GetFailureReason(), "\"" + (folder / "film") + "\" can't be written: No space left on device.");

    OnSmallVolume(100'000, [](const std::string& full) {
        {
            OutputFileSink sink(full + "/film");
            const std::string much(200'000, 'x');
            EXPECT_FALSE(sink.Write(much.data(), much.size()));
            // Even a single byte is refused after a failure, and the reason stays that of the
            // first one.
            EXPECT_FALSE(sink.Write("x", 1));
            EXPECT_FALSE(sink.StartFile(full + "/next"));
            EXPECT_FALSE(sink.Finish());
            EXPECT_EQ(sink.GetFailureReason(), "\"" + full + "/film\" can't be written: No space left on device.");
        }
        EXPECT_EQ(OutputOf("ls -A " + full), "");
    });
}
