/*
 * Puts questions to drives without tying the caller to one that hangs. AskDrive runs each question
 * on a detached thread, one after the other, while the caller waits through its progress and can
 * leave. ReadDiscState and the tray functions of the platform block, so MoveTray goes through
 * AskDrive.
 */
#include "discrec/drives/drive_question.h"

#include "discrec/drives/drive_list.h"
#include "foundation/files/folders.h"
#include "foundation/threads/lock.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/optical/drives.h"
#include "platform/optical/tray.h"

#include <algorithm>
#include <memory>
#include <system_error>
#include <thread>

static LLockObject g_lock;
// Weak, so that a finished question whose asker has gone leaves nothing to wait for.
static std::weak_ptr<LSignalObject> g_last_answer;

bool AskDrive(LTaskProgress& progress, std::function<void()> question)
{
    auto answered = std::make_shared<LSignalObject>();
    std::shared_ptr<LSignalObject> previous;
    {
        // Reading and replacing belong under one lock, or two callers could get the same
        // predecessor and ask at once. So with A, B and C, B waits for A and C for B.
        std::lock_guard guard(g_lock);
        previous = g_last_answer.lock();
        g_last_answer = answered;
    }
    // All is captured by value, since the thread may outlive this call. A question must not call
    // AskDrive itself: the inner one would wait for the end of the outer one.
    const auto ask = [previous, answered, question = std::move(question)] {
        if (previous)
            previous->Wait(kNoTimeLimit);
        question();
        answered->Set();
    };
    try {
        std::thread(ask).detach();
    } catch (const std::system_error&) { // there are no more threads
        // The thread was given a copy, so ask is still whole here. It now blocks the caller until
        // it is done.
        ask();
    }
    // After false the question may still be running or waiting for its turn.
    return progress.WaitForSignalForever(*answered) == LWaitResult::Ready;
}

DiscInDrive ReadDiscState(const std::string& device)
{
    platform::DiscState disc;
    platform::SenseData sense;
    switch (platform::askForDisc(device, disc, &sense)) {
    case platform::DriveAnswer::answered:
        return {disc, kNoErrors};
    case platform::DriveAnswer::noDisc:
        return {disc, kNoDisc};
    case platform::DriveAnswer::noRight:
        return {disc, kNoRightToDrive};
    case platform::DriveAnswer::isWritten:
        return {disc, kDriveNotOpened};
    case platform::DriveAnswer::unreadable:
        return {disc, BurnErrorCode(kDiscUnreadable, {}, sense)};
    case platform::DriveAnswer::noDrive:
        break;
    }
    return {disc, kDriveNotResponding};
}

bool IsOutOfReach(const BurnErrorCode& error)
{
    return error == kNoRightToDrive || error == kDriveNotOpened || error == kDriveNotResponding;
}

LTaskResult FindFileOnDisc(
    LTaskProgress& progress, const std::vector<std::string>& files, const std::string& device, std::string& found)
{
    const auto first = LFindOrLeave(progress, [files, device](LTaskProgress&) {
        if (!std::ranges::all_of(files, LFileExists)) // they may lie on the disc, which nobody has mounted yet
            platform::mountDisc(device);
        const auto is_there = [&device](const auto& path) { return platform::opticalDriveOf(path) == device; };
        const auto file = std::ranges::find_if(files, is_there);
        // An empty path means that none of the files lies on this disc; that is still Done, and
        // found is then empty.
        return file == files.end() ? std::string() : *file;
    });
    if (!first)
        return LTaskResult::Cancelled;
    found = *first;
    return LTaskResult::Done;
}

bool MoveTray(LTaskProgress& progress, int drive, bool close)
{
    // Leaving early counts as false, though the tray may still move afterwards.
    return AskDrive(progress, [drive, close] { return EjectOrCloseTray(drive, close, false); }).value_or(false);
}

void LoadDisc(LTaskProgress& progress, const LDiskBurnSettings& settings)
{
    if (settings.CDLoadEject && settings.CDDrive != kImageFileDrive)
        MoveTray(progress, settings.CDDrive, true);
}
