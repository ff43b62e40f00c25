#pragma once

#include "compilation/compilation.h"
#include "foundation/person.h"

#include <functional>
#include <optional>

// The one road by which files enter the compilation.
struct AddFilesJob {
    std::vector<std::string> paths; // of files and folders
    std::string title = "Add Files";
    bool takes_what_suits = false;     // the disc; nobody misses the others
    std::optional<size_t> row = {};    // tracks go before the one that is there now; nothing: at the end
    LFileSystemNode* folder = nullptr; // of a data disc; null: its root
    // Asks how sound lies in files that don't tell it, for a section of the settings. False: not this file.
    std::function<bool(std::string_view section)> choose_raw_format = {};
    bool* tell_no_more = nullptr;           // of files that don't suit the disc, once the person has said so
    bool* has_missing = nullptr;            // is set when some can't be read, which the person is told
    LFileSystemNode** last_added = nullptr; // is set to the last one of the paths, on data discs
};

// Tells at its end what was left out.
LTaskResult AddFiles(LPerson& person, Compilation& compilation, const AddFilesJob& job);

// An empty one, which lies on no computer. Null when the person doesn't want it there.
LFileSystemNode* AddNewFolder(LPerson& person, Compilation& compilation, LFileSystemNode& parent);

// For projects, which tell more of each file: the file becomes the last row, without an MP3 file. False when it can't.
struct ProjectSong {
    std::string title = {}, artist = {}, genre = {}; // empty: as the file tells them
    std::optional<LRawAudioFormat> raw_format = {}; // of a file that doesn't tell it
    uint64_t size = 0;                              // of the file; another disc may have one of the same path
};
bool AddRow(LPerson& person, Compilation& compilation, LTaskProgress& progress, const std::string& path,
    const ProjectSong& song = {});

// By how much the song or film is longer than when it was added, in milliseconds; below 0 when it is shorter.
LTaskResult MeasureGrowth(LPerson& person, const DiscContent& content, size_t row, int64_t& growth);

// After the row's file was changed by another program: takes its new length and size. The row keeps its names.
LTaskResult ReopenRow(LTaskProgress& progress, Compilation& compilation, size_t row);

// Whether a file of a DVD is there already, as part of a film that began in another one.
bool HasFilmThatGoesOnIn(LTaskProgress& progress, const DiscContent& content, const std::string& dvd_file);

bool IsAudioCdFull(const DiscContent& content);
