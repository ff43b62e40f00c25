#include "audioformats/audio_file_tags.h"

#include "audioformats/aiff_tags.h"
#include "audioformats/id3_tags.h"
#include "audioformats/wave_tags.h"
#include "foundation/files/paths.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ffmpeg/ffmpeg.h"
#include "sound/sound_time.h"

#include <algorithm>
#include <map>
#include <span>
#include <string_view>

// FFmpeg has one name for each tag, whatever the file's format calls it.
static void AddTags(LAudioTags& tags, const AVDictionary* from)
{
    static const std::map<std::string, std::string> kKeys = {{"title", "TITLE"}, {"artist", "ARTIST"},
        {"album", "ALBUM"}, {"album_artist", "ALBUMARTIST"}, {"track", "TRACKNUMBER"}, {"disc", "DISKNUMBER"},
        {"genre", "GENRE"}, {"date", "DATE"}, {"comment", "COMMENT"}, {"composer", "COMPOSER"},
        {"copyright", "COPYRIGHT"}, {"encoder", "ENCODER"}, {"encoded_by", "ENCODEDBY"}, {"publisher", "PRODUCER"},
        {"isrc", "ISRC"}, {"lyrics", "LYRICS"}};
    const AVDictionaryEntry* entry = nullptr;
    while ((entry = platform::GetFFmpegLibrary()->av_dict_get(from, "", entry, AV_DICT_IGNORE_SUFFIX))) {
        const auto key = kKeys.find(LStrToLower(entry->key));
        if (key != kKeys.end() && tags.Get(key->second).empty())
            tags.Set(key->second, LAnyToUTF8(entry->value));
    }
}

static void ReadWithFFmpeg(LAudioTags& tags, const std::string& path)
{
    int error;
    const platform::FFmpegPtr<AVFormatContext> file = platform::OpenMediaFile(path, error);
    if (!file)
        return;
    AddTags(tags, file->metadata);
    // Songs may have them here, and Ogg always has. In a film, it is the sound that is called "Stereo" or "Commentary".
    const std::span streams(file->streams, file->nb_streams);
    const bool is_film =
        file->iformat->name != std::string_view("ogg") && std::ranges::any_of(streams, [](const AVStream* stream) {
            return stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO &&
                   !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC);
        });
    for (const AVStream* const stream : streams)
        if (!is_film && stream->codecpar->codec_type == AVMEDIA_TYPE_AUDIO)
            AddTags(tags, stream->metadata);
}

bool LAudioFileTags::ReadByExtension(const std::string& path)
{
    static const std::map<std::string_view, bool (*)(LAudioTags&, const std::string&)> kReaders = {
        {".wav", LReadWaveTags}, {".mp1", LReadId3Tags}, {".mp2", LReadId3Tags}, {".mp3", LReadId3Tags},
        {".aif", LReadAiffTags}, {".aiff", LReadAiffTags}, {".aifc", LReadAiffTags}};
    const auto reader = kReaders.find(LStrToLower(LGetFileExtension(path)));
    // Many a download is called so without being one. In a real WAV file above 4 GB, FFmpeg would take silence for
    // millions of empty chunks.
    if (reader == kReaders.end() || !reader->second(*this, path))
        ReadWithFFmpeg(*this, path);
    return !All().empty();
}

int64_t LAudioFileTags::ConvertMarkerPosition(int64_t position, uint32_t type) const
{
    return type == 1 ? LSamplesToMs(position, int32_t(GetMarkerSampleRate())) : position;
}
