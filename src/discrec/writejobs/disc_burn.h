#pragma once

#include "discrec/types/disk_type.h"
#include "discrec/writejobs/disc_burn_job.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_state.h"
#include "platform/optical/disc_writer.h"

#include <functional>
#include <string>
#include <vector>

// What every job has to do that writes a disc, whatever is on it. Each step answers Done, or leaves the reason in the
// job's result.
class DiscBurn {
protected:
    DiscBurn(LTaskProgress& progress, DiscBurnJob& job, DiskType disk_type)
        : m_progress(progress), m_settings(job.settings), m_disk_type(disk_type), m_result(job.result), m_any_job(job)
    {
    }
    virtual ~DiscBurn() = default;

    virtual LTaskResult SendToDrive() = 0;
    virtual LTaskResult Verify() = 0;

    LTaskResult FindDrive();
    LTaskResult AskForDisc(platform::DiscState& disc);

    // Whether the disc in the drive can take so many blocks. One that isn't blank can when it may be erased.
    LTaskResult CheckDisc(platform::DiscState& disc, int64_t block_count);

    // The path of a source that lies on the disc in the drive; empty when none does.
    LTaskResult FindSourceOnDisc(std::string& source);

    // All from the disc that is to be erased to the one that has been compared. The first source_on_disc that is known.
    LTaskResult WriteBlocks(int64_t block_count, std::string source_on_disc = {});

    // Shows how far the writer is, until it is done. A cancel also stops what it reads from.
    LTaskResult WatchWriter(
        platform::DiscWriter& writer, const std::function<void()>& stop_source = [] {});

    // Before a comparison: a drive may still have the disc's old state in mind until it has taken it in again.
    LTaskResult ReopenTray();

    LTaskResult Fail(int code, std::string_view about = {}, platform::SenseData sense = {});
    LTaskResult Cancel();

    LTaskProgress& m_progress;
    const LDiskBurnSettings& m_settings;
    const DiskType m_disk_type;
    BurnErrorCode& m_result;
    std::string m_device;

private:
    LTaskResult PrepareDisc(int64_t block_count, std::string source_on_disc);
    LTaskResult FindReasonNotToErase(std::string source_on_disc);
    bool Identify(DiscIdentity& disc);

    DiscBurnJob& m_any_job;
};
