#pragma once

#include <string>
#include <vector>

// One image, or copy of a disc, for a real Linux kernel to mount.
struct KernelMount {
    std::string image;
    std::string file_system; // udf or iso9660
    std::string options;     // "ro,utf8", "ro,nojoliet" ...
};

// Starts the kernel once and puts into listings what it finds in each image: the same lines as ListFolder, or "not
// mounted". Skips the test where no emulator or kernel can be had; ask IsSkipped afterwards.
void ReadWithKernel(const std::vector<KernelMount>& mounts, std::vector<std::string>& listings);

// Folders, and the size and checksum of files, a line for each.
std::string ListFolder(const std::string& path);
