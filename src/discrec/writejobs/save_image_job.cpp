#include "discrec/writejobs/save_image_job.h"

#include "discrec/drives/disc_identity.h"
#include "discrec/drives/drive_list.h"
#include "discrec/filesystems/byte_writer.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/filesystems/image_file.h"
#include "discrec/writejobs/disc_track_info.h"
#include "discrec/writejobs/image_check.h"
#include "discrec/writejobs/last_session.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <unistd.h>
#include <utility>
#include <vector>

namespace {

constexpr int kBlocksAtOnce = 16;

// Answers Done only for a disc that an image file can hold.
LTaskResult ExamineDisc(LTaskProgress& progress, DiscToFileJob& job, DiscTrackInfo& info)
{
    info.drive = job.drive;
    LTaskResult result = ReadDiscTrackInfo(progress, info);
    job.result = info.result;
    if (result != LTaskResult::Done)
        return result;
    if (info.media == MediaType::NoDisc)
        job.result = kNoDisc;
    else if (info.is_blank || info.tracks.empty())
        job.result = BurnErrorCode(kDiscUnreadable, "The disc is empty.");
    else if (info.is_copy_protected)
        job.result = kCopyProtected;
    else if (info.HasAudioTrack())
        job.result = kMixedDisc;
    return job.result == kNoErrors ? LTaskResult::Done : LTaskResult::Failed;
}

constexpr int kClosingBlocks = 2; // of a CD track that was written on its own: no drive can read them
constexpr int kSeamBlocks = 7;    // nor those between what was added to a CD that was used like a memory stick

// Reads a second time block by block where a part cannot be read. Behind the data an image may end early. Between the
// sessions of a CD there is nothing to read, and the image holds zeros. The image's folder may stop answering, and then
// the copy is left to its thread: all that it uses is its own.
class DiscCopy {
public:
    DiscCopy(const DiscTrackInfo& disc, std::string path)
        : m_path(std::move(path))
        , m_device(GetDriveDevice(disc.drive))
        , m_tracks(disc.tracks)
        , m_last_session(disc.last_session)
        , m_data_end(disc.data_end)
        , m_block_count(disc.block_count)
    {
    }

    bool OpenDrive() { return m_drive.open(m_device); }

    LTaskResult Run(LTaskProgress& progress)
    {
        result = FindReasonAgainstImage(m_path, uint64_t(m_block_count) * platform::kDataBlock);
        if (result != kNoErrors)
            return LTaskResult::Failed;
        const bool is_new = access(m_path.c_str(), F_OK) != 0 && errno == ENOENT;
        LTaskResult copied = LTaskResult::Done; // unless it comes to that and fails
        const bool is_written = platform::replaceAtomically(m_path, [&](int file) {
            copied = Copy(progress, file);
            if (copied == LTaskResult::Done && is_new && IsNameTaken(m_path)) {
                result = BurnErrorCode(kImageNotWritten, LFormat("%s: %s", m_path, kNameTaken));
                copied = LTaskResult::Failed;
            }
            return copied == LTaskResult::Done;
        });
        return is_written || copied != LTaskResult::Done ? copied : FailToWrite();
    }

    BurnErrorCode result; // when it has failed

private:
    LTaskResult Copy(LTaskProgress& progress, int file)
    {
        const DiscBeingRead disc(m_device);
        std::vector<uint8_t> part;
        for (int64_t block = 0; block < m_block_count; block += kBlocksAtOnce) {
            if (progress.IsCancelled())
                return LTaskResult::Cancelled;
            part.resize(std::min<int64_t>(kBlocksAtOnce, m_block_count - block) * platform::kDataBlock);
            if (!Read(block, part))
                return LTaskResult::Failed;
            if (!platform::writeAll(file, {reinterpret_cast<const char*>(part.data()), part.size()}))
                return FailToWrite();
            progress.SetProgress(double(block) / double(m_block_count));
        }
        if (const char* const change = disc.FindChange()) {
            result = BurnErrorCode(kDiscUnreadable, change);
            return LTaskResult::Failed;
        }
        const bool is_complete =
            ShowLastSession(m_drive, m_last_session, file) && KeepLastSectorLast(m_drive, m_block_count, file);
        const LTaskResult flushed = is_complete ? FlushImageFile(progress, file) : LTaskResult::Failed;
        return flushed == LTaskResult::Failed ? FailToWrite() : flushed;
    }

    LTaskResult FailToWrite()
    {
        result = BurnErrorCode(kImageNotWritten, LFormat("%s: %s", m_path, strerror(errno)));
        return LTaskResult::Failed;
    }

    const platform::DiscTrack* FindTrack(int64_t block) const
    {
        const auto track = std::ranges::find_if(
            m_tracks, [block](const auto& t) { return block >= t.start && block < t.start + t.length; });
        return track == m_tracks.end() ? nullptr : &*track;
    }

    bool Read(int64_t first, std::vector<uint8_t>& part)
    {
        if (FindTrack(first) && readDataBlocks(m_drive, first, part))
            return EndSeam();
        for (size_t at = 0; at < part.size(); at += platform::kDataBlock) {
            const int64_t block = first + int64_t(at / platform::kDataBlock);
            const platform::DiscTrack* const track = FindTrack(block);
            if (track && readDataBlocks(m_drive, block, {&part[at], platform::kDataBlock})) {
                if (!EndSeam())
                    return false;
                continue;
            }
            // How far the files reach isn't known of every disc, such as old ones of a Mac.
            const bool is_of_another_kind = m_drive.sense().isOfAnotherKind();
            const bool is_closing =
                track && block >= track->start + track->length - kClosingBlocks && is_of_another_kind;
            const bool is_missed = track && block < m_data_end && !is_closing;
            const bool is_seam = is_missed && is_of_another_kind && ++m_seam <= kSeamBlocks;
            if (is_missed && !is_seam) {
                const bool is_film = is_of_another_kind; // of a Video CD
                result = is_film ? BurnErrorCode(kMixedDisc) : ReasonNotRead(m_drive, LFormat("block %d", block));
                return false;
            }
            if (is_seam || block < m_tracks.back().start) {
                std::fill_n(part.begin() + at, platform::kDataBlock, 0);
                continue;
            }
            const BurnErrorCode reason = ReasonNotRead(m_drive, LFormat("block %d", block));
            if (HasMoreBehind(block)) {
                result = reason;
                return false;
            }
            part.resize(at);
            m_block_count = block;
        }
        return true;
    }

    // Such as a second layer with files of its own, or data for the disc's repair. A few looks tell: each of them takes
    // seconds where nothing can be read.
    bool HasMoreBehind(int64_t block)
    {
        constexpr int kLooks = 8;
        std::vector<uint8_t> found(platform::kDataBlock);
        for (int look = 1; look <= kLooks; look++) {
            const int64_t place = block + (m_block_count - 1 - block) * look / kLooks;
            if (readDataBlocks(m_drive, place, found) && std::ranges::any_of(found, [](uint8_t byte) { return byte; }))
                return true;
        }
        return false;
    }

    // Games have sound between their data, in fewer blocks at a time.
    bool EndSeam()
    {
        const int seam = std::exchange(m_seam, 0);
        if (seam == 0 || seam == kSeamBlocks)
            return true;
        result = kMixedDisc;
        return false;
    }

    const std::string m_path, m_device;
    platform::ScsiDevice m_drive;
    const std::vector<platform::DiscTrack> m_tracks;
    const int64_t m_last_session;
    const int64_t m_data_end;
    int64_t m_block_count;
    int m_seam = 0; // blocks of it so far
};

} // namespace

LTaskResult SaveDiscImage(LTaskProgress& progress, DiscToFileJob& job)
{
    DiscTrackInfo info;
    if (LTaskResult result = ExamineDisc(progress, job, info); result != LTaskResult::Done)
        return result;
    if (FindDataEnd(progress, info) == LTaskResult::Cancelled) {
        job.result = kCanceled;
        return LTaskResult::Cancelled;
    }
    const auto copy = std::make_shared<DiscCopy>(info, job.path);
    if (!copy->OpenDrive()) {
        job.result = kDriveNotResponding;
        return LTaskResult::Failed;
    }
    progress.SetText("Saving ISO Image", 0);
    const LTaskResult result = LRunOrLeave(progress, [copy](LTaskProgress& task) { return copy->Run(task); });
    job.result = result == LTaskResult::Cancelled ? BurnErrorCode(kCanceled) : copy->result;
    return result;
}

LTaskResult ExtractBootSectors(LTaskProgress& progress, DiscToFileJob& job)
{
    constexpr uint64_t kLargestLoader = 1 << 30; // a disc that claims more isn't to be believed
    DiscTrackInfo info;
    LTaskResult result = ExamineDisc(progress, job, info);
    if (result != LTaskResult::Done && job.result != kCopyProtected)
        return result;

    progress.SetText("Extracting Boot Sectors", 0);
    platform::ScsiDevice drive;
    drive.open(GetDriveDevice(job.drive));
    std::string loader;
    result = LRunThreaded(progress, [&](LTaskProgress& task) {
        // A damaged or hostile disc may have more folders to look through than anybody would wait for.
        bool has_read_all = true;
        const auto read = [&](uint32_t first, uint32_t count) {
            std::string sectors;
            for (size_t i = 0; i < count && sectors.size() == i * platform::kDataBlock && !task.IsCancelled(); i++)
                sectors += ReadSectors(drive, first + i, 1);
            has_read_all &= sectors.size() == count * platform::kDataBlock;
            return sectors;
        };
        DiscImageReader reader;
        reader.Open(read);
        auto found = reader.FindBootLoader();
        if (found && found->byte_count > kLargestLoader)
            found.reset();
        if (found)
            loader = read(found->sector, uint32_t(SectorsFor(found->byte_count)));
        if (task.IsCancelled())
            return LTaskResult::Cancelled;
        if (!has_read_all) // also when a loader was found: how long it is stands in a folder
            return LTaskResult::Failed;
        if (found)
            loader.resize(found->byte_count);
        return LTaskResult::Done;
    });

    if (result == LTaskResult::Cancelled) {
        job.result = kCanceled;
        return result;
    }
    job.result = kNoErrors;
    if (result == LTaskResult::Failed)
        job.result = ReasonNotRead(drive, {});
    else if (loader.empty())
        job.result = kNoBootSectors;
    else if (!platform::replaceAtomically(job.path, loader))
        job.result = BurnErrorCode(kBootSectorsNotSaved, LFormat("%s: %s", job.path, strerror(errno)));
    return job.result == kNoErrors ? LTaskResult::Done : LTaskResult::Failed;
}
