/*
 * Runs the window in which a person sets a film's chapters while watching it. The chapters are
 * there three times: as times in m_chapters, as markers on the timeline and as rows of the list.
 * Changes go into m_chapters first, and ShowChapters makes the other two from it; when a marker is
 * dragged it is the other way round, and m_chapters is made from the markers. GoTo moves timeline
 * and player together, and frames that are shown move the timeline. All work is done on a copy,
 * which RunChapterManager hands back after OK.
 */
#include "authoring/chaptermanager/chapter_manager.h"

#include "authoring/chaptermanager/change_chapter_dialog.h"
#include "authoring/chaptermanager/import_chapters.h"
#include "controls/bar_colors.h"
#include "controls/cool_button_container.h"
#include "controls/list_iterators.h"
#include "films/preview/timeline_control.h"
#include "films/preview/video_preview_picture.h"
#include "films/preview/video_preview_player.h"
#include "films/preview/warn_of_silence.h"
#include "foundation/files/file.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/file_panels.h"
#include "windows/help.h"
#include "windows/key_handler.h"

#include <algorithm>
#include <cerrno>
#include <utility>

using namespace std::literals;

namespace {

// The ids from kAdd to kClear have to follow one another in this order, because CreateControls
// counts them up along with the buttons' titles.
enum : int32_t {
    kPicture = 104,
    kTimeline = 105,
    kList = 106,
    kToStart = 108,
    kPlay = 109,
    kStop = 110,
    kToEnd = 111,
    kAdd = 113,
    kChange = 114,
    kDelete = 115,
    kImport = 116,
    kExport = 117,
    kClear = 118,
    kChapterSelected = 5000,
};

constexpr LRectangle kPicturePlace = {18, 14, 536, 405}; // points
// The text has zeros inside, so it needs the sv: made from a plain pointer, it would end at the
// first one.
constexpr std::string_view kChapterFiles = "Chapter Files\0*.txt\0"sv;

// One table for both the keys that OnKeyDown translates and the tool tips, so that the tips can't
// name a wrong shortcut.
LAcceleratorTable Shortcuts()
{
    using platform::kCtrl;
    static const LAccelerator kShortcuts[] = {
        {LKey(kCtrl | 'A'), kAdd},
        {LKey(kCtrl | 'E'), kChange},
        {LKey(kCtrl | LSpecialKey(platform::kKeyDelete)), kDelete},
        {LKey(kCtrl | 'M'), kImport},
        {LKey(kCtrl | 'X'), kExport},
        {LKey(kCtrl | 'C'), kClear},
        {LKey(kCtrl | 'Y'), kPlay},
        {LKey(kCtrl | 'T'), kStop},
        {LKey(kCtrl | '['), kToStart},
        {LKey(kCtrl | ']'), kToEnd},
    };
    return kShortcuts;
}

// Asks what to do with chapters that players would not find.
class ChapterErrorDialog : public LDialog {
public:
    void CreateControls()
    {
        CreateStaticTextAt(100,
            "A chapter marker cannot be within 2 seconds of another chapter marker, or the end of the video.\n\n"
            "Delete invalid chapter markers?",
            {}, 18, 18, 444, 84);
        CreateSeparatorAt(kButtonRowSeparator, 18, 115, 444);
        CreateHelpButtonAt(18, 131);
        CreateOkButtonAt(362, 131, 100, "Delete");
        CreateCancelButtonAt(248, 131, 100);
    }

private:
    void OnInitDialog() override { SetFocus(kCommandOK); } // else a screen reader says "Help", and Return deletes
    void OnHelp() override { ShowHelpPage(ContentView(), "chaptererror"); }
};

class ChapterManagerDialog : public LDialog,
                             private LKeyHandler,
                             private TimelineListener,
                             private FramePresenterListener {
public:
    ChapterManagerDialog(const LFilmToShow& film, int64_t length, const ChapterList& chapters)
        : m_film(film), m_length(length), m_chapters(chapters)
    {
        // Added before the times are remembered, so that a list which came without the film's
        // beginning doesn't count as changed by the person.
        m_chapters.Add(0);
        m_times_before = m_chapters.GetTimes();
    }

    void CreateControls();
    const ChapterList& GetChapters() const { return m_chapters; }

private:
    void OnInitDialog() override;
    void OnDestroy() override;
    void OnUpdate() override;
    void OnDesktopColorsChanged() override { ListSetBackgroundColor(kList, LListGround()); }
    void OnCommand(int32_t command, int32_t extra) override;
    void OnHelp() override { ShowHelpPage(ContentView(), "managechapters"); }
    bool OnOK() override;
    bool OnCancel() override;
    bool OnKeyDown(LKey key) override { return TranslateAccelerator(key.key, Shortcuts()); }

    // The film.
    void OnTimelinePosition() override { m_player.Seek(m_timeline.GetPosition()); }
    // Sets the timeline directly and not through GoTo, which would make the player seek to the
    // frame it has just shown.
    void OnFrameShown(int64_t time) override { m_timeline.SetPosition(time); }
    void OnEnded() override { OnUpdate(); }
    void OnReadStopped() override;
    void OnNoSoundDevice() override { LWarnOfSilence(*this, m_player); }
    void GoTo(int64_t position);
    void GoToEnd();
    void SetPlaying(bool is_playing);

    // The chapters.
    void OnMarkerMoved(const TimelineMarkerPtr& marker, int64_t old_time) override;
    void ShowChapters(int64_t selected); // in the list and on the timeline
    void FillList(int64_t selected);
    void OnChapterSelected();
    void AddChapter(int64_t time);
    void ChangeChapter(int64_t time);
    void DeleteChapters(const std::vector<int64_t>& times);
    std::vector<int64_t> SelectedChapters(); // without the film's beginning, which always is one
    void Import();
    void Export();
    void Clear();

    const LFilmToShow m_film;
    const int64_t m_length;
    ChapterList m_chapters;
    // As the window found them, with the film's beginning added. OnOK and OnCancel compare with
    // them to see whether anything has changed.
    std::vector<int64_t> m_times_before;

    // Has to stand before the player, which is made with its pictures: members are made in the
    // order in which they are declared, and destroyed in reverse.
    LVideoPreviewPicture m_picture;
    VideoPreviewPlayer m_player{m_picture.Pictures(), *this};
    TimelineControl m_timeline;
    LCoolButtonContainer m_buttons;
    // True while FillList rebuilds the rows, so that OnChapterSelected ignores the selections this
    // causes.
    bool m_is_filling = false;                // the list
    // Counts on over the dialog's whole life and isn't set back when chapters go, so a new marker
    // gets the next colour in turn.
    size_t m_colors_used = 0;
};

void ChapterManagerDialog::CreateControls()
{
    const LRectangle& picture = kPicturePlace;
    CreatePaintControlAt(kPicture, picture.left, picture.top, picture.Width(), picture.Height(), {});
    CreatePaintControlAt(kTimeline, 18, 417, 518, 25, {});
    CreateListViewAt(kList, {}, 542, 14, 160, 428);
    static constexpr LVColDynamicGlobal kColumns[] = {{.title = "Chapter Time", .width = 10, .stretches = true}, {}};
    ListSetColumns(kList, kColumns);
    ListSetBackgroundColor(kList, LListGround());
    ListSetSelectionCommand(kList, kChapterSelected);

    constexpr struct {
        int32_t id, image, left, width;
    } kTransport[] = {
        {kToStart, 343, 18, 166}, {kPlay, 348, 190, 166}, {kStop, 350, 362, 167}, {kToEnd, 346, 535, 167}};
    m_buttons.SetWindow(this);
    for (const auto& button : kTransport) {
        CreateButtonAt(button.id, {}, {.hasImage = true}, button.left, 454, button.width, 51);
        ButtonSetImage(button.id, button.image);
        m_buttons.SetBorderOnHover(button.id, false);
    }
    // Six buttons in steps of 115 from 18: the last begins at 593 and ends at 702, level with the
    // separator's end.
    for (int32_t id = kAdd; const char* title : {"Add", "Change...", "Delete", "Import...", "Export...", "Clear"}) {
        CreatePushButtonAt(id, title, 18 + 115 * (id - kAdd), 520, 109, 21);
        id++;
    }
    CreateSeparatorAt(kButtonRowSeparator, 18, 552, 684);
    CreateHelpButtonAt(18, 568);
    CreateOkButtonAt(602, 568, 100);
    CreateCancelButtonAt(488, 568, 100);

    static constexpr LToolTipText kTips[] = {
        {kList, "Chapters of the film"},
        {kPlay, "Play the video from the current point"},
        {kAdd, "Add a chapter at the current point in the movie"},
        {kChange, "Edit the currently selected chapter to specify a precise position"},
        {kImport, "Import a file of chapters"},
        {kClear, "Clear all chapters"},
        {kExport, "Export chapters to a file"},
        {kStop, "Stop playback"},
        {kToStart, "Go to start of movie"},
        {kToEnd, "Go to end of movie"},
        {kDelete, "Delete the currently selected chapter"},
    };
    SetItemToolTips(kTips, Shortcuts());
}

void ChapterManagerDialog::OnInitDialog()
{
    LKeyHandler::Attach(this);
    // The control is first shrunk to the film's shape and centred in its room, and then the
    // picture is attached to it. A wide film so leaves the window's ground above and below it and
    // not a part of the control.
    const LRectangle room = GetItemRect(kPicture);
    const LImageSize view = {room.Width(), room.Height()};
    const LRectangle place = LCentreInView(LSizeOnScreen(m_film.video->GetFormat(), view), view);
    SetItemRect(kPicture, room.left + place.left, room.top + place.top, place.Width(), place.Height());
    m_picture.Attach(this, kPicture);
    m_timeline.Attach(this, kTimeline);
    m_timeline.SetListener(this);
    m_timeline.SetDuration(m_length);
    m_timeline.EnableChapters();
    ShowChapters(0);
    SetFocus(kTimeline); // the arrow keys look for the next chapter's place
    // Last, because what the player reports goes to the timeline and the buttons, which have to be
    // ready by then.
    m_player.Open(m_film.video, m_film.sound);
}

void ChapterManagerDialog::OnDestroy()
{
    // The pictures are turned off before the player is closed, as it may still be playing into
    // them.
    m_picture.Pictures()->Disable();
    m_player.Close();
}

void ChapterManagerDialog::OnUpdate()
{
    const size_t selected = SelectedChapters().size();
    // The film's beginning isn't among the selected chapters, but it counts as a row. With it and
    // one other row selected there is one chapter in two rows: Delete is enabled and removes the
    // other one, while Change is not.
    const std::pair<int32_t, bool> kEnabled[] = {{kPlay, !m_player.IsPlaying()}, {kStop, m_player.IsPlaying()},
        {kChange, selected == 1 && ListGetSelectedCount(kList) == 1}, {kDelete, selected > 0},
        {kClear, m_chapters.GetCount() > 1}};
    for (const auto& [id, is_enabled] : kEnabled)
        LSetViewEnabled(GetItem(id), is_enabled);
}

void ChapterManagerDialog::OnCommand(int32_t command, int32_t extra)
{
    // Shortcuts arrive here even when their button is disabled. Commands without a control, such
    // as those of the timeline's menu, pass. The cases below rely on this test: kChange takes the
    // front of the selected chapters, which must not be empty.
    if (const platform::View* const control = GetItem(command); control && !control->isEnabled())
        return; // its shortcut was pressed
    switch (command) {
    case kToStart:
        return GoTo(0);
    case kPlay:
        // At the end there is nothing left to play, so it starts again from the beginning.
        if (m_timeline.GetPosition() >= m_length)
            GoTo(0);
        return SetPlaying(true);
    case kStop:
        return SetPlaying(false);
    case kToEnd:
        return GoToEnd();
    case kChapterSelected:
        return OnChapterSelected();
    case kAdd:
        return AddChapter(m_timeline.GetPosition());
    case kChange:
        return ChangeChapter(SelectedChapters().front());
    case kDelete:
        return DeleteChapters(SelectedChapters());
    case kImport:
        return Import();
    case kExport:
        return Export();
    case kClear:
        return Clear();
    case TimelineControl::kSetChapter:
        // The menu's time is where the person clicked, which need not be the current position, so
        // the film goes there too.
        GoTo(m_timeline.GetMenuTime());
        return AddChapter(m_timeline.GetMenuTime());
    case TimelineControl::kEditChapter:
        return ChangeChapter(m_timeline.GetMenuMarker()->time);
    case TimelineControl::kRemoveChapter:
        return DeleteChapters({m_timeline.GetMenuMarker()->time});
    default:
        LDialog::OnCommand(command, extra);
    }
}

void ChapterManagerDialog::OnReadStopped()
{
    // The buttons are brought up to date before the box, so that they don't show a playing film
    // behind it.
    OnUpdate();
    ShowErrorBox(LFormat("The film can't be read any further.\n\n%s", m_film.video->GetFailureReason()), "Error");
}

void ChapterManagerDialog::SetPlaying(bool is_playing)
{
    is_playing ? m_player.Play() : m_player.Pause();
    OnUpdate();
}

void ChapterManagerDialog::GoTo(int64_t position)
{
    m_timeline.SetPosition(position);
    // The player gets the position as the timeline has it after the call, and not the one passed
    // in, so the two agree.
    m_player.Seek(m_timeline.GetPosition());
}

// Two pictures before it, so that there is one to be seen.
void ChapterManagerDialog::GoToEnd()
{
    const double frame_rate = m_film.video->GetDescription().frameRate;
    // Two frames in milliseconds: 80 at 25 frames a second. Very slow films go back a second at
    // most, and without a known frame rate it is 66 ms, about two frames at 30 a second.
    const int64_t back = frame_rate > 0 ? std::min<int64_t>(int64_t(2000 / frame_rate), 1000) : 66;
    // Paused first, or the film would run on to its end from there.
    SetPlaying(false);
    GoTo(m_length - back);
}

// Rebuilds markers and rows after m_chapters has changed. The selected time names the row to
// select; a time that no chapter has, such as -1, selects none.
void ChapterManagerDialog::ShowChapters(int64_t selected)
{
    constexpr LGuiColor kColors[] = {{platform::Color{192, 57, 43}}, {platform::Color{39, 119, 61}},
        {platform::Color{41, 84, 172}}, {platform::Color{160, 92, 12}}, {platform::Color{125, 60, 152}},
        {platform::Color{14, 122, 130}}, {platform::Color{190, 45, 120}}};
    // Collected apart from the timeline's own markers, which are searched meanwhile, and put in
    // their place at the end. Markers of chapters that are gone drop out that way. With seven
    // colours, the eighth new marker has the first one's again.
    std::vector<TimelineMarkerPtr> markers;
    for (const int64_t time : m_chapters.GetTimes()) {
        // Those that are there already keep their colour.
        const auto known =
            std::ranges::find_if(m_timeline.markers, [time](const auto& marker) { return marker->time == time; });
        if (known != m_timeline.markers.end())
            markers.push_back(*known);
        else
            markers.push_back(std::make_shared<TimelineMarker>(TimelineMarker{.name = {},
                .time = time,
                .color = kColors[m_colors_used++ % std::size(kColors)],
                .is_fixed = time == 0}));
    }
    m_timeline.markers = std::move(markers);
    FillList(selected);
}

// Makes the rows anew and names the markers, but leaves the markers themselves alone. That is why
// OnMarkerMoved can call it in the middle of a drag, when the marker under the mouse has to stay
// the same object.
void ChapterManagerDialog::FillList(int64_t selected)
{
    m_is_filling = true;
    ListBeginUpdate(kList);
    ListDeleteAllRows(kList);
    for (const int64_t time : m_chapters.GetTimes()) {
        const int32_t row = ListAddRow(kList, ChapterList::FormatTimeMillis(time));
        if (time == selected)
            ListSelectRow(kList, row);
    }
    ListEndUpdate(kList);
    m_is_filling = false;
    // Numbers follow the times and not the markers' order, which may differ once one was dragged
    // past another. Markers at the same time share a name.
    for (size_t i = 0; const int64_t time : m_chapters.GetTimes()) {
        i++;
        for (const TimelineMarkerPtr& marker : m_timeline.markers)
            if (marker->time == time)
                marker->name = LFormat("Chapter %d", i);
    }
    m_timeline.MarkersChanged();
    OnUpdate();
}

std::vector<int64_t> ChapterManagerDialog::SelectedChapters()
{
    std::vector<int64_t> times;
    // A row's number is its chapter's index, because FillList adds the rows in the order of the
    // times. The test for more than 0 drops the film's beginning, and also a row without a
    // chapter, for which At returns 0.
    for (LVSelectedIterator row(this, kList); row.IsValid(); row.Next())
        if (const int64_t time = m_chapters.At(size_t(row.GetRow())); time > 0)
            times.push_back(time);
    return times;
}

void ChapterManagerDialog::OnChapterSelected()
{
    if (m_is_filling)
        return;
    const int32_t row = ListGetSelectedRow(kList);
    // No seek when the film is there already, as after a click on the chapter just reached.
    if (row >= 0 && m_chapters.At(size_t(row)) != m_timeline.GetPosition())
        GoTo(m_chapters.At(size_t(row)));
    OnUpdate();
}

// The list and the picture follow the mouse.
void ChapterManagerDialog::OnMarkerMoved(const TimelineMarkerPtr& marker, int64_t)
{
    // Made anew from all markers at each move. Should two markers meet, the list has one chapter
    // fewer, as Add refuses the second; both markers remain, so the chapter is back as soon as
    // they part.
    m_chapters.Clear();
    for (const TimelineMarkerPtr& each : m_timeline.markers)
        m_chapters.Add(each->time);
    // The marker's new time selects its row. FillList sets its flag meanwhile, so the film is
    // moved once, by the line below.
    FillList(marker->time);
    GoTo(marker->time);
}

void ChapterManagerDialog::AddChapter(int64_t time)
{
    // Refuses a time that is there already, but not one that is merely close: the two seconds
    // between chapters are checked in OnOK.
    if (m_chapters.Add(time))
        return ShowChapters(time);
    // Add doesn't tell why it refused, so the count does. In a full list this message also comes
    // for a time that is there already.
    if (m_chapters.GetCount() == ChapterList::kMaxCount)
        return ShowWarningBox(LFormat("A film can have %d chapters.", ChapterList::kMaxCount), "Manage Chapters");
    ShowWarningBox("The chapter to add is too close to the existing chapters.",
        "Do not allow two chapters too close or at the same time");
}

void ChapterManagerDialog::ChangeChapter(int64_t time)
{
    const auto changed = AskChapterTime(ContentView(), time, m_chapters);
    if (!changed)
        return;
    // The dialog knows the other chapters but not the film's length, so that is checked here. A
    // chapter exactly at the end passes, and OnOK asks about it later.
    if (*changed > m_length)
        return ShowErrorBox("Chapter points cannot be set beyond the end of the video!", "Invalid Chapter Point");
    // Removed before the new one is added: a full list would have no room for it otherwise, and an
    // unchanged time would be refused as a duplicate.
    m_chapters.Remove(time);
    m_chapters.Add(*changed);
    ShowChapters(*changed);
    GoTo(*changed);
}

void ChapterManagerDialog::DeleteChapters(const std::vector<int64_t>& times)
{
    for (const int64_t time : times)
        m_chapters.Remove(time);
    // No chapter lies at -1, so no row is selected afterwards.
    ShowChapters(-1);
}

void ChapterManagerDialog::Clear()
{
    if (!LAskTwoButtonsSecondDefault(ContentView(),
            LFormat("Do you want to remove the %d chapters?", m_chapters.GetCount()), "Clear all Chapters", "Remove",
            "Cancel"))
        return;
    m_chapters.Clear();
    // The film's beginning is always a chapter, so it goes back in at once.
    m_chapters.Add(0);
    ShowChapters(0);
}

void ChapterManagerDialog::Import()
{
    LPersonAtWindow person(*this);
    // The list is passed to be filled. When the import returns false, rows and markers stay as
    // they are.
    if (ImportChapterFile(ContentView(), person, m_length, m_chapters))
        ShowChapters(0);
}

void ChapterManagerDialog::Export()
{
    std::string path, folder = LSettings::GetString("Settings", "ChapterFolder", LGetMoviesFolder());
    if (!LBrowseForSaveFile(ContentView(), path, "Select file of chapter points", folder, kChapterFiles, "txt"))
        return;
    // The folder is remembered as soon as a place is chosen, even if saving fails afterwards.
    LSettings::SetString("Settings", "ChapterFolder", folder);
    // The message takes its reason from errno, so nothing that could change it may come between
    // the failure and the message.
    if (!m_chapters.SaveToFile(path))
        ShowErrorBox(
            LFormat("The chapters could not be saved in \"%s\".\n\n%s", path, LFindReasonNotToWrite(path, errno)),
            "Export Chapters");
}

bool ChapterManagerDialog::OnOK()
{
    const bool was_playing = m_player.IsPlaying();
    // The film pauses while the question is open; if the person goes back to the chapters, it
    // plays on as before.
    SetPlaying(false);
    // As long as a film is still rendered, its last chapters lie behind its end.
    const bool has_changed = m_chapters.GetTimes() != m_times_before;
    // An unchanged list is measured by the gaps between its chapters alone, and a changed one also
    // by the distance to the film's end.
    if (m_chapters.CheckSpacing(has_changed ? m_length : ChapterList::kAnyLength))
        return true;
    ChapterErrorDialog question;
    if (question.DoModal(ContentView(),
            {.title = "Confirm to Delete",
                .width = 480,
                .height = 168,
                .createControls = [&question](LWindow&, int32_t, int32_t, bool) { question.CreateControls(); }})) {
        // "Delete" was chosen: chapters too close to the one before or to the end are removed, and
        // the rest is what the caller gets.
        m_chapters.EnforceSpacing(m_length);
        return true;
    }
    // The dialog stays open with all chapters in place, so that the person can move them.
    SetPlaying(was_playing);
    return false;
}

bool ChapterManagerDialog::OnCancel()
{
    // The times are compared, not the steps taken: who adds a chapter and deletes it again isn't
    // asked.
    return m_chapters.GetTimes() == m_times_before ||
           LAskTwoButtonsSecondDefault(
               ContentView(), "Do you want to discard the changed chapters?", "Manage Chapters", "Discard", "Cancel");
}

} // namespace

bool RunChapterManager(
    platform::View* parent, const char* title, const LFilmToShow& film, int64_t length, ChapterList& chapters)
{
    ChapterManagerDialog dialog(film, length, chapters);
    const bool is_accepted = dialog.DoModal(
        parent, {.title = title,
                    .width = 720,
                    .height = 605,
                    .createControls = [&dialog](LWindow&, int32_t, int32_t, bool) { dialog.CreateControls(); },
                    .soft_column = 100,
                    .soft_line = kPicturePlace.top + 100});
    // After a cancel the caller's list is untouched. After OK it has the film's beginning as a
    // chapter even if it came without.
    if (is_accepted)
        chapters = dialog.GetChapters();
    return is_accepted;
}
