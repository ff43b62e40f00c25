/*
 * Loads a file into the children of a node and writes the children to a file, each time with the
 * whole text in memory.
 */
#include "foundation/containers/allocation.h"
#include "foundation/files/file.h"
#include "foundation/xml/xml_node.h"

#include <sys/stat.h>

LTaskResult LXmlNode::LoadFile(LTaskProgress& progress, const std::string& path, std::string& error)
{
    constexpr uint64_t kMemoryPerByte = 20; // a tree is that much larger than its text

    struct stat file;
    if (stat(path.c_str(), &file) != 0) {
        error = LFormat("File does not exist: %s", path);
        return LTaskResult::Failed;
    }
    // A file of 100 MB is refused unless more than 2 GB are available.
    if (kMemoryPerByte * uint64_t(file.st_size) >= LGetAvailableMemory()) {
        error = LFormat("Not enough memory available to load %s", path);
        return LTaskResult::Failed;
    }
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;

    std::string text;
    if (!LReadTextFile(path, text)) {
        error = LFormat("Cannot open xml file: %s", path);
        return LTaskResult::Failed;
    }
    // Failures up to here leave the old children in place; Parse replaces them.
    return Parse(text, error, &progress);
}

bool LXmlNode::SaveToFile(LFile& file) const
{
    std::string text;
    // The node stands for the document, so its own name isn't written.
    for (const LXmlNode* child = FirstChild(); child; child = child->NextSibling())
        child->Write(text);
    return file.WriteString(text);
}
