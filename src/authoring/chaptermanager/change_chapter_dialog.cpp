/*
 * Asks for a chapter's time in a dialog with four number fields. The table kNumbers both splits
 * the time into the fields and puts it together again, so the two directions can't drift apart.
 * AskChapterTime returns nothing after a cancel; OK without a change returns the old time.
 */
#include "authoring/chaptermanager/change_chapter_dialog.h"

#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/help.h"

namespace {

enum : int32_t { kLabel = 100, kFirstNumber = 110 };

// From hours to milliseconds. A number's field has the id behind it. 90 minutes are an hour and a half.
constexpr struct {
    const char* name;
    int64_t length; // in milliseconds
    // Minutes and seconds go up to a whole day less one, 24 * 60 - 1 and 24 * 3600 - 1, so a time
    // can be typed in one field alone.
    int32_t most;
} kNumbers[] = {
    {"Hours", 3'600'000, 23}, {"Minutes", 60'000, 1'439}, {"Seconds", 1'000, 86'399}, {"Milliseconds", 1, 999}};

// Two ids for each number, 110, 112, 114 and 116, as the odd ones belong to the fields.
constexpr int32_t NumberId(int index)
{
    return kFirstNumber + 2 * index;
}

class ChangeChapterDialog : public LDialog {
public:
    ChangeChapterDialog(int64_t time, const ChapterList& chapters) : m_time(time), m_chapters(chapters) {}

    int64_t GetTime() const { return m_time; }

    void CreateControls()
    {
        CreateStaticTextAt(kLabel, "Chapter Time: (HH:MM:SS.FF)", {}, 18, 18, 198, 21);
        // Each number takes its share and leaves the rest to the next: 5,430,250 ms become 1, 30,
        // 30 and 250.
        int64_t rest = m_time;
        for (int i = 0; const auto& number : kNumbers) {
            const int32_t id = NumberId(i);
            CreateUpDownAt(id, {.numbersOnly = true}, 220 + 62 * i, 16, 56);
            SetItemToolTip(id, number.name, {});
            UpDownSetRange(id, 0, number.most, 1);
            UpDownSetValue(id, double(rest / number.length));
            rest %= number.length;
            i++;
        }
        CreateSeparatorAt(kButtonRowSeparator, 18, 64, 444);
        CreateHelpButtonAt(18, 80);
        CreateOkButtonAt(362, 80, 100);
        CreateCancelButtonAt(248, 80, 100);
    }

private:
    void OnHelp() override { ShowHelpPage(ContentView(), "changechapter"); }

    bool OnOK() override
    {
        int64_t time = 0;
        for (int i = 0; const auto& number : kNumbers)
            time += UpDownGetValue(NumberId(i++)) * number.length;
        // The chapter's own time is in the list as well, so it has to be let through. For another
        // chapter's time the dialog refuses, and m_time keeps its old value.
        if (time != m_time && m_chapters.Contains(time)) {
            ShowBubbleTip(NumberId(1), "Chapter already exists.");
            return false;
        }
        m_time = time;
        return true;
    }

    int64_t m_time;
    // Not a copy: the list has to live as long as the dialog.
    const ChapterList& m_chapters;
};

} // namespace

std::optional<int64_t> AskChapterTime(platform::View* parent, int64_t time, const ChapterList& chapters)
{
    ChangeChapterDialog dialog(time, chapters);
    const bool is_changed = dialog.DoModal(
        parent, {.title = "Change Chapter",
                    .width = 480,
                    .height = 117,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); }});
    return is_changed ? std::optional(dialog.GetTime()) : std::nullopt;
}
