#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/disc_identity.h"
#include "discrec/drives/media_types.h"
#include "foundation/threads/lock.h"
#include "foundation/threads/notifications.h"
#include "foundation/threads/thread.h"

#include <memory>

struct LDiscCapacity {
    MediaType media = MediaType::NoDisc;
    uint32_t free_blocks = 0;      // that the empty disc holds
    BurnErrorCode error = kNoDisc; // kDiscAlreadyBurned for a disc with something on it
    DiscIdentity identity = {};    // of a disc that can be erased
    bool dvd_drive_found = false;  // a recorder for DVDs, in any drive of the computer
    bool blu_ray_drive_found = false;
};

// Asks a drive for its disc beside the main thread, and posts kCapacityKnown to its target when it knows. Whoever stops
// this thread does not wait for a drive that hangs: the question itself goes on alone.
class ThreadGetCapacity : public LThread {
public:
    static constexpr int32_t kCapacityKnown = 1;
    static constexpr int kPriority = 4;

    ~ThreadGetCapacity() override { StopAndWait(); }

    void Ask(int drive_index, LNotifyAddress target);

    // On the main thread, after the notice. By then the next question may be under way.
    LDiscCapacity Result() const
    {
        std::lock_guard guard(m_lock);
        return m_result;
    }

private:
    void Run() override;

    std::string m_device;
    LNotifyAddress m_target;
    mutable LLockObject m_lock; // for the result
    LDiscCapacity m_result;
};
