#include "platform/graphics/font_qt.h"
#include "platform/graphics/program_pictures.h"
#include "platform/ui/accessibility_qt.h"
#include "platform/ui/application_qt.h"
#include "platform/ui/color_scheme_qt.h"
#include "platform/ui/events_qt.h"
#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QIcon>
#include <QProxyStyle>
#include <QScreen>
#include <QSessionManager>
#include <QSocketNotifier>
#include <QStyleOption>
#include <QWindow>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <map>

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

class Style : public QProxyStyle {
public:
    Style() : QProxyStyle("Fusion") {}

    // Buttons have pictures only where we give them some; Qt would draw its own on those of its dialogs.
    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* more) const override
    {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, more);
    }

    // Qt leaves the same room between the items of a menu however large the desktop's scale makes their text.
    QSize sizeFromContents(
        ContentsType type, const QStyleOption* option, const QSize& contents, const QWidget* widget) const override
    {
        constexpr int kRoom = 8, kUnscaled = 96;
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        if (type == CT_MenuItem && widget)
            size.rheight() += kRoom * (widget->logicalDpiY() - kUnscaled) / kUnscaled;
        return size;
    }

    // Fusion's outlines are darker than the window. On a dark desktop they would hide what there is to tick or to move.
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override
    {
        const auto* const button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const bool has_mark = element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton;
        if (!button || !has_mark || !isDark(*option))
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
        const QStyleOptionButton light = outlined(*button);
        QProxyStyle::drawPrimitive(element, &light, painter, widget);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
        const QWidget* widget) const override
    {
        const auto* const slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (!slider || control != CC_Slider || !isDark(*option))
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        const QStyleOptionSlider light = outlined(*slider);
        QProxyStyle::drawComplexControl(control, &light, painter, widget);
    }

private:
    static bool isDark(const QStyleOption& option) { return option.palette.window().color().lightness() < 128; }

    template<class Option>
    static Option outlined(Option option)
    {
        option.palette.setColor(QPalette::Window, QColor(0xB0, 0xB0, 0xB0));
        return option;
    }
};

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
    if (!isSet("QT_QPA_PLATFORM")) {
        // Windows are placed on the desktop as a whole, which Wayland allows only through its X server.
        const bool has_display = needs_person && canReachXServer();
        if (!has_display && needs_person)
            return isSet("DISPLAY") ? "The display " + std::string(std::getenv("DISPLAY")) + " can't be reached."
                                    : "Orvelle needs a desktop with an X server (or XWayland) to show its windows.";
        environment.set("QT_QPA_PLATFORM", has_display ? "xcb" : "offscreen");
        if (!has_display)
            qInstallMessageHandler(tellOnlyErrors);
    }
    // Qt works in pixels; scaling is done here, in quarter steps and for each screen.
    environment.set("QT_ENABLE_HIGHDPI_SCALING", "0");
    environment.set("QT_SCALE_FACTOR", nullptr);
    environment.set("QT_SCREEN_SCALE_FACTORS", nullptr);

    static int count = argument_count;        // Qt keeps a reference
    new DesktopApplication(count, arguments); // lives as long as the process
    argument_count = count;
    std::setlocale(LC_NUMERIC, "C"); // Qt has taken over the user's
    QApplication::setStyle(new Style);
    QApplication::setFont(widgetFont(Font()));
    QApplication::setQuitOnLastWindowClosed(false);
    QAccessible::installFactory(describeWindow);
    QApplication::setWindowIcon(iconOf(programPicture(300)));
    joinLoops();
    followColorScheme();
    followScales();
    describeViews();
    QObject::connect(
        qApp, &QGuiApplication::focusWindowChanged, [](QWindow* window) { Desktop::shared().focusChanged(window); });
    QObject::connect(qApp, &QGuiApplication::commitDataRequest, qApp, answerSessionEnd, Qt::DirectConnection);
    return {};
}

} // namespace platform
