#pragma once

#include "discrec/filesystems/disc_image_stream.h"
#include "discrec/types/disk_type.h"
#include "discrec/writejobs/disc_burn_job.h"
#include "foundation/threads/task_progress.h"
#include "platform/optical/disc_state.h"
#include "platform/optical/disc_writer.h"

#include <memory>
#include <span>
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
    LTaskResult WaitForRight(platform::DiscState& disc);

    // Whether the disc in the drive can take so many blocks. One that isn't blank can when it may be erased.
    LTaskResult CheckDisc(platform::DiscState& disc, int64_t block_count);

    // The path of a source that lies on the disc in the drive; empty when none does.
    LTaskResult FindSourceOnDisc(std::string& source);

    // All from the disc that is to be erased to the one that has been compared. The first source_on_disc that is known.
    LTaskResult WriteBlocks(int64_t block_count, std::string source_on_disc = {});

    // Takes what comes next from m_stream. False when it ends or is stopped.
    bool ReadOn(std::span<uint8_t> out);

    // Shows how far the writer is, until it is done. A cancel also stops m_stream, from which it reads.
    LTaskResult WatchWriter(platform::DiscWriter& writer);

    // Before a comparison: a drive may still have the disc's old state in mind until it has taken it in again.
    LTaskResult ReopenTray();

    LTaskResult Fail(int code, std::string_view about = {}, platform::SenseData sense = {});
    LTaskResult Cancel();

    LTaskProgress& m_progress;
    const LDiskBurnSettings& m_settings;
    const DiskType m_disk_type;
    BurnErrorCode& m_result;
    std::string m_device;
    int m_speed = 0;                           // for the disc in the drive
    std::shared_ptr<DiscImageStream> m_stream; // of what goes on the disc
    bool m_had_to_be_closed = false;           // though it was to stay open
    bool m_left_out_texts = false;             // because the drive can't write them

private:
    LTaskResult PrepareDisc(int64_t block_count, std::string source_on_disc);
    LTaskResult FindReasonNotToErase(std::string source_on_disc);
    void ExplainFailedComparison();

    DiscBurnJob& m_any_job;
    std::span<const char> m_part; // what the stream gave and nobody has taken yet
};
