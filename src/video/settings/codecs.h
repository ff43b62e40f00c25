#pragma once

#include <cstdint>

// What pictures and sounds are encoded with. The numbers are stored in settings and mean nothing to FFmpeg.
enum LCodec : int32_t {
    kCodecNone = 0,
    kCodecMpeg1 = 1,
    kCodecMpeg2 = 2,
    kCodecH263 = 5,
    kCodecRealVideo2 = 7,
    kCodecMpeg4 = 13, // part 2: DivX, Xvid
    kCodecWmv8 = 19,
    kCodecFlashVideo = 22,
    kCodecDv = 25,
    kCodecHuffYuv = 26,
    kCodecH264 = 28,
    kCodecTheora = 31,
    kCodecGif = 98,
    kCodecAmv = 108,
    kCodecVp8 = 141,
    kCodecVp9 = 169,
    kCodecH265 = 'H265',

    kCodecPcm16 = 65536, // little-endian
    kCodecPcmBluray = 65560,
    kCodecAdpcmAmv = 69651,
    kCodecAmr = 73728, // narrow band
    kCodecMp2 = 86016,
    kCodecMp3 = 86017,
    kCodecAac = 86018,
    kCodecAc3 = 86019,
    kCodecVorbis = 86021,
    kCodecWma2 = 86024,
};

// The name under which FFmpeg has an encoder for it; null for other numbers.
const char* LGetFFmpegEncoderName(int32_t codec);

// What a quality from 0 to 4 (the best) is on the codec's own scale; other qualities count as 3. -1 for a codec that is
// given a bitrate instead.
int32_t GetCodecQualityScale(int32_t codec, int32_t quality);
