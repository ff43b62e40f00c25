/*
 * Finds installed applications by file name or title and builds the command lines that start them
 * with files. Entries are read from disk again for each question, and nothing is shared between
 * calls. A command goes through three steps in a fixed order: unescape undoes the escapes of the
 * file, splitCommand undoes the quoting, and fillIn puts files in place of the codes.
 * entryCommandFor works the other way round, so what it returns has to come through the first two
 * steps as the plain path.
 */
#include "platform/base/desktop_entries.h"

#include "platform/base/folders.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

namespace platform {

namespace fs = std::filesystem;

using Entry = std::map<std::string, std::string>;

// An unknown escape keeps its backslash, as does one at the very end: the quoting in "Exec" has
// backslashes of its own, which splitCommand still has to see.
static std::string unescape(std::string_view text)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '\\' || i + 1 == text.size()) {
            result += text[i];
            continue;
        }
        switch (text[++i]) {
        case 's':
            result += ' ';
            break;
        case 'n':
            result += '\n';
            break;
        case 't':
            result += '\t';
            break;
        case 'r':
            result += '\r';
            break;
        case '\\':
            result += '\\';
            break;
        default:
            result += {'\\', text[i]};
        }
    }
    return result;
}

// The keys of the group "Desktop Entry"; those of actions and extensions follow in groups of their own.
static Entry readEntry(const std::string& path)
{
    Entry entry;
    std::ifstream file(path);
    bool in_group = false;
    for (std::string line; std::getline(file, line);) {
        if (line.starts_with('['))
            in_group = line == "[Desktop Entry]";
        const size_t equals = line.find('=');
        if (!in_group || equals == std::string::npos || line.starts_with('#'))
            continue;
        const size_t key_end = line.find_last_not_of(' ', equals - 1);
        // With nothing but blanks after the "=" the search gives npos, and substr would throw
        // beyond the end. The line's size makes the value empty instead.
        const size_t value = std::min(line.find_first_not_of(' ', equals + 1), line.size());
        // emplace keeps the first value when a key comes twice.
        entry.emplace(line.substr(0, key_end + 1), unescape(std::string_view(line).substr(value)));
    }
    return entry;
}

// Not const, because operator[] adds a missing key with an empty value. A file that couldn't be
// read has no "Type" and so fails here without a check of its own.
static bool canStart(Entry& entry)
{
    return entry["Type"] == "Application" && entry["Hidden"] != "true" && !entry["Exec"].empty() &&
           (entry["TryExec"].empty() || !findProgram(entry["TryExec"]).empty());
}

static std::vector<std::string> entryFolders()
{
    // The order matters: the first folder with a match wins, so this one goes before the system's.
    std::vector<std::string> folders{dataFolder() + "/applications"};
    const char* system = std::getenv("XDG_DATA_DIRS");
    std::istringstream list(system && *system ? system : "/usr/local/share:/usr/share");
    for (std::string folder; std::getline(list, folder, ':');)
        folders.push_back(folder + "/applications");
    return folders;
}

static std::string findEntryByTitle(const std::string& title)
{
    for (const std::string& folder : entryFolders()) {
        // With an error code a folder that doesn't exist is simply empty; without one the iterator
        // would throw.
        std::error_code missing;
        for (const fs::directory_entry& file : fs::directory_iterator(folder, missing)) {
            if (file.path().extension() != ".desktop")
                continue;
            Entry entry = readEntry(file.path());
            if (entry["Name"] == title && canStart(entry))
                return file.path();
        }
    }
    return "";
}

std::string findApplication(const std::string& name)
{
    // A slash would lead out of the folders that are searched.
    if (name.empty() || name.find('/') != std::string::npos)
        return "";
    for (const std::string& folder : entryFolders()) {
        const std::string path = folder + "/" + name + ".desktop";
        Entry entry = readEntry(path);
        if (canStart(entry))
            return path;
    }
    // Comes after the file names because it may have to read every entry in all the folders.
    const std::string entry = findEntryByTitle(name);
    return entry.empty() ? findProgram(name) : entry;
}

std::string applicationTitle(const std::string& path)
{
    const std::string title = readEntry(path)["Name"];
    return title.empty() ? fs::path(path).stem().string() : title;
}

// Splits at blanks outside double quotes; a backslash inside them takes the next character as it is.
static Arguments splitCommand(std::string_view command)
{
    Arguments words;
    bool in_word = false;
    bool in_quotes = false;
    for (size_t i = 0; i < command.size(); ++i) {
        const char c = command[i];
        if (c == ' ' && !in_quotes) {
            in_word = false;
            continue;
        }
        // Kept apart from the word's text, so that a pair of quotes with nothing between them
        // starts a word, too.
        if (!std::exchange(in_word, true))
            words.emplace_back();
        if (c == '"')
            in_quotes = !in_quotes;
        else if (c == '\\' && in_quotes && i + 1 < command.size())
            words.back() += command[++i];
        else
            words.back() += c;
    }
    return words;
}

// Fills in what "%" stands for inside a word: "%f" and "%u" a file, "%%" itself, anything else nothing that we have.
static std::string fillIn(std::string_view word, const std::string& file)
{
    std::string result;
    for (size_t i = 0; i < word.size(); ++i) {
        if (word[i] != '%' || i + 1 == word.size())
            result += word[i];
        else if (const char code = word[++i]; code == '%')
            result += '%';
        else if (std::string_view("fFuU").find(code) != std::string_view::npos)
            result += file;
    }
    return result;
}

static Arguments entryCommand(const std::string& path, const Arguments& files)
{
    Entry entry = readEntry(path);
    if (!canStart(entry))
        return {};
    Arguments command;
    bool placed = false;
    for (const std::string& word : splitCommand(entry["Exec"])) {
        // Alone, a code becomes all the files, each an argument of its own. Inside a word, as in
        // "--open=%f", there is room only for the first.
        if (word == "%f" || word == "%F" || word == "%u" || word == "%U") {
            command.insert(command.end(), files.begin(), files.end());
            placed = true;
        } else if (const std::string filled = fillIn(word, files.empty() ? "" : files[0]); !filled.empty()) {
            // A lone "%i" comes out empty and doesn't get here; the program would otherwise
            // receive an empty argument.
            command.push_back(filled);
        }
    }
    if (!placed)
        command.insert(command.end(), files.begin(), files.end());
    return command;
}

Arguments applicationCommand(const std::string& path, const Arguments& files)
{
    if (path.ends_with(".desktop"))
        return entryCommand(path, files);
    Arguments command{path};
    command.insert(command.end(), files.begin(), files.end());
    return command;
}

// In quotes, and every backslash once more for the file.
std::string entryCommandFor(const std::string& program)
{
    std::string command = "\"";
    for (const char c : program) {
        // Where char is signed, the bytes of letters beyond ASCII are negative; without the cast
        // they would count as control characters.
        if (c == '%' || uint8_t(c) < ' ')
            return "";
        // Four in the file become two in unescape and one in splitCommand. Likewise "$" is written
        // with two backslashes, of which unescape leaves one and splitCommand none.
        if (c == '\\')
            command += R"(\\\\)";
        else if (c == '"' || c == '`' || c == '$')
            command += std::string(R"(\\)") + c;
        else
            command += c;
    }
    return command + "\"";
}

} // namespace platform
