/*
 * Plays a sound through a libpulse stream, driving the main loop by hand on the output's own
 * thread. Each turn of play() takes the wishes, then opens the stream or, once that is ready,
 * calls follow(), and at last waits in the loop. follow() hands pauses and discards to the server,
 * lets fill() take as much sound as there is room for, and works out from the latency what has
 * been heard. Other threads come in through wake(), which interrupts the wait.
 */
#include "platform/audio/output_thread.h"
#include "platform/audio/sound_server.h"

using namespace std::chrono_literals;

namespace platform {

namespace {

// Requests to the server return an operation that the caller has to release, or null when they
// fail. Releasing it doesn't cancel the request.
void forget(pa_operation* operation)
{
    if (operation)
        libPulse().pa_operation_unref(operation);
}

class ServerOutput : public OutputThread {
public:
    using OutputThread::OutputThread;

private:
    bool play() override;
    void wake() override
    {
        if (m_loop)
            libPulse().pa_mainloop_wakeup(m_loop.get());
    }

    Owned<pa_stream> openStream(pa_context* context);
    void follow(pa_stream* stream, const Wishes& wishes);
    void fill(pa_stream* stream);

    // Made with the object, before its thread starts, so wake() can read the pointer without a
    // lock.
    const Owned<pa_mainloop> m_loop = makeSoundServerLoop();
    // What the stream was last told, which may lag behind the wishes.
    bool m_is_paused = false;
};

Owned<pa_stream> ServerOutput::openStream(pa_context* context)
{
    const pa_sample_spec format = {PA_SAMPLE_S32LE, uint32_t(m_format.rate), uint8_t(m_format.channels)};
    pa_channel_map speakers;
    libPulse().pa_channel_map_init_extend(&speakers, format.channels, PA_CHANNEL_MAP_WAVEEX);
    Owned<pa_stream> stream(libPulse().pa_stream_new(context, "Playback", &format, &speakers));
    if (!stream)
        return nullptr;
    constexpr uint32_t kUsual = ~0u;
    const auto bytes = [&](std::chrono::microseconds time) {
        return uint32_t(libPulse().pa_usec_to_bytes(time.count(), &format));
    };
    // At 44100 Hz in stereo, 100 ms are 4410 frames or 35280 bytes. The server chooses the values
    // that are kUsual.
    const pa_buffer_attr buffer = {
        .maxlength = kUsual, .tlength = bytes(100ms), .prebuf = kUsual, .minreq = bytes(25ms), .fragsize = kUsual};
    // The timing flags let follow() ask for the latency at every turn without a round trip to the
    // server.
    const int flags = PA_STREAM_ADJUST_LATENCY | PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_INTERPOLATE_TIMING |
                      (m_is_paused ? PA_STREAM_START_CORKED : 0);
    if (libPulse().pa_stream_connect_playback(
            stream.get(), nullptr, &buffer, pa_stream_flags_t(flags), nullptr, nullptr) < 0)
        return nullptr;
    return stream;
}

bool ServerOutput::play()
{
    // Covers connecting and opening the stream together; once the stream is ready it no longer
    // counts.
    const Clock::time_point latest_start = Clock::now() + 5s; // a server without devices may let one wait for ever
    const Owned<pa_context> context = connectToSoundServer(m_loop.get());
    // Declared after the context, so it is released first.
    Owned<pa_stream> stream;
    while (context && PA_CONTEXT_IS_GOOD(libPulse().pa_context_get_state(context.get()))) {
        const Wishes wishes = takeWishes();
        if (wishes.ends)
            return true;
        int longest_wait = -1; // microseconds; for ever
        if (stream && libPulse().pa_stream_get_state(stream.get()) == PA_STREAM_READY) {
            follow(stream.get(), wishes);
        } else {
            if (!stream && libPulse().pa_context_get_state(context.get()) == PA_CONTEXT_READY) {
                // Set before openStream(), which reads it to start the stream corked; follow()
                // then reports only changes.
                m_is_paused = wishes.is_paused;
                stream = openStream(context.get());
                if (!stream)
                    return false;
            }
            const std::chrono::microseconds left =
                std::chrono::duration_cast<std::chrono::microseconds>(latest_start - Clock::now());
            if (left.count() <= 0)
                return false;
            longest_wait = int(left.count());
        }
        // A failed stream isn't ready either, and would be waited for until the latest start.
        if (stream && !PA_STREAM_IS_GOOD(libPulse().pa_stream_get_state(stream.get())))
            return false;
        if (libPulse().pa_mainloop_prepare(m_loop.get(), longest_wait) < 0 ||
            libPulse().pa_mainloop_poll(m_loop.get()) < 0 || libPulse().pa_mainloop_dispatch(m_loop.get()) < 0)
            return false;
    }
    return false;
}

void ServerOutput::follow(pa_stream* stream, const Wishes& wishes)
{
    if (m_is_paused != wishes.is_paused) {
        m_is_paused = wishes.is_paused;
        forget(libPulse().pa_stream_cork(stream, m_is_paused, nullptr, nullptr));
    }
    // Before fill(), or the flush would also drop the new sound. Discarded frames count as heard.
    if (wishes.discards) {
        forget(libPulse().pa_stream_flush(stream, nullptr, nullptr));
        setHeard(m_taken, Clock::now(), false);
    }
    if (!m_is_paused)
        fill(stream);

    pa_usec_t latency;
    int is_negative;
    // Fails until the first timing data has come; what was set before then stands.
    if (libPulse().pa_stream_get_latency(stream, &latency, &is_negative) >= 0) {
        // A latency of 50000 microseconds at 44100 Hz is 2205 frames. With only 1000 taken the
        // difference is negative: heardFrames() gives 0 until the first frame is due.
        const int64_t on_its_way = is_negative ? 0 : int64_t(double(latency) / 1e6 * m_format.rate);
        setHeard(m_taken - on_its_way, Clock::now(), !m_is_paused);
    }
}

void ServerOutput::fill(pa_stream* stream)
{
    const size_t frame_size = sizeof(int32_t) * m_format.channels;
    size_t wanted;
    // An error is the largest size_t, so it has to be ruled out before the comparison.
    while ((wanted = libPulse().pa_stream_writable_size(stream)) != size_t(-1) && wanted >= frame_size) {
        void* buffer;
        if (libPulse().pa_stream_begin_write(stream, &buffer, &wanted) < 0 || wanted < frame_size)
            return;
        // begin_write may have changed the size. Only whole frames are written: 8820 bytes in
        // stereo hold 1102, and 4 bytes are left over.
        const size_t frames = wanted / frame_size;
        take(static_cast<int32_t*>(buffer), frames);
        libPulse().pa_stream_write(stream, buffer, frames * frame_size, nullptr, 0, PA_SEEK_RELATIVE);
    }
}

} // namespace

std::shared_ptr<OutputThread> makeServerOutput(SoundFormat format, std::shared_ptr<SoundSupply> supply, bool is_paused)
{
    return std::make_shared<ServerOutput>(format, std::move(supply), is_paused);
}

} // namespace platform
