#pragma once

#include "sound/plugins/sound_plugin.h"

// Says which effect something belongs to, also where that effect isn't installed: then it is stored again as it was.
struct LSoundPluginInfo {
    enum Kind : int32_t { Undefined = 0, Kept = 1, Effect = 2 }; // the second is known to others only

    Kind kind = Undefined;
    std::string name = "Undefined Plugin Type";
    std::string uri; // of an effect

    static LSoundPluginInfo Find(const std::string& uri); // with its name, if it is installed

    bool IsAvailable() const;
    std::unique_ptr<LSoundPlugin> CreatePlugin() const; // null when it isn't available
    bool IsSame(const LSoundPluginInfo& other) const
    {
        return kind == Effect && other.kind == kind && other.uri == uri;
    }

    void Save(LSdfWriter& file) const;
    void Load(LSdfReader& file, LSdfChunkIterator chunk);
    void LoadFromBody(LSdfChunkIterator& chunk); // of a single one, as older files have it

    // In the section "Settings", under keys that begin with the prefix.
    void SaveToSettingsStore(const std::string& prefix) const;
    void LoadFromSettingsStore(const std::string& prefix);
};
