#include "compilation/burning.h"

#include "compilation/capacity.h"
#include "compilation/disc_sources.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/late_files.h"
#include "compilation/mp3_disc.h"
#include "compilation/music_burning.h"
#include "compilation/renamed_files.h"
#include "compilation/video_burning.h"
#include "compilation/video_folders.h"
#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/file_state.h"
#include "foundation/files/folders.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/settings/usage_stats.h"
#include "foundation/texts/encodings.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/base/files.h"

#include <algorithm>
#include <cerrno>
#include <memory>
#include <optional>
#include <set>

namespace {

// The place is that of the folder, and is left as it was. A project from elsewhere may have folders that lie thousands
// deep, and more text than anybody could read.
void CollectLongNames(const LFileSystemNode& folder, std::string& place, std::string& names)
{
    constexpr size_t kEnough = 1 << 20;
    for (const auto& child : folder.GetChildren()) {
        if (names.size() > kEnough)
            return;
        if (LUTF8ToUTF16(child->Name()).size() > kLongestJolietName)
            names += child->Name() + (place.empty() ? "" : "  in " + place) + "\n"; // the end of a line may be hidden
        if (!child->IsFolder())
            continue;
        const size_t length = place.size();
        place += "/" + child->Name();
        CollectLongNames(*child, place, names);
        place.resize(length);
    }
}

bool AskWithWarning(LPerson& person, const std::string& text, const char* caption, const char* go_on, const char* stop)
{
    constexpr int kGoOn = 0;
    return person.Ask({.text = text,
               .caption = caption,
               .buttons = {go_on, stop},
               .if_nobody = kGoOn,
               .kind = LQuestion::Kind::Warning}) == kGoOn;
}

// A Blu-ray film is one file. It would be noticed after an hour of encoding that it has no place.
bool AcceptsFolderForFilms(LPerson& person, const DiscContent& content)
{
    const std::string folder = LGetTempFolder();
    return content.disk_type != kVideoBluRay || SizeOfLongestFilm(content) <= platform::largestFile(folder) ||
           AskWithWarning(person,
               LFormat("The temporary data folder is on a drive that is formatted with FAT and takes no files of 4 GB "
                       "or more. The longest film is likely to need one. Choose a folder on another drive in the "
                       "settings.\n\n%s\n\nWould you like to continue all the same?",
                   folder),
               "Temporary Data Folder", "Continue", "Cancel");
}

// The boot sectors stay with a disc whose file system is changed. Computers start from ISO 9660 alone.
bool AcceptsDiscThatStartsNothing(LPerson& person, const Compilation& compilation, const BurnOrder& order)
{
    if (!order.settings.Bootable || compilation->Family() != DiscFamily::Data ||
        GetDiscFormat(compilation->disk_type).iso9660)
        return true;
    constexpr int kBurn = 0, kCancel = 1;
    const std::string text = "This disc has boot sectors, but no computer can start from a disc with UDF alone.";
    return person.Ask({.text = text + " Choose another file system for it, or burn it without them.",
               .caption = "Boot Sectors",
               .buttons = {"Burn", "Cancel"},
               .by_return = kCancel,
               .if_nobody = kCancel,
               .for_script = text,
               .kind = LQuestion::Kind::Warning}) == kBurn;
}

// Whoever has too much for a disc may delete files on the hard drive, or make them smaller there.
int64_t FindFreedSize(LPerson& person, const DiscContent& content)
{
    const std::vector<LFileSystemNode*> listed = FilesBelow(*content.files.GetRoot());
    const std::vector<FileToAdd> files = ExamineFiles(person, SourcePaths(content));
    int64_t freed = 0;
    for (size_t i = 0; i < files.size(); i++)
        freed += int64_t(listed[i]->Size()) - int64_t(files[i].size);
    return freed;
}

uint64_t SizeOnDiscNow(LPerson& person, const Compilation& compilation)
{
    const uint64_t listed = SizeOnDisc(compilation.Content());
    return compilation->Family() == DiscFamily::Data ? listed - FindFreedSize(person, compilation.Content()) : listed;
}

bool IsTooLarge(LPerson& person, const Compilation& compilation, const BurnOrder& order)
{
    const int drive = order.IsForImage() ? kImageFileDrive : order.settings.CDDrive;
    const double ratio = DescribeCapacity(compilation.Content(), order.disc, drive, order.settings).ratio;
    if (ratio <= 1 || compilation->Family() != DiscFamily::Data)
        return ratio > 1;
    return ratio * double(SizeOnDiscNow(person, compilation)) > double(SizeOnDisc(compilation.Content()));
}

bool AskAboutExcess(LPerson& person, DiskType disk_type)
{
    const auto ask = [&person](const char* caption, const char* excess) {
        const std::string text = LFormat("%s might fail if you continue.\n\nWould you like to continue?", excess);
        return AskWithWarning(person, text, caption, "Continue", "Cancel");
    };
    switch (disk_type) {
    case kAudioCd:
        return ask(
            "Audio Duration Is Too Long.", "The total duration of audios exceeds CD disc capacity.\nBurning audio CD");
    case kVideoDvd:
        return ask("Video Duration Is Too Long.",
            "The total duration of videos exceeds DVD disc capacity.\nBurning video DVD");
    case kVideoBluRay:
        return ask("Video Duration Is Too Long.",
            "The total duration of videos exceeds Blu-ray disc capacity.\nBurning video Blu-ray disc");
    default:
        return ask("Disc Capacity Exceeded", "The data size exceeds disc capacity.\nBurning disc");
    }
}

// The person may have chosen a lower bit rate, and left the conversion for later: only it tells how much fits now.
bool HasSongsOfOlderSettings(const Compilation& compilation)
{
    return std::ranges::any_of(compilation->tracks,
        [](const LAudioCDTrack& track) { return track.mp3 && !HasMp3File(track, track.mp3->level); });
}

// Whoever is there sees them, and can shorten them.
BurnErrorCode FindReasonInNames(LPerson& person, const Compilation& compilation, const BurnOrder& order)
{
    if (!GetDiscFormat(compilation->disk_type).joliet)
        return kNoErrors;
    std::string place, names;
    CollectLongNames(*compilation->files.GetRoot(), place, names);
    if (names.empty())
        return kNoErrors;
    if (!person.IsThere()) {
        const DiscClass disc = GetDiskTypeFacts(compilation->disk_type).disc;
        const std::string_view keyword = GetDiskTypeFacts(GetDataType(disc, DataFileSystem::Udf)).keywords[0];
        const std::string text = LFormat("Names longer than 64 characters need a UDF disc%s:\n%s",
            keyword.empty() ? "" : LFormat(" (-type %s)", keyword), names);
        person.Ask({.text = text, .caption = "Long Names", .for_script = text});
        return kDoesNotFit;
    }
    if (order.show_long_names)
        order.show_long_names(names);
    return kCanceled;
}

BurnErrorCode FindReasonInSize(LPerson& person, Compilation& compilation, BurnOrder& order)
{
    // A larger disc may have been put in since the person's was looked at.
    if (!order.IsForImage() && (!person.IsThere() || IsTooLarge(person, compilation, order))) {
        if (!LookAtDisc(person, order))
            return kCanceled;
        if (!person.IsThere() && order.disc.error == kNoDisc)
            return kNoDisc;
    }
    if (HasSongsOfOlderSettings(compilation) && IsTooLarge(person, compilation, order))
        if (const BurnErrorCode result = BringMp3FilesToLevel(person, compilation); result != kNoErrors)
            return result;
    if (!IsTooLarge(person, compilation, order))
        return kNoErrors;
    if (!person.IsThere() && !order.settings.Overburn)
        return kDoesNotFit;
    if (AskAboutExcess(person, compilation->disk_type))
        return kNoErrors;
    RecordBurnFailure(compilation->disk_type, "There is not enough free space on the disc");
    return kCanceled;
}

// There is nothing to burn, or the person wants to change something first.
BurnErrorCode FindReasonNotToBurn(LPerson& person, Compilation& compilation, BurnOrder& order)
{
    if (compilation->IsEmpty()) {
        RecordBurnFailure(compilation->disk_type, "There are no files in the list to burn");
        return kNothingToBurn;
    }
    BurnErrorCode reason;
    if (compilation->disk_type == kAudioCd)
        reason = FindReasonNotToBurnMusic(person, compilation.Content(), order);
    else if (compilation->Family() == DiscFamily::Video)
        reason = FindReasonNotToAuthor(person, compilation.Content(), order);
    if (reason != kNoErrors)
        return reason;
    if (!AcceptsFolderForFilms(person, compilation.Content()) ||
        !AcceptsDiscThatStartsNothing(person, compilation, order))
        return kCanceled;
    reason = FindReasonInNames(person, compilation, order);
    return reason == kNoErrors ? FindReasonInSize(person, compilation, order) : reason;
}

// Whether the disc in the drive that the person has chosen has room.
bool CheckSpaceOnDisc(LPerson& person, const Compilation& compilation, BurnOrder& order)
{
    if (!LookAtDisc(person, order))
        return false;
    if (order.settings.EraseCDRW || !IsTooLarge(person, compilation, order))
        return true;
    // How large films become is an estimate.
    const bool may_fit = order.settings.Overburn || compilation->Family() == DiscFamily::Video;
    const char* const disc = GetDiscClassFacts(GetDiskTypeClass(compilation->disk_type)).name;
    if (!may_fit)
        person.Ask({.text = LFormat("The files do not fit on the %s. Insert a larger %s, remove some of them, or "
                                    "choose another kind of disc for them.",
                        disc, disc),
            .caption = "Insufficient Space",
            .kind = LQuestion::Kind::Error});
    else if (AskWithWarning(person,
                 "The data to be burned appears to be greater than the space available on the disc.  This could cause "
                 "the disc to be unusable.\n\nDo you want to continue with burning the disc or make changes to the "
                 "item list?",
                 "Insufficient Space?", "Continue Burn", "Make Changes"))
        return true;
    RecordBurnFailure(compilation->disk_type, "There is not sufficient space");
    return false;
}

// Files may have been renamed, deleted or unplugged since they were added. The compilation keeps them.
bool AskToLeaveOut(LPerson& person, const DataBurnJob& job)
{
    std::vector<std::string> reasons;
    for (const BurnErrorEntry& file : job.result.entries)
        reasons.push_back(file.message);
    const std::string text = Shorten(reasons);
    constexpr const char* kCaption = "Files Are Missing";
    constexpr int kLeaveOut = 0, kCancel = 1;
    if (job.left_out.size() + job.unreadable.size() < FilesBelow(*job.files.GetRoot()).size())
        return person.Ask(
                   {.text = text + "\n\nNothing has been written yet. Do you want to burn the disc without them?",
                       .caption = kCaption,
                       .buttons = {"Leave out", "Cancel"},
                       .by_return = kCancel,
                       .if_nobody = kCancel}) == kLeaveOut;
    person.Ask(
        {.text = text + "\n\nThere is nothing else to burn.", .caption = kCaption, .kind = LQuestion::Kind::Error});
    return false;
}

// The one of last night may lie in a folder of the disc.
void LeaveImageOut(Compilation& compilation, const BurnOrder& order)
{
    if (!order.image_path.empty())
        compilation.NoteNotMissed(FindWholePath(order.image_path));
}

// A compilation on its way to one disc or several. What was encoded for the first serves them all.
class DiscWriting {
public:
    DiscWriting(LPerson& person, Compilation& compilation, BurnOrder& order, DiskType disk_type)
        : m_person(person)
        , m_compilation(compilation)
        , m_order(order)
        , m_disk_type(disk_type)
        , m_music(MakeMusicJob(compilation.Content()))
        , m_mp3_files(compilation->files.Label())
    {
    }

    BurnErrorCode WriteOne(bool choose)
    {
        if (choose) {
            if (!LetChoose())
                return kCanceled;
            LeaveImageOut(m_compilation, m_order);
            // While a disc is fetched, a phone or another program may put more into the folders.
            if (!FollowRenamedFiles(m_person, m_compilation) || !AcceptsFoldersAsListed(m_person, m_compilation))
                return kCanceled;
        }
        if (!ForgetLostFiles())
            return kCanceled;
        const DiscSources sources(m_compilation, m_order.settings, IsEncoded());
        BurnErrorCode result = sources.Check(m_person, m_compilation, m_order);
        if (result != kNoErrors)
            return result;
        if (m_disk_type == kAudioCd) {
            m_music.sources = sources.Originals();
            return WriteCopy(m_person, m_order, m_music, GetBurnTitle(m_disk_type));
        }
        const std::optional<bool> is_new_file = IsNewFile();
        result = is_new_file ? Encode() : BurnErrorCode(kCanceled);
        return result == kNoErrors ? WriteFiles(sources.Originals(), *is_new_file) : result;
    }

    std::string DescribeFailure() const
    {
        if (IsVideo() && !IsAuthored(*m_author))
            return "Authoring and burning failed";
        return m_disk_type == kAudioCd ? LFormat("Burning failed: drive: %s", GetDriveName(m_order.settings.CDDrive))
                                       : "Burning failed";
    }

private:
    bool IsVideo() const { return m_compilation->Family() == DiscFamily::Video; }
    bool IsData() const { return m_compilation->Family() == DiscFamily::Data; }

    // The drive, or an image file.
    bool LetChoose()
    {
        const DiscContent& content = m_compilation.Content();
        const bool seems_too_large = DescribeCapacity(content, {}, kImageFileDrive, m_order.settings).ratio > 1;
        const uint64_t size = seems_too_large ? SizeOnDiscNow(m_person, m_compilation) : SizeOnDisc(content);
        return m_order.choose(m_order, size) &&
               (m_order.IsForImage() || CheckSpaceOnDisc(m_person, m_compilation, m_order)) &&
               (m_disk_type != kAudioCd || AcceptsMissingTitles(m_person, m_order, m_music));
    }

    // Whether the image will replace nothing, for certain: a share may not answer at once. No answer when the person
    // gives up, because its folder has none.
    std::optional<bool> IsNewFile() const
    {
        if (!m_order.IsForImage())
            return false;
        return LFindOrLeave(m_person, "Looking at the image's folder",
            [path = m_order.image_path](LTaskProgress&) { return !LFileExists(path) && errno == ENOENT; });
    }

    bool IsEncoded() const
    {
        return IsAuthored(*m_author) || m_music.music.IsReady() || !m_mp3_files.GetRoot()->GetChildren().empty();
    }

    // What was encoded for the disc before lies among the caches, which cleaning programs empty. Then all of it is made
    // again. False when a folder doesn't answer and nobody waits for it.
    bool ForgetLostFiles()
    {
        LAbstractFileSystem& encoded = IsVideo() ? m_author->disc : m_mp3_files;
        std::vector<std::string> paths;
        for (const LFileSystemNode* file : FilesBelow(*encoded.GetRoot()))
            if (!m_left_out.contains(file))
                paths.push_back(file->SourcePath());
        const std::vector<FileToAdd> files = ExamineFiles(m_person, paths);
        if (std::ranges::any_of(files, [](const FileToAdd& file) { return !file.has_content; })) {
            m_author->DeleteFiles(); // a part may be left
            m_order.ready_work = nullptr;
            encoded.Clear();
            m_left_out.clear(); // they were among these
        }
        return files.size() == paths.size();
    }

    // Data go to the disc as they are.
    BurnErrorCode Encode()
    {
        if (IsData())
            return kNoErrors;
        if (!IsVideo())
            return MakeMp3Files(m_person, m_compilation, *m_mp3_files.GetRoot());
        const BurnErrorCode result = AuthorVideoDisc(m_person, m_compilation.Content(), m_order, m_author);
        m_order.ready_work = result == kNoErrors ? &kEncodedFilms : nullptr;
        return result;
    }

    // Again without files that can't be read any more, as the person wants it.
    BurnErrorCode WriteFiles(const std::vector<std::string>& originals, bool is_new_file)
    {
        const LAbstractFileSystem& files = IsData() ? m_compilation->files : IsVideo() ? m_author->disc : m_mp3_files;
        for (;;) {
            DataBurnJob job(files, m_order.image_path, m_disk_type);
            job.is_new_file = is_new_file;
            job.sources = originals;
            job.left_out = m_left_out;
            for (const LFileSystemNode* file : FilesBelow(*files.GetRoot()))
                if (m_left_out.contains(file)) // it may lie on the disc to be erased
                    job.sources.push_back(file->SourcePath());
            const BurnErrorCode result = WriteCopy(m_person, m_order, job, GetBurnTitle(m_disk_type),
                "Do you want to abort the burn, if you do the disc will be unusable?");
            if (IsVideo() || job.unreadable.empty() || !m_person.IsThere()) // films can be encoded again
                return result;
            if (!AskToLeaveOut(m_person, job))
                return kCanceled;
            m_left_out.insert(job.unreadable.begin(), job.unreadable.end());
        }
    }

    LPerson& m_person;
    Compilation& m_compilation;
    BurnOrder& m_order;
    const DiskType m_disk_type; // that of a video disc for data that are one
    AudioCdBurnJob m_music;
    const std::shared_ptr<LMovieAuthor> m_author = std::make_shared<LMovieAuthor>();
    LAbstractFileSystem m_mp3_files;
    std::set<const LFileSystemNode*> m_left_out;
};

} // namespace

void RecordBurnFailure(DiskType disk_type, std::string_view reason)
{
    constexpr size_t kLongest = 10;
    std::string subject = GetDiskTypeName(disk_type);
    std::erase_if(subject, [](char c) { return c == ' ' || c == '-'; });
    SetLastFailure(subject.substr(0, kLongest), reason);
}

static BurnErrorCode BurnCompilation(LPerson& person, Compilation& compilation, BurnOrder& order)
{
    if (const BurnErrorCode reason = FindReasonNotToBurn(person, compilation, order); reason != kNoErrors)
        return reason;
    DiskType disk_type = compilation->disk_type;
    LeaveImageOut(compilation, order);
    if (!FollowRenamedFiles(person, compilation) || !AcceptsFoldersAsListed(person, compilation))
        return kCanceled;
    if (!AcceptsVideoFolders(person, compilation, order, disk_type))
        return kCanceled;

    DiscWriting writing(person, compilation, order, disk_type);
    const BurnErrorCode result = WriteCopies(person, order, [&](bool choose) {
        const BurnErrorCode written = writing.WriteOne(choose);
        if (written == kNoErrors) {
            LeaveImageOut(compilation, order);
            IncrementUsageStat(LFormat("bc_%s", GetDiskTypeFacts(disk_type).kind));
            IncrementUsageStat(LFormat("bm_%s", GetMediaTypeKey(order.disc.media)));
        }
        return written;
    });
    if (result != kNoErrors && result != kCanceled && !order.is_told)
        RecordBurnFailure(compilation->disk_type, writing.DescribeFailure());
    return result;
}

static void NameGrownFiles(LPerson& person, Compilation& compilation, BurnErrorCode& result)
{
    for (const std::string& path : TakeFilesAsTheyAre(person, compilation))
        result.entries.push_back({kNoErrors, LFormat("\"%s\" is larger now than when it was added.", path), {}});
}

// DVD recorders take a Blu-ray disc for none at all, or say that it can't be read.
static bool IsForOtherDrive(const BurnErrorCode& result, DiskType disk_type, const LDiscCapacity& disc)
{
    return (result == kNoDisc || result == kDiscUnreadable || result == kWrongDisc) &&
           GetDiskTypeClass(disk_type) == DiscClass::BluRay && disc.dvd_drive_found && !disc.blu_ray_drive_found;
}

BurnErrorCode Burn(LPerson& person, Compilation& compilation, BurnOrder& order)
{
    BurnErrorCode result = BurnCompilation(person, compilation, order);
    if (IsForOtherDrive(result, compilation->disk_type, order.disc))
        return BurnErrorCode(kWrongDrive, "Blu-ray discs need a Blu-ray recorder");
    if (result == kDoesNotFit)
        NameGrownFiles(person, compilation, result);
    return result;
}
