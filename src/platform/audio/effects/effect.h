#pragma once

#include <memory>
#include <string>
#include <vector>

// Effects of others: LV2 plug-ins, which the system has installed. Nothing is looked for before the first call.
namespace platform {

struct EffectControl {
    std::string symbol; // its name for programs
    std::string name;
    float minimum;
    float maximum;
    float standard;

    float within(double value) const; // the nearest that it can have
};

struct EffectPreset {
    std::string uri;
    std::string name;
};

// A kind of effect, by its address such as "http://drobilla.net/plugins/mda/Delay". Kinds live as long as the program.
class EffectKind {
public:
    static const EffectKind* find(const std::string& uri); // null when it isn't installed, or wants what we don't have
    ~EffectKind();

    const std::string& uri() const { return m_uri; }
    const std::string& name() const { return m_name; }
    const std::vector<EffectControl>& controls() const { return m_controls; }
    const std::vector<EffectPreset>& presets() const { return m_presets; }
    int inputCount() const { return int(m_inputs.size()); }
    int outputCount() const { return int(m_outputs.size()); }

    // Values of all controls, as a text that tells whose they are; and back. False for the text of another effect.
    std::string stateText(const std::vector<float>& values) const;
    bool readState(const std::string& text, std::vector<float>& values) const;
    static std::string ownerOf(const std::string& state); // its effect's address; empty for other texts
    bool readPreset(const EffectPreset& preset, std::vector<float>& values) const;

private:
    friend class Effect;
    struct Plugin;

    explicit EffectKind(const Plugin& plugin);

    std::unique_ptr<Plugin> m_plugin;
    std::string m_uri;
    std::string m_name;
    std::vector<EffectControl> m_controls;
    std::vector<EffectPreset> m_presets;
    std::vector<uint32_t> m_control_ports;
    std::vector<uint32_t> m_told_ports; // where it tells something, such as its latency
    std::vector<uint32_t> m_inputs;
    std::vector<uint32_t> m_outputs;
};

// One that works, for sound of one rate: from the inputs to the outputs, a place for each that the kind has. It
// remembers what it has heard, and many keep that whatever they are told: another place in the sound gets a new one.
class Effect {
public:
    Effect(const EffectKind& kind, int sample_rate, std::vector<float> values, const std::vector<const float*>& inputs,
        const std::vector<float*>& outputs);
    ~Effect();
    Effect(const Effect&) = delete;
    Effect& operator=(const Effect&) = delete;

    bool isOpen() const { return m_instance; }
    void run(uint32_t frames);

private:
    std::vector<float> m_values;
    float m_unheard = 0;
    void* m_instance = nullptr;
};

} // namespace platform
