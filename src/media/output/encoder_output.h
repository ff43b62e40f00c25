#pragma once

#include "foundation/containers/ptr.h"
#include "media/bluray/bluray_clip.h"
#include "media/filewriter/ffmpeg_writer.h"
#include "media/filewriter/film_file_format.h"
#include "media/filewriter/film_subtitles.h"
#include "media/output/container_writer.h"
#include "media/output/encoders.h"
#include "media/output/output_file_sink.h"
#include "media/output/pass_stats.h"
#include "media/output/sub_picture_source.h"
#include "media/reader/film_packets.h"
#include "video/settings/video_output_settings.h"
#include "video/sources/video_source.h"

#include <deque>
#include <memory>

// What the author of a disc has to say about the encoding of a film.
struct FilmExtras {
    // A film may be encoded twice: the first time only to learn where it needs more and where less. Then no file is
    // written. What was learnt belongs to the caller and goes into the second pass.
    int pass = 0; // 1 and 2; 0 for one only
    PassStats* stats = nullptr;

    // The film whose pictures are written, when they go into a film file as they are.
    std::shared_ptr<FilmPackets> packets = nullptr;

    LPtr<SubtitleTrackSet> subtitles = nullptr;               // of a film file
    std::shared_ptr<SubPictureSource> sub_pictures = nullptr; // of a DVD
    VobuTable* vobus = nullptr;        // of a DVD. With it, FFmpeg puts the film together and this is filled in
    BlurayClip* clip = nullptr;        // filled in when the clip is finished
    LNotifyAddress progress = nullptr; // hears how many bytes are written
};

bool IsEncoderOutputFormat(const VideoOutputSettings& settings); // whether EncoderOutput writes it

// One film file: its encoders, and the writer that joins what they make. The writers of pictures and of sound share it.
// Only the pictures' one writes to the file, so it learns of everything that fails.
class EncoderOutput : public LReferenceCounted {
public:
    EncoderOutput(const std::string& path, const VideoOutputSettings& settings, const FilmExtras& extras);
    ~EncoderOutput() override;

    // The film's description becomes that of the pictures that are wanted.
    bool OpenVideo(LVideoDescription& film);
    bool OpenSound(const FilmFileSound& wanted);
    bool OpenSubtitles(const LVideoDescription& film);
    bool WriteHeader(); // after these

    bool WriteVideoFrame(LVideoFrame& frame);
    bool WriteAudio(const float* interleaved, int64_t frames);
    bool FinishAudio();
    bool Finish();

    const std::string& GetFailureReason() const { return m_failure_reason; } // empty while all is well

private:
    struct WaitingPacket {
        int stream;
        double time; // when it is decoded, in seconds
        EncodedPacket packet;
    };

    bool Fail(const std::string& reason);
    bool FailToWrite();
    template<class Encoder, class Place, class... Wishes>
    bool Open(Place& place, const Wishes&... wishes);
    bool OpenDvdVideo(LVideoDescription& film);
    bool OpenTransportVideo(LVideoDescription& film);
    bool OpenFileVideo(LVideoDescription& film);
    bool PassPictures();
    bool OpenFileSound(const FilmFileSound& wanted);
    bool WriteFirstPicture(const LVideoFrame& frame);
    bool TakeVideoPackets();
    bool TakeSoundPackets();
    bool FillSoundUntil(int64_t time);
    bool AskForSubPictures(int64_t time);
    bool WriteInOrder(bool is_last);
    bool Write(std::deque<WaitingPacket>& packets);

    const VideoOutputSettings m_settings;
    const FilmExtras m_extras;
    const double m_sound_ahead; // seconds
    std::string m_failure_reason;

    std::unique_ptr<OutputFileSink> m_sink;
    std::unique_ptr<ContainerWriter> m_writer;
    FFmpegWriter* m_file_writer = nullptr; // the same, when FFmpeg puts the film together
    std::unique_ptr<LVideoEncoder> m_video;
    std::unique_ptr<LAudioEncoder> m_sound;
    std::shared_ptr<SubPictureSource> m_sub_pictures; // null without any

    bool m_has_begun = false;
    int64_t m_picture_length = 0; // milliseconds
    int64_t m_film_end = 0;       // of the pictures that have come
    std::deque<WaitingPacket> m_pictures;
    std::deque<WaitingPacket> m_sounds; // and sub-pictures
    double m_sound_end = 0;             // of what has come so far
    FilmFileSound m_sound_format = {};
    int64_t m_sound_frames = 0; // that were given to the encoder
    bool m_has_sound_ended = false;
};
