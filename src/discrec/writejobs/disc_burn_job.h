#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/disc_identity.h"
#include "discrec/drives/disk_burn_settings.h"

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Behind the path of a file whose disc would be erased. The list goes on naming that one when it is copied.
inline constexpr const char* kLiesOnDisc = "lies on it. Copy it to the hard drive first, and use the copy";

// What every job knows that writes a disc, whatever is on it.
struct DiscBurnJob {
    LDiskBurnSettings settings; // those that the person last chose
    bool is_attended = true;    // by a person, who can push a tray back in
    bool had_drive = false;     // when the burn was ordered; without the right to it since, the job waits

    // Settings may allow that a disc is erased. That was never meant for one that holds what the new one is made of,
    // for those that are to be kept, nor for another one than was there when the person began.
    std::vector<std::string> sources; // files
    std::vector<DiscIdentity> kept;
    std::optional<DiscIdentity> expected; // none: whatever is put in

    // Now: a cancel ruins the disc, but neither before nor while it is compared.
    std::shared_ptr<std::atomic<bool>> is_writing = std::make_shared<std::atomic<bool>>(false);

    // How it went.
    BurnErrorCode result;
    std::optional<DiscIdentity> unexpected; // lies there in place of the expected one; nothing was done to it
    DiscIdentity written;                   // the disc with this copy on it, when it could be erased again
};
