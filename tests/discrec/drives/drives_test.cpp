/*
 * Checks how drives, discs and media types are recognised, with simulated burners instead of
 * hardware. A simulated burner keeps its devices as files in a folder, so tests unplug, swap or
 * disguise drives by changing those files. The chosen drive passes from one LDiskBurnSettings to
 * the next through the stored settings: Save writes them, and construction or Load reads them and
 * looks for the drive again. Questions to a drive run in the background, and tests wait for a
 * signal or a notice before they read the result.
 */
#include "discrec/drives/capacity_thread.h"
#include "discrec/drives/disc_identity.h"
#include "discrec/drives/disk_burn_settings.h"
#include "discrec/drives/drive_list.h"
#include "discrec/drives/drive_question.h"
#include "foundation/settings/settings.h"
#include "platform/base/loop.h"
#include "simulated_burner/simulated_burner.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>

namespace {

TEST(DiscTypes, SuitTheirMedia)
{
    struct Case {
        MediaType media;
        DiskType disk_type;
        bool suits;
    };
    // The unsuitable pairs cover a read-only disc, a disc of another family, an empty drive, and
    // an audio disc as an image file.
    for (const Case& c : {Case{MediaType::CdR, kAudioCd, true}, {MediaType::CdRom, kAudioCd, false},
             {MediaType::DvdRam, kDataDvdUdf, true}, {MediaType::DvdR, kDataCd, false}, {MediaType::CdRw, kMp3Cd, true},
             {MediaType::BdRe, kVideoBluRay, true}, {MediaType::BdRe, kVideoDvd, false},
             {MediaType::BdR, kDiscImage, true}, {MediaType::NoDisc, kDataCd, false},
             {MediaType::ImageFile, kAudioCd, false}, {MediaType::ImageFile, kDataBluRay, true}})
        EXPECT_EQ(IsMediaForDiskType(c.media, c.disk_type), c.suits) << int(c.media) << " " << c.disk_type;
}

TEST(DiscTypes, AreFoundByTheNumbersOfSettings)
{
    // Several numbers may share a type: 3 and 4 both give kDataCd, 8 and 10 both give kDataDvd. A
    // type can't be turned back into its number.
    for (const auto& [number, type] : {std::pair{0, kAudioCd}, {3, kDataCd}, {4, kDataCd}, {8, kDataDvd},
             {9, kDataDvdUdf}, {10, kDataDvd}, {14, kDataHdDvd}, {18, kDataBluRay}, {26, kMp3Dvd}})
        EXPECT_EQ(FindDiskType(number), type) << number;
    // Gaps between the known numbers, such as 20 and 24, are refused just like numbers outside the
    // range.
    for (const int number : {-1, 20, 21, 24, 27, 1000})
        EXPECT_EQ(FindDiskType(number), std::nullopt) << number;
}

TEST(BurnErrorCode, HasATextForEveryCode)
{
    // Codes 0 to 48 have a text. A new code at the end moves both this limit and the 49 below.
    for (int code = 0; code < 49; code++)
        EXPECT_STRNE(BurnErrorCode::GetCodeMessage(code), "Unknown error") << code;
    for (int code : {-1, 49})
        EXPECT_STREQ(BurnErrorCode::GetCodeMessage(code), "Unknown error");
}

TEST(BurnSettings, StayAndFallBackToAnImageFile)
{
    {
        SimulatedBurner burner;
        LDiskBurnSettings settings;
        EXPECT_EQ(settings.CDDrive, 0);
        settings.EraseCDRW = settings.Overburn = settings.Bootable = true;
        settings.Copies = 3;
        settings.BootFile = "/a/boot file.img";
        settings.Verify = true;
        settings.Save();
        // A new object sees only what Save has stored.
        const LDiskBurnSettings next;
        EXPECT_FALSE(next.EraseCDRW || next.Overburn || next.Bootable) << "these were meant for one disc";
        EXPECT_EQ(next.Copies, 1);
    }
    SimulatedBurner none;
    // With the variable pointing to a folder that doesn't exist no drive is found, and the
    // settings fall back to the image file.
    setenv("SIMULATED_BURNER", "/nonexistent", 1);
    LDiskBurnSettings settings;
    EXPECT_EQ(settings.CDDrive, kImageFileDrive);
    EXPECT_EQ(settings.BootFile, "/a/boot file.img");
    EXPECT_TRUE(settings.Verify);
    // Saving during the fallback must not turn the image file into the user's choice; the next
    // block checks that the drive returns.
    settings.Save();
    {
        SimulatedBurner connected;
        EXPECT_EQ(LDiskBurnSettings().CDDrive, 0) << "nobody had chosen the image file";
        settings.Load();
        EXPECT_EQ(settings.CDDrive, 0);
        // Here a drive is present, so the change from 0 to the image file is a real choice and
        // must last.
        settings.CDDrive = kImageFileDrive;
        settings.Save();
        EXPECT_EQ(LDiskBurnSettings().CDDrive, kImageFileDrive) << "now somebody has";
    }
}

TEST(BurnSettings, ReturnToAnAbsentDriveUntilAnotherOneIsChosen)
{
    SimulatedBurner burner;
    // Without a name only the number 1 is left to go by, and the single burner has number 0, so
    // the chosen drive is absent.
    LSettings::DeleteValue("CDRecorder", "DriveName");
    LSettings::SetInt("CDRecorder", "CDDrive", 1);
    LDiskBurnSettings settings;
    // Choosing what is already selected changes nothing, so the absent drive is still remembered.
    // Only the choice of drive 0 below makes the settings forget it.
    settings.ChooseDrive(kImageFileDrive); // it is the stand-in already
    EXPECT_EQ(settings.AbsentDrive, 1);
    settings.ChooseDrive(0);
    EXPECT_EQ(settings.AbsentDrive, std::nullopt);
    settings.Save();
}

// Two drives in one simulated system. The tests choose one, change what is connected, and check
// that the settings find that same drive again or else fall back to the image file.
class TwoRecorders : public testing::Test {
protected:
    // Removes only the entry in sys/block; the files under /usb that describe the drive stay.
    void Unplug(const char* name) const { std::filesystem::remove_all(m_first.Folder() + "/sys/block/" + name); }
    // Leaves the two drives the same model and no serial number, so that only the place where they
    // are connected tells them apart.
    void MakeEqual() const
    {
        for (const std::string drive : {"/usb/sr0", "/usb/sr1"}) {
            std::filesystem::remove(m_first.Folder() + drive + "/serial");
            std::ofstream(m_first.Folder() + drive + "/interface/host/target/drive/model") << "EQUAL";
        }
    }
    // The settings object ends with the call, so the tests see the choice only through what was
    // stored.
    static void Choose(int drive)
    {
        LDiskBurnSettings settings;
        settings.ChooseDrive(drive);
        settings.Save();
    }

    // The order matters: the second burner joins the first one, which must be constructed before
    // it and is destroyed after it.
    const SimulatedBurner m_first, m_second{&m_first};
};

TEST_F(TwoRecorders, AreChosenByThemselvesNotByTheirNumbers)
{
    Choose(0);
    LDiskBurnSettings of_open_window;
    m_first.SwapNumbers();
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 1);
    of_open_window.Load();
    EXPECT_EQ(of_open_window.CDDrive, 1);
    // The drive that was not chosen goes. The chosen one keeps number 1 although 0 is now free.
    Unplug("sr0");
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 1) << "the only one, under another number than when it was chosen";
}

TEST_F(TwoRecorders, DoNotStandInForEachOther)
{
    Choose(0);
    m_first.SwapNumbers();
    // After the swap the chosen drive is sr1. The one that stays has number 0, the number of the
    // choice, and must still not be taken for it.
    Unplug("sr1");
    LDiskBurnSettings settings;
    EXPECT_EQ(settings.CDDrive, kImageFileDrive);
    EXPECT_FALSE(settings.FindChosenDrive());
}

TEST_F(TwoRecorders, OfOneModelDoNotStandInForEachOtherEither)
{
    const std::string drives = m_first.Folder() + "/sys/block/", unplugged = m_first.Folder() + "/sr1";
    std::ofstream(m_first.Folder() + "/usb/sr1/interface/host/target/drive/model") << "SIMULATED BURNER";
    std::filesystem::rename(drives + "sr1", unplugged);
    Choose(0);
    Unplug("sr0");
    // The second drive now has the model and the device name of the chosen one. Only its serial
    // number gives it away.
    std::filesystem::rename(unplugged, drives + "sr0");
    EXPECT_EQ(LDiskBurnSettings().CDDrive, kImageFileDrive) << "it has another serial number";
}

TEST_F(TwoRecorders, ThatAreEqualAreKnownByTheirPlaces)
{
    MakeEqual();
    Choose(0);
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 0);
    m_first.SwapNumbers();
    LDiskBurnSettings of_open_window;
    EXPECT_EQ(of_open_window.CDDrive, 1);
    // After the swap this is the chosen drive. Its equal remains as sr0, and neither new settings
    // nor those already loaded may take it instead.
    Unplug("sr1");
    EXPECT_EQ(LDiskBurnSettings().CDDrive, kImageFileDrive);
    of_open_window.Load();
    EXPECT_EQ(of_open_window.CDDrive, kImageFileDrive) << "its twin is another one";
}

TEST_F(TwoRecorders, StaysTheChosenOneWhenAnEqualOneIsPluggedInBesideIt)
{
    MakeEqual();
    std::filesystem::rename(m_first.Folder() + "/sys/block/sr1", m_first.Folder() + "/sr1");
    // Only one drive is there at this moment, so nothing is ambiguous yet. Its place must be
    // stored all the same, or the two couldn't be told apart once sr1 is back.
    Choose(0);
    std::filesystem::rename(m_first.Folder() + "/sr1", m_first.Folder() + "/sys/block/sr1");
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 0);
}

TEST_F(TwoRecorders, ThatAreEqualAreToldApartAlsoWhenOnlyOneIsThereAtATime)
{
    MakeEqual();
    Choose(0);
    LDiskBurnSettings of_open_window;
    std::filesystem::rename(m_first.Folder() + "/sys/block/sr1", m_first.Folder() + "/sr1");
    of_open_window.Load();
    EXPECT_EQ(of_open_window.CDDrive, 0);
    // The twins change places in the list: the chosen one goes before the other returns, so the
    // settings never see both during this step.
    Unplug("sr0");
    std::filesystem::rename(m_first.Folder() + "/sr1", m_first.Folder() + "/sys/block/sr1");
    of_open_window.Load();
    EXPECT_EQ(of_open_window.CDDrive, kImageFileDrive);
}

// Old settings hold only a number. It is trusted at the first reading, which must also store what
// identifies the drive: no Save is called here, and after the swap the number alone would still
// give 1.
TEST_F(TwoRecorders, AreKnownByNumberToOldSettingsOnce)
{
    for (const char* key : {"DriveName", "DriveSerial"})
        LSettings::DeleteValue("CDRecorder", key);
    LSettings::SetInt("CDRecorder", "CDDrive", 1);
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 1);
    m_first.SwapNumbers();
    EXPECT_EQ(LDiskBurnSettings().CDDrive, 0);
}

TEST_F(TwoRecorders, WithTheSameNameAreFoundByTheirDevices)
{
    MakeEqual();
    // A name that fits both drives gives a value of its own instead of the first match; the device
    // path is still unique.
    EXPECT_EQ(FindDriveByName("ORVELLE EQUAL"), kSeveralDrives);
    EXPECT_EQ(FindDriveByName("/dev/sr1"), 1);
}

TEST(DriveList, FindsDrivesByName)
{
    SimulatedBurner burner;
    EXPECT_EQ(GetDriveName(0), "ORVELLE SIMULATED BURNER");
    EXPECT_EQ(FindDriveByName("ORVELLE SIMULATED BURNER"), 0);
    EXPECT_EQ(FindDriveByName("another"), -1);
    EXPECT_EQ(GetDriveName(1), "");
}

TEST(DriveList, TellsTwoDrivesWithTheirDiscsApart)
{
    SimulatedBurner burner, second(&burner);
    burner.Insert("type cd-r");
    burner.InsertNext("type cd-rw");
    second.Insert("type dvd-r");
    EXPECT_EQ(FindDriveByName("ORVELLE SECOND BURNER"), 1);
    EXPECT_EQ(FindDriveByName("/dev/sr1"), 1);
    // Without a target there is no notice, so this waits for the thread's signal before it reads
    // the result.
    const auto media = [](int drive) {
        LNullTaskProgress progress;
        ThreadGetCapacity look;
        look.Ask(drive, {});
        progress.WaitForSignalForever(look.Finished());
        return look.Result().media;
    };
    EXPECT_EQ(media(0), MediaType::CdR);
    EXPECT_EQ(media(1), MediaType::DvdR);
    // The tray goes out and comes in again, which brings the disc that InsertNext has put in line.
    // && keeps the two calls in order.
    EXPECT_TRUE(EjectOrCloseTray(0, false, true) && EjectOrCloseTray(0, true, true));
    EXPECT_EQ(media(0), MediaType::CdRw);
}

struct Target : LQueuedNotifyDataHandler {
    // Released here, while notices still exists, and not in a base class destructor, which would
    // run after this object's members are gone.
    ~Target() override { ReleaseImpl(); }
    void OnNotifyData(int32_t, const void*, int64_t) override { notices++; }
    int notices = 0;
};

TEST(CapacityThread, TellsWhatIsInTheDrive)
{
    struct Case {
        const char* disc;
        MediaType media;
        int error;
        uint32_t blocks;
    };
    // The finished CD-RW has an error and a number of free blocks at once, so the number alone
    // doesn't tell that a disc can be written.
    for (const Case& c :
        {Case{"", MediaType::NoDisc, kNoDisc, 0}, {"type dvd+r", MediaType::DvdPlusR, kNoErrors, 2'295'104},
            {"type cd-rw\ntrack 1 0 1000 data\ncomplete", MediaType::CdRw, kDiscAlreadyBurned, 359'847}}) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        if (*c.disc)
            burner.Insert(c.disc);
        Target target;
        ThreadGetCapacity thread;
        thread.Ask(0, target.Address());
        // The notice arrives through this thread's loop, so the loop must run for the count to
        // change. The result is read only after it.
        while (!target.notices)
            platform::runOnce(1000);
        EXPECT_EQ(thread.Result().media, c.media);
        EXPECT_EQ(thread.Result().error.code, c.error);
        EXPECT_EQ(thread.Result().free_blocks, c.blocks);
        EXPECT_TRUE(thread.Result().blu_ray_drive_found);
    }
}

TEST(DiscIdentity, TellsDiscsApart)
{
    SimulatedBurner burner;
    const auto identify = [&burner](const char* disc, const std::string& label) {
        burner.Insert(disc);
        // The label begins at byte 300 * 2048 = 614400, in the middle of a track of 600 blocks. An
        // identity taken from the first blocks alone would miss it.
        if (!label.empty())
            std::ofstream(burner.Data()) << std::string(300 * 2048, 'x') << label << std::string(300 * 2048, 'x');
        platform::DiscState state;
        EXPECT_EQ(askForDisc(GetDriveDevice(0), state), platform::DriveAnswer::answered);
        return IdentifyDisc(GetDriveDevice(0), state);
    };
    constexpr const char* kData = "type cd-rw\ntrack 1 0 600 data\ncomplete";
    const DiscIdentity holidays = identify(kData, "HOLIDAYS");
    EXPECT_EQ(identify(kData, "HOLIDAYS"), holidays);
    EXPECT_NE(identify(kData, "LETTERS"), holidays);
    EXPECT_NE(identify("type cd-rw\ntrack 1 0 601 data\ncomplete", "HOLIDAYS"), holidays);
    // Both discs hold 600 audio blocks, so the division into tracks must count as well as the
    // length.
    EXPECT_NE(identify("type cd-rw\ntrack 1 0 600 audio\ncomplete", ""),
        identify("type cd-rw\ntrack 1 0 300 audio\ntrack 2 300 300 audio\ncomplete", ""));
    // A blank disc has the empty identity, so two blank discs can't be told apart by it.
    EXPECT_EQ(identify("type cd-rw", ""), DiscIdentity());
    // The length is given because the bytes contain zeros, at which the string would otherwise
    // end. They fall at the start of block 300, and what follows them in that block must not
    // count.
    const std::string taken_out("\x09\0\2\0\x0b\0\0\0\0\0\0\0\0\0\0\0", 16); // as UDF notes it
    EXPECT_EQ(identify(kData, taken_out + "ON MONDAY"), identify(kData, taken_out + "ON SUNDAY"));
}

// The system notes in the first block that the disc is mounted, and takes that back before it lets go of the disc.
TEST(DiscIdentity, OutlastsTheUseOfADisc)
{
    // name makes the data pass for a file system, state_at is a byte that may change while the
    // same disc is in use, and label_at is one that must still tell discs apart. All offsets count
    // from the start of the disc.
    struct FileSystem {
        std::string name;
        size_t name_at, state_at, label_at;
    };
    for (const FileSystem& files :
        {FileSystem{"FAT16   ", 54, 37, 71}, FileSystem{"FAT32   ", 82, 65, 71}, FileSystem{"EXFAT   ", 3, 106, 100},
            FileSystem{"\x53\xef", 1080, 1076, 1128}, FileSystem{"\x53\xef", 1080, 4200, 1143}, // ext4
            FileSystem{"FILE0", 16384, 17000, 72}}) {                                           // NTFS
        SCOPED_TRACE(files.state_at);
        // Each call makes a new burner and disc, so two results can differ only through the two
        // bytes passed in.
        const auto identify = [&files](char state, char label) {
            std::string start(600 * 2048, '\0');
            start.replace(files.name_at, files.name.size(), files.name);
            start[files.state_at] = state;
            start[files.label_at] = label;
            SimulatedBurner burner;
            burner.Insert("type dvd-ram\nformatted");
            std::ofstream(burner.Data(), std::ios::binary) << start;
            platform::DiscState disc;
            EXPECT_EQ(askForDisc(GetDriveDevice(0), disc), platform::DriveAnswer::answered);
            return IdentifyDisc(GetDriveDevice(0), disc);
        };
        EXPECT_EQ(identify(1, 'A'), identify(0, 'A'));
        EXPECT_NE(identify(0, 'B'), identify(0, 'A'));
    }
}

TEST(CapacityThread, ADriveThatHangsHoldsUpNobody)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    std::string hangs = burner.Folder() + "/hangs";
    // While this file exists the drive doesn't answer.
    std::ofstream(hangs) << "";
    {
        // The object is destroyed at the end of this block with its question still open, and its
        // destructor must not wait for the answer.
        ThreadGetCapacity thread;
        thread.Ask(0, nullptr);
    }
    // A job's question waits for the one that is still open, and can be cancelled as well.
    struct : LNullTaskProgress {
        LWaitResult WaitForSignal(const LSignalObject& signal, uint32_t) override
        {
            // Gives up after 50 milliseconds, as if the user had cancelled, whatever time the
            // caller allows.
            return signal.Wait(50) ? LWaitResult::Ready : LWaitResult::Cancelled;
        }
    } impatient;
    EXPECT_FALSE(AskDrive(impatient, [] {}));
    // Lets the open question come to its end, so that the next one gets its turn.
    std::filesystem::remove(hangs);
    LNullTaskProgress patient;
    EXPECT_TRUE(AskDrive(patient, [] {}));
}

} // namespace
