#include "foundation/settings/shared_settings.h"

#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/standard_folders.h"
#include "foundation/xml/xml_node.h"
#include "platform/base/files.h"

// False when there is a file, but not all of it could be read.
static bool Load(LXmlNode& document, const std::string& path)
{
    LNullTaskProgress progress;
    std::string error;
    return !LFileExists(path) || (document.LoadFile(progress, path, error) == LTaskResult::Done && error.empty());
}

static LXmlNode& FindOrAddChild(LXmlNode& parent, std::string_view name)
{
    LXmlNode* found = parent.FindChild(name);
    return found ? *found : parent.AddChild(name);
}

std::string LSharedSettings::GetFilePath()
{
    return LGetSharedDataPath("SharedSettings.xml");
}

std::string LSharedSettings::GetString(std::string_view section, std::string_view key, std::string_view otherwise)
{
    LXmlNode document;
    Load(document, GetFilePath());
    const LXmlNode* const section_node = document.FindChild(section);
    const LXmlNode* const key_node = section_node ? section_node->FindChild(key) : nullptr;
    return key_node ? key_node->GetAttribute("value", otherwise) : std::string(otherwise);
}

bool LSharedSettings::SetString(std::string_view section, std::string_view key, std::string_view value)
{
    const std::string path = GetFilePath();
    const platform::Descriptor lock = platform::lockForChange(path);
    LXmlNode document;
    if (!lock || !Load(document, path))
        return false;
    FindOrAddChild(FindOrAddChild(document, section), key).SetAttribute("value", value);
    return LReplaceFile(path, [&document](LFile& file) { return document.SaveToFile(file); });
}
