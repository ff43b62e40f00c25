// The controls of the main window: how they are made, where they stand, and which of them are shown.

#include "app/disc_looks.h"
#include "app/main_dialog.h"
#include "app/main_tables.h"
#include "controls/bar_colors.h"
#include "controls/button.h"
#include "painting/gui_font.h"
#include "platform/ui/window.h"

#include <algorithm>
#include <utility>

// The gauge and the logo are bare paint controls until their object is attached, so each Attach
// follows its CreatePaintControl. The tool tips come last because they name controls that the
// calls before them create.
void MainDialog::CreateControls()
{
    CreateTimes();
    CreateFileList();
    CreateFileTree();
    CreatePullDowns();
    CreateButtons();
    CreatePaintControl(kCapacityGauge);
    m_capacity_bar.Attach(this, kCapacityGauge);
    CreatePaintControl(kLogo);
    m_logo.Attach(this, kLogo);
    SetToolTips();
}

void MainDialog::CreateTimes()
{
    constexpr LStaticTextFormat kRight = {.align = LStaticTextFormat::Align::Right};
    CreateStaticText(kUsedLabel, "Total Time:", kRight);
    for (int32_t id : {kFreeValue, kUsedValue, kPullDownLabel})
        CreateStaticText(id, {}, kRight);
    CreateStaticText(kFreeLabel, "Free Time:", kRight);
    CreateTrackBar(kTrackBar); // while a song plays this label has its time, and names the slider for screen readers
    TrackBarSetRange(kTrackBar, 0, 100);
    TrackBarSetCommand(kTrackBar, kTrackBarMoved);
    // ShowControls enables it while a song plays.
    LSetViewEnabled(GetItem(kTrackBar), false);
}

void MainDialog::CreateFileList()
{
    // The order is that of the Column enum, by whose values other code addresses the columns. The
    // row with the null title ends the table.
    static constexpr LVColDynamicGlobal kColumns[] = {{"Source File", 40}, {"Source Path", 40, {}, true},
        {"Duration", 15}, {"Title", 15}, {"Chapters", 15}, {nullptr, 0}};
    CreateListView(kList, {.editable = true});
    ListSetColumns(kList, kColumns);
    // Starts at column 1, so of the editable list only the names in column 0 can be changed.
    for (int32_t column = kPathColumn; column < kColumnCount; column++)
        ListSetColumnEditable(kList, column, false);
    ListSetDefaultText(kList, "Click 'Add File' or 'Add Folders' to add files to this disc");
    ListSetBackgroundColor(kList, LListGround());
    ListSetDoubleClickCommand(kList, kPlayCommand);
    ListSetRightClickCommand(kList, kContextMenu);
    ListSetSelectionCommand(kList, kSelectionChanged);
    // The dialog is itself the handler, by its private base classes: moved and renamed rows arrive
    // in its overrides OnListRowMoved and OnListRowRenamed.
    LListViewDragHandler::Attach(this, kList);
    LListViewLabelEditHandler::Attach(this, kList);
}

void MainDialog::CreateFileTree()
{
    static constexpr int32_t kTreeImages[] = {396, 393, 397};
    CreateTreeView(kTree, {.editable = true});
    TreeSetImages(kTree, kTreeImages);
    // The 2 is a position in kTreeImages, so 404 is the open form of image 397. Whoever reorders
    // that array has to change this number too.
    TreeSetOpenImage(kTree, 2, 404); // of folders
    TreeSetSelectionCommand(kTree, kSelectionChanged);
    TreeSetRightClickCommand(kTree, kContextMenu);
    LTreeViewDragHandler::Attach(this, kTree);
    LTreeViewLabelEditHandler::Attach(this, kTree);
}

void MainDialog::CreatePullDowns()
{
    // Only the first entry spells out std::pair, which gives the whole list its type.
    for (auto [id, command] : {std::pair{kNormalizeList, kNormalizeChosen}, {kAspectList, kAspectChosen},
             {kFileSystemList, kFileSystemChosen}}) {
        CreatePullDown(id);
        PullDownSetCommand(id, command);
    }
    // The items are added in the order of the table, so a row inserted in the middle of
    // kNormalizeLooks shifts the positions of those after it. The same goes for the file systems
    // below.
    for (const NormalizeLook& look : kNormalizeLooks)
        PullDownAddItem(kNormalizeList, look.title);
    for (const char* shape : {kStandardTv, kWidescreenTv})
        PullDownAddItem(kAspectList, shape);
    for (const FileSystemLook& look : kFileSystemLooks)
        PullDownAddItem(kFileSystemList, look.title);
}

void MainDialog::CreateButtons()
{
    struct Button {
        int32_t id;
        const char* text;
        int32_t image;
    };
    m_buttons.SetWindow(this);
    // The texts are those at the start. ShowControls changes the one of kMenuButton, depending on
    // whether a menu template has been chosen.
    for (const Button& button : {Button{kPlayButton, "Play", 406}, {kStopButton, "Stop", 407},
             {kBurnButton, "Burn Audio CD", 375}, {kEditAudio, "Edit", 403}, {kMenuButton, "Create Menu", 395},
             {kEditVideo, "Edit", 402}, {kCdTextButton, "CD-TEXT", 394}, {kChaptersButton, "Manage Chapters", 398},
             {kNormalizeButton, "Normalize Volume", 401}, {kVideoSettings, "Video Settings", 400},
             {kMp3Settings, "MP3 Settings", 400}}) {
        CreateCoolTextButton(button.id, button.text);
        m_buttons.SetBorderOnHover(button.id, true);
        ButtonSetImage(button.id, button.image);
        platform::View* const view = GetItem(button.id);
        LGuiFont font;
        // These three get a font 1.25 times the usual size, the tools above the list a slightly
        // smaller one than usual. PlaceControls measures the texts, so a change here also moves
        // what stands beside the buttons.
        if (button.id == kPlayButton || button.id == kStopButton || button.id == kBurnButton)
            font.CreateScaled(GetScaleFactor(), {}, {}, 1.25);
        else
            font.CreateSystemFont(GetScaleFactor(), -1);
        SetItemFont(view, font);
    }
}

void MainDialog::SetToolTips()
{
    // A label and its value are two controls, so the tip is given to both.
    static constexpr LToolTipText kTips[] = {
        {kList, "List of files to burn to disc"},
        {kTree, "List of Data files to burn to disc"},
        {kCapacityGauge, "Visual of disc space used, red levels warn that files exceed capacity"},
        {kFreeLabel, "Available space on the disc"},
        {kFreeValue, "Available space on the disc"},
        {kUsedLabel, "Used space on the disc for selected files"},
        {kUsedValue, "Used space on the disc for selected files"},
        {kBurnButton, "Burn the compilation to Disc"},
        {kPlayButton, "Play the selected file"},
        {kStopButton, "Stop playback"},
        {kEditAudio, "Edit the audio file using the Sound Editor"},
        {kEditVideo, "Edit with Video Editor"},
        {kNormalizeButton,
            "Update the volume of the audio to be a percentage of the maximum volume. This will make all tracks a "
            "similar volume."},
        {kCdTextButton, "Set up CD-Text"},
        {kChaptersButton, "Set up chapters for the selected video"},
        {kVideoSettings, "Video Settings"},
        {kMp3Settings, "Settings for audio files re-encoded to Mp3 format"},
        {kNormalizeList, "Set audio normalization percentage"},
        {kAspectList, "Select the aspect ratio of the TV you will play the DVD on"},
        {kFileSystemList, "Use an ISO+Joliet Filesystem"},
        {kMenuButton, "Create or Edit the DVD Menu"},
    };
    SetItemToolTips(kTips, MainAccelerators());
}

// The background of the list and the colors of the capacity texts were worked out from the old
// desktop colors and stored in the controls, so both are set anew.
void MainDialog::OnDesktopColorsChanged()
{
    if (!m_ready)
        return;
    ListSetBackgroundColor(kList, LListGround());
    UpdateCapacityText();
}

// Works from both ends: the tools at the top, the player and the gauge upwards from the bottom
// edge, and the files in what remains between. Hidden tools take no room, so a change in which of
// them are shown needs a new layout. The other controls get their place even while hidden.
void MainDialog::PlaceControls(const LRectangle& area)
{
    if (!m_ready)
        return;
    const bool is_tight = area.Height() <= LCharactersHigh(*this, 16); // with a large text on a small screen
    const int margin = LCharactersWide(*this, is_tight ? 0.5f : 1.25f), gap = LCharactersWide(*this, 2);
    // A button is two text rows high, so that the two lines of times fit exactly beside Play and
    // Stop.
    const int row = LCharactersHigh(*this, 1.23f), button_row = 2 * row;
    const auto button_width = [&](int32_t id) { return GetButtonWidth(id) + LCharactersWide(*this, 2); };

    // The tools of the disc type, with its pull-down list at the right.
    int y = area.top + margin / 2;
    // Can be called twice in one layout, as it starts again from the left and sets all places
    // anew. The place of the picture is set before the width is asked for, because the width may
    // depend on it.
    const auto place_tools = [&](platform::PicturePlace picture) { // answers where their texts end
        int x = area.left + margin;
        for (int32_t id :
            {kMenuButton, kEditAudio, kVideoSettings, kChaptersButton, kEditVideo, kCdTextButton, kMp3Settings}) {
            if (!IsViewVisible(GetItem(id)))
                continue;
            FindItem<LButton>(id)->setPicturePlace(picture);
            const int width = button_width(id);
            SetItemRect(id, x, y, width, button_row);
            x += width + margin;
        }
        // Takes back the margin after the last button and the two characters that button_width
        // added. With a button that ends at 300, a margin of 10 and a gap of 16, x is 310 and the
        // answer 284.
        return x - margin - gap;
    };
    // The label gets 18 characters of room, but the test below counts only its present text. That
    // text is aligned right, so the buttons may reach into the empty left part.
    const int list_width = LCharactersWide(*this, 26), label_width = LCharactersWide(*this, 18);
    const int list_x = area.right - margin - list_width;
    // With a large text it lies under them, or, where the files would have no room then, their pictures have to do.
    if (place_tools(platform::PicturePlace::Left) > list_x - margin - GetItemTextWidth(kPullDownLabel)) {
        // A tight window keeps its single row and loses the texts of the buttons. Otherwise y
        // moves down by one button row, which takes the pull-down list and later the top of the
        // files with it.
        if (is_tight)
            place_tools(platform::PicturePlace::Alone);
        else
            y += button_row;
    }
    // Centers the list, one row high, on the buttons with two: with a row of 20 it starts 10 below
    // y.
    const int list_y = y + (button_row - row) / 2;
    // All three share one place, since ShowControls shows one at most, by the family of the disc.
    for (int32_t id : {kNormalizeList, kAspectList, kFileSystemList})
        SetItemRect(id, list_x, list_y, list_width, row);
    SetItemRect(kPullDownLabel, list_x - margin - label_width, list_y, label_width, row);

    // Below: Play and Stop, the times, the gauge under them, and Burn over both rows.
    const int gauge_height = is_tight ? row : row * 3 / 2;
    // Counted up from the bottom edge. With a bottom of 600, a margin of 10, a row of 20 and a
    // gauge of 30 this is 600 - 10 - 30 - 10 - 40 = 510. Burn is then 40 + 10 + 30 = 80 high and
    // ends at 590, level with the gauge.
    const int controls_y = area.bottom - margin - gauge_height - margin - button_row;
    // The button's width less its present text is its padding; to this comes the width of the long
    // text. So Burn keeps its size when its text changes with the disc type.
    const int burn_width = button_width(kBurnButton) - GetItemTextWidth(kBurnButton) +
                           MeasureItemText(kBurnButton, "Burn Video Blu-ray"); // the same for all disc types
    const int burn_x = area.right - margin - burn_width;
    SetItemRect(kBurnButton, burn_x, controls_y, burn_width, button_row + margin + gauge_height);
    // Ends a gap before Burn, in line with the right edge of the time values.
    SetItemRect(kCapacityGauge, area.left + margin, area.bottom - margin - gauge_height,
        burn_x - gap - area.left - margin, gauge_height);
    const int play_width = button_width(kPlayButton), stop_width = button_width(kStopButton);
    SetItemRect(kPlayButton, area.left + margin, controls_y, play_width, button_row);
    SetItemRect(kStopButton, area.left + margin + play_width + margin, controls_y, stop_width, button_row);
    const int value_width = LCharactersWide(*this, 12), value_x = burn_x - gap - value_width;
    const int text_x = area.left + margin + play_width + margin + stop_width + gap;
    // Measured with a long sample instead of the present text, so that labels and slider don't
    // jump when the text changes. The X's keep room for a name.
    const int longest_text = MeasureItemText(kFreeLabel,
        IsFamily(DiscFamily::Audio) ? "Not a Blu-ray in XXXXXXXXXXXXXXXXXXXXXX drive"
                                    : "Estimated Available Time (Highest Quality) in XXXXXXXXXXXXXXXXXXXXXX:");
    // The label takes what its longest text needs, but no more than there is. With text_x 200,
    // value_x 500 and a margin of 10 there is room for 290: a text of 240 starts at 250 and leaves
    // the slider 40, while one of 400 is cut to 290 and leaves it nothing.
    const int text_width = std::min(longest_text, value_x - margin - text_x);
    const int text_left = value_x - margin - text_width;
    for (auto [label, value, line] : {std::tuple{kFreeLabel, kFreeValue, 0}, {kUsedLabel, kUsedValue, 1}}) {
        SetItemRect(label, text_left, controls_y + line * row, text_width, row);
        SetItemRect(value, value_x, controls_y + line * row, value_width, row);
    }
    // The max keeps the width from going negative when the label has taken all the room. With a
    // gauge of one and a half rows, a quarter row above and below centers the slider on the
    // buttons.
    SetItemRect(kTrackBar, text_x, controls_y + row / 4, std::max(0, text_left - margin - text_x), gauge_height);

    y += button_row + margin / 2;
    // List and tree share this place too, as one of them at most is shown. By now y includes the
    // second row, if the pull-down list needed one.
    for (int32_t id : {kList, kTree})
        SetItemRect(id, area.left + margin, y, area.Width() - 2 * margin, controls_y - margin - y);
    ListResizeColumns(kList, kPathColumn, 30);
    // Covers everything, which disturbs nothing because the logo is shown only on a tool page,
    // where the other controls are hidden.
    SetItemRect(kLogo, area.left, area.top, area.Width(), area.Height());
}

// Works out the whole state anew from the disc type, the page, the selection and the player, so it
// can be called after any change without knowing what was shown before.
void MainDialog::ShowControls()
{
    const bool is_audio = IsFamily(DiscFamily::Audio), is_video = IsFamily(DiscFamily::Video);
    const bool is_data = IsFamily(DiscFamily::Data), on_page = !m_on_tool_page;
    const bool is_empty = m_compilation->IsEmpty(), is_playing = m_songs.IsPlaying();

    struct Shown {
        int32_t id;
        bool shown;
    };
    // On a tool page on_page is false, which hides the whole table. While a song plays the free
    // label and value show its time, and the pair for used space goes away.
    for (const Shown& control :
        {Shown{kTree, is_data}, {kList, !is_data}, {kPlayButton, !is_data}, {kStopButton, is_audio},
            {kTrackBar, is_audio}, {kMenuButton, is_video}, {kChaptersButton, is_video}, {kEditAudio, is_audio},
            {kEditVideo, is_video}, {kVideoSettings, is_video}, {kCdTextButton, m_compilation->disk_type == kAudioCd},
            {kMp3Settings, is_audio && m_compilation->disk_type != kAudioCd}, {kNormalizeList, is_audio},
            {kAspectList, is_video}, {kFileSystemList, is_data}, {kPullDownLabel, true}, {kFreeLabel, true},
            {kFreeValue, true}, {kUsedLabel, !is_playing}, {kUsedValue, !is_playing}, {kBurnButton, true},
            {kCapacityGauge, true}})
        ShowItem(control.id, control.shown && on_page);
    const platform::Window* const native = GetNativeWindow();
    // The window itself is first responder when none of its controls has the keyboard. This can be
    // asked only after the loop above, which may have hidden the control that had it.
    if (on_page && native && native->firstResponder() == native) // what had the keyboard has gone
        SetFocus(is_data ? kTree : kList);
    ShowItem(kNormalizeButton, false); // the list does it
    ShowItem(kLogo, m_on_tool_page);
    LSetViewEnabled(GetItem(kBurnButton), !is_empty);
    LSetViewEnabled(GetItem(kPlayButton), CanPlay());
    for (int32_t id : {kStopButton, kTrackBar})
        LSetViewEnabled(GetItem(id), is_playing);
    // These work on a single file, so several selected rows disable them just as none does.
    for (int32_t id : {kChaptersButton, kEditAudio, kEditVideo})
        LSetViewEnabled(GetItem(id), SelectedCount() == 1);
    LSetViewEnabled(GetItem(kMenuButton), !is_empty);
    ButtonSetText(
        kMenuButton, m_compilation->menu_template == LMovieManager::MenuMode::NotChosen ? "Create Menu" : "Edit Menu");
}
