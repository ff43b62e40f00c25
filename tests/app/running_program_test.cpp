#include "app/running_program.h"

#include "foundation/programs/argument_record.h"
#include "foundation/programs/pipe_listener.h"
#include "foundation/system/system_info.h"
#include "support/desktop.h"
#include "support/temporary_folder.h"
#include "windows/unattended.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

constexpr const char* kEditor = "OrvTestEditor";

// Another program of ours, which takes one file.
class Editor : public LPipeListener {
public:
    ~Editor() override { Close(); }
    std::vector<std::string> arguments;

private:
    void OnConnection(platform::Descriptor connection) override
    {
        LNullTaskProgress progress;
        LSocket socket(std::move(connection));
        LArgumentRecord record;
        if (LReceiveArgumentRecord(progress, socket, record) == LTaskResult::Done)
            arguments = LGetRecordArguments(record);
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
    std::filesystem::copy("/bin/sleep", program);
    ASSERT_EQ(system((program + " 1 &").c_str()), 0);
    ASSERT_TRUE(desktop::waitUntil([] { return LIsProcessRunning(kEditor); }));
    EXPECT_TRUE(HandFileToRunningProgram(nullptr, kEditor, file, true, "Edit"));
    EXPECT_FALSE(LIsProcessRunning(kEditor));
    editor.Close();
    EXPECT_THAT(editor.arguments, testing::ElementsAre(kEditor, file));
    LSetUnattended(false);
}
