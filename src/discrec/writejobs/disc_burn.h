#pragma once

#include "discrec/driver/burn_error_code.h"
#include "discrec/driver/disk_burn_settings.h"
#include "discrec/types/disk_type.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_state.h"
#include "platform/optical/disc_writer.h"

#include <functional>
#include <string>

// What every job has to do that writes a disc, whatever is on it. Each step answers Done, or leaves the reason in the
// job's result.
class DiscBurn {
protected:
    DiscBurn(LTaskProgress& progress, const LDiskBurnSettings& settings, DiskType disk_type, bool is_attended,
        BurnErrorCode& result)
        : m_progress(progress)
        , m_settings(settings)
        , m_disk_type(disk_type)
        , m_is_attended(is_attended)
        , m_result(result)
    {
    }

    LTaskResult FindDrive();
    LTaskResult AskForDisc(platform::DiscState& disc);

    // Whether the disc in the drive can take so many blocks. One that isn't blank can when it may be erased.
    LTaskResult CheckDisc(platform::DiscState& disc, int64_t block_count);

    // The same, and the disc is blank afterwards. It is erased unless it holds what is to be written: source_on_disc is
    // the path of such a file.
    LTaskResult PrepareDisc(int64_t block_count, const std::string& source_on_disc);

    // Shows how far the writer is, until it is done. A cancel also stops what it reads from.
    LTaskResult WatchWriter(
        platform::DiscWriter& writer, const std::function<void()>& stop_source = [] {});

    // Before a comparison: a drive may still have the disc's old state in mind until it has taken it in again.
    LTaskResult ReopenTray();
    void EjectWhenSet();

    LTaskResult Fail(int code, std::string_view about = {}, platform::SenseData sense = {});
    LTaskResult Cancel();

    LTaskProgress& m_progress;
    const LDiskBurnSettings& m_settings;
    const DiskType m_disk_type;
    const bool m_is_attended; // by a person, who can push a tray back in
    BurnErrorCode& m_result;
    std::string m_device;
};
