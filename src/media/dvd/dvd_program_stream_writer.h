#pragma once

#include "media/dvd/nav_pack.h"
#include "media/output/container_writer.h"
#include "media/output/output_file_sink.h"

#include <deque>
#include <string>
#include <vector>

// Writes the VOB files of a DVD: MPEG-2 pictures, AC-3 sound and sub-pictures in packs of 2048 bytes.
//
// Each pack carries the moment when it goes to the player. It leaves as soon as the player's buffer has room.
class DvdProgramStreamWriter : public ContainerWriter {
public:
    struct Names {
        int32_t vob_number = 1;
        std::string mask; // names the parts of a long film by number and part; a film without it has one file

        bool HasParts() const { return mask.find('%') != std::string::npos; }
        bool StartPart(OutputFileSink& sink, const std::string& folder, int part) const;
    };

    // The sink's first file has been opened by whoever made it; further ones lie beside it.
    DvdProgramStreamWriter(OutputFileSink& sink, const std::string& first_path, const Names& names);

    // So that tests needn't write gigabytes.
    void SetLargestFile(int64_t byte_count) { m_largest_file = byte_count; }

    bool WritePacket(const EncodedPacket& packet, int stream) override;
    bool Finish() override;

private:
    // Data that waits until it fills a pack, and where in it pictures end or sounds begin.
    struct Picture {
        size_t end;
        int64_t decoding_time; // 90,000ths
        bool is_reference;
    };
    struct Sound {
        size_t start;
        int64_t time;
    };

    void WritePicture(const EncodedPacket& packet);
    void WriteSound(const EncodedPacket& packet);
    void WriteSubPicture(const EncodedPacket& packet, int number);

    void WriteVideoPack(dvd::PacketHeader header, size_t byte_count);
    void WriteAudioPack();
    void AddPack(const dvd::PacketHeader& header, std::span<const uint8_t> data);
    void WaitUntilDue(int64_t time);
    void WaitForRoom(size_t byte_count);

    void OpenVobu();
    void CloseVobu(int64_t end_time);
    void CloseFile(int64_t end_time);

    OutputFileSink& m_sink;
    const std::string m_folder;
    const Names m_names;
    int64_t m_largest_file = 1'070'000'000;
    int m_part = 1;

    int64_t m_clock = 0;                                // of the next pack
    std::deque<std::pair<int64_t, size_t>> m_in_player; // decoding times and bytes in the player's buffer
    size_t m_bytes_in_player = 0;

    dvd::Vobu m_vobu;
    std::vector<uint8_t> m_packs;     // of the open VOBU, which begins with room for its navigation pack
    size_t m_references = 0;          // that have ended in it
    std::vector<int64_t> m_nav_packs; // where they lie in the current file

    LRational m_time_base = {1, 25};
    int64_t m_pictures = 0;
    int64_t m_last_time = 0; // when the last picture is shown that came so far, in its own steps
    int64_t m_last_decoding_time = 0;
    std::vector<uint8_t> m_video;
    std::deque<Picture> m_waiting_pictures;
    std::vector<uint8_t> m_audio;
    std::deque<Sound> m_waiting_sounds;
    bool m_has_video = false; // in the film so far
    bool m_has_audio = false;
};
