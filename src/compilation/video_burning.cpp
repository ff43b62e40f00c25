/*
 * Makes the encoded files of a video disc from a list of films, before the burning itself.
 * AuthorVideoDisc leads: it first looks for reasons to refuse, then copies the films into the
 * author's movie, prepares the menus and encodes in a watched task. The author is shared, because
 * a thread that was left behind may still be using it after a cancel. Where a refusal or a missing
 * menu file has been shown to the person, order.is_told is set along with it.
 */
#include "compilation/video_burning.h"

#include "compilation/burning.h"
#include "compilation/capacity.h"
#include "compilation/prepare_menus.h"
#include "discrec/writejobs/image_check.h"
#include "foundation/files/paths.h"
#include "foundation/files/work_folder.h"
#include "foundation/threads/listening_progress.h"
#include "foundation/threads/run_or_leave.h"
#include "foundation/threads/threaded_task.h"
#include "platform/base/files.h"
#include "video/settings/video_output_settings.h"

#include <optional>

namespace {

// Whether the image lies beside the encoded films for a while. Nothing when the person gives up, because its folder
// doesn't answer.
std::optional<bool> IsBesideFilms(LPerson& person, const std::string& image)
{
    // Without an image nothing but the films needs room, so the space check isn't doubled.
    if (image.empty())
        return false;
    // Image and films are captured by value, so that the search doesn't depend on this call when
    // the person leaves it. A bare file name such as "disc.iso" has no folder and is looked up as
    // ".".
    return LFindOrLeave(person, "Looking at the image's folder", [image, films = LGetTempFolder()](LTaskProgress&) {
        const std::string folder = LGetFolderFromPath(image);
        return platform::mountPoint(folder.empty() ? "." : folder) == platform::mountPoint(films);
    });
}

// Encoding takes long. What stands against the disc is better known before.
BurnErrorCode FindReasonAgainstDisc(const DiscContent& content, const BurnOrder& order)
{
    const LDiscCapacity& disc = order.disc;
    // An error found while reading the drive tells more than a plain kNoDisc, so it goes first.
    if (disc.media == MediaType::NoDisc)
        return disc.error == kNoErrors ? kNoDisc : disc.error;
    // The kind of medium is checked before its contents, as erasing can't turn it into another
    // kind.
    const BurnErrorCode reason = FindReasonAgainstMedia(disc.media, content.disk_type);
    if (reason != kNoErrors)
        return reason;
    // A used disc passes only when the setting and the medium both allow erasing. A full
    // rewritable disc gives kNoErrors with EraseCDRW on and kDiscNotEmpty with it off.
    const bool can_be_erased = order.settings.EraseCDRW && IsErasableMedia(disc.media);
    return disc.error == kDiscAlreadyBurned && !can_be_erased ? kDiscNotEmpty : kNoErrors;
}

} // namespace

// The old titles go first, so a second call doesn't double them. Each film then asks for the
// number after the last title: with two there, the next one asks for 3. This counts on GetTitleSet
// adding it, and keeps the order of the list.
void SyncTitlesToAuthor(const DiscContent& content, LMovieManager& movie)
{
    movie.ClearTitles();
    for (const VideoTitleEntry& film : content.films) {
        AuthoringItem& title = movie.GetTitleSet(int(movie.GetTitles().size()) + 1);
        title.name = film.name;
        title.items = {
            {.clip = {.path = film.path, .duration = film.duration}, .chapters = film.chapters, .look = film.look}};
    }
}

BurnErrorCode FindReasonNotToAuthor(LPerson& person, const DiscContent& content, BurnOrder& order)
{
    // Tells the person, records the failure and hands the code back, so that a check can refuse in
    // one return.
    const auto refuse = [&](int code, const char* caption, const std::string& text, const char* reason) {
        person.Ask({.text = text, .caption = caption, .for_script = text, .kind = LQuestion::Kind::Error});
        order.is_told = true;
        RecordBurnFailure(content.disk_type, reason);
        return code;
    };
    // The message has its limit written out, so it must change together with kMostTitles.
    if (content.films.size() > LMovieManager::kMostTitles)
        return refuse(kDoesNotFit, "Too Many Titles",
            LFormat("A %s cannot have more than 99 titles. You have added %d in the list.",
                content.disk_type == kVideoDvd ? "DVD" : "Blu-ray disc", content.films.size()),
            "There are too many titles for DVD");
    // Old work goes before the free space is measured, so that the room it took counts as free.
    if (!LDeleteAbandonedWork(person))
        return kCanceled;
    const std::optional<bool> is_beside = IsBesideFilms(person, order.image_path);
    if (!is_beside)
        return kCanceled;
    // An image on the same volume as the films needs its room while they are still there. Content
    // of 4 GB then takes 8 GB, otherwise 4 GB.
    if (platform::freeBytes(LGetTempFolder()) < SizeOnDisc(content) * (*is_beside ? 2 : 1))
        return refuse(kNoHardDriveSpace, "Orvelle Disc Burning",
            "There is not enough space in the temporary data folder to author the disc.  Please free up some space, or "
            "select a different temporary data folder in Settings.",
            "There is not enough space in the temporary data folder to author the disc");
    return kNoErrors;
}

bool IsAuthored(const LMovieAuthor& author)
{
    return !author.disc.GetRoot()->GetChildren().empty();
}

// Films may lie in a folder that doesn't answer: then a cancel leaves the author to its thread.
static LTaskResult Author(LTaskProgress& progress, const std::shared_ptr<LMovieAuthor>& author, BurnErrorCode& error)
{
    // Keeps the reason heard during the work, for a failure whose result has no message of its
    // own.
    LListeningProgress listening(progress);
    // The task holds its own share of the author, which therefore lives as long as a thread left
    // behind needs it.
    const LTaskResult result =
        LRunOrLeave(listening, [author](LTaskProgress& task) { return RunAuthoring(task, *author); });
    // Checked before author->result is read, since after a cancel the thread may not have finished
    // with it. A cancel also wins over work that ended just then.
    if (progress.IsCancelled()) {
        author->DeleteFiles();
        error = kCanceled;
        return LTaskResult::Cancelled;
    }
    error = author->result;
    if (error.message.empty())
        error.message = listening.reason;
    return result;
}

BurnErrorCode AuthorVideoDisc(
    LPerson& person, const DiscContent& content, BurnOrder& order, const std::shared_ptr<LMovieAuthor>& author)
{
    // A further copy uses the files that are there, without new checks or encoding.
    if (IsAuthored(*author))
        return kNoErrors;
    BurnErrorCode error = FindReasonNotToAuthor(person, content, order);
    if (error == kNoErrors)
        error = order.IsForImage() ? FindReasonAgainstImage(person, order.image_path, SizeOnDisc(content))
                                   : FindReasonAgainstDisc(content, order);
    if (error != kNoErrors)
        return error;

    const bool is_dvd = content.disk_type == kVideoDvd;
    author->Create(is_dvd ? LMovieAuthor::Kind::Dvd : LMovieAuthor::Kind::BluRay, LGetTempFolder(),
        content.files.Label(), VideoOutputSettings::kSection);
    SyncTitlesToAuthor(content, author->movie);
    std::string missing_file; // of the menu
    // The task writes to error and missing_file through references, so Watch may not return before
    // it ends. Only the encoding inside Author can be left to its own thread. When PrepareMenus
    // fails, nothing is encoded and error stays clear.
    const LTaskResult result = person.Watch({.title = LFormat("Authoring %s", GetDiskTypeName(content.disk_type)),
        .run =
            [&](LTaskProgress& progress) {
                return PrepareMenus(progress, content, author->movie, missing_file) ? Author(progress, author, error)
                                                                                    : LTaskResult::Failed;
            },
        .tells_time_left = true,
        .stop_question = order.IsForImage()
                             ? kStopImageQuestion
                             : "Are you sure you wish to cancel? The films will have to be encoded again.",
        .is_for_disc = !order.IsForImage()});
    // Author deletes the files for a cancel that it notices. With error still clear it didn't, so
    // they are deleted here.
    if (result == LTaskResult::Cancelled && error == kNoErrors) { // asked while the last film was finished
        author->DeleteFiles();
        return kCanceled;
    }
    if (!missing_file.empty()) {
        TellWhatMenuLacks(person, missing_file);
        RecordBurnFailure(content.disk_type, "Something that the menu needs is missing");
        order.is_told = true;
    }
    // A failure without a code of its own, as after PrepareMenus, gets the general one for the
    // kind of disc.
    if (result == LTaskResult::Failed && error == kNoErrors)
        return is_dvd ? kDvdAuthoringFailed : kBluRayAuthoringFailed;
    return error;
}
