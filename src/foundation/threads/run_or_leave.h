#pragma once

#include "foundation/person.h"

// For what a disc or a folder that doesn't answer may hold up for ever, such as opening a film. Most of it is done at
// once; for the rest there is a window, where the person can give up. The task's thread is left to itself then, so the
// task owns all that it uses. What it has to say is shown afterwards.
LTaskResult LRunOrLeave(LPerson& person, const std::string& title, std::function<LTaskResult(LTaskProgress&)> task);
