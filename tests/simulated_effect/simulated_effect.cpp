// An LV2 plug-in for one side: adds to each sample a part of the one before. What nobody has to connect, it fills when
// somebody does.
#include <lv2/core/lv2.h>

#include <cstring>

namespace {

enum Port { Input, Output, Part, Latency, Messages, PortCount };

// One instance per host handle, made by instantiate and deleted by cleanup.
struct Effect {
    void* ports[PortCount] = {};
    // Kept from one run to the next, so that the first sample of a block still gets its part of
    // the block before.
    float last = 0;

    void run(uint32_t frames)
    {
        const auto* const input = static_cast<const float*>(ports[Input]);
        auto* const output = static_cast<float*>(ports[Output]);
        for (uint32_t i = 0; i < frames; i++) {
            // With a part of 0.5, the input 1, 0, 0 gives 1, 0.5, 0: last holds the bare input,
            // not the output, so nothing echoes twice.
            output[i] = input[i] + last * *static_cast<const float*>(ports[Part]);
            last = input[i];
        }
        *static_cast<float*>(ports[Latency]) = 0;
        // Unlike Latency, this port may stay null; when connected, it needs 4096 writable bytes.
        if (ports[Messages])
            memset(ports[Messages], 0, 4096);
    }
};

constexpr LV2_Descriptor kDescriptor = {
    .URI = "urn:orvelle:test:effect",
    .instantiate = [](const LV2_Descriptor*, double, const char*, const LV2_Feature* const*) -> LV2_Handle {
        return new Effect;
    },
    .connect_port = [](LV2_Handle self, uint32_t port,
                        void* place) { static_cast<Effect*>(self)->ports[port] = place; },
    .activate = nullptr,
    .run = [](LV2_Handle self, uint32_t frames) { static_cast<Effect*>(self)->run(frames); },
    .deactivate = nullptr,
    .cleanup = [](LV2_Handle self) { delete static_cast<Effect*>(self); },
    .extension_data = nullptr,
};

} // namespace

LV2_SYMBOL_EXPORT const LV2_Descriptor* lv2_descriptor(uint32_t index)
{
    return index == 0 ? &kDescriptor : nullptr;
}
