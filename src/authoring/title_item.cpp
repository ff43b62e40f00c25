#include "authoring/title_item.h"

#include <set>

TitleContents::TitleContents(std::vector<TitleItem> items) : m_items(std::move(items))
{
    m_chapters.Add(0); // first, so that a full list has it too
    for (const TitleItem& item : m_items) {
        const size_t count = item.subtitles ? item.subtitles->tracks.size() : 0;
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
