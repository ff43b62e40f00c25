#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/disk_burn_settings.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_state.h"

#include <functional>
#include <string>
#include <vector>

// Asks a drive something on a thread of its own, after what others are still asking. A drive may take a minute to
// answer, or never do: whoever is cancelled meanwhile leaves at once (false), and the question goes on alone. It must
// therefore hold all that it uses.
bool AskDrive(LTaskProgress& progress, std::function<void()> question);

// Such a question: what lies in the drive, or why nobody knows.
BurnErrorCode ReadDiscState(const std::string& device, platform::DiscState& disc);

// The first of these files that lies on the disc in the drive; empty when none does. Cancelled when nobody waits for a
// folder that doesn't answer.
LTaskResult FindFileOnDisc(
    LTaskProgress& progress, const std::vector<std::string>& files, const std::string& device, std::string& found);

// False also when nobody waits for it any longer.
bool MoveTray(LTaskProgress& progress, int drive, bool close);

// Closes the tray when that is set. An image file has none.
void LoadDisc(LTaskProgress& progress, const LDiskBurnSettings& settings);
