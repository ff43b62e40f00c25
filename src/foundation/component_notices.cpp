/*
 * Gathers pointers to licence and credit texts in one list without a lock, and joins them into two
 * strings on request.
 */
#include "foundation/component_notices.h"

#include <utility>
#include <vector>

using Notice = std::pair<const char*, const char*>;

// Made on first use, because static initialisers register.
static std::vector<Notice>& Notices()
{
    static std::vector<Notice> notices;
    return notices;
}

static void AppendNotice(std::string& out, const char* text)
{
    // A component without credits thus leaves no stray line. The first text in an empty string
    // gets no line before it either.
    if (!text || !*text)
        return;
    if (!out.empty())
        out += "\r\n\r\n===================\r\n\r\n";
    out += text;
}

void LRegisterComponentNotice(const char* licence, const char* credits)
{
    Notices().emplace_back(licence, credits);
}

void LGetComponentNotices(std::string& licences, std::string& credits)
{
    for (auto notice = Notices().rbegin(); notice != Notices().rend(); ++notice) {
        AppendNotice(licences, notice->first);
        AppendNotice(credits, notice->second);
    }
}
