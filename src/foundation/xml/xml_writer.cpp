#include "foundation/files/file.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/xml_node.h"

#include <algorithm>

namespace {

constexpr size_t kBlockSize = 65536;

// Null for a character that stands for itself.
const char* EntityFor(char c)
{
    if (c > '>')
        return nullptr; // most of them
    switch (c) {
    case '&':
        return "&amp;";
    case '<':
        return "&lt;";
    case '>':
        return "&gt;";
    case '"':
        return "&quot;";
    case '\r':
        return "&#13;"; // a reader would take it for a line break
    case '\0':
        return ""; // a reader would take it for the end of the file
    default:
        return nullptr;
    }
}

// What keeps an element from being written as an empty one.
struct Content {
    bool elements = false;
    bool text = false;
};

Content FindContent(const LXmlNode& node)
{
    Content content;
    for (const LXmlNode* child = node.FirstChild(); child && !content.elements; child = child->NextSibling()) {
        if (!child->IsText())
            content.elements = true;
        else if (child->GetText().find_first_not_of(" \t\r\n") != std::string_view::npos)
            content.text = true;
    }
    return content;
}

class LXmlWriter {
public:
    // With a file, out only holds what the file has not got yet.
    explicit LXmlWriter(std::string& out, LFile* file = nullptr) : m_out(out), m_file(file) {}

    void Write(const LXmlNode& node, int depth);

private:
    struct OpenElement {
        const LXmlNode* element;
        const LXmlNode* next_child;
        int depth;
        bool has_elements;
    };

    void BeginNode(const LXmlNode& node, int depth);
    void EndElement(const OpenElement& element);
    void WriteText(std::string_view text);
    void WriteAttributes(const LXmlNode& node);
    void WriteAttribute(std::string_view name, std::string_view value);
    void EndLine(int depth);

    std::string& m_out;
    LFile* const m_file;
    std::vector<OpenElement> m_open; // from the outermost to the one whose children are being written
};

void LXmlWriter::Write(const LXmlNode& node, int depth)
{
    BeginNode(node, depth);
    while (!m_open.empty()) {
        if (m_file && m_out.size() > kBlockSize) {
            m_file->WriteString(m_out);
            m_out.clear();
        }
        OpenElement& parent = m_open.back();
        if (const LXmlNode* child = parent.next_child) {
            parent.next_child = child->NextSibling();
            BeginNode(*child, parent.depth < 0 ? -1 : parent.depth + 1);
        } else {
            EndElement(parent);
            m_open.pop_back();
        }
    }
}

// All of a node, or the start tag of one whose children must follow.
void LXmlWriter::BeginNode(const LXmlNode& node, int depth)
{
    const std::string& name = node.Name();
    if (name.empty())
        return WriteText(node.GetText());

    m_out.append(std::max(depth, 0), '\t');
    m_out += '<';
    m_out += name;
    if (name[0] == '!') {
        for (const LXmlNode* child = node.FirstChild(); child; child = child->NextSibling())
            m_out += child->GetText();
        m_out += name == "!--" ? "-->" : LCompareNoCase(name, "![CDATA[") == 0 ? "]]>" : ">";
        return EndLine(depth);
    }

    WriteAttributes(node);
    const Content content = FindContent(node);
    if (!content.elements && !content.text) {
        m_out += name[0] == '?' ? "?>" : "/>";
        return EndLine(depth);
    }
    m_out += '>';
    if (content.elements)
        EndLine(depth);
    m_open.push_back({&node, node.FirstChild(), depth, content.elements});
}

void LXmlWriter::EndElement(const OpenElement& open)
{
    if (open.has_elements)
        m_out.append(std::max(open.depth, 0), '\t');
    m_out += "</";
    m_out += open.element->Name();
    m_out += '>';
    EndLine(open.depth);
}

// Every kind of line break becomes LF; a text of blanks is left out.
void LXmlWriter::WriteText(std::string_view text)
{
    if (text.find_first_not_of(" \t\r\n") == text.npos)
        return;
    while (true) {
        const size_t end = text.find_first_of("\r\n");
        LAppendXmlEscaped(m_out, text.substr(0, end));
        if (end == text.npos)
            return;
        m_out += '\n';
        const char other = text[end] == '\r' ? '\n' : '\r';
        text.remove_prefix(end + 1);
        if (text.starts_with(other))
            text.remove_prefix(1);
    }
}

void LXmlWriter::WriteAttributes(const LXmlNode& node)
{
    // The XML declaration must begin with its version.
    const bool is_declaration = node.Name() == "?xml";
    if (const std::string version = is_declaration ? node.GetAttribute("version") : ""; !version.empty())
        WriteAttribute("version", version);
    for (const auto& [name, value] : node.GetAttributes()) {
        if (!is_declaration || LCompareNoCase(name, "version") != 0)
            WriteAttribute(name, value);
    }
}

void LXmlWriter::WriteAttribute(std::string_view name, std::string_view value)
{
    m_out += ' ';
    m_out += name;
    m_out += "=\"";
    LAppendXmlEscaped(m_out, value);
    m_out += '"';
}

void LXmlWriter::EndLine(int depth)
{
    if (depth >= 0)
        m_out += '\n';
}

} // namespace

bool LXmlNode::Write(std::string& out, int depth) const
{
    const size_t before = out.size();
    LXmlWriter(out).Write(*this, depth);
    return out.size() > before;
}

bool LXmlNode::SaveToFile(LFile& file) const
{
    std::string text;
    LXmlWriter writer(text, &file);
    for (const LXmlNode* child = FirstChild(); child; child = child->NextSibling())
        writer.Write(*child, 0);
    return file.WriteString(text); // false also after an earlier failure
}

void LAppendXmlEscaped(std::string& out, std::string_view text)
{
    const char* plain = text.begin();
    for (const char* c = plain; c != text.end(); c++) {
        const char* const entity = EntityFor(*c);
        if (!entity)
            continue;
        out.append(plain, c);
        out += entity;
        plain = c + 1;
    }
    out.append(plain, text.end());
}
