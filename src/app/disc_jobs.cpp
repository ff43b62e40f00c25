// Burning and the other jobs with discs: the person chooses where and how, and sees the result.

#include "app/burn_result_dialog.h"
#include "app/long_names_dialog.h"
#include "app/main_dialog.h"
#include "compilation/mp3_disc.h"
#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/burnui/select_burner_dialog.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/writejobs/disc_tools.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/standard_folders.h"
#include "foundation/settings/settings.h"
#include "foundation/threads/run_or_leave.h"
#include "services/install_component.h"
#include "windows/content_view.h"
#include "windows/file_panels.h"

#include <optional>
#include <string>

using namespace std::string_literals;

// Takes the order from the base class and adds the window's answers to it. Each call needs an
// EndBurning, or m_busy stays set and the capacity thread stays stopped. The functions stored in
// the order hold this object, so the order must not outlive it.
BurnOrder MainDialog::BeginBurning(DiskType disk_type, const std::string& image_name)
{
    m_capacity_thread.StopAndWait();
    m_busy = true;
    // With nobody there, the drive stays as the script named it.
    if (m_person->IsThere())
        m_burn_settings.FindChosenDrive();
    BurnOrder order = CommandLineRun::BeginBurning(disk_type, image_name);
    order.disc = m_disc;
    // The name is captured by value, because the caller's string may be gone when the order asks.
    order.choose = [this, disk_type, image_name](BurnOrder& chosen, uint64_t bytes) {
        return ChooseBurnSettings(chosen, chosen.is_music_copy ? kAudioCd : disk_type, image_name, bytes);
    };
    order.choose_burner = [this](BurnOrder& chosen) {
        return SelectBurnerDialog::DoModal(ContentView(), chosen.settings);
    };
    order.show_disc = [this](const BurnOrder& chosen) {
        m_disc = chosen.disc;
        // An empty drive doesn't overwrite m_last_media, so MediaInOpenTray can still go by the
        // last real disc.
        if (m_disc.media != MediaType::NoDisc)
            m_last_media = m_disc.media;
        m_burn_settings = chosen.settings;
        UpdateCapacityText();
    };
    order.show_long_names = [this](const std::string& names) { RunLongNamesDialog(ContentView(), names); };
    return order;
}

void MainDialog::EndBurning(const BurnOrder& order)
{
    CommandLineRun::EndBurning(order);
    m_busy = false;
    OnDriveChanged();
    StartCapacityThread();
}

void MainDialog::ShowResult(
    const BurnOrder& order, const char* success_text, const BurnErrorCode& result, std::optional<DiskType> disk_type)
{
    if (m_person->IsThere() && !order.is_told)
        ShowBurnResult(*m_person, ContentView(), success_text, result, disk_type, order.settings.Overburn,
            !order.image_path.empty());
}

// Mostly that of the last burn, unless the image needs a larger kind of disc.
MediaType MainDialog::MediaInOpenTray(uint64_t image_bytes) const
{
    const std::optional<DiscClass> last = GetMediaClass(m_last_media);
    // Megabytes are rounded down here: for a disc of 700, an image of 700 and a half counts as 700
    // and has room.
    const bool has_room = last && image_bytes / (1 << 20) <= uint64_t(GetDiscClassFacts(*last).likely_megabytes);
    return has_room ? m_last_media : MediaType::NoDisc;
}

// False means that the person backed out. For an image file the settings come first, then the
// path, and then the question of size, each asked only if the one before was answered.
bool MainDialog::ChooseBurnSettings(
    BurnOrder& order, DiskType disk_type, const std::string& image_name, uint64_t needed_bytes)
{
    if (!order.image_path.empty())
        order.settings.CDDrive = kImageFileDrive; // which the command line names
    LBurnSettingsQuestion question{.disk_type = disk_type};
    if (disk_type == kDiscImage) {
        question.verb = "Burn Target";
        question.disc_in_drive =
            order.disc.media == MediaType::NoDisc ? MediaInOpenTray(needed_bytes) : order.disc.media;
    }
    if (order.is_music_copy)
        question.verb = "Burn Target Copy of";
    if (!RunBurnSettingsDialog(ContentView(), order.settings, question))
        return false;
    order.copies = order.settings.Copies;
    if (order.settings.CDDrive != kImageFileDrive) {
        // A path from the command line would otherwise still stand for the target, although a real
        // burner was chosen.
        order.image_path.clear();
        return true;
    }
    // A ready disc image skips the question of size, which measures against the type of the
    // compilation and not against that image.
    return ChooseImageTarget(order.image_path, image_name, needed_bytes) &&
           (disk_type == kDiscImage || AskWhetherImageFits(needed_bytes));
}

bool MainDialog::AskWhetherImageFits(uint64_t bytes)
{
    const DiscClassFacts& disc = GetDiscClassFacts(GetDiskTypeClass(m_compilation->disk_type));
    constexpr int kProceed = 0;
    // Rounded up, unlike in MediaInOpenTray: for a disc of 700, an image of 699 and a half counts
    // as 700 and passes, while one of exactly 700 counts as 701 and is asked about.
    if (bytes / (1 << 20) + 1 <= uint64_t(disc.likely_megabytes) ||
        m_person->Ask(
            {.text = LFormat(
                 "The image file you are creating exceeds the likely maximum size of the %s disc you are creating "
                 "(%dMB). This image may not be burnable to an actual disc. Do you wish to proceed?",
                 disc.name, disc.likely_megabytes),
                .caption = "Orvelle Disc Burning",
                .buttons = {"Proceed", "Cancel", "No"}}) == kProceed)
        return true;
    RecordBurnFailure(
        m_compilation->disk_type, "The image to create is too large, it may not be burnable to actual disc");
    return false;
}

// True means that a drive is settled, be it by the person or by a script. After a cancel nothing
// is refreshed, as the choice is the old one.
bool MainDialog::ChooseDrive(const char* title)
{
    if (m_person->IsThere() && !SelectBurnerDialog::DoModal(ContentView(), m_burn_settings, title)) // a script names it
        return false;
    OnDriveChanged();
    StartCapacityThread();
    return true;
}

// The drive that is read may hold the only copy of something: the next disc is written where the last one was. But the
// next one to read lies where this one did.
BurnErrorCode MainDialog::ReadFromChosenDrive(const char* title, const std::function<BurnErrorCode()>& read)
{
    if (!m_person->IsThere()) // a script names it
        return ChooseDrive(title) ? read() : kCanceled;
    const LDriveForOneJob drive_for_one_job;
    // Refers to the drive part of the burn settings only, so the exchange below leaves the other
    // settings alone.
    LDriveChoice& chosen = m_burn_settings;
    const LDriveChoice burner = chosen;
    // The first time there is no earlier source, and the dialog starts from the burner. Later,
    // with burner B and last source A, it opens on A, and B is put back at the end.
    chosen = m_last_source.value_or(burner);
    chosen.FindChosenDrive();
    BurnErrorCode result = kCanceled;
    if (ChooseDrive(title)) {
        m_last_source = chosen;
        result = read();
    }
    // Reached after a cancel too, since the drive was exchanged before the question. The refresh
    // that follows must come after it, to show the burner again.
    chosen = burner;
    chosen.FindChosenDrive();
    OnDriveChanged();
    StartCapacityThread();
    return result;
}

void MainDialog::OpenOrCloseDrive(bool close)
{
    if (m_burn_settings.FindChosenDrive())
        OnDriveChanged();
    // The job gets its own copy of the drive and doesn't look at m_burn_settings while it runs.
    m_person->Watch({.title = close ? "Load Disc Into Drive" : "Eject Disc From Drive",
        .run = [close, drive = m_burn_settings.CDDrive](LTaskProgress& progress) {
            return MoveTray(progress, drive, close) ? LTaskResult::Done : LTaskResult::Failed;
        }});
    StartCapacityThread();
}

// Runs the checks that need a person or the window before the base class burns: the song is
// stopped, changed files are reopened, and the encoder is fetched. Leaving the search or the
// installation cancels the burn.
BurnErrorCode MainDialog::Burn()
{
    m_songs.Stop();
    // Whoever comes back from a tag editor with a click on "Burn" may be faster than OnActivate.
    const auto read = [paths = FilesOfRows()](LTaskProgress& progress) {
        return ReadFileStates(paths, [&progress] { return progress.IsCancelled(); });
    };
    const std::optional<FileStates> states = LFindOrLeave(*m_person, "Looking at the files", read);
    if (!states)
        return kCanceled;
    ReopenChangedFiles(*states, ShorterFiles::Leave); // what may have lost its end is refused
    std::string encoder;
    // An audio CD needs no MP3 encoder, nor do tracks that are all MP3 files already.
    const bool needs_encoder = m_compilation->disk_type != kAudioCd && !HasAllMp3Files(m_compilation->tracks);
    if (needs_encoder && m_person->IsThere() && !LInstallComponentWithDialog("lame", encoder, ContentView()))
        return kCanceled;
    return CommandLineRun::Burn();
}

BurnErrorCode MainDialog::WriteIsoToDisc(const std::string& given_path)
{
    std::string path = given_path;
    if (path.empty() && m_person->IsThere()) {
        std::string folder = LSettings::GetString("Settings", "SaveAsDir", LGetDocumentsFolder());
        const std::string filter = LFormat("ISO Image (%s)", LGetFilePatterns(LFileKind::DiscImage)) +
                                   "\0All Files (*)"s; // some were saved without extension
        if (!LBrowseForFile(ContentView(), path, "Select an ISO Image to burn", folder, filter, "iso"))
            return kCanceled;
        LSettings::SetString("Settings", "SaveAsDir", folder);
    }
    return CommandLineRun::WriteIsoToDisc(path);
}

BurnErrorCode MainDialog::CreateIsoFromDisc(const std::string& path)
{
    // Whether to overwrite is asked only once a drive is chosen, and a refusal still puts the
    // burner back.
    return ReadFromChosenDrive("Select the Drive to Read From",
        [&] { return AskToOverwrite(path) ? CommandLineRun::CreateIsoFromDisc(path) : kCanceled; });
}

BurnErrorCode MainDialog::CopyDisc()
{
    m_songs.Stop();
    return ReadFromChosenDrive("Select the Drive to Copy From", [this] { return CommandLineRun::CopyDisc(); });
}

void MainDialog::SaveBootSectors()
{
    ReadFromChosenDrive(nullptr, [this] {
        BurnOrder order = BeginBurning(kDiscImage, {});
        // The leading colons pick the free function; without them this method would be found. The
        // path is asked for by the job, which then knows the number of bytes.
        const BurnErrorCode result = ::SaveBootSectors(m_at_work, order,
            [this](std::string& path, uint64_t bytes) { return AskImageFilePath("Boot Sector File", path, bytes); });
        // Ends the busy state before the result is shown, so the window is in order again while
        // the person reads it.
        EndBurning(order);
        ShowResult(order, "The image file has been successfully created.", result, m_compilation->disk_type);
        return result;
    });
}
