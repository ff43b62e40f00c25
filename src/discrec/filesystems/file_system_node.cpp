#include "discrec/filesystems/file_system_node.h"

#include "foundation/files/paths.h"
#include "foundation/texts/format.h"

LFileSystemNode::LFileSystemNode(
    std::string_view path_or_name, bool is_folder, uint64_t size, LDateTime time, void* attached_object)
    : m_name(LGetFileNameFromPath(path_or_name))
    , m_source_path(path_or_name)
    , m_size(is_folder ? 0 : size)
    , m_total_size(m_size)
    , m_time(time)
    , m_attached_object(attached_object)
    , m_is_folder(is_folder)
{
}

void LFileSystemNode::SetSize(uint64_t size)
{
    ChangeTotalSize(size - m_size);
    m_size = size;
}

LFileSystemNode* LFileSystemNode::FindChild(std::string_view name) const
{
    auto found = m_children.find(name);
    return found == m_children.end() ? nullptr : found->get();
}

LFileSystemNode* LFileSystemNode::AddChild(std::unique_ptr<LFileSystemNode> child)
{
    if (!m_is_folder)
        return nullptr;
    LFileSystemNode* added = child.get();
    added->m_name = UniqueName(added->m_name, added->m_is_folder);
    added->m_parent = this;
    m_children.insert(std::move(child));
    ChangeTotalSize(added->m_total_size);
    return added;
}

std::unique_ptr<LFileSystemNode> LFileSystemNode::DetachChild(LFileSystemNode* child)
{
    if (!child || child->m_parent != this)
        return nullptr;
    std::unique_ptr<LFileSystemNode> detached =
        std::move(m_children.extract(m_children.find(std::string_view(child->m_name))).value());
    detached->m_parent = nullptr;
    ChangeTotalSize(-detached->m_total_size);
    return detached;
}

void LFileSystemNode::Rename(std::string_view name)
{
    if (!m_parent) {
        m_name = name;
        return;
    }
    auto handle = m_parent->m_children.extract(m_parent->m_children.find(std::string_view(m_name)));
    m_name = m_parent->UniqueName(std::string(name), m_is_folder);
    m_parent->m_children.insert(std::move(handle));
}

// "Song.mp3" becomes "Song (2).mp3" when there is one already.
std::string LFileSystemNode::UniqueName(const std::string& name, bool is_folder) const
{
    if (!m_children.contains(std::string_view(name)))
        return name;
    const std::string extension = is_folder ? std::string() : LGetFileExtension(name);
    const std::string_view title = std::string_view(name).substr(0, name.size() - extension.size());
    const auto with_number = [&](unsigned number) { return LFormat("%s (%u)%s", title, number, extension); };
    const auto is_taken = [&](unsigned number) { return m_children.contains(std::string_view(with_number(number))); };
    unsigned taken = 1, free = 2;
    for (; is_taken(free); free *= 2)
        taken = free;
    while (free - taken > 1) { // there may be thousands
        const unsigned middle = taken + (free - taken) / 2;
        (is_taken(middle) ? taken : free) = middle;
    }
    return with_number(free);
}

void LFileSystemNode::ChangeTotalSize(uint64_t difference)
{
    for (LFileSystemNode* folder = this; folder; folder = folder->m_parent)
        folder->m_total_size += difference;
}
