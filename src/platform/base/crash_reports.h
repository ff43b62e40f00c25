#pragma once

#include <memory>
#include <string>
#include <vector>

namespace platform {

struct CrashReporting {
    std::string folder;                  // of the reports; the last five are kept
    std::string header;                  // what each begins with, whole lines
    std::vector<std::string> afterwards; // the program to start with the report then, and its arguments; may be empty
};

// From now on a report is written when the program fails. It ends as it would have without, with a core dump where the
// system makes one. Builds with sanitizers have reports of their own, and nothing happens there.
void startCrashReporting(const CrashReporting& reporting);

// Each thread needs one besides its own stack: otherwise nothing tells of an overflow there.
class SignalStack {
public:
    SignalStack();
    ~SignalStack();
    SignalStack(const SignalStack&) = delete;
    SignalStack& operator=(const SignalStack&) = delete;

private:
    std::unique_ptr<char[]> m_memory;
};

} // namespace platform
