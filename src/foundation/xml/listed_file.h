#pragma once

#include "foundation/files/file_state.h"
#include "foundation/xml/xml_node.h"

#include <cstdint>
#include <optional>

// What a project tells about one of its files, so that it knows it again.
void WriteListed(LXmlNode& entry, uint64_t size, const LListedFile& listed);
std::optional<LListedFile> ReadListed(const LXmlNode& entry); // nothing in older projects
