// Images as people have them, each written to a disc.

#include "discrec/writejobs/disc_tools.h"
#include "discrec/writejobs/image_check.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/recording_progress.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <optional>
#include <sstream>

namespace {

std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    // A file that cannot be opened gives an empty string, not an error.
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Each sector with what surrounds it on a CD, as some programs save one.
std::string RawSectorsOf(const std::string& image, const std::string& header, size_t size)
{
    std::string raw;
    // The size must be at least the header plus 2048, or the count of filling bytes would wrap
    // around. With a header of 16 bytes and a size of 2352, 2352 - 16 - 2048 = 288 bytes follow
    // the data.
    for (size_t at = 0; at < image.size(); at += 2048)
        raw += header + image.substr(at, 2048) + std::string(size - header.size() - 2048, 'e');
    return raw;
}

// Gives the same answer to each question, or the question's own default when it has none, and
// keeps only the text of the last one.
struct Answers : LNobody {
    explicit Answers(std::optional<int> answer = {}) : answer(answer) {} // none: presses Return
    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        asked = question.text;
        return answer.value_or(question.by_return);
    }

    std::optional<int> answer;
    std::string asked;
};

// Each test gets its own folder and burner. Make builds an image with shell tools, Write offers it
// to a new disc, and the two Expect methods then look at the data file behind that disc.
class WriteIsoToDiscTest : public testing::Test {
protected:
    // A folder "files" with 3 MB, and what the line makes of it.
    std::string Make(const std::string& shell_line)
    {
        // Works once per test, since mkdir fails on an existing folder and ends the chain. The
        // film is random, so packing hardly shrinks it.
        OutputOf("exec 2>&1; cd " + m_folder.Path() +
                 " && mkdir files && head -c 3000000 /dev/urandom >files/film && " + shell_line);
        return m_folder / "image";
    }

    BurnErrorCode Write(LPerson& person, const std::string& image)
    {
        m_burner.Insert("type dvd+r");
        // Data left by an earlier Write would otherwise pass for data of this one.
        std::filesystem::remove(m_burner.Data());
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.settings.CDLoadEject = false;
        order.choose = [](BurnOrder&, uint64_t) { return true; };
        return WriteIsoToDisc(person, order, image);
    }

    void ExpectWritten(const std::string& image) const
    {
        // More may follow the image on the disc. EXPECT_TRUE keeps megabytes of data out of the
        // failure message.
        EXPECT_TRUE(ContentOf(m_burner.Data()).starts_with(ContentOf(image)));
    }
    // Speaks of the last Write only, as each one removes the data before it starts.
    void ExpectNothingWritten() const { EXPECT_FALSE(std::filesystem::exists(m_burner.Data())); }

private:
    SimulatedBurner m_burner;
    const TemporaryFolder m_folder;
};

struct Image {
    // Becomes part of the test's name, so it must be unique and hold no spaces or punctuation.
    const char* name;
    std::string shell_line;
    // Part of the expected message; when empty, the image has to be written.
    const char* reason = ""; // not to write it
};

// GoogleTest finds this by its name and parameters, and so shows the command in a failure instead
// of the bytes of the struct.
void PrintTo(const Image& image, std::ostream* out)
{
    *out << image.shell_line;
}

class ImagesOfAllKinds : public WriteIsoToDiscTest, public testing::WithParamInterface<Image> {};

TEST_P(ImagesOfAllKinds, BecomeDiscsWhenTheyAreWhole)
{
    const std::string reason = GetParam().reason, image = Make(GetParam().shell_line);
    // With nobody to ask, a doubt about the image ends in an error instead of a question.
    LNobody script;
    const BurnErrorCode result = Write(script, image);
    EXPECT_EQ(result.code, reason.empty() ? kNoErrors : kImageNotRead);
    // An empty reason is contained in any message, so this line only tests the refused images.
    EXPECT_THAT(result.message, testing::HasSubstr(reason));
    reason.empty() ? ExpectWritten(image) : ExpectNothingWritten();
}

const std::string kIso = "genisoimage -quiet -J -o image files";
const std::string kHybrid = "xorriso -as mkisofs -quiet -append_partition 2 0xef files/film -o image files";
// Each commit ends a session, and the second adds the film once more. The image thus holds over 6
// MB, and its cut version is expected to be reported as part of 7 MB.
const std::string kSessions = "xorriso -outdev image -add files -- -commit -map files/film /again -commit";
// mkudffs formats a file that already has its size. 3M is 3145728 bytes, which the message about
// the cut image gives as 4 MB, and the 1500000 bytes left as 1 MB.
const std::string kUdf = "truncate -s 3M image && mkudffs -b 2048 image";
// Begins with && because it is appended to a command that makes the image. Without conv=notrunc,
// dd would cut the image off behind the bytes it patches.
const std::string kPromise =
    " && printf '\\203\\0\\0\\0\\0\\0\\0\\0\\377\\377\\0\\0' | dd of=image bs=1 seek=450 conv=notrunc"
    " && printf '\\125\\252' | dd of=image bs=1 seek=510 conv=notrunc";
const std::string kFloppy = " && printf '\\353\\74\\220MSDOS5.0\\0\\2\\1' | dd of=image conv=notrunc"
                            " && printf 'FAT12   ' | dd of=image bs=1 seek=54 conv=notrunc"
                            " && printf '\\125\\252' | dd of=image bs=1 seek=510 conv=notrunc";
// Goes behind kFloppy and changes the high byte of the sector size in the FAT boot sector from 2
// to 8: 8 * 256 = 2048 bytes instead of 512, which makes the image fit for a disc.
const std::string kLargeBlocks = " && printf '\\10' | dd of=image bs=1 seek=12 conv=notrunc";
// Patches the same four bytes into sectors 34 and 50, for the first at 34 * 2048 + 192 = 69824.
// The image must still count as whole.
const std::string kVideoDvd =
    "genisoimage -quiet -udf -o image files && for place in 34 50; do printf '\\377\\377\\37\\0' | "
    "dd of=image bs=1 seek=$((place * 2048 + 192)) conv=notrunc; done";
std::string Packed(const std::string& format)
{
    // 7z adds an ending for the format, which the pattern packed* catches. The archive then takes
    // the plain name image, so only its content can give it away.
    return " && 7z a -mx=1 -t" + format + " packed image && mv packed* image";
}
const std::string kHalf = " && truncate -s 1500000 image";

// Entries without a reason must be written, the others refused. genisoimage pads with 150 * 2048 =
// 307200 bytes, so cutting off just these loses nothing, while after -no-pad a cut of 2048 hits
// the last file. File systems are told apart by block size: ext with a 2 at byte 1048 has blocks
// of 1024 << 2 = 4096 bytes and is written, with 0 there it has 1024 and is refused. The music is
// 1000 * 2352 bytes long.
INSTANTIATE_TEST_SUITE_P(Written, ImagesOfAllKinds,
    testing::Values( //
        Image{"Iso", kIso}, Image{"IsoWithoutPadding", kIso + " && truncate -s -307200 image"},
        Image{"IsoWithUdf", "genisoimage -quiet -no-pad -udf -o image files"},
        Image{"IsoWithHfs", "xorriso -as mkisofs -quiet -hfsplus -o image files"}, Image{"Hybrid", kHybrid},
        Image{"HybridWithGpt", kHybrid + " -appended_part_as_gpt"},
        Image{"IsoWhosePartitionPromisesMore", kIso + kPromise},
        Image{"VideoDvdWhoseRecorderGaveItTheSizeOfTheDisc", kVideoDvd}, Image{"TwoSessions", kSessions},
        Image{"Udf", kUdf}, Image{"Unknown", "head -c 1000000 files/film >image"},
        Image{"HalfAnIso", kIso + kHalf, "image is incomplete: 1 of 4 MB are there"},
        Image{"IsoWithoutTheEndOfItsLastFile",
            "genisoimage -quiet -no-pad -J -o image files && truncate -s -2048 image",
            "image is incomplete: its end is missing"},
        Image{"HalfAHybrid", kHybrid + kHalf, "image is incomplete: 1 of 4 MB are there"},
        Image{"HalfOfTwoSessions", kSessions + kHalf, "image is incomplete: 1 of 7 MB are there"},
        Image{"HalfAnUdf", kUdf + kHalf, "image is incomplete: 1 of 4 MB are there"},
        Image{"Gzip", kIso + Packed("gzip"), "image is packed"},
        Image{"Bzip2", kIso + Packed("bzip2"), "image is packed"}, Image{"Xz", kIso + Packed("xz"), "image is packed"},
        Image{"Zip", kIso + Packed("zip"), "image is packed"},
        Image{"SevenZip", kIso + Packed("7z"), "image is packed"},
        Image{"Dmg", "(cat files/film; printf koly; head -c 508 /dev/zero) >image", "image is packed"},
        Image{"Ecm", "(printf ECM; cat files/film) >image", "image is packed"},
        Image{"VirtualDisk", "(printf 'QFI\\373'; cat files/film) >image", "image is packed"},
        Image{"WebPage", "printf '\n<!DOCTYPE html>\n<title>Too large to scan</title>' >image", "image is no image"},
        Image{"Photo", "(printf '\\377\\330\\377\\340'; cat files/film) >image", "image is no image of a disc"},
        Image{
            "PhotoOfAPhone", "(printf '\\0\\0\\0\\30ftypheic'; cat files/film) >image", "image is no image of a disc"},
        Image{"AnswerOfAServer", "echo 'Not Found' >image", "image is too small for an image"},
        Image{"ForMemorySticks", "truncate -s 2M image" + kPromise, "image is made for memory sticks"},
        Image{
            "ForFloppyDisks", "truncate -s 1440K image" + kFloppy, "image is made for memory sticks, cards or floppy"},
        Image{"Fat32OfMemorySticks",
            "truncate -s 2M image && printf '\\0\\2' | dd of=image bs=1 seek=11 conv=notrunc"
            " && printf FAT32 | dd of=image bs=1 seek=82 conv=notrunc",
            "image is made for memory sticks"},
        Image{"UdfOfMemorySticks", "truncate -s 3M image && mkudffs -b 512 image", "image is made for memory sticks"},
        Image{"UdfOfLargerBlocks", "truncate -s 3M image && mkudffs -b 1024 image", "image is made for memory sticks"},
        Image{"ExtOfMemorySticks",
            "truncate -s 2M image && printf '\\123\\357' | dd of=image bs=1 seek=1080 conv=notrunc",
            "image is made for memory sticks"},
        Image{"ExFatOfMemorySticks",
            "truncate -s 2M image && printf EXFAT | dd of=image bs=1 seek=3 conv=notrunc"
            " && printf '\\11' | dd of=image bs=1 seek=108 conv=notrunc",
            "image is made for memory sticks"},
        Image{"DvdRamWithExt", "truncate -s 2M image && printf '\\123\\357' | dd of=image bs=1 seek=1080 conv=notrunc"
                               " && printf '\\2' | dd of=image bs=1 seek=1048 conv=notrunc"},
        Image{"DvdRamWithFat", "truncate -s 1440K image" + kFloppy + kLargeBlocks},
        Image{"IsoBehindAPause", kIso + " && (head -c 307200 /dev/zero; cat image) >late && mv late image",
            "image begins with the pause"},
        Image{"StillDownloaded", kIso + " && touch image.aria2", "image is incomplete: it is still being downloaded"},
        Image{"Music", "head -c 2352000 files/film >image", "image holds raw CD sectors"}),
    [](const auto& info) { return info.param.name; });

TEST_F(WriteIsoToDiscTest, AsksWhetherHalfAnImageIsWantedAndThenHalfADisc)
{
    const std::string image = Make("genisoimage -quiet -o image files && truncate -s 1500000 image");
    // The first agrees to go on, the second takes the default, which is expected to cancel.
    Answers write(0), hasty;
    EXPECT_EQ(Write(hasty, image), kCanceled);
    EXPECT_THAT(hasty.asked, testing::HasSubstr("image is incomplete"));
    ExpectNothingWritten();
    EXPECT_EQ(Write(write, image), kNoErrors);
    ExpectWritten(image);

    // Needs the disc of the Write before, which now holds the half image, so the copy has to ask
    // about it as well.
    BurnOrder order;
    order.settings.CDDrive = 0;
    EXPECT_EQ(CopyDisc(hasty, order), kCanceled);
    EXPECT_THAT(hasty.asked, testing::HasSubstr("The disc is incomplete"));
}

TEST_F(WriteIsoToDiscTest, AsksBeforeAFilmIsWrittenLikeAnImage)
{
    // The same kind of random bytes is written as the case Unknown above, so here it is the ending
    // of the name that raises the question.
    const std::string image = Make("cp files/film image"), film = image + ".mp4";
    std::filesystem::rename(image, film);
    Answers hasty;
    EXPECT_EQ(Write(hasty, film), kCanceled);
    EXPECT_THAT(hasty.asked, testing::HasSubstr("image.mp4 is no image of a disc"));
    ExpectNothingWritten();

    std::filesystem::rename(film, image + ".nrg"); // of a music CD
    LNobody script;
    EXPECT_THAT(Write(script, image + ".nrg").message, testing::HasSubstr("only be burned with the program"));
    std::filesystem::rename(image + ".nrg", image + ".cue");
    EXPECT_THAT(Write(script, image + ".cue").message, testing::HasSubstr("the image beside it. Choose that one"));
    ExpectNothingWritten();
}

TEST_F(WriteIsoToDiscTest, CanBeCancelledWhileTheFolderDoesNotAnswer)
{
    // Answers 0, which would agree to go on, so the cancelling can only come from Watch.
    struct : Answers {
        using Answers::Answers;
        LTaskResult Watch(const LLongTask& task) override
        {
            CancellableTask running(task.run);
            // Shows that the task really hangs before it is told to end; otherwise the test would
            // pass without cancelling anything.
            EXPECT_FALSE(running.Finished().Wait(500));
            EXPECT_TRUE(running.EndsWithin(5000));
            return running.Result();
        }
    } impatient(0);
    const std::string image = Make("genisoimage -quiet -o image files && touch image.hangs");
    EXPECT_EQ(Write(impatient, image), kCanceled);
    // Its presence is what holds up the task, so it goes before the folder is looked at and
    // cleared away.
    std::filesystem::remove(image + ".hangs");
    ExpectNothingWritten();
}

TEST_F(WriteIsoToDiscTest, NeverTakesRawSectors)
{
    const std::string image = Make("genisoimage -quiet -o image files"), data = ContentOf(image);
    // A sync pattern of 12 bytes, an address of 3 and the mode make 16. The length 5 is given
    // because the literal contains zeros, at the first of which the string would end.
    const std::string mark = '\0' + std::string(10, '\xff') + std::string("\0\0\2\0\1", 5), no_mark(8, '\0');
    const std::string pause(150 * 2352, '\0');
    // Covers whole sectors, sectors with 96 more bytes (2352 + 96 = 2448), sectors without sync
    // and address, and two images behind a pause of 150 sectors. The last has one mark before
    // plain data, so the mark alone must suffice.
    for (const auto& [raw, size] :
        {std::pair(RawSectorsOf(data, mark, 2352), "2352"), {RawSectorsOf(data, mark, 2448), "2448"},
            {RawSectorsOf(data, no_mark, 2336), "2336"}, {pause + RawSectorsOf(data, mark, 2352), "2352"},
            {std::string(150 * 2448, '\0') + RawSectorsOf(data, mark, 2448), "2448"}, {mark + data, "2352"}}) {
        // The temporary stream closes at the end of this statement, so the file is complete before
        // Write reads it.
        std::ofstream(image, std::ios::binary) << raw;
        // Would agree to any question, so the refusal must come without a choice.
        Answers write(0);
        const BurnErrorCode result = Write(write, image);
        EXPECT_EQ(result, kImageNotRead);
        EXPECT_THAT(result.message, testing::HasSubstr(std::string("raw CD sectors of ") + size));
        ExpectNothingWritten();
    }
}

// One in 128 could be of blocks of data, too.
TEST_F(WriteIsoToDiscTest, NeverTakesMusicOfAnyLength)
{
    // 301056 is 128 * 2352 and also 147 * 2048, the smallest length that fits both sector sizes,
    // so the length alone cannot tell music from data.
    const std::string image = Make("head -c 301056 files/film >image.bin") + ".bin";
    Answers write(0);
    EXPECT_THAT(Write(write, image).message, testing::HasSubstr("raw CD sectors"));
    ExpectNothingWritten();
}

TEST(ReasonsAgainstAnImage, AreThatItWouldReplaceADisk)
{
    // Taking the error code keeps an unreadable /dev from throwing: the loop then finds nothing
    // and the test is skipped.
    std::error_code failed;
    std::filesystem::path disk;
    for (const auto& device : std::filesystem::directory_iterator("/dev", failed))
        if (device.is_block_file(failed))
            disk = device.path();
    if (disk.empty())
        GTEST_SKIP() << "no disk is visible here";
    // Only asks for the reason and starts no write, so the disk found is not written to by this
    // test.
    EXPECT_THAT(FindReasonAgainstImage(disk, 0).message, testing::HasSubstr("this is a disk"));
}

} // namespace
