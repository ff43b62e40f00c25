#pragma once

#include <cstdint>
#include <string>
#include <vector>

// How often each command was used, kept in a file of the caches folder.
class LCommandUsageTable {
public:
    static constexpr int32_t kMostRecords = 256;

    struct Record {
        int32_t command = 0; // 0: not in use
        int32_t count = 0;
    };

    static std::string GetFilePath();
    void Load(const std::string& path);
    bool Save(const std::string& path) const;
    void Count(int32_t command);

    const std::vector<Record>& Records() const { return m_records; }

private:
    std::vector<Record> m_records = std::vector<Record>(64);
};
