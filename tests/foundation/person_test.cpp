#include "foundation/person.h"

#include "foundation/threads/threaded_task.h"
#include "platform/base/loop.h"

#include <gtest/gtest.h>

TEST(Nobody, RunsTasksWhoseWorkersWaitForTheMainThread)
{
    LNobody script;
    bool was_reached = false;
    const LTaskResult result =
        script.Watch({.title = "", .run = [&](LTaskProgress& progress) {
                          return LRunThreaded(progress, [&](LTaskProgress&) {
                              LSignalObject answered;
                              platform::post([&] {
                                  was_reached = true;
                                  answered.Set();
                              });
                              return answered.Wait(10000) ? LTaskResult::Done : LTaskResult::Failed;
                          });
                      }});
    EXPECT_EQ(result, LTaskResult::Done);
    EXPECT_TRUE(was_reached);
}

TEST(Nobody, CancelsTheTaskThatRunsAndThoseToCome)
{
    LNobody script;
    const platform::Token timer = platform::timer(10, [&script] { script.Cancel(); });
    const auto wait = [](LTaskProgress& progress) {
        return progress.Wait(10000) ? LTaskResult::Cancelled : LTaskResult::Done;
    };
    EXPECT_EQ(script.Watch({.title = "", .run = wait}), LTaskResult::Cancelled);
    EXPECT_EQ(script.Watch({.title = "", .run = wait}), LTaskResult::Cancelled);
}
