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
    LSettings::SetString("Settings", "ChapterFolder", folder);
    if (!ValidateChapterFile(person, path, film_length, chapters.GetFrameRate(), chapters))
        return false;
    ChapterList imported(chapters.GetFrameRate());
    if (!imported.LoadFromFile(path, film_length)) {
        person.Ask({.text = LFormat("The chapters in \"%s\" can't be read.\n\n%s", path, strerror(errno)),
            .caption = "Import Chapters",
            .kind = LQuestion::Kind::Error});
        return false;
    }
    chapters = imported;
    return true;
}
