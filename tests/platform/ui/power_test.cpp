#include "platform/ui/power.h"

#include "platform/ui/application.h"
#include "support/command.h"
#include "support/desktop.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QDBusVirtualObject>
#include <csignal>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/poll.h>
#include <unistd.h>

namespace {

using namespace platform;

// Stands in for the computer's login manager.
class LoginManager : public QDBusVirtualObject {
public:
    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& message, const QDBusConnection& bus) override
    {
        const QList<QVariant> arguments = message.arguments();
        if (message.member() != "Inhibit" || arguments.size() != 4)
            return false;
        int ends[2];
        if (pipe(ends) != 0)
            return false;
        held.push_back({arguments[0].toString().toStdString() + " " + arguments[3].toString().toStdString(), ends[0]});
        bus.send(message.createReply(QVariant::fromValue(QDBusUnixFileDescriptor(ends[1]))));
        close(ends[1]);
        return true;
    }

    // What is inhibited now: the other side has its end of the pipe still open.
    std::vector<std::string> inhibited() const
    {
        std::vector<std::string> what;
        for (const auto& [name, descriptor] : held) {
            pollfd end = {descriptor, POLLIN, 0};
            if (poll(&end, 1, 0) == 0)
                what.push_back(name);
        }
        return what;
    }

    std::vector<std::pair<std::string, int>> held;
};

TEST(Power, HoldsSleepUpAsLongAsItIsAskedTo)
{
    std::istringstream daemon(OutputOf("dbus-daemon --session --fork --print-address=1 --print-pid=1"));
    std::string address;
    pid_t process = 0;
    std::getline(daemon, address);
    daemon >> process;
    ASSERT_GT(process, 0);
    const std::shared_ptr<void> stop(nullptr, [process](void*) { kill(process, SIGTERM); });
    setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), 1);
    Application::shared();

    LoginManager manager;
    QDBusConnection bus = QDBusConnection::connectToBus(QString::fromStdString(address), "login manager");
    ASSERT_TRUE(bus.registerVirtualObject("/org/freedesktop/login1", &manager));
    ASSERT_TRUE(bus.registerService("org.freedesktop.login1"));

    using testing::ElementsAre;
    const auto becomes = [&](const std::vector<std::string>& expected) {
        return desktop::waitUntil([&] { return manager.inhibited() == expected; });
    };
    Token awake = preventIdleSleep("Burning a disc");
    EXPECT_TRUE(becomes({"idle block"}));
    awake = nullptr;
    EXPECT_TRUE(becomes({}));

    std::vector<std::string> while_told;
    const Token watch = watchSleep([&] { while_told = manager.inhibited(); });
    EXPECT_TRUE(becomes({"sleep delay"}));
    const auto prepareForSleep = [&](bool begins) {
        QDBusMessage signal =
            QDBusMessage::createSignal("/org/freedesktop/login1", "org.freedesktop.login1.Manager", "PrepareForSleep");
        signal << begins;
        bus.send(signal);
    };
    prepareForSleep(true);
    EXPECT_TRUE(becomes({})) << "the computer may sleep now";
    EXPECT_THAT(while_told, ElementsAre("sleep delay")) << "it waits until everybody has been told";
    prepareForSleep(false);
    EXPECT_TRUE(becomes({"sleep delay"}));
}

} // namespace
