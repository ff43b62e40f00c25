#include "discrec/filesystems/byte_writer.h"
#include "discrec/filesystems/disc_image_reader.h"
#include "discrec/writejobs/audio_cd_job.h"
#include "discrec/writejobs/data_disc_job.h"
#include "discrec/writejobs/disc_tools.h"
#include "discrec/writejobs/disc_track_info.h"
#include "discrec/writejobs/erase_job.h"
#include "discrec/writejobs/save_image_job.h"
#include "foundation/files/standard_folders.h"
#include "platform/optical/disc_writer.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/kernel_reader.h"
#include "support/recording_progress.h"
#include "support/share.h"
#include "support/small_volume.h"

#include <atomic>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <sstream>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

// Stands before that of the system, so that a test can pull out a disk to which all has been written.
static std::atomic<bool> g_is_pulled_out = false;
static std::function<void()> g_while_flushing;

extern "C" int fsync(int file)
{
    if (g_while_flushing)
        g_while_flushing();
    if (!g_is_pulled_out.exchange(false)) // the system, too, tells only once that something was lost
        return int(syscall(SYS_fsync, file));
    errno = EIO;
    return -1;
}

static std::function<void()> g_while_waiting;

extern "C" int usleep(useconds_t time)
{
    if (g_while_waiting)
        g_while_waiting();
    std::this_thread::sleep_for(std::chrono::microseconds(time));
    return 0;
}

static std::string g_answers_late; // a file on a share that has slept

extern "C" int access(const char* path, int mode) noexcept
{
    if (g_answers_late.empty() || mode != F_OK || g_answers_late != path)
        return int(syscall(SYS_faccessat, AT_FDCWD, path, mode));
    g_answers_late.clear();
    errno = EHOSTDOWN;
    return -1;
}

namespace {

std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Some files in a folder, and the compilation that they are.
struct Compilation {
    Compilation()
    {
        Add("a.txt", "first");
        Add("b.bin", std::string(100000, 'b'));
    }

    void Add(const std::string& name, const std::string& content)
    {
        std::ofstream(folder / name, std::ios::binary) << content;
        tree.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(folder / name, false, content.size(), 1000000000));
    }

    TemporaryFolder folder;
    LAbstractFileSystem tree{"BACKUP"};
};

struct CancelAt : LNullTaskProgress {
    explicit CancelAt(std::string text) : text(std::move(text)) {}
    bool IsCancelled() override { return cancelled; }
    bool Wait(uint32_t milliseconds) override { return cancelled || LNullTaskProgress::Wait(milliseconds); }
    LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
    {
        return cancelled ? LWaitResult::Cancelled : LNullTaskProgress::WaitForSignal(signal, milliseconds);
    }
    void SetText(std::string_view now, int) override { cancelled |= now.starts_with(text); }

    std::string text;
    bool cancelled = false;
};

// Does something once all is planned and nothing is written.
struct AfterPlanning : CancelAt {
    explicit AfterPlanning(std::function<void()> action, std::string cancel_at = "never")
        : CancelAt(std::move(cancel_at)), action(std::move(action))
    {
    }
    void SetText(std::string_view now, int line) override
    {
        if (now.starts_with("Looking at the disc") || now.starts_with("Writing the image file") ||
            now.starts_with("Saving ISO Image"))
            action();
        CancelAt::SetText(now, line);
    }

    std::function<void()> action;
};

// Does something as soon as the person reads this.
struct WhenTold : LNullTaskProgress {
    WhenTold(std::string_view text, std::function<void()> action) : text(text), action(std::move(action)) {}
    void SetText(std::string_view now, int) override
    {
        if (now.starts_with(text))
            action();
    }

    const std::string_view text;
    const std::function<void()> action;
};

DataBurnJob ToDisc(const Compilation& compilation, DiskType disk_type = kDataDvd)
{
    DataBurnJob job(compilation.tree, "", disk_type);
    job.settings = {};
    job.settings.CDDrive = 0;
    job.settings.CDLoadEject = false;
    job.settings.Verify = true;
    return job;
}

TEST(DataBurnJob, WritesADiscThatHoldsTheSameAsTheImageFile)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation);
    job.settings.CDLoadEject = true;
    ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    EXPECT_TRUE(burner.IsTrayOpen());

    DiscImageReader reader;
    std::string label;
    ASSERT_TRUE(reader.Open(burner.Data()));
    EXPECT_TRUE(reader.GetVolumeLabel(label));
    EXPECT_EQ(label, "BACKUP");
    EXPECT_THAT(ContentOf(burner.Data()), testing::HasSubstr(std::string(100000, 'b')));
}

TEST(DataBurnJobSlow, AKernelReadsWhatWasBurned)
{
    struct Case {
        const char* medium;
        DiskType disk_type;
        const char* file_system;
    };
    constexpr const char* kIso = "iso9660";
    constexpr const char* kUdf = "udf";
    const std::vector<Case> cases = {{"type dvd-r", kVideoDvd, kUdf}, {"type bd-r", kVideoBluRay, kUdf},
        {"type cd-r", kDataCd, kIso}, {"type cd-rw", kDataCdUdf, kUdf}, {"type cd-r", kDataCdHybrid, kUdf},
        {"type dvd+rw", kDataDvd, kIso}, {"type dvd-rw", kDataDvdUdf, kUdf}, {"type dvd+r-dl", kDataDvdHybrid, kIso},
        {"type bd-r", kDataBluRay, kIso}, {"type bd-re", kDataBluRayUdf, kUdf}, {"type bd-r", kDataBluRayHybrid, kUdf}};

    Compilation compilation;
    TemporaryFolder discs;
    std::vector<KernelMount> mounts;
    for (const Case& c : cases) {
        SCOPED_TRACE(c.disk_type);
        SimulatedBurner burner;
        burner.Insert(c.medium);
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation, c.disk_type);
        ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
        mounts.push_back({discs / std::to_string(c.disk_type), c.file_system, "ro"});
        std::filesystem::copy(burner.Data(), mounts.back().image);
    }
    std::vector<std::string> listings;
    ReadWithKernel(mounts, listings);
    if (IsSkipped() || HasFatalFailure())
        return;
    for (size_t i = 0; i < cases.size(); ++i)
        EXPECT_EQ(listings[i], ListFolder(compilation.folder.Path())) << "type " << cases[i].disk_type;
}

TEST(DataBurnJob, RefusesDiscsThatCannotTakeIt)
{
    struct Case {
        const char* disc;
        DiskType disk_type;
        int error;
    };
    for (const Case& c : {Case{"", kDataDvd, kNoDisc}, {"type cd-r", kDataDvd, kWrongDisc},
             {"type dvd-r\ntrack 1 0 100 data\ncomplete", kDataDvd, kDiscNotEmpty},
             {"type dvd+r\ncapacity 50", kDataDvd, kDoesNotFit}, {"type dvd-r", kDataHdDvd, kHdDvdDrive}}) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        if (*c.disc)
            burner.Insert(c.disc);
        Compilation compilation;
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation, c.disk_type);
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, c.error);
        EXPECT_FALSE(std::filesystem::exists(burner.Data()));
    }
}

// More could be added, which no player understands.
TEST(DataBurnJob, LeavesOnlyDataDiscsOpen)
{
    for (const auto& [medium, disk_type, is_open] :
        {std::tuple{"type cd-r", kDataCd, true}, {"type cd-r", kMp3Cd, false}, {"type dvd-r", kDataDvd, true},
            {"type dvd-r", kVideoDvd, false}, {"type dvd+r", kDataDvd, true}, {"type dvd+rw", kDataDvd, true},
            {"type bd-r", kDataBluRay, true}, {"type bd-re", kDataBluRay, true}, {"type dvd-r-dl", kDataDvd, false},
            {"type dvd-rw\nin-one-go", kDataDvd, false}}) { // these are written in one go
        SCOPED_TRACE(disk_type);
        SimulatedBurner burner;
        burner.Insert(medium);
        const Compilation compilation;
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation, disk_type);
        job.settings.Finalize = job.settings.Verify = false;
        ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
        EXPECT_EQ(job.result.code, kNoErrors);
        EXPECT_EQ(burner.DiscText().find("complete") == std::string::npos, is_open);
        const bool is_told = !job.result.entries.empty();
        EXPECT_EQ(is_told, !is_open && disk_type == kDataDvd);
    }
}

// The drive refuses the first block when much has been read already.
TEST(DataBurnJob, BeginsAnewOnADiscThatCannotStayOpen)
{
    SimulatedBurner burner;
    burner.Insert("type dvd-rw\nin-one-go");
    Compilation compilation;
    compilation.Add("film", std::string(40 << 20, 'f'));
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation, kDataDvd);
    job.settings.Finalize = job.settings.Verify = false;
    ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    EXPECT_EQ(
        OutputOf("7z e -so " + burner.Data() + " film | cmp - " + (compilation.folder / "film") + " && echo same"),
        "same\n");
}

TEST(DataBurnJob, BurnsAtTheHighestSpeedWhenTheChosenOneIsOfAnotherKindOfDisc)
{
    const int cd_4x = GetSpeed(DiscClass::Cd, 4), dvd_4x = GetSpeed(DiscClass::Dvd, 4);
    constexpr int kHighestOfDvd = 22160, kHighestOfBluRay = 71920; // that the recorder names
    for (const auto& [medium, disk_type, chosen, told] : {std::tuple{"type cd-r", kDataCd, cd_4x, cd_4x},
             {"type dvd+r", kDataDvd, dvd_4x, dvd_4x}, {"type dvd-r", kVideoDvd, cd_4x, kHighestOfDvd},
             {"type bd-r", kDataBluRay, dvd_4x, kHighestOfBluRay}, {"type dvd+r", kDiscImage, cd_4x, kHighestOfDvd}}) {
        SCOPED_TRACE(disk_type);
        SimulatedBurner burner;
        burner.Insert(medium);
        const Compilation compilation;
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation, disk_type);
        job.settings.Verify = false;
        job.settings.Speed = chosen;
        ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
        EXPECT_EQ(ContentOf(burner.Folder() + "/told-speed"), std::to_string(told));
    }
}

TEST(DataBurnJob, LeavesTheDiscOfADriveThatHasTheNumberOfTheChosenOneByNow)
{
    for (const std::string disc : {"type dvd+rw", "type dvd-rw\ntrack 1 0 500 data\ncomplete"}) {
        SimulatedBurner chosen;
        const SimulatedBurner other(&chosen);
        chosen.Insert(disc);
        Compilation compilation;
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation);
        job.settings.ChooseDrive(0);
        job.settings.EraseCDRW = true;
        chosen.SwapNumbers();
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kDriveNotResponding);
        EXPECT_EQ(chosen.DiscText(), disc);
        EXPECT_FALSE(std::filesystem::exists(chosen.Data()));
    }
}

TEST(DataBurnJob, ErasesAUsedDiscOnlyWhenToldTo)
{
    SimulatedBurner burner;
    burner.Insert("type cd-rw\ntrack 1 0 100 data\ncomplete");
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation, kDataCd);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kDiscNotEmpty);
    job.settings.EraseCDRW = true;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
}

// Trying to write more would cost what lies on them. Only a CD has some room behind its end.
TEST(DataBurnJob, NeverErasesADiscThatCannotHoldMoreThanItPromises)
{
    Compilation compilation;
    compilation.Add("four minutes of a CD", std::string(4 * 60 * 75 * 2048, 'c'));
    for (const auto& [medium, disk_type] :
        {std::pair{"dvd+rw", kDataDvd}, {"dvd-rw", kDataDvd}, {"dvd-ram", kDataDvd}, {"cd-rw", kDataCd}}) {
        SCOPED_TRACE(medium);
        SimulatedBurner burner;
        burner.Insert(std::string("type ") + medium + "\ncapacity 50\ntrack 1 0 20 data\ncomplete\nformatted");
        std::ofstream(burner.Data()) << std::string(40000, 'x');
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation, disk_type);
        job.settings.EraseCDRW = job.settings.Overburn = true;
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kDoesNotFit);
        EXPECT_EQ(ContentOf(burner.Data()), std::string(40000, 'x'));
        EXPECT_THAT(burner.DiscText(), testing::HasSubstr("track 1 0 20 data"));
    }
}

// Most CDs hold a minute more than they promise.
TEST(DataBurnJob, CostsNoCdThatHoldsMoreThanItPromises)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\ncapacity 700\nroom 900");
    Compilation compilation;
    compilation.Add("large", std::string(800 * 2048, 'c'));
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation, kDataCd);
    job.settings.Overburn = true;
    WriteDataDisc(progress, job);
    EXPECT_EQ(job.result.code, platform::canOverburn() ? kNoErrors : kDoesNotFit) << job.result.message;
    EXPECT_EQ(std::filesystem::exists(burner.Data()), platform::canOverburn());
}

TEST(DataBurnJob, CallsADiscThatTookNotAllNoSuccess)
{
    SimulatedBurner burner;
    burner.Insert("type cd-rw\ncapacity 200\ntrack 1 0 20 data\ncomplete");
    Compilation compilation;
    compilation.Add("large", std::string(200 * 2048, 'c'));
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation, kDataCd);
    job.settings.EraseCDRW = job.settings.Overburn = true;
    job.settings.Verify = false;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, platform::canOverburn() ? kWriteFailed : kDoesNotFit);
}

TEST(DataBurnJob, NeverErasesWhatItIsToWrite)
{
    SimulatedBurner burner;
    burner.Insert("type cd-rw\ntrack 1 0 100 data\ncomplete");
    const auto make_file = [&burner](const char* folder) {
        std::filesystem::create_directories(burner.Folder() + folder);
        const std::string path = burner.Folder() + folder + "/only-copy";
        std::ofstream(path) << "dear";
        return path;
    };
    const std::string on_disc = make_file("/mounted/sub"), song = make_file("/gvfs/cdda:host=sr0");
    Compilation compilation, of_song;
    compilation.tree.GetRoot()
        ->AddChild(std::make_unique<LFileSystemNode>("sub", true, 0, 1000000000))
        ->AddChild(std::make_unique<LFileSystemNode>(on_disc, false, 4, 1000000000));
    of_song.tree.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(song, false, 4, 1000000000));
    DataBurnJob files = ToDisc(compilation, kDataCd), songs = ToDisc(of_song, kDataCd);
    DataBurnJob image = ToDisc(compilation, kDiscImage);
    image.SetSourceImage(on_disc);
    for (DataBurnJob* job : {&files, &songs, &image}) {
        job->settings.EraseCDRW = true;
        LNullTaskProgress progress;
        EXPECT_EQ(WriteDataDisc(progress, *job), LTaskResult::Failed);
        EXPECT_THAT(job->result.message, testing::HasSubstr("only-copy"));
        EXPECT_THAT(burner.DiscText(), testing::HasSubstr("track 1 0 100 data"));
    }
}

// Does something once, in the middle of the writing.
struct WhileWriting : LNullTaskProgress {
    explicit WhileWriting(std::function<void()> action) : action(std::move(action)) {}
    bool IsCancelled() override { return cancelled; }
    bool Wait(uint32_t milliseconds) override { return cancelled || LNullTaskProgress::Wait(milliseconds); }
    void SetProgress(double fraction) override
    {
        if (fraction > 0 && action)
            std::exchange(action, {})();
    }

    std::function<void()> action;
    bool cancelled = false;
};

TEST(DataBurnJob, AnInterruptedBurnTellsWhyAndLeavesTheBurnerFree)
{
    Compilation compilation;
    compilation.Add("c.bin", std::string(20'000'000, 'c'));
    SimulatedBurner burner;
    WhileWriting cancel([&cancel] { cancel.cancelled = true; });
    WhileWriting take_out([&burner] { burner.TakeOut(); });
    WhileWriting nothing([] {});
    struct Case {
        const char* disc;
        WhileWriting& progress;
        LTaskResult result;
        int error;
    };
    for (const Case& c : {Case{"type dvd+r\nspeed 8000", cancel, LTaskResult::Cancelled, kCanceled},
             {"type dvd+r\nspeed 8000", take_out, LTaskResult::Failed, kDiscRemoved},
             {"type dvd+r\nspeed 8000\nfail-at 9000", nothing, LTaskResult::Failed, kWriteFailed}}) {
        SCOPED_TRACE(BurnErrorCode::GetCodeMessage(c.error));
        burner.Insert(c.disc);
        DataBurnJob job = ToDisc(compilation);
        EXPECT_EQ(WriteDataDisc(c.progress, job), c.result);
        EXPECT_EQ(job.result.code, c.error) << job.result.message;
        EXPECT_FALSE(c.progress.action) << "was not interrupted";

        burner.Insert("type dvd+r");
        LNullTaskProgress progress;
        DataBurnJob next = ToDisc(compilation);
        EXPECT_EQ(WriteDataDisc(progress, next), LTaskResult::Done) << next.result.message;
    }
}

TEST(DataBurnJob, ARewritableDiscShowsNoFilesBeforeItHasThemAll)
{
    Compilation compilation;
    compilation.Add("c.bin", std::string(20'000'000, 'c'));
    SimulatedBurner burner;
    for (const auto& [type, disk_type] :
        {std::pair("dvd+rw", kDataDvd), {"dvd-ram", kDataDvd}, {"bd-re", kDataBluRay}}) {
        SCOPED_TRACE(type);
        burner.Insert("type " + std::string(type) + "\nspeed 8000\nformatted");
        WhileWriting cancel([&cancel] { cancel.cancelled = true; });
        DataBurnJob job = ToDisc(compilation, disk_type);
        EXPECT_EQ(WriteDataDisc(cancel, job), LTaskResult::Cancelled);
        EXPECT_GT(std::filesystem::file_size(burner.Data()), 1'000'000u);

        LNullTaskProgress progress;
        DataBurnJob next = ToDisc(compilation, disk_type);
        next.settings.Verify = true;
        EXPECT_EQ(WriteDataDisc(progress, next), LTaskResult::Done) << "not blank: " << next.result.message;
    }
}

TEST(DataBurnJob, IsCancelledAtOnceWhileAFileHangs)
{
    struct Case {
        bool is_image_file;
        std::string since; // this text of the progress
        const char* disc = "type dvd+rw";
    };
    for (const Case& c :
        {Case{true, "Preparing the disc image"}, {true, "Writing the image file"}, {false, "Looking at the disc"},
            {false, "Looking at the disc", "type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete"}}) {
        SCOPED_TRACE(c.since);
        SimulatedBurner burner;
        burner.Insert(c.disc);
        TemporaryFolder images;
        Compilation compilation;
        const std::string hangs = compilation.folder / "b.bin.hangs";
        DataBurnJob job = ToDisc(compilation);
        job.settings.EraseCDRW = true;
        if (c.is_image_file)
            job.output_path = images / "new.iso";
        CancellableTask task([&](LTaskProgress& inner) {
            struct Progress : LForwardingTaskProgress {
                using LForwardingTaskProgress::LForwardingTaskProgress;
                void SetText(std::string_view text, int) override
                {
                    if (text.starts_with(since))
                        std::ofstream(hangs) << "";
                }
                std::string since, hangs;
            } progress(inner);
            progress.since = c.since;
            progress.hangs = hangs;
            return WriteDataDisc(progress, job);
        });
        EXPECT_FALSE(task.Finished().Wait(1000));
        EXPECT_TRUE(task.EndsWithin(c.is_image_file ? 5000 : 15'000)); // libburn pauses for four seconds
        EXPECT_EQ(job.result.code, kCanceled);
        EXPECT_TRUE(std::filesystem::is_empty(images.Path()));

        std::filesystem::remove(hangs);
        EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
        LNullTaskProgress progress;
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    }
}

// The bar is full then, and a slow stick may need minutes.
TEST(DataBurnJob, CancelledWhileTheDiskTakesItsLastPartAnImageKeepsTheOlderOne)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw");
    Compilation compilation;
    DataBurnJob disc = ToDisc(compilation);
    LNullTaskProgress progress;
    ASSERT_EQ(WriteDataDisc(progress, disc), LTaskResult::Done) << disc.result.message;

    TemporaryFolder images;
    const std::string path = images / "disc.iso";
    const auto make = [&](LTaskProgress& task) {
        DataBurnJob job(compilation.tree, path, kDataDvd);
        return WriteDataDisc(task, job);
    };
    const auto save = [&](LTaskProgress& task) {
        DiscToFileJob job{.drive = 0, .path = path};
        return SaveDiscImage(task, job);
    };
    for (const std::function<LTaskResult(LTaskProgress&)>& write : {std::function(make), std::function(save)}) {
        std::ofstream(path) << "older";
        LSignalObject is_flushing, is_cancelled;
        g_while_flushing = [&] {
            is_flushing.Set();
            is_cancelled.Wait(5000);
        };
        CancellableTask task(write);
        EXPECT_TRUE(is_flushing.Wait(5000));
        EXPECT_FALSE(task.EndsWithin(600)); // it has a second to clean up
        is_cancelled.Set();
        EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
        g_while_flushing = nullptr;
        EXPECT_TRUE(ContentOf(path) == "older");
    }
}

// A file manager shows nothing of an image that is being written, and asks nobody before it puts another there.
TEST(DataBurnJob, AnImageReplacesNoFileThatCameMeanwhile)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw");
    Compilation compilation;
    DataBurnJob disc = ToDisc(compilation);
    LNullTaskProgress progress;
    ASSERT_EQ(WriteDataDisc(progress, disc), LTaskResult::Done) << disc.result.message;

    TemporaryFolder images;
    DataBurnJob made(compilation.tree, images / "made.iso", kDataDvd);
    made.is_new_file = true;
    DiscToFileJob saved{.drive = 0, .path = images / "saved.iso"};
    g_while_flushing = [&] {
        for (const std::string& path : {made.output_path, saved.path})
            std::ofstream(path) << "somebody's";
    };
    EXPECT_EQ(WriteDataDisc(progress, made), LTaskResult::Failed);
    std::filesystem::remove(saved.path);
    EXPECT_EQ(SaveDiscImage(progress, saved), LTaskResult::Failed);
    g_while_flushing = nullptr;
    for (const auto& [path, result] : {std::pair(made.output_path, made.result), std::pair(saved.path, saved.result)}) {
        EXPECT_EQ(result.code, kImageNotWritten);
        EXPECT_THAT(result.message, testing::HasSubstr("another file has got this name"));
        EXPECT_EQ(ContentOf(path), "somebody's");
    }

    g_answers_late = saved.path;
    EXPECT_EQ(SaveDiscImage(progress, saved), LTaskResult::Done) << "it was there before: " << saved.result.message;
}

// The last byte of the image is written by then, and only an empty file behind it is left to look at.
TEST(DataBurnJobSlow, AFileThatHangsAtTheEndHidesNoMissingFile)
{
    constexpr size_t kSectors = 384, kPartOfStream = 128, kBeforeLargeFile = 27;
    static_assert(kSectors % kPartOfStream == 0);
    SimulatedBurner burner; // its files hang
    TemporaryFolder images;
    Compilation compilation;
    compilation.tree.GetRoot()->RemoveChild(compilation.tree.GetRoot()->GetChildren().rbegin()->get());
    compilation.Add("c.bin", std::string((kSectors - kBeforeLargeFile) * 2048, 'c'));
    compilation.Add("d.txt", "");
    DataBurnJob job(compilation.tree, images / "disc.iso", kDataDvd);
    LNullTaskProgress progress;
    ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    const std::string older = ContentOf(job.output_path);
    ASSERT_EQ(older.size(), kSectors * 2048);
    ASSERT_EQ(older.back(), 'c');

    const std::string hangs = compilation.folder / "d.txt.hangs";
    AfterPlanning damage([&] {
        std::filesystem::remove(compilation.folder / "a.txt");
        std::ofstream(hangs) << "";
    });
    EXPECT_EQ(WriteDataDisc(damage, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kImageNotWritten);
    EXPECT_TRUE(ContentOf(job.output_path) == older) << "which holds the missing file";
    std::filesystem::remove(hangs);
}

TEST(DataBurnJob, AWriteErrorTellsTheDrivesReason)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nfail-at 30");
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kWriteFailed);
    EXPECT_EQ(job.result.sense.key, 3);
}

TEST(DataBurnJob, WritesNothingWhileAFileIsMissingThatNobodyHasLeftOut)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\nformatted\ntrack 1 0 100 data\ncomplete");
    const std::string disc = burner.DiscText();
    Compilation compilation;
    std::filesystem::remove(compilation.folder / "a.txt");
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation);
    job.settings.EraseCDRW = true;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kFileUnreadable);
    ASSERT_EQ(job.result.entries.size(), 1u);
    EXPECT_THAT(job.result.entries[0].message, testing::HasSubstr("a.txt"));
    EXPECT_EQ(burner.DiscText(), disc);
    EXPECT_FALSE(std::filesystem::exists(burner.Data()));

    job.left_out.insert(job.unreadable.begin(), job.unreadable.end());
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    EXPECT_THAT(OutputOf("7z l " + burner.Data()),
        testing::AllOf(testing::HasSubstr("b.bin"), testing::Not(testing::HasSubstr("a.txt"))));
}

TEST(DataBurnJob, AFileThatGoesDuringTheBurnIsNoSuccess)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    AfterPlanning progress([&] { std::filesystem::remove(compilation.folder / "a.txt"); });
    DataBurnJob job = ToDisc(compilation);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kFileUnreadable);
    ASSERT_EQ(job.result.entries.size(), 1u);
    EXPECT_THAT(job.result.entries[0].message, testing::HasSubstr("a.txt"));
}

TEST(DataBurnJob, AFileThatGrowsDuringTheBurnIsNoSuccess)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    AfterPlanning progress([&] { std::ofstream(compilation.folder / "a.txt", std::ios::app) << "more"; });
    DataBurnJob job = ToDisc(compilation);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kFileChanged);
}

TEST(DataBurnJob, AFileOfWhichTheNextPartIsStillToComeIsNoSuccess)
{
    struct Case {
        const char* content;
        bool grows;
        int result;
    };
    for (const Case& c : {Case{"a download", true, kFileChanged}, Case{"a line of a log\n", true, kNoErrors},
             Case{"a database", false, kNoErrors}}) {
        TemporaryFolder images;
        Compilation compilation;
        std::ofstream file(compilation.folder / "a.txt");
        file << c.content << std::flush;
        AfterPlanning progress([&] {
            std::filesystem::last_write_time(
                compilation.folder / "a.txt", std::filesystem::file_time_type::clock::now());
        });
        g_while_waiting = [&] { (c.grows ? file : file.seekp(0)) << c.content << std::flush; };
        DataBurnJob job(compilation.tree, images / "disc.iso", kDataDvd);
        WriteDataDisc(progress, job);
        g_while_waiting = nullptr;
        EXPECT_EQ(job.result.code, c.result) << c.content;
    }
}

TEST(DataBurnJob, AnImageThatChangesWhileItIsBurnedIsNoSuccess)
{
    TemporaryFolder folder;
    Compilation compilation;
    LNullTaskProgress undisturbed;
    DataBurnJob image(compilation.tree, folder / "disc.iso", kDataDvd);
    ASSERT_EQ(WriteDataDisc(undisturbed, image), LTaskResult::Done);
    DataBurnJob copy(compilation.tree, folder / "copy.iso", kDiscImage);
    copy.SetSourceImage(folder / "disc.iso");
    AfterPlanning progress([&] { std::fstream(folder / "disc.iso").write("new", 3); });
    EXPECT_EQ(WriteDataDisc(progress, copy), LTaskResult::Failed);
    EXPECT_EQ(copy.result.code, kFileChanged);
    EXPECT_THAT(copy.result.message, testing::HasSubstr("disc.iso"));
}

TEST(DataBurnJob, AnImageThatLosesItsEndIsToBlameForTheDisc)
{
    TemporaryFolder folder;
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    LNullTaskProgress undisturbed;
    DataBurnJob image(compilation.tree, folder / "disc.iso", kDataDvd);
    ASSERT_EQ(WriteDataDisc(undisturbed, image), LTaskResult::Done);
    DataBurnJob job = ToDisc(compilation, kDiscImage);
    job.SetSourceImage(folder / "disc.iso");
    AfterPlanning progress([&] { std::filesystem::resize_file(folder / "disc.iso", 5000); });
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kImageNotRead) << job.result.message;
    EXPECT_THAT(job.result.message, testing::HasSubstr("disc.iso: it has become shorter"));
}

TEST(DataBurnJob, ACancelledComparisonLeavesAWrittenDisc)
{
    for (const bool has_slept : {false, true}) {
        SimulatedBurner burner;
        burner.Insert(has_slept ? "type dvd+r\nsleeps-at 100" : "type dvd+r");
        Compilation compilation;
        CancelAt progress("Comparing");
        DataBurnJob job = ToDisc(compilation);
        EXPECT_EQ(WriteDataDisc(progress, job), has_slept ? LTaskResult::Failed : LTaskResult::Cancelled);
        EXPECT_EQ(job.result.code, kVerificationFailed);
        EXPECT_EQ(job.result.message.find("slept") != std::string::npos, has_slept) << "it may lack a part";
    }
}

// The disc is finished by the time the person says "Abort Anyway", and the tray has just opened for the comparison.
TEST(DataBurnJob, IsNotBlamedForACancelThatCameTooLate)
{
    struct CancelWhenTrayOpens : CancelAt {
        explicit CancelWhenTrayOpens(const SimulatedBurner& burner) : CancelAt("never"), burner(burner) {}
        LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t milliseconds) override
        {
            // A window handles its events before it says so.
            const LWaitResult result = LNullTaskProgress::WaitForSignal(signal, cancelled ? 100 : milliseconds);
            cancelled |= burner.IsTrayOpen();
            return cancelled ? LWaitResult::Cancelled : result;
        }
        const SimulatedBurner& burner;
    };
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    CancelWhenTrayOpens progress(burner);
    Compilation compilation;
    DataBurnJob job = ToDisc(compilation);
    job.settings.CDLoadEject = job.is_attended = true;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Cancelled);
    EXPECT_EQ(job.result.message, "");
}

TEST(DataBurnJob, ADiscCanOnlyBeRuinedWhileItIsWritten)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    DataBurnJob job = ToDisc(compilation);
    struct : LNullTaskProgress {
        void SetText(std::string_view text, int line) override
        {
            if (line == 0)
                seen[std::string(text)] = *job->is_writing;
        }
        const DataBurnJob* job;
        std::map<std::string, bool> seen;
    } progress;
    progress.job = &job;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done);
    EXPECT_FALSE(progress.seen.at("Looking at the disc..."));
    EXPECT_TRUE(progress.seen.at("Finishing the disc..."));
    EXPECT_FALSE(progress.seen.at("Comparing the disc with your files..."));
}

TEST(DataBurnJob, ACancelledComparisonHidesNoMissingFile)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Compilation compilation;
    AfterPlanning progress([&] { std::filesystem::remove(compilation.folder / "a.txt"); }, "Comparing");
    DataBurnJob job = ToDisc(compilation);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kFileUnreadable);
}

TEST(DataBurnJob, ADiscThatForgetsIsNeverCalledGood)
{
    Compilation compilation;
    compilation.Add("c.bin", std::string(200 * 2048, 'c')); // each part of it is like the one before
    for (const char* fault : {"forgets 25", "scratch 200"}) {
        SCOPED_TRACE(fault);
        SimulatedBurner burner;
        burner.Insert(std::string("type dvd+r\n") + fault);
        LNullTaskProgress progress;
        DataBurnJob job = ToDisc(compilation);
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kVerificationFailed);
    }
}

TEST(DataBurnJob, IsNotBlamedForTheNextDiscThatComesTooEarly)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    burner.InsertNext("type dvd+r"); // once the tray opens for the comparison
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob job = ToDisc(compilation);
    job.settings.CDLoadEject = job.is_attended = true;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_THAT(job.result.message, testing::HasSubstr("If it is another one, nothing was compared"));
}

// The tray of a laptop opens for the comparison, and only a hand can close it.
TEST(DataBurnJob, IsComparedOnceTheTrayIsPushedBackIn)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    std::ofstream(burner.Folder() + "/laptop") << "";
    WhenTold progress("Push the tray back in", [&burner] { burner.CloseTray(); });
    Compilation compilation;
    DataBurnJob job = ToDisc(compilation);
    job.settings.CDLoadEject = job.is_attended = true;
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
}

TEST(DataBurnJob, IsNotBlamedForADriveThatGoesWhileItIsCompared)
{
    struct Case {
        const char* file; // in the drive's folder
        const char* told;
    };
    for (const Case& row : {Case{"/unplugged", "The drive is missing"}, Case{"/forbidden", "You have no right"}}) {
        SimulatedBurner burner;
        burner.Insert("type dvd+r");
        WhenTold progress("Comparing the disc", [&] { std::ofstream(burner.Folder() + row.file) << ""; });
        Compilation compilation;
        DataBurnJob job = ToDisc(compilation);
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_THAT(
            job.result.message, testing::HasSubstr(std::string("Not all of the disc was compared. ") + row.told));
    }
}

TEST(DataBurnJob, WritesImageFiles)
{
    TemporaryFolder folder;
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob job(compilation.tree, folder / "disc.iso", kDataDvdHybrid);
    ASSERT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;

    DataBurnJob copy(compilation.tree, folder / "copy.iso", kDiscImage);
    copy.SetSourceImage(folder / "disc.iso");
    ASSERT_EQ(WriteDataDisc(progress, copy), LTaskResult::Done);
    EXPECT_TRUE(ContentOf(folder / "disc.iso") == ContentOf(folder / "copy.iso"));

    copy.output_path = folder / "disc.iso";
    EXPECT_EQ(WriteDataDisc(progress, copy), LTaskResult::Failed);
    EXPECT_EQ(copy.result.code, kImageIsSource);

    DataBurnJob nowhere(compilation.tree, "/nonexistent/disc.iso", kDataDvd);
    EXPECT_EQ(WriteDataDisc(progress, nowhere), LTaskResult::Failed);
    EXPECT_THAT(nowhere.result.message, testing::HasSubstr("No such file"));
}

TEST(DataBurnJob, KeepsTheOldImageFileUntilTheNewOneIsComplete)
{
    TemporaryFolder folder;
    Compilation compilation;
    std::ofstream(folder / "disc.iso") << "old";
    DataBurnJob job(compilation.tree, folder / "disc.iso", kDataDvd);
    CancelAt progress("Writing the image file");
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Cancelled);
    EXPECT_EQ(ContentOf(folder / "disc.iso"), "old");

    OnSmallVolume(50'000, [&](const std::string& small) {
        std::ofstream(small + "/disc.iso") << "old";
        job.output_path = small + "/disc.iso";
        LNullTaskProgress no_progress;
        EXPECT_EQ(WriteDataDisc(no_progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kNoHardDriveSpace);
        EXPECT_EQ(ContentOf(small + "/disc.iso"), "old");
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(small), {}), 1);
    });
}

TEST(DataBurnJob, ADiscThatCannotStartIsNotCalledBootable)
{
    TemporaryFolder folder;
    Compilation compilation;
    LNullTaskProgress progress;
    std::ofstream(folder / "empty.bin") << "";
    for (const std::string& loader : {std::string(), folder / "gone.bin", folder / "empty.bin"}) {
        DataBurnJob job(compilation.tree, folder / "disc.iso", kDataDvd);
        job.settings.Bootable = true;
        job.settings.BootFile = loader;
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kBootFileUnreadable);
        EXPECT_FALSE(std::filesystem::exists(job.output_path));
    }
}

TEST(DataBurnJob, NeverWritesTheImageOverOneOfItsFiles)
{
    TemporaryFolder folder;
    Compilation compilation;
    std::filesystem::create_hard_link(compilation.folder / "a.txt", folder / "other name");
    std::filesystem::create_symlink(compilation.folder / "a.txt", folder / "link");
    LNullTaskProgress progress;
    for (const std::string& path : {compilation.folder / "a.txt", folder / "other name", folder / "link"}) {
        DataBurnJob job(compilation.tree, path, kDataDvd);
        EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kImageIsSource);
    }
    EXPECT_EQ(ContentOf(compilation.folder / "a.txt"), "first");
}

TEST(DataBurnJob, FindsItsFilesByNameWhereTheyHaveNoNumbers)
{
    OnShare({{"a.txt", {.has_inode = false}}, {"old.iso", {.has_inode = false}}}, [](const std::string& share) {
        LAbstractFileSystem tree("BACKUP");
        tree.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(share + "/a.txt", false, 0, 1000000000));
        LNullTaskProgress progress;
        for (const char* name : {"a.txt", "old.iso"}) {
            DataBurnJob job(tree, share + "/" + name, kDataDvd);
            EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed); // nothing can be written there
            EXPECT_EQ(job.result.code == kImageIsSource, std::string(name) == "a.txt") << name;
        }
    });
}

TEST(DataBurnJob, AnImageFileWithAHoleIsNoSuccess)
{
    TemporaryFolder folder;
    Compilation compilation;
    AfterPlanning progress([&] { std::filesystem::remove(compilation.folder / "a.txt"); });
    DataBurnJob job(compilation.tree, folder / "disc.iso", kDataDvd);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kFileUnreadable);
    EXPECT_THAT(job.result.message, testing::HasSubstr("a.txt"));
    EXPECT_THAT(ContentOf(folder / "disc.iso"), testing::HasSubstr(std::string(100000, 'b'))) << "the other is there";
}

TEST(DataBurnJob, AnImageFileWithAHoleLeavesTheOlderOne)
{
    TemporaryFolder folder;
    Compilation compilation;
    std::ofstream(folder / "disc.iso") << "old";
    AfterPlanning progress([&] { std::filesystem::remove(compilation.folder / "a.txt"); });
    DataBurnJob job(compilation.tree, folder / "disc.iso", kDataDvd);
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kImageNotWritten);
    ASSERT_EQ(job.result.entries.size(), 1u);
    EXPECT_THAT(job.result.entries[0].message, testing::HasSubstr("a.txt"));
    EXPECT_EQ(ContentOf(folder / "disc.iso"), "old");
}

TEST(SaveDiscImage, GivesBackWhatWasBurned)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob burn = ToDisc(compilation, kDataCd);
    ASSERT_EQ(WriteDataDisc(progress, burn), LTaskResult::Done) << burn.result.message;

    TemporaryFolder folder;
    DiscToFileJob save{.drive = 0, .path = folder / "saved.iso"};
    ASSERT_EQ(SaveDiscImage(progress, save), LTaskResult::Done) << save.result.message;
    EXPECT_TRUE(ContentOf(save.path) == ContentOf(burner.Data()));
}

TEST(SaveDiscImage, HoldsFilesThatWereJustPutOntoTheMountedDisc)
{
    SimulatedBurner burner;
    burner.Insert("type dvd-ram\nformatted");
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob before(compilation.tree, burner.Data(), kDataDvd);
    ASSERT_EQ(WriteDataDisc(progress, before), LTaskResult::Done) << before.result.message;
    compilation.Add("photo.jpg", std::string(100000, 'p'));
    DataBurnJob after(compilation.tree, burner.Folder() + "/unwritten", kDataDvd);
    ASSERT_EQ(WriteDataDisc(progress, after), LTaskResult::Done) << after.result.message;
    const std::string data = ContentOf(after.output_path), files = burner.Folder() + "/mounted";
    std::filesystem::create_directory(files);
    std::ofstream(burner.Folder() + "/mounts") << "/dev/sr0 " << files << " udf rw 0 0\n";

    TemporaryFolder folder;
    DiscToFileJob save{.drive = 0, .path = folder / "saved.iso"};
    ASSERT_EQ(SaveDiscImage(progress, save), LTaskResult::Done) << save.result.message;
    EXPECT_TRUE(ContentOf(save.path) == data);
}

TEST(SaveDiscImage, HoldsAllDataAndMayEndBehindThem)
{
    Compilation compilation;
    TemporaryFolder folder;
    LNullTaskProgress progress;
    DataBurnJob image(compilation.tree, folder / "data.iso", kDataCdHybrid);
    ASSERT_EQ(WriteDataDisc(progress, image), LTaskResult::Done) << image.result.message;
    const std::string data = ContentOf(image.output_path);
    const auto end = int64_t(data.size() / 2048);

    struct Case {
        std::string disc;
        int64_t scratch;
        int64_t blocks; // of the image; 0: there is none
        std::string behind = {};
    };
    const std::string track = "\ncomplete\ntrack 1 0 ";
    for (const Case& c : std::vector<Case>{
             {"type cd-r" + track + std::to_string(end) + " data", end - 1, 0},
             {"type cd-r" + track + std::to_string(end + 2) + " data-alone", -1, end},
             {"type dvd-r" + track + std::to_string(end + 100) + " data", -1, end + 100},
             {"type dvd-r" + track + std::to_string(end + 100) + " data", end + 50, end + 50},
             {"type dvd-r" + track + std::to_string(end + 100) + " data", end + 50, 0,
                 std::string(50 * 2048, '\0') + std::string(50 * 2048, 'l')},
             {"type dvd+rw\nformatted", end + 50, end},
             {"type dvd+rw\nformatted\ncapacity 2000", -1, 2000, "*dvdisaster*RS02"},
             {"type dvd+rw\nformatted", end - 1, 0},
             {"type bd-re\nformatted", -1, end},
         }) {
        SCOPED_TRACE(c.disc + ", scratched at " + std::to_string(c.scratch));
        SimulatedBurner burner;
        burner.Insert(c.disc + "\nscratch " + std::to_string(c.scratch));
        std::ofstream(burner.Data()) << data << c.behind;
        DiscToFileJob save{.drive = 0, .path = folder / "saved.iso"};
        SaveDiscImage(progress, save);
        EXPECT_EQ(save.result.code, c.blocks ? kNoErrors : kBlockUnreadable);
        EXPECT_EQ(ContentOf(save.path).size(), size_t(c.blocks) * 2048);
        EXPECT_TRUE(!c.blocks || ContentOf(save.path).starts_with(data));
        std::filesystem::remove(save.path);
    }
}

TEST(ImageFiles, AreNoSuccessWhenTheirDiskOrFolderGoesAtTheEnd)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\ntrack 1 0 500 data\ncomplete");
    const TemporaryFolder folder;
    const std::string images = folder / "images";
    const Compilation compilation;
    for (const auto& [is_pulled_out, reason] : {std::pair(true, "Input/output error"), {false, "No such file"}}) {
        SCOPED_TRACE(reason);
        DataBurnJob made(compilation.tree, images + "/made.iso", kDataDvd);
        DiscToFileJob saved{.drive = 0, .path = images + "/saved.iso"};
        LNullTaskProgress progress;
        g_is_pulled_out = is_pulled_out;
        if (!is_pulled_out)
            g_while_flushing = [&] {
                std::error_code is_done; // it may be flushed twice
                std::filesystem::rename(images, folder / "renamed", is_done);
            };
        std::filesystem::create_directory(images);
        EXPECT_EQ(WriteDataDisc(progress, made), LTaskResult::Failed);
        std::filesystem::remove_all(folder / "renamed");
        std::filesystem::create_directory(images);
        g_is_pulled_out = is_pulled_out;
        EXPECT_EQ(SaveDiscImage(progress, saved), LTaskResult::Failed);
        g_while_flushing = nullptr;
        for (const BurnErrorCode& result : {made.result, saved.result}) {
            EXPECT_EQ(result.code, kImageNotWritten);
            EXPECT_THAT(result.message, testing::HasSubstr(reason));
        }
    }
}

// The songs wait for the disc in the temporary folder.
TEST(AudioCd, IsNotTriedWhenAFullServerTellsSoOnlyInTheEnd)
{
    const TemporaryFolder folder;
    OutputOf("sox -n -r 44100 -c 2 " + (folder / "song.wav") + " synth 5");
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    LAudioCDTrack song;
    song.path = folder / "song.wav";
    song.duration = 5000;
    AudioCdBurnJob job({song});
    job.settings.CDDrive = 0;
    LNullTaskProgress progress;
    g_is_pulled_out = true;
    EXPECT_EQ(WriteAudioCd(progress, job), LTaskResult::Failed);
    EXPECT_FALSE(g_is_pulled_out.exchange(false));
    EXPECT_THAT(job.result.message, testing::HasSubstr(LGetTempFolder()));
    EXPECT_EQ(burner.DiscText(), "type cd-r");
}

// The computer may sleep meanwhile, and wake with it.
TEST(SaveDiscImage, HoldsNoPartOfAnotherDisc)
{
    SimulatedBurner burner;
    MeanwhileProgress progress;
    const TemporaryFolder folder;
    DiscToFileJob job{.drive = 0, .path = folder / "new.iso"};
    const std::string disc = "type dvd+r\ntrack 1 0 100000 data\ncomplete";
    const std::string scratched = disc + "\nscratch 1"; // drives read such blocks at one time, and not at another
    const std::string longer = "type dvd+r\ntrack 1 0 100001 data\ncomplete";
    const struct {
        std::string now;
        const char* beginning;
        bool is_same;
    } cases[] = {
        {disc, "", true}, {scratched, "", true}, {longer, "", false}, {disc, "as long, with other files", false}};
    for (const auto& [now, beginning, is_same] : cases) {
        SCOPED_TRACE(now + beginning);
        burner.Insert(disc);
        progress.change = [&] {
            burner.Insert(now);
            std::ofstream(burner.Data()) << beginning;
        };
        EXPECT_EQ(SaveDiscImage(progress, job), is_same ? LTaskResult::Done : LTaskResult::Failed);
        EXPECT_EQ(job.result.message, is_same ? "" : "Another disc was put in while it was read");
    }
}

TEST(SaveDiscImage, DoesNotBlameADiscWhoseDriveLosesItsCable)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\ntrack 1 0 100 data\ncomplete");
    TemporaryFolder folder;
    AfterPlanning progress([&] { std::ofstream(burner.Folder() + "/unplugged") << ""; });
    DiscToFileJob job{.drive = 0, .path = folder / "new.iso"};
    EXPECT_EQ(SaveDiscImage(progress, job), LTaskResult::Failed);
    EXPECT_EQ(job.result.code, kDriveNotResponding);
}

TEST(SaveDiscImage, CanBeCancelledWhileTheFolderDoesNotAnswer)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\ntrack 1 0 500 data\ncomplete");
    TemporaryFolder folder;
    DiscToFileJob job{.drive = 0, .path = folder / "disc.iso"};
    std::ofstream(job.path + ".hangs") << "";
    CancellableTask task([&job](LTaskProgress& progress) { return SaveDiscImage(progress, job); });
    EXPECT_FALSE(task.Finished().Wait(500));
    EXPECT_TRUE(task.EndsWithin(5000));
    std::filesystem::remove(job.path + ".hangs");
    EXPECT_EQ(task.Result(), LTaskResult::Cancelled);
    EXPECT_EQ(job.result.code, kCanceled);
}

TEST(SaveDiscImage, TakesOnlyDiscsThatAnImageCanHold)
{
    struct Case {
        const char* disc;
        int error;
        uintmax_t size;
    };
    for (const Case& c : {Case{"type cd-r\ntrack 1 0 500 data\ncomplete", kNoErrors, 500},
             {"type cd-rom\ntrack 1 0 500 audio\ntrack 1 500 500 data\ncomplete", kMixedDisc, 0},
             {"type dvd-rom\ntrack 1 0 500 data\nprotected\ncomplete", kCopyProtected, 0},
             {"type dvd-rom\ntrack 1 0 500 data\nscratch 499\ncomplete", kBlockUnreadable, 0},
             {"type dvd-rom\ntrack 1 0 500 data\ntaken-at 400\ncomplete", kDiscRemoved, 0},
             {"type cd-r\ntrack 1 0 502 data-alone\ncomplete", kNoErrors, 500},
             {"type cd-r\ntrack 1 0 502 data-alone\nscratch 499\ncomplete", kBlockUnreadable, 0},
             {"type dvd-r", kDiscUnreadable, 0}}) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        burner.Insert(c.disc);
        TemporaryFolder folder;
        LNullTaskProgress progress;
        DiscToFileJob job{.drive = 0, .path = folder / "disc.iso"};
        SaveDiscImage(progress, job);
        EXPECT_EQ(job.result.code, c.error);
        EXPECT_EQ(std::filesystem::exists(job.path), c.size > 0);
        if (c.size)
            EXPECT_EQ(std::filesystem::file_size(job.path), c.size * 2048);
    }
}

TEST(WriteIsoToDisc, TellsOfTheDiscOnceItsTrayIsClosed)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\n");
    std::ofstream(burner.Folder() + "/tray-open");
    const TemporaryFolder folder;
    std::ofstream(folder / "disc.iso") << std::string(100 * 2048, 'x');
    BurnOrder order;
    order.settings.CDDrive = 0;
    std::vector<MediaType> shown;
    order.show_disc = [&shown](const BurnOrder& now) { shown.push_back(now.disc.media); };
    LNobody script;
    EXPECT_EQ(WriteIsoToDisc(script, order, folder / "disc.iso"), kNoErrors);
    EXPECT_THAT(shown, testing::ElementsAre(MediaType::DvdPlusRw));
}

// Desktops take the drive from a user while another one, or the lock screen, has the display.
TEST(WriteIsoToDisc, WaitsWhileAnotherUserHasTheDrive)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\n");
    const std::string forbidden = burner.Folder() + "/forbidden";
    const TemporaryFolder folder;
    std::ofstream(folder / "disc.iso") << std::string(100 * 2048, 'x');
    BurnOrder order;
    order.settings.CDDrive = 0;
    order.show_disc = [&](const BurnOrder&) { std::ofstream(forbidden) << ""; };
    struct : LNobody {
        LTaskResult Watch(const LLongTask& task) override
        {
            WhenTold progress("Another user has the drive", come_back);
            return task.run(progress);
        }
        std::function<void()> come_back;
    } person;
    person.come_back = [&] { std::filesystem::remove(forbidden); };
    testing::internal::CaptureStderr();
    EXPECT_EQ(WriteIsoToDisc(person, order, folder / "disc.iso"), kNoErrors);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("Another user has the drive"));
    EXPECT_TRUE(ContentOf(burner.Data()).starts_with(std::string(100 * 2048, 'x')));
}

// Erasing every part of a disc takes an hour, in which the screen is locked.
TEST(DataBurnJob, WaitsForTheDriveOnceTheDiscIsErased)
{
    SimulatedBurner burner;
    burner.Insert("type dvd-rw\ntrack 1 0 500 data\ncomplete\nspeed 1000");
    Compilation compilation;
    DataBurnJob job = ToDisc(compilation);
    job.had_drive = job.settings.EraseCDRW = job.is_attended = true;
    struct : LNullTaskProgress {
        void SetText(std::string_view now, int) override
        {
            if (now.starts_with("Erasing the disc"))
                std::ofstream(forbidden) << "";
            else if (now.starts_with("Another user has the drive"))
                has_waited = std::filesystem::remove(forbidden);
        }
        std::string forbidden;
        bool has_waited = false;
    } progress;
    progress.forbidden = burner.Folder() + "/forbidden";
    EXPECT_EQ(WriteDataDisc(progress, job), LTaskResult::Done) << job.result.message;
    EXPECT_TRUE(progress.has_waited);
}

// Else only the end of the program would end the wait, and all that was encoded would go with it.
TEST(DataBurnJob, IsCancelledWhileAnotherUserHasTheDrive)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    std::ofstream(burner.Folder() + "/forbidden") << "";
    struct : LNullTaskProgress {
        bool Wait(uint32_t) override { return true; }
    } cancelled;
    Compilation compilation;
    DataBurnJob job = ToDisc(compilation);
    job.had_drive = true;
    EXPECT_EQ(WriteDataDisc(cancelled, job), LTaskResult::Cancelled);
    EXPECT_EQ(job.result.code, kCanceled);
}

TEST(ExtractBootSectors, GivesTheWholeLoader)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    TemporaryFolder folder;
    std::string loader(5000, 'L');
    std::ofstream(folder / "boot.bin") << loader;
    Compilation compilation;
    LNullTaskProgress progress;
    DataBurnJob burn = ToDisc(compilation, kDataCd);
    DiscToFileJob job{.drive = 0, .path = folder / "extracted.bin"};
    burn.settings.Bootable = true;
    burn.settings.BootFile = folder / "boot.bin";
    ASSERT_EQ(WriteDataDisc(progress, burn), LTaskResult::Done) << burn.result.message;
    ASSERT_EQ(ExtractBootSectors(progress, job), LTaskResult::Done) << job.result.message;
    EXPECT_THAT(ContentOf(job.path), testing::StartsWith(loader));

    g_is_pulled_out = true;
    EXPECT_EQ(ExtractBootSectors(progress, job), LTaskResult::Failed);
    g_is_pulled_out = false;
    EXPECT_EQ(job.result.code, kBootSectorsNotSaved);

    const size_t last_block = (ContentOf(burner.Data()).find(loader) + loader.size()) / 2048;
    const size_t root_folder = ReadU32(ContentOf(burner.Data()), 16 * 2048 + 156 + 2);
    const std::string disc = burner.DiscText();
    for (const size_t block : {last_block, size_t(16), root_folder}) { // of the loader, and of what leads to it
        std::ofstream(burner.Folder() + "/disc.txt") << disc << "\nscratch " << block << "\n";
        EXPECT_EQ(ExtractBootSectors(progress, job), LTaskResult::Failed);
        EXPECT_EQ(job.result.code, kBlockUnreadable) << block;
    }
}

// A disc may tell what it likes about itself.
TEST(ExtractBootSectors, IsNotKeptBusyByAHostileDisc)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\nformatted\ntrack 1 0 2000000 data\ncomplete");
    TemporaryFolder folder;
    OutputOf("cd " + folder.Path() + " && mkdir files && head -c 5000 /dev/zero >files/boot.bin && " +
             "genisoimage -quiet -no-emul-boot -b boot.bin -o " + burner.Data() + " files 2>&1");
    const std::string disc = ContentOf(burner.Data());
    const auto put = [&burner](size_t at, std::string_view bytes) {
        std::fstream(burner.Data(), std::ios::binary | std::ios::in | std::ios::out).seekp(int64_t(at)) << bytes;
    };
    DiscToFileJob job{.drive = 0, .path = folder / "extracted.bin"};
    LNullTaskProgress patient;

    constexpr size_t kSize = 10, kName = 33; // in the record of a file or a folder
    ByteWriter huge, large, folders;
    huge.Both32(0xFFFFF000);
    put(disc.find("BOOT.BIN;1") - kName + kSize, huge.Bytes());
    ExtractBootSectors(patient, job);
    EXPECT_EQ(job.result.code, kNoBootSectors);

    // Many large folders to look through for the loader.
    constexpr size_t kRoot = 16 * 2048 + 156;
    large.Both32(32 * 1024 * 1024);
    for (uint32_t i = 1; i <= 60; i++) {
        folders.U16(34);
        folders.Both32(10000 * i);
        folders.Add(large.Bytes());
        folders.Zeros(7);
        folders.U8(2);
        folders.Zeros(8);
    }
    put(kRoot + kSize, large.Bytes());
    put(ReadU32(disc, kRoot + 2) * 2048, folders.Bytes());
    CancelAt impatient("Extracting Boot Sectors");
    EXPECT_EQ(ExtractBootSectors(impatient, job), LTaskResult::Cancelled);
    EXPECT_EQ(job.result.code, kCanceled);
    EXPECT_FALSE(std::filesystem::exists(job.path));
}

TEST(CdTextTest, IsReadFromThePacksOfTheDisc)
{
    auto pack = [](uint8_t type, uint8_t number, std::string text) {
        text.resize(12);
        return std::string{char(type), 0, char(number), 0} + text + std::string(2, '\0');
    };
    using namespace std::string_literals;
    std::string packs = pack(0x80, 0, "Album\0First "s) + pack(0x80, 1, "song\0\t\0"s) +
                        pack(0x81, 2, "The Band\0A\0B"s) + pack(0x87, 3, "\0\x0eJazz"s);
    CdText text = ParseCdText({reinterpret_cast<const uint8_t*>(packs.data()), packs.size()});
    EXPECT_EQ(text.album_title, "Album");
    EXPECT_EQ(text.album_artist, "The Band");
    ASSERT_EQ(text.tracks.size(), 2u);
    EXPECT_EQ(text.tracks[0].genre, "Jazz");
    EXPECT_EQ(text.tracks[0].title, "First song");
    EXPECT_EQ(text.tracks[1].title, "First song");
    EXPECT_EQ(text.tracks[1].artist, "B");
}

} // namespace
