#include "app/command_line_options.h"
#include "app/command_line_run.h"
#include "app/instance.h"
#include "app/lost_display.h"
#include "app/main_dialog.h"
#include "foundation/files/log_file.h"
#include "foundation/files/standard_folders.h"
#include "foundation/program_version.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/system/program_start.h"
#include "foundation/system/standard_error.h"
#include "foundation/system/unattended.h"
#include "platform/base/end_request.h"
#include "platform/ui/application.h"
#include "services/crash_reports.h"
#include "services/first_run.h"
#include "services/library_notices.h"
#include "services/optional_programs.h"
#include "windows/help.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <sys/resource.h>
#include <vector>

namespace {

// Discs hold many files, and thousands of them are open at once.
void RaiseOpenFileLimit()
{
    constexpr rlim_t kWanted = 8192;
    rlimit limit;
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur >= kWanted)
        return;
    limit.rlim_cur = std::min(kWanted, limit.rlim_max);
    setrlimit(RLIMIT_NOFILE, &limit);
}

// Who has installed this version; forgotten once there is another one.
void RecordInstalledVersion()
{
    const std::string version = LSettings::GetString("Software", "InstalledByVersion");
    if (version == kProgramVersion)
        return;
    if (!version.empty()) {
        LSettings::DeleteValue("Software", "InstalledBy");
        LSettings::DeleteValue("Software", "InstalledByVersion");
    } else if (!LSettings::GetString("Software", "InstalledBy").empty()) {
        LSettings::SetString("Software", "InstalledByVersion", kProgramVersion);
    }
}

// These answer on the terminal and need neither a window nor a running instance.
int AnswerQuestion(const std::vector<std::string>& arguments)
{
    struct : LCommandLineHandler {
        int HandleArguments(const std::vector<std::string>&, std::string&) override { return -1; }
    } handler;
    std::string result;
    const int answer = handler.Execute(arguments, result);
    puts(result.c_str());
    return answer == 0 ? 0 : 1;
}

// Some file managers start it where the file lies that it shall open. That stick or disc could not be taken out until
// the window is closed.
void LeaveWorkingFolder()
{
    LSetProgramArguments(WithAbsolutePaths(LGetProgramArguments()));
    std::error_code stays;
    if (const std::filesystem::path home = LGetHomeFolder(); home.is_absolute())
        std::filesystem::current_path(home, stays);
}

// Nobody sees it, and nobody can answer.
int RunScript(const std::vector<std::string>& arguments)
{
    CommandLineRun script;
    platform::onEndRequest([&script] { script.Cancel(); });
    std::string result;
    const int answer = script.RunAlone({arguments.begin() + 1, arguments.end()}, result);
    if (answer != 0 && !result.empty())
        LPrintError("orvelle: " + result);
    return answer == 0 ? 0 : 1;
}

int Run(int argument_count, char** argument_vector)
{
    const std::vector<std::string> arguments(argument_vector, argument_vector + argument_count);
    const std::string first = arguments.size() > 1 ? arguments[1] : "";
    if (const std::string name = FindFileCalledLikeOption(arguments); !name.empty()) {
        LPrintError(
            LFormat("orvelle: %s is also the name of a file in this folder. Write ./%s for the file.", name, name));
        return 1;
    }
    if (first == "-version" || first == "-testapi")
        return AnswerQuestion({arguments.begin() + 1, arguments.end()});

    const bool needs_person = !(HasOption(arguments, "-hide") && HasOption(arguments, "-exit"));
    const bool is_crash_handler = first == "-crashhandler" && arguments.size() == 3;
    if (!is_crash_handler)
        InstallCrashHandling(needs_person);
    RaiseOpenFileLimit();
    std::signal(SIGPIPE, SIG_IGN); // a disc is finished also when nobody reads any more what is printed
    RegisterLibraryNotices();
    const std::string missing = platform::startApplication(argument_count, argument_vector, needs_person);
    if (!missing.empty()) {
        LPrintError("orvelle: " + missing);
        return 1;
    }
    LSetOpeningFailed(LTellOpeningFailed);
    if (is_crash_handler) {
        RunCrashHandler(arguments[2]);
        return 0;
    }
    if (first.starts_with("-installrelated")) {
        HandleInstallRelatedSwitch(arguments.size() > 2 ? arguments[2] : "");
        return 0;
    }
    LSetProgramArguments({argument_vector, argument_vector + argument_count}); // the desktop has taken its own
    if (first == "-scheduled_launch")
        LSetScheduledLaunch();
    LSetUnattended(!needs_person);
    RecordInstalledVersion();
    const LLogFile log;

    if (!needs_person)
        return RunScript(LGetProgramArguments());

    LeaveWorkingFolder();
    if (!RunFirstRunInstaller(first == "-installer"))
        return 0;
    int status = 0;
    FinishDiscWithoutDisplay();
    std::signal(SIGHUP, SIG_IGN); // nobody means the window, and the disc in it, who closes a terminal
    MainDialog window;
    if (!window.Start(status))
        return status;
    // A disc that is being written is cancelled first, and the drive is free again.
    platform::onEndRequest([&window] {
        window.StopTakingCommandLines(); // the next start opens a window of its own
        fputs("orvelle: ends as soon as it has stopped its work.\n", stderr);
        platform::Application::shared().terminate(1);
    });
    status = platform::Application::shared().run();
    RemoveRunMarker();
    return status;
}

} // namespace

// A thread that asked a drive something may still wait for the answer, for ever if the drive hangs. So nothing is torn
// down that it uses, as the usual end of a process would do.
int main(int argument_count, char** argument_vector)
{
    const int status = Run(argument_count, argument_vector);
    fflush(nullptr);
    platform::endAsRequested(); // once temporary files are gone, with whoever had them
    _Exit(status);
}
