#include "platform/graphics/desktop.h"

#include <QGuiApplication>
#include <clocale>
#include <cstdlib>
#include <string>

namespace platform {

void prepareGraphicsWithoutWindows()
{
    if (qGuiApp)
        return;
    static int argument_count = 3;
    static std::string name = "orvelle", option = "-platform", plugin = "offscreen";
    static char* arguments[] = {name.data(), option.data(), plugin.data(), nullptr};
    // Never deleted: fonts may be in use until the very end.
    new QGuiApplication(argument_count, arguments);
    std::setlocale(LC_NUMERIC, "C");
}

} // namespace platform
