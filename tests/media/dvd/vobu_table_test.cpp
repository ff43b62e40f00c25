/*
 * Tests how the table of VOBUs is read back from finished files. WriteTitle makes a title in
 * several files, ScanVobFiles builds the table from it, and WalkAllPacks builds another by going
 * through each pack, so that two independent ways can be compared. The entries are also held
 * against times and sectors worked out from the pictures that went in. The rest is about files
 * that are missing, cut off or empty.
 */
#include "media/dvd/vobu_table.h"

#include "foundation/files/file.h"
#include "media/dvd/dvd_program_stream_writer.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gtest/gtest.h>

namespace {

constexpr int64_t kDelay = 18000;
constexpr int kGroups = 12;

// Groups of 15 pictures with sound, in files of about 500 KB.
void WriteTitle(const TemporaryFolder& folder)
{
    OutputFileSink sink(folder / "VTS_03_1.VOB");
    DvdProgramStreamWriter writer(sink, folder / "VTS_03_1.VOB", {3, "VTS_%.2d_%.1d.VOB"});
    writer.SetLargestFile(500'000);
    for (int i = 0; i < 15 * kGroups; i++) {
        EncodedPacket sound;
        // 1920 samples at 48,000 a second last as long as one picture at 25 a second, so sound and
        // pictures stay together.
        sound.pts = i * 1920;
        sound.timeBase = {1, 48000};
        sound.data.assign(900, 0x22);
        EXPECT_TRUE(writer.WritePacket(sound, DvdProgramStreamWriter::kAudio));
        EncodedPacket picture;
        picture.pts = i;
        picture.dts = i - 1;
        picture.timeBase = {1, 25};
        picture.flags = i % 15 == 0 ? EncodedPacket::kKeyFrame : EncodedPacket::kPPicture;
        picture.data.assign(i % 15 == 0 ? 60'000 : 5000, 0x11);
        EXPECT_TRUE(writer.WritePacket(picture, DvdProgramStreamWriter::kVideo));
    }
    EXPECT_TRUE(writer.Finish());
}

// The other way to the table: every pack, one after the other.
VobuTable WalkAllPacks(const TemporaryFolder& folder)
{
    VobuTable table;
    uint64_t before = 0;
    std::string bytes;
    for (uint8_t number = 1; LReadFileBytes(folder / ("VTS_03_" + std::to_string(number) + ".VOB"), bytes); number++) {
        for (uint64_t place = 0; place < bytes.size(); place += dvd::kPackSize) {
            const auto* const pack = reinterpret_cast<const uint8_t*>(&bytes[place]);
            size_t position = 0;
            uint16_t start_code = 0;
            // A result other than 0 means a navigation pack, which begins a new entry. The second
            // call goes on from position and must find the other navigation packet. Position then
            // returns to 0, so that the last call sees the whole pack. A title must begin with a
            // navigation pack, or table.back() would have no entry.
            if (WalkPack(pack, position, start_code) != 0) {
                EXPECT_EQ(start_code, 0x1BF);
                EXPECT_EQ(WalkPack(pack, position, start_code), dvd::nav::kDsi - 1);
                table.emplace_back();
            }
            position = 0;
            WalkPack(pack, position, start_code, &table.back(), {place, before + place, number});
        }
        before += bytes.size();
    }
    return table;
}

} // namespace

TEST(VobuTable, IsTheSameWhileWritingAndAfterwards)
{
    const TemporaryFolder folder;
    WriteTitle(folder);
    VobuTable table;
    ASSERT_TRUE(ScanVobFiles(folder.Path(), "VTS_%.2d_%.1d.VOB", 3, table));
    const VobuTable walked = WalkAllPacks(folder);
    ASSERT_EQ(table.size(), size_t(kGroups));
    ASSERT_EQ(walked.size(), size_t(kGroups));
    EXPECT_EQ(table.back().file_number, 3);

    uint32_t next_sector = 0;
    for (int i = 0; i < kGroups; i++) {
        const VobuTableEntry& entry = table[i];
        EXPECT_EQ(entry.start_time, i * 15 * 3600 + kDelay);
        EXPECT_EQ(entry.end_time, (i + 1) * 15 * 3600 + kDelay);
        // Decoding is one picture ahead: the first group begins to decode at 18,000 - 3600 =
        // 14,400, before its start time.
        EXPECT_EQ(entry.first_decoding_time, (i * 15 - 1) * 3600 + kDelay);
        // Sectors are counted on across the files, while file_offset starts again in each.
        EXPECT_EQ(entry.start_sector, next_sector);
        EXPECT_EQ(entry.vob_id, 1);
        EXPECT_NE(entry.video_mark, 0u);
        next_sector += entry.sector_count;

        EXPECT_EQ(entry.first_audio, walked[i].first_audio);
        EXPECT_EQ(entry.start_time, walked[i].start_time);
        EXPECT_EQ(entry.first_decoding_time, walked[i].first_decoding_time);
        EXPECT_EQ(entry.start_sector, walked[i].start_sector);
        EXPECT_EQ(entry.file_offset, walked[i].file_offset);
        EXPECT_EQ(entry.file_number, walked[i].file_number);
    }

    // A menu's name has no part in it.
    ASSERT_TRUE(ScanVobFiles(folder.Path(), "VTS_%.2d_1.VOB", 3, table));
    // Without a place for the part number only the first file is read. The table still held all
    // twelve entries, so this also shows that it is replaced and not added to.
    EXPECT_LT(table.size(), size_t(kGroups));
    EXPECT_FALSE(ScanVobFiles(folder.Path(), "VTS_%.2d_%.1d.VOB", 4, table));
    // Deleted while the later parts of a long film were encoded.
    std::filesystem::remove(folder / "VTS_03_1.VOB");
    // The later parts are still there, but without the first the scan must fail.
    EXPECT_FALSE(ScanVobFiles(folder.Path(), "VTS_%.2d_%.1d.VOB", 3, table));
}

TEST(VobuTable, ReadsFilesOfOthers)
{
    const TemporaryFolder folder;
    WriteTitle(folder);
    std::string bytes;
    ASSERT_TRUE(LReadFileBytes(folder / "VTS_03_1.VOB", bytes));

    // One that was cut out of a longer film begins with some packs of the VOBU before.
    VobuTable whole, cut;
    ASSERT_TRUE(ScanVobFiles(folder.Path(), "VTS_03_1.VOB", 0, whole));
    // The five packs cut off include the first navigation pack. What is left of that VOBU can't be
    // described, so the table begins with the second, now 10,240 bytes nearer to the start of the
    // file.
    ASSERT_TRUE(LReplaceFile(folder / "cut.VOB", std::string_view(bytes).substr(5 * dvd::kPackSize)));
    ASSERT_TRUE(ScanVobFiles(folder.Path(), "cut.VOB", 0, cut));
    EXPECT_EQ(cut.size(), whole.size() - 1);
    EXPECT_EQ(cut.front().file_offset, whole[1].file_offset - 5 * dvd::kPackSize);

    VobuTableEntry entry;
    ASSERT_TRUE(ReadSingleVobu(folder / "VTS_03_1.VOB", entry));
    // The file counts as one VOBU up to its end, whatever else begins in it.
    EXPECT_EQ(entry.sector_count, bytes.size() / dvd::kPackSize);
    EXPECT_EQ(entry.start_time, kDelay);
    EXPECT_EQ(entry.vob_id, 1);
    // Here the file doesn't begin with a navigation pack, and nothing is searched for further on.
    EXPECT_FALSE(ReadSingleVobu(folder / "cut.VOB", entry));
    ASSERT_TRUE(LReplaceFile(folder / "empty.VOB", ""));
    EXPECT_FALSE(ReadSingleVobu(folder / "empty.VOB", entry));
}
