#pragma once

#include <string>

namespace platform {
class View;
}

// Asks under which name the settings of an effect are to be kept, until it can be that of a file.
bool LAskPresetName(std::string& name, platform::View* parent);

// The file that settings of an effect are written to or read from. The folder is remembered for the next time.
bool LAskPresetExportPath(std::string& path, platform::View* parent);
bool LAskPresetImportPath(std::string& path, platform::View* parent);
