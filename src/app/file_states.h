#pragma once

#include "foundation/files/file_state.h"
#include "foundation/threads/detached_thread.h"
#include "platform/base/loop.h"

#include <functional>
#include <map>
#include <string>
#include <vector>

using FileStates = std::map<std::string, FileState>; // by path; files that are gone have none

FileStates ReadFileStates(const std::vector<std::string>& paths, const std::function<bool()>& is_cancelled);

// Asks how files are now, on a thread of its own: there may be thousands, or a folder that doesn't answer.
class FileStateReader {
public:
    FileStateReader();
    ~FileStateReader();

    using Answer = std::function<void(FileStates)>; // on the main thread

    // After what is being read. Of those that wait, only the last one is read.
    void Read(std::vector<std::string> paths, Answer answer);

private:
    class Reader;

    struct Question {
        std::vector<std::string> paths;
        Answer answer;
    };

    void ReadNext();
    void OnRead();

    Question m_next;
    Answer m_answer; // for what is being read
    LLeavableThread<Reader> m_reader;
    platform::Token m_is_read;
};
