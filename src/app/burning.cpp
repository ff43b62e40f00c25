// The Burn command: what has to be right before a disc is written, the settings, the copies, the result.

#include "app/burn_result_dialog.h"
#include "app/long_names_dialog.h"
#include "app/main_dialog.h"
#include "compilation/capacity.h"
#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/burnui/select_burner_dialog.h"
#include "discrec/driver/drive_list.h"
#include "discrec/driver/drive_question.h"
#include "discrec/filesystems/disc_format.h"
#include "discrec/writejobs/audio_cd_job.h"
#include "discrec/writejobs/data_disc_job.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/settings/usage_stats.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/files.h"
#include "platform/optical/drives.h"
#include "windows/content_view.h"
#include "windows/dialogs/message_box.h"
#include "windows/dialogs/percent_progress_dialog.h"

#include <algorithm>
#include <set>

namespace {

// Whether a VIDEO_TS folder begins with the files of the disc and at least one title set, all of them there. What
// follows the last title set does no harm.
bool IsCompleteVideoFolder(const LFileSystemNode& folder)
{
    // Lowercasing and sorting puts the names in the very order in which they are asked for below:
    // video_ts.bup, video_ts.ifo, video_ts.vob, vts_01_0.bup and so on. A stranger that sorts
    // before video_ts.bup makes the folder incomplete.
    std::vector<std::string> names;
    for (const auto& child : folder.GetChildren())
        names.push_back(LStrToLower(child->Name()));
    std::sort(names.begin(), names.end());
    auto next = names.begin();
    // Steps on only when the name matches, so an optional file can be tried without losing the
    // place. The end is tested first because next must not be read there.
    const auto take = [&](const std::string& name) {
        const bool is_there = next != names.end() && *next == LStrToLower(name);
        next += is_there;
        return is_there;
    };

    if (!take("VIDEO_TS.BUP") || !take("VIDEO_TS.IFO"))
        return false;
    take("VIDEO_TS.VOB");
    // A missing BUP ends the search: at set 1 no title set was found and the answer is false, at
    // set 3 two whole sets were found and it is true. A set that has begun must also have its IFO
    // and first VOB part, or the folder fails.
    for (int set = 1; set <= 99; set++) {
        if (!take(LFormat("VTS_%.2d_0.BUP", set)))
            return set > 1;
        if (!take(LFormat("VTS_%.2d_0.IFO", set)))
            return false;
        take(LFormat("VTS_%.2d_0.VOB", set));
        if (!take(LFormat("VTS_%.2d_1.VOB", set)))
            return false;
        for (int part = 2; part <= 9 && take(LFormat("VTS_%.2d_%d.VOB", set, part)); part++)
            ;
    }
    return true;
}

std::string CollectLongNames(const LFileSystemNode& folder, const std::string& prefix)
{
    // Goes down depth first, one path per line; an empty text means that nothing is too long. The
    // limit holds for the single name, not the path. It counts UTF-16 units because Joliet stores
    // 16-bit characters, so an emoji counts as two.
    std::string names;
    for (const auto& child : folder.GetChildren()) {
        const std::string path = prefix + "/" + child->Name();
        if (LUTF8ToUTF16(child->Name()).size() > kLongestJolietName)
            names += path + "\n";
        if (child->IsFolder())
            names += CollectLongNames(*child, path);
    }
    return names;
}

LFileSystemNode* FindFolder(const LFileSystemNode& parent, std::string_view name)
{
    for (const auto& child : parent.GetChildren())
        if (child->IsFolder() && LCompareNoCase(child->Name(), name) == 0)
            return child.get();
    return nullptr;
}

bool AskWithWarning(LPerson& person, const char* text, const char* caption, const char* go_on, const char* stop)
{
    // The answer is the index of a button, so go_on has to stay first. With nobody there the
    // answer is also to go on; a caller that must not do so has to test IsThere() beforehand.
    constexpr int kGoOn = 0;
    return person.Ask({.text = text,
               .caption = caption,
               .buttons = {go_on, stop},
               .if_nobody = kGoOn,
               .kind = LQuestion::Kind::Warning}) == kGoOn;
}

// Why a burn did not happen, for the usage statistics.
void RecordFailure(DiskType disk_type, std::string_view reason)
{
    constexpr size_t kLongest = 10;
    // Spaces and hyphens go before the cut, so the ten characters are not spent on them: a name
    // like "Double-Layer DVD" would be recorded as "DoubleLaye".
    std::string subject = GetDiskTypeName(disk_type);
    std::erase_if(subject, [](char c) { return c == ' ' || c == '-'; });
    SetLastFailure(subject.substr(0, kLongest), reason);
}

} // namespace

// Answers the result when there is nothing to burn, or when the person wants to change something first.
std::optional<BurnErrorCode> MainDialog::FindReasonNotToBurn()
{
    // The checks that need no drive come first, and the disc is looked at only after they have
    // passed. Burn returns a result from here directly, without WriteCopies or ShowBurnResult.
    if (m_compilation->IsEmpty()) {
        RecordFailure(m_compilation->disk_type, "There are no files in the list to burn");
        return kNothingToBurn;
    }
    if (m_compilation->disk_type == kAudioCd) {
        AudioCdBurnJob job;
        LNullTaskProgress progress;
        if (WriteAudioCd(progress, job) == LTaskResult::Failed)
            TellNotYet("Burning audio CDs");
        return job.result;
    }
    if (IsFamily(DiscFamily::Video)) {
        TellNotYet("Burning video discs");
        return kNotPossibleYet;
    }
    if (IsFamily(DiscFamily::Audio) && LSettings::GetInt32("Settings", "NormalizeLevel") != 0) {
        TellNotYet("Normalizing the volume");
        return kNotPossibleYet;
    }
    // Formats without Joliet skip this. A script gets the names in the error text; a person sees
    // them in a dialog and has to start the burn again, because the answer is kCanceled whatever
    // happens there.
    if (GetDiscFormat(m_compilation->disk_type).joliet) {
        const std::string names = CollectLongNames(*m_compilation->files.GetRoot(), {});
        if (!names.empty()) {
            if (!m_person->IsThere())
                return BurnErrorCode(
                    kDoesNotFit, LFormat("names longer than 64 characters need a UDF disc:\n%s", names));
            RunLongNamesDialog(ContentView(), names);
            return kCanceled;
        }
    }
    // With nobody there BurnOneCopy asks nothing and so does not reach CheckSpaceOnDisc. The disc
    // has to be looked at here, or the capacity below would rest on an older m_disc. For a person
    // this waits until the settings name the drive.
    if (!m_person->IsThere() && m_image_target.empty() && m_burn_settings.CDDrive != kImageFileDrive) {
        if (!LookAtDisc())
            return kCanceled;
        if (m_disc.error == kNoDisc)
            return kNoDisc;
    }
    UpdateCapacityText();
    // Has to be settled before the question, since AskWithWarning goes on when nobody is there.
    // With Overburn set, a script passes through that question and burns.
    if (m_over_capacity && !m_person->IsThere() && !m_burn_settings.Overburn)
        return kDoesNotFit;
    if (m_over_capacity &&
        !AskWithWarning(*m_person,
            "The data size exceeds disc capacity.\nBurning disc might fail if you continue.\n\nWould you like to "
            "continue?",
            "Disc Capacity Exceeded", "Continue", "Cancel")) {
        RecordFailure(m_compilation->disk_type, "There is not enough free space on the disc");
        return kCanceled;
    }
    return std::nullopt;
}

// A video disc that was made elsewhere. False when the person does not want to burn it like this.
bool MainDialog::CheckVideoFolder(DiskType& disk_type)
{
    // Compilations without VIDEO_TS and discs other than DVDs pass unchanged. disk_type becomes
    // kVideoDvd only for a complete folder; an incomplete one that is burnt anyway keeps the type
    // it had.
    const LFileSystemNode& root = *m_compilation->files.GetRoot();
    const LFileSystemNode* const video = FindFolder(root, "VIDEO_TS");
    if (!video || GetDiskTypeClass(disk_type) != DiscClass::Dvd)
        return true;
    if (!IsCompleteVideoFolder(*video)) {
        constexpr int kBurn = 0, kReAuthor = 2;
        const int answer = m_person->Ask(
            {.text = "You appear to be trying to burn a Video DVD but it is incomplete. You require a full set "
                     "of VOB, IFO and BUP files. This disc will probably not play in a DVD player. Do you wish "
                     "to burn anyway or re-author as a Video DVD?",
                .caption = "Video DVD File",
                .buttons = {"Burn", "Cancel", "Re-author"},
                .if_nobody = kBurn});
        if (answer == kReAuthor)
            TellNotYet("Authoring video discs");
        return answer == kBurn;
    }
    disk_type = kVideoDvd;
    if (FindFolder(root, "AUDIO_TS"))
        return true;
    constexpr int kAdd = 0, kCancel = 1;
    const int answer =
        m_person->Ask({.text = "You appear to be burning a Video DVD but the folder AUDIO_TS is not present. "
                               "Some players will not play this disc. Do you want this folder added now?",
            .caption = "AUDIO_TS Missing",
            .buttons = {"Add", "Cancel", "Don't Add"},
            .if_nobody = kAdd});
    if (answer == kAdd)
        m_compilation.AddFile(
            *m_compilation->files.GetRoot(), std::make_unique<LFileSystemNode>("AUDIO_TS", true, 0, time(nullptr)));
    return answer != kCancel;
}

bool MainDialog::AskImageTarget()
{
    const uint64_t size = SizeOnDisc(m_compilation.Content());
    if (!ChooseImageTarget(m_compilation->files.Label() + ".iso", size))
        return false;
    const DiscClassFacts& disc = GetDiscClassFacts(GetDiskTypeClass(m_compilation->disk_type));
    const int limit = disc.likely_megabytes;
    // The size is counted one past its whole megabytes: with a limit of 700, one byte less than
    // 700 MiB gives 699 + 1 = 700 and passes, while exactly 700 MiB gives 701 and asks.
    if (size / (1 << 20) + 1 <= uint64_t(limit) ||
        LAskThreeButtons(ContentView(),
            LFormat("The image file you are creating exceeds the likely maximum size of the %s disc you are creating "
                    "(%dMB). This image may not be burnable to an actual disc. Do you wish to proceed?",
                disc.name, limit),
            "Orvelle Disc Burning", "Proceed", "No", "Cancel") == 1)
        return true;
    RecordFailure(m_compilation->disk_type, "The image to create is too large, it may not be burnable to actual disc");
    return false;
}

// The disc that lies in the burner now makes room for the one to be written, and takes its files with it.
bool MainDialog::CheckSourcesOnBurner(const LAbstractFileSystem& files)
{
    const std::string drive = GetDriveDevice(m_burn_settings.CDDrive);
    const std::vector<LFileSystemNode*> all = FilesBelow(*files.GetRoot());
    std::vector<LFileSystemNode*> on_disc = all;
    std::erase_if(on_disc, [&drive](const LFileSystemNode* file) {
        return drive.empty() || platform::opticalDriveOf(file->SourcePath()) != drive;
    });
    if (on_disc.empty())
        return true;
    constexpr const char* kCaption = "Same Source and Destination";
    // Without these files nothing would be left to burn, so this is an error and not a question.
    if (on_disc.size() == all.size()) {
        ShowErrorBox("The files lie on the disc in the burner and cannot be written to it. Copy them to the hard drive "
                     "first.",
            kCaption);
        return false;
    }
    if (!LAskTwoButtonsSecondDefault(ContentView(),
            LFormat(
                "Files that lie on the disc in the burner cannot be written to it, such as \"%s\". Do you want to burn "
                "the disc without them?%s",
                on_disc.front()->SourcePath(),
                m_burn_settings.EraseCDRW ? " Erasing the disc would destroy them." : ""),
            kCaption, "Remove Files", "Cancel"))
        return false;
    // The list holds its own pointers, so files can leave the tree while it is walked. Files of
    // the compilation go through m_compilation; those of the MP3 tree that Burn builds are taken
    // from their parent alone.
    for (LFileSystemNode* file : on_disc)
        if (&files == &m_compilation->files)
            m_compilation.RemoveFile(*file);
        else
            file->Parent()->RemoveChild(file);
    return true;
}

// False when that was cancelled.
bool MainDialog::LookAtDisc()
{
    LProgressDialog window("Getting Disc details");
    // Loading and measuring both run behind the progress window. Only Done replaces m_disc; after
    // anything else the former one stays in force.
    if (window.Run(ContentView(), [this](LTaskProgress& progress) {
            LoadDisc(progress, m_burn_settings);
            StartCapacityThread();
            return LResultOfWait(progress.WaitForSignalForever(m_capacity_thread.Finished()));
        }) != LTaskResult::Done)
        return false;
    m_disc = m_capacity_thread.Result();
    return true;
}

// Whether the disc in the drive that the person has chosen has room.
bool MainDialog::CheckSpaceOnDisc()
{
    if (!LookAtDisc())
        return false;
    // The order matters: LookAtDisc renews m_disc, UpdateCapacityText works out m_over_capacity
    // from it, and only then is that read. When the disc is to be erased, its present free space
    // says nothing, so no question is asked.
    UpdateCapacityText();
    if (m_burn_settings.EraseCDRW || !m_over_capacity ||
        AskWithWarning(*m_person,
            "The data to be burned appears to be greater than the space available on the disc.  This could cause the "
            "disc to be unusable.\n\nDo you want to continue with burning the disc or make changes to the item list?",
            "Insufficient Space?", "Continue Burn", "Make Changes"))
        return true;
    RecordFailure(m_compilation->disk_type, "There is not sufficient space");
    return false;
}

// The tracks as files. Players go by the names, so these keep the order of the list.
void MainDialog::CollectMp3Files(LFileSystemNode& folder) const
{
    std::vector<std::string> names;
    const std::vector<LAudioCDTrack>& tracks = m_compilation->tracks;
    for (const LAudioCDTrack& track : tracks) {
        std::string& name = names.emplace_back(LMakeValidFileName(track.name));
        if (LStrToLower(LGetFileExtension(name)) != ".mp3")
            name += ".mp3";
    }
    // Names stay bare only if path and name both rise from each row to the next. Equal names count
    // as out of order, so tracks of the same name get numbers and don't clash. A single track
    // keeps its name.
    bool in_order = true;
    for (size_t row = 1; row < names.size(); row++)
        in_order &= tracks[row - 1].path < tracks[row].path && names[row - 1] < names[row];
    // The zeros make the order of the text that of the numbers: with 12 tracks the second begins
    // with "MP302-", with 120 it begins with "MP3002-". No row number has more digits than the
    // count, so the subtraction below can't wrap.
    const size_t digits = std::max<size_t>(2, std::to_string(names.size()).size());
    for (size_t row = 0; row < names.size(); row++) {
        const std::string number = std::to_string(row + 1);
        if (!in_order)
            names[row] = "MP3" + std::string(digits - number.size(), '0') + number + "-" + names[row];
        const FileToAdd file = ExamineFile(tracks[row].path);
        folder.AddChild(std::make_unique<LFileSystemNode>(file.path, false, file.size, file.time))->Rename(names[row]);
    }
}

bool MainDialog::AskBurnSettings(const LBurnSettingsQuestion& question)
{
    if (!m_image_target.empty())
        m_burn_settings.CDDrive = kImageFileDrive; // which the command line names
    if (!RunBurnSettingsDialog(ContentView(), m_burn_settings, question))
        return false;
    // When a real drive is picked instead, the target has to go: BurnOneCopy hands it to the job,
    // and WriteCopies would stop after one copy.
    if (m_burn_settings.CDDrive != kImageFileDrive)
        m_image_target.clear();
    return true;
}

// Files may have been renamed, deleted or unplugged since they were added. The compilation keeps them.
bool MainDialog::AskToLeaveOut(const DataBurnJob& job)
{
    std::vector<std::string> reasons;
    for (const BurnErrorEntry& file : job.result.entries)
        reasons.push_back(file.message);
    const std::string text = Shorten(reasons);
    constexpr const char* kCaption = "Files Are Missing";
    // Files left out before and those found unreadable now count together: with five files, two
    // left out and three unreadable, 5 < 5 is false and nothing remains to burn.
    if (job.left_out.size() + job.unreadable.size() < FilesBelow(*job.files.GetRoot()).size())
        return LAskTwoButtonsSecondDefault(ContentView(),
            text + "\n\nNothing has been written yet. Do you want to burn the disc without them?", kCaption,
            "Leave out", "Cancel");
    ShowErrorBox(text + "\n\nThere is nothing else to burn.", kCaption);
    return false;
}

BurnErrorCode MainDialog::BurnOneCopy(bool ask, const std::string& title, DiskType disk_type,
    const LAbstractFileSystem& files, std::set<const LFileSystemNode*>& left_out)
{
    if (ask) {
        if (!AskBurnSettings({.disk_type = m_compilation->disk_type}))
            return kCanceled;
        const bool to_image = m_burn_settings.CDDrive == kImageFileDrive;
        // Sources are checked before space because files may be removed there, which changes the
        // size that CheckSpaceOnDisc compares. Both need the drive just chosen, so neither can
        // come before the settings.
        if (to_image ? !AskImageTarget() : !CheckSourcesOnBurner(files) || !CheckSpaceOnDisc())
            return kCanceled;
    }
    // Each turn makes a new job, and a further turn needs the person's consent in AskToLeaveOut.
    // left_out belongs to Burn, so files given up here are also missing from later copies without
    // a new question.
    for (;;) {
        DataBurnJob job(files, m_image_target, disk_type);
        job.left_out = left_out;
        const BurnErrorCode result =
            RunBurnJob(job, title, "Do you want to abort the burn, if you do the disc will be unusable?");
        if (job.unreadable.empty() || !m_person->IsThere())
            return result;
        if (!AskToLeaveOut(job))
            return kCanceled;
        left_out.insert(job.unreadable.begin(), job.unreadable.end());
    }
}

BurnErrorCode MainDialog::RunBurnJob(DataBurnJob& job, const std::string& title, const char* stop_question)
{
    job.settings = m_burn_settings;
    job.is_attended = m_person->IsThere();
    LPercentProgressDialog window(title,
        job.output_path.empty() ? stop_question : "Are you sure you wish to cancel? There will be no image file then.");
    const LTaskResult written = window.Run(ContentView(), [&job](LTaskProgress& progress) {
        if (job.output_path.empty())
            LoadDisc(progress, job.settings);
        return WriteDataDisc(progress, job);
    });
    AcceptCancelledVerification(written, job.result);
    return job.result;
}

// As many as the settings say. Each is written by the function given, which asks for the settings when it is told to.
BurnErrorCode MainDialog::WriteCopies(const std::function<BurnErrorCode(bool ask)>& write_one)
{
    BeginDriveJob();
    const int drive_before = m_burn_settings.CDDrive;
    BurnErrorCode result;
    bool ask = m_person->IsThere();
    for (int copy = 1;;) {
        result = write_one(ask);
        if (result == kDiscNotEmpty && m_person->IsThere()) {
            // The person may allow erasing it, or put another one in.
            ShowWarningBox(
                "The inserted disc is not empty. Insert an empty disc, or a rewritable one and allow erasing "
                "it in the settings.",
                "Orvelle Disc Burning");
            ask = true;
            continue;
        }
        // Read after write_one, because the settings dialog inside it can change the drive, the
        // target and the number of copies. A file is written once, whatever that number says.
        const bool to_file = m_burn_settings.CDDrive == kImageFileDrive || !m_image_target.empty();
        const int copies = m_person->IsThere() ? m_burn_settings.Copies : m_copies_for_script;
        if (!(result == kNoErrors) || to_file || copy >= copies)
            break;
        copy++;
        ask = false;
        // Nobody can change the disc, so a script that wants two copies gets one written and then
        // this error for copy 2, which Burn records as a failure.
        if (!m_person->IsThere()) {
            result = BurnErrorCode(kDiscNotEmpty, LFormat("copy %d needs a new disc", copy));
            break;
        }
        // Cancelling here leaves result at kNoErrors: the copies already written count as a
        // success.
        if (!LAskTwoButtons(ContentView(), "Please insert a new disc to burn", LFormat("Ready to burn copy %d", copy),
                "Continue", "Cancel"))
            break;
    }

    m_image_target.clear();
    if (drive_before != kImageFileDrive && m_burn_settings.CDDrive == kImageFileDrive) {
        m_burn_settings.CDDrive = drive_before; // the image file was meant for this time
        m_burn_settings.Save();
    }
    OnDriveChanged();
    StartCapacityThread();
    return result;
}

BurnErrorCode MainDialog::Burn()
{
    // Has to come before the capacity checks: UpdateCapacityText returns early while the player
    // runs, and m_over_capacity would keep an old value.
    StopPlayback();
    if (const std::optional<BurnErrorCode> reason = FindReasonNotToBurn())
        return *reason;
    // A copy, since CheckVideoFolder may turn it into kVideoDvd. The title, the job and the usage
    // counts go by this one; the settings question, the failure record and the result go by the
    // compilation's own type.
    DiskType disk_type = m_compilation->disk_type;
    if (!CheckVideoFolder(disk_type))
        return kCanceled;

    const std::string title = LFormat(
        disk_type == kVideoDvd || !IsFamily(DiscFamily::Data) ? "Burn %s" : "Burn Data %s", GetDiskTypeName(disk_type));
    // Built for data discs too, though only the other families burn it. It has to outlive
    // WriteCopies, as left_out keeps pointers to its nodes.
    LAbstractFileSystem mp3_files(m_compilation->files.Label());
    CollectMp3Files(*mp3_files.GetRoot());
    const char* success_text = nullptr;
    std::set<const LFileSystemNode*> left_out;
    const BurnErrorCode result = WriteCopies([&](bool ask) {
        const BurnErrorCode written =
            BurnOneCopy(ask, title, disk_type, IsFamily(DiscFamily::Data) ? m_compilation->files : mp3_files, left_out);
        // Chosen inside the function, because WriteCopies clears m_image_target before it returns
        // and an image would then be reported as a disc.
        success_text = m_image_target.empty() ? "Burn has completed successfully. The disc is now ready for use."
                                              : "Orvelle Disc Burning has successfully created the ISO image file.";
        if (written == kNoErrors) {
            IncrementUsageStat(LFormat("bc_%s", GetDiskTypeFacts(disk_type).kind));
            IncrementUsageStat(LFormat("bm_%s", GetMediaTypeKey(m_disc.media)));
        }
        return written;
    });
    // Cancelling is left out so that a more exact reason stays recorded, such as the one
    // CheckSpaceOnDisc stores before it makes BurnOneCopy answer kCanceled.
    if (!(result == kNoErrors) && !(result == kCanceled))
        RecordFailure(m_compilation->disk_type, "Burning failed");
    if (m_person->IsThere())
        ShowBurnResult(ContentView(), success_text, result, m_compilation->disk_type);
    return result;
}
