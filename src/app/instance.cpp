#include "app/instance.h"

#include "app/command_line_options.h"
#include "compilation/file_to_add.h"
#include "discrec/drives/drive_list.h"
#include "foundation/files/file.h"
#include "foundation/programs/argument_record.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/time_limit.h"
#include "platform/base/files.h"
#include "platform/base/loop.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <unistd.h>

static constexpr const char* kSocketName = "Orvelle";
static constexpr uint32_t kPatience = 10'000; // of a further start, until the running instance has its command line
static constexpr uint32_t kTimeToEnd = 500;   // of an instance that has closed its connections

namespace {

bool NamesFile(const std::string& option, const std::string& argument)
{
    const auto follows = [&option](const char* name) { return LCompareNoCase(option, name) == 0; };
    if (follows("-file"))
        return !argument.empty();
    if (argument.empty() || argument.starts_with('-') || follows("-type") || follows("-label") || follows("-copies") ||
        follows("-normalize"))
        return false;
    // Some drives are called "DVD+/-RW". The path isn't looked at: it may lead to a share that doesn't answer.
    if (follows("-drive") || follows("-copy"))
        return argument.find_first_of("./") != std::string::npos &&
               std::ranges::none_of(ScanDrives(), [&](const LDriveInfo& drive) { return drive.Name() == argument; });
    return true;
}

// So that the paths in lists become absolute, too. Their list is still named: its disc must not be erased.
std::vector<std::string> WithoutLists(const std::vector<std::string>& arguments)
{
    std::vector<std::string> without;
    const std::vector<size_t> options = FindOptions(arguments);
    for (size_t i = 0; i < arguments.size(); i++) {
        const bool is_list = i + 1 < arguments.size() && LCompareNoCase(arguments[i], "-list") == 0 &&
                             std::ranges::binary_search(options, i);
        const auto paths = is_list ? ReadPathList(arguments[i + 1]) : std::nullopt;
        if (!paths) {
            without.push_back(arguments[i]);
            continue;
        }
        for (const std::string& path : *paths)
            without.insert(without.end(), {"-file", path});
        without.insert(without.end(), {"-listed", arguments[i + 1]});
        i++;
    }
    return without;
}

// What is too long for a record goes into a text file beside the socket, and the record names that.
constexpr const char* kInFile = "-arguments";

std::string GetFilePrefix()
{
    return LGetPipePath(kSocketName) + ".arguments";
}

std::optional<LArgumentRecord> PackArguments(const std::vector<std::string>& arguments)
{
    if (const std::optional<LArgumentRecord> record = LMakeArgumentRecord(arguments))
        return record;
    std::string text;
    for (const std::string& argument : arguments)
        text += argument + '\0';
    const std::string path = LFormat("%s.%d", GetFilePrefix(), getpid());
    if (!platform::replaceAtomically(path, text, 0600))
        return std::nullopt;
    return LMakeArgumentRecord({kSocketName, kInFile, path});
}

std::vector<std::string> UnpackArguments(const LArgumentRecord& record)
{
    std::vector<std::string> arguments = LGetRecordArguments(record);
    if (arguments.size() != 3 || arguments[1] != kInFile || !arguments[2].starts_with(GetFilePrefix()))
        return arguments;
    const std::string path = arguments[2];
    std::string text;
    LReadFileBytes(path, text);
    unlink(path.c_str());
    arguments.clear();
    for (size_t start = 0, end; (end = text.find('\0', start)) != std::string::npos; start = end + 1)
        arguments.push_back(text.substr(start, end - start));
    return arguments;
}

// Comes from the main thread: a program that hangs, or is about to end after a crash, still has its socket.
constexpr char kTaken = '\x06';

bool ConfirmTaking(LSocket& connection)
{
    LNullTaskProgress progress;
    return connection.Write(progress, {&kTaken, 1}, 1000) == LTaskResult::Done;
}

bool IsTaken(LSocket& connection, uint32_t milliseconds)
{
    LNullTaskProgress progress;
    char answer = 0;
    return connection.ReadExactly(progress, {&answer, 1}, milliseconds) == LTaskResult::Done && answer == kTaken;
}

// An answer is a text and the zero behind it.
void SendAnswer(LSocket& connection, const std::string& failure)
{
    LNullTaskProgress progress;
    connection.Write(progress, {failure.c_str(), failure.size() + 1}, 1000);
}

std::string ReceiveAnswer(LSocket& connection)
{
    LNullTaskProgress progress;
    std::string answer;
    char block[4096];
    size_t got = 0;
    while (!answer.ends_with('\0')) {
        if (connection.Read(progress, block, got, kNoTimeLimit) != LTaskResult::Done || got == 0)
            return "Orvelle was closed before all was done.";
        answer.append(block, got);
    }
    answer.pop_back();
    return answer;
}

// Takes the records of one connection. They reach the main thread through a pointer that ends with the listener.
class ConnectionThread : public LThread {
public:
    ConnectionThread(platform::Descriptor connection, std::weak_ptr<LInstance::OnCommandLine> receiver)
        : m_socket(std::make_shared<LSocket>(std::move(connection))), m_receiver(std::move(receiver))
    {
    }
    ~ConnectionThread() override { StopAndWait(); }

private:
    void Run() override
    {
        LArgumentRecord record;
        while (LReceiveArgumentRecord(*this, *m_socket, record) == LTaskResult::Done)
            platform::post([receiver = m_receiver, socket = m_socket, arguments = UnpackArguments(record),
                               limit = LTimeLimit(kPatience / 2)] {
                const auto alive = receiver.lock();
                // Other programs don't wait for that. A start that no longer does has told that nobody answers.
                if (alive && (ConfirmTaking(*socket) || limit.Remaining() > 0))
                    (*alive)(arguments, {.tell = [socket](const std::string& text) { SendAnswer(*socket, text); },
                                            .is_there = [socket] { return socket->IsOtherSideOpen(); }});
            });
    }

    const std::shared_ptr<LSocket> m_socket; // stays until the answer is sent
    std::weak_ptr<LInstance::OnCommandLine> m_receiver;
};

} // namespace

bool IsScript(const std::vector<std::string>& arguments)
{
    return HasOption(arguments, "-hide");
}

std::vector<std::string> WithAbsolutePaths(const std::vector<std::string>& given)
{
    std::vector<std::string> arguments = WithoutLists(given);
    for (size_t i = 1; i < arguments.size(); i++) {
        std::error_code no_folder;
        if (!NamesFile(arguments[i - 1], arguments[i]))
            continue;
        if (const std::string path = std::filesystem::absolute(arguments[i], no_folder); !no_folder)
            arguments[i] = path;
    }
    return arguments;
}

class LInstance::Listener : public LPipeListener {
public:
    explicit Listener(OnCommandLine on_command_line)
        : m_receiver(std::make_shared<OnCommandLine>(std::move(on_command_line)))
    {
    }
    ~Listener() override { Close(); }

    void Close() override
    {
        LPipeListener::Close();
        m_connections.StopAndDeleteAll();
    }

private:
    void OnConnection(platform::Descriptor connection) override
    {
        m_connections.Start(std::make_unique<ConnectionThread>(std::move(connection), m_receiver));
    }

    std::shared_ptr<OnCommandLine> m_receiver;
    LDetachedThreadList m_connections;
};

LInstance::Start LInstance::Open(
    const std::vector<std::string>& arguments, OnCommandLine on_command_line, std::string& refusal)
{
    auto listener = std::make_shared<Listener>(std::move(on_command_line));
    const Start refused = IsScript(arguments) ? Start::Failed : Start::Refused;
    LNullTaskProgress progress;
    std::optional<pid_t> silent; // has the command line, and closed the connection without a word
    for (const LTimeLimit limit(kPatience);;) {
        platform::Descriptor other;
        if (listener->Open(kSocketName, other)) {
            listener->LPipeListener::Start();
            m_listener = std::move(listener);
            return Start::First;
        }
        if (!other)
            return Start::First; // nobody can listen here, so nobody can be asked either

        const std::optional<pid_t> running = LFindOwnProcess(other);
        if (running && running == silent) { // an older version: given the same once more, it would do all again
            if (!IsScript(arguments))
                return Start::HandedOver;
            refusal = "Orvelle is running already, in a version that does not tell how it went.";
            return Start::Failed;
        }

        const std::optional<LArgumentRecord> record = PackArguments(WithAbsolutePaths(arguments));
        if (!record) {
            refusal = LFormat("Orvelle is running already, and the files cannot be handed to it: %s", strerror(errno));
            return refused;
        }
        LSocket connection(std::move(other));
        const bool is_sent = LSendArgumentRecord(progress, connection, *record) == LTaskResult::Done;
        if (is_sent && IsTaken(connection, limit.Remaining())) {
            if (IsScript(arguments))
                refusal = ReceiveAnswer(connection);
            return refusal.empty() ? Start::HandedOver : Start::Failed;
        }
        if (limit.Remaining() == 0) {
            refusal = "Orvelle is running already but does not answer.";
            return refused;
        }
        silent = is_sent ? running : std::nullopt;
        progress.Wait(is_sent ? kTimeToEnd : 50); // it ends, and this may be the first instance then
    }
}

void LInstance::Close()
{
    if (m_listener)
        m_listener->Close();
    m_listener.reset();
}
