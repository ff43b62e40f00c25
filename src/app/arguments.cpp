// The command line: of the program's start, and of a further start that was handed over.

#include "app/disc_names.h"
#include "app/file_to_add.h"
#include "app/main_dialog.h"
#include "discrec/driver/drive_list.h"
#include "discrec/driver/drive_question.h"
#include "discrec/writejobs/disc_track_info.h"
#include "foundation/files/file.h"
#include "foundation/files/folders.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "platform/ui/window.h"
#include "windows/unattended.h"

#include <algorithm>
#include <optional>

namespace {

struct Keyword {
    const char* text;
    int disk_type;
};

constexpr Keyword kTypes[] = {{"audio", kAudioCd}, {"videodvd", kVideoDvd}, {"videobluray", kVideoBluRay},
    {"datacd", kDataCd}, {"dvd", kDataDvd}, {"datadvd", kDataDvd}, {"udfdvd", kDataDvdUdf}, {"hddvd", kDataHdDvd},
    {"datahddvd", kDataHdDvd}, {"udfhddvd", kDataHdDvdUdf}, {"bluray", kDataBluRay}, {"databluray", kDataBluRay},
    {"udfbluray", kDataBluRayUdf}};

// The data disc that suits what lies in the drive.
int DetectDataType(int drive)
{
    DiscTrackInfo info{.drive = drive};
    LNullTaskProgress progress;
    ReadDiscTrackInfo(progress, info);
    switch (info.media) {
    case MediaType::DvdR:
    case MediaType::DvdRw:
    case MediaType::DvdRDualLayer:
    case MediaType::DvdPlusR:
    case MediaType::DvdPlusRw:
    case MediaType::DvdPlusRwDualLayer:
        return kDataDvd;
    case MediaType::HdDvdR:
    case MediaType::HdDvdRam:
        return kDataHdDvd;
    case MediaType::BdR:
    case MediaType::BdRe:
        return kDataBluRay;
    default:
        return kDataCd;
    }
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

// Files are taken as the disc type wants them, and the type may depend on the drive, wherever on the line these stand.
std::vector<std::string> WithDriveAndTypeFirst(std::vector<std::string> arguments)
{
    auto front = arguments.begin();
    for (const char* option : {"-drive", "-type"}) {
        const auto found = std::find_if(front, arguments.end(),
            [option](const std::string& argument) { return LCompareNoCase(argument, option) == 0; });
        if (arguments.end() - found >= 2) {
            std::rotate(front, found, found + 2);
            front += 2;
        }
    }
    return arguments;
}

// These were dealt with when the program started, or will be by what is still to come.
bool IsForTheStart(const std::string& option)
{
    return option == "-installer" || option == "-scheduled_launch" || option == "-surveysched";
}

struct Jobs {
    bool erase = false, burn = false, write_image = false, create_image = false, copy = false;
    bool exit = false;
};

} // namespace

int MainDialog::HandleArguments(const std::vector<std::string>& given, std::string& result)
{
    if (m_busy) {
        result = "Orvelle Disc Burning is busy burning a disc, try again once it is finished";
        return m_last_answer = -1;
    }
    m_missing_paths.clear();
    m_image_target.clear();
    Jobs jobs;
    BurnErrorCode outcome;
    const bool suppressed_before = std::exchange(m_suppress_prompts, true);

    std::vector<std::string> files; // named one after the other, they are added in one go
    const auto add_files = [&] {
        if (!files.empty() && AddPaths("Add Files", std::exchange(files, {}), -1) == LTaskResult::Cancelled)
            outcome = kCanceled;
    };

    // The window may hold another project that isn't saved, and somebody who can be asked.
    const auto open_project = [&](const std::string& path) {
        add_files();
        m_suppress_prompts = suppressed_before || LIsUnattended();
        OpenDocumentPath(path);
        m_suppress_prompts = true;
    };

    const std::vector<std::string> all = WithDriveAndTypeFirst(given);
    Arguments arguments(all);
    while (!arguments.IsAtEnd()) {
        const std::string& argument = arguments.Take();
        const std::string option = LStrToLower(argument);
        const auto add_file = [&](const std::string& path) {
            KillTimer(kStartUpWizard);
            if (LFileExists(path))
                files.push_back(FindWholePath(path));
            else
                m_missing_paths.push_back(LFormat("%s: there is no such file.", path));
        };

        if (option == "-type") {
            KillTimer(kStartUpWizard);
            const std::string keyword = LStrToLower(arguments.TakeValue().value_or(""));
            const auto known = std::find_if(
                std::begin(kTypes), std::end(kTypes), [&keyword](const Keyword& k) { return keyword == k.text; });
            if (known != std::end(kTypes))
                ChangeDiscType(known->disk_type);
            else if (keyword == "data")
                ChangeDiscType(DetectDataType(m_burn_settings.CDDrive));
            else if (!keyword.empty())
                m_missing_paths.push_back(LFormat("-type %s: there is no such disc type.", keyword));
        } else if (option == "-drive") {
            const std::string name = arguments.TakeValue().value_or("");
            const int drive = FindDriveByName(name);
            if (drive >= 0) {
                m_burn_settings.CDDrive = drive;
                m_burn_settings.Save();
            } else if (name.find_first_of("./") == std::string::npos) {
                m_missing_paths.push_back(LFormat("-drive %s: there is no such drive.", name));
            } else {
                m_image_target = name;
            }
        } else if (option == "-copies") {
            m_burn_settings.Copies = std::clamp<int>(LStringToInt64(arguments.TakeValue().value_or("1")), 1, 999);
            m_burn_settings.Save();
        } else if (option == "-normalize") {
            SetNormalizeLevel(int(LStringToInt64(arguments.TakeValue().value_or("0"))));
        } else if (option == "-clear") {
            files.clear();
            RemoveAll(false);
        } else if (option == "-label") {
            const std::string label = arguments.TakeValue().value_or("");
            if (const std::string refusal = CheckDiscName(label); !refusal.empty())
                m_missing_paths.push_back(LFormat("-label %s: %s", label, refusal));
            else
                SetDefaultDiscName(m_disk_type, label);
            RefreshLabel();
        } else if (option == "-file") {
            if (const auto path = arguments.TakeValue())
                add_file(*path);
        } else if (option == "-list") {
            const std::string path = arguments.TakeValue().value_or("");
            LFile list;
            if (!list.Open(path))
                m_missing_paths.push_back(LFormat("%s: the list cannot be read.", path));
            for (std::string line; list.ReadLine(line);)
                if (!line.empty())
                    add_file(line);
        } else if (option == "-load") {
            KillTimer(kStartUpWizard);
            if (const auto path = arguments.TakeOptionalValue())
                open_project(*path);
        } else if (option == "-isowrite") {
            KillTimer(kStartUpWizard);
            jobs.write_image = true;
            m_image_to_write = arguments.TakeOptionalValue().value_or("");
        } else if (option == "-isocreate") {
            KillTimer(kStartUpWizard);
            jobs.create_image = true;
            if (const auto path = arguments.TakeOptionalValue())
                m_image_target = *path;
        } else if (option == "-copy") {
            jobs.copy = true;
            if (const auto name = arguments.TakeOptionalValue()) {
                if (FindDriveByName(*name) < 0 && name->find_first_of("./") == std::string::npos)
                    m_missing_paths.push_back(LFormat("-copy %s: there is no such drive.", *name));
                m_image_target = *name;
            }
        } else if (option == "-burn") {
            jobs.burn = true;
        } else if (option == "-erase") {
            jobs.erase = true;
        } else if (option == "-exit") {
            jobs.exit = true;
        } else if (option == "-hide") {
            if (!LIsUnattended())
                GetNSWindow()->miniaturize();
        } else if (option == "-show") {
            BringToFront();
        } else if (IsForTheStart(option)) {
            continue;
        } else if (option.starts_with("-")) {
            m_missing_paths.push_back(LFormat("%s: there is no such option.", argument));
        } else if (LStrToLower(LGetFileExtension(argument)) == ".ovp") {
            open_project(argument);
        } else {
            add_file(argument);
        }
    }
    add_files();

    if (!m_missing_paths.empty()) {
        // A disc without some of its files would look complete.
        result.clear();
        for (const std::string& missing : m_missing_paths)
            result += missing + "\n";
        outcome = kFileUnreadable;
    }
    const bool another_follows = jobs.create_image || jobs.burn || jobs.write_image || jobs.copy;
    const auto run = [&outcome](bool wanted, auto job) {
        if (wanted && outcome == kNoErrors)
            outcome = job();
    };
    run(jobs.erase, [&] { return EraseDisc(false, another_follows); });
    run(jobs.burn, [&] { return Burn(); });
    run(jobs.write_image, [&] { return WriteIsoToDisc(std::exchange(m_image_to_write, {})); });
    run(jobs.create_image, [&] { return CreateIsoFromDisc(std::exchange(m_image_target, {})); });
    run(jobs.copy, [&] { return CopyDisc(); });
    m_image_target.clear();
    m_suppress_prompts = suppressed_before || LIsUnattended();

    m_last_answer = outcome == kNoErrors ? 0 : -1;
    if (outcome == kNoErrors)
        result = "Successful";
    else if (result.empty())
        result = BurnErrorCode::GetCodeMessage(outcome.code);
    if (!outcome.message.empty())
        result += LFormat(" - %s", outcome.message);
    if (jobs.exit && (m_last_answer == 0 || LIsUnattended()))
        PostCommand(kCommandCancel);
    return m_last_answer;
}
