// The command line: of the program's start, and of a further start that was handed over.

#include "app/burn_result_dialog.h"
#include "app/command_line_options.h"
#include "app/command_line_run.h"
#include "compilation/absent_disks.h"
#include "compilation/disc_names.h"
#include "compilation/disc_sources.h"
#include "compilation/disc_types.h"
#include "compilation/empty_backups.h"
#include "compilation/file_to_add.h"
#include "compilation/mp3_disc.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "discrec/writejobs/disc_track_info.h"
#include "discrec/writejobs/image_check.h"
#include "foundation/files/file_kind.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"
#include "platform/optical/drives.h"

#include <algorithm>
#include <filesystem>
#include <optional>

namespace {

constexpr bool kAlsoByHand = true; // as the disks of backups often are mounted

// The data disc that suits what lies in the drive.
DiskType DetectDataType(LPerson& person, const LDiskBurnSettings& settings)
{
    DiscTrackInfo info{.drive = settings.CDDrive};
    person.Watch({.title = "Getting Disc details", .run = [&](LTaskProgress& progress) {
                      LoadDisc(progress, settings);
                      return ReadDiscTrackInfo(progress, info);
                  }});
    return GetDataType(GetWritableClass(info.media).value_or(DiscClass::Cd), DataFileSystem::IsoJoliet);
}

// The arguments one by one; an option takes those that belong to it.
class Arguments {
public:
    explicit Arguments(const std::vector<std::string>& all) : m_all(all) {}

    bool IsAtEnd() const { return m_next >= m_all.size(); }
    const std::string& Take() { return m_all[m_next++]; }
    std::optional<std::string> TakeValue() { return IsAtEnd() ? std::nullopt : std::optional(Take()); }
    // Of an option that needs none: what follows may be the next option.
    std::optional<std::string> TakeOptionalValue()
    {
        return IsAtEnd() || m_all[m_next].starts_with("-") ? std::nullopt : std::optional(Take());
    }

private:
    const std::vector<std::string>& m_all;
    size_t m_next = 0;
};

bool IsOneOf(const std::string& argument, std::initializer_list<std::string_view> options)
{
    return std::ranges::any_of(
        options, [&argument](std::string_view option) { return LCompareNoCase(argument, option) == 0; });
}

// What is cleared before any file is named is no reason to keep the disc's type.
bool PutClearFirst(std::vector<std::string>& arguments)
{
    for (size_t i = 0; i < arguments.size(); i += 1 + TakesAnyValue(arguments[i])) {
        if (IsOneOf(arguments[i], {"-clear"})) {
            std::rotate(arguments.begin(), arguments.begin() + i, arguments.begin() + i + 1);
            return true;
        }
        if (!arguments[i].starts_with("-") || IsOneOf(arguments[i], {"-file", "-list", "-load"}))
            return false;
    }
    return false;
}

// Files are taken as the disc type wants them, and the type may depend on the drive, wherever on the line these stand.
std::vector<std::string> WithDriveAndTypeFirst(std::vector<std::string> arguments)
{
    auto front = arguments.begin() + PutClearFirst(arguments);
    for (const char* option : {"-drive", "-type"}) {
        const std::vector<size_t> options = FindOptions(arguments);
        const auto place =
            std::ranges::find_if(options, [&](size_t i) { return LCompareNoCase(arguments[i], option) == 0; });
        const auto found = place == options.end() ? arguments.end() : arguments.begin() + ptrdiff_t(*place);
        if (arguments.end() - found >= 2) {
            std::rotate(front, found, found + 2);
            front += 2;
        }
    }
    return arguments;
}

// The last word counts.
bool AsksNothing(const std::vector<std::string>& arguments)
{
    bool asks_nothing = false;
    for (const size_t place : FindOptions(arguments)) {
        const std::string option = LStrToLower(arguments[place]);
        if (option == "-hide" || option == "-show")
            asks_nothing = option == "-hide";
    }
    return asks_nothing;
}

// The disc that is read may be the only copy of something, and isn't to be where the next script writes.
bool OnlyReads(const std::vector<std::string>& arguments)
{
    bool reads = false, writes = false;
    for (const size_t place : FindOptions(arguments)) {
        const std::string option = LStrToLower(arguments[place]);
        reads |= option == "-copy" || option == "-isocreate";
        writes |= option == "-burn" || option == "-isowrite" || option == "-erase";
    }
    return reads && !writes;
}

bool IsSong(const std::string& path)
{
    return LGetFileKind(path) == LFileKind::Song;
}

// These were dealt with when the program started, or will be by what is still to come.
bool IsForTheStart(const std::string& option)
{
    return option == "-installer" || option == "-scheduled_launch" || option == "-surveysched";
}

// Where a disc is to be written, when that is neither a drive nor an image file.
std::string FindReasonAgainstName(const char* option, const std::string& name, int drive)
{
    if (drive == kSeveralDrives)
        return LFormat("%s %s: several drives are called so. Name the device, such as /dev/sr0.", option, name);
    if (drive < 0 && name.find_first_of("./") == std::string::npos)
        return LFormat("%s %s: there is no such drive.", option, name);
    return {};
}

} // namespace

// What a command line asks for, while it is read.
struct CommandLineRun::CommandLine {
    Arguments arguments;
    LPerson* person;          // who is asked where it must not decide itself
    bool has_persons_work;    // in the open window, which is unsaved
    std::string project = {}; // opened once the whole line is read; the files and the label come to it
    std::string label = {};
    std::vector<std::string> files; // named one after the other, they are added in one go
    std::vector<std::string> named = {}; // the same, once they are added
    std::vector<std::string> lists = {};
    bool names_project = false; // among the files, without an option
    std::optional<DiskType> type = {}; // named with -type
    bool names_drive = false;
    bool is_drive_for_line; // else it is stored, and the next script erases the disc that waits there
    bool erase = false, burn = false, write_image = false, create_image = false, copy = false;
    bool exit = false;
    bool is_refused = false;          // all of it
    std::string image_to_create = {}; // from a disc
    size_t told_already = 0;          // of what is missing
    BurnErrorCode outcome;

    bool AsksForData() const { return type && GetDiskTypeFacts(*type).family == DiscFamily::Data; }
    bool HasJob() const { return erase || burn || write_image || create_image || copy; }
};

int CommandLineRun::Run(const std::vector<std::string>& given, std::string& result)
{
    m_nobody.missing.clear();
    m_nobody.not_needed.clear();
    m_image_target.clear();
    m_burn_settings.FindChosenDrive();
    const std::vector<std::string> all = WithDriveAndTypeFirst(given);
    LPerson* const person = std::exchange(m_person, &m_nobody);
    CommandLine line{.arguments = Arguments(all),
        .person = AsksNothing(all) ? &m_nobody : person,
        .has_persons_work = person->IsThere() && m_compilation.HasPersonsWork(),
        .files = {},
        .is_drive_for_line = OnlyReads(all) || (AsksNothing(all) && HasChosenDrive()),
        .outcome = {}};
    const LDriveChoice burner = m_burn_settings;
    TakeArguments(line);
    FillCompilation(line);
    m_person = line.person;
    CheckAndRunJobs(line);
    if (!line.person->IsThere() && !line.has_persons_work)
        m_compilation.LeaveToScripts();
    if (line.names_drive && line.is_drive_for_line)
        static_cast<LDriveChoice&>(m_burn_settings) = burner;
    m_image_target.clear();
    m_copies = 1;
    SetNormalizeLevelOfLine({});
    if (!m_person->IsThere())
        TellBurnDetails(line.outcome);
    m_person = person;

    result = DescribeResult(line);
    const int answer = line.outcome == kNoErrors && m_nobody.not_needed.empty() ? 0 : -1;
    if (line.exit && answer == 0)
        Exit();
    return answer;
}

void CommandLineRun::TakeArguments(CommandLine& line)
{
    while (!line.arguments.IsAtEnd() && !line.is_refused) {
        const std::string& argument = line.arguments.Take();
        const std::string option = LStrToLower(argument);
        if (TakeDiscOption(line, option) || TakeContentOption(line, option) || TakeJobOption(line, option) ||
            IsForTheStart(option))
            continue;
        if (option.starts_with("-")) {
            m_nobody.missing.push_back(LFormat("%s: there is no such option.", argument));
        } else {
            line.names_project |= LGetFileKind(argument) == LFileKind::Project;
            TakeFile(line, argument);
        }
    }
}

// Of copies, or percent. Nothing when there is none, or a word, which would count as 0.
std::optional<int> CommandLineRun::TakeNumber(CommandLine& line, const std::string& option)
{
    const auto value = line.arguments.TakeValue();
    if (!value)
        return std::nullopt;
    if (value->find_first_of("0123456789") != 0) {
        m_nobody.missing.push_back(LFormat("%s %s: this is no number.", option, *value));
        return std::nullopt;
    }
    return int(std::min<int64_t>(LStringToInt64(*value), 100));
}

// How the disc is to be.
bool CommandLineRun::TakeDiscOption(CommandLine& line, const std::string& option)
{
    if (option == "-type") {
        StopWizard();
        const std::string keyword = LStrToLower(line.arguments.TakeValue().value_or(""));
        if (const auto known = FindDiskTypeByKeyword(keyword))
            ChangeTypeForLine(line, *known);
        else if (keyword == "data")
            ChangeTypeForLine(line, DetectDataType(*line.person, m_burn_settings));
        else if (!keyword.empty())
            m_nobody.missing.push_back(LFormat("-type %s: there is no such disc type.", keyword));
    } else if (option == "-drive") {
        const std::string name = line.arguments.TakeValue().value_or("");
        const int drive = FindDriveByName(*m_person, name);
        if (drive >= 0) {
            if (line.names_drive && !m_burn_settings.IsAt(GetDriveDevice(drive)))
                m_nobody.missing.push_back("-drive: all jobs of a run use the same drive. Use a run for each.");
            line.names_drive = true;
            m_last_source.reset();
            m_burn_settings.ChooseDrive(drive);
            if (!line.is_drive_for_line)
                m_burn_settings.Save();
        } else if (const std::string reason = FindReasonAgainstName("-drive", name, drive); !reason.empty()) {
            m_nobody.missing.push_back(reason);
        } else {
            m_image_target = name;
        }
    } else if (option == "-copies") {
        m_copies = std::clamp(TakeNumber(line, option).value_or(1), 1, LOneDiscChoices::kMostCopies);
    } else if (option == "-normalize") {
        const auto percent = TakeNumber(line, option);
        if (percent && line.person->IsThere())
            SetNormalizeLevel(*percent);
        else if (percent)
            SetNormalizeLevelOfLine(KnownNormalizeLevel(*percent));
    } else if (option == "-label") {
        const std::string label = line.arguments.TakeValue().value_or("");
        if (label.empty())
            m_nobody.missing.push_back("-label: the name must not be empty.");
        else
            line.label = label;
    } else {
        return false;
    }
    return true;
}

// What goes on it.
bool CommandLineRun::TakeContentOption(CommandLine& line, const std::string& option)
{
    if (option == "-clear") {
        ClearForLine(line);
    } else if (option == "-file") {
        if (const auto path = line.arguments.TakeValue())
            TakeFile(line, *path);
    } else if (option == "-list") {
        const std::string list = line.arguments.TakeValue().value_or("");
        line.lists.push_back(list);
        if (const auto paths = ReadPathList(list))
            for (const std::string& path : *paths)
                TakeFile(line, path);
        else
            m_nobody.missing.push_back(
                LFormat("%s: the list cannot be read. It must have one path on each line.", list));
    } else if (option == "-listed") { // from another start, which has read the list
        line.lists.push_back(line.arguments.TakeValue().value_or(""));
    } else if (option == "-load") {
        StopWizard();
        if (const auto path = line.arguments.TakeOptionalValue())
            line.project = *path;
    } else {
        return false;
    }
    return true;
}

// What is to be done, and with the window.
bool CommandLineRun::TakeJobOption(CommandLine& line, const std::string& option)
{
    if ((option == "-isowrite" && line.write_image) || (option == "-isocreate" && line.create_image) ||
        (option == "-copy" && line.copy))
        m_nobody.missing.push_back(LFormat("%s: this can be done once in a run.", option));
    if (option == "-erase") {
        line.erase = true;
    } else if (option == "-burn") {
        line.burn = true;
    } else if (option == "-isowrite") {
        StopWizard();
        line.write_image = true;
        m_image_to_write = line.arguments.TakeOptionalValue().value_or("");
        if (!m_image_to_write.empty() && !LFileExists(m_image_to_write))
            m_nobody.missing.push_back(LFormat("%s: there is no such file.", m_image_to_write));
    } else if (option == "-isocreate") {
        StopWizard();
        line.create_image = true;
        line.image_to_create = line.arguments.TakeOptionalValue().value_or(m_image_target);
    } else if (option == "-copy") {
        line.copy = true;
        if (const auto name = line.arguments.TakeOptionalValue()) {
            const int drive = FindDriveByName(*m_person, *name);
            if (const std::string reason = FindReasonAgainstName("-copy", *name, drive); !reason.empty())
                m_nobody.missing.push_back(reason);
            m_image_target = *name;
        }
    } else if (option == "-exit") {
        line.exit = true;
    } else if (option == "-hide") {
        SetHidden(true);
    } else if (option == "-show") {
        SetHidden(false);
    } else {
        return false;
    }
    return true;
}

void CommandLineRun::TakeFile(CommandLine& line, const std::string& path)
{
    StopWizard();
    line.files.push_back(FindWholePath(path));
}

void CommandLineRun::AddNamedFiles(CommandLine& line)
{
    if (line.files.empty())
        return;
    line.named = std::exchange(line.files, {});
    AddFilesJob job{.paths = line.named};
    if (!line.person->IsThere())
        job.choose_raw_format = [](std::string_view) { return true; }; // as it was told last
    const size_t rows = m_compilation->RowCount();
    if (AddPaths(std::move(job)) == LTaskResult::Cancelled)
        line.outcome = kCanceled;
    // The project decides which disc it is, whatever -type says. A backup of photos would go for one of songs.
    const bool is_of_media = !line.project.empty() && m_compilation->Family() != DiscFamily::Data;
    if (!line.person->IsThere() && is_of_media && (line.AsksForData() || m_compilation->RowCount() == rows))
        m_nobody.missing.push_back(LFormat("%s: its disc is one of music or films, which leaves out other files. Burn "
                                           "those that are named beside it in a run of their own.",
            line.project));
}

void CommandLineRun::FillCompilation(CommandLine& line)
{
    // Among others a project is a file as they are: whoever names all files of a folder wants them on the disc.
    if (line.names_project && line.files.size() == 1 && line.project.empty())
        line.project = std::exchange(line.files, {}).front();
    if (!line.project.empty() && !line.is_refused)
        OpenNamedProject(line);
    AddNamedFiles(line);
    if (!line.label.empty() && !line.is_refused)
        NameDisc(line.label); // each file system takes of it what it can hold
}

void CommandLineRun::Stop(CommandLine& line)
{
    line.files.clear();
    line.is_refused = true;
}

// A script can't be asked, so it doesn't touch what a person has put together in the open window.
void CommandLineRun::Refuse(CommandLine& line, std::string reason)
{
    m_nobody.missing.push_back(std::move(reason));
    Stop(line);
}

void CommandLineRun::ClearForLine(CommandLine& line)
{
    const char* const kept = "The window was not emptied, because the project in it has not been saved.";
    if (line.has_persons_work && !line.person->IsThere())
        return Refuse(line, kept);
    if (line.has_persons_work)
        WithQuestions(line, [&] {
            if (AskToSaveProject())
                return "";
            Stop(line);
            return kept;
        });
    if (line.is_refused)
        return;
    line.files.clear();
    line.project.clear();
    line.names_project = false;
    line.has_persons_work = false;
    Clear();
}

void CommandLineRun::OpenNamedProject(CommandLine& line)
{
    const std::string& path = line.project;
    if (line.has_persons_work && !line.person->IsThere())
        return Refuse(line, LFormat("%s was not opened, because the project in the window has not been saved.", path));
    WithQuestions(line, [&] {
        if (!AskToSaveProject()) {
            Stop(line);
            return LFormat("%s was not opened, because the project before was not saved.", path);
        }
        const LTaskResult result = OpenProject(path);
        if (result != LTaskResult::Done || m_compilation.ProjectPath().empty())
            return LFormat("%s was not opened completely.", path);
        // Else it stays what it was saved as. Its long names may need UDF, as the person is told.
        const bool is_wanted = line.AsksForData() && m_compilation->Family() == DiscFamily::Data &&
                               GetDiskTypeFacts(*line.type).file_system == DataFileSystem::Udf;
        return is_wanted && ChangeDiscType(*line.type) == LTaskResult::Cancelled ? "The disc type was not changed."
                                                                                 : std::string();
    });
}

void CommandLineRun::ChangeTypeForLine(CommandLine& line, DiskType disk_type)
{
    line.type = disk_type;
    if (!line.person->IsThere() && disk_type != m_compilation->disk_type) {
        if (line.has_persons_work)
            return Refuse(line, "The disc type was not changed, because the project in the window has not been saved.");
        Clear(); // what earlier scripts have left
    }
    WithQuestions(line, [&] {
        if (ChangeDiscType(disk_type) != LTaskResult::Cancelled)
            return "";
        Stop(line); // the files were meant for that type
        return "The disc type was not changed.";
    });
}

// What a person has put together in an open window is not thrown away unasked. The action answers what went wrong: the
// person has seen it then, and a script has heard more of it.
void CommandLineRun::WithQuestions(CommandLine& line, const std::function<std::string()>& action)
{
    std::vector<std::string>& missing = m_nobody.missing;
    const size_t missing_before = missing.size();
    m_person = line.person;
    const std::string failure = action();
    m_person = &m_nobody;
    if (failure.empty() || missing.size() > missing_before)
        return;
    missing.push_back(failure);
    line.told_already += line.person->IsThere();
}

// erased: the drive whose disc is erased once the image is there.
static std::string FindReasonAgainstTarget(
    const std::string& image, const std::string& erased, const std::vector<std::string>& lists)
{
    std::error_code missing;
    const auto is_image = [&](const std::string& list) { return std::filesystem::equivalent(list, image, missing); };
    if (std::ranges::any_of(lists, is_image))
        return LFormat("%s: this is the list of files. Choose another name for the image.", image);
    if (!erased.empty() && platform::opticalDriveOf(LGetFolderFromPath(FindWholePath(image))) == erased)
        return LFormat("-erase: %s would lie on the disc. Choose a folder on the hard drive.", image);
    const bool is_new = !LFileExists(image); // else it may be a device, which is written in its place
    const std::string folder = LGetFolderFromPath(FindWholePath(image));
    if (is_new && folder == "/dev")
        return LFormat("%s: there is no such drive.", image);
    if (is_new && !LCanWriteInFolder(folder))
        return LFormat("%s: nothing can be written in this folder.", image);
    // Else the image would take the link's place, and the disk behind it get none any more.
    if (const std::string target = FindDeadLink(ExamineFile(image)); !target.empty())
        return LFormat("%s: this is a link to %s, which isn't there.", image, target);
    if (const std::string disk = AbsentDisks(kAlsoByHand).FindReasonAt(folder); !disk.empty())
        return LFormat("%s: %s.", image, disk);
    const BurnErrorCode reason = FindReasonAgainstImage(image, 0);
    return reason == kNoErrors ? std::string() : reason.message;
}

// A disc or image that may be the only backup is kept until one can take its place.
void CommandLineRun::RefuseToReplaceBackup(const CommandLine& line, bool has_older)
{
    const AbsentDisks absent(kAlsoByHand);
    for (const std::string& path : line.named) {
        const std::string disk = absent.FindReasonAt(path);
        const std::string reason = FindReasonAgainstEmpty(path);
        if (!reason.empty() || !disk.empty())
            m_nobody.missing.push_back(reason.empty() ? LFormat("%s: %s.", path, disk) : reason);
    }
    if (has_older && std::ranges::all_of(SourcePaths(m_compilation.Content()), HoldsNothing))
        m_nobody.missing.push_back("All of these files are empty. What made them may have failed.");
}

// What makes a job impossible is found before a drive is touched: an erased disc can't be had back.
void CommandLineRun::CheckJobs(const CommandLine& line)
{
    const auto refuse = [this](std::string reason) { m_nobody.missing.push_back(std::move(reason)); };
    const std::string drive = GetDriveDevice(m_burn_settings.CDDrive);
    const bool is_unseen = line.burn && !m_person->IsThere();
    // Whoever has made a music disc in the window meanwhile would get one of the songs among these files, also in place
    // of the last backup.
    const bool is_of_last_type = !line.type && line.project.empty() && m_compilation->Family() != DiscFamily::Data;
    const bool has_older = line.erase || LFileExists(m_image_target);
    const bool is_album = m_compilation->Family() == DiscFamily::Audio && std::ranges::all_of(line.named, IsSong);
    const bool is_backup =
        std::ranges::any_of(line.named, LIsFolder) || (has_older && line.named.size() > 1 && !is_album);
    if (is_unseen && is_of_last_type && is_backup)
        refuse("Without -type, this would be a disc of music or films, which leaves out other files. Name the type, "
               "such as -type datadvd, audio or videodvd.");
    else if (is_unseen ? SourcePaths(m_compilation.Content()).empty() : line.burn && m_compilation->IsEmpty())
        refuse(BurnErrorCode::GetCodeMessage(kNothingToBurn));
    else if (is_unseen && line.named.size() == 1 && LGetFileKind(line.named.front()) == LFileKind::Project)
        refuse(LFormat("%s: this is a project. Name it with -load to burn the files in it.", line.named.front()));
    else if (is_unseen && (line.erase || !m_image_target.empty())) // the next run will replace the image
        RefuseToReplaceBackup(line, has_older);
    if (line.write_image && m_image_to_write.empty() && !m_person->IsThere())
        refuse("-isowrite: the image is not named.");
    const bool needs_drive = line.erase || line.create_image || line.copy || m_image_target.empty();
    const bool can_choose = m_person->IsThere() && !line.erase;
    if (line.HasJob() && needs_drive && !can_choose && m_burn_settings.CDDrive == kImageFileDrive)
        refuse(m_burn_settings.AbsentDrive
                   ? "The chosen drive is not connected, or another one is equal to it. Name the drive with -drive."
                   : "An image file is chosen in the window, and no drive. Name the drive or the image with -drive.");
    if (line.create_image && line.image_to_create.empty() && !m_person->IsThere())
        refuse("-isocreate: the image is not named.");
    for (const std::string& image : {m_image_target, line.image_to_create}) {
        if (image.empty() || FindDriveByName(*m_person, image) >= 0)
            continue;
        const std::string erased = line.erase ? drive : "";
        const auto look = [image, erased, lists = line.lists](
                              LTaskProgress&) { return FindReasonAgainstTarget(image, erased, lists); };
        const std::optional<std::string> reason = LFindOrLeave(*m_person, "Looking at the image's folder", look);
        if (!reason)
            refuse(LFormat("%s: canceled while its folder was looked at.", image));
        else if (!reason->empty())
            refuse(*reason);
    }
    if (line.create_image && FindDriveByName(*m_person, line.image_to_create) != -1)
        refuse(LFormat("-isocreate %s: this is a drive. Name the image file.", line.image_to_create));
    if (line.burn && line.write_image && !m_person->IsThere() && m_image_target.empty())
        refuse("-isowrite: the disc would be burned already. Write the image in a run of its own.");
    std::error_code none;
    if (line.create_image && std::filesystem::equivalent(m_image_to_write, line.image_to_create, none))
        refuse("-isocreate: the older image would be burned first. Create it in a run of its own.");
    if (line.copy && (line.burn || line.write_image) && !m_image_target.empty())
        refuse("-copy: another job writes to its target. Copy the disc in a run of its own.");
    const bool has_other_job = line.write_image || line.create_image || line.copy;
    const bool has_files = !line.named.empty() || (line.erase && !line.project.empty());
    if (!m_person->IsThere() && line.exit && has_files && !line.burn && !has_other_job)
        refuse("The named files go nowhere without -burn.");
    if (!line.erase)
        return;

    const bool is_for_image = !m_image_target.empty() && !m_image_target.starts_with("/dev/");
    if (!m_person->IsThere() && is_for_image && !line.names_drive)
        refuse("-erase: an image needs no disc. Leave it out, or name the drive whose disc is to be erased, too.");
    if (line.create_image || line.copy)
        refuse("-erase: the disc would be empty before it is read. Erase it in a run of its own.");
    DiscSources sources = line.burn ? DiscSources(m_compilation, m_burn_settings) : DiscSources();
    if (line.burn && !m_compilation->boot_file.empty()) // it comes into the settings when the disc is burned
        sources.Add(m_compilation->boot_file);
    if (line.write_image && !m_image_to_write.empty()) {
        sources.Add(m_image_to_write);
        const std::optional<ImageFault> fault = FindImageFault(*m_person, m_image_to_write);
        if (!fault || !fault->reason.empty())
            refuse("-erase: " + (fault ? fault->reason : "canceled while the image was looked at."));
    }
    if (!m_person->IsThere() && !HasChosenDrive())
        refuse("-erase: several drives are connected, and none was chosen yet. Name the drive with -drive.");
    for (const std::string& list : line.lists)
        sources.AddKept(list);
    for (const std::string& reason : sources.FindReasonsNotToErase(*m_person, drive))
        refuse("-erase: " + reason);
}

void CommandLineRun::CheckAndRunJobs(CommandLine& line)
{
    std::vector<std::string>& missing = m_nobody.missing;
    if (missing.empty() && line.outcome == kNoErrors)
        CheckJobs(line);
    if (missing.size() == line.told_already)
        m_person->TellLeftOut({}, std::exchange(m_nobody.not_needed, {}));
    if (missing.empty())
        RunJobs(line);
    else
        line.outcome = kFileUnreadable; // a disc without some of its files would look complete
    if (missing.size() > line.told_already)
        m_person->Ask({.text = Shorten(missing),
            .caption = line.HasJob() ? "The disc was left as it is" : "Not everything was added to the disc",
            .kind = LQuestion::Kind::Warning});
}

void CommandLineRun::RunJobs(CommandLine& line)
{
    const auto run = [&line](bool wanted, auto job) {
        if (wanted && line.outcome == kNoErrors)
            line.outcome = job();
    };
    const bool writes = line.burn || line.write_image, reads = line.create_image || line.copy;
    const bool is_disc_kept = writes && !m_image_target.empty(); // until the image file is there
    if (!m_person->IsThere() && writes && !is_disc_kept)         // it erases the disc itself, once it can go on
        m_burn_settings.EraseCDRW = std::exchange(line.erase, false);
    BurnOrder begun{.settings = m_burn_settings}; // with the disc that is meant, however long the image takes
    run(line.erase && is_disc_kept,
        [&]() -> BurnErrorCode { return LookAtDisc(*m_person, begun) ? kNoErrors : kCanceled; });
    run(line.erase && !is_disc_kept, [&] { return EraseDisc(writes || reads); });
    run(line.burn, [&] { return Burn(); });
    run(line.write_image, [&] { return WriteIsoToDisc(std::exchange(m_image_to_write, {})); });
    run(line.erase && is_disc_kept, [&] { return EraseDisc(false, begun.expected); });
    m_burn_settings.BeginNextDisc(); // it may not have come to that
    run(line.create_image, [&] { return CreateIsoFromDisc(line.image_to_create); });
    run(line.copy, [&] { return CopyDisc(); });
}

// For whoever has called the program.
std::string CommandLineRun::DescribeResult(const CommandLine& line) const
{
    std::string result;
    for (const std::string& reason : m_nobody.missing)
        result += (result.empty() ? "" : "\n") + reason;
    if (result.empty())
        result = line.outcome != kNoErrors     ? BurnErrorCode::GetCodeMessage(line.outcome.code)
                 : m_nobody.not_needed.empty() ? "Successful"
                                               : "Not everything was added to the disc";
    if (!line.outcome.message.empty())
        result += LFormat(" - %s", line.outcome.message);
    if (const std::string advice = FindAdvice(line.outcome); !advice.empty())
        result = advice + "\n" + result;
    for (const std::string& left_out : m_nobody.not_needed)
        result += "\n" + left_out;
    return result;
}
