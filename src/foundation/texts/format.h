#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <variant>

// One argument of a formatted text; it remembers its type, so a conversion that does not fit it cannot read wrong
// memory.
class LFormatArgument {
public:
    LFormatArgument(const char* text) : m_value(std::string_view(text ? text : "")) {}
    LFormatArgument(std::string_view text) : m_value(text) {}
    LFormatArgument(const std::string& text) : m_value(std::string_view(text)) {}
    template<class Text>
    requires(std::convertible_to<const Text&, std::string_view> && !std::convertible_to<const Text&, const char*>)
        LFormatArgument(const Text& text)
        : m_value(static_cast<std::string_view>(text))
    {
    }
    template<std::signed_integral Number>
    LFormatArgument(Number number) : m_value(int64_t(number))
    {
        m_size = sizeof(Number);
    }
    template<std::unsigned_integral Number>
    LFormatArgument(Number number) : m_value(uint64_t(number))
    {
        m_size = sizeof(Number);
    }
    template<std::floating_point Number>
    LFormatArgument(Number number) : m_value(double(number))
    {
    }

    const std::variant<std::string_view, int64_t, uint64_t, double>& Value() const { return m_value; }

    // Bytes of an integer as it was passed: -1 in a 32-bit int is printed by %x as ffffffff.
    size_t Size() const { return m_size; }

private:
    std::variant<std::string_view, int64_t, uint64_t, double> m_value;
    size_t m_size = 8;
};

void LAppendFormatted(std::string& out, std::string_view format, std::span<const LFormatArgument> arguments);

// Writes a text by a format. Between "%" and the conversion may stand digits and a point (width and precision).
//   %s text   %H text as HTML   %U text percent-encoded   %d %u %x %X %o %c integers   %e %f %g numbers   %% a percent
template<class... Arguments>
std::string LFormat(std::string_view format, const Arguments&... arguments)
{
    std::string out;
    if constexpr (sizeof...(arguments) == 0) {
        LAppendFormatted(out, format, {});
    } else {
        const LFormatArgument list[] = {LFormatArgument(arguments)...};
        LAppendFormatted(out, format, list);
    }
    return out;
}
