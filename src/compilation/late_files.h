#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"

// A folder stands on the list with the files that it had when it was added. It may still have been copied then, and
// people put in what they had forgotten. False when the person wants to add that first.
bool AcceptsFoldersAsListed(LPerson& person, Compilation& compilation);
