#pragma once

#include <string>
#include <string_view>
#include <vector>

// Below 0, 0 or above 0. Numbers count as numbers, so "track2" comes before "track10"; letters count without their
// case.
int CompareNamesNatural(std::string_view a, std::string_view b);

void SortNaturally(std::vector<std::string>& names);
