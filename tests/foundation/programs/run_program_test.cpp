#include "foundation/programs/run_program.h"

#include "support/fake_program.h"
#include "support/recording_progress.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

TEST(RunProgram, TellsHowACommandHasEnded)
{
    struct Case {
        std::vector<std::string> arguments;
        LTaskResult result;
        int exit_status;
    };
    for (const Case& c : std::vector<Case>{
             {{"true"}, LTaskResult::Done, 0},
             {{"sh", "-c", "exit 3"}, LTaskResult::Done, 3},
             {{"sh", "-c", "kill -9 $$"}, LTaskResult::Done, -1},
             {{"/no/such/program"}, LTaskResult::Failed, -1},
         }) {
        SCOPED_TRACE(testing::PrintToString(c.arguments));
        LNullTaskProgress progress;
        int exit_status = 99;
        EXPECT_EQ(LRunShellCommand(progress, c.arguments, kNoTimeLimit, exit_status), c.result);
        EXPECT_EQ(exit_status, c.exit_status);
        EXPECT_EQ(LRunSystemCommand(c.arguments), c.exit_status == 0);
    }
}

TEST(RunProgramThreads, ACommandThatIsNotWaitedForRunsToItsEnd)
{
    const TemporaryFolder folder;
    const std::string gate = folder / "gate";
    FakeProgram reached("reached");
    LNullTaskProgress progress;
    int exit_status = 0;
    const std::vector<std::string> command{"sh", "-c", "read line < \"$0\"; reached \"$line\"", gate};

    ASSERT_EQ(mkfifo(gate.c_str(), 0600), 0);
    EXPECT_EQ(LRunShellCommand(progress, command, 0, exit_status), LTaskResult::Done);
    std::ofstream(gate) << "not waited\n";
    EXPECT_THAT(reached.NextArguments(), ElementsAre("not waited"));

    EXPECT_EQ(LRunShellCommand(progress, command, 1, exit_status), LTaskResult::Failed);
    std::ofstream(gate) << "out of time\n";
    EXPECT_THAT(reached.NextArguments(), ElementsAre("out of time"));

    CancellableTask task(
        [&](LTaskProgress& self) { return LRunShellCommand(self, command, kNoTimeLimit, exit_status); });
    EXPECT_TRUE(task.EndsWithin(10'000));
    EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    std::ofstream(gate) << "cancelled\n";
    EXPECT_THAT(reached.NextArguments(), ElementsAre("cancelled"));
}

TEST(RunProgram, StartsApplicationsWithTheirArguments)
{
    const TemporaryFolder folder;
    FakeProgram program("editor", 4);
    const std::string entry = folder / "editor.desktop";
    std::ofstream(entry) << "[Desktop Entry]\nType=Application\nName=Sound Editor\nExec=editor --new %F\n";

    RecordingProgress launched;
    EXPECT_EQ(LLaunchApplication(launched, entry, {"a b", "$c"}), LTaskResult::Done);
    EXPECT_THAT(program.NextArguments(), ElementsAre("--new", "a b", "$c"));
    EXPECT_THAT(launched.Texts(), ElementsAre("0 Launching Sound Editor"));

    RecordingProgress waited;
    EXPECT_EQ(LRunProgram(waited, {entry, "x"}, true), LTaskResult::Done);
    EXPECT_THAT(program.NextArguments(), ElementsAre("--new", "x"));
    EXPECT_THAT(waited.Texts(), ElementsAre("0 Launching Sound Editor", "0 Waiting for Sound Editor",
                                    "1 Orvelle will resume when Sound Editor has exited."));
}

TEST(RunProgram, NamesAMissingProgram)
{
    RecordingProgress progress;
    EXPECT_EQ(LRunProgram(progress, {"/no/such.desktop", "x"}, false), LTaskResult::Failed);
    EXPECT_THAT(progress.Errors(), ElementsAre("/no/such.desktop doesn't exist"));
    EXPECT_THAT(progress.Texts(), IsEmpty());
    EXPECT_EQ(LRunProgram(progress, {}, false), LTaskResult::Failed);
}
