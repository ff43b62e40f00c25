/*
 * Watches folders with inotify and reports the full path of each new name. One Watch is shared by
 * all folders; it maps inotify's watch numbers back to folder names, and the loop calls its read
 * whenever events are there.
 */
#include "platform/base/arrivals.h"

#include "platform/base/descriptor.h"

#include <map>
#include <memory>
#include <sys/inotify.h>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

struct Watch {
    Descriptor events = Descriptor(inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
    std::map<int, std::string> folders = {};
    std::function<void(std::string path)> arrived;

    void read()
    {
        alignas(inotify_event) char bytes[1 << 14];
        const ssize_t size = ::read(events.number(), bytes, sizeof bytes);
        // Events have different lengths, as the name follows the fixed part and len counts its
        // padding too. A failed read gives -1 and skips the loop.
        for (ssize_t at = 0; at < size;) {
            const auto* const event = reinterpret_cast<const inotify_event*>(bytes + at);
            if (const auto folder = folders.find(event->wd); folder != folders.end() && event->len > 0)
                arrived(folder->second + "/" + event->name);
            at += sizeof(inotify_event) + event->len;
        }
    }
};

} // namespace

Token watchArrivals(const std::set<std::string>& folders, std::function<void(std::string path)> arrived)
{
    const auto watch = std::make_shared<Watch>();
    watch->arrived = std::move(arrived);
    for (const std::string& folder : folders)
        if (const int number = inotify_add_watch(watch->events.number(), folder.c_str(), IN_CREATE | IN_MOVED_TO);
            number >= 0)
            watch->folders[number] = folder;
    if (watch->folders.empty())
        return nullptr;
    // The callback's copy of the pointer keeps the Watch and its descriptor alive after this
    // function returns.
    return watchReadable(watch->events.number(), [watch] { watch->read(); });
}

} // namespace platform
