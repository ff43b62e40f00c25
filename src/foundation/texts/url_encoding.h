#pragma once

#include "foundation/containers/map.h"

#include <string>
#include <string_view>

// Letters, digits and ! - . _ ~ stay; every other byte becomes "%" and two upper-case hexadecimal digits.
std::string LUrlEncode(std::string_view text);
std::string LUrlDecode(std::string_view text); // "+" is a blank

using LQueryMap = LMap<std::string, std::string>;

// key=value pairs joined by "&". A key may come more than once.
LQueryMap LParseQueryString(std::string_view text);
std::string LMakeQueryString(const LQueryMap& map); // in key order; encodes nothing
