/*
 * Lets callers use non-blocking TCP sockets, plain or with TLS, as if they blocked, while a
 * cancellation or time limit can end the wait. Send and Receive try once and answer with a Step;
 * the loops in Write and Read pass an unfinished one to WaitAfter, which polls for what it wants.
 * LTlsSocket has its own forms of these two steps and adds a handshake to connecting. m_received
 * holds what ReadLine has read beyond its line, and Read hands that out before it asks the
 * network.
 */
#include "foundation/network/socket.h"

#include "foundation/network/host_names.h"

#include <arpa/inet.h>
#include <cerrno>
#include <sys/socket.h>

LSocket::LSocket(platform::Descriptor connected) : m_socket(std::move(connected)) {}

void LSocket::Close()
{
    m_socket.reset();
    m_received.clear();
}

bool LSocket::IsOtherSideOpen() const
{
    char next;
    // Peeking leaves the byte for the next Read. 0 means that the other side has closed; EAGAIN
    // only that it is silent at the moment.
    const ssize_t received = recv(m_socket.number(), &next, 1, MSG_PEEK | MSG_DONTWAIT);
    return received > 0 || (received < 0 && (errno == EAGAIN || errno == EINTR));
}

LTaskResult LSocket::WaitAfter(Step step, LTaskProgress& progress, const LTimeLimit& limit)
{
    // After closed or failed there is nothing to wait for, so the loops may pass on any step that
    // isn't done.
    if (step != Step::wantsRead && step != Step::wantsWrite)
        return LTaskResult::Failed;
    LPollSet set;
    set.Add(m_socket.number(), step == Step::wantsRead ? POLLIN : POLLOUT);
    return LResultOfWait(progress.WaitForPollSet(set, limit.Remaining()));
}

LTaskResult LSocket::ConnectTo(LTaskProgress& progress, uint32_t address, uint16_t port, const LTimeLimit& limit)
{
    m_socket.reset(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    sockaddr_in target{};
    target.sin_family = AF_INET;
    target.sin_port = htons(port);
    target.sin_addr.s_addr = address;
    if (connect(m_socket.number(), reinterpret_cast<const sockaddr*>(&target), sizeof target) == 0)
        return LTaskResult::Done;
    if (errno != EINPROGRESS)
        return LTaskResult::Failed;

    const LTaskResult waited = WaitAfter(Step::wantsWrite, progress, limit);
    int error = 0;
    socklen_t size = sizeof error;
    // A refused connection makes the socket writable as well: poll only tells that the attempt is
    // over, SO_ERROR how it ended.
    getsockopt(m_socket.number(), SOL_SOCKET, SO_ERROR, &error, &size);
    return waited == LTaskResult::Done && error != 0 ? LTaskResult::Failed : waited;
}

LTaskResult LSocket::Connect(
    LTaskProgress& progress, std::string_view host_text, uint16_t default_port, uint32_t milliseconds)
{
    Close();
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;
    // Begins before the look-up, and all addresses share it: if 4 of 10 seconds go into the
    // look-up, 6 are left for all attempts together.
    const LTimeLimit limit(milliseconds);
    LHostAddressList host;
    LTaskResult result = LResolveHostAndPort(progress, host, host_text, default_port, milliseconds);
    if (result != LTaskResult::Done)
        return result;
    for (uint32_t address : host.addresses) {
        result = ConnectTo(progress, address, host.port, limit);
        // Only a failure leads to the next address; a cancellation must not begin another attempt.
        if (result != LTaskResult::Failed)
            break;
    }
    if (result != LTaskResult::Done)
        Close();
    return result;
}

LSocket::Step LSocket::Send(std::string_view data, size_t& count)
{
    // MSG_NOSIGNAL turns writing to a closed connection into an error; otherwise SIGPIPE could end
    // the program.
    const ssize_t sent = send(m_socket.number(), data.data(), data.size(), MSG_NOSIGNAL);
    count = std::max<ssize_t>(sent, 0);
    if (sent >= 0)
        return Step::done;
    return errno == EAGAIN || errno == EINTR ? Step::wantsWrite : Step::failed;
}

LSocket::Step LSocket::Receive(std::span<char> buffer, size_t& count)
{
    const ssize_t received = recv(m_socket.number(), buffer.data(), buffer.size(), 0);
    count = std::max<ssize_t>(received, 0);
    if (received >= 0)
        return received > 0 ? Step::done : Step::closed;
    return errno == EAGAIN || errno == EINTR ? Step::wantsRead : Step::failed;
}

LTaskResult LSocket::Write(LTaskProgress& progress, std::string_view data, uint32_t milliseconds)
{
    const LTimeLimit limit(milliseconds);
    while (!data.empty()) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        size_t count = 0;
        const Step step = Send(data, count);
        // Part of the data may go out: if 4,000 of 10,000 bytes are taken, the loop tries the
        // other 6,000 at once and waits only when the system takes no more. On an error count is
        // 0, and nothing is lost.
        data.remove_prefix(count);
        if (step == Step::done)
            continue;
        if (const LTaskResult waited = WaitAfter(step, progress, limit); waited != LTaskResult::Done)
            return waited;
    }
    return LTaskResult::Done;
}

LTaskResult LSocket::Read(LTaskProgress& progress, std::span<char> buffer, size_t& got, uint32_t milliseconds)
{
    // Any bytes kept from ReadLine are enough for an answer; the loop is then skipped, without
    // waiting for more.
    got = m_received.copy(buffer.data(), buffer.size());
    m_received.erase(0, got);
    const LTimeLimit limit(milliseconds);
    while (got == 0 && !buffer.empty()) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        const Step step = Receive(buffer, got);
        // The end of the connection is Done with got at 0, which callers must tell from an error
        // themselves.
        if (step == Step::closed)
            break;
        if (step == Step::done)
            continue;
        if (const LTaskResult waited = WaitAfter(step, progress, limit); waited != LTaskResult::Done)
            return waited;
    }
    return LTaskResult::Done;
}

LTaskResult LSocket::ReadExactly(LTaskProgress& progress, std::span<char> buffer, uint32_t milliseconds)
{
    while (!buffer.empty()) {
        size_t got = 0;
        // Each part has the full time limit, so a slow but steady sender may take longer in all.
        const LTaskResult result = Read(progress, buffer, got, milliseconds);
        if (result != LTaskResult::Done)
            return result;
        if (got == 0)
            return LTaskResult::Failed;
        buffer = buffer.subspan(got);
    }
    return LTaskResult::Done;
}

LTaskResult LSocket::ReadLine(LTaskProgress& progress, std::string& line, uint32_t milliseconds)
{
    // One limit for the whole line, unlike ReadExactly.
    const LTimeLimit limit(milliseconds);
    std::string ahead;
    size_t end;
    while ((end = ahead.find('\n')) == std::string::npos) {
        if (ahead.size() > kLongestLine)
            return LTaskResult::Failed;
        char buffer[4096];
        size_t got = 0;
        const LTaskResult result = Read(progress, buffer, got, limit.Remaining());
        if (result != LTaskResult::Done || got == 0)
            return result == LTaskResult::Done ? LTaskResult::Failed : result;
        ahead.append(buffer, got);
    }
    // Goes in front, because Read may have taken only part of m_received and the rest comes later
    // in the stream. From "A\r\nB\r\n" the line is "A", and "B\r\n" returns.
    m_received.insert(0, ahead, end + 1);
    ahead.resize(end);
    if (ahead.ends_with('\r'))
        ahead.pop_back();
    line = std::move(ahead);
    return LTaskResult::Done;
}

LTaskResult LTlsSocket::Handshake(LTaskProgress& progress, const LTimeLimit& limit)
{
    for (;;) {
        if (progress.IsCancelled())
            return LTaskResult::Cancelled;
        // The handshake may want to read and to write by turns, so each step names anew what to
        // wait for.
        const Step step = m_tls->handshake();
        if (step == Step::done)
            return LTaskResult::Done;
        if (const LTaskResult waited = WaitAfter(step, progress, limit); waited != LTaskResult::Done)
            return waited;
    }
}

LTaskResult LTlsSocket::Connect(
    LTaskProgress& progress, std::string_view host_text, uint16_t default_port, uint32_t milliseconds)
{
    // Covers connecting and handshake together.
    const LTimeLimit limit(milliseconds);
    LTaskResult result = LSocket::Connect(progress, host_text, default_port, milliseconds);
    if (result != LTaskResult::Done)
        return result;
    std::string host;
    LParseHostPort(host_text, host, default_port);
    // The session gets the bare name: "h:8443" gives "h".
    m_tls.emplace(m_socket.number(), host);
    result = Handshake(progress, limit);
    if (result != LTaskResult::Done)
        Close();
    return result;
}

void LTlsSocket::Close()
{
    // The farewell travels over the connection, so it must come before the socket is closed.
    if (m_tls)
        m_tls->sayGoodbye();
    m_tls.reset();
    LSocket::Close();
}

LSocket::Step LTlsSocket::Send(std::string_view data, size_t& count)
{
    // Without a session this fails, so nothing is ever sent unencrypted over the bare socket.
    return m_tls ? m_tls->write(std::as_bytes(std::span(data)), count) : Step::failed;
}

LSocket::Step LTlsSocket::Receive(std::span<char> buffer, size_t& count)
{
    return m_tls ? m_tls->read(std::as_writable_bytes(buffer), count) : Step::failed;
}
