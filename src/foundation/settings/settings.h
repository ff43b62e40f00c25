#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

// The program's options and state: texts by section and key. Read where they are needed, written at once, from any
// thread.
class LSettings {
public:
    static std::string GetString(std::string_view section, std::string_view key, std::string_view otherwise = {});
    static std::optional<std::string> FindString(std::string_view section, std::string_view key);
    static int32_t GetInt32(std::string_view section, std::string_view key, int32_t otherwise = 0);
    static int64_t GetInt(std::string_view section, std::string_view key, int64_t otherwise = 0);
    static double GetDouble(std::string_view section, std::string_view key, double otherwise = 0);
    static bool GetBool(std::string_view section, std::string_view key, bool otherwise = false); // "0" is off

    static void SetString(std::string_view section, std::string_view key, std::string_view value);
    static void SetInt(std::string_view section, std::string_view key, int64_t value);
    static void SetStrings(std::string_view section, const std::map<std::string, std::string>& values); // at once
    static void DeleteValue(std::string_view section, std::string_view key);

    // What a project brings along for its disc, by section and key with a slash between them. Until the next disc it
    // comes before what is stored. Written back as it is, it isn't stored; only a change is, and holds here, too.
    static void UseForDisc(std::map<std::string, std::string> values);

    // Sections may hold slashes and so form a tree; a branch made by CreateKeyPath has a value of its own, its name.
    static bool PathExists(std::string_view path);
    static void CreateKeyPath(std::string_view path); // every part that ends with a slash
    static std::string GetLastKeyName(std::string_view path);

    // The children of prefix one after the other, in alphabetical order; empty `after` gives the first.
    static std::optional<std::string> GetNextSubKeyName(std::string_view prefix, std::string_view after);

    // A key directly below the path, looked for from this index on, which is then where it stands. Add 1 for the next.
    static std::optional<std::string> EnumSubKeys(size_t& index, std::string_view path, std::string_view name = {});

    // The settings of the maker's other programs, by their short name.
    static std::string GetOtherProgramString(
        std::string_view program, std::string_view section, std::string_view key, std::string_view otherwise = {});
    static void SetOtherProgramString(
        std::string_view program, std::string_view section, std::string_view key, std::string_view value);
    static void SetOtherProgramDigit(
        std::string_view program, std::string_view section, std::string_view key, int digit);

    // Experiments that this copy of the program takes part in.
    static std::string GetSVar();
    static std::string GetInstallerSVar();
    static void DeleteSVar();
};

// One branch of the tree, such as "PushNotifications/news/"; it is made with those above it when something is stored.
class LSettingsKey {
public:
    explicit LSettingsKey(std::string path) : m_path(std::move(path)) {}

    void SetString(std::string_view name, std::string_view value) const;
    std::string GetString(std::string_view name, std::string_view otherwise = {}) const;
    void DeleteValue(std::string_view name) const;
    bool HasSubKey(std::string_view name) const;

private:
    std::string m_path;
};

// A switch that is drawn at random once and then stays as it is.
bool LGetSVarSwitch(std::string_view code);
