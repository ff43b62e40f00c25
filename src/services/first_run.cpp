/*
 * Decides before the main window whether this process may go on. For the installer, the root
 * folder is worked out from the program's own path, its files are copied below ~/.local, and only
 * then are the usage data reset, the installation recorded and the wizard shown. The wizard can
 * hand over to a program in another language; otherwise a fresh copy is started and this process
 * gives way to it. A failed copy ends the process before any setting is touched.
 */
#include "services/first_run.h"

#include "controls/language_offer_page.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/program_version.h"
#include "foundation/programs/run_program.h"
#include "foundation/settings/settings.h"
#include "foundation/system/component_download.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/desktop_entries.h"
#include "platform/base/files.h"
#include "services/command_usage.h"
#include "services/companion_program.h"
#include "services/install_record.h"
#include "services/optional_programs.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/progress_dialog.h"

#include <filesystem>
#include <unistd.h>

namespace files = std::filesystem;

namespace {

// Relative to a root folder. The unpacked archive and ~/.local have the same layout, so one name
// serves as source and target.
constexpr const char* kProgram = "bin/orvelle";
constexpr const char* kEntry = "share/applications/orvelle.desktop";
constexpr const char* kResources = "share/orvelle";
constexpr const char* kOtherFiles[] = {
    "share/icons/hicolor/scalable/apps/orvelle.svg", "share/mime/packages/orvelle.xml"};

std::string UserPrefix()
{
    return LGetHomeFolder() + "/.local";
}

// Also through a link, or by another path to the same folder.
bool IsPathWithinFolder(const std::string& folder, const std::string& path)
{
    // Resolves links, and fails for a path that doesn't exist; the loop is then skipped and the
    // answer is false.
    std::error_code error;
    const files::path whole = files::canonical(path, error);
    // Goes upwards from the file itself: for /usr/bin/orvelle it compares that, then /usr/bin,
    // then /usr. It stops at the root, which has no relative part.
    for (files::path inside = whole; !error && inside.has_relative_path(); inside = inside.parent_path()) {
        // An error code of its own: a folder that doesn't exist, such as a ~/.local not made yet,
        // is just no match and must not end the walk through "error".
        std::error_code missing;
        if (files::equivalent(folder, inside, missing))
            return true;
    }
    return false;
}

bool IsInstalled(const std::string& program)
{
    for (const std::string& folder : {UserPrefix(), std::string("/usr"), std::string("/opt")})
        if (IsPathWithinFolder(folder, program))
            return true;
    return false;
}

bool IsAsNew(const std::string& program)
{
    // Runs the installed copy to learn its version. A copy that is missing or fails counts as old
    // and is replaced; one with an equal or higher number is kept.
    const platform::Ended answer = platform::run({program, "-version"}, {}, platform::Output::capture);
    return answer.succeeded() && LStringToDouble(answer.output) >= LStringToDouble(kProgramVersion);
}

bool CopyFileBelow(const std::string& source, const std::string& target, const char* name)
{
    const std::string path = LMakePath(target, name);
    return platform::createFolders(LGetFolderFromPath(path)) && LCopyFile(LMakePath(source, name), path);
}

// Beside the old one first: a copy that breaks off leaves a program that works.
bool CopyResources(const std::string& source, const std::string& target)
{
    const std::string path = LMakePath(target, kResources), next = path + ".next";
    std::error_code error;
    // What an interrupted run has left here would otherwise mix with the new files.
    LDeleteFolder(next);
    if (!LCopyFolder(LMakePath(source, kResources), next))
        return false;
    // A folder can't be renamed onto one that still has content, so the old one goes first, but
    // only after the new one is complete.
    LDeleteFolder(path);
    files::rename(next, path, error);
    return !error;
}

// With the whole path: ~/.local/bin isn't always among the folders where a desktop looks.
bool WriteEntry(const std::string& source, const std::string& target)
{
    LBufferedFile file;
    if (!file.Open(LMakePath(source, kEntry)) || !platform::createFolders(LMakePath(target, "share/applications")))
        return false;
    const std::string command = platform::entryCommandFor(LMakePath(target, kProgram));
    std::string text;
    for (std::string line; file.ReadLine(line);) {
        constexpr std::string_view kCommand = "Exec=orvelle";
        // Only the program's name is exchanged and the rest of the line stays: "Exec=orvelle %F"
        // becomes "Exec=", the command for the full path and " %F". If no command could be made,
        // the line is kept as it was.
        text +=
            line.starts_with(kCommand) && !command.empty() ? "Exec=" + command + line.substr(kCommand.size()) : line;
        text += '\n';
    }
    return LReplaceFile(LMakePath(target, kEntry), text);
}

// Packages do this, too: the file manager then opens projects with the program.
void TellDesktop(const std::string& target)
{
    // The results are ignored, so a desktop without these tools doesn't make the installation
    // fail.
    platform::run({"update-mime-database", LMakePath(target, "share/mime")}, {}, platform::Output::discard);
    platform::run({"update-desktop-database", LMakePath(target, "share/applications")}, {}, platform::Output::discard);
}

// The program comes last: where it is, the next installer takes all the rest to be there, too.
bool CopyProgram(const std::string& source, const std::string& target)
{
    if (!CopyResources(source, target) || !WriteEntry(source, target))
        return false;
    for (const char* name : kOtherFiles)
        if (!CopyFileBelow(source, target, name))
            return false;
    TellDesktop(target);
    return CopyFileBelow(source, target, kProgram);
}

void ResetUsageData()
{
    LSettings::DeleteSVar();
    unlink(LCommandUsageTable::GetFilePath().c_str());
}

// True when the program in the person's language takes over.
bool DownloadInstaller(const LLanguageOffer& offer)
{
    LProgressDialog window(offer.progressTitle);
    std::string reason;
    const LTaskResult result = window.Run(nullptr, [&](LTaskProgress& progress) {
        progress.SetText(offer.progressText, 0);
        return DownloadPackage(progress, LLanguagePackage(offer), reason);
    });
    // A cancelled download gives no message. Like a failed one it returns false, and the
    // installation goes on in the present language.
    if (result == LTaskResult::Failed)
        LMessageBox(nullptr, reason, "The installer could not be downloaded.").Run();
    return result == LTaskResult::Done;
}

// False when another program takes over.
bool RunWizard()
{
    // The pages are declared before the wizard, so they are destroyed after it; it is given
    // references to them.
    LLanguageOfferPage language;
    OptionalProgramsPage programs(true);
    LWizard wizard;
    if (language.HasOffer() && LCanDownloadComponent(LLanguagePackage(*language.Offer())))
        wizard.AddPage(language, "Language Selection", "", 325, 166);
    if (!FindMissingPrograms().empty())
        programs.AddTo(wizard);
    const bool is_finished = wizard.DoModal(nullptr, LFormat("Installing Orvelle v %s", kProgramVersion));
    // Doesn't depend on is_finished. Once the other installer has been fetched, the programs
    // chosen here are not started.
    if (language.Accepted() && DownloadInstaller(*language.Accepted()))
        return false;
    // In a process of its own, since this one is about to end when the program has been copied.
    if (is_finished && programs.Mask() != 0)
        StartRelatedInstallProcess(programs.Mask());
    return true;
}

} // namespace

bool RunFirstRunInstaller(bool is_installer)
{
    if (!is_installer) {
        if (IsFirstRunAfterInstall())
            RecordInstall();
        return true;
    }

    const std::string program = LGetProgramPath();
    // Two steps up, from /x/bin/orvelle to /x, the root that the relative names above need.
    const std::string source = LGetFolderFromPath(LGetFolderFromPath(program));
    const std::string installed = LMakePath(UserPrefix(), kProgram);
    const bool is_copied = !IsInstalled(program);
    // The order saves work: an installed program is not asked for its version, and files are
    // copied only when ~/.local has no copy that is new enough.
    if (is_copied && !IsAsNew(installed) && !CopyProgram(source, UserPrefix())) {
        LMessageBox box(nullptr, LFormat("Please move %s to %s and run.", source, UserPrefix()),
            LFormat("Failed to install %s Version %s", "Orvelle Disc Burning", kProgramVersion));
        box.style = LMessageBox::Style::Critical;
        box.Run();
        return false;
    }
    ResetUsageData();
    RecordInstall();
    if (!RunWizard())
        return false;
    if (is_copied)
        LStartProgram(installed);
    // After a copy the started program carries on and false ends this process. A program that ran
    // from an installed place returns true and goes on itself.
    return !is_copied;
}
