/*
 * Checks how a file is handed to another running program and how its end is waited for. A pipe
 * listener plays that program's receiving side, while a renamed copy of sleep is the process that
 * can be found by name. The call must fail while neither exists; later the listener takes the
 * arguments, waits and kills the process.
 */
#include "app/running_program.h"

#include "foundation/programs/argument_record.h"
#include "foundation/programs/pipe_listener.h"
#include "foundation/system/system_info.h"
#include "foundation/system/unattended.h"
#include "platform/base/child_process.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"

#include <filesystem>
#include <gmock/gmock.h>
#include <thread>

namespace {

constexpr const char* kEditor = "OrvTestEditor";

// Another program of ours, which takes one file.
class Editor : public LPipeListener {
public:
    // Closes while the members that OnConnection uses still exist; the base destructor would come
    // too late.
    ~Editor() override { Close(); }
    std::vector<std::string> arguments;
    platform::ChildProcess program;

private:
    void OnConnection(platform::Descriptor connection) override
    {
        LNullTaskProgress progress;
        LSocket socket(std::move(connection));
        LArgumentRecord record;
        if (LReceiveArgumentRecord(progress, socket, record) == LTaskResult::Done)
            arguments = LGetRecordArguments(record);
        // Without this delay, a call that returned right after sending could find the process
        // already gone and seem to have waited.
        std::this_thread::sleep_for(std::chrono::milliseconds(300)); // the person edits the file
        program.kill();
    }
};

} // namespace

TEST(RunningProgram, TakesAFileAndIsWaitedFor)
{
    LSetUnattended(true); // shows no progress window
    const TemporaryFolder folder;
    const std::string file = folder / "song.wav", program = folder / kEditor;
    EXPECT_FALSE(HandFileToRunningProgram(nullptr, kEditor, file, true, "Edit"));

    Editor editor;
    platform::Descriptor other;
    ASSERT_TRUE(editor.Open(kEditor, other));
    editor.Start();
    // The copy bears the name kEditor, by which LIsProcessRunning looks for it.
    std::filesystem::copy("/bin/sleep", program);
    ASSERT_TRUE(editor.program.start({program, "60"}));
    ASSERT_TRUE(desktop::waitUntil([] { return LIsProcessRunning(kEditor); }));
    EXPECT_TRUE(HandFileToRunningProgram(nullptr, kEditor, file, true, "Edit"));
    EXPECT_FALSE(LIsProcessRunning(kEditor));
    editor.Close();
    EXPECT_THAT(editor.arguments, testing::ElementsAre(kEditor, file));
    LSetUnattended(false);
}
