#pragma once

#include "media/bluray/bluray_clip.h"
#include "media/bluray/clip_information.h"
#include "media/bluray/ts_packet.h"
#include "media/output/container_writer.h"
#include "media/output/output_file_sink.h"
#include "video/settings/video_output_settings.h"

// Writes a transport stream. For a Blu-ray disc it is a clip, of H.264 and LPCM, with its clip information beside it;
// otherwise it has MPEG-2 pictures and AC-3.
//
// Each packet has its moment on the way to the player. Half a second before it is decoded a picture sets out.
class TsMuxer : public ContainerWriter {
public:
    // The clip, if given, is filled in at the end.
    TsMuxer(OutputFileSink& sink, const std::string& path, const VideoOutputSettings& settings, BlurayClip* clip);

    bool WritePacket(const EncodedPacket& packet, int stream) override;
    bool Finish() override;

private:
    void WaitUntil(int64_t clock);
    void MakeRoomForStart();
    void AddTables();
    void AddClockWhenDue();
    void AddPicture(const EncodedPacket& packet, int64_t time, int64_t decoding_time);
    void AddSound(const EncodedPacket& packet, int64_t time);
    void AddData(
        const EncodedPacket& packet, std::span<const uint8_t> times, uint8_t kind, uint16_t pid, uint8_t& counter);
    void Add(const ts::Packet& packet);
    bool WriteOut();
    void WriteClipInformation();

    OutputFileSink& m_sink;
    const std::string m_path;
    const VideoOutputSettings::M2ts m_settings;
    BlurayClip* const m_clip;
    const int64_t m_start; // of the film, as a time stamp

    std::vector<uint8_t> m_bytes; // that go to the file together
    std::vector<uint8_t> m_data;  // one picture or piece of sound with its header
    uint32_t m_packet_count = 0;
    int64_t m_clock = -1; // of the next packet, which only grows
    int64_t m_next_clock_packet = 0;
    int64_t m_last_tables = 0; // when they were last sent, as a time stamp
    uint8_t m_table_counter = 0;
    uint8_t m_video_counter = 1;
    uint8_t m_audio_counter = 1;

    LRational m_time_base = {1, 25};  // of the pictures
    int64_t m_last_picture = 0;       // when it is shown, in steps of the time base
    int64_t m_last_time = 0;          // of the picture or sound that comes last, as a time stamp
    int64_t m_last_decoding_time = 0; // of the last packet
    std::vector<ClipInformation::KeyFrame> m_key_frames;
    std::vector<uint32_t> m_chapters;
};
