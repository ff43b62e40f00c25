#pragma once

#include "painting/gui_image.h"
#include "platform/ui/accessible_content.h"
#include "windows/command_ids.h"
#include "windows/paint_control.h"

#include <string>
#include <vector>

// The base of bars that paint their own buttons: knows which one the mouse or the keyboard is at, and tells when one is
// pressed. Tab stops at the bar, the arrows go from button to button, Space and Return press. Its buttons show a tip,
// and are known to assistive programs.
class LItemBar : public LPaintControl {
public:
    bool TakesFocus() const override { return true; }
    bool TakesFocusOnClick() const override { return false; } // the list stays where the keyboard is
    void OnFocusChanged(bool focused) override;
    platform::AccessibleContent DescribeContent() const override;
    void PressDescribedItem(int index) override;

    void OnMouseMove(int32_t x, int32_t y) override;
    void OnMouseLeave() override;
    void OnLButtonDown(int32_t x, int32_t y) override; // a double click presses once: the next file would go, too
    void OnLButtonUp(int32_t x, int32_t y) override;
    bool OnKeyDown(LKey key) override;
    bool OnKeyRepeat(LKey key) override;

protected:
    struct Item {
        platform::AccessibleItem::Kind kind = platform::AccessibleItem::Kind::Button;
        int32_t command = kNoCommand;
        std::string text;
        std::string tip;
        LGuiStateImages images;
        LRectangle rect;
        bool enabled = true;
        bool checked = false;
    };

    // To be overridden.
    virtual platform::AccessibleContent::Kind ContentKind() const = 0;
    virtual void OnItemPressed(const Item& item) = 0; // may end the window

    void SetItems(std::vector<Item> items); // in reading order
    void InvalidateItem(int index);

    // What the mouse and the keyboard are at.
    bool IsHovered(int index) const;
    bool IsPressed(int index) const;
    bool HasFocusFrame(int index) const { return m_shows_focus && index == m_focused; }

    void PaintFocusFrame(LPaintContext& context, const LRectangle& rect, int32_t radius) const;

    std::vector<Item> m_items;

private:
    int ItemAt(int32_t x, int32_t y) const;
    bool CanBePressed(int index) const;
    void SetHovered(int index);
    void MoveFocus(int32_t dx, int32_t dy);
    void Press(int index);

    int m_hovered = -1; // an index, as the two below
    int m_pressed = -1;
    int m_focused = -1;
    bool m_has_focus = false;
    bool m_shows_focus = false;
};
