#pragma once

#include "video/sources/video_source.h"

// Half as many pictures, each made of two: a television shows its even rows first and its odd ones half a picture
// later, so that nothing of the movement is lost.
LVideoSource MakeInterlacedSource(const LVideoSource& source);
