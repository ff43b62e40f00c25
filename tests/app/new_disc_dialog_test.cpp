#include "app/new_disc_dialog.h"
#include "compilation/disc_types.h"
#include "foundation/settings/settings.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <gtest/gtest.h>

TEST(NewDiscDialog, StaysAwayWhicheverButtonClosesIt)
{
    constexpr int32_t kNotAgain = 113;
    platform::Application::shared();
    for (const char* button : {"Create", "Cancel"}) {
        LSettings::DeleteValue("Settings", "ShowWizard");
        WhenModal([button](platform::Window& native) {
            LGetOwnerWindow(native.contentView())->SetItemCheck(kNotAgain, true);
            Press(native, button);
        });
        RunNewDiscDialog(nullptr, true);
        EXPECT_EQ(LSettings::GetString("Settings", "ShowWizard"), "0") << button;
    }
}

TEST(NewDiscDialog, ChoosesTheDiscToWhichItsTabReturns)
{
    platform::Application::shared();
    RememberDiscType(kMp3Cd);
    LSettings::SetInt("Settings", "DiskType", kAudioCd); // is the one that is offered
    WhenModal([](platform::Window& native) { Press(native, "Create"); });
    RunNewDiscDialog(nullptr, false);
    EXPECT_EQ(GetLastDiscType(DiscFamily::Audio), kAudioCd);
}
