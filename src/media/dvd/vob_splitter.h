#pragma once

#include "media/dvd/dvd_program_stream_writer.h"
#include "media/dvd/vobu_table.h"

// FFmpeg can write the film of a DVD, too: as one stream of packs, with empty navigation packs. This fills them in,
// notes the VOBUs for the author of the disc, and cuts the stream into files.
class VobSplitter {
public:
    VobSplitter(OutputFileSink& sink, const std::string& first_path, const DvdProgramStreamWriter::Names& names,
        LRational time_base, VobuTable& vobus);

    // So that tests needn't write gigabytes.
    void SetLargestFile(int64_t byte_count) { m_largest_file = byte_count; }

    bool OnOutputWrite(const uint8_t* bytes, size_t count); // they needn't be whole packs
    bool Finish();

private:
    void TakePack();
    void NotePictures(VobuTableEntry& vobu);
    void FillNavPack(const VobuTableEntry& vobu, bool is_last);
    bool CloseVobu(bool is_last);
    bool WriteSplit(std::span<const uint8_t> packs);

    OutputFileSink& m_sink;
    const std::string m_folder;
    const DvdProgramStreamWriter::Names m_names;
    const LRational m_time_base;
    VobuTable& m_vobus;
    int64_t m_largest_file = 0x3FFFF800; // the most that players read
    int m_part = 1;

    dvd::Pack m_pack;
    size_t m_pack_size = 0;       // that has come so far
    std::vector<uint8_t> m_packs; // of the last VOBU
    uint64_t m_position = 0;      // in the title, behind them
    int64_t m_pictures = 0;       // in the title, up to the last VOBU
    int64_t m_new_pictures = 0;   // in the last one
};
