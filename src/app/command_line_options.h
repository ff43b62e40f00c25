#pragma once

#include <string>
#include <string_view>
#include <vector>

// Whether the next argument is the option's value, whatever it looks like: so it is behind "-file" and the like.
bool TakesAnyValue(std::string_view option);

// Which of the arguments are options, by their places.
std::vector<size_t> FindOptions(const std::vector<std::string>& arguments);
bool HasOption(const std::vector<std::string>& arguments, std::string_view option);

// The first option that is also the name of a file here: "orvelle *" hands over the names of all files, and somebody
// may have called his like the option that erases discs. Empty: there is none.
std::string FindFileCalledLikeOption(const std::vector<std::string>& arguments);
