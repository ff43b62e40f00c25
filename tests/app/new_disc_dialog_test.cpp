#include "app/new_disc_dialog.h"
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
