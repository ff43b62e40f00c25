#pragma once

#include "authoring/chapter_list.h"
#include "authoring/dvd/dvd_vobs.h"
#include "foundation/threads/task_progress.h"

#include <functional>
#include <string>

// Where VOB files lie and how they are called: by title set and part, or one file by its plain name.
struct VobFiles {
    std::string folder;
    std::string pattern;
    int title_set;
};

// Makes a cell of each chapter. It begins with the first VOBU that doesn't show what comes before the chapter. Chapters
// that have none of their own, or less than half a second, are left out.
void DivideIntoCells(VobuTable& vobus, const ChapterList& chapters);

// Tells the player, in the navigation pack of each VOBU, its cell and where its neighbours lie. Whoever has more to
// tell gets each pack with the number of its VOBU.
using EditNavPack = std::function<void(uint8_t* pack, size_t vobu)>;
LTaskResult UpdateNavPacks(LTaskProgress& progress, const VobFiles& files, const DvdVobs& vobs,
    std::string& failure_reason, const EditNavPack& edit = {});
