/*
 * Plays the login manager on a private system bus: it grants requests to hold up sleep or idling,
 * and announces sleep. Each grant is a pipe whose writing end goes to the caller, while the
 * reading end stays here. A request lasts as long as the caller keeps its end open, so no call is
 * needed to end it.
 */
#include "support/login_manager.h"

#include "platform/ui/application.h"
#include "support/private_bus.h"

#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <sys/poll.h>
#include <unistd.h>

class LoginManager::Service : public QDBusVirtualObject {
public:
    Service()
    {
        // The bus is a member and so exists before this body runs; its address is in the
        // environment when the application starts.
        platform::Application::shared();
        bus.connection().registerVirtualObject("/org/freedesktop/login1", this);
        bus.connection().registerService("org.freedesktop.login1");
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        const QList<QVariant> arguments = message.arguments();
        if (message.member() != "Inhibit" || arguments.size() != 4)
            return false;
        int ends[2];
        if (pipe(ends) != 0)
            return false;
        // The first argument and the last make the name, such as "sleep" and "delay" for "sleep
        // delay".
        held.push_back({arguments[0].toString().toStdString() + " " + arguments[3].toString().toStdString(), ends[0]});
        caller.send(message.createReply(QVariant::fromValue(QDBusUnixFileDescriptor(ends[1]))));
        // QDBusUnixFileDescriptor holds a duplicate of its own. Were this one left open, the pipe
        // would never look closed and Inhibited would go on listing the request.
        close(ends[1]);
        return true;
    }

    PrivateBus bus{"DBUS_SYSTEM_BUS_ADDRESS"};
    std::vector<std::pair<std::string, int>> held;
};

LoginManager::LoginManager() : m_service(std::make_unique<Service>()) {}
LoginManager::~LoginManager() = default;

std::vector<std::string> LoginManager::Inhibited() const
{
    std::vector<std::string> what;
    for (const auto& [name, descriptor] : m_service->held) {
        // The other side has its end of the pipe still open.
        pollfd end = {descriptor, POLLIN, 0};
        // Nothing is ever read from the pipe, so 0 means that a writer is still there. Once the
        // last one closes, poll reports the hang-up, even though only POLLIN was asked for, and
        // returns 1.
        if (poll(&end, 1, 0) == 0)
            what.push_back(name);
    }
    return what;
}

void LoginManager::PrepareForSleep(bool begins)
{
    QDBusMessage signal =
        QDBusMessage::createSignal("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep");
    signal << begins;
    m_service->bus.connection().send(signal);
}
