/*
 * Connects to the sound server and asks it for its devices. A context comes back while it is still
 * connecting, so its user has to turn the loop until it is ready. listSoundDevices() does that on
 * the calling thread, with a connection of its own that ends with the call. Without libpulse the
 * loop is null, then the context too, and the list stays empty.
 */
#include "platform/audio/sound_server.h"

#include "platform/audio/sound_devices.h"

#include <chrono>

namespace platform {

Owned<pa_mainloop> makeSoundServerLoop()
{
    return Owned<pa_mainloop>(openLibrary<PulseLibrary>() ? libPulse().pa_mainloop_new() : nullptr);
}

Owned<pa_context> connectToSoundServer(pa_mainloop* loop)
{
    constexpr char kName[] = "Orvelle Disc Burning";
    if (!loop)
        return nullptr;
    const Owned<pa_proplist> properties(libPulse().pa_proplist_new());
    libPulse().pa_proplist_sets(properties.get(), PA_PROP_APPLICATION_NAME, kName);
    libPulse().pa_proplist_sets(properties.get(), PA_PROP_APPLICATION_ICON_NAME, "orvelle");
    Owned<pa_context> context(
        libPulse().pa_context_new_with_proplist(libPulse().pa_mainloop_get_api(loop), kName, properties.get()));
    // Catches only what fails at once; a server that doesn't answer shows later in the context's
    // state.
    if (context && libPulse().pa_context_connect(context.get(), nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0)
        context.reset();
    return context;
}

std::vector<SoundDevice> listSoundDevices()
{
    using Clock = std::chrono::steady_clock;
    struct List {
        std::vector<SoundDevice> devices;
        bool is_complete = false;
    } list;
    // Called once for each device and once more with end set, when device must not be read. An
    // error sets end as well, so the wait is over then, too.
    const auto add = [](pa_context*, const pa_sink_info* device, int end, void* to) {
        auto& list = *static_cast<List*>(to);
        if (end)
            list.is_complete = true;
        else
            list.devices.push_back({device->name, device->description});
    };
    const Owned<pa_mainloop> loop = makeSoundServerLoop();
    const Owned<pa_context> context = connectToSoundServer(loop.get());
    bool has_asked = false;
    const Clock::time_point end = Clock::now() + std::chrono::seconds(1);
    while (context && !list.is_complete && PA_CONTEXT_IS_GOOD(libPulse().pa_context_get_state(context.get()))) {
        // The context stays ready for many turns; asking at each would list the devices
        // repeatedly.
        if (!has_asked && libPulse().pa_context_get_state(context.get()) == PA_CONTEXT_READY) {
            has_asked = true;
            if (pa_operation* const question = libPulse().pa_context_get_sink_info_list(context.get(), add, &list))
                libPulse().pa_operation_unref(question);
        }
        // Reckoned anew at each turn, so that many small events can't stretch the second. When it
        // is over, the devices that have come so far are returned.
        const auto left = std::chrono::duration_cast<std::chrono::microseconds>(end - Clock::now()).count();
        if (left <= 0 || libPulse().pa_mainloop_prepare(loop.get(), int(left)) < 0 ||
            libPulse().pa_mainloop_poll(loop.get()) < 0 || libPulse().pa_mainloop_dispatch(loop.get()) < 0)
            break;
    }
    return list.devices;
}

} // namespace platform
