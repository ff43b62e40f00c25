/*
 * Keeps the program's settings as text in the platform's preferences, under paths made from
 * section and key. Values set by UseForDisc lie over the stored ones: FindString looks there
 * first, and a write that merely repeats such a value is not stored. What walks the tree of keys,
 * such as EnumSubKeys, sees the stored preferences alone. LSettingsKey does the same work below a
 * fixed path, and LGetSVarSwitch keeps its switches together in one string.
 */
#include "foundation/settings/settings.h"

#include "foundation/counters.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/preferences.h"

#include <mutex>
#include <utility>
#include <vector>

namespace {

std::string DomainOf(std::string_view program)
{
    return "com.tavrinsoftware." + LStrToLower(program);
}

const std::string& OwnDomain()
{
    static const std::string domain = DomainOf("orvelle");
    return domain;
}

// Guards g_values_of_disc. It is not held during calls to the preferences, and FindValueOfDisc
// returns a copy that stays valid without it.
std::mutex g_mutex;
std::map<std::string, std::string> g_values_of_disc;

std::optional<std::string> FindValueOfDisc(const std::string& path)
{
    const std::lock_guard lock(g_mutex);
    const auto found = g_values_of_disc.find(path);
    return found == g_values_of_disc.end() ? std::nullopt : std::optional(found->second);
}

// False when it is to be stored.
bool IsWrittenBack(const std::string& path, std::string_view value)
{
    const std::lock_guard lock(g_mutex);
    const auto found = g_values_of_disc.find(path);
    // The exchange puts the new value into the map in either case, so that later reads find it.
    // With "5" from the disc, writing "5" stores nothing; writing "7" then changes the map and is
    // stored as well.
    return found != g_values_of_disc.end() && std::exchange(found->second, value) == value;
}

bool StartsWithNoCase(std::string_view text, std::string_view start)
{
    // substr cuts at the text's end, so a text shorter than start just doesn't match.
    return LCompareNoCase(text.substr(0, start.size()), start) == 0;
}

// "E3rdZt5fBannerOn" is E3rd, Zt5f, Banner, On: an entry begins with each capital that follows another character.
std::vector<std::string> SplitSwitches(std::string_view text)
{
    const auto is_capital = [](char c) { return c >= 'A' && c <= 'Z'; };
    std::vector<std::string> entries;
    char before = 'A';
    for (char c : text) {
        // Capitals in a row stay together: "ABcD" is ABc and D. The first character opens an entry
        // whatever it is.
        if (entries.empty() || (is_capital(c) && !is_capital(before)))
            entries.emplace_back();
        entries.back() += c;
        before = c;
    }
    return entries;
}

// Codes of four characters are stored as they are when on, and with another last character when off.
constexpr char kOffShift = 12;

// "E3rd" is stored as "E3rd" when on and as "E3rp" when off, as p is 12 after d. Other lengths get
// "on" or "off" in small letters, which SplitSwitches doesn't cut away from the code.
std::string SwitchEntry(std::string_view code, bool on)
{
    std::string entry(code);
    if (code.size() != 4)
        return entry + (on ? "on" : "off");
    if (!on)
        entry[3] += kOffShift;
    return entry;
}

} // namespace

std::optional<std::string> LSettings::FindString(std::string_view section, std::string_view key)
{
    const std::string path = LMakePath(section, key);
    const std::optional<std::string> value = FindValueOfDisc(path);
    return value ? value : platform::preference(OwnDomain(), path);
}

std::string LSettings::GetString(std::string_view section, std::string_view key, std::string_view otherwise)
{
    // The fallback is for a missing value; an empty one that is stored comes back empty. The
    // number and bool readers below treat both as missing.
    return FindString(section, key).value_or(std::string(otherwise));
}

int32_t LSettings::GetInt32(std::string_view section, std::string_view key, int32_t otherwise)
{
    return int32_t(GetInt(section, key, otherwise));
}

int64_t LSettings::GetInt(std::string_view section, std::string_view key, int64_t otherwise)
{
    const std::string text = GetString(section, key);
    return text.empty() ? otherwise : LStringToInt64(text);
}

double LSettings::GetDouble(std::string_view section, std::string_view key, double otherwise)
{
    const std::string text = GetString(section, key);
    return text.empty() ? otherwise : LStringToDouble(text);
}

bool LSettings::GetBool(std::string_view section, std::string_view key, bool otherwise)
{
    const std::string text = GetString(section, key);
    // The first character decides: "0" and "0.5" are false, while other text, even "no", is true.
    return text.empty() ? otherwise : text[0] != '0';
}

void LSettings::SetString(std::string_view section, std::string_view key, std::string_view value)
{
    const std::string path = LMakePath(section, key);
    if (!IsWrittenBack(path, value))
        platform::setPreference(OwnDomain(), path, std::string(value));
}

void LSettings::SetInt(std::string_view section, std::string_view key, int64_t value)
{
    SetString(section, key, std::to_string(value));
}

void LSettings::SetStrings(std::string_view section, const std::map<std::string, std::string>& values)
{
    std::map<std::string, std::string> by_path;
    // Collected first, so that the preferences are written in one call.
    for (const auto& [key, value] : values)
        if (const std::string path = LMakePath(section, key); !IsWrittenBack(path, value))
            by_path[path] = value;
    platform::setPreferences(OwnDomain(), by_path);
}

void LSettings::UseForDisc(std::map<std::string, std::string> values)
{
    const std::lock_guard lock(g_mutex);
    // Replaces the whole map, so nothing stays from an earlier disc, and an empty map ends the
    // overlay. The keys must be paths as LMakePath makes them, or lookups miss them.
    g_values_of_disc = std::move(values);
}

void LSettings::DeleteValue(std::string_view section, std::string_view key)
{
    {
        // The disc's value has to go as well, or reads would still find it. The block gives the
        // lock back before the preferences are called.
        const std::lock_guard lock(g_mutex);
        g_values_of_disc.erase(LMakePath(section, key));
    }
    platform::removePreference(OwnDomain(), LMakePath(section, key));
    platform::removePreference(OwnDomain(), LMakePath(section, "__" + std::string(key)));
}

bool LSettings::PathExists(std::string_view path)
{
    return platform::preference(OwnDomain(), std::string(path)).has_value();
}

void LSettings::CreateKeyPath(std::string_view path)
{
    // A path of slashes alone, or an empty one, has no other character to find; min then makes it
    // empty and the loop does nothing.
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    // Enters each part that a slash follows, with its name as the value. "Tools/Disc/Speed" gives
    // "Tools/" and "Tools/Disc/", with "Tools" and "Disc"; Speed gets no entry. Branches that
    // exist are left alone, and a doubled slash makes none, as it has no name.
    for (size_t slash = path.find('/'); slash != std::string_view::npos; slash = path.find('/', slash + 1)) {
        const std::string branch(path.substr(0, slash + 1));
        if (!branch.ends_with("//") && !PathExists(branch))
            platform::setPreference(OwnDomain(), branch, GetLastKeyName(branch));
    }
}

std::string LSettings::GetLastKeyName(std::string_view path)
{
    // With its closing slash, a branch would have an empty last name.
    if (path.ends_with('/'))
        path.remove_suffix(1);
    return LGetFileNameFromPath(path);
}

// Goes through the names below prefix in alphabetical order, regardless of case: pass an empty
// after first, then the name returned last. Each call searches the whole list for the smallest
// name beyond after, so the keys needn't be sorted and a name shared by many keys comes once. The
// prefix needs its closing slash, or names would begin in the middle of a word.
std::optional<std::string> LSettings::GetNextSubKeyName(std::string_view prefix, std::string_view after)
{
    std::optional<std::string> next;
    for (const std::string& key : platform::preferenceKeys(OwnDomain())) {
        if (!StartsWithNoCase(key, prefix))
            continue;
        // When no slash follows, the length comes out huge and substr takes the rest of the key.
        const std::string name = key.substr(prefix.size(), key.find('/', prefix.size()) - prefix.size());
        if (LCompareNoCase(name, after) > 0 && (!next || LCompareNoCase(name, *next) < 0))
            next = name;
    }
    return next;
}

// index is a place in the list of all stored keys, not a count of results. It is left on the key
// that was found, so the caller must raise it before asking for the next one. The list is read
// anew each time, so adding or deleting keys in between can shift the places.
std::optional<std::string> LSettings::EnumSubKeys(size_t& index, std::string_view path, std::string_view name)
{
    const std::string branch = LMakePath(name.empty() ? path : LMakePath(path, name), "");
    const std::vector<std::string> keys = platform::preferenceKeys(OwnDomain());
    for (; index < keys.size(); ++index) {
        if (!StartsWithNoCase(keys[index], branch))
            continue;
        std::string below = keys[index].substr(branch.size());
        if (below.ends_with('/'))
            below.pop_back();
        // Below "Tools/", both "Tools/Disc/" and "Tools/Speed" are found, as Disc and Speed. The
        // branch's own entry leaves nothing and is skipped, as is "Tools/Disc/Speed", which lies
        // deeper.
        if (!below.empty() && below.find('/') == std::string::npos)
            return below;
    }
    return std::nullopt;
}

std::string LSettings::GetOtherProgramString(
    std::string_view program, std::string_view section, std::string_view key, std::string_view otherwise)
{
    // Read straight from the other program's domain; values of a disc don't apply to it.
    return platform::preference(DomainOf(program), LMakePath(section, key)).value_or(std::string(otherwise));
}

void LSettings::SetOtherProgramString(
    std::string_view program, std::string_view section, std::string_view key, std::string_view value)
{
    platform::setPreference(DomainOf(program), LMakePath(section, key), std::string(value));
}

void LSettings::SetOtherProgramDigit(
    std::string_view program, std::string_view section, std::string_view key, int digit)
{
    SetOtherProgramString(program, section, key, std::to_string(digit));
}

std::string LSettings::GetSVar()
{
    return GetString("Software", "SVar");
}

std::string LSettings::GetInstallerSVar()
{
    return GetString("Software", "InstallerSVar");
}

void LSettings::DeleteSVar()
{
    DeleteValue("Software", "SVar");
}

void LSettingsKey::SetString(std::string_view name, std::string_view value) const
{
    // EnumSubKeys passes over deeper keys, so a branch is found by its own entry, which has to be
    // made here.
    LSettings::CreateKeyPath(m_path);
    LSettings::SetString(m_path, name, value);
}

std::string LSettingsKey::GetString(std::string_view name, std::string_view otherwise) const
{
    return LSettings::GetString(m_path, name, otherwise);
}

void LSettingsKey::DeleteValue(std::string_view name) const
{
    // Unlike LSettings::DeleteValue, this leaves the disc's value and the "__" key as they are.
    platform::removePreference(OwnDomain(), LMakePath(m_path, name));
}

bool LSettingsKey::HasSubKey(std::string_view name) const
{
    size_t index = 0;
    // True when something lies directly below the name; an entry for the branch itself is not
    // enough.
    return LSettings::EnumSubKeys(index, m_path, name).has_value();
}

// The first entry that matches decides, in its short form or with "on" or "off". A code without an
// entry is drawn at random and appended, so that later calls give the same answer: "E3rd" becomes
// "E3rdZt5r" when Zt5f is drawn as off. A code must begin with a capital, or SplitSwitches would
// join it to the entry before.
bool LGetSVarSwitch(std::string_view code)
{
    const std::string switches = LSettings::GetSVar();
    for (const std::string& entry : SplitSwitches(switches)) {
        if (entry == SwitchEntry(code, true) || entry == std::string(code) + "on")
            return true;
        if (entry == SwitchEntry(code, false) || entry == std::string(code) + "off")
            return false;
    }
    const bool drawn = LRandomBit();
    LSettings::SetString("Software", "SVar", switches + SwitchEntry(code, drawn));
    return drawn;
}
