#pragma once

#include "discrec/driver/burn_error_code.h"
#include "discrec/types/disk_type.h"

namespace platform {
class View;
}

// For a script, on standard error: each file that is concerned, and changed names though all is well.
void TellBurnDetails(const BurnErrorCode& result);

// Tells how a job with a disc or image ended; nothing for one that the person has cancelled. Overburnt: more was to be
// written than the disc promises to hold.
void ShowBurnResult(platform::View* parent, const char* success_text, const BurnErrorCode& result, DiskType disk_type,
    bool is_overburnt = false);
