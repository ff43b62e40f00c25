/*
 * Translates Windows code page numbers into names for iconv, by range, by table, or else as "CP"
 * and the number. codePageName then tries the name with iconv itself, so a name is returned only
 * if this system can convert from it to UTF-8.
 */
#include "platform/base/code_pages.h"

#include <iconv.h>

namespace platform {

// Windows has numbers of its own for character sets that iconv knows by their proper names; the others are "CP" and
// the number.
static std::string nameOf(int code_page)
{
    // The part of ISO 8859 is the distance from 28590: 28592 gives "ISO-8859-2", 28605 gives
    // "ISO-8859-15".
    if (code_page >= 28591 && code_page <= 28605)
        return "ISO-8859-" + std::to_string(code_page - 28590);
    switch (code_page) {
    case 10000:
        return "MACINTOSH";
    case 10001:
        return "SHIFT_JIS";
    case 10002:
        return "BIG5";
    case 10003:
        return "EUC-KR";
    case 10007:
        return "MAC-CYRILLIC";
    case 10008:
        return "EUC-CN";
    case 10017:
        return "MAC-UK";
    case 10029:
        return "MAC-CENTRALEUROPE";
    case 10079:
        return "MAC-IS";
    case 20127:
        return "ASCII";
    case 20866:
        return "KOI8-R";
    case 21866:
        return "KOI8-U";
    case 50220:
    case 50221:
    case 50222:
        return "ISO-2022-JP";
    case 50225:
        return "ISO-2022-KR";
    case 50227:
        return "ISO-2022-CN";
    case 51932:
        return "EUC-JP";
    case 51936:
        return "EUC-CN";
    case 51949:
        return "EUC-KR";
    case 54936:
        return "GB18030";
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
    // iconv_open reports failure as -1, not as null. A converter that did open served as the test
    // only and is closed again.
    if (converter == iconv_t(-1))
        return "";
    iconv_close(converter);
    return name;
}

} // namespace platform
