#include "foundation/network/host_names.h"
#include "foundation/network/http.h"
#include "foundation/network/servers.h"
#include "support/command.h"
#include "support/recording_progress.h"

#include <arpa/inet.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>

namespace {

constexpr char kSlowName[] = "slow.test";
LSignalObject look_up_began;
LSignalObject look_up_may_end;

uint32_t Address(const char* text)
{
    return inet_addr(text);
}

} // namespace

// Stands before the system's, for a name server that doesn't answer.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** result)
{
    if (name && std::string_view(name) == kSlowName) {
        look_up_began.Set();
        look_up_may_end.Wait(kNoTimeLimit);
        return EAI_AGAIN;
    }
    static const auto system_function = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    return system_function(name, service, hints, result);
}

namespace {

// Takes no connection, and has no more room for those that wait.
class FullServer {
public:
    FullServer()
    {
        EXPECT_EQ(bind(m_socket.number(), reinterpret_cast<sockaddr*>(&m_address), sizeof m_address), 0);
        EXPECT_EQ(listen(m_socket.number(), 0), 0);
        socklen_t size = sizeof m_address;
        getsockname(m_socket.number(), reinterpret_cast<sockaddr*>(&m_address), &size);
        for (Descriptor& waiting : m_waiting) {
            waiting.reset(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0));
            connect(waiting.number(), reinterpret_cast<sockaddr*>(&m_address), size);
        }
    }
    std::string Address() const { return "127.0.0.1:" + std::to_string(ntohs(m_address.sin_port)); }

private:
    using Descriptor = platform::Descriptor;

    Descriptor m_socket{socket(AF_INET, SOCK_STREAM, 0)};
    sockaddr_in m_address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    Descriptor m_waiting[4];
};

} // namespace

TEST(SocketThreads, ACancelledTransferEndsAtOnce)
{
    const FullServer full;
    const CannedServer silent("HTTP/1.0 200 OK\r\n\r\n", CannedServer::End::Hold);
    const LSignalObject never;
    struct Case {
        const char* moment;
        std::string address;
        const LSignalObject& reached;
        uint32_t time_to_reach;
    };
    for (const Case& c : {
             Case{"during the name look-up", kSlowName, look_up_began, 10'000},
             {"while connecting", full.Address(), never, 50},
             {"during the answer", silent.Address(), silent.Answered(), 10'000},
         }) {
        SCOPED_TRACE(c.moment);
        CancellableTask task([&](LTaskProgress& progress) {
            std::string response;
            return LHttpGet(progress, c.address, response, 4096, 60'000);
        });
        EXPECT_EQ(c.reached.Wait(c.time_to_reach), &c.reached != &never);
        EXPECT_TRUE(task.EndsWithin(10'000));
        EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    }
    look_up_may_end.Set();
}

TEST(Socket, TriesEveryAddressWithinItsTime)
{
    const FullServer full;
    LNullTaskProgress progress;
    std::string response;
    EXPECT_EQ(LHttpGet(progress, full.Address(), response, 4096, 50), LTaskResult::Failed);
    for (const char* address : {"", ":80", "127.0.0.1:0", "127.0.0.1:65536", "127.0.0.1:1", "no such host"})
        EXPECT_EQ(LHttpGet(progress, address, response, 4096, 10'000), LTaskResult::Failed) << address;
}

TEST(Socket, ReadsHostAndPort)
{
    std::string host;
    EXPECT_EQ(LParseHostPort("host:8080", host, 80), 8080);
    EXPECT_EQ(host, "host");
    EXPECT_EQ(LParseHostPort("host", host, 80), 80);
    EXPECT_EQ(LParseHostPort("host:x", host, 80), 0);
}

TEST(Socket, KnowsKindsOfAddresses)
{
    struct Case {
        const char* address;
        bool is_private;
        const char* address_class;
    };
    for (const Case& c : {
             Case{"10.1.2.3", true, "A"},
             {"127.0.0.1", true, ""},
             {"127.1.0.1", false, ""},
             {"169.254.0.1", true, "B"},
             {"172.15.0.1", false, "B"},
             {"172.16.0.1", true, "B"},
             {"172.31.255.255", true, "B"},
             {"172.32.0.1", false, "B"},
             {"192.168.0.1", true, "C"},
             {"230.0.0.1", false, ""},
             {"0.0.0.0", false, ""},
         }) {
        EXPECT_EQ(LIsPrivateIPv4Address(Address(c.address)), c.is_private) << c.address;
        EXPECT_EQ(LGetIPv4AddressClass(Address(c.address)), c.address_class) << c.address;
    }
}

TEST(Socket, FindsThisMachineInItsNetwork)
{
    in_addr address;
    if (LGetFirstPrivateIPv4Address(address.s_addr))
        EXPECT_NE(OutputOf("hostname -I").find(inet_ntoa(address)), std::string::npos);
    else
        EXPECT_EQ(address.s_addr, 0u);
}
