#include "foundation/system/component_download.h"

#include "foundation/files/standard_folders.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/shared_settings.h"
#include "foundation/system/components.h"
#include "platform/base/sha256.h"
#include "support/command.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace files = std::filesystem;
using testing::HasSubstr;

namespace {

class Listener : public LNullTaskProgress {
public:
    std::string errors;

private:
    void ShowError(std::string_view text) override { errors += text; }
};

// "faad" stands for all: it isn't on the machines that run the tests, and is never run here.
class ComponentDownload : public testing::Test {
protected:
    ComponentDownload()
    {
        files::remove_all(LGetComponentsFolder());
        setenv("PATH", "/usr/bin:/bin", 1);
        LServiceHosts().componentServer = server.Address();
    }
    ~ComponentDownload() override { LServiceHosts() = {}; }

    // An archive with what the shell line makes.
    void Publish(const std::string& shell_line, const std::string& more = "")
    {
        const TemporaryFolder folder;
        OutputOf("mkdir -p " + (server.files / "components/linux") + "; cd " + folder.Path() + " && " + shell_line +
                 " && python3 " TEST_DATA "/system/pack.py " + Archive() + " * " + more);
        LServiceHosts().componentDigests = "other=12&faad=" + platform::sha256OfFile(Archive());
    }
    std::string Archive() const { return server.files / "components/linux/faadi.zip"; }

    bool Ensure()
    {
        progress.errors.clear();
        return LEnsureComponent(progress, "faad", path);
    }

    SecureServer server;
    Listener progress;
    std::string path;
};

TEST_F(ComponentDownload, InstallsWhatIsKnown)
{
    if (LGetComponentPath("faad", path))
        GTEST_SKIP() << "the system has it";
    EXPECT_FALSE(Ensure());
    EXPECT_THAT(progress.errors, HasSubstr("package \"faad\"")) << "without a known archive nothing is fetched";
    EXPECT_EQ(server.Requests(), "");

    server.Put("versions/components/faad_linux.txt", "version=2.1&x=1");
    Publish("mkdir faad && echo program > faad/faad");
    EXPECT_TRUE(Ensure()) << progress.errors;
    EXPECT_EQ(OutputOf("test -x '" + path + "' && cat '" + path + "'"), "program\n");
    EXPECT_EQ(OutputOf("ls -A '" + LGetComponentsFolder() + "'"), "faad\n");
    EXPECT_EQ(LSharedSettings::GetString("ComponentVersions", "faad"), "2.10");
}

TEST_F(ComponentDownload, RefusesWhatIsNot)
{
    if (LGetComponentPath("faad", path))
        GTEST_SKIP() << "the system has it";
    for (const char* content : {"mkdir faad && ln -s /bin/true faad/faad", "mkdir faad && echo x > faad/other"}) {
        SCOPED_TRACE(content);
        Publish(content);
        EXPECT_FALSE(Ensure());
        EXPECT_THAT(progress.errors, HasSubstr("Error downloading component faad"));
    }
    Publish("mkdir faad && echo program > faad/faad");
    OutputOf("printf x >> " + Archive());
    EXPECT_FALSE(Ensure()) << "it isn't the archive that the build knows";

    Publish("mkdir faad && echo program > faad/faad");
    OutputOf("{ printf 'HTTP/1.0 200 OK\\r\\nContent-Length: 9999\\r\\n\\r\\n'; cat " + Archive() + "; } > " +
             Archive() + ".raw");
    EXPECT_FALSE(Ensure()) << "the server has stopped in the middle";
    OutputOf("rm " + Archive() + ".raw");

    Publish("mkdir faad && echo program > faad/faad", "../outside");
    Ensure();
    EXPECT_EQ(OutputOf("cd '" + LGetComponentsFolder() + "'; ls -A; find .. -name outside"), "faad\n");
}

} // namespace
