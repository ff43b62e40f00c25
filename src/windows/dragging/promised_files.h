#pragma once

#include "foundation/threads/task_progress.h"

#include <atomic>
#include <memory>
#include <string>
#include <vector>

class LPerson;

namespace platform {
struct Drag;
enum class Saving;
class View;
} // namespace platform

// Archive managers and some others hand over no files. They promise them, and write them once they know where to.

struct LPromise {
    std::string folder;           // where they arrive; empty when nothing is promised
    int process = 0;              // of the other program; 0 when it doesn't tell
    size_t open_files_before = 0; // which that program had open when nothing was asked of it yet
    std::shared_ptr<const std::atomic<platform::Saving>> saving = {};
    size_t count = 0; // of files; 0 when that program doesn't tell
};

// Has the other program write into a new folder, as soon as the drag has ended.
LPromise LAcceptPromisedFiles(const platform::Drag& drag);

// Fails when the other program gives up or ends in the middle. Not all tell when everything is written: then nothing
// grows any more, nobody is at work in the folder, and the archive is closed again.
LTaskResult LWaitForPromisedFiles(LTaskProgress& progress, const LPromise& promise);

// Lets the person choose where they are to lie, and waits until all have arrived.
LTaskResult LReceivePromisedFiles(platform::View* parent, const LPromise& promise, std::vector<std::string>& files);

// Some programs delete soon what was dragged out of them or opened from there. Copies take its place, and stay as long
// as promised files. False when the person doesn't wait for that.
bool LKeepPassingFiles(LPerson& person, std::vector<std::string>& files);
