#include "platform/base/tls.h"

#include "platform/base/broken_pipe.h"
#include "platform/base/openssl_library.h"

namespace platform {

static SSL* newSession()
{
    const std::unique_ptr<SSL_CTX, void (*)(SSL_CTX*)> context(
        openSsl().SSL_CTX_new(openSsl().TLS_client_method()), openSsl().SSL_CTX_free);
    if (!context || !openSsl().SSL_CTX_ctrl(context.get(), SSL_CTRL_SET_MIN_PROTO_VERSION, TLS1_2_VERSION, nullptr) ||
        !openSsl().SSL_CTX_set_default_verify_paths(context.get()))
        return nullptr;
    openSsl().SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    openSsl().SSL_CTX_ctrl(
        context.get(), SSL_CTRL_MODE, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER, nullptr);
    return openSsl().SSL_new(context.get());
}

static bool expectHost(SSL* session, const std::string& hostName)
{
    X509_VERIFY_PARAM* expected = openSsl().SSL_get0_param(session);
    if (openSsl().X509_VERIFY_PARAM_set1_ip_asc(expected, hostName.c_str()))
        return true;
    return !hostName.empty() && openSsl().X509_VERIFY_PARAM_set1_host(expected, hostName.c_str(), hostName.size()) &&
           openSsl().SSL_ctrl(
               session, SSL_CTRL_SET_TLSEXT_HOSTNAME, TLSEXT_NAMETYPE_host_name, const_cast<char*>(hostName.c_str()));
}

TlsClient::TlsClient(int socket, const std::string& hostName)
    : m_session(nullptr, [](SSL* session) { openSsl().SSL_free(session); })
{
    m_session.reset(openLibrary<OpenSslLibrary>() ? newSession() : nullptr);
    if (m_session && !(expectHost(m_session.get(), hostName) && openSsl().SSL_set_fd(m_session.get(), socket)))
        m_session.reset();
}

TlsClient::Step TlsClient::outcome(int result) const
{
    switch (openSsl().SSL_get_error(m_session.get(), result)) {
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
    openSsl().ERR_clear_error();
    return outcome(openSsl().SSL_connect(m_session.get()));
}

TlsClient::Step TlsClient::read(std::span<std::byte> buffer, size_t& count)
{
    count = 0;
    if (!m_session)
        return Step::failed;
    const NoBrokenPipeSignal guard;
    openSsl().ERR_clear_error();
    return outcome(openSsl().SSL_read_ex(m_session.get(), buffer.data(), buffer.size(), &count));
}

TlsClient::Step TlsClient::write(std::span<const std::byte> data, size_t& count)
{
    count = 0;
    if (!m_session)
        return Step::failed;
    const NoBrokenPipeSignal guard;
    openSsl().ERR_clear_error();
    return outcome(openSsl().SSL_write_ex(m_session.get(), data.data(), data.size(), &count));
}

void TlsClient::sayGoodbye()
{
    if (!m_session || !openSsl().SSL_is_init_finished(m_session.get()))
        return;
    const NoBrokenPipeSignal guard;
    openSsl().ERR_clear_error();
    openSsl().SSL_shutdown(m_session.get());
}

} // namespace platform
