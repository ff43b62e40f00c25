#include "app/command_line_run.h"

#include "authoring/current_template.h"
#include "compilation/disc_names.h"
#include "compilation/disc_sources.h"
#include "compilation/disc_types.h"
#include "compilation/project.h"
#include "discrec/drives/drive_list.h"
#include "discrec/writejobs/disc_tools.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/threads/run_or_leave.h"
#include "media/reader/encrypted_packets.h"

#include <optional>

CommandLineRun::CommandLineRun(CompilationWatcher* watcher) : m_compilation(watcher) {}

int CommandLineRun::RunAlone(const std::vector<std::string>& arguments, std::string& result)
{
    NewCompilation();
    const int answer = Run(arguments, result);
    LDeleteFolder(LGetCurrentTemplateFolder());
    return answer;
}

void CommandLineRun::NewCompilation()
{
    BeginDisc(FindDiskType(LSettings::GetInt32("Settings", "DiskType", kAudioCd)).value_or(kAudioCd));
}

void CommandLineRun::BeginDisc(DiskType disk_type)
{
    LSettings::UseForDisc({});
    m_burn_settings.Load();
    m_compilation.Replace(CreateEmptyDisc(disk_type));
    m_compilation.SetProject({}); // what comes next must not take the old one's place
}

LTaskResult CommandLineRun::ChangeDiscType(DiskType disk_type)
{
    const LTaskResult result = ::ChangeDiscType(m_at_work, m_compilation, disk_type);
    m_burn_settings.Load();
    return result;
}

LTaskResult CommandLineRun::AddPaths(AddFilesJob job)
{
    const DiskType disk_type = m_compilation->disk_type;
    const LTaskResult result = AddFiles(m_at_work, m_compilation, job);
    if (m_compilation->disk_type != disk_type) // a song has changed it
        m_burn_settings.Load();
    return result;
}

LTaskResult CommandLineRun::OpenProject(const std::string& path)
{
    const LTaskResult result = ::OpenProject(m_at_work, m_compilation, path);
    m_burn_settings.Load(); // the project tells whether there is CD-Text
    return result;
}

// The next disc of this type is called so, too, unless it gets a name of its own.
void CommandLineRun::NameDisc(const std::string& name)
{
    SetDefaultDiscName(m_compilation->disk_type, name);
    m_compilation.SetLabel(name);
}

void CommandLineRun::Clear()
{
    BeginDisc(m_compilation->disk_type);
}

BurnOrder CommandLineRun::BeginBurning(DiskType, const std::string&)
{
    m_burn_settings.Copies = m_copies;
    return {.settings = m_burn_settings, .image_path = m_image_target, .copies = m_copies};
}

void CommandLineRun::EndBurning(const BurnOrder& order)
{
    m_at_work.EndJob();
    const LDriveChoice before = m_burn_settings;
    m_burn_settings = order.settings;
    m_burn_settings.BeginNextDisc();
    if (before.CDDrive != kImageFileDrive && m_burn_settings.CDDrive == kImageFileDrive)
        static_cast<LDriveChoice&>(m_burn_settings) = before; // the image file was meant for this time
    m_burn_settings.FindChosenDrive(); // it may have been unplugged meanwhile
}

BurnErrorCode CommandLineRun::Burn()
{
    const DiskType disk_type = m_compilation->disk_type;
    BurnOrder order = BeginBurning(disk_type, LMakeValidFileName(m_compilation->files.Label()) + ".iso");
    order.settings.Bootable = !m_compilation->boot_file.empty();
    if (order.settings.Bootable)
        order.settings.BootFile = m_compilation->boot_file;
    const BurnErrorCode result = ::Burn(m_at_work, m_compilation, order);
    m_compilation.SetBootFile(order.settings.Bootable ? order.settings.BootFile : "");
    EndBurning(order);
    m_image_target.clear();
    ShowResult(order,
        order.image_path.empty() ? "Burn has completed successfully. The disc is now ready for use."
                                 : "Orvelle Disc Burning has successfully created the ISO image file.",
        result, disk_type);
    return result;
}

BurnErrorCode CommandLineRun::EraseDisc(bool leave_in_drive, const std::optional<DiscIdentity>& expected)
{
    BurnOrder order = BeginBurning(m_compilation->disk_type, {});
    order.expected = expected;
    order.in_use = DiscSources(m_compilation, m_burn_settings).Paths();
    const BurnErrorCode result = ::EraseDisc(m_at_work, order, leave_in_drive);
    EndBurning(order);
    if (result != kNoErrors)
        ShowResult(order, "", result, {});
    return result;
}

static bool AcceptsFilmsInImage(LPerson& person, const std::string& path)
{
    const std::optional<std::string> protection =
        LFindOrLeave(person, "Looking at the image", [path](LTaskProgress&) { return FindCopyProtection(path); });
    if (!protection)
        return false;
    if (protection->empty())
        return true;
    if (!person.IsThere())
        person.TellLeftOut({}, {*protection});
    constexpr int kWrite = 0, kCancel = 1;
    return person.Ask({.text = *protection + "\n\nDo you want to write it to a disc all the same?",
               .caption = "Write ISO Image",
               .buttons = {"Write", "Cancel"},
               .by_return = kCancel,
               .if_nobody = kWrite,
               .kind = LQuestion::Kind::Warning}) == kWrite;
}

BurnErrorCode CommandLineRun::WriteIsoToDisc(const std::string& path)
{
    if (path.empty())
        return kImageNotRead;
    BurnOrder order = BeginBurning(kDiscImage, LGetFileTitle(path) + "-copy.iso");
    order.in_use = DiscSources(m_compilation, m_burn_settings).Paths();
    const BurnErrorCode result =
        AcceptsFilmsInImage(m_at_work, path) ? ::WriteIsoToDisc(m_at_work, order, path) : kCanceled;
    EndBurning(order);
    m_image_target.clear();
    ShowResult(order, "The image file has been successfully written.", result, kDiscImage);
    return result;
}

BurnErrorCode CommandLineRun::CreateIsoFromDisc(const std::string& path)
{
    BurnOrder order = BeginBurning(kDiscImage, {});
    ChooseImagePath choose;
    if (m_person->IsThere())
        choose = [this](std::string& chosen, uint64_t bytes) {
            return AskImageFilePath("Create ISO Image", chosen, bytes);
        };
    const BurnErrorCode result = ::CreateIsoFromDisc(m_at_work, order, path, choose);
    EndBurning(order);
    ShowResult(order, "The image file has been successfully created.", result, kDiscImage);
    return result;
}

BurnErrorCode CommandLineRun::CopyDisc()
{
    const LDriveChoice source = m_burn_settings;
    BurnOrder order = BeginBurning(kDiscImage, "copy.iso");
    order.in_use = DiscSources(m_compilation, m_burn_settings).Paths();
    const BurnErrorCode result = ::CopyDisc(m_at_work, order,
        [this](const std::string& folder, uint64_t bytes) { return !m_person->IsThere() || HasRoom(folder, bytes); });
    static_cast<LDriveChoice&>(order.settings) = source; // where the next disc to copy will lie, too
    EndBurning(order);
    m_image_target.clear();
    ShowResult(order,
        order.image_path.empty() ? "Copy has completed successfully. The disc is now ready for use."
                                 : "The image file has been successfully written.",
        result, order.is_music_copy ? kAudioCd : kDiscImage);
    return result;
}
