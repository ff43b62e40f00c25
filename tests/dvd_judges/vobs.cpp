#include "vobs.h"

#include <algorithm>
#include <cstdio>

#include <dvdread/nav_read.h>

namespace {

constexpr uint32_t sector_size = 2048;

struct Packet {
    uint8_t id = 0;        // of the stream, as in the start code
    uint8_t substream = 0; // in private streams
    const uint8_t* data = nullptr;
    size_t size = 0;
    int64_t presented = -1, decoded = -1; // 90 kHz
};

bool is_start_code(const uint8_t* at)
{
    return at[0] == 0 && at[1] == 0 && at[2] == 1;
}

int64_t time_stamp(const uint8_t* at)
{
    return int64_t(at[0] >> 1 & 7) << 30 | at[1] << 22 | (at[2] >> 1) << 15 | at[3] << 7 | at[4] >> 1;
}

uint64_t pack_clock(const uint8_t* pack)
{
    return uint64_t(pack[4] >> 3 & 7) << 30 | uint64_t(pack[4] & 3) << 28 | pack[5] << 20 | (pack[6] >> 3) << 15 |
           (pack[6] & 3) << 13 | pack[7] << 5 | pack[8] >> 3;
}

bool is_private(uint8_t id)
{
    return id == 0xbd || id == 0xbf;
}

// Takes the packets of a pack apart. False when they do not fill it as they should.
bool read_packets(const uint8_t* pack, std::vector<Packet>& packets)
{
    const uint8_t* const end = pack + sector_size;
    const uint8_t* at = pack + 14 + (pack[13] & 7);
    while (end - at >= 6) {
        if (!is_start_code(at))
            return std::all_of(at, end, [](uint8_t byte) { return byte == 0; });
        Packet packet;
        packet.id = at[3];
        packet.data = at + 6;
        packet.size = at[4] << 8 | at[5];
        at = packet.data + packet.size;
        if (at > end)
            return false;
        const bool has_header = packet.id == 0xbd || packet.id >= 0xc0;
        if (has_header) {
            const size_t header = packet.size >= 3 ? 3u + packet.data[2] : SIZE_MAX;
            if (header > packet.size)
                return false;
            if ((packet.data[1] & 0x80) && packet.data[2] >= 5)
                packet.presented = packet.decoded = time_stamp(packet.data + 3);
            if ((packet.data[1] & 0x40) && packet.data[2] >= 10)
                packet.decoded = time_stamp(packet.data + 8);
            packet.data += header;
            packet.size -= header;
        }
        if (is_private(packet.id) && packet.size > 0)
            packet.substream = packet.data[0];
        packets.push_back(packet);
    }
    return true;
}

AudioSeen read_audio(uint8_t stream, const Packet& packet)
{
    static constexpr int rates[] = {48000, 44100, 32000, 0};
    AudioSeen seen;
    const uint8_t* data = packet.data;
    if (stream >= 0x80 && stream < 0x88 && packet.size > 4) { // AC-3: the header tells where a frame begins
        const size_t frame = 3 + (data[2] << 8 | data[3]);
        if (frame + 8 > packet.size || data[frame] != 0x0b || data[frame + 1] != 0x77)
            return seen;
        static constexpr int channels[] = {2, 1, 2, 3, 3, 4, 4, 5};
        const int mode = data[frame + 6] >> 5;
        const int bits_before_lfe = 3 + ((mode & 1) && mode != 1 ? 2 : 0) + (mode & 4 ? 2 : 0) + (mode == 2 ? 2 : 0);
        const int low = (data[frame + 6] << 8 | data[frame + 7]) >> (15 - bits_before_lfe) & 1;
        seen.channels = channels[mode] + low;
        seen.sample_rate = rates[data[frame + 4] >> 6];
    } else if (stream >= 0xa0 && stream < 0xa8 && packet.size > 6) {
        seen.channels = (data[5] & 7) + 1;
        seen.sample_rate = data[5] >> 4 & 3 ? 96000 : 48000;
    } else if (stream >= 0xc0 && stream < 0xe0 && packet.size > 4 && data[0] == 0xff && data[1] >= 0xe0) {
        static constexpr int mpeg_rates[] = {44100, 48000, 32000, 0};
        seen.channels = data[3] >> 6 == 3 ? 1 : 2;
        seen.sample_rate = mpeg_rates[data[2] >> 2 & 3];
    }
    return seen;
}

} // namespace

Vobs::Vobs(std::vector<const DiscFile*> files) : files_(std::move(files))
{
    for (const DiscFile* file : files_)
        sectors_ += file->sectors();
}

std::string Vobs::file_at(uint32_t sector) const
{
    for (const DiscFile* file : files_) {
        if (sector < file->sectors())
            return file->name;
        sector -= file->sectors();
    }
    return files_.empty() ? "VOB" : files_.back()->name;
}

const Unit* Vobs::unit_at(uint32_t sector) const
{
    const auto found = std::lower_bound(
        units.begin(), units.end(), sector, [](const Unit& unit, uint32_t at) { return unit.first < at; });
    return found != units.end() && found->first == sector ? &*found : nullptr;
}

bool Vobs::has_stream(uint8_t stream, uint32_t first, uint32_t last) const
{
    const auto begin = streams_.begin() + std::min<size_t>(first, streams_.size());
    const auto end = streams_.begin() + std::min<size_t>(size_t(last) + 1, streams_.size());
    return std::find(begin, end, stream) != end;
}

void Vobs::scan(const Defect& defect)
{
    streams_.reserve(sectors_);
    std::vector<uint8_t> buffer(512 * sector_size);
    for (const DiscFile* file : files_) {
        for (uint64_t at = 0; at < file->size;) {
            const size_t got = Disc::read(*file, at, buffer.data(), buffer.size());
            if (got == 0) {
                defect(file->name, streams_.size(), "readable bytes", std::to_string(file->size), std::to_string(at));
                break;
            }
            for (size_t pack = 0; pack + sector_size <= got; pack += sector_size) {
                streams_.push_back(0);
                scan_pack(&buffer[pack], streams_.size() - 1, defect);
            }
            at += got;
        }
        if (file->size % sector_size)
            defect(file->name, streams_.size(), "bytes after the last whole sector",
                std::to_string(file->size % sector_size), "0");
    }
    find_runs();
}

void Vobs::scan_pack(const uint8_t* pack, uint32_t sector, const Defect& defect)
{
    const auto report = [&](const char* field, const std::string& says, const std::string& is) {
        defect(file_at(sector), sector, field, says, is);
    };
    std::vector<Packet> packets;
    if (!is_start_code(pack) || pack[3] != 0xba || pack[4] >> 6 != 1) {
        report("pack header", "something else", "a pack of MPEG-2");
        return;
    }
    if (!read_packets(pack, packets) || packets.empty()) {
        report("packets", "a length that does not fit", "2048 bytes");
        return;
    }

    const uint64_t clock = pack_clock(pack);
    const Packet* pci = nullptr;
    const Packet* dsi = nullptr;
    for (const Packet& packet : packets) {
        if (packet.id == 0xbf && packet.substream == 0 && packet.size >= PCI_BYTES)
            pci = &packet;
        if (packet.id == 0xbf && packet.substream == 1 && packet.size >= DSI_BYTES)
            dsi = &packet;
    }
    if (pci && dsi) {
        Unit unit;
        unit.first = sector;
        unit.clock = clock;
        navRead_PCI(&unit.pci, const_cast<uint8_t*>(pci->data + 1));
        navRead_DSI(&unit.dsi, const_cast<uint8_t*>(dsi->data + 1));
        if (units.empty() || units.back().vob() != unit.vob())
            last_clock_ = 0;
        units.push_back(unit);
        streams_[sector] = navigation;
        picture_ = BeforePicture;
        code_ = 0xffffffff;
    } else if (units.empty()) {
        report("first pack", "no navigation pack", "a navigation pack");
        return;
    }
    units.back().last = sector;
    if (clock <= last_clock_ && last_clock_ != 0)
        report("system clock", std::to_string(clock), "more than " + std::to_string(last_clock_));
    last_clock_ = clock;

    for (const Packet& packet : packets) {
        if (packet.id != 0xbd && packet.id < 0xc0)
            continue;
        const uint8_t stream = packet.id == 0xbd ? packet.substream : packet.id;
        streams_[sector] = stream;
        if (packet.decoded >= 0 && uint64_t(packet.decoded) < clock)
            report(
                "decoding time", std::to_string(packet.decoded), "at least the system clock, " + std::to_string(clock));
        if (stream == video) {
            Unit& unit = units.back();
            if (unit.first_picture_time < 0)
                unit.first_picture_time = packet.presented;
            scan_video(packet.data, packet.size, sector);
            last_video_sector_ = sector;
        } else if (stream >= 0x80 && !audio[stream].channels) {
            audio[stream] = read_audio(stream, packet);
        }
    }
}

// Reads the sequence header, and finds the end of the unit's first picture. What follows that isn't looked at.
void Vobs::scan_video(const uint8_t* data, size_t size, uint32_t sector)
{
    if (picture_ == PictureEnded)
        return;
    for (size_t i = 0; i < size; i++) {
        code_ = code_ << 8 | data[i];
        if (code_ >> 8 != 1)
            continue;
        const uint8_t kind = code_ & 0xff;
        const bool ends_picture = kind == 0x00 || kind >= 0xb3;
        if (picture_ == InPicture && ends_picture && kind != 0xb5) {
            picture_ = PictureEnded;
            units.back().first_picture_end = i >= 4 ? sector : last_video_sector_;
            return;
        } else if (kind == 0x00) {
            picture_ = InPicture;
        } else if (kind == 0xb3 && i + 4 < size) {
            video_seen.width = data[i + 1] << 4 | data[i + 2] >> 4;
            video_seen.height = (data[i + 2] & 15) << 8 | data[i + 3];
            video_seen.aspect = data[i + 4] >> 4;
            video_seen.frame_rate = data[i + 4] & 15;
        } else if (kind == 0xb5) {
            video_seen.mpeg2 = true;
        }
    }
    if (picture_ == InPicture)
        units.back().first_picture_end = sector;
}

void Vobs::find_runs()
{
    for (size_t i = 0; i < units.size(); i++) {
        const bool same_vob = !runs.empty() && runs.back().vob == units[i].vob();
        if (!same_vob || runs.back().cell != units[i].cell())
            runs.push_back({units[i].vob(), units[i].cell(), i, i, same_vob ? runs.back().vob_first_unit : i, i});
        runs.back().last_unit = runs.back().vob_last_unit = i;
    }
    for (size_t i = runs.size(); i-- > 1;)
        if (runs[i - 1].vob == runs[i].vob)
            runs[i - 1].vob_last_unit = runs[i].vob_last_unit;
}
