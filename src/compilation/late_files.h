#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"

#include <string>
#include <vector>

// A folder stands on the list with the files that it had when it was added. It may still have been copied then, and
// people put in what they had forgotten. False when the person wants to add that first.
bool AcceptsFoldersAsListed(LPerson& person, Compilation& compilation);

// Files may be edited since they were added, or were still downloaded or exported then. Takes them as they are now,
// notes which have changed, and answers the paths of those that have grown.
std::vector<std::string> TakeFilesAsTheyAre(LPerson& person, Compilation& compilation);
