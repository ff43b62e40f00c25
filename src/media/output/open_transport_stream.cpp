#include "media/bluray/ts_muxer.h"
#include "media/encoders/bluray_sound_encoder.h"
#include "media/encoders/bluray_video_encoder.h"
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/encoders/ffmpeg_mpeg2_encoder.h"
#include "media/output/film_parts.h"

#include <algorithm>

static bool OpenBlurayEncoders(const FilmToWrite& film, FilmParts& parts)
{
    const bool is_interlaced = film.settings.IsInterlaced(film.pictures.frameRate, parts.pictures.frameRate);
    const auto& sound = parts.sound_format;
    return parts.Open<BlurayVideoEncoder>(
               parts.video, parts.pictures, film.settings.m2ts.GetVideoBitrate(), is_interlaced) &&
           (!sound || parts.Open<BluraySoundEncoder>(parts.sound, sound->sample_rate, sound->channels));
}

static bool OpenOtherEncoders(const FilmToWrite& film, FilmParts& parts)
{
    const Mpeg2Settings settings = {
        .average_bitrate = std::min(film.settings.m2ts.GetVideoBitrate(), Mpeg2Settings::kHighestBitrate),
        .max_bitrate = Mpeg2Settings::kHighestBitrate,
        .is_dvd = false};
    return parts.Open<FFmpegMpeg2Encoder>(parts.video, parts.pictures, settings) &&
           (!parts.sound_format || parts.Open<FFmpegAudioEncoder>(parts.sound, "ac3", *parts.sound_format));
}

bool OpenTransportStream(const FilmToWrite& film, FilmParts& parts)
{
    if (parts.sink)
        parts.writer = std::make_unique<TsMuxer>(*parts.sink, film.path, film.settings, film.extras.clip);
    parts.pictures.frameRate = film.settings.m2ts.FindFrameRate(film.pictures.frameRate);
    return film.settings.m2ts.bdav ? OpenBlurayEncoders(film, parts) : OpenOtherEncoders(film, parts);
}
