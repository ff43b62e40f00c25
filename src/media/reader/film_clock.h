#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

// Gives the packets of a film times that go on without a jump, from 0 on, however its recordings were joined. Pictures,
// sound and the length of a film are all measured with this clock, so they agree. All times are microseconds.
class FilmClock {
public:
    struct Rules {
        std::optional<int64_t> start; // of the film, on the file's own clock; else its first packet tells
        bool isRecording = false;     // a jump forward is no pause, either
        int64_t stepBack = 10000000;  // how far decoding times may go back without being a jump
    };
    struct Packet {
        int stream;
        int64_t time; // when it is decoded, on the file's own clock
        int64_t duration;
        int64_t position; // in the file, or below 0
    };

    explicit FilmClock(const Rules& rules) : m_rules(rules), m_parts{{-rules.start.value_or(0), 0, 0}} {}

    int64_t GetOffset(const Packet& packet); // what to add to the packet's times

    int64_t GetFileTime(int64_t time) const { return time - m_parts[FindPartAt(time)].offset; }
    void Seek(int64_t time); // the packets that follow come from there

private:
    // What was recorded at one go, as far as it is known by now.
    struct Part {
        int64_t offset;
        int64_t begin;    // in the film
        int64_t position; // in the file
    };
    struct Stream {
        size_t part;
        int64_t last; // time in the film
        int64_t next;
    };

    bool IsJump(const Stream& stream, int64_t time) const;
    size_t FindPartAt(int64_t time) const;
    size_t FindPart(int64_t position) const;
    void EnterNextPart(Stream& stream, const Packet& packet);

    Rules m_rules;
    std::vector<Part> m_parts;
    std::map<int, Stream> m_streams; // those of which a packet has come since the last seek
    size_t m_sought_part = 0;
};
