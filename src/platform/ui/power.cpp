#include "platform/ui/power.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusUnixFileDescriptor>

namespace platform {

namespace {

constexpr char kService[] = "org.freedesktop.login1";
constexpr char kPath[] = "/org/freedesktop/login1";
constexpr char kInterface[] = "org.freedesktop.login1.Manager";

// Holds what the login manager gives for as long as something is inhibited: closing it ends that.
class Inhibitor {
public:
    Inhibitor(const char* what, const char* mode, const std::string& reason)
    {
        const QDBusConnection bus = QDBusConnection::systemBus();
        if (!bus.isConnected())
            return;
        QDBusMessage call = QDBusMessage::createMethodCall(kService, kPath, kInterface, "Inhibit");
        call << what << "Orvelle" << QString::fromStdString(reason) << mode;
        m_call = std::make_unique<QDBusPendingCallWatcher>(bus.asyncCall(call));
        QObject::connect(m_call.get(), &QDBusPendingCallWatcher::finished, m_call.get(), [this] {
            const QDBusPendingReply<QDBusUnixFileDescriptor> reply = *m_call;
            if (reply.isValid())
                m_held = reply.value();
        });
    }

private:
    std::unique_ptr<QDBusPendingCallWatcher> m_call;
    QDBusUnixFileDescriptor m_held;
};

// What desktops offer on the person's own bus. Most send the computer to sleep themselves, whatever the login manager
// has been told, and only this keeps them from it.
struct DesktopService {
    const char* name;
    const char* path;
    const char* interface;
    const char* end; // ends what "Inhibit" began
};

constexpr DesktopService kScreenSaver = {
    "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", "UnInhibit"};
// Xfce has no other.
constexpr DesktopService kPowerManager = {"org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
    "org.freedesktop.PowerManagement.Inhibit", "UnInhibit"};
// Those of MATE and Cinnamon have this name, too.
constexpr DesktopService kGnomeSession = {
    "org.gnome.SessionManager", "/org/gnome/SessionManager", "org.gnome.SessionManager", "Uninhibit"};

class DesktopInhibitor {
public:
    DesktopInhibitor(const DesktopService& service, const QVariantList& what) : m_service(service)
    {
        const QDBusConnection bus = QDBusConnection::sessionBus();
        if (bus.isConnected())
            m_call = new QDBusPendingCallWatcher(bus.asyncCall(message(service, "Inhibit", what)));
    }

    DesktopInhibitor(const DesktopInhibitor&) = delete;

    ~DesktopInhibitor()
    {
        if (!m_call)
            return;
        // The number to end it with may still be on its way.
        const auto end = [call = m_call, &service = m_service] {
            const QDBusPendingReply<uint> number = *call;
            if (number.isValid())
                QDBusConnection::sessionBus().send(message(service, service.end, {number.value()}));
            call->deleteLater();
        };
        if (m_call->isFinished())
            end();
        else
            QObject::connect(m_call, &QDBusPendingCallWatcher::finished, m_call, end);
    }

private:
    static QDBusMessage message(const DesktopService& service, const char* name, const QVariantList& arguments)
    {
        QDBusMessage message = QDBusMessage::createMethodCall(service.name, service.path, service.interface, name);
        message.setAutoStartService(false);
        message.setArguments(arguments);
        return message;
    }

    const DesktopService& m_service; // one of those above
    QDBusPendingCallWatcher* m_call = nullptr;
};

DesktopInhibitor inhibit(const DesktopService& service, const std::string& reason)
{
    return {service, {"Orvelle", QString::fromStdString(reason)}};
}

enum SessionChange : uint { kLogout = 1, kSleep = 4 };

// GNOME finds the program's name and picture by that of its menu entry.
DesktopInhibitor inhibitSession(uint changes, const std::string& reason)
{
    return {kGnomeSession, {"orvelle", uint(0), QString::fromStdString(reason), changes}};
}

class SleepWatch : public QObject {
    Q_OBJECT

public:
    explicit SleepWatch(std::function<void()> will_sleep) : m_will_sleep(std::move(will_sleep))
    {
        QDBusConnection::systemBus().connect(
            kService, kPath, kInterface, "PrepareForSleep", this, SLOT(prepareForSleep(bool)));
        delaySleep();
    }

private slots:
    void prepareForSleep(bool begins)
    {
        if (begins) {
            m_will_sleep();
            m_delay = nullptr;
        } else if (!m_delay) { // else it tells of a sleep that ended before this watch began
            delaySleep();
        }
    }

private:
    void delaySleep() { m_delay = std::make_unique<Inhibitor>("sleep", "delay", "Finishes what must not be cut off"); }

    std::function<void()> m_will_sleep;
    std::unique_ptr<Inhibitor> m_delay;
};

} // namespace

Token preventSleep(const std::string& reason)
{
    struct Sleep {
        Inhibitor byItself;
        Inhibitor atAll; // not everybody may ask for this
        Inhibitor off;   // the power button asks nobody else; LXQt's "Shutdown" heeds it since systemd 257
        DesktopInhibitor byScreenSaver;
        DesktopInhibitor byPowerManager;
        DesktopInhibitor bySession;
    };
    return std::shared_ptr<Sleep>(
        new Sleep{{"idle", "block", reason}, {"sleep", "block", reason}, {"shutdown", "block", reason},
            inhibit(kScreenSaver, reason), inhibit(kPowerManager, reason), inhibitSession(kSleep | kLogout, reason)});
}

Token preventSleepOfClosedLaptop(const std::string& reason)
{
    // The login manager takes no other word for it.
    return std::make_shared<Inhibitor>("handle-lid-switch", "block", reason);
}

Token preventIdleSleep(const std::string& reason)
{
    struct Idleness {
        Inhibitor ofComputer;
        DesktopInhibitor ofScreen;
        DesktopInhibitor ofPowerManager;
    };
    return std::shared_ptr<Idleness>(
        new Idleness{{"idle", "block", reason}, inhibit(kScreenSaver, reason), inhibit(kPowerManager, reason)});
}

Token preventLogout(const std::string& reason)
{
    return std::shared_ptr<DesktopInhibitor>(new DesktopInhibitor(inhibitSession(kLogout, reason)));
}

Token watchSleep(std::function<void()> will_sleep)
{
    return std::make_shared<SleepWatch>(std::move(will_sleep));
}

} // namespace platform

#include "power.moc"
