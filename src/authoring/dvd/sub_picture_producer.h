#pragma once

#include "media/output/sub_picture_source.h"
#include "video/sources/subtitle_tracks.h"

#include <vector>

// Gives a title's subtitles to whoever writes its film. Only tracks with pictures have streams on a DVD; texts are
// passed over.
class SubPictureProducer : public SubPictureSource {
public:
    // The tracks, by their numbers in the set, that have pictures. They may get further subtitles as the film goes on.
    SubPictureProducer(LPtr<SubtitleTrackSet> subtitles, const std::vector<size_t>& tracks);

    int GetStreamCount() const override { return int(m_streams.size()); }
    bool Produce(int stream, int64_t time, EncodedPacket& packet) override;

private:
    struct Stream {
        size_t track;
        size_t next = 0; // subtitle
    };

    const LPtr<SubtitleTrackSet> m_subtitles;
    std::vector<Stream> m_streams;
};
