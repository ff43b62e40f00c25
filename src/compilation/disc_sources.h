#pragma once

#include "compilation/compilation.h"
#include "compilation/file_to_add.h"
#include "discrec/writejobs/burn_order.h"

#include <string>
#include <vector>

// All that a disc is made of, whatever becomes of it on the way: files, songs or films, the pictures and fonts of its
// menu, the boot file, and the project that tells of them. An MP3 disc or a film is written from temporary files; what
// a person can lose is the original.
class DiscSources {
public:
    DiscSources() = default;

    // With everything encoded, songs and films aren't needed any more, as for a further copy.
    DiscSources(const Compilation& compilation, const LDiskBurnSettings& settings, bool is_encoded = false);

    void Add(std::string path) { m_sources.push_back({.path = std::move(path)}); }
    void AddKept(std::string path) { m_sources.push_back({.path = std::move(path), .frees_drive = true}); } // not read

    // Before anything is erased, encoded or written. Files of a data disc that lie on the disc in the burner leave the
    // compilation when the person wants that.
    BurnErrorCode Check(LPerson& person, Compilation& compilation, const BurnOrder& order) const;

    // What would be lost, or is missing already. For whoever erases the disc in this drive first.
    std::vector<std::string> FindReasonsNotToErase(LPerson& person, const std::string& drive) const;

    std::vector<std::string> Paths() const;

    // Those that nobody knows of who writes the disc.
    std::vector<std::string> Originals() const;

private:
    static constexpr size_t kNoRow = SIZE_MAX;

    struct Source {
        std::string path;
        int error = kNoErrors;           // when it can't be read, if that ends all before anything is written
        bool frees_drive = false;        // nor is it needed then: another disc can be put in before
        LFileSystemNode* file = nullptr; // of a data disc, which can go without it
        size_t row = kNoRow;             // of a song or film that may have changed since it was added
        uint64_t size = 0;               // that it had then
        LListedFile listed = {};

        bool IsNeeded() const { return error != kNoErrors || !frees_drive; }
    };
    using Files = std::vector<FileToAdd>; // what is known of the sources, in their order

    BurnErrorCode CheckReadable(const Files& files) const;
    void TakeDates(const Files& files) const;
    BurnErrorCode CheckLengths(LPerson& person, Compilation& compilation, const Files& files) const;
    BurnErrorCode CheckBurner(
        LPerson& person, Compilation& compilation, const BurnOrder& order, const Files& files) const;

    std::vector<Source> m_sources;
};
