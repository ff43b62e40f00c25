/*
 * Finds out on a thread of its own what disc is in a drive and how much it holds. Ask starts the
 * thread, Run puts the question through AskDrive, stores the answer under the lock and only then
 * posts the notice, so that Result has it by then.
 */
#include "discrec/drives/capacity_thread.h"

#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "platform/optical/drives.h"

#include <algorithm>
#include <limits>

namespace {

uint32_t BlockCount(int64_t blocks)
{
    // Clamped before the cast, which would otherwise wrap: -1 becomes 0, not 4294967295.
    return uint32_t(std::clamp<int64_t>(blocks, 0, std::numeric_limits<uint32_t>::max()));
}

LDiscCapacity AskCapacity(const std::string& device)
{
    LDiscCapacity answer;
    for (const platform::OpticalDrive& drive : platform::opticalDrives()) {
        platform::DriveAbilities abilities = platform::askDriveAbilities(drive.device);
        answer.dvd_drive_found |= abilities.writesDvd;
        answer.blu_ray_drive_found |= abilities.writesBluRay;
    }

    const auto [disc, error] = ReadDiscState(device);
    answer.error = error;
    if (answer.error == kNoErrors && !disc.isBlank)
        answer.error = kDiscAlreadyBurned;
    answer.media = MediaTypeOf(disc.profile);
    answer.free_blocks = BlockCount(disc.capacity);
    if (disc.isErasable)
        answer.identity = IdentifyDisc(device, disc);
    return answer;
}

} // namespace

void ThreadGetCapacity::Ask(int drive_index, LNotifyAddress target)
{
    // Run reads m_device and m_target without the lock, so the old run must end before they
    // change.
    StopAndWait();
    m_device = GetDriveDevice(drive_index);
    m_target = std::move(target);
    Start(kPriority);
}

void ThreadGetCapacity::Run()
{
    // The question may outlive this object, hence its own copy of the device.
    const auto answer = AskDrive(*this, [device = m_device] { return AskCapacity(device); });
    if (!answer)
        return;
    {
        std::lock_guard guard(m_lock);
        m_result = *answer;
    }
    LPostQueuedNotifyCode(m_target, kCapacityKnown);
}
