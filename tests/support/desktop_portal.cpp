/*
 * Answers a program's question for the desktop's colour scheme on a private session bus, and sends
 * the signal that tells of a change. Read replies with the preference given to the constructor,
 * while Prefer emits a signal over the same connection.
 */
#include "support/desktop_portal.h"

#include "support/private_bus.h"

#include <QDBusMessage>
#include <QDBusVariant>
#include <QDBusVirtualObject>

class DesktopPortal::Service : public QDBusVirtualObject {
public:
    explicit Service(bool prefers_dark) : m_prefers_dark(prefers_dark)
    {
        bus.connection().registerVirtualObject("/org/freedesktop/portal/desktop", this);
        bus.connection().registerService("org.freedesktop.portal.Desktop");
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        // A question with fewer arguments is no danger, as value(1) then gives an invalid variant.
        // After false, Qt answers the caller with an error.
        if (message.member() != "Read" || message.arguments().value(1) != "color-scheme")
            return false;
        // Read's reply is a variant within a variant around the number, 1 for dark and 0
        // otherwise; the signal in Prefer wraps it just once.
        const QDBusVariant answer(QVariant::fromValue(QDBusVariant(uint(m_prefers_dark))));
        return caller.send(message.createReply(QVariant::fromValue(answer)));
    }

    PrivateBus bus{"DBUS_SESSION_BUS_ADDRESS"};

private:
    bool m_prefers_dark;
};

DesktopPortal::DesktopPortal(bool prefers_dark) : m_service(std::make_unique<Service>(prefers_dark)) {}
DesktopPortal::~DesktopPortal() = default;

void DesktopPortal::Prefer(bool dark)
{
    QDBusMessage change = QDBusMessage::createSignal(
        "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged");
    change << "org.freedesktop.appearance"
           << "color-scheme" << QVariant::fromValue(QDBusVariant(uint(dark)));
    m_service->bus.connection().send(change);
}
