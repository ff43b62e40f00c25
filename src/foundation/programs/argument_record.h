#pragma once

#include "foundation/network/socket.h"

#include <optional>
#include <string>
#include <vector>

// How a program hands its command line to one that runs already: as records of this fixed form, which our other
// programs speak too.
struct LArgumentRecord {
    static constexpr int kMostArguments = 128;
    static constexpr size_t kSlotSize = 260;

    int32_t count = 0;
    char arguments[kMostArguments][kSlotSize] = {}; // the program's path or name first
};
static_assert(sizeof(LArgumentRecord) == 33284);

// None when the command line doesn't fit. The receiver has another working folder, so files need absolute paths.
std::optional<LArgumentRecord> LMakeArgumentRecord(const std::vector<std::string>& arguments);

std::vector<std::string> LGetRecordArguments(const LArgumentRecord& record);

LTaskResult LSendArgumentRecord(LTaskProgress& progress, LSocket& connection, const LArgumentRecord& record);

// Fails at the connection's end, and when nothing comes for ten seconds.
LTaskResult LReceiveArgumentRecord(LTaskProgress& progress, LSocket& connection, LArgumentRecord& record);
