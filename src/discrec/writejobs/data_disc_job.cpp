#include "discrec/writejobs/data_disc_job.h"

#include "discrec/driver/drive_list.h"
#include "discrec/filesystems/image_file.h"
#include "discrec/writejobs/disc_burn.h"
#include "discrec/writejobs/image_check.h"
#include "discrec/writejobs/image_source.h"
#include "discrec/writejobs/part_hashes.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/detached_thread.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "platform/optical/disc_writer.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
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
    LTaskResult Verify() override;
    void StartReading();
    bool ReadOn(std::span<uint8_t> out);
    std::vector<BurnErrorEntry> ErrorsOfSource(LTaskProgress& progress);

    DataBurnJob& m_job;
    std::shared_ptr<ImageSource> m_source;
    LLeavableThread<DiscImageStream> m_stream; // of the source
    std::span<const char> m_part;              // what the stream gave and nobody has taken yet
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
    m_job.result.entries = ErrorsOfSource(m_progress);
    if (m_job.result.entries.empty()) {
        m_job.result.entries = m_source->Remarks();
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
        }
        m_source = OpenTreeSource(m_progress, m_job.files, settings, m_job.unreadable, m_job.result);
    }
    if (!m_source)
        return m_job.result.code == kCanceled ? LTaskResult::Cancelled : LTaskResult::Failed;
    return LTaskResult::Done;
}

void DataBurn::StartReading()
{
    m_stream.reset(new DiscImageStream([source = m_source](ImageOutput& out) { source->Write(out); }));
}

// Fills the span with what comes next. The stream's own progress is cancelled when it is asked to stop.
bool DataBurn::ReadOn(std::span<uint8_t> out)
{
    while (!out.empty()) {
        if (m_part.empty() && (m_stream->Next(*m_stream, m_part) != LTaskResult::Done || m_part.empty()))
            return false;
        const size_t count = std::min(out.size(), m_part.size());
        memcpy(out.data(), m_part.data(), count);
        out = out.subspan(count);
        m_part = m_part.subspan(count);
    }
    return true;
}

// Nothing is read afterwards.
std::vector<BurnErrorEntry> DataBurn::ErrorsOfSource(LTaskProgress& progress)
{
    if (!m_stream->Finish(progress))
        return {{kFileUnreadable, "The folder of the last files doesn't answer. Do not rely on them.", {}}};
    return m_source->Errors();
}

LTaskResult DataBurn::WriteImageFile()
{
    const std::string& path = m_job.output_path;
    if (path.empty())
        return Fail(kImageNotCreated);
    if (m_source->IsSource(path))
        return Fail(kImageIsSource, path);
    std::error_code ignored;
    uint64_t size = uint64_t(m_source->BlockCount()) * platform::kDataBlock;
    if (const BurnErrorCode reason = FindReasonAgainstImage(path, size); !(reason == kNoErrors))
        return Fail(reason.code, reason.message);

    m_progress.SetText("Writing the image file...", 0);
    StartReading();
    int write_error = 0;
    bool is_worse = false; // than the older image in its place, which may hold what can't be read any more
    const bool is_there = std::filesystem::is_regular_file(path, ignored);
    LTaskResult result = LRunThreaded(m_progress, [&](LTaskProgress& progress) {
        LTaskResult written = LTaskResult::Done; // unless it comes to that and fails
        bool replaced = platform::replaceAtomically(path, [&](int file) {
            written = ::WriteImageFile(progress, *m_stream, size, file);
            write_error = errno;
            is_worse = written == LTaskResult::Done && is_there &&
                       std::ranges::any_of(ErrorsOfSource(progress),
                           [](const BurnErrorEntry& error) { return error.code == kFileUnreadable; });
            if (is_worse)
                written = progress.IsCancelled() ? LTaskResult::Cancelled : LTaskResult::Failed;
            return written == LTaskResult::Done;
        });
        if (written == LTaskResult::Done && !replaced) {
            written = LTaskResult::Failed;
            write_error = errno;
        }
        return written;
    });
    if (result == LTaskResult::Cancelled)
        return Cancel();
    if (result == LTaskResult::Failed) {
        std::vector<BurnErrorEntry> errors = ErrorsOfSource(m_progress);
        Fail(kImageNotWritten,
            LFormat("%s: %s", path,
                is_worse ? "the older image was kept, because files are missing" : strerror(write_error)));
        if (!m_job.source_image.empty() && !errors.empty()) // it was the source that gave out
            static_cast<BurnErrorEntry&>(m_job.result) = errors.front();
        m_job.result.entries = std::move(errors);
    }
    return result;
}

LTaskResult DataBurn::WriteDisc()
{
    if (LTaskResult result = FindDrive(); result != LTaskResult::Done)
        return result;
    struct stat drive = {};
    stat(m_device.c_str(), &drive);
    return WriteBlocks(m_source->BlockCount(), m_source->FindFileOn(drive.st_rdev));
}

LTaskResult DataBurn::SendToDrive()
{
    StartReading();
    platform::DiscWriter writer(m_device);
    auto read = [this](std::span<uint8_t> out) {
        if (!ReadOn(out))
            return false;
        m_written.Add(out);
        return true;
    };
    writer.write(m_source->BlockCount(), read,
        {.speed = m_job.settings.Speed,
            .underrunProtection = m_job.settings.UnderrunProtection,
            .finalise = m_job.settings.Finalize || !CanStayOpen(m_job.disk_type)});

    const LTaskResult result = WatchWriter(writer, [this] { m_stream->RequestStop(); });
    m_written.Finish();
    if (result == LTaskResult::Failed && m_stream->IsCancelled())
        return Cancel(); // the drive got nothing more to write
    if (result == LTaskResult::Failed)
        m_job.result.entries = ErrorsOfSource(m_progress);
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
