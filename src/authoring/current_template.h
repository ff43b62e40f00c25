#pragma once

#include "foundation/threads/task_progress.h"
#include "foundation/xml/xml_node.h"

#include <string>
#include <vector>

// Menu templates are folders with a template.xml and the pictures and fonts that it names. That of the compilation,
// with the person's changes, has a folder of its own.

std::string LGetUserTemplatesFolder();    // what was downloaded; it comes before ...
std::string LGetShippedTemplatesFolder(); // ... what is installed with the program
std::string LGetCurrentTemplateFolder();  // each window and each script's run has one of its own

// Where a file that a template names is to be found. A picture of the person's own is named by its path; the copy that
// was made when the menu was saved comes first, because another picture may lie there now.
std::string LFindTemplateFile(const std::string& folder, const std::string& file);

bool LReadCurrentTemplate(LXmlNode& document);

// The pictures and fonts of the person's own that it names, by their paths.
std::vector<std::string> LFindFilesOfCurrentTemplate();

// After a folder was renamed in which some of them may lie.
void LFollowFilesOfCurrentTemplate(const std::string& old_path, const std::string& path);

// Makes a "template" element that of the compilation. What it names comes from this folder, but for a picture that the
// person has just chosen.
LTaskResult LSaveCurrentTemplate(LTaskProgress& progress, const LXmlNode& menu_template, const std::string& folder,
    const std::string& new_picture = {});

// The template that a project's menu was made of; on another computer the program may lie elsewhere. Empty when it is
// gone.
std::string LFindBaseFolder(const LXmlNode& menu_template);

// Without them there is no menu.
std::vector<std::string> LFindMissingBackgrounds();
