#include "app/instance.h"

#include "foundation/programs/argument_record.h"
#include "platform/base/loop.h"

static constexpr const char* kSocketName = "Orvelle";

namespace {

// Takes the records of one connection. They reach the main thread through a pointer that ends with the listener.
class ConnectionThread : public LThread {
public:
    ConnectionThread(platform::Descriptor connection, std::weak_ptr<LInstance::OnCommandLine> receiver)
        : m_socket(std::move(connection)), m_receiver(std::move(receiver))
    {
    }
    ~ConnectionThread() override { StopAndWait(); }

private:
    void Run() override
    {
        LArgumentRecord record;
        while (LReceiveArgumentRecord(*this, m_socket, record) == LTaskResult::Done)
            platform::post([receiver = m_receiver, arguments = LGetRecordArguments(record)] {
                if (const auto alive = receiver.lock())
                    (*alive)(arguments);
            });
    }

    LSocket m_socket;
    std::weak_ptr<LInstance::OnCommandLine> m_receiver;
};

} // namespace

class LInstance::Listener : public LPipeListener {
public:
    explicit Listener(OnCommandLine on_command_line)
        : m_receiver(std::make_shared<OnCommandLine>(std::move(on_command_line)))
    {
    }
    ~Listener() override { Close(); }

    void Close() override
    {
        LPipeListener::Close();
        m_connections.StopAndDeleteAll();
    }

private:
    void OnConnection(platform::Descriptor connection) override
    {
        m_connections.Start(std::make_unique<ConnectionThread>(std::move(connection), m_receiver));
    }

    std::shared_ptr<OnCommandLine> m_receiver;
    LDetachedThreadList m_connections;
};

LInstance::Start LInstance::Open(
    const std::vector<std::string>& arguments, OnCommandLine on_command_line, std::string& refusal)
{
    auto listener = std::make_shared<Listener>(std::move(on_command_line));
    platform::Descriptor other;
    if (listener->Open(kSocketName, other)) {
        listener->LPipeListener::Start();
        m_listener = std::move(listener);
        return Start::First;
    }
    if (!other)
        return Start::First; // nobody can listen here, so nobody can be asked either

    std::vector<LArgumentRecord> records;
    if (!LMakeArgumentRecords(arguments, records, refusal))
        return Start::Refused;
    LSocket connection(std::move(other));
    LNullTaskProgress progress;
    for (const LArgumentRecord& record : records) {
        if (LSendArgumentRecord(progress, connection, record) != LTaskResult::Done) {
            refusal = "Orvelle is running already but does not answer.";
            return Start::Refused;
        }
    }
    return Start::HandedOver;
}

void LInstance::Close()
{
    if (m_listener)
        m_listener->Close();
    m_listener.reset();
}
