#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

// Settings of programs as keys and values of any bytes, one file for each domain ("com.tavrinsoftware.orvelle"). Any
// thread and any number of processes may use them at once: a reader sees what others have set, and no change is lost.
namespace platform {

std::optional<std::string> preference(const std::string& domain, const std::string& key);

// These return when the change is on the disk. False when it couldn't be written: it then counts for this run of the
// program, and is written with the next one that can be.
bool setPreference(const std::string& domain, const std::string& key, const std::string& value);
bool setPreferences(const std::string& domain, const std::map<std::string, std::string>& values); // all or none
bool removePreference(const std::string& domain, const std::string& key);

// In an order that stays while nothing changes.
std::vector<std::string> preferenceKeys(const std::string& domain);

} // namespace platform
