/*
 * Turns a list of rows into a dialog and carries values between its controls and the settings.
 * Show asks the derived class for the rows, then CreateControls lays them out and fills them. A
 * row's place in m_rows determines the ids of its controls, so the list must keep its order and
 * length while the dialog is open. OnOK reads the rows back one by one and stops at the first that
 * is refused. Derived classes react to clicks through Chosen, which reads a control, and Choose,
 * which sets field and control together.
 */
#include "films/settingsui/encoder_settings_dialog.h"

#include "foundation/texts/text_utilities.h"
#include "windows/content_view.h"
#include "windows/help.h"

#include <algorithm>
#include <array>

using Kind = SettingsRow::Kind;

namespace {

// Of each row: its control (an up-down field has the next id, too) and its label. A check box has its number there.
enum : int32_t { kRestoreDefaults = 99, kFirstRow = 100, kLabel = 2, kNumber = 2, kIdsOfRow = 4 };

constexpr double kMargin = 18, kInset = 12, kLine = 21, kRowHeight = 30, kRadioHeight = 26, kGroupTop = 26;
constexpr double kWidth = 800, kControlWidth = 362, kButtonRow = 55;

// The best first: 4 on the scale of qualities.
constexpr const char* kQualityNames[] = {"High Quality / Larger Filesize", "Default Quality / Filesize",
    "Medium Quality / Average Filesize", "Low Quality / Smaller Filesize", "Very Low Quality / Smallest Filesize"};
constexpr int32_t kBestQuality = 4;

std::string BitrateText(int32_t bitrate)
{
    return LFormat("%d kbps", bitrate);
}

// Show adds these heights up before any control exists, and CreateControls has to move down by the
// same amounts. A group with two radio buttons takes 26 + 12 + 26 + 26 = 90, where the 12 is the
// space below its last row.
double HeightOf(const SettingsRow& row)
{
    return row.kind == Kind::Group ? kGroupTop + 12 : row.kind == Kind::Radio ? kRadioHeight : kRowHeight;
}

bool HasLabel(const SettingsRow& row)
{
    return row.kind == Kind::List || row.kind == Kind::Number || row.kind == Kind::Quality || row.kind == Kind::UpDown;
}

} // namespace

std::vector<SettingsRow::Item> LNumberItems(const std::vector<int32_t>& numbers)
{
    std::vector<SettingsRow::Item> items;
    for (int32_t number : numbers)
        items.push_back({std::to_string(number), number});
    return items;
}

// One number stands for either a named quality or a bitrate. Names count down from 4 and are
// stored inverted, so they run from -5 for the best to -1 for the worst. Bitrates begin at 1,
// which keeps the two apart.
SettingsRow LQualityRow(
    const char* text, QualitySettings& quality, const std::vector<int32_t>& bitrates, int32_t largest, const char* tip)
{
    SettingsRow row{.kind = Kind::Quality,
        .text = text,
        .field = quality.bitrate,
        .least = 1,
        .largest = largest,
        .tip = tip,
        .quality = &quality};
    for (int32_t scale = kBestQuality; const char* name : kQualityNames)
        row.items.push_back({name, ~scale--}); // below 0: no bitrate
    for (int32_t bitrate : bitrates)
        row.items.push_back({BitrateText(bitrate), bitrate});
    return row;
}

SettingsRow LLosslessRow(QualitySettings& quality)
{
    return {.kind = Kind::List,
        .text = "Lossless Export:",
        .field = quality.lossless_type,
        .items = {{"Auto Detect", 0}, {"Use Lossless Export", 1}, {"Off (Re-encode Video)", 2}}};
}

// The field is the check box itself; the limits belong to the number beside it.
SettingsRow LKeyFrameRow(QualitySettings& quality)
{
    return {.kind = Kind::Check,
        .text = "Maximum key frame interval (frames):",
        .field = quality.use_keyframe_interval,
        .least = kKeyFrameIntervals.least,
        .largest = kKeyFrameIntervals.largest,
        .number = quality.keyframe_interval};
}

bool EncoderSettingsDialog::Show(platform::View* parent)
{
    // Must precede DoModal, whose callback creates the controls from m_rows.
    m_rows = Rows();
    double height = kMargin + kButtonRow;
    for (const SettingsRow& row : m_rows)
        height += HeightOf(row);
    return DoModal(parent, {.title = Title(),
                               .width = int32_t(kWidth),
                               .height = int32_t(height),
                               .createControls = [this](LWindow&, int32_t, int32_t, bool) { CreateControls(); },
                               .soft_column = int32_t(kWidth - kMargin - kInset) - 40, // the lists
                               .most_given = {140, 0}});
}

// Works by the row's address, so it needs the element of m_rows itself and not a copy. The third
// row gets 100 + 4 * 2 = 108, with its label at 110. A check box has no label, which leaves 110
// free for its number.
int32_t EncoderSettingsDialog::IdOf(const SettingsRow& row) const
{
    return kFirstRow + kIdsOfRow * int32_t(&row - m_rows.data());
}

// Radio buttons share a field and are told apart by value; for other kinds the value is ignored.
SettingsRow* EncoderSettingsDialog::FindRow(const SettingsField& field, int32_t value)
{
    const auto row = std::ranges::find_if(m_rows, [&](const SettingsRow& each) {
        return each.field == field && (each.kind != Kind::Radio || each.value == value);
    });
    return row != m_rows.end() ? &*row : nullptr;
}

int32_t EncoderSettingsDialog::ControlOf(const SettingsField& field, int32_t value)
{
    const SettingsRow* const row = FindRow(field, value);
    // 0 means that no row has this field. Ids of rows start at 100, so the two can't be confused.
    return row ? IdOf(*row) : 0;
}

void EncoderSettingsDialog::CreateControls()
{
    // Wider where the texts need it: people have fonts of every size.
    const double scale = GetScaleFactor();
    double label_width = 0, line_width = 0;
    // Texts beside a control and texts that fill a line are measured apart, as they need different
    // room. Dividing by the scale brings pixels to the units of the layout constants.
    for (const SettingsRow& row : m_rows)
        (HasLabel(row) ? label_width : line_width) =
            std::max(HasLabel(row) ? label_width : line_width, MeasureText(row.text) / scale);
    const double sides = 2 * (kMargin + kInset);
    // The sides take 60. A label of 400 needs 400 + 362 + 12 + 60 = 834, which leaves a label
    // column of 412; with one of 300 the usual 800 suffices.
    const double width = std::max({kWidth, label_width + kControlWidth + 12 + sides, line_width + 40 + sides});
    SetWindowSize(int32_t(width * scale), GetClientSize().height);
    label_width = width - sides - kControlWidth;

    double y = kMargin;
    for (const SettingsRow& row : m_rows) {
        if (row.kind == Kind::Group) {
            double height = kGroupTop;
            // The frame is created before its rows, so its height is found by looking ahead to the
            // next group or the end.
            for (const SettingsRow* line = &row + 1; line <= &m_rows.back() && line->kind != Kind::Group; ++line)
                height += HeightOf(*line);
            CreateGroupAt(IdOf(row), row.text, kMargin, y, width - 2 * kMargin, height);
        } else {
            CreateRow(row, y, label_width, width - sides);
        }
        y += row.kind == Kind::Group ? kGroupTop : HeightOf(row);
        // The next row is looked at only after the test for the last one, which keeps the access
        // within the list.
        if (&row == &m_rows.back() || (&row)[1].kind == Kind::Group)
            y += HeightOf({Kind::Group, {}}) - kGroupTop;
    }

    CreateSeparator(kButtonRowSeparator);
    // These buttons are created at 0, 0; OnInitDialog places them by the final size of the window.
    CreateHelpButtonAt(0, 0);
    CreateOkButtonAt(0, 0, 100);
    CreateCancelButtonAt(0, 0, 100);
    if (HasDefaultsButton())
        CreatePushButton(kRestoreDefaults, "Restore Defaults");
    // Needs the controls of the rows to exist already.
    FillControls();
}

void EncoderSettingsDialog::CreateRow(const SettingsRow& row, double y, double label_width, double width)
{
    constexpr double kLeft = kMargin + kInset;
    const int32_t id = IdOf(row);
    if (HasLabel(row))
        CreateStaticTextAt(id + kLabel, row.text, {}, kLeft, y + 2, label_width, kLine);
    if (row.kind == Kind::Radio) {
        CreateRadioButtonAt(id, row.text, kLeft, y, width, kLine);
    } else if (row.kind == Kind::Check) {
        // A field made without arguments marks a check box that has no number beside it.
        const bool has_number = row.number != SettingsField();
        CreateCheckBoxAt(id, row.text, kLeft, y, has_number ? label_width : width, kLine);
        if (has_number) {
            CreateUpDownAt(id + kNumber, {}, kLeft + label_width, y, 110);
            UpDownSetRange(id + kNumber, row.least, row.largest, 1);
        }
    } else if (row.kind == Kind::UpDown) {
        CreateUpDownAt(id, {}, kLeft + label_width, y, 110);
        UpDownSetRange(id, row.least, row.largest, 1);
    } else if (row.kind == Kind::Button) {
        CreatePushButtonAt(id, row.text, kLeft + label_width, y, kControlWidth, kLine);
    } else if (row.kind == Kind::List) {
        CreatePullDownAt(id, kLeft + label_width, y, kControlWidth, kLine);
    } else {
        // Number and Quality rows permit typing as well as choosing. The box receives just the
        // texts; ChosenIn finds the value again by comparing them.
        CreateComboBoxAt(id, kLeft + label_width, y, kControlWidth);
        ComboSetNumeric(id);
        for (const SettingsRow::Item& item : row.items)
            ComboAddItems(id, std::array{item.text.c_str()});
    }
    if (row.tip)
        SetItemToolTip(id, row.tip, {});
}

void EncoderSettingsDialog::OnInitDialog()
{
    const LPixelSize size = GetClientSize();
    PlaceDialogButtonsWithExtra(kRestoreDefaults, 0, 0, size.width, size.height);
}

void EncoderSettingsDialog::FillControls()
{
    for (const SettingsRow& row : m_rows)
        FillRow(row);
}

// Goes from settings to control and changes no setting, so it can be repeated after a field was
// changed.
void EncoderSettingsDialog::FillRow(const SettingsRow& row)
{
    const int32_t id = IdOf(row);
    if (row.kind == Kind::Radio) {
        SetItemCheck(id, row.field.Get() == row.value);
    } else if (row.kind == Kind::Check) {
        SetItemCheck(id, row.field.Get());
        if (row.number != SettingsField())
            UpDownSetValue(id + kNumber, row.number.Get());
    } else if (row.kind == Kind::List) {
        PullDownClear(id);
        for (const SettingsRow::Item& item : row.items)
            PullDownAddItem(id, item.text);
        // A stored value that the list lacks gives way to the row's own value, and if that is
        // missing too, to the first entry. The entry selected here is what OK stores.
        auto item = std::ranges::find(row.items, row.field.Get(), &SettingsRow::Item::value);
        if (item == row.items.end())
            item = std::ranges::find(row.items, row.value, &SettingsRow::Item::value);
        PullDownSelect(id, item == row.items.end() ? 0 : int32_t(item - row.items.begin()));
        LSetViewEnabled(GetItem(id), row.items.size() > 1);
    } else if (row.kind == Kind::UpDown) {
        UpDownSetValue(id, row.field.Get());
    } else if (row.kind == Kind::Number) {
        ComboSetInt(id, row.field.Get());
    } else if (row.kind == Kind::Quality && row.quality->use_quality_scale) {
        // The names stand with the best first, so the index runs against the scale: quality 3 is
        // entry 4 - 3 = 1.
        ComboSelect(id, kBestQuality - LKnownQuality(row.quality->quality_scale));
    } else if (row.kind == Kind::Quality) {
        const std::string text = BitrateText(row.quality->bitrate);
        ComboAddItems(id, std::array{text.c_str()});
        ComboSetText(id, text);
    }
}

// Reads what the control shows at the moment, without checking or storing it. For a Quality row a
// negative result is an inverted quality.
int32_t EncoderSettingsDialog::ChosenIn(const SettingsRow& row) const
{
    const int32_t id = IdOf(row);
    if (row.kind == Kind::Check || row.kind == Kind::Radio)
        return GetItemCheck(id);
    if (row.kind == Kind::UpDown)
        return UpDownGetValue(id);
    if (row.kind == Kind::List) {
        const int32_t selected = PullDownGetSelection(id);
        // With nothing selected the stored value is kept.
        return selected >= 0 && selected < int32_t(row.items.size()) ? row.items[selected].value : row.field.Get();
    }
    const std::string text = ComboGetText(id);
    // A typed 3000 matches no text and is read as a number, while the name of a quality yields its
    // negative value.
    const auto item = std::ranges::find(row.items, text, &SettingsRow::Item::text);
    return item != row.items.end() ? item->value : int32_t(LStringToInt64(text));
}

int32_t EncoderSettingsDialog::Chosen(const SettingsField& field)
{
    // Of radio buttons the checked one supplies its value. If none is checked, or the field has no
    // row, the stored value is returned.
    for (const SettingsRow& row : m_rows)
        if (row.field == field && row.kind != Kind::Radio)
            return ChosenIn(row);
        else if (row.field == field && ChosenIn(row))
            return row.value;
    return SettingsField(field).Get();
}

// Writes the field at once, not at OK, and refills the rows that show it, so a group of radio
// buttons is updated together.
void EncoderSettingsDialog::Choose(const SettingsField& field, int32_t value)
{
    SettingsField(field).Set(value);
    for (const SettingsRow& row : m_rows)
        if (row.field == field)
            FillRow(row);
}

void EncoderSettingsDialog::SetItems(const SettingsField& field, std::vector<SettingsRow::Item> items)
{
    // The field must belong to a row, since the result is used without a test.
    SettingsRow* const row = FindRow(field);
    row->items = std::move(items);
    FillRow(*row);
}

void EncoderSettingsDialog::EnableRow(const SettingsField& field, bool enable)
{
    const int32_t id = ControlOf(field);
    // Covers the four ids of the row, and so its label and number too. With an id of 0 the loop
    // does not run.
    for (int32_t part = id; id && part < id + kIdsOfRow; part++)
        LSetViewEnabled(GetItem(part), enable);
}

void EncoderSettingsDialog::ShowRow(const SettingsField& field, bool show)
{
    if (const int32_t id = ControlOf(field))
        ShowItemRange(id, id + kIdsOfRow - 1, show);
}

// Returns false in any case, so that a check can show its reason and fail in one statement.
bool EncoderSettingsDialog::Refuse(int32_t control, std::string_view reason)
{
    SetFocus(control);
    ShowBubbleTip(control, reason);
    return false;
}

// Others can't be mended by whoever sees the dialog.
bool EncoderSettingsDialog::IsInUse(int32_t control) const
{
    const platform::View* const view = GetItem(control);
    return view && LIsViewEnabled(view) && !view->isHidden();
}

// Changes the field only when the choice is sound.
bool EncoderSettingsDialog::StoreRow(SettingsRow& row)
{
    const int32_t id = IdOf(row);
    const int32_t chosen = ChosenIn(row);
    if (row.kind == Kind::Radio) {
        // An unchecked button leaves the field alone, or it would overwrite what the checked one
        // of its group has stored.
        if (chosen)
            row.field.Set(row.value);
    } else if (row.kind == Kind::Check) {
        row.field.Set(chosen);
        if (!chosen || row.number == SettingsField())
            return true;
        const int32_t number = UpDownGetRawValue(id + kNumber);
        // A number too low in a disabled or hidden control is passed over: the stored one stays
        // and OK goes on.
        if (number < row.least)
            return !IsInUse(id + kNumber) ||
                   Refuse(id + kNumber, LFormat("Key frame interval %i is invalid. It must be 1 or higher.", number));
        row.number.Set(number);
    } else if (row.kind == Kind::List || row.kind == Kind::UpDown) {
        row.field.Set(chosen);
    } else if (row.kind == Kind::Number || row.kind == Kind::Quality) {
        // Inverting restores the quality: -5 becomes 4. The bitrate is then left unchanged. In a
        // Number row a negative value is no name and fails the range check if that starts at 0 or
        // above.
        const bool is_name = row.quality && chosen < 0;
        if (!is_name && (chosen < row.least || chosen > row.largest))
            return !IsInUse(id) ||
                   Refuse(id, LFormat("Wrong video bitrate specified, must be from %d to %d", row.least, row.largest));
        if (row.quality)
            row.quality->use_quality_scale = is_name;
        if (is_name)
            row.quality->quality_scale = ~chosen;
        else
            row.field.Set(chosen);
    }
    return true;
}

bool EncoderSettingsDialog::OnOK()
{
    // Rows before the refused one are already stored by then; the next OK reads them all again.
    if (!std::ranges::all_of(m_rows, [this](SettingsRow& row) { return StoreRow(row); }))
        return false;
    // Compares two stored fields, so it has to follow the storing of all rows. Greyed rows are
    // exempt.
    const auto too_large = std::ranges::find_if(m_rows,
        [this](const SettingsRow& row) { return row.maximum && row.field.Get() > *row.maximum && IsInUse(IdOf(row)); });
    return too_large == m_rows.end() ||
           Refuse(IdOf(*too_large),
               "Wrong average video bitrate specified, should be less or equal to the maximum bitrate");
}

void EncoderSettingsDialog::OnHelp()
{
    ShowHelpPage(ContentView(), "filmsettings");
}

void EncoderSettingsDialog::OnUpdate()
{
    // The number beside a check box can be edited only while the box is checked.
    for (const SettingsRow& row : m_rows)
        if (row.number != SettingsField())
            LSetViewEnabled(GetItem(IdOf(row) + kNumber), GetItemCheck(IdOf(row)));
}

void EncoderSettingsDialog::OnCommand(int32_t command, int32_t extra)
{
    if (command != kRestoreDefaults)
        return LDialog::OnCommand(command, extra);
    // The defaults are built in a separate object, for the same format and film, and TakeDefaults
    // lets the derived class copy its own part. The controls are refilled afterwards; nothing is
    // saved here.
    VideoOutputSettings defaults;
    defaults.format = settings.format;
    defaults.SetDefaults();
    defaults.SuitFilm(settings.film);
    TakeDefaults(defaults);
    FillControls();
}
