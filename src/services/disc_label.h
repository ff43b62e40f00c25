#pragma once

#include <string>
#include <vector>

// A document for gLabels: a round label with the name of the disc above the hole and its titles below.
bool WriteDiscLabel(const std::string& path, const std::string& disc_name, const std::vector<std::string>& titles);
