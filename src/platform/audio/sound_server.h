#pragma once

// The way to the sound server, PulseAudio or PipeWire: both serve libpulse. For this folder alone.

#include <memory>
#include <pulse/pulseaudio.h>

namespace platform {

struct Release {
    void operator()(pa_mainloop* loop) const { pa_mainloop_free(loop); }
    void operator()(pa_proplist* properties) const { pa_proplist_free(properties); }
    void operator()(pa_context* context) const
    {
        pa_context_disconnect(context);
        pa_context_unref(context);
    }
    void operator()(pa_stream* stream) const
    {
        pa_stream_disconnect(stream);
        pa_stream_unref(stream);
    }
};

template<class Object>
using Owned = std::unique_ptr<Object, Release>;

// Null when there is none. It becomes ready, or fails, while the loop runs.
Owned<pa_context> connectToSoundServer(pa_mainloop* loop);

} // namespace platform
