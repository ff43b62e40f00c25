#include "audioformats/id3_tags.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>

namespace {

constexpr std::string_view kGenres[148] = {"Blues", "Classic Rock", "Country", "Dance", "Disco", "Funk", "Grunge",
    "Hip-Hop", "Jazz", "Metal", "New Age", "Oldies", "Other", "Pop", "R&B", "Rap", "Reggae", "Rock", "Techno",
    "Industrial", "Alternative", "Ska", "Death Metal", "Pranks", "Soundtrack", "Euro-Techno", "Ambient", "Trip-Hop",
    "Vocal", "Jazz+Funk", "Fusion", "Trance", "Classical", "Instrumental", "Acid", "House", "Game", "Sound Clip",
    "Gospel", "Noise", "Alternative Rock", "Bass", "Soul", "Punk", "Space", "Meditative", "Instrumental Pop",
    "Instrumental Rock", "Ethnic", "Gothic", "Darkwave", "Techno-Industrial", "Electronic", "Pop-Folk", "Eurodance",
    "Dream", "Southern Rock", "Comedy", "Cult", "Gangsta", "Top 40", "Christian Rap", "Pop/Funk", "Jungle",
    "Native American", "Cabaret", "New Wave", "Psychedelic", "Rave", "Showtunes", "Trailer", "Lo-Fi", "Tribal",
    "Acid Punk", "Acid Jazz", "Polka", "Retro", "Musical", "Rock & Roll", "Hard Rock", "Folk", "Folk-Rock",
    "National Folk", "Swing", "Fast Fusion", "Bebop", "Latin", "Revival", "Celtic", "Bluegrass", "Avantgarde",
    "Gothic Rock", "Progressive Rock", "Psychedelic Rock", "Symphonic Rock", "Slow Rock", "Big Band", "Chorus",
    "Easy Listening", "Acoustic", "Humour", "Speech", "Chanson", "Opera", "Chamber Music", "Sonata", "Symphony",
    "Booty Bass", "Primus", "Porn Groove", "Satire", "Slow Jam", "Club", "Tango", "Samba", "Folklore", "Ballad",
    "Power Ballad", "Rhythmic Soul", "Freestyle", "Duet", "Punk Rock", "Drum Solo", "A Cappella", "Euro-House",
    "Dance Hall", "Goa", "Drum & Bass", "Club-House", "Hardcore", "Terror", "Indie", "BritPop", "Afro-Punk",
    "Polsk Punk", "Beat", "Christian Gangsta Rap", "Heavy Metal", "Black Metal", "Crossover", "Contemporary Christian",
    "Christian Rock", "Merengue", "Salsa", "Thrash Metal", "Anime", "JPop", "Synthpop"};

// Version 2.2 has shorter names.
constexpr std::pair<std::string_view, std::string_view> kShortIds[] = {{"TT2", "TIT2"}, {"TP1", "TPE1"},
    {"TP2", "TPE2"}, {"TAL", "TALB"}, {"TRK", "TRCK"}, {"TCO", "TCON"}, {"TLE", "TLEN"}, {"TBP", "TBPM"},
    {"CNT", "PCNT"}, {"TCM", "TCOM"}, {"TT1", "TIT1"}, {"TYE", "TYER"}, {"TDA", "TDAT"}, {"TIM", "TIME"},
    {"POP", "POPM"}, {"COM", "COMM"}, {"TPB", "TPUB"}, {"TCR", "TCOP"}, {"TSS", "TSSE"}, {"TEN", "TENC"},
    {"WXX", "WXXX"}};

constexpr std::pair<std::string_view, std::string_view> kTextKeys[] = {{"TIT2", "TITLE"}, {"TPE1", "ARTIST"},
    {"TPE2", "ALBUMARTIST"}, {"TALB", "ALBUM"}, {"TCON", "GENRE"}, {"TRCK", "TRACKNUMBER"}, {"TPOS", "DISKNUMBER"},
    {"TLEN", "LENGTH"}, {"TBPM", "BPM"}, {"TCOM", "COMPOSER"}, {"TIT1", "CATEGORY"}, {"TPUB", "PRODUCER"},
    {"TCOP", "COPYRIGHT"}, {"TSSE", "ENCODER"}, {"TENC", "ENCODEDBY"}, {"TSRC", "ISRC"}, {"TDEN", "ENCODINGTIME"},
    {"TMED", "MEDIA"}};

template<size_t count>
std::string_view Find(const std::pair<std::string_view, std::string_view> (&list)[count], std::string_view name)
{
    const auto* found = std::ranges::find(list, name, &std::pair<std::string_view, std::string_view>::first);
    return found != std::end(list) ? found->second : std::string_view();
}

uint32_t Number(std::string_view bytes, int bits_per_byte)
{
    uint32_t number = 0;
    for (const unsigned char byte : bytes)
        number = number << bits_per_byte | byte;
    return number;
}

std::string WithoutPutIn(char put_in, char behind, std::string_view bytes)
{
    std::string out;
    out.reserve(bytes.size());
    for (size_t i = 0; i < bytes.size(); i++) {
        out += bytes[i];
        if (bytes[i] == behind && i + 1 < bytes.size() && bytes[i + 1] == put_in)
            ++i;
    }
    return out;
}

// Old players take 0xFF and a high byte for sound, so a 0 may have been put between them.
std::string WithoutPutInZeros(std::string_view bytes)
{
    return WithoutPutIn('\0', '\xFF', bytes);
}

std::string UTF16Text(std::string_view bytes, bool is_big_endian)
{
    if (bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE")) {
        is_big_endian = bytes[0] == '\xFE';
        bytes.remove_prefix(2);
    }
    std::u16string text;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
        const auto first = uint8_t(bytes[i]), second = uint8_t(bytes[i + 1]);
        text += char16_t(is_big_endian ? first << 8 | second : second << 8 | first);
    }
    return LUTF16ToUTF8(text);
}

// Takes a text off the front, up to the zero that ends it.
std::string TakeText(std::string_view& bytes, int encoding)
{
    const bool is_wide = encoding == 1 || encoding == 2;
    const size_t unit = is_wide ? 2 : 1;
    size_t size = 0;
    while (size + unit <= bytes.size() && (bytes[size] != 0 || (is_wide && bytes[size + 1] != 0)))
        size += unit;
    const std::string_view text = bytes.substr(0, size);
    bytes.remove_prefix(std::min(size + unit, bytes.size()));
    if (is_wide)
        return UTF16Text(text, encoding == 2);
    return encoding == 3 ? std::string(text) : LAnyToUTF8(text); // it should be Latin-1, but many programs don't care
}

int TakeEncoding(std::string_view& bytes)
{
    const int encoding = bytes.empty() ? 0 : uint8_t(bytes[0]);
    bytes.remove_prefix(std::min<size_t>(1, bytes.size()));
    return encoding;
}

bool IsNumber(std::string_view text)
{
    return !text.empty() && text.find_first_not_of("0123456789") == std::string_view::npos;
}

// "(17)", "17" and "Rock" are the same.
std::string Genre(std::string text)
{
    std::string_view number = text;
    if (text.starts_with('('))
        number = std::string_view(text).substr(1, text.find_first_not_of("0123456789", 1) - 1);
    if (IsNumber(number) && number.size() < 4 && LStringToInt64(number) < int64_t(std::size(kGenres)))
        return std::string(kGenres[LStringToInt64(number)]);
    return WithoutPutIn('(', '(', text);
}

// Month and day stay as they are.
void SetYear(LAudioTags& tags, const std::string& year)
{
    const std::string date = tags.Get("DATE");
    int old_year, month, day;
    const bool has_day = sscanf(date.c_str(), "%d-%d-%d", &old_year, &month, &day) == 3 && date.size() >= 4;
    tags.Set("DATE", (year.substr(0, 4) + (has_day ? date.substr(4) : "-01-01")).substr(0, 10));
}

void SetRecordingTime(LAudioTags& tags, const std::string& time)
{
    if (tags.Get("DATE").empty())
        tags.Set("DATE", time.substr(0, 10));
    if (time.size() > 11 && tags.Get("TIME").empty())
        tags.Set("TIME", time.substr(11, 8));
    tags.SetGroupValue("TDRC", time, "ID3");
}

// Since version 2.4 there may be several texts: of each artist, say.
std::string TakeAllTexts(std::string_view bytes, int version, std::string (*convert)(std::string))
{
    const int encoding = TakeEncoding(bytes);
    std::string all = convert(TakeText(bytes, encoding));
    while (version == 4 && !bytes.empty())
        if (const std::string next = convert(TakeText(bytes, encoding)); !next.empty())
            all += (all.empty() ? "" : ";") + next;
    return all;
}

void ReadTextFrame(LAudioTags& tags, const std::string& id, std::string_view bytes, int version)
{
    const std::string text = TakeAllTexts(
        bytes, version, id == "TCON" ? Genre : [](std::string unchanged) { return unchanged; });
    if (text.empty())
        return; // other tags may tell it
    if (id == "TYER") {
        SetYear(tags, text);
    } else if (id == "TDAT") {
        const std::string date = tags.Get("DATE");
        if (text.size() == 4)
            tags.Set(
                "DATE", (date.empty() ? "0000" : date.substr(0, 4)) + "-" + text.substr(2) + "-" + text.substr(0, 2));
    } else if (id == "TIME") {
        if (text.size() == 4)
            tags.Set("TIME", text.substr(0, 2) + ":" + text.substr(2) + ":00");
    } else if (id == "TDRC") {
        SetRecordingTime(tags, text);
    } else if (const std::string_view key = Find(kTextKeys, id); !key.empty()) {
        tags.Set(key, text);
    } else if (id != "TXXX") {
        tags.SetGroupValue(id, text, "ID3");
    }
}

void ReadComment(LAudioTags& tags, std::string_view bytes)
{
    const int encoding = TakeEncoding(bytes);
    bytes.remove_prefix(std::min<size_t>(3, bytes.size())); // the language
    const std::string description = TakeText(bytes, encoding);
    if (bytes.empty())
        return;
    const std::string number = std::to_string(tags.GetInt64("ID3/comment_count") + 1);
    tags.SetGroupValue("comment_count", number, "ID3");
    tags.SetGroupValue("comment_" + number + "_desc", description, "ID3");
    tags.SetGroupValue("comment_" + number + "_text", TakeText(bytes, encoding), "ID3");
}

void ReadFrame(LAudioTags& tags, const std::string& id, std::string_view bytes, int version)
{
    if (id == "WXXX") {
        TakeText(bytes, TakeEncoding(bytes));
        tags.Set("URL", TakeText(bytes, 0));
    } else if (id == "COMM") {
        ReadComment(tags, bytes);
    } else if (id == "USLT") {
        const int encoding = TakeEncoding(bytes);
        bytes.remove_prefix(std::min<size_t>(3, bytes.size()));
        TakeText(bytes, encoding);
        tags.Set("LYRICS", TakeText(bytes, encoding));
    } else if (id == "POPM") {
        const size_t end = bytes.find('\0');
        if (end != std::string_view::npos && end + 1 < bytes.size())
            tags.Set("RATING", std::to_string(uint8_t(bytes[end + 1])));
    } else if (id == "PCNT") {
        if (bytes.size() >= 4)
            tags.Set("PLAYCOUNT", std::to_string(Number(bytes.substr(0, 4), 8)));
    } else if (id == "QCUE") {
        const int encoding = TakeEncoding(bytes);
        while (!bytes.empty()) {
            LAudioMarker marker{.id = tags.GetFreeMarkerId(), .name = TakeText(bytes, encoding)};
            marker.position = marker.end = LStringToInt64(TakeText(bytes, encoding));
            tags.AddMarker(marker);
        }
    } else if (id.starts_with('T')) {
        ReadTextFrame(tags, id, bytes, version);
    }
}

// Takes away what stands before a frame's content. None when that is packed or secret.
std::optional<std::string> Content(std::string_view bytes, int version, uint8_t flags, bool has_zeros)
{
    const bool is_packed = version == 4 ? flags & 0x0C : flags & 0xC0;
    const bool is_in_group = version == 4 ? flags & 0x40 : flags & 0x20;
    const bool has_size = version == 4 && (flags & 0x01);
    if (is_packed)
        return {};
    bytes.remove_prefix(std::min<size_t>(bytes.size(), (is_in_group ? 1 : 0) + (has_size ? 4 : 0)));
    return version == 4 && (has_zeros || (flags & 0x02)) ? WithoutPutInZeros(bytes) : std::string(bytes);
}

// A tag, of which only what is taken gets read: a picture in it may be larger than the song.
class TagBytes {
public:
    TagBytes(LFile& file, int64_t start, int64_t size) : m_file(&file), m_start(start), m_end(size) {}
    explicit TagBytes(std::string bytes) : m_bytes(std::move(bytes)), m_end(m_bytes.size()) {}

    int64_t Left() const { return m_end - m_at; }
    void Skip(int64_t size) { m_at = std::min(m_at + size, m_end); }
    std::string Take(int64_t size)
    {
        std::string taken = LookAhead(0, size);
        Skip(size);
        return taken;
    }
    std::string LookAhead(int64_t distance, int64_t size) const
    {
        size = std::min(size, Left() - distance);
        std::string bytes;
        if (size <= 0)
            return bytes;
        if (!m_file)
            return m_bytes.substr(m_at + distance, size);
        if (m_file->Seek(m_start + m_at + distance)) {
            bytes.resize(size);
            bytes.resize(m_file->Read(bytes.data(), size));
        }
        return bytes;
    }

private:
    LFile* m_file = nullptr;
    int64_t m_start = 0;
    std::string m_bytes;
    int64_t m_at = 0;
    int64_t m_end;
};

// iTunes writes some names of version 2.2 into later tags.
std::string_view WithoutBlank(std::string_view id)
{
    return id.size() == 4 && (id[3] == ' ' || id[3] == '\0') ? id.substr(0, 3) : id;
}

bool IsFrameId(std::string_view id)
{
    return std::ranges::all_of(id, [](char c) { return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z'); });
}

// Old versions of iTunes write the sizes of version 2.3 into tags of 2.4. What stands behind the frame tells.
uint32_t FrameSize(const TagBytes& bytes, std::string_view field, int version)
{
    const uint32_t plain = Number(field, 8), size = Number(field, 7);
    const auto is_followed = [&bytes](int64_t distance) {
        const std::string next = bytes.LookAhead(distance, 4);
        const bool is_padding = next.find_first_not_of('\0') == std::string::npos;
        return distance == bytes.Left() || (!next.empty() && (is_padding || IsFrameId(WithoutBlank(next))));
    };
    return version < 4 || (plain != size && !is_followed(size) && is_followed(plain)) ? plain : size;
}

struct Frame {
    std::string header;
    std::string id = {}; // as in version 2.4
    uint32_t size = 0;
};

// None behind the last one, and where the tag is damaged.
std::optional<Frame> TakeFrame(TagBytes& bytes, int version)
{
    const size_t id_size = version == 2 ? 3 : 4;
    const size_t header_size = version == 2 ? 6 : 10;
    Frame frame{.header = bytes.Take(header_size)};
    if (frame.header.size() < header_size)
        return {};
    frame.id = WithoutBlank(std::string_view(frame.header).substr(0, id_size));
    frame.size = FrameSize(bytes, std::string_view(frame.header).substr(id_size, id_size), version);
    if (!IsFrameId(frame.id) || frame.size > bytes.Left())
        return {};
    if (const std::string_view longer = Find(kShortIds, frame.id); !longer.empty())
        frame.id = longer;
    return frame;
}

void ReadFrames(LAudioTags& tags, TagBytes& bytes, int version, bool has_zeros)
{
    while (const std::optional<Frame> frame = TakeFrame(bytes, version)) {
        if (frame->id == "APIC" || frame->id == "PIC") {
            bytes.Skip(frame->size);
            continue;
        }
        const uint8_t flags = version == 2 ? 0 : uint8_t(frame->header[9]);
        const std::optional<std::string> content = Content(bytes.Take(frame->size), version, flags, has_zeros);
        if (content && !content->empty())
            ReadFrame(tags, frame->id, *content, version);
    }
}

// A further header may come before the frames.
void SkipExtendedHeader(TagBytes& bytes, int version)
{
    const std::string size = bytes.Take(4);
    if (size.size() == 4) // which it counts itself in version 2.4
        bytes.Skip(version == 4 ? int64_t(Number(size, 7)) - 4 : int64_t(Number(size, 8)));
}

struct Id3v2Tag {
    int version = 3;
    bool has_zeros = false; // put into its frames
    TagBytes frames = TagBytes("");
};

std::optional<Id3v2Tag> OpenId3v2(LFile& file, int64_t offset)
{
    constexpr uint8_t kHasZeros = 0x80, kHasExtendedHeader = 0x40;
    char header[10];
    if (!file.Seek(offset) || file.Read(header, sizeof header) != sizeof header || memcmp(header, "ID3", 3) != 0)
        return {};
    const auto flags = uint8_t(header[5]);
    Id3v2Tag tag{.version = header[3], .has_zeros = bool(flags & kHasZeros)};
    if (tag.version < 2 || tag.version > 4 || std::any_of(header + 6, header + 10, [](char c) { return c < 0; }))
        return {};

    const int64_t start = offset + int64_t(sizeof header);
    const int64_t there = std::max<int64_t>(file.Size() - start, 0);
    tag.frames = TagBytes(file, start, std::min<int64_t>(Number({header + 6, 4}, 7), there));
    if (tag.version < 4 && tag.has_zeros) {
        tag.frames = TagBytes(WithoutPutInZeros(tag.frames.Take(tag.frames.Left())));
        tag.has_zeros = false;
    }
    if (tag.version > 2 && (flags & kHasExtendedHeader))
        SkipExtendedHeader(tag.frames, tag.version);
    else if (flags & kHasExtendedHeader)
        tag.frames = TagBytes(""); // packed, in a way that nobody has defined
    return tag;
}

std::string Bytes(size_t number, int count, int bits_per_byte)
{
    std::string bytes;
    while (count-- > 0)
        bytes += char(number >> (count * bits_per_byte) & ((1 << bits_per_byte) - 1));
    return bytes;
}

std::string MakeTextFrame(std::string_view id, const std::string& text, int version)
{
    std::string content = "\3" + text;
    if (version < 4) { // which don't know UTF-8
        content = "\1\xFF\xFE";
        for (const char16_t unit : LUTF8ToUTF16(text))
            content += {char(unit & 0xFF), char(unit >> 8)};
    }
    if (version > 2)
        return std::string(id) + Bytes(content.size(), 4, version == 4 ? 7 : 8) + std::string(2, '\0') + content;
    const auto* const short_id =
        std::ranges::find(kShortIds, id, &std::pair<std::string_view, std::string_view>::second);
    return std::string(short_id->first) + Bytes(content.size(), 3, 8) + content;
}

} // namespace

bool LReadId3v2(LAudioTags& tags, LFile& file, int64_t offset)
{
    std::optional<Id3v2Tag> tag = OpenId3v2(file, offset);
    if (tag)
        ReadFrames(tags, tag->frames, tag->version, tag->has_zeros);
    return tag.has_value();
}

std::string LMakeId3v2(LFile& file, const LAudioTags& titles)
{
    constexpr std::string_view kTitles[] = {"TIT2", "TPE1", "TALB", "TCON", "TRCK"};
    Id3v2Tag tag = OpenId3v2(file, 0).value_or(Id3v2Tag());
    std::string frames;
    for (const std::string_view id : kTitles)
        if (const std::string text = titles.Get(Find(kTextKeys, id)); !text.empty())
            frames += MakeTextFrame(id, text, tag.version);
    while (std::optional<Frame> frame = TakeFrame(tag.frames, tag.version)) {
        if (tag.version == 4)
            frame->header.replace(4, 4, Bytes(frame->size, 4, 7)); // not every program knows those of iTunes
        const std::string content = tag.frames.Take(frame->size);
        if (std::ranges::find(kTitles, frame->id) == std::end(kTitles))
            frames += frame->header + content;
    }
    const std::string start = {'I', 'D', '3', char(tag.version), 0, char(tag.has_zeros ? 0x80 : 0)};
    return start + Bytes(frames.size(), 4, 7) + frames;
}

bool LReadId3v1(LAudioTags& tags, LFile& file)
{
    char tag[128];
    if (!file.Seek(file.Size() - int64_t(sizeof tag)) || file.Read(tag, sizeof tag) != sizeof tag ||
        memcmp(tag, "TAG", 3) != 0)
        return false;
    const auto set = [&](std::string_view key, std::string_view value) {
        if (!value.empty() && tags.Get(key).empty())
            tags.Set(key, value);
    };
    const auto text = [&](int start, int size) {
        return LAnyToUTF8(std::string_view(tag + start, strnlen(tag + start, size)));
    };
    set("TITLE", text(3, 30));
    set("ARTIST", text(33, 30));
    set("ALBUM", text(63, 30));
    set("COMMENT", text(97, 29));
    if (tags.Get("DATE").empty() && tag[93] != 0)
        SetYear(tags, text(93, 4));
    if (const auto genre = uint8_t(tag[127]); genre < std::size(kGenres))
        set("GENRE", kGenres[genre]);
    if (tag[125] == 0 && tag[126] != 0)
        set("TRACKNUMBER", std::to_string(uint8_t(tag[126])));
    return true;
}

bool LReadId3Tags(LAudioTags& tags, const std::string& path)
{
    LFile file = LOpenToRead(path);
    if (!file.IsOpen())
        return false;
    const bool has_new = LReadId3v2(tags, file, 0);
    return LReadId3v1(tags, file) || has_new;
}
