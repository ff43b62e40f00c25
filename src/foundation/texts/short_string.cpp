#include "foundation/texts/short_string.h"

#include "foundation/texts/encodings.h"

#include <cstring>

void LStringShortTemplate<char>::Assign(std::string_view text)
{
    text = LCutUTF8(text.substr(0, text.find('\0')), kSize - 1);
    // The text may be a part of this one. Nothing of the old content stays behind it: records go out whole.
    if (!text.empty()) // which may have no address
        std::memmove(m_text, text.data(), text.size());
    std::memset(m_text + text.size(), 0, kSize - text.size());
}
