#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

// The folders of a Blu-ray disc while its files are made. What kind of file it is decides where a file lies. After the
// first failure the reason is there, for the person.
class BlurayFolder {
public:
    explicit BlurayFolder(std::string path) : m_path(std::move(path)) {}

    const std::string& Path() const { return m_path; }

    bool Create();
    std::string FindPlace(std::string_view name) const; // the whole path

    bool Write(std::string_view name, std::span<const uint8_t> content);
    bool WriteText(std::string_view name, std::string_view text);
    bool Copy(const std::string& source, std::string_view name);
    bool Move(const std::string& source); // from another folder of the disc

    // Players that can't read a small file look for its twin.
    bool MakeBackup();

    bool Fail(std::string reason); // for those who make its files; false
    const std::string& GetFailureReason() const { return m_failure_reason; }

private:
    bool Fail(std::string_view path, const char* what, int error);
    bool CopyTo(const std::string& source, const std::string& target);
    bool WriteTo(const std::string& path, const void* data, size_t size);

    const std::string m_path;
    std::string m_failure_reason;
};
