#pragma once

#include "platform/graphics/geometry.h"
#include "platform/graphics/picture.h"

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace platform {

class View;

// How far another program says that it is with the files that it has promised. Some say "done" at once, and write them
// afterwards.
enum class Saving { underway, done, failed };

// What is being dragged over one of our views, from this program or another one.
struct Drag {
    Point location;                                           // in points of the window's content
    std::shared_ptr<View> source;                             // null when it comes from another program
    std::vector<std::string> files;                           // the paths of local files
    std::vector<std::string> types;                           // in which the data can be had, as MIME types
    std::function<std::string(const std::string& type)> data; // only during the call that gets this drag
    // Null, unless another program promises files that it has not written yet. Asked for during the drop, it writes
    // them into the folder once the drag has ended, and what is returned follows it; null when it will not.
    std::function<std::shared_ptr<const std::atomic<Saving>>(const std::string& folder)> savePromisedFiles = {};
    int promisingProcess = 0;                // 0 when that program doesn't tell
    std::vector<std::string> addresses = {}; // of files that lie elsewhere, as on a server or a phone
};

// What a view gives away. The data is made when somebody asks for it.
struct DragOffer {
    std::vector<std::string> files;
    std::string type;
    std::function<std::string()> data;
    Picture picture; // shown at the pointer
};

// To be called while the mouse is dragged in the source. Returns when the user has let go: true when somebody took it.
bool drag(View& source, const DragOffer& offer);

std::shared_ptr<View> dragSource(); // of what is dragged now; null for nothing, and for another program's

} // namespace platform
