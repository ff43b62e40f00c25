/*
 * Finds LV2 plug-ins through lilv, describes their controls and presets, and runs them on the
 * caller's buffers. EffectKind::find checks a plug-in once and keeps the answer; an Effect is then
 * one running instance of such a kind. Values travel as a vector with one entry for each of the
 * kind's controls, in the same order, whether they come from a preset, from a stored state or go
 * to an instance. Work with lilv's shared world happens under one lock, while run takes none.
 */
#include "platform/audio/effects/effect.h"

#include <lilv/lilv.h>
#include <lv2/atom/atom.h>
#include <lv2/presets/presets.h>
#include <lv2/urid/urid.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <map>
#include <mutex>
#include <optional>

namespace platform {

namespace {

// Plug-ins name things by numbers, which their host gives out.
class Numbers {
public:
    // Both structures hold this object's address, and plug-ins get pointers to them, so it must
    // stay where it is as long as a plug-in may call.
    LV2_URID_Map map = {this, [](void* self, const char* uri) { return static_cast<Numbers*>(self)->numberOf(uri); }};
    LV2_URID_Unmap unmap = {
        this, [](void* self, LV2_URID number) { return static_cast<Numbers*>(self)->uriOf(number); }};

private:
    LV2_URID numberOf(const char* uri)
    {
        std::lock_guard guard(m_lock);
        // A known URI keeps its number, and a new one gets the next. Counting begins at 1, because
        // LV2 keeps 0 for no number.
        return m_numbers.try_emplace(uri, LV2_URID(m_numbers.size() + 1)).first->second;
    }

    const char* uriOf(LV2_URID number)
    {
        std::lock_guard guard(m_lock);
        // The text is still good after the lock is released: entries are never removed, and a map
        // doesn't move its keys when it grows.
        for (const auto& [uri, each] : m_numbers)
            if (each == number)
                return uri.c_str();
        return nullptr;
    }

    // Separate from the world's lock, which is already held while a plug-in is instantiated and
    // may ask for numbers. Sharing one std::mutex would lock it twice in the same thread.
    std::mutex m_lock;
    std::map<std::string, LV2_URID> m_numbers;
};

// All plug-ins of the system; read once and kept. One thread at a time uses it, with the lock.
struct World {
    World() : world(lilv_world_new()) { lilv_world_load_all(world); }

    std::mutex lock;
    LilvWorld* const world;
    Numbers numbers;
    const LV2_Feature map = {LV2_URID__map, &numbers.map};
    const LV2_Feature unmap = {LV2_URID__unmap, &numbers.unmap};
    // LV2 expects the list to end with a null pointer.
    const LV2_Feature* const features[3] = {&map, &unmap, nullptr};
};

World& theWorld()
{
    // Never deleted, so effects and kinds that are destroyed at the end of the program still find
    // the world and its lock.
    static World& world = *new World;
    return world;
}

// Owns a node and frees it. Nodes that lilv only lends, such as a plug-in's URI or a port's
// symbol, must not be put in here.
struct Node {
    explicit Node(LilvNode* node) : node(node) {}
    explicit Node(const char* uri) : node(lilv_new_uri(theWorld().world, uri)) {}
    ~Node() { lilv_node_free(node); }
    Node(const Node&) = delete;
    Node& operator=(const Node&) = delete;
    operator const LilvNode*() const { return node; }

    LilvNode* const node;
};

std::string textOf(const LilvNode* node)
{
    // The text belongs to the node, hence the copy: callers pass temporary nodes that are gone
    // after the statement. No node gives an empty text.
    const char* const text = node ? lilv_node_as_string(node) : nullptr;
    return text ? text : "";
}

// True when Effect can serve the plug-in: it connects audio and control ports and leaves the rest
// at null, which LV2 permits only for optional ones. Required features must be among those in
// World::features. Both loops run to the end, so that the list is freed on every way out.
bool wantsOnlyWhatWeHave(const LilvPlugin* plugin)
{
    bool is_known = true;
    const Node audio(LILV_URI_AUDIO_PORT), control(LILV_URI_CONTROL_PORT), optional(LV2_CORE__connectionOptional);
    for (uint32_t i = 0; i < lilv_plugin_get_num_ports(plugin); i++) {
        const LilvPort* const port = lilv_plugin_get_port_by_index(plugin, i);
        is_known = is_known && (lilv_port_is_a(plugin, port, audio) || lilv_port_is_a(plugin, port, control) ||
                                   lilv_port_has_property(plugin, port, optional));
    }
    LilvNodes* const wanted = lilv_plugin_get_required_features(plugin);
    LILV_FOREACH(nodes, i, wanted)
    {
        const std::string uri = textOf(lilv_nodes_get(wanted, i));
        is_known = is_known && (uri == LV2_URID__map || uri == LV2_URID__unmap);
    }
    lilv_nodes_free(wanted);
    return is_known;
}

template<class Number>
double numberAt(const void* place)
{
    Number number;
    // Copied bytewise, because the place need not be aligned for the number.
    memcpy(&number, place, sizeof number);
    return double(number);
}

// Takes the values that a preset has for the controls. "1" comes as a whole number, "1.0" doesn't.
struct Taker {
    const std::vector<EffectControl>& controls;
    std::vector<float>& values;

    static void take(const char* symbol, void* self, const void* value, uint32_t, uint32_t type)
    {
        // The type's number came from the same table, since readPreset gives its map to lilv.
        const std::string_view kind = theWorld().numbers.unmap.unmap(&theWorld().numbers, type);
        double number;
        if (kind == LV2_ATOM__Float)
            number = numberAt<float>(value);
        else if (kind == LV2_ATOM__Double)
            number = numberAt<double>(value);
        else if (kind == LV2_ATOM__Int || kind == LV2_ATOM__Bool)
            number = numberAt<int32_t>(value);
        else
            return;
        const Taker& taker = *static_cast<Taker*>(self);
        for (size_t i = 0; i < taker.controls.size(); i++)
            if (taker.controls[i].symbol == symbol)
                taker.values[i] = taker.controls[i].within(number);
    }
};

// What stands between two texts, from a place on.
std::optional<std::string_view> between(
    std::string_view text, std::string_view start, std::string_view end, size_t from = 0)
{
    // Looks for the end only behind the start, and gives nothing when either is missing. In "a [b]
    // c" the text between "[" and "]" is "b". The result points into the given text and must not
    // outlive it.
    const size_t first = text.find(start, from);
    const size_t last = first == text.npos ? text.npos : text.find(end, first + start.size());
    if (last == text.npos)
        return std::nullopt;
    return text.substr(first + start.size(), last - first - start.size());
}

} // namespace

float EffectControl::within(double value) const
{
    // Comparisons with NaN are false, which leads to the minimum; testing for value < minimum
    // instead would let NaN through. In a range from 0 to 1, 7 becomes 1 and -3 becomes 0.
    return value >= minimum ? float(std::min<double>(value, maximum)) : minimum; // also for what is no number
}

// Points to what the world owns, which lasts as long as the program.
struct EffectKind::Plugin {
    const LilvPlugin* plugin;
};

const EffectKind* EffectKind::find(const std::string& uri)
{
    static std::map<std::string, std::unique_ptr<EffectKind>> known;
    World& world = theWorld();
    const std::lock_guard guard(world.lock);
    // The entry is made before the search. If the plug-in is absent or can't be used, it stays
    // null, and later calls get null without another look. Entries are never taken out, so the
    // pointers that callers hold stay good.
    const auto [place, is_new] = known.try_emplace(uri);
    if (!is_new)
        return place->second.get();
    const Node node(uri.c_str());
    const LilvPlugin* const plugin =
        node.node ? lilv_plugins_get_by_uri(lilv_world_get_all_plugins(world.world), node) : nullptr;
    if (plugin && lilv_plugin_verify(plugin) && wantsOnlyWhatWeHave(plugin))
        place->second.reset(new EffectKind({plugin}));
    return place->second.get();
}

// Runs within find, which holds the world's lock, so nothing here may take it again.
EffectKind::EffectKind(const Plugin& found) : m_plugin(new Plugin(found))
{
    const LilvPlugin* const plugin = found.plugin;
    LilvWorld* const world = theWorld().world;
    m_uri = textOf(lilv_plugin_get_uri(plugin));
    // lilv hands over the name as a new node, which has to be freed, while the URI above is only
    // lent.
    m_name = textOf(Node(lilv_plugin_get_name(plugin)));

    const Node audio(LILV_URI_AUDIO_PORT), control(LILV_URI_CONTROL_PORT), input(LILV_URI_INPUT_PORT),
        in_parts_of_the_rate(LV2_CORE__sampleRate);
    const uint32_t count = lilv_plugin_get_num_ports(plugin);
    // Indexed by port, so there is room for those that aren't controls too. lilv writes NaN where
    // a plug-in gives no number.
    std::vector<float> minimums(count), maximums(count), standards(count);
    lilv_plugin_get_port_ranges_float(plugin, minimums.data(), maximums.data(), standards.data());
    for (uint32_t i = 0; i < count; i++) {
        const LilvPort* const port = lilv_plugin_get_port_by_index(plugin, i);
        const bool is_input = lilv_port_is_a(plugin, port, input);
        if (lilv_port_is_a(plugin, port, audio)) {
            (is_input ? m_inputs : m_outputs).push_back(i);
        } else if (!is_input && lilv_port_is_a(plugin, port, control)) {
            // Values that the plug-in reports. They need a place to be written to, which Effect
            // gives them.
            m_told_ports.push_back(i);
        } else if (is_input && lilv_port_is_a(plugin, port, control)) {
            constexpr float kUsualRate = 44100;
            // LV2 lets a port state its limits as multiples of the sample rate: a maximum of 0.5
            // becomes 22050 here.
            const float unit = lilv_port_has_property(plugin, port, in_parts_of_the_rate) ? kUsualRate : 1;
            const float minimum = std::isnan(minimums[i]) ? 0 : minimums[i] * unit;
            const float maximum = std::isnan(maximums[i]) ? 1 : maximums[i] * unit;
            const float standard = std::isnan(standards[i]) ? minimum : standards[i];
            // The limits are widened where needed to take in the standard value, so within doesn't
            // change it. Limits of 0 and 1 with a standard of 2 become 0 and 2.
            m_controls.push_back(
                {textOf(lilv_port_get_symbol(plugin, port)), textOf(Node(lilv_port_get_name(plugin, port))),
                    std::min(minimum, standard), std::max(maximum, standard), standard});
            // Grows together with m_controls: entry i of both belongs to value i.
            m_control_ports.push_back(i);
        }
    }

    const Node preset(LV2_PRESETS__Preset), label(LILV_NS_RDFS "label");
    LilvNodes* const presets = lilv_plugin_get_related(plugin, preset);
    LILV_FOREACH(nodes, i, presets)
    {
        const LilvNode* const node = lilv_nodes_get(presets, i);
        // A preset's description is in a file of its own that lilv reads on request. Before this,
        // its label can't be found.
        lilv_world_load_resource(world, node);
        m_presets.push_back({textOf(node), textOf(Node(lilv_world_get(world, node, label, nullptr)))});
    }
    lilv_nodes_free(presets);
    std::ranges::sort(m_presets, {}, &EffectPreset::name);
}

EffectKind::~EffectKind() = default;

// As other programs store such presets. They are read here without lilv, which damaged ones bring down.
std::string EffectKind::stateText(const std::vector<float>& values) const
{
    std::string text = "@prefix lv2: <http://lv2plug.in/ns/lv2core#> .\n"
                       "@prefix pset: <http://lv2plug.in/ns/ext/presets#> .\n\n"
                       "<urn:orvelle:state>\n\ta pset:Preset ;\n\tlv2:appliesTo <" +
                       m_uri + ">";
    // Needs a value for each control. The first one opens the list of ports and the others
    // continue it after a comma, so the text is also complete without controls.
    for (size_t i = 0; i < m_controls.size(); i++) {
        char number[64];
        // Writes a point as decimal sign in any locale, and the shortest digits that read back as
        // the same float. The largest float has 39 digits before the point, so 64 characters
        // suffice.
        char* const end = std::to_chars(std::begin(number), std::end(number), values[i], std::chars_format::fixed).ptr;
        text += std::string(i == 0 ? " ;\n\tlv2:port" : " ,") + " [\n\t\tlv2:symbol \"" + m_controls[i].symbol +
                "\" ;\n\t\tpset:value " + std::string(number, size_t(end - number)) + "\n\t]";
    }
    return text + " .\n";
}

std::string EffectKind::ownerOf(const std::string& state)
{
    return std::string(between(state, "appliesTo <", ">").value_or(""));
}

bool EffectKind::readState(const std::string& text, std::vector<float>& values) const
{
    // A state of another plug-in is refused before any value is touched.
    if (ownerOf(text) != m_uri)
        return false;
    size_t place = 0;
    while (const auto found = between(text, "[", "]", place)) {
        const std::string_view control = *found;
        // The found part is a view into the text, so the difference of the pointers is the place
        // of its closing bracket. Each round starts there, which moves it forward; a bracket that
        // is never closed ends the loop.
        place = size_t(control.data() + control.size() - text.data());
        const std::string_view symbol = between(control, "symbol \"", "\"").value_or("");
        const auto known = std::ranges::find(m_controls, symbol, &EffectControl::symbol);
        constexpr std::string_view kValue = "value ";
        const size_t number = control.find(kValue);
        float value;
        // The end of this bracket limits the reading, so no number is taken from the next control.
        // Unknown symbols and unreadable numbers are passed over and leave the old value; what is
        // read is brought into the control's range.
        if (known != m_controls.end() && number != control.npos &&
            std::from_chars(control.data() + number + kValue.size(), control.data() + control.size(), value).ec ==
                std::errc())
            values[known - m_controls.begin()] = known->within(value);
    }
    return true;
}

bool EffectKind::readPreset(const EffectPreset& preset, std::vector<float>& values) const
{
    World& world = theWorld();
    const std::lock_guard guard(world.lock);
    // Finds the preset in what the constructor loaded into the world.
    LilvState* const state = lilv_state_new_from_world(world.world, &world.numbers.map, Node(preset.uri.c_str()));
    if (!state)
        return false;
    Taker taker = {m_controls, values};
    lilv_state_emit_port_values(state, Taker::take, &taker);
    lilv_state_free(state);
    return true;
}

// The plug-in keeps the addresses given here. The buffers must stay in place as long as the effect
// runs, with one for each audio port in the kind's order, and m_values must not grow or shrink.
Effect::Effect(const EffectKind& kind, int sample_rate, std::vector<float> values,
    const std::vector<const float*>& inputs, const std::vector<float*>& outputs)
    : m_values(std::move(values))
{
    World& world = theWorld();
    const std::lock_guard guard(world.lock);
    const LilvPlugin* const plugin = kind.m_plugin->plugin;
    LilvInstance* const instance = lilv_plugin_instantiate(plugin, sample_rate, world.features);
    // An effect without an instance must not be run; the destructor passes it over.
    if (!instance)
        return;
    m_instance = instance;
    // First all ports get null, which remains for the optional ones of other types. The loops
    // below then set the ports that are used, so this has to come before them.
    for (uint32_t i = 0; i < lilv_plugin_get_num_ports(plugin); i++)
        lilv_instance_connect_port(instance, i, nullptr);
    for (size_t i = 0; i < kind.m_control_ports.size(); i++)
        lilv_instance_connect_port(instance, kind.m_control_ports[i], &m_values[i]);
    // All reported values go to the same place, each over the last.
    for (const uint32_t port : kind.m_told_ports)
        lilv_instance_connect_port(instance, port, &m_unheard);
    for (size_t i = 0; i < kind.m_inputs.size(); i++)
        lilv_instance_connect_port(instance, kind.m_inputs[i], const_cast<float*>(inputs[i]));
    for (size_t i = 0; i < kind.m_outputs.size(); i++)
        lilv_instance_connect_port(instance, kind.m_outputs[i], outputs[i]);
    lilv_instance_activate(instance);
}

Effect::~Effect()
{
    if (!m_instance)
        return;
    // Freeing is guarded like instantiating. The caller sees to it that run has returned by then,
    // since run doesn't take this lock.
    const std::lock_guard guard(theWorld().lock);
    auto* const instance = static_cast<LilvInstance*>(m_instance);
    lilv_instance_deactivate(instance);
    lilv_instance_free(instance);
}

void Effect::run(uint32_t frames)
{
    // Without a lock, so it doesn't wait while another thread searches plug-ins or reads a preset.
    // Each connected buffer must have room for this many frames.
    lilv_instance_run(static_cast<LilvInstance*>(m_instance), frames);
}

} // namespace platform
