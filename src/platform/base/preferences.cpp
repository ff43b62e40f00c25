#include "platform/base/preferences.h"

#include "platform/base/files.h"
#include "platform/base/folders.h"

#include <cerrno>
#include <fcntl.h>
#include <memory>
#include <mutex>
#include <sys/stat.h>

namespace platform {

namespace {

using Values = std::map<std::string, std::string>;

// A line "key=value" for each value, which the user can read and change. A backslash marks what would end a key or a
// line.
std::string escaped(const std::string& text, bool is_key)
{
    std::string out;
    for (char c : text) {
        if (c == '\\' || c == '\n' || (is_key && c == '='))
            out += '\\';
        out += c == '\n' ? 'n' : c;
    }
    return out;
}

std::string toText(const Values& values)
{
    std::string text;
    for (const auto& [key, value] : values)
        text += escaped(key, true) + "=" + escaped(value, false) + "\n";
    return text;
}

Values fromText(std::string_view text)
{
    Values values;
    std::string key;
    std::string value;
    std::string* part = &key;
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        if (c == '\\' && i + 1 < text.size()) {
            ++i;
            *part += text[i] == 'n' ? '\n' : text[i];
        } else if (c == '=' && part == &key) {
            part = &value;
        } else if (c == '\n') {
            if (part == &value)
                values[key] = value;
            key.clear();
            value.clear();
            part = &key;
        } else {
            *part += c;
        }
    }
    return values;
}

using Changes = std::map<std::string, std::optional<std::string>>; // without a value: the key goes

void makeChanges(Values& values, const Changes& changes)
{
    for (const auto& [key, value] : changes) {
        if (value)
            values[key] = *value;
        else
            values.erase(key);
    }
}

// What a file held when it was last read. It stays open, so that no later file can have the same number.
struct Known {
    Descriptor file;
    struct stat facts = {};
    std::shared_ptr<const Values> values;
    // On a full disk, or in a folder of root's. They count for this run, in which the person may choose another disk.
    Changes unsaved;
};

std::mutex known_lock;

Known& knownOf(const std::string& path)
{
    static std::map<std::string, Known>& all = *new std::map<std::string, Known>; // threads may outlive main
    return all[path];
}

bool isUnchanged(const struct stat& a, const struct stat& b)
{
    return a.st_dev == b.st_dev && a.st_ino == b.st_ino && a.st_size == b.st_size &&
           a.st_mtim.tv_sec == b.st_mtim.tv_sec && a.st_mtim.tv_nsec == b.st_mtim.tv_nsec;
}

bool read(int file, std::string& out)
{
    char block[8192];
    ssize_t count;
    while ((count = ::read(file, block, sizeof block)) > 0 || (count < 0 && errno == EINTR))
        out.append(block, std::max<ssize_t>(count, 0));
    return count == 0;
}

// Null when the file is there but can't be read.
std::shared_ptr<const Values> load(const std::string& path)
{
    const std::lock_guard guard(known_lock);
    Known& known = knownOf(path);
    struct stat now;
    if (known.file && stat(path.c_str(), &now) == 0 && isUnchanged(now, known.facts))
        return known.values;

    known.file.reset(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!known.file && errno != ENOENT)
        return nullptr;
    std::string text;
    if (known.file && (fstat(known.file.number(), &known.facts) != 0 || !read(known.file.number(), text))) {
        known.file.reset();
        return nullptr;
    }
    Values values = fromText(text + "\n"); // an editor may have left the last line open
    makeChanges(values, known.unsaved);
    known.values = std::make_shared<Values>(std::move(values));
    return known.values;
}

// When the file can't be read, what this run has set counts alone.
std::shared_ptr<const Values> loadOrUnsaved(const std::string& path)
{
    if (std::shared_ptr<const Values> values = load(path))
        return values;
    const std::lock_guard guard(known_lock);
    Values values;
    makeChanges(values, knownOf(path).unsaved);
    return std::make_shared<Values>(std::move(values));
}

bool isAllSaved(const std::string& path)
{
    const std::lock_guard guard(known_lock);
    return knownOf(path).unsaved.empty();
}

// On a Windows share there is no file for a moment, in which other threads would read that nothing is set.
bool replace(const std::string& path, const std::string& text)
{
    const std::lock_guard guard(known_lock);
    return replaceAtomically(path, text, 0600);
}

void noteUnsaved(const std::string& path, const Changes& changes)
{
    const std::lock_guard guard(known_lock);
    Known& known = knownOf(path);
    known.file.reset(); // to be read again
    for (const auto& [key, value] : changes)
        known.unsaved[key] = value;
}

void noteAllSaved(const std::string& path)
{
    const std::lock_guard guard(known_lock);
    knownOf(path).unsaved.clear();
}

std::string folder()
{
    return configFolder() + "/tavrinsoftware";
}

std::string pathOf(const std::string& domain)
{
    return folder() + "/" + domain;
}

bool change(const std::string& domain, const Changes& changes)
{
    const std::string path = pathOf(domain);
    createFolders(folder(), 0700);
    const Descriptor lock = lockForChange(path);
    const std::shared_ptr<const Values> old = load(path);
    if (!old) {
        noteUnsaved(path, changes);
        return false;
    }
    Values values = *old;
    makeChanges(values, changes);
    if (values == *old && isAllSaved(path))
        return true;
    const bool is_saved = lock && replace(path, toText(values));
    is_saved ? noteAllSaved(path) : noteUnsaved(path, changes);
    return is_saved;
}

} // namespace

std::optional<std::string> preference(const std::string& domain, const std::string& key)
{
    const std::shared_ptr<const Values> values = loadOrUnsaved(pathOf(domain));
    const auto found = values->find(key);
    return found == values->end() ? std::nullopt : std::optional(found->second);
}

bool setPreference(const std::string& domain, const std::string& key, const std::string& value)
{
    return setPreferences(domain, {{key, value}});
}

bool setPreferences(const std::string& domain, const std::map<std::string, std::string>& values)
{
    return change(domain, {values.begin(), values.end()});
}

bool removePreference(const std::string& domain, const std::string& key)
{
    return change(domain, {{key, std::nullopt}});
}

std::vector<std::string> preferenceKeys(const std::string& domain)
{
    const std::shared_ptr<const Values> values = loadOrUnsaved(pathOf(domain));
    std::vector<std::string> keys;
    for (const auto& entry : *values)
        keys.push_back(entry.first);
    return keys;
}

} // namespace platform
