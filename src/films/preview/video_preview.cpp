/*
 * Opens a film or a still image and shows it in a modal window with a timeline, buttons, a clock
 * and a choice of window sizes. Buttons, the menu and most shortcuts end up as commands in
 * OnCommand, and each jump goes through GoTo, which sets timeline, clock and player together. The
 * player answers through OnFrameShown, OnEnded and OnReadStopped, which move the controls along.
 * Held step buttons and arrow keys share two repeating timers and m_was_playing, which remembers
 * to go on playing afterwards. A size mode runs from ChooseMode over ApplyMode to SetWindowPlace,
 * and OnResize drops it when the window gets another size.
 */
#include "films/preview/video_preview.h"

#include "controls/cool_button_container.h"
#include "controls/time_display.h"
#include "films/preview/open_film.h"
#include "films/preview/timeline_control.h"
#include "films/preview/video_preview_picture.h"
#include "films/preview/video_preview_player.h"
#include "films/preview/warn_of_silence.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/person_at_window.h"
#include "windows/dialogs/resizable_dialog.h"
#include "windows/help.h"
#include "windows/menus/menu.h"
#include "windows/screens.h"

#include <algorithm>
#include <utility>

namespace {

// Most of these are controls, and a button's id is also its command. kFullScreen, kShowMenu and
// kModeChosen are commands without a control, and so are the four from 2000 on, which tell when a
// step button goes down and up.
enum : int32_t {
    kPicture = 3000,
    kTimeline = 3001,
    kToStart = 3002,
    kStepBack = 3003,
    kPlay = 3004,
    kStepForward = 3005,
    kToEnd = 3006,
    kTime = 3007,
    kFullScreen = 3008,
    kShowMenu = 3009,
    kNoSeekText = 3012,
    kMode = 3013,
    kModeLabel = 3014,
    kModeChosen = 3015,
    kStepBackReleased = 2000,
    kStepBackPressed = 2001,
    kStepForwardReleased = 2002,
    kStepForwardPressed = 2003,
};

// From left to right as they are placed. PlaceControls reckons with five of them, so its sums must
// change together with this list.
constexpr int32_t kButtons[] = {kToStart, kStepBack, kPlay, kStepForward, kToEnd};

// The numbers are stored in the settings, are the positions in kModes and in the list, and bound
// the clamp in OnInitDialog. Another order would give a stored choice another meaning.
enum Mode : int32_t { kFitToWindow, kFitToScreen, kActualSize };
constexpr const char* kModes[] = {"Fit to window", "Fit to screen", "Actual size"};

constexpr uint32_t kStepsRepeat = 100; // while a button or a key is held
constexpr const char* kSection = "LVideoPreview";

// One table for the keys, the tips and the menu. The plain arrow keys are in it although OnKeyDown
// takes them before it looks here, because there they must repeat while held.
LAcceleratorTable Shortcuts()
{
    static const LAccelerator kShortcuts[] = {
        {LKey(' '), kPlay},
        {LKey(LSpecialKey(platform::kKeyLeft)), kStepBack},
        {LKey(LSpecialKey(platform::kKeyRight)), kStepForward},
        {LKey(platform::kCtrl | LSpecialKey(platform::kKeyLeft)), kToStart},
        {LKey(platform::kCtrl | LSpecialKey(platform::kKeyRight)), kToEnd},
        {LKey(platform::kAlt | LSpecialKey(platform::kKeyReturn)), kFullScreen},
    };
    return kShortcuts;
}

class LVideoPreview : public LResizableDialog,
                      private TimelineListener,
                      private FramePresenterListener,
                      private LTimerOwner {
public:
    LVideoPreview(std::string path, LFilmToShow film, int64_t length);
    ~LVideoPreview() override { KillAllTimers(); }

    void Run(platform::View* parent) { DoModal(parent, kSection, {105, 40}, {105, 11}); }

private:
    // The two step timers also serve as the direction in BeginStepping and EndStepping.
    enum Timer : int32_t { kRepeatStepBack = 1000, kRepeatStepForward = 1001, kApplyMode = 1004 };

    void OnInitDialog() override;
    void CreateControls();
    void OnDestroy() override;
    void OnUpdate() override;
    void OnCommand(int32_t command, int32_t extra) override;
    void OnHelp() override { ShowHelpPage(ContentView(), "previewdlg"); }
    void OnTimer(int32_t id) override;
    void SaveWindowState(const std::string& section) override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;
    bool OnKeyUp(LKey key) override;
    void OnDeactivate() override;

    // Playing.
    void OnTimelinePosition() override { GoTo(m_timeline.GetPosition()); }
    void OnFrameShown(int64_t time) override;
    void OnEnded() override;
    void OnReadStopped() override;
    void OnNoSoundDevice() override { LWarnOfSilence(*this, m_player); }
    void GoTo(int64_t position);
    void PlayOrPause();
    void SetPlaying(bool is_playing);
    void BeginStepping(Timer direction);
    void EndStepping(Timer direction);
    // Without a length there is no place to go to, and a still image has no time. Buttons,
    // timeline, menu items and keys for moving all depend on this.
    bool HasTimeline() const { return m_length > 0 && !m_is_still_image; }

    // The window.
    bool OnResize(int32_t width, int32_t height) override;
    void PlaceControls(int32_t width, int32_t height);
    void ShowMenu();
    void ToggleFullScreen();
    void ChooseMode(int32_t mode);
    void ApplyMode();
    LPixelSize SizeForPicture() const; // of the window, when the picture has its own
    bool AskToFitToScreen();
    void SetWindowPlace(LRectangle place);
    int32_t RowHeight() const { return LCharactersHigh(*this, 3.15f); }
    int32_t TimelineHeight() const { return LCharactersHigh(*this, 1.3f); }
    int32_t Gap() const { return LCharactersHigh(*this, 0.59f); }

    const std::string m_path;
    const LFilmToShow m_film;
    const bool m_is_still_image;
    // Must stay below m_film, from which the constructor works it out; members are initialised in
    // the order of their declaration.
    const int64_t m_length; // 0: not known, so no place in it can be found

    LVideoPreviewPicture m_picture;
    // Takes the pictures' receiver from m_picture, which therefore has to be declared first; it is
    // also destroyed after the player.
    VideoPreviewPlayer m_player{m_picture.Pictures(), *this};
    TimelineControl m_timeline;
    LTimeDisplayControl m_time;
    LCoolButtonContainer m_buttons;
    bool m_was_playing = false; // before the steps that are being made

    int32_t m_mode = kFitToWindow;
    // How many more times OnTimer waits for a frame before it applies the mode without one.
    int m_looks_for_frame = 10;
    // Empty until a mode has sized the window and while SetWindowPlace is at work; OnResize then
    // draws no conclusion from a new size.
    LPixelSize m_size_by_mode; // of the window; another one is the person's own choice
};

// The arguments are moved away, so the later members are worked out from m_path and m_film and not
// from the parameters.
LVideoPreview::LVideoPreview(std::string path, LFilmToShow film, int64_t length)
    : m_path(std::move(path))
    , m_film(std::move(film))
    , m_is_still_image(LIsStillImageFile(m_path))
    , m_length(LLengthToShow(m_film, length))
{
}

void LVideoPreview::CreateControls()
{
    for (const int32_t id : {kPicture, kTimeline, kTime})
        CreatePaintControl(id);
    for (const int32_t id : kButtons)
        CreateCoolButton(id);
    CreateStaticText(kNoSeekText, "This video format doesn't support seek/pause",
        {.align = LStaticTextFormat::Align::Centre, .verticalAlign = LStaticTextFormat::VerticalAlign::Centre});
    CreateStaticText(kModeLabel, "Preview mode:", {.align = LStaticTextFormat::Align::Centre});
    CreatePullDown(kMode);
    PullDownAddItems(kMode, kModes);
    PullDownSetCommand(kMode, kModeChosen);

    static constexpr LToolTipText kTips[] = {
        {kToStart, "Return to the start of the recorded video"},
        {kToEnd, "Go to the end of the recorded video"},
        {kPlay, "Play/Pause the recorded video"},
        {kStepForward, "Move forward in the recorded video"},
        {kStepBack, "Move back in the recorded video"},
    };
    SetItemToolTips(kTips, Shortcuts());
    m_buttons.SetWindow(this);
    // A held button sends a command when it is pressed and another when it is released, which
    // OnCommand turns into BeginStepping and EndStepping.
    m_buttons.SetButtonCommands(kStepBack, kStepBackReleased, kStepBackPressed, false);
    m_buttons.SetButtonCommands(kStepForward, kStepForwardReleased, kStepForwardPressed, false);
    constexpr std::pair<int32_t, int32_t> kImages[] = {
        {kToStart, 356}, {kStepBack, 357}, {kStepForward, 358}, {kToEnd, 359}};
    for (const auto& [id, image] : kImages)
        ButtonSetImage(id, image);
}

void LVideoPreview::OnInitDialog()
{
    SetTitle(m_path);
    CreateControls();
    m_picture.Attach(this, kPicture);
    m_picture.SetMenuCommand(kShowMenu);
    m_timeline.Attach(this, kTimeline);
    m_timeline.SetListener(this);
    m_timeline.SetDuration(m_length);
    m_time.Attach(this, kTime);
    m_time.SetMaximum(m_length);
    // A stored number outside the modes is brought to the nearest one, 7 to 2 for example, since
    // it selects a line of the list. ChooseMode is not used here, as it would size the window at
    // once.
    m_mode = std::clamp<int32_t>(LSettings::GetInt32(kSection, "PreviewMode", kFitToWindow), kFitToWindow, kActualSize);
    PullDownSelect(kMode, m_mode);
    SetFocus(kPicture);

    m_player.Open(m_film.video, m_film.sound);
    SetPlaying(!m_is_still_image);
    // The mode is applied from the timer, after this method has returned, because the window may
    // not have its frame yet.
    SetTimer(kApplyMode, 0);
}

void LVideoPreview::OnDestroy()
{
    // Timers go first, as a late step would still seek in the player. The receiver of the pictures
    // is switched off before the player that sends them is closed.
    KillAllTimers();
    m_picture.Pictures()->Disable();
    m_player.Close();
}

void LVideoPreview::OnUpdate()
{
    // During steps the film is paused only for the moment, so the button keeps the image it has
    // while playing.
    ButtonSetImage(kPlay, m_player.IsPlaying() || m_was_playing ? 360 : 361);
}

void LVideoPreview::SetPlaying(bool is_playing)
{
    is_playing ? m_player.Play() : m_player.Pause();
    OnUpdate();
}

void LVideoPreview::OnFrameShown(int64_t time)
{
    m_timeline.SetPosition(time);
    // The maximum only grows here. With an unknown length it starts from what LLengthToShow gave,
    // 0, and a picture at 1200 ms raises it to 1200.
    m_time.SetMaximum(std::max(m_time.GetMaximum(), time));
    m_time.SetTime(time);
}

void LVideoPreview::OnEnded()
{
    // The last picture begins before the film is over, so the position is moved on to the full
    // length. PlayOrPause recognises the end by that.
    if (HasTimeline())
        OnFrameShown(m_length);
    OnUpdate();
}

void LVideoPreview::OnReadStopped()
{
    OnUpdate();
    const std::string reason = m_film.video->GetFailureReason();
    ShowErrorBox(
        LFormat("\"%s\" can't be read any further.%s%s", m_path, reason.empty() ? "" : "\n\n", reason), "Error");
}

void LVideoPreview::GoTo(int64_t position)
{
    // A step may ask for a place before the start or behind the end. Clock and player therefore
    // get the position that the timeline has taken, not the one asked for, and all three agree.
    m_timeline.SetPosition(position);
    OnFrameShown(m_timeline.GetPosition());
    m_player.Seek(m_timeline.GetPosition());
}

void LVideoPreview::PlayOrPause()
{
    // Playing after the end starts over: at 5000 of 5000 ms it goes to 0 first, while a film
    // paused at 4000 goes on from there.
    if (!m_player.IsPlaying() && m_timeline.GetPosition() >= m_length)
        GoTo(0);
    SetPlaying(!m_player.IsPlaying());
}

void LVideoPreview::BeginStepping(Timer direction)
{
    // The flag is only set here, never cleared: if the second arrow key goes down while the first
    // is held, the film is paused already, and it must still be known that it was playing.
    if (m_player.IsPlaying()) {
        m_was_playing = true;
        SetPlaying(false);
    }
    // The first step is made at once, and OnTimer arms the timer for the next ones.
    OnTimer(direction);
}

void LVideoPreview::EndStepping(Timer direction)
{
    // The timer is stopped before anything else, so that no repeated step follows the release. The
    // step made here comes on top of those of the press.
    KillTimer(direction);
    OnCommand(direction == kRepeatStepBack ? kStepBack : kStepForward, 0);
    if (std::exchange(m_was_playing, false))
        SetPlaying(true);
}

void LVideoPreview::OnTimer(int32_t id)
{
    if (id == kApplyMode) {
        // How large the window may be is known once the window manager has put its frame round it, if it has any.
        const bool has_frame = GetWindowSize() != GetClientSize();
        // It looks again every 100 ms and gives up after ten waits, about a second; a window that
        // never gets a frame has its mode applied then.
        return has_frame || m_looks_for_frame-- == 0 ? ApplyMode() : SetTimer(kApplyMode, 100);
    }
    GoTo(m_timeline.GetPosition() + (id == kRepeatStepBack ? -TimelineControl::kStep : TimelineControl::kStep));
    // Each step arms the timer for the next, so stepping stops by itself at either end. The
    // comparison needs a timeline that keeps its position within 0 and the length: from 800 of
    // 1000 ms, a step to 1200 has to come out as exactly 1000.
    const bool is_at_end = m_timeline.GetPosition() == (id == kRepeatStepBack ? 0 : m_length);
    if (!is_at_end)
        SetTimer(id, kStepsRepeat);
}

void LVideoPreview::OnCommand(int32_t command, int32_t extra)
{
    switch (command) {
    case kToStart:
        return GoTo(0);
    case kToEnd:
        return GoTo(m_length);
    case kStepBack:
        return GoTo(m_timeline.GetPosition() - TimelineControl::kStep);
    case kStepForward:
        return GoTo(m_timeline.GetPosition() + TimelineControl::kStep);
    case kStepBackPressed:
        return BeginStepping(kRepeatStepBack);
    case kStepForwardPressed:
        return BeginStepping(kRepeatStepForward);
    case kStepBackReleased:
        return EndStepping(kRepeatStepBack);
    case kStepForwardReleased:
        return EndStepping(kRepeatStepForward);
    case kPlay:
        return PlayOrPause();
    case kFullScreen:
        return ToggleFullScreen();
    case kShowMenu:
        return ShowMenu();
    case kModeChosen:
        return ChooseMode(PullDownGetSelection(kMode));
    default:
        LResizableDialog::OnCommand(command, extra);
    }
}

bool LVideoPreview::OnKeyDown(LKey key)
{
    // Escape leaves the full screen first; only in a normal window does it go on to the code
    // below.
    if (key.key == LSpecialKey(platform::kKeyEscape) && IsFullScreen()) {
        ToggleFullScreen();
        return true;
    }
    // Plain Return is used up here without effect. With Alt it is another key value and reaches
    // the shortcuts.
    if (key.key == LSpecialKey(platform::kKeyReturn))
        return true;
    // Only the bare arrow matches. With Ctrl it is another value and goes to the start or the end
    // through the table.
    if (HasTimeline() && key.key == LSpecialKey(platform::kKeyLeft)) {
        BeginStepping(kRepeatStepBack);
        return true;
    }
    if (HasTimeline() && key.key == LSpecialKey(platform::kKeyRight)) {
        BeginStepping(kRepeatStepForward);
        return true;
    }
    const bool is_for_window = key.key == (platform::kAlt | LSpecialKey(platform::kKeyReturn));
    // Without a timeline the table is empty, except for the full screen key, which concerns the
    // window and not the film.
    return TranslateAccelerator(key.key, HasTimeline() || is_for_window ? Shortcuts() : LAcceleratorTable());
}

// The steps go on by themselves.
bool LVideoPreview::OnKeyRepeat(LKey key)
{
    // Repeats of a held arrow are swallowed, as the timer already makes the steps; otherwise both
    // would move the position.
    return key.key == LSpecialKey(platform::kKeyReturn) ||
           (HasTimeline() &&
               (key.key == LSpecialKey(platform::kKeyLeft) || key.key == LSpecialKey(platform::kKeyRight)));
}

bool LVideoPreview::OnKeyUp(LKey key)
{
    const bool is_left = key.key == LSpecialKey(platform::kKeyLeft);
    if (!HasTimeline() || !(is_left || key.key == LSpecialKey(platform::kKeyRight)))
        return false;
    EndStepping(is_left ? kRepeatStepBack : kRepeatStepForward);
    return true;
}

// A key that is held comes up in another window.
void LVideoPreview::OnDeactivate()
{
    // The release will not arrive here, so both directions are stopped and playing is resumed, but
    // without the further step that EndStepping makes.
    KillTimer(kRepeatStepBack);
    KillTimer(kRepeatStepForward);
    if (std::exchange(m_was_playing, false))
        SetPlaying(true);
}

bool LVideoPreview::OnResize(int32_t width, int32_t height)
{
    // A still image keeps only the mode list and its label. A film of unknown length gets the
    // clock and a text in the place of the buttons.
    const bool has_controls = !IsFullScreen() && !m_is_still_image;
    for (const int32_t id : kButtons)
        ShowItem(id, has_controls && HasTimeline());
    ShowItem(kTimeline, has_controls && HasTimeline());
    ShowItem(kTime, has_controls);
    ShowItem(kNoSeekText, has_controls && !HasTimeline());
    for (const int32_t id : {kMode, kModeLabel})
        ShowItem(id, !IsFullScreen());
    if (IsFullScreen())
        SetItemRect(kPicture, 0, 0, width, height);
    else
        PlaceControls(width, height);

    // By hand it gets a size that no mode has given it.
    if (m_mode != kFitToWindow && !IsFullScreen() && m_size_by_mode != LPixelSize{} &&
        m_size_by_mode != GetClientSize())
        ChooseMode(kFitToWindow);
    return true;
}

void LVideoPreview::PlaceControls(int32_t width, int32_t height)
{
    // Laid out from the bottom upwards: a gap, the row of buttons, a gap, the timeline, and the
    // picture gets the rest. SizeForPicture adds up the same parts and has to be changed with
    // this.
    const int32_t row = height - RowHeight() - Gap(), timeline = row - Gap() - TimelineHeight();
    SetItemRect(kPicture, 0, 0, width, timeline);
    SetItemRect(kTimeline, 0, timeline, width, TimelineHeight());

    const int32_t button = LCharactersWide(*this, 9), space = LCharactersWide(*this, 1.25f);
    // Centres five buttons with four spaces between them: at a width of 1000, with buttons of 90
    // and spaces of 12, the first is at (1000 - 450 - 48) / 2 = 251.
    int32_t x = (width - 5 * button - 4 * space) / 2;
    SetItemRect(kNoSeekText, x, row, 5 * button + 4 * space, RowHeight());
    for (const int32_t id : kButtons) {
        SetItemRect(id, x, row, button, RowHeight());
        x += button + space;
    }

    int32_t list = 0;
    // The list is as wide as its longest text needs, plus a scaled allowance, and the label above
    // it gets the same width.
    for (const char* mode : kModes)
        list = std::max(list, GetPushButtonWidth(mode) + int32_t(30 * GetScaleFactor()));
    const int32_t line = RowHeight() / 2;
    SetItemRect(kModeLabel, space, row, list, line);
    SetItemRect(kMode, space, row + line, list, line);

    const int32_t time = LCharactersWide(*this, 13);
    SetItemRect(kTime, width - time - space, row + Gap(), time, LCharactersHigh(*this, 2));
}

void LVideoPreview::ShowMenu()
{
    LMenu menu(Shortcuts());
    menu.AddItem(kFullScreen, IsFullScreen() ? "Exit Full Screen" : "Toggle Full Screen");
    if (!m_is_still_image) {
        menu.AddSeparator();
        menu.AddItem(kPlay, "Play/pause");
        menu.AddSeparator();
        menu.AddItem(kStepBack, "Move back in the recorded video");
        menu.AddItem(kStepForward, "Move forward in the recorded video");
        menu.AddSeparator();
        menu.AddItem(kToStart, "Go to start of video");
        menu.AddItem(kToEnd, "Go to end of video");
    }
    // The ids of the buttons are those of the menu items, so one loop greys them all when there is
    // no place to move to.
    for (const int32_t id : kButtons)
        menu.EnableItem(id, HasTimeline());
    PopupMenuAtCursor(menu);
}

void LVideoPreview::ToggleFullScreen()
{
    SaveWindowState(kSection); // the window comes back so, also if it is closed before
    // The other controls are hidden in full screen, so none of them may keep the focus.
    SetFocus(kPicture);
    GetNativeWindow()->toggleFullScreen();
}

void LVideoPreview::SaveWindowState(const std::string& section)
{
    // In full screen nothing is stored, so the place saved by ToggleFullScreen stays valid when
    // the window is closed in that state.
    if (!IsFullScreen())
        LResizableDialog::SaveWindowState(section);
}

void LVideoPreview::ChooseMode(int32_t mode)
{
    m_mode = mode;
    // The mode may also come from OnResize or ApplyMode, so the list has to be set to it.
    PullDownSelect(kMode, mode);
    LSettings::SetInt(kSection, "PreviewMode", mode);
    ApplyMode();
}

LPixelSize LVideoPreview::SizeForPicture() const
{
    LImageFormat picture = m_film.video->GetFormat();
    // A picture whose pixels are not square would otherwise get a window of the wrong shape.
    picture.MakeSquarePixels();
    const LPixelSize window = GetWindowSize(), client = GetClientSize();
    // Adds what PlaceControls takes away, and the frame. A picture 720 high, a row of 50, a
    // timeline of 20 and two gaps of 10 need 810 inside; with 30 of frame the window is 840 high.
    // The width never falls below 105 characters, to leave room for the controls.
    return {std::max(picture.width, LCharactersWide(*this, 105)) + window.width - client.width,
        picture.height + RowHeight() + TimelineHeight() + 2 * Gap() + window.height - client.height};
}

void LVideoPreview::ApplyMode()
{
    if (m_mode == kFitToWindow || IsFullScreen())
        return;
    const LRectangle area = LGetWindowScreenWorkArea(ContentView());
    if (m_mode == kFitToScreen)
        return SetWindowPlace(area);
    const LPixelSize size = SizeForPicture();
    if (size.width > area.Width() || size.height > area.Height()) {
        // ChooseMode calls this method again, but with the mode that returns above, so it goes no
        // deeper. On a refusal nothing more is done, as the window has gone.
        if (AskToFitToScreen())
            ChooseMode(kFitToScreen);
        return;
    }
    const LRectangle now = GetWindowRect();
    // Keeps the middle of the window where it was, then pushes it into the work area. A window
    // from 100 to 500 that becomes 800 wide would start at -100 and is put at 0. That it fits has
    // been checked before.
    const auto place = [](int32_t from, int32_t to, int32_t length, int32_t first, int32_t last) {
        return std::max(first, std::min((from + to - length) / 2, last - length));
    };
    const int32_t x = place(now.left, now.right, size.width, area.left, area.right);
    const int32_t y = place(now.top, now.bottom, size.height, area.top, area.bottom);
    SetWindowPlace({x, y, x + size.width, y + size.height});
}

void LVideoPreview::SetWindowPlace(LRectangle place)
{
    // Emptied first, so that an OnResize during the call is not taken for a change by hand.
    // Afterwards the inner size is read back, because OnResize compares with that and not with the
    // outer place.
    m_size_by_mode = {};
    SetWindowRect(place.left, place.top, place.Width(), place.Height(), false);
    m_size_by_mode = GetClientSize();
    SaveWindowState(kSection);
}

// Tells why the picture is not shown in its own size. False when the window has gone meanwhile.
bool LVideoPreview::AskToFitToScreen()
{
    // Once the person has ticked the box, the answer is taken as given and no message appears.
    if (LSettings::GetString(kSection, "PreviewModeWarning").starts_with('0'))
        return true;
    const bool was_playing = m_player.IsPlaying();
    SetPlaying(false);
    // Holding the view keeps it alive while the box is open, so that it can still be asked
    // afterwards whether it has a window.
    const auto view = ContentView()->shared<LContentView>();
    LMessageBox box(view.get(),
        "Actual video size is larger than the maximum preview size. Preview mode will become 'Fit to screen'.",
        "Video Size Too Large");
    box.suppressionTitle = "Don't show this again in the future";
    box.Run();
    if (box.suppressed)
        LSettings::SetString(kSection, "PreviewModeWarning", "0");
    // The choice not to be asked again is stored before this, so it counts even if the window was
    // closed meanwhile. Playing is taken up again only when the window is still there.
    if (!view->attachedWindow())
        return false;
    SetPlaying(was_playing);
    return true;
}

} // namespace

// Returns when the preview is closed. A failure is reported with its reason, for which LOpenFilm
// must have set film.video even then; a result that is neither Failed nor Done ends without a
// message or a window.
void ShowVideoPreview(platform::View* parent, const std::string& path, int64_t length)
{
    LPersonAtWindow person(*LGetOwnerWindow(parent));
    LFilmToShow film;
    const LTaskResult opened = LOpenFilm(person, "Opening the video file to display...", path, film);
    if (opened == LTaskResult::Failed) {
        const std::string reason = film.video->GetFailureReason();
        person.Ask(
            {.text = LFormat("Could not open the video file.\n\n%s%s%s", path, reason.empty() ? "" : "\n", reason),
                .caption = "Error",
                .kind = LQuestion::Kind::Error});
    }
    if (opened == LTaskResult::Done)
        LVideoPreview(path, film, length).Run(parent);
}
