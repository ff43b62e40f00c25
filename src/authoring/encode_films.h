#pragma once

#include "authoring/title_item.h"
#include "films/conversion/video_conversion.h"
#include "foundation/files/work_folder.h"

// Films of a title that are encoded into one file, one after the other.
struct FilmsToEncode {
    std::shared_ptr<TitleContents> contents = nullptr;
    VideoConversionJob conversion = {}; // what it tells, and how it went
    std::vector<TitleClip> clips = {};
    std::vector<LWorkFolder> folders = {}; // that lead to those that have gone
    bool is_open = false;                  // its only film, with all files
};

LTaskResult OpenFilms(
    LTaskProgress& progress, const std::vector<TitleItem>& items, int32_t sample_rate, FilmsToEncode& films);

LTaskResult EncodeFilms(LTaskProgress& progress, FilmsToEncode& films, const std::string& path,
    const VideoOutputSettings& settings, const FilmExtras& extras);
