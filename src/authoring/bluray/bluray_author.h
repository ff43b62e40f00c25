#pragma once

#include "authoring/bluray/bluray_folder.h"
#include "authoring/movie_manager.h"
#include "authoring/step_progress.h"
#include "discrec/drives/burn_error_code.h"
#include "media/bluray/bluray_clip.h"
#include "video/settings/video_output_settings.h"

#include <string>
#include <vector>

// Makes the files of a Blu-ray disc in an empty folder. Each film is a clip of its own, and one playlist has them all.
class BlurayAuthor {
public:
    BlurayAuthor(const LMovieManager& movie, const std::string& folder);

    LTaskResult Run(LTaskProgress& progress);
    const BurnErrorCode& GetResult() const { return m_result; }

private:
    LTaskResult End(LTaskResult result, std::string_view reason = {});

    LTaskResult MakeClips(DiscSteps& steps);
    LTaskResult MakeClip(LTaskProgress& progress, const TitleItem& film);
    bool WriteDiscStructure();

    const LMovieManager& m_movie;
    const bool m_has_menu;
    BlurayFolder m_folder;
    VideoOutputSettings m_settings;
    BurnErrorCode m_result;

    std::vector<BlurayClip> m_clips;
    std::vector<size_t> m_first_clips; // of each title
};
