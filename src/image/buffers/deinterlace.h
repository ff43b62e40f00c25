#pragma once

#include "image/buffers/image_buffer.h"

// Video cameras and television take the odd rows of a picture at another moment than the even ones, so what moves has
// combs at its edges. This gives the picture without them: every second row is calculated from its neighbours. False
// for formats whose colours don't lie in bytes of their own.
bool LDeinterlace(const LImageBuffer& source, LImageBuffer& destination);
