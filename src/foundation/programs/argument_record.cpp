/*
 * Packs a command line into a record of fixed size, unpacks it again, and moves such records over
 * a socket as plain memory.
 */
#include "foundation/programs/argument_record.h"

#include <algorithm>
#include <cstring>

std::optional<LArgumentRecord> LMakeArgumentRecord(const std::vector<std::string>& arguments)
{
    if (arguments.size() > LArgumentRecord::kMostArguments)
        return std::nullopt;
    LArgumentRecord record;
    for (const std::string& argument : arguments) {
        // The slot needs a byte for the closing zero: 259 characters fit, 260 don't.
        if (argument.size() >= LArgumentRecord::kSlotSize)
            return std::nullopt;
        std::strcpy(record.arguments[record.count++], argument.c_str());
    }
    return record;
}

std::vector<std::string> LGetRecordArguments(const LArgumentRecord& record)
{
    std::vector<std::string> arguments;
    // A record that came over a connection may hold any count, so it is held to 0 to 128. For the
    // same reason strnlen ends at the slot's end when there is no closing zero.
    const int count = std::clamp(record.count, 0, LArgumentRecord::kMostArguments);
    for (int i = 0; i < count; ++i)
        arguments.emplace_back(record.arguments[i], strnlen(record.arguments[i], LArgumentRecord::kSlotSize));
    return arguments;
}

LTaskResult LSendArgumentRecord(LTaskProgress& progress, LSocket& connection, const LArgumentRecord& record)
{
    // The memory can go out as it is: 4 bytes of count and 128 x 260 of text make 33284, without
    // padding.
    return connection.Write(progress, {reinterpret_cast<const char*>(&record), sizeof record}, 50'000);
}

LTaskResult LReceiveArgumentRecord(LTaskProgress& progress, LSocket& connection, LArgumentRecord& record)
{
    return connection.ReadExactly(progress, {reinterpret_cast<char*>(&record), sizeof record}, 10'000);
}
