#pragma once

#include "authoring/chapter_list.h"

#include <optional>

namespace platform {
class View;
}

// Lets the person type another time for a chapter, at which there is none yet. Nothing when it is to stay.
std::optional<int64_t> AskChapterTime(platform::View* parent, int64_t time, const ChapterList& chapters);
