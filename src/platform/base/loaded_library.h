#pragma once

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

} // namespace platform
