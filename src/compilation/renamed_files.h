#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"
#include "foundation/xml/xml_node.h"

#include <set>
#include <string>
#include <vector>

// Somebody may put a new photo, song or chapter in front, and give the others new numbers. A list keeps to its files
// then, and takes the names that they have now. Where an editor has put an old version aside, the new one is meant.
// Where nothing tells which is meant, the person is asked to choose.

// next: what is about to be added. False after a cancel.
bool FollowRenamedFiles(LPerson& person, Compilation& compilation, const std::vector<std::string>& next = {});

// Only photos, songs and films are chosen for good: of other files, a project means those that have the names.
// names_count: also of these, unless a person has called some otherwise on the disc. Answers the entries whose file is
// gone while another one of the project has its name.
std::set<const LXmlNode*> FollowRenamedFiles(LXmlNode& project, bool names_count);

// Files of the project that lie beside it under other numbers, and aren't on its list: another one is burned in place
// of each. That may be meant, as when logs and the pictures of a webcam are numbered anew each night.
std::vector<std::string> FindRenamedAway(const LXmlNode& project);
