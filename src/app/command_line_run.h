#pragma once

#include "app/stay_awake.h"
#include "compilation/adding.h"
#include "compilation/burning.h"
#include "compilation/compilation.h"
#include "discrec/drives/disk_burn_settings.h"
#include "foundation/person.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// Does with a compilation and with discs what command lines ask for. By itself it is a script's run, which needs no
// window; the main window derives from it, and does the same where a person sees it and is asked.
class CommandLineRun {
public:
    explicit CommandLineRun(CompilationWatcher* watcher = nullptr);
    virtual ~CommandLineRun() = default;

    // What a script's run does from its beginning to its end. 0 when all went well; the result is a text for the
    // person.
    int RunAlone(const std::vector<std::string>& arguments, std::string& result);

    // The same with what is in the compilation already.
    int Run(const std::vector<std::string>& arguments, std::string& result);

    void Cancel() { m_nobody.Cancel(); } // what runs now, and all that is still to come

protected:
    virtual void NewCompilation();
    virtual LTaskResult ChangeDiscType(DiskType disk_type);
    virtual LTaskResult AddPaths(AddFilesJob job);
    virtual LTaskResult OpenProject(const std::string& path);
    virtual bool AskToSaveProject() { return true; } // before another one takes its place
    void NameDisc(const std::string& name);
    void Clear(); // a new disc of the same type

    // For the time of a job the drive belongs to it. An image file is proposed with this name.
    virtual BurnOrder BeginBurning(DiskType disk_type, const std::string& image_name);
    virtual void EndBurning(const BurnOrder& order);
    virtual void ShowResult(
        const BurnOrder&, const char* /* success_text */, const BurnErrorCode&, std::optional<DiskType>)
    {
    }
    virtual BurnErrorCode Burn();
    BurnErrorCode EraseDisc(bool leave_in_drive, const std::optional<DiscIdentity>& expected = {}); // none: any
    virtual BurnErrorCode WriteIsoToDisc(const std::string& path);
    virtual BurnErrorCode CreateIsoFromDisc(const std::string& path);
    virtual BurnErrorCode CopyDisc();

    // Where a person is asked for a place, or for room in one.
    virtual bool AskImageFilePath(const char* /* title */, std::string& /* path */, uint64_t /* bytes */)
    {
        return false;
    }
    virtual bool HasRoom(const std::string& /* folder */, uint64_t /* bytes */) { return true; }

    virtual void SetNormalizeLevel(int /* percent */) {} // for a person, who sees it; a script's counts for its line
    virtual void SetHidden(bool) {}
    virtual void StopWizard() {} // whoever has begun needs none
    virtual void Exit() {}

    Compilation m_compilation;
    LNobody m_nobody;              // answers for a command line, and hears what it could not have
    LPerson* m_person = &m_nobody; // whoever is asked now
    StayAwake m_at_work{m_person}; // the same, where it may take long
    LDiskBurnSettings m_burn_settings;
    std::optional<LDriveChoice> m_last_source; // that a disc was read from
    std::string m_image_to_write;              // an image that is to be burned itself
    std::string m_image_target;                // where an image goes, instead of asking
    int m_copies = 1;                          // that a command line asks for

private:
    struct CommandLine;
    void BeginDisc(DiskType disk_type);
    void TakeArguments(CommandLine& line);
    std::optional<int> TakeNumber(CommandLine& line, const std::string& option);
    bool TakeDiscOption(CommandLine& line, const std::string& option); // these answer whether they know the option
    bool TakeContentOption(CommandLine& line, const std::string& option);
    bool TakeJobOption(CommandLine& line, const std::string& option);
    void TakeFile(CommandLine& line, const std::string& path);
    void AddNamedFiles(CommandLine& line);
    void FillCompilation(CommandLine& line);
    void OpenNamedProject(CommandLine& line);
    void WithQuestions(CommandLine& line, const std::function<std::string()>& action);
    void Stop(CommandLine& line); // nothing else of it is done
    void Refuse(CommandLine& line, std::string reason);
    void ClearForLine(CommandLine& line);
    void ChangeTypeForLine(CommandLine& line, DiskType disk_type);
    void CheckAndRunJobs(CommandLine& line);
    void RefuseToReplaceBackup(const CommandLine& line, bool has_older);
    void CheckJobs(const CommandLine& line);
    void RunJobs(CommandLine& line);
    std::string DescribeResult(const CommandLine& line) const;
};
