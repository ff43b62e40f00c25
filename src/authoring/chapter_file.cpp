#include "authoring/chapter_file.h"

#include "foundation/files/file.h"
#include "foundation/texts/text_utilities.h"

bool ValidateChapterFile(
    LPerson& person, const std::string& path, int64_t film_length, double film_frame_rate, const ChapterList& list)
{
    const int64_t latest = film_length + int64_t(500 / film_frame_rate); // half a frame later
    bool has_chapter = false, has_late_one = false;
    std::vector<std::string> unread;
    LBufferedFile file;
    file.Open(path);
    for (std::string line; file.ReadLine(line);) {
        if (TrimSpaces(line).find_first_of("0123456789") != 0)
            continue; // letters would be frame 0: such a file is not one of chapters
        if (const auto time = list.ParseLine(line))
            (*time <= latest ? has_chapter : has_late_one) = true;
        else
            unread.push_back(line);
    }

    constexpr int kContinue = 0, kCancel = 1;
    if (has_late_one &&
        person.Ask({.text = "Some chapter points in this file exceed the length of the video and will be not be used.",
            .caption = "Invalid Chapter Points",
            .buttons = {"Continue", "Cancel"},
            .if_nobody = kCancel,
            .for_script = LFormat("%s: some chapters lie behind the end of the film.", path)}) != kContinue)
        return false;
    if (has_chapter && !unread.empty())
        person.Ask(
            {.text = LFormat("These lines were left out. A time is written like 0:05:30.000.\n\n%s", Shorten(unread)),
                .caption = "Invalid Chapter Points",
                .for_script = LFormat("%s: lines were left out.", path)});
    if (!has_chapter)
        person.Ask({.text = "There were no valid chapter points were found in the file.",
            .caption = "No Valid Chapter Points",
            .for_script = LFormat("%s: there are no chapters in this file.", path),
            .kind = LQuestion::Kind::Error});
    return has_chapter;
}
