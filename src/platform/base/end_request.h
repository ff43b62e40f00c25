#pragma once

#include <functional>

namespace platform {

// From now on Ctrl+C, a closed terminal and the system's request to end call this on the main thread, once, instead of
// ending the program in the middle of its work. What the program was told to ignore, as nohup does, stays ignored.
void onEndRequest(std::function<void()> asked);

// Whether such a request has come.
bool isGivenUp();

// Ends the program as such a request would have done at once, so that a script that is ended with it ends, too. Returns
// when there was none.
void endAsRequested();

} // namespace platform
