#pragma once

#include "foundation/threads/task_progress.h"

#include <string>

// Components from the maker's server, for systems that don't bring them. Needs a build that names the server and the
// SHA-256 of the component's archive; LEnsureComponent asks only then.
bool LCanDownloadComponent(const std::string& component);
std::string LFindComponentDigest(const std::string& component); // empty: the build names none

// Done when it is there, whoever has installed it. Tells the task what has failed.
LTaskResult LDownloadAndInstallComponent(LTaskProgress& progress, const std::string& component);
