/*
 * Builds a tree from XML text in one pass without recursion, and reads files for it. ParseInto
 * alternates between TakeText, which gathers text up to the next tag in m_pending_text, and
 * TakeTag, which adds nodes below the last entry of m_open; an end tag takes that entry off.
 * Pending text becomes a child before another node is added or the element closes, which keeps the
 * order of the document. Parse first cuts the text at a zero byte and evens out its line breaks,
 * and the methods rely on both.
 */
#include "foundation/containers/allocation.h"
#include "foundation/files/file.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/xml_node.h"

#include <algorithm>
#include <array>
#include <sys/stat.h>

namespace {

// m_open also holds the document, so 4096 elements may be open; the next one ends the parse.
constexpr size_t kMaxDepth = 4096;
constexpr size_t kBytesBetweenCancelChecks = 16384;

bool IsBlank(char c)
{
    return c == ' ' || c == '\t' || c == '\n';
}

bool EndsWord(char c)
{
    // Quotes and ampersands only interrupt the scan in TakeWord, which deals with them itself; a
    // question mark ends a word only in the "?>" of an instruction.
    switch (c) {
    case '"':
    case '\'':
    case '&':
    case '/':
    case '=':
    case '>':
    case ' ':
    case '\t':
    case '\n':
    case '?':
        return true;
    default:
        return false;
    }
}

// CR LF, LF CR and CR become LF.
std::string NormalizeLineBreaks(std::string_view text)
{
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        const char c = text[i];
        if (c != '\r' && c != '\n') {
            out += c;
            continue;
        }
        out += '\n';
        // The second half of a pair is skipped: CR LF CR LF gives two breaks. LF LF, where both
        // are alike, also gives two.
        if (i + 1 < text.size() && text[i + 1] == (c == '\r' ? '\n' : '\r'))
            i++;
    }
    return out;
}

class LXmlParser {
public:
    LXmlParser(std::string_view text, std::string& error, LTaskProgress* progress)
        : m_text(text), m_error(error), m_progress(progress)
    {
    }

    LTaskResult ParseInto(LXmlNode& document);

private:
    bool IsCancelled();
    bool AtEnd() const { return m_position == m_text.size(); }
    // Zero can mean the end because Parse has cut the text at the first zero byte.
    char Next() const { return AtEnd() ? 0 : m_text[m_position]; }

    void TakeText();
    void TakeTag();
    void TakeEndTag();
    void TakeSpecial(std::string_view name, std::string_view end);
    void TakeDocumentType();
    bool TakeAttributes(LXmlNode& element, char delimiter);
    char TakeWord(std::string& out, bool in_instruction);
    void TakeEntity(std::string& out);

    void FinishText();
    void FinishElement();
    template<class... Arguments>
    void Report(size_t position, std::string_view format, const Arguments&... arguments);
    void ReportUnterminated(std::string_view name);

    const std::string_view m_text;
    size_t m_position = 0;
    size_t m_next_cancel_check = 0;
    std::string& m_error;
    LTaskProgress* const m_progress;

    std::vector<LXmlNode*> m_open; // from the document to the element whose content comes next
    size_t m_tag = 0;              // where the current tag begins
    std::string m_pending_text;
    std::string m_name, m_attribute, m_value; // kept for their memory
};

LTaskResult LXmlParser::ParseInto(LXmlNode& document)
{
    // The old children go before the text is read, so the text must not be a view into them.
    document.RemoveChildren();
    m_open = {&document};
    // The list runs empty when the document itself is popped or the nesting is too deep; the parse
    // then ends early and keeps what it has.
    while (!m_open.empty()) {
        if (IsCancelled())
            return LTaskResult::Cancelled;
        TakeText();
        if (AtEnd()) {
            FinishText();
            // The document has no name, so a name here belongs to an element whose end tag is
            // missing.
            if (!m_open.back()->Name().empty())
                ReportUnterminated(m_open.back()->Name());
            break;
        }
        m_tag = m_position++;
        TakeTag();
    }
    return LTaskResult::Done;
}

bool LXmlParser::IsCancelled()
{
    if (!m_progress || m_position < m_next_cancel_check)
        return false;
    // After a question at byte 0 the next one comes after the first tag that ends at or beyond
    // byte 16384.
    m_next_cancel_check = m_position + kBytesBetweenCancelChecks;
    return m_progress->IsCancelled();
}

// Up to the next tag.
void LXmlParser::TakeText()
{
    while (true) {
        const size_t begin = m_position;
        while (!AtEnd() && m_text[m_position] != '<' && m_text[m_position] != '&')
            m_position++;
        m_pending_text += m_text.substr(begin, m_position - begin);
        if (Next() != '&')
            return;
        // The resolved character joins the same text: "a&amp;b" ends up as the one child "a&b".
        TakeEntity(m_pending_text);
    }
}

void LXmlParser::TakeTag()
{
    const std::string_view rest = m_text.substr(m_position);
    if (rest.starts_with("!--"))
        return TakeSpecial("!--", "-->");
    if (rest.starts_with("![CDATA["))
        return TakeSpecial("![CDATA[", "]]>");
    if (rest.starts_with("!DOCTYPE"))
        return TakeDocumentType();

    const bool is_instruction = rest.starts_with('?');
    // The name keeps a leading "?" or "!". An empty word before "/" means an end tag.
    const char delimiter = TakeWord(m_name, is_instruction);
    if (m_name.empty()) {
        if (delimiter == '/')
            return TakeEndTag();
        Report(m_tag, "Misplaced < without name. Use &lt; instead of < if appropriate.");
        return FinishElement();
    }

    FinishText();
    if (m_open.size() > kMaxDepth) {
        Report(m_tag, "Element <%s> is nested too deeply.", m_name);
        m_open.clear();
        return;
    }
    LXmlNode& element = m_open.back()->AddChild(m_name);
    if (m_name[0] == '!') {
        element.AddTextChild(m_text.substr(m_position));
        m_position = m_text.size();
        ReportUnterminated(m_name);
    } else if (TakeAttributes(element, delimiter) && !is_instruction) {
        // Only an element with content to come is opened; one closed by "/" and an instruction are
        // complete already.
        m_open.push_back(&element);
    }
}

// It closes the current element even when it names another one.
void LXmlParser::TakeEndTag()
{
    const char delimiter = TakeWord(m_name, false);
    const std::string& expected = m_open.back()->Name();
    if (expected.empty()) {
        Report(m_tag, "Misplaced </%s> which does not match a <%s>.", m_name, m_name);
    } else if (m_name != expected) {
        // With b still open inside a, the end tag of a closes b, and a stays open.
        Report(m_tag,
            "Element <%s> should be terminated with </%s>, was with %s. "
            "Check you have terminated your element properly.",
            expected, expected, m_name);
    }
    // On to behind the next ">". Without one, find gives npos, min turns that into the last byte,
    // and plus 1 is the end of the text.
    if (delimiter != '>')
        m_position = std::min(m_text.find('>', m_position), m_text.size() - 1) + 1;
    FinishElement();
}

// A comment or a CDATA section: its content is its only child, as it stands.
void LXmlParser::TakeSpecial(std::string_view name, std::string_view end)
{
    FinishText();
    m_position += name.size();
    const size_t content_end = m_text.find(end, m_position);
    m_open.back()->AddChild(name).AddTextChild(m_text.substr(m_position, content_end - m_position));
    if (content_end == m_text.npos)
        ReportUnterminated(name);
    m_position = content_end == m_text.npos ? m_text.size() : content_end + end.size();
}

// Its end is the first ">" outside square brackets.
void LXmlParser::TakeDocumentType()
{
    constexpr std::string_view kName = "!DOCTYPE";
    FinishText();
    m_position += kName.size();
    const size_t begin = m_position;
    bool in_brackets = false;
    while (!AtEnd() && (in_brackets || Next() != '>')) {
        // A flag and no count: the first "]" ends the brackets. A ">" between them, as in an
        // element declaration, doesn't end the tag.
        in_brackets = in_brackets ? Next() != ']' : Next() == '[';
        m_position++;
    }
    m_open.back()->AddChild(kName).AddTextChild(m_text.substr(begin, m_position - begin));
    if (AtEnd())
        ReportUnterminated(kName);
    else
        m_position++;
}

// Up to the end of the tag; true when the element's content follows.
bool LXmlParser::TakeAttributes(LXmlNode& element, char delimiter)
{
    const bool is_instruction = element.Name()[0] == '?';
    bool is_closed = false;
    // Each turn takes one attribute: b="1" c> gives b the value 1 with a blank as delimiter, then
    // c an empty value with ">", which ends the loop.
    while (delimiter != '>') {
        if (delimiter == 0) {
            Report(m_tag, "Tag <%s> does not have a closing '>'", element.Name());
            // The text ended inside the tag; false keeps the element from being opened.
            return false;
        }
        if (delimiter == '/')
            is_closed = true;

        delimiter = TakeWord(m_attribute, is_instruction);
        const auto skip_blanks = [this] {
            while (IsBlank(Next()))
                m_position++;
        };
        if (IsBlank(delimiter)) {
            skip_blanks();
            // Blanks may stand before "=". If something else follows, the blank remains the
            // delimiter and the attribute gets an empty value.
            if (Next() == '=')
                delimiter = m_text[m_position++];
        }
        m_value.clear();
        if (delimiter == '=') {
            skip_blanks();
            delimiter = TakeWord(m_value, is_instruction);
        }
        if (LCompareNoCase(m_attribute, "xml:space") == 0)
            element.preserveSpace = true;
        else if (!m_attribute.empty())
            element.SetAttribute(m_attribute, m_value);
    }
    return !is_closed;
}

// A name or a value: up to a delimiter outside quotes, which is taken too and returned; 0 at the end of the text. The
// "?>" of an instruction counts as ">".
char LXmlParser::TakeWord(std::string& out, bool in_instruction)
{
    out.clear();
    char quote = 0;
    while (true) {
        const size_t begin = m_position;
        // Inside quotes only the same quote or an ampersand stops the run, so "it's" keeps its
        // apostrophe.
        while (!AtEnd() && (quote ? Next() != quote && Next() != '&' : !EndsWord(Next())))
            m_position++;
        out += m_text.substr(begin, m_position - begin);
        if (AtEnd())
            return 0;

        const char c = m_text[m_position];
        if (c == '&') {
            TakeEntity(out);
            continue;
        }
        m_position++;
        if (c == '"' || c == '\'') {
            // A closing quote doesn't end the word: "1"2 reads as 12, up to the next delimiter.
            quote = quote ? 0 : c;
        } else if (c != '?') {
            return c;
        } else if (in_instruction && Next() == '>') {
            m_position++;
            return '>';
        } else {
            // This is how the name "?xml" gets its question mark.
            out += c;
        }
    }
}

// An ampersand that begins no entity is kept as it is.
void LXmlParser::TakeEntity(std::string& out)
{
    constexpr size_t kMaxLength = 23;

    const size_t ampersand = m_position++;
    // Without any of these characters the name is the rest of the text; the substr below is then
    // empty and so no ";".
    const std::string_view name = m_text.substr(m_position, m_text.find_first_of("; \t\n<&", m_position) - m_position);
    if (name.size() > kMaxLength || m_text.substr(m_position + name.size(), 1) != ";") {
        Report(ampersand,
            "Strings starting with an ampersand (&) must end with a semicolon (;). Either replace the '&' "
            "with '&amp;' or add a ';' at the end of the control string.");
        // m_position stands just behind the ampersand, so what follows is read as ordinary text:
        // "a & b" stays whole.
        out += '&';
        return;
    }
    m_position += name.size() + 1;

    if (name.starts_with('#')) {
        const bool hexadecimal = name.starts_with("#x");
        // Both &#65; and &#x41; give 65, an "A".
        const int64_t character = hexadecimal ? LParseHex(name.substr(2)) : LStringToInt64(name.substr(1));
        // The limit lies one above the last code point and comes before the cast, which would turn
        // 4294967361 (2^32 + 65) into an "A".
        if (character != 0)
            out += LUTF32ToUTF8(std::u32string(1, char32_t(std::min<int64_t>(character, 0x110000))));
        return;
    }
    constexpr std::array<std::pair<std::string_view, char>, 5> kEntities = {
        {{"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}}};
    const auto* known =
        std::find_if(kEntities.begin(), kEntities.end(), [&](auto& entity) { return entity.first == name; });
    out += known == kEntities.end() ? '&' : known->second;
}

void LXmlParser::FinishText()
{
    std::string_view text = m_pending_text;
    LXmlNode& parent = *m_open.back();
    if (!parent.preserveSpace) {
        // Line breaks and tabs go, blanks stay. The cast matters where char is signed: the UTF-8
        // bytes above 127 would be negative and count as control characters.
        const auto is_control = [](char c) { return static_cast<unsigned char>(c) < ' '; };
        while (!text.empty() && is_control(text.front()))
            text.remove_prefix(1);
        while (!text.empty() && is_control(text.back()))
            text.remove_suffix(1);
    }
    if (!text.empty())
        parent.AddTextChild(text);
    m_pending_text.clear();
}

void LXmlParser::FinishElement()
{
    // The text belongs to the element that closes, so it goes in before the pop.
    FinishText();
    m_open.pop_back();
}

// Only the first error is told: the others may be its consequences.
template<class... Arguments>
void LXmlParser::Report(size_t position, std::string_view format, const Arguments&... arguments)
{
    constexpr size_t kMaxLength = 259;

    if (!m_error.empty())
        return;
    const std::string_view before = m_text.substr(0, position);
    const auto line = std::count(before.begin(), before.end(), '\n') + 1;
    const size_t column = position - (before.rfind('\n') + 1) + 1;
    m_error = LCutUTF8(LFormat("Ln %d, Col %d: %s", line, column, LFormat(format, arguments...)), kMaxLength);
}

void LXmlParser::ReportUnterminated(std::string_view name)
{
    Report(m_text.size(),
        "(EOF) Element <%s> should be terminated with </%s>. Check you have terminated your element properly.", name,
        name);
}

} // namespace

LTaskResult LXmlNode::Parse(std::string_view text, std::string& error, LTaskProgress* progress)
{
    // Report keeps the first error and would take an old one for it.
    error.clear();
    text = text.substr(0, text.find('\0'));
    if (text.find('\r') == text.npos)
        return LXmlParser(text, error, progress).ParseInto(*this);
    // The temporary string lives until the end of the whole expression, so the parser's view of it
    // holds through ParseInto.
    return LXmlParser(NormalizeLineBreaks(text), error, progress).ParseInto(*this);
}

LTaskResult LXmlNode::LoadFile(LTaskProgress& progress, const std::string& path, std::string& error)
{
    constexpr uint64_t kMemoryPerByte = 20; // a tree is that much larger than its text

    struct stat file;
    if (stat(path.c_str(), &file) != 0) {
        error = LFormat("File does not exist: %s", path);
        return LTaskResult::Failed;
    }
    // With 1000 MB available, a file of 50 MB is refused and one of 49 MB goes on.
    if (kMemoryPerByte * uint64_t(file.st_size) >= LGetAvailableMemory()) {
        error = LFormat("Not enough memory available to load %s", path);
        return LTaskResult::Failed;
    }
    // The read below isn't interrupted by a cancel; Parse asks again on its way.
    if (progress.IsCancelled())
        return LTaskResult::Cancelled;

    std::string text;
    if (!LReadTextFile(path, text)) {
        error = LFormat("Cannot open xml file: %s", path);
        return LTaskResult::Failed;
    }
    // From here the old children are gone, also after a cancel, which leaves the part of the tree
    // built so far.
    return Parse(text, error, &progress);
}
