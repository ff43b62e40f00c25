/*
 * Starts programs with posix_spawn and exchanges data with them through pipes or a file in memory.
 * start and startPiped prepare the streams and hand them to spawn, which sets m_id and the exit
 * descriptor. From then on receive is the one place that moves output from the pipe into
 * m_received; write, read, readWaiting and wait all use it, so a program isn't blocked by a full
 * pipe while we wait for it. m_id is -1 whenever there is no child left to collect.
 */
#include "platform/base/child_process.h"

#include "platform/base/broken_pipe.h"

#include <array>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <spawn.h>
#include <sstream>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <thread>

namespace platform {

static bool isProgram(const std::string& path)
{
    std::error_code missing;
    // Folders can have the execute permission too, so access alone would accept them.
    return std::filesystem::is_regular_file(path, missing) && access(path.c_str(), X_OK) == 0;
}

std::string findProgram(const std::string& name)
{
    if (name.find('/') != std::string::npos)
        return isProgram(name) ? name : "";
    const char* path = std::getenv("PATH");
    std::istringstream folders(path ? path : "/usr/local/bin:/usr/bin:/bin");
    for (std::string folder; !name.empty() && std::getline(folders, folder, ':');) {
        // An empty entry would mean the current folder, where anybody's file may lie.
        if (const std::string file = folder + "/" + name; !folder.empty() && isProgram(file))
            return file;
    }
    return "";
}

Descriptor openExitDescriptor(int processId)
{
    return Descriptor(static_cast<int>(syscall(SYS_pidfd_open, processId, 0)));
}

static bool waitReadable(std::span<const int> descriptors)
{
    std::vector<pollfd> entries;
    for (int descriptor : descriptors)
        entries.push_back({descriptor, POLLIN, 0});
    // Waits without a time limit and starts again when a signal interrupts it. A closed other end
    // also wakes it, not just data.
    while (poll(entries.data(), entries.size(), -1) < 0) {
        if (errno != EINTR)
            return false;
    }
    return true;
}

static int collectExitStatus(int processId)
{
    int status = 0;
    while (waitpid(processId, &status, 0) < 0) {
        if (errno != EINTR)
            return -1;
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

ChildProcess::~ChildProcess()
{
    // An ended child stays in the process table until somebody collects it. A thread of its own
    // does that, so the destructor needn't wait.
    if (m_id >= 0)
        std::thread(collectExitStatus, m_id).detach();
}

bool ChildProcess::spawn(const Arguments& arguments, int input, int output, int errors)
{
    const std::string program = arguments.empty() ? "" : findProgram(arguments[0]);
    // One child at a time: a second start is refused until wait has collected the first.
    if (program.empty() || m_id >= 0)
        return false;

    // These point into arguments, without copies, and execve wants a null pointer at the end.
    std::vector<char*> texts;
    for (const std::string& argument : arguments)
        texts.push_back(const_cast<char*>(argument.c_str()));
    texts.push_back(nullptr);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, input, STDIN_FILENO);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&files, errors, STDERR_FILENO);
    // Must come after the three dup2, as the actions run in this order and the descriptors to be
    // copied may themselves lie above 2.
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t signals;
    // One set serves twice: empty, it is the child's signal mask; with SIGPIPE added, it names the
    // signal to reset. So the child inherits neither a SIGPIPE blocked by NoBrokenPipeSignal nor
    // an ignored one.
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&attributes, &signals);
    sigaddset(&signals, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &signals);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    const int error = posix_spawn(&m_id, program.c_str(), &files, &attributes, texts.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) {
        // After a failure the number can't be relied on, and the other methods take any number
        // from 0 up for a running child.
        m_id = -1;
        return false;
    }
    m_exit = openExitDescriptor(m_id);
    return true;
}

// A file in memory, so that no amount of input can block either side.
static Descriptor openInput(std::string_view input)
{
    if (input.empty())
        return Descriptor(open("/dev/null", O_RDONLY | O_CLOEXEC));
    Descriptor file(memfd_create("input", MFD_CLOEXEC));
    while (!input.empty()) {
        const ssize_t written = ::write(file.number(), input.data(), input.size());
        if (written <= 0)
            return {};
        input.remove_prefix(written);
    }
    // The child shares the file's position, which stands at the end after writing; without this it
    // would read nothing.
    lseek(file.number(), 0, SEEK_SET);
    return file;
}

struct Pipe {
    Descriptor readEnd;
    Descriptor writeEnd;
};

static Pipe openPipe()
{
    int ends[2] = {-1, -1};
    if (pipe2(ends, O_CLOEXEC) != 0)
        return {};
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

bool ChildProcess::start(const Arguments& arguments, std::string_view input, Output output)
{
    const Descriptor source = openInput(input);
    if (!source)
        return false;
    if (output == Output::inherit)
        return spawn(arguments, source.number(), STDOUT_FILENO, STDERR_FILENO);
    if (output == Output::discard) {
        const Descriptor nowhere(open("/dev/null", O_WRONLY | O_CLOEXEC));
        return nowhere && spawn(arguments, source.number(), nowhere.number(), nowhere.number());
    }
    // Our copy of the write end closes when this function returns. If it stayed open, the output
    // would never come to its end.
    Pipe from = openPipe();
    if (!from.writeEnd || !spawn(arguments, source.number(), from.writeEnd.number(), STDERR_FILENO))
        return false;
    fcntl(from.readEnd.number(), F_SETFL, O_NONBLOCK);
    m_output = std::move(from.readEnd);
    return true;
}

bool ChildProcess::startPiped(const Arguments& arguments)
{
    Pipe to = openPipe();
    Pipe from = openPipe();
    if (!to.readEnd || !from.writeEnd || !spawn(arguments, to.readEnd.number(), from.writeEnd.number(), STDERR_FILENO))
        return false;
    // Only our ends stop blocking; the child's ends are separate and still block as programs
    // expect.
    fcntl(to.writeEnd.number(), F_SETFL, O_NONBLOCK);
    fcntl(from.readEnd.number(), F_SETFL, O_NONBLOCK);
    m_input = std::move(to.writeEnd);
    m_output = std::move(from.readEnd);
    return true;
}

// Takes what has come; false when nothing is there yet. Closes the output at its end.
bool ChildProcess::receive()
{
    if (m_taken == m_received.size()) {
        m_received.clear();
        m_taken = 0;
    }
    std::array<char, 65536> buffer;
    const ssize_t count = ::read(m_output.number(), buffer.data(), buffer.size());
    if (count > 0) {
        m_received.append(buffer.data(), count);
        return true;
    }
    // True means try again here, though nothing was added.
    if (count < 0 && errno == EINTR)
        return true;
    if (count == 0 || errno != EAGAIN)
        m_output.reset();
    return false;
}

bool ChildProcess::write(std::span<const std::byte> data)
{
    const NoBrokenPipeSignal guard;
    while (!data.empty()) {
        const ssize_t written = ::write(m_input.number(), data.data(), data.size());
        if (written > 0) {
            data = data.subspan(written);
            continue;
        }
        if (written < 0 && errno != EAGAIN && errno != EINTR)
            return false;
        // A full input pipe may mean that the program is itself stuck writing. So this waits for
        // either side and takes output meanwhile; otherwise both could wait for each other
        // forever.
        pollfd entries[] = {{m_input.number(), POLLOUT, 0}, {m_output.number(), POLLIN, 0}};
        poll(entries, 2, -1);
        if (entries[1].revents != 0)
            receive();
    }
    return true;
}

size_t ChildProcess::bytesWaiting() const
{
    int in_pipe = 0;
    if (m_output)
        ioctl(m_output.number(), FIONREAD, &in_pipe);
    // With 100 bytes received, 30 of them taken and 50 still in the pipe, this gives 120.
    return m_received.size() - m_taken + in_pipe;
}

size_t ChildProcess::read(std::span<std::byte> buffer)
{
    // Ends with bytes to hand out or with the output closed. In the second case copy finds nothing
    // and returns 0.
    while (m_taken == m_received.size() && m_output) {
        if (!receive() && m_output)
            waitReadable(std::array{m_output.number()});
    }
    const size_t count = m_received.copy(reinterpret_cast<char*>(buffer.data()), buffer.size(), m_taken);
    m_taken += count;
    return count;
}

std::string ChildProcess::readWaiting()
{
    while (receive()) {
    }
    std::string all = std::exchange(m_received, {}).substr(m_taken);
    m_taken = 0;
    return all;
}

bool ChildProcess::wait(const WaitReadable& wait)
{
    // A program that reads to the end of its input would otherwise never finish.
    m_input.reset();
    while (m_id >= 0) {
        const std::array descriptors{m_exit.number(), m_output.number()};
        const std::span awaited = std::span(descriptors).first(m_output ? 2 : 1);
        if (!(wait ? wait(awaited) : waitReadable(awaited)))
            return false;
        // Asked before the output is drained: once the program has ended, all it wrote is already
        // in the pipe, so the loop below misses nothing. The other order could lose what was
        // written in between.
        pollfd exit{m_exit.number(), POLLIN, 0};
        const bool ended = poll(&exit, 1, 0) > 0;
        while (receive()) {
        }
        // Sets m_id to -1 before collecting, since the system may give the number to another
        // process afterwards, and kill must not hit that one.
        if (ended)
            m_exit_status = collectExitStatus(std::exchange(m_id, -1));
    }
    return true;
}

bool ChildProcess::kill()
{
    return m_id >= 0 && ::kill(m_id, SIGKILL) == 0;
}

Ended run(const Arguments& arguments, std::string_view input, Output output, const WaitReadable& wait)
{
    ChildProcess child;
    if (!child.start(arguments, input, output))
        return {};
    if (!child.wait(wait)) {
        // The second wait has no callback, so it can't be given up, and collects the killed child.
        if (child.kill())
            child.wait();
        return {Ended::cancelled, -1, {}};
    }
    return {Ended::ran, child.exitStatus(), child.readWaiting()};
}

} // namespace platform
