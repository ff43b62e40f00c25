#include "media/encoders/dvd_video_encoder.h"

#include "foundation/threads/thread.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>

static constexpr size_t kShortestTurn = 4; // pictures; fewer don't push the last packets out of an encoder

// On every computer, so that all make the same disc. Each learns for itself what the film needs: with more it looks
// worse.
static constexpr int kEncoders = 4;

// An encoder and its thread.
class DvdVideoEncoder::Worker : public LThread {
public:
    ~Worker() override
    {
        {
            std::lock_guard guard(m_lock); // else it may look before this, and go to sleep after it
            RequestStop();
            m_changed.notify_all();
        }
        StopAndWait();
    }

    bool Open(const LVideoDescription& film, const Mpeg2Settings& settings) { return m_encoder.Open(film, settings); }

    void Add(SharedPicture picture, bool is_key_frame = false) // null ends the film
    {
        std::lock_guard guard(m_lock);
        m_pictures.push_back({std::move(picture), is_key_frame});
        m_changed.notify_all();
    }

    // The next packets. Fewer when the film ends, or when something fails.
    std::vector<EncodedPacket> Take(size_t count)
    {
        std::unique_lock guard(m_lock);
        m_changed.wait(guard, [&] { return m_packets.size() >= count || m_has_ended; });
        const auto end = m_packets.begin() + std::min(count, m_packets.size());
        std::vector<EncodedPacket> taken(std::move_iterator(m_packets.begin()), std::move_iterator(end));
        m_packets.erase(m_packets.begin(), end);
        return taken;
    }

    bool Has(size_t count)
    {
        std::lock_guard guard(m_lock);
        return m_packets.size() >= count || m_has_ended;
    }

    const std::string& GetFailureReason() const { return m_encoder.GetFailureReason(); } // once it has ended
    const AVCodecContext* GetCodec() const { return m_encoder.GetCodec(); }

private:
    struct Picture {
        SharedPicture picture;
        bool is_key_frame;
    };

    void Run() override
    {
        while (EncodeNext()) {
        }
        std::lock_guard guard(m_lock);
        m_has_ended = true;
        m_changed.notify_all();
    }

    bool EncodeNext()
    {
        Picture next;
        {
            std::unique_lock guard(m_lock);
            m_changed.wait(guard, [&] { return !m_pictures.empty() || IsCancelled(); });
            if (IsCancelled())
                return false;
            next = std::move(m_pictures.front());
            m_pictures.pop_front();
        }
        // The encoder divides its bits over the time, so it must not know of the pictures that others have.
        const bool goes_on = next.picture ? m_encoder.Encode(next.picture, m_next_step++, next.is_key_frame)
                                          : m_encoder.Flush() && false;
        EncodedPacket packet;
        while (m_encoder.GetPacket(packet)) {
            std::lock_guard guard(m_lock);
            m_packets.push_back(std::move(packet));
            m_changed.notify_all();
        }
        return goes_on;
    }

    FFmpegMpeg2Encoder m_encoder;
    int64_t m_next_step = 0;
    std::mutex m_lock; // for what follows
    std::condition_variable m_changed;
    std::deque<Picture> m_pictures;
    std::deque<EncodedPacket> m_packets;
    bool m_has_ended = false;
};

DvdVideoEncoder::DvdVideoEncoder() = default;

DvdVideoEncoder::~DvdVideoEncoder() = default;

bool DvdVideoEncoder::Open(const LVideoDescription& film, const Mpeg2Settings& settings)
{
    m_film = film;
    m_time_base = FindTimeBase(film.frameRate);
    m_settings = settings;
    m_buffer_level = m_level_in_player = settings.buffer_level;
    m_turn_length = GetDvdGroupLength(film.format);
    // Only one that sees the whole film can learn from it.
    const int count = settings.pass != 0 ? 1 : kEncoders;
    for (int i = 0; i < count; i++) {
        m_workers.push_back(std::make_unique<Worker>());
        if (!m_workers.back()->Open(film, settings))
            return Fail(m_workers.back()->GetFailureReason());
        if (!m_workers.back()->Start())
            return Fail("The system gives no thread to encode pictures.");
    }
    return true;
}

const AVCodecContext* DvdVideoEncoder::GetCodec() const
{
    return m_workers.empty() ? nullptr : m_workers.front()->GetCodec();
}

bool DvdVideoEncoder::Encode(LVideoFrame& frame)
{
    if (m_workers.empty() || m_is_flushed || !GetFailureReason().empty())
        return false;
    const int64_t step = CountSteps(frame.GetTime(), m_time_base);
    if (step <= m_last_step)
        return true;
    m_last_step = step;
    m_wants_key_frame |= (frame.GetFlags() & LVideoFrame::kWantsKeyFrame) != 0;
    const size_t last_length = m_turns.empty() ? m_turn_length : m_turns.back().pictures.size();
    const bool starts_turn = last_length == m_turn_length || (m_wants_key_frame && last_length >= kShortestTurn);
    if (starts_turn) {
        m_wants_key_frame = false;
        // An encoder gives the last packets of its turn only in its next one.
        while (m_turns.size() > m_workers.size())
            TakeFirstTurn();
        m_turns.push_back({m_workers[m_turns_begun++ % m_workers.size()].get(), {}, {}});
    }
    const SharedPicture picture = SharePicture(frame);
    m_turns.back().pictures.push_back(picture);
    m_turns.back().times.push_back(step);
    m_turns.back().worker->Add(picture, starts_turn);
    return true;
}

bool DvdVideoEncoder::Flush()
{
    if (m_is_flushed || !GetFailureReason().empty())
        return false;
    m_is_flushed = true;
    for (const auto& worker : m_workers)
        worker->Add(nullptr);
    return true;
}

bool DvdVideoEncoder::GetPacket(EncodedPacket& packet)
{
    if (m_packets.empty() && !m_turns.empty() && GetFailureReason().empty()) {
        const Turn& first = m_turns.front();
        const bool is_complete = m_turns.size() > 1 || first.pictures.size() == m_turn_length;
        if (m_is_flushed || (is_complete && first.worker->Has(first.pictures.size())))
            TakeFirstTurn();
    }
    if (m_packets.empty() || !GetFailureReason().empty())
        return false;
    packet = std::move(m_packets.front());
    m_packets.pop_front();
    return true;
}

void DvdVideoEncoder::TakeFirstTurn()
{
    const Turn turn = std::move(m_turns.front());
    m_turns.pop_front();
    std::vector<EncodedPacket> packets = turn.worker->Take(turn.pictures.size());
    if (packets.size() < turn.pictures.size())
        FailForMissing(turn.worker->GetFailureReason());
    if (m_settings.pass != 1) // of which only the statistics are used
        CheckBuffer(turn, packets);
    Deliver(turn, packets);
}

void DvdVideoEncoder::FailForMissing(const std::string& reason)
{
    Fail(reason.empty() ? "The encoder has left out pictures." : reason);
}

// What is left in the player's buffer after these pictures; none when one of them isn't there in time.
static std::optional<int64_t> FindBufferLevel(int64_t level, const std::vector<EncodedPacket>& packets, int max_bitrate)
{
    for (const EncodedPacket& packet : packets) {
        level -= packet.data.size() * 8;
        if (level < 0)
            return std::nullopt;
        const int64_t arriving = max_bitrate * int64_t(1000) * packet.timeBase.num / packet.timeBase.den;
        level = std::min(level + arriving, FFmpegMpeg2Encoder::kDvdBuffer);
    }
    return level;
}

std::vector<EncodedPacket> DvdVideoEncoder::EncodeAnew(const Turn& turn, int detail_step)
{
    Mpeg2Settings settings = m_settings;
    settings.pass = 0;
    settings.buffer_level = m_buffer_level;
    settings.detail_step = detail_step;
    FFmpegMpeg2Encoder encoder;
    encoder.Open(m_film, settings);
    std::vector<EncodedPacket> packets;
    EncodedPacket packet;
    const auto take = [&] {
        while (encoder.GetPacket(packet))
            packets.push_back(std::move(packet));
    };
    int64_t step = 0;
    for (const SharedPicture& picture : turn.pictures) {
        encoder.Encode(picture, step++);
        take();
    }
    encoder.Flush();
    take();
    if (packets.size() < turn.pictures.size())
        FailForMissing(encoder.GetFailureReason());
    return packets;
}

// Each encoder goes on with the buffer that its own last turn has left. Where the turn in between has left too little,
// the pictures are encoded anew, for what there is. What still needs more than was chosen may have it. But the snow
// between the recordings of an old video tape would get twice what players read, and lose them what follows it. What
// follows has a buffer as at the start again: with an empty one all the rest of the film would be encoded anew.
void DvdVideoEncoder::CheckBuffer(const Turn& turn, std::vector<EncodedPacket>& packets)
{
    const int chosen = m_settings.max_bitrate, readable = std::max(chosen, Mpeg2Settings().max_bitrate);
    if (m_workers.size() > 1 && !FindBufferLevel(m_buffer_level, packets, chosen))
        packets = EncodeAnew(turn, 0);
    std::optional<int64_t> in_player = FindBufferLevel(m_level_in_player, packets, readable);
    for (const int detail_step : {32, 64, 128}) {
        if (in_player)
            break;
        packets = EncodeAnew(turn, detail_step);
        in_player = FindBufferLevel(m_level_in_player, packets, readable);
    }
    m_level_in_player = in_player.value_or(0);
    m_buffer_level = FindBufferLevel(m_buffer_level, packets, chosen).value_or(m_settings.buffer_level);
}

// Makes one stream of the packets of several encoders. A turn begins with its first picture.
void DvdVideoEncoder::Deliver(const Turn& turn, std::vector<EncodedPacket>& packets)
{
    const int64_t first_step = packets.empty() ? 0 : packets.front().pts;
    for (EncodedPacket& packet : packets) {
        packet.pts = turn.times[packet.pts - first_step];
        if (packet.flags & EncodedPacket::kKeyFrame)
            SetGroupTime(packet, m_pictures_done);
        if (packet.flags & EncodedPacket::kBPicture) {
            packet.dts = packet.pts;
        } else {
            packet.dts = m_last_reference == EncodedPacket::kNoTime ? packet.pts - 1 : m_last_reference;
            m_last_reference = packet.pts;
        }
        m_pictures_done++;
        m_packets.push_back(std::move(packet));
    }
}
