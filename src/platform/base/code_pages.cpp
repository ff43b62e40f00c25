#include "platform/base/code_pages.h"

#include <iconv.h>

namespace platform {

// Windows has numbers of its own for character sets that iconv knows by their proper names; the others are "CP" and
// the number.
static std::string nameOf(int code_page)
{
    if (code_page >= 28591 && code_page <= 28605)
        return "ISO-8859-" + std::to_string(code_page - 28590);
    switch (code_page) {
    case 10000:
        return "MACINTOSH";
    case 20127:
        return "ASCII";
    case 20866:
        return "KOI8-R";
    case 21866:
        return "KOI8-U";
    case 51932:
        return "EUC-JP";
    case 65001:
        return "UTF-8";
    default:
        return "CP" + std::to_string(code_page);
    }
}

std::string codePageName(int code_page)
{
    const std::string name = nameOf(code_page);
    const iconv_t converter = iconv_open("UTF-8", name.c_str());
    if (converter == iconv_t(-1))
        return "";
    iconv_close(converter);
    return name;
}

} // namespace platform
