#pragma once

#include "foundation/files/file.h"

// For what is larger than memory should hold. It has no name, so nobody else finds it, and it goes when it is closed.
LFile LCreateTemporaryFile();
