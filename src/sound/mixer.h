#pragma once

#include "sound/sound_source.h"

// Mixes the channels of a source from one layout to another, as FFmpeg's encoders expect them; layouts are named as in
// channel_layouts.h. It needs FFmpeg: LChannelConverterPlugin does without.
class LMixerPlugin {
public:
    LMixerPlugin(int source_layout, int target_layout) : m_source_layout(source_layout), m_target_layout(target_layout)
    {
    }

    LSoundSource CreateFilter(const LSoundSource& input) const;

private:
    int m_source_layout;
    int m_target_layout;
};
