#pragma once

#include "foundation/files/standard_folders.h"
#include "foundation/person.h"

#include <memory>
#include <string>

// An empty folder for temporary files, which may be large. It goes, with all that is in it, when the last copy of its
// object does. What a killed program has left goes when a window opens, or when the next one needs such a folder.
class LWorkFolder {
public:
    LWorkFolder() = default;                                             // none
    static LWorkFolder Create(const std::string& in = LGetTempFolder()); // none when it can't be made: errno says why

    explicit operator bool() const { return bool(m_path); }
    const std::string& Path() const { return *m_path; }
    void Delete() const; // at once, though a thread that isn't waited for may hold a copy

private:
    std::shared_ptr<const std::string> m_path;
};

bool LIsInWorkFolder(const std::string& path); // of whichever object

// Deletes what killed programs have left. Whoever asks how much room there is for his work does it first.
void LDeleteAbandonedWork();
// False when the person gives up, because the folder for temporary files doesn't answer.
bool LDeleteAbandonedWork(LPerson& person);
