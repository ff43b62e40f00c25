#pragma once

#include "foundation/network/socket.h"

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

// The records for a command line. The receiver has another working folder, so files get absolute paths. Files that
// don't fit into one record follow in more, each for a command line that shows the window and adds them. False when
// something can't be handed over; refusal then tells the person what.
bool LMakeArgumentRecords(
    const std::vector<std::string>& arguments, std::vector<LArgumentRecord>& records, std::string& refusal);

std::vector<std::string> LGetRecordArguments(const LArgumentRecord& record);

LTaskResult LSendArgumentRecord(LTaskProgress& progress, LSocket& connection, const LArgumentRecord& record);

// Fails at the connection's end, and when nothing comes for ten seconds.
LTaskResult LReceiveArgumentRecord(LTaskProgress& progress, LSocket& connection, LArgumentRecord& record);
