#pragma once

#include "windows/paint_control.h"

#include <string>
#include <string_view>
#include <vector>

// The line of texts at the bottom of a window. LLayoutStatusBarView puts it there.
class LStatusBar : private LPaintControl {
public:
    void Create(LWindow& owner);

    // Parts count from 0 at the left; the first one takes the room that the others leave.
    void SetPartText(int32_t part, std::string_view text);

private:
    static constexpr int32_t kMostParts = 8;

    void Paint(LPaintContext& context) override;
    platform::AccessibleContent DescribeContent() const override;

    std::vector<std::string> m_parts;
};
