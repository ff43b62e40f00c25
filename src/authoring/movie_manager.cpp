/*
 * Makes titles when they are asked for, and loads encoder settings suited to the first film.
 */
#include "authoring/movie_manager.h"

AuthoringItem& LMovieManager::GetTitleSet(int number)
{
    // Number 3 is index 2; 0 and 100 both become index 0.
    const size_t index = number >= 1 && number <= kMostTitles ? number - 1 : 0;
    if (m_titles.size() <= index)
        m_titles.resize(index + 1);
    return m_titles[index];
}

VideoOutputSettings LMovieManager::LoadSettings() const
{
    VideoOutputSettings settings;
    settings.LoadSection(is_blu_ray ? VideoFormat::M2ts : VideoFormat::Vob, settings_section);
    if (!m_titles.empty() && !m_titles[0].items.empty())
        settings.SuitFilm(m_titles[0].items[0].look);
    return settings;
}
