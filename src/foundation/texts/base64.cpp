#include "foundation/texts/base64.h"

#include <algorithm>
#include <cstdint>

std::string LBase64Encode(std::span<const std::byte> data, LBase64Lines lines, LBase64Padding padding)
{
    constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    constexpr size_t kBytesPerLine = 57;

    std::string out;
    out.reserve((data.size() + 2) / 3 * 4 + data.size() / kBytesPerLine * 2);
    for (size_t i = 0; i < data.size(); i += 3) {
        const size_t count = std::min<size_t>(data.size() - i, 3);
        uint32_t group = 0;
        for (size_t k = 0; k < 3; k++)
            group = group << 8 | (k < count ? uint32_t(data[i + k]) : 0);
        for (size_t k = 0; k < 4; k++) {
            if (k <= count)
                out += kDigits[group >> (18 - 6 * k) & 63];
            else if (padding == LBase64Padding::With)
                out += '=';
        }
        if (lines == LBase64Lines::Broken && count == 3 && (i + 3) % kBytesPerLine == 0)
            out += "\r\n";
    }
    return out;
}
