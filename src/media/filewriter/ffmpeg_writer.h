#pragma once

#include "media/dvd/vob_splitter.h"
#include "media/output/container_writer.h"
#include "media/output/output_file_sink.h"

#include <memory>

struct AVCodecContext;
struct AVStream;
class FFmpegAudioEncoder;
class FilmPackets;

// Any kind of film file that FFmpeg can put together.
class FFmpegWriter : public ContainerWriter {
public:
    FFmpegWriter(OutputFileSink& sink, const char* muxer);
    FFmpegWriter(OutputFileSink& sink, std::unique_ptr<VobSplitter> vobs); // the film of a DVD
    ~FFmpegWriter() override;

    bool IsOpen() const;
    bool WantsGlobalHeaders() const; // what describes a stream stands at the file's start, not before each key frame
    bool CanHave(int codec_id) const;
    void AddStream(int stream, const AVCodecContext& encoder, const std::string& title = {});
    void AddSound(FFmpegAudioEncoder& encoder); // after the pictures

    void AddSubPictures(int stream);           // of a DVD
    bool AddPictures(const FilmPackets& film); // as they are; not every kind of file can have them

    bool WriteHeader() override; // after all streams
    bool WritePacket(const EncodedPacket& packet, int stream) override;
    bool Finish() override;

    std::string GetFailureReason() const override { return m_failure_reason; }

private:
    struct Parts;

    int64_t MakeRoomBefore(const AVCodecContext& sound);
    bool Write(const EncodedPacket& packet, const AVStream& place, int64_t pictures_later);
    bool Check(int error);
    bool RefusePictures(const std::string& reason); // the name of their codec, when empty

    const std::unique_ptr<Parts> m;
    std::string m_failure_reason;
};
