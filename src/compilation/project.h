#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"

#include <string>

// Project files: the compilation as XML. Files are named by their paths; their contents are not stored.

// Takes the place of what is in the compilation. After a cancel, what was read so far is there, and belongs to no file.
LTaskResult OpenProject(LPerson& person, Compilation& compilation, const std::string& path);

// False when the file could not be written, and errno tells why: ECANCELED when the person didn't want to wait for it
// any longer. One that was there before is as it was.
bool SaveProject(LPerson& person, Compilation& compilation, const std::string& path);
