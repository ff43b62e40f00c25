#pragma once

#include "foundation/files/file_state.h"
#include "foundation/texts/dates.h"

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <string_view>

// A file or folder of a compilation: its name on the disc, and the file on this computer that it stands for.
class LFileSystemNode {
public:
    struct ByName {
        using is_transparent = void;
        static std::string_view Key(std::string_view name) { return name; }
        static std::string_view Key(const std::unique_ptr<LFileSystemNode>& node) { return node->m_name; }
        template<class A, class B>
        bool operator()(const A& a, const B& b) const
        {
            return Key(a) < Key(b);
        }
    };
    using Children = std::set<std::unique_ptr<LFileSystemNode>, ByName>;

    // The node is named after the last part of the path. The attached object stays the caller's.
    LFileSystemNode(
        std::string_view path_or_name, bool is_folder, uint64_t size, LDateTime time, void* attached_object = nullptr);
    LFileSystemNode(const LFileSystemNode&) = delete;
    LFileSystemNode& operator=(const LFileSystemNode&) = delete;

    const std::string& Name() const { return m_name; }
    const std::string& SourcePath() const { return m_source_path; }
    void SetSourcePath(std::string_view path) { m_source_path = path; } // of a file that was moved
    bool IsFolder() const { return m_is_folder; }
    uint64_t Size() const { return m_size; }            // of the file itself
    void SetSize(uint64_t size);                        // of a file that has changed
    uint64_t TotalSize() const { return m_total_size; } // with everything below it
    LDateTime Time() const { return m_time; }
    void SetTime(LDateTime time) { m_time = time; }
    const LListedFile& Listed() const { return m_listed; }
    void SetListed(const LListedFile& listed) { m_listed = listed; }
    LFileSystemNode* Parent() const { return m_parent; }
    const Children& GetChildren() const { return m_children; } // in byte order of their names
    LFileSystemNode* FindChild(std::string_view name) const;

    void* AttachedObject() const { return m_attached_object; }
    void SetAttachedObject(void* object) { m_attached_object = object; }

    // Null, and the child is gone, when this is a file. A name that the folder already has gets a number.
    LFileSystemNode* AddChild(std::unique_ptr<LFileSystemNode> child);
    std::unique_ptr<LFileSystemNode> DetachChild(LFileSystemNode* child); // null when it is no child of this folder
    void RemoveChild(LFileSystemNode* child) { DetachChild(child); }

    // Gives the node another name in its folder, numbered like that of a new child.
    void Rename(std::string_view name);

private:
    std::string UniqueName(const std::string& name, bool is_folder) const;
    void ChangeTotalSize(uint64_t difference);

    std::string m_name;
    std::string m_source_path;
    uint64_t m_size;
    uint64_t m_total_size;
    LDateTime m_time;
    LListedFile m_listed;
    void* m_attached_object;
    LFileSystemNode* m_parent = nullptr;
    Children m_children;
    bool m_is_folder;
};
