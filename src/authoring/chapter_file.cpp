/*
 * Reads a chapter file as a trial, before its chapters are taken, and tells the person what would
 * be left out. The chapters go into a list of its own, which serves for counting; the caller's
 * list merely parses the lines. The question about late chapters can end it early, while the other
 * messages just inform.
 */
#include "authoring/chapter_file.h"

#include "foundation/files/file.h"
#include "foundation/texts/text_utilities.h"

bool ValidateChapterFile(
    LPerson& person, const std::string& path, int64_t film_length, double film_frame_rate, const ChapterList& list)
{
    // At 25 frames a second this allows 20 ms more, so a film of 60,000 ms takes chapters up to
    // 60,020.
    const int64_t latest = film_length + int64_t(500 / film_frame_rate); // half a frame later
    bool has_chapter = false, has_late_one = false, has_too_many = false;
    ChapterList taken;
    taken.Add(0); // where every film begins
    std::vector<std::string> unread;
    LBufferedFile file;
    file.Open(path);
    for (std::string line; file.ReadLine(line);) {
        // Empty lines and those beginning with a minus are skipped here too, without a word to the
        // person.
        if (TrimSpaces(line).find_first_of("0123456789") != 0)
            continue; // letters would be frame 0: such a file is not one of chapters
        const auto time = list.ParseLine(line);
        if (!time) {
            unread.push_back(line);
        } else if (*time > latest) {
            has_late_one = true;
        } else {
            has_chapter = true;
            // Add also refuses a time that is there already. If the list doesn't have the time
            // after that, it was full.
            has_too_many |= !taken.Add(*time) && !taken.Contains(*time);
        }
    }

    constexpr int kContinue = 0, kCancel = 1;
    // With nobody to answer, the file counts as refused.
    if (has_late_one &&
        person.Ask({.text = "Some chapter points in this file exceed the length of the video and will be not be used.",
            .caption = "Invalid Chapter Points",
            .buttons = {"Continue", "Cancel"},
            .if_nobody = kCancel,
            .for_script = LFormat("%s: some chapters lie behind the end of the film.", path)}) != kContinue)
        return false;
    // When no line was of use, the last message explains the form of a time, so this one is left
    // out.
    if (has_chapter && !unread.empty())
        person.Ask(
            {.text = LFormat("These lines were left out. A time is written like 0:05:30.000.\n\n%s", Shorten(unread)),
                .caption = "Invalid Chapter Points",
                .for_script = LFormat("%s: lines were left out.", path)});
    if (has_too_many)
        person.Ask({.text = LFormat("A film can have %d chapters. The last ones in this file were left out.",
                        ChapterList::kMaxCount),
            .caption = "Invalid Chapter Points",
            .for_script = LFormat("%s: there are more than %d chapters in this file.", path, ChapterList::kMaxCount)});
    if (!has_chapter)
        person.Ask(
            {.text = "There were no valid chapter points were found in the file.\n\nEach line is a time, which is "
                     "written like 0:05:30.000, with nothing behind it.",
                .caption = "No Valid Chapter Points",
                .for_script = LFormat("%s: there are no chapters in this file.", path),
                .kind = LQuestion::Kind::Error});
    return has_chapter;
}
