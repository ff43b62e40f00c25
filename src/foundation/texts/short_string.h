#pragma once

#include "foundation/texts/format.h"

#include <string>
#include <string_view>

template<class Unit>
class LStringShortTemplate;

// The fixed text of 260 bytes for names, captions, labels and records whose bytes go to a disc or a socket. A longer
// text is cut at its last whole character. File paths do not belong here: a cut path may name another file.
template<>
class LStringShortTemplate<char> {
public:
    static constexpr size_t kSize = 260;

    LStringShortTemplate() = default;
    LStringShortTemplate(std::string_view text) { Assign(text); }
    LStringShortTemplate(const char* text) { Assign(text ? text : ""); }
    LStringShortTemplate(const std::string& text) { Assign(text); }

    void Assign(std::string_view text);

    template<class... Arguments>
    void Format(std::string_view format, const Arguments&... arguments)
    {
        Assign(LFormat(format, arguments...));
    }

    const char* c_str() const { return m_text; }
    bool empty() const { return m_text[0] == 0; }
    size_t size() const { return std::char_traits<char>::length(m_text); }
    operator std::string_view() const { return m_text; }
    operator std::string() const { return m_text; }

    friend bool operator==(const LStringShortTemplate& a, std::string_view b) { return std::string_view(a) == b; }

private:
    char m_text[kSize] = {};
};
