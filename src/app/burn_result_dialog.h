#pragma once

#include "discrec/driver/burn_error_code.h"

namespace platform {
class View;
}

// Tells how a job with a disc or image ended; nothing for one that the person has cancelled.
void ShowBurnResult(platform::View* parent, const char* success_text, const BurnErrorCode& result, int disk_type);
