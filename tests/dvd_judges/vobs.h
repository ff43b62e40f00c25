// What is really in the VOBs of a title set or menu: packs, navigation packs, streams and times.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include <dvdread/nav_types.h>

#include "disc.h"

// A video object unit: a navigation pack and the half second or so of programme that follows it.
struct Unit {
    uint32_t first = 0, last = 0; // sectors, counted from the start of the VOBs
    uint64_t clock = 0;           // system clock reference of the navigation pack, 90 kHz
    pci_t pci;
    dsi_t dsi;
    int64_t first_picture_time = -1; // presentation time of the first picture in the stream, 90 kHz
    uint32_t first_picture_end = 0;  // the sector in which that picture ends

    int vob() const { return dsi.dsi_gi.vobu_vob_idn; }
    int cell() const { return dsi.dsi_gi.vobu_c_idn; }
    uint32_t start() const { return pci.pci_gi.vobu_s_ptm; }
    uint32_t end() const { return pci.pci_gi.vobu_e_ptm; }
    double seconds() const { return int32_t(end() - start()) / 90000.0; }
};

// The units of one cell that lie together.
struct CellRun {
    int vob, cell;
    size_t first_unit, last_unit;
    size_t vob_first_unit, vob_last_unit; // of the whole VOB
};

struct VideoSeen {
    int width = 0, height = 0;
    int aspect = 0;     // as in the sequence header: 2 is 4:3, 3 is 16:9
    int frame_rate = 0; // as in the sequence header: 3 is 25, 4 is 30000/1001
    bool mpeg2 = false;
};

struct AudioSeen {
    int channels = 0; // 0: not known
    int sample_rate = 0;
};

class Vobs {
public:
    using Defect = std::function<void(const std::string& file, uint32_t sector, const std::string& field,
        const std::string& says, const std::string& is)>;

    // Stream numbers: 0xe0 video, 0x20 to 0x3f sub-picture, 0x80 AC-3, 0x88 DTS, 0xa0 PCM, 0xc0 MPEG sound.
    static constexpr uint8_t video = 0xe0, navigation = 0xbf;

    explicit Vobs(std::vector<const DiscFile*> files);

    void scan(const Defect& defect);

    uint32_t sectors() const { return sectors_; }
    std::string file_at(uint32_t sector) const;
    uint8_t stream_at(uint32_t sector) const { return sector < streams_.size() ? streams_[sector] : 0; }
    const Unit* unit_at(uint32_t sector) const; // the one that begins there
    bool has_stream(uint8_t stream, uint32_t first = 0, uint32_t last = UINT32_MAX) const;

    std::vector<Unit> units;
    std::vector<CellRun> runs;
    std::map<uint8_t, AudioSeen> audio;
    VideoSeen video_seen;

private:
    void scan_pack(const uint8_t* pack, uint32_t sector, const Defect& defect);
    void scan_video(const uint8_t* data, size_t size, uint32_t sector);
    void find_runs();

    std::vector<const DiscFile*> files_;
    uint32_t sectors_ = 0;
    std::vector<uint8_t> streams_; // of each sector

    uint64_t last_clock_ = 0;
    enum { BeforePicture, InPicture, PictureEnded } picture_ = BeforePicture;
    uint32_t last_video_sector_ = 0;
    uint32_t code_ = 0xffffffff; // the last four bytes of video
};
