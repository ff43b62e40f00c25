#pragma once

#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"

#include <string>
#include <string_view>

// A text that grows up to a limit, such as a web address. From the first character on that has no room, all is dropped.
class LTextBuffer {
public:
    explicit LTextBuffer(size_t limit) : m_limit(limit) {}

    void Append(std::string_view text)
    {
        const std::string_view fitting = LCutUTF8(text, m_limit - m_text.size());
        m_text += fitting;
        if (fitting.size() < text.size())
            m_limit = m_text.size();
    }
    const std::string& Text() const { return m_text; }

private:
    std::string m_text;
    size_t m_limit;
};

// See format.h for the conversions.
template<class... Arguments>
void LBufferFormat(LTextBuffer& buffer, std::string_view format, const Arguments&... arguments)
{
    buffer.Append(LFormat(format, arguments...));
}

inline void LBufferAppendHtml(LTextBuffer& buffer, std::string_view text)
{
    buffer.Append(LTextAsHtml(text));
}

// The same into memory of the caller's, with a closing zero. Returns the length.
template<class... Arguments>
size_t LSnprintf(char* out, size_t size, std::string_view format, const Arguments&... arguments)
{
    return LCopyUTF8(out, LFormat(format, arguments...), size);
}
