#include "app/instance.h"

#include "foundation/programs/pipe_listener.h"
#include "simulated_burner/simulated_burner.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

namespace files = std::filesystem;

using Arguments = std::vector<std::string>;

namespace {

// What arrives at the running instance when the program is started again in this folder.
Arguments HandOver(const Arguments& arguments, const std::string& folder)
{
    Arguments arrived;
    LInstance first, second;
    std::string refusal;
    const auto take = [&arrived](Arguments line, const LInstance::Answer&) { arrived = std::move(line); };
    EXPECT_EQ(first.Open({"orvelle"}, take, refusal), LInstance::Start::First);
    const files::path before = files::current_path();
    files::current_path(folder);
    EXPECT_EQ(second.Open(arguments, take, refusal), LInstance::Start::HandedOver) << refusal;
    files::current_path(before);
    EXPECT_TRUE(desktop::waitUntil([&arrived] { return !arrived.empty(); }));
    return arrived;
}

} // namespace

TEST(Instance, GetsAbsolutePathsAndOtherTextsAsTheyAre)
{
    const SimulatedBurner burner;
    const TemporaryFolder folder;
    const std::string in = folder.Path() + "/";
    std::ofstream(in + "songs.txt") << "a\n\n/b\n";
    struct Case {
        Arguments given, arrived;
    };
    for (const Case& c : std::vector<Case>{
             {{"Music", "-File", "Music", "not there"}, {in + "Music", "-File", in + "Music", in + "not there"}},
             {{"-LABEL", "a/b", "-type", "data", "-normalize", "80", "-copies", "2"}, {}},
             {{"-isocreate", "backup"}, {"-isocreate", in + "backup"}},
             {{"-isocreate", "-exit", ""}, {}},
             {{"-drive", "photos.udf", "-copy", "sub/copy"}, {"-drive", in + "photos.udf", "-copy", in + "sub/copy"}},
             {{"-drive", "ORVELLE SIMULATED BURNER", "-copy", "/dev/sr0"}, {}},
             {{"-drive", "NO DRIVE"}, {}},
             {{"-list", "songs.txt", "-burn"}, {"-file", in + "a", "-file", "/b", "-burn"}},
             {{"-list", "not there"}, {"-list", in + "not there"}},
         }) {
        const auto with_program = [](Arguments arguments) {
            arguments.insert(arguments.begin(), "orvelle");
            return arguments;
        };
        EXPECT_EQ(
            HandOver(with_program(c.given), folder.Path()), with_program(c.arrived.empty() ? c.given : c.arrived));
    }
}

TEST(Instance, GetsEverythingHoweverLong)
{
    Arguments arguments = {"orvelle", "-type", "datadvd"};
    for (int i = 0; i < 300; i++)
        arguments.push_back("/" + std::to_string(i));
    arguments.push_back("/" + std::string(1000, 'x') + "\nsecond line");
    EXPECT_EQ(HandOver(arguments, "/"), arguments);
    for (const auto& file : files::directory_iterator(files::path(LGetPipePath("Orvelle")).parent_path()))
        EXPECT_THAT(file.path().filename(), testing::Not(testing::HasSubstr("arguments")));
}
