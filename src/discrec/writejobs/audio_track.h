#pragma once

#include "audioformats/raw_audio.h"
#include "foundation/files/file_state.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

struct Mp3File;

// One track of an audio CD or MP3 disc. Whoever needs its sound opens the file again: a thousand open songs would be
// too many, and a stick with open files can't be taken out.
struct LAudioCDTrack {
    std::string path;
    std::string name; // in the list; on an MP3 disc that of the file
    std::string title;
    std::string artist;
    std::string genre;
    bool has_own_texts = false;                     // a person's, not those of the file
    LSoundTime duration = 0;                        // milliseconds
    uint64_t size = 0;                              // of the file
    LListedFile listed = {};                        // as it was then
    bool is_mp3 = false;                            // as its name says and as it sounds
    std::optional<LRawAudioFormat> raw_format = {}; // what was told of a file that doesn't tell it itself
    std::shared_ptr<const Mp3File> mp3 = {};        // what an MP3 disc holds in its place, see mp3_file.h

    void SetTexts(const std::string& new_title, const std::string& new_artist, const std::string& new_genre)
    {
        has_own_texts |= title != new_title || artist != new_artist || genre != new_genre;
        title = new_title;
        artist = new_artist;
        genre = new_genre;
    }
};
