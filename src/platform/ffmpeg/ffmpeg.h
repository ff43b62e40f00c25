#pragma once

// The one door to FFmpeg: nothing links it, it is opened on first use. This header shows FFmpeg's types, so only .cpp
// files include it, and only those that work with FFmpeg.

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/avutil.h>
#include <libavutil/channel_layout.h>
#include <libavutil/display.h>
#include <libavutil/opt.h>
#include <libavutil/pixdesc.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include "platform/base/loaded_library.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {

// FFmpeg's functions under their own names; each says in which library it lies. A further function takes one line.
class FFmpegLibrary {
    // Of the version whose headers we have compiled.
    LoadedLibrary util{"libavutil.so." AV_STRINGIFY(LIBAVUTIL_VERSION_MAJOR)};
    LoadedLibrary resample{"libswresample.so." AV_STRINGIFY(LIBSWRESAMPLE_VERSION_MAJOR)};
    LoadedLibrary scale{"libswscale.so." AV_STRINGIFY(LIBSWSCALE_VERSION_MAJOR)};
    LoadedLibrary codec{"libavcodec.so." AV_STRINGIFY(LIBAVCODEC_VERSION_MAJOR)};
    LoadedLibrary format{"libavformat.so." AV_STRINGIFY(LIBAVFORMAT_VERSION_MAJOR)};

public:
    // files and streams
    decltype(&::avformat_open_input) avformat_open_input = format("avformat_open_input");
    decltype(&::avformat_close_input) avformat_close_input = format("avformat_close_input");
    decltype(&::avformat_find_stream_info) avformat_find_stream_info = format("avformat_find_stream_info");
    decltype(&::av_find_best_stream) av_find_best_stream = format("av_find_best_stream");
    decltype(&::av_read_frame) av_read_frame = format("av_read_frame");
    decltype(&::av_seek_frame) av_seek_frame = format("av_seek_frame");
    decltype(&::avio_size) avio_size = format("avio_size");
    decltype(&::av_index_search_timestamp) av_index_search_timestamp = format("av_index_search_timestamp");
    decltype(&::avformat_index_get_entries_count) avformat_index_get_entries_count =
        format("avformat_index_get_entries_count");
    decltype(&::avformat_index_get_entry) avformat_index_get_entry = format("avformat_index_get_entry");
    decltype(&::av_guess_sample_aspect_ratio) av_guess_sample_aspect_ratio = format("av_guess_sample_aspect_ratio");
    decltype(&::avformat_alloc_output_context2) avformat_alloc_output_context2 =
        format("avformat_alloc_output_context2");
    decltype(&::avformat_free_context) avformat_free_context = format("avformat_free_context");
    decltype(&::avformat_new_stream) avformat_new_stream = format("avformat_new_stream");
    decltype(&::av_codec_get_id) av_codec_get_id = format("av_codec_get_id");
    decltype(&::avformat_query_codec) avformat_query_codec = format("avformat_query_codec");
    decltype(&::avformat_write_header) avformat_write_header = format("avformat_write_header");
    decltype(&::av_interleaved_write_frame) av_interleaved_write_frame = format("av_interleaved_write_frame");
    decltype(&::av_write_trailer) av_write_trailer = format("av_write_trailer");
    decltype(&::avio_alloc_context) avio_alloc_context = format("avio_alloc_context");
    decltype(&::avio_context_free) avio_context_free = format("avio_context_free");
    decltype(&::avio_flush) avio_flush = format("avio_flush");
    decltype(&::av_stream_get_side_data) av_stream_get_side_data = format("av_stream_get_side_data");
    decltype(&::av_stream_new_side_data) av_stream_new_side_data = format("av_stream_new_side_data");

    // codecs
    decltype(&::avcodec_find_decoder) avcodec_find_decoder = codec("avcodec_find_decoder");
    decltype(&::avcodec_find_encoder) avcodec_find_encoder = codec("avcodec_find_encoder");
    decltype(&::avcodec_find_encoder_by_name) avcodec_find_encoder_by_name = codec("avcodec_find_encoder_by_name");
    decltype(&::avcodec_alloc_context3) avcodec_alloc_context3 = codec("avcodec_alloc_context3");
    decltype(&::avcodec_free_context) avcodec_free_context = codec("avcodec_free_context");
    decltype(&::avcodec_get_name) avcodec_get_name = codec("avcodec_get_name");
    decltype(&::avcodec_parameters_copy) avcodec_parameters_copy = codec("avcodec_parameters_copy");
    decltype(&::avcodec_parameters_from_context) avcodec_parameters_from_context =
        codec("avcodec_parameters_from_context");
    decltype(&::avcodec_parameters_to_context) avcodec_parameters_to_context = codec("avcodec_parameters_to_context");
    decltype(&::avcodec_open2) avcodec_open2 = codec("avcodec_open2");
    decltype(&::avcodec_default_get_buffer2) avcodec_default_get_buffer2 = codec("avcodec_default_get_buffer2");
    decltype(&::avcodec_flush_buffers) avcodec_flush_buffers = codec("avcodec_flush_buffers");
    decltype(&::avcodec_send_packet) avcodec_send_packet = codec("avcodec_send_packet");
    decltype(&::avcodec_receive_frame) avcodec_receive_frame = codec("avcodec_receive_frame");
    decltype(&::avcodec_send_frame) avcodec_send_frame = codec("avcodec_send_frame");
    decltype(&::avcodec_receive_packet) avcodec_receive_packet = codec("avcodec_receive_packet");
    decltype(&::avcodec_encode_subtitle) avcodec_encode_subtitle = codec("avcodec_encode_subtitle");
    decltype(&::av_get_exact_bits_per_sample) av_get_exact_bits_per_sample = codec("av_get_exact_bits_per_sample");
    decltype(&::av_packet_alloc) av_packet_alloc = codec("av_packet_alloc");
    decltype(&::av_packet_free) av_packet_free = codec("av_packet_free");
    decltype(&::av_packet_get_side_data) av_packet_get_side_data = codec("av_packet_get_side_data");
    decltype(&::av_packet_unref) av_packet_unref = codec("av_packet_unref");

    // frames, times, texts
    decltype(&::av_malloc) av_malloc = util("av_malloc");
    decltype(&::av_freep) av_freep = util("av_freep");
    decltype(&::av_strdup) av_strdup = util("av_strdup");
    decltype(&::av_frame_alloc) av_frame_alloc = util("av_frame_alloc");
    decltype(&::av_frame_free) av_frame_free = util("av_frame_free");
    decltype(&::av_frame_unref) av_frame_unref = util("av_frame_unref");
    decltype(&::av_frame_copy_props) av_frame_copy_props = util("av_frame_copy_props");
    decltype(&::av_frame_move_ref) av_frame_move_ref = util("av_frame_move_ref");
    decltype(&::av_hwdevice_ctx_create) av_hwdevice_ctx_create = util("av_hwdevice_ctx_create");
    decltype(&::av_hwframe_transfer_data) av_hwframe_transfer_data = util("av_hwframe_transfer_data");
    decltype(&::av_frame_get_buffer) av_frame_get_buffer = util("av_frame_get_buffer");
    decltype(&::av_buffer_create) av_buffer_create = util("av_buffer_create");
    decltype(&::av_d2q) av_d2q = util("av_d2q");
    decltype(&::av_opt_set_int) av_opt_set_int = util("av_opt_set_int");
    decltype(&::av_rescale_q) av_rescale_q = util("av_rescale_q");
    decltype(&::av_rescale_rnd) av_rescale_rnd = util("av_rescale_rnd");
    decltype(&::av_dict_get) av_dict_get = util("av_dict_get");
    decltype(&::av_dict_set) av_dict_set = util("av_dict_set");
    decltype(&::av_dict_free) av_dict_free = util("av_dict_free");
    decltype(&::av_strerror) av_strerror = util("av_strerror");
    decltype(&::av_log_set_level) av_log_set_level = util("av_log_set_level");

    // sound
    decltype(&::av_channel_layout_default) av_channel_layout_default = util("av_channel_layout_default");
    decltype(&::av_channel_layout_from_mask) av_channel_layout_from_mask = util("av_channel_layout_from_mask");
    decltype(&::swr_alloc_set_opts2) swr_alloc_set_opts2 = resample("swr_alloc_set_opts2");
    decltype(&::swr_init) swr_init = resample("swr_init");
    decltype(&::swr_get_out_samples) swr_get_out_samples = resample("swr_get_out_samples");
    decltype(&::swr_convert) swr_convert = resample("swr_convert");
    decltype(&::swr_free) swr_free = resample("swr_free");

    // pictures
    decltype(&::av_display_rotation_get) av_display_rotation_get = util("av_display_rotation_get");
    decltype(&::av_pix_fmt_desc_get) av_pix_fmt_desc_get = util("av_pix_fmt_desc_get");
    decltype(&::sws_getContext) sws_getContext = scale("sws_getContext");
    decltype(&::sws_alloc_context) sws_alloc_context = scale("sws_alloc_context");
    decltype(&::sws_init_context) sws_init_context = scale("sws_init_context");
    decltype(&::sws_scale) sws_scale = scale("sws_scale");
    decltype(&::sws_getCoefficients) sws_getCoefficients = scale("sws_getCoefficients");
    decltype(&::sws_setColorspaceDetails) sws_setColorspaceDetails = scale("sws_setColorspaceDetails");
    decltype(&::sws_freeContext) sws_freeContext = scale("sws_freeContext");

    FFmpegLibrary();
    bool isComplete() const;
};

// Null where FFmpeg is not installed; later calls look again. From any thread.
const FFmpegLibrary* GetFFmpegLibrary();

// For code that is only reached where FFmpeg is installed.
inline const FFmpegLibrary& FFmpeg()
{
    return *GetFFmpegLibrary();
}

struct FFmpegDeleter {
    void operator()(AVFormatContext*) const; // one that was opened for reading
    void operator()(AVCodecContext*) const;
    void operator()(AVFrame*) const;
    void operator()(AVPacket*) const;
    void operator()(SwrContext*) const;
    void operator()(SwsContext*) const;
};
template<class T>
using FFmpegPtr = std::unique_ptr<T, FFmpegDeleter>;

struct MediaFileReading {
    int64_t skipped = 0;                         // so many bytes at the file's beginning
    bool as_recorded = false;                    // also what the edit list of an MP4 file leaves out
    std::vector<std::string> further_files = {}; // with which it goes on, read as one with it
};

// Opens a file of this computer for reading; null with FFmpeg's error number when it can't. Playlists are refused,
// because they would bring in files that nobody has chosen.
FFmpegPtr<AVFormatContext> OpenMediaFile(const std::string& path, int& error, const MediaFileReading& how = {});

// The best sound that can be played, of the station whose pictures are the best. Where none can, it is good to know
// what there is. Below 0 without any.
int FindBestSound(AVFormatContext& file);

// Where that finds none: sound of a recording that begins later than FFmpeg looks for it. The file is read from its
// beginning on then.
int FindLateSound(AVFormatContext& file);

// Cameras that write MP4 in fragments may say that the length is unknown, which FFmpeg 5 takes for a number.
inline bool HasUnknownLength(const AVStream& stream)
{
    return stream.duration == UINT32_MAX;
}

} // namespace platform
