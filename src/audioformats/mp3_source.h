#pragma once

#include "audioformats/mp3_decoder.h"
#include "audioformats/mp3_frames.h"
#include "sound/seekable_source.h"

#include <memory>
#include <string>
#include <vector>

// The sound of an MP3 file. Its length is exact when the file tells it or has a constant bit rate; else it is guessed
// from the first frames and becomes better while the file is read, unless all frames are counted at once (scan_all).
// What an encoder has put before and behind the sound is left out.
class LMP3FileSource : public LSeekableSource {
public:
    LMP3FileSource(const std::string& path, bool scan_all);
    LMP3FileSource(LFile file, bool scan_all); // from where the file stands

    bool IsVariableBitRate() const { return m_is_variable; }
    bool IsLengthExact() const { return m_is_count_exact; }
    bool ChangesFormat() const { return m_changes_format; } // other recordings are joined to it, which aren't read

    LSoundTime GetLength() const override;
    bool HasGaps() const override { return m_has_gaps; }

private:
    // What encoders write into a first frame that has no sound.
    struct Tag {
        bool is_there = false;
        bool is_variable = false;
        int64_t frame_count = 0; // like the size, 0 when it isn't told
        int64_t size = 0;        // in bytes, from this frame on
        int delay = 0;           // samples before and behind the sound
        int padding = 0;
    };

    void Open(bool scan_all);
    Tag ReadTag(const LMP3Frame& frame);
    bool IsPlausible(const Tag& tag) const;
    bool IsWholeFile(const Tag& tag, const LMP3Frame& first);
    void EstimateFromFirstFrames(const LMP3Frame& first);
    bool IsSteady();
    void CountFrames();
    void SkipUndecodableStart();

    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override;
    bool Load(int64_t number);
    void GoTo(int64_t number);
    bool ReadNextFrame(bool decode);
    bool IsOverASecond(int64_t start, int64_t end) const;
    bool IsForeign(int64_t start, int64_t end);
    bool IsHole(int64_t start, int64_t end);
    void EstimateAgain();

    LMP3FileWindow m_window;
    bool m_is_variable = false;
    bool m_changes_format = false;
    bool m_has_gaps = false;
    LMP3FrameHeader m_kind;
    int64_t m_delay = 0;
    int64_t m_padding = 0;
    std::unique_ptr<LMP3DecoderState> m_decoder;

    // Frames are numbered from the first one with sound on. Some at the start may not be decodable, because the stream
    // was cut out of a longer one; the sound begins behind them.
    int64_t m_audio_start = 0; // in the file
    int64_t m_undecodable = 0;
    int64_t m_frame_count = 0;
    bool m_is_count_exact = false;
    int64_t m_next_estimate = 0;   // made at this frame
    double m_frame_size = 0;       // on average
    int m_constant_rate = 0;       // what all frames have had until now, or 0
    std::vector<int64_t> m_places; // of some frames that have been seen

    int64_t m_next = 0; // the frame that is read next, and where it is looked for
    int64_t m_next_place = 0;
    int64_t m_loaded = -1;      // the frame whose samples are here
    bool m_is_complete = false; // it had all the data that it needs
    std::vector<float> m_samples;
};

LSoundSource LOpenMP3Source(const std::string& path, bool scan_all);

// By its name and its content: many programs call everything ".mp3" that they download.
bool LIsMP3File(const std::string& path);
