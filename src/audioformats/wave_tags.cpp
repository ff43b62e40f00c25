/*
 * Walks through the chunks of a RIFF file and gathers the texts, markers and ID3 tags it meets.
 * LReadWaveTags first looks for the sound format, whose sample rate the markers need, then an
 * LWaveTagReader reads the whole file, and AddTo hands the result over. Texts wait in m_texts in
 * their raw encoding, because the code page for them may stand in a later chunk; ID3 tags and
 * markers collect in m_tags. Chunk sizes are cut to what the file holds, so a damaged file still
 * gives what stands before the damage.
 */
#include "audioformats/wave_tags.h"

#include "audioformats/id3_tags.h"
#include "audioformats/wave_header.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>

namespace {

// Of a "LIST" chunk.
constexpr std::pair<std::string_view, std::string_view> kInfoKeys[] = {{"INAM", "TITLE"}, {"IART", "ARTIST"},
    {"IPRD", "ALBUM"}, {"ISTR", "ALBUMARTIST"}, {"ICRD", "DATE"}, {"IGNR", "GENRE"}, {"ITRK", "TRACKNUMBER"},
    {"IPRT", "TRACKNUMBER"}, {"ICMT", "COMMENT"}, {"ICOP", "COPYRIGHT"}, {"ISBJ", "CATEGORY"}, {"ISFT", "ENCODER"},
    {"CODE", "ENCODEDBY"}, {"ISRC", "ISRC"}};

// A text at a fixed place in a chunk, counted in bytes. With npos as its size it goes on to the
// end of the chunk.
struct Field {
    const char* key;
    size_t start;
    size_t size;
};

// The "bext" chunk: EBU Tech 3285.
constexpr Field kBroadcastFields[] = {{"COMMENT", 0, 256}, {"ORIGINATOR", 256, 32}, {"REFERENCE", 288, 32},
    {"DATE", 320, 10}, {"TIME", 330, 8}, {"CODINGHISTORY", 602, std::string::npos}};

// The "cart" chunk: AES46.
constexpr Field kCartFields[] = {{"CARTVERSION", 0, 4}, {"TITLE", 4, 64}, {"ARTIST", 68, 64}, {"CUTID", 132, 64},
    {"CLIENTID", 196, 64}, {"CATEGORY", 260, 64}, {"CLASSIFICATION", 324, 64}, {"OUTCUE", 388, 64}, {"DATE", 452, 10},
    {"TIME", 462, 8}, {"ENDDATE", 470, 10}, {"ENDTIME", 480, 8}, {"ENCODEDBY", 488, 64},
    {"PRODUCERAPPVERSION", 552, 64}, {"USERDEF", 616, 64}, {"URL", 1024, 1024}, {"TAGTEXT", 2048, std::string::npos}};

// Copies the bytes, since a number in a chunk needn't be aligned for its type, and takes them in
// the byte order of the machine, which has to be little-endian as the file is. Gives 0 when the
// number would reach beyond the end.
template<class Number>
Number NumberAt(std::string_view bytes, size_t offset)
{
    Number number{};
    if (offset + sizeof number <= bytes.size())
        memcpy(&number, bytes.data() + offset, sizeof number);
    return number;
}

// A text as long as its field has no zero behind it: find gives npos then, and the whole text
// stays.
std::string_view UpToZero(std::string_view text)
{
    return text.substr(0, text.find('\0'));
}

class LWaveTagReader {
public:
    LWaveTagReader(LFile file, uint32_t sample_rate, bool keeps_markers)
        : m_file(std::move(file))
        , m_file_size(m_file.Size())
        , m_sample_rate(sample_rate)
        , m_keeps_markers(keeps_markers)
    {
        // LReadId3v2 fills m_tags without a look at m_keeps_markers, so m_tags has to know the
        // choice itself.
        if (!keeps_markers)
            m_tags.LeaveOutMarkers();
    }

    void ReadAll()
    {
        // The sizes of larger files don't fit into their headers: the first form goes on to the end.
        constexpr int64_t kLargest = 0x100000007;
        for (std::optional<Chunk> form = ChunkAt(0); form; form = ChunkAt(form->next)) {
            if (form->id != "RIFF" || ReadBytes(form->start, 4) != "WAVE")
                continue;
            // 0x100000007 is 0xFFFFFFFF, the largest size a header can hold, plus the 8 bytes of
            // that header. The 4 bytes skipped here are the word WAVE, behind which the inner
            // chunks start.
            ReadForm(form->start + 4, m_file_size > kLargest ? m_file_size : form->next);
            if (m_file_size > kLargest)
                return;
        }
    }

    // ID3 tags know better, and what is there already stays beside other texts.
    void AddTo(LAudioTags& tags) const
    {
        for (const auto& [key, value] : m_texts) {
            if (tags.Get(key).empty())
                tags.Set(key, ToUTF8(value));
        }
        for (const auto& [key, value] : m_tags.All())
            tags.Set(key, value);
    }

private:
    struct Chunk {
        std::string id;
        int64_t start; // of what is in it
        int64_t size;
        int64_t next;
    };

    std::string ReadBytes(int64_t offset, int64_t size)
    {
        // Cut to the rest of the file before memory is taken, so a wrong size in a header can't
        // ask for more than the file has. The result is empty when seeking fails, and callers go
        // by its length.
        std::string bytes(std::clamp<int64_t>(size, 0, std::max<int64_t>(m_file_size - offset, 0)), '\0');
        bytes.resize(m_file.Seek(offset) ? m_file.Read(bytes.data(), bytes.size()) : 0);
        return bytes;
    }

    std::optional<Chunk> ChunkAt(int64_t offset)
    {
        const std::string header = ReadBytes(offset, 8);
        if (header.size() < 8 || header[0] == '\0') // the zeros of a file that was never copied whole
            return {};
        const int64_t start = offset + 8;
        const int64_t size = std::min<int64_t>(NumberAt<uint32_t>(header, 4), m_file_size - start);
        // Odd sizes are followed by a pad byte: a chunk at 36 with 5 bytes has its start at 44 and
        // the next one at 44 + 5 + 1 = 50. Even an empty chunk moves on by its 8 header bytes, so
        // the loops over chunks come to an end.
        return Chunk{header.substr(0, 4), start, size, start + size + size % 2};
    }

    void ReadForm(int64_t offset, int64_t end)
    {
        while (offset < end) {
            const std::optional<Chunk> chunk = ChunkAt(offset);
            if (!chunk)
                return;
            ReadChunk(*chunk);
            offset = chunk->next;
        }
    }

    void ReadChunk(const Chunk& chunk)
    {
        if (chunk.id == "id3 " || chunk.id == "ID3 ")
            LReadId3v2(m_tags, m_file, chunk.start);
        else if (chunk.id == "LIST")
            ReadInfo(ReadBytes(chunk.start, chunk.size));
        else if (chunk.id == "CSET" && chunk.size == 8)
            m_code_page = NumberAt<uint16_t>(ReadBytes(chunk.start, 2), 0);
        else if (chunk.id == "DISP")
            ReadDisplayText(ReadBytes(chunk.start, chunk.size));
        else if (chunk.id == "bext")
            ReadBroadcastTexts(ReadBytes(chunk.start, chunk.size));
        else if (chunk.id == "cart")
            ReadCartTexts(ReadBytes(chunk.start, chunk.size));
        else if (chunk.id == "cue " && m_keeps_markers)
            ReadMarkers(ReadBytes(chunk.start, chunk.size));
    }

    // LIST and DISP texts come with replace and so win over those of bext and cart, whichever
    // chunk stands first. Between two that replace, the later one wins; between two that don't,
    // the first. Empty values are dropped and can't wipe out a text.
    void Add(std::string_view key, std::string_view value, bool replace)
    {
        if (!key.empty() && !value.empty() && (replace || !m_texts.contains(key)))
            m_texts.insert_or_assign(std::string(key), std::string(value));
    }

    void ReadInfo(std::string_view bytes)
    {
        if (!bytes.starts_with("INFO"))
            return;
        bytes.remove_prefix(4);
        while (bytes.size() >= 8) {
            const std::string_view id = bytes.substr(0, 4);
            const auto size = NumberAt<uint32_t>(bytes, 4);
            bytes.remove_prefix(8);
            // Behind a size that is too large no further entry can be found; the texts before it
            // stay.
            if (size > bytes.size())
                return;
            const auto* known = std::ranges::find(kInfoKeys, id, &std::pair<std::string_view, std::string_view>::first);
            if (known != std::end(kInfoKeys))
                Add(known->second, UpToZero(bytes.substr(0, size)), true);
            // The pad byte may be missing after the last entry, and remove_prefix must not go
            // beyond the end.
            bytes.remove_prefix(std::min<size_t>(size + size % 2, bytes.size()));
        }
    }

    void ReadDisplayText(std::string_view bytes)
    {
        constexpr uint32_t kPlainText = 1;
        if (bytes.size() > 4 && NumberAt<uint32_t>(bytes, 0) == kPlainText)
            Add("TITLE", UpToZero(bytes.substr(4)), true);
    }

    template<size_t count>
    void AddFields(std::string_view bytes, const Field (&fields)[count])
    {
        for (const Field& field : fields) {
            // substr throws when the start lies behind the end, which happens with chunks shorter
            // than their fixed part.
            if (field.start < bytes.size())
                Add(field.key, UpToZero(bytes.substr(field.start, field.size)), false);
        }
    }

    void ReadBroadcastTexts(std::string_view bytes)
    {
        constexpr size_t kFixedSize = 602;
        AddFields(bytes, kBroadcastFields);
        // Texts are taken from a short chunk too, but the numbers need the whole fixed part:
        // NumberAt would give zeros that look like real values, and the bytes from 348 on might
        // not be there.
        if (bytes.size() < kFixedSize)
            return;
        Add("TIMEREFLOW", std::to_string(NumberAt<int32_t>(bytes, 338)), false);
        Add("TIMEREFHIGH", std::to_string(NumberAt<int32_t>(bytes, 342)), false);
        Add("BWFVERSION", LIntToText(NumberAt<uint16_t>(bytes, 346), 16), false);
        std::string identifier;
        // Each byte becomes a decimal number with a comma behind it, so 6 and 200 give "6,200,".
        // Without uint8_t, bytes from 128 on could come out negative.
        for (int i = 0; i < 64; i++)
            identifier += std::to_string(uint8_t(bytes[348 + i])) + ",";
        Add("UMID", identifier, false);
    }

    void ReadCartTexts(std::string_view bytes)
    {
        constexpr size_t kFixedSize = 2048, kTimers = 684;
        AddFields(bytes, kCartFields);
        if (bytes.size() < kFixedSize)
            return;
        Add("LEVELREFERENCE", std::to_string(NumberAt<uint32_t>(bytes, 680)), false);
        // Timers take 8 bytes each, so the third (i = 2) has its usage at 684 + 16 = 700 and its
        // value at 704. Add drops an empty usage, but a value of 0 is kept as "0".
        for (size_t i = 0; i < 8; i++) {
            const std::string key = "POSTTIMER" + std::to_string(i + 1);
            Add(key + "USAGE", UpToZero(bytes.substr(kTimers + 8 * i, 3)), false);
            Add(key + "VALUE", std::to_string(NumberAt<uint32_t>(bytes, kTimers + 8 * i + 4)), false);
        }
    }

    void ReadMarkers(std::string_view bytes)
    {
        constexpr size_t kRecordSize = 24;
        // The stored count is held against the room for records: a chunk of 52 bytes has (52 - 4)
        // / 24 = 2 at most. The inner min keeps the subtraction from wrapping around with fewer
        // than 4 bytes.
        const size_t count = std::min<size_t>(
            NumberAt<uint32_t>(bytes, 0), (bytes.size() - std::min<size_t>(bytes.size(), 4)) / kRecordSize);
        for (size_t i = 0; i < count; i++) {
            const std::string_view record = bytes.substr(4 + i * kRecordSize, kRecordSize);
            // Covers two neighbouring 32-bit numbers, at 12 and 16, which both have to be zero.
            const bool is_in_first_chunk = NumberAt<uint64_t>(record, 12) == 0;
            if (record.substr(8, 4) != "data" || !is_in_first_chunk)
                continue;
            m_tags.SetMarkerSampleRate(m_sample_rate);
            m_tags.SetMarkerPosType(1);
            const auto position = int64_t(NumberAt<uint32_t>(record, 20));
            // The id counts skipped records too, so ids can have gaps. A marker is a point: its
            // end is its position.
            m_tags.AddMarker({.id = uint32_t(i + 1),
                .name = std::string(UpToZero(record.substr(0, 4))),
                .position = position,
                .end = position,
                .position_type = 1,
                .sample_rate = m_sample_rate});
        }
    }

    std::string ToUTF8(const std::string& text) const
    {
        std::string converted;
        if (m_code_page && LCodePageToUTF8(*m_code_page, text, converted) && !converted.empty())
            return converted;
        return LAnyToUTF8(text);
    }

    LFile m_file;
    int64_t m_file_size;
    uint32_t m_sample_rate;
    bool m_keeps_markers;
    std::optional<int> m_code_page;
    std::map<std::string, std::string, std::less<>> m_texts; // as they stand in the file
    LAudioTags m_tags;
};

} // namespace

bool LReadWaveTags(LAudioTags& tags, const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return false;
    LBufferedFile header;
    // The header gets a descriptor of its own, because file moves into the reader below. Both
    // share one file position, which does no harm as the format is found first and ReadBytes seeks
    // before it reads.
    header.Attach(fcntl(file.Descriptor(), F_DUPFD_CLOEXEC, 0));
    const std::optional<LWaveFormat> format = LFindWaveFormat(header);
    LWaveTagReader reader(std::move(file), format ? format->sample_rate : 0, tags.KeepsMarkers());
    reader.ReadAll();
    reader.AddTo(tags);
    // What AddTo has put into tags stays there even when the answer is false.
    return format && !format->is_big_endian;
}
