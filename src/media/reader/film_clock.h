#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <utility>
#include <vector>

// Gives the packets of a film times that go on without a jump, from 0 on, however its recordings were joined. Pictures,
// sound and the length of a film are all measured with this clock, so they agree. All times are microseconds.
class FilmClock {
public:
    struct Rules {
        std::optional<int64_t> start; // of the film, on the file's own clock; else its first packet tells
        bool isRecording = false;     // a jump forward is no pause, either
        int64_t stepBack = 10000000;  // how far decoding times may go back without being a jump
        int64_t mostReordered = 0;    // or by so many pictures, where it is told only when they are shown
        int lateStream = -1;          // isn't there at the beginning: it comes in where the others are
    };
    struct Packet {
        int stream;
        int64_t time; // when it is decoded, on the file's own clock
        int64_t duration;
        int64_t position; // in the file, or below 0
    };

    // What was recorded at one go.
    struct Part {
        int64_t offset;   // from the file's times to the film's
        int64_t begin;    // in the film
        int64_t position; // in the file
        int stream;       // whose packet begins there; those of others may lie a little before
    };

    explicit FilmClock(const Rules& rules) : m_rules(rules), m_parts{{-rules.start.value_or(0), 0, 0, -1}} {}

    // What to add to the packet's times. None when they are damaged: then it comes when it is its turn.
    std::optional<int64_t> GetOffset(const Packet& packet);
    // The same for one that is only decoded, as between two pieces of a film that was cut. Its time tells nothing.
    int64_t GetOffsetOfUnseen(int stream) const;
    void Seek(int64_t time); // the packets that follow come from there

    // Only what has been read is known, or what somebody knows from an earlier time.
    const std::vector<Part>& GetParts() const { return m_parts; }
    void SetParts(std::vector<Part> parts) { m_parts = std::move(parts); }
    size_t FindPartAt(int64_t time) const;

private:
    struct Stream {
        size_t part;
        int64_t last; // time in the film
        int64_t next;
    };

    bool IsFarFromBegin(const Packet& packet);
    void JoinOthers(int stream);
    bool IsJump(const Stream& stream, const Packet& packet) const;
    size_t FindPart(const Packet& packet) const;
    bool MayLieIn(size_t part, const Packet& packet) const;
    void EnterNextPart(Stream& stream, const Packet& packet);

    Rules m_rules;
    std::vector<Part> m_parts;
    std::map<int, Stream> m_streams; // those of which a packet has come since the last seek
    int64_t m_sought = 0;
    int m_far_packets = 0; // from the film's beginning, though they were the first of their stream
};
