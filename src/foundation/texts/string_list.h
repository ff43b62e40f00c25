#pragma once

#include <string>
#include <string_view>
#include <vector>

template<class Unit>
class LStringListTemplate : public std::vector<std::basic_string<Unit>> {
public:
    using std::vector<std::basic_string<Unit>>::vector;

    void Add(std::basic_string_view<Unit> text) { this->emplace_back(text); }
};
