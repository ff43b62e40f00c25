#include "platform/base/crash_reports.h"

#include <algorithm>
#include <array>
#include <csignal>
#include <cstring>
#include <ctime>
#include <execinfo.h>
#include <fcntl.h>
#include <filesystem>
#include <string_view>
#include <sys/prctl.h>
#include <unistd.h>

namespace platform {

namespace {

constexpr int kSignals[] = {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT}; // the last one: glibc found a damaged heap
constexpr size_t kStackSize = 64 * 1024;

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool kHasSanitizer = true;
#else
constexpr bool kHasSanitizer = false;
#endif

// All that the handler needs. It may not allocate, nor call anything that could wait for the thread that has failed.
struct {
    std::string path;
    std::string header;
    std::vector<std::string> afterwards;
    std::vector<char*> arguments; // the same for execve
    pid_t writer = 0;             // the thread that failed first
} s_report;

// Writes numbers and texts with nothing but write.
class Report {
public:
    explicit Report(int file) : m_file(file) {}

    Report& operator<<(std::string_view text)
    {
        while (!text.empty()) {
            const ssize_t written = write(m_file, text.data(), text.size());
            if (written <= 0)
                break;
            text.remove_prefix(size_t(written));
        }
        return *this;
    }

    Report& operator<<(int number) { return Number(uint64_t(std::max(number, 0)), 10, 1); }

    Report& TwoDigits(int number) { return Number(uint64_t(number), 10, 2); }
    Report& Address(const void* address)
    {
        *this << "0x";
        return Number(uint64_t(address), 16, 12);
    }

private:
    Report& Number(uint64_t number, unsigned base, int least_digits)
    {
        std::array<char, 24> digits;
        size_t first = digits.size();
        for (; number > 0 || least_digits > 0; number /= base, least_digits--)
            digits[--first] = "0123456789abcdef"[number % base];
        return *this << std::string_view(&digits[first], digits.size() - first);
    }

    const int m_file;
};

// localtime reads files and takes locks, so the time is that of Greenwich.
void WriteTime(Report& report)
{
    constexpr int64_t kDay = 24 * 60 * 60;
    const int64_t now = time(nullptr);
    const auto seconds = int(now % kDay);
    int days = int(now / kDay);
    const auto days_of_year = [](int year) {
        return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0 ? 366 : 365;
    };
    int year = 1970;
    for (; days >= days_of_year(year); year++)
        days -= days_of_year(year);
    int month = 0;
    const int months[] = {31, days_of_year(year) - 337, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    for (; days >= months[month]; month++)
        days -= months[month];
    report << "Date/Time: " << year << "-";
    report.TwoDigits(month + 1) << "-";
    report.TwoDigits(days + 1) << " ";
    report.TwoDigits(seconds / 3600) << ":";
    report.TwoDigits(seconds / 60 % 60) << ":";
    report.TwoDigits(seconds % 60) << " UTC\n";
}

void WriteReport(int signal, const siginfo_t& details)
{
    const int file = open(s_report.path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0)
        return;
    Report report(file);
    report << s_report.header;
    WriteTime(report);
    char thread[16] = {};
    prctl(PR_GET_NAME, thread);
    report << "Signal: " << signal << " (" << sigabbrev_np(signal) << ") at ";
    report.Address(details.si_addr) << "\nThread: " << thread << "\n\n";

    void* addresses[64];
    const int count = backtrace(addresses, int(std::size(addresses)));
    backtrace_symbols_fd(addresses, count, file);

    report << "\n";
    char block[4096];
    const int maps = open("/proc/self/maps", O_RDONLY | O_CLOEXEC);
    for (ssize_t size; maps >= 0 && (size = read(maps, block, sizeof block)) > 0;)
        report << std::string_view(block, size_t(size));
    close(maps);
    close(file);
}

void StartNextProgram()
{
    if (s_report.afterwards.empty() || _Fork() != 0)
        return;
    close_range(3, ~0U, 0); // whatever the failed program had open, a burner among it
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    execve(s_report.arguments[0], s_report.arguments.data(), environ);
    _exit(1);
}

void OnFailure(int signal, siginfo_t* details, void*)
{
    // Several threads may fail at once. The others wait for the end, which would cut the report off if they brought it.
    pid_t writer = 0;
    if (__atomic_compare_exchange_n(&s_report.writer, &writer, gettid(), false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST)) {
        WriteReport(signal, *details);
        StartNextProgram();
    } else if (writer != gettid()) {
        sleep(10); // unless the report hangs
    }
    ::signal(signal, SIG_DFL);
    if (details->si_code <= 0)
        raise(signal); // it was sent, and wouldn't come again by itself
}

void RemoveOldReports(const std::string& folder)
{
    constexpr size_t kKept = 4; // and the next one
    std::vector<std::filesystem::path> reports;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(folder, error))
        if (entry.path().extension() == ".crash")
            reports.push_back(entry.path());
    std::ranges::sort(reports, std::greater()); // by time, as they are named
    for (size_t i = kKept; i < reports.size(); i++)
        std::filesystem::remove(reports[i], error);
}

std::string ReportName()
{
    const time_t now = time(nullptr);
    tm local;
    char name[40];
    strftime(name, sizeof name, "/%Y-%m-%d_%H-%M-%S_", localtime_r(&now, &local));
    return name + std::to_string(getpid()) + ".crash";
}

} // namespace

void startCrashReporting(const CrashReporting& reporting)
{
    if (kHasSanitizer)
        return;
    RemoveOldReports(reporting.folder);
    s_report.path = reporting.folder + ReportName();
    s_report.header = reporting.header;
    s_report.afterwards = reporting.afterwards;
    if (!s_report.afterwards.empty())
        s_report.afterwards.push_back(s_report.path);
    for (std::string& argument : s_report.afterwards)
        s_report.arguments.push_back(argument.data());
    s_report.arguments.push_back(nullptr);

    void* unused;
    backtrace(&unused, 1); // loads a library the first time
    static const SignalStack stack;
    struct sigaction action = {};
    action.sa_sigaction = OnFailure;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (const int signal : kSignals)
        sigaction(signal, &action, nullptr);
}

SignalStack::SignalStack() : m_memory(new char[kStackSize])
{
    const stack_t stack = {.ss_sp = m_memory.get(), .ss_flags = 0, .ss_size = kStackSize};
    sigaltstack(&stack, nullptr);
}

SignalStack::~SignalStack()
{
    const stack_t none = {.ss_sp = nullptr, .ss_flags = SS_DISABLE, .ss_size = 0};
    sigaltstack(&none, nullptr);
}

} // namespace platform
