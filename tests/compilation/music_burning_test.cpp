/*
 * Burns audio CDs in a simulated recorder and checks what the person is asked before anything is
 * written. A listener stands in for the person: Burn() puts its questions to it, the listener
 * notes the text and replies with a number, and the tests compare that text and the returned code.
 * Here 0 lets the burn go on, while 1 ends it with kCanceled. The simulated burner has to exist
 * before Burn() is called, as drive 0 is the one that it provides.
 */
#include "compilation/burning.h"
#include "compilation/disc_types.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

// Answers whether to burn without some of the titles.
class Listener : public LPerson {
public:
    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        // Other questions get 0 and leave no trace in asked, so a later one can't replace the text
        // that the test looks at.
        if (question.caption != "Titles on the Disc")
            return 0;
        asked = question.text;
        return answer;
    }
    LTaskResult Watch(const LLongTask& task) override
    {
        RecordingProgress progress;
        return task.run(progress);
    }
    void TellLeftOut(const std::vector<std::string>&, const std::vector<std::string>&) override {}

    int answer = 0;
    std::string asked;
};

} // namespace

// Before the disc is written, because then it is too late to name the songs otherwise.
TEST(MusicBurning, AsksAboutTitlesThatWillBeMissing)
{
    const TemporaryFolder folder;
    const std::string song = folder / "song.wav";
    // Five seconds of sound, to agree with the duration of 5000 that the tracks get below.
    OutputOf("sox -n -r 44100 -c 2 " + song + " synth 5 sine 400");
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    // Two titles have Cyrillic letters, two have accented Latin ones. The question must name the
    // first two and pass over the others, even the ř, which Latin-1 lacks.
    for (const char* const title : {"Песня", "Für Оксана", "Füße", "Dvořák"})
        compilation.InsertTrack(compilation->tracks.size(), {.path = song,
                                                                .name = "song",
                                                                .title = title,
                                                                .artist = {},
                                                                .genre = {},
                                                                .duration = 5000,
                                                                .size = std::filesystem::file_size(song)});
    for (const bool agrees : {false, true}) {
        SCOPED_TRACE(agrees);
        SimulatedBurner burner;
        burner.Insert("type cd-r");
        Listener person;
        person.answer = agrees ? 0 : 1;
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.settings.CDText = true;
        order.choose = [](BurnOrder&, uint64_t) { return true; };
        EXPECT_EQ(Burn(person, compilation, order).code, agrees ? kNoErrors : kCanceled);
        EXPECT_THAT(person.asked,
            AllOf(HasSubstr("Песня"), HasSubstr("Оксана"), Not(HasSubstr("Füße")), Not(HasSubstr("Dvořák"))));
        // A refusal must leave the blank disc as it was, and an agreement must have changed it.
        EXPECT_EQ(burner.DiscText() == "type cd-r", !agrees);
    }
}

// An image file was chosen for the disc before, or a recorder that is elsewhere now.
TEST(MusicBurning, DoesNotCallTheConnectedDriveMissing)
{
    SimulatedBurner burner;
    Compilation compilation;
    compilation.Replace(CreateEmptyDisc(kAudioCd));
    compilation.InsertTrack(0, {});
    // The comma stores the text and then yields 1, so a burn ends at its question and the next
    // check sees the text of that burn.
    struct : Listener {
        int Ask(const LQuestion& question) override { return asked = question.text, 1; }
    } person;
    BurnOrder order;
    order.settings.CDDrive = kImageFileDrive;
    order.settings.AbsentDrive.reset();
    EXPECT_EQ(Burn(person, compilation, order).code, kCanceled);
    EXPECT_THAT(person.asked, AllOf(HasSubstr("does not support"), Not(HasSubstr("No Burner"))));
    order.settings.AbsentDrive = 0;
    EXPECT_EQ(Burn(person, compilation, order).code, kCanceled);
    EXPECT_THAT(person.asked, AllOf(HasSubstr("The chosen drive is not connected"), Not(HasSubstr("No Burner"))));
    // AbsentDrive is still set, but with this entry gone there is no drive left to offer instead,
    // and now the other message is the right one.
    std::filesystem::remove_all(burner.Folder() + "/sys/block/sr0");
    EXPECT_EQ(Burn(person, compilation, order).code, kCanceled);
    EXPECT_THAT(person.asked, HasSubstr("No Burner"));
}
