#pragma once

#include "media/reader/film_clock.h"
#include "media/reader/key_pictures.h"
#include "media/reader/packet_gaps.h"

#include <optional>
#include <string>

struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct AVRational;
struct AVStream;

// An open film or sound file, of which one stream is read. Pictures and sound have a reader each: neither waits for the
// other, and nothing piles up that only one of them takes. Times of the film are milliseconds from its first picture
// on.
class FFmpegReader {
public:
    FFmpegReader() = default;
    ~FFmpegReader();
    FFmpegReader(const FFmpegReader&) = delete;
    FFmpegReader& operator=(const FFmpegReader&) = delete;

    // False for what is neither film nor sound, such as photos, and for lists that name other files.
    bool Open(const std::string& path);

    AVStream* GetVideoStream() const { return m_video; } // null without one; covers of songs don't count
    AVStream* FindAudioStream(int selector) const;       // -1: the best; else a stream's id, else its place among them
    bool IsRecording() const;                            // of a broadcast: others may be joined to it
    bool IsProtected() const; // only the seller's own program can show it; some say so only with their first packet
    int GetRotation() const;  // 0, 90, 180 or 270 degrees
    double GetFrameRate() const;
    bool HasPictureTimes() const; // false when the file tells only when pictures are decoded
    bool HasRunUp() const;        // the file's times leave room for what an encoder puts before the sound
    AVRational GetPixelAspect(AVFrame& picture) const;
    double GetShape() const; // width to height on the screen

    int64_t GetStartMs() const { return m_start / 1000; } // of the film, on the file's own clock

    // As the file states it. Recordings don't: their length has to be measured.
    std::optional<int64_t> GetStreamDurationMs(const AVStream& stream) const;

    // Packets of this stream are read from now on.
    void Follow(const AVStream& stream);
    void FindMissingTimes(); // of packets that tell only when they are decoded

    enum class Result {
        Packet,
        Other, // what came belongs to another stream: a chance to hear of a cancel
        End,
        Failed, // the disc, the network or memory has failed, not the film
    };
    Result ReadPacket(AVPacket& packet);                                     // with times of the film
    const std::string& GetFailureReason() const { return m_failure_reason; } // when the file could not be read
    Result FailToRead(int error);                                            // also for whoever decodes what was read
    int64_t GetReachedTime() const { return m_reached / 1000; } // of the last packet, whichever stream's it was

    bool CanSeek() const;
    bool HasTimes() const;                                   // else pictures are counted
    double GetCountedTime() const { return m_counted_time; } // of the next picture after a seek then

    // The next packets come from a key frame at or before the time, or a little after it. False when that is
    // impossible.
    bool Seek(int64_t time);

    // A recording that has been read to its end shares what it has learnt about joints: later readers can go anywhere.
    void RememberJoints() const;

    // After that, when in such a recording another one begins whose pictures or sound are of another kind. Nothing can
    // read them together. The stream followed was over at `end`.
    std::optional<int64_t> FindForeignPart(int64_t end) const;

    // When the film has been measured: whether a part of a broadcast is only for those who have paid for it.
    bool HasEncryptedPart() const;

    // When the film has been measured: whether a part is missing inside. Of recordings any second is noticed, of others
    // what is longer than a hundredth.
    bool HasHole() const;

    // Whether reading on leads from one time to a later one without passing a key frame, as the file's index tells.
    // Without times no other way leads there.
    bool IsSameGroup(int64_t from, int64_t to) const;

private:
    bool IsFlash() const;
    bool IsMatroska() const;
    bool TakeLengthOfFlash();
    void ChooseStreams();
    void StartClock();
    bool GoesOnAt(int64_t position) const;
    int64_t GetBytesOfHalfASecond() const;
    bool HasEmptyPicture() const;
    bool HasLostEndInside(const std::vector<std::string>& files) const;
    std::optional<int64_t> GetStatedDuration() const; // in microseconds
    void DropDamagedTimes(AVPacket& packet, const AVStream& stream) const;
    bool IsTorn(const AVPacket& packet);
    bool SeekByTime(int64_t time);
    bool SeekByHalves(int64_t time);
    std::optional<int64_t> FindTimeAfter(int64_t position, int64_t end, int64_t offset);
    int64_t ToStreamTime(int64_t milliseconds, const AVStream& stream) const; // on the file's own clock
    KeyPictures::Place FindKeyPicture(int64_t time) const;

    std::string m_path;
    AVFormatContext* m_file = nullptr;
    AVStream* m_video = nullptr;
    AVStream* m_audio = nullptr;
    int m_late_sound = -1; // the number of that stream, when it isn't there at the beginning
    const AVStream* m_followed = nullptr;
    int64_t m_file_start = 0;     // on the file's own clock, in microseconds
    int64_t m_start = 0;          // of the film, on the same clock
    int64_t m_latest = INT64_MAX; // that a packet can have, on the same clock
    int64_t m_size = 0;           // of several files that are read as one
    int64_t m_size_at_first = 0;  // also of a single one
    int64_t m_reached = 0;
    int64_t m_last_position = 0; // in the file, of the stream that is followed
    PacketGaps m_gaps;
    bool m_is_encrypted = false;
    int m_torn_packets = 0; // still to leave out after a seek
    FilmClock m_clock{{}};
    KeyPictures m_key_pictures; // of a file without times
    double m_counted_time = 0;
    bool m_knows_joints = false;
    std::string m_failure_reason;
};

int64_t FilmTimeMs(int64_t time, AVRational unit); // rounded up
