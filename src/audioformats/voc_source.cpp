/*
 * Plays the blocks of a VOC file as one seekable sound. A place is turned into a block and a frame
 * of one playing; then the output is filled with zeros, converted from plain samples, or unpacked.
 * A packed sample depends on those before it in its block, so the source remembers the decoder
 * state and where it stands: reading on is cheap, while a jump unpacks again from the block's
 * start. The constructor works out beforehand the states in which continued blocks begin.
 */
#include "audioformats/voc_source.h"

#include "audioformats/voc_blocks.h"
#include "sound/levels.h"
#include "sound/pcm_samples.h"
#include "sound/seekable_source.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int64_t kStep = 8192; // frames that are read at once

// The codes of a byte, the first one in its highest bits.
struct Codes {
    int per_byte;
    int shifts[4];
    int bits[4];
    int coarseness; // of the smallest step
};

// Adpcm26 splits the bits 10110110 into 101, 101 and 10. The default serves both codecs with codes
// of 4 bits; plain samples get it too, but don't use it.
constexpr Codes CodesOf(LVocCodec codec)
{
    switch (codec) {
    case LVocCodec::Adpcm26:
        return {3, {5, 2, 0}, {3, 3, 2}, 0};
    case LVocCodec::Adpcm2:
        return {4, {6, 4, 2, 0}, {2, 2, 2, 2}, 2};
    default:
        return {2, {4, 0}, {4, 4}, 0};
    }
}

// Codes tell how much a sample differs from the one before. The highest bit is the sign.
struct Adpcm {
    int sample = 0;
    int step = 0;

    float Begin(int plain_sample)
    {
        sample = plain_sample - 128;
        return float(sample) / 128;
    }

    float Decode8(int code, int bits, int coarseness)
    {
        const int sign = 1 << (bits - 1), magnitude = code & (sign - 1);
        const int change = magnitude << (step + coarseness);
        sample = std::clamp(sample + (code & sign ? -change : change), -128, 127);
        // The limit is 5, 3 or 1 for codes of 4, 3 or 2 bits. With 4 bits and step 1, code 13
        // means minus and magnitude 5: the sample falls by 10, and the step grows to 2.
        const int large = 2 * bits - 3;
        if (magnitude >= large)
            step = std::min(step + 1, 3);
        else if (magnitude == 0)
            step = std::max(step - 1, 0);
        return float(sample) / 128;
    }

    float Decode16(int code)
    {
        constexpr int kFactors[] = {230, 230, 230, 230, 307, 409, 512, 614};
        constexpr int kSmallest = 511, kLargest = 32767;
        // A fresh state has step 0, so the floor is applied before the step is used. Code 7 then
        // adds 15 * 511 / 8 = 958, and the step becomes 511 * 614 / 256 = 1225.
        step = std::max(step, kSmallest);
        const int magnitude = code & 7, change = (2 * magnitude + 1) * step / 8;
        // Only 254/256 of the old sample is kept, so an error in it fades with time.
        sample = std::clamp(sample * 254 / 256 + (code & 8 ? -change : change), -32768, 32767);
        step = std::min(step * kFactors[magnitude] / 256, kLargest);
        return float(sample) / 32768;
    }
};

std::optional<LPcmFormat> PlainSamples(LVocCodec codec)
{
    switch (codec) {
    case LVocCodec::UInt8:
        return LPcmFormat::UInt8;
    case LVocCodec::Int16:
        return LPcmFormat::Int16;
    case LVocCodec::ALaw:
        return LPcmFormat::ALaw;
    case LVocCodec::MuLaw:
        return LPcmFormat::MuLaw;
    default:
        return {};
    }
}

class LVocFileSource : public LSeekableSource {
public:
    LVocFileSource(LFile file, LVocBlocks sound);

    LSoundTime GetLength() const override { return m_length; }

private:
    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    const uint8_t* ReadBytes(int64_t offset, int64_t byte_count);
    void ReadBlock(size_t index, int64_t start, int64_t count, float* out);
    void Unpack(size_t index, int64_t start, int64_t count, float* out);
    void UnpackTo(size_t index, int64_t frame);

    LFile m_file;
    const LVocBlocks m_sound;
    const std::optional<LPcmFormat> m_samples; // none: they are packed
    const Codes m_codes;
    LSoundTime m_length = 0;
    std::vector<uint8_t> m_bytes;

    // What was unpacked last, in one block.
    size_t m_block = 0;
    int64_t m_frame = 0;
    std::vector<Adpcm> m_channels;
    std::vector<std::vector<Adpcm>> m_starts; // how each block begins
};

// Members are made in the order of their declaration. The parameter has been moved from once
// m_sound exists, so the later ones have to read m_sound, and m_starts needs m_channels before it.
LVocFileSource::LVocFileSource(LFile file, LVocBlocks sound)
    : LSeekableSource(sound.sample_rate, uint8_t(sound.channels), kSoundFullScale)
    , m_file(std::move(file))
    , m_sound(std::move(sound))
    , m_samples(PlainSamples(m_sound.codec))
    , m_codes(CodesOf(m_sound.codec))
    , m_channels(m_sound.channels)
    , m_starts(m_sound.blocks.size(), m_channels)
{
    SetMissing(m_sound.missing_frames);
    size_t last_sound = 0;
    for (size_t i = 0; i < m_sound.blocks.size(); i++) {
        const LVocBlock& block = m_sound.blocks[i];
        m_length += block.Length();
        if (!m_samples && block.is_continued && i > 0) {
            // Blocks are taken in order, because a continued one may follow another whose own
            // start state has to be known first. Silence in between has no codes and doesn't
            // change the state.
            UnpackTo(last_sound, m_sound.blocks[last_sound].frames);
            m_starts[i] = m_channels;
        }
        if (!block.is_silent)
            last_sound = i;
    }
}

int64_t LVocFileSource::ReadFrom(LSoundTime place, int64_t frames, float* out)
{
    size_t index = 0;
    for (; place >= m_sound.blocks[index].Length(); index++)
        place -= m_sound.blocks[index].Length();
    const LVocBlock& block = m_sound.blocks[index];
    // The reader lists no block without frames, so this doesn't divide by 0. With 100 frames
    // played 3 times, place 250 is frame 50, and at most the 50 frames left of that playing are
    // read.
    const int64_t start = place % block.frames;
    const int64_t count = std::min({frames, kStep, block.frames - start});
    ReadBlock(index, start, count, out);
    return count;
}

void LVocFileSource::ReadBlock(size_t index, int64_t start, int64_t count, float* out)
{
    const LVocBlock& block = m_sound.blocks[index];
    const int channels = GetChannels();
    if (block.is_silent) {
        std::fill_n(out, count * channels, 0.f);
    } else if (m_samples) {
        const int64_t frame_size = channels * LBytesPerSample(*m_samples);
        const uint8_t* const bytes = ReadBytes(block.offset + start * frame_size, count * frame_size);
        LConvertPcmToFloat(*m_samples, bytes, count * channels, out);
    } else {
        // This also holds when a packed block is played again: start is 0 while m_frame stands at
        // its end, so the start state is restored.
        if (index != m_block || start != m_frame)
            UnpackTo(index, start);
        Unpack(index, start, count, out);
    }
}

// What can't be read becomes 0, so callers may use all the bytes they asked for. The pointer is
// good until the next call, which fills the same buffer.
const uint8_t* LVocFileSource::ReadBytes(int64_t offset, int64_t byte_count)
{
    m_bytes.resize(byte_count);
    const size_t done = m_file.Seek(offset) ? m_file.Read(m_bytes.data(), byte_count) : 0;
    std::fill(m_bytes.begin() + done, m_bytes.end(), uint8_t(0));
    if (m_file.Error() != 0)
        m_error = kSoundUnreadable;
    return m_bytes.data();
}

void LVocFileSource::UnpackTo(size_t index, int64_t frame)
{
    // Packed sound can't be entered in the middle: the frames before are decoded and dropped, in
    // steps that fit the buffer, just to bring the state forward.
    m_channels = m_starts[index];
    std::vector<float> unused(kStep * GetChannels());
    for (int64_t start = 0; start < frame; start += kStep)
        Unpack(index, start, std::min(kStep, frame - start), unused.data());
}

// The next frames of a block.
void LVocFileSource::Unpack(size_t index, int64_t start, int64_t count, float* out)
{
    const LVocBlock& block = m_sound.blocks[index];
    const int channels = GetChannels();
    const bool is_16_bits = m_sound.codec == LVocCodec::Adpcm16;
    const int plain = block.is_continued || is_16_bits ? 0 : 1; // frames at the start

    struct Place {
        int64_t byte;
        int code;
    };
    // Codes of Adpcm16 alternate between the channels; the other codecs give each channel a whole
    // byte in turn. For Adpcm4 in stereo, bytes 0 and 1 are plain samples, and frame 4 of the
    // second channel has code 3: the second one in byte 5.
    const auto place_of = [&](int64_t frame, int channel) {
        if (is_16_bits) {
            const int64_t code = frame * channels + channel;
            return Place{code / 2, int(code % 2)};
        }
        if (frame < plain)
            return Place{channel, 0};
        const int64_t code = frame - plain;
        return Place{(plain + code / m_codes.per_byte) * channels + channel, int(code % m_codes.per_byte)};
    };
    // When start lies in the middle of a byte, that byte is read once more.
    const int64_t first = place_of(start, 0).byte;
    const uint8_t* const bytes =
        ReadBytes(block.offset + first, place_of(start + count - 1, channels - 1).byte + 1 - first);
    for (int64_t frame = start; frame < start + count; frame++) {
        for (int channel = 0; channel < channels; channel++) {
            const Place place = place_of(frame, channel);
            const int byte = bytes[place.byte - first];
            Adpcm& state = m_channels[channel];
            const int bits = m_codes.bits[place.code];
            const int code = byte >> m_codes.shifts[place.code] & ((1 << bits) - 1);
            if (frame < plain)
                *out++ = state.Begin(byte);
            else
                *out++ = is_16_bits ? state.Decode16(code) : state.Decode8(code, bits, m_codes.coarseness);
        }
    }
    m_block = index;
    m_frame = start + count;
}

} // namespace

LSoundSource LOpenVocSource(const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    LVocBlocks sound;
    if (const int error = LReadVocBlocks(file, sound))
        return LSoundSource(error);
    return LSoundSource(std::make_shared<LVocFileSource>(std::move(file), std::move(sound)));
}
