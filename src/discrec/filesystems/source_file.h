#pragma once

#include "discrec/filesystems/disc_image.h"
#include "discrec/filesystems/image_items.h"
#include "discrec/filesystems/image_output.h"
#include "discrec/filesystems/source_folders.h"
#include "platform/base/descriptor.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <sys/stat.h>

// Something else may have taken the file's place since it was added: a pipe, for instance, keeps nobody waiting. Empty
// when it can't be read, for the reason in errno, or with errno 0 because it is no file any more.
platform::Descriptor OpenSourceFile(const std::string& path, struct stat& status);

// Why a file with a hidden size can't be burned: its place on the disc is planned before it is read.
inline constexpr const char* kHidesSize = "it tells its size only when it is read. Copy it to the hard drive first";

// A file on its way to a disc, from its first byte to its last.
class SourceFile {
public:
    explicit SourceFile(const std::string& path);

    explicit operator bool() const { return bool(m_file); }
    const struct stat& Status() const { return m_status; } // when it was opened
    uint64_t Size() const { return uint64_t(m_status.st_size); }
    uint64_t Device() const { return m_status.st_dev; } // that it lies on
    bool IsAt(const std::string& path) const;
    int Error() const { return m_error; } // errno; 0 at the end of the file, and when it is no file any more

    void MoveTo(int least_number); // among the open files, where there is room
    void TakeAsItIs();             // what was written to it until now is no change

    // Answers how many bytes it could write. A share or a stick may fail for a moment, and many a disc can't be written
    // again: with patience, the rest is read twice more, a second apart.
    uint64_t Write(ImageOutput& out, uint64_t byte_count, bool is_patient);

    bool HasMore() const; // behind what was written; some files hold more than they tell
    // Copies, downloads and exports write every now and then: between two parts, nothing shows that more is to come.
    bool HasMoreSoon(ImageOutput& out) const;
    bool HasChanged() const; // because another program has written to it

private:
    bool Open();
    int CountMoreAttempts() const;
    bool EndsWithLine() const;
    void ReadOn(ImageOutput& out, uint64_t byte_count);

    const std::string m_path;
    platform::Descriptor m_file;
    struct stat m_status = {};                 // when it was opened first
    std::map<std::string, std::string> m_tags; // then, too
    uint64_t m_done = 0;
    int m_error = 0;
};

// The file that is meant, wherever it is by now. Null when another one has taken its place.
std::unique_ptr<SourceFile> FindSourceFile(const ImageItem& item, SourceFolders& folders);

// Writes its content, as long as it was planned, and notes when the file has less, more or something else to give.
void WriteSourceFile(ImageOutput& out, const ImageItem& item, SourceFile* file, DamagedFiles& damaged);
