#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace platform {

class Window;

// Which of them are folders and answer within a second. On a share that no longer does, looking into one may never end.
std::vector<std::string> foldersAtHand(const std::vector<std::string>& folders);

// A kind of file that a panel can show: "Pictures", {"*.png", "*.jpg"}.
struct FileType {
    std::string name;
    std::vector<std::string> patterns;
};

// The desktop's panel for choosing files, or ours where it has none.
struct FilePanel {
    enum class Kind { OpenFile, OpenFiles, OpenFilesOrFolders, OpenFolder, Save };

    Kind kind = Kind::OpenFile;
    std::string title;
    std::string prompt; // on the button that confirms; empty: the desktop's word for it
    std::string folder; // where it starts; empty: where the desktop wants
    std::string name;   // of the file to save
    std::vector<FileType> types;
    int type = 0; // the one that is shown, before and after

    // After a file to save was chosen. False when one exists that the panel didn't ask about, as its name was typed
    // without the extension.
    bool mayReplace = true;

    // Returns when the user has confirmed or cancelled: what was chosen, or nothing.
    std::vector<std::string> run(Window* parent);
};

} // namespace platform
