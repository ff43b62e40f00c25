#include "foundation/system/unattended.h"

#include <cstdio>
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
    lines.append(text) += '\n';
    std::fputs(lines.c_str(), stderr);
}
