#pragma once

#include "painting/gui_color.h"
#include "painting/gui_image.h"
#include "windows/bubble_tip.h"
#include "windows/paint_control.h"
#include "windows/timer_owner.h"

#include <memory>
#include <string>
#include <vector>

// A chapter on the timeline.
struct TimelineMarker {
    std::string name;
    int64_t time = 0;
    LGuiColor color;
    bool is_fixed = false; // it can't be dragged, changed or removed
};
using TimelineMarkerPtr = std::shared_ptr<TimelineMarker>;

// What a person does with a timeline.
class TimelineListener {
public:
    virtual void OnTimelinePosition() {} // it was moved
    virtual void OnMarkerMoved(const TimelineMarkerPtr& /* marker */, int64_t /* old_time */) {}

protected:
    ~TimelineListener() = default;
};

// A ruler of a film's time with the position that is played, and with its chapters. Both can be dragged. It shows a
// part of the duration: a wheel moves that, two fingers change how long it is. Times are milliseconds.
class TimelineControl : public LPaintControl, private LTimerOwner {
public:
    // Commands of its context menu, which the window carries out.
    enum : int32_t { kSetChapter = 60, kRemoveChapter = 70, kEditChapter = 80 };

    static constexpr int64_t kStep = 400; // by an arrow key

    TimelineControl();
    ~TimelineControl() override;

    void SetListener(TimelineListener* listener); // null: nobody
    void SetDuration(int64_t duration);           // shows all of it, from its start
    int64_t GetDuration() const { return m_duration; }

    // The position is always to be seen: what is shown moves along.
    void SetPosition(int64_t position);
    int64_t GetPosition() const { return m_position; }

    // The chapters belong to the window, which tells when it has changed them.
    std::vector<TimelineMarkerPtr> markers;
    void MarkersChanged() { Invalidate(); }
    void EnableChapters() { m_has_chapters = true; } // they can be grabbed, and there is a menu for them

    // Where the context menu was opened: the chapter, if it was over one, and the time.
    const TimelineMarkerPtr& GetMenuMarker() const { return m_menu_marker; }
    int64_t GetMenuTime() const { return m_menu_time; }

    struct Range {
        int64_t start = 0, end = 0;
        bool operator==(const Range&) const = default;
    };
    const Range& GetShownRange() const { return m_shown; }
    int32_t TimeToPixel(int64_t time) const;
    int64_t PixelToTime(int32_t x) const;
    TimelineMarkerPtr MarkerAtPixel(int32_t x) const; // null: none is that close

    static std::string FormatTime(int64_t time); // 0:01:02.345

    void Paint(LPaintContext& context) override;
    void OnMouseMove(int32_t x, int32_t y) override;
    void OnMouseEnter() override { SetTimer(kHover, 30); }
    void OnMouseLeave() override;
    void OnLButtonDown(int32_t x, int32_t y) override;
    void OnLButtonDblClk(int32_t x, int32_t y) override { OnLButtonDown(x, y); }
    void OnLButtonUp(int32_t x, int32_t y) override;
    void OnRButtonDown(int32_t x, int32_t y) override;
    void OnMouseWheel(int32_t x, int32_t y, int32_t delta) override;
    void OnMouseWheelH(int32_t x, int32_t y, int32_t delta) override { OnMouseWheel(x, y, delta); }
    void OnMagnify(int32_t x, int32_t y, double factor) override;
    void OnCaptureLost() override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override { return OnKeyDown(key); }
    bool TakesFocus() const override { return true; }
    void OnFocusChanged(bool has_focus) override;
    platform::AccessibleContent DescribeContent() const override;

private:
    enum Timer : int32_t { kHover };

    void OnTimer(int32_t id) override;
    int32_t Extent() const { return Size().width - 1; }
    int64_t ShownLength() const { return m_shown.end - m_shown.start; }
    bool ShowRange(Range range); // as far as there is such a part; false when it is shown already
    void MoveByPerson(int64_t position);
    void MoveMarker(const TimelineMarkerPtr& dragged, int64_t time);
    void EndDrag();
    void ShowTip(const std::string& text, int32_t x);
    void HideTip();
    void Hover(int32_t x, int32_t y);
    bool IsInMarkerBand(int32_t y) const;
    bool IsOnPosition(int32_t x, int32_t y) const;
    TimelineMarkerPtr MarkerToChange(int32_t x, int32_t y) const; // null: there is none

    void PaintRuler(LPaintContext& context);
    void PaintMarker(LPaintContext& context, const TimelineMarker& marker);
    void PaintPosition(LPaintContext& context);

    TimelineListener* m_listener;
    int64_t m_duration = 0;
    int64_t m_position = 0;
    Range m_shown;
    bool m_has_chapters = false;
    bool m_has_focus = false;

    bool m_drags_position = false;
    TimelineMarkerPtr m_dragged_marker;
    int64_t m_marker_start = 0; // where it goes back to when the drag is given up
    TimelineMarkerPtr m_menu_marker;
    int64_t m_menu_time = 0;

    LRectangle m_handle; // where it was painted last
    LGuiIcon m_handle_icon{355};
    BubbleTip m_tip;
};

// The distances of the lines on a ruler, in milliseconds: of those with a text, and of all.
struct TickSpacing {
    int64_t labelled, minor;
};
TickSpacing FindTickSpacing(int64_t view_length);
