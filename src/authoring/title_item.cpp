/*
 * Puts the chapters and subtitles of a title's films on one common timeline while the films are
 * encoded. ChapterMarks passes pictures on, and at each one that starts a clip it has
 * TitleContents shift the next film's times by the time of that picture.
 */
#include "authoring/title_item.h"

#include "video/filters/video_filter.h"

#include <algorithm>
#include <set>

TitleContents::TitleContents(std::vector<TitleItem> items) : m_items(std::move(items))
{
    m_chapters.Add(0); // first, so that a full list has it too
    for (const TitleItem& item : m_items) {
        const size_t count = item.subtitles ? item.subtitles->tracks.size() : 0;
        // Adds only the tracks that earlier films lack. After a film with one track, a film with
        // three adds its second and third; the first keeps the language and header it has.
        for (size_t i = m_subtitles->tracks.size(); i < count; i++) {
            const SubtitleTrack& track = item.subtitles->tracks[i];
            m_subtitles->tracks.push_back({track.kind, track.language, track.title, track.header});
        }
    }
}

void TitleContents::OnClipStart(int64_t time)
{
    if (m_next == m_items.size())
        return;
    const TitleItem& item = m_items[m_next++];
    for (const int64_t chapter : item.chapters.GetTimes())
        m_chapters.Add(time + chapter);
    for (size_t i = 0; item.subtitles && i < item.subtitles->tracks.size(); i++) {
        // A copy, because the film's own times must stay as they are.
        for (SubtitleItem subtitle : item.subtitles->tracks[i].items) {
            subtitle.start += time;
            subtitle.end += time;
            m_subtitles->tracks[i].AddItem(std::move(subtitle));
        }
    }
}

std::vector<size_t> TitleContents::FindPictureTracks() const
{
    std::set<size_t> tracks;
    for (const TitleItem& item : m_items)
        for (size_t i = 0; item.subtitles && i < item.subtitles->tracks.size(); i++)
            for (const SubtitleItem& subtitle : item.subtitles->tracks[i].items)
                if (subtitle.image)
                    tracks.insert(i);
    return {tracks.begin(), tracks.end()};
}

namespace {

class ChapterMarks : public LVideoFilter {
public:
    ChapterMarks(const LVideoSource& video, std::shared_ptr<TitleContents> contents)
        : LVideoFilter(video), m_contents(std::move(contents))
    {
    }

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override
    {
        if (!ReadUpstream(progress, frame, wait_milliseconds))
            return false;
        // Has to come before the search below, which needs the chapters of the film that begins
        // here.
        if (frame.GetFlags() & LVideoFrame::kStartsClip)
            m_contents->OnClipStart(frame.GetTime());
        const std::vector<int64_t>& chapters = m_contents->GetChapters().GetTimes();
        // The chapter before the found one is the latest that has begun. With a chapter at 5000
        // and pictures at 4970 and 5010, the second picture is marked, since 5000 > 4970.
        const auto next = std::ranges::upper_bound(chapters, frame.GetTime());
        if (next != chapters.begin() && *(next - 1) > m_last_time)
            frame.SetFlags(frame.GetFlags() | LVideoFrame::kWantsKeyFrame);
        m_last_time = frame.GetTime();
        return true;
    }

private:
    const std::shared_ptr<TitleContents> m_contents;
    // Below 0, so that the chapter at 0 marks the first picture.
    int64_t m_last_time = -1;
};

} // namespace

LVideoSource MarkChapters(const LVideoSource& video, std::shared_ptr<TitleContents> contents)
{
    return LMakeVideoSource<ChapterMarks>(video, std::move(contents));
}
