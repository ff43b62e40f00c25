#pragma once

#include "foundation/threads/task_progress.h"

#include <functional>

// Runs a task that blocks (on a drive, a slow disk) on a thread of its own, and keeps the caller's progress alive
// meanwhile: what the task reports is passed on, a cancel reaches it. Returns when the task has. When the system gives
// no thread, it runs on the caller's.
LTaskResult LRunThreaded(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task);

// The same for a task that a file in a folder which doesn't answer may hold up for ever: a cancel doesn't wait for it
// then. Its thread is left to itself, so the task owns all that it uses.
LTaskResult LRunOrLeave(LTaskProgress& progress, std::function<LTaskResult(LTaskProgress&)> task);
