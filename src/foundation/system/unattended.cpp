#include "foundation/system/unattended.h"

#include "foundation/system/standard_error.h"

#include <string>

namespace {

bool is_unattended = false;

} // namespace

void LSetUnattended(bool unattended)
{
    is_unattended = unattended;
}

bool LIsUnattended()
{
    return is_unattended;
}

void LTellUnattended(std::string_view caption, std::string_view text)
{
    std::string lines(caption);
    if (!caption.empty() && !text.empty())
        lines += '\n';
    LPrintError(lines.append(text));
}
