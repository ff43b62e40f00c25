#include "discrec/writejobs/disc_tools.h"

#include "discrec/drives/disc_identity.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/writejobs/copy_music_disc.h"
#include "discrec/writejobs/disc_track_info.h"
#include "discrec/writejobs/erase_job.h"
#include "discrec/writejobs/image_check.h"
#include "discrec/writejobs/recorder_lock.h"
#include "discrec/writejobs/save_image_job.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/files/work_folder.h"
#include "platform/optical/disc_reader.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <optional>
#include <system_error>

namespace {

uint64_t SizeOfImage(const DiscTrackInfo& info)
{
    return uint64_t(info.block_count) * platform::kDataBlock;
}

// A script hears the code's own text, and the reason.
BurnErrorCode Refuse(LPerson& person, BurnOrder& order, int code, const char* text, const char* reason = "")
{
    person.Ask({.text = text, .caption = "Orvelle Disc Burning", .kind = LQuestion::Kind::Error});
    order.is_told = true;
    return BurnErrorCode(code, reason);
}

// Reads what is in the drive; a message tells what makes a disc unfit to be read.
BurnErrorCode ExamineSource(
    LPerson& person, BurnOrder& order, DiscTrackInfo& info, const char* blank_text, const char* protected_text)
{
    const LTaskResult result = person.Watch({.title = "Getting Disc details", .run = [&](LTaskProgress& progress) {
                                                 LoadDisc(progress, order.settings);
                                                 const LTaskResult read = ReadDiscTrackInfo(progress, info);
                                                 return read == LTaskResult::Done ? FindDataEnd(progress, info) : read;
                                             }});
    const auto refuse = [&](int code, const char* text, const char* reason = "") {
        return Refuse(person, order, code, text, reason);
    };
    if (result == LTaskResult::Failed)
        return refuse(info.result.code, BurnErrorCode::GetCodeMessage(info.result.code));
    if (result == LTaskResult::Cancelled)
        return kCanceled;
    if (info.media == MediaType::NoDisc)
        return refuse(kNoDisc, "There is no disc in the selected drive");
    if (info.is_copy_protected && protected_text)
        return refuse(kCopyProtected, protected_text);
    if (info.is_blank)
        return refuse(kDiscUnreadable, blank_text, "it is blank");
    if (info.has_more_tracks && info.tracks.empty())
        return refuse(kDiscUnreadable,
            "The disc was never closed. If a camera or TV recorder wrote it, close it there (\"finalize\"). If its "
            "burning was broken off, it can't be read.",
            "it was never closed. If a camera or TV recorder wrote it, close it there (\"finalize\")");
    if (info.tracks.empty())
        return refuse(kDiscUnreadable, "The disc's list of tracks can't be read. Clean the disc and try again.",
            "its list of tracks can't be read. Clean the disc and try again");
    if (info.HasWrongTracks())
        return refuse(kDiscUnreadable, "The disc's list of tracks is wrong, as some music CDs have it against copies",
            "its list of tracks is wrong");
    return kNoErrors;
}

// A disc whose writing was broken off lists all files and holds some, or doesn't list the last ones.
BurnErrorCode AskToReadHalf(LPerson& person, const DiscTrackInfo& info)
{
    constexpr int kCopy = 0, kCancel = 1;
    const int64_t size = info.block_count * platform::kDataBlock, missing = info.missing * platform::kDataBlock;
    const std::string reason = info.has_more_tracks ? "holds more, which can't be read because it was never closed"
                                                    : DescribeHalf(size, size + missing);
    if (reason.empty())
        return kNoErrors;
    if (!person.IsThere())
        return BurnErrorCode(kDiscUnreadable, "it " + reason);
    const int answer = person.Ask({.text = LFormat("The disc %s. Do you want to copy it all the same?", reason),
        .caption = "Orvelle Disc Burning",
        .buttons = {"Copy", "Cancel"},
        .by_return = kCancel,
        .kind = LQuestion::Kind::Warning});
    return answer == kCopy ? kNoErrors : kCanceled;
}

// Whether the disc in the drive isn't the one that the image was read from: it is blank, or could be read and is
// different. What can't be read may be the source with a fingerprint on it. Discs without an ISO 9660 file system begin
// alike: what tells them apart stands behind block 256. A copy that was broken off begins like the source, and is
// shorter; whole ones may lack some blocks at their end.
// Of several sessions, a drive may find only the first ones on a dirty disc.
bool HoldsOtherDisc(LTaskProgress& progress, int drive, const std::string& image, bool has_sessions)
{
    constexpr int kAtOnce = 16, kEnd = 512, kDescriptors = 16, kUdfAnchor = 256, kMayLack = 150;
    const auto is_other = AskDrive(progress, [device = GetDriveDevice(drive), image, has_sessions] {
        platform::DiscState state;
        platform::ScsiDevice disc;
        LFile file;
        if (askForDisc(device, state) != platform::DriveAnswer::answered || !disc.open(device))
            return false;
        if (!file.Open(image))
            return !LFileExists(image); // cleaned away meanwhile: nothing can be written, and the job tells why
        const bool is_half = !has_sessions && !state.isOverwritable && !state.tracks.empty() &&
                             state.used + kMayLack < file.Size() / platform::kDataBlock;
        bool is_other = state.isBlank || is_half || std::ranges::any_of(state.tracks, &platform::DiscTrack::isAudio);
        for (int block = 0; block < kEnd && !is_other; block += kAtOnce) {
            std::vector<uint8_t> in_image(kAtOnce * platform::kDataBlock);
            in_image.resize(file.Read(in_image.data(), in_image.size()));
            if (in_image.empty())
                break;
            if (has_sessions && (block == kDescriptors || block == kUdfAnchor))
                continue; // an image has those of the last session there
            std::vector<uint8_t> on_disc(in_image.size());
            const bool is_read = readDataBlocks(disc, block, on_disc);
            ForgetLastUse(in_image);
            ForgetLastUse(on_disc);
            is_other = is_read && on_disc != in_image;
        }
        return is_other;
    });
    return is_other.value_or(false);
}

// A disc that can be overwritten has no last block that was written.
bool CanBeReadOnTarget(LPerson& person, const BurnOrder& order, const std::string& image)
{
    DiscImageReader reader;
    if (order.IsForImage() || !reader.Open(image) || !reader.IsReadFromEnd())
        return true;
    DiscTrackInfo target{.drive = order.settings.CDDrive};
    person.Watch({.title = "Looking at the disc",
        .run = [&target](LTaskProgress& progress) { return ReadDiscTrackInfo(progress, target); }});
    return !target.is_overwritable;
}

// Players don't show films from another kind of disc. Who has them on a CD, as some make them, gets another one.
DiskType FindTypeOfCopy(const DiscTrackInfo& disc, const std::string& image)
{
    const auto media = GetMediaClass(disc.media);
    DiscImageReader reader;
    if (media == DiscClass::Dvd && reader.Open(image) && reader.IsVideoDvd())
        return kVideoDvd;
    if (media == DiscClass::BluRay && reader.Open(image) && reader.IsVideoBluray())
        return kVideoBluRay;
    return kDiscImage;
}

BurnErrorCode WriteImage(LPerson& person, BurnOrder& order, const std::string& path, const char* title,
    const DiscTrackInfo* source = nullptr)
{
    const DiskType disk_type = source ? FindTypeOfCopy(*source, path) : kDiscImage;
    const auto write = [&](bool choose) -> BurnErrorCode {
        std::error_code ignored;
        if (choose && !order.choose(order, std::filesystem::file_size(path, ignored)))
            return kCanceled;
        const auto is_other = [&](LTaskProgress& progress) {
            return HoldsOtherDisc(progress, order.settings.CDDrive, path, source && source->last_session > 0);
        };
        if (source && order.image_path.empty() && !WaitForOtherDisc(person, order, source->drive, is_other))
            return person.IsThere() ? kCanceled : kDiscNotEmpty;
        if (!ShowDisc(person, order))
            return kCanceled;
        if (!CanBeReadOnTarget(person, order, path))
            return BurnErrorCode(kWrongDisc, "the files of this one are only found on discs that are written once");
        const LAbstractFileSystem no_files;
        DataBurnJob job(no_files, order.image_path, disk_type);
        job.SetSourceImage(path);
        return WriteCopy(person, order, job, title, "Are you sure you wish to cancel, any disc may be unusable?");
    };
    return WriteCopies(person, order, write);
}

} // namespace

BurnErrorCode CreateIsoFromDisc(LPerson& person, BurnOrder& order, std::string path, const ChooseImagePath& choose)
{
    const RecorderLock lock(GetDriveDevice(order.settings.CDDrive));
    DiscTrackInfo info{.drive = order.settings.CDDrive};
    const BurnErrorCode fitness =
        ExamineSource(person, order, info, "The source disc is blank so an ISO image cannot be created",
            "The disc in the drive is copyrighted, an ISO image cannot be created");
    if (fitness != kNoErrors)
        return fitness;
    if (info.HasAudioTrack())
        return Refuse(person, order, kMixedDisc, BurnErrorCode::GetCodeMessage(kMixedDisc));
    if (const BurnErrorCode half = AskToReadHalf(person, info); half != kNoErrors)
        return half;
    if (path.empty()) {
        path = "newiso.iso";
        if (!choose)
            return kImageNotCreated;
        if (!choose(path, SizeOfImage(info)))
            return kCanceled;
    }
    order.image_path = path;
    DiscToFileJob job{.drive = info.drive, .path = path};
    person.Watch({.title = "Create ISO Image",
        .run = [&job](LTaskProgress& progress) { return SaveDiscImage(progress, job); },
        .tells_time_left = true});
    return job.result;
}

BurnErrorCode SaveBootSectors(LPerson& person, BurnOrder& order, const ChooseImagePath& choose)
{
    constexpr uint64_t kLikelySize = 16384;
    DiscTrackInfo info{.drive = order.settings.CDDrive};
    const BurnErrorCode fitness =
        ExamineSource(person, order, info, "The source disc is blank so an ISO image cannot be created", nullptr);
    if (fitness != kNoErrors)
        return fitness;
    DiscToFileJob job{.drive = info.drive, .path = "boot.bin"};
    if (!choose(job.path, kLikelySize))
        return kCanceled;
    order.image_path = job.path;
    person.Watch({.title = "Create Boot Sector File",
        .run = [&job](LTaskProgress& progress) { return ExtractBootSectors(progress, job); }});
    return job.result;
}

BurnErrorCode WriteIsoToDisc(LPerson& person, BurnOrder& order, const std::string& path)
{
    const std::optional<ImageFault> fault = FindImageFault(person, path);
    if (!fault)
        return kCanceled;
    if (!fault->reason.empty()) {
        constexpr int kWrite = 0, kCancel = 1;
        if (fault->is_hopeless || !person.IsThere())
            return BurnErrorCode(kImageNotRead, fault->reason);
        if (person.Ask({.text = fault->reason + ". Do you want to write it to a disc all the same?",
                .caption = "Write ISO Image",
                .buttons = {"Write", "Cancel"},
                .by_return = kCancel,
                .kind = LQuestion::Kind::Warning}) != kWrite)
            return kCanceled;
    }
    return WriteImage(person, order, path, "Write ISO Image");
}

// What speaks against erasing the disc in the drive, and which one it is.
static BurnErrorCode ExamineDiscToErase(
    LPerson& person, BurnOrder& order, const std::string& device, DiscIdentity& disc)
{
    DiscTrackInfo info{.drive = order.settings.CDDrive};
    std::string lost;
    const auto look = [&](LTaskProgress& progress) {
        LoadDisc(progress, order.settings);
        LTaskResult result = ReadDiscTrackInfo(progress, info);
        if (result == LTaskResult::Done)
            result = FindFileOnDisc(progress, order.in_use, device, lost);
        if (result == LTaskResult::Done && !IdentifyRewritableDisc(progress, device, disc))
            result = LTaskResult::Cancelled;
        return result;
    };
    if (person.Watch({.title = "Getting Disc details", .run = look}) == LTaskResult::Cancelled)
        return kCanceled;
    if (info.result != kNoErrors)
        return Refuse(person, order, info.result.code, BurnErrorCode::GetCodeMessage(info.result.code));
    if (!IsErasableMedia(info.media)) {
        person.Ask({.text = "Disc type must be rewritable in order to be erased.",
            .caption = "Invalid Disc Type",
            .kind = LQuestion::Kind::Error});
        order.is_told = true;
        return kNotRewritable;
    }
    if (lost.empty())
        return kNoErrors;
    const std::string reason = LFormat("%s %s, or choose \"New Disc\"", lost, kLiesOnDisc);
    return Refuse(
        person, order, kDiscAlreadyBurned, ("The disc is still needed: " + reason + ".").c_str(), reason.c_str());
}

BurnErrorCode EraseDisc(LPerson& person, BurnOrder& order, bool leave_in_drive)
{
    const auto refuse = [&] {
        return Refuse(person, order, kDriveNotOpened,
            "The disc is not erased: another start of the program is just writing or copying it.", kInUseByOther);
    };
    std::string device;
    // A question may stay open for long. Whoever has put in another disc meanwhile is asked about that one.
    for (std::optional<DiscIdentity> agreed; person.IsThere() || !agreed;) {
        order.settings.FindChosenDrive(); // it may have got another number
        device = GetDriveDevice(order.settings.CDDrive);
        if (RecorderLock::IsHeldByOther(device))
            return refuse();
        DiscIdentity disc;
        const BurnErrorCode reason = ExamineDiscToErase(person, order, device, disc);
        if (reason != kNoErrors)
            return reason;
        if (agreed == disc)
            break;
        if (order.expected && disc != *order.expected && !person.IsThere())
            return BurnErrorCode(kDiscNotEmpty, "It is another one than before");
        // A script may have chosen another drive since the person did.
        const std::string place = ScanDrives().size() > 1 ? " in " + GetDriveLabel(order.settings.CDDrive) : "";
        constexpr int kErase = 0, kCancel = 1;
        if (person.Ask({.text = LFormat(
                            "Orvelle Disc Burning will now %s the loaded re-writable disc%s. Once this operation has "
                            "started, the disc will become unreadable.  Do you wish to proceed?",
                            order.settings.FullErase ? "erase every part of" : "quick erase", place),
                .caption = "Erase Re-writable disc",
                .buttons = {"Erase", "Cancel"},
                .by_return = kCancel,
                .if_nobody = kErase}) != kErase)
            return kCanceled;
        agreed = disc;
    }

    const RecorderLock lock(device);
    if (!lock.IsOurs()) // since the disc was looked at
        return refuse();
    EraseJob job{.device = device, .drive = order.settings, .everything = order.settings.FullErase};
    const auto erase = [&](LTaskProgress& progress) {
        const LTaskResult erased = EraseDiscDR(progress, job);
        if (!leave_in_drive && order.settings.CDLoadEject)
            MoveTray(progress, order.settings.CDDrive, false);
        return erased;
    };
    person.Watch({.title = "Erase Disc", .run = erase, .tells_time_left = true, .writes_disc = true});
    return job.result;
}

BurnErrorCode CopyDisc(
    LPerson& person, BurnOrder& order, const std::function<bool(const std::string& folder, uint64_t bytes)>& has_room)
{
    std::optional<RecorderLock> source(GetDriveDevice(order.settings.CDDrive));
    if (const int target = FindDriveByName(person, order.image_path); target >= 0) {
        order.copy_target.emplace().ChooseDrive(target); // which may be unplugged while the source is read
        order.image_path.clear();
    }
    DiscTrackInfo info{.drive = order.settings.CDDrive};
    const BurnErrorCode fitness =
        ExamineSource(person, order, info, "The source disc is blank so Orvelle cannot copy it",
            "The source disc is copyrighted and Orvelle cannot copy it");
    if (fitness != kNoErrors)
        return fitness;
    if (info.HasAudioTrack() && info.HasDataTrack())
        return Refuse(person, order, kMixedDisc,
            "The disc holds music and also files for computers. Such discs can't be copied.");
    if (const BurnErrorCode half = AskToReadHalf(person, info); half != kNoErrors)
        return half;
    if (!LDeleteAbandonedWork(person))
        return kCanceled;
    if (info.HasAudioTrack())
        return CopyMusicDisc(person, order, info, source, has_room);

    if (has_room && !has_room(LGetTempFolder(), SizeOfImage(info)))
        return kCanceled;
    const LWorkFolder folder = LWorkFolder::Create();
    if (!folder)
        return BurnErrorCode(kImageNotCreated, LFormat("%s: %s", LGetTempFolder(), strerror(errno)));
    DiscToFileJob job{.drive = info.drive, .path = LMakePath(folder.Path(), "copy.iso")};
    const auto read = [&](LTaskProgress& progress) {
        const LTaskResult saved = SaveDiscImage(progress, job);
        if (saved == LTaskResult::Done && order.settings.CDLoadEject)
            MoveTray(progress, info.drive, false);
        return saved;
    };
    person.Watch({.title = "Reading Source Disc", .run = read, .tells_time_left = true});
    if (job.result != kNoErrors)
        return job.result;
    if (!TurnToCopyTarget(order, source))
        return kDriveNotResponding;
    order.ready_work = &kReadDisc;
    return WriteImage(person, order, job.path, "Write Destination Copy", &info);
}
