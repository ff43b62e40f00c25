/*
 * Builds small Flash films byte by byte and checks what the parser and the functions for single
 * tags make of them. Number writes integers, Tag puts a header before a body, and Film puts the
 * file header before the tags. ReadTag sends one tag through the whole parser for the later tests,
 * and the last test compares ToBytes with what Tag builds.
 */
#include "media/reader/swf_file.h"

#include <gtest/gtest.h>

using std::string;

// Lowest byte first, as SWF stores integers. Higher bytes are dropped, so Number(-9, 2) gives F7
// FF.
static string Number(uint32_t value, int size)
{
    string bytes;
    for (int i = 0; i < size; ++i)
        bytes += char(value >> (8 * i));
    return bytes;
}

// The header's low six bits hold the length, and 63 there means that a 32-bit length follows.
// Tag(9, "abc") starts with 9 * 64 + 3 = 0x243, stored as 43 02.
static string Tag(int code, const string& body, bool is_long = false)
{
    if (is_long || body.size() > 62)
        return Number(uint32_t(code << 6 | 63), 2) + Number(uint32_t(body.size()), 4) + body;
    return Number(uint32_t(code << 6 | int(body.size())), 2) + body;
}

// The header takes 21 bytes. The top five bits of 0x78 give 15 bits to each of the rectangle's
// four numbers, 65 bits in all, which fill nine bytes. The rate is 8.8 fixed point, so 0x0C00 is
// 12.
static string Film(const string& tags, int rate = 0x0C00)
{
    return "FWS" + Number(6, 1) + Number(0, 4) + "\x78" + string(8, '\0') + Number(uint32_t(rate), 2) + Number(240, 2) +
           tags;
}

static SwfTag ReadTag(const string& bytes)
{
    SwfFile film;
    EXPECT_TRUE(film.Parse(Film(bytes)));
    return film.tags.size() == 1 ? film.tags[0] : SwfTag();
}

TEST(SwfFile, TellsItsRateAndLength)
{
    SwfFile film;
    // 0x18FF is 24 + 255/256, which is told as 25. The last tag is in frame 1 because one
    // ShowFrame stands before it.
    ASSERT_TRUE(film.Parse(Film(Tag(9, "abc") + Tag(SwfTag::ShowFrame, "") + Tag(0, ""), 0x18FF)));
    EXPECT_EQ(film.version, 6);
    EXPECT_EQ(film.frameRate, 25);
    EXPECT_EQ(film.frameCount, 240);
    ASSERT_EQ(film.tags.size(), 3u);
    EXPECT_EQ(film.tags[0].body, "abc");
    EXPECT_EQ(film.tags[2].frame, 1);
}

TEST(SwfFile, RefusesWhatIsCompressedOrCut)
{
    const string whole = Film(Tag(16, string(100, 'x')));
    SwfFile film;
    EXPECT_TRUE(film.Parse(whole));
    EXPECT_FALSE(film.Parse("C" + whole.substr(1)));
    // The whole film has 21 + 6 + 100 = 127 bytes. 25 cuts it within the tag's length and 100
    // within its body, the smaller sizes before the first tag.
    for (const size_t size : {0u, 2u, 10u, 20u, 25u, 100u})
        EXPECT_FALSE(film.Parse(whole.substr(0, size))) << size;
    EXPECT_FALSE(film.Parse(Film(Tag(SwfTag::DefineSprite, Number(0, 4) + Tag(9, "abc"))))) << "a sprite without end";
}

TEST(SwfFile, KnowsWhatComesOnTheStage)
{
    struct Case {
        int code;
        string body;
        int character; // -1: none
        int depth;
        bool is_empty;
    };
    for (const Case& c : {
             // PlaceObject has the character before the depth. PlaceObject2 has a byte of flags,
             // the depth, and a character only with flag 2; with neither flag 1 nor 2, as in 0x04,
             // it counts as empty. PlaceObject3 has a second byte of flags.
             Case{SwfTag::PlaceObject, Number(7, 2) + Number(3, 2) + "matrix", 7, 3, false},
             {SwfTag::PlaceObject2, "\x06" + Number(3, 2) + Number(7, 2), 7, 3, false},
             {SwfTag::PlaceObject2, "\x01" + Number(3, 2), -1, 3, false},
             {SwfTag::PlaceObject2, "\x04" + Number(3, 2), -1, 3, true},
             {SwfTag::PlaceObject3, "\x02\x01" + Number(3, 2) + Number(7, 2), 7, 3, false},
             {SwfTag::RemoveObject, Number(7, 2) + Number(3, 2), 7, 3, false},
             {SwfTag::RemoveObject2, Number(3, 2), -1, 3, false},
         }) {
        SCOPED_TRACE(c.code);
        const auto placement = GetSwfPlacement(ReadTag(Tag(c.code, c.body)));
        ASSERT_TRUE(placement);
        EXPECT_EQ(placement->character.value_or(-1), c.character);
        EXPECT_EQ(placement->depth, c.depth);
        EXPECT_EQ(placement->isEmpty, c.is_empty);
    }
    EXPECT_FALSE(GetSwfPlacement(ReadTag(Tag(SwfTag::PlaceObject2, "\x02" + Number(3, 2)))));
    EXPECT_FALSE(GetSwfPlacement(ReadTag(Tag(9, "abcdef"))));
}

TEST(SwfFile, KnowsItsSounds)
{
    // 0x2F is format 2, rate 3, 16 bits and stereo: 2 << 4 | 3 << 2 | 2 | 1.
    const SwfTag sound_tag =
        ReadTag(Tag(SwfTag::DefineSound, Number(5, 2) + "\x2F" + Number(1152, 4) + Number(-9, 2) + "mp3"));
    const auto sound = GetSwfSound(sound_tag);
    ASSERT_TRUE(sound);
    EXPECT_EQ(sound->type.format, SwfSoundFormat::Mp3);
    EXPECT_EQ(sound->type.rate, 3);
    EXPECT_TRUE(sound->type.isStereo);
    EXPECT_EQ(sound->sampleCount, 1152u);
    EXPECT_EQ(sound->skippedSamples, -9);
    EXPECT_EQ(sound->data, "mp3");

    // 0x0E announces an end, loops and an envelope, but no beginning. The literal is split after
    // \x01, or the e that follows would count as a hex digit.
    const SwfTag start_tag = ReadTag(Tag(SwfTag::StartSound, Number(5, 2) + "\x0E" + Number(900, 4) + Number(2, 2) +
                                                                 "\x01"
                                                                 "envelope"));
    const auto start = GetSwfSoundStart(start_tag);
    ASSERT_TRUE(start);
    EXPECT_FALSE(start->begin);
    EXPECT_EQ(start->end, 900u);
    EXPECT_EQ(start->loops, 2);
    EXPECT_EQ(start->envelope, "envelope");
    EXPECT_FALSE(start->stops);

    const auto stream =
        GetSwfSoundStream(ReadTag(Tag(SwfTag::SoundStreamHead2, "\x0A\x2E" + Number(1152, 2) + Number(5, 2))));
    ASSERT_TRUE(stream);
    EXPECT_EQ(stream->playback.rate, 2);
    EXPECT_EQ(stream->type.rate, 3);
    EXPECT_EQ(stream->samplesInBlock, 1152);
    EXPECT_EQ(stream->latency, 5);
}

TEST(SwfFile, WritesSpritesWithoutTheirSounds)
{
    const string head = Number(1, 2) + Number(2, 2);
    const string rest = Tag(9, string(66, 'x')) + Tag(0, "");
    const string with_sound = head + Tag(SwfTag::DefineSound, string(20, 's')) + rest;
    // 4 bytes of head, 22 of sound and 74 of rest. Without the sound 78 are left, still too many
    // for the short form.
    ASSERT_EQ(with_sound.size(), 100u);
    EXPECT_EQ(ReadTag(Tag(SwfTag::DefineSprite, with_sound)).ToBytes(), Tag(SwfTag::DefineSprite, head + rest));

    // The length keeps its form where it can.
    for (const bool is_long : {false, true}) {
        const string small = Tag(SwfTag::DefineSprite, head + Tag(0, ""), is_long);
        EXPECT_EQ(ReadTag(small).ToBytes(), small);
        EXPECT_EQ(ReadTag(Tag(9, "abc", is_long)).ToBytes(), Tag(9, "abc", is_long));
    }
    // These 92 bytes need the long form; the 6 that remain don't, so here the short one is
    // expected.
    const string shrinks = head + Tag(SwfTag::DefineSound, string(80, 's')) + Tag(0, "");
    EXPECT_EQ(ReadTag(Tag(SwfTag::DefineSprite, shrinks)).ToBytes(), Tag(SwfTag::DefineSprite, head + Tag(0, "")));
}
