/*
 * Writes a film as an animated GIF, with a palette of its own for each picture. Write starts a
 * task for every frame, in which Encode finds the colours and compresses the pixels, and puts it
 * into a queue. WriteFirst takes pictures from the front of that queue and writes them in order,
 * since a picture's duration is known when the time of the next one is. The header goes out with
 * the first picture, because it contains that picture's colours. Finish empties the queue and
 * closes the file.
 */
#include "media/filewriter/gif_writer.h"

#include "foundation/texts/format.h"
#include "image/buffers/palette.h"
#include "media/encoders/ffmpeg_video_encoder.h"

#include <algorithm>
#include <thread>

namespace {

constexpr int kColors = 256;

void AppendWord(std::vector<uint8_t>& out, int32_t value)
{
    out.push_back(uint8_t(value));
    out.push_back(uint8_t(value >> 8));
}

// Codes of growing length, the lowest bits first, in blocks of up to 255 bytes.
class CodeWriter {
public:
    explicit CodeWriter(std::vector<uint8_t>& out) : m_out(out) { BeginBlock(); }

    void Write(uint32_t code, int bit_count)
    {
        // Fewer than 8 bits are left from the call before, so with codes of up to 12 bits no more
        // than 19 are in use.
        m_bits |= code << m_count;
        for (m_count += bit_count; m_count >= 8; m_count -= 8, m_bits >>= 8)
            PutByte(uint8_t(m_bits));
    }

    void Finish()
    {
        if (m_count > 0)
            PutByte(uint8_t(m_bits));
        // A block of length 0 ends the data. If the current block is still empty, its length byte
        // already is that end.
        if (m_out[m_block] > 0)
            m_out.push_back(0);
    }

private:
    void BeginBlock()
    {
        m_block = m_out.size();
        m_out.push_back(0);
    }

    void PutByte(uint8_t byte)
    {
        constexpr uint8_t kFull = 255;
        m_out.push_back(byte);
        if (++m_out[m_block] == kFull)
            BeginBlock();
    }

    std::vector<uint8_t>& m_out;
    size_t m_block = 0; // where its length stands
    uint32_t m_bits = 0;
    int m_count = 0;
};

// The codes of LZW. Each stands for a row of pixels that has one before it, which has a code of its own, and one more.
class CodeTable {
public:
    // 0 when that row and pixel have none yet. Then Add gives them one.
    uint32_t Find(uint32_t row, uint8_t pixel)
    {
        // A row's code has up to 12 bits and the pixel 8, so the key fills 20 and leaves 12 of an
        // entry's 32 for the new code. Codes given to Add start at 258, so a used entry is never
        // 0.
        m_key = row << 8 | pixel;
        m_place = (m_key * 0x9E3779B1u) >> (32 - kSizeBits);
        // A free place is always found, as there are at most 3838 codes for 16,384 places. m_place
        // and m_key stay as they are for Add, which must follow directly on the Find that returned
        // 0.
        while (m_entries[m_place] != 0 && m_entries[m_place] >> kCodeBits != m_key)
            m_place = (m_place + 1) % m_entries.size();
        return m_entries[m_place] % (1 << kCodeBits);
    }
    void Add(uint32_t code) { m_entries[m_place] = m_key << kCodeBits | code; }
    void Clear() { m_entries.fill(0); }

private:
    static constexpr int kCodeBits = 12;
    static constexpr int kSizeBits = 14; // four times as many as there are codes, so that few get in each other's way

    std::array<uint32_t, 1 << kSizeBits> m_entries = {}; // row and pixel, and below them their code
    uint32_t m_key = 0;
    size_t m_place = 0;
};

std::vector<uint8_t> Compress(const LImageBuffer& image)
{
    constexpr int kPixelBits = 8, kMostCodes = 4096;
    constexpr uint32_t kClear = kColors, kEnd = kClear + 1;
    std::vector<uint8_t> out = {kPixelBits};
    CodeWriter codes(out);
    CodeTable known;
    uint32_t next = kEnd + 1, row = kClear;
    int bits = kPixelBits + 1;
    codes.Write(kClear, bits);
    const LImageFormat& format = image.GetFormat();
    for (int y = 0; y < format.height; y++) {
        const uint8_t* const pixels = image.GetData(0) + size_t(y) * image.GetStride(0);
        for (int x = 0; x < format.width; x++) {
            const uint8_t pixel = pixels[x];
            if (row == kClear) {
                row = pixel;
                continue;
            }
            if (const uint32_t longer = known.Find(row, pixel); longer != 0) {
                row = longer;
                continue;
            }
            codes.Write(row, bits);
            row = pixel;
            // 4095 is the highest code that 12 bits can hold. After it the decoder is told to
            // forget its table, and both sides begin again with code 258 and 9 bits.
            if (next == kMostCodes) {
                codes.Write(kClear, bits);
                known.Clear();
                next = kEnd + 1;
                bits = kPixelBits + 1;
                continue;
            }
            known.Add(next);
            // Codes get longer as soon as the one just added no longer fits: adding 512 turns 9
            // bits into 10. The decoder switches at the same point, and a shift by one code would
            // garble all that follows.
            if (next++ == uint32_t(1) << bits)
                bits++;
        }
    }
    codes.Write(row, bits);
    codes.Write(kEnd, bits);
    codes.Finish();
    return out;
}

// Enough pixels from all over the picture to know its colours.
bool TakeSample(const LImageBuffer& image, LImageBuffer& sample)
{
    constexpr int kLeastSide = 120;
    // 1920 x 1080 gives a step of 9 and a sample of 213 x 120. Pictures whose shorter side is
    // below 240 are taken whole.
    const int step = std::max(std::min(image.GetWidth(), image.GetHeight()) / kLeastSide, 1);
    if (!sample.Create({image.GetPixelFormat(), image.GetWidth() / step, image.GetHeight() / step}))
        return false;
    for (int y = 0; y < sample.GetHeight(); y++) {
        const auto* const from = reinterpret_cast<const uint32_t*>(image.GetRow(y * step));
        auto* const to = reinterpret_cast<uint32_t*>(sample.GetRow(y));
        for (int x = 0; x < sample.GetWidth(); x++)
            to[x] = from[x * step];
    }
    return true;
}

} // namespace

LGifWriter::LGifWriter(const std::string& path, const LVideoDescription& film) : m_sink(path)
{
    m_description = film;
    m_description.format.SetFormatAndSize(LPixelFormat::BGRA32, film.format.width, film.format.height);
    m_description.format.MakeSquarePixels();
    constexpr double kMostPictures = 50; // a second; what is shown for less than 20 ms, viewers show for 100
    m_description.frameRate = std::min(film.frameRate, kMostPictures);
    const int32_t width = m_description.format.width, height = m_description.format.height;
    constexpr int32_t kLargestSide = 65535;
    if (m_sink.HasFailed())
        Fail(kVideoFilterFailed, m_sink.GetFailureReason());
    else if (std::max(width, height) > kLargestSide)
        Fail(kVideoFilterFailed, LFormat("A GIF can't be larger than %d pixels.", kLargestSide));
}

bool LGifWriter::WriteBytes(const std::vector<uint8_t>& bytes)
{
    return m_sink.Write(bytes.data(), bytes.size()) || Fail(kVideoFilterFailed, m_sink.GetFailureReason());
}

// It runs as a task and has no writer to report to, so a failure is returned as a picture without
// pixels, which WriteFirst looks for.
LGifWriter::Picture LGifWriter::Encode(const LImageBuffer& image)
{
    LNullTaskProgress progress;
    ImagePalette palette;
    LImageBuffer sample, indexed;
    if (!TakeSample(image, sample) ||
        LGeneratePalette(progress, sample, {.noTransparentEntry = true}, palette) != LTaskResult::Done ||
        ConvertToIndexedColor(progress, image, palette, indexed, true) != LTaskResult::Done)
        return {};
    Picture picture;
    picture.colors.assign(kColors * 3, 0);
    // GIF stores red first, so the bytes of each colour are turned round. The table has 256
    // entries whatever the palette's size, and those left over stay black.
    for (size_t i = 0; i < palette.colors.size(); i++)
        std::reverse_copy(palette.colors[i].begin(), palette.colors[i].end(), &picture.colors[i * 3]);
    picture.pixels = Compress(indexed);
    return picture;
}

bool LGifWriter::Write(LVideoFrame& frame)
{
    if (HasError())
        return false;
    // hardware_concurrency is 0 where the number isn't known, which gives 2 here. With at least 2
    // waiting, m_pictures[1] below exists, and its time is when the first picture ends.
    const size_t most = std::clamp(std::thread::hardware_concurrency(), 2u, 8u);
    m_last_time = frame.GetTime();
    m_pictures.push_back({m_last_time, std::async([image = SharePicture(frame)] { return Encode(*image); })});
    return m_pictures.size() <= most || WriteFirst(m_pictures[1].time);
}

// The format counts hundredths of a second. Cutting each duration would make the film run faster.
bool LGifWriter::WriteFirst(int64_t end)
{
    const int64_t start = m_pictures.front().time;
    // This waits until the picture is done, so the order in the file is that of the film,
    // whichever task is ready first.
    const Picture picture = m_pictures.front().picture.get();
    m_pictures.pop_front();
    if (picture.pixels.empty())
        return Fail(kVideoFilterFailed, "There is not enough memory for a picture of this size.");
    constexpr uint8_t kTableOf256 = 0x87;
    const bool is_first = !std::exchange(m_has_begun, true);
    const int32_t width = m_description.format.width, height = m_description.format.height;
    std::vector<uint8_t> bytes;
    if (is_first) { // whose colours stand before the film
        constexpr std::string_view kSignature = "GIF89a";
        bytes.assign(kSignature.begin(), kSignature.end());
        AppendWord(bytes, width);
        AppendWord(bytes, height);
        bytes.insert(bytes.end(), {0x70 | kTableOf256, 0, 0}); // colours of 8 bits
        bytes.insert(bytes.end(), picture.colors.begin(), picture.colors.end());
        // The length is given because the text contains zero bytes, at the first of which a
        // string_view would otherwise end: 3 + 11 + 5 = 19.
        constexpr std::string_view kForEver{"\x21\xFF\x0BNETSCAPE2.0\x03\x01\x00\x00\x00", 19};
        bytes.insert(bytes.end(), kForEver.begin(), kForEver.end());
    }
    bytes.insert(bytes.end(), {0x21, 0xF9, 4, 0});
    // Pictures at 0, 33, 66 and 100 ms last 3, 3 and 4 hundredths, 10 together, where cutting each
    // duration would give 9. The field has 16 bits, hence the limit.
    AppendWord(bytes, int32_t(std::min<int64_t>(end / 10 - start / 10, 65535)));
    bytes.insert(bytes.end(), {0, 0, 0x2C, 0, 0, 0, 0});
    AppendWord(bytes, width);
    AppendWord(bytes, height);
    // The first picture uses the colours in the file's header, while later ones bring a table of
    // their own.
    bytes.push_back(is_first ? 0 : kTableOf256);
    if (!is_first)
        bytes.insert(bytes.end(), picture.colors.begin(), picture.colors.end());
    bytes.insert(bytes.end(), picture.pixels.begin(), picture.pixels.end());
    return WriteBytes(bytes);
}

bool LGifWriter::Finish()
{
    constexpr int64_t kLastPicture = 1000;
    if (HasError() || m_pictures.empty())
        return Fail(kVideoFilterFailed, "The film has no pictures.");
    // The last picture has no other after it to end it, so it is shown for a second.
    while (!m_pictures.empty())
        if (!WriteFirst(m_pictures.size() > 1 ? m_pictures[1].time : m_last_time + kLastPicture))
            return false;
    return WriteBytes({0x3B}) && (m_sink.Finish() || Fail(kVideoFilterFailed, m_sink.GetFailureReason()));
}
