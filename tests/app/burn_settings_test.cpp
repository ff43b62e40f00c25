#include "discrec/burnui/burn_settings_dialog.h"
#include "platform/ui/application.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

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
