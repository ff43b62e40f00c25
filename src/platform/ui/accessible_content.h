#pragma once

#include "platform/graphics/geometry.h"

#include <string>
#include <vector>

namespace platform {

// What a view that paints itself shows, as programs learn it that read the screen aloud or press buttons for a person.
struct AccessibleItem {
    enum class Kind { Text, Button, RadioButton, Tab, ListItem } kind = Kind::Text;
    std::string name = {};
    std::string description = {};
    Rect frame = {}; // in the view
    bool enabled = true;
    bool checked = false; // or selected
    bool focused = false;

    bool operator==(const AccessibleItem&) const = default;
};

struct AccessibleContent {
    enum class Kind { None, ToolBar, StatusBar, Message, List } kind = Kind::None; // none: only its subviews
    std::string name = {};
    std::vector<AccessibleItem> items = {};
};

} // namespace platform
