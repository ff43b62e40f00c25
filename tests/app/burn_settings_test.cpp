#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/burnui/select_burner_dialog.h"
#include "discrec/drives/drive_list.h"
#include "foundation/settings/settings.h"
#include "platform/ui/application.h"
#include "simulated_burner/simulated_burner.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>

TEST(BurnSettings, AnImageHasTheSpeedsOfTheDiscInTheDrive)
{
    constexpr int32_t kSpeed = 104;
    platform::Application::shared();
    struct Case {
        MediaType disc;
        int speed; // of the fastest choice, in thousands of bytes a second
    };
    for (const Case& c : {Case{MediaType::CdR, 9173}, {MediaType::DvdPlusR, 24930}, {MediaType::BdRe, 71928},
             {MediaType::NoDisc, 0}, {MediaType::DvdRom, 24930}}) { // which is to be copied
        LDiskBurnSettings settings;
        settings.Speed = 0;
        WhenModal([](platform::Window& native) {
            LGetOwnerWindow(native.contentView())->PullDownSelect(kSpeed, 1); // after "Maximum"
            Press(native, "Burn");
        });
        RunBurnSettingsDialog(nullptr, settings, {.disk_type = kDiscImage, .disc_in_drive = c.disc});
        EXPECT_EQ(settings.Speed, c.speed);
    }
}

TEST(BurnSettings, MeanTheDriveThatIsShownWhateverNumberItGetsMeanwhile)
{
    platform::Application::shared();
    const SimulatedBurner first, second(&first);
    LDiskBurnSettings settings;
    settings.ChooseDrive(0);
    WhenModal([&first](platform::Window& native) {
        const std::string block = first.Folder() + "/sys/block/";
        std::filesystem::rename(block + "sr0", block + "shown");
        std::filesystem::rename(block + "sr1", block + "sr0");
        std::filesystem::rename(block + "shown", block + "sr1");
        Press(native, "Burn");
    });
    EXPECT_TRUE(RunBurnSettingsDialog(nullptr, settings, {.disk_type = kDataDvd}));
    EXPECT_EQ(GetDriveName(settings.CDDrive), "ORVELLE SIMULATED BURNER");
}

TEST(BurnSettings, SeeTheDriveThatIsPluggedInBecauseNoneWasFound)
{
    platform::Application::shared();
    const SimulatedBurner burner;
    const std::string drive = burner.Folder() + "/sys/block/sr0", unplugged = burner.Folder() + "/unplugged-sr0";
    std::filesystem::rename(drive, unplugged);
    platform::Token later;
    int attempts = 0;
    std::function<void(platform::Window&)> answer = [&](platform::Window& native) {
        if (FindButton(native.contentView(), "OK")->isEnabled())
            return Press(native, "OK");
        if (attempts++ == 0)
            std::filesystem::rename(unplugged, drive);
        if (attempts > 200)
            return Press(native, "Cancel");
        later = platform::timer(50, [&] { answer(native); });
    };
    WhenModal(answer);
    LDiskBurnSettings settings;
    EXPECT_TRUE(SelectBurnerDialog::DoModal(nullptr, settings));
    EXPECT_EQ(GetDriveName(settings.CDDrive), "ORVELLE SIMULATED BURNER");
}

// Discs are copied from it, and then it is the chosen one.
TEST(BurnSettings, OfferARecorderInPlaceOfADriveThatOnlyReads)
{
    platform::Application::shared();
    const SimulatedBurner first, second(&first);
    const std::string facts = first.Folder() + "/proc/sys/dev/cdrom";
    std::filesystem::create_directories(facts);
    struct Case {
        const char* abilities; // as the kernel lists them
        int offered;
    };
    for (const Case& c : {Case{"drive name:\t\tsr1\tsr0\ndrive speed:\t\t24\t48\nCan write CD-R:\t\t1\t0\n", 1},
             {"drive name:\t\tsr1\tsr0\ndrive speed:\t\t48\t24\nCan write CD-R:\t\t0\t1\n", 0},
             {"drive name:\t\tsr1\tsr0\ndrive speed:\t\t48\t48\nCan write CD-R:\t\t0\t0\n", 0},
             {"drive name:\t\tsr1\tsr0\ndrive speed:\t\t24\t1\nCan write CD-R:\t\t1\t0\n", 0}, // not asked
             {"", 0}}) {
        SCOPED_TRACE(c.abilities);
        std::ofstream(facts + "/info") << "CD-ROM information, Id: cdrom.c 3.20 2003/12/17\n\n" << c.abilities;
        for (const char* key : {"CDDrive", "DriveName"})
            LSettings::DeleteValue("CDRecorder", key);
        LDiskBurnSettings settings;
        EXPECT_EQ(settings.CDDrive, c.offered) << "before any was chosen";
        settings.ChooseDrive(0);
        WhenModal([](platform::Window& native) { Press(native, "Burn"); });
        EXPECT_TRUE(RunBurnSettingsDialog(nullptr, settings, {.disk_type = kDiscImage}));
        EXPECT_EQ(settings.CDDrive, c.offered);
    }
}
