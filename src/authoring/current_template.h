#pragma once

#include "foundation/xml/xml_node.h"

#include <string>

// The menu template of the compilation, with the person's changes, has a folder of its own: template.xml, and the
// pictures and fonts that it names.

std::string LGetCurrentTemplateFolder(); // a script's run has another one: a window may be open beside it
bool LReadCurrentTemplate(LXmlNode& document);

// From the "template" element of a project. What it names comes from the folder that it was made of; false when that
// folder is gone.
bool LRestoreCurrentTemplate(const LXmlNode& menu_template);
