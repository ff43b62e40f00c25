#pragma once

// Codecs are named by FFmpeg's numbers (AV_CODEC_ID_...).

bool HasFFmpegEncoder(int codec_id); // false without FFmpeg, too

// How many threads a picture codec may use: all processors while it is the only one, fewer beside others, one where
// memory is scarce or the codec can't divide its work. Ask before the codec is opened.
int ChooseCodecThreadCount(int codec_id);

// Into which a picture of MPEG-1, 2 or 4 is divided for several threads, on every computer, so that all make the same
// film. FFmpeg would make as many as there are threads.
constexpr int kMpegSlices = 8;

// The same for reading a film. H.264 needs parts of one picture for the next: while its threads wait for each other,
// there are others to keep the processors busy. HEVC becomes slower with more.
int ChooseDecoderThreadCount(int codec_id);

// Lives beside each picture codec from its opening until its end, so that the next one leaves it some processors.
class OpenCodecCount {
public:
    OpenCodecCount();
    ~OpenCodecCount();
    OpenCodecCount(const OpenCodecCount&) = delete;
    OpenCodecCount& operator=(const OpenCodecCount&) = delete;
};
