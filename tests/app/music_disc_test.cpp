#include "app/program.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::AllOf;
using testing::HasSubstr;

namespace {

class MusicDisc : public testing::Test {
protected:
    MusicDisc()
    {
        std::filesystem::create_directory(folder / "album");
        OutputOf("sox -n -r 44100 -c 2 " + (folder / "album/1.flac") + " synth 5 sine 400 vol 0.3");
        OutputOf("sox -n -r 22050 -c 1 " + (folder / "album/2.wav") + " synth 5 sine 500 vol 0.3");
        burner.Insert("type cd-r");
    }

    Outcome Burn(const std::string& arguments)
    {
        return Orvelle("-type audio -file " + (folder / "album") + " " + arguments + " -hide -burn -exit",
            "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);
    }

    // Of full scale.
    int LoudestPercent() const
    {
        const std::string loudest = OutputOf("sox -t raw -e signed -b 16 -c 2 -r 44100 " + burner.Folder() +
                                             "/disc.audio -n stat 2>&1 | sed -n 's/Maximum amplitude: *//p'");
        return int(std::stod(loudest) * 100 + 0.5);
    }

    const TemporaryFolder folder;
    SimulatedBurner burner;
};

} // namespace

TEST_F(MusicDisc, IsBurnedByAScript)
{
    const Outcome run = Burn("-drive 'ORVELLE SIMULATED BURNER'");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_THAT(burner.DiscText(), AllOf(HasSubstr("track 1 0 525 audio\ntrack 1 525 375 audio 150\ncomplete")));
}

TEST_F(MusicDisc, IsLouderOnlyWhenItsOwnLineSaysSo)
{
    for (const auto& [arguments, percent] : {std::pair{"-normalize 90", 90}, {"", 30}}) {
        burner.Insert("type cd-r");
        const Outcome run = Burn(std::string("-drive /dev/sr0 ") + arguments);
        EXPECT_EQ(run.status, 0) << run.output;
        EXPECT_EQ(LoudestPercent(), percent);
    }
}

TEST_F(MusicDisc, IsNotBurnedWithoutASong)
{
    std::ofstream(folder / "album/2.wav") << "RIFF";
    const Outcome run = Burn("-drive /dev/sr0 -file " + (folder / "album/gone.mp3"));
    EXPECT_NE(run.status, 0);
    EXPECT_THAT(run.output, AllOf(HasSubstr("2.wav"), HasSubstr("gone.mp3")));
    EXPECT_EQ(burner.DiscText(), "type cd-r");
}

TEST_F(MusicDisc, IsNotTriedWhenNoCdIsLongEnough)
{
    OutputOf("sox -n -r 8000 -c 1 -b 8 " + (folder / "album/long.wav") + " trim 0 101:00");
    const Outcome run = Burn("-drive /dev/sr0");
    EXPECT_NE(run.status, 0);
    EXPECT_THAT(run.output, HasSubstr("no CD holds more than 100 minutes of music"));
}

TEST_F(MusicDisc, HasNoImageFile)
{
    const Outcome run = Burn("-drive " + (folder / "disc.iso"));
    EXPECT_NE(run.status, 0);
    EXPECT_THAT(run.output, HasSubstr("audio CDs can only be written to a disc"));
    EXPECT_FALSE(std::filesystem::exists(folder / "disc.iso"));
}
