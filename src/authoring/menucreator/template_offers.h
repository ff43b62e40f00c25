#pragma once

#include "foundation/threads/task_progress.h"
#include "foundation/xml/xml_node.h"

#include <string>
#include <vector>

// A menu template that the server has, and this computer not yet or only in an older version.
struct TemplateDownloadItem {
    std::string name;
    std::string folder;  // where it is installed
    std::string archive; // its name on the server
    bool is_update = false;
};

// Gets the server's list. Without a "templates" element it is none.
LTaskResult DownloadTemplateList(LTaskProgress& progress, LXmlNode& document);
std::vector<TemplateDownloadItem> FindTemplateOffers(const LXmlNode& templates);

// Those that can't be had leave the list. An older version stays until the new one is complete.
LTaskResult InstallTemplates(LTaskProgress& progress, std::vector<TemplateDownloadItem>& items);
