#pragma once

#include "foundation/threads/notifications.h"
#include "media/bluray/bluray_clip.h"
#include "media/dvd/vobu_table.h"
#include "media/output/pass_stats.h"
#include "media/output/sub_picture_source.h"
#include "media/reader/film_packets.h"
#include "sound/sound_writer.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/subtitle_tracks.h"
#include "video/sources/video_writer.h"

#include <memory>
#include <string>

// What the author of a disc has to say about the encoding of a film.
struct FilmExtras {
    // A film may be encoded twice: the first time only to learn where it needs more and where less. Then no file is
    // written. What was learnt belongs to the caller and goes into the second pass.
    int pass = 0; // 1 and 2; 0 for one only
    PassStats* stats = nullptr;

    // The film whose pictures are written, when they go into a film file as they are.
    std::shared_ptr<FilmPackets> packets = nullptr;

    LPtr<SubtitleTrackSet> subtitles = nullptr;               // of a film file
    std::shared_ptr<SubPictureSource> sub_pictures = nullptr; // of a DVD
    VobuTable* vobus = nullptr;        // of a DVD. With it, FFmpeg puts the film together and this is filled in
    BlurayClip* clip = nullptr;        // filled in when the clip is finished
    LNotifyAddress progress = nullptr; // hears how many bytes are written
};

// A film as it comes, and the file that it is to become.
struct FilmToWrite {
    std::string path;
    VideoOutputSettings settings;
    FilmExtras extras = {};
    LVideoDescription pictures = {};
    int32_t sample_rate = 0; // of its sound; 0 without any
    uint8_t channels = 0;
};

// The two ends of a film file that is being made. The sound's is finished first, the pictures' closes the file.
struct LFilmWriters {
    LVideoWriterPtr video;
    LPtr<LSoundWriter> sound = nullptr; // for a film without any
};

// Makes both, as the settings say. The writers tell which pictures and which sound they want.
//
// Where something fails both are writers that have failed, and the one of the pictures says why; it has nothing to say
// after a cancel.
LFilmWriters OpenAudioVideoOutput(LTaskProgress& progress, FilmToWrite film);
