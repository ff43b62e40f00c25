/*
 * Turns the identity of an effect into chunks of a file or entries of the settings store, and
 * back. A description loaded from chunks keeps the name and uri it finds, whether or not the
 * effect is installed, so it can be saved again with both. The settings store holds no name, so
 * there it is looked up anew by the uri. Kind numbers that are read from outside pass through
 * KnownKind first.
 */
#include "sound/plugins/plugin_info.h"

#include "foundation/settings/settings.h"
#include "platform/audio/effects/effect.h"
#include "sound/plugins/effect_plugin.h"

#include <algorithm>
#include <cstring>

namespace {

enum : uint16_t { kDescription = 0x4000, kKind = 0x4001, kName = 0x4002, kUri = 0x2004 };

// A stored number such as 7 becomes Undefined, so that no value without a name gets into the enum.
LSoundPluginInfo::Kind KnownKind(int32_t number)
{
    return number == LSoundPluginInfo::Kept || number == LSoundPluginInfo::Effect ? LSoundPluginInfo::Kind(number)
                                                                                  : LSoundPluginInfo::Undefined;
}

// Save puts the kind and name of an effect one container deeper than its uri. Both levels are read
// into the same info, and is_inner ends the recursion after one step, however deeply a file nests
// its containers.
void LoadDescription(LSdfReader& file, const LSdfChunkHeader& description, LSoundPluginInfo& info, bool is_inner)
{
    int32_t kind;
    for (LSdfChunkIterator chunk(file, description); chunk; chunk.Next()) {
        if (chunk->id == kDescription && !is_inner)
            LoadDescription(file, *chunk, info, true);
        else if (chunk->id == kKind && chunk.ReadInt(kind))
            info.kind = KnownKind(kind);
        else if (chunk->id == kName)
            chunk.ReadString(info.name);
        else if (chunk->id == kUri)
            chunk.ReadString(info.uri);
    }
}

} // namespace

LSoundPluginInfo LSoundPluginInfo::Find(const std::string& uri)
{
    const platform::EffectKind* const effect = platform::EffectKind::find(uri);
    return {.kind = Effect, .name = effect ? effect->name() : "", .uri = uri};
}

bool LSoundPluginInfo::IsAvailable() const
{
    return kind == Effect && platform::EffectKind::find(uri);
}

std::unique_ptr<LSoundPlugin> LSoundPluginInfo::CreatePlugin() const
{
    return IsAvailable() ? std::make_unique<LEffectPlugin>(uri) : nullptr;
}

void LSoundPluginInfo::Save(LSdfWriter& file) const
{
    const auto write_base = [&] {
        file.WriteIntChunk(kKind, kind);
        file.WriteTextChunk(kName, name);
    };
    // The kind has to stand before the container, because Load passes over a description until it
    // has met a kind.
    file.WriteIntChunk(kKind, kind);
    file.BeginChunk(kDescription, LSdfKind::Container);
    if (kind == Effect) {
        file.BeginChunk(kDescription, LSdfKind::Container);
        write_base();
        file.EndChunk();
        file.WriteTextChunk(kUri, uri);
    } else {
        write_base();
    }
    file.EndChunk();
}

void LSoundPluginInfo::Load(LSdfReader& file, LSdfChunkIterator chunk)
{
    bool has_kind = false;
    for (int32_t number = 0; chunk; chunk.Next()) {
        // Each kind chunk starts afresh, so of several descriptions in a row the last one counts,
        // with nothing left over from those before.
        if (chunk->id == kKind) {
            *this = {};
            kind = chunk.ReadInt(number) ? KnownKind(number) : Undefined;
            has_kind = true;
        } else if (chunk->id == kDescription && has_kind) {
            LoadDescription(file, *chunk, *this, false);
        }
    }
}

void LSoundPluginInfo::LoadFromBody(LSdfChunkIterator& chunk)
{
    std::vector<uint8_t> body;
    int32_t kinds[2] = {}; // the second counts
    chunk.ReadBody(body);
    // A body shorter than the two numbers is filled up with zeros, so the copy stays inside it and
    // a missing kind reads as 0, Undefined.
    body.resize(std::max(body.size(), sizeof kinds));
    memcpy(kinds, body.data(), sizeof kinds);
    // The name runs to the first zero byte, or to the end of the body if there is none.
    const auto text = body.begin() + sizeof kinds;
    *this = {.kind = KnownKind(kinds[1]), .name = std::string(text, std::find(text, body.end(), 0)), .uri = ""};
}

void LSoundPluginInfo::SaveToSettingsStore(const std::string& prefix) const
{
    LSettings::SetInt("Settings", prefix + "PluginType", kind);
    LSettings::SetString("Settings", prefix + "Type", uri);
}

void LSoundPluginInfo::LoadFromSettingsStore(const std::string& prefix)
{
    kind = KnownKind(LSettings::GetInt32("Settings", prefix + "PluginType"));
    if (kind == Effect)
        *this = Find(LSettings::GetString("Settings", prefix + "Type"));
}
