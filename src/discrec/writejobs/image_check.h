#pragma once

#include <string>

// What speaks against writing an image file to a disc, because of what it says about itself.
struct ImageFault {
    std::string reason;       // with the file's name; empty: nothing
    bool is_hopeless = false; // no computer could read the disc; else some of it
};

ImageFault FindImageFault(const std::string& path);
