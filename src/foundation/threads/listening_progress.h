#pragma once

#include "foundation/threads/task_progress.h"

#include <string>

// Keeps what a task tells of its failure, in place of a message.
struct LListeningProgress : LForwardingTaskProgress {
    using LForwardingTaskProgress::LForwardingTaskProgress;
    void ShowError(std::string_view text) override { reason += (reason.empty() ? "" : "\n") + std::string(text); }
    std::string reason;
};
