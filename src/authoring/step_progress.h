#pragma once

#include "authoring/movie_manager.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/folders.h"
#include "foundation/texts/format.h"
#include "foundation/threads/task_progress.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <string>
#include <utility>

// A step of a disc that is made: all steps move one bar, each by its share of the work, and show their own texts.
class StepProgress : public LSubTaskProgress {
public:
    using LSubTaskProgress::LSubTaskProgress;
    void SetText(std::string_view text, int line) override { m_inner.SetText(text, line); }
};

// Hands each step its part of the bar. Work is measured in milliseconds of film. The steps take hours, and somebody who
// needs room may empty the folder of their files, which is one for temporary data.
class DiscSteps {
public:
    DiscSteps(LTaskProgress& progress, double whole_work, std::string folder = {})
        : m_progress(progress), m_whole_work(whole_work), m_folder(std::move(folder))
    {
    }

    StepProgress Begin(double work)
    {
        NoteFiles();
        const double before = std::exchange(m_done_work, m_done_work + work);
        return StepProgress(m_progress, before / m_whole_work, work / m_whole_work);
    }

    void NoteFiles() { NoteFilesIn(m_folder); }

    // What was there when it was noted, and isn't any more, as people are told; else empty.
    std::string DescribeLoss() const
    {
        std::error_code gone;
        for (const auto& [path, size] : m_files)
            if (std::filesystem::file_size(path, gone) != size)
                return LFormat("\"%s\" was deleted before the disc was complete.", path);
        return {};
    }

private:
    void NoteFilesIn(const std::string& folder)
    {
        LFolderIterator entry;
        for (bool more = !folder.empty() && entry.Open(folder); more; more = entry.Next()) {
            std::error_code failed;
            if (LIsFolder(entry.Path()))
                NoteFilesIn(entry.Path());
            else if (const uintmax_t size = std::filesystem::file_size(entry.Path(), failed); !failed)
                m_files.emplace(entry.Path(), size);
        }
    }

    LTaskProgress& m_progress;
    const double m_whole_work;
    const std::string m_folder;
    std::map<std::string, uintmax_t> m_files;
    double m_done_work = 0;
};

inline double FindFilmWork(const TitleItem& film)
{
    return double(std::max<int64_t>(film.clip.duration, 1000));
}

inline double FindFilmWork(const AuthoringItem& title)
{
    double work = 0;
    for (const TitleItem& film : title.items)
        work += FindFilmWork(film);
    return work;
}

inline double FindMenuWork(const AuthoringItem& title)
{
    constexpr double kPage = 10'000;
    return kPage * double(title.pages.size());
}
