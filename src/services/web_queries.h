#pragma once

#include <string>

// Parts of web addresses. Without the person's consent they tell the program's name and version, and nothing else.

void AppendProductQuery(std::string& address); // the first one; begins with "?"

// These append nothing without consent.
void AppendUsageQuery(std::string& address);
void AppendDaysRunsQuery(std::string& address, int days); // since the installation
void AppendInstallerSVarQuery(std::string& address);
void AppendOsClassQuery(std::string& address);
void AppendRefDataQuery(std::string& address);
void AppendReferrerQuery(std::string& address); // part of the product query, for addresses that begin otherwise
