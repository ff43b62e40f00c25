/*
 * Finds out in the background what disc is in a drive, how much it holds and what the connected
 * drives can write. Ask() starts the thread; Run() leaves the question to a second, detached
 * thread, waits, and notifies the target once m_result is set. A question that is no longer waited
 * for runs on by itself, and a later Run() waits for its end before it asks.
 */
#include "discrec/driver/capacity_thread.h"

#include "discrec/driver/drive_list.h"
#include "platform/optical/drives.h"

#include <algorithm>
#include <limits>

namespace {

struct Question {
    std::string device;
    LDiscCapacity answer;
    LSignalObject answered;
};

LLockObject g_lock;
// Weak, so it is empty once both the waiting and the asking thread have let go of the question.
std::weak_ptr<Question> g_open_question;

uint32_t BlockCount(int64_t blocks)
{
    // Clamped instead of cut off: -1 becomes 0, and 5,000,000,000 becomes 4,294,967,295.
    return uint32_t(std::clamp<int64_t>(blocks, 0, std::numeric_limits<uint32_t>::max()));
}

void AskDrive(Question& question)
{
    LDiscCapacity& answer = question.answer;
    for (const platform::OpticalDrive& drive : platform::opticalDrives()) {
        platform::DriveAbilities abilities = platform::askDriveAbilities(drive.device);
        answer.dvd_drive_found |= abilities.writesDvd;
        answer.blu_ray_drive_found |= abilities.writesBluRay;
    }

    platform::DiscState disc;
    platform::SenseData sense;
    // Without a disc or a drive, the media and the block counts keep their defaults. An unreadable
    // or already burned disc still gets them below.
    switch (platform::askForDisc(question.device, disc, &sense)) {
    case platform::DriveAnswer::noDisc:
        answer.error = kNoDisc;
        return;
    case platform::DriveAnswer::noDrive:
        answer.error = kDriveNotResponding;
        return;
    case platform::DriveAnswer::unreadable:
        answer.error = BurnErrorCode(kDiscUnreadable, {}, sense);
        break;
    case platform::DriveAnswer::answered:
        answer.error = disc.isBlank ? kNoErrors : kDiscAlreadyBurned;
        break;
    }
    answer.media = MediaTypeOf(disc.profile);
    answer.free_blocks = BlockCount(disc.capacity);
    answer.used_blocks = BlockCount(disc.used);
}

} // namespace

void ThreadGetCapacity::Ask(int drive_index, LNotifyAddress target)
{
    // The previous run reads m_device and m_target, so it must have ended before they change.
    StopAndWait();
    m_device = GetDriveDevice(drive_index);
    m_target = std::move(target);
    Start(kPriority);
}

void ThreadGetCapacity::Run()
{
    if (!WaitUntilDrivesAreFree(*this))
        return;
    auto question = std::make_shared<Question>();
    question->device = m_device;
    {
        std::lock_guard guard(g_lock);
        g_open_question = question;
    }
    // The thread shares ownership of the question, so it can finish after Run() has returned.
    std::thread([question] {
        AskDrive(*question);
        question->answered.Set();
    }).detach();

    if (WaitForSignalForever(question->answered) != LWaitResult::Ready)
        return;
    m_result = question->answer;
    LPostQueuedNotifyCode(m_target, kCapacityKnown);
}

bool ThreadGetCapacity::WaitUntilDrivesAreFree(LTaskProgress& progress)
{
    std::shared_ptr<Question> question;
    {
        std::lock_guard guard(g_lock);
        // Taken under the lock but waited for without it, so the lock is never held during a wait.
        question = g_open_question.lock();
    }
    return !question || progress.WaitForSignalForever(question->answered) == LWaitResult::Ready;
}
