#pragma once

#include "compilation/compilation.h"
#include "foundation/xml/xml_node.h"

#include <string>

// What a person has chosen in the settings for a disc, and not for the recorder. It is kept in the disc's project.

void WriteDiscSettings(LXmlNode& project, const DiscContent& content);
void UseDiscSettings(const LXmlNode& project, DiscFamily family); // until the next disc

// The same text as long as nobody has chosen anything else.
std::string DescribeDiscSettings(const DiscContent& content);
