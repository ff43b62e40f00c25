/*
 * Opens libheif at run time and keeps pointers to those of its functions that the HEIF decoder and
 * encoder call. Creating a HeifLibrary opens the file first and then looks up one function after
 * the other by name. Callers begin with openLibrary<HeifLibrary>() and give up when it answers
 * false; after that they reach the functions through libHeif().
 */
#pragma once

#include "platform/base/loaded_library.h"

#include <libheif/heif.h>

namespace platform {

// libheif's functions under their own names. It brings three decoders of films along, so it is opened only when a
// picture needs it.
class HeifLibrary {
    // Has to stay the first member: members are initialised in the order of their declaration, and
    // all the pointers below are looked up through this one.
    LoadedLibrary m_file{"libheif.so.1"};

public:
    // The type comes from libheif's header, so the compiler checks the arguments of each call.
    // Inside decltype the function is only named, not used, which needs no linking. The leading ::
    // means the global function, not the member of the same name. The text in quotes is not
    // checked by the compiler: it has to be exactly the name that the library exports. A further
    // function needs a line of the same kind.
    decltype(&::heif_context_alloc) heif_context_alloc = m_file("heif_context_alloc");
    decltype(&::heif_context_free) heif_context_free = m_file("heif_context_free");
    decltype(&::heif_context_read_from_reader) heif_context_read_from_reader = m_file("heif_context_read_from_reader");
    decltype(&::heif_context_get_primary_image_handle) heif_context_get_primary_image_handle =
        m_file("heif_context_get_primary_image_handle");
    decltype(&::heif_context_set_maximum_image_size_limit) heif_context_set_maximum_image_size_limit =
        m_file("heif_context_set_maximum_image_size_limit");
    decltype(&::heif_context_get_encoder_for_format) heif_context_get_encoder_for_format =
        m_file("heif_context_get_encoder_for_format");
    decltype(&::heif_context_encode_image) heif_context_encode_image = m_file("heif_context_encode_image");
    decltype(&::heif_context_write) heif_context_write = m_file("heif_context_write");
    decltype(&::heif_decode_image) heif_decode_image = m_file("heif_decode_image");
    decltype(&::heif_decoding_options_alloc) heif_decoding_options_alloc = m_file("heif_decoding_options_alloc");
    decltype(&::heif_decoding_options_free) heif_decoding_options_free = m_file("heif_decoding_options_free");
    decltype(&::heif_encoder_release) heif_encoder_release = m_file("heif_encoder_release");
    decltype(&::heif_encoder_set_lossy_quality) heif_encoder_set_lossy_quality =
        m_file("heif_encoder_set_lossy_quality");
    decltype(&::heif_image_create) heif_image_create = m_file("heif_image_create");
    decltype(&::heif_image_release) heif_image_release = m_file("heif_image_release");
    decltype(&::heif_image_add_plane) heif_image_add_plane = m_file("heif_image_add_plane");
    decltype(&::heif_image_get_plane) heif_image_get_plane = m_file("heif_image_get_plane");
    decltype(&::heif_image_get_plane_readonly) heif_image_get_plane_readonly = m_file("heif_image_get_plane_readonly");
    decltype(&::heif_image_get_primary_width) heif_image_get_primary_width = m_file("heif_image_get_primary_width");
    decltype(&::heif_image_get_primary_height) heif_image_get_primary_height = m_file("heif_image_get_primary_height");
    decltype(&::heif_image_is_premultiplied_alpha) heif_image_is_premultiplied_alpha =
        m_file("heif_image_is_premultiplied_alpha");
    decltype(&::heif_image_handle_get_width) heif_image_handle_get_width = m_file("heif_image_handle_get_width");
    decltype(&::heif_image_handle_get_height) heif_image_handle_get_height = m_file("heif_image_handle_get_height");
    decltype(&::heif_image_handle_get_luma_bits_per_pixel) heif_image_handle_get_luma_bits_per_pixel =
        m_file("heif_image_handle_get_luma_bits_per_pixel");
    decltype(&::heif_image_handle_has_alpha_channel) heif_image_handle_has_alpha_channel =
        m_file("heif_image_handle_has_alpha_channel");
    decltype(&::heif_image_handle_release) heif_image_handle_release = m_file("heif_image_handle_release");

    // Passes on what m_file has noted, after the constructor has gone through all the names above.
    bool isComplete() const { return m_file.isComplete; }
};

// Another name for installedLibrary<HeifLibrary>, so that calls read
// libHeif().heif_image_release(image).
inline constexpr auto& libHeif = installedLibrary<HeifLibrary>;

} // namespace platform
