/*
 * Writes desktop entries into a temporary data folder and checks how applications are found and
 * started. Add makes an entry, findApplication gives its path, and applicationCommand turns its
 * Exec line and some files into arguments. entryCommandFor goes the other way, from a program's
 * path to an Exec line.
 */
#include "platform/base/desktop_entries.h"

#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class DesktopEntries : public testing::Test {
protected:
    DesktopEntries()
    {
        std::filesystem::create_directory(m_system / "applications");
        // The folder that doesn't exist comes first, so the search has to get past it.
        setenv("XDG_DATA_DIRS", ("/no/such/folder:" + m_system.Path()).c_str(), 1);
    }
    ~DesktopEntries() { unsetenv("XDG_DATA_DIRS"); }

    std::string Add(const std::string& file, const std::string& lines)
    {
        const std::string path = m_system / ("applications/" + file);
        std::ofstream(path) << "# A comment\n[Desktop Entry]\nType=Application\n" << lines;
        return path;
    }

    TemporaryFolder m_system;
};

} // namespace

TEST_F(DesktopEntries, AreFoundByFileNameAndByTitle)
{
    // Spaces around the equals sign don't belong to the title. New Sound is the name of an action
    // in another group, so it isn't found.
    const std::string editor = Add("org.example.Editor.desktop",
        "Name = Sound Editor\nName[de]=Klangwerkstatt\nExec=true\n[Desktop Action New]\nName=New Sound\nExec=false\n");
    EXPECT_EQ(findApplication("org.example.Editor"), editor);
    EXPECT_EQ(findApplication("Sound Editor"), editor);
    EXPECT_EQ(findApplication("New Sound"), "");
    EXPECT_EQ(findApplication("sh"), findProgram("sh"));
    // A path isn't taken for a name, even where it leads back to an existing entry.
    EXPECT_EQ(findApplication("../applications/org.example.Editor"), "");
}

TEST_F(DesktopEntries, ThatCannotBeStartedAreNotFound)
{
    Add("hidden.desktop", "Name=Hidden\nExec=true\nHidden=true\n");
    Add("gone.desktop", "Name=Gone\nExec=true\nTryExec=/no/such/program\n");
    Add("empty.desktop", "Name=Empty\n");
    for (const char* name : {"Hidden", "hidden", "Gone", "gone", "Empty", "empty"})
        EXPECT_EQ(findApplication(name), "") << name;
}

TEST_F(DesktopEntries, TellHowTheirProgramIsStarted)
{
    struct Case {
        const char* exec;
        Arguments files;
        Arguments command;
    };
    for (const Case& c : std::vector<Case>{
             {"editor", {}, {"editor"}},
             {"editor", {"a b", "c"}, {"editor", "a b", "c"}},
             {"editor %F --new", {"a b", "c"}, {"editor", "a b", "c", "--new"}},
             {"editor %U", {}, {"editor"}},
             {"editor --open=%u 100%%", {"a"}, {"editor", "--open=a", "100%", "a"}},
             {"editor %i %c  --icon", {}, {"editor", "--icon"}},
             {R"("/opt/my \\$editor" "\\"q\\"" '\s')", {}, {"/opt/my $editor", "\"q\"", "'", "'"}},
         }) {
        SCOPED_TRACE(c.exec);
        const std::string entry = Add("editor.desktop", std::string("Exec=") + c.exec + "\n");
        EXPECT_EQ(applicationCommand(entry, c.files), c.command);
    }
    for (const char* program : {"/usr/bin/orvelle", R"(/a b/$c`d"\e/orvelle)"}) {
        const std::string entry = Add("own.desktop", "Exec=" + entryCommandFor(program) + "\n");
        EXPECT_EQ(applicationCommand(entry, {"a b"}), Arguments({program, "a b"}));
    }
    // Both steps have to be undone: quoting makes \$ of the $, and the file then doubles the
    // backslash.
    EXPECT_EQ(entryCommandFor("/a b$c/orvelle"), R"("/a b\\$c/orvelle")");
    EXPECT_EQ(entryCommandFor("/100%/orvelle"), "");
    EXPECT_THAT(applicationCommand("/usr/bin/editor", {"a"}), ElementsAre("/usr/bin/editor", "a"));
    EXPECT_THAT(applicationCommand("/no/such.desktop", {"a"}), IsEmpty());
}
