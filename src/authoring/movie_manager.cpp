#include "authoring/movie_manager.h"

AuthoringItem& LMovieManager::GetTitleSet(int number)
{
    const size_t index = number >= 1 && number <= kMostTitles ? number - 1 : 0;
    if (m_titles.size() <= index)
        m_titles.resize(index + 1);
    return m_titles[index];
}
