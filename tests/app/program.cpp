/*
 * Runs other programs through the shell for the tests and turns their results into values to
 * check, with files kept in a temporary folder for each call.
 */
#include "app/program.h"

#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <sys/wait.h>

Outcome Orvelle(const std::string& arguments, const std::string& environment)
{
    const TemporaryFolder log;
    const std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY -u QT_QPA_PLATFORM " + environment +
                                " timeout 300 " ORVELLE_PROGRAM " " + arguments + " </dev/null >" + (log / "log") +
                                " 2>&1";
    // system() returns a wait status, in which exit code 3 is 768; a shell ended by a signal gives
    // -1.
    const int status = system(command.c_str());
    std::ifstream text(log / "log");
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, {std::istreambuf_iterator<char>(text), {}}};
}

bool ImageHolds(const std::string& image, const std::string& folder)
{
    const TemporaryFolder unpacked;
    // The folder must not end in a slash, as filename() would then be empty.
    const std::string name = std::filesystem::path(folder).filename();
    const std::string command =
        "7z x -y -o" + unpacked.Path() + " " + image + " >/dev/null && diff -r " + folder + " " + (unpacked / name);
    return system(command.c_str()) == 0;
}
