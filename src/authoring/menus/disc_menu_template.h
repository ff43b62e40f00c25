#pragma once

#include "authoring/movie_manager.h"
#include "foundation/xml/xml_node.h"

#include <map>
#include <memory>
#include <string>

// A folder that describes the menus of a video disc: "template.xml" beside the pictures and fonts that it names. Its
// texts and buttons lie on a page of 640 x 480, whatever the disc's pages measure.
class DiscMenuTemplate {
public:
    // False when it can't be used: it is no template, or one without a name or a type.
    bool Load(const std::string& new_folder);

    // Replaces all menus of the movie. False when the background of a page can't be loaded; then missing_file is its
    // path, and the menus are incomplete.
    bool BuildMenus(LMovieManager& movie, std::string& missing_file);

    // Pictures are decoded once. What can't be loaded is null, and looked for again the next time.
    std::shared_ptr<const LImageBuffer> LoadPicture(const std::string& path);
    void SetPicture(const std::string& path, std::shared_ptr<const LImageBuffer> picture);
    void ForgetPicture(const std::string& path) { m_pictures.erase(path); }

    // Where a file that it names is to be found.
    std::string FindFile(const std::string& file) const;

    LXmlNode& GetRoot() const { return *document.FindChild("template"); }

    LXmlNode document; // may be edited
    std::string folder;
    std::string name;
    std::string description;
    LMovieManager::MenuMode type = LMovieManager::MenuMode::NotChosen;
    std::shared_ptr<const LImageBuffer> icon;
    std::string new_picture; // chosen by the person since it was loaded
    LTaskProgress* task = nullptr; // once it is cancelled, no more pictures are loaded

private:
    std::map<std::string, std::shared_ptr<const LImageBuffer>> m_pictures; // by path
};
