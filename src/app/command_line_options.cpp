#include "app/command_line_options.h"

#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <array>
#include <sys/stat.h>

bool TakesAnyValue(std::string_view option)
{
    return std::ranges::any_of(
        std::to_array({"-copies", "-drive", "-file", "-label", "-list", "-listed", "-normalize", "-type"}),
        [option](const char* name) { return LCompareNoCase(option, name) == 0; });
}

std::vector<size_t> FindOptions(const std::vector<std::string>& arguments)
{
    std::vector<size_t> places;
    for (size_t i = 0; i < arguments.size(); i++) {
        if (!arguments[i].starts_with('-'))
            continue;
        places.push_back(i);
        i += TakesAnyValue(arguments[i]);
    }
    return places;
}

bool HasOption(const std::vector<std::string>& arguments, std::string_view option)
{
    return std::ranges::any_of(
        FindOptions(arguments), [&](size_t place) { return LCompareNoCase(arguments[place], option) == 0; });
}

std::string FindFileCalledLikeOption(const std::vector<std::string>& arguments)
{
    for (const size_t place : FindOptions(arguments)) {
        const std::string& option = arguments[place];
        struct stat facts; // of a link, too, that leads to nothing
        const bool is_of_desktop = place == 1 && option == "-show"; // "orvelle -show FILES", which does no harm
        if (!is_of_desktop && lstat(option.c_str(), &facts) == 0)
            return option;
    }
    return {};
}
