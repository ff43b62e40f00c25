#pragma once

#include "foundation/threads/detached_thread.h"
#include "platform/base/descriptor.h"

#include <optional>
#include <string>
#include <string_view>
#include <sys/types.h>

// Local sockets by which the running programs of one user reach each other. Other users can't connect.

std::string LGetPipePath(std::string_view name);

// None when nobody listens under the name.
platform::Descriptor LConnectPipe(std::string_view name);

// The process at the other end. None when it is another user's.
std::optional<pid_t> LFindOwnProcess(const platform::Descriptor& connection);

// Listens under a name. Only one process can: the one that holds the lock file beside the socket.
//
// The destructor of a class that derives from this one calls Close first.
class LPipeListener : public LThread {
public:
    ~LPipeListener() override { Close(); }

    // True when it now listens; Start then takes the connections. Otherwise other is connected to the process that
    // listens already, or to none when the user's runtime folder can't be used.
    bool Open(std::string_view name, platform::Descriptor& other);
    virtual void Close();

protected:
    void Run() override;

private:
    virtual void OnConnection(platform::Descriptor connection) = 0;

    bool Listen();

    platform::Descriptor m_lock;
    platform::Descriptor m_socket;
    std::string m_path;
};

// Gives each connection a thread that owns it: an LThread made from the descriptor.
template<class Thread>
class LPipeListenerWithThreads : public LPipeListener {
public:
    ~LPipeListenerWithThreads() override { Close(); }

    void Close() override
    {
        LPipeListener::Close(); // first, or it could add another connection
        m_connections.StopAndDeleteAll();
    }

private:
    void OnConnection(platform::Descriptor connection) override
    {
        m_connections.Start(std::make_unique<Thread>(std::move(connection)));
    }

    LDetachedThreadList m_connections;
};
