#pragma once

#include "image/buffers/image_buffer.h"
#include "video/settings/video_output_settings.h"

// What players with the DivX or Xvid mark can show.
struct EncoderProfile {
    const char* key_name;
    const char* display_name;
    LImageSize max_size;
    double max_frame_rate;
    int32_t bitrate; // kilobits per second
    int32_t max_bitrate;
    int32_t buffer_size; // kilobits
};

// 0 to 3, from mobile to HD 1080; null for others.
const EncoderProfile* GetDivxProfile(int32_t row);
const EncoderProfile* GetXvidProfile(int32_t row);

// Makes the size fit under a limit, with an even second side. False when it did so already.
bool FitFrameSize(LImageSize& size, LImageSize limit);

// For DivX and Xvid: fits size and frame rate into the chosen profile, and has the settings resize the film to it.
void ApplyProfileLimits(LImageSize& size, double& frame_rate, VideoOutputSettings& settings);
