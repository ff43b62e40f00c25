/*
 * Holds the table of film formats with their dialog titles, FFmpeg muxers and, for those that
 * share the generic settings, their codecs. GetFilmFormat searches it by format and gives back a
 * reference to static data, which may be kept. A format without a row gets the empty entry, so
 * callers need no null check but may meet an empty title and a null muxer.
 */
#include "video/settings/film_formats.h"

#include <algorithm>
#include <array>
#include <iterator>

// Each list of codecs becomes an array with static storage. CodecChoice holds only spans, which
// would dangle if they were made from temporary lists.
template<int32_t... kCodecs>
static constexpr std::array<int32_t, sizeof...(kCodecs)> kList = {kCodecs...};

// The order of the rows is free, as they are found by their format. A row without a codec block
// has a null key, so HasCodecChoice is false and the format needs settings of its own. The codec a
// format begins with has to be in its list but need not be the first: FLV begins with H.264, the
// second.
static constexpr FilmFormat kFormats[] = {
    {VideoFormat::Avi, "AVI Encoding Settings", "avi"},
    {VideoFormat::Wmv, "Windows Media Encoding Settings", "asf"},
    {VideoFormat::Mpg, "MPEG Encoding Settings", "dvd"},
    {VideoFormat::ThreeGp, "3GP Encoding Settings", "3gp"},
    {VideoFormat::Mp4, "MP4 Encoding Settings", "mp4",
        {"MP4", kCodecH264, kCodecAac, kList<kCodecH264, kCodecH265, kCodecMpeg4>, kList<kCodecAac>, true, true}},
    {VideoFormat::Mov, "MOV Encoding Settings", "mov",
        {"MOV", kCodecH264, kCodecAac, kList<kCodecH264, kCodecH265, kCodecMpeg4>, kList<kCodecAac>, true, true}},
    {VideoFormat::Flv, "FLV Encoding Settings", "flv",
        {"FLV", kCodecH264, kCodecAac, kList<kCodecFlashVideo, kCodecH264>, kList<kCodecMp3, kCodecAac>}},
    {VideoFormat::Vob, "DVD Video Encoder Settings"},
    {VideoFormat::Dpg, "DPG Encoding Settings"},
    {VideoFormat::Swf, "SWF Encoding Settings", "swf",
        {"SWF", kCodecFlashVideo, kCodecMp3, kList<kCodecFlashVideo>, kList<kCodecMp3>}},
    {VideoFormat::Rm, "RM Encoding Settings", "rm",
        {"RM", kCodecRealVideo2, kCodecAc3, kList<kCodecRealVideo2>, kList<kCodecAc3>}},
    {VideoFormat::Dv, "DV Encoding Settings", "dv"},
    {VideoFormat::M2ts, "Blu-ray Video Encoding Settings"},
    {VideoFormat::Mkv, "MKV Encoding Settings", "matroska",
        {"MKV", kCodecVp8, kCodecAac, kList<kCodecH264, kCodecMpeg4, kCodecVp8, kCodecVp9>, kList<kCodecAac>, true,
            true}},
    {VideoFormat::Ogg, "Ogv Encoding Settings", "ogg",
        {"OGG", kCodecTheora, kCodecVorbis, kList<kCodecTheora>, kList<kCodecVorbis>, false, true}},
    {VideoFormat::WebM, "WebM Encoding Settings", "webm",
        {"WEBM", kCodecVp8, kCodecVorbis, kList<kCodecVp8, kCodecVp9>, kList<kCodecVorbis>, false, true}},
    {VideoFormat::M4v, "M4V Encoding Settings", "ipod",
        {"M4V", kCodecH264, kCodecAac, kList<kCodecH264, kCodecMpeg4>, kList<kCodecAac>, false, true}},
    {VideoFormat::DivX, "DIVX Encoding Settings", "avi"},
    {VideoFormat::Xvid, "XVID Encoding Settings", "avi"},
    {VideoFormat::Amv, "AMV Encoding Settings", "amv"},
};

const FilmFormat& GetFilmFormat(VideoFormat format)
{
    // Its format is None, not the one that was asked for.
    static constexpr FilmFormat kUnknown;
    const auto found = std::ranges::find(kFormats, format, &FilmFormat::format);
    return found == std::end(kFormats) ? kUnknown : *found;
}
