#pragma once

#include "media/reader/ffmpeg_reader.h"
#include "video/sources/video_source.h"

#include <deque>
#include <memory>

struct EncodedPacket;

// The pictures of a film as its file holds them, for another file that takes them as they are. They come in the order
// in which they are decoded; a frame's time is when that happens.
class FilmPackets : public LVideoSourceBase {
public:
    explicit FilmPackets(std::unique_ptr<FFmpegReader> film);

    const AVStream& GetStream() const { return *m_film->GetVideoStream(); } // tells how to decode them
    int GetRotation() const { return m_film->GetRotation(); }
    bool BeginsHidden() const { return m_begins_hidden; } // with pictures that were cut off, but which others need

    void FindBeginning(LTaskProgress& progress); // before all else

    bool ReadFrame(LTaskProgress& progress, LVideoFrame& frame, uint32_t wait_milliseconds) override;
    bool Seek(int64_t) override { return false; }

private:
    FFmpegReader::Result ReadRawVideoPacket(EncodedPacket& packet, bool& is_shown);
    bool ReadUntilShown(LTaskProgress& progress);
    bool HasCutInside() const;
    bool Fail(const std::string& reason);
    bool CompleteTimes(EncodedPacket& packet);

    const std::unique_ptr<FFmpegReader> m_film;
    std::deque<std::shared_ptr<EncodedPacket>> m_waiting; // up to one that is shown
    bool m_begins_hidden = false;
    bool m_has_begun = false;         // with a picture that needs no others
    int64_t m_first_time = INT64_MIN; // in the steps of the stream
    int64_t m_last_decoding = INT64_MIN;
    int64_t m_last_time = INT64_MIN;
    int64_t m_end = 0;
};

// Null for what is no film.
std::shared_ptr<FilmPackets> OpenFilmPackets(LTaskProgress& progress, const std::string& path);
