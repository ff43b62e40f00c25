#pragma once

#include "video/sources/video_source.h"

// At most so many frames a second: each is the latest that is to be seen by then. 0 stands for 30.
LVideoSource MakeFrameRateLimitSource(const LVideoSource& source, double rate);

// At least so many between two times (milliseconds): where none comes for longer, the last one is repeated.
LVideoSource MakeMinimumFrameRateSource(const LVideoSource& source, int64_t start, int64_t end, double rate);
