// A disc is burned and saved as a project, which a new start opens and burns again, on another day and after other
// discs: it must be the same disc.

#include "app/command_line_run.h"
#include "audioformats/mp3_encoder_settings.h"
#include "authoring/current_template.h"
#include "authoring/menus/template_values.h"
#include "compilation/disc_types.h"
#include "compilation/project.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ui/application.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/film.h"

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

namespace files = std::filesystem;

// While this is true, time() below answers one fixed moment, so two burns of the same disc carry
// equal dates.
static bool g_time_stands_still = false;

// Stands before that of the system: the time of its making lies on each disc.
extern "C" time_t time(time_t* result) noexcept
{
    // The fixed moment lies in September 2001. The real clock overwrites it unless time stands
    // still. Only time() is replaced: code that calls clock_gettime itself still gets the real
    // time.
    timespec now = {1'000'000'000, 0};
    if (!g_time_stands_still)
        clock_gettime(CLOCK_REALTIME, &now);
    if (result)
        *result = now.tv_sec;
    return now.tv_sec;
}

namespace {

// The program from its start to its end.
class Program : public CommandLineRun {
public:
    Program() { NewCompilation(); }
    // The folder of the current template doesn't belong to one Program. If it stayed, a second
    // Program could find the menu that the first one saved, and a project that had lost its menu
    // would go unnoticed.
    ~Program() { LDeleteFolder(LGetCurrentTemplateFolder()); }

    Compilation& Disc() { return m_compilation; }
    std::vector<std::string> Rows() const
    {
        std::vector<std::string> rows;
        for (size_t row = 0; row < m_compilation->RowCount(); row++)
            rows.push_back(m_compilation->RowName(row));
        return rows;
    }
    const LDiskBurnSettings& Settings() const { return m_burn_settings; }
    bool Save(const std::string& project) { return SaveProject(m_nobody, m_compilation, project); }
    // Runs the arguments in this process and on this object, so the disc that one call fills is
    // there for the next one. Any exit code but 0 fails the test and shows the result text.
    void Do(const std::vector<std::string>& arguments)
    {
        std::string result;
        EXPECT_EQ(Run(arguments, result), 0) << result;
    }
};

// Each parameter is a kind of disc. The constructor stops the clock, stores this disc's settings
// and makes the source files; Fill and Burn then work on whichever Program the test hands them.
class SavedDisc : public testing::TestWithParam<DiskType> {
protected:
    SavedDisc()
    {
        platform::Application::shared(); // for the texts of menus
        g_time_stands_still = true;
        Set(true);
        OutputOf("sox -n -r 44100 -c 2 " + (m_folder / "b.wav") + " synth 5 sine 400 vol 0.3");
        OutputOf("sox -n -r 44100 -c 2 " + (m_folder / "a.wav") + " synth 4 sine 500 vol 0.3");
        // FileModifiedDate is one of the settings that Set switches, and it can show on a disc
        // only if the dates of a file differ.
        OutputOf("touch -d 2001-01-01 " + (m_folder / "a.wav")); // which isn't when it was made
        std::ofstream(m_folder / "boot.bin") << std::string(2048, 'b');
    }
    ~SavedDisc() override
    {
        // Settings outlive the test. They are left as those of other discs, not as missing, so a
        // test that needs a missing value has to delete it first.
        Set(false);
        g_time_stands_still = false;
    }

    // What a person chooses in the window and in the dialogs before a burn, for this disc or for others.
    static void Set(bool is_for_this)
    {
        // Every value differs between the two sets. A setting that the project fails to keep can
        // therefore show as a difference in the second burn, and one that stays behind can show
        // after -clear.
        LSettings::SetString("Settings", "LoopedDVD", is_for_this ? "1" : "0");
        LSettings::SetString("Settings", "FileModifiedDate", is_for_this ? "0" : "1");
        LSettings::SetStrings(MP3EncoderSettings::kSection,
            {{"CBRBitRate", is_for_this ? "64" : "224"}, {"ChannelMode", is_for_this ? "3" : "4"}});
        LSettings::SetString("CDRecorder", "CDText", is_for_this ? "1" : "0");
        LSettings::SetString("CDRecorder", "AudioPause", is_for_this ? "0" : "2");
        LSettings::SetString("Settings", "NormalizeLevel", is_for_this ? "90" : "0");
        LSettings::SetStrings(VideoOutputSettings::kSection,
            {{"VOB_WideScreen", is_for_this ? "1" : "0"}, {"M2TS_WideScreen", is_for_this ? "1" : "0"},
                {"VOB_PAL", is_for_this ? "1" : "0"}, {"M2TS_FrameRate", is_for_this ? "3" : "1"},
                {"M2TS_CRF", is_for_this ? "0" : "4"}});
    }

    // Gives the disc names, an order and extras that a project could lose. The disc must already
    // have its type, because the family decides what is added.
    void Fill(Program& program)
    {
        Compilation& disc = program.Disc();
        disc.SetLabel("Trip & more");
        switch (disc->Family()) {
        case DiscFamily::Audio: {
            // The song b comes before a, so a project that sorted its rows by name would give
            // other rows than the first Program had.
            program.Do({m_folder / "b.wav", m_folder / "a.wav"});
            disc.SetAlbum("Live", "Zoë");
            disc.RenameRow(0, "First");
            // The texts are set on a copy, which SetTrack puts back. Other disc types of this
            // family skip this and keep only the album and the new row name.
            if (LAudioCDTrack track = disc->tracks[0]; disc->disk_type == kAudioCd) {
                track.SetTexts("One", "Ann", "Rock");
                disc.SetTrack(0, track);
            }
            break;
        }
        case DiscFamily::Video: {
            program.Do({MakeFilm(m_folder / "b.mkv", 3), MakeFilm(m_folder / "a.mkv", 1)});
            disc.RenameRow(0, "Alien: 12/2024");
            // This is a copy as well: the chapter reaches the disc only through SetFilm.
            VideoTitleEntry film = disc->films[0];
            film.chapters.Add(2'400);
            disc.SetFilm(0, film);
            AddMenu(disc);
            break;
        }
        case DiscFamily::Data: {
            if (GetDiscFormat(disc->disk_type).iso9660) // else no computer could start from it
                disc.SetBootFile(m_folder / "boot.bin");
            // The name begins with a space, ends with a line break and holds Japanese letters. A
            // project that trimmed white space or mixed up the encoding would bring back another
            // name. The returned node is the target of the move below.
            LFileSystemNode* const folder = disc.AddFile(
                *disc->files.GetRoot(), std::make_unique<LFileSystemNode>(" Fotos 日本\n", true, 0, 900'000'000));
            std::ofstream(m_folder / " odd\t&\r\n") << "odd";
            // This must run before the move, which looks for a.wav in the root and uses what it
            // finds there without a check.
            program.Do({m_folder / "a.wav", m_folder / "b.wav", "-file", m_folder / " odd\t&\r\n"});
            // MoveFile returns the node in its new place, and that one is renamed. The new name
            // holds characters that XML has to escape.
            disc.RenameFile(*disc.MoveFile(*disc->files.GetRoot()->FindChild("a.wav"), *folder), "b & <c>.WAV");
            break;
        }
        }
    }

    // Loads a shipped template, gives it a picture of its own as background and saves it as the
    // current template. The disc itself is told only the mode, which is read from the template's
    // type element.
    void AddMenu(Compilation& disc)
    {
        const std::string picture = m_folder / "menu.png";
        OutputOf("ffmpeg -v error -f lavfi -i color=red:size=64x48 -frames:v 1 " + picture);
        const std::string folder = LMakePath(LGetShippedTemplatesFolder(), "gradient_list");
        LXmlNode document;
        LNullTaskProgress progress;
        std::string error;
        EXPECT_EQ(document.LoadFile(progress, folder + "/template.xml", error), LTaskResult::Done);
        // The children are used without a check, so the shipped template must have template, menu,
        // background and type elements.
        LXmlNode& menu = *document.FindChild("template");
        menu.AddChild("BaseFolder").SetText(folder);
        menu.FindChild("menu")->FindChild("background")->SetAttribute("file", picture);
        EXPECT_EQ(LSaveCurrentTemplate(progress, menu, folder, picture), LTaskResult::Done);
        disc.SetMenuTemplate(ReadMenuMode(menu.FindChild("type")->GetText()));
    }

    // What is on it. Films and songs aren't encoded to the same byte twice, and each disc has a random number of its
    // own.
    std::string Burn(Program& program)
    {
        // Answers something that must be equal for two burns of the same disc: all bytes where
        // they can be repeated, otherwise a listing of what the disc holds.
        const DiskType disk_type = program.Disc()->disk_type;
        if (disk_type == kAudioCd) {
            // A test burns twice, so each burn gets a blank disc of its own.
            m_burner.Insert("type cd-r");
            program.Do({"-drive", "/dev/sr0", "-burn"});
            return OutputOf("cat " + m_burner.Folder() + "/disc.*");
        }
        const std::string image = m_folder / "disc.iso";
        // Both burns of a test write to this path. If the old image stayed, a second burn that
        // wrote nothing would be compared with the first one's result and pass.
        files::remove(image);
        program.Do({"-drive", image, "-burn"});
        // The listing gives the names and sizes, and the second command adds the content of all
        // files. The path of the image is among the lines too, but it is the same for both burns.
        if (disk_type == kMp3Cd || disk_type == kMp3Dvd)
            return OutputOf("7z l -slt " + image + " | grep '^Path\\|^Size'; 7z x -so " + image + " 2>&1");
        // The number of packets depends on the encoding, so it is cut out before the comparison.
        if (disk_type == kVideoBluRay)
            return OutputOf(BLURAY_TITLES " " + image + " | sed 's/[0-9]* packets//'");
        // The walk shows titles, chapters and menus. The height and shape of the picture show
        // whether the PAL and widescreen settings came back.
        if (disk_type == kVideoDvd)
            return OutputOf(
                DVD_WALK " " + image + "; 7z x -so " + image +
                " VIDEO_TS/VTS_01_1.VOB | ffprobe -v error -show_entries stream=height,display_aspect_ratio -");
        std::string disc = OutputOf("cat " + image);
        if (GetDiscFormat(disk_type).udf_revision)
            for (const size_t descriptor : {32 * 2048, 48 * 2048}) {
                // UDF keeps its volume descriptors twice, here from sectors 32 and 48, which are
                // bytes 65536 and 98304. The random number lies in the volume set identifier at
                // byte 72, and the checksum in the first 16 bytes changes with it. Both are
                // overwritten with as many blanks, so all other offsets stay.
                disc.replace(descriptor, 16, 16, ' '); // its checksum
                disc.replace(descriptor + 72, 17, 17, ' ');
            }
        return disc;
    }

    const TemporaryFolder m_folder;
    SimulatedBurner m_burner;
};

using SavedDvd = SavedDisc;

} // namespace

TEST_P(SavedDisc, IsBurnedAsItWas)
{
    const std::string project = m_folder / "disc.ovp";
    std::string first;
    std::vector<std::string> rows;
    {
        // This Program ends before the second one begins. Its destructor has then removed the
        // current template, so the menu can only come from the project.
        Program program;
        program.Disc().Replace(CreateEmptyDisc(GetParam()));
        Fill(program);
        rows = program.Rows();
        first = Burn(program);
        EXPECT_TRUE(program.Save(project));
    }
    // The settings now belong to another disc, so the second burn can equal the first only if the
    // project brings its own.
    Set(false);
    Program program;
    program.Do({"-load", project});
    EXPECT_EQ(program.Rows(), rows);
    const std::string again = Burn(program);
    EXPECT_EQ(first.size(), again.size());
    const auto difference = std::ranges::mismatch(first, again);
    // Compared with EXPECT_TRUE, since EXPECT_EQ would print whole images. The message shows where
    // they part and at most 300 bytes from there.
    EXPECT_TRUE(first == again) << "from " << difference.in1 - first.begin() << ": "
                                << testing::PrintToString(std::string(difference.in1, first.end()).substr(0, 300));

    program.Do({"-clear"});
    // These are the values that Set(false) stored: 0, 0 and 0. Had those of the saved disc stayed,
    // the text would be 1901, from 1, 90 and 1.
    EXPECT_EQ(LSettings::GetString("CDRecorder", "CDText") + LSettings::GetString("Settings", "NormalizeLevel") +
                  LSettings::GetString(VideoOutputSettings::kSection, "VOB_WideScreen"),
        "000")
        << "the next disc is another one";
}

// Somebody may open the project of a friend before he has burned a disc of his own.
TEST(SavedAudioDisc, LeavesNothingToTheNextOneWhereNothingWasStored)
{
    // Without stored values there is nothing to put back after the project, so -clear has to
    // return to the defaults instead of keeping what was loaded.
    for (const char* key : {"CDText", "AudioPause"})
        LSettings::DeleteValue("CDRecorder", key);
    const TemporaryFolder folder;
    std::ofstream(folder / "live.ovp")
        << "<OrvelleProject type=\"0\"><CD-TEXT>false</CD-TEXT><AudioPause>0</AudioPause></OrvelleProject>";
    Program program;
    program.Do({"-load", folder / "live.ovp"});
    EXPECT_FALSE(program.Settings().CDText);
    EXPECT_EQ(program.Settings().AudioPause, 0);
    program.Do({"-clear"});
    EXPECT_TRUE(program.Settings().CDText);
    EXPECT_EQ(program.Settings().AudioPause, LDiskBurnSettings::kUsualPause);
}

// Whoever opens the project gets the one that suits the films, too.
TEST(SavedVideoDisc, HasNoTelevisionThatNobodyChose)
{
    platform::Application::shared();
    // Other tests of this program leave these two stored, which would count as a choice.
    for (const char* key : {"VOB_WideScreen", "M2TS_WideScreen"})
        LSettings::DeleteValue(VideoOutputSettings::kSection, key);
    const TemporaryFolder folder;
    Program program;
    program.Disc().Replace(CreateEmptyDisc(kVideoDvd));
    ASSERT_TRUE(program.Save(folder / "disc.ovp"));
    // VideoList must be there, because an empty or failed output would also lack the other word.
    EXPECT_THAT(OutputOf("cat " + (folder / "disc.ovp")),
        testing::AllOf(testing::HasSubstr("VideoList"), testing::Not(testing::HasSubstr("Wide"))));
}

// The film is 320x180, which is 16:9, and has 25 frames a second, so it suits a wide PAL
// television. The alias gives this test the fixture under a suite name of its own; it has no
// parameter, so it must not call GetParam or the helpers that do.
TEST_F(SavedDvd, IsForTheTelevisionThatSuitedItsFilm)
{
    const std::string project = m_folder / "disc.ovp", film = m_folder / "wide.mkv";
    constexpr const char* kSection = VideoOutputSettings::kSection;
    OutputOf("ffmpeg -v error -f lavfi -i testsrc=size=320x180:rate=25:duration=1 " + film);
    // The constructor stored 1 for both, which would give the expected result whatever the film
    // was like.
    LSettings::DeleteValue(kSection, "VOB_WideScreen");
    LSettings::DeleteValue(kSection, "VOB_PAL");
    {
        Program program;
        program.Do({"-type", "videodvd", film});
        EXPECT_TRUE(program.Save(project));
    }
    // Both are the opposite of what is expected below, so true can only come from the project.
    LSettings::SetStrings(kSection, {{"VOB_WideScreen", "0"}, {"VOB_PAL", "0"}}); // for another disc
    Program program;
    program.Do({"-load", project});
    const VideoOutputSettings settings = GetVideoSettings(program.Disc().Content());
    EXPECT_TRUE(settings.vob.widescreen);
    EXPECT_TRUE(settings.vob.pal);
    LSettings::DeleteValue(kSection, "VOB_PAL");
}

// The window may be open on another computer.
TEST(SavedVideoDisc, KeepsItsMenuWhereNothingCanBeLocked)
{
    const std::string menu = LMakePath(LGetUserTemplatesFolder(), ".current");
    files::create_directories(menu);
    // A folder takes the name of the lock file, so no file can be made there to lock. The program
    // must then leave the menu alone when it starts and ends.
    files::create_directories(menu + ".lck");
    OutputOf(ORVELLE_PROGRAM " -type datacd -hide -exit");
    EXPECT_TRUE(LIsFolder(menu));
    files::remove(menu);
    files::remove(menu + ".lck");
}

INSTANTIATE_TEST_SUITE_P(OfEachKind, SavedDisc,
    testing::Values(kAudioCd, kVideoDvd, kVideoBluRay, kDataCd, kDataCdUdf, kDataCdHybrid, kDataDvd, kDataDvdUdf,
        kDataDvdHybrid, kDataHdDvd, kDataHdDvdUdf, kDataHdDvdHybrid, kDataBluRay, kDataBluRayUdf, kDataBluRayHybrid,
        kMp3Cd, kMp3Dvd),
    [](const auto& type) { return std::to_string(type.param); });
