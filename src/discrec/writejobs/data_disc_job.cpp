#include "discrec/writejobs/data_disc_job.h"

#include "discrec/drives/drive_list.h"
#include "discrec/filesystems/boot_image.h"
#include "discrec/writejobs/disc_burn.h"
#include "discrec/writejobs/image_file_job.h"
#include "discrec/writejobs/image_source.h"
#include "discrec/writejobs/part_hashes.h"
#include "foundation/threads/threaded_task.h"
#include "platform/optical/disc_writer.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// One copy on its way to a disc or an image file.
class DataBurn : DiscBurn {
public:
    DataBurn(LTaskProgress& progress, DataBurnJob& job) : DiscBurn(progress, job, job.disk_type), m_job(job) {}
    LTaskResult Run();

private:
    LTaskResult OpenSource();
    LTaskResult WriteImageFile();
    LTaskResult WriteDisc();
    LTaskResult SendToDrive() override;
    LTaskResult SendOnce(bool closes_disc);
    LTaskResult Verify() override;
    void BlameSource();

    DataBurnJob& m_job;
    std::shared_ptr<ImageSource> m_source;
    PartHashes m_written;
};

LTaskResult DataBurn::Run()
{
    m_job.result = kNoErrors;
    m_job.unreadable.clear();
    bool is_image_file = !m_job.output_path.empty() || m_job.settings.CDDrive == kImageFileDrive;
    if (!is_image_file && GetDiskTypeClass(m_job.disk_type) == DiscClass::HdDvd)
        return Fail(kHdDvdDrive);

    m_progress.SetText("Preparing the disc image...", 0);
    LTaskResult result = OpenSource();
    if (result == LTaskResult::Done)
        result = is_image_file ? WriteImageFile() : WriteDisc();
    bool is_written =
        result == LTaskResult::Done || (result == LTaskResult::Cancelled && m_job.result == kVerificationFailed);
    if (!is_written)
        return result;

    // Files that could not be read are holes in a disc that is otherwise complete.
    m_job.result.entries = ErrorsOfSource(m_progress, *m_source, *m_stream);
    if (m_job.result.entries.empty()) {
        m_job.result.entries = m_source->Remarks();
        if (m_had_to_be_closed)
            m_job.result.entries.insert(m_job.result.entries.begin(),
                {kNoErrors, "The disc was closed, because it could only be written in one go. Nothing can be added.",
                    {}});
        return result;
    }
    static_cast<BurnErrorEntry&>(m_job.result) = m_job.result.entries.front();
    return LTaskResult::Failed;
}

LTaskResult DataBurn::OpenSource()
{
    if (!m_job.source_image.empty()) {
        m_source = OpenImageFileSource(m_job.source_image, m_job.result);
    } else {
        DiscImageSettings settings{.disc_type = m_job.disk_type, .left_out = m_job.left_out};
        if (m_job.settings.Bootable && GetDiscFormat(m_job.disk_type).iso9660) {
            settings.boot_sectors = m_job.settings.BootFile;
            if (access(settings.boot_sectors.c_str(), R_OK) != 0)
                return Fail(kBootFileUnreadable, LFormat("%s: %s", settings.boot_sectors, strerror(errno)));
            if (DiscImageNotes reasons; !BootImage().Load(settings.boot_sectors, reasons))
                return Fail(kBootFileUnreadable, reasons.back());
        }
        m_source = OpenTreeSource(m_progress, m_job.files, settings, m_job.unreadable, m_job.result);
    }
    if (!m_source)
        return m_job.result.code == kCanceled ? LTaskResult::Cancelled : LTaskResult::Failed;
    return LTaskResult::Done;
}

LTaskResult DataBurn::WriteImageFile()
{
    if (m_job.output_path.empty())
        return Fail(kImageNotCreated);
    m_progress.SetText("Writing the image file...", 0);
    const auto job = std::make_shared<ImageFileJob>(m_job.output_path, m_job.is_new_file, m_source);
    const LTaskResult result = LRunOrLeave(m_progress, [job](LTaskProgress& progress) { return job->Run(progress); });
    if (result == LTaskResult::Cancelled)
        return Cancel();
    m_stream = job->Stream();
    m_job.result = job->Result();
    BlameSource();
    return result;
}

// When it was an image that gave out, the disc or file it was written to is not at fault.
void DataBurn::BlameSource()
{
    const std::vector<BurnErrorEntry>& errors = m_job.result.entries;
    if (!m_job.source_image.empty() && !errors.empty() && errors.front().code != kFileChanged)
        static_cast<BurnErrorEntry&>(m_job.result) = errors.front();
}

LTaskResult DataBurn::WriteDisc()
{
    if (LTaskResult result = FindDrive(); result != LTaskResult::Done)
        return result;
    struct stat drive = {};
    stat(m_device.c_str(), &drive);
    return WriteBlocks(m_source->BlockCount(), m_source->FindFileOn(drive.st_rdev));
}

// Many drives claim that they can leave a DVD-RW open that was erased the quick way, and refuse its first block then.
LTaskResult DataBurn::SendToDrive()
{
    const bool closes_disc = m_job.settings.Finalize || !CanStayOpen(m_job.disk_type);
    LTaskResult result = SendOnce(closes_disc);
    if (result != LTaskResult::Failed || closes_disc || !m_had_to_be_closed)
        return result;
    m_job.result = kNoErrors;
    result = OpenSource();
    if (result == LTaskResult::Done)
        result = SendOnce(true);
    m_had_to_be_closed = true;
    return result;
}

LTaskResult DataBurn::SendOnce(bool closes_disc)
{
    m_written = {};
    m_stream = StartReading(m_source);
    platform::DiscWriter writer(m_device, [this] { return !m_settings.IsAt(m_device); });
    auto read = [this](std::span<uint8_t> out) {
        if (!ReadOn(out))
            return false;
        m_written.Add(out);
        return true;
    };
    writer.write(m_source->BlockCount(), read,
        {.speed = m_speed,
            .underrunProtection = m_job.settings.UnderrunProtection,
            .finalise = closes_disc,
            .overburn = m_job.settings.Overburn});

    const LTaskResult result = WatchWriter(writer);
    m_written.Finish();
    if (result == LTaskResult::Failed) {
        m_job.result.entries = ErrorsOfSource(m_progress, *m_source, *m_stream);
        BlameSource();
    }
    return result;
}

LTaskResult DataBurn::Verify()
{
    if (LTaskResult result = ReopenTray(); result != LTaskResult::Done) {
        m_job.result.code = kVerificationFailed;
        return result;
    }
    m_job.result = kNoErrors;
    m_progress.SetText("Comparing the disc with your files...", 0);
    m_progress.SetText("", 1);

    platform::SenseData sense;
    int64_t wrong_block = -1, block_count = m_source->BlockCount();
    LTaskResult result = LRunThreaded(m_progress, [&](LTaskProgress& progress) {
        platform::ScsiDevice drive;
        std::vector<uint8_t> part(PartHashes::kPartSize);
        bool is_ready = drive.open(m_device) && drive.waitUntilReady(60);
        for (int64_t index = 0; index < m_written.PartCount(); index++) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            int64_t block = index * PartHashes::kPartBlocks;
            part.resize(std::min<int64_t>(PartHashes::kPartBlocks, block_count - block) * platform::kDataBlock);
            if (!is_ready || !readDataBlocks(drive, block, part) || !m_written.IsSame(index, part)) {
                wrong_block = block;
                sense = drive.sense();
                return LTaskResult::Failed;
            }
            progress.SetProgress(double(block) / double(block_count));
        }
        return LTaskResult::Done;
    });
    if (result == LTaskResult::Cancelled)
        m_job.result = kVerificationFailed;
    else if (result == LTaskResult::Failed)
        Fail(kVerificationFailed,
            LFormat(
                "The disc does not hold what was written to it (from block %d on). Do not rely on it.", wrong_block),
            sense);
    return result;
}

} // namespace

LTaskResult WriteDataDisc(LTaskProgress& progress, DataBurnJob& job)
{
    return DataBurn(progress, job).Run();
}
