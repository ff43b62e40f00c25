/*
 * Prepares the burning of an audio CD. FindReasonNotToBurnMusic checks the length and sees to it
 * that the order names a connected burner, changing the order on the way. MakeMusicJob turns the
 * content into a job, and AcceptsMissingTitles looks through such a job for titles that CD-Text
 * can't hold.
 */
#include "compilation/music_burning.h"

#include "compilation/mp3_disc.h"
#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/disc_texts.h"

BurnErrorCode FindReasonNotToBurnMusic(LPerson& person, const DiscContent& content, BurnOrder& order)
{
    // In milliseconds, as the durations are: 6,000,000. Exactly 100 minutes still pass.
    constexpr int64_t kLongestDisc = 100 * 60'000;
    int64_t duration = 0;
    for (const LAudioCDTrack& track : content.tracks)
        duration += track.duration;
    if (duration > kLongestDisc)
        return BurnErrorCode(kDoesNotFit, "no CD holds more than 100 minutes of music");
    // Without a person this has to fail before image_path is cleared, as nobody could choose a
    // burner instead.
    if (!person.IsThere() && order.IsForImage())
        return BurnErrorCode(kImageNotCreated, "audio CDs can only be written to a disc");
    order.image_path.clear();
    // Goes round until a device is found or the question is declined. Drives are scanned anew each
    // time, so the reason fits what is connected by then.
    while (GetDriveDevice(order.settings.CDDrive).empty()) {
        constexpr int kChoose = 0, kCancel = 1;
        const bool has_none = ScanDrives().empty();
        const std::string no_image = "Orvelle Disc Burning does not support writing Audio CDs to an image file.";
        const std::string reason =
            has_none ? "No Burner Drive was detected. Please check your connections and try again. " + no_image
            : order.settings.AbsentDrive
                ? "The chosen drive is not connected, or another one is equal to it. Go on to choose a drive."
                : no_image;
        if (person.Ask({.text = reason,
                .caption = has_none ? "No Burner Drive" : "Burn Audio CD",
                .buttons = {"Burn Audio CD", "Cancel"},
                .if_nobody = kCancel}) != kChoose)
            return person.IsThere() ? kCanceled : kDriveNotResponding;
        if (order.choose_burner)
            order.choose_burner(order);
    }
    return kNoErrors;
}

AudioCdBurnJob MakeMusicJob(const DiscContent& content)
{
    AudioCdBurnJob job(content.tracks);
    job.SetAlbum(content.album_title, content.album_artist);
    job.normalize_level = GetNormalizeLevel();
    return job;
}

bool AcceptsMissingTitles(LPerson& person, const BurnOrder& order, const AudioCdBurnJob& job)
{
    constexpr int kBurn = 0;
    // The index of "Burn" among the buttons, and also the answer when nobody is there: a script
    // burns without these titles. With CD-Text off or no such titles, nothing is asked.
    const std::vector<std::string> texts = FindTextsWithoutLatin(job);
    return !order.settings.CDText || texts.empty() ||
           person.Ask({.text = LFormat("Titles on a music CD (CD-Text) can only have Latin letters. These will be "
                                       "missing there or have question marks, and players show the number of a track "
                                       "without a title:\n\n%s",
                           Shorten(texts)),
               .caption = "Titles on the Disc",
               .buttons = {"Burn", "Cancel"},
               .if_nobody = kBurn}) == kBurn;
}
