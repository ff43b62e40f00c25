#pragma once

#include "foundation/person.h"
#include "foundation/threads/threaded_task.h"

#include <memory>
#include <optional>
#include <type_traits>
#include <utility>

// For what a disc or a folder that doesn't answer may hold up for ever, such as opening a film. Most of it is done at
// once; for the rest there is a window, where the person can give up. The task's thread is left to itself then, so the
// task owns all that it uses. What it has to say is shown afterwards.
LTaskResult LRunOrLeave(LPerson& person, const std::string& title, std::function<LTaskResult(LTaskProgress&)> task);

// What a function finds out as a task; run runs it.
template<class Run, class Find>
std::optional<std::invoke_result_t<Find, LTaskProgress&>> LFindByRunning(Run run, Find find)
{
    const auto found = std::make_shared<std::invoke_result_t<Find, LTaskProgress&>>();
    const auto task = [found, find](LTaskProgress& progress) {
        *found = find(progress);
        return LTaskResult::Done;
    };
    if (run(task) != LTaskResult::Done)
        return std::nullopt;
    return std::move(*found);
}

// Nothing when the person has given up.
template<class Find>
auto LFindOrLeave(LPerson& person, const std::string& title, Find find)
{
    return LFindByRunning([&](const auto& task) { return LRunOrLeave(person, title, task); }, find);
}
template<class Find>
auto LFindOrLeave(LTaskProgress& progress, Find find)
{
    return LFindByRunning([&](const auto& task) { return LRunOrLeave(progress, task); }, find);
}
