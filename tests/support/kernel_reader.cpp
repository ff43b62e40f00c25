/*
 * Runs a script that mounts images with a real kernel, and splits its output into one listing for
 * each image. ListFolder makes a listing of a local folder to compare with.
 */
#include "support/kernel_reader.h"

#include "support/command.h"

#include <gtest/gtest.h>
#include <sys/wait.h>

void ReadWithKernel(const std::vector<KernelMount>& mounts, std::vector<std::string>& listings)
{
    constexpr int kNotAvailable = 77;
    std::string command = SUPPORT_FOLDER "/kernel-read-images";
    // Each mount becomes one quoted argument of three words, such as 'disc.img udf ro,utf8'.
    for (const KernelMount& mount : mounts)
        command += " '" + mount.image + " " + mount.file_system + " " + mount.options + "'";

    listings.clear();
    FILE* pipe = popen(command.c_str(), "r");
    ASSERT_TRUE(pipe);
    char* line = nullptr;
    size_t capacity = 0;
    while (getline(&line, &capacity, pipe) > 0) {
        const std::string text = line;
        // A marker line opens the next listing; what is printed before the first marker is
        // dropped.
        if (text == "== mounted\n")
            listings.emplace_back();
        else if (text == "== not mounted\n")
            listings.push_back("not mounted");
        else if (!listings.empty())
            listings.back() += text;
    }
    free(line);
    const int status = pclose(pipe);
    // Comes before the checks below, so that a missing emulator skips the test instead of failing
    // it.
    if (WIFEXITED(status) && WEXITSTATUS(status) == kNotAvailable)
        GTEST_SKIP() << "no emulator or kernel to judge with";
    ASSERT_EQ(status, 0) << "the kernel did not get to the end";
    // Lets callers use the same index for mounts and listings.
    ASSERT_EQ(listings.size(), mounts.size());
}

std::string ListFolder(const std::string& path)
{
    return OutputOf("cd '" + path + "' && busybox sh " SUPPORT_FOLDER "/list-tree");
}
