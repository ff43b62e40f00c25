#include "platform/graphics/font_qt.h"
#include "platform/graphics/program_pictures.h"
#include "platform/ui/accessibility_qt.h"
#include "platform/ui/application_qt.h"
#include "platform/ui/color_scheme_qt.h"
#include "platform/ui/desktop_style_qt.h"
#include "platform/ui/events_qt.h"
#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QIcon>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QWindow>
#include <clocale>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <string_view>
#include <unistd.h>
#include <vector>

namespace platform {

namespace {

// Sets variables of the environment while Qt reads them. Programs that we start must not inherit them.
class EnvironmentForQt {
public:
    ~EnvironmentForQt()
    {
        for (const auto& [name, value] : m_before)
            value ? setenv(name, value->c_str(), 1) : unsetenv(name);
    }

    void set(const char* name, const char* value) // null removes it
    {
        const char* const before = std::getenv(name);
        m_before.emplace(name, before ? std::optional<std::string>(before) : std::nullopt);
        value ? setenv(name, value, 1) : unsetenv(name);
    }

private:
    std::map<const char*, std::optional<std::string>> m_before;
};

bool isSet(const char* name)
{
    const char* const value = std::getenv(name);
    return value && *value;
}

bool hasSessionBus()
{
    const char* const folder = std::getenv("XDG_RUNTIME_DIR");
    return isSet("DBUS_SESSION_BUS_ADDRESS") || (folder && access((std::string(folder) + "/bus").c_str(), F_OK) == 0);
}

// Who has started the program from a menu doesn't see what it prints.
std::string tellDesktop(const std::string& reason)
{
    if (isatty(STDERR_FILENO) || !hasSessionBus())
        return reason;
    static char name[] = "orvelle";
    static char* arguments[] = {name, nullptr};
    int count = 1;
    const QCoreApplication application(count, arguments);
    constexpr char kService[] = "org.freedesktop.Notifications";
    constexpr int kPatience = 3000, kUsualTime = -1; // ms
    QDBusMessage call = QDBusMessage::createMethodCall(kService, "/org/freedesktop/Notifications", kService, "Notify");
    call << "Orvelle" << uint(0) << "orvelle"
         << "Orvelle can't show its windows" << QString::fromStdString(reason) << QStringList() << QVariantMap()
         << kUsualTime;
    QDBusConnection::sessionBus().call(call, QDBus::Block, kPatience);
    return reason;
}

// Without a desktop Qt complains of everything that windows can't do there. Scripts read standard error for what
// matters to them.
void tellOnlyErrors(QtMsgType type, const QMessageLogContext&, const QString& text)
{
    if (type == QtCriticalMsg || type == QtFatalMsg)
        fprintf(stderr, "%s\n", qUtf8Printable(text));
}

void answerSessionEnd(QSessionManager& session)
{
    const auto may_end = Desktop::shared().maySessionEnd;
    if (may_end && session.allowsInteraction() && !may_end())
        session.cancel();
}

void joinLoops()
{
    static QSocketNotifier due(loopDescriptor(), QSocketNotifier::Read);
    QObject::connect(&due, &QSocketNotifier::activated, [] {
        ReleasePool pool;
        dispatch();
    });
    setRunOnce(runOnceInDesktop);
}

void followScales()
{
    const auto follow = [](QScreen* screen) {
        QObject::connect(
            screen, &QScreen::logicalDotsPerInchChanged, qApp, [] { post([] { Desktop::shared().scaleChanged(); }); });
    };
    for (QScreen* const screen : QGuiApplication::screens())
        follow(screen);
    QObject::connect(qApp, &QGuiApplication::screenAdded, follow);
}

} // namespace

std::string startApplication(int& argument_count, char** arguments, bool needs_person)
{
    if (QCoreApplication::instance())
        return {};
    EnvironmentForQt environment;
    // Windows are placed on the desktop as a whole, which Wayland allows only through its X server.
    if (!isSet("QT_QPA_PLATFORM") || std::string_view(std::getenv("QT_QPA_PLATFORM")).starts_with("wayland")) {
        const bool has_display = needs_person && canReachXServer();
        if (!has_display && needs_person)
            return tellDesktop(isSet("DISPLAY")
                                   ? "The display " + std::string(std::getenv("DISPLAY")) + " can't be reached."
                                   : "Orvelle needs a desktop with an X server (or XWayland) to show its windows.");
        environment.set("QT_QPA_PLATFORM", has_display ? "xcb" : "offscreen");
        if (!has_display)
            qInstallMessageHandler(tellOnlyErrors);
    }
    // Qt works in pixels; scaling is done here, in quarter steps and for each screen, and follows the size of the text.
    const double factor = isSet("QT_SCALE_FACTOR") ? std::atof(std::getenv("QT_SCALE_FACTOR")) : 1;
    if (factor > 0 && factor != 1) {
        const int resolution = isSet("QT_FONT_DPI") ? std::atoi(std::getenv("QT_FONT_DPI")) : textResolution();
        environment.set("QT_FONT_DPI", std::to_string(std::lround(resolution * factor)).c_str());
    }
    environment.set("QT_ENABLE_HIGHDPI_SCALING", "0");
    environment.set("QT_SCALE_FACTOR", nullptr);
    environment.set("QT_SCREEN_SCALE_FACTORS", nullptr);

    // Where there is no session bus, Qt's first look for it would start one, which then outlives us.
    const bool has_session_bus = hasSessionBus();
    if (!has_session_bus)
        environment.set("DBUS_SESSION_BUS_ADDRESS", "disabled:");

    // Qt has options of its own, and one of them loads a library: ours may be the names of a stranger's files. Only the
    // one that session managers add is for Qt.
    const bool has_session = argument_count == 3 && std::string_view(arguments[1]) == "-session";
    static int count = has_session ? 3 : 1; // Qt keeps references to both
    static std::vector<char*> for_qt(arguments, arguments + count);
    for_qt.push_back(nullptr);
    new DesktopApplication(count, for_qt.data()); // lives as long as the process
    if (has_session)
        argument_count = 1;
    std::setlocale(LC_NUMERIC, "C"); // Qt has taken over the user's
    QApplication::setStyle(new DesktopStyle);
    QApplication::setFont(widgetFont(Font()));
    QApplication::setQuitOnLastWindowClosed(false);
    QAccessible::installFactory(describeWindow);
    QApplication::setWindowIcon(iconOf(programPicture(300)));
    joinLoops();
    if (has_session_bus)
        followColorScheme();
    else
        QDBusConnection::sessionBus(); // looks for it now
    followScales();
    describeViews();
    QObject::connect(
        qApp, &QGuiApplication::focusWindowChanged, [](QWindow* window) { Desktop::shared().focusChanged(window); });
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, answerSessionEnd, Qt::DirectConnection);
    return {};
}

} // namespace platform
