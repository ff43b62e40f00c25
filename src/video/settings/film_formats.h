#pragma once

#include "video/settings/codecs.h"

#include <span>

// What a film is written as. The numbers are used in settings and by other rooms.
enum class VideoFormat : int32_t {
    None = -1,
    Avi,
    Wmv,
    Mpg,
    ThreeGp,
    Mp4,
    Mov,
    Flv,
    Vob, // DVD-Video
    Dpg,
    Swf,
    Rm,
    Gif,
    Dv,
    M2ts, // Blu-ray
    Hls,
    Mkv,
    Ogg,
    WebM,
    M4v,
    DivX,
    Xvid,
    Amv,
};

// The formats that differ only in their codecs share their other settings, and the dialog for them.
struct CodecChoice {
    const char* key = nullptr;        // in the names of their settings
    int32_t video_codec = kCodecNone; // that they begin with
    int32_t audio_codec = kCodecNone;
    std::span<const int32_t> video_codecs = {}; // that a person chooses from
    std::span<const int32_t> audio_codecs = {};
    bool can_be_lossless = false; // pictures may stay as they are
    bool has_large_bitrates = false;
};

// What there is to know of a format: a new one is a row of the table in film_formats.cpp. What its settings mean to the
// encoders stands in VideoOutputSettings::GetEncoderParams.
struct FilmFormat {
    VideoFormat format = VideoFormat::None;
    const char* title = "";      // of the dialog for its settings
    const char* muxer = nullptr; // FFmpeg's name for the kind of file; null for what our own writers make
    CodecChoice codecs = {};

    bool HasCodecChoice() const { return codecs.key; }
};

const FilmFormat& GetFilmFormat(VideoFormat format); // an empty one, when nothing is known of it
