/*
 * Replaces a list of chapters with those of a text file that the person picks. The file is read
 * into a list of its own, and the caller's is assigned only as the last step, after reading,
 * validation and spacing.
 */
#include "authoring/chaptermanager/import_chapters.h"

#include "authoring/chapter_file.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/format.h"
#include "windows/file_panels.h"

#include <cerrno>
#include <cstring>

using namespace std::literals;

bool ImportChapterFile(platform::View* parent, LPerson& person, int64_t film_length, ChapterList& chapters)
{
    std::string path, folder = LSettings::GetString("Settings", "ChapterFolder");
    if (!LBrowseForFile(
            parent, path, "Select file of chapter points", folder, "Chapter Files\0*.txt\0"sv, "txt", "Import"))
        return false;
    // Stored before the file is read, so the choice of folder is kept even when the import fails.
    LSettings::SetString("Settings", "ChapterFolder", folder);
    ChapterList imported(chapters.GetFrameRate());
    if (!imported.LoadFromFile(path, film_length)) {
        // The reason comes from errno as LoadFromFile left it; a call put between the two could
        // change it.
        person.Ask({.text = LFormat("The chapters in \"%s\" can't be read.\n\n%s", path, strerror(errno)),
            .caption = "Import Chapters",
            .kind = LQuestion::Kind::Error});
        return false;
    }
    if (!ValidateChapterFile(person, path, film_length, chapters.GetFrameRate(), chapters))
        return false;
    // Counted before the spacing: 12 read and 10 kept gives "2 of the 12".
    const size_t count = imported.GetCount();
    imported.EnforceSpacing(film_length);
    if (const size_t left_out = count - imported.GetCount(); left_out > 0)
        person.Ask({.text = LFormat("%d of the %d chapters were left out. Players need more than two seconds from one "
                                    "chapter to the next, and to the end of the film.",
                        left_out, count),
            .caption = "Import Chapters"});
    chapters = imported;
    return true;
}
