#pragma once

#include "foundation/threads/thread.h"
#include "platform/base/child_process.h"
#include "platform/base/descriptor.h"
#include "support/temporary_folder.h"

#include <optional>
#include <string>
#include <vector>

// Answers every connection with the same bytes, whatever it is asked, and keeps what it was asked.
class CannedServer : public LThread {
public:
    enum class End { Close, Reset, Hold }; // Hold: sends no more, but keeps the connection

    explicit CannedServer(std::string answer = {}, End end = End::Close);
    ~CannedServer() override { StopAndWait(); }

    const std::string& Address() const { return m_address; } // with the port
    const LSignalObject& Answered() const { return m_answered; }
    std::string Request(); // the last one; ends the server

private:
    void Run() override;

    std::string m_answer;
    End m_end;
    platform::Descriptor m_socket;
    std::string m_address;
    std::string m_request;
    LSignalObject m_answered;
};

// A server program that prints its address "127.0.0.1:PORT" when it is ready.
class ServerProgram {
public:
    explicit ServerProgram(const platform::Arguments& arguments);
    ~ServerProgram();

    const std::string& Port() const { return m_port; }

private:
    platform::ChildProcess m_program;
    std::string m_port;
};

// Gives files over TLS, and keeps those that it is sent. This process trusts it.
class SecureServer {
public:
    SecureServer();
    ~SecureServer();

    std::string Address() const { return "127.0.0.1:" + m_program->Port(); }
    void Put(const std::string& path, const std::string& content);
    std::string Requests() const; // a line for each, such as "GET /a HTTP/1.0"

    const TemporaryFolder files;

private:
    const TemporaryFolder m_certificates;
    std::optional<ServerProgram> m_program;
};
