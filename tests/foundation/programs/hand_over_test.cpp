#include "foundation/programs/argument_record.h"
#include "foundation/programs/pipe_listener.h"

#include "support/command.h"
#include "support/other_user.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>

using platform::Descriptor;
using testing::ElementsAre;

namespace {

constexpr uint32_t kLong = 20'000;

struct Inbox {
    void Add(std::vector<std::string> arguments)
    {
        const std::lock_guard guard(m_lock);
        m_arguments.push_back(std::move(arguments));
        m_arrived.Set();
    }

    std::vector<std::string> Take()
    {
        m_arrived.Wait(kLong);
        const std::lock_guard guard(m_lock);
        if (m_arguments.empty())
            return {"nothing arrived"};
        std::vector<std::string> first = std::move(m_arguments.front());
        m_arguments.erase(m_arguments.begin());
        if (m_arguments.empty())
            m_arrived.Reset();
        return first;
    }

    bool StaysEmpty(uint32_t milliseconds) const { return !m_arrived.Wait(milliseconds); }

private:
    std::mutex m_lock;
    std::vector<std::vector<std::string>> m_arguments;
    LSignalObject m_arrived;
} inbox;

class Receiver : public LThread {
public:
    explicit Receiver(Descriptor connection) : m_connection(std::move(connection)) {}
    ~Receiver() override { StopAndWait(); }

private:
    void Run() override
    {
        for (LArgumentRecord record; LReceiveArgumentRecord(*this, m_connection, record) == LTaskResult::Done;)
            inbox.Add(LGetRecordArguments(record));
    }

    LSocket m_connection;
};

using Listener = LPipeListenerWithThreads<Receiver>;

void Listen(Listener& listener, std::string_view name)
{
    Descriptor other;
    ASSERT_TRUE(listener.Open(name, other));
    ASSERT_TRUE(listener.Start());
}

LTaskResult Send(Descriptor connection, const std::vector<std::string>& arguments)
{
    LNullTaskProgress progress;
    LSocket socket(std::move(connection));
    return LSendArgumentRecord(progress, socket, LMakeArgumentRecord(arguments).value());
}

// What a client sees that has sent nothing: 0 when the other side closes.
ssize_t ReadFrom(const Descriptor& connection)
{
    LPollSet answer;
    answer.Add(connection.number(), POLLIN);
    char byte;
    return answer.Wait(kLong) ? read(connection.number(), &byte, 1) : -2;
}

} // namespace

TEST(HandOverThreads, AForeignClientReachesTheRunningInstance)
{
    Listener listener;
    Listen(listener, "Foreign");
    OutputOf("python3 -c '\n"
             "import socket, struct, sys\n"
             "s = socket.socket(socket.AF_UNIX)\n"
             "s.connect(sys.argv[1])\n"
             "slots = [b\"/opt/program\", b\"-show\", b\"x\" * 300]\n"
             "record = struct.pack(\"=i\", 3) + b\"\".join(struct.pack(\"260s\", slot) for slot in slots)\n"
             "s.sendall(record.ljust(33284, b\"?\"))\n"
             "' '" +
             LGetPipePath("Foreign") + "'");
    EXPECT_THAT(inbox.Take(), ElementsAre("/opt/program", "-show", std::string(260, 'x')));
}

TEST(HandOverThreads, HalfARecordIsDropped)
{
    Listener listener;
    Listen(listener, "Half");
    const std::string half(1000, '\1');
    {
        const Descriptor connection = LConnectPipe("Half");
        ASSERT_EQ(write(connection.number(), half.data(), half.size()), 1000);
    }
    EXPECT_EQ(Send(LConnectPipe("Half"), {"whole"}), LTaskResult::Done);
    EXPECT_THAT(inbox.Take(), ElementsAre("whole"));
    listener.Close();
    EXPECT_TRUE(inbox.StaysEmpty(0));
}

TEST(HandOverThreads, OfManyStartsAtOnceOneListensAndTheOthersReachIt)
{
    constexpr int kStarts = 8;
    std::vector<Listener> listeners(kStarts);
    std::atomic<int> listening = 0;
    std::atomic<int> sent = 0;
    std::vector<std::thread> starts;
    for (Listener& listener : listeners) {
        starts.emplace_back([&] {
            Descriptor other;
            if (listener.Open("Many", other)) {
                listening++;
                listener.Start();
            } else if (Send(std::move(other), {"second"}) == LTaskResult::Done) {
                sent++;
            }
        });
    }
    for (std::thread& start : starts)
        start.join();
    EXPECT_EQ(listening, 1);
    EXPECT_EQ(sent, kStarts - 1);
    for (int i = 0; i < kStarts - 1; ++i)
        EXPECT_THAT(inbox.Take(), ElementsAre("second"));
}

TEST(HandOverThreads, TheNextStartTakesOverWhatACrashHasLeft)
{
    std::ofstream(LGetPipePath("Crashed")) << "in the way";
    EXPECT_FALSE(LConnectPipe("Crashed"));
    {
        Listener listener;
        Listen(listener, "Crashed");
        EXPECT_EQ(std::filesystem::status(LGetPipePath("Crashed")).permissions(), std::filesystem::perms(0600));
        EXPECT_TRUE(LConnectPipe("Crashed"));
    }
    EXPECT_FALSE(std::filesystem::exists(LGetPipePath("Crashed")));
    Listener next;
    Listen(next, "Crashed");
}

TEST(HandOverThreads, AnotherUserIsNotHeard)
{
    Listener listener;
    Listen(listener, "Private");
    Descriptor stranger;
    if (!RunAsOtherUser([&] { stranger = LConnectPipe("Private"); }))
        GTEST_SKIP() << "only root can become another user";
    EXPECT_FALSE(stranger);

    // Even where a careless hand has opened the way.
    chmod(LGetPipePath("Private").c_str(), 0666);
    const size_t home_length = std::string(std::getenv("ORVELLE_HOME")).size();
    for (std::string folder = LGetPipePath("Private"); folder.size() > home_length;) {
        folder.resize(folder.rfind('/'));
        chmod(folder.c_str(), 0755);
    }
    RunAsOtherUser([&] { stranger = LConnectPipe("Private"); });
    ASSERT_TRUE(stranger);
    Send(std::move(stranger), {"from a stranger"});
    EXPECT_TRUE(inbox.StaysEmpty(500));
}

TEST(HandOverThreads, ListeningGoesOnAfterDescriptorsHaveRunOut)
{
    // A sanitizer needs descriptors itself for its first look at a thread.
    Listener earlier;
    Listen(earlier, "Earlier");
    earlier.Close();

    Listener listener;
    Descriptor other;
    ASSERT_TRUE(listener.Open("Exhausted", other));
    ASSERT_EQ(Send(LConnectPipe("Exhausted"), {"patient"}), LTaskResult::Done);

    rlimit before;
    getrlimit(RLIMIT_NOFILE, &before);
    const rlimit none_left{3, before.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none_left);
    listener.Start();
    const bool nothing_came = inbox.StaysEmpty(50);
    setrlimit(RLIMIT_NOFILE, &before);
    EXPECT_TRUE(nothing_came);
    EXPECT_THAT(inbox.Take(), ElementsAre("patient"));
}

TEST(HandOverThreads, ClosingEndsAConnectionThatIsStillOpen)
{
    Listener listener;
    Listen(listener, "Open");
    const Descriptor connection = LConnectPipe("Open");
    ASSERT_TRUE(connection);
    listener.Close();
    EXPECT_LE(ReadFrom(connection), 0);
}

TEST(HandOver, ATooLongSocketPathIsRefused)
{
    const std::string name(100, 'n');
    Listener listener;
    Descriptor other;
    EXPECT_FALSE(listener.Open(name, other));
    EXPECT_FALSE(other);
    EXPECT_FALSE(LConnectPipe(name));
}
