#include "foundation/files/folders.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/companion_program.h"
#include "services/disc_label.h"
#include "support/command.h"
#include "support/fake_program.h"
#include "support/temporary_folder.h"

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
    }

    void Install(const RelatedProgram& program, const std::string& command)
    {
        const std::string folder = m_home / "applications";
        std::filesystem::create_directories(folder);
        std::ofstream(folder + "/" + program.entry + ".desktop")
            << "[Desktop Entry]\nType=Application\nName=Something\nExec=" << command << "\n";
    }

    const RelatedProgram& m_editor = *FindRelatedProgram(kSoundEditor);

private:
    TemporaryFolder m_home;
};

TEST_F(RelatedProgramTest, GetsTheFileAndNothingElse)
{
    FakeProgram editor("cut-sound");
    Install(m_editor, "cut-sound %F");
    for (const std::string file : {"/music/a \"b\" $c 'd'.wav", "/-rf.wav"}) {
        EXPECT_TRUE(RunRelatedProgram(nullptr, m_editor, {file}));
        EXPECT_THAT(editor.NextArguments(), ElementsAre(file));
    }
}

TEST_F(RelatedProgramTest, IsOfferedForInstallationWhenItIsMissing)
{
    FakeProgram desktop("xdg-open");
    TemporaryFolder tools;
    const std::string path = std::getenv("PATH");
    setenv("PATH", (tools.Path() + ":" + path).c_str(), 1);
    LNullTaskProgress progress;
    for (const std::string centre : {"", "org.gnome.Software.desktop"}) {
        SCOPED_TRACE(centre);
        std::ofstream(tools / "xdg-mime") << "#!/bin/sh\necho " << centre << "\n";
        std::filesystem::permissions(tools / "xdg-mime", std::filesystem::perms::owner_all);
        std::string reason;
        const LTaskResult result = DownloadCompanionProgram(progress, m_editor, reason);
        if (centre.empty()) {
            EXPECT_EQ(result, LTaskResult::Failed);
            EXPECT_THAT(reason, HasSubstr("\"audacity\""));
            EXPECT_FALSE(desktop.WasCalled());
        } else {
            EXPECT_EQ(result, LTaskResult::Done);
            EXPECT_THAT(desktop.NextArguments(), ElementsAre("apt:audacity"));
        }
    }
    setenv("PATH", path.c_str(), 1);
}

TEST(DiscLabel, PrintsTheNamesOfDiscAndTitles)
{
    const TemporaryFolder folder;
    ASSERT_TRUE(WriteDiscLabel(folder / "label.glabels", "Été & <Söhne>", {"Smørrebrød", "Tab\there \"&\""}));
    const std::string printed =
        OutputOf("cd " + folder.Path() + " && glabels-3-batch -o label.pdf label.glabels >&2 && pdftotext label.pdf -");
    for (const char* text : {"Été & <Söhne>", "Smørrebrød", "Tabhere \"&\""})
        EXPECT_THAT(printed, HasSubstr(text));
}

} // namespace
