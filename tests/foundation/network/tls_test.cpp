#include "foundation/network/http.h"

#include "foundation/network/servers.h"
#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

constexpr uint32_t kLong = 20'000;

// With an issuer that the system trusts during these tests, and certificates for servers.
class Tls : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        s_folder = new TemporaryFolder;
        ASSERT_TRUE(platform::run(
            {"sh", TEST_DATA "/network/make_certificates.sh", s_folder->Path()}, {}, platform::Output::discard)
                        .succeeded());
        setenv("SSL_CERT_FILE", (*s_folder / "ca.pem").c_str(), 1);
    }
    static void TearDownTestSuite()
    {
        unsetenv("SSL_CERT_FILE");
        delete s_folder;
    }

    static std::string Certificate(const std::string& name) { return *s_folder / (name + ".pem"); }

    static TemporaryFolder* s_folder;
};

TemporaryFolder* Tls::s_folder;

} // namespace

TEST_F(Tls, OnlyAServerThatProvesItsNameIsSpokenTo)
{
    struct Case {
        const char* certificate;
        const char* host;
        const char* versions;
        LTaskResult result;
    };
    for (const Case& c : {
             Case{"good", "localhost", "-tls1_3", LTaskResult::Done},
             {"good", "127.0.0.1", "-tls1_2", LTaskResult::Done},
             {"good", "localhost", "-tls1_1", LTaskResult::Failed},
             {"other", "localhost", "-tls1_3", LTaskResult::Failed},
             {"expired", "localhost", "-tls1_3", LTaskResult::Failed},
             {"stranger", "localhost", "-tls1_3", LTaskResult::Failed},
         }) {
        SCOPED_TRACE(std::string(c.certificate) + " " + c.host + " " + c.versions);
        const ServerProgram server({"openssl", "s_server", "-accept", "127.0.0.1:0", "-cert",
            Certificate(c.certificate), c.versions, "-cipher", "DEFAULT:@SECLEVEL=0", "-www"});
        LNullTaskProgress progress;
        std::string response;
        EXPECT_EQ(LHttpsGet(progress, std::string(c.host) + ":" + server.Port(), response, 1 << 20, kLong), c.result);
        EXPECT_EQ(LHttpParseStatus(response), c.result == LTaskResult::Done ? 200 : 0);
    }
}

TEST_F(Tls, RequestsCarryABodyBothWays)
{
    const ServerProgram server({"python3", TEST_DATA "/network/server.py", s_folder->Path(), Certificate("good")});
    const std::string body(1'000'000, 'b');
    LNullTaskProgress progress;
    int status = 0;
    std::string response;
    EXPECT_EQ(LHttpsRequest(
                  progress, "PUT", "localhost:" + server.Port() + "/x", {"X-Test: yes"}, body, status, response, kLong),
        LTaskResult::Done);
    EXPECT_EQ(status, 201);
    EXPECT_TRUE(response == "PUT /x HTTP/1.0\nyes\n" + body);
}

TEST_F(Tls, ARedirectNeverLeadsOutOfTls)
{
    CannedServer plain("HTTP/1.0 200 OK\r\n\r\n");
    const TemporaryFolder served;
    std::ofstream(served / "answer") << "HTTP/1.0 302 Found\r\nLocation: http://" << plain.Address() << "/\r\n\r\n";
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(served.Path());
    const ServerProgram server(
        {"openssl", "s_server", "-accept", "127.0.0.1:0", "-cert", Certificate("good"), "-HTTP"});
    std::filesystem::current_path(before);
    LNullTaskProgress progress;
    EXPECT_EQ(LHttpDownloadFile(progress, "https://localhost:" + server.Port() + "/answer", served / "file", true),
        LTaskResult::Failed);
    EXPECT_EQ(plain.Request(), "");
    EXPECT_FALSE(std::filesystem::exists(served / "file"));
}
