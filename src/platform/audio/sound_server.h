/*
 * Makes libpulse usable without linking to it, so that the program also starts where it is
 * missing. PulseLibrary looks up each function by its name, and libPulse() gives access to them.
 * Owned pointers hand their objects back through the same functions. A loop from
 * makeSoundServerLoop() comes first: if it is null, nothing else here may be called but
 * connectToSoundServer(), which passes the null on.
 */
#pragma once

// The way to the sound server, PulseAudio or PipeWire: both serve libpulse. For this folder alone.

#include "platform/base/loaded_library.h"

#include <memory>
#include <pulse/pulseaudio.h>

namespace platform {

// libpulse's functions under their own names. It is opened with the first sound.
class PulseLibrary {
    // Has to stay the first member: the ones below are initialized from it, in the order of their
    // declaration.
    LoadedLibrary m_file{"libpulse.so.0"};

public:
    // The type comes from libpulse's own header, and the :: reaches past the member of the same
    // name. The compiler can't check the text, so it must be the same name again.
    decltype(&::pa_mainloop_new) pa_mainloop_new = m_file("pa_mainloop_new");
    decltype(&::pa_mainloop_free) pa_mainloop_free = m_file("pa_mainloop_free");
    decltype(&::pa_mainloop_get_api) pa_mainloop_get_api = m_file("pa_mainloop_get_api");
    // Prepare, poll and dispatch make one turn of the loop, in this order. Prepare takes the
    // longest wait in microseconds, negative for no limit.
    decltype(&::pa_mainloop_prepare) pa_mainloop_prepare = m_file("pa_mainloop_prepare");
    decltype(&::pa_mainloop_poll) pa_mainloop_poll = m_file("pa_mainloop_poll");
    decltype(&::pa_mainloop_dispatch) pa_mainloop_dispatch = m_file("pa_mainloop_dispatch");
    // For other threads, while the loop's own one is waiting in poll.
    decltype(&::pa_mainloop_wakeup) pa_mainloop_wakeup = m_file("pa_mainloop_wakeup");
    decltype(&::pa_proplist_new) pa_proplist_new = m_file("pa_proplist_new");
    decltype(&::pa_proplist_free) pa_proplist_free = m_file("pa_proplist_free");
    decltype(&::pa_proplist_sets) pa_proplist_sets = m_file("pa_proplist_sets");
    decltype(&::pa_context_new_with_proplist) pa_context_new_with_proplist = m_file("pa_context_new_with_proplist");
    decltype(&::pa_context_connect) pa_context_connect = m_file("pa_context_connect");
    decltype(&::pa_context_disconnect) pa_context_disconnect = m_file("pa_context_disconnect");
    decltype(&::pa_context_unref) pa_context_unref = m_file("pa_context_unref");
    decltype(&::pa_context_get_state) pa_context_get_state = m_file("pa_context_get_state");
    decltype(&::pa_context_get_sink_info_list) pa_context_get_sink_info_list = m_file("pa_context_get_sink_info_list");
    decltype(&::pa_operation_unref) pa_operation_unref = m_file("pa_operation_unref");
    decltype(&::pa_channel_map_init_extend) pa_channel_map_init_extend = m_file("pa_channel_map_init_extend");
    // Rounds down to whole frames: 25 ms of 44100 Hz stereo in 32 bits are 1102 frames, 8816
    // bytes.
    decltype(&::pa_usec_to_bytes) pa_usec_to_bytes = m_file("pa_usec_to_bytes");
    decltype(&::pa_stream_new) pa_stream_new = m_file("pa_stream_new");
    decltype(&::pa_stream_connect_playback) pa_stream_connect_playback = m_file("pa_stream_connect_playback");
    decltype(&::pa_stream_disconnect) pa_stream_disconnect = m_file("pa_stream_disconnect");
    decltype(&::pa_stream_unref) pa_stream_unref = m_file("pa_stream_unref");
    decltype(&::pa_stream_get_state) pa_stream_get_state = m_file("pa_stream_get_state");
    decltype(&::pa_stream_get_latency) pa_stream_get_latency = m_file("pa_stream_get_latency");
    decltype(&::pa_stream_cork) pa_stream_cork = m_file("pa_stream_cork");
    decltype(&::pa_stream_flush) pa_stream_flush = m_file("pa_stream_flush");
    decltype(&::pa_stream_writable_size) pa_stream_writable_size = m_file("pa_stream_writable_size");
    // Lends a buffer to fill in place, which pa_stream_write then takes back; the size is both
    // asked for and answered.
    decltype(&::pa_stream_begin_write) pa_stream_begin_write = m_file("pa_stream_begin_write");
    decltype(&::pa_stream_write) pa_stream_write = m_file("pa_stream_write");

    bool isComplete() const { return m_file.isComplete; }
};

// Another name for the template's instance, so that calls read libPulse().pa_stream_new(...).
inline constexpr auto& libPulse = installedLibrary<PulseLibrary>;

// The pointer's type picks the overload, so a further kind of object needs its own. unique_ptr
// doesn't call it for null, so nothing is looked for in a library that isn't there.
struct Release {
    void operator()(pa_mainloop* loop) const { libPulse().pa_mainloop_free(loop); }
    void operator()(pa_proplist* properties) const { libPulse().pa_proplist_free(properties); }
    void operator()(pa_context* context) const
    {
        libPulse().pa_context_disconnect(context);
        libPulse().pa_context_unref(context);
    }
    void operator()(pa_stream* stream) const
    {
        // Giving up the reference alone isn't enough: the context holds one of its own to a
        // connected stream, which would play on.
        libPulse().pa_stream_disconnect(stream);
        libPulse().pa_stream_unref(stream);
    }
};

// Declare the loop first, then the context, then the stream: they are released in reverse, and
// each needs the one before it.
template<class Object>
using Owned = std::unique_ptr<Object, Release>;

Owned<pa_mainloop> makeSoundServerLoop(); // null where libpulse is not installed

// Null when there is none. It becomes ready, or fails, while the loop runs.
Owned<pa_context> connectToSoundServer(pa_mainloop* loop);

} // namespace platform
