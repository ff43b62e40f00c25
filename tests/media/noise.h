/*
 * Builds synthetic video test input: frames of a drifting gradient under repeatable grain, and a
 * DVD-sized stream description.
 */
#pragma once

#include "video/sources/video_source.h"

#include <random>

// Pictures with grain, which no encoder gets small.
inline void MakeNoisyFrame(LVideoFrame& frame, const LImageFormat& format, int64_t time, int strength = 60)
{
    // The fixed seed repeats the same grain each run, while the static state makes successive
    // frames differ.
    static std::minstd_rand random(1);
    frame.GetImage().Create(format);
    frame.SetTime(time);
    for (int plane = 0; plane < 3; plane++)
        for (int y = 0; y < format.GetPlaneHeight(plane); y++) {
            uint8_t* const row = frame.GetImage().GetRow(y, plane);
            // Strength must be 1 to 113: the default peaks at 80 + 63 + 59 = 202, and beyond 113
            // luma can wrap past 255.
            for (int x = 0; x < format.GetPlaneWidth(plane); x++)
                row[x] = uint8_t(plane == 0 ? 80 + (x + y + time / 20) % 64 + random() % strength : 128);
        }
}

inline LVideoDescription DescribeDvdFilm(bool is_pal, bool is_wide = false)
{
    LVideoDescription film;
    film.format = LImageFormat(LPixelFormat::YUV420, 720, is_pal ? 576 : 480);
    film.format.SetPixelAspect(
        LRational::PixelAspectFromDisplayAspect(is_wide ? LRational{16, 9} : LRational{4, 3}, 720, film.format.height));
    // The .0 forces floating-point division, giving about 29.97 rather than 29.
    film.frameRate = is_pal ? 25 : 30000 / 1001.0;
    return film;
}
