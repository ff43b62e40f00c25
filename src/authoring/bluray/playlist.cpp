/*
 * Builds a playlist in memory: a head of 40 bytes, then three blocks, for settings, clips and
 * chapter marks, each led by its length. Where the second and third block begin is known once
 * those before them are added, so their places are written into the head as the table grows. Clips
 * are counted from 1 in their names but from 0 in the marks.
 */
#include "authoring/bluray/playlist.h"

#include "foundation/texts/format.h"
#include "media/bluray/ts_packet.h"

namespace {

// Most tables begin with the length of what follows.
void AddBlock(BigEndianTable& table, const BigEndianTable& block)
{
    table.Add32(uint32_t(block.GetSize()));
    table.Add(block);
}

BigEndianTable MakeSettings()
{
    BigEndianTable table;
    table.Add16(1); // from the first clip to the last
    table.AddZeros(10);
    table.Add16(0x2000); // sounds of menus may be mixed into lossless sound
    return table;
}

// The 9 and the 5 are the lengths of what follows them: 1 + 2 + 6 bytes, then the format, which
// therefore must have exactly five bytes. A stream takes 16 bytes in all.
void AddStream(BigEndianTable& table, uint32_t number, std::initializer_list<uint8_t> format)
{
    constexpr uint32_t kOfTheClip = 1;
    table.Add8(9);
    table.Add8(kOfTheClip);
    table.Add16(number);
    table.AddZeros(6);
    table.Add8(5);
    table.Add({format.begin(), format.size()});
}

void AddItem(BigEndianTable& table, const BlurayClip& clip, size_t number)
{
    // Both lengths are fixed and have to change with the fields below. The streams take 2 + 1 + 1
    // + 10 bytes and two times 16, which is 46. The item takes 32 bytes before their length, 2 for
    // it and these 46, which is 80.
    constexpr uint32_t kLength = 80;
    constexpr uint32_t kStreamsLength = 46;
    table.Add16(kLength);
    table.AddText(LFormat("%05dM2TS", number));
    table.Add16(1); // not seamless
    table.Add8(0);
    table.Add32(clip.begin);
    table.Add32(clip.end);
    table.AddZeros(12);

    table.Add16(kStreamsLength);
    table.AddZeros(2);
    table.Add8(1); // of pictures
    table.Add8(1); // of sound
    table.AddZeros(10);
    AddStream(table, ts::kVideoPid, {0x1B, clip.video_format, 0, 0, 0}); // H.264
    AddStream(table, ts::kAudioPid, {0x80, 0x34, 'e', 'n', 'g'});        // LPCM, stereo, 96 kHz
}

BigEndianTable MakeItems(const std::vector<BlurayClip>& clips)
{
    BigEndianTable table;
    table.AddZeros(2);
    table.Add16(uint32_t(clips.size()));
    table.AddZeros(2);
    for (size_t i = 0; i < clips.size(); i++)
        AddItem(table, clips[i], i + 1);
    return table;
}

BigEndianTable MakeMarks(const std::vector<BlurayClip>& clips)
{
    constexpr uint32_t kChapter = 1;
    BigEndianTable table;
    uint32_t count = 0;
    // Room for the count, which is filled in after the loop, when it is known.
    table.AddZeros(2);
    for (size_t i = 0; i < clips.size(); i++) {
        for (const uint32_t time : clips[i].chapters) {
            table.Add16(kChapter);
            table.Add16(uint32_t(i));
            table.Add32(time);
            table.Add16(0xFFFF); // all streams
            table.AddZeros(4);
            count++;
        }
    }
    table.Set16(0, count);
    return table;
}

} // namespace

BigEndianTable MakePlaylist(const std::vector<BlurayClip>& clips)
{
    constexpr size_t kItemsPlace = 8;
    constexpr size_t kMarksPlace = 12;
    BigEndianTable table;
    table.AddZeros(40);
    table.SetText(0, "MPLS0100");
    AddBlock(table, MakeSettings());
    table.Set32(kItemsPlace, uint32_t(table.GetSize()));
    AddBlock(table, MakeItems(clips));
    table.Set32(kMarksPlace, uint32_t(table.GetSize()));
    AddBlock(table, MakeMarks(clips));
    return table;
}
