#pragma once

#include <atomic>
#include <memory>
#include <mutex>

namespace platform {

// A library that the program doesn't link: it is opened when it is needed, and may be missing.
class LoadedLibrary {
public:
    explicit LoadedLibrary(const char* name);
    ~LoadedLibrary();
    LoadedLibrary(const LoadedLibrary&) = delete;
    LoadedLibrary& operator=(const LoadedLibrary&) = delete;

    struct Symbol {
        void* address;
        template<class Function>
        operator Function*() const
        {
            return reinterpret_cast<Function*>(address);
        }
    };
    Symbol operator()(const char* name);

    bool isComplete = false; // it is there, and so is all that was looked for

private:
    void* m_handle;
};

// The library whose functions such a class names. It is never closed, because threads of its own may still run. Null
// where it is not installed; later calls look again. From any thread.
template<class Library>
const Library* openLibrary()
{
    static std::atomic<const Library*> opened;
    static std::mutex lock;

    if (const Library* library = opened.load(std::memory_order_acquire))
        return library;
    std::lock_guard guard(lock);
    if (!opened) {
        auto library = std::make_unique<Library>();
        if (library->isComplete())
            opened.store(library.release(), std::memory_order_release);
    }
    return opened;
}

// The same for code that is only reached where it is installed.
template<class Library>
const Library& installedLibrary()
{
    return *openLibrary<Library>();
}

} // namespace platform
