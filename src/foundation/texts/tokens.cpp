/*
 * Cuts words, fields and arguments off the front of a view that the caller passes by reference;
 * each take shortens the view, so repeated calls walk through the text. The two splitters skip
 * blanks, take one piece and go round again until the view is empty.
 */
#include "foundation/texts/tokens.h"

#include <algorithm>

namespace {

bool IsBlank(char c)
{
    // Without the cast, bytes from 0x80 on would be negative where char is signed, and parts of
    // UTF-8 letters would count as blanks.
    return static_cast<unsigned char>(c) <= ' ';
}

void SkipBlanks(std::string_view& text)
{
    text.remove_prefix(std::find_if_not(text.begin(), text.end(), IsBlank) - text.begin());
}

// Takes the next field off the front of line, which begins with a quote; quotes written twice stand for one.
std::string TakeQuotedField(std::string_view& line)
{
    std::string field;
    do {
        line.remove_prefix(1);
        // Without a closing quote the field runs to the end of the line.
        const size_t end = std::min(line.find('"'), line.size());
        field += line.substr(0, end);
        line.remove_prefix(std::min(end + 1, line.size()));
        // A quote right behind the closing one belongs to the field, and the next round removes
        // it: "a""b" gives a"b.
        if (line.starts_with('"'))
            field += '"';
    } while (line.starts_with('"'));
    return field;
}

std::string TakePlainField(std::string_view& line)
{
    std::string_view field = LTakeUntilAny(line, ",");
    while (!field.empty() && IsBlank(field.back()))
        field.remove_suffix(1);
    return std::string(field);
}

// Takes the next argument off the front of line, which begins with its first character.
std::string TakeArgument(std::string_view& line)
{
    std::string argument;
    bool quoted = false;
    size_t i = 0;
    for (; i < line.size() && (quoted || line[i] != ' '); i++) {
        if (line[i] == '"') {
            // The closing quote ends the argument even if no blank follows: "a b"c gives a b and
            // then c.
            if (quoted) {
                i++;
                break;
            }
            quoted = true;
        } else if (line[i] == '\\' && line.substr(i + 1).starts_with(' ')) {
            argument += line[++i];
        } else {
            // A backslash before anything but a space stays in the argument.
            argument += line[i];
        }
    }
    line.remove_prefix(i);
    return argument;
}

} // namespace

std::string LTakeToken(std::string_view& text)
{
    // A text that begins with a blank gives an empty token and just loses its blanks.
    const std::string_view token(text.begin(), std::find_if(text.begin(), text.end(), IsBlank));
    text.remove_prefix(token.size());
    SkipBlanks(text);
    return std::string(token);
}

bool LAdvancePast(std::string_view& text, std::string_view pattern)
{
    const size_t found = text.find(pattern);
    text.remove_prefix(found == text.npos ? text.size() : found + pattern.size());
    return found != text.npos;
}

std::string_view LTakeUntilAny(std::string_view& text, std::string_view delimiters)
{
    const std::string_view taken = text.substr(0, text.find_first_of(delimiters));
    text.remove_prefix(taken.size());
    return taken;
}

std::vector<std::string> LSplitCsvLine(std::string_view line)
{
    std::vector<std::string> fields;
    for (SkipBlanks(line); !line.empty(); SkipBlanks(line)) {
        fields.push_back(line.starts_with('"') ? TakeQuotedField(line) : TakePlainField(line));
        // Drops what stands between a closing quote and the comma. A comma at the end adds no
        // field: a, gives one field, while a,,b gives three.
        LAdvancePast(line, ",");
    }
    return fields;
}

std::vector<std::string> LSplitCommandLine(std::string_view line)
{
    std::vector<std::string> arguments;
    for (SkipBlanks(line); !line.empty(); SkipBlanks(line))
        arguments.push_back(TakeArgument(line));
    return arguments;
}
