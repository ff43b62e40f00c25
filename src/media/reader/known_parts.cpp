/*
 * Keeps one map, shared by all threads behind one lock, from a path to what is known of the file
 * there. Remembering stores the file's state beside the knowledge. Recalling takes the state anew
 * and passes the knowledge on only if both are equal.
 */
#include "media/reader/known_parts.h"

#include "foundation/files/file_state.h"
#include "foundation/threads/lock.h"

namespace {

struct KnownFile {
    FileState state;
    std::vector<FilmClock::Part> parts = {};
    KeyPictures key_pictures = {};
};

struct KnownFiles {
    LLockObject lock;
    std::map<std::string, KnownFile> files;
};

KnownFiles& Known()
{
    static KnownFiles& known = *new KnownFiles; // threads may still read films when the program ends
    return known;
}

// Replaces the whole entry, so parts and key pictures of one path don't add up.
void Remember(const std::string& path, KnownFile file)
{
    std::lock_guard guard(Known().lock);
    Known().files.insert_or_assign(path, std::move(file));
}

KnownFile Recall(const std::string& path)
{
    std::lock_guard guard(Known().lock);
    const auto known = Known().files.find(path);
    const FileState state(path);
    // Even the fresh entry has key pictures with the place {0, 0}, which FindBefore needs.
    return known != Known().files.end() && known->second.state == state ? known->second : KnownFile{state};
}

} // namespace

void RememberParts(const std::string& path, const std::vector<FilmClock::Part>& parts)
{
    Remember(path, {.state = FileState(path), .parts = parts});
}

std::vector<FilmClock::Part> RecallParts(const std::string& path)
{
    return Recall(path).parts;
}

void RememberKeyPictures(const std::string& path, const KeyPictures& pictures)
{
    Remember(path, {.state = FileState(path), .key_pictures = pictures});
}

KeyPictures RecallKeyPictures(const std::string& path)
{
    return Recall(path).key_pictures;
}
