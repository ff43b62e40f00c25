#pragma once

#include "foundation/threads/task_progress.h"

#include <string>
#include <vector>

namespace platform {
struct Drag;
class View;
} // namespace platform

// Archive managers and some others hand over no files. They promise them, and write them once they know where to.

// Has the other program write into a new folder, as soon as the drag has ended. Empty when it promises nothing.
std::string LAcceptPromisedFiles(const platform::Drag& drag);

// The other program doesn't tell when it is done: then nothing grows any more, and nobody is at work there.
LTaskResult LWaitForPromisedFiles(LTaskProgress& progress, const std::string& folder);

// Lets the person choose where they are to lie, and waits until all have arrived.
LTaskResult LReceivePromisedFiles(platform::View* parent, const std::string& folder, std::vector<std::string>& files);
