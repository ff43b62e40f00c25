/*
 * Starts Qt without a display for programs that have no windows, and translates the desktop's
 * palette into plain colours. The palette is read afresh at each call, so nothing here has to be
 * kept up to date.
 */
#include "platform/graphics/desktop.h"

#include <QGuiApplication>
#include <QPalette>
#include <clocale>
#include <string>

namespace platform {

void prepareGraphicsWithoutWindows()
{
    if (qGuiApp)
        return;
    // Static because QGuiApplication holds on to the count by reference and to the argument array
    // for as long as it lives.
    static int argument_count = 3;
    static std::string name = "orvelle", option = "-platform", plugin = "offscreen";
    static char* arguments[] = {name.data(), option.data(), plugin.data(), nullptr};
    // Never deleted: fonts may be in use until the very end.
    new QGuiApplication(argument_count, arguments);
    // Has to follow the constructor, which on Unix takes over the user's locale; a decimal comma
    // would then upset C functions that read or write numbers.
    std::setlocale(LC_NUMERIC, "C");
}

DesktopColors desktopColors()
{
    const QPalette palette = QGuiApplication::palette();
    const auto color = [&](QPalette::ColorGroup group, QPalette::ColorRole role) {
        // The palette's alpha is dropped; Color fills in 255.
        const QRgb value = palette.color(group, role).rgb();
        return Color{uint8_t(qRed(value)), uint8_t(qGreen(value)), uint8_t(qBlue(value))};
    };
    return {
        .window = color(QPalette::Active, QPalette::Window),
        .windowText = color(QPalette::Active, QPalette::WindowText),
        .disabledText = color(QPalette::Disabled, QPalette::WindowText),
        .list = color(QPalette::Active, QPalette::Base),
        .listText = color(QPalette::Active, QPalette::Text),
        .selection = color(QPalette::Active, QPalette::Highlight),
        .selectedText = color(QPalette::Active, QPalette::HighlightedText),
    };
}

} // namespace platform
