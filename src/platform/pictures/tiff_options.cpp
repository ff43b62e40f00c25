/*
 * Makes the options with which both the TIFF decoder and the encoder open their files.
 */
#include "platform/pictures/tiff_options.h"

#include "platform/base/memory.h"
#include "platform/pictures/tiff_library.h"

std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> platform::safeTiffOptions()
{
    // Returning 1 tells libtiff that the message is dealt with, so its global handler does not
    // print it either.
    constexpr TIFFErrorHandlerExtR silent = [](TIFF*, void*, const char*, const char*, va_list) { return 1; };
    std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(
        libTiff().TIFFOpenOptionsAlloc(), libTiff().TIFFOpenOptionsFree);
    libTiff().TIFFOpenOptionsSetErrorHandlerExtR(options.get(), silent, nullptr);
    libTiff().TIFFOpenOptionsSetWarningHandlerExtR(options.get(), silent, nullptr);
    // This limits each single allocation, not their sum.
    libTiff().TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), tmsize_t(availableMemory() / 2));
    return options;
}
