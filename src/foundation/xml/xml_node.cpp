/*
 * Keeps an XML tree in which a node owns its first child and its next sibling, while m_last_child
 * only points to the end of the list, so that appending needs no search. AddChild,
 * RemoveChildAfter, RemoveChildren and the assignment change the lists and have to keep both ends
 * in step. Attributes stay sorted by name, which their binary search needs. The link iterator
 * remembers the node before the current one, because a removal relinks that one.
 */
#include "foundation/xml/xml_node.h"

#include <algorithm>

// Trees can be deep, so nothing here calls itself for the children.

namespace {

bool HasLowerName(const std::pair<std::string, std::string>& attribute, std::string_view name)
{
    return attribute.first < name;
}

} // namespace

LXmlNode::LXmlNode(const LXmlNode& other)
    : preserveSpace(other.preserveSpace)
    , m_name(other.m_name)
    , m_text(other.m_text)
    , m_is_text(other.m_is_text)
    , m_attributes(other.m_attributes)
{
    struct Pair {
        const LXmlNode* from;
        LXmlNode* to;
    };
    // Nodes whose copy still lacks its children. The pointers stay valid because nodes don't move
    // when others are added. m_next is left out: the copy stands in no list yet.
    std::vector<Pair> without_children = {{&other, this}};
    while (!without_children.empty()) {
        const auto [from, to] = without_children.back();
        without_children.pop_back();
        for (const LXmlNode* child = from->FirstChild(); child; child = child->NextSibling()) {
            LXmlNode& copy = to->AddChild(child->m_name);
            copy.preserveSpace = child->preserveSpace;
            copy.m_text = child->m_text;
            copy.m_is_text = child->m_is_text;
            copy.m_attributes = child->m_attributes;
            if (child->m_first_child)
                without_children.push_back({child, &copy});
        }
    }
}

LXmlNode& LXmlNode::operator=(const LXmlNode& other)
{
    LXmlNode copy(other); // before anything goes: the other may be below this one
    preserveSpace = copy.preserveSpace;
    m_name.swap(copy.m_name);
    m_text.swap(copy.m_text);
    m_is_text = copy.m_is_text;
    m_attributes.swap(copy.m_attributes);
    // m_next isn't swapped, so this node keeps its place among its siblings. The old children go
    // with copy at the end.
    m_first_child.swap(copy.m_first_child);
    std::swap(m_last_child, copy.m_last_child);
    return *this;
}

bool LXmlNode::HasAttribute(std::string_view name) const
{
    const auto place = std::lower_bound(m_attributes.begin(), m_attributes.end(), name, HasLowerName);
    return place != m_attributes.end() && place->first == name;
}

std::string LXmlNode::GetAttribute(std::string_view name, std::string_view otherwise) const
{
    const auto place = std::lower_bound(m_attributes.begin(), m_attributes.end(), name, HasLowerName);
    return std::string(place != m_attributes.end() && place->first == name ? place->second : otherwise);
}

void LXmlNode::SetAttribute(std::string_view name, std::string_view value)
{
    constexpr size_t kUsualCount = 3;

    if (m_attributes.empty())
        m_attributes.reserve(kUsualCount); // growing by one tears the memory into pieces: writing takes twice as long
    // The place of an equal name, or else where the new one has to go: "b" lands between "a" and
    // "c".
    const auto place = std::lower_bound(m_attributes.begin(), m_attributes.end(), name, HasLowerName);
    if (place != m_attributes.end() && place->first == name)
        place->second = value;
    else
        m_attributes.emplace(place, name, value);
}

std::string_view LXmlNode::GetText() const
{
    // Only the first child counts: an element that begins with another element gives its own
    // m_text, which is empty outside text nodes.
    if (!m_is_text && m_first_child && m_first_child->m_is_text)
        return m_first_child->m_text;
    return m_text;
}

void LXmlNode::SetText(std::string_view text)
{
    const std::string copy(text); // it may be that of a child
    RemoveChildren();
    AddTextChild(copy);
}

LXmlNode* LXmlNode::FindChild(std::string_view name) const
{
    LXmlNode* child = FirstChild();
    while (child && child->m_name != name)
        child = child->NextSibling();
    return child;
}

LXmlNode& LXmlNode::AddChild(std::string_view name)
{
    auto child = std::make_unique<LXmlNode>(name);
    // Inherited once: a later change in the parent doesn't reach children that are already there.
    child->preserveSpace = preserveSpace;
    std::unique_ptr<LXmlNode>& place = m_last_child ? m_last_child->m_next : m_first_child;
    place = std::move(child);
    m_last_child = place.get();
    return *m_last_child;
}

LXmlNode& LXmlNode::AddTextChild(std::string_view text)
{
    LXmlNode& child = AddChild({});
    child.m_is_text = true;
    child.m_text = text;
    return child;
}

void LXmlNode::RemoveChild(LXmlNode* child)
{
    LXmlNode* previous = nullptr;
    LXmlNode* found = FirstChild();
    while (found && found != child) {
        previous = found;
        found = found->NextSibling();
    }
    // A pointer that is null or no child of this node ends the search at null, and nothing is
    // removed.
    if (found)
        RemoveChildAfter(previous);
}

void LXmlNode::RemoveChildAfter(LXmlNode* previous)
{
    // There has to be a node after previous. It is unlinked first and destroyed at the end, with
    // all that is below it.
    std::unique_ptr<LXmlNode>& place = previous ? previous->m_next : m_first_child;
    const std::unique_ptr<LXmlNode> removed = std::move(place);
    place = std::move(removed->m_next);
    // Null when the only child went, so that AddChild starts the list anew.
    if (m_last_child == removed.get())
        m_last_child = previous;
}

void LXmlNode::RemoveChildren()
{
    m_last_child = nullptr;
    std::unique_ptr<LXmlNode> list = std::move(m_first_child);
    while (list) {
        // Its children take their place in the list, so that it goes alone.
        if (list->m_first_child) {
            // When a, which holds b and c, is followed by d, the list becomes a, b, c, d; then a
            // goes, with neither children nor a successor. Left to the destructors, a deep tree
            // would nest their calls.
            list->m_last_child->m_next = std::move(list->m_next);
            list->m_next = std::move(list->m_first_child);
        }
        list = std::move(list->m_next);
    }
}

void LXmlChildLinkIterator::Next()
{
    m_previous = m_node;
    m_node = m_node->NextSibling();
    SkipOthers();
}

void LXmlChildLinkIterator::Remove()
{
    LXmlNode* const next = m_node->NextSibling();
    // m_previous stays: the node before the removed one is now the one before next.
    m_parent.RemoveChildAfter(m_previous);
    m_node = next;
    SkipOthers();
}

void LXmlChildLinkIterator::SkipOthers()
{
    // With children x, track, y, track, removing the first track leaves m_previous on x; then y is
    // skipped and becomes m_previous.
    while (m_node && m_node->Name() != m_name) {
        m_previous = m_node;
        m_node = m_node->NextSibling();
    }
}
