#include "foundation/programs/unzip.h"

#include "foundation/files/paths.h"
#include "foundation/programs/run_program.h"

using platform::Ended;

// unzip takes the names of archives and entries as patterns. It looks for a file whose name has wildcards, even escaped
// ones, under the escaped name, but finds it by a class of one character.
static std::string MakeArchivePattern(const std::string& path)
{
    const std::string name = LGetFileNameFromPath(path);
    if (name.find_first_of("*?[") == std::string::npos)
        return path;
    std::string pattern = path.substr(0, path.size() - name.size());
    for (char c : name) {
        if (std::string_view("*?[").find(c) != std::string_view::npos)
            pattern.append({'[', c, ']'});
        else if (c == '\\')
            pattern += "\\\\";
        else
            pattern += c;
    }
    return pattern;
}

static std::string MakeEntryPattern(std::string_view name)
{
    std::string pattern;
    for (char c : name) {
        if (std::string_view("*?[\\-").find(c) != std::string_view::npos)
            pattern += '\\';
        pattern += c;
    }
    return pattern;
}

static Ended Unzip(const std::string& archive, const std::string& entry, const std::string& folder,
    const platform::WaitReadable& wait = {})
{
    // A relative path could begin with "-" and would then be an option. Without a password on the command line, unzip
    // asks for that of an encrypted archive on the terminal.
    const std::string path = archive.starts_with('/') ? archive : "./" + archive;
    std::vector<std::string> arguments{"unzip", "-o", "-q", "-P", "", MakeArchivePattern(path)};
    if (!entry.empty())
        arguments.push_back(MakeEntryPattern(entry));
    arguments.insert(arguments.end(), {"-d", folder});
    return platform::run(arguments, {}, platform::Output::inherit, wait);
}

bool LUnzipFile(const std::string& archive, const std::string& folder)
{
    return Unzip(archive, "", folder).succeeded();
}

bool LUnzipFileEntry(const std::string& archive, const std::string& entry, const std::string& folder)
{
    return Unzip(archive, entry, folder).succeeded();
}

LTaskResult LExtractZipWithProgress(LTaskProgress& progress, const std::string& archive, const std::string& folder)
{
    progress.SetProgress(0);
    progress.SetText(LGetFileNameFromPath(archive), 0);
    const Ended ended = Unzip(archive, "", folder, LWaitWithTask(progress));
    if (ended.succeeded())
        return LTaskResult::Done;
    if (ended.how == Ended::cancelled)
        return LTaskResult::Cancelled;
    progress.ShowErrorF("File could not be extracted from Zip file: \"%s\"", archive);
    return LTaskResult::Failed;
}
