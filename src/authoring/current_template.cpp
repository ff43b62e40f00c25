#include "authoring/current_template.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"
#include "foundation/system/unattended.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"

#include <filesystem>
#include <system_error>
#include <unistd.h>
#include <vector>

namespace {

constexpr const char* kFileName = "template.xml";

std::vector<std::string> FindNamedFiles(const LXmlNode& menu_template)
{
    std::vector<std::string> files;
    std::vector<const LXmlNode*> nodes = {&menu_template};
    for (size_t i = 0; i < nodes.size(); i++) {
        if (nodes[i]->Name() == "icon")
            files.push_back(TrimSpaces(nodes[i]->GetText()));
        for (const char* attribute : {"file", "fontfile"})
            files.push_back(nodes[i]->GetAttribute(attribute));
        for (const LXmlNode* child = nodes[i]->FirstChild(); child; child = child->NextSibling())
            nodes.push_back(child);
    }
    std::erase(files, "");
    return files;
}

// Projects come from anywhere: nothing is written outside the folder, and only files are copied.
void CopyNamedFile(const std::string& file, const std::string& from, const std::string& to)
{
    std::error_code error;
    const std::string source = std::filesystem::canonical(LMakeAbsolutePath(from, file), error);
    std::string target = std::filesystem::path(LMakeAbsolutePath(to, file)).lexically_normal();
    if (!target.starts_with(to + "/"))
        target = LMakePath(to, LGetFileNameFromPath(source));
    if (!error && std::filesystem::is_regular_file(source, error)) {
        LCreateFolder(LGetFolderFromPath(target));
        LCopyFile(source, target);
    }
}

} // namespace

std::string LGetCurrentTemplateFolder()
{
    return LGetSharedDataPath(LIsUnattended() ? LFormat("templates/.script%d", getpid()) : "templates/.current");
}

bool LReadCurrentTemplate(LXmlNode& document)
{
    LNullTaskProgress progress;
    std::string error;
    return document.LoadFile(progress, LMakePath(LGetCurrentTemplateFolder(), kFileName), error) == LTaskResult::Done &&
           document.FindChild("template");
}

bool LRestoreCurrentTemplate(const LXmlNode& menu_template)
{
    const LXmlNode* const base = menu_template.FindChild("BaseFolder");
    const std::string from = base ? TrimSpaces(base->GetText()) : "";
    if (!LIsFolder(from))
        return false;
    const std::string to = LGetCurrentTemplateFolder();
    LDeleteFolder(to);
    LCreateFolder(to);
    for (const std::string& file : FindNamedFiles(menu_template))
        CopyNamedFile(file, from, to);
    std::string text;
    return menu_template.Write(text) && LReplaceFile(LMakePath(to, kFileName), text);
}
