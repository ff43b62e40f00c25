/*
 * Loads FluidSynth at run time and turns MIDI bytes into interleaved stereo floats. The
 * constructor builds settings, synth and player in that order, each from the one before, and the
 * player comes last, so a null m_player marks every early exit. Each render then asks the synth
 * for the next frames, which also moves the song on. The library table is fetched anew through
 * getLibrary wherever it is needed; the object itself holds just the three handles.
 */
#include "platform/audio/synthesizer.h"

#include "platform/base/loaded_library.h"


namespace platform {

namespace {

// FluidSynth's functions under their own names.
class FluidSynthLibrary {
    // Has to stay the first member: members are initialized in the order of their declaration, and
    // each pointer below calls it.
    LoadedLibrary m_file{"libfluidsynth.so.3"};

public:
    void* (*new_fluid_settings)() = m_file("new_fluid_settings");
    void (*delete_fluid_settings)(void*) = m_file("delete_fluid_settings");
    int (*fluid_settings_setnum)(void*, const char*, double) = m_file("fluid_settings_setnum");
    int (*fluid_settings_dupstr)(void*, const char*, char**) = m_file("fluid_settings_dupstr");
    void (*fluid_free)(void*) = m_file("fluid_free");
    void* (*fluid_set_log_function)(int, void (*)(int, const char*, void*), void*) = m_file("fluid_set_log_function");
    void* (*new_fluid_synth)(void* settings) = m_file("new_fluid_synth");
    void (*delete_fluid_synth)(void*) = m_file("delete_fluid_synth");
    int (*fluid_synth_sfload)(void*, const char* path, int reset_presets) = m_file("fluid_synth_sfload");
    int (*fluid_synth_write_float)(void*, int frames, void* left, int left_offset, int left_step, void* right,
        int right_offset, int right_step) = m_file("fluid_synth_write_float");
    void* (*new_fluid_player)(void* synth) = m_file("new_fluid_player");
    void (*delete_fluid_player)(void*) = m_file("delete_fluid_player");
    int (*fluid_player_add_mem)(void*, const void* bytes, size_t byte_count) = m_file("fluid_player_add_mem");
    int (*fluid_player_play)(void*) = m_file("fluid_player_play");
    int (*fluid_player_stop)(void*) = m_file("fluid_player_stop");
    int (*fluid_player_seek)(void*, int tick) = m_file("fluid_player_seek");

    FluidSynthLibrary()
    {
        constexpr int kLevels = 5;
        // Completeness is tested before the call, as the pointer can't be relied on otherwise.
        // Levels 0 to 4 are set.
        for (int level = 0; m_file.isComplete && level < kLevels; level++)
            fluid_set_log_function(level, nullptr, nullptr); // its messages would go to standard error
    }

    bool isComplete() const { return m_file.isComplete; }
};

const FluidSynthLibrary* getLibrary()
{
    return openLibrary<FluidSynthLibrary>();
}

bool loadSoundFont(const FluidSynthLibrary& library, void* settings, void* synth)
{
    // The setting comes back as a copy that belongs to us, hence fluid_free below, whether or not
    // the font could be loaded.
    char* path = nullptr;
    if (library.fluid_settings_dupstr(settings, "synth.default-soundfont", &path) != 0 || !path)
        return false;
    // A loaded font has a number from 0 up, a failure is negative. The 1 makes the channels choose
    // their instruments again from the new font.
    const bool is_loaded = library.fluid_synth_sfload(synth, path, 1) >= 0;
    library.fluid_free(path);
    return is_loaded;
}

} // namespace

Synthesizer::Synthesizer(std::string_view midi_file, int sample_rate, int tick)
{
    constexpr double kGain = 0.4;   // a single flute is heard, and a dense song hardly passes full scale
    constexpr int kFirstBlock = 64; // before it the player doesn't know its song yet
    const FluidSynthLibrary* const library = getLibrary();
    if (!library)
        return;
    m_settings = library->new_fluid_settings();
    library->fluid_settings_setnum(m_settings, "synth.sample-rate", sample_rate);
    library->fluid_settings_setnum(m_settings, "synth.gain", kGain);
    m_synth = library->new_fluid_synth(m_settings);
    if (!m_synth || !loadSoundFont(*library, m_settings, m_synth))
        return;
    m_player = library->new_fluid_player(m_synth);
    library->fluid_player_add_mem(m_player, midi_file.data(), midi_file.size());
    library->fluid_player_play(m_player);
    if (tick > 0) {
        // Two floats for each frame, 128 in all. This block is thrown away; it only makes the
        // player read the song, so it must come before the seek.
        float unheard[2 * kFirstBlock];
        render(unheard, kFirstBlock);
        library->fluid_player_seek(m_player, tick);
    }
}

Synthesizer::~Synthesizer()
{
    const FluidSynthLibrary* const library = getLibrary();
    // In the reverse order of creation, since the player uses the synth and the synth uses the
    // settings. After an early exit of the constructor just the handles that were made are freed.
    if (m_player)
        library->delete_fluid_player(m_player);
    if (m_synth)
        library->delete_fluid_synth(m_synth);
    if (m_settings)
        library->delete_fluid_settings(m_settings);
}

void Synthesizer::render(float* stereo, int frames)
{
    // Needs an open synthesizer and room for 2 * frames floats. Both channels share the buffer:
    // left starts at 0, right at 1, both in steps of 2, so frame 3 lands in stereo[6] and
    // stereo[7].
    getLibrary()->fluid_synth_write_float(m_synth, frames, stereo, 0, 2, stereo, 1, 2);
}

} // namespace platform
