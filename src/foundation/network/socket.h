#pragma once

#include "foundation/threads/task_progress.h"
#include "foundation/threads/time_limit.h"
#include "platform/base/descriptor.h"
#include "platform/base/tls.h"

#include <optional>
#include <span>
#include <string>
#include <string_view>

// A connection to another program. Whatever waits can be cancelled; a time limit that passes is a failure.
class LSocket {
public:
    LSocket() = default;
    explicit LSocket(platform::Descriptor connected); // non-blocking
    virtual ~LSocket() = default;
    LSocket(const LSocket&) = delete;
    LSocket& operator=(const LSocket&) = delete;

    // host_text is a name or an IPv4 address, with a port if it is not the default one.
    virtual LTaskResult Connect(
        LTaskProgress& progress, std::string_view host_text, uint16_t default_port, uint32_t milliseconds);
    virtual void Close();
    bool IsOpen() const { return bool(m_socket); }
    bool IsOtherSideOpen() const; // what it has sent may still wait to be read

    LTaskResult Write(LTaskProgress& progress, std::string_view data, uint32_t milliseconds);

    // Waits for the first bytes. Done without any bytes is the end: the other side has closed in good order.
    LTaskResult Read(LTaskProgress& progress, std::span<char> buffer, size_t& got, uint32_t milliseconds);
    LTaskResult ReadExactly(LTaskProgress& progress, std::span<char> buffer, uint32_t milliseconds);

    // Without the line's end, which is a line feed or both. Fails for a line longer than kLongestLine.
    static constexpr size_t kLongestLine = 65536;
    LTaskResult ReadLine(LTaskProgress& progress, std::string& line, uint32_t milliseconds);

protected:
    using Step = platform::TlsClient::Step;

    virtual Step Send(std::string_view data, size_t& count);
    virtual Step Receive(std::span<char> buffer, size_t& count);

    // After a step that was not done: waits until it can be tried again.
    LTaskResult WaitAfter(Step step, LTaskProgress& progress, const LTimeLimit& limit);

    platform::Descriptor m_socket;

private:
    LTaskResult ConnectTo(LTaskProgress& progress, uint32_t address, uint16_t port, const LTimeLimit& limit);

    std::string m_received; // read ahead by ReadLine
};

// The same with TLS 1.2 or newer. A server is refused whose certificate is not valid for the host's name.
class LTlsSocket : public LSocket {
public:
    ~LTlsSocket() override { Close(); }

    LTaskResult Connect(
        LTaskProgress& progress, std::string_view host_text, uint16_t default_port, uint32_t milliseconds) override;
    void Close() override;

protected:
    Step Send(std::string_view data, size_t& count) override;
    Step Receive(std::span<char> buffer, size_t& count) override;

private:
    LTaskResult Handshake(LTaskProgress& progress, const LTimeLimit& limit);

    std::optional<platform::TlsClient> m_tls;
};
