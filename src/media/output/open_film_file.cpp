/*
 * Opens a film file by adding pictures, sound and subtitles in turn, each to the FilmParts and as
 * a stream of the FFmpegWriter. The writer is made first, because encoders have to know whether it
 * wants global headers. In the first of two passes there is no writer, and only the encoders are
 * opened.
 */
#include "media/encoders/ffmpeg_audio_encoder.h"
#include "media/filewriter/ffmpeg_writer.h"
#include "media/filewriter/film_file_encoder.h"
#include "media/filewriter/film_file_format.h"
#include "media/filewriter/film_subtitles.h"
#include "media/output/film_parts.h"
#include "video/settings/encoder_params.h"

namespace {

// Stands in the place of an encoder when pictures stay as they are.
class PacketPasser : public LVideoEncoder {
public:
    bool Encode(LVideoFrame& frame) override
    {
        m_packet = frame.GetPacket();
        return m_packet || Fail("A picture can't be written as it is.");
    }
    bool Flush() override { return true; }
    bool GetPacket(EncodedPacket& packet) override
    {
        if (!m_packet)
            return false;
        // Moves the data out of the packet that the frame shares, so a frame can be passed on only
        // once. The reset makes the next call answer that there is nothing more.
        packet = std::move(*m_packet);
        m_packet.reset();
        return true;
    }

private:
    std::shared_ptr<EncodedPacket> m_packet;
};

bool OpenPictures(const FilmToWrite& film, FFmpegWriter* file, FilmParts& parts)
{
    // Returns before the size and rate are fitted, as nothing is encoded. begins_with_picture
    // stays false, so EncoderOutput doesn't put a copy of the first picture at 0.
    if (film.extras.packets) {
        parts.video = std::make_unique<PacketPasser>();
        return !file || file->AddPictures(*film.extras.packets) || parts.FailToWrite();
    }
    FitFilmToFormat(film.settings, parts.pictures);
    parts.begins_with_picture = true;
    // Such a file keeps the codec's parameters in its own header instead of in the packets. The
    // encoder has to know that when it is opened.
    const bool has_global_header = file && file->WantsGlobalHeaders();
    const auto* const encoder = parts.Open<FilmFileEncoder>(
        parts.video, parts.pictures, film.settings, has_global_header, film.extras.pass, film.extras.stats);
    if (encoder && file)
        file->AddStream(ContainerWriter::kVideo, *encoder->GetCodec());
    return encoder;
}

bool OpenSound(const FilmToWrite& film, FFmpegWriter* file, FilmParts& parts)
{
    parts.has_sound_throughout = film.settings.format == VideoFormat::Dv || NeedsSound(film.settings);
    if (!parts.sound_format)
        return true;
    const char* const name = LGetFFmpegEncoderName(film.settings.GetEncoderParams()->audio_codec);
    auto* const encoder =
        parts.Open<FFmpegAudioEncoder>(parts.sound, name, *parts.sound_format, file && file->WantsGlobalHeaders());
    if (encoder && file)
        file->AddSound(*encoder);
    return encoder;
}

bool OpenSubtitles(const FilmToWrite& film, FFmpegWriter* file, FilmParts& parts)
{
    if (!film.extras.subtitles || !file)
        return true;
    const auto subtitles = std::make_shared<FilmSubtitles>(film.extras.subtitles, parts.pictures.format);
    parts.sub_pictures = subtitles;
    return subtitles->AddStreams(*file) || parts.Fail(subtitles->GetFailureReason());
}

} // namespace

bool OpenFilmFile(const FilmToWrite& film, FilmParts& parts)
{
    FFmpegWriter* file = nullptr; // in the first of two passes
    if (parts.sink) {
        file = new FFmpegWriter(*parts.sink, GetMuxerName(film.settings));
        // The parts own the writer from here on; file only borrows it.
        parts.writer.reset(file);
        if (!file->IsOpen())
            return parts.FailToWrite();
    }
    // Subtitles come after pictures because they use the format that OpenPictures has fitted.
    return OpenPictures(film, file, parts) && OpenSound(film, file, parts) && OpenSubtitles(film, file, parts);
}
