#pragma once

#include "authoring/movie_manager.h"
#include "discrec/drives/burn_error_code.h"
#include "discrec/filesystems/abstract_file_system.h"
#include "foundation/files/work_folder.h"
#include "foundation/threads/task_progress.h"

#include <string>

// The job that makes a video disc of films, for one burn. Its files go with it.
class LMovieAuthor {
public:
    enum class Kind { Dvd = 1, BluRay = 2 };

    LMovieAuthor() = default;
    LMovieAuthor(const LMovieAuthor&) = delete;
    LMovieAuthor& operator=(const LMovieAuthor&) = delete;

    // Forgets the job before. Its files get a new folder inside the work folder. The section of the settings says how
    // films are encoded.
    void Create(Kind kind, const std::string& work_folder, const std::string& label, const char* section);

    // Also for whoever doesn't wait any longer for the thread that makes them.
    void DeleteFiles() const;

    LMovieManager movie; // what the disc is to hold

    // How it went.
    LAbstractFileSystem disc; // ready to be burned
    BurnErrorCode result;

private:
    friend LTaskResult RunAuthoring(LTaskProgress&, LMovieAuthor&);

    LWorkFolder m_folder; // none when it can't be made; then the result says why
};

// Encodes all films and menus, and writes what else a player needs.
LTaskResult RunAuthoring(LTaskProgress& progress, LMovieAuthor& author);
