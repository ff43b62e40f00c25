#pragma once

#include "foundation/xml/xml_node.h"

#include <functional>
#include <string>
#include <string_view>

inline constexpr const char* kProjectRoot = "OrvelleProject";

// Of a "File".
std::string PathOfFile(const LXmlNode& file);

// What a file or folder is called on the disc. Empty when that is no name.
std::string NameFromProject(std::string_view name);
std::string FolderNameFromProject(const LXmlNode& folder);

// With the entries that list one.
void ForEachFile(
    const LXmlNode& node, const std::function<void(const LXmlNode& entry, const std::string& path)>& look_at);

// Calls change with each path in the project, and takes the one that it answers.
void ChangePaths(LXmlNode& node, const std::function<std::string(const std::string& path)>& change);
