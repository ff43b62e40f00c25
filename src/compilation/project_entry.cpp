#include "compilation/project_entry.h"

#include "compilation/file_to_add.h"
#include "foundation/texts/format.h"

#include <cstdio>

void WriteListed(LXmlNode& entry, uint64_t size, const LListedFile& listed)
{
    entry.SetAttribute("size", LFormat("%d", size));
    entry.SetAttribute("listed", LFormat("%d %d %d %d %d", listed.since, listed.folder.made, listed.changed,
                                     listed.folder.stick, int64_t(listed.id)));
}

std::optional<LListedFile> ReadListed(const LXmlNode& entry)
{
    long long since, folder_made, changed, id = 0; // older projects tell neither this nor the next one
    unsigned stick = 0;
    if (sscanf(entry.GetAttribute("listed").c_str(), "%lld %lld %lld %u %lld", &since, &folder_made, &changed, &stick,
            &id) < 3)
        return std::nullopt;
    return LListedFile{
        .changed = changed, .folder = {.made = folder_made, .stick = stick}, .since = since, .id = uint64_t(id)};
}

std::string PathOfFile(const LXmlNode& file)
{
    const std::string exact_path = file.GetAttribute("path");
    return FindWholePath(exact_path.empty() ? std::string(file.GetText()) : exact_path);
}

void ForEachFile(
    const LXmlNode& node, const std::function<void(const LXmlNode& entry, const std::string& path)>& look_at)
{
    if (node.Name() == "File")
        look_at(node, PathOfFile(node));
    else if (node.Name() == "Audiotrack" || node.Name() == "Video")
        look_at(node, node.GetAttribute("file"));
    for (const LXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
        ForEachFile(*child, look_at);
}

void ChangePaths(LXmlNode& node, const std::function<std::string(const std::string& path)>& change)
{
    for (const char* const name : {"file", "fontfile", "path"})
        if (node.HasAttribute(name))
            node.SetAttribute(name, change(node.GetAttribute(name)));
    // Other texts, such as titles, only look like paths.
    if (node.Name() == "File" || node.Name() == "BootFile" || node.Name() == "BaseFolder")
        node.SetText(change(std::string(node.GetText())));
    for (LXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
        ChangePaths(*child, change);
}
