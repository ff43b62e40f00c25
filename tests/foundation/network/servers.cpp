#include "foundation/network/servers.h"

#include "support/command.h"

#include <arpa/inet.h>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/socket.h>

CannedServer::CannedServer(std::string answer, End end)
    : m_answer(std::move(answer)), m_end(end), m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
{
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(m_socket.number(), reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(m_socket.number(), 5), 0);
    getsockname(m_socket.number(), reinterpret_cast<sockaddr*>(&address), &size);
    m_address = "127.0.0.1:" + std::to_string(ntohs(address.sin_port));
    Start();
}

static std::string ReadRequest(int connection)
{
    std::string request;
    size_t length = 0; // once the header is complete
    for (char c; (length == 0 || request.size() < length) && read(connection, &c, 1) == 1;) {
        request += c;
        if (length == 0 && request.ends_with("\r\n\r\n")) {
            const std::string_view name = "Content-Length: ";
            const size_t value = request.find(name);
            length =
                request.size() + (value == std::string::npos ? 0 : std::stoul(request.substr(value + name.size())));
        }
    }
    return request;
}

void CannedServer::Run()
{
    std::vector<platform::Descriptor> held;
    LPollSet incoming;
    incoming.Add(m_socket.number(), POLLIN);
    while (WaitForPollSetForever(incoming) == LWaitResult::Ready) {
        platform::Descriptor connection(accept4(m_socket.number(), nullptr, nullptr, SOCK_CLOEXEC));
        m_request = ReadRequest(connection.number());
        send(connection.number(), m_answer.data(), m_answer.size(), MSG_NOSIGNAL);
        m_answered.Set();
        if (m_end == End::Hold)
            held.push_back(std::move(connection));
        if (m_end == End::Reset) {
            const linger drop{1, 0};
            setsockopt(connection.number(), SOL_SOCKET, SO_LINGER, &drop, sizeof drop);
        }
    }
}

std::string CannedServer::Request()
{
    StopAndWait();
    return m_request;
}

ServerProgram::ServerProgram(const platform::Arguments& arguments)
{
    EXPECT_TRUE(m_program.startPiped(arguments));
    // Its output names the address, perhaps after other lines.
    std::string line;
    for (char c; m_port.empty() && m_program.read(std::as_writable_bytes(std::span(&c, 1))) == 1;) {
        if (c != '\n')
            line += c;
        else if (const size_t address = line.find("127.0.0.1:"); address != std::string::npos)
            m_port = line.substr(line.find(':', address) + 1);
        else
            line.clear();
    }
    EXPECT_NE(m_port, "") << "the server did not start: " << arguments[0];
}

ServerProgram::~ServerProgram()
{
    m_program.kill();
    m_program.wait();
}

SecureServer::SecureServer()
{
    const std::string tests = TEST_DATA;
    const std::string here = tests.substr(0, tests.find("/tests/") + 7) + "foundation/network/";
    OutputOf("sh " + here + "make_certificates.sh " + m_certificates.Path() + " 2>&1");
    setenv("SSL_CERT_FILE", (m_certificates / "ca.pem").c_str(), 1);
    m_program.emplace(platform::Arguments{
        "python3", here + "server.py", files.Path(), m_certificates / "good.pem", m_certificates / "requests"});
}

SecureServer::~SecureServer()
{
    unsetenv("SSL_CERT_FILE");
}

void SecureServer::Put(const std::string& path, const std::string& content)
{
    const std::filesystem::path file = files / path;
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file) << content;
}

std::string SecureServer::Requests() const
{
    std::ifstream file(m_certificates / "requests");
    return {std::istreambuf_iterator<char>(file), {}};
}
