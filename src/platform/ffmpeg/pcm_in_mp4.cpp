#include "platform/ffmpeg/pcm_in_mp4.h"

extern "C" {
#include <libavformat/avformat.h>
#include <libavutil/intreadwrite.h>
}

#include <algorithm>
#include <fstream>
#include <span>
#include <string_view>

namespace platform {

bool MayHaveWrongSampleSize(const AVFormatContext& file)
{
    return std::ranges::any_of(std::span(file.streams, file.nb_streams), [](const AVStream* stream) {
        const AVCodecParameters& codec = *stream->codecpar;
        return codec.codec_tag == MKTAG('i', 'p', 'c', 'm') &&
               (codec.codec_id == AV_CODEC_ID_PCM_S16LE || codec.codec_id == AV_CODEC_ID_PCM_S16BE);
    });
}

// The end 0 is that of the file.
static std::string Part(const std::string& path, int64_t begin, int64_t end)
{
    return "subfile,,start," + std::to_string(begin) + ",end," + std::to_string(end) + ",,:file:" + path;
}

// FFmpeg reads several parts as one file. So the byte that tells the true size can stand in for the one in the entry.
std::string MakeUrlWithTrueSampleSizes(const std::string& path)
{
    constexpr int64_t kSmallHeader = 8, kLargeHeader = 16;
    constexpr int64_t kListHead = 8, kEntryHead = 28; // before the boxes in them
    constexpr int64_t kStatedSize = 27, kTrueSize = 13;
    std::string parts;
    int64_t done = 0, entry = 0; // places in the file
    std::ifstream file(path, std::ios::binary);
    char box[kLargeHeader];
    for (int64_t at = 0; file.seekg(at) && file.read(box, sizeof box);) {
        const std::string_view name(box + 4, 4);
        const bool is_large = AV_RB32(box) == 1;
        const int64_t header = is_large ? kLargeHeader : kSmallHeader;
        const int64_t size = is_large ? int64_t(AV_RB64(box + 8)) : AV_RB32(box);
        if (size < header || size > INT64_MAX - at) // the last one, or damaged
            break;
        if (name == "pcmC" && entry > 0 && box[kTrueSize] != 16) {
            parts += Part(path, done, entry + kStatedSize) + '|' + Part(path, at + kTrueSize, at + kTrueSize + 1) + '|';
            done = entry + kStatedSize + 1;
            entry = 0; // one is enough
        }
        if (name == "moov" || name == "trak" || name == "mdia" || name == "minf" || name == "stbl") {
            at += header;
        } else if (name == "stsd") {
            at += header + kListHead;
        } else if (name == "ipcm") {
            entry = at;
            at += header + kEntryHead;
        } else {
            at += size;
        }
    }
    return done > 0 ? "concat:" + parts + Part(path, done, 0) : "";
}

} // namespace platform
