/*
 * Finds and starts other programs through their desktop entries, has missing ones installed, and
 * prints a disc label. The fixture sends lookups to a temporary home, where Install writes entries
 * and SetProgramForPackages plants an xdg-mime, whose answer decides whether a package can be
 * opened. With a server and a digest named through SetHosts, a package is downloaded, checked and
 * then handed to xdg-open; without them, an apt: link goes there instead.
 */
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/companion_program.h"
#include "services/disc_label.h"
#include "services/optional_programs.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"
#include "windows/dialogs/during_modal.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// A home with one desktop entry, and a desktop whose software centre takes "apt:" or doesn't.
class RelatedProgramTest : public testing::Test {
protected:
    void SetUp() override
    {
        setenv("ORVELLE_HOME", m_home.Path().c_str(), 1);
        setenv("XDG_DATA_DIRS", m_home.Path().c_str(), 1);
        setenv("DISPLAY", ":0", 1);
    }
    void TearDown() override
    {
        for (const char* name : {"ORVELLE_HOME", "XDG_DATA_DIRS", "DISPLAY"})
            unsetenv(name);
        setenv("PATH", m_path.c_str(), 1);
    }

    // The desktop's answer; empty: it has none.
    void SetProgramForPackages(const std::string& entry)
    {
        // The script prints the same entry whatever it is asked. It has to come first in PATH to
        // win over a real xdg-mime; TearDown puts PATH back.
        setenv("PATH", (m_home.Path() + ":" + std::getenv("PATH")).c_str(), 1);
        std::ofstream(m_home / "xdg-mime") << "#!/bin/sh\necho " << entry << "\n";
        std::filesystem::permissions(m_home / "xdg-mime", std::filesystem::perms::owner_all);
    }

    void Install(const std::string& entry, const std::string& command)
    {
        const std::string folder = m_home / "applications";
        std::filesystem::create_directories(folder);
        std::ofstream(folder + "/" + entry + ".desktop")
            << "[Desktop Entry]\nType=Application\nName=Something\nExec=" << command << "\n";
    }

    void Uninstall(const std::string& entry)
    {
        std::filesystem::remove(m_home / ("applications/" + entry + ".desktop"));
    }

    const RelatedProgram& m_editor = *FindRelatedProgram(kSoundEditor);

private:
    // Read while the fixture is constructed, before SetUp or a test changes PATH.
    const std::string m_path = std::getenv("PATH");
    TemporaryFolder m_home;
};

constexpr const char* kPackage = "a package";

// A build that names a server, and the SHA-256 of kPackage.
struct SetHosts {
    explicit SetHosts(const std::string& server)
    {
        LServiceHosts().componentServer = server;
        LServiceHosts().componentDigests = "audacity=c0cd5ccfdb563a59366e33e73001b78fdb8cca5a6c48e2f90fffcde44b81f1f6";
    }
    ~SetHosts() { LServiceHosts() = before; }

    // Members are initialised before the constructor's body runs, so this copy still holds the
    // earlier hosts for the destructor to restore.
    const ServiceHosts before = LServiceHosts();
};

ptrdiff_t FilesIn(const std::string& folder)
{
    // A default iterator is the end, so this counts the entries of the folder itself; a folder
    // that doesn't exist throws.
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

TEST_F(RelatedProgramTest, GetsTheFileAndNothingElse)
{
    FakeProgram editor("cut-sound");
    Install("audacity", "cut-sound %F");
    // Quotes, blanks, a dollar sign and a name that starts with a dash: each path has to arrive as
    // one unchanged argument, which a shell in between could spoil.
    for (const std::string file : {"/music/a \"b\" $c 'd'.wav", "/-rf.wav"}) {
        EXPECT_TRUE(RunRelatedProgram(nullptr, m_editor, {file}));
        EXPECT_THAT(editor.NextArguments(), ElementsAre(file));
    }
}

TEST_F(RelatedProgramTest, IsFoundHoweverItWasInstalled)
{
    const RelatedProgram& documents = *FindRelatedProgram(kDocumentConverter);
    for (const char* entry :
        {"libreoffice-startcenter", "org.libreoffice.LibreOffice", "libreoffice_libreoffice"}) { // Flatpak and Snap
        EXPECT_FALSE(IsRelatedProgramInstalled(documents));
        Install(entry, "true");
        EXPECT_TRUE(IsRelatedProgramInstalled(documents)) << entry;
        Uninstall(entry);
    }
}

TEST_F(RelatedProgramTest, IsNotCalledStartedWhenItIsNot)
{
    Install("audacity", "/no/such/program %F");
    bool is_told = false;
    // Set up beforehand, since the box appears while RunRelatedProgram is still running.
    WhenModal([&is_told](platform::Window& box) {
        is_told = true;
        Press(box, "OK");
    });
    EXPECT_FALSE(RunRelatedProgram(nullptr, m_editor, {"/music/a.wav"}));
    EXPECT_TRUE(is_told);
}

TEST_F(RelatedProgramTest, IsOfferedForInstallationWhenItIsMissing)
{
    FakeProgram desktop("xdg-open");
    LNullTaskProgress progress;
    std::string reason;
    // With no program for packages the reason names the package and xdg-open isn't called; with a
    // software centre it gets an apt: link.
    SetProgramForPackages("");
    EXPECT_EQ(DownloadCompanionProgram(progress, m_editor, reason), LTaskResult::Failed);
    EXPECT_THAT(reason, HasSubstr("\"audacity\""));
    EXPECT_FALSE(desktop.WasCalled());

    SetProgramForPackages("org.gnome.Software.desktop");
    EXPECT_EQ(DownloadCompanionProgram(progress, m_editor, reason), LTaskResult::Done);
    EXPECT_THAT(desktop.NextArguments(), ElementsAre("apt:audacity"));
}

TEST_F(RelatedProgramTest, IsFetchedFromAServerThatTheBuildNames)
{
    FakeProgram desktop("xdg-open");
    SecureServer server;
    const SetHosts hosts(server.Address());
    SetProgramForPackages("gdebi.desktop");
    LNullTaskProgress progress;
    const std::string path = LMakePath(LGetDownloadsFolder(), "audacity.deb");

    // Nobody opens another package than the one that the build knows, and the person's own file stays.
    std::filesystem::create_directories(LGetDownloadsFolder());
    std::ofstream(path) << "my own";
    // In the first round the server has no such file, in the second it has one with the wrong
    // digest. Each time one file is left in the folder, the person's own, so a failed download
    // must leave no remains.
    for (const char* content : {"", "another package"}) {
        if (*content)
            server.Put("components/linux/audacity.deb", content);
        std::string reason;
        EXPECT_EQ(DownloadCompanionProgram(progress, m_editor, reason), LTaskResult::Failed);
        EXPECT_THAT(reason, HasSubstr(*content ? "not the right one" : "check your internet connection"));
        EXPECT_EQ(FilesIn(LGetDownloadsFolder()), 1);
    }
    EXPECT_FALSE(desktop.WasCalled());
    std::filesystem::remove(path);

    server.Put("components/linux/audacity.deb", kPackage);
    // Two calls add a single GET: the second finds the file already downloaded and hands the same
    // path to xdg-open.
    const std::string requests = server.Requests();
    for (int time = 0; time < 2; time++) {
        std::string reason;
        EXPECT_EQ(DownloadCompanionProgram(progress, m_editor, reason), LTaskResult::Done) << reason;
        EXPECT_THAT(desktop.NextArguments(), ElementsAre(path));
    }
    EXPECT_EQ(server.Requests(), requests + "GET /components/linux/audacity.deb HTTP/1.0\n") << "it is there already";

    // The package is there but nothing opens it, so the reason tells its path.
    SetProgramForPackages("");
    std::string reason;
    EXPECT_EQ(DownloadCompanionProgram(progress, m_editor, reason), LTaskResult::Failed);
    EXPECT_THAT(reason, HasSubstr(path));
    EXPECT_FALSE(desktop.WasCalled());
}

TEST_F(RelatedProgramTest, IsNotWaitedForAfterACancel)
{
    // The server holds the connection without completing an answer: after 100 ms the task is still
    // waiting, and it has to end as cancelled within 5000.
    const CannedServer server("", CannedServer::End::Hold);
    const SetHosts hosts(server.Address());
    std::string reason;
    CancellableTask task([&](LTaskProgress& progress) { return DownloadCompanionProgram(progress, m_editor, reason); });
    EXPECT_FALSE(task.Finished().Wait(100));
    EXPECT_TRUE(task.EndsWithin(5000));
    EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    EXPECT_EQ(reason, "");
}

TEST_F(RelatedProgramTest, AskOnceWhetherToTryAgain)
{
    SecureServer server;
    const SetHosts hosts(server.Address());
    LServiceHosts().componentDigests = "audacity=12&kdenlive=34";
    std::vector<std::string> pressed;
    platform::Token next;
    // Runs itself again every 20 ms for as long as next holds the timer. Skip is looked for before
    // OK, and at most one button is pressed per round, so pressed lists the answers in order.
    const std::function<void()> answer = [&] {
        if (platform::Window* const modal = platform::Application::shared().modalWindow())
            for (const char* button : {"Skip", "OK"})
                if (FindButton(modal->contentView(), button)) {
                    pressed.push_back(button);
                    Press(*modal, button);
                    break;
                }
        next = platform::timer(20, answer);
    };
    answer();
    // Two bits ask for two programs, yet Skip is expected once, followed by a single OK.
    RunRelatedInstallWizard(0b11);
    EXPECT_THAT(pressed, ElementsAre("Skip", "OK")) << "one question, and what is missing";
}

TEST(DiscLabel, PrintsTheNamesOfDiscAndTitles)
{
    const TemporaryFolder folder;
    // Characters that XML reserves have to come out as typed; the tab is dropped, so "Tab\there"
    // prints as "Tabhere".
    ASSERT_TRUE(WriteDiscLabel(folder / "label.glabels", "Été & <Söhne>", {"Smørrebrød", "Tab\there \"&\""}));
    // What glabels itself prints goes to stderr, so only the text from pdftotext is compared.
    const std::string printed =
        OutputOf("cd " + folder.Path() + " && glabels-3-batch -o label.pdf label.glabels >&2 && pdftotext label.pdf -");
    for (const char* text : {"Été & <Söhne>", "Smørrebrød", "Tabhere \"&\""})
        EXPECT_THAT(printed, HasSubstr(text));
}

} // namespace
