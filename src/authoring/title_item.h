#pragma once

#include "authoring/chapter_list.h"
#include "films/conversion/clip_sequence.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/subtitle_tracks.h"

#include <memory>
#include <vector>

// A film of a title. Chapters and subtitles count from its own beginning.
struct TitleItem {
    TitleClip clip;
    ChapterList chapters = ChapterList();
    LPtr<SubtitleTrackSet> subtitles = nullptr;
    LFilmLook look = {};
};

// Gathers what the films of a title bring along while they are encoded one after the other. Each run needs a new one.
class TitleContents {
public:
    // Tracks of subtitles can't be added once the encoder has begun: there are as many as the film with most has.
    explicit TitleContents(std::vector<TitleItem> items);

    void OnClipStart(int64_t time); // of the next film, in milliseconds from the title's beginning

    const ChapterList& GetChapters() const { return m_chapters; }
    const LPtr<SubtitleTrackSet>& GetSubtitles() const { return m_subtitles; }

    // The tracks that have pictures, by their numbers.
    std::vector<size_t> FindPictureTracks() const;

private:
    const std::vector<TitleItem> m_items;
    size_t m_next = 0;
    ChapterList m_chapters;
    LPtr<SubtitleTrackSet> m_subtitles = new SubtitleTrackSet;
};

// For the pictures of a title on their way to the encoder: tells the contents when a film begins, and has playback
// begin with the first picture of each chapter.
LVideoSource MarkChapters(const LVideoSource& video, std::shared_ptr<TitleContents> contents);
