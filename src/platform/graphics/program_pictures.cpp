/*
 * Finds the program's pictures by number in a table that is read from the manifest in the resource
 * folder, once, when it is first needed. The table never changes afterwards and is read without a
 * lock. The pictures themselves are loaded singly, when they are asked for.
 */
#include "platform/graphics/program_pictures.h"

#include "platform/base/folders.h"

#include <cstdio>
#include <fstream>
#include <map>
#include <mutex>
#include <sstream>

namespace platform {

namespace {

struct Entry {
    std::string path;
    std::optional<Point> hot_spot;
};

std::map<int, Entry> readManifest()
{
    const std::string folder = resourceFolder() + "/pictures/";
    std::map<int, Entry> entries;
    std::ifstream manifest(folder + "manifest.tsv");
    std::string line;
    std::getline(manifest, line); // the names of the columns
    while (std::getline(manifest, line)) {
        std::istringstream columns(line);
        int number = 0;
        std::string file, skipped;
        Point hot_spot;
        char comma = 0;
        // Columns end at any white space, so each of these five must be a single word.
        columns >> number >> file >> skipped >> skipped >> skipped;
        Entry entry{folder + file, {}};
        // A further column such as 4,7 gives the point (4, 7); without one the entry has no hot
        // spot.
        if (columns >> hot_spot.x >> comma >> hot_spot.y)
            entry.hot_spot = hot_spot;
        // If a number comes twice, its first row counts.
        entries.emplace(number, entry);
    }
    return entries;
}

const std::map<int, Entry>& manifest()
{
    static const std::map<int, Entry> entries = readManifest();
    return entries;
}

} // namespace

// Each picture is kept once it was asked for, and with it the sizes in which it was drawn.
Picture programPicture(int number)
{
    const auto entry = manifest().find(number);
    if (entry == manifest().end()) {
        if (number > 0)
            std::fprintf(stderr, "There is no picture %d.\n", number);
        return {};
    }
    static std::mutex mutex;
    static std::map<int, Picture> pictures;
    // Loading happens under the lock, so two threads don't load the same picture side by side. One
    // that couldn't be loaded stays empty in the map and is tried again at the next call.
    const std::lock_guard lock(mutex);
    Picture& picture = pictures[number];
    if (picture.isEmpty())
        picture = Picture::load(entry->second.path);
    return picture;
}

std::optional<Point> programCursorHotSpot(int number)
{
    const auto entry = manifest().find(number);
    return entry == manifest().end() ? std::nullopt : entry->second.hot_spot;
}

std::vector<int> programPictureNumbers()
{
    std::vector<int> numbers;
    for (const auto& [number, entry] : manifest())
        numbers.push_back(number);
    return numbers;
}

} // namespace platform
