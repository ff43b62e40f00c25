/*
 * Compares a server's list of templates with the installed ones and installs what is offered.
 * FindTemplateOffers works on a parsed list and the user's folder alone, so most of its rules are
 * tested without a network. The other test runs a local server with its own certificates and goes
 * the whole way: download the list, find the offers, install them. Both count on a user folder
 * that the fixture has emptied.
 */
#include "authoring/menucreator/template_offers.h"

#include "authoring/current_template.h"
#include "foundation/files/file.h"
#include "foundation/network/servers.h"
#include "foundation/network/service_hosts.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>

namespace files = std::filesystem;
using testing::ElementsAre;

namespace {

constexpr const char* kNetwork = TEST_DATA "/../../foundation/network/";

std::string MakeTemplate(int version)
{
    return "<template ver=\"" + std::to_string(version) + "\"><name>Sea</name><type>2</type><menu/></template>";
}

std::string InstalledTemplate(const std::string& name)
{
    std::string text;
    LReadFileBytes(LGetUserTemplatesFolder() + "/" + name + "/template.xml", text);
    return text;
}

// Puts a template where an earlier download would have left it, with the language as part of the
// name, as in "sea_en".
void Install(const std::string& name, int version)
{
    files::create_directories(LGetUserTemplatesFolder() + "/" + name);
    LReplaceFile(LGetUserTemplatesFolder() + "/" + name + "/template.xml", MakeTemplate(version));
}

class TemplateOffers : public testing::Test {
protected:
    TemplateOffers() { files::remove_all(LGetUserTemplatesFolder()); }
};

TEST_F(TemplateOffers, AreWhatIsMissingOrOld)
{
    Install("sea_en", 2);
    // Version 2 of "sea_en" is installed. Only a higher version is an update, and an entry without
    // a version isn't one. An edition without a language counts as English, one in German isn't
    // offered. Folder and file must be plain names: a missing folder, a slash or ".." rules the
    // entry out.
    const struct {
        std::string attributes, edition;
        std::vector<std::string> offers;
    } cases[] = {
        {"folder=\"hills\" file=\"h\"", "lang=\"en\" name=\"Hills\"", {"Hills"}},
        {"folder=\"hills\" file=\"h\"", "", {"Default"}},
        {"folder=\"hills\" file=\"h\"", "lang=\"de\" name=\"Berge\"", {}},
        {"folder=\"sea\" file=\"s\" ver=\"2\"", "name=\"Sea\"", {}},
        {"folder=\"sea\" file=\"s\"", "name=\"Sea\"", {}},
        {"folder=\"sea\" file=\"s\" ver=\"3\"", "name=\"Sea\"", {"Sea, an update"}},
        {"folder=\"../sea\" file=\"s\"", "", {}},
        {"folder=\"sea2\" file=\"a/s\"", "", {}},
        {"folder=\"..\" file=\"s\"", "", {}},
        {"file=\"s\"", "", {}},
    };
    for (const auto& [attributes, edition, offers] : cases) {
        LXmlNode document;
        std::string error;
        document.Parse("<templates><template " + attributes + "><lang " + edition + "/></template></templates>", error);
        std::vector<std::string> found;
        for (const TemplateDownloadItem& item : FindTemplateOffers(*document.FindChild("templates")))
            found.push_back(item.name + (item.is_update ? ", an update" : ""));
        EXPECT_EQ(found, offers) << attributes << " " << edition;
    }
}

TEST_F(TemplateOffers, AreInstalledWhenTheyAreWhole)
{
    const TemporaryFolder certificates, served;
    OutputOf("sh " + (kNetwork + ("make_certificates.sh " + certificates.Path())) + " 2>&1");
    // OpenSSL takes its trusted certificates from this file, so it has to be set before the first
    // connection.
    setenv("SSL_CERT_FILE", (certificates / "ca.pem").c_str(), 1);
    const std::string folder = served / "components/ovtemplates";
    files::create_directories(folder);
    // One entry for each outcome: a good archive, an update that is no archive, an archive without
    // a template, and a file that the server doesn't have.
    LReplaceFile(folder + "/templates.xml", "<templates><template folder=\"sea\" file=\"sea\"><lang/></template>"
                                            "<template folder=\"old\" file=\"broken\" ver=\"2\"><lang/></template>"
                                            "<template folder=\"none\" file=\"empty\"><lang/></template>"
                                            "<template folder=\"gone\" file=\"gone\"><lang/></template></templates>");
    LReplaceFile(served / "template.xml", MakeTemplate(1));
    // Packed from inside the folder, so that template.xml is at the top of the archive.
    OutputOf("cd " + served.Path() + " && python3 -m zipfile -c " + folder + "/sea_en.zip template.xml");
    OutputOf("cd " + served.Path() + " && python3 -m zipfile -c " + folder + "/empty_en.zip components/");
    LReplaceFile(folder + "/broken_en.zip", "PK, but no archive");
    Install("old_en", 1);

    const ServerProgram server(
        {"python3", std::string(kNetwork) + "server.py", served.Path(), certificates / "good.pem"});
    LServiceHosts().templateServer = "127.0.0.1:" + server.Port();
    LNullTaskProgress progress;
    LXmlNode document;
    ASSERT_EQ(DownloadTemplateList(progress, document), LTaskResult::Done);
    ASSERT_TRUE(document.FindChild("templates"));
    std::vector<TemplateDownloadItem> items = FindTemplateOffers(*document.FindChild("templates"));
    // All four are offered, as the list alone doesn't tell which archives are good.
    EXPECT_EQ(items.size(), 4u);
    // Single failures don't fail the whole. The list is cut down to what was really installed.
    EXPECT_EQ(InstallTemplates(progress, items), LTaskResult::Done);
    EXPECT_THAT(items, ElementsAre(testing::Field(&TemplateDownloadItem::archive, "sea_en.zip")));
    EXPECT_EQ(InstalledTemplate("sea_en"), MakeTemplate(1));
    EXPECT_EQ(InstalledTemplate("old_en"), MakeTemplate(1)) << "the old one stays";
    std::vector<std::string> left;
    // Failed downloads must leave no folder behind, not even an unfinished one.
    for (const auto& entry : files::directory_iterator(LGetUserTemplatesFolder()))
        left.push_back(entry.path().filename());
    EXPECT_THAT(left, testing::UnorderedElementsAre("sea_en", "old_en"));

    // Nothing listens on this port, so the connection fails at once.
    LServiceHosts().templateServer = "127.0.0.1:1";
    EXPECT_EQ(DownloadTemplateList(progress, document), LTaskResult::Failed);
    // The host and the variable belong to the whole process and would reach later tests.
    LServiceHosts().templateServer = "";
    unsetenv("SSL_CERT_FILE");
}

} // namespace
