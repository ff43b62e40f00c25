#pragma once

#include "sound/sound_source.h"

#include <string>
#include <string_view>

// What a person tells about files that hold samples and nothing else.
struct LRawAudioFormat {
    // In the order of the list that people choose from; stored as a number.
    enum Codec { kDialogicAdpcm, kMuLaw, kALaw, kInt16, kUInt8, kInt8, kInt16BE, kFloat32, kFloat32BE };

    int32_t sample_rate = 44100;
    uint8_t channels = 1;
    int32_t codec = kInt16;
    bool match_source_channels = false;
    bool match_source_sample_rate = false;

    void Store(std::string_view section) const;
};

// Where the settings keep what was told last of ".raw" and ".snd" files, and of ".vox" files.
inline constexpr std::string_view kRawAudioSection = "RawAudio", kVoxAudioSection = "VoxAudio";
std::string_view LFindRawAudioSection(const std::string& path); // empty for files that tell their format themselves
LRawAudioFormat LUsualRawAudioFormat(std::string_view section); // what such files mostly have
LRawAudioFormat LLoadRawAudioFormat(std::string_view section);

LSoundSource LOpenRawAudioFile(const std::string& path, const LRawAudioFormat& format);
