#pragma once

#include "media/filewriter/ffmpeg_writer.h"
#include "media/output/sub_picture_source.h"
#include "video/sources/subtitle_tracks.h"

#include <memory>
#include <vector>

// Codes the subtitles of a film file. Each track becomes a stream, in whatever form its kind of file knows.
class FilmSubtitles : public SubPictureSource {
public:
    FilmSubtitles(LPtr<SubtitleTrackSet> subtitles, const LImageFormat& film);
    ~FilmSubtitles() override;

    bool AddStreams(FFmpegWriter& file); // before the first packet

    int GetStreamCount() const override;
    bool Produce(int stream, int64_t time, EncodedPacket& packet) override;
    std::string GetFailureReason() const override { return m_failure_reason; }

private:
    struct Stream;

    bool Open(const SubtitleTrack& track, const FFmpegWriter& file);
    bool Encode(Stream& stream, const SubtitleTrack& track, const SubtitleItem& item, EncodedPacket& packet);

    const LPtr<SubtitleTrackSet> m_subtitles;
    const LImageFormat m_film;
    std::vector<std::unique_ptr<Stream>> m_streams; // one for each track
    std::string m_failure_reason;
};
