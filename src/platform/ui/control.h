#pragma once

#include "platform/graphics/font.h"
#include "platform/ui/view.h"

namespace platform {

// What the native controls have in common. They tell what the user does through virtual functions whose names begin
// with "did" and "will"; changes that the program makes are not told.
class Control : public View {
public:
    bool isEnabled() const override;
    void setEnabled(bool enabled) override;

    void setFont(const Font& font);

    // The room that the title, the text or the items take, with what is drawn round them.
    Size preferredSize() const;

    bool acceptsFirstResponder() const override { return isEnabled(); }
    bool canBecomeKeyView() const override { return true; }

protected:
    using View::View;
};

} // namespace platform
