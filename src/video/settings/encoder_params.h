#pragma once

#include "video/settings/video_output_settings.h"

// What an encoder needs to know of the settings for its format. 0 leaves a thing to the writer. Bitrates are kilobits
// per second.
struct EncoderParams {
    int32_t video_codec = kCodecNone;
    int32_t audio_codec = kCodecNone;
    QualitySettings video; // of the formats with a choice of quality
    QualitySettings audio;
    int32_t audio_bitrate = 0; // for two channels
    int32_t sample_rate = 0;
    int32_t channels = 0;
    int32_t max_channels = 0;   // 0 keeps those of the film
    bool global_header = false; // the codec's configuration stands in the file's header
};

int32_t GetAudioFrameSize(const EncoderParams& params); // in samples; 0 when the codec leaves it open

// What suits a codec that knows no quality scale. None for the codecs that do.
struct LVideoBitrate {
    int32_t average;
    int32_t max;
};
std::optional<LVideoBitrate> EstimateVideoBitrate(
    int32_t codec, int32_t width, int32_t height, int32_t quality, double frame_rate);
