#pragma once

#include "compilation/compilation.h"
#include "compilation/found_files.h"
#include "foundation/person.h"
#include "foundation/threads/task_progress.h"
#include "foundation/xml/xml_node.h"

// Adds what a project lists, with its names, texts and chapters. What can't be used is noted in files, or told to the
// person.
LTaskResult ReadProject(
    LNobody& person, LTaskProgress& progress, const LXmlNode& root, Compilation& compilation, FoundFiles& files);
