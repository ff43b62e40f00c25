/*
 * Counts how often each command is given and keeps the table in a file. Load puts the stored
 * records at the front of m_records, over whatever was counted there before, so it belongs before
 * the first Count.
 */
#include "app/command_usage.h"

#include "foundation/files/file.h"
#include "foundation/files/file_locks.h"
#include "foundation/files/paths.h"
#include "foundation/files/standard_folders.h"

#include <algorithm>

static constexpr uint32_t kLockTimeLimit = 1000;

std::string LCommandUsageTable::GetFilePath()
{
    return LMakePath(LGetCachesFolder(), "OrvelleCounts", ".txt");
}

void LCommandUsageTable::Load(const std::string& path)
{
    LFile file;
    uint32_t count = 0;
    if (!file.Open(path) || !LLockFile(file.Descriptor(), LOCK_SH, kLockTimeLimit) ||
        file.Read(&count, sizeof count) != sizeof count)
        return;
    std::vector<Record> records(std::min<uint32_t>(count, kMostRecords));
    // A file cut short still gives its whole records: 20 bytes read make two of 8 bytes, and the
    // rest is dropped.
    records.resize(file.Read(records.data(), records.size() * sizeof(Record)) / sizeof(Record));
    m_records.resize(std::max(m_records.size(), records.size()));
    std::copy(records.begin(), records.end(), m_records.begin());
}

bool LCommandUsageTable::Save(const std::string& path) const
{
    const auto count = int32_t(m_records.size());
    return LReplaceFile(path, [this, count](LFile& file) {
        return file.Write(&count, sizeof count) && file.Write(m_records.data(), m_records.size() * sizeof(Record));
    });
}

void LCommandUsageTable::Count(int32_t command)
{
    for (Record& record : m_records) {
        // Records fill from the front, so the first free one means that the command has none
        // further on.
        if (record.command == 0)
            record.command = command;
        if (record.command == command) {
            record.count++;
            return;
        }
    }
    // Once 256 records are in use, a new command goes uncounted.
    if (m_records.size() < kMostRecords)
        m_records.push_back({command, 1});
}
