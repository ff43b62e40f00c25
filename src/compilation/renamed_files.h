#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"
#include "foundation/xml/xml_node.h"

#include <set>
#include <string>
#include <vector>

// Somebody may put a new photo, song or chapter in front, and give the others new numbers. A list keeps to its files
// then, and takes the names that they have now. Whoever puts an old version aside means the new one, though, and has
// another name for the old one than the next number.

// False after a cancel.
bool FollowRenamedFiles(LPerson& person, Compilation& compilation);

// Only photos, songs and films are chosen for good: of other files, a project means those that have the names. Answers
// the entries whose file is gone while another one of the project has its name.
std::set<const LXmlNode*> FollowRenamedFiles(LXmlNode& project);

// Files of the project that lie beside it under other numbers, and aren't on its list: another one is burned in place
// of each. That may be meant, as when logs and the pictures of a webcam are numbered anew each night.
std::vector<std::string> FindRenamedAway(const LXmlNode& project);
