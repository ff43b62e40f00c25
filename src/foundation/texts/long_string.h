#pragma once

#include "foundation/texts/format.h"

#include <string>

// The growing text: a standard string that also formats. Anything that takes a std::string takes it.
template<class Unit>
class LStringLongTemplate : public std::basic_string<Unit> {
public:
    using std::basic_string<Unit>::basic_string;
    LStringLongTemplate() = default;
    LStringLongTemplate(std::basic_string<Unit> text) : std::basic_string<Unit>(std::move(text)) {}

    // See format.h for the conversions.
    template<class... Arguments>
    size_t Format(std::string_view format, const Arguments&... arguments)
    {
        this->clear();
        return AppendFormat(format, arguments...);
    }

    template<class... Arguments>
    size_t AppendFormat(std::string_view format, const Arguments&... arguments)
    {
        // Formatted apart, because an argument may be this very text.
        this->append(LFormat(format, arguments...));
        return this->size();
    }
};
