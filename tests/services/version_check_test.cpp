#include "services/version_check.h"

#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "services/consent.h"
#include "services/person.h"
#include "support/fake_program.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class VersionCheck : public testing::Test {
protected:
    VersionCheck()
    {
        platform::Application::shared();
        setenv("DISPLAY", ":none", 1);
        LServiceHosts().componentServer = server.Address();
        LServiceHosts().productPage = "https://example.org/orvelle";
    }
    ~VersionCheck() override
    {
        unsetenv("DISPLAY");
        LServiceHosts() = {};
        LSetConsent(false);
    }

    void Publish(const std::string& text) { server.Put("versions/orvelle_linux.txt", text); }

    SecureServer server;
    FakeProgram browser{"xdg-open"};
};

TEST_F(VersionCheck, OffersAPageAboutANewerVersion)
{
    Publish("version=12.03&info=https://example.org/new&download=x");
    PressWhenAsked("View");
    CheckForUpdatesCommand(nullptr);
    EXPECT_THAT(browser.NextArguments(), ElementsAre("https://example.org/new"));

    for (const char* text : {"version=12.02&info=https://example.org/new&download=x", // this one
             "version=12.03&info=https://example.org/new", "version=&info=a&download=x", ""}) {
        SCOPED_TRACE(text);
        Publish(text);
        PressWhenAsked("OK");
        CheckForUpdatesCommand(nullptr);
    }
    for (const char* header : {"200 OK\r\nContent-Length: 500", "302 Found\r\nLocation: /new", "500 Error"}) {
        SCOPED_TRACE(header);
        server.Put("versions/orvelle_linux.txt.raw",
            "HTTP/1.0 " + std::string(header) + "\r\n\r\nversion=12.03&info=https://example.org/new&download=x");
        PressWhenAsked("OK");
        CheckForUpdatesCommand(nullptr);
    }
    unlink((server.files / "versions/orvelle_linux.txt.raw").c_str());
    Publish("version=12.03&info=file:///etc/passwd&download=x");
    PressWhenAsked("View");
    CheckForUpdatesCommand(nullptr);
    EXPECT_FALSE(browser.WasCalled());
}

TEST_F(VersionCheck, SaysNothingMoreToWhoeverCancels)
{
    const CannedServer silent({}, CannedServer::End::Hold);
    LServiceHosts().componentServer = silent.Address();
    const platform::Token late = platform::timer(10'000, [] {
        ADD_FAILURE() << "there is another window";
        Press(*platform::Application::shared().modalWindow(), "OK");
    });
    PressWhenAsked("Cancel");
    CheckForUpdatesCommand(nullptr);
}

TEST_F(VersionCheck, AsksAtTheStartOnlyWithConsentAndSeldom)
{
    const auto start = [](bool after_crash) {
        LSettings::SetString("Settings", "VersionCheckAfterCrash", after_crash ? "1" : "0");
        CheckVersionAtStartup();
    };
    Publish("version=12.03&info=https://example.org/new&download=x");
    start(true);
    LSetConsent(true);
    start(false);
    EXPECT_EQ(server.Requests(), "") << "this version is new, and nothing has gone wrong";

    PressWhenAsked("Maybe later");
    start(true);
    start(true); // not again in the same month
    EXPECT_EQ(server.Requests(), "GET /versions/orvelle_linux.txt HTTP/1.0\n");

    LSettings::DeleteValue("Settings", "LastCrashCheck");
    PressWhenAsked("Get New Version");
    start(true);
    EXPECT_THAT(browser.NextArguments(), ElementsAre("https://example.org/orvelle"));
    EXPECT_EQ(server.Requests(), "GET /versions/orvelle_linux.txt HTTP/1.0\n") << "what is known isn't asked again";
}

} // namespace
