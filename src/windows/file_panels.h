#pragma once

#include "foundation/texts/string_list.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {
class View;
}

// The desktop's panels for choosing files and folders, over the window of the parent view. Each answers whether the
// person has confirmed; if not, everything stays as it was. The folder is where the panel starts, and afterwards where
// the person has chosen something.
//
// A filter names the kinds of files that can be shown, each with its patterns, and ends each with a zero byte:
//     "Pictures (*.png,*.jpg)\0Texts (*.txt)"sv
// Patterns that shall not be seen follow in a text of their own: "Pictures\0*.png;*.jpg\0Texts\0*.txt\0"sv. An empty
// filter shows all files. Extensions may have their point or not.

// Starts in folder, else in path, else among the documents.
bool LBrowseForFolder(platform::View* parent, std::string& path, std::string_view title, std::string_view prompt = {},
    const std::string& folder = {});

bool LBrowseForFile(platform::View* parent, std::string& path, std::string_view title, std::string& folder,
    std::string_view filter = {}, std::string_view default_extension = {}, std::string_view prompt = {},
    int32_t* filter_index = nullptr); // which kind of file is shown: before and after

bool LBrowseForFiles(platform::View* parent, LStringListTemplate<char>& paths, std::string_view title,
    std::string& folder, std::string_view filter = {}, std::string_view default_extension = {},
    std::string_view prompt = {}, int32_t* filter_index = nullptr);

bool LBrowseForFilesOrFolders(platform::View* parent, LStringListTemplate<char>& paths, std::string_view title,
    std::string& folder, std::string_view filter = {}, std::string_view default_extension = {},
    std::string_view prompt = {});

// The panel proposes the name of path. A missing or an unexpected extension is asked about, and so is replacing a file.
bool LBrowseForSaveFile(platform::View* parent, std::string& path, std::string_view title, std::string& folder,
    std::string_view filter, std::string_view default_extension, int32_t* filter_index = nullptr);
