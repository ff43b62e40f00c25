/*
 * A window for tests that writes down the calls it gets and can run an action for each. Most
 * overrides go through Note(), which records the name and then runs the action stored under it in
 * on. Commands are also kept by number. An action may delete the window, so nothing may touch a
 * member after Note() returns.
 */
#pragma once

#include "platform/ui/application.h"
#include "windows/window.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

// A window that notes what it is told, and does what a test has put in for each call.
class TestWindow : public LWindow {
public:
    std::vector<std::string> calls;
    std::vector<int32_t> commands;
    std::map<std::string, std::function<void()>> on;
    bool accepts = true; // OK and Cancel

    TestWindow() { platform::Application::shared(); }

    void Open(LWindow* parent)
    {
        CreateResizableWindow(200, 100, parent->ContentView());
        ShowModeless(parent, ShowAt::CentredOnParent, true);
    }

    void Open(int32_t width = 400, int32_t height = 300)
    {
        CreateResizableWindow(width, height, nullptr);
        ShowModeless(nullptr, ShowAt::CentredOnScreen, true);
    }

    // Counts whole names, and gives 0 for a call that never came.
    int32_t Count(const std::string& call) const { return int32_t(std::count(calls.begin(), calls.end(), call)); }

    void OnInitDialog() override { Note("init"); }
    void OnWindowReady() override { Note("ready"); }
    void OnDestroy() override { Note("destroy"); }
    void OnUpdate() override { Note("update"); }
    void OnActivate() override { Note("activate"); }
    void OnDeactivate() override { Note("deactivate"); }
    void OnMinimize() override { Note("minimize"); }
    void OnRestore() override { Note("restore"); }
    void OnHelp() override { Note("help"); }
    bool OnOK() override { return Answer("ok"); }
    bool OnCancel() override { return Answer("cancel"); }
    void OnCommand(int32_t command, int32_t extra) override
    {
        commands.push_back(command);
        // With an action set, the default handling in LWindow is skipped; the number is recorded
        // either way.
        if (on.contains("command"))
            Note("command"); // may delete this window
        else
            LWindow::OnCommand(command, extra);
    }

private:
    void Note(const std::string& call)
    {
        calls.push_back(call);
        if (const auto action = on.find(call); action != on.end())
            std::function<void()>(action->second)(); // a copy: the window may go
    }

    bool Answer(const std::string& call)
    {
        // Read before Note(), whose action may delete the window. A change the action makes to
        // accepts therefore counts only from the next call.
        const bool answer = accepts;
        Note(call);
        return answer;
    }
};
