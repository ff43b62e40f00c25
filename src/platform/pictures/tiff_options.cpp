#include "platform/pictures/tiff_options.h"

#include "platform/base/memory.h"

#include <tiffio.h>

std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> platform::safeTiffOptions()
{
    constexpr TIFFErrorHandlerExtR silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(), TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), silent, nullptr);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), silent, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t(availableMemory() / 2));
    return options;
}
