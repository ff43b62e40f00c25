#pragma once

#include <cstdint>
#include <map>
#include <string>

// How MP3 files are made. Bit rates are in kbit/s.
struct MP3EncoderSettings {
    static constexpr const char* kSection = "MP3Encoder"; // of the settings

    enum ChannelMode : uint8_t { kStereo, kJoint, kForceJoint, kMono, kAuto }; // in the order of the list

    bool constant_bit_rate = true;
    uint16_t cbr_bit_rate = 224;
    bool high_quality = true; // slower; for a constant bit rate
    uint16_t vbr_min_bit_rate = 32;
    uint16_t vbr_max_bit_rate = 320;
    uint8_t vbr_quality = 3; // 0 is the highest, 9 the lowest
    bool error_protection = false;
    uint8_t channel_mode = kAuto;

    // No control changes these; they are stored as they were read.
    uint8_t quality = 3;
    uint8_t bit_rate_control_method = 1;
    uint8_t lowpass = 0;
    uint16_t abr_bit_rate = 224;

    bool operator==(const MP3EncoderSettings&) const = default;

    void Load();
    void Save() const;
    std::map<std::string, std::string> Texts() const; // as they are stored, by key
};
