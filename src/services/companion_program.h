#pragma once

#include "foundation/threads/task_progress.h"
#include "services/related_programs.h"

#include <string>
#include <vector>

namespace platform {
class View;
}

// Starts the program with these files, and nothing else. One that is missing is offered for installation: the person's
// next try finds it. False when it didn't start; the person has been told why.
bool RunRelatedProgram(
    platform::View* parent, const RelatedProgram& program, const std::vector<std::string>& files = {});

// Offers a missing program for installation. False when that isn't possible; the person has been told why.
bool InstallRelatedProgram(platform::View* parent, const RelatedProgram& program);

// Opens the program in the desktop's software centre, where the person decides. Only a build that names a server and
// the SHA-256 of the package fetches it from there first. Failed with the reason.
LTaskResult DownloadCompanionProgram(LTaskProgress& progress, const RelatedProgram& program, std::string& reason);

// A package from the build's server, which the desktop then installs. It is only opened when it is the right one.
LTaskResult DownloadPackage(LTaskProgress& progress, const std::string& package, std::string& reason);
