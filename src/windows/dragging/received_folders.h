#pragma once

#include <functional>
#include <string>
#include <vector>

// Where the files come that other programs have promised. A saved project names them by their paths, so they stay then.
// The others go when the window closes, or, after a crash, when the next one does.

std::string LCreateReceivedFolder();                 // empty when that fails; errno says why
void LHaveReceivedFolder(const std::string& folder); // all has arrived: what is changed from now on is a person's work
void LDeleteReceivedFolder(const std::string& folder);

// Saves a project that names these files. Those folders stay then in which one of them lies, also after a crash or a
// power cut in the middle of it.
bool LSaveWithReceivedFolders(const std::vector<std::string>& paths, const std::function<bool()>& save);
void LDeleteReceivedFolders();
