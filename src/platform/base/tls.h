#pragma once

#include <memory>
#include <span>
#include <string>

struct ssl_st;

namespace platform {

// The client's side of TLS 1.2 or newer over a connected, non-blocking socket. The server's certificate must come from
// an issuer that the system trusts, be valid today, and be made out to the host name. No step waits: the caller does.
class TlsClient {
public:
    enum class Step { done, wantsRead, wantsWrite, closed, failed };

    TlsClient(int socket, const std::string& hostName);

    Step handshake();
    Step read(std::span<std::byte> buffer, size_t& count); // closed: the server has ended the connection in good order
    Step write(std::span<const std::byte> data, size_t& count);
    void sayGoodbye();

private:
    Step outcome(int result) const;

    std::unique_ptr<ssl_st, void (*)(ssl_st*)> m_session;
};

} // namespace platform
