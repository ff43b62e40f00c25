#pragma once

#include "platform/graphics/color.h"

// Opaque unless an alpha is given.
struct LGuiColor : platform::Color {};
