#pragma once

#include "authoring/dvd/dvd_navigation.h"
#include "authoring/dvd/encode_title.h"
#include "authoring/dvd/ifo_files.h"
#include "authoring/step_progress.h"
#include "discrec/drives/burn_error_code.h"

#include <string>

// Makes the files of a DVD in its VIDEO_TS folder.
class DvdAuthor {
public:
    DvdAuthor(const LMovieManager& movie, const std::string& folder);

    // The VOB files of the titles are there already. Nothing is encoded, only told to players anew.
    void KeepVobFiles() { m_keeps_vob_files = true; }

    LTaskResult Run(LTaskProgress& progress);
    const BurnErrorCode& GetResult() const { return m_result; }

private:
    LTaskResult Fail(std::string_view reason = {});
    LTaskResult End(LTaskResult result, std::string_view reason);
    void RemoveOldTables() const;

    const AuthoringItem& FindItem(int title) const // 0: the disc itself
    {
        return title == 0 ? m_movie.GetDiscTitleSet() : m_movie.GetTitles()[title - 1];
    }
    LTaskResult MakeTitle(DiscSteps& steps, int number);
    LTaskResult MakeMenus(DiscSteps& steps, DvdNavigation& navigation);
    LTaskResult MakeMenu(LTaskProgress& progress, DvdNavigation& navigation, int title);
    void ConnectTitles(const DvdNavigation& navigation);
    LTaskResult WriteTables(const DvdCommand& first);
    LTaskResult WriteTable(const std::string& name, const IfoTable& table);

    const LMovieManager& m_movie;
    const std::string m_folder;
    const VideoOutputSettings m_settings;
    bool m_keeps_vob_files = false;
    BurnErrorCode m_result;

    DvdMenu m_menu;
    std::vector<DvdTitleSet> m_title_sets;
};
