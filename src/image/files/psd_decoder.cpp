#include "image/files/decoders.h"
#include "image/files/file_reader.h"

#include <algorithm>
#include <optional>
#include <string>

using enum LTaskResult;

static constexpr uint32_t Mark(const char (&letters)[5])
{
    return uint32_t(letters[0]) << 24 | uint32_t(letters[1]) << 16 | uint32_t(letters[2]) << 8 | uint32_t(letters[3]);
}

namespace {

enum class PsdMode : uint16_t { Grey = 1, Indexed, RGB, CMYK };

struct PsdHeader {
    uint16_t channelCount;
    int32_t width, height;
    uint16_t depth;
    PsdMode mode;
};

std::optional<PsdHeader> ReadHeader(ImageFileReader& file)
{
    constexpr uint32_t largest_side = 30000;
    if (file.Read32() != Mark("8BPS") || file.Read16() != 1 || file.Read32() != 0 || file.Read16() != 0)
        return {};
    PsdHeader header;
    header.channelCount = file.Read16();
    const uint32_t height = file.Read32();
    const uint32_t width = file.Read32();
    header.depth = file.Read16();
    header.mode = PsdMode(file.Read16());
    if (!file.IsComplete() || height > largest_side || width > largest_side || header.channelCount > 24)
        return {};
    header.width = int32_t(width);
    header.height = int32_t(height);
    return header;
}

// How many channels have a colour; 0 when the mode is not supported.
int ColorChannels(const PsdHeader& header)
{
    if (header.depth != 8 && header.depth != 16)
        return 0;
    switch (header.mode) {
    case PsdMode::Grey:
        return 1;
    case PsdMode::Indexed:
        return header.depth == 8 && header.channelCount == 1 ? 1 : 0;
    case PsdMode::RGB:
        return 3;
    case PsdMode::CMYK:
        return 4;
    }
    return 0;
}

// Samples of one or two bytes, of which the first counts. PackBits: a byte says how many follow, or how often the next
// one comes; packets go on across rows.
class SampleReader {
public:
    SampleReader(ImageFileReader& file, bool is_packed, int depth)
        : m_file(file), m_is_packed(is_packed), m_bytes_per_sample(depth / 8)
    {
    }

    uint8_t ReadSample()
    {
        const uint8_t sample = ReadByte();
        if (m_bytes_per_sample == 2)
            ReadByte();
        return sample;
    }

private:
    uint8_t ReadByte()
    {
        if (!m_is_packed)
            return m_file.ReadByte();
        while (m_left == 0 && m_file.IsComplete()) {
            const int count = int8_t(m_file.ReadByte());
            if (count == -128)
                continue;
            m_repeats = count < 0;
            m_left = m_repeats ? 1 - count : 1 + count;
            if (m_repeats)
                m_byte = m_file.ReadByte();
        }
        --m_left;
        return m_repeats ? m_byte : m_file.ReadByte();
    }

    ImageFileReader& m_file;
    bool m_is_packed;
    int m_bytes_per_sample;
    int m_left = 0;
    bool m_repeats = false;
    uint8_t m_byte = 0;
};

class PsdDecoder {
public:
    PsdDecoder(LTaskProgress& progress, ImageFileReader& file, const PsdHeader& header, LImageBuffer& image)
        : m_progress(progress), m_file(file), m_header(header), m_image(image)
    {
    }

    bool ReadColorTable();
    LTaskResult Decode(int channel_count);

private:
    void Store(int channel, uint8_t sample, uint8_t* pixel) const;

    DecodeProgress m_progress;
    ImageFileReader& m_file;
    const PsdHeader& m_header;
    LImageBuffer& m_image;
    std::array<uint8_t, 768> m_colors; // all red values, then green, then blue
};

bool PsdDecoder::ReadColorTable()
{
    const uint32_t size = m_file.Read32();
    if (m_header.mode == PsdMode::Indexed)
        return size == m_colors.size() && m_file.Read(m_colors.data(), size);
    m_file.Skip(size);
    return true;
}

void PsdDecoder::Store(int channel, uint8_t sample, uint8_t* pixel) const
{
    const int alpha = ColorChannels(m_header);
    if (channel == alpha) {
        pixel[3] = sample;
    } else if (m_header.mode == PsdMode::Grey) {
        std::fill_n(pixel, 3, sample);
    } else if (m_header.mode == PsdMode::Indexed) {
        for (int i = 0; i < 3; ++i)
            pixel[2 - i] = m_colors[256 * i + sample];
    } else if (channel < 3) {
        pixel[2 - channel] = sample;
    } else { // black, inverted as the inks are
        for (int i = 0; i < 3; ++i)
            pixel[i] = uint8_t((sample * pixel[i] * 257 + 255) >> 16);
    }
}

LTaskResult PsdDecoder::Decode(int channel_count)
{
    enum { Plain, Packed };
    const uint16_t compression = m_file.Read16();
    if (compression > Packed || !m_file.IsComplete())
        return Failed;
    if (compression == Packed)
        m_file.Skip(2 * uint64_t(m_header.channelCount) * m_header.height); // sizes of the rows
    if (!m_progress.Begin())
        return Cancelled;

    SampleReader samples(m_file, compression == Packed, m_header.depth);
    const size_t pixel_size = m_image.GetPixelFormat() == LPixelFormat::BGRA32 ? 4 : 3;
    const int64_t row_count = int64_t(channel_count) * m_header.height;
    for (int64_t row = 0; row < row_count; ++row) {
        const int channel = int(row / m_header.height);
        uint8_t* pixel = m_image.GetRow(int32_t(row % m_header.height));
        for (int32_t x = 0; x < m_header.width; ++x, pixel += pixel_size)
            Store(channel, samples.ReadSample(), pixel);
        if (!m_file.IsComplete())
            return Failed;
        if (!m_progress.Advance(double(row + 1) / row_count))
            return Cancelled;
    }
    return Done;
}

} // namespace

namespace {

// What lies behind the colours: the transparency of all layers, or a selection that somebody has saved.
enum class ExtraChannel { Untold, Transparency, Selection };

} // namespace

static std::string ReadShortText(ImageFileReader& file)
{
    std::string text(file.ReadByte(), '\0');
    file.Read(text.data(), text.size());
    return text;
}

// Reads the section of the resources, which has a list of these channels. Transparency has the number 0 there; its name
// is in the language of who has saved it.
static ExtraChannel ReadListOfChannels(ImageFileReader& file)
{
    constexpr uint16_t kNames = 1006, kNumbers = 1053;
    constexpr uint64_t kSmallest = 12;
    const uint32_t section_size = file.Read32();
    const uint64_t end = file.Position() + section_size;
    ExtraChannel found = ExtraChannel::Untold;
    while (file.IsComplete() && file.Position() + kSmallest <= end) {
        file.Skip(4); // a signature
        const uint16_t kind = file.Read16();
        file.Skip(file.ReadByte() | 1); // its own name; all parts take an even count of bytes
        const uint64_t size = file.Read32();
        const uint64_t next = file.Position() + size + size % 2;
        if (kind == kNumbers && size >= 4)
            found = file.Read32() == 0 ? ExtraChannel::Transparency : ExtraChannel::Selection;
        else if (kind == kNames && found == ExtraChannel::Untold)
            found = ReadShortText(file) == "Transparency" ? ExtraChannel::Transparency : ExtraChannel::Selection;
        file.Seek(next);
    }
    file.Seek(end);
    return found;
}

// Their count is below 0 when the channel is their transparency.
static ExtraChannel ReadLayerCount(ImageFileReader& file)
{
    const int count = int16_t(file.Read16());
    return count < 0 ? ExtraChannel::Transparency : count > 0 ? ExtraChannel::Selection : ExtraChannel::Untold;
}

// Reads the section of the layers. Those with 16 bits lie behind its usual place, and may have a mark before them that
// there is transparency.
static ExtraChannel ReadLayers(ImageFileReader& file)
{
    const uint32_t section_size = file.Read32();
    const uint64_t end = file.Position() + section_size;
    ExtraChannel found = ExtraChannel::Untold;
    if (section_size >= 4) {
        const uint32_t size = file.Read32();
        const uint64_t next = file.Position() + size;
        if (size >= 2)
            found = ReadLayerCount(file);
        file.Seek(next);
    }
    if (file.Position() + 4 <= end)
        file.Skip(file.Read32()); // a mask for all
    while (found != ExtraChannel::Transparency && file.Position() + 12 <= end) {
        if (const uint32_t signature = file.Read32(); signature != Mark("8BIM") && signature != Mark("8B64"))
            break;
        const uint32_t kind = file.Read32(), size = file.Read32();
        const uint64_t next = file.Position() + (uint64_t(size) + 3) / 4 * 4;
        if (kind == Mark("Mtrn") || kind == Mark("Mt16"))
            found = ExtraChannel::Transparency;
        else if (kind == Mark("Lr16") && size >= 2)
            found = ReadLayerCount(file);
        file.Seek(next);
    }
    file.Seek(end);
    return found;
}

LTaskResult DecodePsd(LTaskProgress& progress, ImageDecodeRequest& request)
{
    progress.SetText("Decoding PSD image", 0);
    ImageFileReader file(request.source, std::endian::big);
    const std::optional<PsdHeader> header = ReadHeader(file);
    const int color_channels = header ? ColorChannels(*header) : 0;
    if (color_channels == 0 || header->channelCount < color_channels)
        return Failed;
    PsdDecoder decoder(progress, file, *header, request.destination);
    if (!decoder.ReadColorTable())
        return Failed;
    // Without layers and a list, only other programs than Photoshop save such a channel, and theirs is transparency.
    const ExtraChannel listed = ReadListOfChannels(file), layered = ReadLayers(file);
    const bool is_selection = listed != ExtraChannel::Transparency && layered != ExtraChannel::Transparency &&
                              (listed == ExtraChannel::Selection || layered == ExtraChannel::Selection);
    const bool has_alpha = header->channelCount > color_channels && !is_selection;
    if (!CreateDestination(
            request, file, {has_alpha ? LPixelFormat::BGRA32 : LPixelFormat::BGR24, header->width, header->height}))
        return Failed;
    const LTaskResult result = decoder.Decode(color_channels + has_alpha);
    if (result == Done)
        request.bitsPerPixel = header->depth * header->channelCount;
    return result;
}
