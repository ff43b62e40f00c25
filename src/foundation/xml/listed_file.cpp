/*
 * Keeps the known state of a file in the attributes of its XML entry and reads it back; the five
 * numbers in "listed" have to stand in the same order in both functions.
 */
#include "foundation/xml/listed_file.h"

#include "foundation/texts/format.h"

#include <cstdio>

void WriteListed(LXmlNode& entry, uint64_t size, const LListedFile& listed)
{
    entry.SetAttribute("size", LFormat("%d", size));
    // The id passes through a signed number both ways: 18446744073709551615 is stored as -1 and
    // read back whole.
    entry.SetAttribute("listed", LFormat("%d %d %d %d %d", listed.since, listed.folder.made, listed.changed,
                                     listed.folder.stick, int64_t(listed.id)));
    if (listed.is_gone)
        entry.SetAttribute("gone", "true");
}

std::optional<LListedFile> ReadListed(const LXmlNode& entry)
{
    long long since, folder_made, changed, id = 0; // older projects tell neither this nor the next one
    unsigned stick = 0;
    // Three numbers are enough; stick and id then stay 0. An absent attribute gives an empty text,
    // for which sscanf returns EOF, also below 3.
    if (sscanf(entry.GetAttribute("listed").c_str(), "%lld %lld %lld %u %lld", &since, &folder_made, &changed, &stick,
            &id) < 3)
        return std::nullopt;
    return LListedFile{.changed = changed,
        .folder = {.made = folder_made, .stick = stick},
        .since = since,
        .id = uint64_t(id),
        .is_gone = entry.HasAttribute("gone")};
}
