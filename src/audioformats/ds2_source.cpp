/*
 * Unpacks a whole dictation into a temporary file and then decodes it from there through FFmpeg.
 * CollectPackets joins frames that are split between blocks and writes packets of equal size, so a
 * packet's number gives its place and the size of the file gives the length. LDs2Source decodes
 * these packets one by one and keeps the decoder's state as long as they are asked for in order.
 */
#include "audioformats/ds2_source.h"

#include "audioformats/block_source.h"
#include "foundation/files/temporary_file.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/ffmpeg_sound_decoder.h"
#include "sound/levels.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int kFrame = 41;             // bytes, as the file has them
constexpr int kPacket = kFrame + 1;    // as FFmpeg wants them
constexpr int kSamples = 264;          // of a frame
constexpr int32_t kSampleRate = 11000; // 24 milliseconds to a frame

// Collects the frames from the file's blocks, one packet behind the other. Returns a LSoundError.
int CollectPackets(LFile& file, LFile& packets)
{
    constexpr size_t kBlock = 512, kHeader = 6;
    constexpr int kStandardMode = 0, kBetterMode = 6;
    uint8_t block[kBlock];
    if (file.Read(block, kBlock) != kBlock)
        return kSoundCorrupt;
    if (memcmp(block + 1, "enc", 3) == 0)
        return kSoundEncrypted;
    if (memcmp(block + 1, "ds2", 3) != 0 || block[0] == 0)
        return kSoundCorrupt;

    // The first byte counts the blocks in front of the sound: 3 leads to byte 1536. Zero has been
    // refused above.
    file.Seek(int64_t(block[0]) * kBlock);
    std::vector<uint8_t> frame; // that goes on in the next block
    size_t size;
    while ((size = file.Read(block, kBlock)) > kHeader) {
        const int mode = block[4];
        if (mode == kBetterMode)
            return kSoundNoCodec;
        if (mode != kStandardMode)
            break;
        // The block's own count leaves out a frame carried over from the last block, so that one
        // is added.
        int frames_left = block[2] + !frame.empty();
        // When the size is odd, the swapped index below goes one byte beyond what was read. That
        // byte must be zero, not a rest of the block before.
        std::fill(block + size, block + kBlock, uint8_t(0));
        for (size_t i = kHeader; i < size && frames_left > 0; i++) {
            frame.push_back(block[i ^ 1]); // the higher byte of each word comes first
            if (frame.size() < kFrame)
                continue;
            // The zero makes the count of bytes even, so that they can be swapped in pairs: 0 1 2
            // 3 becomes 1 0 3 2.
            frame.push_back(0);
            for (int k = 0; k < kPacket; k += 2)
                std::swap(frame[k], frame[k + 1]);
            packets.Write(frame.data(), kPacket);
            frame.clear();
            --frames_left;
        }
    }
    return packets.Error() == 0 ? kSoundHealthy : kSoundFailed;
}

class LDs2Source : public LBlockSource {
public:
    LDs2Source(LFile packets, LSoundTime length)
        : LBlockSource(std::move(packets), kSampleRate, kSoundFullScale, {kPacket, kSamples}, length)
    {
        StartDecoder();
        m_error = m_decoder->GetError();
    }

private:
    // A frame goes on from those before it; a few of them are enough.
    void DecodeBlock(int64_t number, float* out) override
    {
        constexpr int64_t kRunUp = 50;
        // After a jump, a fresh decoder runs through up to 50 frames, 1.2 seconds, first. For
        // number 200 it decodes 150 to 200, each over the last one in out, so that 200 remains.
        if (number != m_next) {
            StartDecoder();
            m_next = std::max<int64_t>(number - kRunUp, 0);
        }
        while (m_next <= number)
            Decode(m_next++, out);
    }

    void StartDecoder();
    void Decode(int64_t number, float* out);

    std::unique_ptr<FFmpegSoundDecoder> m_decoder;
    int64_t m_next = 0;
};

void LDs2Source::StartDecoder()
{
    // Both structures end with this method, so the decoder must not hold on to their addresses.
    AVCodecParameters parameters = {};
    parameters.codec_type = AVMEDIA_TYPE_AUDIO;
    parameters.codec_id = AV_CODEC_ID_DSS_SP;
    parameters.sample_rate = kSampleRate;
    AVStream stream = {};
    stream.codecpar = &parameters;
    stream.time_base = {1, kSampleRate};
    m_decoder = std::make_unique<FFmpegSoundDecoder>(stream);
}

void LDs2Source::Decode(int64_t number, float* out)
{
    // FFmpeg may read beyond the end of a packet, so zeros have to follow it.
    uint8_t bytes[kPacket + AV_INPUT_BUFFER_PADDING_SIZE] = {};
    memcpy(bytes, ReadBlock(number), kPacket);
    const platform::FFmpegPtr<AVPacket> packet(platform::FFmpeg().av_packet_alloc());
    packet->data = bytes;
    packet->size = kPacket;
    m_decoder->Send(packet.get());
    FFmpegSoundDecoder::Block block;
    m_decoder->Receive(block);
    // If the decoder gave too few samples, or none, silence fills the rest; if it gave more,
    // nothing is written behind the block.
    block.samples.resize(kSamples);
    std::ranges::copy(block.samples, out);
}

} // namespace

LSoundSource LOpenDs2Source(const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    LFile packets = LCreateTemporaryFile();
    // This relies on kSoundHealthy being 0.
    if (const int error = CollectPackets(file, packets))
        return LSoundSource(error);
    const LSoundTime length = packets.Size() / kPacket * kSamples;
    packets.Seek(0);
    return LSoundSource(std::make_shared<LDs2Source>(std::move(packets), length));
}
