#pragma once

#include "platform/ui/text_view.h"

struct LEditFlags;

// A text of many lines in a window. What the user changes is sent as the command set for changes, and the end of
// editing as the command set for that.
class LCocoaEditViewImpl : public platform::TextView {
public:
    LCocoaEditViewImpl(const platform::Rect& frame, const LEditFlags& flags);

    void didChangeText() override;
    void didEndEditing() override;
};
