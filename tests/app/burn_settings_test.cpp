#include "discrec/burnui/burn_settings_dialog.h"
#include "discrec/drives/drive_list.h"
#include "platform/ui/application.h"
#include "simulated_burner/simulated_burner.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <filesystem>
#include <gtest/gtest.h>

TEST(BurnSettings, AnImageHasTheSpeedsOfTheDiscInTheDrive)
{
    constexpr int32_t kSpeed = 104;
    platform::Application::shared();
    struct Case {
        MediaType disc;
        int speed; // of the fastest choice, in thousands of bytes a second
    };
    for (const Case& c :
        {Case{MediaType::CdR, 9173}, {MediaType::DvdPlusR, 24930}, {MediaType::BdRe, 71928}, {MediaType::NoDisc, 0}}) {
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
