#pragma once

#include "foundation/threads/task_progress.h"
#include "platform/ui/drag.h"

#include <string>
#include <vector>

// Elsewhere a program may promise files that it writes only once it has been given a folder for them. Programs of this
// desktop hand over files that are there, so the answer is always that this drag promises none.
inline LTaskResult ReceivePromisedFiles(const platform::Drag&, std::vector<std::string>& files)
{
    files.clear();
    return LTaskResult::Failed;
}
