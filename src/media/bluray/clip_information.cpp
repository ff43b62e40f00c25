#include "media/bluray/clip_information.h"

#include "foundation/big_endian.h"
#include "foundation/files/file.h"
#include "foundation/files/folder_iterator.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "media/bluray/ts_packet.h"

#include <optional>

namespace {

constexpr uint8_t kH264 = 0x1B;
constexpr uint8_t kLpcm = 0x80;

// Each table begins with the length of what follows.
void AddTable(BigEndianTable& file, const BigEndianTable& table)
{
    file.Add32(uint32_t(table.GetSize()));
    file.Add(table);
}

BigEndianTable DescribeClip(const ClipInformation& clip)
{
    BigEndianTable table;
    table.Add16(0);
    table.Add8(1); // a stream of pictures and sound
    table.Add8(1); // a film
    table.Add32(0);
    table.Add32(clip.bytes_per_second);
    table.Add32(clip.packet_count);
    table.AddZeros(128);
    table.Add16(30);
    table.Add8(0x80); // the next four bytes hold
    table.AddText("HDMV");
    table.AddZeros(25);
    return table;
}

BigEndianTable DescribeTimes(const ClipInformation& clip)
{
    BigEndianTable table;
    table.Add8(0);
    table.Add8(1); // one arrival clock, from the first packet on
    table.Add32(0);
    table.Add8(1); // one system clock
    table.Add8(0);
    table.Add16(ts::kClockPid);
    table.Add32(0);
    table.Add32(clip.begin);
    table.Add32(clip.end);
    return table;
}

BigEndianTable DescribeStreams(const ClipInformation& clip)
{
    constexpr uint8_t kCodingSize = 21;
    constexpr uint8_t kWide = 0x30; // high definition has no other shape
    constexpr uint8_t kStereo96kHz = 0x34;
    BigEndianTable table;
    table.Add8(0);
    table.Add8(1); // one program, from the first packet on
    table.Add32(0);
    table.Add16(ts::kPmtPid);
    table.Add8(2);
    table.Add8(0);

    table.Add16(ts::kVideoPid);
    table.Add8(kCodingSize);
    table.Add8(kH264);
    table.Add8(clip.video_format);
    table.Add8(kWide);
    table.AddZeros(kCodingSize - 3);

    table.Add16(ts::kAudioPid);
    table.Add8(kCodingSize);
    table.Add8(kLpcm);
    table.Add8(kStereo96kHz);
    table.AddText("eng");
    table.AddZeros(kCodingSize - 5);
    return table;
}

// The map of key frames tells the upper bits of times and packets only where they change.
BigEndianTable MapKeyFrames(const std::vector<ClipInformation::KeyFrame>& key_frames)
{
    constexpr uint64_t kPictures = 1;
    BigEndianTable coarse;
    BigEndianTable fine;
    for (size_t i = 0; i < key_frames.size(); i++) {
        const auto [time, packet] = key_frames[i];
        if (i == 0 || key_frames[i - 1].time >> 20 != time >> 20 || key_frames[i - 1].packet >> 17 != packet >> 17) {
            coarse.Add32(uint32_t(i << 14 | (time >> 19 & 0x3FFF)));
            coarse.Add32(packet);
        }
        fine.Add32(uint32_t((time >> 9 & 0x7FF) << 17 | (packet & 0x1FFFF)));
    }

    BigEndianTable table;
    table.Add16(1); // a map of key frames
    table.Add8(0);
    table.Add8(1); // of one stream
    table.Add16(ts::kVideoPid);
    const uint64_t counts = kPictures << 34 | coarse.GetSize() / 8 << 18 | key_frames.size();
    table.Add16(uint32_t(counts >> 32));
    table.Add32(uint32_t(counts));
    table.Add32(14); // where this stream's part begins, behind the kind of the map
    table.Add32(uint32_t(4 + coarse.GetSize()));
    table.Add(coarse);
    table.Add(fine);
    return table;
}

} // namespace

BigEndianTable ClipInformation::MakeFile() const
{
    constexpr size_t kPlaces = 8;
    BigEndianTable file;
    file.AddText("HDMV0100");
    file.AddZeros(32);
    AddTable(file, DescribeClip(*this));
    size_t place = kPlaces;
    for (const BigEndianTable& table : {DescribeTimes(*this), DescribeStreams(*this), MapKeyFrames(key_frames)}) {
        file.Set32(place, uint32_t(file.GetSize()));
        AddTable(file, table);
        place += 4;
    }
    file.Set32(place, uint32_t(file.GetSize()));
    AddTable(file, {}); // no marks
    return file;
}

uint8_t EncodeBlurayVideoFormat(LRational time_base)
{
    constexpr uint8_t kProgressive = 0x60;
    constexpr uint8_t kInterlaced = 0x40;
    const uint8_t rate = time_base == LRational{1001, 24'000}   ? 1
                         : time_base == LRational{1, 25}        ? 3
                         : time_base == LRational{1001, 30'000} ? 4
                                                                : 0;
    return (time_base.num * 25 > time_base.den ? kProgressive : kInterlaced) | rate;
}

// How long the clip is, as the file beside it tells. Nothing when that is none.
static std::optional<int64_t> ReadClipSize(const std::string& information)
{
    constexpr size_t kPacketCount = 56;
    constexpr int64_t kPacketSize = 192;
    LFile file = LOpenToRead(information);
    std::string head(kPacketCount + 4, '\0');
    if (!file.IsOpen() || file.Read(head.data(), head.size()) != head.size() || !head.starts_with("HDMV"))
        return {};
    return ReadBig32(&head[kPacketCount]) * kPacketSize;
}

static bool IsShorter(const std::string& clip, int64_t told_size)
{
    constexpr int64_t kLittle = 1 << 20; // less than a second: not every program counts to the last packet
    const int64_t size = LOpenToRead(clip).Size(); // 0 on some shares
    return size > 0 && size + kLittle < told_size;
}

std::string FindCutBlurayClip(const std::string& information)
{
    // Programs leave their own files beside them, such as "00001.clpi.bak" and "00001.MTS.modd".
    const std::string title = LGetFileTitle(information), extension = LStrToLower(LGetFileExtension(information));
    if (extension != ".clpi" && extension != ".cpi")
        return {};
    const std::optional<int64_t> told_size = ReadClipSize(information);
    if (!told_size)
        return {};

    const std::string folder = LGetFolderFromPath(LGetFolderFromPath(information));
    LFolderIterator stream;
    const std::string streams = // in small letters on some discs
        stream.Open(folder, "STREAM") ? stream.Path() : LMakePath(folder, "STREAM");
    if (!stream.Open(streams, title + ".m2ts") && !stream.Open(streams, title + ".mts")) // of camcorders
        return LMakePath(streams, title + ".m2ts");
    return IsShorter(stream.Path(), *told_size) ? stream.Path() : std::string();
}

bool IsBlurayClipCut(const std::string& clip)
{
    const std::string streams = LGetFolderFromPath(clip), title = LGetFileTitle(clip);
    LFolderIterator information;
    if (LCompareNoCase(LGetFileNameFromPath(streams), "STREAM") != 0 ||
        !information.Open(LGetFolderFromPath(streams), "CLIPINF"))
        return false;
    const std::string folder = information.Path();
    if (!information.Open(folder, title + ".clpi") && !information.Open(folder, title + ".cpi"))
        return false;
    const std::optional<int64_t> told_size = ReadClipSize(information.Path());
    return told_size && IsShorter(clip, *told_size);
}
