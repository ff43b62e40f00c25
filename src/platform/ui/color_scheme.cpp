/*
 * Asks the desktop's settings portal over D-Bus whether it prefers dark colours, and sets the
 * application's palette to match. followColorScheme creates a ColorScheme, which subscribes to
 * changes and then sends its question. The answer and later changes both end in take, which picks
 * the palette. Nothing waits for the answer, so the program starts with Qt's own colours and may
 * change them once the event loop delivers it.
 */
#include "platform/ui/color_scheme_qt.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusVariant>
#include <QPalette>

namespace platform {

namespace {

constexpr char kService[] = "org.freedesktop.portal.Desktop";
constexpr char kPath[] = "/org/freedesktop/portal/desktop";
constexpr char kInterface[] = "org.freedesktop.portal.Settings";
constexpr char kAppearance[] = "org.freedesktop.appearance";
constexpr char kColorScheme[] = "color-scheme";
constexpr uint kPrefersDark = 1;

QPalette darkPalette()
{
    QPalette palette(QColor(0x35, 0x35, 0x35)); // all others follow from this one
    palette.setColor(QPalette::Base, QColor(0x24, 0x24, 0x24));
    palette.setColor(QPalette::AlternateBase, QColor(0x2D, 0x2D, 0x2D));
    palette.setColor(QPalette::Highlight, QColor(0x30, 0x8C, 0xC6));
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, QColor(0x6C, 0xB6, 0xF0));
    palette.setColor(QPalette::PlaceholderText, QColor(0x9A, 0x9A, 0x9A));
    for (const QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, QColor(0x80, 0x80, 0x80));
    return palette;
}

class ColorScheme : public QObject {
    Q_OBJECT

public:
    ColorScheme()
    {
        QDBusConnection bus = QDBusConnection::sessionBus();
        // Subscribing comes before asking, so that a change made between the two is not missed.
        bus.connect(kService, kPath, kInterface, "SettingChanged", this, SLOT(settingChanged(QDBusMessage)));
        QDBusMessage question = QDBusMessage::createMethodCall(kService, kPath, kInterface, "Read");
        question << kAppearance << kColorScheme;
        auto* const answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QDBusPendingReply<QDBusVariant> reply = *answer;
            // Without a portal the reply is an error, and the palette stays as it is.
            if (reply.isValid())
                take(reply.value());
            // The watcher is still sending its signal here, so it must outlive this call.
            answer->deleteLater();
        });
    }

private slots:
    void settingChanged(const QDBusMessage& message)
    {
        const QList<QVariant> change = message.arguments(); // the group, the name, the value
        // The portal sends this signal for other settings too.
        if (change.size() == 3 && change[0] == kAppearance && change[1] == kColorScheme)
            take(change[2].value<QDBusVariant>());
    }

private:
    static void take(const QDBusVariant& answer)
    {
        QVariant value = answer.variant();
        if (value.canConvert<QDBusVariant>()) // older portals wrap it twice
            value = value.value<QDBusVariant>().variant();
        // Any value but 1 gives an empty palette, which hands the colours back to Qt; so does one
        // that is no number, as toUInt then returns 0.
        QApplication::setPalette(value.toUInt() == kPrefersDark ? darkPalette() : QPalette());
    }
};

} // namespace

void followColorScheme()
{
    // Lightness runs from 0 to 255. Where Qt has made the window dark by itself, no ColorScheme
    // exists that could replace those colours.
    const bool is_dark_already = QApplication::palette().color(QPalette::Window).lightness() < 128;
    if (!is_dark_already)
        (new ColorScheme)->setParent(qApp); // as long as the program runs
}

} // namespace platform

#include "color_scheme.moc"
