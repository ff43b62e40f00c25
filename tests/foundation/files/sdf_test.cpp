/*
 * Checks the writer and reader of a file format made of nested chunks, byte by byte and in round
 * trips. WriteFile lets a test write chunks and returns the bytes of the file, and ReadFile turns
 * bytes back into a line of text that ends in "complete" or "damaged". Between the two, a test can
 * cut or change the bytes and see what the reader makes of them. Damage must be noticed through
 * sizes and the trailer, never by reading past the end.
 */
#include "foundation/files/sdf.h"

#include "support/temporary_folder.h"

#include <gtest/gtest.h>

namespace {

// Also stands in the expected bytes below, as 2B at offset 6.
constexpr uint32_t kType = 43;

class Sdf : public testing::Test {
protected:
    // The writer is closed before the file, because the size in the header and the trailer are
    // known only at the end.
    std::string WriteFile(const std::function<void(LSdfWriter&)>& write_chunks)
    {
        LFile file;
        LSdfWriter writer;
        EXPECT_TRUE(file.Open(m_path, O_RDWR | O_CREAT | O_TRUNC));
        EXPECT_TRUE(writer.Open(file, kType, 1));
        write_chunks(writer);
        EXPECT_TRUE(writer.Close());
        EXPECT_TRUE(file.Close());
        std::string bytes;
        EXPECT_TRUE(LReadFileBytes(m_path, bytes));
        return bytes;
    }

    // What a reader finds: "id:value" for each chunk, the content of containers in brackets.
    std::string ReadFile(std::string_view bytes, bool read_bodies = true)
    {
        EXPECT_TRUE(LReplaceFile(m_path, bytes));
        LBufferedFile file;
        LSdfReader reader;
        EXPECT_TRUE(file.Open(m_path));
        if (!reader.Open(file, kType))
            return "not opened";
        LSdfChunkIterator chunks(reader);
        // Walks through all chunks before the trailer is checked, so damage met on the way can
        // count in the result.
        const std::string found = Describe(reader, chunks, read_bodies);
        return found + (reader.CheckTrailer() ? "complete" : "damaged");
    }

    // Must stay above m_path, which is built from it; members are initialised in the order of
    // their declaration.
    const TemporaryFolder m_folder;
    const std::string m_path = m_folder / "file";

private:
    // Calls itself for a container with an iterator of its own; the outer one then goes on behind
    // the container. Without read_bodies no content is read, so Next has to skip it.
    static std::string Describe(LSdfReader& reader, LSdfChunkIterator& chunk, bool read_bodies)
    {
        std::string found;
        for (; chunk; chunk.Next()) {
            found += LFormat("%d", chunk->id);
            uint8_t byte = 0;
            int32_t number = 0;
            float fraction = 0;
            std::string text;
            if (chunk->kind == LSdfKind::Container) {
                LSdfChunkIterator inner(reader, *chunk);
                found += "[" + Describe(reader, inner, read_bodies) + "]";
            } else if (read_bodies && chunk->kind == LSdfKind::Byte && chunk.ReadByte(byte)) {
                found += LFormat(":%d", byte);
            } else if (read_bodies && chunk->kind == LSdfKind::Int && chunk.ReadInt(number)) {
                found += LFormat(":%d", number);
            } else if (read_bodies && chunk->kind == LSdfKind::Float && chunk.ReadFloat(fraction)) {
                found += LFormat(":%.2f", fraction);
            } else if (read_bodies && chunk.ReadString(text)) {
                found += ":" + text;
            }
            found += " ";
        }
        return found;
    }
};

// Values are chosen to show mistakes: 200 would turn negative in a signed byte, and -440 needs a
// sign and more than one byte.
void WriteEveryKind(LSdfWriter& writer)
{
    writer.BeginChunk(1, LSdfKind::Container);
    writer.WriteByteChunk(2, 200);
    writer.WriteIntChunk(3, -440);
    writer.BeginChunk(4, LSdfKind::Bytes);
    writer.WriteBytes("raw bytes", 9);
    writer.EndChunk();
    // Closes chunk 1; the call before closed chunk 4 inside it, so the calls must be paired like
    // brackets.
    writer.EndChunk();
    writer.WriteFloatChunk(5, 0.25f);
    writer.BeginChunk(6, LSdfKind::Container);
    writer.EndChunk();
    writer.WriteTextChunk(7, "text");
}

} // namespace

TEST_F(Sdf, WritesTheFormat)
{
    using namespace std::literals;
    EXPECT_EQ(WriteFile([](LSdfWriter&) {}), "lsdf\x01\0\x2B\0\0\0\x01\0"s
                                             "\0\0\0\0\0\0\0\0\0\0\0\0"s
                                             "lsdf"s);
    // Numbers stand with their lowest byte first, so 0x4002 is 02 40. The chunk has 12 bytes of
    // header and 4 of text with its closing zero, which makes the 16, or 0x10, in the file header.
    EXPECT_EQ(WriteFile([](LSdfWriter& writer) { writer.WriteTextChunk(0x4002, "abc"); }),
        "lsdf\x01\0\x2B\0\0\0\x01\0"s
        "\0\0\0\0\x10\0\0\0\0\0\0\0"s
        "\x02\x40\x06\0\x04\0\0\0\0\0\0\0abc\0"s
        "lsdf"s);
}

TEST_F(Sdf, ReadsWhatItWrote)
{
    const std::string bytes = WriteFile(WriteEveryKind);
    EXPECT_EQ(ReadFile(bytes), "1[2:200 3:-440 4:raw bytes ] 5:0.25 6[] 7:text complete");
    EXPECT_EQ(ReadFile(bytes, false), "1[2 3 4 ] 5 6[] 7 complete");
}

TEST_F(Sdf, TellsOfDamage)
{
    const std::string bytes = WriteFile(WriteEveryKind);
    // Cuts the file at each length short of the whole, down to nothing.
    for (size_t size = 0; size < bytes.size(); size++) {
        const std::string found = ReadFile(std::string_view(bytes).substr(0, size));
        EXPECT_TRUE(found == "not opened" || found.ends_with("damaged")) << size << found;
    }
    // The size of chunk 1, then that of chunk 2 inside it: nothing behind them can be trusted.
    for (size_t size_field : {24 + 4, 36 + 4}) {
        // Eight bytes of 7F make a huge size and eight of FF make -1 if read as signed, so adding
        // either to a position without a check could overflow.
        for (char value : {'\x7F', '\xFF'}) {
            std::string damaged = bytes;
            damaged.replace(size_field, 8, 8, value);
            EXPECT_TRUE(ReadFile(damaged).ends_with("damaged"));
        }
    }
    std::string other_type = bytes;
    // The lowest byte of the type, which turns 43 into 44.
    other_type[6]++;
    EXPECT_EQ(ReadFile(other_type), "not opened");
}

TEST_F(Sdf, TellsOfAFullDisk)
{
    LFile full;
    LSdfWriter writer;
    EXPECT_FALSE(writer.Close());
    ASSERT_TRUE(full.Open("/dev/full", O_RDWR));
    EXPECT_FALSE(writer.Open(full, kType, 1));
    // Allowed after a failed Open: the caller need not check each write, as Close reports the
    // failure.
    writer.WriteByteChunk(1, 1);
    EXPECT_FALSE(writer.Close());
    EXPECT_FALSE(writer.Close());
}
