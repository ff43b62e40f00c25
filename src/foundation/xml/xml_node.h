#pragma once

#include "foundation/files/file.h"
#include "foundation/threads/task_progress.h"

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// A node of an XML document: an element, a text (no name), a comment or another special element (name begins with "!",
// its content is its only text child), a processing instruction (name begins with "?"), or the document itself, a node
// without a name whose children are all that stands at the top.
//
// The parser forgives: it goes on after an error and tells the first one.
class LXmlNode {
public:
    using Attributes = std::vector<std::pair<std::string, std::string>>; // sorted by name

    explicit LXmlNode(std::string_view name = {}) : m_name(name) {}
    LXmlNode(const LXmlNode& other); // with all that is below it
    LXmlNode& operator=(const LXmlNode& other);
    ~LXmlNode() { RemoveChildren(); }

    const std::string& Name() const { return m_name; }
    bool IsText() const { return m_is_text; }

    const Attributes& GetAttributes() const { return m_attributes; }
    bool HasAttribute(std::string_view name) const;
    std::string GetAttribute(std::string_view name, std::string_view otherwise = {}) const;
    void SetAttribute(std::string_view name, std::string_view value);

    // The node's own text, else that of its first child when this is a text.
    std::string_view GetText() const;
    void SetText(std::string_view text); // replaces all children

    LXmlNode* FirstChild() const { return m_first_child.get(); }
    LXmlNode* NextSibling() const { return m_next.get(); }
    LXmlNode* FindChild(std::string_view name) const; // the first of that name, or null
    LXmlNode& AddChild(std::string_view name);        // as the last
    LXmlNode& AddTextChild(std::string_view text);
    void RemoveChild(LXmlNode* child);
    void RemoveChildren();

    // Whether texts below this node keep the line breaks and control characters around them.
    bool preserveSpace = true;

    // Parses text into children of this node. The first error goes to `error` as "Ln 3, Col 7: ...".
    // Answers Cancelled when the progress was; an error in the text is no failure.
    LTaskResult Parse(std::string_view text, std::string& error, LTaskProgress* progress = nullptr);

    // Appends the node to out; depth is the number of tabs before it, below 0 everything goes on one line.
    bool Write(std::string& out, int depth = 0) const;

    // Failed with a message when there is no such file or it cannot be read; Done with a message when its text has
    // errors.
    LTaskResult LoadFile(LTaskProgress& progress, const std::string& path, std::string& error);
    bool SaveToFile(LFile& file) const;

private:
    friend class LXmlChildLinkIterator;
    void RemoveChildAfter(LXmlNode* previous); // null: the first one

    std::string m_name;
    std::string m_text;
    bool m_is_text = false;
    Attributes m_attributes;
    std::unique_ptr<LXmlNode> m_next;
    std::unique_ptr<LXmlNode> m_first_child;
    LXmlNode* m_last_child = nullptr;
};

// The children of one name: for (LXmlChildIterator track(node, "track"); track; ++track) track->GetAttribute(...)
class LXmlChildIterator {
public:
    LXmlChildIterator(const LXmlNode& parent, std::string_view name) : m_name(name), m_node(parent.FindChild(name)) {}

    explicit operator bool() const { return m_node; }
    LXmlNode& operator*() const { return *m_node; }
    LXmlNode* operator->() const { return m_node; }
    LXmlChildIterator& operator++()
    {
        do
            m_node = m_node->NextSibling();
        while (m_node && m_node->Name() != m_name);
        return *this;
    }

private:
    std::string m_name;
    LXmlNode* m_node;
};

// The same walk for who takes children out on the way:
// for (LXmlChildLinkIterator track(node, "track"); track;) is_old(*track) ? track.Remove() : track.Next();
class LXmlChildLinkIterator {
public:
    LXmlChildLinkIterator(LXmlNode& parent, std::string_view name)
        : m_parent(parent), m_name(name), m_node(parent.FirstChild())
    {
        SkipOthers();
    }

    explicit operator bool() const { return m_node; }
    LXmlNode& operator*() const { return *m_node; }
    LXmlNode* operator->() const { return m_node; }
    void Next();
    void Remove(); // then stands on the next one

private:
    void SkipOthers();

    LXmlNode& m_parent;
    std::string m_name;
    LXmlNode* m_previous = nullptr; // of whatever name
    LXmlNode* m_node;
};

void LAppendXmlEscaped(std::string& out, std::string_view text);
