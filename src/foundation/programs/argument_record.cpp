#include "foundation/programs/argument_record.h"

#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstring>
#include <filesystem>

static bool IsOption(const std::string& argument)
{
    return argument.starts_with('-');
}

// An image to write doesn't exist yet.
static bool NamesFile(const std::string& previous, const std::string& argument)
{
    for (const char* option : {"-type", "-label", "-copies", "-normalize"}) {
        if (previous == option)
            return false;
    }
    const std::string extension = LStrToLower(LGetFileExtension(argument));
    return !argument.empty() && !IsOption(argument) &&
           (LFileExists(argument) || extension == ".iso" || extension == ".img");
}

static std::vector<std::string> WithAbsolutePaths(std::vector<std::string> arguments)
{
    for (size_t i = 1; i < arguments.size(); ++i) {
        std::error_code no_folder;
        if (NamesFile(arguments[i - 1], arguments[i]))
            arguments[i] = std::filesystem::absolute(arguments[i], no_folder);
    }
    return arguments;
}

static LArgumentRecord MakeRecord(std::span<const std::string> arguments)
{
    LArgumentRecord record;
    for (const std::string& argument : arguments)
        std::strcpy(record.arguments[record.count++], argument.c_str());
    return record;
}

bool LMakeArgumentRecords(
    const std::vector<std::string>& given, std::vector<LArgumentRecord>& records, std::string& refusal)
{
    const std::vector<std::string> arguments = WithAbsolutePaths(given);
    const auto too_long = std::find_if(arguments.begin(), arguments.end(),
        [](const std::string& argument) { return argument.size() >= LArgumentRecord::kSlotSize; });
    if (too_long != arguments.end()) {
        refusal = LFormat("Orvelle is running already, and this is too long to be handed to it: \"%s\"", *too_long);
        return false;
    }
    if (arguments.size() <= LArgumentRecord::kMostArguments) {
        records = {MakeRecord(arguments)};
        return true;
    }

    // Only a plain list of files means the same in parts.
    const std::string show = "-show";
    const std::span files = std::span(arguments).subspan(arguments[1] == show ? 2 : 1);
    if (std::any_of(files.begin(), files.end(), IsOption)) {
        refusal = "Orvelle is running already, and these are too many arguments to be handed to it. "
                  "Write the files into a text file, one a line, and name it after -list.";
        return false;
    }
    records.clear();
    constexpr size_t kFilesInRecord = LArgumentRecord::kMostArguments - 2;
    for (size_t first = 0; first < files.size(); first += kFilesInRecord) {
        std::vector<std::string> part{arguments[0], show};
        const std::span some = files.subspan(first, std::min(kFilesInRecord, files.size() - first));
        part.insert(part.end(), some.begin(), some.end());
        records.push_back(MakeRecord(part));
    }
    return true;
}

std::vector<std::string> LGetRecordArguments(const LArgumentRecord& record)
{
    std::vector<std::string> arguments;
    const int count = std::clamp(record.count, 0, LArgumentRecord::kMostArguments);
    for (int i = 0; i < count; ++i)
        arguments.emplace_back(record.arguments[i], strnlen(record.arguments[i], LArgumentRecord::kSlotSize));
    return arguments;
}

LTaskResult LSendArgumentRecord(LTaskProgress& progress, LSocket& connection, const LArgumentRecord& record)
{
    return connection.Write(progress, {reinterpret_cast<const char*>(&record), sizeof record}, 50'000);
}

LTaskResult LReceiveArgumentRecord(LTaskProgress& progress, LSocket& connection, LArgumentRecord& record)
{
    return connection.ReadExactly(progress, {reinterpret_cast<char*>(&record), sizeof record}, 10'000);
}
