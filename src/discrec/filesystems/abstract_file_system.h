#pragma once

#include "discrec/filesystems/file_system_node.h"

// What a disc is to hold: a tree of files and folders, and the disc's name.
class LAbstractFileSystem {
public:
    explicit LAbstractFileSystem(std::string_view label = "Label") : m_label(label) { Clear(); }

    const std::string& Label() const { return m_label; }
    void SetLabel(std::string_view label) { m_label = label; }
    LFileSystemNode* GetRoot() const { return m_root.get(); }
    void Clear() { m_root = std::make_unique<LFileSystemNode>("Label", true, 0, 0); }

private:
    std::string m_label;
    std::unique_ptr<LFileSystemNode> m_root;
};
