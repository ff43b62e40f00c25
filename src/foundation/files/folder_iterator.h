#pragma once

#include <dirent.h>
#include <memory>
#include <string>
#include <string_view>

// A walk over the names in one folder, without "." and "..". The pattern ignores case.
class LFolderIterator {
public:
    virtual ~LFolderIterator() = default;

    // True when there is a first name.
    bool Open(const std::string& folder, std::string_view pattern = "*");
    bool OpenPath(const std::string& path); // a folder's names, or the one file
    bool Next();
    const std::string& Name() const { return m_name; }
    std::string Path() const;
    int Error() const { return m_error; } // why the walk has ended too early, as errno tells it; else 0

protected:
    virtual bool Accept(const std::string& name) const;

private:
    struct CloseFolder {
        void operator()(DIR* folder) const { closedir(folder); }
    };

    std::unique_ptr<DIR, CloseFolder> m_open;
    std::string m_folder;
    std::string m_pattern;
    std::string m_name;
    int m_error = 0;
};

// Passes over what Macs add to the archives that they pack.
class LFolderWildcardIterator : public LFolderIterator {
protected:
    bool Accept(const std::string& name) const override;
};
