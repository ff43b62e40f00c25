#pragma once

#include <string>
#include <string_view>

// Libraries and programs that Orvelle uses when the system has them.
namespace platform {

struct Component {
    std::string path;    // the library to load or the program to run; empty when it is missing
    std::string package; // the Debian package that brings it; empty for a component that nobody knows
};

Component findComponent(std::string_view name);

} // namespace platform
