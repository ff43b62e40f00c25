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

// Most desktops send the computer to sleep themselves, and only this keeps them from it.
class ScreenInhibitor {
public:
    explicit ScreenInhibitor(const std::string& reason)
    {
        const QDBusConnection bus = QDBusConnection::sessionBus();
        if (!bus.isConnected())
            return;
        QDBusMessage call = message("Inhibit");
        call << "Orvelle" << QString::fromStdString(reason);
        m_call = new QDBusPendingCallWatcher(bus.asyncCall(call));
    }

    ~ScreenInhibitor()
    {
        if (!m_call)
            return;
        // The number to end it with may still be on its way.
        const auto end = [call = m_call] {
            const QDBusPendingReply<uint> number = *call;
            if (number.isValid())
                QDBusConnection::sessionBus().send(message("UnInhibit") << number.value());
            call->deleteLater();
        };
        if (m_call->isFinished())
            end();
        else
            QObject::connect(m_call, &QDBusPendingCallWatcher::finished, m_call, end);
    }

private:
    static QDBusMessage message(const char* name)
    {
        QDBusMessage message = QDBusMessage::createMethodCall(
            "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "org.freedesktop.ScreenSaver", name);
        message.setAutoStartService(false);
        return message;
    }

    QDBusPendingCallWatcher* m_call = nullptr;
};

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
    };
    return std::shared_ptr<Sleep>(new Sleep{{"idle", "block", reason}, {"sleep", "block", reason}});
}

Token preventIdleSleep(const std::string& reason)
{
    struct Idleness {
        Inhibitor ofComputer;
        ScreenInhibitor ofScreen;
    };
    return std::shared_ptr<Idleness>(new Idleness{{"idle", "block", reason}, ScreenInhibitor(reason)});
}

Token watchSleep(std::function<void()> will_sleep)
{
    return std::make_shared<SleepWatch>(std::move(will_sleep));
}

} // namespace platform

#include "power.moc"
