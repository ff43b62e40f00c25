/*
 * Puts a service on a private session bus that answers Inhibit and UnInhibit calls and keeps each
 * reason under the number it handed out. Inhibited copies the reasons still held, in the order of
 * those numbers.
 */
#include "support/screen_saver.h"

#include "support/private_bus.h"

#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <map>

class ScreenSaver::Service : public QDBusVirtualObject {
public:
    Service()
    {
        bus.connection().registerVirtualObject("/org/freedesktop/ScreenSaver", this);
        bus.connection().registerService("org.freedesktop.ScreenSaver");
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        const QList<QVariant> arguments = message.arguments();
        if (message.member() == "Inhibit" && message.signature() == "ss") {
            // Raised before use: the first caller gets 42, the next 43, and each gives its number
            // back to UnInhibit.
            held[++last_number] = arguments[1].toString().toStdString();
            return caller.send(message.createReply(last_number));
        }
        // An unknown number erases nothing, so the result is false and Qt treats the call as not
        // handled.
        return message.member() == "UnInhibit" && message.signature() == "u" && held.erase(arguments[0].toUInt());
    }

    PrivateBus bus{"DBUS_SESSION_BUS_ADDRESS"};
    std::map<uint, std::string> held;
    uint last_number = 41;
};

ScreenSaver::ScreenSaver() : m_service(std::make_unique<Service>()) {}
ScreenSaver::~ScreenSaver() = default;

std::vector<std::string> ScreenSaver::Inhibited() const
{
    std::vector<std::string> reasons;
    for (const auto& [number, reason] : m_service->held)
        reasons.push_back(reason);
    return reasons;
}
