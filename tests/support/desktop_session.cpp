/*
 * Plays the desktop services that programs ask to stay awake or to show a text, and keeps what
 * they were asked for. Each service is a virtual object on one private bus: it recognises calls by
 * method and signature, stores their arguments and replies with a number. The session object reads
 * these stores directly when a test asks, so calls must have been handled by then to show up.
 */
#include "support/desktop_session.h"

#include "platform/ui/application.h"
#include "support/private_bus.h"

#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <map>

namespace {

// Hands out numbers, as all these services do, with which their callers end what they began.
class Inhibitors : public QDBusVirtualObject {
public:
    // The path also decides which interface is accepted: "/org/gnome/SessionManager" takes calls
    // to "org.gnome.SessionManager" alone. The signature is that of Inhibit, and end is the method
    // that takes its number back.
    Inhibitors(QDBusConnection& bus, const char* name, const char* path, const char* signature, const char* end)
        : m_signature(signature), m_end(end)
    {
        bus.registerVirtualObject(path, this);
        bus.registerService(name);
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        // Each is named as its path is.
        if ("/" + message.interface().replace('.', '/') != message.path())
            return false;
        const QList<QVariant> arguments = message.arguments();
        // Comparing the signature also guards the indexes in DesktopSession::Inhibited: "ss"
        // ensures two arguments and "susu" four.
        if (message.member() == "Inhibit" && message.signature() == m_signature) {
            // Has to come before the insertion, which makes the map non-empty. Two overlapping
            // requests add 1 together; another one after both have ended makes it 2.
            begun += held.empty();
            // Counts up before use, so the first caller gets 42, and a number that was ended isn't
            // handed out to the next.
            held[++m_last_number] = arguments;
            return caller.send(message.createReply(m_last_number));
        }
        // erase gives 1 for a number that is held and 0 for one that is unknown or already ended,
        // which then counts as not handled. The signature "u" makes sure that arguments[0] is
        // there.
        return message.member() == m_end && message.signature() == "u" && held.erase(arguments[0].toUInt());
    }

    std::map<uint, QList<QVariant>> held;
    int begun = 0; // times that something was held after nothing was

private:
    const QString m_signature;
    const QString m_end;
    uint m_last_number = 41;
};

class Notifications : public QDBusVirtualObject {
public:
    explicit Notifications(QDBusConnection& bus)
    {
        bus.registerVirtualObject("/org/freedesktop/Notifications", this);
        bus.registerService("org.freedesktop.Notifications");
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& caller) override
    {
        // The signature ensures the eight arguments, of which the fifth, at index 4, is the text
        // of the message.
        if (message.member() != "Notify" || message.signature() != "susssasa{sv}i")
            return false;
        texts.push_back(message.arguments()[4].toString().toStdString());
        // The size after the insertion serves as the number, so the first notification gets 1 and
        // none gets 0.
        return caller.send(message.createReply(uint(texts.size())));
    }

    std::vector<std::string> texts;
};

} // namespace

// The order of the members matters: the bus puts its address into the environment, then the
// application starts, then the services register on the connection. They are destroyed in reverse,
// so the bus outlasts the services that use it.
class DesktopSession::Service {
public:
    PrivateBus bus{"DBUS_SESSION_BUS_ADDRESS"};
    platform::Application& application = platform::Application::shared(); // looks for the bus
    Inhibitors screen{
        bus.connection(), "org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver", "ss", "UnInhibit"};
    Inhibitors power{bus.connection(), "org.freedesktop.PowerManagement", "/org/freedesktop/PowerManagement/Inhibit",
        "ss", "UnInhibit"};
    // Names of methods are compared exactly, and this service spells its own with a small i.
    Inhibitors session{bus.connection(), "org.gnome.SessionManager", "/org/gnome/SessionManager", "susu", "Uninhibit"};
    Notifications notifications{bus.connection()};
};

DesktopSession::DesktopSession() : m_service(std::make_unique<Service>()) {}
DesktopSession::~DesktopSession() = default;

// Lists the screen's requests first, then power, then session, each in the order in which they
// began, since the maps are sorted by their rising numbers.
std::vector<std::string> DesktopSession::Inhibited() const
{
    std::vector<std::string> inhibited;
    for (const auto& [number, arguments] : m_service->screen.held)
        inhibited.push_back("screen: " + arguments[1].toString().toStdString());
    for (const auto& [number, arguments] : m_service->power.held)
        inhibited.push_back("power: " + arguments[1].toString().toStdString());
    for (const auto& [number, arguments] : m_service->session.held)
        inhibited.push_back(("session " + arguments[3].toString() + ": " + arguments[2].toString()).toStdString());
    return inhibited;
}

int DesktopSession::TimesKeptAwake() const
{
    return m_service->screen.begun;
}

const std::vector<std::string>& DesktopSession::Notified() const
{
    return m_service->notifications.texts;
}
