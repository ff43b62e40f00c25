/*
 * Looks up the states of many files on a second thread and delivers them through a callback. Read
 * stores the question, ReadNext starts a Reader for it, and OnRead stops that thread, takes its
 * map, starts the question that waits and then answers. The thread fills only its own states,
 * which are moved out after StopAndWait, so they need no lock.
 */
#include "app/file_states.h"

#include <utility>

FileStates ReadFileStates(const std::vector<std::string>& paths, const std::function<bool()>& is_cancelled)
{
    FileStates states;
    for (const std::string& path : paths) {
        // Tested before each file, so a cancelled read returns what it has so far.
        if (is_cancelled())
            break;
        if (const FileState state(path); !state.error)
            states.emplace(path, state);
    }
    return states;
}

class FileStateReader::Reader : public LThread {
public:
    explicit Reader(std::vector<std::string> paths) : m_paths(std::move(paths)) {}
    ~Reader() override { StopAndWait(); }

    FileStates states;

private:
    void Run() override
    {
        states = ReadFileStates(m_paths, [this] { return IsCancelled(); });
    }

    const std::vector<std::string> m_paths;
};

FileStateReader::FileStateReader() = default;
FileStateReader::~FileStateReader() = default;

void FileStateReader::Read(std::vector<std::string> paths, Answer answer)
{
    m_next = {std::move(paths), std::move(answer)};
    if (!m_reader)
        ReadNext();
}

void FileStateReader::ReadNext()
{
    // Emptying m_next is what marks that nothing waits: the next call finds no answer function and
    // returns.
    Question question = std::exchange(m_next, {});
    if (!question.answer)
        return;
    m_answer = std::move(question.answer);
    m_reader.reset(new Reader(std::move(question.paths)));
    if (m_reader->Start())
        m_is_read = platform::watchReadable(m_reader->Finished().Descriptor(), [this] { OnRead(); });
    else
        m_reader.reset();
}

void FileStateReader::OnRead()
{
    m_is_read.reset();
    m_reader->StopAndWait();
    FileStates states = std::move(m_reader->states);
    m_reader.reset();
    // Taken out before ReadNext, which puts the next question's answer into m_answer.
    const Answer answer = std::exchange(m_answer, {});
    ReadNext();
    answer(std::move(states));
}
