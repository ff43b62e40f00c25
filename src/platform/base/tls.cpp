#include "platform/base/tls.h"

#include "platform/base/broken_pipe.h"

#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace platform {

static SSL* newSession()
{
    const std::unique_ptr<SSL_CTX, void (*)(SSL_CTX*)> context(SSL_CTX_new(TLS_client_method()), SSL_CTX_free);
    if (!context || !SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION) ||
        !SSL_CTX_set_default_verify_paths(context.get()))
        return nullptr;
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    return SSL_new(context.get());
}

static bool expectHost(SSL* session, const std::string& hostName)
{
    X509_VERIFY_PARAM* expected = SSL_get0_param(session);
    if (X509_VERIFY_PARAM_set1_ip_asc(expected, hostName.c_str()))
        return true;
    return !hostName.empty() && X509_VERIFY_PARAM_set1_host(expected, hostName.c_str(), hostName.size()) &&
           SSL_set_tlsext_host_name(session, hostName.c_str());
}

TlsClient::TlsClient(int socket, const std::string& hostName) : m_session(newSession(), SSL_free)
{
    if (m_session && !(expectHost(m_session.get(), hostName) && SSL_set_fd(m_session.get(), socket)))
        m_session.reset();
}

TlsClient::Step TlsClient::outcome(int result) const
{
    switch (SSL_get_error(m_session.get(), result)) {
    case SSL_ERROR_NONE:
        return Step::done;
    case SSL_ERROR_WANT_READ:
        return Step::wantsRead;
    case SSL_ERROR_WANT_WRITE:
        return Step::wantsWrite;
    case SSL_ERROR_ZERO_RETURN:
        return Step::closed;
    default:
        return Step::failed;
    }
}

TlsClient::Step TlsClient::handshake()
{
    if (!m_session)
        return Step::failed;
    const NoBrokenPipeSignal guard;
    ERR_clear_error();
    return outcome(SSL_connect(m_session.get()));
}

TlsClient::Step TlsClient::read(std::span<std::byte> buffer, size_t& count)
{
    count = 0;
    if (!m_session)
        return Step::failed;
    const NoBrokenPipeSignal guard;
    ERR_clear_error();
    return outcome(SSL_read_ex(m_session.get(), buffer.data(), buffer.size(), &count));
}

TlsClient::Step TlsClient::write(std::span<const std::byte> data, size_t& count)
{
    count = 0;
    if (!m_session)
        return Step::failed;
    const NoBrokenPipeSignal guard;
    ERR_clear_error();
    return outcome(SSL_write_ex(m_session.get(), data.data(), data.size(), &count));
}

void TlsClient::sayGoodbye()
{
    if (!m_session || !SSL_is_init_finished(m_session.get()))
        return;
    const NoBrokenPipeSignal guard;
    ERR_clear_error();
    SSL_shutdown(m_session.get());
}

} // namespace platform
