#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/disk_burn_settings.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_state.h"

#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

// Asks a drive something on a thread of its own, after what others are still asking. A drive may take a minute to
// answer, or never do: whoever is cancelled meanwhile leaves at once (false), and the question goes on alone. It must
// therefore hold all that it uses.
bool AskDrive(LTaskProgress& progress, std::function<void()> question);

// The same for a question with an answer; nothing when nobody has waited for it.
template<class Question, std::movable Answer = std::invoke_result_t<Question>>
std::optional<Answer> AskDrive(LTaskProgress& progress, Question question)
{
    const auto answer = std::make_shared<Answer>();
    if (!AskDrive(progress, [answer, question] { *answer = question(); }))
        return std::nullopt;
    return std::move(*answer);
}

// Such a question: what lies in the drive.
struct DiscInDrive {
    platform::DiscState state;
    BurnErrorCode error; // why nobody knows
};
DiscInDrive ReadDiscState(const std::string& device);
bool IsOutOfReach(const BurnErrorCode& error); // nobody can ask then what lies in the drive

// The first of these files that lies on the disc in the drive; empty when none does. Cancelled when nobody waits for a
// folder that doesn't answer.
LTaskResult FindFileOnDisc(
    LTaskProgress& progress, const std::vector<std::string>& files, const std::string& device, std::string& found);

// False also when nobody waits for it any longer.
bool MoveTray(LTaskProgress& progress, int drive, bool close);

// Closes the tray when that is set. An image file has none.
void LoadDisc(LTaskProgress& progress, const LDiskBurnSettings& settings);
