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

    void setFont(const Font& font, bool underline = false, bool strike_out = false);
    const Font& font() const { return m_font; }
    bool isUnderlined() const { return m_underline; }
    bool isStruckOut() const { return m_strike_out; }

    // The room that the title, the text or the items take, with what is drawn round them.
    Size preferredSize() const;

    bool acceptsFirstResponder() const override { return isEnabled(); }
    bool canBecomeKeyView() const override { return true; }

protected:
    using View::View;

private:
    Font m_font;
    bool m_underline = false;
    bool m_strike_out = false;
};

} // namespace platform
