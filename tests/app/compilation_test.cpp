#include "app/commands.h"
#include "app/main_dialog.h"
#include "audioformats/wave_bytes.h"
#include "compilation/mp3_disc.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/files/work_folder.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/system/program_start.h"
#include "foundation/threads/time_limit.h"
#include "platform/ui/item_view.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/progress_bar.h"
#include "services/consent.h"
#include "services/related_programs.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/film.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"
#include "windows/dialogs/progress_dialog.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

namespace files = std::filesystem;

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::UnorderedElementsAre;

constexpr int32_t kTree = 101, kList = 102, kTrackBar = 105, kLevels = 144, kAspects = 145, kFileSystems = 146,
                  kFreeLabel = 201, kFree = 203, kUsed = 204;
constexpr uint16_t kC = 8; // its key

constexpr const char* kStopTask = "Cancel of a progress window";
constexpr const char* kReturn = "Whatever Return presses";

bool ShowsProgress(const platform::View& view)
{
    return std::ranges::any_of(view.subviews(),
        [](const auto& inner) { return dynamic_cast<platform::ProgressBar*>(inner.get()) || ShowsProgress(*inner); });
}

// The main window in this process. Files come in as a script adds them, without questions, or by a drop.
class ShownCompilation : public testing::Test {
protected:
    ShownCompilation()
    {
        for (const char* key : {"ShowWizard", "DiskType"})
            LSettings::SetString("Settings", key, "0");
        for (const char* key : {"NoConfirmRemoveFiles", "NoConfirmRemoveFolders", "NoConfirmRemoveSeveral"})
            LSettings::SetString("Settings", key, "1");
        LSetProgramArguments({"orvelle"});
        int status = 0;
        window.Start(status);
        desktop::handleEvents();
    }

    // A song or a film lasts two seconds.
    std::string Make(const std::string& name, size_t size = 1)
    {
        const files::path path = folder / name;
        files::create_directories(path.parent_path());
        if (LGetFileKind(path.string()) == LFileKind::Film)
            return MakeFilm(path, 2);
        std::ofstream file(path);
        if (LGetFileKind(path.string()) == LFileKind::Song) {
            file << Wave(Format(1, 1, 8000, 8) + Chunk("data", std::string(16000, '\x80')));
            return path;
        }
        file.close();
        files::resize_file(path, size);
        return path;
    }

    std::string MakeBroken(const std::string& name) // no song, whatever it is called
    {
        std::ofstream(folder / name) << "RIFF";
        return folder / name;
    }

    void Run(const std::vector<std::string>& arguments)
    {
        std::string result;
        EXPECT_EQ(window.Execute(arguments, result), 0) << result;
    }

    void RunFor(uint32_t milliseconds)
    {
        for (const LTimeLimit time(milliseconds); time.Remaining() > 0;)
            desktop::handleEvents();
    }

    // Presses these buttons in the message boxes that follow each other.
    void Drop(const std::vector<std::string>& paths, std::vector<std::string> buttons = {},
        platform::Point place = {300, 300})
    {
        Answer(std::move(buttons));
        EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), place, paths));
        desktop::handleEvents();
    }
    void RemoveAll()
    {
        if (!Column(0).empty() || !Names().empty())
            Answer({"Remove"});
        window.OnCommand(kRemoveAll, 0);
    }
    void Answer(std::vector<std::string> buttons)
    {
        m_buttons = std::move(buttons);
        PressNext();
    }
    bool IsAnswered() const { return m_buttons.empty(); }
    void TearDown() override
    {
        EXPECT_THAT(m_buttons, IsEmpty()) << "boxes that did not come";
        WhenModal([](platform::Window&) {}); // forgets them
    }

    std::vector<std::string> Column(int32_t column) const
    {
        std::vector<std::string> texts;
        for (int32_t row = 0; row < window.ListGetRowCount(kList); row++)
            texts.push_back(window.ListGetItemText(kList, row, column));
        return texts;
    }

    // What the tree shows, each name below its folder's.
    std::vector<std::string> Names(LTreeItem folder_item = nullptr, const std::string& above = {}) const
    {
        std::vector<std::string> names;
        LTreeItem item = window.TreeGetFirstChild(kTree, folder_item ? folder_item : window.TreeGetRoot(kTree));
        for (; item; item = window.TreeGetNextSibling(kTree, item)) {
            const std::string name = above + window.TreeGetItemText(kTree, item);
            names.push_back(name);
            if (window.TreeItemHasChildren(kTree, item))
                std::ranges::copy(Names(item, name + "/"), std::back_inserter(names));
        }
        return names;
    }

    LTreeItem ItemOf(const files::path& name) const // null when it isn't in the tree
    {
        LTreeItem item = window.TreeGetRoot(kTree);
        for (const files::path& part : name) {
            item = window.TreeGetFirstChild(kTree, item);
            while (item && window.TreeGetItemText(kTree, item) != part)
                item = window.TreeGetNextSibling(kTree, item);
            if (!item)
                return nullptr;
        }
        return item;
    }

    std::string Setting(const char* key) const { return LSettings::GetString("Settings", key); }

    TemporaryFolder folder;
    MainDialog window;

private:
    void PressNext()
    {
        if (!m_buttons.empty())
            WhenModal([this](platform::Window& box) {
                const bool stops_task = m_buttons.front() == kStopTask, by_return = m_buttons.front() == kReturn;
                platform::Button* const button =
                    FindButton(box.contentView(), stops_task ? "Cancel" : m_buttons.front());
                if ((button || by_return) && ShowsProgress(*box.contentView()) == stops_task) {
                    m_buttons.erase(m_buttons.begin());
                    PressNext();
                    by_return ? desktop::pressKey(box, platform::kKeyReturn) : desktop::click(*button);
                } else {
                    PressNext(); // a progress window came first
                }
            });
    }

    std::vector<std::string> m_buttons;
};

TEST_F(ShownCompilation, TakesFoldersWithoutLoopsPipesAndDesktopFiles)
{
    for (const char* name : {"in/.DS_Store", "in/.hidden", "in/b.txt", "in/a/file", "elsewhere/c"})
        Make(name);
    files::create_directory_symlink(".", folder / "in/a/loop");
    files::create_directory_symlink("/", folder / "in/a/everything");
    files::create_directory_symlink(folder / "elsewhere", folder / "in/link");
    files::create_symlink("nowhere", folder / "in/broken");
    ASSERT_EQ(mkfifo((folder / "in/pipe").c_str(), 0600), 0);
    Answer({"OK"}); // tells of the broken link
    Run({"-type", "datadvd", folder / "in"});
    EXPECT_THAT(Names(), ElementsAre("in", "in/.hidden", "in/a", "in/a/file", "in/b.txt", "in/link", "in/link/c"));
}

TEST_F(ShownCompilation, NamesALinkWhoseTargetIsNotThere)
{
    Make("in/a");
    files::create_symlink("/mnt/usb/Photos", folder / "in/Photos");
    Run({"-type", "datadvd"});
    Drop({folder / "in"}, {"OK"});
    EXPECT_THAT(Names(), ElementsAre("in", "in/a"));

    std::string result;
    RemoveAll();
    EXPECT_NE(window.Execute({"-hide", folder / "in"}, result), 0);
    EXPECT_THAT(result, HasSubstr("in/Photos: left out, because it is a link to /mnt/usb/Photos"));
    EXPECT_THAT(Names(), ElementsAre("in", "in/a"));
}

TEST_F(ShownCompilation, IsReplacedByAScriptWhenOnlyScriptsHavePutItTogether)
{
    const std::string project = folder / "live.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"0\"/>";
    const std::string song = Make("song.wav"), other = Make("other.wav");
    const std::vector<std::string> lines[] = {{"-clear", "-type", "datadvd", song}, {"-type", "audio", other},
        {project, "-clear", other}, {"-type", "datadvd", song}, {"-load", project, other}, {"-type", "datadvd", song},
        {project}};
    std::string result;
    const auto run_script = [&](std::vector<std::string> line) {
        line.push_back("-hide");
        return window.Execute(line, result);
    };
    for (const std::vector<std::string>& line : lines) {
        EXPECT_EQ(run_script(line), 0) << result;
        EXPECT_EQ(Names(), std::vector<std::string>(line.back() == song, "song.wav"));
        EXPECT_EQ(Column(0), std::vector<std::string>(line.back() == other, "other"));
    }
    Run({"-type", "udfdvd", "-hide", Make("b")});
    Drop({Make("letter")});
    for (const std::vector<std::string>& line : lines) {
        EXPECT_NE(run_script(line), 0);
        EXPECT_THAT(result, HasSubstr("has not been saved"));
        EXPECT_THAT(Names(), ElementsAre("b", "letter"));
    }

    const std::string film = Make("film.mp4");
    Answer({"Cancel"}); // "Switch to Video"
    EXPECT_NE(window.Execute({"-type", "videodvd", film}, result), 0);
    EXPECT_THAT(Names(), ElementsAre("b", "letter"));
    const std::vector<std::string> others_film = {"-type", "videodvd", "-clear", "-file", film};
    WhenModal([](platform::Window& box) { desktop::pressKey(box, platform::kKeyEscape); }); // whether to save it
    EXPECT_NE(window.Execute(others_film, result), 0);
    EXPECT_THAT(Names(), ElementsAre("b", "letter"));
    Answer({"No"});
    EXPECT_EQ(window.Execute(others_film, result), 0) << result;
    EXPECT_THAT(Column(0), ElementsAre("film"));
}

TEST_F(ShownCompilation, AsksWhatToDoWithAnImageThatAFileManagerOpens)
{
    const std::string image = Make("old.iso");
    Answer({"Cancel"});
    Run({image});
    EXPECT_THAT(Names(), IsEmpty());
    Answer({"Add as a file"});
    Run({"-show", image});
    EXPECT_THAT(Names(), ElementsAre("old.iso"));
}

TEST_F(ShownCompilation, KeepsSongsThatAnArchiveManagerHasOpenedWhenThatIsClosed)
{
    const std::string unpacked = folder / ".fr-Ab12Cd";
    Run({"-type", "audio", "-show", Make(".fr-Ab12Cd/CD 1/Live/1.wav"), Make(".fr-Ab12Cd/CD 2/Live/1.wav")});
    files::remove_all(unpacked);
    const std::vector<std::string> songs = Column(1);
    EXPECT_THAT(songs, ElementsAre(Not(songs.back()), HasSubstr("1.wav")));
    for (const std::string& song : songs)
        EXPECT_TRUE(files::exists(song)) << song;
}

TEST_F(ShownCompilation, IsNormalizedAsItsCommandLineSays)
{
    Run({"-hide", "-type", "audio", "-normalize", "95", Make("script.wav")});
    EXPECT_EQ(window.PullDownGetSelection(kLevels), 0);
    EXPECT_EQ(GetNormalizeLevel(), 0) << "the next disc is the person's";
    Run({"-type", "audio", "-normalize", "90", Make("song.wav")});
    EXPECT_EQ(window.PullDownGetSelection(kLevels), 2);
}

TEST_F(ShownCompilation, KeepsNoScriptWaitingForAnAnswerThatMayComeInTheMorning)
{
    Run({"-type", "datadvd"});
    std::string answer;
    window.patience_of_scripts = std::chrono::milliseconds(300);
    WhenModal([&](platform::Window& box) {
        window.HandleCommandLine({"orvelle", "-hide", "-file", Make("a")}, {.tell = [&](const std::string& failure) {
            answer = failure;
            desktop::pressKey(box, platform::kKeyEscape);
        }});
        window.patience_of_scripts = std::chrono::hours(1);
        window.HandleCommandLine({"orvelle", "-hide", "-file", Make("b")},
            {.tell = [](const std::string&) {}, .is_there = [] { return false; }}); // was ended
    });
    window.OnCommand(kSetDiscLabel, 0);
    EXPECT_THAT(answer, HasSubstr("has a dialog open"));
    window.HandleCommandLine({"orvelle"}, {}); // comes behind those that still wait
    EXPECT_THAT(Names(), IsEmpty());

    window.patience_of_scripts = std::chrono::milliseconds(300);
    LPlainProgressDialog task("Adding files");
    ASSERT_TRUE(task.ShowProgress(window.ContentView()));
    answer.clear();
    window.HandleCommandLine({"orvelle", "-hide", "-file", Make("c")},
        {.tell = [&](const std::string& failure) { answer = failure; }, .is_there = [] { return true; }});
    EXPECT_TRUE(desktop::waitUntil([&] { return !answer.empty(); }));
    EXPECT_THAT(answer, AllOf(HasSubstr("is busy"), Not(HasSubstr("burning a disc"))));
}

TEST_F(ShownCompilation, TellsWhenAFilmHasGone)
{
    Run({"-type", "videodvd", Make("film.mp4")});
    files::remove(folder / "film.mp4");
    window.ListSelectRow(kList, 0);
    const std::function<void(platform::Window&)> look = [&look](platform::Window& box) {
        if (!FindButton(box.contentView(), "OK"))
            return WhenModal(look); // a progress window came first
        EXPECT_THAT(LGetOwnerWindow(box.contentView())->GetItemText(102), HasSubstr("No such file"));
        Press(box, "OK");
    };
    for (const int32_t command : {kPlayCommand, kManageChapters, kImportChapters}) {
        WhenModal(look);
        window.OnCommand(command, 0);
    }
}

TEST_F(ShownCompilation, CountsTheBlockThatDescribesAFileOfAUdfDisc)
{
    for (const auto& [type, size] : {std::pair{"datadvd", "  4KB"}, {"udfdvd", "  8KB"}}) {
        Run({"-type", type});
        if (Names().empty())
            Run({Make("a"), Make("b")});
        EXPECT_EQ(window.GetItemText(kUsed), size);
    }
}

TEST_F(ShownCompilation, StaysAsItIsWhenAQuestionIsClosed)
{
    Run({"-type", "datadvd", Make("a")});
    std::ofstream(folder / "b.ovp") << "<OrvelleProject type=\"7\"/>";
    const auto press_escape = [](platform::Window& box) { desktop::pressKey(box, platform::kKeyEscape); };
    WhenModal(press_escape); // to load it or to add it
    EXPECT_TRUE(desktop::dropFiles(*window.GetNativeWindow(), {300, 300}, {folder / "b.ovp"}));
    desktop::handleEvents();
    EXPECT_THAT(Names(), ElementsAre("a"));

    std::string result;
    WhenModal(press_escape); // to save it or to lose it
    EXPECT_NE(window.Execute({folder / "b.ovp"}, result), 0);
    EXPECT_THAT(Names(), ElementsAre("a"));
}

TEST_F(ShownCompilation, TellsOfEveryFileThatCannotBeReached)
{
    Make("in/a");
    files::create_symlink(std::string(300, 'x'), folder / "in/link");
    std::string result;
    Answer({"OK"}); // the person is told, too
    EXPECT_NE(window.Execute({"-type", "datadvd", folder / "in"}, result), 0);
    EXPECT_THAT(result, testing::HasSubstr("in/link: File name too long"));
}

TEST_F(ShownCompilation, CountsAFileAlikeWhenItComesAndWhenItGoes)
{
    const std::string changing = Make("changing", 3000);
    Run({"-type", "datadvd", Make("other"), changing});
    EXPECT_EQ(window.GetItemText(kUsed), "  6KB");
    Make("changing", 1'000'000);
    window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
    window.OnCommand(kRemove, 0);
    EXPECT_THAT(Names(), ElementsAre("other"));
    EXPECT_EQ(window.GetItemText(kUsed), "  2KB");
}

TEST_F(ShownCompilation, CountsANewFolderAtOnce)
{
    Run({"-type", "datadvd", Make("file", 1)});
    window.PullDownSelectText(kFileSystems, "UDF");
    window.OnCommand(kFileSystemChosen, 0);
    EXPECT_EQ(window.GetItemText(kUsed), "  4KB");
    window.OnCommand(kNewFolder, 0);
    EXPECT_EQ(window.GetItemText(kUsed), "  6KB");
}

TEST_F(ShownCompilation, RemovingAllLeavesThePersonsFolders)
{
    const std::vector<std::string> songs = {Make("tempMP3-CD/song.mp3"), Make("temp/MP3-CD/song.mp3")};
    LSettings::SetString("Settings", "TempFolder", folder / "temp");
    Run({"-type", "audio", songs[0]});
    Answer({kReturn});
    window.OnCommand(kRemoveAll, 0);
    EXPECT_THAT(Column(0), ElementsAre("song"));
    Answer({"Remove"});
    window.OnCommand(kRemoveAll, 0);
    EXPECT_THAT(Column(0), IsEmpty());
    for (const std::string& song : songs)
        EXPECT_TRUE(files::exists(song));
}

TEST_F(ShownCompilation, NumbersFilmsFromOneInTheirOrder)
{
    Run({"-type", "videodvd", Make("a.mp4"), Make("b.mp4"), Make("c.mp4")});
    EXPECT_THAT(Column(3), ElementsAre("1", "2", "3"));
    window.ListSelectRow(kList, 1);
    window.OnCommand(kRemove, 0);
    EXPECT_THAT(Column(0), ElementsAre("a", "c"));
    EXPECT_THAT(Column(3), ElementsAre("1", "2"));
}

TEST_F(ShownCompilation, ShowsTheTelevisionThatSuitsItsFirstFilm)
{
    const std::string wide = MakeFilm(folder / "wide.mp4", 2, "-aspect 16:9"), old = Make("old.mp4");
    Run({"-type", "videodvd", wide, old});
    EXPECT_EQ(window.PullDownGetSelectedText(kAspects), "Widescreen TV (16:9)");
    window.SetFocus(kList);
    window.ListSelectRow(kList, 0);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDown, platform::kAlt);
    ASSERT_THAT(Column(0), ElementsAre("old", "wide"));
    EXPECT_EQ(window.PullDownGetSelectedText(kAspects), "Standard TV (4:3)");
    window.ListSelectRow(kList, 0);
    window.OnCommand(kRemove, 0);
    ASSERT_THAT(Column(0), ElementsAre("wide"));
    EXPECT_EQ(window.PullDownGetSelectedText(kAspects), "Widescreen TV (16:9)");
}

TEST_F(ShownCompilation, BecomesAnMp3DiscOfAllSongsThatAreStillThere)
{
    Run({"-type", "audio", Make("a.mp3"), Make("b.wav"), Make("c.wav")});
    files::remove(folder / "c.wav"); // or its stick is unplugged
    Answer({"Cancel"});
    window.OnCommand(kMakeMp3Cd, 0);
    EXPECT_EQ(Setting("DiskType"), "0");
    EXPECT_THAT(Column(0), ElementsAre("a", "b", "c"));
    Answer({"Remove"});
    window.OnCommand(kMakeMp3Cd, 0);
    EXPECT_EQ(Setting("DiskType"), "25");
    EXPECT_THAT(Column(0), ElementsAre("a", "b"));
}

TEST_F(ShownCompilation, TellsOnceWhatAnMp3DiscCannotTake)
{
    Run({"-type", "datadvd", Make("a.mp3"), Make("b.wav"), MakeBroken("c.flac"), MakeBroken("d.wav"), Make("e.txt")});
    Answer({"Switch to Audio", "OK"});
    window.OnCommand(kMakeMp3Cd, 0);
    EXPECT_THAT(Column(0), ElementsAre("a", "b"));
}

TEST_F(ShownCompilation, AFurtherStartAsksBeforeItTakesFilesAway)
{
    Run({"-type", "datadvd", Make("letter.txt")});
    Answer({"Cancel"});
    std::string result;
    EXPECT_NE(window.Execute({"-type", "audio"}, result), 0);
    EXPECT_THAT(Names(), ElementsAre("letter.txt"));
}

TEST_F(ShownCompilation, HasTheKeyboardWhicheverDiscFollows)
{
    const platform::Window& native = *window.GetNativeWindow();
    std::ofstream(folder / "live.ovp") << "<OrvelleProject type=\"0\"/>";
    Run({"-type", "datadvd"});
    EXPECT_EQ(native.firstResponder(), window.GetItem(kTree));
    Run({"-load", folder / "live.ovp"});
    EXPECT_EQ(native.firstResponder(), window.GetItem(kList));
    window.OnCommand(kIsoTab, 0);
    window.OnCommand(kDataTab, 0);
    EXPECT_EQ(native.firstResponder(), window.GetItem(kTree));
}

TEST_F(ShownCompilation, IsTheSameDiscAfterAnotherTabWasSeen)
{
    Run({"-type", "datadvd", "-label", "MINE", Make("letter.txt")});
    LSettings::SetString("Settings", "DefaultDataType", "3"); // as a script beside the window does
    window.OnCommand(kIsoTab, 0);
    window.OnCommand(kDataTab, 0);
    EXPECT_EQ(Setting("DiskType"), "7");
    EXPECT_EQ(window.TreeGetItemText(kTree, window.TreeGetRoot(kTree)), "MINE");
    for (const int32_t other_tab : {kAudioTab, kVideoTab}) {
        WhenModal([](platform::Window& question) { desktop::pressKey(question, platform::kKeyReturn); });
        window.OnCommand(other_tab, 0);
        EXPECT_THAT(Names(), ElementsAre("letter.txt"));
    }
}

TEST_F(ShownCompilation, ACancelledChangeLeavesEverythingAsItWas)
{
    constexpr int kSongs = 3000;
    for (int i = 0; i < kSongs; i++)
        Make("songs/" + std::to_string(i) + ".mp3");
    Run({"-type", "datadvd", Make("letter.txt"), folder / "songs"});
    Answer({"Switch to Audio", kStopTask});
    window.OnCommand(kMakeMp3Cd, 0);
    EXPECT_EQ(Setting("DiskType"), "7");
    EXPECT_EQ(Names().size(), kSongs + 2u);
    EXPECT_THAT(Column(0), IsEmpty());
}

TEST_F(ShownCompilation, AnAudioCdTakes99Tracks)
{
    std::vector<std::string> songs;
    for (int i = 0; i < 101; i++)
        songs.push_back(Make(std::to_string(i) + ".mp3"));
    Run({"-type", "audio"});
    Drop(songs, {"OK"});
    EXPECT_EQ(Column(0).size(), 99u);

    window.OnCommand(kMakeMp3Cd, 0);
    Drop(songs);
    EXPECT_EQ(Column(0).size(), 200u);
}

TEST_F(ShownCompilation, ShowsHowLongSongsAre)
{
    constexpr const char* kFormats[] = {"aac", "aiff", "flac", "m4a", "mp3", "ogg", "opus", "tta", "wav", "wma"};
    files::create_directory(folder / "songs");
    std::string outputs;
    for (const char* format : kFormats)
        outputs += " -ac 2 '" + (folder / "songs/song.") + format + "'";
    OutputOf("ffmpeg -v error -f lavfi -i sine=sample_rate=48000:duration=61.3" + outputs);
    Run({"-type", "audio", folder / "songs"});
    EXPECT_THAT(Column(2), testing::AllOf(testing::SizeIs(std::size(kFormats)), testing::Each("0:01:01.3")));
    EXPECT_EQ(window.GetItemText(kUsed), "0:10:31") << "with the pauses";
}

// A live album has none, though other discs have two seconds.
TEST_F(ShownCompilation, CountsThePausesThatItsProjectHas)
{
    std::ofstream project(folder / "live.ovp");
    project << "<OrvelleProject type=\"0\"><AudioPause>0</AudioPause><TrackList>";
    for (const char* name : {"1.wav", "2.wav", "3.wav"})
        project << "<Audiotrack file=\"" << Make(name) << "\"/>";
    project << "</TrackList></OrvelleProject>";
    project.close();
    Run({"-load", folder / "live.ovp"});
    EXPECT_EQ(window.GetItemText(kUsed), "0:00:12") << "a track has at least four seconds";
}

// A text, an empty file, a film without sound: each is named once, and never burned as silence.
TEST_F(ShownCompilation, CountsSongsInTheBitRateThatIsChosen)
{
    window.OnCommand(kMakeMp3Cd, 0);
    Run({Make("song.wav")});
    const std::string before = window.GetItemText(kUsed);
    LSettings::SetInt("MP3Encoder", "CBRBitRate", 64);
    Answer({"OK"});
    window.OnCommand(kMp3SettingsCommand, 0);
    EXPECT_NE(window.GetItemText(kUsed), before);
    LSettings::DeleteValue("MP3Encoder", "CBRBitRate");
}

TEST_F(ShownCompilation, TellsWhyASongCannotBeUsed)
{
    std::ofstream(folder / "letter.mp3") << "Dear all,\nhere is no song.\n";
    std::ofstream(folder / "empty.wav").close();
    OutputOf("ffmpeg -v error -f lavfi -i testsrc=duration=1 '" + (folder / "film.mp4") + "'");
    Make("song.wav");
    Make("songs.cue"); // is no loss
    const auto tells_all = testing::AllOf(testing::HasSubstr("letter.mp3\". It is possibly either corrupt"),
        testing::HasSubstr("empty.wav\" because it is empty"),
        testing::HasSubstr("film.mp4\" because there is no sound in it"),
        testing::Not(testing::HasSubstr("songs.cue")));
    std::string result;
    Answer({"OK"});
    EXPECT_NE(window.Execute({"-type", "audio", folder.Path()}, result), 0);
    EXPECT_THAT(result, tells_all);
    EXPECT_THAT(Column(0), ElementsAre("song"));

    std::ofstream(folder / "music.ovp") << "<OrvelleProject type=\"0\"><TrackList><Audiotrack file=\""
                                        << folder / "letter.mp3"
                                        << "\"/><Audiotrack file=\"" << folder / "song.wav"
                                        << "\"/></TrackList></OrvelleProject>";
    RemoveAll();
    Drop({folder / "music.ovp"}, {"Load Project", "OK"});
    EXPECT_THAT(Column(2), ElementsAre("0:00:02.0"));

    Drop({folder / "letter.mp3", folder / "song.wav"}, {"Cancel", "OK"}); // the song isn't there, either
    EXPECT_EQ(Column(0).size(), 1u);
    Drop({folder / "letter.mp3", folder / "song.wav"}, {"Continue"});
    EXPECT_EQ(Column(0).size(), 2u);
}

TEST_F(ShownCompilation, ShowsHowLongFilmsAre)
{
    std::ofstream(folder / "letter.avi") << "Dear all,\nhere is no film.\n";
    const std::vector<std::string> paths = {MakeFilm(folder / "a.mp4", 61.3), folder / "letter.avi",
        MakeFilm(folder / "b.mkv", 100), MakeFilm(folder / "photo.jpeg", 0.04), MakeFilm(folder / "z.mpg", 3)};
    Run({"-type", "videodvd"});
    Drop(paths, {"Continue", "Continue"});
    EXPECT_THAT(Column(2), ElementsAre("0:01:01.3", "0:01:40.0", "0:00:03.0"));
    EXPECT_EQ(window.GetItemText(kUsed), "0:02:44");

    RemoveAll();
    Drop({folder / "letter.avi", folder / "z.mpg"}, {"Cancel", "OK"});
    EXPECT_THAT(Column(0), IsEmpty());
}

TEST_F(ShownCompilation, AsksOnceHowRawFilesAreToBeRead)
{
    const std::vector<std::string> files = {folder / "a.raw", folder / "b.raw"};
    for (const std::string& file : files) {
        std::ofstream(file).close();
        files::resize_file(file, 64000);
    }
    Run({"-type", "audio"});
    Drop(files, {"Cancel", "Cancel"});
    EXPECT_THAT(Column(0), IsEmpty());

    Drop(files, {"OK"});
    EXPECT_THAT(Column(2), ElementsAre("0:00:00.7", "0:00:00.7"));
}

TEST_F(ShownCompilation, TakesDroppedSongsInTheirOrder)
{
    Run({"-type", "audio", Make("first.mp3"), Make("last.mp3")});
    Drop({Make("song10.mp3"), Make("cover.jpg"), Make("song9.mp3")}, {"OK"});
    Drop({Make("end.mp3")});
    EXPECT_THAT(Column(0), ElementsAre("first", "last", "song9", "song10", "end"));
}

TEST_F(ShownCompilation, TakesFilesWhereTheyAreDropped)
{
    Make("Photos/a.jpg");
    Make("Texts/b.txt");
    Run({"-type", "datadvd", folder / "Photos", folder / "Texts"});
    const LTreeItem photos = window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree));
    window.TreeSelectItem(kTree, window.TreeGetNextSibling(kTree, photos));
    auto& tree = static_cast<platform::ItemView&>(*window.GetItem(kTree));
    const platform::Rect row = tree.cellRect(*static_cast<platform::Item*>(photos), 0);
    const platform::Point name = tree.toWindow(platform::Point{row.x + 20, row.y + row.height / 2});
    const platform::Point edge = tree.toWindow(platform::Point{row.x + 1, row.y + row.height / 2});
    const auto color = [&] { return desktop::colorAt(*window.GetNativeWindow(), edge); };
    const desktop::Color usual = color();
    desktop::holdFileOver(*window.GetNativeWindow(), name, Make("sea.jpg"),
        [&] { EXPECT_NE(color(), usual) << "else nobody knows where it will go"; });
    EXPECT_EQ(color(), usual);
    Drop({folder / "sea.jpg"}, {}, name);
    EXPECT_THAT(Names(), ElementsAre("Photos", "Photos/a.jpg", "Photos/sea.jpg", "Texts", "Texts/b.txt"));
    EXPECT_EQ(color(), usual);
}

// Which is what the program proposes at first.
TEST_F(ShownCompilation, TellsWhoDropsAPhonesPhotosOnAMusicDisc)
{
    for (int i = 0; i < 9; i++)
        Make("phone/" + std::to_string(i) + ".jpg");
    Make("phone/memo.wav");
    Run({"-type", "audio"});
    Drop({folder / "phone"}, {"OK"});
    EXPECT_THAT(Column(0), ElementsAre("memo"));
    RemoveAll();
    Answer({"OK"});
    Run({"-show", folder / "phone"}); // as file managers open it
    EXPECT_THAT(Column(0), ElementsAre("memo"));
}

TEST_F(ShownCompilation, TellsWhoDropsOtherFoldersBesideHisSongsButNotOfAnAlbumsPictures)
{
    for (const char* name : {"party/songs/10.mp3", "party/songs/9.mp3", "party/photos/1.jpg", "album/1.mp3",
             "album/scans of it/1.jpg", "albums/CD 1/1.mp3", "albums/CD 2/1.mp3", "albums/Artwork/1.jpg"})
        Make(name);
    Run({"-type", "audio"});
    Drop({folder / "album", folder / "albums"});
    RemoveAll();
    Drop({folder / "party"}, {"OK"});
    EXPECT_THAT(Column(0), ElementsAre("9", "10"));
    RemoveAll();
    Drop({folder / "party/songs", folder / "party/photos"}, {"OK"});
    EXPECT_THAT(Column(0), ElementsAre("9", "10"));
}

// A DVD's further files are the film, too. Receivers write several files beside each recording.
TEST_F(ShownCompilation, SaysNothingToWhoDropsFilmsWithWhatBelongsToThem)
{
    const std::string film = Make("dvd/VTS_01_1.VOB");
    for (int set = 1; set <= 4; set++)
        for (const char* name : {"0.IFO", "0.BUP"})
            Make("dvd/VTS_0" + std::to_string(set) + "_" + name);
    for (int clip = 0; clip < 9; clip++)
        Make("dvd/BDMV/CLIPINF/" + std::to_string(clip) + ".clpi");
    for (int part = 2; part <= 9; part++)
        files::copy(film, folder / ("dvd/VTS_01_" + std::to_string(part) + ".VOB"));
    Run({"-type", "videodvd"});
    Drop({folder / "dvd"});
    EXPECT_THAT(Column(0), ElementsAre("VTS_01_1"));

    for (const std::string name : {"receiver/a", "receiver/b"}) {
        Make(name + ".mpg");
        for (const char* ending : {".mpg.ap", ".mpg.cuts", ".eit", "M01.XML", "-thumb.jpg"})
            Make(name + ending);
    }
    Drop({folder / "receiver"});
    EXPECT_THAT(Column(0), ElementsAre("VTS_01_1", "a", "b"));

    Make("wedding/wedding.mpg");
    for (int i = 0; i < 9; i++)
        Make("wedding/wedding-" + std::to_string(i) + (i % 2 ? ".jpg" : ".HEIC"));
    std::ofstream(folder / "wedding/party.mpg.nextcloud") << "x"; // the cloud has the rest
    Drop({folder / "wedding"}, {"OK", "OK"});                     // these photos are missed, too
}

// The first one has filled the list.
TEST_F(ShownCompilation, WhatIsDroppedOneAfterTheOtherStandsOneAfterTheOther)
{
    for (int i = 10; i < 40; i++)
        Make("Abba/" + std::to_string(i) + ".mp3");
    Make("Queen/song.mp3");
    for (const char* type : {"audio", "datadvd"}) {
        RemoveAll();
        Run({"-type", type});
        const auto& view = static_cast<platform::ItemView&>(*window.GetItem(*type == 'a' ? kList : kTree));
        const platform::Rect room = view.roomForRows();
        const platform::Point middle = {room.x + room.width / 2, room.y + room.height / 2};
        for (const char* name : {"Abba", "Queen"})
            Drop({folder / name}, {}, view.toWindow(middle));
        EXPECT_TRUE(*type == 'a' ? Column(0).back() == "song" : ItemOf("Queen") != nullptr) << type;
        EXPECT_LT(view.cellRect(*view.shownItem(*type == 'a' ? 30 : 32), 0).y, room.bottom())
            << "else they drop it again";
    }
    const auto& tree = static_cast<platform::ItemView&>(*window.GetItem(kTree));
    const auto drop_on = [&](const std::string& name, LTreeItem item) {
        const platform::Rect row = tree.cellRect(*static_cast<platform::Item*>(item), 0);
        Drop({Make(name)}, {}, tree.toWindow(platform::Point{row.x + 5, row.y + row.height / 2}));
    };
    drop_on("cover.jpg", ItemOf("Queen"));
    EXPECT_TRUE(ItemOf("Queen/cover.jpg"));
    window.TreeSelectItem(kTree, ItemOf("Queen/song.mp3")); // to look at it
    drop_on("letter.txt", ItemOf("Queen/song.mp3"));
    EXPECT_TRUE(ItemOf("letter.txt"));
    window.OnCommand(kNewFolder, 0);
    desktop::type(*window.GetNativeWindow(), "More");
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    for (const char* name : {"a", "b"})
        drop_on(name, ItemOf("letter.txt"));
    EXPECT_TRUE(ItemOf("Queen/More/a") && ItemOf("Queen/More/b")) << "it was made for them";
    window.TreeSelectItem(kTree, ItemOf("Queen/More/a"));
    drop_on("c", ItemOf("letter.txt"));
    EXPECT_TRUE(ItemOf("c"));
}

TEST_F(ShownCompilation, AnImageMayBeDroppedOnAnyDisc)
{
    for (const char* type : {"audio", "videodvd", "datadvd"}) {
        SCOPED_TRACE(type);
        RemoveAll();
        Run({"-type", type});
        Drop({Make("system.iso")}, {"Cancel"});
        EXPECT_THAT(Column(0), IsEmpty());
        Drop({folder / "system.iso"}, {"Add as a file"});
        EXPECT_THAT(Names(), ElementsAre("system.iso"));
    }
    // The list of the last disc isn't seen there.
    window.OnCommand(kIsoTab, 0);
    Drop({Make("other.iso")}, {"Cancel"});
    Answer({"Cancel"});
    Run({folder / "other.iso"}); // by a double click in the file manager
    EXPECT_THAT(Names(), ElementsAre("system.iso"));
    window.OnCommand(kDataTab, 0);
    Drop({folder / "other.iso"});
    EXPECT_THAT(Names(), ElementsAre("other.iso", "system.iso"));
}

TEST_F(ShownCompilation, WritesImagesOneAfterTheOtherThatWereOpenedTogether)
{
    Answer({"Write ISO to Disc", "Write ISO to Disc", "Write ISO to Disc", "Cancel", "Cancel"});
    Run({Make("first.iso")});
    Run({Make("second.iso")});
    Run({folder / "second.iso"}); // by whoever thinks that nothing happens
    EXPECT_TRUE(desktop::waitUntil([this] { return IsAnswered(); })) << "nobody asked about one of them";
    RunFor(500); // no further question comes
}

TEST_F(ShownCompilation, NamesWhatWasDroppedFromAPhone)
{
    Run({"-type", "datadvd"});
    Answer({"OK"});
    const std::string addresses = "mtp://phone/a.jpg\r\nfile://" + Make("b.jpg") + "\r\n";
    EXPECT_TRUE(desktop::dropData(*window.GetNativeWindow(), {300, 300}, "text/uri-list", addresses));
    desktop::handleEvents();
    EXPECT_THAT(Names(), ElementsAre("b.jpg"));
}

TEST_F(ShownCompilation, AnotherDiscIsNotCalledAfterTheOldProject)
{
    const std::string title = "Orvelle by Tavrin Software - ";
    const auto shown_title = [this] { return window.GetNativeWindow()->title(); };
    std::ofstream(folder / "film.ovp") << "<OrvelleProject type=\"1\"/>";
    std::ofstream(folder / "live.ovp") << "<OrvelleProject type=\"0\"><AlbumTitle>Live</AlbumTitle></OrvelleProject>";
    Run({"-load", folder / "film.ovp"});
    EXPECT_EQ(shown_title(), title + "film.ovp");
    const std::string song = Make("songs/song.mp3");
    Drop({folder / "songs"}, {"Change to Audio"});
    EXPECT_EQ(Setting("DiskType"), "0");
    EXPECT_EQ(shown_title(), title + "Untitled.ovp");

    RemoveAll();
    Run({"-load", folder / "live.ovp", song});
    EXPECT_EQ(shown_title(), title + "live.ovp");
    Answer({"Remove"});
    window.OnCommand(kRemoveAll, 0);
    EXPECT_EQ(shown_title(), title + "Untitled.ovp");
    WhenModal([](platform::Window& dialog) {
        EXPECT_EQ(LGetOwnerWindow(dialog.contentView())->GetItemText(102), "") << "the album is another one, too";
        Press(dialog, "OK");
    });
    window.OnCommand(kCdTextCommand, 0);
}

// Nobody has locked the folder any more.
struct FilmsOfACrash {
    FilmsOfACrash() { files::create_directories(LMakePath(path, "film")); }
    const std::string path = LGetFolderFromPath(LWorkFolder::Create().Path()) + "x";
};
class AfterACrash : protected FilmsOfACrash, public ShownCompilation {};

TEST_F(AfterACrash, TheNextStartMakesRoom)
{
    EXPECT_TRUE(desktop::waitUntil([this] { return !files::exists(path); }));
}

TEST_F(ShownCompilation, ADiscLabelLiesWithThePersonsDocumentsAndOpensAgain)
{
    FakeProgram designer("glabels-3");
    const std::string label = LMakePath(LGetDocumentsFolder(), "Trip 2024.glabels");
    const std::string second = LMakePath(LGetDocumentsFolder(), "Trip 2024 (2).glabels");
    Run({"-type", "datacd", "-label", "Trip 2024", Make("a.jpg")});
    window.OnCommand(kLabelDesigner, 0);
    EXPECT_THAT(designer.NextArguments(), ElementsAre(label));
    std::ofstream(label) << "an evening's work";
    for (const auto& [answer, opened] : {std::pair{"Open", label}, {"New Label", second}, {"Open", second}}) {
        Answer({answer});
        window.OnCommand(kLabelDesigner, 0);
        EXPECT_THAT(designer.NextArguments(), ElementsAre(opened));
    }
    EXPECT_EQ(files::file_size(label), 17);
    files::remove(label);
    files::remove(second);
}

TEST_F(ShownCompilation, AnEveningsWorkIsNotThrownAwayByEscape)
{
    const auto escape = [this](platform::Window& dialog, const char* answer) {
        Answer({answer});
        desktop::pressKey(dialog, platform::kKeyEscape); // without a question, the next answer is left over
    };
    constexpr int32_t kAlbumTitle = 102, kMenuTitle = 112;
    Run({"-type", "audio", Make("song.mp3")});
    WhenModal([&](platform::Window& dialog) {
        LGetOwnerWindow(dialog.contentView())->SetItemText(kAlbumTitle, "Live");
        escape(dialog, "Cancel");
        escape(dialog, "Discard");
    });
    window.OnCommand(kCdTextCommand, 0);

    Answer({"No"}); // the album isn't saved
    Run({"-clear", "-type", "videodvd", Make("film.mp4")});
    WhenModal([&](platform::Window& dialog) {
        LWindow& menu = *LGetOwnerWindow(dialog.contentView());
        const auto templates = dialog.firstResponder();
        const std::string title(60, 'W'); // wider than any menu
        menu.SetFocus(kMenuTitle);
        desktop::type(dialog, title);
        dialog.makeFirstResponder(templates);
        for (const uint16_t key : {platform::kKeyRight, platform::kKeyLeft, platform::kKeyDown})
            desktop::pressKey(dialog, key);
        EXPECT_EQ(menu.GetItemText(kMenuTitle), title) << "other templates may have more room";
        escape(dialog, "Cancel");
        escape(dialog, "Discard");
    });
    window.OnCommand(kDiscMenu, 0);
}

TEST_F(ShownCompilation, IsKeptWhenItCannotBeSavedBeforeTheNextOne)
{
    const std::string stick = folder / "stick", other = folder / "other.ovp";
    files::create_directory(stick);
    for (const std::string& project : {stick + "/live.ovp", other})
        std::ofstream(project) << "<OrvelleProject type=\"0\"/>";
    Run({"-load", stick + "/live.ovp"});
    Drop({Make("song.mp3")});
    files::remove_all(stick);
    for (const int32_t command : {kNewDisc, kOpenProject}) {
        Answer({"Save Project", "OK"});
        window.OnCommand(command, 0);
    }
    Drop({other}, {"Load Project", "Save Project", "OK"});
    EXPECT_THAT(Column(0), ElementsAre("song"));
}

TEST_F(ShownCompilation, SongsMayComeWithoutTheirProject)
{
    std::ofstream(folder / "live.ovp") << "<OrvelleProject type=\"0\"/>";
    Run({"-type", "audio"});
    Drop({Make("song.mp3"), folder / "live.ovp"}, {"OK"}); // told that the disc can't hold it
    EXPECT_THAT(Column(0), ElementsAre("song"));
    Run({"-type", "datadvd"});
    Drop({Make("letter"), folder / "live.ovp"});
    EXPECT_THAT(Names(), UnorderedElementsAre("letter", "live.ovp", "song.mp3"));
}

TEST_F(ShownCompilation, AsksBeforeItReplacesWhatWasSavedElsewhere)
{
    const std::string project = folder / "live.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"0\"/>";
    Run({"-load", project, Make("song.mp3")});
    std::ofstream(project) << "of another computer";
    for (const char* answer : {kReturn, "Replace"}) {
        Answer({answer});
        window.OnCommand(kSaveProject, 0);
        EXPECT_EQ(OutputOf("grep -c song.mp3 " + project + " || true"), answer == kReturn ? "0\n" : "1\n");
    }
    window.OnCommand(kSaveProject, 0); // now it is this one's
}

TEST_F(ShownCompilation, TellsOnceThatAFolderHasNoSongs)
{
    Run({"-type", "audio"});
    for (const char* name : {"photos/a.jpg", "photos/more/b.png", "album/song.mp3", "album/cover.jpg"})
        Make(name);
    Drop({folder / "photos"}, {"OK"});
    Drop({folder / "album"});
    EXPECT_EQ(platform::Application::shared().modalWindow(), nullptr) << "covers aren't mentioned";
    EXPECT_THAT(Column(0), ElementsAre("song"));
    for (const char* name : {"a", "b", "c", "d", "e", "f", "g"})
        Make(std::string("wedding/photos/") + name + ".jpg");
    Make("wedding/music/waltz.mp3");
    LSettings::SetString("Settings", "NoWarnNoAudioFiles", "1"); // who sees an empty list needs no words
    Drop({folder / "wedding"}, {"OK"});
    EXPECT_TRUE(IsAnswered());
    EXPECT_THAT(Column(0), ElementsAre("song", "waltz"));
}

TEST_F(ShownCompilation, TakesAnyNameFromAScript)
{
    Run({"-type", "datadvd", "-label", "Rome: 2024, the second week", Make("a")});
    EXPECT_EQ(window.TreeGetItemText(kTree, window.TreeGetRoot(kTree)), "Rome: 2024, the second week");
    WhenModal([](platform::Window& dialog) { Press(dialog, "OK"); });
    window.OnCommand(kSetDiscLabel, 0);
    EXPECT_EQ(platform::Application::shared().modalWindow(), nullptr) << "the dialog leaves it alone, too";
}

TEST_F(ShownCompilation, FollowsTheDesktopFromLightToDark)
{
    Run({"-type", "audio"});
    const auto brightness = [this] {
        const LRectangle list = window.GetItemRect(kList);
        const double scale = window.GetScaleFactor();
        return desktop::colorAt(*window.GetNativeWindow(), {list.left / scale + 20, list.bottom / scale - 20}).green;
    };
    EXPECT_GT(brightness(), 200);
    desktop::setDark(true);
    desktop::handleEvents();
    EXPECT_LT(brightness(), 100);
    desktop::setDark(false);
    desktop::handleEvents();
    EXPECT_GT(brightness(), 200);
}

TEST_F(ShownCompilation, ADroppedSongMayMakeAVideoDiscAnAudioCd)
{
    Run({"-type", "videodvd"});
    for (const char* name : {"song.mp3", "talk.opus", "book.m4b", "old.aif", "film.ac3"}) {
        Drop({Make(name)}, {"Skip"});
        EXPECT_THAT(Column(0), IsEmpty());
    }
    Drop({folder / "song.mp3"}, {"Change to Audio"});
    EXPECT_THAT(Column(0), ElementsAre("song"));
}

TEST_F(ShownCompilation, AFileTooLargeForIsoAsksForUdf)
{
    const std::string large = Make("large", size_t(5) << 30);
    Run({"-type", "datadvd"});
    Drop({large}, {"Ignore File"});
    EXPECT_THAT(Names(), IsEmpty());
    Drop({large}, {"Convert to UDF Disc"});
    EXPECT_THAT(Names(), ElementsAre("large"));
    EXPECT_EQ(Setting("DiskType"), "9");

    window.OnCommand(kMakeDataCd, 0);
    EXPECT_EQ(Setting("DiskType"), "5") << "still UDF";
    window.PullDownSelect(kFileSystems, 1);
    window.OnCommand(kFileSystemChosen, 0);
    EXPECT_THAT(Names(), ElementsAre("large")) << "a hybrid disc has UDF, too";
    for (const char* answer : {kReturn, "Remove"}) {
        EXPECT_THAT(Names(), ElementsAre("large"));
        Answer({answer});
        window.PullDownSelect(kFileSystems, 0);
        window.OnCommand(kFileSystemChosen, 0);
    }
    EXPECT_THAT(Names(), IsEmpty());
}

TEST_F(ShownCompilation, TheLettersBesideHalfAVideoDiscAreNotThrownAwayUnasked)
{
    Run({"-type", "datadvd", Make("letter"), files::path(Make("VIDEO_TS/VTS_01_1.vob")).parent_path()});
    Answer({"Re-author", "Cancel"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(Names(), ElementsAre("letter", "VIDEO_TS", "VIDEO_TS/VTS_01_1.vob"));
    window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
    window.OnCommand(kRemove, 0);
    Answer({"Re-author", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(Column(0), ElementsAre("VTS_01_1"));
}

// Whoever presses "Remove" twice would take one off that he doesn't see.
TEST_F(ShownCompilation, ShowsWhichFolderIsSelectedAfterOneWasRemoved)
{
    for (const char* folder_name : {"a/", "b/", "c/"})
        for (int file = 0; file < 100; file++)
            Make(folder_name + std::to_string(file));
    Run({"-type", "datadvd", folder / "a", folder / "b", folder / "c"});
    window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
    window.OnCommand(kRemove, 0);
    desktop::handleEvents();
    const LTreeItem next = window.TreeGetSelectedItem(kTree);
    EXPECT_EQ(window.TreeGetItemText(kTree, next), "b");
    auto& tree = static_cast<platform::ItemView&>(*window.GetItem(kTree));
    const platform::Rect row = tree.cellRect(*static_cast<platform::Item*>(next), 0);
    EXPECT_EQ(tree.itemAt({row.x + 1, row.y + 1}), next);
}

// Several messages ask to add again what was removed. A disc whose films lie in "AUDIO_TS" plays nowhere.
TEST_F(ShownCompilation, WhatIsAddedAfterARemovalLiesWhereThatLayUnlessAFolderIsClicked)
{
    struct Case {
        const char* removed;
        const char* added;
        const char* place;
        const char* clicked = nullptr;
        bool is_named = false; // the folder behind it, before anything is added
    };
    for (const char* name : {"AUDIO_TS/a", "VIDEO_TS/a.VOB", "again/VIDEO_TS/a.VOB", "year/letter", "year/may/a"})
        Make(name);
    for (const auto& [removed, added, place, clicked, is_named] :
        {Case{"VIDEO_TS", "VIDEO_TS", "VIDEO_TS"}, Case{"VIDEO_TS", "again/VIDEO_TS", "VIDEO_TS"},
            Case{"VIDEO_TS", "again", "again"}, Case{"AUDIO_TS", "again", "again"}, Case{"year", "again", "again"},
            Case{"VIDEO_TS/a.VOB", "VIDEO_TS/a.VOB", "VIDEO_TS/a.VOB"}, Case{"AUDIO_TS/a", "again", "AUDIO_TS/again"},
            Case{"year/letter", "year/letter", "year/letter"}, Case{"year/may/a", "again", "year/may/again"},
            Case{"year/letter", "year/letter", "year/may/letter", "year/may"},
            Case{"year/letter", "year/letter", "year/may/letter", nullptr, true}}) {
        RemoveAll();
        Run({"-type", "datadvd", folder / "AUDIO_TS", folder / "VIDEO_TS", folder / "year"});
        window.TreeSelectItem(kTree, ItemOf(removed));
        window.OnCommand(kRemove, 0);
        EXPECT_FALSE(ItemOf(removed));
        if (clicked) {
            const auto& tree = static_cast<platform::ItemView&>(*window.GetItem(kTree));
            const platform::Rect row = tree.cellRect(*static_cast<platform::Item*>(ItemOf(clicked)), 0);
            desktop::click(*window.GetNativeWindow(), tree.toWindow(platform::Point{row.x + 20, row.y + 10}));
        }
        if (is_named) {
            window.OnCommand(kRename, 0);
            desktop::type(*window.GetNativeWindow(), "\r");
        }
        Run({folder / added});
        EXPECT_TRUE(ItemOf(place)) << removed << " " << added;
    }
}

TEST_F(ShownCompilation, NormalizesFrom80To100PercentOrNotAtAll)
{
    for (const auto& [typed, stored] : {std::pair{"50", "80"}, {"8x5%", "85"}, {"150", "100"}, {"0", "0"}}) {
        WhenModal([typed](platform::Window& dialog) {
            desktop::type(dialog, typed);
            Press(dialog, "OK");
        });
        window.OnCommand(kNormalizeVolume, 0);
        EXPECT_EQ(Setting("NormalizeLevel"), stored);
    }
}

TEST_F(ShownCompilation, SettingsThatAreOnlyLookedAtChangeNoSong)
{
    EXPECT_EQ(Setting("NormalizeLevel"), "");
    WhenModal([](platform::Window& dialog) { Press(dialog, "OK"); });
    window.OnCommand('pref', 0);
    EXPECT_EQ(Setting("NormalizeLevel"), "0");
}

TEST_F(ShownCompilation, ShowsWhereThePlayerIs)
{
    Run({"-type", "audio"});
    LNobody nobody;
    SongPlayer player(
        window, {.track_bar = kTrackBar, .label = kFreeLabel, .time = kFree}, [&]() -> LPerson& { return nobody; },
        [] {});
    LSoundPlayerNotify& listener = player;
    for (auto [position, text] : {std::pair{LSoundTime(-5000), "0:00:00"}, {3723000, "1:02:03"}, {0, "1:02:03"}}) {
        listener.OnPosition(position);
        EXPECT_EQ(window.GetItemText(kFree), text);
        EXPECT_EQ(window.TrackBarGetPos(kTrackBar), 0) << "the length is not known";
    }
}

TEST_F(ShownCompilation, AStoppedSongGoesOnFromThereWhereverItsRowIsNow)
{
    setenv("ORVELLE_SOUND", (folder / "heard.wav").c_str(), 1);
    Run({"-type", "audio"});
    LNobody nobody;
    SongPlayer player(
        window, {.track_bar = kTrackBar, .label = kFreeLabel, .time = kFree}, [&]() -> LPerson& { return nobody; },
        [] {});
    LAudioCDTrack song;
    song.path = Make("song.wav");
    song.duration = 2000;
    const auto start_of = [&](size_t row) {
        player.Play(row, song);
        const int32_t start = window.TrackBarGetPos(kTrackBar);
        EXPECT_TRUE(desktop::waitUntil([&] { return window.TrackBarGetPos(kTrackBar) > start; }));
        player.Stop();
        return start;
    };
    EXPECT_EQ(start_of(1), 0);
    player.RowAdded(0);
    EXPECT_GT(start_of(2), 0);
    player.RowRemoved(1);
    player.RowRemoved(2); // another one
    EXPECT_GT(start_of(1), 0);
    player.RowRemoved(1);
    EXPECT_EQ(start_of(1), 0);
    player.Choose(0);
    EXPECT_EQ(start_of(1), 0);
    unsetenv("ORVELLE_SOUND");
}

TEST_F(ShownCompilation, PlaysNoSongThatNobodyWantsToHearAnyMore)
{
    const std::string heard = folder / "heard.wav";
    setenv("ORVELLE_SOUND", heard.c_str(), 1);
    std::string result;
    struct Case {
        const char* name;
        std::function<void()> action;
    };
    for (const Case& c : {
             Case{"stopped", [&] { window.OnCommand(kStopCommand, 0); }},
             Case{"another one chosen", [&] { window.ListSelectRow(kList, 0); }},
             Case{"removed", [&] { window.OnCommand(kRemove, 0); }},
             Case{"all removed by a command line",
                 [&] {
                     Answer({"No"}); // it isn't to be saved
                     Run({"-clear"});
                 }},
             Case{"another disc", [&] { window.OnCommand(kMakeDataCd, 0); }},
             Case{"burned",
                 [&] {
                     const SimulatedBurner burner;
                     window.Execute({"-hide", "-drive", "/dev/sr0", "-burn"}, result);
                 }},
             Case{"window closed", [&] { window.Destroy(); }},
         }) {
        SCOPED_TRACE(c.name);
        RemoveAll();
        Run({"-type", "audio", Make("first.wav"), Make("second.wav")});
        window.ListSelectRow(kList, 1);
        desktop::handleEvents();
        remove(heard.c_str());
        window.OnCommand(kPlayCommand, 0);
        EXPECT_TRUE(desktop::waitUntil([&] { return files::exists(heard) && files::file_size(heard) > 44; }));
        EXPECT_EQ(window.GetItemText(kFreeLabel), "Play Time:");
        c.action();
        RunFor(30);
        const auto size = files::file_size(heard);
        RunFor(100);
        EXPECT_EQ(files::file_size(heard), size);
        EXPECT_NE(window.GetItemText(kFreeLabel), "Play Time:");
    }
    unsetenv("ORVELLE_SOUND");
}

TEST_F(ShownCompilation, TellsThatThereIsNoSoundDevice)
{
    setenv("PULSE_SERVER", ("unix:" + folder / "nobody").c_str(), 1);
    Run({"-type", "audio", Make("first.wav")});
    window.ListSelectRow(kList, 0);
    Answer({"OK"});
    window.OnCommand(kPlayCommand, 0);
    RunFor(500);
    EXPECT_NE(window.GetItemText(kFreeLabel), "Play Time:");
    unsetenv("PULSE_SERVER");
}

TEST_F(ShownCompilation, AsksBeforeItRemovesFilesUntilItIsToldNotTo)
{
    for (const char* key : {"NoConfirmRemoveFiles", "NoConfirmRemoveFolders"})
        LSettings::SetString("Settings", key, "0");
    Make("2026/photo");
    Run({"-type", "datadvd", folder / "2026", Make("a"), Make("b"), Make("c"), Make("d")});
    const auto remove_first = [&](std::function<void(platform::Window&)> answer) {
        window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
        if (answer)
            WhenModal(answer);
        window.OnCommand(kRemove, 0);
        return Names().size();
    };
    EXPECT_EQ(remove_first([](platform::Window& box) { desktop::pressKey(box, platform::kKeyReturn); }), 6)
        << "a folder goes with all that is in it";
    EXPECT_EQ(remove_first([](platform::Window& box) { Press(box, "Remove"); }), 4);
    EXPECT_EQ(remove_first([](platform::Window& box) { desktop::pressKey(box, platform::kKeyEscape); }), 4);
    EXPECT_EQ(remove_first([](platform::Window& box) { desktop::pressKey(box, platform::kKeyReturn); }), 3);
    for (const auto& [button, left] : {std::pair("No", 3u), {"Remove", 2u}}) // "No" isn't for ever, and no "Remove"
        EXPECT_EQ(remove_first([button](platform::Window& box) {
            const platform::Button& never_again = *FindButton(box.contentView(), "Do not show this again");
            desktop::click(box,
                never_again.toWindow(platform::Point{8, never_again.bounds().height / 2})); // it is wider than its text
            Press(box, button);
        }),
            left);
    EXPECT_EQ(remove_first({}), 1);
    Make("2027/photo");
    Drop({folder / "2027"});
    EXPECT_EQ(remove_first([](platform::Window& box) { desktop::pressKey(box, platform::kKeyReturn); }), 3)
        << "that was said of files";
    window.OnCommand(kToolsTab, 0);
    EXPECT_EQ(remove_first({}), 3) << "nobody sees the files there";
}

TEST_F(ShownCompilation, KeepsTheFoldersBehindTheFilesThatAHeldKeyRemoves)
{
    Make("album/1.jpg");
    Run({"-type", "datadvd", Make("1"), Make("2"), folder / "album", Make("c")});
    platform::Window& native = *window.GetNativeWindow();
    window.SetFocus(kTree);
    window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
    desktop::holdKey(native, platform::kKeyForwardDelete);
    for (int i = 0; i < 5; i++)
        desktop::repeatKey(native, platform::kKeyForwardDelete);
    desktop::letGoOfKey(native, platform::kKeyForwardDelete);
    EXPECT_THAT(Names(), ElementsAre("album", "album/1.jpg", "c"));
    desktop::pressKey(native, platform::kKeyForwardDelete);
    EXPECT_THAT(Names(), ElementsAre("c"));
}

// Who sees nothing would hear no name, and take the wrong one off next.
TEST_F(ShownCompilation, SelectsTheSongBehindARemovedOne)
{
    Run({"-type", "audio", Make("a.mp3"), Make("b.mp3"), Make("c.mp3"), Make("d.mp3")});
    platform::Window& native = *window.GetNativeWindow();
    window.SetFocus(kList);
    window.ListSelectRow(kList, 1);
    desktop::holdKey(native, platform::kKeyForwardDelete);
    desktop::repeatKey(native, platform::kKeyForwardDelete);
    desktop::letGoOfKey(native, platform::kKeyForwardDelete);
    EXPECT_THAT(Column(0), ElementsAre("a", "c", "d"));
    desktop::pressKey(native, platform::kKeyDown);
    EXPECT_EQ(window.ListGetSelectedRow(kList), 2);
    desktop::pressKey(native, platform::kKeyForwardDelete);
    desktop::pressKey(native, platform::kKeyForwardDelete);
    EXPECT_THAT(Column(0), ElementsAre("a"));
    desktop::pressKey(native, platform::kKeyForwardDelete);
    EXPECT_EQ(window.ListGetSelectedRow(kList), -1);
}

TEST_F(ShownCompilation, TakesNothingWhileAQuestionIsOpen)
{
    Run({"-type", "datadvd", Make("letter.txt")});
    bool was_taken = true;
    WhenModal([&](platform::Window& box) {
        was_taken = desktop::dropFiles(*window.GetNativeWindow(), {300, 300}, {Make("late.txt")});
        Press(box, "No");
    });
    window.OnCommand(kRemoveAll, 0);
    EXPECT_FALSE(was_taken);
    EXPECT_THAT(Names(), ElementsAre("letter.txt"));
}

TEST_F(ShownCompilation, RenamesWithinTheRules)
{
    Run({"-type", "datadvd", "-label", "Fair 7.2026", Make("letter.txt"), Make("photo.jpg")});
    const LTreeItem disc = window.TreeGetRoot(kTree), letter = window.TreeGetFirstChild(kTree, disc);
    struct Case {
        LTreeItem item;
        const char* typed;
        const char* name;
        const char* button = nullptr; // of a box that comes
        bool replaces_extension = true;
    };
    for (const Case& c : {Case{letter, "notes", "notes.txt", nullptr, false}, {letter, "a/b:c.txt", "abc.txt"},
             {letter, "PHOTO.jpg", "abc.txt", "OK"}, {letter, " ", "abc.txt"}, {letter, "..", "abc.txt"},
             {letter, ".profile", ".profile"}, {letter, "zoo", "zoo"}, {disc, "Rome", "Rome", nullptr, false},
             {disc, "Summer holidays 2026", "Summer holidays"}, {disc, "a:b", "Summer holidays"},
             {disc, " ", "Summer holidays"}}) {
        SCOPED_TRACE(c.typed);
        if (c.button)
            Answer({c.button});
        window.TreeSelectItem(kTree, c.item);
        window.OnCommand(kRename, 0);
        if (c.replaces_extension)
            dynamic_cast<platform::TextEditing&>(*window.GetNativeWindow()->firstResponder()).selectAll();
        desktop::type(*window.GetNativeWindow(), c.typed);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
        desktop::handleEvents();
        EXPECT_EQ(window.TreeGetItemText(kTree, c.item), c.name);
    }
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyTab);
    EXPECT_THAT(Names(), ElementsAre("photo.jpg", "zoo")) << "sorted again";
}

// Who deletes the selected part of a name to type another one has to come back to it.
TEST_F(ShownCompilation, NamesNoFileWithItsExtensionAlone)
{
    Run({"-type", "datadvd", Make("photo.jpg")});
    window.TreeSelectItem(kTree, ItemOf("photo.jpg"));
    window.OnCommand(kRename, 0);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyForwardDelete);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    EXPECT_THAT(Names(), ElementsAre("photo.jpg"));
}

// It is pressed to mend the name, a moment after that has been taken.
TEST_F(ShownCompilation, BackspaceRemovesNoFileThatHasJustBeenNamed)
{
    Run({"-type", "datadvd", Make("a"), Make("b")});
    window.SetFocus(kTree);
    window.TreeSelectItem(kTree, ItemOf("a"));
    window.OnCommand(kRename, 0);
    desktop::type(*window.GetNativeWindow(), "Rom");
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyDelete);
    EXPECT_THAT(Names(), UnorderedElementsAre("b", "Rom"));
}

TEST_F(ShownCompilation, ANewFolderIsNamedAlsoAfterADoubleClick)
{
    Run({"-type", "datadvd"});
    const platform::View& bar = *window.GetItem(9598);
    const auto items = bar.accessibleContent().items;
    const auto button = std::find_if(
        items.begin(), items.end(), [](const platform::AccessibleItem& item) { return item.name == "New Folder"; });
    ASSERT_NE(button, items.end());
    const platform::Rect place = bar.toWindow(button->frame);
    desktop::doubleClick(*window.GetNativeWindow(), {place.x + place.width / 2, place.y + place.height / 2});
    desktop::type(*window.GetNativeWindow(), "Rome");
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    EXPECT_THAT(Names(), ElementsAre("Rome"));
}

TEST_F(ShownCompilation, FilesAreNamedOneAfterTheOtherByKeys)
{
    Run({"-type", "datadvd", Make("1"), Make("2"), Make("3"), Make("4")});
    platform::Window& native = *window.GetNativeWindow();
    window.SetFocus(kTree);
    window.TreeSelectItem(kTree, ItemOf("1"));
    for (const char* name : {"zoo", "castle", "dinner"}) {
        window.OnCommand(kRename, 0);
        desktop::type(native, name);
        desktop::pressKey(native, *name == 'c' ? platform::kKeyTab : platform::kKeyReturn);
        const auto pictures = std::make_shared<platform::Window>(platform::Rect{0, 0, 200, 100}, 0U);
        pictures->makeKeyAndOrderFront(); // where the next one is looked at
        desktop::handleEvents();
        native.makeKey();
        desktop::pressKey(native, platform::kKeyDown);
    }
    EXPECT_THAT(Names(), ElementsAre("zoo", "castle", "dinner", "4"));
    desktop::pressKey(native, platform::kKeyTab);
    EXPECT_THAT(Names(), ElementsAre("4", "castle", "dinner", "zoo")) << "sorted at last";
}

TEST_F(ShownCompilation, ARefusedNameOfAFolderIsTypedAnew)
{
    Make("a/photo");
    Make("b/photo");
    Run({"-type", "datadvd", folder / "a", folder / "b"});
    window.TreeSelectItem(kTree, ItemOf("a"));
    window.OnCommand(kRename, 0);
    Answer({"OK"});
    for (const char* name : {"b", "Dora"}) {
        desktop::type(*window.GetNativeWindow(), name);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
        desktop::handleEvents();
    }
    EXPECT_TRUE(ItemOf("Dora"));
}

TEST_F(ShownCompilation, KeepsSelectedWhatWasSelectedWhileANameWasTyped)
{
    Run({"-type", "datadvd", Make("a"), Make("b"), Make("c")});
    window.TreeSelectItem(kTree, ItemOf("a"));
    window.OnCommand(kRename, 0);
    desktop::type(*window.GetNativeWindow(), "z");
    window.TreeSelectItem(kTree, ItemOf("b")); // as a drop on it does
    desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
    window.OnCommand(kRemove, 0);
    EXPECT_THAT(Names(), UnorderedElementsAre("c", "z"));
}

// Whoever types a name looks at its row, not at the end of the list.
TEST_F(ShownCompilation, TellsAtItsRowWhatBecomesOfAName)
{
    const platform::Window& native = *window.GetNativeWindow();
    const auto rename = [&](const std::string& name, const std::function<LRectangle()>& row) {
        window.OnCommand(kRename, 0);
        desktop::type(*window.GetNativeWindow(), name);
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyReturn);
        const platform::Window* const tip = platform::Application::shared().windows().front();
        ASSERT_NE(tip, &native) << name;
        const double below = window.ClientToScreen(window.ContentView(), {0, row().bottom}).y / window.GetScaleFactor();
        EXPECT_NEAR(tip->frame().y, below, row().Height() / window.GetScaleFactor()) << name;
        desktop::pressKey(*window.GetNativeWindow(), platform::kKeyEscape); // where it waits to be corrected
        desktop::click(*window.GetNativeWindow(), {300, 5});
    };
    Run({"-type", "datadvd", Make("a"), Make("b"), Make("c")});
    const LTreeItem disc = window.TreeGetRoot(kTree);
    for (const auto& [item, name] : {std::pair{disc, "Summer holidays 2026 in Rome"}, {disc, "a:b"},
             {window.TreeGetFirstChild(kTree, disc), ".."}}) {
        window.TreeSelectItem(kTree, item);
        rename(name, [&] { return window.TreeGetItemRect(kTree, item); });
    }

    RemoveAll();
    Run({"-type", "videodvd", Make("x.mp4"), Make("y.mp4")});
    window.ListSelectRow(kList, 1);
    rename("X", [&] { return window.ListGetCellRect(kList, 1, 0); });
}

TEST_F(ShownCompilation, DeletePressedWhileARowIsDraggedLeavesNothingOfIt)
{
    platform::Window& native = *window.GetNativeWindow();
    Run({"-type", "audio", Make("a.mp3"), Make("b.mp3")});
    const auto& rows = static_cast<platform::ItemView&>(*window.GetItem(kList));
    const platform::Rect row = rows.cellRect(*rows.items()[0], 0);
    const platform::Point from = rows.toWindow(platform::Point{row.x + 20, row.y + 10}), to = {from.x, from.y + 100};
    const auto picture = [&] {
        desktop::handleEvents();
        desktop::savePicture(native, folder / "window.png");
        std::ifstream file(folder / "window.png");
        return std::string(std::istreambuf_iterator(file), {});
    };
    const auto drag = [&] {
        desktop::press(native, from);
        desktop::moveTo(native, {from.x, from.y + 50});
        desktop::moveTo(native, to);
    };
    const std::string confirmed = Setting("NoConfirmRemoveFiles");
    LSettings::SetString("Settings", "NoConfirmRemoveFiles", "0");
    window.SetFocus(kList);
    window.ListSelectRow(kList, 0);
    const std::string before = picture();
    drag();
    Answer({"No"});
    desktop::pressKey(native, platform::kKeyForwardDelete);
    desktop::release(native, to);
    EXPECT_TRUE(before == picture()) << "its name is still painted";
    LSettings::SetString("Settings", "NoConfirmRemoveFiles", confirmed);

    drag();
    const std::string dragged = picture();
    desktop::pressKey(native, platform::kKeyForwardDelete);
    EXPECT_THAT(Column(0), ElementsAre("b"));
    const std::string deleted = picture();
    desktop::release(native, to);
    EXPECT_THAT(Column(0), ElementsAre("b"));
    window.ListSelectRow(kList, 0);
    EXPECT_TRUE(dragged != deleted);
    EXPECT_TRUE(deleted == picture()) << "its name is still painted";
}

TEST_F(ShownCompilation, FilmsHaveAnyTitleAndSongsNamesOfFiles)
{
    platform::Window& native = *window.GetNativeWindow();
    const auto rename = [&](const std::string& name) {
        window.ListSelectRow(kList, 0);
        window.OnCommand(kRename, 0);
        desktop::type(native, name);
        desktop::pressKey(native, platform::kKeyReturn);
        desktop::handleEvents();
    };
    Run({"-type", "videodvd", Make("film.mkv")});
    rename("Alien: Holidays 12/2024");
    EXPECT_THAT(Column(0), ElementsAre("Alien: Holidays 12/2024"));

    RemoveAll();
    Run({"-type", "audio"});
    window.OnCommand(kMakeMp3Cd, 0);
    Run({Make("song.mp3")});
    rename("Live:");
    EXPECT_THAT(Column(0), ElementsAre("song"));
    desktop::type(native, "Live"); // in its place
    desktop::pressKey(native, platform::kKeyReturn);
    EXPECT_THAT(Column(0), ElementsAre("Live"));
    rename("...Baby");
    EXPECT_THAT(Column(0), ElementsAre("Baby")) << "else players don't show it";
    rename("Live");
    rename(".Live");
    rename("a/b");
    window.SetFocus(kPlayCommand); // gives it up
    desktop::handleEvents();
    EXPECT_THAT(Column(0), ElementsAre("Live"));
}

TEST_F(ShownCompilation, AProjectKeepsEveryName)
{
    const std::string project = folder / "all.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"7\"/>";
    Run({"-load", project});
    for (const char* name : {" a  b ", "lines\nand\ttabs", "Icon\r", "<&amp;>\"'", "]]>", "\x01", "caf\xe9", " c /d"})
        Make(std::string("in/") + name);
    Run({folder / "in"});
    const std::vector<std::string> names = Names();
    window.OnCommand(kSaveProject, 0);
    Run({"-clear", "-load", project});
    EXPECT_EQ(Names(), names);
}

TEST_F(ShownCompilation, FilmsAreDraggedWithAllThatBelongsToThem)
{
    const std::string project = folder / "films.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"1\"/>";
    Run({"-load", project, Make("a.mp4"), Make("b.mp4"), Make("c.mp4"), Make("d.mp4")});
    const auto row_at = [this](int32_t row) {
        const LRectangle cell = window.ListGetCellRect(kList, row, 0);
        const double scale = window.GetScaleFactor();
        return platform::Point{cell.left / scale + 20, (cell.top + cell.bottom) / 2 / scale};
    };
    for (const auto& [from, to] : {std::pair{0, 2}, {3, 0}}) {
        desktop::press(*window.GetNativeWindow(), row_at(from));
        desktop::moveTo(*window.GetNativeWindow(), row_at(1));
        desktop::moveTo(*window.GetNativeWindow(), row_at(to));
        desktop::release(*window.GetNativeWindow(), row_at(to));
    }
    EXPECT_THAT(Column(0), ElementsAre("d", "b", "a", "c"));
    EXPECT_THAT(Column(3), ElementsAre("1", "2", "3", "4"));
    const std::vector<std::string> paths = Column(1);
    window.OnCommand(kSaveProject, 0);
    Run({"-clear", "-load", project});
    EXPECT_EQ(Column(1), paths);
}

TEST_F(ShownCompilation, TheKeyForCopyingLeavesTheChapters)
{
    std::ofstream(folder / "film.ovp")
        << "<OrvelleProject type=\"1\"><VideoList><Video file=\"" << Make("film.mp4")
        << "\"><ChapterPoint>0:01:00.00</ChapterPoint><ChapterPoint>0:02:00.00</ChapterPoint></Video></VideoList>"
        << "</OrvelleProject>";
    Run({"-load", folder / "film.ovp"});
    window.ListSelectRow(kList, 0);
    const std::vector<std::string> chapters = Column(4);
    bool was_asked = false;
    WhenModal([&was_asked](platform::Window& box) {
        was_asked = true;
        desktop::pressKey(box, platform::kKeyReturn);
    });
    desktop::pressKey(*window.GetNativeWindow(), kC, platform::kCtrl);
    EXPECT_TRUE(was_asked);
    EXPECT_EQ(Column(4), chapters);
    Answer({"Remove"});
    desktop::pressKey(*window.GetNativeWindow(), kC, platform::kCtrl);
    EXPECT_THAT(Column(4), ElementsAre("1 Chapters set"));
}

TEST_F(ShownCompilation, FollowsAnotherProgramThatChangesASong)
{
    const std::string memo = Make("memo.raw", 64000);
    Run({"-type", "audio"});
    Drop({memo, Make("song.wav")}, {"OK"});
    const auto replace_song = [&](size_t samples) {
        std::ofstream(folder / "song.wav") << Wave(Format(1, 1, 8000, 8) + Chunk("data", std::string(samples, 'x')));
    };
    window.OnDeactivate();
    RunFor(300);
    files::remove(memo);
    files::create_symlink(ORVELLE_PROGRAM, memo); // an older file, as on the next memory card, is no change of this one
    replace_song(32000);
    window.OnActivate();
    EXPECT_TRUE(desktop::waitUntil([&] { return Column(2) == std::vector<std::string>{"0:00:00.7", "0:00:04.0"}; }));

    // The folder doesn't answer for a while: the window does.
    std::ofstream(folder / "song.wav.hangs") << "";
    replace_song(24000);
    for (int time = 0; time < 20; time++) {
        const auto start = std::chrono::steady_clock::now();
        window.OnDeactivate();
        window.OnActivate();
        RunFor(10);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    }
    EXPECT_THAT(Column(2), ElementsAre("0:00:00.7", "0:00:04.0"));
    files::remove(folder / "song.wav.hangs");
    EXPECT_TRUE(desktop::waitUntil([&] { return Column(2) == std::vector<std::string>{"0:00:00.7", "0:00:03.0"}; }));

    files::remove(folder / "song.wav"); // with its stick, for a moment
    window.OnDeactivate();
    RunFor(300);
    replace_song(16000);
    window.OnActivate();
    EXPECT_TRUE(desktop::waitUntil([&] { return Column(2) == std::vector<std::string>{"0:00:00.7", "0:00:02.0"}; }));
}

TEST_F(ShownCompilation, FollowsASongThatGetsAnotherNumberAndIsChanged)
{
    const auto write = [this](const char* name, size_t samples) {
        std::ofstream(folder / name) << Wave(Format(1, 1, 8000, 8) + Chunk("data", std::string(samples, 'x')));
        return folder / name;
    };
    Run({"-type", "audio"});
    Drop({write("1.wav", 8000), write("2.wav", 16000)});
    window.OnDeactivate();
    RunFor(300);
    files::rename(folder / "1.wav", folder / "first");
    files::rename(folder / "2.wav", folder / "1.wav");
    files::rename(folder / "first", folder / "2.wav");
    write("2.wav", 24000);
    window.OnActivate();
    EXPECT_TRUE(desktop::waitUntil([&] { return Column(2) == std::vector<std::string>{"0:00:03.0", "0:00:02.0"}; }));
}

// With a server and the person's consent; else nobody is asked for anything.
TEST_F(ShownCompilation, OffersAVideoEditorNowAndThen)
{
    constexpr int32_t kInfoBar = 9599;
    const auto make_menus = [this](int times) {
        for (int time = 0; time < times; time++) {
            Answer({"Cancel"});
            window.SendCommand(kDiscMenu);
        }
        return desktop::spokenItems(*window.GetItem(kInfoBar));
    };
    Run({"-type", "videodvd", Make("film.avi")});
    EXPECT_THAT(make_menus(5), IsEmpty());

    LServiceHosts().webSite = "127.0.0.1:1";
    LSetConsent(true);
    EXPECT_THAT(make_menus(1),
        ElementsAre("For HD video editing made easy", "Kdenlive", "No Thanks", "Don't Ask Again", "Close"));
    desktop::pressSpokenItem(*window.GetItem(kInfoBar), "No Thanks");
    make_menus(3);
    EXPECT_TRUE(window.GetItem(kInfoBar)->isHidden()) << "the tenth time is the next";
    make_menus(1);
    EXPECT_FALSE(window.GetItem(kInfoBar)->isHidden());
    desktop::pressSpokenItem(*window.GetItem(kInfoBar), "Don't Ask Again");
    desktop::handleEvents();
    make_menus(15);
    EXPECT_TRUE(window.GetItem(kInfoBar)->isHidden());
    LServiceHosts().webSite.clear();
}

TEST_F(ShownCompilation, AProjectThatWasNotOpenedWholeIsNotBurned)
{
    const std::string project = folder / "songs.ovp", image = folder / "out.iso";
    std::ofstream file(project);
    file << "<OrvelleProject type=\"25\"><TrackList>";
    for (int i = 0; i < 3000; i++)
        file << "<Audiotrack file=\"" << Make(std::to_string(i) + ".mp3") << "\"/>";
    file << "</TrackList></OrvelleProject>";
    file.close();
    std::string result;
    Answer({kStopTask});
    EXPECT_NE(window.Execute({"-load", project, "-drive", image, "-burn"}, result), 0);
    EXPECT_THAT(result, testing::HasSubstr("songs.ovp"));
    EXPECT_FALSE(files::exists(image));
}

TEST_F(ShownCompilation, ReplacesNoImageUnasked)
{
    const std::string image = Make("last week.iso");
    const auto size = files::file_size(image);
    std::string result;
    Answer({"Burn", kReturn});
    EXPECT_NE(window.Execute({"-type", "datadvd", Make("letter"), "-drive", image, "-burn"}, result), 0);
    EXPECT_EQ(files::file_size(image), size);
}

TEST_F(ShownCompilation, TellsWhatAProjectLeavesOut)
{
    const std::string project = folder / "music.ovp";
    std::ofstream(project) << "<OrvelleProject type=\"25\"><TrackList><Audiotrack file=\"" << MakeBroken("a.wav")
                           << "\"/><Audiotrack file=\"" << Make("b.mp3") << "\"/></TrackList></OrvelleProject>";
    Drop({project}, {"Load Project", "OK"});
    EXPECT_THAT(Column(0), ElementsAre("b"));
    Drop({Make("c.mp3")});
    EXPECT_THAT(Column(0), ElementsAre("b", "c"));
}

// The same, with a recorder that was there before the window.
struct WithBurner {
    SimulatedBurner burner;
};
class CompilationForADisc : protected WithBurner, public ShownCompilation {
protected:
    // What happens in the next settings of a burn, before its button is pressed.
    void BeforeBurn(const std::function<void(platform::Window& dialog)>& action)
    {
        WhenModal([this, action](platform::Window& dialog) {
            if (!FindButton(dialog.contentView(), "Burn"))
                return BeforeBurn(action); // a disc is still looked at
            action(dialog);
            Press(dialog, "Burn");
        });
    }

    // Then these buttons are pressed.
    void AllowErasing(const std::vector<std::string>& buttons)
    {
        BeforeBurn([this, buttons](platform::Window& dialog) {
            constexpr int32_t kErase = 107;
            LGetOwnerWindow(dialog.contentView())->SetItemCheck(kErase, true);
            Answer(buttons);
        });
    }
};

TEST_F(CompilationForADisc, LacksNoFileWithTheNameOfOneThatWasGoneWhenItWasTakenOff)
{
    const files::path letters = files::path(Make("letters/tax")).parent_path();
    Make("letters/will");
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", letters});
    files::remove(letters / "tax");
    window.TreeSelectItem(kTree, ItemOf("letters/tax"));
    window.OnCommand(kRemove, 0);
    desktop::waitUntil([] { return false; }, std::chrono::seconds(1)); // somebody writes the next one
    Make("letters/tax");
    burner.Insert("type dvd+r");
    Answer({kReturn}); // it isn't on the list
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));
}

TEST_F(CompilationForADisc, IsNotBurnedWithoutAMissingFileThatNobodyHasLeftOut)
{
    burner.Insert("type dvd+r");
    const std::string image = folder / "out.iso";
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", Make("gone"), Make("there")});
    files::remove(folder / "gone");
    std::string result;
    EXPECT_NE(window.Execute({"-hide", "-drive", image, "-burn"}, result), 0);
    EXPECT_THAT(result, HasSubstr("nothing was written"));
    EXPECT_FALSE(files::exists(image));
    burner.Insert("type dvd-rw\ntrack 1 0 100 data\ncomplete");
    EXPECT_NE(window.Execute({"-hide", "-erase", "-burn"}, result), 0);
    EXPECT_THAT(result, HasSubstr("gone: No such file"));
    EXPECT_THAT(burner.DiscText(), HasSubstr("track"));

    burner.Insert("type dvd+r");
    Answer({"Burn", kReturn});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));
    Answer({"Burn", "Leave out", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), AllOf(HasSubstr("there"), Not(HasSubstr("gone"))));
    EXPECT_THAT(Names(), ElementsAre("gone", "there")) << "for the next disc";

    files::remove(folder / "there");
    burner.Insert("type dvd+r");
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));

    const files::path photos = files::path(Make("photos/first")).parent_path();
    files::last_write_time(photos, files::last_write_time(photos) - std::chrono::seconds(9));
    Run({photos});
    Make("photos/second");
    burner.Insert("type dvd+r");
    Answer({kReturn}); // it isn't on the list
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));
    Drop({folder / "photos/second"}); // as the message asks
    Answer({"Burn", "Leave out", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), AllOf(HasSubstr("first"), HasSubstr("second")));

    RemoveAll(); // also the files that have gone, which are asked about, too
    Run({photos});
    burner.Insert("type dvd+r");
    BeforeBurn([this](platform::Window&) {
        Make("photos/third"); // by a phone
        Answer({kReturn});
    });
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));
}

// Cameras give their cards the same name, and number their photos alike. The window may be older than all of them.
TEST_F(CompilationForADisc, HasNoPhotosOfAnotherMemoryCardInPlaceOfItsOwn)
{
    const std::string next = Make("next/photo", 200);
    RunFor(1000); // folders tell seconds
    const std::string photo = Make("card/photo", 100);
    files::last_write_time(next, files::last_write_time(photo) - std::chrono::seconds(1)); // as of a second camera
    RunFor(1000);
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", folder / "card"});
    files::rename(folder / "card", folder / "first");
    files::rename(folder / "next", folder / "card");
    burner.Insert("type dvd+r");
    Answer({"Burn", kReturn});
    window.OnCommand(kBurnDisc, 0);
    ASSERT_FALSE(files::exists(burner.Data()));

    RunFor(3000);            // more than the rounding of times
    Make("card/photo", 100); // taken while the first card's were on the list
    Answer({"Burn", kReturn});
    window.OnCommand(kBurnDisc, 0);
    ASSERT_FALSE(files::exists(burner.Data()));

    files::rename(folder / "card", folder / "second");
    Make("card/photo", 300); // as where the folder of the first one was renamed
    Answer({"Burn", kReturn});
    window.OnCommand(kBurnDisc, 0);
    ASSERT_FALSE(files::exists(burner.Data()));

    files::remove_all(folder / "card");
    files::rename(folder / "first", folder / "card");
    std::ofstream(folder / "card/photo", std::ios::app) << "edited";
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), HasSubstr("photo"));
}

// An assistive program presses "Burn" and leaves the keyboard where it is.
TEST_F(CompilationForADisc, HasTheNameThatIsStillBeingTyped)
{
    burner.Insert("type dvd+r");
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", Make("letter")});
    window.TreeSelectItem(kTree, window.TreeGetFirstChild(kTree, window.TreeGetRoot(kTree)));
    window.OnCommand(kRename, 0);
    desktop::type(*window.GetNativeWindow(), "Holidays");
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(OutputOf("7z l " + burner.Data()), HasSubstr("Holidays"));
}

TEST_F(CompilationForADisc, LosesItsBootSectorsOnlyWhenThePersonSaysSo)
{
    burner.Insert("type dvd+r");
    std::ofstream(folder / "boot.ovp") << "<OrvelleProject type=\"9\"><BootFile>" << Make("boot", 2048)
                                       << "</BootFile><File>" << Make("letter") << "</File></OrvelleProject>";
    Run({"-load", folder / "boot.ovp"});
    Answer({kReturn});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_FALSE(files::exists(burner.Data()));
    Answer({"Burn", "Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_TRUE(files::exists(burner.Data()));
}

TEST_F(CompilationForADisc, ErasesNoDiscBecauseTheOneBeforeWasErased)
{
    const char* const full = "type dvd-rw\ntrack 1 0 100 data\ncomplete";
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", Make("there")});
    for (const bool by_script : {true, false}) {
        SCOPED_TRACE(by_script);
        burner.Insert(full);
        std::string result;
        if (by_script) {
            EXPECT_EQ(window.Execute({"-hide", "-erase", "-burn"}, result), 0) << result;
        } else {
            AllowErasing({"OK"});
            window.OnCommand(kBurnDisc, 0);
        }
        EXPECT_THAT(burner.DiscText(), Not(HasSubstr("track 1 0 100 data")));
        burner.Insert(full);
        Answer({"Burn", "OK", "Cancel"}); // told that it isn't empty, and shown the settings again
        window.OnCommand(kBurnDisc, 0);
        EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 100 data"));
    }
}

TEST_F(CompilationForADisc, IsNotErasedForHalfAnImage)
{
    burner.Insert("type dvd-rw\ntrack 1 0 100 data\ncomplete");
    const std::string image = folder / "half.iso";
    OutputOf(
        "genisoimage -quiet -o " + image + " " + Make("files/film", 3'000'000) + " && truncate -s 1500000 " + image);
    std::string result;
    Answer({kReturn}); // told so
    EXPECT_NE(window.Execute({"-drive", "ORVELLE SIMULATED BURNER", "-erase", "-isowrite", image}, result), 0);
    EXPECT_THAT(result, HasSubstr("half.iso is incomplete"));
    EXPECT_THAT(burner.DiscText(), HasSubstr("track"));
}

TEST_F(CompilationForADisc, WhoIsToldToTakeALowerSpeedForAnImageFindsItWithAnOpenTray)
{
    constexpr int32_t kSpeed = 104;
    const std::string image = folder / "system.iso";
    OutputOf("genisoimage -quiet -o " + image + " " + Make("file", 1'000'000));
    burner.Insert("type dvd+r\nfail-at 100");
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER"});
    std::string result;
    Answer({"Burn", "OK"});
    EXPECT_NE(window.Execute({"-isowrite", image}, result), 0);
    std::ofstream(burner.Folder() + "/disc.txt") << "type dvd+r";
    EXPECT_TRUE(desktop::waitUntil([this] { return window.GetItemText(kFreeLabel).starts_with("No disc"); }));
    WhenModal([this](platform::Window& dialog) {
        LGetOwnerWindow(dialog.contentView())->PullDownSelect(kSpeed, 1); // after "Maximum"
        Answer({"OK"});
        Press(dialog, "Burn");
    });
    EXPECT_EQ(window.Execute({"-isowrite", image}, result), 0) << result;
    EXPECT_NE(LSettings::GetInt32("CDRecorder", "Speed"), 0);
}

TEST_F(CompilationForADisc, IsNotLostWithTheDiscThatACopyMayErase)
{
    SimulatedBurner target(&burner);
    const std::string letter = target.Folder() + "/mounted/letter";
    files::create_directory(target.Folder() + "/mounted");
    std::ofstream(letter) << "Dear all,";
    burner.Insert("type dvd-r\ntrack 1 0 500 data\ncomplete");
    target.Insert("type dvd-rw\ntrack 1 0 100 data\ncomplete");
    std::ofstream(target.Data()) << std::string(100 * 2048, 'o');
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER", letter});

    WhenModal([this](platform::Window& drives) {
        AllowErasing({"Cancel", "Discard", kReturn}); // wants no other disc, and is told why not
        Press(drives, "OK");
    });
    std::string result;
    EXPECT_NE(window.Execute({"-copy", "ORVELLE SECOND BURNER"}, result), 0);
    EXPECT_THAT(result, HasSubstr("letter lies on it"));
    EXPECT_NE(window.Execute({"-hide", "-drive", "ORVELLE SECOND BURNER", "-erase"}, result), 0);
    EXPECT_THAT(target.DiscText(), HasSubstr("track 1 0 100 data"));
}

TEST_F(CompilationForADisc, TellsHowFilesOfTheDiscInItsDriveCanBeAdded)
{
    const std::string photo = burner.Folder() + "/mounted/photo.jpg";
    files::create_directory(burner.Folder() + "/mounted");
    std::ofstream(photo) << "x";
    burner.Insert("type dvd-r\ntrack 1 0 100 data\ncomplete");
    Run({"-type", "datadvd", "-drive", "ORVELLE SIMULATED BURNER"});
    Drop({photo}, {"No", "OK"}); // not meant to copy the disc, and told to copy the photo first
    EXPECT_THAT(Names(), IsEmpty());
}

TEST_F(CompilationForADisc, SeesThatAnotherDiscLiesInTheDrive)
{
    burner.Insert("type dvd+rw\n");
    Run({"-type", "audio"});
    const auto says = [this](const char* text) {
        return desktop::waitUntil([&] { return window.GetItemText(kFreeLabel).find(text) != std::string::npos; });
    };
    EXPECT_TRUE(says("Not a CD"));
    burner.Insert("type cd-r\n");
    EXPECT_TRUE(says("Disc Duration"));
}

TEST_F(CompilationForADisc, LetsADiscBeErasedThatWasPutInByHand)
{
    burner.Insert("type dvd+r");
    Run({"-type", "datadvd"});
    ASSERT_TRUE(desktop::waitUntil([&] { return window.GetItemText(kFree) == "4.7GB"; })); // looks for no other now
    burner.Insert("type dvd+rw\nformatted\ntrack 1 0 3000 data\ncomplete\n");
    EXPECT_FALSE(window.IsMenuItemEnabled(kEraseDisc));
    window.OnCommand(kToolsTab, 0);
    EXPECT_TRUE(desktop::waitUntil([&] { return window.IsMenuItemEnabled(kEraseDisc); }));

    // Or only when the page shows that it can't be pressed.
    burner.Insert("type dvd+r");
    window.OnCommand(kToolsTab, 0);
    ASSERT_TRUE(desktop::waitUntil([&] { return !window.IsMenuItemEnabled(kEraseDisc); }));
    burner.Insert("type dvd+rw\nformatted\ntrack 1 0 3000 data\ncomplete\n");
    EXPECT_TRUE(desktop::waitUntil([&] { return window.IsMenuItemEnabled(kEraseDisc); }));
}

TEST_F(CompilationForADisc, SeesThatAnEmptyDiscFollowsAMusicCd)
{
    burner.Insert("type cd-r\ntrack 1 0 3000 audio\ncomplete");
    Run({"-type", "audio"});
    const auto time = [this] { return window.GetItemText(kFree); };
    ASSERT_TRUE(desktop::waitUntil([&] { return time() == "--:--:--"; }));
    burner.Insert("type cd-r");
    EXPECT_TRUE(desktop::waitUntil([&] { return time() != "--:--:--"; }));
}

TEST_F(CompilationForADisc, SeesThatALargerDiscHasCome)
{
    constexpr const char* kSmall = "type dvd+r\ncapacity 500";
    burner.Insert(kSmall);
    Run({"-type", "datadvd", Make("photos", 2'000'000)});
    const auto says = [this](const char* size) {
        return desktop::waitUntil([&] { return window.GetItemText(kFree) == size; });
    };
    EXPECT_TRUE(says("  1MB"));
    burner.Insert("type dvd+r-dl");
    EXPECT_TRUE(says("8.5GB"));

    burner.Insert(kSmall);
    window.OnCommand(kLoadDisc, 0); // looks at it
    EXPECT_TRUE(says("  1MB"));
    burner.Insert("type dvd+r-dl");
    Answer({"Burn", "OK"}); // without a word of too many files
    window.OnCommand(kBurnDisc, 0);
    EXPECT_TRUE(files::exists(burner.Data()));
}

TEST_F(CompilationForADisc, HasTheTitlesThatItsSongsWereGivenLast)
{
    burner.Insert("type cd-r");
    Run({"-type", "audio", "-drive", "ORVELLE SIMULATED BURNER"});
    const std::string song = folder / "song.flac";
    const auto make_song = [&song](const std::string& title) {
        OutputOf("ffmpeg -v error -y -f lavfi -i sine=d=4 -metadata title=" + title + " " + song);
    };
    window.OnDeactivate(); // it comes from another program, which stays the active one
    make_song("Wrong");
    Drop({song});
    RunFor(300);
    make_song("Right");
    window.OnActivate(); // by the click on "Burn"
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(OutputOf("cat " + burner.Folder() + "/disc.cdtext"), HasSubstr("Right"));

    const std::string half = folder / "half.mp3";
    OutputOf("ffmpeg -v error -f lavfi -i sine=d=9 -write_xing 0 " + half);
    Run({half});
    RunFor(300);
    files::resize_file(half, files::file_size(half) / 2); // nobody has left the window for that
    burner.Insert("type cd-r");
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(burner.DiscText(), Not(HasSubstr("track")));
}

// Shorter songs may have lost their end. Whoever has trimmed one keeps its place and its titles.
TEST_F(CompilationForADisc, TakesATrimmedSongAtTheSecondClick)
{
    burner.Insert("type cd-r");
    const auto make_song = [](const std::string& path, int seconds) {
        OutputOf("sox -n -r 44100 -c 2 " + path + " synth " + std::to_string(seconds) + " sine 440");
    };
    const std::string live = folder / "live.wav", last = folder / "last.wav", project = folder / "concert.ovp";
    make_song(live, 9);
    make_song(last, 5);
    std::ofstream(project) << "<OrvelleProject type=\"0\"><TrackList><Audiotrack file=\"" << live
                           << "\"/><Audiotrack file=\"" << last << "\"/><Audiotrack file=\"" << live
                           << "\"/></TrackList></OrvelleProject>";
    Run({project});
    RunFor(300);
    make_song(live, 6);
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(burner.DiscText(), Not(HasSubstr("track")));
    window.OnActivate();
    const std::vector<std::string> lengths = {"0:00:06.0", "0:00:05.0", "0:00:06.0"};
    EXPECT_TRUE(desktop::waitUntil([&] { return Column(2) == lengths; }));
    Answer({"Burn", "OK"});
    window.OnCommand(kBurnDisc, 0);
    EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 600 audio\n")); // with the pause behind it
}

TEST_F(CompilationForADisc, MayBeAsLargeAsTheDisc)
{
    struct Case {
        const char* disc;
        const char* type;
        const char* size;
    };
    for (const Case& c : std::vector<Case>{
             {"type dvd+r-dl", "datadvd", "8.5GB"}, {"type dvd-r\ncapacity 714544", "datadvd", "1.5GB"},
             {"type dvd-ram\nformatted", "data", "4.7GB"}, {"type dvd+r-dl", "data", "8.5GB"},
             {"type cd-r", "datadvd", ""}, // of the wrong kind
         }) {
        SCOPED_TRACE(c.disc);
        burner.Insert(c.disc);
        Run({"-type", c.type});
        window.OnCommand(kLoadDisc, 0); // looks at it
        EXPECT_TRUE(desktop::waitUntil([&] { return window.GetItemText(kFree) == c.size; }))
            << window.GetItemText(kFree);
    }
    burner.TakeOut();
    window.OnCommand(kWriteToImageFile, 0);
    EXPECT_EQ(window.GetItemText(kFree), "4.7GB");
}

} // namespace
