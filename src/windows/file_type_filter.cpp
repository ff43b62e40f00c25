#include "windows/file_type_filter.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>

using platform::FileType;

namespace {

std::vector<std::string> ParsePatterns(std::string_view text)
{
    std::vector<std::string> patterns;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(";,"), text.size());
        if (const std::string pattern = TrimSpaces(text.substr(0, end)); !pattern.empty())
            patterns.push_back(pattern);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return patterns;
}

// "Pictures (*.png,*.jpg)"
FileType ParseDescription(std::string_view text)
{
    const size_t bracket = text.rfind("(*");
    if (bracket == text.npos || !text.ends_with(')'))
        return {std::string(text), {}};
    return {TrimSpaces(text.substr(0, bracket)), ParsePatterns(text.substr(bracket + 1, text.size() - bracket - 2))};
}

bool Shows(const FileType& type, std::string_view extension)
{
    const std::string pattern = (extension.starts_with('.') ? "*" : "*.") + std::string(extension);
    return std::any_of(type.patterns.begin(), type.patterns.end(),
        [&pattern](const std::string& candidate) { return LCompareNoCase(candidate, pattern) == 0; });
}

} // namespace

std::vector<FileType> LParseFileTypeFilter(std::string_view filter, std::string_view default_extension, int32_t& group)
{
    std::vector<FileType> types;
    while (!filter.empty() && filter.front() != '\0') {
        const std::string_view text = filter.substr(0, filter.find('\0'));
        filter.remove_prefix(std::min(text.size() + 1, filter.size()));
        if (text.starts_with('*') && !types.empty())
            types.back().patterns = ParsePatterns(text);
        else
            types.push_back(ParseDescription(text));
    }
    std::erase_if(types, [](const FileType& type) { return type.patterns.empty(); });
    if (group < 0) {
        const auto found = std::find_if(
            types.begin(), types.end(), [&](const FileType& type) { return Shows(type, default_extension); });
        group = found == types.end() ? 0 : int32_t(found - types.begin());
    }
    return types;
}
