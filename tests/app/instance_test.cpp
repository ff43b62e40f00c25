/*
 * Plays both sides of a second start within one test process. One LInstance or a bare pipe
 * listener holds the "Orvelle" pipe, while another LInstance opens with arguments and learns
 * whether it is the first, has handed them over, was refused or failed. The running side takes
 * arguments in while its thread handles desktop events, so a sender that waits for the answer
 * needs a thread of its own. Connections made by hand stand for other programs and for scripts.
 */
#include "app/instance.h"

#include "foundation/programs/argument_record.h"
#include "foundation/programs/pipe_listener.h"
#include "platform/ui/application.h"
#include "simulated_burner/simulated_burner.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"

#include <atomic>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <thread>

namespace files = std::filesystem;

using Arguments = std::vector<std::string>;

namespace {

// What arrives at the running instance when the program is started again in this folder.
Arguments HandOver(const Arguments& arguments, const std::string& folder)
{
    Arguments arrived;
    LInstance first, second;
    std::string refusal;
    const auto take = [&arrived](Arguments line, const LInstance::Sender&) { arrived = std::move(line); };
    EXPECT_EQ(first.Open({"orvelle"}, take, refusal), LInstance::Start::First);
    const files::path before = files::current_path();
    // Relative paths are resolved against the working folder, which all threads share. It is
    // therefore changed before the second start and put back only after start.get() has returned.
    files::current_path(folder);
    // Open waits for an answer that this thread gives while it waits below; called here directly,
    // it would not get one.
    auto start = std::async(std::launch::async, [&] { return second.Open(arguments, take, refusal); });
    EXPECT_TRUE(desktop::waitUntil([&arrived] { return !arrived.empty(); }));
    EXPECT_EQ(start.get(), LInstance::Start::HandedOver) << refusal;
    files::current_path(before);
    return arrived;
}

// Threads read the environment for each connection, and Qt's start changes it: the program starts Qt first, too.
class Instance : public testing::Test {
protected:
    Instance() { platform::Application::shared(); }
};

} // namespace

TEST_F(Instance, GetsAbsolutePathsAndOtherTextsAsTheyAre)
{
    const SimulatedBurner burner;
    const TemporaryFolder folder;
    const std::string in = folder.Path() + "/";
    std::ofstream(in + "songs.txt") << "a\n\n/b\n";
    struct Case {
        // An empty arrived means that the arguments come through unchanged.
        Arguments given, arrived;
    };
    // Whether a word becomes a path depends on the option before it: "a/b" after -LABEL stays a
    // text, while "Music" after -File gets the folder in front. After -isocreate, "-exit" is still
    // an option, but after -file even "-list" is a file name. A list is replaced by its lines: "a"
    // becomes a path in the folder, the empty line is dropped and "/b" stays.
    for (const Case& c : std::vector<Case>{
             {{"Music", "-File", "Music", "not there"}, {in + "Music", "-File", in + "Music", in + "not there"}},
             {{"-LABEL", "a/b", "-type", "data", "-normalize", "80", "-copies", "2"}, {}},
             {{"-isocreate", "backup"}, {"-isocreate", in + "backup"}},
             {{"-isocreate", "-exit", ""}, {}},
             {{"-drive", "photos.udf", "-copy", "sub/copy"}, {"-drive", in + "photos.udf", "-copy", in + "sub/copy"}},
             {{"-drive", "ORVELLE SIMULATED BURNER", "-copy", "/dev/sr0"}, {}},
             {{"-drive", "NO DRIVE"}, {}},
             {{"-list", "songs.txt", "-burn"},
                 {"-file", in + "a", "-file", "/b", "-listed", in + "songs.txt", "-burn"}},
             {{"-list", "not there"}, {"-list", in + "not there"}},
             {{"-file", "-list", "songs.txt", "-exit"}, {"-file", in + "-list", in + "songs.txt", "-exit"}},
         }) {
        const auto with_program = [](Arguments arguments) {
            arguments.insert(arguments.begin(), "orvelle");
            return arguments;
        };
        EXPECT_EQ(
            HandOver(with_program(c.given), folder.Path()), with_program(c.arrived.empty() ? c.given : c.arrived));
    }
}

TEST_F(Instance, GetsEverythingHoweverLong)
{
    Arguments arguments = {"orvelle", "-type", "datadvd"};
    for (int i = 0; i < 300; i++)
        arguments.push_back("/" + std::to_string(i));
    // A line break within an argument must not split it.
    arguments.push_back("/" + std::string(1000, 'x') + "\nsecond line");
    EXPECT_EQ(HandOver(arguments, "/"), arguments);
    // However a long line travels, no file with "arguments" in its name may stay beside the pipe.
    for (const auto& file : files::directory_iterator(files::path(LGetPipePath("Orvelle")).parent_path()))
        EXPECT_THAT(file.path().filename(), testing::Not(testing::HasSubstr("arguments")));
}

TEST_F(Instance, WhoeverWasToldThatItDoesNotAnswerFindsNothingDoneLater)
{
    Arguments arrived;
    const auto take = [&arrived](Arguments line, const LInstance::Sender&) { arrived = std::move(line); };
    std::string refusal;
    LInstance hanging, second;
    ASSERT_EQ(hanging.Open({"orvelle"}, take, refusal), LInstance::Start::First);
    EXPECT_EQ(second.Open({"orvelle", "/film"}, take, refusal), LInstance::Start::Refused); // this thread is both
    EXPECT_THAT(refusal, testing::HasSubstr("does not answer"));
    EXPECT_EQ(second.Open({"orvelle", "-hide", "/film"}, take, refusal), LInstance::Start::Failed)
        << "nobody closes a message for a script";
    // Only now could the running instance get to the withdrawn request. It must drop it, or a user
    // who tries again would get the film twice.
    desktop::handleEvents();
    EXPECT_THAT(arrived, testing::IsEmpty());
}

TEST_F(Instance, TakesWhatOtherProgramsSendWithoutWaiting)
{
    Arguments arrived;
    const auto take = [&arrived](Arguments line, const LInstance::Sender&) { arrived = std::move(line); };
    std::string refusal;
    LInstance running;
    ASSERT_EQ(running.Open({"orvelle"}, take, refusal), LInstance::Start::First);
    {
        // The connection closes at the end of this block without reading an answer, and the
        // arguments have to arrive nevertheless.
        LSocket connection(LConnectPipe("Orvelle"));
        LNullTaskProgress progress;
        const auto record = LMakeArgumentRecord({"editor", "/song.wav"});
        ASSERT_EQ(LSendArgumentRecord(progress, connection, *record), LTaskResult::Done);
    }
    EXPECT_TRUE(desktop::waitUntil([&arrived] { return !arrived.empty(); }));
    EXPECT_THAT(arrived, testing::ElementsAre("editor", "/song.wav"));
}

TEST_F(Instance, KnowsWhenAScriptWasEndedBeforeItsAnswer)
{
    std::optional<LInstance::Sender> script;
    const auto take = [&script](const Arguments&, LInstance::Sender sender) { script = std::move(sender); };
    std::string refusal;
    LInstance running;
    ASSERT_EQ(running.Open({"orvelle"}, take, refusal), LInstance::Start::First);
    LSocket connection(LConnectPipe("Orvelle"));
    LNullTaskProgress progress;
    const auto record = LMakeArgumentRecord({"orvelle", "-hide", "-burn"});
    ASSERT_EQ(LSendArgumentRecord(progress, connection, *record), LTaskResult::Done);
    ASSERT_TRUE(desktop::waitUntil([&script] { return script.has_value(); }));
    EXPECT_TRUE(script->is_there());
    // The one byte confirms that the arguments were taken. The connection stays open after it, and
    // that is how the instance can tell that the script is still there.
    char taken;
    EXPECT_EQ(connection.ReadExactly(progress, {&taken, 1}, 1000), LTaskResult::Done);
    // The system closes a script's socket in the same way when the script is killed.
    connection.Close();
    EXPECT_FALSE(script->is_there());
}

TEST_F(Instance, GivesAnOlderVersionThatConfirmsNothingItsFilesOnce)
{
    struct Older : LPipeListener {
        // The listener has to be closed here: in the base's destructor, taken and OnConnection
        // would already be gone while a connection could still come in.
        ~Older() override { Close(); }
        void OnConnection(platform::Descriptor connection) override
        {
            // The socket is closed on return without a byte sent back, so the sender sees an end
            // instead of a confirmation.
            LSocket socket(std::move(connection));
            LArgumentRecord record;
            taken += LReceiveArgumentRecord(*this, socket, record) == LTaskResult::Done;
        }
        // Counted on the listener's thread and read by the test.
        std::atomic<int> taken = 0;
    } older;
    platform::Descriptor other;
    ASSERT_TRUE(older.Open("Orvelle", other));
    older.Start();
    std::string refusal;
    EXPECT_EQ(LInstance().Open({"orvelle", "/film"}, {}, refusal), LInstance::Start::HandedOver) << refusal;
    // A missing confirmation must not lead to a second attempt, which would add the film twice.
    EXPECT_EQ(older.taken, 1);
    // A script needs the result of its job, so here the same silence counts as a failure, although
    // the arguments did arrive.
    EXPECT_EQ(LInstance().Open({"orvelle", "-hide", "-burn"}, {}, refusal), LInstance::Start::Failed);
    EXPECT_THAT(refusal, testing::HasSubstr("does not tell"));
    EXPECT_EQ(older.taken, 2);
}

TEST_F(Instance, TakesThePlaceOfOneThatIsAboutToEnd)
{
    struct Crashed : LPipeListener {
        ~Crashed() override { Close(); }
        void OnConnection(platform::Descriptor connection) override { taken.push_back(std::move(connection)); }
        // Keeps the connections open and unanswered, so the new start is left waiting until this
        // object goes.
        std::vector<platform::Descriptor> taken;
    };
    auto crashed = std::make_unique<Crashed>();
    platform::Descriptor other;
    ASSERT_TRUE(crashed->Open("Orvelle", other));
    crashed->Start();
    // The future needs a name: a discarded one would wait for the thread right here. Declared
    // after crashed, it is also destroyed first, so the thread has finished before the pointer
    // goes.
    const auto end = std::async(std::launch::async, [&crashed] {
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        crashed.reset();
    });
    std::string refusal;
    EXPECT_EQ(LInstance().Open({"orvelle", "/film"}, {}, refusal), LInstance::Start::First) << refusal;
}
