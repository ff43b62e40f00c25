#pragma once

#include <string>
#include <string_view>

// Libraries and programs that Orvelle uses when the system has them, or when they lie in a folder "components" that
// came with the program, or in that of the components that were downloaded.
namespace platform {

struct Component {
    std::string path;    // the library to load or the program to run; empty when it is missing
    std::string package; // the Debian package that brings it; empty for a component that nobody knows
};

Component findComponent(std::string_view name);

// Why a component's libraries can't be opened: a file is damaged, or lacks another one. Empty when they can.
std::string whyNotOpened(std::string_view component);

// Each has a folder of its name there.
std::string downloadedComponentsFolder();

// A library that belongs to a component outside the system's folders; empty when there is none.
std::string findComponentLibrary(std::string_view file);

} // namespace platform
