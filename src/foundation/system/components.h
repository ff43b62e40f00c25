#pragma once

#include "foundation/threads/task_progress.h"

#include <string>
#include <string_view>

// Libraries and programs that Orvelle uses when they are there: "ffmpeg", "lame", "unzip" and others. They are looked
// up each time, so what the person installs is found without a restart.

// The library to load or the program to run. False when it isn't installed; package then names what brings it.
bool LGetComponentPath(std::string_view component, std::string& path, std::string* package = nullptr);

// The same for a task that can't go on without the component: when it is missing, it is fetched from the maker's server
// if that has it (see component_download.h), else the task's ShowError tells which package to install.
bool LEnsureComponent(LTaskProgress& progress, std::string_view component, std::string& path);

std::string LDescribeMissingComponent(std::string_view component, std::string_view package);

// Why something that needs this library has failed: it is missing or can't be opened. Empty when it isn't to blame.
std::string LExplainMissingComponent(std::string_view component);

// What opens and writes films asks this first.
bool EnsureFFmpegComponent(LTaskProgress& progress);
bool IsFFmpegComponentPresent(); // tells nobody
