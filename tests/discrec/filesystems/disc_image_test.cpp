/*
 * Checks the images that DiscImage makes, mostly by reading them with other programs. Plan takes
 * the tree of files, fixes their places and notes what will be missing; Write or WriteSparse then
 * copies the contents and lists files that were unreadable or changed. Many tests alter the source
 * between these two steps, or through Meanwhile during the second, since the layout has to stay as
 * planned whatever happens to the files.
 */
#include "discrec/filesystems/image_output.h"
#include "discrec/filesystems/source_tree.h"
#include "foundation/files/work_folder.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "support/comma_locale.h"
#include "support/command.h"
#include "support/small_volume.h"

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <map>
#include <sstream>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <utility>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// For paths without a single quote in them; the shell takes everything else between such quotes
// literally.
static std::string Quoted(const std::string& path)
{
    return "'" + path + "'";
}

static void ExpectExtractable(SourceTree& source, DiskType disc_type)
{
    SCOPED_TRACE(disc_type);
    TemporaryFolder folder;
    WriteImage(source.Compilation(), {.disc_type = disc_type}, folder / "image.iso");
    OutputOf("7z x -y -o" + Quoted(folder / "out") + " " + Quoted(folder / "image.iso"));
    // diff prints nothing when both trees agree, and it also tells of files and empty folders that
    // are on one side only.
    EXPECT_EQ(OutputOf("diff -r " + Quoted(source.Path()) + " " + Quoted(folder / "out")), "");
    // Times are compared to the minute and for files only. The list is sorted because find
    // promises no order.
    const std::string times = " && find . -type f -printf '%P %TY-%Tm-%Td %TH:%TM\n' | sort";
    EXPECT_EQ(OutputOf("cd " + Quoted(folder / "out") + times), OutputOf("cd " + Quoted(source.Path()) + times));
}

TEST(DiscImage, IsExtractedUnchangedByAnotherProgram)
{
    SourceTree source;
    source.WriteFile("hello.txt", "hello");
    source.WriteFile("empty", "");
    source.WriteFile("exactly one sector", std::string(2048, 'x'));
    source.WriteFile("\xC3\x9C\x6E\xC3\xAF\xF0\x9F\x92\xBF/\xE6\x96\x87.txt", "letters of all countries");
    source.WriteFile("some/folders/deep/file.tar.gz", std::string(3'000'000, 'y'));
    source.MakeFolder("empty folder");
    OutputOf("touch -d @0 " + Quoted(source / "empty")); // as archives without times leave them
    for (DiskType type : {kVideoDvd, kVideoBluRay, kDataCd, kDataCdUdf, kDataCdHybrid, kDataBluRayUdf})
        ExpectExtractable(source, type);
}

TEST(DiscImageSlow, HoldsSeventyThousandFilesInOneFolder)
{
    SourceTree source;
    // More files than a 16-bit number can count, which ends at 65,535.
    for (int i = 0; i < 70'000; ++i)
        source.WriteFile("folder/file " + std::to_string(i), std::to_string(i));
    for (DiskType type : {kDataCdHybrid, kDataBluRayUdf})
        ExpectExtractable(source, type);
}

TEST(DiscImage, HasNoFaultThatCheckersFind)
{
    SourceTree source;
    // This name and the next agree in their first 30 characters, so shortened forms of them could
    // fall together and must be kept apart.
    source.WriteFile("a long name with small letters.text", "1");
    source.WriteFile("a long name with small letters and more.text", "2");
    source.WriteFile("folder/file", std::string(5000, 'x'));
    TemporaryFolder folder;
    const std::string image = folder / "image.iso";

    WriteImage(source.Compilation(), {.disc_type = kDataCdHybrid}, image);
    EXPECT_THAT(OutputOf("isovfy " + Quoted(image)), HasSubstr("No errors found"));
    EXPECT_THAT(OutputOf("xorriso -indev " + Quoted(image) + " -find 2>&1"), HasSubstr("'./folder/file'"));
    EXPECT_THAT(OutputOf("/usr/bin/python3 -c \"import pycdlib, sys; disc = pycdlib.PyCdlib(); disc.open(sys.argv[1]);"
                         "print(disc.has_joliet(), disc.has_udf(), list(disc.walk(udf_path='/folder')))\" " +
                         Quoted(image)),
        HasSubstr("True True [('/folder', [], ['file'])]"));

    struct Case {
        DiskType disc_type;
        const char* revision;
    };
    // The three files are the two with long names and the one in the folder; the two folders are
    // the root and "folder". Leaving out the first letter of "arning" finds a warning in capitals
    // or small letters.
    for (const Case& c :
        {Case{kDataCdHybrid, "1.02"}, {kDataDvdUdf, "1.02"}, {kVideoBluRay, "2.50"}, {kDataBluRayUdf, "2.50"}}) {
        WriteImage(source.Compilation(), {.disc_type = c.disc_type}, image);
        EXPECT_THAT(OutputOf("udfinfo " + Quoted(image) + " 2>&1"),
            AllOf(HasSubstr(std::string("udfrev=") + c.revision), HasSubstr("label=My Disc"), HasSubstr("numfiles=3"),
                HasSubstr("numdirs=2"), HasSubstr("integrity=closed"), Not(HasSubstr("arning"))));
    }
}

// What the descriptors at the beginning of an image announce.
static std::string FileSystemsOf(const std::string& image)
{
    std::ifstream file(image, std::ios::binary);
    std::string sector(2048, '\0'), found;
    // Goes through the descriptors from sector 16 on, one to a sector, until one has no name. The
    // type that ends the ISO 9660 set is passed over, because the UDF descriptors follow it. A
    // hybrid disc with CD001 of type 1, CD001 of type 2 and then NSR02 gives "ISO Joliet UDF1 ".
    for (file.seekg(16 * 2048); file.read(sector.data(), 2048) && sector[1] != 0;) {
        const std::string name = sector.substr(1, 5);
        if (name == "CD001" && sector[0] == 1)
            found += "ISO ";
        else if (name == "CD001" && sector[0] == 2)
            found += "Joliet ";
        else if (name == "NSR02" || name == "NSR03")
            found += name == "NSR02" ? "UDF1 " : "UDF2 ";
    }
    return found;
}

TEST(DiscImage, HasTheFileSystemsOfItsType)
{
    const std::vector<std::pair<const char*, std::vector<DiskType>>> types = {
        {"ISO Joliet ", {kDataCd, kDataDvd, kDataHdDvd, kDataBluRay, kDiscImage, kMp3Cd, kMp3Dvd}},
        {"UDF1 ", {kDataCdUdf, kDataDvdUdf}}, {"UDF2 ", {kVideoBluRay, kDataHdDvdUdf, kDataBluRayUdf}},
        {"ISO Joliet UDF1 ", {kDataCdHybrid, kDataDvdHybrid, kDataHdDvdHybrid, kDataBluRayHybrid}},
        {"ISO UDF1 ", {kVideoDvd}}};
    TemporaryFolder folder;
    for (const auto& [file_systems, codes] : types) {
        for (DiskType type : codes) {
            // The tree is empty, so the type of the disc alone decides which file systems appear.
            WriteImage(LAbstractFileSystem(), {.disc_type = type}, folder / "image.iso");
            EXPECT_EQ(FileSystemsOf(folder / "image.iso"), file_systems) << type;
        }
    }
}

// The place of a file's content and its size, as ISO 9660 tells it.
static std::pair<unsigned, unsigned> ExtentOf(const std::string& image, const std::string& name)
{
    std::istringstream lines(OutputOf("isoinfo -l -i " + Quoted(image)));
    for (std::string line; std::getline(lines, line);) {
        // The space in front and the version behind make sure that the whole name matches, not a
        // part of a longer one.
        if (line.find(" " + name + ";1") == line.npos)
            continue;
        unsigned size = 0, sector = 0;
        // Skips the rights and three numbers, reads the size, skips the three parts of the date
        // and reads the sector behind the bracket. The size comes first in the line but second in
        // the result.
        sscanf(line.c_str(), "%*s %*u %*u %*u %u %*s %*u %*u [ %u", &size, &sector);
        return {sector, size};
    }
    ADD_FAILURE() << name << " is not there";
    return {};
}

TEST(DiscImage, PutsTheFilesOfDvdVideoWherePlayersLook)
{
    const std::vector<std::string> in_order = {"VIDEO_TS.IFO", "VIDEO_TS.VOB", "VIDEO_TS.BUP", "VTS_01_0.IFO",
        "VTS_01_0.VOB", "VTS_01_1.VOB", "VTS_01_2.VOB", "VTS_01_0.BUP", "VTS_02_0.IFO", "VTS_02_1.VOB", "VTS_02_0.BUP"};
    const CommaLocale turkish("tr_TR"); // where the C library doesn't take "ifo" for "IFO"
    for (const bool in_small_letters : {false, true}) {
        SourceTree source;
        source.MakeFolder("AUDIO_TS");
        // The size depends on the last letter of the name in capitals: O is 79 and 79 % 7 = 2, so
        // an IFO file has 3 sectors, while B and P give 4. Whole sectors are needed, as the loop
        // below divides by 2048 to find where the next file starts.
        for (const std::string& name : in_order)
            source.WriteFile("VIDEO_TS/" + (in_small_letters ? LStrToLower(name) : name),
                std::string(2048 * (1 + name.back() % 7), 'x'));
        TemporaryFolder folder;
        WriteImage(source.Compilation(), {.disc_type = kVideoDvd}, folder / "image.iso");

        // The first file sets the start and is then compared with itself, so the order and the
        // absence of gaps are checked, not the absolute place.
        auto [next, size] = ExtentOf(folder / "image.iso", in_order[0]);
        for (const std::string& name : in_order) {
            // Capitals are looked for in both rounds, so names in small letters have to arrive on
            // the disc in capitals.
            const auto [sector, size] = ExtentOf(folder / "image.iso", name);
            EXPECT_EQ(sector, next) << name;
            next = sector + size / 2048;
        }
    }
}

// A file of tables with these numbers in it, by their places.
static std::string DvdTables(const char* name, size_t sector_count, const std::map<size_t, uint32_t>& numbers)
{
    std::string tables(sector_count * 2048, '\0');
    tables.replace(0, strlen(name), name);
    // Each number takes four bytes with the highest first, as DVD tables have them: 40 at place 12
    // becomes 0, 0, 0, 40 in bytes 12 to 15.
    for (const auto& [place, number] : numbers) {
        for (int byte = 0; byte < 4; ++byte)
            tables[place + byte] = char(number >> (24 - 8 * byte));
    }
    return tables;
}

TEST(DiscImage, KeepsTheGapsThatDvdVideoTablesTellOf)
{
    constexpr size_t kLastSector = 12, kTitles = 196, kTitleSet = 2048 + 8 + 4, kTitleSetStart = 2048 + 8 + 8;
    // The last sector is 31, counted from the start of these tables, and the copy in the BUP file
    // has 2 sectors, so it begins at 30. The table of titles lies in sector 1, hence the 2048 in
    // the places. 1 << 8 puts a 1 into the third of four bytes, the number of the title set, and
    // that set starts at sector 40.
    const std::string disc_tables =
        DvdTables("DVDVIDEO-VMG", 2, {{kLastSector, 31}, {kTitles, 1}, {kTitleSet, 1 << 8}, {kTitleSetStart, 40}});
    // These numbers count from the start of the title set. Its films begin 16 sectors in, and its
    // BUP file of one sector is also its last, 49. Without regard to the tables the VOB file would
    // follow the IFO file directly, at 40 + 1.
    const std::string title_tables = DvdTables("DVDVIDEO-VTS", 1, {{kLastSector, 49}, {kTitles, 16}});
    SourceTree source;
    source.WriteFile("VIDEO_TS/VIDEO_TS.IFO", disc_tables);
    source.WriteFile("VIDEO_TS/VIDEO_TS.BUP", disc_tables);
    source.WriteFile("VIDEO_TS/VTS_01_0.IFO", title_tables);
    source.WriteFile("VIDEO_TS/VTS_01_0.BUP", title_tables);
    source.WriteFile("VIDEO_TS/VTS_01_1.VOB", std::string(2048, 'v'));
    TemporaryFolder folder;
    WriteImage(source.Compilation(), {.disc_type = kVideoDvd}, folder / "image.iso");

    const unsigned start = ExtentOf(folder / "image.iso", "VIDEO_TS.IFO").first;
    EXPECT_EQ(ExtentOf(folder / "image.iso", "VIDEO_TS.BUP").first, start + 30);
    EXPECT_EQ(ExtentOf(folder / "image.iso", "VTS_01_0.IFO").first, start + 40);
    EXPECT_EQ(ExtentOf(folder / "image.iso", "VTS_01_1.VOB").first, start + 40 + 16);
    EXPECT_EQ(ExtentOf(folder / "image.iso", "VTS_01_0.BUP").first, start + 40 + 49);
}

TEST(DiscImage, FillsADiscToItsLastSector)
{
    struct Case {
        DiskType disc_type;
        uint32_t capacity;
    };
    for (const Case& c : std::vector<Case>{{kDataCd, 359'849}, {kDataCdHybrid, 359'849}, {kDataDvdUdf, 2'295'104},
             {kDataDvdUdf, 2'298'496}, {kVideoDvd, 4'173'824}, {kDataBluRayUdf, 12'219'392},
             {kVideoBluRay, 24'438'784}}) {
        SCOPED_TRACE(LFormat("type %d, %u sectors", int(c.disc_type), c.capacity));
        const auto sector_count = [&](SourceTree& source) {
            LNullTaskProgress progress;
            DiscImageNotes notes;
            DiscImage image;
            EXPECT_EQ(image.Plan(progress, source.Compilation(), {.disc_type = c.disc_type}, notes), LTaskResult::Done);
            return image.SectorCount();
        };
        // The sectors besides those of the file, rounded up to what the drive writes at once.
        SourceTree source;
        // The factor is widened before it is multiplied, since 2,295,104 sectors are already more
        // bytes than 32 bits can hold. Sparse files make even the size of a Blu-ray disc cheap to
        // test.
        source.WriteSparseFile("file", uint64_t(c.capacity / 2) * 2048);
        const uint32_t others = sector_count(source) - c.capacity / 2;
        // If the rest takes n sectors, a file of capacity - n must fill the disc exactly. This
        // holds only if the rest doesn't grow with the file.
        source.WriteSparseFile("file", uint64_t(c.capacity - others) * 2048);
        EXPECT_EQ(sector_count(source), c.capacity);
        // The odd byte needs a sector of its own, so the file is 33 sectors longer than what fits.
        source.WriteSparseFile("file", uint64_t(c.capacity - others + 32) * 2048 + 1);
        EXPECT_GT(sector_count(source), c.capacity);
    }
}

// As a full disk leaves them, or a power cut. Logs begin anew.
TEST(DiscImage, TellsOfPhotosThatAreEmptyNow)
{
    SourceTree source;
    for (const char* name : {"sea.jpg", "log"})
        source.WriteFile(name, "content");
    // The tree is taken while both files have 7 bytes and they are emptied afterwards, so the plan
    // meets sizes that differ from the listed ones.
    const LAbstractFileSystem& files = source.Compilation();
    for (const char* name : {"sea.jpg", "log"})
        std::filesystem::resize_file(source / name, 0);
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    image.Plan(progress, files, {.disc_type = kDataDvd}, notes);
    EXPECT_THAT(notes, ElementsAre(HasSubstr("sea.jpg\" cannot be read: this file is empty now")));
}

TEST(DiscImage, TellsOfFilesThatChangeAndKeepsTheOthersInPlace)
{
    SourceTree source;
    // Each file is filled with the first letter of its path, so the extracted content tells which
    // file it came from, even if another now has its name.
    for (const char* name : {"a gone", "b pipe", "c shorter", "d longer", "e replaced by a folder", "f untouched",
             "g renamed", "h old/photo", "i moved", "j first", "k second", "New Folder/photo"})
        source.WriteFile(name, std::string(5000, name[0]));
    // This file later swaps names with "j first". Both have 5000 bytes, so a different time is
    // needed to tell them apart.
    std::filesystem::last_write_time(
        source / "k second", std::filesystem::file_time_type::clock::now() - std::chrono::minutes(7));
    TemporaryFolder folder;

    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {.disc_type = kDataDvdUdf}, notes), LTaskResult::Done);
    EXPECT_THAT(notes, IsEmpty());

    std::filesystem::remove(source / "a gone");
    std::filesystem::remove(source / "b pipe");
    // Opening a pipe for reading normally waits until somebody writes to it, so the image must not
    // simply open whatever has the name.
    ASSERT_EQ(mkfifo((source / "b pipe").c_str(), 0600), 0);
    std::filesystem::resize_file(source / "c shorter", 3000);
    std::filesystem::resize_file(source / "d longer", 9000);
    std::filesystem::remove(source / "e replaced by a folder");
    source.MakeFolder("e replaced by a folder");
    // The original photo lives on in another folder, and a new file takes its old path below. The
    // image is expected to find the original, as the letter N shows at the end.
    std::filesystem::rename(source / "New Folder", folder / "Rome");
    std::filesystem::rename(source / "g renamed", source / "sea");
    std::filesystem::rename(source / "j first", source / "x");
    std::filesystem::rename(source / "k second", source / "j first");
    std::filesystem::rename(source / "x", source / "k second");
    source.MakeFolder("best");
    std::filesystem::rename(source / "i moved", source / "best/photo");
    std::filesystem::remove_all(source / "h old");
    sleep(1); // folders tell seconds
    // The new files have the size of the old ones but another time. For "h old/photo" the original
    // is deleted, so there is nothing left to find and the newcomer must be refused.
    for (const char* name : {"New Folder/photo", "h old/photo"}) {
        source.WriteFile(name, std::string(5000, 'x'));
        std::filesystem::last_write_time(
            source / name, std::filesystem::file_time_type::clock::now() - std::chrono::minutes(2));
    }

    const DamagedFiles damaged = WriteSparse(image, folder / "image.iso");
    EXPECT_THAT(
        damaged.unreadable, ElementsAre(HasSubstr("a gone"), HasSubstr("b pipe"), HasSubstr("e replaced"),
                                HasSubstr("h old/photo\" could not be read: another file has taken its place")));
    EXPECT_THAT(damaged.changed, ElementsAre(HasSubstr("c shorter"), HasSubstr("d longer")));

    OutputOf("7z x -y -o" + Quoted(folder / "out") + " " + Quoted(folder / "image.iso"));
    const auto content = [&](const char* name) {
        std::ifstream file(folder / "out" + "/" + name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    // An unreadable file keeps its planned 5000 bytes as zeros, and a shorter one is filled up
    // with them, so the files behind stay in place. Of a longer one the planned length is taken.
    EXPECT_EQ(content("a gone"), std::string(5000, '\0'));
    EXPECT_EQ(content("b pipe"), std::string(5000, '\0'));
    EXPECT_EQ(content("c shorter"), std::string(3000, 'c') + std::string(2000, '\0'));
    EXPECT_EQ(content("d longer"), std::string(5000, 'd'));
    EXPECT_EQ(content("f untouched"), std::string(5000, 'f'));
    EXPECT_EQ(content("g renamed"), std::string(5000, 'g'));
    EXPECT_EQ(content("h old/photo"), std::string(5000, '\0'));
    EXPECT_EQ(content("i moved"), std::string(5000, 'i'));
    EXPECT_EQ(content("j first"), std::string(5000, 'j'));
    EXPECT_EQ(content("k second"), std::string(5000, 'k'));
    EXPECT_EQ(content("New Folder/photo"), std::string(5000, 'N'));
}

TEST(DiscImage, KnowsPhotosOfOneSecondByTheirNumbersOnTheDisk)
{
    SourceTree source;
    LAbstractFileSystem compilation;
    for (const char* name : {"1", "2"}) {
        source.WriteFile(name, name);
        const std::string path = source / name;
        const LFolderMark mark = LFindFolderMark(LGetFolderFromPath(path));
        LFileSystemNode* photo = compilation.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(path, false, 1, 0));
        // Both photos have one byte, so their size tells nothing. The number noted here stays with
        // the file when mv swaps the names: the disc must give "12", while going by the names
        // would give "21".
        photo->SetListed({.folder = mark, .id = LFindFileId(path, mark)});
    }
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, compilation, {.disc_type = kDataDvdUdf}, notes), LTaskResult::Done);
    OutputOf("cd " + source.Path() + "; mv 1 x; mv 2 1; mv x 2");
    const TemporaryFolder folder;
    WriteSparse(image, folder / "image.iso");
    EXPECT_EQ(OutputOf("7z e -so " + (folder / "image.iso")), "12");
}

// Does something once, in the middle of the image.
struct Meanwhile : ImageOutput {
    explicit Meanwhile(std::function<void()> action) : action(std::move(action)) {}
    // Hands out the same block again and again, so what is written is thrown away and an image of
    // any size needs 1 MiB.
    std::span<char> Room() override { return block; }
    void Advance(size_t byte_count) override
    {
        m_position += byte_count;
        // The action is emptied before it runs, which keeps it from running twice. Tests can
        // therefore look at it afterwards to see whether it ran at all.
        if (m_position > 5'000'000 && action)
            std::exchange(action, {})();
    }

    std::function<void()> action;
    std::vector<char> block = std::vector<char>(1 << 20);
};

TEST(DiscImage, TellsOfAFileThatAnotherProgramWritesTo)
{
    SourceTree source;
    source.WriteFile("container", std::string(10'000'000, 'c'));
    source.WriteFile("untouched", "u");
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, source.Compilation(), {.disc_type = kDataDvdUdf}, notes), LTaskResult::Done);

    const std::string path = source / "container";
    // The new bytes go to the start of the file, most likely after they were copied, and leave its
    // size as it was. In the second round the old time is put back as well, so size and time
    // together cannot reveal the change.
    for (const bool hides_it : {false, true}) {
        Meanwhile output([&, time = std::filesystem::last_write_time(path)] {
            std::fstream(path).write("new", 3);
            if (hides_it)
                std::filesystem::last_write_time(path, time);
            else // new rights alone are harmless
                std::filesystem::permissions(
                    path, std::filesystem::perms::others_write, std::filesystem::perm_options::add);
        });
        DamagedFiles damaged;
        image.Write(output, damaged);
        EXPECT_THAT(damaged.changed, ElementsAre(HasSubstr("container"))) << hides_it;
        EXPECT_THAT(damaged.unreadable, IsEmpty());
    }

    // The order matters: "older link" removes what "link" made, and "deletion" comes last because
    // no later case would find the file. One plan serves them all, although the rounds above have
    // already overwritten the first bytes of the container; that alone must not be reported here.
    const std::pair<const char*, std::function<void()>> harmless[] = {
        {"tag", [&] { setxattr(path.c_str(), "user.xdg.tags", "burned", 6, 0); }},
        {"right", [&] { std::filesystem::permissions(path, std::filesystem::perms::owner_all); }},
        {"link", [&] { std::filesystem::create_hard_link(path, source / "link"); }},
        {"older link", [&] { std::filesystem::remove(source / "link"); }},
        {"new version",
            [&] {
                std::filesystem::copy_file(path, source / "new");
                std::filesystem::rename(source / "new", path);
            }},
        {"move", [&] { std::filesystem::rename(path, source / "moved"); }},
        {"deletion", [&] { std::filesystem::remove(path); }},
    };
    for (const auto& [name, action] : harmless) {
        Meanwhile output(action);
        DamagedFiles damaged;
        image.Write(output, damaged);
        // Without this check a case would also pass if its action had never run.
        EXPECT_FALSE(output.action);
        EXPECT_THAT(damaged.changed, IsEmpty()) << name << ": its whole content is on the disc";
        if (std::filesystem::exists(source / "moved"))
            std::filesystem::rename(source / "moved", path);
    }
}

// Some sticks lose contact for a moment, and are in the same place afterwards. And nobody needs one any more while the
// disc is finished and compared.
TEST(DiscImage, FindsAStickThatWasPluggedInAgainAndLetsGoOfIt)
{
    const TemporaryFolder folder;
    OnSmallVolume(1 << 20, [&folder](const std::string& stick) {
        const std::string path = stick + "/photo";
        LAbstractFileSystem compilation("PHOTOS");
        compilation.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(path, false, 5, 0));
        for (const bool is_unplugged : {false, true}) {
            SCOPED_TRACE(is_unplugged);
            std::ofstream(path) << "photo";
            LNullTaskProgress progress;
            DiscImageNotes notes;
            DiscImage image;
            ASSERT_EQ(image.Plan(progress, compilation, {.disc_type = kDataCd}, notes), LTaskResult::Done);
            if (is_unplugged) {
                // Has 5 bytes like the real photo, so the size cannot show which of the two was
                // read.
                std::ofstream(path) << "error"; // as reading it would end there
                // MNT_DETACH takes the volume out of the tree even if a file on it is still open.
                // The old file may thus remain readable through an open handle, while the path
                // leads to the new volume.
                EXPECT_EQ(umount2(stick.c_str(), MNT_DETACH), 0);
                EXPECT_EQ(mount("none", stick.c_str(), "tmpfs", 0, nullptr), 0);
                std::ofstream(path) << "photo";
            }
            EXPECT_THAT(WriteSparse(image, folder / "image.iso").unreadable, IsEmpty());
            EXPECT_EQ(OutputOf("7z x -so " + Quoted(folder / "image.iso") + " photo"), "photo");
            // A plain umount fails while a file on the volume is open. The image object still
            // exists here, so success shows that it has closed its files after the writing.
            EXPECT_EQ(umount(stick.c_str()), 0) << strerror(errno);
            EXPECT_EQ(mount("none", stick.c_str(), "tmpfs", 0, nullptr), 0);
        }
    });
}

// The server of a Windows share does that a second after the film there is finished.
TEST(DiscImage, TakesAFilmThatWasMadeForItAsGoodThoughItsTimeChanges)
{
    const TemporaryFolder temporary;
    const LWorkFolder folder = LWorkFolder::Create(temporary.Path());
    const std::string path = folder.Path() + "/film";
    std::ofstream(path) << std::string(10'000'000, 'f');
    LAbstractFileSystem compilation("FILM");
    compilation.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(path, false, 10'000'000, 0));
    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    ASSERT_EQ(image.Plan(progress, compilation, {.disc_type = kDataDvdUdf}, notes), LTaskResult::Done);
    // The content stays the same and only the time moves. The film lies in an LWorkFolder, and for
    // such a file the new time must not count as a change.
    Meanwhile output([&] { std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now()); });
    DamagedFiles damaged;
    image.Write(output, damaged);
    EXPECT_FALSE(output.action);
    EXPECT_THAT(damaged.changed, IsEmpty());
}

TEST(DiscImage, NamesBeforehandWhatWillBeMissingOrRenamed)
{
    SourceTree source;
    source.WriteFile("gone", "1");
    source.WriteFile("what?", "2");
    // With its ending this name has 74 characters, more than the 64 that Joliet allows.
    source.WriteFile(std::string(70, 'x') + ".mp3", "3");
    // The first letter is UTF-8 and the later one a single byte, so the name as a whole is not
    // valid UTF-8. The disc gets both letters properly.
    source.WriteFile("Über M\xFCnchen", "4"); // as Windows once wrote it
    source.WriteFile("only in the cloud", "");
    const LAbstractFileSystem& compilation = source.Compilation();
    std::filesystem::remove(source / "gone");
    std::filesystem::remove(source / "only in the cloud");
    // Files in /proc state a size of 0 but give text when read. The size therefore agrees with the
    // empty file in the list, and still the plan has to name it.
    std::filesystem::create_symlink("/proc/self/status", source / "only in the cloud"); // seems empty, too

    LNullTaskProgress progress;
    DiscImageNotes notes;
    DiscImage image;
    // Files that cannot be read lead to notes but do not make the plan fail.
    EXPECT_EQ(image.Plan(progress, compilation, {.disc_type = kDataCd}, notes), LTaskResult::Done);
    EXPECT_THAT(notes, testing::UnorderedElementsAre(HasSubstr("gone\" cannot be read: No such file"),
                           HasSubstr("only in the cloud\" cannot be read")));
    EXPECT_THAT(image.ChangedNames(),
        testing::UnorderedElementsAre(HasSubstr("\"what?\" is called \"what_\""),
            HasSubstr(std::string(60, 'x') + ".mp3\""), HasSubstr("\" is called \"Über München\"")));
}

TEST(DiscImage, RefusesWhatTheFileSystemsCannotHold)
{
    LNullTaskProgress progress;
    DiscImage image;

    LAbstractFileSystem many_folders;
    // ISO 9660 numbers folders with 16 bits in its path table, so 65,536 folders besides the root
    // are too many. UDF has no such table, and the same tree passes there.
    for (int i = 0; i < 65'536; ++i) {
        many_folders.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(std::to_string(i), true, 0, 1));
    }
    DiscImageNotes notes;
    EXPECT_EQ(image.Plan(progress, many_folders, {.disc_type = kDataCd}, notes), LTaskResult::Failed);
    EXPECT_THAT(notes, ElementsAre(HasSubstr("65535 folders")));
    // The later check wants exactly one note, so this one has to go first.
    notes.clear();
    EXPECT_EQ(image.Plan(progress, many_folders, {.disc_type = kDataDvdUdf}, notes), LTaskResult::Done);

    SourceTree source;
    // 3 TiB, or 1,610,612,736 sectors, which as a sparse file take hardly any room on the disk.
    // The same image object is planned again here, after one failure and one success.
    source.WriteSparseFile("huge", 3ull << 40);
    EXPECT_EQ(image.Plan(progress, source.Compilation(), {.disc_type = kDataDvdUdf}, notes), LTaskResult::Failed);
    EXPECT_THAT(notes, ElementsAre(HasSubstr("\"huge\" is too large")));
}
