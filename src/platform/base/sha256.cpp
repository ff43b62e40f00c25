#include "platform/base/sha256.h"

#include "platform/base/descriptor.h"
#include "platform/base/openssl_library.h"

#include <fcntl.h>
#include <memory>
#include <unistd.h>
#include <vector>

namespace platform {

std::string sha256OfFile(const std::string& path)
{
    if (!openLibrary<OpenSslLibrary>())
        return "";
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> context(
        openSsl().EVP_MD_CTX_new(), openSsl().EVP_MD_CTX_free);
    if (!file || !context || !openSsl().EVP_DigestInit_ex(context.get(), openSsl().EVP_sha256(), nullptr))
        return "";
    std::vector<char> buffer(65536);
    ssize_t count;
    while ((count = read(file.number(), buffer.data(), buffer.size())) > 0)
        openSsl().EVP_DigestUpdate(context.get(), buffer.data(), size_t(count));
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    if (count < 0 || !openSsl().EVP_DigestFinal_ex(context.get(), digest, &size))
        return "";

    constexpr char kDigits[] = "0123456789abcdef";
    std::string text;
    for (unsigned i = 0; i < size; i++)
        text += {kDigits[digest[i] >> 4], kDigits[digest[i] & 15]};
    return text;
}

} // namespace platform
