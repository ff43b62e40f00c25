/*
 * Plays a person who uses the program on a desktop: shell commands with xdotool press keys and
 * click, and the title of the active window tells how far the program has got. The fixture runs
 * the program in a thread of its own, and a test sends its steps one after the other, waiting for
 * a title before it presses anything for that window. What came of it is then checked outside the
 * program, in saved projects, unpacked images and the files of a simulated burner. A further start
 * with arguments talks to the window that is already open, which many tests use to play a script.
 * The end of the program is checked by its exit status.
 */
#include "authoring/current_template.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/comma_locale.h"
#include "support/command.h"
#include "support/desktop.h"
#include "support/desktop_session.h"
#include "support/film.h"
#include "support/login_manager.h"
#include "support/own_desktop.h"
#include "support/temporary_folder.h"

#include <chrono>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <optional>

namespace files = std::filesystem;

namespace {

// Goes in front of a shell command as an assignment, so the space at its end is needed: without it
// the next word would become part of the path.
constexpr const char* kSimulatedBurner = "LD_PRELOAD=" SIMULATED_BURNER_LIBRARY " ";
// Titles are compared as a whole, so this one stands only for a project that has no name yet.
// After saving, a test has to wait for the title with the new file name.
constexpr const char* kMainWindow = "Orvelle by Tavrin Software - Untitled.ovp";
// Questions, errors and reports of success share this title. Waiting for it tells that there is a
// message, not which one.
constexpr const char* kMessage = "Orvelle";

// The program in its window, and a person who has a mouse and a keyboard.
class ApplicationWindow : public testing::Test {
protected:
    void SetUp() override
    {
        files::create_directories(folder / "holiday/Ünder");
        std::ofstream(folder / "holiday/letter.txt") << "Dear all,";
        // 8,000,000 bytes are 3906 sectors of 2048 bytes and 512 bytes more, so the last sector of
        // this file is only partly filled. The stream is a temporary, which closes the file at the
        // end of the statement, before any program reads it.
        std::ofstream(folder / "holiday/Ünder/film") << std::string(8'000'000, 'f');
    }

    // The environment is plain shell text before the command and has to bring its own separator: a
    // space after an assignment, as in "LC_ALL=de_DE.UTF-8 ", or a semicolon after a command, as
    // in "ulimit -Sn 9876; ". The arguments are shell text too, so they can redirect output.
    void Start(const std::string& arguments, const std::string& environment = {})
    {
        // A program that hangs is ended after 300 seconds. The status is then 124, which no test
        // expects, so the test fails instead of waiting for ever.
        const std::string command = environment + "timeout 300 " ORVELLE_PROGRAM " " + arguments;
        // The command is captured by value because Start returns while the thread still needs it.
        // Before a second Start in the same test the first program must have ended, or the
        // assignment would wait for it.
        m_program = std::async(std::launch::async, [command] { return system(command.c_str()); });
    }

    // The person's steps follow from each other: after the first failure there are no more.
    void Do(const std::string& shell_line)
    {
        // A failed EXPECT counts as well, not only a failed command. The steps after it are passed
        // over, so a test doesn't wait out the time limit of each one.
        if (!HasFailure())
            OutputOf(shell_line);
    }
    // The condition lands between single quotes and must not contain any itself. What stands in $(
    // ) is evaluated by the inner shell, anew in each round.
    void WaitUntil(const std::string& condition)
    {
        Do("timeout 100 sh -c 'until " + condition + "; do sleep 0.05; done'");
    }
    // Waits until the window with this title has the keyboard.
    void In(const std::string& title) { WaitUntil(IsIn(title)); }
    // The same, and presses keys for it: again while the program is still at work and takes none.
    void Open(const std::string& title, const std::string& keys)
    {
        // The title is looked at first, so no key is sent once the window is there. After the
        // keys, "false" makes the round count as failed, and the title is checked again. The keys
        // may arrive several times and must do no harm when repeated.
        WaitUntil(IsIn(title) + " || { xdotool key " + keys + "; sleep 0.3; false; }");
    }
    // Open with a click in place of keys. The position counts from the corner of the window that
    // is active in that round.
    void OpenByClick(const std::string& title, int x, int y)
    {
        WaitUntil(IsIn(title) + " || { " + ClickAt(x, y) + "; sleep 0.3; false; }");
    }
    // Sends the keys once, in the order given, to whatever window is active. That is why an In or
    // Open for the right window comes first.
    void Press(const std::string& keys) { Do("xdotool key --delay 50 " + keys); }
    // Adds Return, which suits file names and choices from a list. Where more keys are to follow
    // in the same field, the tests call xdotool type themselves. The text must not contain a
    // single quote.
    void Type(const std::string& text) { Do("xdotool type --delay 5 '" + text + "' && xdotool key Return"); }
    void Click(int x, int y) { Do(ClickAt(x, y)); }
    // The dialog for an audio CD serves only as a sign that the song has been added. Then ctrl+j
    // changes to an MP3 disc, and the second dialog proves that the change has happened. Both are
    // left with Escape, so nothing is burned yet.
    void StartWithMp3Song(int seconds)
    {
        Do("sox -n -r 44100 -c 2 " + (folder / "song.flac") + " synth " + std::to_string(seconds) + " sine 300");
        Start("-type audio -file " + (folder / "song.flac"), kSimulatedBurner);
        In(kMainWindow);
        Open("Burn Audio CD", "ctrl+x"); // while the song is added, "ctrl+j" would be lost
        Press("Escape");
        In(kMainWindow);
        Open("Burn MP3 CD", "ctrl+j ctrl+x");
        Press("Escape");
        In(kMainWindow);
    }
    // The Return that Type sends settles the choice in the list, the second one closes the dialog.
    void ChooseBitRate(const std::string& rate)
    {
        OpenByClick("MP3 Encoder Options", 230, 145);
        Click(416, 76); // the bit rates
        Type(rate);
        Press("Return");
    }
    void AllowErasing() { Click(30, 142); } // in the dialog before a burn

    // For a project without unsaved changes. If the program asked a question here, it would not
    // end, and ExpectEnd would see the status of the time limit.
    void Quit()
    {
        Press("ctrl+q");
        ExpectEnd();
    }
    // For a project with unsaved changes only: without the question, the wait for the message runs
    // into its limit and the test fails.
    void QuitWithoutSaving()
    {
        Press("ctrl+q");
        In(kMessage);
        Click(300, 115); // Don't Save
        ExpectEnd();
    }
    // May be asked only before ExpectEnd or LoseDisplay, which take the result out of the future.
    // The short wait keeps a loop around it from spinning.
    bool HasEnded() const { return m_program.wait_for(std::chrono::milliseconds(5)) == std::future_status::ready; }
    // The status is the one that system() returns, with the exit code in the second byte: exit
    // code 1 is 1 << 8, or 256. It waits for the end of the program and can be called once for
    // each Start.
    void ExpectEnd(int status = 0)
    {
        if (!HasFailure())
            EXPECT_EQ(m_program.get(), status);
    }

    // By another program's judgement.
    void ExpectImageHolds(const std::string& image, const std::string& name)
    {
        // Only the folder with this name is compared, in both directions; other things in the
        // image go unnoticed. Files from an earlier call stay in "unpacked", so a test that checks
        // two images has to remove it in between.
        const std::string unpacked = folder / "unpacked";
        Do("7z x -y -o" + unpacked + " " + image);
        Do("diff -r " + (folder / "holiday") + " " + unpacked + "/" + name);
    }

    // As when the X server fails or the tunnel to it is cut. Answers how the program ended.
    int LoseDisplay()
    {
        // The future is read directly, without a look at earlier failures, because the caller
        // needs the status. ExpectEnd can't be called after it.
        m_desktop.reset();
        return m_program.get();
    }

    // Declared before the program and the desktop, so it is destroyed after them, when the program
    // no longer uses its files.
    TemporaryFolder folder;

private:
    // The active window is looked up when the shell runs the line, not when the string is made. So
    // a repeated click goes to the window that is active by then.
    static std::string ClickAt(int x, int y)
    {
        return "xdotool mousemove --window $(xdotool getactivewindow) " + std::to_string(x) + " " + std::to_string(y) +
               " click 1";
    }
    // -x wants the whole title and -F takes it literally, so the dots in "Untitled.ovp" and the
    // brackets in "Locate File(s)" mean themselves. When no window is active, the complaint of
    // xdotool goes to grep as well, which finds no title in it.
    static std::string IsIn(const std::string& title)
    {
        return "xdotool getactivewindow getwindowname 2>&1 | grep -qxF \"" + title + "\"";
    }

    // The future comes from std::async, so its destructor waits until the command has ended. With
    // the desktop still there, a program left open by a failed test would hold it up until the
    // time limit.
    std::future<int> m_program;
    std::optional<OwnDesktop> m_desktop{std::in_place}; // goes first, and the program with it
};

TEST_F(ApplicationWindow, LeadsFromTheFirstClickToTheImage)
{
    // Two runs of the program: the first makes a project and saves it, the second opens it and
    // writes an image. The name Winter is given after the first save, so finding it in the image
    // proves that the answer to the last question saved it.
    Start("");
    In("Select a New Disc to Burn");
    Click(40, 180); // Data DVD
    Press("Return");

    In(kMainWindow);
    Press("ctrl+l");
    Type("Folder");
    Press("F2");
    // Without Return, because the field has to stay open for the keys that follow.
    Do("xdotool type Summer");
    // In the main window ctrl+x opens the dialog for burning. Here it has to cut the text of the
    // field, and ctrl+v has to bring it back.
    Press("ctrl+a ctrl+x ctrl+v Return"); // for the text, not for the disc
    Open("Select a Folder to add its contents to the disc.", "ctrl+f");
    Type(folder / "holiday");
    Open("Save Project", "ctrl+s");
    Type(folder / "trip.ovp");
    In("Orvelle by Tavrin Software - trip.ovp");
    Press("F2");
    Do("xdotool type Winter");
    Press("alt+F4");
    In(kMessage); // asks whether to save the name, too
    Press("Return");
    ExpectEnd();

    Start(folder / "trip.ovp");
    In("Orvelle by Tavrin Software - trip.ovp");
    Press("ctrl+g"); // to an image file
    Open("Burn DVD", "ctrl+x");
    Press("Return");
    In("Select enter an ISO Image to create");
    Type("/proc/trip.iso"); // nobody can write there
    In(kMessage);
    Press("Return");
    // After the failure the program asks for a file name again, so a second choice is possible
    // without starting over.
    In("Select enter an ISO Image to create");
    Type(folder / "trip.iso");
    In(kMessage);
    Press("Return");
    In("Orvelle by Tavrin Software - trip.ovp");
    // Quit expects no question: writing an image doesn't count as a change to the project.
    Quit();
    ExpectImageHolds(folder / "trip.iso", "Winter/holiday");
}

TEST_F(ApplicationWindow, StaysWhenTheQuestionToSaveIsCancelled)
{
    // Files named at the start are unsaved changes, so quitting asks. The way back is tried from
    // the question itself and from the file dialog that follows when the answer is to save.
    Start("-type datadvd -file " + (folder / "holiday"));
    In(kMainWindow);
    Open(kMessage, "ctrl+q");
    Press("Escape");
    In(kMainWindow);
    Open(kMessage, "ctrl+q");
    Press("Return");
    In("Save Project");
    Press("Escape");
    In(kMainWindow);
    QuitWithoutSaving();
}

TEST_F(ApplicationWindow, StaysWhenItIsClosedInTheMomentInWhichADialogIsAnswered)
{
    Start("");
    In("Select a New Disc to Burn");
    // While the program is stopped, the answer to the dialog and the request to close the main
    // window pile up, and it finds both at once when it goes on. The semicolon before the last
    // kill lets it go on even if a step before that failed.
    Do("program=$(xdotool getactivewindow getwindowpid) && kill -STOP $program && xdotool key Return && "
       "wmctrl -c Untitled.ovp && sleep 0.5; kill -CONT $program");
    In(kMainWindow);
    Quit();
}

TEST_F(ApplicationWindow, TellsWhyItRefusesANameBeforeItBurns)
{
    constexpr int kBurnX = 937, kBurnY = 705;
    Start("-type datadvd -file " + (folder / "holiday"));
    In(kMainWindow);
    Open("Burn DVD", "ctrl+x"); // once all files are there
    Press("Escape");
    In(kMainWindow);
    Click(82, 185); // the disc
    Press("F2 ctrl+a");
    Do("xdotool type 'Anna & Ben'");
    Do("xdotool mousemove --window $(xdotool getactivewindow) " + std::to_string(kBurnX) + " " +
        std::to_string(kBurnY) + " mousedown 1 sleep 0.3 mouseup 1"); // slowly: the name is asked for again meanwhile
    Do("sleep 1");
    // A second after the slow click the main window must still be the active one, so the click has
    // not led to the dialog for burning. Only a later click may open it. The line break is part of
    // what xdotool prints.
    EXPECT_EQ(OutputOf("xdotool getactivewindow getwindowname"), kMainWindow + std::string("\n"));
    OpenByClick("Burn DVD", kBurnX, kBurnY);
    Press("Escape");
    In(kMainWindow);
    QuitWithoutSaving();
}

// 100 seconds take 2.8 MB as they are made at first, and the disc holds 2.
TEST_F(ApplicationWindow, BurnsSongsThatFitWithALowerBitRate)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    StartWithMp3Song(100);
    // The capacity counts sectors: 1000 × 2048 bytes are 2,048,000. At 64 kbit/s, 100 seconds take
    // 64,000 / 8 × 100 = 800,000 bytes, which fits.
    burner.Insert("type cd-r\ncapacity 1000\n");
    ChooseBitRate("64");
    Open("Burn MP3 CD", "ctrl+x");
    Press("Return");
    In(kMessage);
    Press("Return");
    In(kMainWindow);
    QuitWithoutSaving();
    // The song was given as a FLAC file, so the name with .mp3 shows that the converted file is on
    // the disc.
    Do("7z l " + burner.Data() + " | grep song.mp3");
}

// Later it would only hear that the songs don't fit.
TEST_F(ApplicationWindow, TellsWhySongsDoNotGetALowerBitRate)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    StartWithMp3Song(5);
    // A lower bit rate needs the original song again. With that gone, the message has to come
    // right after the choice, before anything is burned.
    Do("rm " + (folder / "song.flac"));
    ChooseBitRate("64");
    In(kMessage);
    Press("Return");
    In(kMainWindow);
    QuitWithoutSaving();
}

TEST_F(ApplicationWindow, BurnsADiscAfterOneThatWasCancelled)
{
    SimulatedBurner burner;
    // The low speed leaves time to cancel while the disc is being written.
    burner.Insert("type dvd+rw\nspeed 500\n");
    Start("-type datadvd -file " + (folder / "holiday"), kSimulatedBurner);
    In(kMainWindow);
    Open("Burn DVD", "ctrl+x");
    Press("Return");
    // The first bytes must be on the disc before Escape, or the test would cancel a burn that has
    // touched nothing.
    WaitUntil("[ -s " + burner.Data() + " ]");
    In("Burn Data DVD");
    Press("Escape");
    In(kMessage); // asks whether the disc may be lost
    // Return would press the button that has the focus. Tab goes on to the next one, and space
    // presses that, which gives up the disc.
    Press("Tab space");
    In(kMainWindow);

    burner.Insert("type dvd+rw");
    Open("Burn DVD", "ctrl+x");
    Press("Return");
    In(kMessage);
    Press("Return");
    In(kMainWindow);
    QuitWithoutSaving();
    ExpectImageHolds(burner.Data(), "holiday");
}

TEST_F(ApplicationWindow, StaysAtItsDriveAfterACopyToAnother)
{
    // The second burner is attached to the first, so the program sees two drives: /dev/sr0 is the
    // first and /dev/sr1 the other.
    SimulatedBurner burner, other(&burner);
    burner.Insert("type dvd+rw\nformatted");
    other.Insert("type dvd+rw\nformatted");
    LSettings::SetInt("CDRecorder", "CDLoadEject", 0);
    Start("", kSimulatedBurner);
    In("Select a New Disc to Burn");
    Press("Escape");
    In(kMainWindow);
    // The first command chooses sr0 and burns there, the second copies that disc to sr1. The
    // erasing names no drive, so the disc that loses its track tells which drive is still chosen:
    // it has to be sr0, although sr1 was used last.
    Do(ORVELLE_PROGRAM " -drive /dev/sr0 -type datadvd -file " + (folder / "holiday") + " -burn -hide");
    Do(ORVELLE_PROGRAM " -copy /dev/sr1 -hide");
    Do(ORVELLE_PROGRAM " -erase -hide");
    ExpectImageHolds(other.Data(), "holiday");
    EXPECT_THAT(burner.DiscText(), testing::Not(testing::HasSubstr("track")));

    // Exchanges the two entries by way of a third name, so that sr0 now means the other drive. A
    // program that remembered only the number would erase the copy.
    Do("cd $SIMULATED_BURNER/sys/block && mv sr0 chosen && mv sr1 sr0 && mv chosen sr1");
    Do(ORVELLE_PROGRAM " -erase -hide");
    EXPECT_THAT(other.DiscText(), testing::Not(testing::HasSubstr("track"))) << "its number is another one's by now";
}

// The other drive may hold the only copy of something.
TEST_F(ApplicationWindow, StaysAtItsDriveWhenTheOtherIsReadOrNamedByAScript)
{
    constexpr const char* kFull = "type dvd-rw\ntrack 1 0 100 data\ncomplete";
    SimulatedBurner burner, other(&burner);
    other.Insert(kFull);
    Start("-type datadvd", kSimulatedBurner);
    In(kMainWindow);
    // Without -hide the drive is chosen for good. The same option with -hide, further down, must
    // not change that choice.
    Do(ORVELLE_PROGRAM " -drive /dev/sr0");
    // Each time a full disc goes into the first drive and an erase without a drive follows. The
    // track has to vanish there and stay in the other, where it would be lost if the choice had
    // moved.
    const auto expect_same_drive = [&](const char* after) {
        burner.Insert(kFull);
        Do(ORVELLE_PROGRAM " -erase -hide");
        EXPECT_THAT(burner.DiscText(), testing::Not(testing::HasSubstr("track"))) << after;
        EXPECT_THAT(other.DiscText(), testing::HasSubstr("track")) << after;
    };
    Do(ORVELLE_PROGRAM " -drive /dev/sr1 -hide");
    expect_same_drive("-drive");
    // Here the other drive is chosen in a dialog, but only to read from. That must not make it the
    // drive that is erased next.
    Do(ORVELLE_PROGRAM " -isocreate " + (folder / "saved.iso"));
    In("Select the Drive to Read From");
    Click(200, 24); // the drives
    Type("ORVELLE SECOND BURNER");
    Press("Return");
    In(kMessage); // done
    Press("Return");
    In(kMainWindow);
    expect_same_drive("-isocreate");
    Quit();
}

// A burner may wait for hours for a person, and the person for nothing.
TEST_F(ApplicationWindow, KeepsTheComputerAwakeWhileItWorksAndNotWhileItAsks)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nspeed 5000\n");
    // The program would inherit this setting, so Start puts it back to xcb, or there would be no
    // window to click in.
    setenv("QT_QPA_PLATFORM", "offscreen", 1); // this process has no window
    const DesktopSession session;
    const LoginManager manager;
    // Waits until the block on the lid switch is there, or gone, as expected. It takes a while
    // until the program has asked for it or released it.
    const auto works_when_closed = [&manager](bool expected) {
        return desktop::waitUntil([&] {
            const std::vector<std::string> held = manager.Inhibited();
            return (std::ranges::find(held, "handle-lid-switch block") != held.end()) == expected;
        });
    };
    // The project is unsaved throughout the test, so its entry is added to what is expected:
    // before the first entry that starts with "session", or at the end if there is none. The list
    // is compared in full and in order, so is_held({}) means that nothing but this one entry is
    // held.
    const auto is_held = [&session](std::vector<std::string> expected) {
        expected.insert(std::ranges::find_if(expected, [](const auto& held) { return held.starts_with("session"); }),
            "session 1: The project is not saved.");
        return desktop::waitUntil([&] { return session.Inhibited() == expected; });
    };
    const auto is_held_for = [&is_held](const std::string& work) {
        return is_held({"screen: " + work, "power: " + work, "session 5: " + work});
    };
    Start("-type datadvd -file " + (folder / "holiday"), std::string("QT_QPA_PLATFORM=xcb ") + kSimulatedBurner);
    In(kMainWindow);
    Open("Burn DVD", "ctrl+x");
    EXPECT_TRUE(is_held({}));
    Click(150, 84); // Copies
    Press("ctrl+a 2 Return");
    EXPECT_TRUE(is_held_for("Burn Data DVD"));
    EXPECT_TRUE(works_when_closed(true)) << "the disc would be lost";
    Do("kill -HUP $(xdotool getactivewindow getwindowpid)"); // its terminal is closed, which ends no disc
    In(kMessage); // ready for the second one
    EXPECT_TRUE(works_when_closed(false)) << "it would stay awake in its bag";
    EXPECT_TRUE(is_held({"session 1: There is still a disc to burn."}));
    // The new disc has to be in the drive before Return says that it is ready.
    burner.Insert("type dvd+r\nspeed 5000\n");
    Press("Return");
    EXPECT_TRUE(is_held_for("Burn Data DVD"));
    In(kMessage); // done
    EXPECT_TRUE(is_held({}));
    Press("Return");
    In(kMainWindow);

    burner.Insert("type dvd+rw\nformatted");
    Do(ORVELLE_PROGRAM " -erase");
    In(kMessage); // asks whether to erase
    // The question stays open at the end. The fixture then takes the desktop away, and the program
    // goes with it.
    EXPECT_TRUE(is_held({}));
}

TEST_F(ApplicationWindow, KeepsTheComputerAwakeFromTheFirstFileToTheEndOfAScript)
{
    // Here the program inherits the setting and runs without a window as well, so the test follows
    // its end and not its titles.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const DesktopSession session;
    Start("-type videodvd -file " + MakeFilm(folder / "film.mp4", 1) + " -drive " + (folder / "1.iso") +
          " -hide -burn -exit");
    // ExpectEnd would block this thread, so the events for the session are handled here until the
    // program is done.
    while (!HasEnded())
        desktop::handleEvents();
    ExpectEnd();
    // One time for the whole script: between making the film and writing the image the computer
    // must not be let go.
    EXPECT_EQ(session.TimesKeptAwake(), 1);
}

class LostDisplay : public ApplicationWindow, public testing::WithParamInterface<const char*> {};

// Whoever read what the program prints has gone, too, as when "ssh -X" is cut off.
TEST_P(LostDisplay, LeavesTheDiscThatIsWrittenToBeFinished)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\nspeed 3000\n");
    const std::string unread = folder / "unread";
    // Opening a FIFO for writing waits for a reader. The shell in the background is that reader
    // and leaves at once, so the program starts, but what it prints later finds nobody. Its own
    // output goes to /dev/null, so that it doesn't hold on to the output of this step.
    Do("mkfifo " + unread + "; (exec >/dev/null 2>&1; : <" + unread + ") &");
    Start("-type datadvd -file " + (folder / "holiday") + " 2>" + unread, std::string(GetParam()) + kSimulatedBurner);
    In(kMainWindow);
    Open("Burn DVD", "ctrl+x");
    Press("Return");
    WaitUntil("[ -s " + burner.Data() + " ]");
    // The exit code is 1, not a death by signal. LoseDisplay returns only when the program has
    // ended, so the disc can be compared right after it.
    EXPECT_EQ(LoseDisplay(), 1 << 8);
    ExpectImageHolds(burner.Data(), "holiday");
    // The drive must have been unlocked too, or the finished disc could not be taken out.
    EXPECT_FALSE(files::exists(burner.Folder() + "/locked"));
    EXPECT_EQ(OutputOf("find " + LGetAppDataSubfolder("Logs") + " -name '*.crash'"), "");
}

INSTANTIATE_TEST_SUITE_P(Desktops, LostDisplay,
    testing::Values("XDG_CURRENT_DESKTOP=GNOME ", // there GTK would end the program at once
        "XDG_CURRENT_DESKTOP= "));                // there Xlib says why it does

TEST_F(ApplicationWindow, GetsOnWithTheFilePanelsOfGnome)
{
    Start("-type datadvd -file " + (folder / "holiday"), "XDG_CURRENT_DESKTOP=GNOME ");
    In(kMainWindow);
    Open("Save Project", "ctrl+s");
    Type(folder / "trip.ovp"); // the panel keeps the extension that it proposes
    In("Orvelle by Tavrin Software - trip.ovp");
    EXPECT_TRUE(files::exists(folder / "trip.ovp"));

    // It ends when it is told to, although the panel has a loop of its own.
    Open("Select a project file to open", "ctrl+o");
    Do("kill $(xdotool getactivewindow getwindowpid)");
    // SIGTERM is 15, so the exit code is 143 and the status 143 × 256 = 36608.
    ExpectEnd((128 + SIGTERM) << 8);
}

// Before the song that is selected since, nobody would look for it, unless he has clicked on that one.
TEST_F(ApplicationWindow, AddsASongToTheEndWhenOneWasRemoved)
{
    for (const std::string name : {"a", "b", "c", "d"})
        Do("sox -n " + (folder / name) + ".wav synth 1 sine");
    Start("-type audio -file " + (folder / "a.wav") + " " + (folder / "b.wav"));
    In(kMainWindow);
    Open(kMessage, "Down Delete"); // asks first
    Press("Return");
    In(kMainWindow);
    const auto add = [this](const std::string& song) {
        Open("Locate File(s)", "alt+a");
        Do("xdotool type --delay 5 " + (folder / song));
        Open(kMainWindow, "Return"); // the first one may only close the list of names that begin alike
    };
    add("c.wav");
    // Clicks on the song in the first row. From b and c, with b clicked, the next song goes before
    // b, and the list becomes d, b, c. Without a click, c went to the end although a song was
    // selected after the removal.
    Click(100, 212);
    add("d.wav");
    Open("Save Project", "ctrl+s");
    Type(folder / "songs.ovp");
    In("Orvelle by Tavrin Software - songs.ovp");
    EXPECT_EQ(OutputOf("grep -o '[a-d]\\.wav' " + (folder / "songs.ovp")), "d.wav\nb.wav\nc.wav\n");
    Quit();
}

TEST_F(ApplicationWindow, SaysNothingOfAFolderThatNobodyWantedToWaitFor)
{
    files::create_directory(folder / "songs");
    std::ofstream(folder / "songs/a.wav") << "RIFF";
    // A file with .hangs after its name makes the preloaded library hold back its answer for the
    // file of that name.
    std::ofstream(folder / "songs/a.wav.hangs") << "";
    const SimulatedBurner preloaded; // with folders that don't answer
    Start("-type audio", kSimulatedBurner);
    In(kMainWindow);
    Open("Select a Folder to add its contents to the disc.", "ctrl+f");
    Type(folder / "songs");
    In("Add Folder");
    Press("Escape");
    In(kMainWindow);
    // After Escape there must be neither a message nor a change to the project, as Quit would
    // stumble over both.
    Quit();
}

TEST_F(ApplicationWindow, MakesADvdOfAFilmAfterOneThatWasCancelled)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    const std::string film = MakeFilm(folder / "film.mp4", 60); // long enough to be cancelled
    const std::string short_film = MakeFilm(folder / "short.mp4", 3);
    Start("-type videodvd -file " + film, kSimulatedBurner);
    In(kMainWindow);
    Open("Burn Video DVD", "ctrl+x");
    Press("Return");
    In("Authoring Video DVD");
    Press("Escape");
    In(kMessage);                        // asks first
    // The film keeps its name but now lasts 3 seconds, so the second attempt is soon done.
    Do("mv " + short_film + " " + film); // the window opens it anew
    Press("Tab space");
    In(kMainWindow);
    // Cancelled while the DVD was still being made, so the burner has not received anything.
    EXPECT_FALSE(files::exists(burner.Data()));

    Open("Burn Video DVD", "ctrl+x");
    Press("Return");
    In(kMessage);
    Press("Return");
    In(kMainWindow);
    QuitWithoutSaving();
    EXPECT_THAT(
        OutputOf(DVD_WALK " " + burner.Data()), testing::EndsWith("1 titles, 0 menus, 0 buttons, 0 problems\n"));
}

// With one drive the source makes room for each copy, and is often put in again.
TEST_F(ApplicationWindow, CopiesADiscWithOneDriveAndNeverOntoItself)
{
    SimulatedBurner burner;
    const std::string source = folder / "source";
    std::ofstream(source) << std::string(2000 * 2048, 'd');
    // The disc is exactly full: 2000 sectors of 2048 bytes. copy_file fails if its target exists,
    // so the disc must hold no data when it has just been put in.
    const auto insert_source = [&](const std::string& state) {
        burner.Insert("type dvd+rw\ncapacity 2000\nformatted\n" + state);
        files::copy_file(source, burner.Data());
    };
    // The tray opens, the program asks again, and the source has kept every byte.
    const auto expect_refusal = [&] {
        Press("Return");
        WaitUntil("[ -e " + burner.Folder() + "/tray-open ]");
        In(kMessage); // please insert the disc to write to
        Do("cmp " + source + " " + burner.Data());
    };
    // The letter d tells the new contents from the old ones, which are all o on the disc that is
    // erased. Only the first 4,096,000 bytes are compared, because that disc holds more than the
    // copy fills.
    const auto expect_copy = [&] {
        Press("Return");
        WaitUntil("grep -qs d " + burner.Data());
        WaitUntil("[ -e " + burner.Folder() + "/tray-open ]");
        In(kMessage); // ready for the next one, or done
        Do("cmp -n 4096000 " + source + " " + burner.Data());
    };

    LSettings::SetString("Settings", "TempFolder", folder.Path());
    insert_source("");
    Start("-type datadvd", kSimulatedBurner);
    In(kMainWindow);
    Open("Select the Drive to Copy From", "ctrl+p");
    Press("Return");
    In("Burn Target ISO Image");
    Click(150, 84); // Copies
    Press("ctrl+a 2");
    // Erasing is allowed from here on. So the source is spared only because the program recognises
    // it, not because it isn't empty.
    AllowErasing();
    expect_refusal(); // it is still in the drive
    // The pattern is expanded by the shell in each command, because the names of the working
    // folders aren't known here.
    const std::string image = folder / "orvelle-work-*/*/copy.iso";
    EXPECT_EQ(OutputOf("stat -c %a $(dirname " + image + ")"), "700\n"); // it may be meant for one person
    // The same contents with another state of the disc must still be recognised as the source.
    insert_source("scratch 20");
    expect_refusal();
    burner.Insert("type dvd+r");
    expect_copy();

    insert_source("");
    expect_refusal();
    burner.Insert("type dvd+rw\ncapacity 4000\nformatted"); // another one, which may be erased
    std::ofstream(burner.Data()) << std::string(3000 * 2048, 'o');
    expect_copy();
    Press("Return");
    In(kMainWindow);
    // The working image is as large as the disc and has to go when the last copy is done.
    WaitUntil("! ls " + image + " >/dev/null 2>&1");
    Quit();
}

// It would ask for another disc for ever.
TEST_F(ApplicationWindow, TellsThatACopyWasCleanedAwayBeforeItsDiscWasPutIn)
{
    SimulatedBurner burner;
    LSettings::SetString("Settings", "TempFolder", folder.Path());
    burner.Insert("type dvd+rw\ncapacity 2000\nformatted");
    std::ofstream(burner.Data()) << std::string(2000 * 2048, 'd');
    Start("-type datadvd", kSimulatedBurner);
    In(kMainWindow);
    Open("Select the Drive to Copy From", "ctrl+p");
    Press("Return");
    In("Burn Target ISO Image");
    Press("Return");
    In(kMessage); // please insert the disc to write to
    Do("rm -r " + folder.Path() + "/orvelle-work-*");
    burner.Insert("type dvd+r");
    Press("Return"); // only once: it also closes what comes
    In("Burning Errors");
    Press("Return");
    In(kMainWindow);
    Quit();
}

TEST_F(ApplicationWindow, CopiesOneDiscAfterTheOtherFromTheSameDrive)
{
    SimulatedBurner burner, other(&burner);
    Start("-type datadvd", kSimulatedBurner);
    In(kMainWindow);
    // The second round has other contents, so a copy of the first disc would be noticed. It also
    // shows that the drive chosen as the target does not become the one to read from.
    for (const char content : {'a', 'b'}) {
        burner.Insert("type dvd-r\ntrack 1 0 100 data\ncomplete");
        std::ofstream(burner.Data()) << std::string(100 * 2048, content);
        other.Insert("type dvd+r");
        Open("Select the Drive to Copy From", "ctrl+p");
        Press("Return");
        In("Burn Target ISO Image");
        Click(200, 24); // the drives
        Type("ORVELLE SECOND BURNER");
        Press("Return");
        In(kMessage);
        Press("Return");
        In(kMainWindow);
        Do("cmp -n 204800 " + burner.Data() + " " + other.Data());
    }
    Quit();
}

TEST_F(ApplicationWindow, ACommandLineAsksAsAClickDoes)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\ncapacity 5000\nformatted");
    std::ofstream(burner.Data()) << std::string(5000 * 2048, 'd');
    // Kept for a comparison: none of the command lines that follow may change the disc before
    // somebody has agreed.
    Do("cp " + burner.Data() + " " + (folder / "before"));
    const std::string image = folder / "old.iso";
    std::ofstream(image) << std::string(2048 * 20, 'i');
    const std::string film = folder / "film.iso"; // a protected one
    for (int part = 0; part < 7; part++)
        std::ofstream(film, std::ios::app) << std::string("\xC0\0\0\0G", 5) + std::string(6139, '\0');

    Start("-type datadvd -file " + (folder / "holiday") + " -burn", kSimulatedBurner);
    In("Burn DVD");
    Press("Escape");
    In(kMainWindow);
    // The first pair is spelled out to fix the type for the rest: its string is a sum, the others
    // are converted to match.
    for (const auto& [arguments, title] :
        {std::pair{"-isowrite " + image, "Burn Target ISO Image"}, {"-copy", "Select the Drive to Copy From"},
            {"-isocreate " + image, "Select the Drive to Read From"}, {"-erase", kMessage}, {"-erase -copy", kMessage},
            {"-isowrite " + film, kMessage}, {"-show /nonexistent/file", kMessage}}) {
        Do(ORVELLE_PROGRAM " " + arguments);
        In(title);
        // The title is a plain pointer, so it is compared as a string_view, by its text and not by
        // its address. Messages are answered with Return, the other dialogs with Escape.
        Press(std::string_view(title) == kMessage ? "Return" : "Escape");
        In(kMainWindow);
    }
    Do("cmp " + burner.Data() + " " + (folder / "before"));

    // An image file is the first choice where one is named, and no other is replaced unasked.
    for (const auto& [arguments, title] :
        {std::pair{" -isocreate ", "Select the Drive to Read From"}, {" -burn -drive ", "Burn DVD"}}) {
        Do(ORVELLE_PROGRAM + (arguments + image));
        In(title);
        Press("Return");
        In(kMessage);
        Press("Return"); // Cancel
        In(kMainWindow);
        // The old contents are still there, so Return on the question has not replaced the file.
        Do("grep -q iiiii " + image);
    }
    Do(ORVELLE_PROGRAM " -burn -drive " + (folder / "new.iso"));
    In("Burn DVD");
    Press("Return");
    In(kMessage); // done
    Press("Return");
    In(kMainWindow);
    ExpectImageHolds(folder / "new.iso", "holiday");

    Do(ORVELLE_PROGRAM " -burn");
    In("Burn DVD");
    AllowErasing();
    Press("Return");
    In(kMessage); // done
    Press("Return");
    In(kMainWindow);

    // That was allowed for the disc before.
    Do(ORVELLE_PROGRAM " -burn");
    In("Burn DVD");
    Press("Return");
    In(kMessage); // it isn't empty
    Press("Return");
    In("Burn DVD");
    Press("Escape");
    In(kMainWindow);
    QuitWithoutSaving();
    // Otherwise the files unpacked from new.iso would still lie there, and the comparison would
    // succeed even if the disc held nothing.
    Do("rm -r " + (folder / "unpacked"));
    ExpectImageHolds(burner.Data(), "holiday");
}

TEST_F(ApplicationWindow, AProjectKeepsItsChaptersAndItsMenu)
{
    // The film replaces the one from SetUp, whose name has no extension, so the container format
    // is given explicitly.
    const std::string film = MakeFilm(folder / "holiday/Ünder/film", 1, "-f matroska"), menus = folder / "menus";
    files::create_directories(menus + "/pictures");
    std::ofstream(menus + "/pictures/sea.png") << "sea";
    std::ofstream(menus + "/secret") << "not named";
    // One picture lies within the base folder, and another path leads out of it. When the project
    // is opened, the named picture is copied to the current menu, but not the file next to it that
    // nothing names.
    std::ofstream(folder / "films.ovp")
        << "<OrvelleProject type=\"1\"><VideoList><Video name=\"Sea\" file=\"" << film
        << "\" framerate=\"29.97\"><ChapterPoint>0:01:00.29</ChapterPoint></Video><Video name=\"Older\" file=\"" << film
        << "\"><ChapterPoint>0:02:00.28</ChapterPoint></Video></VideoList><MenuTemplate><template>"
        << "<BaseFolder>" << menus << "</BaseFolder><type>3</type><menu><background file=\"./pictures/sea.png\"/>"
        << "<text><image file=\"../holiday/letter.txt\"/></text></menu></template></MenuTemplate></OrvelleProject>";
    const CommaLocale language;
    Start(folder / "films.ovp", "LC_ALL=de_DE.UTF-8 ");
    In("Orvelle by Tavrin Software - films.ovp");
    const std::string current = LGetUserTemplatesFolder() + "/.current";
    Do("diff " + menus + "/pictures/sea.png " + current + "/pictures/sea.png");
    Do("test ! -e " + current + "/secret");

    // A script's start leaves the menu of the open window alone.
    Do(ORVELLE_PROGRAM " -type datacd -hide -exit");
    Open("Save Project", "ctrl+shift+s");
    Type(folder / "saved.ovp");
    In("Orvelle by Tavrin Software - saved.ovp");
    // The first dot after the equals sign stands for a quotation mark of either kind. The type and
    // the picture are still in the saved project, so the script's start has not replaced the menu.
    for (const char* text : {"framerate=.29.97", "0:01:00.29", "0:02:00.28", "<type>3</type>", "./pictures/sea.png"})
        Do("grep -- '" + std::string(text) + "' " + (folder / "saved.ovp"));
    Quit();
}

TEST_F(ApplicationWindow, MakesAMenuAndKeepsItInTheProject)
{
    const std::string menu = LGetUserTemplatesFolder() + "/.current";
    // Removes what an earlier test may have left, or the check that a discarded menu leaves no
    // file would mean nothing.
    files::remove_all(menu);
    Start("-type videodvd -file " + MakeFilm(folder / "sea.mkv", 1));
    const auto type_title = [&](const std::string& title) {
        OpenByClick("Disc Menu Creator", 80, 146); // Create Menu
        Press("Right Tab");                        // the next template; its title
        Do("xdotool type --delay 5 '" + title + "'");
    };
    In(kMainWindow);
    type_title("Never seen");
    Press("Escape");
    In(kMessage);       // asks whether it may go
    Press("Tab space"); // Discard
    In(kMainWindow);
    Do("test ! -e " + menu + "/template.xml");

    type_title("Two weeks at sea");
    Press("Return");
    In(kMainWindow);
    Do("grep 'Two weeks at sea</label>' " + menu + "/template.xml");
    Do("test -e " + menu + "/button1.png");

    Open("Save Project", "ctrl+s");
    Type(folder / "sea.ovp");
    In("Orvelle by Tavrin Software - sea.ovp");
    Quit();

    Start(folder / "sea.ovp");
    In("Orvelle by Tavrin Software - sea.ovp");
    OpenByClick("Disc Menu Creator", 80, 146); // Edit Menu
    // No Right this time, so the template stays as it was. The second Tab goes past the title,
    // which has to survive the change of the subtitle.
    Press("Tab Tab");                          // the subtitle
    Do("xdotool type --delay 5 Summer");
    Press("Return");
    In("Orvelle by Tavrin Software - sea.ovp");
    Do("grep 'Two weeks at sea</label>' " + menu + "/template.xml");
    Do("grep 'Summer</label>' " + menu + "/template.xml");
    Press("ctrl+s");
    // The project has a name already, so no dialog tells when it is saved. Quitting before that
    // would bring up the question.
    WaitUntil("grep -q Summer " + (folder / "sea.ovp"));
    Quit();
}

TEST_F(ApplicationWindow, LeavesOutWhatLiesOnTheDiscInTheBurner)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw");
    // The file in this folder lies on the very disc that is to be written, and would be gone
    // before it could be read.
    const std::string on_disc = burner.Folder() + "/mounted";
    files::create_directories(on_disc);
    std::ofstream(on_disc + "/old.txt") << "old";
    Start("-type datadvd -file " + (folder / "holiday") + " -file " + on_disc + "/old.txt", kSimulatedBurner);
    In(kMainWindow);
    Open("Burn DVD", "ctrl+x");
    Press("Return");
    In(kMessage); // asks whether to burn without them
    Press("Tab space");
    WaitUntil("[ -s " + burner.Data() + " ]");
    In(kMessage); // done
    Press("Return");
    In(kMainWindow);
    QuitWithoutSaving();
    ExpectImageHolds(burner.Data(), "holiday");
    // ExpectImageHolds looks only at the folder holiday, so the file left out is searched for
    // separately. The call bypasses Do because grep is meant to fail.
    EXPECT_NE(system(("7z l " + burner.Data() + " | grep -q old.txt").c_str()), 0);
}

TEST_F(ApplicationWindow, OpensWithoutTheLibrariesOfPhotosSoundsAndServers)
{
    Start("-type datadvd");
    In(kMainWindow);
    // A library that is surely loaded is looked for first. This shows that the list can be read,
    // so that finding nothing in the next line means something.
    Do("grep libQt6Gui /proc/$(xdotool getactivewindow getwindowpid)/maps");
    Do("! grep -E 'lib(heif|raw|tiff|pulse|ssl)' /proc/$(xdotool getactivewindow getwindowpid)/maps");
}

TEST_F(ApplicationWindow, TakesTheFilesOfAFurtherStart)
{
    Start("-type datadvd", "ulimit -Sn 9876; ");
    In(kMainWindow);
    Do("grep 'open files *9876' /proc/$(xdotool getactivewindow getwindowpid)/limits"); // more than it asks for
    for (const char* key : {"ctrl+w", "ctrl+h"}) {
        Press(key);
        // Both keys leave no active window at all. Waiting for that makes sure that the next title
        // comes from the further start.
        WaitUntil("! xdotool getactivewindow 2>/dev/null");
        Do(ORVELLE_PROGRAM);
        In(kMainWindow); // the window was only minimised
    }
    // Each name stays below the usual limit of 255 bytes, but the path has more than 400, so a
    // path of that length must be handed over whole.
    const std::string long_folder = folder / std::string(200, 'a');
    files::create_directory(long_folder);
    const std::string long_path = long_folder + "/" + std::string(200, 'b');
    std::ofstream(long_path) << "long";
    Do(ORVELLE_PROGRAM " " + long_path);
    Do(ORVELLE_PROGRAM " -show " + (folder / "holiday/letter.txt"));
    Open("Save Project", "ctrl+s");
    Type(folder / "letter.ovp");
    In("Orvelle by Tavrin Software - letter.ovp");
    Do("grep letter.txt " + (folder / "letter.ovp"));
    Do("grep bbbbb " + (folder / "letter.ovp"));

    // What can't be handed over is told, also to somebody without a terminal.
    Do("(trap '' XFSZ; ulimit -f 0; exec timeout 30 " ORVELLE_PROGRAM " " + long_path + ") >/dev/null 2>&1 &");
    // The start before this may not write a byte to a file, and with XFSZ ignored its writes fail
    // instead of ending it. It has no terminal either, so a message in a window is the only way to
    // tell.
    In(kMessage);
    Press("Return");
    In("Orvelle by Tavrin Software - letter.ovp");
    Quit();
}

TEST_F(ApplicationWindow, TakesTheFilesOfAFurtherStartOntoTheDiscThatIsBeingChosen)
{
    Start("");
    In("Select a New Disc to Burn");
    Click(40, 180); // Data DVD
    // Comes while the dialog is still open, so the file has to wait until there is a project to
    // add it to.
    Do(ORVELLE_PROGRAM " " + (folder / "holiday/letter.txt"));
    // They are at the door when the choice is made: it is stored only once the settings are free.
    Do("flock $ORVELLE_HOME/.config/tavrinsoftware/*.lock sh -c 'xdotool key Return; sleep 0.5'");
    In(kMainWindow);
    Open("Save Project", "ctrl+s");
    Type(folder / "letter.ovp");
    In("Orvelle by Tavrin Software - letter.ovp");
    Do("grep letter.txt " + (folder / "letter.ovp"));
    Quit();
}

TEST_F(ApplicationWindow, LeavesTheFilesOfAFurtherStartToTheNextOneWhenItCloses)
{
    Start("-type datadvd " + (folder / "holiday/letter.txt"));
    In(kMainWindow);
    Open(kMessage, "ctrl+q");
    // Handed over while the first program asks its last question. The file must neither be lost
    // nor keep that program from ending.
    Do(ORVELLE_PROGRAM " " + (folder / "holiday"));
    Press("Tab space"); // "Don't Save"
    ExpectEnd();
    In(kMainWindow);
    Open("Save Project", "ctrl+s");
    Type(folder / "next.ovp");
    In("Orvelle by Tavrin Software - next.ovp");
    // The film lies only in the folder that was handed over, while the letter was in the first
    // project too. So this name proves that the next program got the folder.
    Do("grep film " + (folder / "next.ovp"));
    Press("ctrl+q");
    // This window isn't the program of Start, whose end was taken above. So the test waits until
    // no window is left.
    WaitUntil("! xdotool getactivewindow getwindowname >/dev/null 2>&1");
}

TEST_F(ApplicationWindow, SavesElsewhereWhileTheFolderOfItsProjectDoesNotAnswer)
{
    const SimulatedBurner burner; // its folders hang
    const std::string share = folder / "share", project = share + "/trip.ovp";
    files::create_directory(share);
    std::ofstream(project) << "<OrvelleProject type='7'><File>" << (folder / "holiday/letter.txt")
                           << "</File></OrvelleProject>";
    LSettings::SetString("Settings", "ProjectDir", share);
    Start(project, kSimulatedBurner);
    In("Orvelle by Tavrin Software - trip.ovp");
    // Only after the project has been opened, which needs both of them to answer.
    for (const std::string& silent : {share, project})
        std::ofstream(silent + ".hangs") << "";
    Open("Saving the project", "ctrl+s");
    Press("Escape");
    In("Orvelle by Tavrin Software - trip.ovp");
    Open("Save Project", "ctrl+shift+s");
    Type(folder / "here.ovp");
    In("Orvelle by Tavrin Software - here.ovp");
    Do("grep letter.txt " + (folder / "here.ovp"));
    // They were silent until the project was saved elsewhere, so that was done without an answer
    // from either.
    for (const std::string& silent : {share, project})
        files::remove(silent + ".hangs");
    LSettings::DeleteValue("Settings", "ProjectDir");
    Quit();
}

// Its folder was renamed, and the next one has got the old name.
TEST_F(ApplicationWindow, SavesNoProjectInTheNextNewFolder)
{
    const std::string trip = folder / "new", rome = folder / "Rome";
    files::create_directory(trip);
    std::ofstream(trip + "/trip.ovp") << "<OrvelleProject type='7'><File>" << (folder / "holiday/letter.txt")
                                      << "</File></OrvelleProject>";
    Start(trip + "/trip.ovp");
    In("Orvelle by Tavrin Software - trip.ovp");
    // The old path leads to a folder again, but to a different and empty one. The program has to
    // ask where to save instead of writing there.
    files::rename(trip, rome);
    files::create_directory(trip);
    Press("ctrl+s");
    In("Save Project");
    Type(rome + "/again.ovp");
    In("Orvelle by Tavrin Software - again.ovp");
    EXPECT_TRUE(files::is_empty(trip));
    Quit();
}

// Also of a file that another program hands over. One that tells its format itself is no such question.
TEST_F(ApplicationWindow, AsksForTheFormatThatNoFileTells)
{
    // The first file is bare samples without a header, the second an AU file, whose header tells
    // its format in spite of its other extension. So the question for the format may come only
    // once.
    Do("sox -n -r 8000 " + (folder / "1.raw") + " synth 5 sine 300 && sox -n -t au " + (folder / "2.snd") +
        " synth 5 sine 300");
    Start("-type audio");
    In(kMainWindow);
    Do(ORVELLE_PROGRAM " -show " + (folder / "2.snd") + " " + (folder / "1.raw"));
    In("Raw Encoder Options");
    Press("Return");
    In(kMainWindow);
    Open("Save Project", "ctrl+s");
    Type(folder / "songs.ovp");
    In("Orvelle by Tavrin Software - songs.ovp");
    Do("grep 1.raw " + (folder / "songs.ovp") + " && grep 2.snd " + (folder / "songs.ovp"));
    Quit();
}

} // namespace
