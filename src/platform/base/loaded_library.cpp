/*
 * Opens a library under the plain name given, or else at the path from findComponentLibrary(), and
 * looks up symbols in it; the first missing one turns isComplete false, and later finds don't turn
 * it back.
 */
#include "platform/base/loaded_library.h"

#include "platform/base/components.h"

#include <dlfcn.h>

namespace platform {

LoadedLibrary::LoadedLibrary(const char* name) : m_handle(dlopen(name, RTLD_LAZY | RTLD_LOCAL))
{
    if (const std::string own = m_handle ? "" : findComponentLibrary(name); !own.empty())
        m_handle = dlopen(own.c_str(), RTLD_LAZY | RTLD_LOCAL);
    isComplete = m_handle;
}

LoadedLibrary::~LoadedLibrary()
{
    if (m_handle)
        dlclose(m_handle);
}

LoadedLibrary::Symbol LoadedLibrary::operator()(const char* name)
{
    void* address = m_handle ? dlsym(m_handle, name) : nullptr;
    isComplete = isComplete && address;
    return {address};
}

} // namespace platform
