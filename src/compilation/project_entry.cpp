#include "compilation/project_entry.h"

#include "compilation/file_to_add.h"
#include "foundation/files/paths.h"

#include <algorithm>

std::string PathOfFile(const LXmlNode& file)
{
    const std::string exact_path = file.GetAttribute("path");
    return FindWholePath(exact_path.empty() ? std::string(file.GetText()) : exact_path);
}

// Names such as ".config" or "12:30.log" came from files and go to the disc as they are.
std::string NameFromProject(std::string_view name)
{
    const bool is_name = !name.empty() && name != "." && name != ".." && name.find('/') == std::string_view::npos;
    return is_name ? std::string(name) : LMakeValidFileName(name);
}

std::string FolderNameFromProject(const LXmlNode& folder)
{
    // Older projects have only the text. The lines of the file are laid out around it; its blanks are its own.
    constexpr std::string_view kLayout = "\t\r\n";
    std::string_view text = folder.GetText();
    text.remove_prefix(std::min(text.find_first_not_of(kLayout), text.size()));
    text = text.substr(0, text.find_last_not_of(kLayout) + 1);
    const std::string name = NameFromProject(folder.GetAttribute("name", text));
    return name.empty() ? "Folder" : name;
}

void ForEachFile(
    const LXmlNode& node, const std::function<void(const LXmlNode& entry, const std::string& path)>& look_at)
{
    if (node.Name() == "File")
        look_at(node, PathOfFile(node));
    else if (node.Name() == "Audiotrack" || node.Name() == "Video")
        look_at(node, node.GetAttribute("file"));
    else if (node.Name() == "background" && node.HasAttribute("listed")) // a photo behind the menu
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
