/*
 * Hands a file to a program that runs already, as one record of program name and path sent through
 * its pipe. If asked to, it then keeps a progress window open, in which WaitForEndOf looks for the
 * process by name until it has gone or the person cancels.
 */
#include "app/running_program.h"

#include "foundation/programs/argument_record.h"
#include "foundation/programs/pipe_listener.h"
#include "foundation/system/system_info.h"
#include "windows/dialogs/progress_dialog.h"

static constexpr uint32_t kBetweenLooks = 300; // milliseconds

static LTaskResult WaitForEndOf(LTaskProgress& progress, const std::string& program)
{
    progress.SetTextF(0, "Waiting for %s", program);
    progress.SetTextF(1, "%s will resume when %s has exited.", "Orvelle", program);
    progress.SetIndeterminate();
    // Wait is both the pause and the test for cancelling, so the end of the program is noticed
    // about 300 milliseconds late at most.
    while (LIsProcessRunning(program))
        if (progress.Wait(kBetweenLooks))
            return LTaskResult::Cancelled;
    return LTaskResult::Done;
}

bool HandFileToRunningProgram(
    platform::View* parent, const std::string& program, const std::string& path, bool wait, std::string_view title)
{
    platform::Descriptor running = LConnectPipe(program);
    const std::optional<LArgumentRecord> record = LMakeArgumentRecord({program, path});
    if (!running || !record)
        return false;
    LSocket connection(std::move(running));
    LNullTaskProgress never_cancelled;
    if (LSendArgumentRecord(never_cancelled, connection, *record) != LTaskResult::Done)
        return false;
    if (!wait)
        return true;
    LProgressDialog window(title);
    return window.Run(parent, [&program](LTaskProgress& progress) { return WaitForEndOf(progress, program); }) ==
           LTaskResult::Done;
}
