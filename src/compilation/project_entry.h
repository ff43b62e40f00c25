#pragma once

#include "foundation/files/file_state.h"
#include "foundation/xml/xml_node.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

// What a project tells about one of its files, so that it knows it again.
void WriteListed(LXmlNode& entry, uint64_t size, const LListedFile& listed);
std::optional<LListedFile> ReadListed(const LXmlNode& entry); // nothing in older projects

// Of a "File".
std::string PathOfFile(const LXmlNode& file);

// With the entries that list one.
void ForEachFile(
    const LXmlNode& node, const std::function<void(const LXmlNode& entry, const std::string& path)>& look_at);

// Calls change with each path in the project, and takes the one that it answers.
void ChangePaths(LXmlNode& node, const std::function<std::string(const std::string& path)>& change);
