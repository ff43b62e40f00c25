/*
 * Checks how commands and events travel from a view to its window and to the handler attached to
 * that window, on the main thread and from workers. A view can carry a command in a slot, a posted
 * command climbs through the parent views, and an event goes to the attached handler. Posted
 * commands arrive only when events are handled, so tests call handleEvents() or run the loop
 * before they look. TestWindow records the commands, Events the other events.
 */
#include "windows/command_routing.h"

#include "foundation/threads/thread.h"
#include "support/desktop.h"
#include "windows/test_window.h"
#include "windows/event_pump.h"
#include "windows/window_events.h"

#include <atomic>
#include <gmock/gmock.h>
#include <memory>

namespace {

using testing::ElementsAre;

// Records each event with its two values, then runs the action if a test has set one.
class Events : public LInterWinMessageHandler {
public:
    std::vector<std::vector<int64_t>> events;
    std::function<void()> action;

    void OnEvent(int32_t event, int64_t data1, int64_t data2) override
    {
        events.push_back({event, data1, data2});
        if (action)
            action();
    }
};

std::shared_ptr<platform::View> AddViewIn(platform::View& parent)
{
    auto view = std::make_shared<platform::View>();
    parent.addSubview(view);
    return view;
}

TEST(Routing, AViewSendsTheCommandOfItsSlot)
{
    TestWindow window;
    window.Open();
    desktop::handleEvents();
    window.commands.clear();
    window.calls.clear();
    const auto view = AddViewIn(*window.ContentView());
    EXPECT_EQ(getCommandId(*view, LCommandKeyClick), kNoCommand);
    EXPECT_FALSE(sendCommandWithKey(*view, LCommandKeyClick, &window));
    EXPECT_THAT(window.commands, ElementsAre());
    EXPECT_EQ(window.Count("update"), 1) << "an empty slot still refreshes the window";
    // 0 is a valid command in a slot; an empty slot is told apart by kNoCommand.
    setCommandId(*view, 0, LCommandKeyClick);
    EXPECT_TRUE(sendCommandWithKey(*view, LCommandKeyClick, LGetOwnerWindow(view.get())));
    EXPECT_THAT(window.commands, ElementsAre(0));

    view->removeFromSuperview();
    // The slot is still set and a window is passed, but a view outside any window sends nothing.
    EXPECT_FALSE(sendCommandWithKey(*view, LCommandKeyClick, &window));
}

TEST(Routing, CommandsRiseToAWindowThatTakesEvents)
{
    TestWindow window;
    window.Open();
    desktop::handleEvents();
    window.commands.clear();
    const auto outer = AddViewIn(*window.ContentView());
    const auto inner = AddViewIn(*outer);
    // No handler is attached yet, so this command is dropped and doesn't turn up later either.
    postCommand(*inner, 5);
    desktop::handleEvents();
    EXPECT_THAT(window.commands, ElementsAre());
    Events events;
    events.Attach(&window);
    postCommand(*inner, 6);
    // Unlike a 0 in a slot, a posted 0 isn't delivered.
    postCommand(*inner, 0);
    desktop::handleEvents();
    EXPECT_THAT(window.commands, ElementsAre(6));
}

TEST(Routing, EventsReachTheHandlerOfTheirWindow)
{
    TestWindow window;
    window.Open();
    desktop::handleEvents();
    window.commands.clear();
    EXPECT_FALSE(LSendEventToView(window.ContentView(), 1, 2, 3));
    Events events;
    EXPECT_TRUE(events.Attach(&window));
    EXPECT_TRUE(LSendEventToView(window.ContentView(), 1, 2, 3));
    EXPECT_THAT(events.events, ElementsAre(ElementsAre(1, 2, 3)));
    // A command event ends in the window's OnCommand(), with the first value as the command.
    EXPECT_TRUE(LSendEventToView(window.ContentView(), kCommandEvent, 8, 9));
    EXPECT_THAT(window.commands, ElementsAre(8));
    events.Detach();
    EXPECT_FALSE(LSendEventToView(window.ContentView(), 1, 2, 3));
}

TEST(Routing, AtMost1024WindowsTakeEvents)
{
    // The LWindow constructor runs before the body of TestWindow creates the application, so one
    // window is made ahead of the others.
    TestWindow needs_an_application;
    std::vector<TestWindow> windows(1025);
    std::vector<Events> events(1025);
    for (size_t i = 0; i < windows.size(); ++i)
        EXPECT_EQ(events[i].Attach(&windows[i]), i < 1024) << i;
    // Detaching frees a place, which the window refused before can then take.
    events[0].Detach();
    EXPECT_TRUE(events[1024].Attach(&windows[1024]));
}

class Worker : public LThread {
public:
    explicit Worker(std::function<void(LThread&)> work) : m_work(std::move(work)) {}
    // The thread must end here: m_work is destroyed before the base class, and Run() uses it.
    ~Worker() override { StopAndWait(); }

private:
    void Run() override { m_work(*this); }
    std::function<void(LThread&)> m_work;
};

TEST(RoutingThreads, WorkersPostWhileWindowsClose)
{
    TestWindow needs_an_application;
    std::atomic<int> posted = 0;
    int handled = 0;
    for (int round = 0; round < 20; ++round) {
        auto window = std::make_unique<TestWindow>();
        Events events;
        window->Open();
        events.Attach(window.get());
        std::vector<std::unique_ptr<Worker>> workers;
        for (int i = 0; i < 4; ++i) {
            // The address is copied while the window is open, so the workers go on using it after
            // the view has gone.
            workers.push_back(std::make_unique<Worker>([&, view = window->Address()](LThread& worker) {
                while (!worker.IsCancelled()) {
                    window->PostCommand(42);
                    LPostCommandToView(view, 43, 0);
                    LSendEventToView(view, 1, 2, 3, worker);
                    ++posted;
                }
            }));
            workers.back()->Start();
        }
        const int before = posted;
        LRunLoopWaitUntil([&] { return posted > before + 8; }, 5000);
        // Destroy() closes the window but keeps the object, so the workers can still call
        // PostCommand() on it.
        window->Destroy();
        LRunLoopWaitUntil([&] { return posted > before + 16; }, 100);
        // Ends and joins the workers before the window object they use is deleted.
        workers.clear();
        handled += int(window->commands.size());
        window.reset();
        desktop::handleEvents();
    }
    EXPECT_GT(handled, 0);
}

TEST(RoutingThreads, AWorkerWaitsForTheHandlerOrItsOwnEnd)
{
    TestWindow window;
    window.Open();
    Events events;
    events.Attach(&window);
    // -1 means no answer yet; 1 is handled and 0 is dropped.
    std::atomic<int> answer = -1;
    Worker worker([&, view = window.Address()](LThread& thread) { answer = LSendEventToView(view, 1, 2, 3, thread); });
    worker.Start();
    EXPECT_TRUE(LRunLoopWaitUntil([&] { return answer >= 0; }, 5000));
    EXPECT_EQ(answer, 1);
    EXPECT_EQ(events.events.size(), 1u);

    // The main thread waits for the worker: the event is dropped instead of both waiting for ever.
    answer = -1;
    worker.Start();
    // The main thread blocks here and can't run the handler, so only the cancelled worker can end
    // the wait.
    worker.StopAndWait();
    EXPECT_EQ(answer, 0);
    // The dropped event must not arrive late: the count stays at 1.
    desktop::handleEvents();
    EXPECT_EQ(events.events.size(), 1u);
}

} // namespace
