#pragma once

#include "discrec/writejobs/audio_track.h"
#include "discrec/writejobs/disc_burn_job.h"
#include "discrec/writejobs/disc_music.h"
#include "foundation/threads/task_progress.h"

#include <cstdint>
#include <string>
#include <vector>

// A music CD.
class AudioCdBurnJob : public DiscBurnJob {
public:
    AudioCdBurnJob() = default;
    explicit AudioCdBurnJob(std::vector<LAudioCDTrack> songs) : tracks(std::move(songs))
    {
        for (const LAudioCDTrack& track : tracks)
            sources.push_back(track.path);
    }
    void SetAlbum(std::string title, std::string artist)
    {
        album_title = std::move(title);
        album_artist = std::move(artist);
    }

    std::vector<LAudioCDTrack> tracks;
    std::string album_title, album_artist;
    int normalize_level = 0; // in percent of full scale; 0: as the songs are

    // The songs, once they are decoded: further copies are ready at once. For a copy of another disc it is the sound of
    // that one, with its texts and marks.
    DiscMusic music;
    DecodeSettings decoded_for;
    std::vector<uint8_t> copied_texts; // packs of 18 bytes
    std::vector<bool> copied_emphasis; // of each track
    bool IsCopy() const { return tracks.empty(); }
};

// What WriteAudioCd does first, before the disc is touched: looks at it, and decodes the songs unless that has been
// done for these settings.
LTaskResult PrepareMusic(LTaskProgress& progress, AudioCdBurnJob& job);

// Writes one copy, and compares it with what was written when the settings say so. The disc is good only when the
// answer is Done; the entries of the result are remarks then. When the person cancels the comparison the answer is
// Cancelled with the result kVerificationFailed: the disc has been written then.
LTaskResult WriteAudioCd(LTaskProgress& progress, AudioCdBurnJob& job);
