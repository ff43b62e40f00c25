/*
 * Shows a range of a film's time as a ruler with chapter markers and a position, which the person
 * moves with mouse, wheel, gestures and keys. TimeToPixel and PixelToTime translate between
 * m_shown, in milliseconds, and the width of the control. What the person changes goes through
 * MoveByPerson or MoveMarker, which tell the listener; SetPosition by itself tells nobody. A drag
 * lasts from OnLButtonDown to EndDrag. SetDuration has to come before positions and ranges, since
 * they are clamped to it.
 */
#include "films/preview/timeline_control.h"

#include "foundation/texts/format.h"
#include "painting/paint_context.h"
#include "platform/graphics/cursor.h"
#include "platform/graphics/desktop.h"
#include "sound/sound_time.h"
#include "windows/menus/menu.h"
#include "windows/paint_control_view.h"
#include "windows/pointer.h"
#include "windows/window.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

// In milliseconds. A range gets no shorter than this unless the film is.
constexpr int64_t kLeastViewLength = 9;
constexpr int32_t kClosestMinorTicks = 6; // pixels
constexpr int32_t kClosestLabels = 10;

struct Colors {
    LGuiColor background, ticks, labels, band_top, band_bottom;
};

constexpr Colors kOnLight = {{255, 255, 255}, {173, 173, 173}, {0, 0, 0}, {187, 201, 225}, {167, 186, 217}};
constexpr Colors kOnDark = {{36, 36, 36}, {120, 120, 120}, {235, 235, 235}, {64, 77, 102}, {50, 62, 86}};
constexpr LGuiColor kPosition = {platform::Color{237, 59, 31}};

const Colors& FindColors()
{
    return platform::desktopColors().list.green > 127 ? kOnLight : kOnDark;
}

// Takes the calls when no listener is set, so that nobody has to check for null.
struct : TimelineListener {
} s_nobody;

// a * b / c, rounded.
int64_t Scale(int64_t a, int64_t b, int64_t c)
{
    // The product is made in double, where it can't overflow as an int64_t could. 500 ms of 2000
    // on 800 pixels give 200.
    return c > 0 ? int64_t(std::llround(double(a) * double(b) / double(c))) : 0;
}

// The part above it is the ruler.
int32_t MarkerBandTop(int32_t height)
{
    return height * 65 / 100;
}

} // namespace

// Takes the first row whose limit is above the length: 15'000 gets labels every 1'000 and ticks
// every 100, while 20'000 already belongs to the next row. From two days on there is a label for
// each day. Rows must stay sorted by their limit, and a label step must be a multiple of its tick
// step, because the ruler finds labels by the remainder.
TickSpacing FindTickSpacing(int64_t length)
{
    static constexpr struct {
        int64_t below;
        TickSpacing spacing;
    } kSpacings[] = {
        {20, {1, 1}},
        {200, {10, 1}},
        {2'000, {100, 10}},
        {20'000, {1'000, 100}},
        {200'000, {10'000, 1'000}},
        {1'200'000, {60'000, 10'000}},
        {7'200'000, {600'000, 60'000}},
        {43'200'000, {3'600'000, 600'000}},
        {86'400'000, {21'600'000, 3'600'000}},
        {172'800'000, {43'200'000, 21'600'000}},
    };
    const auto found = std::find_if(
        std::begin(kSpacings), std::end(kSpacings), [length](const auto& row) { return length < row.below; });
    return found != std::end(kSpacings) ? found->spacing : TickSpacing{86'400'000, 43'200'000};
}

std::string TimelineControl::FormatTime(int64_t time)
{
    return LFormatTimeHMSMillis(time);
}

TimelineControl::TimelineControl() : m_listener(&s_nobody) {}

TimelineControl::~TimelineControl()
{
    KillAllTimers();
}

void TimelineControl::SetListener(TimelineListener* listener)
{
    m_listener = listener ? listener : &s_nobody;
}

// Starts over with the whole film in view and the position at 0.
void TimelineControl::SetDuration(int64_t duration)
{
    m_duration = std::max<int64_t>(duration, 0);
    m_position = 0;
    m_shown = {0, m_duration};
    Invalidate();
}

// Limits the start first and then the end, which depends on it. In a film of 10'000, a wish for
// 9'995 to 12'000 becomes 9'991 to 10'000. An end that is cut off makes the range shorter, so
// whoever wants to keep the length has to move the range inside the film before. False when
// nothing changed.
bool TimelineControl::ShowRange(Range range)
{
    const int64_t least = std::min(kLeastViewLength, m_duration);
    range.start = std::clamp<int64_t>(range.start, 0, m_duration - least);
    range.end = std::clamp(range.end, range.start + least, m_duration);
    if (std::exchange(m_shown, range) == range)
        return false;
    Invalidate();
    return true;
}

void TimelineControl::SetPosition(int64_t position)
{
    position = std::clamp<int64_t>(position, 0, m_duration);
    if (position == m_position)
        return;
    m_position = position;
    // Scrolls just far enough and keeps the zoom: with 0 to 1'000 in view, position 1'200 shows
    // 200 to 1'200.
    if (position > m_shown.end)
        ShowRange({position - ShownLength(), position});
    else if (position < m_shown.start)
        ShowRange({position, position + ShownLength()});
    Invalidate();
}

int32_t TimelineControl::TimeToPixel(int64_t time) const
{
    // Times out of view give pixels beyond the edges. In a long film at a close zoom they may not
    // fit into 32 bits, so they are clamped before the cast.
    return int32_t(std::clamp<int64_t>(Scale(time - m_shown.start, Extent(), ShownLength()), INT32_MIN, INT32_MAX));
}

int64_t TimelineControl::PixelToTime(int32_t x) const
{
    // With 2'000 to 4'000 on 800 pixels, x = 200 is 2'500.
    return m_shown.start + Scale(x, ShownLength(), Extent());
}

// Finds a marker near the pixel, or null. Where several are in reach, only the earliest and the
// latest count, and the side from which the pointer comes decides. With markers at 100 and 104, x
// = 101 takes the first and x = 102 the last. So two markers on the same pixel can still be told
// apart.
TimelineMarkerPtr TimelineControl::MarkerAtPixel(int32_t x) const
{
    TimelineMarkerPtr first, last;
    for (const TimelineMarkerPtr& marker : markers) {
        if (std::abs(TimeToPixel(marker->time) - x) >= DialogUnitsX(1.375f))
            continue;
        if (!first || marker->time < first->time)
            first = marker;
        if (!last || marker->time > last->time)
            last = marker;
    }
    // Both are null or neither is, so checking the first is enough.
    const bool is_nearer_to_first = first && 2 * x < TimeToPixel(first->time) + TimeToPixel(last->time);
    return is_nearer_to_first ? first : last;
}

TimelineMarkerPtr TimelineControl::MarkerToChange(int32_t x, int32_t y) const
{
    const TimelineMarkerPtr marker = m_has_chapters && IsInMarkerBand(y) ? MarkerAtPixel(x) : nullptr;
    // A fixed marker counts as none, so a press on it moves the position instead.
    return marker && !marker->is_fixed ? marker : nullptr;
}

bool TimelineControl::IsInMarkerBand(int32_t y) const
{
    return y >= MarkerBandTop(Size().height) && y < Size().height;
}

bool TimelineControl::IsOnPosition(int32_t x, int32_t y) const
{
    // The handle is where PaintPosition last drew it. The line can be grabbed up to two pixels
    // beside it.
    return m_handle.Contains(x, y) || std::abs(x - TimeToPixel(m_position)) <= 2;
}

void TimelineControl::MoveByPerson(int64_t position)
{
    const int64_t before = m_position;
    SetPosition(position);
    // Compared after SetPosition has clamped it: a step beyond the end of the film isn't told to
    // the listener.
    if (m_position != before)
        m_listener->OnTimelinePosition();
}

void TimelineControl::OnLButtonDown(int32_t x, int32_t y)
{
    if (Extent() <= 0)
        return;
    // A marker goes before the position, even where the two overlap. Its old time is kept for
    // OnCaptureLost.
    m_dragged_marker = MarkerToChange(x, y);
    m_drags_position = !m_dragged_marker;
    if (m_dragged_marker)
        m_marker_start = m_dragged_marker->time;
    // A press on the handle leaves the position alone until the pointer moves, so that merely
    // grabbing it beside its middle changes nothing.
    if (m_drags_position && !IsOnPosition(x, y))
        MoveByPerson(PixelToTime(x));
    SetCapture();
}

void TimelineControl::OnMouseMove(int32_t x, int32_t y)
{
    if (!m_drags_position && !m_dragged_marker)
        return Hover(x, y);
    // With the capture, moves also come from outside the control.
    x = std::clamp(x, 0, Extent());
    const int64_t time = std::clamp<int64_t>(PixelToTime(x), 0, m_duration);
    if (m_drags_position) {
        MoveByPerson(time);
        ShowTip(FormatTime(m_position), x);
        return;
    }
    // The tip comes before the move, because the listener may end the drag, and then there is no
    // m_dragged_marker to ask for its name.
    ShowTip(LFormat("%s: %s", m_dragged_marker->name, FormatTime(time)), x);
    MoveMarker(m_dragged_marker, time);
}

void TimelineControl::MoveMarker(const TimelineMarkerPtr& dragged, int64_t time)
{
    const TimelineMarkerPtr marker = dragged; // the listener may end the drag
    // The listener gets the time before the move and hears nothing when the marker stays where it
    // is.
    if (const int64_t before = std::exchange(marker->time, time); before != time) {
        Invalidate();
        m_listener->OnMarkerMoved(marker, before);
    }
}

void TimelineControl::Hover(int32_t x, int32_t y)
{
    // The same order as in OnLButtonDown, so that the hand appears only where a press would take
    // hold of the position.
    const bool moves_position = IsOnPosition(x, y) && !MarkerToChange(x, y);
    if (View())
        View()->setCursor(moves_position ? platform::CursorShape::PointingHand : platform::CursorShape::Arrow);
    // MarkerAtPixel finds fixed markers, too, so they also show their names.
    const TimelineMarkerPtr marker = !moves_position && IsInMarkerBand(y) ? MarkerAtPixel(x) : nullptr;
    if (marker)
        ShowTip(LFormat("%s: %s", marker->name, FormatTime(marker->time)), x + DialogUnitsX(1.375f));
    else
        HideTip();
}

void TimelineControl::OnMouseLeave()
{
    KillTimer(kHover);
    // A drag goes on outside the control and keeps its tip.
    if (!HasCapture())
        HideTip();
}

// The pointer may have come to rest here without another move.
void TimelineControl::OnTimer(int32_t)
{
    if (!Window() || HasCapture())
        return;
    const LPixelPoint point = Window()->ScreenToClient(View(), LGetMouseScreenPixel());
    Hover(point.x, point.y);
}

void TimelineControl::OnLButtonUp(int32_t, int32_t)
{
    ReleaseCapture();
    EndDrag();
}

void TimelineControl::OnCaptureLost()
{
    KillTimer(kHover);
    // A drag that is broken off puts the marker back, and the listener hears of it as of any other
    // move. A dragged position stays where it got to.
    if (m_dragged_marker)
        MoveMarker(m_dragged_marker, m_marker_start);
    EndDrag();
}

void TimelineControl::EndDrag()
{
    m_drags_position = false;
    m_dragged_marker.reset();
    HideTip();
}

void TimelineControl::ShowTip(const std::string& text, int32_t x)
{
    LWindow* const window = Window();
    if (!window)
        return;
    const LPixelPoint corner = window->GetViewPosition(View());
    window->ShowToolTipAtScreen(m_tip, text, corner.x + x, corner.y + Size().height);
}

void TimelineControl::HideTip()
{
    if (Window())
        Window()->HideToolTip(m_tip);
}

void TimelineControl::OnRButtonDown(int32_t x, int32_t y)
{
    LWindow* const window = Window();
    if (!window || !m_has_chapters)
        return;
    // Null on a fixed marker or beside all of them; then the menu offers to set a chapter.
    m_menu_marker = MarkerToChange(x, y);
    m_menu_time = std::clamp<int64_t>(PixelToTime(x), 0, m_duration);
    HideTip();
    LMenu menu;
    if (m_menu_marker) {
        menu.AddItem(kEditChapter, "Edit chapter...");
        menu.AddItem(kRemoveChapter, "Remove chapter");
    } else {
        menu.AddItem(kSetChapter, "Set chapter...");
    }
    menu.PopupAt(*window, View(), {x / BackingScale(), y / BackingScale()});
}

void TimelineControl::OnMouseWheel(int32_t, int32_t, int32_t delta)
{
    const int64_t length = ShownLength();
    // A delta of 120 goes back by the whole length in view, and -120 goes forward by it. The start
    // is clamped with that length in mind, or ShowRange would cut the range at the end of the film
    // and so zoom in.
    const int64_t start = std::clamp<int64_t>(m_shown.start - Scale(length, delta, 120), 0, m_duration - length);
    ShowRange({start, start + length});
}

void TimelineControl::OnMagnify(int32_t x, int32_t, double factor)
{
    // A factor of 0 would divide by zero, and a negative one would turn the range around.
    if (factor <= 0 || m_duration <= kLeastViewLength)
        return;
    // The time under the pointer keeps its place, because both sides shrink by the same factor.
    // With 0 to 1'000 in view, the pointer at 400 and a factor of 2, the range becomes 200 to 700,
    // and 400 is still two fifths from the left.
    const int64_t anchor = PixelToTime(x);
    const Range zoomed{anchor - std::llround(double(anchor - m_shown.start) / factor),
        anchor + std::llround(double(m_shown.end - anchor) / factor)};
    // Too close a zoom gives the least length around the pointer's time: 396 to 405 for 400.
    // ShowRange then moves it into the film.
    ShowRange(zoomed.end - zoomed.start >= kLeastViewLength
                  ? zoomed
                  : Range{anchor - kLeastViewLength / 2, anchor - kLeastViewLength / 2 + kLeastViewLength});
}

// The arrow keys count as used even where the position can't go further.
bool TimelineControl::OnKeyDown(LKey key)
{
    if (key.key == LSpecialKey(platform::kKeyLeft))
        MoveByPerson(m_position - kStep);
    else if (key.key == LSpecialKey(platform::kKeyRight))
        MoveByPerson(m_position + kStep);
    else
        return false;
    if (View()) { // screen readers say the new time
        View()->accessibleItemsDidChange();
        View()->accessibleFocusDidMove(0);
    }
    return true;
}

void TimelineControl::OnFocusChanged(bool has_focus)
{
    m_has_focus = has_focus;
    Invalidate();
}

platform::AccessibleContent TimelineControl::DescribeContent() const
{
    const double scale = BackingScale();
    // Screen readers get points and not pixels, hence the division. Each frame is 10 wide with the
    // time in its middle.
    const auto frame_at = [&](int64_t time) {
        return platform::Rect{TimeToPixel(time) / scale - 5, 0, 10, Size().height / scale};
    };
    platform::AccessibleContent content{.kind = platform::AccessibleContent::Kind::List, .name = "Timeline"};
    // The position has to stay the first item, since OnKeyDown moves the accessible focus to item
    // 0.
    content.items.push_back({.name = LFormat("Position: %s", FormatTime(m_position)),
        .frame = frame_at(m_position),
        .focused = m_has_focus});
    // Sorted in a copy, because painting goes by the order of the markers themselves.
    std::vector<TimelineMarkerPtr> chapters = markers;
    std::sort(
        chapters.begin(), chapters.end(), [](const auto& one, const auto& other) { return one->time < other->time; });
    for (const TimelineMarkerPtr& chapter : chapters)
        content.items.push_back(
            {.name = LFormat("Chapter: %s", FormatTime(chapter->time)), .frame = frame_at(chapter->time)});
    return content;
}

void TimelineControl::Paint(LPaintContext& context)
{
    const LPixelSize size = Size();
    const Colors& colors = FindColors();
    context.FillRect(colors.background, 0, 0, float(size.width), float(size.height));
    const int32_t band = MarkerBandTop(size.height);
    const int32_t band_height = size.height - DialogUnitsX(0.125f) - band;
    context.FillAxialGradient(colors.band_top, colors.band_bottom, true, 0, band, size.width, band_height);
    // Without a width or a length no time has a place, so only the background and the frame are
    // painted.
    if (Extent() > 0 && ShownLength() > 0) {
        PaintRuler(context);
        for (const TimelineMarkerPtr& marker : markers)
            if (const int32_t x = TimeToPixel(marker->time); x >= 0 && x <= Extent())
                PaintMarker(context, *marker);
        // After the markers, so that the position lies on top of them.
        PaintPosition(context);
    }
    const LGuiColor frame = m_has_focus ? LGuiColor{platform::desktopColors().selection} : colors.ticks;
    context.FrameRect(frame, 0, 0, float(size.width), float(size.height), float(BackingScale()));
}

void TimelineControl::PaintRuler(LPaintContext& context)
{
    const TickSpacing spacing = FindTickSpacing(ShownLength());
    // 100 ms out of 15'000 are 5 pixels on a width of 800, which is too close, so only the
    // labelled ticks remain.
    const bool has_minor_ticks = Scale(spacing.minor, Extent(), ShownLength()) >= kClosestMinorTicks;
    const int32_t band = MarkerBandTop(Size().height);
    // Leading digits are cut off while even the end of the range doesn't need them. All labels in
    // view are cut alike.
    const size_t digits_left_out = m_shown.end < 60'000 ? 5 : m_shown.end < 3'600'000 ? 2 : 0;
    context.font.CreateScaled(BackingScale(), {}, {}, 1.1);
    const Colors& colors = FindColors();
    context.textColor = colors.labels;
    context.Canvas().setStrokeColor(colors.ticks);
    context.Canvas().setLineWidth(1);

    const int64_t step = has_minor_ticks ? spacing.minor : spacing.labelled;
    // Far enough to the left that a first label at 0 still has its distance.
    double end_of_text = -kClosestLabels;
    // Begins with the first multiple of the step that is in view: 1'300 for a start of 1'234 and a
    // step of 100.
    for (int64_t time = (m_shown.start + step - 1) / step * step; time <= m_shown.end; time += step) {
        const int32_t x = TimeToPixel(time);
        const bool is_labelled = time % spacing.labelled == 0;
        const int32_t length = Points(is_labelled ? 6 : 3);
        context.DrawLine(x, 0, x, length);
        context.DrawLine(x, band, x, band - length);
        if (!is_labelled)
            continue;
        const std::string text = FormatTime(time).substr(digits_left_out);
        const double width = context.MeasureText(text).width;
        // Labels at the edges are pushed inside. A text wider than the control would make the
        // upper limit negative, which std::clamp doesn't allow below a lower one of 0; hence the
        // max.
        const double left = std::clamp(x - width / 2, 0., std::max(Size().width - width, 0.));
        // A label too close to the one before is left out, but its tick has been drawn already.
        if (left < end_of_text + kClosestLabels)
            continue;
        context.DrawTextCentered(text, float(left), 0, float(width) + 1, float(band));
        end_of_text = left + width;
    }
}

void TimelineControl::PaintMarker(LPaintContext& context, const TimelineMarker& marker)
{
    const int32_t x = TimeToPixel(marker.time), height = Size().height;
    platform::Canvas& canvas = context.Canvas();
    canvas.save();
    canvas.setStrokeColor(marker.color);
    canvas.setLineWidth(1);
    constexpr double kDashes[] = {3, 2};
    canvas.setDash(kDashes);
    context.DrawLine(x, 0, x, height);
    canvas.setDash({});

    // A triangle that becomes lighter towards its top.
    const int32_t lines = std::max(DialogUnitsY(0.529f), 1), widest = DialogUnitsX(1.375f);
    // Goes from the bottom upwards. With 4 lines and a widest of 12, half is 6, 4, 3 and 1, so the
    // lines are 13, 9, 7 and 3 pixels wide. The light stays below 1, so no channel overflows.
    for (int32_t line = 0; line < lines; line++) {
        const double light = 0.443 + 0.369 * line / lines;
        const auto shade = [light](uint8_t channel) { return uint8_t(channel * light); };
        const int32_t half = widest * (lines - line) / lines / 2;
        canvas.setFillColor({shade(marker.color.red), shade(marker.color.green), shade(marker.color.blue)});
        canvas.fill({double(x - half), double(height - 1 - line), 2. * half + 1, 1});
    }
    canvas.restore();
}

void TimelineControl::PaintPosition(LPaintContext& context)
{
    const int32_t x = TimeToPixel(m_position), height = Size().height;
    context.Canvas().setStrokeColor(kPosition);
    context.Canvas().setLineWidth(1);
    context.DrawLine(x, 0, x, height);
    const int32_t icon_width = Points(11), icon_height = Points(10), left = x - icon_width / 2;
    // Chapters are grabbed at the bottom, also the one where the position stands: there it points down from the top.
    const int32_t top = m_has_chapters ? 0 : height - icon_height;
    m_handle = {left, top, left + icon_width, top + icon_height};
    context.Canvas().save();
    if (m_has_chapters) {
        // Turns y into icon_height - y, which maps the icon's strip onto itself only because top
        // is 0 here.
        context.Canvas().translate(0, icon_height);
        context.Canvas().scale(1, -1);
    }
    m_handle_icon.DrawStretched(context.Canvas(), left, top, icon_width, icon_height);
    context.Canvas().restore();
}
