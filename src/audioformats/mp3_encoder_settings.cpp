#include "audioformats/mp3_encoder_settings.h"

#include "foundation/settings/settings.h"

template<class Number>
static void LoadNumber(std::string_view key, Number& number)
{
    number = Number(LSettings::GetInt32(MP3EncoderSettings::kSection, key, number));
}

void MP3EncoderSettings::Load()
{
    *this = {};
    constant_bit_rate = LSettings::GetBool(kSection, "ConstantBitRate", constant_bit_rate);
    high_quality = LSettings::GetBool(kSection, "HighQuality", high_quality);
    error_protection = LSettings::GetBool(kSection, "ErrorProtection", error_protection);
    LoadNumber("CBRBitRate", cbr_bit_rate);
    LoadNumber("VBRMinBitRate", vbr_min_bit_rate);
    LoadNumber("VBRMaxBitRate", vbr_max_bit_rate);
    LoadNumber("VBRQuality", vbr_quality);
    LoadNumber("ChannelMode", channel_mode);
    LoadNumber("Quality", quality);
    LoadNumber("BitRateControlMethod", bit_rate_control_method);
    LoadNumber("Lowpass", lowpass);
    LoadNumber("ABRBitRate", abr_bit_rate);

    // Encoders can't go so far down from there.
    if (vbr_max_bit_rate > 160 && vbr_min_bit_rate < 32)
        vbr_min_bit_rate = 32;
}

void MP3EncoderSettings::Save() const
{
    LSettings::SetStrings(kSection, Texts());
}

std::map<std::string, std::string> MP3EncoderSettings::Texts() const
{
    const auto text = [](int number) { return std::to_string(number); };
    return {{"ConstantBitRate", text(constant_bit_rate)}, {"CBRBitRate", text(cbr_bit_rate)},
        {"HighQuality", text(high_quality)}, {"VBRMinBitRate", text(vbr_min_bit_rate)},
        {"VBRMaxBitRate", text(vbr_max_bit_rate)}, {"VBRQuality", text(vbr_quality)},
        {"ErrorProtection", text(error_protection)}, {"ChannelMode", text(channel_mode)}, {"Quality", text(quality)},
        {"BitRateControlMethod", text(bit_rate_control_method)}, {"Lowpass", text(lowpass)},
        {"ABRBitRate", text(abr_bit_rate)}};
}
