/*
 * Lays out the folders of a Blu-ray disc and puts files into them by the ending of their names.
 * Create has to come first, since the other methods expect the folders to be there; MakeBackup
 * comes last, since it copies what it finds at that moment. Methods that can fail give false and
 * leave a sentence for people in m_failure_reason.
 */
#include "authoring/bluray/bluray_folder.h"

#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/format.h"

#include <cerrno>
#include <cstdio>
#include <cstring>

namespace {

// BDMV and CERTIFICATE themselves aren't listed: they come into being as parents of the others.
constexpr const char* kFolders[] = {"BDMV/AUXDATA", "BDMV/BACKUP/BDJO", "BDMV/BACKUP/CLIPINF", "BDMV/BACKUP/JAR",
    "BDMV/BACKUP/PLAYLIST", "BDMV/BDJO", "BDMV/CLIPINF", "BDMV/JAR", "BDMV/META", "BDMV/PLAYLIST", "BDMV/STREAM",
    "CERTIFICATE/BACKUP"};

// The first ending that fits decides, so "id.bdmv" has to stand before ".bdmv", or it would land
// in BDMV. "index.bdmv" doesn't end in "id.bdmv" and goes on to the second entry.
constexpr struct {
    const char* ending;
    const char* folder;
} kPlaces[] = {
    {"id.bdmv", "CERTIFICATE"},
    {".bdmv", "BDMV"},
    {".clpi", "BDMV/CLIPINF"},
    {".mpls", "BDMV/PLAYLIST"},
    {".m2ts", "BDMV/STREAM"},
    {".jar", "BDMV/JAR"},
    {".bdjo", "BDMV/BDJO"},
    {".crt", "CERTIFICATE"},
};
constexpr const char* kOtherFiles = "BDMV/AUXDATA"; // of the menu program

// BDMV/STREAM is left out, so the large clips aren't doubled.
constexpr struct {
    const char* folder;
    const char* backup;
} kTwins[] = {
    {"BDMV", "BDMV/BACKUP"},
    {"BDMV/BDJO", "BDMV/BACKUP/BDJO"},
    {"BDMV/CLIPINF", "BDMV/BACKUP/CLIPINF"},
    {"BDMV/JAR", "BDMV/BACKUP/JAR"},
    {"BDMV/PLAYLIST", "BDMV/BACKUP/PLAYLIST"},
    {"CERTIFICATE", "CERTIFICATE/BACKUP"},
};

} // namespace

bool BlurayFolder::Fail(std::string reason)
{
    m_failure_reason = std::move(reason);
    return false;
}

// Returns false like the other one, so that callers can write "worked || Fail(...)".
bool BlurayFolder::Fail(std::string_view path, const char* what, int error)
{
    return Fail(LFormat("\"%s\" can't be %s: %s.", path, what, strerror(error)));
}

bool BlurayFolder::Create()
{
    for (const char* name : kFolders) {
        const std::string path = LMakePath(m_path, name);
        if (!LCreateFolder(path))
            return Fail(path, "created", errno);
    }
    return true;
}

std::string BlurayFolder::FindPlace(std::string_view name) const
{
    for (const auto& [ending, folder] : kPlaces)
        if (name.ends_with(ending))
            return LMakePath(LMakePath(m_path, folder), name);
    return LMakePath(LMakePath(m_path, kOtherFiles), name);
}

bool BlurayFolder::Write(std::string_view name, std::span<const uint8_t> content)
{
    return WriteTo(FindPlace(name), content.data(), content.size());
}

bool BlurayFolder::WriteText(std::string_view name, std::string_view text)
{
    return WriteTo(FindPlace(name), text.data(), text.size());
}

bool BlurayFolder::WriteTo(const std::string& path, const void* data, size_t size)
{
    LFile file;
    // Flush and Close count as well, because a full disk may show only there. A file with the same
    // name is overwritten, and after a failure a part of the new one can remain.
    const bool is_written =
        file.Open(path, O_WRONLY | O_CREAT | O_TRUNC) && file.Write(data, size) && file.Flush() && file.Close();
    return is_written || Fail(path, "written", file.Error());
}

bool BlurayFolder::Copy(const std::string& source, std::string_view name)
{
    return CopyTo(source, FindPlace(name));
}

// Holds the whole file in memory, which suits the small files of a disc but not its clips. The
// reason names the source if reading failed and the target if writing did.
bool BlurayFolder::CopyTo(const std::string& source, const std::string& target)
{
    std::string content;
    return LReadFileBytes(source, content) ? WriteTo(target, content.data(), content.size())
                                           : Fail(source, "read", errno);
}

bool BlurayFolder::Move(const std::string& source)
{
    // The target is found before rename, so nothing comes between a failure and the look at errno.
    // rename works only within one file system and replaces a file that is already there.
    const std::string target = FindPlace(LGetFileNameFromPath(source));
    return rename(source.c_str(), target.c_str()) == 0 || Fail(target, "written", errno);
}

bool BlurayFolder::MakeBackup()
{
    for (const auto& [folder, backup] : kTwins) {
        const std::string target = LMakePath(m_path, backup);
        LFolderIterator files;
        // Folders inside are passed over, so from BDMV only the files directly in it are copied,
        // and not BACKUP into itself. CopyTo has already noted the reason when a copy fails.
        for (bool more = files.Open(LMakePath(m_path, folder)); more; more = files.Next())
            if (!LIsFolder(files.Path()) &&
                !CopyTo(files.Path(), LMakePath(target, LGetFileNameFromPath(files.Path()))))
                return false;
    }
    return true;
}
