#pragma once

#include "platform/ui/text_view.h"

struct LEditFlags;

// A text of many lines in a window. A change of a text that has the keyboard is sent as the command set for changes, of
// a rich text every change; the end of editing as the command set for that.
class LEditView : public platform::TextView {
public:
    LEditView(const platform::Rect& frame, const LEditFlags& flags);

    void setText(const std::string& text) override;
    void didChangeText() override;
    void didEndEditing() override;
    void didClickLink(const std::string& address) override;
};
