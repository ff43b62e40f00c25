/*
 * Gives a decoder a VAAPI device to work on, and later copies its pictures into ordinary memory,
 * where code without knowledge of the card can read them.
 */
#include "media/reader/graphics_card.h"

#include "platform/ffmpeg/ffmpeg.h"

using platform::FFmpeg;

bool UseGraphicsCard(AVCodecContext& decoder)
{
    for (const char* device : {static_cast<const char*>(nullptr), ""}) { // the card itself, or by way of the X server
        if (FFmpeg().av_hwdevice_ctx_create(&decoder.hw_device_ctx, AV_HWDEVICE_TYPE_VAAPI, device, nullptr, 0) >= 0)
            return true;
    }
    return false;
}

bool FetchFromGraphicsCard(AVFrame& picture)
{
    if (!picture.hw_frames_ctx)
        return true;
    const platform::FFmpegPtr<AVFrame> fetched(FFmpeg().av_frame_alloc());
    if (!fetched || FFmpeg().av_hwframe_transfer_data(fetched.get(), &picture, 0) < 0 ||
        FFmpeg().av_frame_copy_props(fetched.get(), &picture) < 0)
        return false;
    // The picture's old references have to go first: av_frame_move_ref overwrites its target
    // without releasing what that held.
    FFmpeg().av_frame_unref(&picture);
    FFmpeg().av_frame_move_ref(&picture, fetched.get());
    return true;
}
