#pragma once

#include "video/sources/video_source.h"

// Gives the same frames, made on threads of its own: one reads the film, and several change its pictures, as far as the
// last steps of the source are picture filters. Some frames wait for whoever reads them here.
LVideoSource MakeParallelSource(const LVideoSource& source);
