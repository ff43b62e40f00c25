#pragma once

#include "platform/base/descriptor.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Other programs, started with a list of arguments and never through a shell. A child gets none of our open files
// besides its three streams, and its input is never the terminal.
namespace platform {

// The program first, then what it is told.
using Arguments = std::vector<std::string>;

// The file that a program's name stands for: a name with a slash stands for itself, any other is looked up in PATH.
// Empty when there is none.
std::string findProgram(const std::string& name);

// Where a program's output goes; its error messages stay ours unless they are discarded with it.
enum class Output { inherit, discard, capture };

// Returns when one of the descriptors is readable; false to give up.
using WaitReadable = std::function<bool(std::span<const int> descriptors)>;

class ChildProcess {
public:
    ChildProcess() = default;
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;
    ~ChildProcess(); // the program runs on, without its pipes

    // False when there is no such program or it can't be executed. It can read what stands in input, and no more.
    bool start(const Arguments& arguments, std::string_view input = {}, Output output = Output::inherit);

    // For a program that turns what it reads into what it writes.
    bool startPiped(const Arguments& arguments);

    int exitDescriptor() const { return m_exit.number(); } // readable once the program has ended

    // Returns when the program has taken all of it; false when it no longer reads.
    bool write(std::span<const std::byte> data);
    size_t bytesWaiting() const;
    size_t read(std::span<std::byte> buffer); // waits for the first bytes; 0 is the end of the output
    std::string readWaiting();

    // Closes the input and waits for the program's end; what it has written stays readable. When the waiting is given
    // up, the program runs on.
    bool wait(const WaitReadable& wait = {});
    int exitStatus() const { return m_exit_status; } // -1 before the end, and for a program ended by a signal
    bool kill();                                     // false for a program that runs with more rights than we have

private:
    bool spawn(const Arguments& arguments, int input, int output, int errors);
    bool receive();

    int m_id = -1;
    int m_exit_status = -1;
    Descriptor m_exit;
    Descriptor m_input;
    Descriptor m_output;
    std::string m_received; // read ahead, so that the program is never stuck with output that nobody takes
    size_t m_taken = 0;     // how much of it the caller has had
};

struct Ended {
    enum How { ran, cancelled, notStarted } how = notStarted;
    int exitStatus = -1;
    std::string output; // when it was to be captured

    bool succeeded() const { return how == ran && exitStatus == 0; }
};

// Runs a program to its end. When the waiting is given up, the program is killed, and gone when this returns (unless it
// has more rights than we have: then it runs on).
Ended run(const Arguments& arguments, std::string_view input = {}, Output output = Output::inherit,
    const WaitReadable& wait = {});

// Becomes readable when this process ends, whoever has started it. None when there is no such process.
Descriptor openExitDescriptor(int processId);

} // namespace platform
