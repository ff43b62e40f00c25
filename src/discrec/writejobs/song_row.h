#pragma once

#include "discrec/writejobs/audio_track.h"
#include "foundation/files/kept_file.h"
#include "foundation/threads/task_progress.h"
#include "sound/sound_source.h"

#include <deque>
#include <memory>
#include <vector>

// The songs of a disc, opened one after the other, as the disc wants their sound. Where they go on without a pause,
// neighbours of one format are one sound before it is converted and limited: each alone would begin and end as if there
// were silence around it, which ticks.
class SongRow {
public:
    SongRow(const std::vector<LAudioCDTrack>& tracks, bool without_pause)
        : m_tracks(tracks), m_without_pause(without_pause)
    {
    }

    struct Song {
        LTaskResult result; // of opening it
        LKeptFile file;
        LSoundSource source = {};
    };
    // To be read to its end before the next one.
    Song OpenNext(LTaskProgress& progress);

private:
    class JoinedFiles;
    class PartOfRow;
    struct File {
        LTaskResult result;
        LKeptFile kept;
        LSoundSource source = {};
        std::shared_ptr<JoinedFiles> files = {}; // null when it stands alone
        LSoundSource row = {};                   // those files as the disc wants them
        LSoundTime start = 0;                    // in the files
        LSoundTime end = 0;
    };

    void OpenFile(LTaskProgress& progress);
    bool IsNextNeeded() const;

    const std::vector<LAudioCDTrack>& m_tracks;
    const bool m_without_pause;
    size_t m_opened = 0;
    std::deque<File> m_files; // the song that is read, and those behind it that are open already
};
