#include "app/lost_display.h"

#include "platform/base/end_request.h"
#include "platform/optical/disc_writer.h"
#include "services/crash_reports.h"

#include <cstdlib>

namespace {

struct LastWork {
    ~LastWork()
    {
        platform::finishDiscs(platform::isGivenUp);
        RemoveRunMarker(); // this was no crash
        platform::endAsRequested();
        _Exit(1);
    }
};

} // namespace

// Qt and Xlib call exit when the X server has gone. What belongs to the thread is the first to be torn down then, and
// the threads that write the disc still need the rest.
void FinishDiscWithoutDisplay()
{
    static thread_local const LastWork last_work;
}
