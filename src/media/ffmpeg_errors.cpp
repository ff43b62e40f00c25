/*
 * Puts FFmpeg's error numbers into words; without FFmpeg the text stays empty.
 */
#include "media/ffmpeg_errors.h"

#include "platform/ffmpeg/ffmpeg.h"

std::string DescribeFFmpegError(int error)
{
    char text[AV_ERROR_MAX_STRING_SIZE] = "";
    if (const platform::FFmpegLibrary* ffmpeg = platform::GetFFmpegLibrary())
        ffmpeg->av_strerror(error, text, sizeof text);
    return text;
}
