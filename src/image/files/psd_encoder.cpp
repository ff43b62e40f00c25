/*
 * Turns one picture into a Photoshop document with a single layer, followed by the same picture as
 * the composite. Encode packs all four colour planes into memory first, because the sizes of the
 * layer's channels stand in the file before the channels themselves. The header and the layer's
 * record are built from those sizes, then the planes are written twice: channel by channel for the
 * layer, and as one block for the composite. The announced sizes and the layer's data rest on the
 * same test of whether packing pays, so they agree.
 */
#include "image/files/encoders.h"
#include "image/files/image_rows.h"
#include "image/files/row_writer.h"

#include <algorithm>
#include <array>

using enum LTaskResult;

namespace {

constexpr int32_t kLargestSide = 30000;
constexpr int kChannels = 4;
constexpr std::array kPlaces = {2, 1, 0, 3}; // of red, green, blue and alpha in a pixel

struct PackedPlane {
    std::vector<uint16_t> rowSizes;
    std::vector<uint8_t> rows;

    size_t Size() const { return 2 * rowSizes.size() + rows.size(); }
};

// PackBits: runs of 2 to 128 equal bytes, and what lies between them.
void PackRow(PackedPlane& plane, const std::vector<uint8_t>& row)
{
    // A packet covers at most 128 bytes, so its first byte is 0 to 127 for a literal and 129 to
    // 255 for a run; 128 does not occur.
    constexpr size_t longest = 128;
    const size_t before = plane.rows.size();
    for (size_t i = 0; i < row.size();) {
        const size_t end = std::min(i + longest, row.size());
        size_t next = i + 1;
        while (next < end && row[next] == row[i])
            ++next;
        if (next - i > 1) {
            // A run of n is stored as 1 - n in one byte: 5 5 5 7 8 gives 254 5 for the run, then 1
            // 7 8 for the rest.
            plane.rows.push_back(uint8_t(1 - int(next - i)));
            plane.rows.push_back(row[i]);
        } else {
            // Three equal bytes end a literal, a pair does not: as a run it takes two bytes as
            // well, and a new literal after it needs another length byte. So 5 7 7 9 stays whole,
            // as 3 5 7 7 9.
            const auto begins_run = [&row](size_t at) {
                return at + 2 < row.size() && row[at] == row[at + 1] && row[at] == row[at + 2];
            };
            while (next < end && !begins_run(next))
                ++next;
            plane.rows.push_back(uint8_t(next - i - 1));
            plane.rows.insert(plane.rows.end(), row.begin() + i, row.begin() + next);
        }
        i = next;
    }
    // Sixteen bits are enough: a packet takes at most twice the bytes it covers, so a row of 30000
    // stays within 60000. Encode checks the width before it packs.
    plane.rowSizes.push_back(uint16_t(plane.rows.size() - before));
}

// Packed bytes and the table of their rows have to take less than the plain ones.
bool IsWorthPacking(uint64_t packed_size, uint64_t row_count, int32_t width)
{
    // Each row costs two bytes in the table, hence width - 2: 50 rows of 100 bytes have to pack
    // into less than 4900. The first test also keeps width - 2 from turning negative before the
    // cast.
    return width > 4 && packed_size < row_count * uint64_t(width - 2);
}

class PsdEncoder {
public:
    explicit PsdEncoder(const LImageBuffer& image)
        : m_rows(image, LPixelFormat::BGRA32), m_width(image.GetWidth()), m_height(image.GetHeight())
    {
    }

    LTaskResult Encode(LTaskProgress& progress, platform::PictureSink& output);

private:
    std::vector<uint8_t> Row(int channel, int32_t y);
    bool Pack(LTaskProgress& progress);
    bool IsPacked(const PackedPlane& plane) const { return IsWorthPacking(plane.rows.size(), m_height, m_width); }
    uint64_t ChannelSize(const PackedPlane& plane) const;
    void AddHeader(FileBytes& bytes) const;
    void AddLayer(FileBytes& bytes) const;
    LTaskResult WritePlane(LTaskProgress& progress, platform::PictureSink& output, int channel);
    LTaskResult WriteChannels(LTaskProgress& progress, platform::PictureSink& output);
    LTaskResult WriteComposite(LTaskProgress& progress, platform::PictureSink& output);

    ImageRows m_rows;
    int32_t m_width;
    int32_t m_height;
    // Filled by Pack, in the order red, green, blue, alpha; the sizes and both writers depend on
    // it.
    std::array<PackedPlane, kChannels> m_planes;
};

// The values themselves go into the file as the compression word.
enum Compression { Plain, Packed };

std::vector<uint8_t> PsdEncoder::Row(int channel, int32_t y)
{
    const uint8_t* from = m_rows.Row(y) + kPlaces[channel];
    std::vector<uint8_t> row(m_width);
    for (size_t x = 0; x < row.size(); ++x)
        row[x] = from[4 * x];
    return row;
}

// Appends to the planes, so it may run once per encoder. False means that the user cancelled.
bool PsdEncoder::Pack(LTaskProgress& progress)
{
    for (int32_t y = 0; y < m_height; ++y) {
        for (int channel = 0; channel < kChannels; ++channel)
            PackRow(m_planes[channel], Row(channel, y));
        progress.SetProgress(double(y + 1) / m_height);
        if (progress.IsCancelled())
            return false;
    }
    return true;
}

// Leaves out the compression word, which AddLayer and Encode add themselves.
uint64_t PsdEncoder::ChannelSize(const PackedPlane& plane) const
{
    return IsPacked(plane) ? plane.Size() : uint64_t(m_width) * m_height;
}

void PsdEncoder::AddHeader(FileBytes& bytes) const
{
    enum { Version = 1, BitsPerSample = 8, RGB = 3 };
    bytes.AddText("8BPS").Add16(Version).AddZeros(6).Add16(kChannels);
    bytes.Add32(uint32_t(m_height)).Add32(uint32_t(m_width)).Add16(BitsPerSample).Add16(RGB);
    bytes.Add32(0).Add32(0); // neither a palette nor resources
}

// The only one: where it lies, how large its channels are, and its name in two encodings.
void PsdEncoder::AddLayer(FileBytes& bytes) const
{
    // Built apart because its size has to stand before it in the record.
    FileBytes extra(std::endian::big);
    constexpr std::string_view name = "Layer 0";
    // Two empty blocks, then the name behind its length byte: 1 + 7 bytes, already a multiple of
    // 4.
    extra.Add32(0).Add32(0).Add8(name.size()).AddText(name).AlignTo(4);
    extra.AddText("8BIMluni").Add32(2 * name.size() + 4).Add32(name.size());
    for (const char c : name)
        extra.Add16(uint32_t(c));
    extra.AddText("8BIMlclr").Add32(8).AddZeros(8);

    bytes.Add32(0).Add32(0).Add32(uint32_t(m_height)).Add32(uint32_t(m_width)).Add16(kChannels);
    for (int channel = 0; channel < kChannels; ++channel) {
        // Colours count from 0, and -1 marks the channel as transparency.
        constexpr std::array ids = {0, 1, 2, -1};
        bytes.Add16(uint32_t(ids[channel])).Add32(uint32_t(ChannelSize(m_planes[channel]) + 2));
    }
    constexpr uint32_t opaque = 255;
    bytes.AddText("8BIMnorm").Add8(opaque).AddZeros(3).Add32(uint32_t(extra.Size())).AddBytes(extra.Bytes());
}

LTaskResult PsdEncoder::WritePlane(LTaskProgress& progress, platform::PictureSink& output, int channel)
{
    return WriteRows(progress, output, std::endian::big, m_height,
        [&](int32_t y, FileBytes& bytes) { bytes.AddBytes(Row(channel, y)); });
}

LTaskResult PsdEncoder::WriteChannels(LTaskProgress& progress, platform::PictureSink& output)
{
    // Each channel decides for itself, so a flat alpha can be packed beside plain colours.
    for (int channel = 0; channel < kChannels; ++channel) {
        const PackedPlane& plane = m_planes[channel];
        const bool is_packed = IsPacked(plane);
        FileBytes start(std::endian::big);
        start.Add16(is_packed ? Packed : Plain);
        for (size_t i = 0; is_packed && i < plane.rowSizes.size(); ++i)
            start.Add16(plane.rowSizes[i]);
        if (!start.WriteTo(output))
            return Failed;
        if (is_packed) {
            if (!output.write(plane.rows.data(), plane.rows.size()))
                return Failed;
        } else if (const LTaskResult result = WritePlane(progress, output, channel); result != Done) {
            return result;
        }
    }
    return Done;
}

// The four planes as if they were one high picture.
LTaskResult PsdEncoder::WriteComposite(LTaskProgress& progress, platform::PictureSink& output)
{
    uint64_t packed_size = 0;
    for (const PackedPlane& plane : m_planes)
        packed_size += plane.rows.size();
    // One choice holds for all four planes, so it can differ from the layer's. With 10 rows of 100
    // bytes, three planes of 1010 packed bytes stay plain in the layer, but with an alpha of 20
    // the sum is 3050, below 3920, and all are packed here.
    const bool is_packed = IsWorthPacking(packed_size, uint64_t(kChannels) * m_height, m_width);
    FileBytes start(std::endian::big);
    start.Add16(is_packed ? Packed : Plain);
    // The row tables of all planes come before the data of the first.
    for (const PackedPlane& plane : m_planes) {
        for (size_t i = 0; is_packed && i < plane.rowSizes.size(); ++i)
            start.Add16(plane.rowSizes[i]);
    }
    if (!start.WriteTo(output))
        return Failed;
    for (int channel = 0; channel < kChannels; ++channel) {
        const std::vector<uint8_t>& rows = m_planes[channel].rows;
        const LTaskResult result = !is_packed                               ? WritePlane(progress, output, channel)
                                   : output.write(rows.data(), rows.size()) ? Done
                                                                            : Failed;
        if (result != Done)
            return result;
    }
    return Done;
}

LTaskResult PsdEncoder::Encode(LTaskProgress& progress, platform::PictureSink& output)
{
    if (!m_rows.IsValid() || m_width > kLargestSide || m_height > kLargestSide)
        return Failed;
    LSubTaskProgress packing(progress, 0, 0.4);
    if (!Pack(packing))
        return Cancelled;

    FileBytes layer(std::endian::big);
    AddLayer(layer);
    constexpr uint64_t compression_words = 2 * kChannels;
    // The layer count, the record, a compression word for each channel, and the channels' data.
    uint64_t layers_size = 2 + layer.Size() + compression_words;
    for (const PackedPlane& plane : m_planes)
        layers_size += ChannelSize(plane);
    if (layers_size + 4 > UINT32_MAX)
        return Failed;

    FileBytes start(std::endian::big);
    AddHeader(start);
    // The outer length includes the four bytes of the inner one; the 1 is the number of layers.
    start.Add32(uint32_t(layers_size + 4)).Add32(uint32_t(layers_size)).Add16(1).AddBytes(layer.Bytes());
    if (!start.WriteTo(output))
        return Failed;
    LSubTaskProgress channels(progress, 0.4, 0.3);
    const LTaskResult result = WriteChannels(channels, output);
    LSubTaskProgress composite(progress, 0.7, 0.3);
    return result == Done ? WriteComposite(composite, output) : result;
}

} // namespace

LTaskResult EncodePsd(LTaskProgress& progress, const ImageEncodeRequest& request)
{
    progress.SetText("Encoding PSD image", 0);
    return PsdEncoder(request.image).Encode(progress, request.output);
}
