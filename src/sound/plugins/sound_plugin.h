#pragma once

#include "foundation/files/sdf.h"
#include "sound/sound_source.h"

#include <memory>
#include <optional>
#include <string>

// One thing that a person can set.
struct LSoundPluginParameter {
    enum Kind { Integer = 0, Fraction = 8 }; // the second runs from 0 to 1

    Kind kind;
    std::string name;
    std::string unit;
    double minimum;
    double maximum;
    double value;
};

// An effect that can be set, stored and put before a sound. It is copied into the filter: what is set later isn't
// heard.
class LSoundPlugin {
public:
    virtual ~LSoundPlugin() = default;

    virtual LSoundSource CreateFilter(const LSoundSource& input) const = 0;
    virtual std::unique_ptr<LSoundPlugin> Clone() const = 0;
    virtual std::string GetName() const = 0;

    virtual int32_t GetParameterCount() const = 0;
    virtual std::optional<LSoundPluginParameter> GetParameter(int32_t index) const = 0;
    virtual void SetParameter(int32_t index, double value) = 0;
    virtual void Reset() = 0; // to what it was at first

    // Settings that come with it.
    virtual int32_t GetPresetCount() const = 0;
    virtual std::string GetPresetName(int32_t index) const = 0;
    virtual void SelectPreset(int32_t index) = 0;
    virtual int32_t GetCurrentPreset() const = 0; // whose values it has now; -1 for none

    // As chunks of the caller's file.
    virtual void SaveSettings(LSdfWriter& file) const;
    void LoadSettings(LSdfReader& file, LSdfChunkIterator chunk);
    virtual void LoadOldSettings(LSdfChunkIterator& /* chunk */) {} // which are a single one

protected:
    virtual void LoadChunk(LSdfChunkIterator& /* chunk */) {}

private:
    // Of whoever has stored the settings. Nothing here reads them.
    uint8_t m_host_flag = 0;
    int32_t m_host_value = 0;
};
