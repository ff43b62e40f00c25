#pragma once

#include <array>
#include <cstdint>

// What lists in dialogs offer. The first item leaves it to the source.
inline constexpr std::array kSampleRateChoices = {"Match Source", "6000 Hz", "8000 Hz", "11025 Hz", "16000 Hz",
    "22050 Hz", "24000 Hz", "32000 Hz", "44100 Hz", "48000 Hz", "64000 Hz", "88200 Hz", "96000 Hz", "176400 Hz",
    "192000 Hz"};
inline constexpr std::array kChannelChoices = {"Match Source", "Mono", "Stereo", "5.1", "7.1"};

// Between an item of the second list and a count of channels; what is in neither counts as stereo.
uint8_t LChannelsFromChoice(int choice);
int LChoiceFromChannels(int channels);
