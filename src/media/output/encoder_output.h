#pragma once

#include "media/output/film_parts.h"

#include <deque>

// A film on its way into its file: brings what the encoders make into the order in which it is needed. The writers of
// pictures and of sound share it. Only the pictures' one writes to the file, so it learns of everything that fails.
class EncoderOutput : public LReferenceCounted {
public:
    explicit EncoderOutput(FilmParts parts) : m(std::move(parts)) {}

    bool WriteVideoFrame(LVideoFrame& frame);
    bool WriteAudio(const float* interleaved, int64_t frames);
    bool FinishAudio();
    bool Finish();

    const std::string& GetFailureReason() const { return m.failure_reason; } // empty while all is well

private:
    struct WaitingPacket {
        int stream;
        double time; // when it is decoded, in seconds
        EncodedPacket packet;
    };

    bool WriteFirstPicture(const LVideoFrame& frame);
    bool TakeVideoPackets();
    bool TakeSoundPackets();
    bool FillSoundUntil(int64_t time);
    bool AskForSubPictures(int64_t time);
    bool WriteInOrder(bool is_last);
    bool Write(std::deque<WaitingPacket>& packets);

    FilmParts m;
    bool m_has_begun = false;
    int64_t m_last_picture = 0; // when it is shown, in milliseconds
    std::deque<WaitingPacket> m_pictures;
    std::deque<WaitingPacket> m_sounds; // and sub-pictures
    double m_sound_end = 0;             // of what has come so far
    int64_t m_sound_frames = 0;         // that were given to the encoder
    bool m_has_sound_ended = false;
};
