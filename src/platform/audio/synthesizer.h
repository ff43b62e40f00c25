#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace platform {

// Plays a MIDI file as an orchestra does, by FluidSynth with the sound font that the system has chosen.
class Synthesizer {
public:
    // Stands at that tick of the file. Not open where FluidSynth or a sound font is missing. A synthesizer that has
    // played repeats no song exactly, so each place gets a new one.
    Synthesizer(std::string_view midi_file, int sample_rate, int tick);
    ~Synthesizer();

    bool IsOpen() const { return m_player != nullptr; }
    void render(float* stereo, int frames);

private:
    void* m_settings = nullptr;
    void* m_synth = nullptr;
    void* m_player = nullptr;
};

} // namespace platform
