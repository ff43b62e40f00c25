/*
 * Tests reading tags from audio files, and the container that holds the tags, markers and
 * pictures. Files come either from real programs, run in a temporary folder, or from small helpers
 * that put together ID3, WAVE and AIFF bytes by hand, for cases those programs don't write. The
 * fixture then reads a file by its name with a fresh reader and returns the values found, which
 * the tests compare by key. Several tests write the same file name again and again, so each has to
 * read it before the next write.
 */
#include "audioformats/aiff_tags.h"
#include "audioformats/audio_file_tags.h"
#include "audioformats/id3_tags.h"
#include "audioformats/wave_tags.h"
#include "support/command.h"
#include "support/temporary_folder.h"
#include "wave_bytes.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>

using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Pair;
using namespace std::string_literals;

namespace {

void Write(const std::string& path, std::string_view bytes)
{
    std::ofstream(path, std::ios::binary) << bytes;
}

// Number puts the lowest byte first, as WAVE files need it; ID3 and AIFF want the reverse. 300 in
// four bytes becomes 00 00 01 2C.
std::string BigEndian(uint64_t value, int byte_count)
{
    std::string bytes = Number(value, byte_count);
    std::ranges::reverse(bytes);
    return bytes;
}

// ID3 writes such sizes with seven bits in each of four bytes, so that no byte has its top bit
// set. 300 is 2 * 128 + 44 and becomes 00 00 02 2C. Anything from 2^28 on would lose its upper
// bits.
std::string SevenBits(size_t size)
{
    std::string bytes;
    for (int shift = 21; shift >= 0; shift -= 7)
        bytes += char(size >> shift & 127);
    return bytes;
}

// The size leaves out the ten bytes of the header itself. The frames are taken as they are, so the
// caller has to form them as the version demands.
std::string Id3(int version, int flags, const std::string& frames)
{
    return std::string("ID3") + char(version) + '\0' + char(flags) + SevenBits(frames.size()) + frames;
}

// The size is written with all eight bits of each byte, as in version 2.3. Up to 127 bytes this is
// also right for 2.4, which uses seven bits; the tests of old iTunes tags rely on the difference
// above that.
std::string Frame(const std::string& id, const std::string& content, int flags = 0)
{
    return id + BigEndian(content.size(), 4) + BigEndian(flags, 2) + content;
}

std::string TextFrame(const std::string& id, const std::string& text)
{
    // The zero in front says that the text is Latin-1.
    return Frame(id, '\0' + text);
}

// ID3 can put a zero behind each FF so that old players don't take the tag for the start of sound.
// The reader has to take out exactly these zeros again.
std::string WithPutInZeros(const std::string& bytes)
{
    std::string out;
    for (char byte : bytes) {
        out += byte;
        if (byte == '\xFF')
            out += '\0';
    }
    return out;
}

class AudioTags : public testing::Test {
protected:
    // The result of the reader is dropped, so a file without tags simply gives no values.
    LAudioTags::Values Read(std::string_view name)
    {
        LAudioFileTags tags;
        tags.ReadByExtension(m_folder / name);
        return tags.All();
    }

    LAudioTags::Values ReadId3(const std::string& bytes)
    {
        // The zeros stand behind the tag in place of sound. They also keep the last 128 bytes free
        // of a tag of version 1, which would add values of its own.
        Write(m_folder / "a.mp3", bytes + std::string(500, '\0'));
        return Read("a.mp3");
    }

    std::string Run(const std::string& command) { return OutputOf("cd " + m_folder.Path() + " && " + command); }

    TemporaryFolder m_folder;
};

} // namespace

TEST_F(AudioTags, OfAnyFormatAreFound)
{
    Run("sox -n -r 44100 -c 2 in.wav synth 1 sine 300");
    for (const char* name : {"a.wav", "a.mp3", "a.aiff", "a.flac", "a.m4a", "a.ogg", "a.opus", "a.wma", "a.mka"}) {
        SCOPED_TRACE(name);
        // Some formats don't know write_id3v2, and there the first command fails. The second then
        // writes the file without that option, with -y because the failed attempt may have left a
        // file.
        Run("ffmpeg -v error -nostdin -i in.wav -metadata title='Песня 💿' -metadata artist='歌手' -metadata album=Hits "
            "-metadata genre=Jazz -metadata track=7 -write_id3v2 1 " +
            std::string(name) +
            " 2>/dev/null || ffmpeg -v error -nostdin -y -i in.wav -metadata title='Песня 💿' -metadata "
            "artist='歌手' -metadata album=Hits -metadata genre=Jazz -metadata track=7 " +
            name);
        const LAudioTags::Values tags = Read(name);
        EXPECT_THAT(tags, Contains(Pair("TITLE", "Песня 💿")));
        EXPECT_THAT(tags, Contains(Pair("ARTIST", "歌手")));
        EXPECT_THAT(tags, Contains(Pair("ALBUM", "Hits")));
        EXPECT_THAT(tags, Contains(Pair("GENRE", "Jazz")));
        EXPECT_THAT(tags, Contains(Pair("TRACKNUMBER", "7")));
    }
    // Not what they are called, and above 4 GB.
    Run("cp a.mp3 mp3.wav && cp a.flac flac.mp3 && cp a.m4a m4a.aif && "
        "ffmpeg -v error -nostdin -i a.wav -map_metadata 0 -rf64 always rf64.wav");
    // Indexing the returned map gives an empty text for a key that isn't there, so a missing title
    // shows up as a failed comparison and not as an exception.
    for (const char* name : {"mp3.wav", "flac.mp3", "m4a.aif", "rf64.wav"})
        EXPECT_EQ(Read(name)["TITLE"], "Песня 💿") << name;
    // Here the title belongs to the audio track and not to the whole file. In a file with nothing
    // but sound it serves as the title of the song; beside a video it doesn't.
    Run("ffmpeg -v error -nostdin -i in.wav -metadata:s:a:0 title=Live song.mka && "
        "ffmpeg -v error -nostdin -f lavfi -i testsrc=d=1 -i in.wav -metadata:s:a:0 title=Stereo film.mkv");
    EXPECT_EQ(Read("song.mka")["TITLE"], "Live");
    EXPECT_EQ(Read("film.mkv")["TITLE"], "") << "this is no name of a song";
    LAudioFileTags none;
    EXPECT_FALSE(none.ReadByExtension(m_folder / "in.wav"));
    EXPECT_FALSE(none.ReadByExtension(m_folder / "missing.wav"));
    EXPECT_FALSE(none.ReadByExtension(m_folder / "missing.ogg"));
    EXPECT_FALSE(none.ReadByExtension(m_folder / "missing.mp3"));
}

// Its size is told in 32 bits, so the end of the sound seems to lie in the middle of it.
TEST_F(AudioTags, AreNotSearchedInTheSilenceOfALongRecording)
{
    // truncate lengthens the file with zeros to more than 2^32 bytes, while the header written by
    // sox still speaks of one second.
    Run("sox -n -r 44100 -c 2 long.wav synth 1 sine 300 && truncate -s 4500000000 long.wav");
    LAudioFileTags none;
    EXPECT_FALSE(none.ReadByExtension(m_folder / "long.wav"));
}

TEST_F(AudioTags, OfOtherProgramsAreRead)
{
    Run("sox -n in.wav synth 1 sine 300 && lame --quiet in.wav a.mp3");
    for (int version : {3, 4}) {
        // Each pass starts from an empty tag, so nothing of the previous version remains. For 2.3
        // mutagen has to split the date, since TDRC exists only from 2.4 on.
        Run("/usr/bin/python3 -c \"import mutagen.id3 as m; t = m.ID3(); t.add(m.TIT2(encoding=1, text='Größe ÿ 💿')); "
            "t.add(m.TPE1(encoding=0, text='Müller')); t.add(m.TCON(encoding=0, text='(17)')); "
            "t.add(m.APIC(encoding=0, mime='image/png', type=3, desc='', data=b'x' * 300000)); "
            "t.add(m.TRCK(encoding=0, text='3/12')); t.add(m.TDRC(encoding=0, text='2004-05-06 12:34:56')); "
            "t.add(m.COMM(encoding=1, lang='eng', desc='d', text='c')); t.add(m.TPE4(encoding=0, text='R')); "
            "t.update_to_v23() if " +
            std::to_string(version) + " == 3 else None; t.save('a.mp3', v2_version=" + std::to_string(version) + ")\"");
        const LAudioTags::Values tags = Read("a.mp3");
        for (const auto& [key, value] :
            {std::pair("TITLE", "Größe ÿ 💿"), {"ARTIST", "Müller"}, {"GENRE", "Rock"}, {"TRACKNUMBER", "3/12"},
                {"DATE", "2004-05-06"}, {"ID3/comment_1_desc", "d"}, {"ID3/comment_1_text", "c"}, {"ID3/TPE4", "R"}})
            EXPECT_THAT(tags, Contains(Pair(key, value))) << version;
        // Version 2.3 stores hours and minutes only, so the seconds can't be the same in both
        // passes.
        EXPECT_TRUE(tags.at("TIME").starts_with("12:34:")) << version;
    }
    Run("id3v2 -D a.mp3 >&2 && id3v2 -t Title -a Artist -A Album -g 8 -T 5 -y 1999 a.mp3");
    const LAudioTags::Values tags = Read("a.mp3");
    for (const auto& [key, value] : {std::pair("TITLE", "Title"), {"ARTIST", "Artist"}, {"ALBUM", "Album"},
             {"GENRE", "Jazz"}, {"TRACKNUMBER", "5"}, {"DATE", "1999-01-01"}})
        EXPECT_THAT(tags, Contains(Pair(key, value)));

    // With -f ipod this is an MP4 file whatever its name says, so the content has to decide how it
    // is read.
    Run("ffmpeg -v error -nostdin -i in.wav -metadata title=Download -f ipod download.mp3");
    EXPECT_EQ(Read("download.mp3")["TITLE"], "Download");

    // Several artists are one text, whatever the format.
    Run("cp a.mp3 several.mp3 && flac -s -f in.wav -o several.flac && /usr/bin/python3 -c \"import mutagen.id3 as m, "
        "mutagen.flac as f; t = m.ID3(); t.add(m.TPE1(encoding=3, text=['Müller', 'Schmidt'])); "
        "t.add(m.TCON(encoding=3, text=['17', 'Jazz'])); t.save('several.mp3'); "
        "t = f.FLAC('several.flac'); t['ARTIST'] = ['Müller', 'Schmidt']; t.save()\"");
    EXPECT_EQ(Read("several.mp3")["ARTIST"], Read("several.flac")["ARTIST"]);
    EXPECT_THAT(Read("several.mp3")["ARTIST"], AllOf(HasSubstr("Müller"), HasSubstr("Schmidt")));
    // The number 17 is replaced by its genre before the entries are joined.
    EXPECT_EQ(Read("several.mp3")["GENRE"], "Rock;Jazz");

    // What counts as Latin-1 there is often something else.
    EXPECT_EQ(ReadId3(Id3(3, 0, TextFrame("TIT2", "Don\x92t")))["TITLE"], "Don’t");
    // These bytes are valid UTF-8 and are taken as such despite the mark for Latin-1. The lone 92
    // above is not, and there it is the apostrophe of Windows-1252.
    EXPECT_EQ(ReadId3(Id3(3, 0, TextFrame("TIT2", "Größe")))["TITLE"], "Größe");
}

// Few programs write these; that they are right is told by another reader first.
TEST_F(AudioTags, MayHoldZerosForOldPlayersAndFurtherHeaders)
{
    // In UTF-16 the letter ÿ is FF 00, so the text has a zero behind an FF of its own. A reader
    // that takes out too many zeros, or too few, gets a different title.
    const std::string title("\1\xFF\xFE\x1F\4\xFF\0A\0", 9); // Пÿ A without its last zero
    const std::string frame = Frame("TIT2", title + '\0');
    // Flag 0x80 marks a compressed frame, which begins with its unpacked size in four bytes. The
    // data breaks off after two bytes, so the frame can't be unpacked and the title behind it must
    // still be found.
    const std::string packed = Frame("TPE1", "\0\0\0\1x\x9C"s, 0x80);
    // Flag 2 says that zeros were put into this frame alone. The size in its header counts them.
    const std::string safe = Frame("TPE1", WithPutInZeros("\0\xFFz"s), 2);
    const std::string title4 = WithPutInZeros(title + '\0');
    // In 2.3 the zeros go into the finished frame, whose size doesn't count them; in 2.4 they go
    // into the content before its size is taken. The further headers differ as well: in 2.3 the
    // size 6 leaves out its own four bytes, so ten bytes precede the frame, but in 2.4 it includes
    // them, so there are six.
    for (const auto& [what, bytes] : {
             std::pair<std::string, std::string>("2.3 with zeros", Id3(3, 0x80, WithPutInZeros(frame))),
             {"2.3 with a further header", Id3(3, 0x40, BigEndian(6, 4) + std::string(6, '\0') + frame)},
             {"2.4 with a further header", Id3(4, 0x40, "\0\0\0\6\1\0"s + frame)},
             {"2.4 with zeros", Id3(4, 0x80, Frame("TIT2", title4, 2))},
             {"2.4 with zeros in one frame", Id3(4, 0, Frame("TIT2", title4, 2) + safe)},
             {"behind a packed frame", Id3(3, 0, packed + frame)},
         }) {
        SCOPED_TRACE(what);
        const LAudioTags::Values tags = ReadId3(bytes);
        // mutagen reads the a.mp3 that ReadId3 has just written. The line break expected below
        // comes from print.
        const std::string theirs =
            Run("/usr/bin/python3 -c \"import mutagen.id3; print(mutagen.id3.ID3('a.mp3')['TIT2'].text[0])\"");
        EXPECT_EQ(theirs, tags.contains("TITLE") ? tags.at("TITLE") + "\n" : "");
        EXPECT_TRUE(theirs.starts_with("П")) << theirs;
        if (what.ends_with("in one frame"))
            EXPECT_THAT(tags, Contains(Pair("ARTIST", "ÿz")));
    }
}

TEST_F(AudioTags, OfVersionTwoFollowTheirRules)
{
    // A doubled parenthesis stands for a real one, and a number, with or without parentheses, for
    // a genre. TDAT is day and month, so 0512 is the 5th of December; it joins the year in either
    // order, and a part that isn't given becomes 0000 or 01-01.
    struct Case {
        std::string frames;
        const char* key;
        const char* value;
    };
    // In QCUE the zero is written as \000 because an octal escape takes up to three digits: \0500
    // would swallow part of the number. The marker that occurs twice counts once, and marker
    // numbers start at 0, so marker 1 is "two" at 900.
    for (const Case& c : {
             Case{TextFrame("TCON", "(17)"), "GENRE", "Rock"},
             {TextFrame("TCON", "((Live)"), "GENRE", "(Live)"},
             {TextFrame("TCON", "(Live)"), "GENRE", "(Live)"},
             {TextFrame("TCON", "17"), "GENRE", "Rock"},
             {TextFrame("TCON", "Jazz"), "GENRE", "Jazz"},
             {TextFrame("TDAT", "0512") + TextFrame("TYER", "2004"), "DATE", "2004-12-05"},
             {TextFrame("TYER", "2004") + TextFrame("TDAT", "0512"), "DATE", "2004-12-05"},
             {TextFrame("TDAT", "0512"), "DATE", "0000-12-05"},
             {TextFrame("TYER", "2004"), "DATE", "2004-01-01"},
             {TextFrame("TIME", "0930"), "TIME", "09:30:00"},
             {Frame("POPM", "a@b\0\xC4"s), "RATING", "196"},
             {Frame("PCNT", "\0\0\1\2"s), "PLAYCOUNT", "258"},
             {Frame("WXXX", "\0d\0http://x"s), "URL", "http://x"},
             {Frame("USLT", "\0engd\0la la"s), "LYRICS", "la la"},
             {Frame("QCUE", "\0one\000500\0one\000500\0two\000900"s), "marker_count", "2"},
             {Frame("QCUE", "\0one\000500\0two\000900"s), "marker_1_pos", "900"},
         }) {
        EXPECT_THAT(ReadId3(Id3(3, 0, c.frames)), Contains(Pair(c.key, c.value)));
    }
    const std::string long_text(199, 'x');
    // In seven bits per byte, 01 48 is 128 + 72 = 200: the encoding byte and 199 letters. Read
    // with eight bits it would be 328.
    EXPECT_EQ(ReadId3(Id3(4, 0, "TIT2" + "\0\0\1\x48\0\0\0"s + long_text))["TITLE"], long_text);
    // Version 2.2 has names of three letters, sizes of three bytes and no flags.
    EXPECT_EQ(ReadId3(Id3(2, 0, "TT2\0\0\4\0abc"s))["TITLE"], "abc");
}

TEST_F(AudioTags, OfOldITunesAreRead)
{
    // Names of version 2.2 in a tag of 2.3, and sizes of 2.3 in one of 2.4.
    for (const std::string& id : {"TST "s, "TS2\0"s})
        EXPECT_EQ(ReadId3(Id3(3, 0, TextFrame(id, "Sort") + TextFrame("TIT2", "Song")))["TITLE"], "Song");
    const std::string long_text(300, 'x');
    // With its encoding byte the text has 301 bytes, written as 01 2D. Taken as seven bits that is
    // 173, in the middle of the text. What follows the frame shows which size is right, and that
    // may be another frame, padding or the end of the tag.
    for (const std::string& behind : {TextFrame("TPE1", "Me"), std::string(600, '\0'), std::string()}) {
        LAudioTags::Values tags = ReadId3(Id3(4, 0, TextFrame("TIT2", long_text) + behind));
        EXPECT_EQ(tags["TITLE"], long_text);
        EXPECT_EQ(tags["ARTIST"], behind.starts_with("TPE1") ? "Me" : "");
    }
    // Both at once, where the wrong size leads to padding, or to a zero within the frame.
    const std::string behind = TextFrame("TST ", "Sort") + TextFrame("TPE1", "Me") + std::string(600, '\0');
    // The size 01 2C means 300 here, but in seven bits it is 172, and just there lies the single
    // zero that looks like padding.
    const std::string with_zeros = "APIC" + "\0\0\1\x2C\0\0"s + std::string(172, 'x') + '\0' + std::string(127, 'x');
    // The title is the opposite case: its 200 is right in seven bits, while the 328 of the other
    // reading ends 128 bytes further on. The two frames behind take only 28 bytes, so that is amid
    // the padding and looks plausible too.
    for (const std::string& first : {"TIT2" + SevenBits(200) + "\0\0\0"s + std::string(199, 'x'), with_zeros})
        EXPECT_EQ(ReadId3(Id3(4, 0, first + behind))["ARTIST"], "Me");
}

TEST_F(AudioTags, AtTheEndFillWhatIsMissing)
{
    const auto old_tag = [](const std::string& track, int genre) {
        const auto field = [](std::string text, size_t size) {
            text.resize(size);
            return text;
        };
        // The fields add up to the 128 bytes of an ID3 tag of version 1: 3 + 30 + 30 + 30 + 4 + 28
        // + 2 + 1. Short texts are filled up with zeros.
        return "TAG" + field("M\xFCller", 30) + field("Artist", 30) + field("Album", 30) + "2004" +
               field("comment", 28) + track + char(genre);
    };
    // The artist of the newer tag in front wins, and the old tag supplies the rest. The zero
    // before the 7 marks it as a track number.
    Write(m_folder / "a.mp3", Id3(3, 0, TextFrame("TPE1", "Better")) + old_tag("\0\7"s, 17));
    const LAudioTags::Values tags = Read("a.mp3");
    for (const auto& [key, value] : {std::pair("TITLE", "Müller"), {"ARTIST", "Better"}, {"DATE", "2004-01-01"},
             {"TRACKNUMBER", "7"}, {"GENRE", "Rock"}, {"COMMENT", "comment"}})
        EXPECT_THAT(tags, Contains(Pair(key, value)));
    // Without that zero the two bytes belong to the comment, so there is no track.
    Write(m_folder / "a.mp3", old_tag("ab", 148));
    EXPECT_FALSE(Read("a.mp3").contains("TRACKNUMBER"));
    EXPECT_FALSE(Read("a.mp3").contains("GENRE"));
}

TEST_F(AudioTags, OfWavesComeFromManyChunks)
{
    const auto info = [](const std::string& chunks) { return Chunk("LIST", "INFO" + chunks); };
    const std::string format = Format(1, 2, 44100, 16), id3 = Chunk("id3 ", Id3(3, 0, TextFrame("TIT2", "Best")));
    std::string broadcast(610, '\0'), cart(2048, '\0');
    // The description fills its 256 bytes without a zero at the end, so the reader has to stop at
    // the border of the field. The date is at 320, and the coding history begins behind the fixed
    // 602 bytes.
    broadcast.replace(0, 256, std::string(256, 'd'));
    broadcast.replace(320, 10, "2004-05-06");
    broadcast.replace(602, 8, "PCM,44.1");
    // The title fills all its 64 bytes, so the artist follows with no zero between them.
    cart.replace(4, 128, std::string(64, 't') + "singer");
    // An entry has 24 bytes. The eight zeros are two fields, the start of the chunk and of the
    // block, and the last field is the sample within the data.
    const auto cue = [](int id, int position) {
        return Number(id, 4) + Number(position, 4) + "data" + Number(0, 8) + Number(position, 4);
    };
    struct Case {
        std::string chunks;
        const char* key;
        std::string value;
    };
    // Some cases come in both orders because rank decides and not place: ID3 beats INFO unless its
    // text is empty, and INFO beats bext. CSET names the code page of INFO texts that stand before
    // it, so they can't be decoded at once. Where the text isn't valid in that code page, as with
    // 65001, it is read as if there were none. A cue chunk that promises nine entries gives the
    // two it has.
    for (const Case& c : {
             Case{info(Chunk("INAM", "Song\0"s) + Chunk("IART", "Me")), "ARTIST", "Me"},
             {info(Chunk("INAM", "Song")), "TITLE", "Song"},
             {info(Chunk("INAM", "M\xFCller")), "TITLE", "Müller"},
             {info(Chunk("INAM", "\xC4\xE8\xF1\xEA")) + Chunk("CSET", Number(1251, 8)), "TITLE", "Диск"},
             {info(Chunk("INAM", "\xB5\xFA\xC5\xCC")) + Chunk("CSET", Number(54936, 8)), "TITLE", "碟盘"},
             {info(Chunk("INAM", "Song")) + id3, "TITLE", "Best"},
             {id3 + info(Chunk("INAM", "Song")), "TITLE", "Best"},
             {info(Chunk("INAM", "Song")) + Chunk("id3 ", Id3(3, 0, TextFrame("TIT2", ""))), "TITLE", "Song"},
             {info(Chunk("INAM", "M\xFCller")) + Chunk("CSET", Number(65001, 8)), "TITLE", "Müller"},
             {Chunk("DISP", Number(1, 4) + "Shown"), "TITLE", "Shown"},
             {Chunk("bext", broadcast), "COMMENT", std::string(256, 'd')},
             {Chunk("bext", broadcast), "DATE", "2004-05-06"},
             {Chunk("bext", broadcast), "CODINGHISTORY", "PCM,44.1"},
             {Chunk("bext", broadcast) + info(Chunk("ICMT", "later")), "COMMENT", "later"},
             {info(Chunk("ICMT", "before")) + Chunk("bext", broadcast), "COMMENT", "before"},
             {Chunk("cart", cart), "TITLE", std::string(64, 't')},
             {Chunk("cart", cart), "ARTIST", "singer"},
             {Chunk("cue ", Number(2, 4) + cue('A', 100) + cue('B', 44100)), "marker_count", "2"},
             {Chunk("cue ", Number(9, 4) + cue('A', 100) + cue('B', 44100)), "marker_1_pos", "44100"},
         }) {
        Write(m_folder / "a.wav", Wave(format + Chunk("data", "1234") + c.chunks));
        EXPECT_THAT(Read("a.wav"), Contains(Pair(c.key, c.value)));
    }
    // The last chunk claims 4,000,000,000 bytes, but the file ends after four. These are still
    // read as its description.
    const std::string cut = Wave(format + info(Chunk("INAM", "Song")) + "bext" + Number(4'000'000'000, 4) + "rest");
    Write(m_folder / "a.wav", cut);
    EXPECT_THAT(Read("a.wav"), Contains(Pair("COMMENT", "rest")));
}

TEST_F(AudioTags, OfAiffHaveTextsAndMarkers)
{
    // Chunks start at even places, so an odd body gets a zero that its size doesn't count.
    const auto chunk = [](const std::string& id, const std::string& body) {
        return id + BigEndian(body.size(), 4) + body + std::string(body.size() % 2, '\0');
    };
    // The sample rate is an 80-bit float: the exponent 400E stands for 2^15, and the top of the
    // mantissa, AC44, is 44100.
    const std::string common = BigEndian(2, 2) + BigEndian(0, 4) + BigEndian(16, 2) + "\x40\x0E\xAC\x44\0\0\0\0\0\0"s;
    // Names begin with their length and are filled up to an even number of bytes in all. "ab"
    // needs a zero for that, "c" doesn't.
    const std::string markers = BigEndian(2, 2) + BigEndian(1, 2) + BigEndian(500, 4) + "\2ab\0"s + BigEndian(2, 2) +
                                BigEndian(44100, 4) + "\1c";
    const auto write = [&](const std::string& chunks) {
        Write(m_folder / "a.aif", "FORM" + BigEndian(chunks.size() + 4, 4) + "AIFF" + chunks);
    };
    write(chunk("COMM", common) + chunk("NAME", std::string(300, 'n')) + chunk("AUTH", "M\x9Fller") +
          chunk("MARK", markers));
    const LAudioTags::Values tags = Read("a.aif");
    // The name of 300 letters is cut to 259. Markers are counted from 0 while their ids come from
    // the file, so marker 1 has the id 2.
    for (const auto& [key, value] :
        {std::pair("TITLE", std::string(259, 'n')), {"ARTIST", "Müller"}, {"marker_samplerate", "44100"},
            {"marker_count", "2"}, {"marker_0_name", "ab"}, {"marker_1_id", "2"}, {"marker_1_pos", "44100"}})
        EXPECT_THAT(tags, Contains(Pair(key, value)));
    LAudioFileTags texts;
    // This has to be set before reading, as it decides what is taken from the file.
    texts.LeaveOutMarkers();
    texts.ReadByExtension(m_folder / "a.aif");
    EXPECT_EQ(texts.Get("ARTIST"), "Müller");
    EXPECT_EQ(texts.Get("marker_count"), "");
    LAudioFileTags in_milliseconds;
    in_milliseconds.ReadByExtension(m_folder / "a.aif");
    // Sample 44100 at 44100 Hz is 1000 milliseconds.
    EXPECT_EQ(in_milliseconds.GetMarkerPosition(1), 1000);

    write(chunk("COMM", common) + chunk("NAME", "") + chunk("ID3 ", Id3(3, 0, TextFrame("TIT2", "Best"))));
    EXPECT_THAT(Read("a.aif"), Contains(Pair("TITLE", "Best")));

    write(chunk("COMM", common));
    LAudioTags none;
    EXPECT_FALSE(LReadAiffTags(none, m_folder / "a.aif"));
}

TEST_F(AudioTags, KeepMarkersAndPictures)
{
    LAudioTags tags;
    tags.SetMarkerSampleRate(44100);
    const LAudioMarker marker{.id = 1, .name = "start", .position = 5, .position_type = 1, .sample_rate = 44100};
    LAudioMarker other = marker;
    other.sample_rate = 48000;
    tags.AddMarker(marker);
    tags.AddMarker(marker);
    // Neither the repeated marker nor the one with a different sample rate is added, so one
    // remains and the next free id is 2.
    tags.AddMarker(other);
    EXPECT_EQ(tags.Get("marker_count"), "1");
    EXPECT_EQ(tags.GetFreeMarkerId(), 2);

    Write(m_folder / "cover.png", "picture");
    // The path is kept outside the block so that it can still be checked once the tags are gone.
    // They own the copy, and its folder disappears with them.
    std::string copy;
    {
        LAudioTags with_picture;
        copy = with_picture.AddAttachedFile(m_folder / "cover.png");
        EXPECT_EQ(OutputOf("cat " + copy), "picture");
        EXPECT_TRUE(copy.ends_with(".png"));
        EXPECT_EQ(with_picture.AddAttachedFile(m_folder / "missing.png"), "");
    }
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(copy).parent_path()));
}

TEST_F(AudioTags, MayBeDamagedAnywhere)
{
    // FE is written as \376 because a hex escape has no fixed length and would take the a or b
    // behind it as a further digit.
    const std::string frames = TextFrame("TIT2", "Title") + Frame("COMM", "\1eng\xFF\376a\0\0\0\xFF\376b\0"s) +
                               TextFrame("TCON", "(17)") + Frame("QCUE", "\0a\0005"s);
    for (int version : {2, 3, 4}) {
        const std::string whole = Id3(version, 0, frames);
        // Nothing is compared here: the test passes if the reader comes back from each damaged
        // file. The first three bytes stay whole, since without "ID3" the tag wouldn't be
        // recognised.
        for (size_t i = 3; i < whole.size(); i++) {
            for (const char byte : {'\0', '\x7F', '\xFF'}) {
                std::string bytes = whole;
                bytes[i] = byte;
                ReadId3(bytes);
                // The same tag is also cut off at this place, this time with no zeros behind it,
                // so that sizes point beyond the end of the file.
                Write(m_folder / "a.mp3", bytes.substr(0, i));
                Read("a.mp3");
            }
        }
    }
}
