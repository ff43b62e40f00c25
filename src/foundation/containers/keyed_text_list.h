#pragma once

#include <algorithm>
#include <cstdint>
#include <forward_list>
#include <string>
#include <utility>

// One text for each number, the number added last in front.
class LKeyedTextList : public std::forward_list<std::pair<uint64_t, std::string>> {
public:
    void Set(uint64_t key, std::string text)
    {
        const auto found = std::find_if(begin(), end(), [key](const auto& entry) { return entry.first == key; });
        if (found == end())
            emplace_front(key, std::move(text));
        else
            found->second = std::move(text);
    }
    void DeleteAll() { clear(); }
};

// For sorting from the largest to the smallest: below, equal to or above 0.
constexpr int LCompareInt64Descending(int64_t a, int64_t b)
{
    return a > b ? -1 : a < b;
}
