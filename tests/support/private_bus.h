#pragma once

#include "support/command.h"

#include <QDBusConnection>
#include <csignal>
#include <sstream>
#include <string>
#include <unistd.h>

// A message bus for one test, which puts a service of its own on it.
class PrivateBus {
public:
    // The variable tells programs where to find the bus. Where it has an address already, the bus gets that one: the
    // library for buses may have read it.
    explicit PrivateBus(const char* variable)
    {
        const char* const known = getenv(variable);
        const std::string address_option = known ? std::string("--address='") + known + "' " : "";
        // It outlives this process if that dies, and must not hold its output open then.
        std::istringstream daemon(
            OutputOf("dbus-daemon --session " + address_option + "--fork --print-address=1 --print-pid=1 2>/dev/null"));
        std::string address;
        std::getline(daemon, address);
        daemon >> m_process;
        setenv(variable, address.c_str(), 1);
        m_connection = QDBusConnection::connectToBus(QString::fromStdString(address), variable);
    }

    ~PrivateBus()
    {
        if (m_process > 0)
            kill(m_process, SIGTERM);
    }

    QDBusConnection& connection() { return m_connection; }

private:
    pid_t m_process = 0;
    QDBusConnection m_connection{QString()};
};
