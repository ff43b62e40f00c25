// Films become a video disc, as a script has it made.

#include "app/program.h"
#include "authoring/current_template.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/comma_locale.h"
#include "support/command.h"
#include "support/film.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace files = std::filesystem;
using testing::HasSubstr;

namespace {

// Makes two films, of 2 seconds and 1 second, and gives the program a folder for temporary files
// that no one else uses. The tests run the program as a process of its own, so the settings that
// they store must be read by that process.
class VideoDisc : public testing::Test {
protected:
    VideoDisc()
    {
        files::create_directory(m_temp);
        LSettings::SetString("Settings", "TempFolder", m_temp);
        // Both paths go into the command line as they are, parted by a space, so neither may
        // contain one.
        m_films = MakeFilm(m_folder / "sea.mp4", 2) + " " + MakeFilm(m_folder / "hills.mkv", 1);
    }
    ~VideoDisc() override
    {
        // Checked after every test, including those in which the program refuses or fails: it must
        // clear up its temporary files in each case.
        EXPECT_TRUE(files::is_empty(m_temp));
        LSettings::DeleteValue("Settings", "TempFolder");
    }

    // Takes an image or the data of a simulated disc. The tables must give no complaint, and the
    // walk must lead from the first film to the second and then stop, with the top menu key going
    // back to the first title, as there is no menu.
    void ExpectFilmsOn(const std::string& disc)
    {
        EXPECT_EQ(OutputOf(DVD_TABLES " " + disc), "");
        EXPECT_EQ(OutputOf(DVD_WALK " " + disc), "first play -> title 1 chapter 1\n"
                                                 "title 1 chapter 1 at 0:00:00.000 -> title 2 chapter 1\n"
                                                 "title 1 ends -> title 2 chapter 1\n"
                                                 "title 1 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                                                 "title 2 chapter 1 at 0:00:00.000 -> stop\n"
                                                 "title 2 ends -> stop\n"
                                                 "title 2 keys: menu -> nothing, top menu -> title 1 chapter 1\n"
                                                 "2 titles, 0 menus, 0 buttons, 0 problems\n");
    }

    // The preloaded library stands in for the drive, so the arguments have to name the drive as
    // well as the films.
    Outcome Burn(const std::string& arguments, const SimulatedBurner& burner)
    {
        return Orvelle("-type videodvd " + arguments + " -hide -burn -exit",
            "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);
    }

    // Must stay before m_temp, which is built from it; members are initialised in the order of
    // their declaration.
    const TemporaryFolder m_folder;
    const std::string m_temp = m_folder / "temp";
    std::string m_films;
};

TEST_F(VideoDisc, BecomesAnImageInAnyLanguage)
{
    // German writes a comma in decimal numbers. Times or rates that the program wrote or read by
    // the rules of the language would come out wrong.
    const CommaLocale german;
    const std::string image = m_folder / "disc.iso";
    const Outcome run =
        Orvelle("-type videodvd -drive " + image + " -file " + m_films + " -hide -burn -exit", "LC_ALL=de_DE.UTF-8");
    EXPECT_EQ(run.status, 0) << run.output;
    ExpectFilmsOn(image);
}

// As long as nobody has chosen a television.
TEST_F(VideoDisc, SuitsItsFirstFilm)
{
    const std::string image = m_folder / "disc.iso";
    // Burns a film made with the given options and answers height, shape and frame rate of the
    // picture on the disc. The film and the image keep their paths, so each call replaces those of
    // the last one.
    const auto look = [&](const std::string& options) {
        const std::string film = MakeFilm(m_folder / "film.mp4", 1, options);
        const Outcome run = Orvelle("-type videodvd -drive " + image + " -file " + film + " -hide -burn -exit");
        EXPECT_EQ(run.status, 0) << run.output;
        return OutputOf("7z e -so " + image +
                        " VIDEO_TS/VTS_01_1.VOB | ffprobe -v error -select_streams v -of csv=p=0 "
                        "-show_entries stream=height,display_aspect_ratio,r_frame_rate -");
    };
    // 128x72 with square pixels is 16:9, so the disc becomes a wide one with the 576 lines and 25
    // frames of PAL.
    EXPECT_THAT(look("-vf scale=128:72,setsar=1"), HasSubstr("576,16:9,25/1"));
    // 30 frames a second come nearest to the 30000/1001, about 29.97, of NTSC, which has 480
    // lines.
    EXPECT_THAT(look("-r 30"), HasSubstr("480,4:3,30000/1001"));
    // A stored 0 is a choice, unlike a missing value. The same wide film as in the first call must
    // now give 480 lines and 4:3.
    LSettings::SetInt("VideoOutput", "VOB_PAL", 0);
    LSettings::SetInt("VideoOutput", "VOB_WideScreen", 0);
    EXPECT_THAT(look("-vf scale=128:72,setsar=1"), HasSubstr("480,4:3,30000/1001"));
    // Deleted and not set to another value, because only a missing one means that nobody has
    // chosen.
    LSettings::DeleteValue("VideoOutput", "VOB_PAL");
    LSettings::DeleteValue("VideoOutput", "VOB_WideScreen");
}

TEST_F(VideoDisc, HasTheHighNotesOfItsFilms)
{
    const std::string image = m_folder / "disc.iso";
    // A tone of 12000 Hz is the only sound. Encoders drop high notes first when bits are short, so
    // its loudness tells whether they were kept.
    const std::string film = MakeFilm(m_folder / "film.mkv", 2, "-f lavfi -i sine=f=12000:d=2 -c:a flac");
    const auto are_there = [&] {
        const Outcome run = Orvelle("-type videodvd -drive " + image + " -file " + film + " -hide -burn -exit");
        EXPECT_EQ(run.status, 0) << run.output;
        // The sed command leaves the mean volume in decibels, and stod reads the number before the
        // unit. Above -30 the tone counts as there.
        return std::stod(OutputOf("7z e -so " + image +
                                  " VIDEO_TS/VTS_01_1.VOB | ffmpeg -i - -vn -af volumedetect "
                                  "-f null - 2>&1 | sed -n 's/.*mean_volume: //p'")) > -30;
    };
    EXPECT_TRUE(are_there());
    LSettings::SetInt("VideoOutput", "VOB_AudioBitrate", 96); // as an earlier version stored it
    EXPECT_TRUE(are_there());
    // The low bitrate alone must not count, as the check before shows. Together with this value it
    // does, and the tone is lost.
    LSettings::SetInt("VideoOutput", "VOB_Quality", 2); // the person decides
    LSettings::SetInt("VideoOutput", "VOB_AudioBitrate", 96);
    EXPECT_FALSE(are_there());
    LSettings::DeleteValue("VideoOutput", "VOB_AudioBitrate");
    LSettings::DeleteValue("VideoOutput", "VOB_Quality");
}

TEST_F(VideoDisc, BecomesABlurayImage)
{
    const std::string image = m_folder / "disc.iso";
    const Outcome run = Orvelle("-type videobluray -drive " + image + " -file " + m_films + " -hide -burn -exit");
    EXPECT_EQ(run.status, 0) << run.output;
    const std::string judgement = OutputOf(BLURAY_TITLES " " + image);
    // The films of 2 seconds and 1 second make 3 seconds in one playlist, with a clip and a
    // chapter for each.
    EXPECT_THAT(judgement, HasSubstr("playlist 00000: 0:00:03.000, 2 clips, 2 chapters\n"));
    EXPECT_THAT(judgement, HasSubstr("\n1 playlists, 0 problems\n"));

    // Players want the same of one whose folders were made elsewhere.
    const std::string copy = m_folder / "copy.iso";
    OutputOf("7z x -o" + (m_folder / "made") + " " + image);
    // Files that don't belong to the video lie in its folders now. The copy must still be judged
    // exactly like the first image.
    OutputOf("touch " + (m_folder / "made/BDMV/STREAM/00001.jpg") + " " + (m_folder / "made/BDMV/CLIPINF/notes.txt"));
    const Outcome again =
        Orvelle("-type databluray -label BDVideo -drive " + copy + " -file " + (m_folder / "made/BDMV") + " " +
                (m_folder / "made/CERTIFICATE") + " -hide -burn -exit");
    EXPECT_EQ(again.status, 0) << again.output;
    EXPECT_EQ(OutputOf(BLURAY_TITLES " " + copy), judgement);

    // This is the stream of the second clip, which the playlist still names. Both types of data
    // disc must refuse the folder and name the missing file.
    files::remove(m_folder / "made/BDMV/STREAM/00002.m2ts");
    for (const std::string type : {"databluray", "udfdvd"}) {
        const Outcome part =
            Orvelle("-type " + type + " -drive " + copy + " -file " + (m_folder / "made/BDMV") + " -hide -burn -exit");
        EXPECT_EQ(part.status, 1) << type;
        EXPECT_THAT(part.output, HasSubstr("STREAM/00002.m2ts\" isn't complete"));
    }
}

TEST_F(VideoDisc, IsBurnedOnceItsFilmsAreEncoded)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    const Outcome run = Burn("-drive /dev/sr0 -file " + m_films, burner);
    EXPECT_EQ(run.status, 0) << run.output;
    ExpectFilmsOn(burner.Data());
}

// The disc begins with the menu of its project; each film has its button there.
TEST_F(VideoDisc, HasTheMenuOfItsProject)
{
    // Writes a project with both films and the shipped template. An empty background keeps the one
    // of the template.
    const auto write_project = [&](const std::string& background) {
        LXmlNode document;
        LNullTaskProgress progress;
        std::string error;
        const std::string folder = LMakePath(LGetShippedTemplatesFolder(), "gradient_list");
        document.LoadFile(progress, folder + "/template.xml", error);
        LXmlNode& menu_template = *document.FindChild("template");
        // This folder doesn't exist here, as with a project from another computer. The burns
        // further down succeed only if the program finds the files of the template all the same.
        menu_template.AddChild("BaseFolder").SetText("/another/computer/gradient_list");
        if (!background.empty())
            menu_template.FindChild("menu")->FindChild("background")->SetAttribute("file", background);
        LXmlNode project("OrvelleProject");
        project.SetAttribute("type", "1");
        LXmlNode& films = project.AddChild("VideoList");
        for (const char* film : {"sea.mp4", "hills.mkv"})
            films.AddChild("Video").SetAttribute("file", m_folder / film);
        project.AddChild("MenuTemplate").AddChild("template") = menu_template;
        std::string text;
        project.Write(text);
        LReplaceFile(m_folder / "films.ovp", text);
    };
    const std::string image = m_folder / "disc.iso";
    const std::string burn = (m_folder / "films.ovp") + " -drive " + image + " -hide -burn -exit";

    Outcome run;
    // The first picture doesn't exist, and the second exists but is a film. These cases must stay
    // before the good burn, since they expect that no image has been made yet.
    for (const auto& [picture, reason] : {std::pair("gone.jpg", ": missing"), {"sea.mp4", ", which can't be read"}}) {
        write_project(m_folder / picture);
        run = Orvelle(burn);
        EXPECT_NE(run.status, 0);
        EXPECT_THAT(run.output, HasSubstr((m_folder / picture) + reason));
        EXPECT_FALSE(files::exists(image));
    }

    write_project("");
    run = Orvelle(burn);
    EXPECT_EQ(run.status, 0) << run.output;
    const std::string walk = OutputOf(DVD_WALK " " + image);
    EXPECT_THAT(walk, testing::StartsWith("first play -> menu"));
    EXPECT_THAT(walk, HasSubstr("2 titles, 1 menus, 2 buttons, 0 problems"));

    // Renames the title elements, from which the menu makes its buttons. Without buttons nobody
    // could get from the menu to a film, so the disc must be made without the menu.
    OutputOf("sed -i 's/<title>/<row>/; s|</title>|</row>|' " + (m_folder / "films.ovp")); // it has no buttons
    run = Orvelle(burn);
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_THAT(OutputOf(DVD_WALK " " + image), HasSubstr("2 titles, 0 menus, 0 buttons, 0 problems"));
}

// Nobody wants to hear that after hours.
TEST_F(VideoDisc, IsNotBegunForADiscThatCannotTakeIt)
{
    SimulatedBurner burner;
    // Lies where the simulated drive has its disc mounted, so this film counts as being on the
    // inserted disc.
    const std::string film_on_disc = burner.Folder() + "/mounted/sea.mp4";
    files::create_directory(burner.Folder() + "/mounted");
    files::copy_file(m_folder / "sea.mp4", film_on_disc);
    // The discs are of the wrong kind, full, or hold the film themselves. In the last case -erase
    // would destroy the source before it was read.
    const struct {
        const char* disc;
        std::string films;
        const char* reason;
    } cases[] = {
        {"type cd-r", m_films, "The disc in the drive is of another kind than is needed - use a DVD"},
        {"type dvd+r\ntrack 1 0 100 data\ncomplete", m_films, "The inserted disc is not empty"},
        {"type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete", film_on_disc + " -erase", "sea.mp4 lies on the disc"},
    };
    for (const auto& c : cases) {
        burner.Insert(c.disc);
        // The time of a folder changes when a file is made or removed in it. If it is the same
        // afterwards, nothing was encoded there, not even something that was cleared up again.
        const auto last_use = files::last_write_time(m_temp);
        const Outcome run = Burn("-drive /dev/sr0 -file " + c.films, burner);
        EXPECT_NE(run.status, 0);
        EXPECT_THAT(run.output, HasSubstr(c.reason));
        EXPECT_EQ(files::last_write_time(m_temp), last_use);
    }
}

} // namespace
