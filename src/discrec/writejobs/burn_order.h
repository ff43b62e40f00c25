#pragma once

#include "discrec/drives/burn_error_code.h"
#include "discrec/drives/capacity_thread.h"
#include "discrec/drives/disk_burn_settings.h"
#include "discrec/writejobs/audio_cd_job.h"
#include "discrec/writejobs/data_disc_job.h"
#include "discrec/writejobs/recorder_lock.h"
#include "foundation/person.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// What took long to make for a disc, and serves another one, too.
struct ReadyWork {
    const char *caption, *give_up; // the question before it is thrown away
    const char* is_kept;           // a sentence
    bool can_be_image = true;
};

// Where and how to burn.
struct BurnOrder {
    LDiskBurnSettings settings;
    std::string image_path = {};               // in place of a disc
    int copies = 1;                            // still to be written
    LDiscCapacity disc = {};                   // what is known of the one in the drive
    std::optional<DiscIdentity> expected = {}; // it, since the person or the script has begun; none: whatever is put in
    std::vector<DiscIdentity> kept = {};       // discs that are never erased: the copies so far
    std::vector<std::string> in_use = {};      // files whose disc isn't erased either: those in the person's list
    // Lets the person choose all this for so many bytes, also again after a used disc. False: nothing is to be written.
    // A script has none.
    std::function<bool(BurnOrder& order, uint64_t bytes)> choose = {};
    std::function<bool(BurnOrder& order)> choose_burner = {};           // a drive instead of an image file
    std::function<void(const BurnOrder& order)> show_disc = {};         // once the tray is closed
    std::function<void(const std::string& names)> show_long_names = {}; // those that an ISO disc can't hold, one a line
    std::optional<LDriveChoice> copy_target = {}; // another drive than the one that is read, named beforehand
    const ReadyWork* ready_work = nullptr;        // once there is some: nobody loses it without being asked
    bool is_music_copy = false;                   // of which there is no image file
    bool is_told = false;                         // the person knows already why nothing was done

    bool IsForImage() const;
};

// Films and songs take long to encode. A drive that was plugged in again meanwhile may have another one's number; while
// it is away, the order stays one for a disc, so that the person can try again. False then.
bool FindDriveAgain(BurnOrder& order);

// Loads the tray, and remembers what lies there. False when that was cancelled.
bool LookAtDisc(LPerson& person, BurnOrder& order);
// The same unless an image file is ordered, which needs none.
bool ShowDisc(LPerson& person, BurnOrder& order);

// Before a cancel that leaves no image.
constexpr const char* kStopImageQuestion = "Are you sure you wish to cancel? There will be no image file then.";

// The disc that was copied may still lie in the drive, or be put in again by mistake, also into another one: it must
// never be written to. False when nobody puts in another disc.
bool WaitForOtherDisc(LPerson& person, const BurnOrder& order, int source_drive,
    const std::function<bool(LTaskProgress& progress)>& holds_other);

// From the drive that was read to the one that was named for the copy. Others may use the first one then. False when
// the other isn't there any more.
bool TurnToCopyTarget(BurnOrder& order, std::optional<RecorderLock>& source);

// As many copies as are ordered. Each is written by the function given, which lets the person choose when it is told
// to. A bad disc doesn't end them while there is work that would be lost: the person is asked for another one.
BurnErrorCode WriteCopies(
    LPerson& person, BurnOrder& order, const std::function<BurnErrorCode(bool choose)>& write_one);
BurnErrorCode WriteCopy(
    LPerson& person, BurnOrder& order, DataBurnJob& job, const std::string& title, const char* stop_question);
BurnErrorCode WriteCopy(LPerson& person, BurnOrder& order, AudioCdBurnJob& job, const std::string& title);
