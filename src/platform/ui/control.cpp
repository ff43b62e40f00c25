/*
 * Passes a control's state and font on to its Qt widget, and turns the size that Qt wants into the
 * program's own units.
 */
#include "platform/ui/control.h"

#include "platform/graphics/font_qt.h"
#include "platform/ui/view_qt.h"

namespace platform {

bool Control::isEnabled() const
{
    // Asked up to the parent only, so a control inside a disabled parent still reports its own
    // setting.
    return widgetOf(*this).isEnabledTo(widgetOf(*this).parentWidget());
}

void Control::setEnabled(bool enabled)
{
    widgetOf(*this).setEnabled(enabled);
}

void Control::setFont(const Font& font, bool underline, bool strike_out)
{
    m_font = font;
    m_underline = underline;
    m_strike_out = strike_out;
    QFont native = widgetFont(font);
    native.setUnderline(underline);
    native.setStrikeOut(strike_out);
    widgetOf(*this).setFont(native);
}

Size Control::preferredSize() const
{
    const QWidget& widget = widgetOf(*this);
    const QSize size = widget.sizeHint();
    // Before the view is in a window the widget's resolution stands in: at 144 dpi the scale is
    // 1.5, and 150 pixels become 100.
    const double scale = window() ? this->scale() : widget.logicalDpiX() / 96.0;
    return {size.width() / scale, size.height() / scale};
}

} // namespace platform
