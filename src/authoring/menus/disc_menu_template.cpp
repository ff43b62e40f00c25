/*
 * Reads the description of a template and keeps its name, type, icon and document for those who
 * build menus from it. Load comes first and starts from an empty object. After that, FindFile
 * turns a file name from the document into a path, and LoadPicture turns the path into a picture,
 * which stays stored under that path.
 */
#include "authoring/menus/disc_menu_template.h"

#include "authoring/current_template.h"
#include "authoring/menus/template_values.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "image/files/image_files.h"

// The text of a child; empty without one.
static std::string ReadText(const LXmlNode& node, const char* name)
{
    const LXmlNode* const child = node.FindChild(name);
    return child ? TrimSpaces(child->GetText()) : "";
}

// Lists that put no title on a page would have no end.
static bool HasEmptyPages(const LXmlNode& root)
{
    // The default of 5 must agree with the one in MenuBuilder::FindTitlesPerPage.
    for (LXmlChildIterator menu(root, "menu"); menu; ++menu)
        if (ReadTemplateNumber(menu->GetAttribute("maxitems", "5")) < 1)
            return true;
    return false;
}

bool DiscMenuTemplate::Load(const std::string& new_folder)
{
    *this = {};
    // The reset has also dropped the task and the stored pictures, so a task has to be set after
    // Load. FindFile needs the folder for the icon below.
    folder = new_folder;
    document.preserveSpace = false;
    LNullTaskProgress progress;
    std::string error;
    const LTaskResult result = document.LoadFile(progress, LMakePath(folder, "template.xml"), error);
    const LXmlNode* const root = document.FindChild("template");
    if (result != LTaskResult::Done || !error.empty() || !root)
        return false;
    name = ReadText(*root, "name");
    description = ReadText(*root, "description");
    type = ReadMenuMode(ReadText(*root, "type"));
    if (const std::string file = ReadText(*root, "icon"); !file.empty())
        icon = LoadPicture(FindFile(file));
    // A missing icon doesn't count against the template.
    return !name.empty() && type != LMovieManager::MenuMode::NotChosen &&
           !(type == LMovieManager::MenuMode::Menu && HasEmptyPages(*root));
}

std::string DiscMenuTemplate::FindFile(const std::string& file) const
{
    // new_picture is used as it is, without a search in the template's folder.
    return !file.empty() && file == new_picture ? file : LFindTemplateFile(folder, file);
}

std::shared_ptr<const LImageBuffer> DiscMenuTemplate::LoadPicture(const std::string& path)
{
    // Asked before the task, so known pictures are still returned after a cancel.
    if (const auto known = m_pictures.find(path); known != m_pictures.end())
        return known->second;
    const auto picture = std::make_shared<LImageBuffer>();
    if ((task && task->IsCancelled()) || LoadFromFile(*picture, path) == 0)
        return nullptr;
    SetPicture(path, picture);
    return picture;
}

// Replaces what was stored under the path; LoadPicture then returns it without reading a file.
void DiscMenuTemplate::SetPicture(const std::string& path, std::shared_ptr<const LImageBuffer> picture)
{
    m_pictures[path] = std::move(picture);
}
