#pragma once

#include <string>
#include <string_view>

// Parts of a path. Only "/" separates: a backslash may stand in a name.
std::string LMakePath(std::string_view folder, std::string_view name, std::string_view extension = {});
std::string LGetFolderFromPath(std::string_view path);   // "/" for a path right under the root, empty without a folder
std::string LGetFileNameFromPath(std::string_view path); // the last part
std::string LGetFileTitle(std::string_view path);        // the last part without its extension
std::string LGetFileExtension(std::string_view path);    // ".mp3", or empty
std::string LChangeExtension(std::string_view path, std::string_view extension);
std::string LGetRootFolder(std::string_view path); // "/media" of "/media/disc/file"

// The path of a file, or of the folder itself, once the folder is another one. What lies elsewhere stays as it is.
std::string LReplaceFolder(const std::string& path, const std::string& folder, const std::string& new_folder);

// Paths inside templates, which may have been written elsewhere: "\" separates too, "./" and "../" count from base.
std::string LMakeAbsolutePath(std::string_view base, std::string_view path, std::string_view extension = {});

// The first of name, name_0, name_1 ... that does not exist in the folder.
std::string LMakeUniquePath(const std::string& folder, std::string_view name, std::string_view extension);

// Without control characters, colons, slashes and points in front; empty when nothing is left.
std::string LMakeValidFileName(std::string_view text);

bool LWildcardMatch(std::string_view pattern, std::string_view name); // "*" any run, "?" any one byte
