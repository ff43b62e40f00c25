#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The disc in the simulated recorder. It lies in a folder: "disc.txt" tells what it is and what is on it, "disc.img"
// holds its data blocks of 2048 bytes, "disc.audio" its audio blocks of 2352 and "disc.cdtext" its packs of texts. A
// test puts a disc in by writing these files, also while the program runs, and reads them afterwards. A file
// "tray-open" beside them is an open tray, and with a file "laptop" only a hand can close it. A file "forbidden" keeps
// the user from the drive, and with a file "unplugged" it is gone. With a file "reader" it can't write, and knows only
// what such drives do; with a file "adapter" it takes only 32 KB at a time; with a file "dvd-recorder" a Blu-ray disc
// is none to it. When the tray opens, a hand puts in the disc that lies in a folder "next", once, and what was there
// goes to a folder "before".
struct DiscType {
    const char* name;
    uint16_t profile; // as the recorder tells it
    int32_t capacity; // blocks
    bool is_cd;
    bool is_writable;
    bool is_erasable;
    bool is_overwritable; // any block at any time, instead of tracks one after the other
    bool grows = false;   // is formatted only as far as it was written to
};

struct Track {
    int32_t start = 0;
    int32_t length = 0;
    bool is_audio = false;
    int session = 1;
    bool ends_unreadable = false; // as the last two blocks of a CD's data track that was written on its own
    int32_t pause = 0;            // blocks before the start that players count down
    bool has_emphasis = false;    // sound with more treble, which players take back
    bool is_video = false;        // of a Video CD: blocks of 2324 bytes, which READ (10) refuses
};

class Disc {
public:
    // False when there is none.
    bool Load(const std::string& folder);
    void Save() const;

    const DiscType* type = nullptr;
    int32_t capacity = 0;
    int32_t room = 0;          // behind that, of which the disc tells nothing
    std::vector<Track> tracks; // closed ones
    bool is_complete = false;  // nothing can be added
    bool is_formatted = false; // matters for those that must be formatted before the first block
    int32_t formatted_to = -1; // of those that grow: the blocks behind can't be used yet; -1: all can
    bool is_protected = false; // against copies
    bool is_unclosed = false;  // the last session, of which the table of contents tells nothing then

    int32_t fail_at = -1;     // writing this block fails
    int lasts = -1;           // so often the first block can be written, which the recorder notices late; -1: for ever
    int32_t forgets = -1;     // this block comes back changed
    int32_t taken_at = -1;    // somebody takes the disc out when this block is read
    int32_t restarts_at = -1; // the recorder starts anew here, as after the computer's sleep, and once more
    int32_t stumbles_at = -1; // the cable loses the first answer for this block, and the recorder starts anew
    int32_t sleeps_at = -1;   // the computer sleeps before this block is written, and those right before it are lost
    bool in_one_go = false;   // erased the quick way: it can't stay open, which the recorder notices late
    int32_t scratch = -1;     // this block and those behind it cannot be read
    int32_t scratch_length = 1;
    int32_t crackles = -1; // the sound of this block is noise, unless it is read as players hear it
    int32_t packets = 0;   // blocks of data that were written at a time, with a seam behind them that no drive reads
    int32_t seam = 7;      // its blocks: in other numbers it is sound, as between the data of old games
    bool counts_packets = false; // tells how much fits in packets until something else is chosen, as after a DVD
    int speed = 0;               // blocks a second; 0: as fast as they come
    int shift = 0;               // frames of sound that come back late, or early when negative, as from real drives

    bool refuses_speed = false; // can't be told how fast to write
    bool hides_lead_in = false; // doesn't tell where it begins, so that no texts can be written there
    bool refuses_texts = false; // can't write them
    bool hides_texts = false;   // can't read them
    bool hides_tracks = false;  // its list of tracks is scratched
    bool hides_start = false;   // what lies before the first track cannot be read, as in some drives
    bool bare_sound = false;    // reads sound only as it lies there, and hides no scratches
    bool lists_ends = false;    // names only the first and last of several tracks, as some drives do of DVDs

    bool IsBlank() const { return tracks.empty() && !is_complete; }
    int SessionCount() const { return tracks.empty() ? 0 : tracks.back().session; }
    int32_t NextWritable() const;
    bool HasSeamIn(const Track& track, int32_t block, int32_t count) const;

    bool Write(int32_t block, const void* data, int32_t count, bool is_audio);
    void Read(int32_t block, void* data, int32_t count, bool is_audio) const; // zeros where nothing was written
    void WriteText(const std::vector<uint8_t>& lead_in);                      // six bits in each byte, again and again
    void Erase(bool everything);

private:
    std::string m_folder;
};

const DiscType* FindDiscType(const std::string& name);
