#include "sound/channel_layouts.h"

#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <iterator>

static constexpr uint64_t kLayouts[] = {AV_CH_LAYOUT_MONO, AV_CH_LAYOUT_STEREO, AV_CH_LAYOUT_2POINT1, AV_CH_LAYOUT_2_1,
    AV_CH_LAYOUT_SURROUND, AV_CH_LAYOUT_3POINT1, AV_CH_LAYOUT_4POINT0, AV_CH_LAYOUT_4POINT1, AV_CH_LAYOUT_2_2,
    AV_CH_LAYOUT_QUAD, AV_CH_LAYOUT_5POINT0, AV_CH_LAYOUT_5POINT1, AV_CH_LAYOUT_5POINT0_BACK, AV_CH_LAYOUT_5POINT1_BACK,
    AV_CH_LAYOUT_6POINT0, AV_CH_LAYOUT_6POINT0_FRONT, AV_CH_LAYOUT_HEXAGONAL, AV_CH_LAYOUT_6POINT1,
    AV_CH_LAYOUT_6POINT1_BACK, AV_CH_LAYOUT_6POINT1_FRONT, AV_CH_LAYOUT_7POINT0, AV_CH_LAYOUT_7POINT0_FRONT,
    AV_CH_LAYOUT_7POINT1, AV_CH_LAYOUT_7POINT1_WIDE, AV_CH_LAYOUT_7POINT1_WIDE_BACK, AV_CH_LAYOUT_OCTAGONAL,
    AV_CH_LAYOUT_STEREO_DOWNMIX};

int LLayoutIndexFromMask(uint64_t mask)
{
    const auto found = std::ranges::find(kLayouts, mask);
    return found != std::end(kLayouts) ? int(found - std::begin(kLayouts)) : -1;
}

uint64_t LLayoutMaskFromIndex(int index)
{
    return index >= 0 && index < int(std::size(kLayouts)) ? kLayouts[index] : 0;
}

int LGetDefaultLayoutIndex(uint8_t channels)
{
    if (channels == 3) // FFmpeg takes the singer's for low frequencies
        return LLayoutIndexFromMask(AV_CH_LAYOUT_SURROUND);
    const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary();
    if (!ffmpeg)
        return -1;
    AVChannelLayout layout;
    ffmpeg->av_channel_layout_default(&layout, channels);
    return layout.order == AV_CHANNEL_ORDER_NATIVE ? LLayoutIndexFromMask(layout.u.mask) : -1;
}

void LDeinterleaveInPlace(float* samples, float* scratch, int64_t frames, uint8_t channels)
{
    std::copy_n(samples, frames * channels, scratch);
    for (int channel = 0; channel < channels; channel++)
        for (int64_t frame = 0; frame < frames; frame++)
            *samples++ = scratch[frame * channels + channel];
}
