/*
 * Runs questions to the drives one after another on threads of their own, so that a caller can
 * stop waiting while a drive is busy. Each question waits for the signal of the one before it and
 * leaves its own for the next.
 */
#include "discrec/driver/drive_question.h"

#include "discrec/driver/drive_list.h"
#include "foundation/threads/lock.h"

#include <memory>
#include <thread>

static LLockObject g_lock;
static std::weak_ptr<LSignalObject> g_last_answer;

// False means that the wait ended early. The question still runs, so it must own everything it
// uses.
bool AskDrive(LTaskProgress& progress, std::function<void()> question)
{
    auto answered = std::make_shared<LSignalObject>();
    std::shared_ptr<LSignalObject> previous;
    {
        std::lock_guard guard(g_lock);
        previous = g_last_answer.lock();
        g_last_answer = answered;
    }
    std::thread([previous, answered, question = std::move(question)] {
        if (previous)
            previous->Wait(kNoTimeLimit);
        question();
        answered->Set();
    }).detach();
    return progress.WaitForSignalForever(*answered) == LWaitResult::Ready;
}

bool MoveTray(LTaskProgress& progress, int drive, bool close)
{
    auto moved = std::make_shared<bool>(false);
    // Read only after the answer has come, because until then the other thread may still write it.
    return AskDrive(progress, [moved, drive, close] { *moved = EjectOrCloseTray(drive, close, false); }) && *moved;
}

void LoadDisc(LTaskProgress& progress, const LDiskBurnSettings& settings)
{
    if (settings.CDLoadEject && settings.CDDrive != kImageFileDrive)
        MoveTray(progress, settings.CDDrive, true);
}
