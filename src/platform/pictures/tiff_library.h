/*
 * Loads libtiff at run time and holds pointers to the functions that the TIFF decoder, the encoder
 * and their options use. The types come from tiffio.h. Callers go through libTiff(), once
 * openLibrary<TiffLibrary>() has succeeded.
 */
#pragma once

#include "platform/base/loaded_library.h"

#include <tiffio.h>

namespace platform {

// libtiff's functions under their own names. It is opened when a picture needs it.
class TiffLibrary {
    // Members are initialised in the order of declaration and each pointer below is looked up
    // through this one, so it has to stay first. The number is that of the binary interface, which
    // has to fit tiffio.h.
    LoadedLibrary m_file{"libtiff.so.6"};

public:
    decltype(&::TIFFClientOpenExt) TIFFClientOpenExt = m_file("TIFFClientOpenExt");
    decltype(&::TIFFClose) TIFFClose = m_file("TIFFClose");
    decltype(&::TIFFFlush) TIFFFlush = m_file("TIFFFlush");
    // This one and TIFFSetField take variable arguments, so the compiler does not check what is
    // passed: the caller has to give the types that libtiff expects for each tag.
    decltype(&::TIFFGetFieldDefaulted) TIFFGetFieldDefaulted = m_file("TIFFGetFieldDefaulted");
    decltype(&::TIFFSetField) TIFFSetField = m_file("TIFFSetField");
    decltype(&::TIFFIsTiled) TIFFIsTiled = m_file("TIFFIsTiled");
    decltype(&::TIFFStripSize64) TIFFStripSize64 = m_file("TIFFStripSize64");
    decltype(&::TIFFTileSize64) TIFFTileSize64 = m_file("TIFFTileSize64");
    decltype(&::TIFFDefaultStripSize) TIFFDefaultStripSize = m_file("TIFFDefaultStripSize");
    decltype(&::TIFFWriteScanline) TIFFWriteScanline = m_file("TIFFWriteScanline");
    decltype(&::TIFFRGBAImageOK) TIFFRGBAImageOK = m_file("TIFFRGBAImageOK");
    decltype(&::TIFFRGBAImageBegin) TIFFRGBAImageBegin = m_file("TIFFRGBAImageBegin");
    decltype(&::TIFFRGBAImageGet) TIFFRGBAImageGet = m_file("TIFFRGBAImageGet");
    decltype(&::TIFFRGBAImageEnd) TIFFRGBAImageEnd = m_file("TIFFRGBAImageEnd");
    decltype(&::TIFFOpenOptionsAlloc) TIFFOpenOptionsAlloc = m_file("TIFFOpenOptionsAlloc");
    decltype(&::TIFFOpenOptionsFree) TIFFOpenOptionsFree = m_file("TIFFOpenOptionsFree");
    decltype(&::TIFFOpenOptionsSetErrorHandlerExtR) TIFFOpenOptionsSetErrorHandlerExtR =
        m_file("TIFFOpenOptionsSetErrorHandlerExtR");
    decltype(&::TIFFOpenOptionsSetWarningHandlerExtR) TIFFOpenOptionsSetWarningHandlerExtR =
        m_file("TIFFOpenOptionsSetWarningHandlerExtR");
    decltype(&::TIFFOpenOptionsSetMaxSingleMemAlloc) TIFFOpenOptionsSetMaxSingleMemAlloc =
        m_file("TIFFOpenOptionsSetMaxSingleMemAlloc");

    bool isComplete() const { return m_file.isComplete; }
};

inline constexpr auto& libTiff = installedLibrary<TiffLibrary>;

} // namespace platform
