#pragma once

#include "video/filters/video_filter.h"

// Gives exactly `rate` frames a second, frame n at n / rate: repeats frames where none is due, and leaves out those
// that are over before their time.
LVideoSource CreateConstantFrameRateSource(const LVideoSource& source, double rate);
