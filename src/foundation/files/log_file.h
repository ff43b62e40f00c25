#pragma once

#include "foundation/files/standard_folders.h"

// The place for the program's log files. Its folder is there once there is an object.
class LLogFile {
public:
    LLogFile() : m_folder(LGetAppDataSubfolder("Logs")) {}

    const std::string& Folder() const { return m_folder; }

private:
    const std::string m_folder;
};
