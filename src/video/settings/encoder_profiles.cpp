/*
 * Keeps a film within what a DivX or Xvid profile allows. ApplyProfileLimits looks up the chosen
 * profile, shrinks the size with FitFrameSize, lowers the frame rate if it is too high and notes
 * the new size in the edit settings. The profiles are static tables, so the pointers to them stay
 * valid.
 */
#include "video/settings/encoder_profiles.h"

#include <algorithm>

const EncoderProfile* GetDivxProfile(int32_t row)
{
    static constexpr EncoderProfile kProfiles[] = {
        {"DivxMobile", "Divx Mobile", {320, 240}, 30, 600, 12500, 640},
        {"DivxHomeTheater", "Divx Home Theater", {720, 576}, 25, 4000, 8000, 3080},
        {"DivxHD720p", "Divx HD 720p", {1280, 720}, 30, 8000, 32000, 6144},
        {"DivxHD1080p", "Divx HD 1080p", {1920, 1080}, 30, 20000, 36000, 16776},
    };
    return row >= 0 && row < 4 ? &kProfiles[row] : nullptr;
}

const EncoderProfile* GetXvidProfile(int32_t row)
{
    static constexpr EncoderProfile kProfiles[] = {
        {"XvidMobile", "Xvid Mobile", {352, 240}, 30, 1334, 8000, 1048},
        {"XvidHome", "Xvid Home", {720, 576}, 25, 4854, 8000, 3145},
        {"XvidHD720", "Xvid HD 720", {1280, 720}, 30, 9708, 16000, 6291},
        {"XvidHD1080", "Xvid HD 1080", {1920, 1080}, 30, 20480, 36000, 16769},
    };
    return row >= 0 && row < 4 ? &kProfiles[row] : nullptr;
}

bool FitFrameSize(LImageSize& size, LImageSize limit)
{
    // A size that fits is left as it is, even with odd sides.
    if (size.width <= limit.width && size.height <= limit.height)
        return false;
    // Rounds down, then up to an even number, and never below 2. An even limit is not exceeded by
    // this, because an odd length lies below it.
    const auto side = [](int64_t product, int32_t divisor) {
        const int32_t length = product / divisor;
        return std::max(2, length + length % 2);
    };
    // Compares the shapes by cross-multiplying, in 64 bits and without fractions. 1920x1080 into
    // 720x576 gives 1105920 against 777600, so the width is the tighter side: 720 wide and 777600
    // / 1920 = 405, made 406, high.
    const int64_t by_width = int64_t(size.width) * limit.height;
    const int64_t by_height = int64_t(size.height) * limit.width;
    if (by_width == by_height)
        size = limit;
    else if (by_width > by_height)
        size = {limit.width, side(by_height, size.width)};
    else
        size = {side(by_width, size.height), limit.height};
    return true;
}

void ApplyProfileLimits(LImageSize& size, double& frame_rate, VideoOutputSettings& settings)
{
    const EncoderProfile* profile = nullptr;
    if (settings.format == VideoFormat::DivX)
        profile = GetDivxProfile(settings.divx.profile);
    else if (settings.format == VideoFormat::Xvid)
        profile = GetXvidProfile(settings.xvid.profile);
    // Other formats and unknown rows leave all three arguments untouched.
    if (!profile)
        return;

    // Width and height are stored even if nothing shrinks; resize is then false.
    settings.edit.resize = FitFrameSize(size, profile->max_size);
    settings.edit.width = size.width;
    settings.edit.height = size.height;
    frame_rate = std::min(frame_rate, profile->max_frame_rate);
}
