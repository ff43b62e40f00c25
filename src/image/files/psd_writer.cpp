/*
 * Writes Photoshop documents of several layers without keeping their pixels. PlanarPicture splits
 * a picture into four planes, measures how small each gets when packed, and packs again while
 * writing. PsdWriter keeps the measured sizes from AddLayer, since the records of all layers
 * precede the first pixels; the first WriteNextLayer sends the header and those records, and later
 * calls add only channel data. Each picture is measured again when it is written and has to give
 * the sizes announced for it. EncodePsd runs the whole sequence for a single picture.
 */
#include "image/files/psd_writer.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/format.h"
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

#include <algorithm>
#include <array>
#include <numeric>

using enum LTaskResult;

namespace {

constexpr int32_t kLargestSide = 30000;
constexpr int kChannels = 4;
constexpr std::array kPlaces = {2, 1, 0, 3}; // of red, green, blue and alpha in a pixel

// PackBits: runs of 2 to 128 equal bytes, and what lies between them.
void PackRow(const std::vector<uint8_t>& row, std::vector<uint8_t>& packed)
{
    constexpr size_t longest = 128;
    // The caller's buffer is used again for each row, so what the last one left has to go.
    packed.clear();
    for (size_t i = 0; i < row.size();) {
        const size_t end = std::min(i + longest, row.size());
        size_t next = i + 1;
        while (next < end && row[next] == row[i])
            ++next;
        if (next - i > 1) {
            // The length byte is 1 - n, modulo 256: two equal bytes give 255, and 128 of them give
            // 129.
            packed.push_back(uint8_t(1 - int(next - i)));
            packed.push_back(row[i]);
        } else {
            // A pair inside a literal is left there, as a run of two saves nothing. The test may
            // look past the end of this packet but not past the row.
            const auto begins_run = [&row](size_t at) {
                return at + 2 < row.size() && row[at] == row[at + 1] && row[at] == row[at + 2];
            };
            while (next < end && !begins_run(next))
                ++next;
            // A literal of n bytes is announced by n - 1, so 7 8 9 becomes 2 7 8 9.
            packed.push_back(uint8_t(next - i - 1));
            packed.insert(packed.end(), row.begin() + i, row.begin() + next);
        }
        i = next;
    }
}

// Packed bytes and the table of their rows have to take less than the plain ones.
bool IsWorthPacking(uint64_t packed_size, uint64_t row_count, int32_t width)
{
    // The subtracted 2 is the row's entry in the table: at a width of 10, three rows have to pack
    // into less than 24 bytes.
    return width > 4 && packed_size < row_count * uint64_t(width - 2);
}

// Written as they are, 0 or 1, in front of the data.
enum Compression { Plain, Packed };

// A picture as the file has it: all red values, then green, blue and alpha. The packed rows are made again when they
// are written: that is quicker than keeping as much as the picture has.
class PlanarPicture {
public:
    explicit PlanarPicture(const LImageBuffer& image)
        : m_rows(image, LPixelFormat::BGRA32), m_width(image.GetWidth()), m_height(image.GetHeight())
    {
    }

    // The limit on the width also keeps a packed row, at most twice as long as the plain one,
    // within the 16 bits of its table entry.
    bool IsValid() const { return m_rows.IsValid() && m_width <= kLargestSide && m_height <= kLargestSide; }
    LTaskResult Measure(LTaskProgress& progress); // before what follows
    std::array<uint64_t, kChannels> ChannelSizes() const;

    LTaskResult WriteChannels(LTaskProgress& progress, platform::PictureSink& output); // each packed or not
    LTaskResult WriteAll(LTaskProgress& progress, platform::PictureSink& output);      // as if it were one high picture

private:
    void TakeRow(int channel, const uint8_t* pixels);
    bool IsPacked(int channel) const { return IsWorthPacking(m_packed_sizes[channel], m_height, m_width); }
    void AddRowSizes(FileBytes& bytes, int channel) const;
    LTaskResult WritePlane(LTaskProgress& progress, platform::PictureSink& output, int channel, bool is_packed);

    ImageRows m_rows;
    int32_t m_width;
    int32_t m_height;
    // Scratch space that TakeRow and PackRow overwrite, so one row of one channel is in work at a
    // time.
    std::vector<uint8_t> m_row, m_packed_row; // of one channel
    std::array<std::vector<uint16_t>, kChannels> m_row_sizes;
    std::array<uint64_t, kChannels> m_packed_sizes = {};
};

void PlanarPicture::TakeRow(int channel, const uint8_t* pixels)
{
    m_row.resize(m_width);
    // Starts at the channel's own byte, then goes on pixel by pixel: red of the second pixel is
    // byte 2 + 4 = 6.
    pixels += kPlaces[channel];
    for (size_t x = 0; x < m_row.size(); ++x)
        m_row[x] = pixels[4 * x];
}

// Adds to the tables and sums without clearing them, so it may run once per picture. Just the
// sizes are kept, not the packed bytes.
LTaskResult PlanarPicture::Measure(LTaskProgress& progress)
{
    if (!IsValid())
        return Failed;
    for (int32_t y = 0; y < m_height; ++y) {
        const uint8_t* const pixels = m_rows.Row(y);
        for (int channel = 0; channel < kChannels; ++channel) {
            TakeRow(channel, pixels);
            PackRow(m_row, m_packed_row);
            m_row_sizes[channel].push_back(uint16_t(m_packed_row.size()));
            m_packed_sizes[channel] += m_packed_row.size();
        }
        progress.SetProgress(double(y + 1) / m_height);
        if (progress.IsCancelled())
            return Cancelled;
    }
    return Done;
}

// Counts the row table but not the compression word, which WriteLayerInformation adds.
std::array<uint64_t, kChannels> PlanarPicture::ChannelSizes() const
{
    std::array<uint64_t, kChannels> sizes;
    for (int channel = 0; channel < kChannels; ++channel)
        sizes[channel] =
            IsPacked(channel) ? 2 * uint64_t(m_height) + m_packed_sizes[channel] : uint64_t(m_width) * m_height;
    return sizes;
}

void PlanarPicture::AddRowSizes(FileBytes& bytes, int channel) const
{
    for (const uint16_t size : m_row_sizes[channel])
        bytes.Add16(size);
}

// Packing has to give the same bytes as in Measure, because the table with their sizes is already
// written. The choice is passed in since a layer's channel and the composite can differ in it.
LTaskResult PlanarPicture::WritePlane(
    LTaskProgress& progress, platform::PictureSink& output, int channel, bool is_packed)
{
    return WriteRows(progress, output, std::endian::big, m_height, [&](int32_t y, FileBytes& bytes) {
        TakeRow(channel, m_rows.Row(y));
        if (is_packed)
            PackRow(m_row, m_packed_row);
        bytes.AddBytes(is_packed ? m_packed_row : m_row);
    });
}

LTaskResult PlanarPicture::WriteChannels(LTaskProgress& progress, platform::PictureSink& output)
{
    for (int channel = 0; channel < kChannels; ++channel) {
        const bool is_packed = IsPacked(channel);
        FileBytes start(std::endian::big);
        start.Add16(is_packed ? Packed : Plain);
        if (is_packed)
            AddRowSizes(start, channel);
        if (!start.WriteTo(output))
            return Failed;
        // A quarter of the progress for each channel: the third covers 0.5 to 0.75.
        LSubTaskProgress writing(progress, double(channel) / kChannels, 1.0 / kChannels);
        if (const LTaskResult result = WritePlane(writing, output, channel, is_packed); result != Done)
            return result;
    }
    return Done;
}

LTaskResult PlanarPicture::WriteAll(LTaskProgress& progress, platform::PictureSink& output)
{
    const uint64_t packed_size = std::accumulate(m_packed_sizes.begin(), m_packed_sizes.end(), uint64_t(0));
    // The sum of all planes decides, so a plane that does not shrink can still be packed if the
    // others make up for it.
    const bool is_packed = IsWorthPacking(packed_size, uint64_t(kChannels) * m_height, m_width);
    FileBytes start(std::endian::big);
    start.Add16(is_packed ? Packed : Plain);
    // All four tables stand together before the first plane.
    for (int channel = 0; is_packed && channel < kChannels; ++channel)
        AddRowSizes(start, channel);
    if (!start.WriteTo(output))
        return Failed;
    for (int channel = 0; channel < kChannels; ++channel) {
        LSubTaskProgress writing(progress, double(channel) / kChannels, 1.0 / kChannels);
        if (const LTaskResult result = WritePlane(writing, output, channel, is_packed); result != Done)
            return result;
    }
    return Done;
}

} // namespace

LTaskResult PsdWriter::Begin(LTaskProgress& progress, const LImageBuffer& image)
{
    // A width of -1 means that nothing has begun, so a second Begin fails. Of the picture, just
    // its size is used, and nothing is written yet.
    if (m_width >= 0 || !PlanarPicture(image).IsValid())
        return Failed;
    m_width = image.GetWidth();
    m_height = image.GetHeight();
    progress.SetProgress(1);
    return Done;
}

LTaskResult PsdWriter::AddLayer(LTaskProgress& progress, const LImageBuffer& image, std::string_view name)
{
    // The number of layers is a signed 16-bit value in the file, and the length of a name is a
    // single byte.
    constexpr size_t most_layers = 32767, longest_name = 255;
    // Once the first layer is written the records are out, and no layer can join them.
    if (m_width < 0 || m_written > 0 || m_layers.size() == most_layers)
        return Failed;
    PlanarPicture picture(image);
    if (const LTaskResult result = picture.Measure(progress); result != Done)
        return result;
    // The number is taken before the layer is added, so unnamed layers count from 0 by their place
    // in the whole list: an unnamed one after "Sky" becomes "Layer 1".
    m_layers.push_back({image.GetWidth(), image.GetHeight(), picture.ChannelSizes(),
        name.empty() ? LFormat("Layer %d", m_layers.size()) : std::string(LCutUTF8(name, longest_name))});
    return Done;
}

// Where each layer lies, how large its channels are, and its name in two encodings.
bool PsdWriter::WriteLayerInformation()
{
    // Starts with the two bytes of the layer count, then gathers channel data and records.
    uint64_t size = 2;
    FileBytes records(std::endian::big);
    for (const Layer& layer : m_layers) {
        const std::u16string name = LUTF8ToUTF16(layer.name);
        FileBytes extra(std::endian::big);
        // The length byte and the name are filled up to a multiple of 4: "Sky" takes 4 bytes,
        // "Layer 0" takes 8.
        extra.Add32(0).Add32(0).Add8(uint32_t(layer.name.size())).AddText(layer.name).AlignTo(4);
        // This length covers the 4-byte count and two bytes for each UTF-16 unit: 10 for "Sky". A
        // character outside the basic plane counts as two units.
        extra.AddText("8BIMluni").Add32(uint32_t(2 * name.size() + 4)).Add32(uint32_t(name.size()));
        for (const char16_t unit : name)
            extra.Add16(unit);
        extra.AddText("8BIMlclr").Add32(8).AddZeros(8);

        // Layers start at the top left corner and have their own size, which may differ from the
        // document's.
        records.Add32(0).Add32(0).Add32(uint32_t(layer.height)).Add32(uint32_t(layer.width)).Add16(kChannels);
        for (int channel = 0; channel < kChannels; ++channel) {
            constexpr std::array ids = {0, 1, 2, -1};
            const uint64_t with_compression = layer.channel_sizes[channel] + 2;
            records.Add16(uint32_t(ids[channel])).Add32(uint32_t(with_compression));
            size += with_compression;
        }
        constexpr uint32_t opaque = 255;
        records.AddText("8BIMnorm").Add8(opaque).AddZeros(3).Add32(uint32_t(extra.Size())).AddBytes(extra.Bytes());
    }
    size += records.Size();
    // The lengths are 32-bit fields. One plain layer of 30000 x 30000 takes 3.6 billion bytes and
    // fits, two do not. Nothing has been written when this fails.
    if (size + 4 > UINT32_MAX)
        return false;

    enum { Version = 1, BitsPerSample = 8, RGB = 3 };
    FileBytes start(std::endian::big);
    start.AddText("8BPS").Add16(Version).AddZeros(6).Add16(kChannels);
    start.Add32(uint32_t(m_height)).Add32(uint32_t(m_width)).Add16(BitsPerSample).Add16(RGB);
    start.Add32(0).Add32(0); // neither a palette nor resources
    start.Add32(uint32_t(size + 4)).Add32(uint32_t(size)).Add16(uint32_t(m_layers.size())).AddBytes(records.Bytes());
    return start.WriteTo(m_output);
}

LTaskResult PsdWriter::WriteNextLayer(LTaskProgress& progress, const LImageBuffer& image)
{
    if (m_written == m_layers.size())
        return Failed;
    const Layer& layer = m_layers[m_written];
    PlanarPicture picture(image);
    LSubTaskProgress measuring(progress, 0, 0.5);
    if (const LTaskResult result = picture.Measure(measuring); result != Done)
        return result;
    // The order matters: the header and records go out last, after the first picture has proved to
    // match, so a wrong one leaves the output untouched.
    if (image.GetWidth() != layer.width || image.GetHeight() != layer.height ||
        picture.ChannelSizes() != layer.channel_sizes || (m_written == 0 && !WriteLayerInformation()))
        return Failed;
    // Counted before its data is written, so a layer that broke off halfway is not started again.
    m_written++;
    LSubTaskProgress writing(progress, 0.5, 0.5);
    return picture.WriteChannels(writing, m_output);
}

LTaskResult PsdWriter::WriteComposite(LTaskProgress& progress, const LImageBuffer& image)
{
    // Needs at least one layer, all of them written, and a picture of the size given to Begin.
    if (m_is_complete || m_layers.empty() || m_written < m_layers.size() || image.GetWidth() != m_width ||
        image.GetHeight() != m_height)
        return Failed;
    PlanarPicture picture(image);
    LSubTaskProgress measuring(progress, 0, 0.5);
    if (const LTaskResult result = picture.Measure(measuring); result != Done)
        return result;
    // Set before writing, so there is no second try after a failed write; a cancelled measurement
    // still allows one.
    m_is_complete = true;
    LSubTaskProgress writing(progress, 0.5, 0.5);
    return picture.WriteAll(writing, m_output);
}

// One layer, and the same picture as the whole.
LTaskResult EncodePsd(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding PSD image", 0);
    PsdWriter writer(request.output);
    // The picture is measured three times, as a new layer, as the layer written and as the
    // composite, so each step has its own share.
    LSubTaskProgress beginning(progress, 0, 0.1), adding(progress, 0.1, 0.3), layer(progress, 0.4, 0.3),
        composite(progress, 0.7, 0.3);
    LTaskResult result = writer.Begin(beginning, request.image);
    if (result == Done)
        result = writer.AddLayer(adding, request.image);
    if (result == Done)
        result = writer.WriteNextLayer(layer, request.image);
    return result == Done ? writer.WriteComposite(composite, request.image) : result;
}
