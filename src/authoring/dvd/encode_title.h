#pragma once

#include "authoring/dvd/nav_packs.h"
#include "authoring/title_item.h"
#include "video/settings/video_output_settings.h"

// Encodes the films of a title, one after the other, into its VOB files.
struct EncodeTitleJob {
    const std::vector<TitleItem>& items;
    VobFiles files;
    const VideoOutputSettings& settings;

    // How it went.
    ChapterList chapters = ChapterList(); // of the whole title
    int sub_pictures = 0;                 // streams
    std::string failure_reason = {};
};

LTaskResult EncodeTitle(LTaskProgress& progress, EncodeTitleJob& job);

// For VOB files that are there already: only finds out what the job tells of them.
void TakeFinishedTitle(EncodeTitleJob& job);
