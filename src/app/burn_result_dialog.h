#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/types/disk_type.h"
#include "foundation/person.h"

#include <optional>

namespace platform {
class View;
}

// For the person who can do something about it; empty when the error's own text tells that. The drive's words come
// after.
std::string FindAdvice(const BurnErrorCode& result);

// For a script, on standard error: each file that is concerned, and changed names though all is well.
void TellBurnDetails(const BurnErrorCode& result);

// Tells how a job with a disc or image ended; nothing for one that the person has cancelled. Overburnt: more was to be
// written than the disc promises to hold. No type: the disc was to be erased.
void ShowBurnResult(LPerson& person, platform::View* parent, const char* success_text, const BurnErrorCode& result,
    std::optional<DiskType> disk_type, bool is_overburnt = false, bool is_image = false);
