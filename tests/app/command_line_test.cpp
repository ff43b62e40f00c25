#include "app/program.h"
#include "foundation/files/file.h"
#include "foundation/programs/pipe_listener.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/other_user.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace files = std::filesystem;

namespace {

// A folder with a file of text, an empty one, and one in a folder of its own.
struct Source {
    Source()
    {
        files::create_directories(folder / "holiday/Ünder");
        std::ofstream(folder / "holiday/letter.txt") << "Dear all,";
        std::ofstream(folder / "holiday/empty");
        std::ofstream(folder / "holiday/Ünder/photo.jpg") << std::string(100000, 'p');
    }
    std::string Path() const { return folder / "holiday"; }
    std::string Image() const { return folder / "out.iso"; }

    bool IsIn(const std::string& image) const { return ImageHolds(image, Path()); }

    TemporaryFolder folder;
};

class MakingAnImage : public testing::TestWithParam<const char*> {};

TEST_P(MakingAnImage, TakesOneLineAndNoDisplay)
{
    const Source source;
    const Outcome run = Orvelle(std::string("-type ") + GetParam() + " -drive " + source.Image() + " -file " +
                                source.Path() + " -hide -burn -exit");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(source.Image()));
}

INSTANTIATE_TEST_SUITE_P(DiscTypes, MakingAnImage,
    testing::Values("datacd", "datadvd", "databluray", "udfdvd", "udfbluray", "hddvd", "udfhddvd"));

// Each start would wait for them.
TEST(CommandLine, BeginsWithoutTheLibrariesThatFewNeed)
{
    const std::string loaded = OutputOf("ldd " ORVELLE_PROGRAM);
    EXPECT_THAT(loaded, testing::HasSubstr("libQt6Gui"));
    EXPECT_THAT(loaded, testing::Not(testing::ContainsRegex("lib(heif|raw|tiff|pulse|av|ssl)")));
}

TEST(CommandLine, WhatGoesWrongIsToldAndNoImageIsLeft)
{
    const Source source;
    const std::string ends = " -hide -burn -exit";
    const std::string begins = "-type datadvd -drive " + source.Image() + " -file " + source.Path();
    struct Case {
        std::string arguments;
        const char* text;
    };
    for (const Case& c : {Case{begins + " -file /nonexistent/file" + ends, "/nonexistent/file"},
             {"-type datadvd -drive " + source.Image() + ends, "nothing to burn"},
             {begins + " -drive \"NO SUCH DRIVE\"" + ends, "NO SUCH DRIVE"},
             {begins + " -drive /nonexistent/out.iso" + ends, "/nonexistent/out.iso"},
             {begins + " -list /nonexistent/list" + ends, "/nonexistent/list"},
             {"-type audio -file " + source.Path() + ends, "burn"}}) {
        SCOPED_TRACE(c.arguments);
        const Outcome run = Orvelle(c.arguments);
        EXPECT_EQ(run.status, 1);
        EXPECT_THAT(run.output, testing::HasSubstr(c.text));
        EXPECT_FALSE(files::exists(source.Image()));
    }
}

TEST(CommandLine, AFileThatCannotBeReadIsNotLeftOutSilently)
{
    const Source source;
    std::ofstream(source.Path() + "/secret") << "secret";
    files::permissions(source.Path() + "/secret", files::perms::none);
    files::permissions(source.folder.Path(), files::perms::all);
    RunAsOtherUser([&source] {
        const TemporaryFolder home; // of that user
        const Outcome run =
            Orvelle("-type datadvd -drive " + source.Image() + " -file " + source.Path() + " -hide -burn -exit",
                "ORVELLE_HOME=" + home.Path());
        EXPECT_EQ(run.status, 1);
        EXPECT_THAT(run.output, testing::HasSubstr("/secret: Permission denied"));
        EXPECT_FALSE(files::exists(source.Image()));
    });
}

TEST(CommandLine, AWriteProtectedImageIsKept)
{
    const Source source;
    files::permissions(source.folder.Path(), files::perms::all);
    RunAsOtherUser([&source] {
        std::ofstream(source.Image()) << "master";
        files::permissions(source.Image(), files::perms(0444));
        const TemporaryFolder home; // of that user
        const Outcome run =
            Orvelle("-type datadvd -drive " + source.Image() + " -file " + source.Path() + " -hide -burn -exit",
                "ORVELLE_HOME=" + home.Path());
        EXPECT_EQ(run.status, 1);
        EXPECT_THAT(run.output, testing::HasSubstr("out.iso: Permission denied"));
        EXPECT_EQ(files::file_size(source.Image()), 6u);
    });
}

TEST(CommandLine, AWholeVideoFolderBecomesAVideoDisc)
{
    const std::vector<std::string> whole = {
        "VIDEO_TS.BUP", "VIDEO_TS.IFO", "vts_01_0.bup", "vts_01_0.ifo", "VTS_01_0.VOB", "VTS_01_1.VOB", "VTS_01_2.VOB"};
    struct Case {
        const char* name;
        std::vector<std::string> more;
        std::string missing;
        bool is_whole;
        std::string told = {};
    };
    for (const Case& c : std::vector<Case>{
             {"one title set", {}, {}, true},
             {"what Macs put beside the files", {"._VIDEO_TS.IFO", "._VTS_01_1.VOB"}, {}, true},
             {"a list of contents behind it, which is left out", {"ZZZ.TXT"}, {}, true, "ZZZ.TXT"},
             {"the first part of the film is missing", {}, "VTS_01_1.VOB", false, "is incomplete"},
             {"a second set that only begins", {"VTS_02_0.BUP"}, {}, false, "is incomplete"},
             {"no title set", {}, "vts_01_0.bup", false, "is incomplete"},
             {"the tables of a film are missing", {}, "vts_01_0.ifo", false, "is incomplete"},
         }) {
        SCOPED_TRACE(c.name);
        const TemporaryFolder folder;
        files::create_directory(folder / "VIDEO_TS");
        for (const auto& names : {whole, c.more})
            for (const std::string& name : names)
                if (name != c.missing)
                    std::ofstream(folder / ("VIDEO_TS/" + name)) << name;
        const std::string image = folder / "out.iso";
        const Outcome run =
            Orvelle("-type datadvd -drive " + image + " -file " + (folder / "VIDEO_TS") + " -hide -burn -exit");
        EXPECT_EQ(run.status, c.told.empty() ? 0 : 1) << run.output;
        EXPECT_THAT(run.output, testing::HasSubstr(c.told));
        EXPECT_EQ(OutputOf("7z l " + image).find("AUDIO_TS") != std::string::npos, c.is_whole);
        // Each file holds its name. Players expect the tables before the films and the copies behind them.
        std::string disc;
        LReadFileBytes(image, disc);
        const auto find = [&disc](const std::string& name) { return disc.find(name + std::string(100, '\0')); };
        EXPECT_EQ(find("VIDEO_TS.IFO") < find("VIDEO_TS.BUP"), c.is_whole);
    }
}

TEST(CommandLine, WhatDoesNotFitIsNotBurned)
{
    const Source source;
    std::ofstream(source.folder / std::string(80, 'n')) << "long";
    std::ofstream(source.folder / "large");
    files::resize_file(source.folder / "large", 900 << 20);
    for (const auto& [name, reason] :
        {std::pair(std::string(80, 'n'), "Names longer than 64 characters"), {"large", "do not fit"}}) {
        const Outcome run = Orvelle(
            "-type datacd -drive " + source.Image() + " -file " + (source.folder / name) + " -hide -burn -exit");
        EXPECT_EQ(run.status, 1) << name;
        EXPECT_THAT(run.output, testing::HasSubstr(reason));
        EXPECT_FALSE(files::exists(source.Image()));
    }
}

TEST(CommandLine, TheDiscTypeMayStandBehindTheFiles)
{
    const Source source;
    ASSERT_EQ(Orvelle("-type audio -hide -exit").status, 0);
    const Outcome run =
        Orvelle("-file " + source.Path() + "/ -type datadvd -drive " + source.Image() + " -hide -burn -exit");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(source.Image()));
}

TEST(CommandLine, AnMp3DiscHoldsItsTracksInTheirOrder)
{
    // Whether the tracks come in the order of their paths doesn't matter to a player, which sees only the names.
    for (const auto& [first, second] : {std::pair{"b.mp3", "a.mp3"}, {"a.mp3", "b.mp3"}}) {
        SCOPED_TRACE(first);
        const Source source;
        const auto song = [](const std::string& name) {
            return OutputOf(
                "sox -n -r 8000 -t wav - synth 1 sine " + std::to_string(3 * name[0]) + " | lame --quiet - -");
        };
        for (const char* name : {"a.mp3", "b.mp3"})
            std::ofstream(source.folder / name) << song(name);
        std::ofstream(source.folder / "music.ovp")
            << "<OrvelleProject type=\"25\"><TrackList><Audiotrack title=\"Zebra\" file=\"" << source.folder / first
            << "\"/><Audiotrack title=\"Ape\" file=\"" << source.folder / second << "\"/></TrackList></OrvelleProject>";
        const Outcome run =
            Orvelle("-load " + (source.folder / "music.ovp") + " -drive " + source.Image() + " -hide -burn -exit");
        ASSERT_EQ(run.status, 0) << run.output;
        const TemporaryFolder unpacked;
        ASSERT_EQ(system(("7z x -y -o" + unpacked.Path() + " " + source.Image() + " >/dev/null").c_str()), 0);
        for (const auto& [name, content] : {std::pair{"MP301-Zebra.mp3", first}, {"MP302-Ape.mp3", second}}) {
            std::ifstream file(unpacked / name);
            EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(file), {}) == song(content)) << name;
        }
    }
}

TEST(CommandLine, TheImageIsNeverOneOfItsSources)
{
    const Source source;
    const std::string inside = source.Path() + "/letter.txt";
    const Outcome run = Orvelle("-type datadvd -drive " + inside + " -file " + source.Path() + " -hide -burn -exit");
    EXPECT_EQ(run.status, 1);
    EXPECT_EQ(files::file_size(inside), 9u);
}

TEST(CommandLine, AProjectKeepsTheNamesOnTheDisc)
{
    const Source source;
    std::ofstream(source.folder / "names.ovp")
        << "<OrvelleProject type=\"7\"><Folder>\nholiday\t<Folder>.config<File name=\".profile\">" << source.Path()
        << "/letter.txt</File></Folder></Folder></OrvelleProject>";
    const Outcome run =
        Orvelle("-load " + (source.folder / "names.ovp") + " -drive " + source.Image() + " -hide -burn -exit");
    ASSERT_EQ(run.status, 0) << run.output;
    const TemporaryFolder unpacked;
    ASSERT_EQ(system(("7z x -y -o" + unpacked.Path() + " " + source.Image() + " >/dev/null").c_str()), 0);
    EXPECT_TRUE(files::exists(unpacked / "holiday/.config/.profile"));
}

TEST(CommandLine, AProjectAmongOtherFilesIsAFile)
{
    const Source source;
    const std::string project = source.Path() + "/backup.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"7\"><Folder>Saved<File name=\"a\">" << source.Path()
                           << "/letter.txt</File></Folder></OrvelleProject>";
    const std::string to_image = " -drive " + source.Image() + " -hide -burn -exit";
    const Outcome backup = Orvelle("-type datadvd -file " + source.Path() + "/*" + to_image);
    EXPECT_EQ(backup.status, 0) << backup.output;
    EXPECT_THAT(OutputOf("7z l " + source.Image()),
        testing::AllOf(testing::HasSubstr("letter.txt"), testing::HasSubstr("empty"), testing::HasSubstr("backup.ovp"),
            testing::Not(testing::HasSubstr("Saved"))));

    // What is named beside an opened project comes to it, wherever it stands.
    const std::string added = " -file " + source.Path() + "/empty -label TRIP ", load = " -load " + project;
    for (const std::string& arguments : {added + load, load + added}) {
        const Outcome run = Orvelle(arguments + to_image);
        EXPECT_EQ(run.status, 0) << run.output;
        EXPECT_THAT(OutputOf("7z l " + source.Image()),
            testing::AllOf(testing::HasSubstr("Saved"), testing::HasSubstr("empty")))
            << arguments;
        EXPECT_THAT(OutputOf("isoinfo -d -i " + source.Image()), testing::HasSubstr("Volume id: TRIP")) << arguments;
    }
}

// Some numbers are of older projects. What they hold is burned all the same.
TEST(CommandLine, AProjectOfAnyDataTypeKeepsItsFiles)
{
    const Source source;
    ASSERT_EQ(Orvelle("-type audio -hide -exit").status, 0);
    for (const char* type : {"4", "10", "27"}) {
        std::ofstream(source.folder / "old.ovp")
            << "<OrvelleProject type=\"" << type << "\"><Folder>holiday<File name=\"letter.txt\">" << source.Path()
            << "/letter.txt</File></Folder></OrvelleProject>";
        const Outcome run =
            Orvelle("-load " + (source.folder / "old.ovp") + " -drive " + source.Image() + " -hide -burn -exit");
        EXPECT_EQ(run.status, 0) << type << run.output;
        EXPECT_EQ(system(("7z l " + source.Image() + " | grep -q holiday/letter.txt").c_str()), 0) << type;
    }
}

TEST(CommandLine, AProjectThatWasCutShortIsNotBurned)
{
    const Source source;
    std::ofstream(source.folder / "cut.ovp") << "<OrvelleProject type=\"7\"><File name=\"a\">" << source.Path()
                                             << "/letter.txt</File><File name=\"b\">" << source.Path();
    const Outcome run =
        Orvelle("-load " + (source.folder / "cut.ovp") + " -drive " + source.Image() + " -hide -burn -exit");
    EXPECT_EQ(run.status, 1);
    EXPECT_THAT(run.output, testing::HasSubstr("cut.ovp is damaged"));
    EXPECT_FALSE(files::exists(source.Image()));
}

TEST(CommandLine, TakesManyFilesAndLongPaths)
{
    const Source source;
    std::string arguments;
    for (int i = 0; i < 200; i++)
        arguments += " -file " + (source.folder / std::to_string(i));
    const std::string deep = source.folder / (std::string(200, 'a') + "/" + std::string(200, 'b'));
    files::create_directories(deep);
    for (int i = 0; i < 200; i++)
        std::ofstream(source.folder / std::to_string(i)) << i;
    std::ofstream(deep + "/last") << "last";
    const Outcome run =
        Orvelle("-type udfdvd -drive " + source.Image() + arguments + " -file " + deep + "/last -hide -burn -exit");
    ASSERT_EQ(run.status, 0) << run.output;
    const TemporaryFolder unpacked;
    ASSERT_EQ(system(("7z x -y -o" + unpacked.Path() + " " + source.Image() + " >/dev/null").c_str()), 0);
    EXPECT_TRUE(files::exists(unpacked / "199"));
    EXPECT_TRUE(files::exists(unpacked / "last"));
}

TEST(CommandLine, FilesAreAsPrivateAsThePersonWants)
{
    const Source source;
    const mode_t before = umask(027);
    const Outcome run =
        Orvelle("-type datacd -drive " + source.Image() + " -file " + source.Path() + " -hide -burn -exit");
    umask(before);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_EQ(files::status(source.Image()).permissions(), files::perms(0640));
}

// An option that can take a value doesn't swallow the next option, and what is meant for the start of the program is no
// error.
TEST(CommandLine, OptionsAreNoValues)
{
    const Outcome run = Orvelle("-scheduled_launch -isocreate -hide -copy -exit");
    EXPECT_EQ(run.status, 1);
    EXPECT_THAT(run.output, testing::Not(testing::HasSubstr("there is no such")));
}

TEST(CommandLine, AScriptLeavesThePersonsWindowAlone)
{
    LSettings::SetInt("MainWindow", "Width", 1234);
    EXPECT_EQ(Orvelle("-hide -exit").status, 0);
    EXPECT_EQ(LSettings::GetInt("MainWindow", "Width"), 1234);
}

TEST(CommandLine, AListNamesTheFiles)
{
    const Source source;
    std::ofstream(source.folder / "list") << source.Path() << "\r\n\r\n";
    const Outcome run = Orvelle("-type datadvd -label TRIP -drive " + source.Image() + " -list " +
                                (source.folder / "list") + " -hide -burn -exit");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(source.Image()));
}

TEST(CommandLine, ASecondStartWorksInTheOpenWindow)
{
    const Source source;
    const std::string desktop = "QT_QPA_PLATFORM=offscreen";
    std::future<Outcome> window = std::async(std::launch::async, [&] { return Orvelle("-type datadvd", desktop); });
    while (!LConnectPipe("Orvelle") && window.wait_for(std::chrono::milliseconds(20)) == std::future_status::timeout)
        ;
    EXPECT_EQ(Orvelle("-hide " + source.Path(), desktop).status, 0);
    EXPECT_EQ(Orvelle("-drive " + source.Image() + " -burn -hide", desktop).status, 0);
    // Nobody is asked about what only scripts have put there.
    EXPECT_EQ(Orvelle("-clear -exit", desktop).status, 0);
    EXPECT_EQ(window.get().status, 0);
    EXPECT_TRUE(source.IsIn(source.Image()));
}

// More than the usual disc holds.
TEST(CommandLine, TheSizeOfTheDiscCounts)
{
    SimulatedBurner burner;
    const std::string with_burner = "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY;
    const Source source;
    files::create_directory(source.folder / "large");
    for (const char* name : {"large/1", "large/2"}) {
        std::ofstream(source.folder / name);
        files::resize_file(source.folder / name, 2'500'000'000);
    }
    burner.Insert("type dvd+r-dl\nfail-at 1000"); // that is enough to see
    const Outcome run =
        Orvelle("-type data -label LARGE -drive /dev/sr0 -file " + (source.folder / "large") + " -hide -burn -exit",
            with_burner);
    EXPECT_THAT(run.output, testing::HasSubstr("Error Writing to Disc"));
}

TEST(CommandLine, WorksWithADisc)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\ncapacity 40000");
    const std::string with_burner = "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY;
    const std::string drive = " -drive \"ORVELLE SIMULATED BURNER\" ";
    const Source source;
    Outcome run = Orvelle("-type datadvd" + drive + "-file " + source.Path() + " -hide -burn -exit", with_burner);
    ASSERT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(burner.Data()));

    burner.CloseTray();
    run = Orvelle(drive + "-hide -exit -isocreate " + source.Image(), with_burner);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(source.Image()));

    // With a single drive, a copy would go onto its own source.
    burner.CloseTray();
    run = Orvelle("-hide -exit -copy \"ORVELLE SIMULATED BURNER\"", with_burner);
    EXPECT_EQ(run.status, 1);
    EXPECT_TRUE(source.IsIn(burner.Data()));

    burner.CloseTray();
    const std::string copy = source.folder / "copy.iso";
    run = Orvelle(drive + "-hide -exit -drive " + copy + " -isowrite " + source.Image(), with_burner);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(copy));

    burner.CloseTray();
    run = Orvelle(drive + "-hide -exit -erase", with_burner);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_FALSE(source.IsIn(burner.Data()));

    burner.CloseTray();
    run = Orvelle(drive + "-hide -exit -isowrite " + source.Image(), with_burner);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(source.IsIn(burner.Data()));
}

} // namespace
