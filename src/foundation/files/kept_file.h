#pragma once

#include "foundation/files/file_state.h"
#include "platform/base/descriptor.h"

#include <memory>

inline constexpr const char* kHasWriter = "Another program is still writing it";

// A file that takes long to read, or waits for that, while people tidy up. Who renames, moves or deletes it leaves its
// content where it is until the last copy of this has gone. Only shares forget what is deleted.
class LKeptFile {
public:
    explicit LKeptFile(const std::string& path);

    const std::string& Path() const { return m_path; } // its old one
    const FileState& Before() const { return m_before; }
    bool IsGone() const { return FileState(m_path).error == ENOENT; }
    std::string Place() const { return platform::pathOfOpenFile(m_file->number()); } // leads to it wherever it is
    FileState FindState() const;                                                     // how it is by now, wherever it is
    const char* FindChange() const; // as people are told; null when it can still be read as it was
    const char* FindChangeOrWriter() const; // the same, also while another program makes the file
    bool HasWriter() const;                 // who has written to it just before it was kept, and isn't ready
    void LetGo() { m_file->reset(); }

private:
    std::string m_path;
    FileState m_before;
    time_t m_since = std::time(nullptr);
    std::shared_ptr<platform::Descriptor> m_file; // not open: some phones and servers allow that only once
};
