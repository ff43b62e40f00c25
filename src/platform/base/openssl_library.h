#pragma once

#include "platform/base/loaded_library.h"

#include <openssl/err.h>
#include <openssl/evp.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace platform {

// OpenSSL's functions under their own names. It is opened when something has to be encrypted or checked.
class OpenSslLibrary {
    LoadedLibrary m_file{"libssl.so.3"}; // brings libcrypto along

public:
    decltype(&::TLS_client_method) TLS_client_method = m_file("TLS_client_method");
    decltype(&::SSL_CTX_new) SSL_CTX_new = m_file("SSL_CTX_new");
    decltype(&::SSL_CTX_free) SSL_CTX_free = m_file("SSL_CTX_free");
    decltype(&::SSL_CTX_ctrl) SSL_CTX_ctrl = m_file("SSL_CTX_ctrl");
    decltype(&::SSL_CTX_set_default_verify_paths) SSL_CTX_set_default_verify_paths =
        m_file("SSL_CTX_set_default_verify_paths");
    decltype(&::SSL_CTX_set_verify) SSL_CTX_set_verify = m_file("SSL_CTX_set_verify");
    decltype(&::SSL_new) SSL_new = m_file("SSL_new");
    decltype(&::SSL_free) SSL_free = m_file("SSL_free");
    decltype(&::SSL_ctrl) SSL_ctrl = m_file("SSL_ctrl");
    decltype(&::SSL_get0_param) SSL_get0_param = m_file("SSL_get0_param");
    decltype(&::SSL_get_error) SSL_get_error = m_file("SSL_get_error");
    decltype(&::SSL_set_fd) SSL_set_fd = m_file("SSL_set_fd");
    decltype(&::SSL_connect) SSL_connect = m_file("SSL_connect");
    decltype(&::SSL_is_init_finished) SSL_is_init_finished = m_file("SSL_is_init_finished");
    decltype(&::SSL_read_ex) SSL_read_ex = m_file("SSL_read_ex");
    decltype(&::SSL_write_ex) SSL_write_ex = m_file("SSL_write_ex");
    decltype(&::SSL_shutdown) SSL_shutdown = m_file("SSL_shutdown");
    decltype(&::X509_VERIFY_PARAM_set1_host) X509_VERIFY_PARAM_set1_host = m_file("X509_VERIFY_PARAM_set1_host");
    decltype(&::X509_VERIFY_PARAM_set1_ip_asc) X509_VERIFY_PARAM_set1_ip_asc = m_file("X509_VERIFY_PARAM_set1_ip_asc");
    decltype(&::ERR_clear_error) ERR_clear_error = m_file("ERR_clear_error");
    decltype(&::EVP_MD_CTX_new) EVP_MD_CTX_new = m_file("EVP_MD_CTX_new");
    decltype(&::EVP_MD_CTX_free) EVP_MD_CTX_free = m_file("EVP_MD_CTX_free");
    decltype(&::EVP_sha256) EVP_sha256 = m_file("EVP_sha256");
    decltype(&::EVP_DigestInit_ex) EVP_DigestInit_ex = m_file("EVP_DigestInit_ex");
    decltype(&::EVP_DigestUpdate) EVP_DigestUpdate = m_file("EVP_DigestUpdate");
    decltype(&::EVP_DigestFinal_ex) EVP_DigestFinal_ex = m_file("EVP_DigestFinal_ex");

    bool isComplete() const { return m_file.isComplete; }
};

inline constexpr auto& openSsl = installedLibrary<OpenSslLibrary>;

} // namespace platform
