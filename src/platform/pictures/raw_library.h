/*
 * Loads LibRaw at run time and holds pointers to the functions that the decoder calls, with their
 * types taken from LibRaw's own header.
 */
#pragma once

#include "platform/base/loaded_library.h"

#include <string>

#include <libraw/libraw.h>

namespace platform {

// LibRaw's functions under their own names. It is opened when a picture needs it.
class RawLibrary {
    // The number comes from the header this is built with, because raw_decoder.cpp reads LibRaw's
    // structs directly and their layout has to match. The member stands first because those below
    // are initialised through it, in the order of declaration.
    LoadedLibrary m_file{("libraw_r.so." + std::to_string(LIBRAW_SHLIB_CURRENT)).c_str()};

public:
    decltype(&::libraw_init) libraw_init = m_file("libraw_init");
    decltype(&::libraw_close) libraw_close = m_file("libraw_close");
    decltype(&::libraw_recycle) libraw_recycle = m_file("libraw_recycle");
    decltype(&::libraw_open_buffer) libraw_open_buffer = m_file("libraw_open_buffer");
    decltype(&::libraw_adjust_sizes_info_only) libraw_adjust_sizes_info_only = m_file("libraw_adjust_sizes_info_only");
    decltype(&::libraw_set_progress_handler) libraw_set_progress_handler = m_file("libraw_set_progress_handler");
    decltype(&::libraw_unpack) libraw_unpack = m_file("libraw_unpack");
    decltype(&::libraw_dcraw_process) libraw_dcraw_process = m_file("libraw_dcraw_process");
    decltype(&::libraw_dcraw_make_mem_image) libraw_dcraw_make_mem_image = m_file("libraw_dcraw_make_mem_image");
    decltype(&::libraw_dcraw_clear_mem) libraw_dcraw_clear_mem = m_file("libraw_dcraw_clear_mem");

    bool isComplete() const { return m_file.isComplete; }
};

inline constexpr auto& libRaw = installedLibrary<RawLibrary>;

} // namespace platform
