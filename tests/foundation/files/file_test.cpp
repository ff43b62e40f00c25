/*
 * Checks opening, reading, writing, replacing and locking of files against real files in a
 * temporary folder and against devices that behave badly on purpose. /dev/full takes an open but
 * fails each real write with ENOSPC, which brings out the paths for errors without filling a disk.
 * Plain and buffered files go through the same line reader and must agree. The lock tests open one
 * file twice in one process, so one object plays the other program.
 */
#include "foundation/files/file.h"

#include "foundation/files/file_locks.h"
#include "support/temporary_folder.h"

#include <cerrno>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

// Cancels when its progress has come so far.
class CancelledAt : public LNullTaskProgress {
public:
    // Progress ends at 1, so a fraction of 2 is never reached and gives an object that never
    // cancels.
    explicit CancelledAt(double fraction) : m_fraction(fraction) {}
    bool IsCancelled() override { return progress >= m_fraction; }
    void SetProgress(double fraction) override { progress = fraction; }
    double progress = 0;

private:
    double m_fraction;
};

// A template, so that one list of expected lines can be held against both LFile and LBufferedFile.
template<class File>
std::vector<std::string> LinesOf(File& file)
{
    std::vector<std::string> lines;
    for (std::string line; file.ReadLine(line);)
        lines.push_back(line);
    return lines;
}

} // namespace

TEST(File, RemembersTheFirstFailureUntilItIsClosed)
{
    LFile file;
    ASSERT_TRUE(file.Open("/dev/full", O_RDWR));
    // Nothing is to be written here, so even a full device gives no error.
    EXPECT_TRUE(file.WriteString(""));
    EXPECT_FALSE(file.WriteLine("lost"));
    EXPECT_EQ(file.Error(), ENOSPC);
    char byte;
    // Reading from /dev/full works and must not wipe out the earlier ENOSPC: the Flush and Close
    // below still report it.
    EXPECT_EQ(file.Read(&byte, 1), 1u);
    EXPECT_FALSE(file.Write(&byte, 1));
    EXPECT_FALSE(file.Flush());
    EXPECT_FALSE(file.Close());
    // A failed Open puts its own error in place of the old one, ENOENT instead of ENOSPC, and the
    // object can be opened again afterwards.
    EXPECT_FALSE(file.Open("/missing/file"));
    EXPECT_EQ(file.Error(), ENOENT);
    EXPECT_TRUE(file.Open("/dev/null", O_RDWR) && file.WriteLine("gone") && file.Flush() && file.Close());
}

TEST(File, WritesWithProgressUntilItIsCancelled)
{
    const TemporaryFolder folder;
    const std::string data(100'000, 'x');
    LFile file;
    ASSERT_TRUE(file.Open(folder / "file", O_RDWR | O_CREAT));
    CancelledAt never(2);
    EXPECT_EQ(file.WriteWithProgress(never, data.data(), data.size()), LTaskResult::Done);
    EXPECT_EQ(never.progress, 1);
    EXPECT_EQ(file.Size(), 100'000);

    // This write goes on behind the first 100,000 bytes, so stopping at half leaves about 150,000.
    // The limit of 170,000 leaves room for the block in which the half is passed.
    CancelledAt half(0.5);
    EXPECT_EQ(file.WriteWithProgress(half, data.data(), data.size()), LTaskResult::Cancelled);
    EXPECT_LT(file.Size(), 170'000);
    LFile full;
    ASSERT_TRUE(full.Open("/dev/full", O_WRONLY));
    EXPECT_EQ(full.WriteWithProgress(never, data.data(), data.size()), LTaskResult::Failed);
}

TEST(File, EndsLinesAsEverySystemWritesThem)
{
    const TemporaryFolder folder;
    // 8191 letters and the CR fill 8192 bytes, so the LF comes only with the next filling. A
    // reader that had forgotten the CR by then would add an empty line.
    const std::string long_line(8191, 'x'); // its CR is the last byte in the buffer
    // After "mac" the first CR ends that line, and the CR and LF behind it end an empty one.
    // "last" has no line end and still counts.
    ASSERT_TRUE(LReplaceFile(folder / "text", long_line + "\r\nunix\nmac\r\r\nlast"));
    const std::vector<std::string> lines = {long_line, "unix", "mac", "", "last"};
    LFile file;
    LBufferedFile buffered;
    ASSERT_TRUE(file.Open(folder / "text") && buffered.Open(folder / "text"));
    EXPECT_EQ(LinesOf(file), lines);
    EXPECT_EQ(LinesOf(buffered), lines);

    // A pipe cannot be sought in, so a reader that takes too much and steps back would lose lines
    // here.
    int pipes[2];
    ASSERT_EQ(pipe(pipes), 0);
    ASSERT_EQ(write(pipes[1], "one\ntwo\n", 8), 8);
    // Without this the reader would wait for more after "two" instead of finding the end.
    close(pipes[1]);
    file.Attach(pipes[0]);
    EXPECT_EQ(LinesOf(file), (std::vector<std::string>{"one", "two"}));
}

TEST(BufferedFile, LeavesOutTheMarkWithWhichEditorsBeginTexts)
{
    const TemporaryFolder folder;
    // The literal is split behind the mark, as the 0 that follows would otherwise become part of
    // the escape \xBF.
    ASSERT_TRUE(LReplaceFile(folder / "chapters.txt", "\xEF\xBB\xBF"
                                                      "0:05:00.000\r\n0:10:00.000\r\n"));
    LBufferedFile file;
    ASSERT_TRUE(file.Open(folder / "chapters.txt"));
    EXPECT_EQ(LinesOf(file), (std::vector<std::string>{"0:05:00.000", "0:10:00.000"}));
}

// Wherever it skips to, it must read what stands there in memory.
TEST(BufferedFile, ReadsTheSameWhereverItGoes)
{
    const TemporaryFolder folder;
    std::string data;
    // Squares written one after another hardly repeat, so a read from a wrong place shows.
    for (uint32_t i = 0; data.size() < 50'000; ++i)
        data += std::to_string(i * i);
    ASSERT_TRUE(LReplaceFile(folder / "file", data));
    LBufferedFile file;
    ASSERT_TRUE(file.Open(folder / "file"));
    struct Step {
        int skip;
        size_t read;
    };
    // The place where the file should be, counted apart from it. From 8205, for example, the step
    // of -8000 leads to 205, and reading 20,000 bytes ends at 20,205.
    int64_t at = 0;
    for (const Step& step : std::vector<Step>{
             {0, 10}, {5, 8192}, {-5, 3}, {-8000, 20'000}, {9000, 1}, {-300, 300}, {-29'000, 8190}, {0, 7}}) {
        SCOPED_TRACE(at);
        EXPECT_TRUE(file.Skip(step.skip));
        at += step.skip;
        std::string piece(step.read, 0);
        EXPECT_EQ(file.Read(piece.data(), piece.size()), step.read);
        // Not EXPECT_EQ, which would print thousands of bytes on failure.
        EXPECT_TRUE(piece == data.substr(at, step.read));
        at += step.read;
        EXPECT_EQ(file.Tell(), at);
    }
    EXPECT_FALSE(file.Seek(-1));
    // Five bytes are asked for where two are left: the read is short and tells how many it got.
    EXPECT_TRUE(file.Seek(data.size() - 2));
    char end[5];
    EXPECT_EQ(file.Read(end, sizeof end), 2u);
}

TEST(ReadTextFile, GivesUTF8WhateverTheByteOrderMarkSays)
{
    const TemporaryFolder folder;
    const auto read = [&](std::string_view bytes) {
        std::string text;
        EXPECT_TRUE(LReplaceFile(folder / "text", bytes) && LReadTextFile(folder / "text", text));
        return text;
    };
    using namespace std::string_view_literals;
    // Little-endian UTF-16. The suffix sv keeps the zero bytes, at which a plain literal would
    // end, and the zero character must come through as well.
    EXPECT_EQ(read("\xFF\xFE"
                   "a\0\xFC\0\0\0b\0"sv),
        "aü\0b"sv);
    // Big-endian, with the pair D83D DE00, which must become one character of four bytes and not
    // two of three.
    EXPECT_EQ(read("\xFE\xFF\0a\0\xFC\xD8\x3D\xDE\0"sv), "aü😀");
    EXPECT_EQ(read("\xEF\xBB\xBFü"), "ü");
    EXPECT_EQ(read("ü"), "ü");
    EXPECT_EQ(read(""), "");
}

TEST(ReadFileBytes, RefusesWhatIsTooLargeOrNoFile)
{
    const TemporaryFolder folder;
    ASSERT_TRUE(LReplaceFile(folder / "huge", ""));
    // Only the length grows, as a hole, so the test needs no 3 GB of disk. The file has to exist
    // first, as truncate creates none.
    ASSERT_EQ(truncate((folder / "huge").c_str(), 3'000'000'001), 0);
    std::string bytes;
    EXPECT_FALSE(LReadFileBytes(folder / "huge", bytes));
    EXPECT_FALSE(LReadFileBytes(folder / "missing", bytes));
    EXPECT_FALSE(LReadFileBytes(folder.Path(), bytes));
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(LReadFileBytes(folder / "pipe", bytes)); // doesn't wait for a writer
}

TEST(ReplaceFile, SaysThatItsNameIsToBlame)
{
    const TemporaryFolder folder;
    // errno is read right after the failure, before another call can change it.
    const auto fail = [](const std::string& path) {
        return LReplaceFile(path, "") ? "" : LFindReasonNotToWrite(path, errno);
    };
    EXPECT_EQ(fail("/proc/Summer: 2026"), "This drive takes no such name"); // as memory sticks have it
    // The name is the same as above, but the missing folder is the nearer reason and must win.
    EXPECT_EQ(fail(folder / "gone/Summer: 2026"), "No such file or directory");
}

TEST(LockFile, GivesUpAfterAboutTheTimeItIsGiven)
{
    const TemporaryFolder folder;
    LFile holder;
    LFile other;
    // With flock a lock belongs to the open file and not to the process, so these two shut each
    // other out as two programs would.
    ASSERT_TRUE(holder.Open(folder / "file", O_RDWR | O_CREAT) && other.Open(folder / "file"));
    EXPECT_TRUE(LLockFile(holder.Descriptor(), LOCK_EX, 0));
    EXPECT_TRUE(LIsFileLocked(folder / "file"));
    const auto start = std::chrono::steady_clock::now();
    // The waits double until they pass the limit: 4 + 8 + 16 + 32 is only 60 ms, so a fifth wait
    // follows.
    EXPECT_FALSE(LLockFile(other.Descriptor(), LOCK_SH, 100));
    const std::chrono::duration<double> waited = std::chrono::steady_clock::now() - start;
    EXPECT_GE(waited.count(), 0.1); // 4 + 8 + 16 + 32 + 64 ms
    // Closing the file gives up its lock, so the waiting call gets it long before its 5 seconds
    // are over.
    std::thread release([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        holder.Close();
    });
    EXPECT_TRUE(LLockFile(other.Descriptor(), LOCK_SH, 5000));
    release.join();
    EXPECT_FALSE(LIsFileLocked(folder / "missing"));
}

// The lock for track.wav is the file track.lck beside it. Release must take that file away, or the
// next Acquire would find the track in use.
TEST(TempFileLock, TellsOthersThatTheFileIsUsed)
{
    const TemporaryFolder folder;
    LTempFileLock mine;
    LTempFileLock theirs;
    EXPECT_TRUE(mine.Acquire(folder / "track.wav"));
    EXPECT_FALSE(theirs.Acquire(folder / "track.wav"));
    EXPECT_TRUE(LIsFileLocked(folder / "track.lck"));
    mine.Release();
    EXPECT_NE(access((folder / "track.lck").c_str(), F_OK), 0);
    EXPECT_TRUE(theirs.Acquire(folder / "track.wav"));
    EXPECT_TRUE(mine.Acquire("/missing/track.wav")); // better without a lock than not at all
}
