#pragma once

#include "simulated_burner/disc.h"

#include <chrono>
#include <cstdint>
#include <string>
#include <vector>

extern int g_seconds_asleep; // so long the computer has slept while discs were written

struct Sense {
    uint8_t key = 0;
    uint8_t asc = 0;
    uint8_t ascq = 0;
    explicit operator bool() const { return key; }
};

constexpr Sense kNoAnswer{0xff}; // the connection broke down

// A recorder for CD, DVD and Blu-ray that answers SCSI multimedia commands like a real one.
class Recorder {
public:
    explicit Recorder(std::string folder) : m_folder(std::move(folder)) {}

    // data: what the command sends, or room for its answer (filled from the front; the count is given back).
    Sense Execute(const uint8_t* command, uint8_t* data, size_t size, size_t& answered);

private:
    using Answer = std::vector<uint8_t>;

    bool Knows(uint16_t profile) const; // the kind of disc
    void LookAtDisc();
    void SaveDisc();
    Sense Inquiry(Answer& out);
    Sense ModeSense(const uint8_t* command, Answer& out);
    Sense GetConfiguration(const uint8_t* command, Answer& out);
    Sense ReadDiscInformation(Answer& out);
    Sense ReadTrackInformation(const uint8_t* command, Answer& out);
    Sense ReadToc(const uint8_t* command, Answer& out);
    Sense ReadDiscStructure(const uint8_t* command, Answer& out);
    Sense ReadFormatCapacities(Answer& out);
    Sense GetPerformance(const uint8_t* command, Answer& out);
    Sense ReadBlocks(int32_t block, int32_t count, bool is_audio, uint8_t* data, size_t size, size_t& answered);
    Sense Write(int32_t block, int32_t count, const uint8_t* data, size_t size);
    Sense TakeCueSheet(const uint8_t* data, size_t size);
    Sense WriteByCueSheet(int32_t block, int32_t count, const uint8_t* data, size_t block_size);
    Sense Flush();
    int32_t NextWritable() const;
    bool EndsByParameters() const;
    bool LeavesRoomForSessions() const; // by the write parameters
    Sense StartStop(const uint8_t* command);
    void ChangeDisc();
    Sense CloseTrack(const uint8_t* command);
    Sense Blank(const uint8_t* command);
    Sense Format();
    bool IsFormattedTo(int32_t block, int32_t end); // or is now, while the disc grows
    void CloseOpenTrack();
    void KeepSpeed(int32_t count);
    int32_t BlocksInBuffer() const;
    int32_t LeadOut() const;

    std::string m_folder;
    Disc m_disc;
    bool m_has_disc = false;
    bool m_disc_changed = false;
    bool m_is_locked = false; // the door
    std::string m_disc_identity;
    uint8_t m_write_parameters[52] = {};
    bool m_writing_session_at_once = false;

    // What the cue sheet has announced, how far it has been written, and the texts in the lead-in.
    std::vector<Track> m_cue_sheet;
    int32_t m_written_to = 0;
    std::vector<uint8_t> m_lead_in;

    bool m_has_failed = false; // to write what is in its buffer
    bool m_has_restarted = false;

    bool m_is_growing = false; // from the format command until the session is closed

    // The track being written, and whether another one may follow it in the same session.
    bool m_track_is_open = false;
    bool m_session_is_open = false;
    Track m_open_track;

    std::chrono::steady_clock::time_point m_written_until; // when the recorder will have written what it was given
};
