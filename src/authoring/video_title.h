#pragma once

#include "authoring/chapter_list.h"
#include "foundation/files/file_state.h"
#include "foundation/texts/format.h"
#include "video/settings/video_output_settings.h"

#include <cstdint>
#include <string>
#include <vector>

// One film of a video disc.
struct VideoTitleEntry {
    struct FurtherFile { // in which the film of a DVD goes on
        std::string path;
        uint64_t size;
        LListedFile listed = {};
    };

    VideoTitleEntry() { chapters.Add(0); }
    std::string ChapterSummary() const { return LFormat("%d Chapters set", chapters.GetCount()); }

    std::string path;
    std::string name;     // in the list
    int64_t duration = 0; // milliseconds
    uint64_t size = 0;    // of the file
    LListedFile listed;
    std::vector<FurtherFile> further_files;
    LFilmLook look;
    ChapterList chapters;
};
