/*
 * Takes paths apart and joins them as plain text; only LMakeUniquePath looks at the disk. The
 * functions that split a path rely on StartOfName and StartOfExtension, so they agree on where a
 * name and its extension begin.
 */
#include "foundation/files/paths.h"

#include "foundation/files/folders.h"
#include "foundation/texts/encodings.h"

#include <algorithm>

// The longest name that Linux file systems take.
constexpr size_t kLongestName = 255;

static size_t StartOfName(std::string_view path)
{
    // Without a slash rfind gives npos, and adding 1 wraps it to 0: the whole path is the name.
    return path.rfind('/') + 1;
}

// Where the extension begins, at the end of the path when it has none.
static size_t StartOfExtension(std::string_view path)
{
    const size_t point = path.rfind('.');
    // A point before the name belongs to a folder: "/a.b/song" has no extension.
    return point == std::string_view::npos || point < StartOfName(path) ? path.size() : point;
}

std::string LMakePath(std::string_view folder, std::string_view name, std::string_view extension)
{
    std::string path(folder);
    if (!folder.empty() && !folder.ends_with('/'))
        path += '/';
    path += name;
    path += extension;
    return path;
}

std::string LGetFolderFromPath(std::string_view path)
{
    const size_t start = StartOfName(path);
    // The slash at the end is dropped unless it is the root: "/a/song" gives "/a", "/song" gives
    // "/".
    return std::string(path.substr(0, start > 1 ? start - 1 : start));
}

std::string LReplaceFolder(const std::string& path, const std::string& folder, const std::string& new_folder)
{
    // The added slashes let the folder itself match, but keep "/music2/a" from counting as part of
    // "/music".
    return (path + "/").starts_with(folder + "/") ? new_folder + path.substr(folder.size()) : path;
}

std::string LGetFileNameFromPath(std::string_view path)
{
    return std::string(path.substr(StartOfName(path)));
}

std::string LGetFileTitle(std::string_view path)
{
    const size_t start = StartOfName(path);
    const size_t end = StartOfExtension(path);
    // In ".profile" the extension begins where the name does. The title is then the whole name,
    // not empty.
    return std::string(path.substr(start, end == start ? std::string_view::npos : end - start));
}

std::string LGetFileExtension(std::string_view path)
{
    return std::string(path.substr(StartOfExtension(path)));
}

std::string LChangeExtension(std::string_view path, std::string_view extension)
{
    std::string changed(path.substr(0, StartOfExtension(path)));
    changed += extension;
    return changed;
}

std::string LGetRootFolder(std::string_view path)
{
    // The search begins behind the first slash and one more character. If it finds no other slash,
    // the whole path is the root folder.
    return std::string(path.substr(0, std::min(path.find('/', 2), path.size())));
}

std::string LMakeAbsolutePath(std::string_view base, std::string_view path, std::string_view extension)
{
    constexpr std::string_view kSeparators = "/\\";
    const std::string_view first = path.substr(0, path.find_first_of(kSeparators));
    // A separator in front, or a colon in the first part as in "C:", makes the path absolute, and
    // base is ignored. An empty path still takes the base.
    if ((first.empty() && !path.empty()) || first.find(':') != std::string_view::npos)
        return LMakePath("", path, extension);

    while (path.size() > 1 && path[0] == '.' && base.size() >= 2) {
        if (kSeparators.find(path[1]) != std::string_view::npos) {
            path.remove_prefix(2);
        } else if (path[1] == '.' && path.size() > 2 && kSeparators.find(path[2]) != std::string_view::npos) {
            path.remove_prefix(3);
            if (base.size() < 3) // a root
                continue;
            // Separators at the end of base are passed over first, so "/a/b/" and "/a/b" both
            // become "/a". For "/ab" the slash is at 0, and the max keeps "/".
            const size_t end = base.find_last_of(kSeparators, base.find_last_not_of(kSeparators));
            if (end != std::string_view::npos)
                base = base.substr(0, std::max<size_t>(end, 1));
        } else {
            break;
        }
    }
    return LMakePath(base, path, extension);
}

std::string LMakeUniquePath(const std::string& folder, std::string_view name, std::string_view extension)
{
    const auto path_with = [&](std::string ending) {
        ending += extension;
        // The name is cut, never the ending: "_0.mp3" takes 6 bytes and leaves 249 for the name.
        const size_t room = kLongestName - std::min(kLongestName, ending.size());
        return LMakePath(folder, LCutUTF8(name, room), ending);
    };
    std::string path = path_with("");
    for (unsigned i = 0; LFileExists(path); ++i)
        path = path_with("_" + std::to_string(i));
    return path;
}

std::string LMakeValidFileName(std::string_view text)
{
    std::string name;
    for (char c : text) {
        // Where char is signed, the bytes of UTF-8 letters are negative. Without the test for c >=
        // 0 they would be dropped as control characters.
        const bool is_forbidden = (c >= 0 && c < 32) || c == ':' || c == '\\' || c == '/';
        if (!is_forbidden && !(c == '.' && name.empty()))
            name += c;
    }
    return std::string(LCutUTF8(name, kLongestName));
}

bool LWildcardMatch(std::string_view pattern, std::string_view name)
{
    // Only the last "*" is ever tried again: what stands before it has found its place.
    size_t star = std::string_view::npos;
    size_t after_star = 0;
    size_t p = 0;
    size_t n = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            after_star = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
            ++p;
            ++n;
        } else if (star != std::string_view::npos) {
            // The star takes one more byte and the rest is tried anew. With "*ab" and "aab" the
            // first try fails at the second "a", the next one starts there and matches.
            p = star + 1;
            n = ++after_star;
        } else {
            return false;
        }
    }
    // The name is used up, so what is left of the pattern may only be stars.
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}
