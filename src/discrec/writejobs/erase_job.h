#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/disc_identity.h"
#include "discrec/drives/disk_burn_settings.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_writer.h"

#include <string>

struct EraseJob {
    std::string device;      // not its place in the list of drives, which changes when one is plugged in
    LDriveChoice drive;      // whose it has to be still when the erasing begins
    bool everything = false; // every block, instead of what makes the disc look empty
    BurnErrorCode result = {};
};

int CodeOfFailure(const platform::WriteResult& result, int without_disc, int otherwise);

// So that no other disc is erased than the one that somebody was asked about. False when nobody waits for it any
// longer.
bool IdentifyRewritableDisc(LTaskProgress& progress, const std::string& device, DiscIdentity& disc);

// Once it has begun it cannot be stopped, and says so.
LTaskResult EraseDiscDR(LTaskProgress& progress, EraseJob& job);
