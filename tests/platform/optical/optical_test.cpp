#include "platform/base/descriptor.h"
#include "platform/optical/disc_reader.h"
#include "platform/optical/disc_state.h"
#include "platform/optical/disc_writer.h"
#include "platform/optical/drives.h"
#include "platform/optical/tray.h"
#include "simulated_burner/simulated_burner.h"

#include <chrono>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <future>
#include <gtest/gtest.h>
#include <numeric>
#include <sys/resource.h>
#include <unistd.h>
#include <vector>

using namespace platform;

namespace {

constexpr const char* kDevice = "/dev/sr0";

DiscWriter::ReadNext Counting(uint8_t first = 1)
{
    return [next = first](std::span<uint8_t> out) mutable {
        std::fill(out.begin(), out.end(), next++);
        return true;
    };
}

WriteResult Write(int64_t blocks, DiscWriter::ReadNext read = Counting())
{
    DiscWriter writer(kDevice);
    writer.write(blocks, std::move(read), {});
    return writer.result();
}

uint8_t FirstByteOf(int64_t block)
{
    ScsiDevice drive;
    std::vector<uint8_t> data(kDataBlock);
    EXPECT_TRUE(drive.open(kDevice) && drive.waitUntilReady(5) && readDataBlocks(drive, block, data));
    return data[0];
}

TEST(OpticalDrives, AreListedWithTheirNames)
{
    SimulatedBurner burner;
    std::vector<OpticalDrive> drives = opticalDrives();
    ASSERT_EQ(drives.size(), 1u);
    EXPECT_EQ(drives[0].device, kDevice);
    EXPECT_EQ(drives[0].vendor, "ORVELLE");
    EXPECT_EQ(drives[0].product, "SIMULATED BURNER");
    EXPECT_EQ(drives[0].serial, "1001") << "of the USB device";

    constexpr char kPage[] = "\x05\x80\x00\x08  K8KD42";
    std::ofstream(burner.Folder() + "/sys/block/sr0/device/vpd_pg80").write(kPage, sizeof kPage - 1);
    EXPECT_EQ(opticalDrives()[0].serial, "K8KD42") << "the drive's own";
}

TEST(OpticalDrives, TheTrayOpensAndCloses)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r");
    EXPECT_TRUE(openTray(kDevice));
    EXPECT_TRUE(burner.IsTrayOpen());
    DiscState disc;
    EXPECT_EQ(askForDisc(kDevice, disc), DriveAnswer::noDisc);
    EXPECT_TRUE(closeTray(kDevice));
    EXPECT_FALSE(burner.IsTrayOpen());
}

// Its files may be those to burn: who no longer finds them there would erase them.
TEST(OpticalDrives, ADiscStaysMountedWhenItsTrayIsToClose)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw");
    const std::string files = burner.Folder() + "/mounted", tool = burner.Folder() + "/udisksctl";
    std::ofstream(burner.Folder() + "/mounts") << kDevice << " " << files << " iso9660 ro 0 0\n";
    std::ofstream(tool) << "#!/bin/sh\n>" << burner.Folder() << "/mounts\n";
    chmod(tool.c_str(), 0700);
    const std::string path = getenv("PATH");
    setenv("PATH", (burner.Folder() + ":" + path).c_str(), 1);
    EXPECT_TRUE(closeTray(kDevice));
    EXPECT_EQ(discMountPoint(kDevice), files);
    EXPECT_TRUE(openTray(kDevice));
    EXPECT_EQ(discMountPoint(kDevice), "");
    setenv("PATH", path.c_str(), 1);
}

TEST(OpticalDrives, TheTrayStaysClosedWhileADiscIsWritten)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nspeed 1000");
    DiscWriter writer(kDevice);
    writer.write(20000, Counting(), {});
    while (writer.state().phase < WriteState::writing)
        usleep(1000);
    EXPECT_FALSE(openTray(kDevice)); // as another program would, too
    EXPECT_FALSE(burner.IsTrayOpen());
    writer.cancel();
    writer.result();
    EXPECT_TRUE(openTray(kDevice));
}

TEST(DiscWriterSlow, WaitsUntilTheSystemHasLookedAtANewDisc)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    Descriptor system(open(kDevice, O_RDONLY | O_NONBLOCK | O_EXCL | O_CLOEXEC));
    ASSERT_TRUE(system);
    DiscWriter writer(kDevice);
    writer.write(32, Counting(), {});
    sleep(8); // libburn gives up after six seconds
    EXPECT_NE(writer.state().phase, WriteState::done);
    system.reset();
    EXPECT_EQ(writer.result().how, WriteResult::succeeded) << writer.result().reason;
}

// libburn's thread still works with a drive that it has lost.
TEST(DiscWriterSlow, OutlivesADriveThatIsUnpluggedAsTheDiscIsClosed)
{
    SimulatedBurner burner;
    burner.Insert("type cd-r\nspeed 1000");
    DiscWriter writer(kDevice);
    writer.write(500, Counting(), {});
    while (writer.state().phase < WriteState::finishing)
        usleep(1000);
    std::ofstream(burner.Folder() + "/unplugged") << "";
    EXPECT_EQ(writer.result().how, WriteResult::driveGone);
    sleep(2);
}

// Even a harmless question can spoil a CD or DVD that is being written.
TEST(OpticalDrives, HearNothingWhileAnotherProgramWrites)
{
    SimulatedBurner burner;
    burner.Insert("type dvd-r");
    Descriptor writer(open(kDevice, O_RDWR | O_NONBLOCK | O_EXCL | O_CLOEXEC));
    ASSERT_TRUE(writer);
    const std::string hangs = burner.Folder() + "/hangs"; // grows when a command waits for the drive
    std::ofstream(hangs) << "";
    DiscState disc;
    auto abilities = std::async(std::launch::async, [] { return askDriveAbilities(kDevice); });
    auto answer = std::async(std::launch::async, [&disc] { return askForDisc(kDevice, disc); });
    answer.wait_for(std::chrono::seconds(20));
    abilities.wait_for(std::chrono::seconds(20));
    EXPECT_EQ(std::filesystem::file_size(hangs), 0u);
    std::filesystem::remove(hangs);
    EXPECT_EQ(answer.get(), DriveAnswer::isWritten);

    writer.reset();
    EXPECT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_TRUE(askDriveAbilities(kDevice).writesDvd);
}

TEST(DiscState, TellsWhatIsInTheDrive)
{
    struct Case {
        const char* disc;
        DiscProfile profile;
        bool blank, appendable, erasable;
        int64_t used;
        size_t tracks;
    };
    const Case cases[] = {
        {"type cd-r\n", DiscProfile::cdR, true, false, false, 0, 0},
        {"type cd-r\ntrack 1 0 1000 data\ncomplete\n", DiscProfile::cdR, false, false, false, 1000, 1},
        {"type cd-rw\ntrack 1 0 1000 data\n", DiscProfile::cdRw, false, true, true, 1000, 1},
        {"type cd-rom\ntrack 1 0 1000 audio\ntrack 1 1000 500 audio\ncomplete\n", DiscProfile::cdRom, false, false,
            false, 1500, 2},
        {"type dvd-r\n", DiscProfile::dvdR, true, false, false, 0, 0},
        {"type bd-r\ntrack 1 0 1000 data\n", DiscProfile::bdR, false, true, false, 1000, 1},
        {"type bd-r\ntrack 1 0 1000 data\nunclosed\n", DiscProfile::bdR, false, true, false, 0, 0},
        {"type dvd+rw\n", DiscProfile::dvdPlusRw, true, false, true, 0, 0},
        {"type bd-re\nformatted\n", DiscProfile::bdRe, true, false, true, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.disc);
        SimulatedBurner burner;
        burner.Insert(c.disc);
        DiscState disc;
        ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
        EXPECT_EQ(disc.profile, c.profile);
        EXPECT_EQ(disc.isBlank, c.blank);
        EXPECT_EQ(disc.isAppendable, c.appendable);
        EXPECT_EQ(disc.isErasable, c.erasable);
        EXPECT_EQ(disc.used, c.used);
        EXPECT_EQ(disc.tracks.size(), c.tracks);
        if (c.blank)
            EXPECT_GT(disc.free, 300000);
    }
}

TEST(DiscState, TellsNoDiscAndProtection)
{
    SimulatedBurner burner;
    DiscState disc;
    EXPECT_EQ(askForDisc(kDevice, disc), DriveAnswer::noDisc);
    burner.Insert("type dvd-rom\ntrack 1 0 1000 data\ncomplete\nprotected\n");
    EXPECT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_TRUE(disc.isCopyProtected);
    EXPECT_EQ(askForDisc("/dev/sr7", disc), DriveAnswer::noDrive);
}

TEST(DiscState, AScratchedDiscIsNotBlank)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\nformatted\nscratch 20\n");
    DiscState disc;
    ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_FALSE(disc.isBlank);
}

TEST(DiscState, CountsOnlyBlocksThatTheFormatLeaves)
{
    for (const char* state : {"", "formatted"}) {
        SimulatedBurner burner;
        burner.Insert(std::string("type bd-re\ncapacity 100000\n") + state);
        DiscState disc;
        ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
        EXPECT_EQ(disc.capacity, 100000);
    }
}

TEST(DiscState, CountsWhatIsFormattedWhileItIsWritten)
{
    for (const char* type : {"dvd+rw", "dvd-rw-overwrite"}) {
        SimulatedBurner burner;
        burner.Insert(std::string("type ") + type + "\ncapacity 100000\nformatted-to 1000\n");
        DiscState disc;
        ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
        EXPECT_EQ(disc.capacity, 100000) << type;
    }
}

TEST(DiscState, CountsAllThatACdHoldsOnceItIsBlank)
{
    for (const char* cd : {"type cd-rw\ntrack 1 0 1000 data\ncomplete\n", "type cd-r\ncounts-packets\n"}) {
        SimulatedBurner burner;
        burner.Insert(cd);
        DiscState disc;
        ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
        EXPECT_EQ(disc.capacity, 359847);
    }
}

class DiscWriterOn : public testing::TestWithParam<const char*> {};

TEST_P(DiscWriterOn, WritesTheWholeImage)
{
    SimulatedBurner burner;
    burner.Insert(std::string("type ") + GetParam());
    WriteResult result = Write(500);
    ASSERT_EQ(result.how, WriteResult::succeeded) << result.reason;
    EXPECT_EQ(FirstByteOf(0), 1);
    EXPECT_EQ(FirstByteOf(499), uint8_t(500));

    DiscState disc;
    ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_FALSE(disc.isBlank);
    EXPECT_FALSE(disc.isAppendable);
}

INSTANTIATE_TEST_SUITE_P(Discs, DiscWriterOn,
    testing::Values("cd-r", "cd-rw", "dvd-r", "dvd-rw", "dvd-rw-overwrite\nformatted-to 320", "dvd-ram", "dvd+rw",
        "dvd+r", "dvd-r-dl", "dvd+r-dl", "bd-r", "bd-re"));

class ErasingOn : public testing::TestWithParam<const char*> {};

TEST(DiscWriter, TellsTheDrivesReason)
{
    SimulatedBurner burner;
    burner.Insert("type bd-r\nfail-at 300\nrefuses-speed");
    WriteResult result = Write(1000);
    EXPECT_EQ(result.how, WriteResult::failed);
    EXPECT_EQ(result.sense.key, 3);
    EXPECT_EQ(result.sense.asc, 0x0c);
    EXPECT_NE(result.reason, "");
}

TEST(DiscWriter, AFailingSourceIsNoSuccess)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    int left = 100;
    const DiscWriter::ReadNext source = [&left](std::span<uint8_t>) { return left-- > 0; };
    EXPECT_EQ(Write(1000, source).how, WriteResult::failed);
    burner.Insert("type dvd+r");
    EXPECT_EQ(Write(1000, source).reason, "The data could not be read.") << "from the first block on";

    burner.Insert("type cd-r");
    left = 100;
    DiscWriter music(kDevice);
    music.writeMusic({.tracks = {{.blocks = 1000}}, .texts = {}, .inOneSession = true}, source, {});
    EXPECT_EQ(music.result().how, WriteResult::failed);
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // these need all the memory that they ask for
// The disc would hold zeros.
TEST(DiscWriter, ADiscIsNotWrittenWithoutMemoryToReadAhead)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r");
    int64_t pages_in_use = 0;
    std::ifstream("/proc/self/statm") >> pages_in_use;
    rlimit old;
    ASSERT_EQ(getrlimit(RLIMIT_AS, &old), 0);
    const rlimit lower = {rlim_t(pages_in_use * getpagesize() + (28 << 20)), old.rlim_max}; // two threads take 16
    ASSERT_EQ(setrlimit(RLIMIT_AS, &lower), 0);
    const WriteResult result = Write(1000);
    setrlimit(RLIMIT_AS, &old);
    EXPECT_EQ(result.how, WriteResult::failed);
    EXPECT_NE(result.reason, "");
    DiscState disc;
    EXPECT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_TRUE(disc.isBlank);
}
#endif

TEST(DiscWriter, TellsSpeedAndBufferWhileItWrites)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+r\nspeed 4000\n");
    DiscWriter writer(kDevice);
    writer.write(10000, Counting(), {});
    int speed = 0, buffer = 0;
    for (WriteState state; (state = writer.state()).phase != WriteState::done;) {
        speed = std::max(speed, state.speed);
        buffer = std::max(buffer, state.bufferPercent);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    EXPECT_EQ(writer.result().how, WriteResult::succeeded);
    EXPECT_GT(speed, 0);
    EXPECT_GT(buffer, 50);
    EXPECT_LE(buffer, 100);
}

TEST(DiscWriter, CanBeCancelledAndLeavesTheDriveFree)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\nspeed 2000\n");
    DiscWriter writer(kDevice);
    writer.write(100000, Counting(), {});
    while (writer.state().fraction == 0 && writer.state().phase != WriteState::done)
        std::this_thread::yield();
    writer.cancel();
    EXPECT_EQ(writer.result().how, WriteResult::cancelled);

    burner.Insert("type dvd+r");
    DiscWriter hasty(kDevice);
    hasty.write(1000, Counting(), {});
    hasty.cancel(); // libburn forgets it while it prepares the drive
    EXPECT_EQ(hasty.result().how, WriteResult::cancelled);
    DiscWriter reading(kDevice);
    reading.write(1000,
        [&reading](std::span<uint8_t>) {
            reading.cancel(); // before the first block is written
            return true;
        },
        {});
    EXPECT_EQ(reading.result().how, WriteResult::cancelled);
    EXPECT_EQ(Write(100).how, WriteResult::succeeded) << "the disc is still blank";
}

TEST_P(ErasingOn, LeavesABlankDisc)
{
    SimulatedBurner burner;
    burner.Insert(std::string("type ") + GetParam());
    ASSERT_EQ(Write(1000).how, WriteResult::succeeded);
    DiscWriter eraser(kDevice);
    eraser.erase(false);
    ASSERT_EQ(eraser.result().how, WriteResult::succeeded);
    DiscState disc;
    ASSERT_EQ(askForDisc(kDevice, disc), DriveAnswer::answered);
    EXPECT_TRUE(disc.isBlank);
}

INSTANTIATE_TEST_SUITE_P(Discs, ErasingOn,
    testing::Values("cd-rw", "dvd-rw", "dvd-rw-overwrite\nformatted-to 320", "dvd+rw", "dvd-ram", "bd-re"));

TEST(DiscWriter, ErasesNothingOnceItIsCancelled)
{
    SimulatedBurner burner;
    burner.Insert("type cd-rw");
    ASSERT_EQ(Write(100).how, WriteResult::succeeded);
    const std::string disc = burner.DiscText();
    DiscWriter eraser(kDevice);
    eraser.erase(false);
    eraser.cancel(); // while the drive still prepares
    EXPECT_EQ(eraser.result().how, WriteResult::cancelled);
    EXPECT_EQ(burner.DiscText(), disc);
}

TEST(DiscWriter, NeverErasesADiscThatCanBeWrittenOnce)
{
    for (const char* disc : {"type cd-r\ncapacity 4096\n", "type dvd+r\ncapacity 4096\n"}) {
        SCOPED_TRACE(disc);
        SimulatedBurner burner;
        burner.Insert(disc);
        DiscWriter eraser(kDevice);
        eraser.erase(true);
        EXPECT_EQ(eraser.result().how, WriteResult::failed);
        EXPECT_EQ(burner.DiscText(), disc);
    }
}

TEST(DiscWriter, ErasingEverythingLeavesNoBlock)
{
    SimulatedBurner burner;
    burner.Insert("type dvd+rw\ncapacity 4096\n");
    ASSERT_EQ(Write(4096).how, WriteResult::succeeded);
    ASSERT_NE(FirstByteOf(2000), 0);
    DiscWriter eraser(kDevice);
    eraser.erase(true);
    ASSERT_EQ(eraser.result().how, WriteResult::succeeded);
    EXPECT_EQ(FirstByteOf(2000), 0);
}

} // namespace
