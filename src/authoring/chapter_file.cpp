#include "authoring/chapter_file.h"

#include "foundation/files/file.h"
#include "windows/dialogs/message_box.h"

bool ValidateChapterFile(platform::View* owner, const std::string& path, int64_t film_length, double film_frame_rate,
    const ChapterList& list)
{
    const int64_t latest = film_length + int64_t(500 / film_frame_rate); // half a frame later
    bool has_chapter = false, has_late_one = false;
    LBufferedFile file;
    file.Open(path);
    for (std::string line; file.ReadLine(line) && !(has_chapter && has_late_one);)
        if (const auto time = list.ParseLine(line))
            (*time <= latest ? has_chapter : has_late_one) = true;

    if (has_late_one && !LAskTwoButtons(owner,
                            "Some chapter points in this file exceed the length of the video and will be not be used.",
                            "Invalid Chapter Points", "Continue", "Cancel"))
        return false;
    if (!has_chapter) {
        LMessageBox box(owner, "There were no valid chapter points were found in the file.", "No Valid Chapter Points");
        box.style = LMessageBox::Style::Critical;
        box.Run();
    }
    return has_chapter;
}
