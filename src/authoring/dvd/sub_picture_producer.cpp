/*
 * Hands out each track's subtitles as encoded packets once their time has come. Every stream keeps
 * its own position, which only moves forward, so times must not go back.
 */
#include "authoring/dvd/sub_picture_producer.h"

#include "authoring/dvd/sub_picture.h"

SubPictureProducer::SubPictureProducer(LPtr<SubtitleTrackSet> subtitles, const std::vector<size_t>& tracks)
    : m_subtitles(std::move(subtitles))
{
    for (const size_t track : tracks)
        m_streams.push_back({track});
}

bool SubPictureProducer::Produce(int stream, int64_t time, EncodedPacket& packet)
{
    Stream& own = m_streams[stream];
    const std::vector<SubtitleItem>& items = m_subtitles->tracks[own.track].items;
    while (own.next < items.size() && items[own.next].start <= time) {
        const SubtitleItem& item = items[own.next++];
        // A late subtitle is shortened: one from 1,000 to 4,000, asked for at 1,200, lasts 2,800.
        if (item.image && item.end > time)
            packet.data = EncodeSubPicture(*item.image, item.end - time);
        else
            packet.data.clear();
        if (!packet.data.empty())
            return true;
    }
    return false;
}
