/*
 * Opens the sound of an AIFF or AIFC file for reading. The "COMM" chunk's format is looked up in a
 * table of sample layouts, and the "SSND" chunk tells where the data lies and how long it is. The
 * file then goes to LPcmFileSource, standing at the first sample. Failures come back as a source
 * that holds an error code.
 */
#include "audioformats/aiff_reader.h"

#include "audioformats/aiff_chunks.h"
#include "foundation/big_endian.h"
#include "sound/pcm_file_source.h"

// The integer kinds need their exact number of bits, so 12 bits match nothing and give no layout.
// For the float and law kinds the name alone decides. "twos" is handled like "NONE".
static std::optional<LPcmFormat> SamplesOf(const LAiffFormat& format)
{
    struct Kind {
        std::string_view compression;
        int bits;
        LPcmFormat samples;
    };
    constexpr int kAny = 0;
    static constexpr Kind kKinds[] = {
        {"NONE", 8, LPcmFormat::Int8},
        {"NONE", 16, LPcmFormat::Int16BE},
        {"NONE", 24, LPcmFormat::Int24BE},
        {"NONE", 32, LPcmFormat::Int32BE},
        {"sowt", 8, LPcmFormat::Int8},
        {"sowt", 16, LPcmFormat::Int16},
        {"sowt", 24, LPcmFormat::Int24},
        {"sowt", 32, LPcmFormat::Int32},
        {"fl32", kAny, LPcmFormat::Float32BE},
        {"FL32", kAny, LPcmFormat::Float32BE},
        {"fl64", kAny, LPcmFormat::Float64BE},
        {"FL64", kAny, LPcmFormat::Float64BE},
        {"alaw", kAny, LPcmFormat::ALaw},
        {"ALAW", kAny, LPcmFormat::ALaw},
        {"ulaw", kAny, LPcmFormat::MuLaw},
        {"ULAW", kAny, LPcmFormat::MuLaw},
    };
    const std::string_view compression = format.compression == "twos" ? "NONE" : std::string_view(format.compression);
    for (const Kind& kind : kKinds)
        if (kind.compression == compression && (kind.bits == kAny || kind.bits == format.bits_per_sample))
            return kind.samples;
    return {};
}

// Who writes to a pipe, or has crashed, leaves zeros.
static bool HasSizes(LFile& file)
{
    // Bytes 4 to 7 are the size of the whole form, which a recorder can fill in only at the end.
    const std::string size = LReadAiffBytes(file, 4, 4);
    return size != std::string(4, '\0');
}

LSoundSource LOpenAiffSource(const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return LSoundSource(kSoundUnreadable);
    const std::optional<LAiffFormat> format = LReadAiffFormat(file);
    const std::optional<LAiffChunk> data = format ? LFindAiffChunk(file, "SSND", format->end) : std::nullopt;
    if (!data)
        return LSoundSource(kSoundCorrupt);
    const std::optional<LPcmFormat> samples = SamplesOf(*format);
    if (!samples)
        return LSoundSource(kSoundBadCompression);

    // The samples may begin a little later, at a place that suited the recorder's disk.
    constexpr int64_t kHeader = 8;
    const std::string header = LReadAiffBytes(file, data->start, kHeader);
    if (header.size() < kHeader)
        return LSoundSource(kSoundCorrupt);
    // The header's first four bytes tell how far behind it the first sample lies.
    const int64_t start = kHeader + ReadBig32(header.data());
    // Without sizes, everything up to the end of the file counts as sound. Either size includes
    // the header and the gap behind it, which is why start is taken off below: 1008 bytes without
    // a gap leave 1000 for samples.
    const int64_t size = HasSizes(file) ? data->size : file.Size() - data->start;
    if (start > size)
        return LSoundSource(kSoundCorrupt);
    file.Seek(data->start + start);
    return LSoundSource(std::make_shared<LPcmFileSource>(
        std::move(file), format->sample_rate, uint8_t(format->channels), *samples, size - start));
}
