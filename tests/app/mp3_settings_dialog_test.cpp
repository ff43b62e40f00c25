#include "app/mp3_settings_dialog.h"
#include "audioformats/mp3_encoder_settings.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <gtest/gtest.h>

namespace {

constexpr int32_t kConstantRate = 104, kVariable = 107, kLowestRate = 109, kHighestRate = 111, kChannelMode = 116;

struct Step {
    int32_t list;
    const char* item;
};
using Steps = std::vector<Step>;

// As a person does: each change is followed by what the dialog makes of it.
void Choose(LWindow& dialog, const Steps& steps)
{
    for (const Step& step : steps) {
        dialog.PullDownSelectText(step.list, step.item);
        dialog.OnCommand(step.list, 0);
    }
}

// Whether these limits can be chosen.
bool Takes(const Steps& limits)
{
    MP3EncoderSettings settings{.constant_bit_rate = false};
    WhenModal([&limits](platform::Window& box) {
        Choose(*LGetOwnerWindow(box.contentView()), limits);
        Press(box, "OK");
        if (platform::Window* const still_open = platform::Application::shared().modalWindow())
            Press(*still_open, "Cancel");
    });
    return LRunMP3EncoderOptionsDialog(settings, nullptr);
}

TEST(MP3SettingsDialog, StoresWhatIsChosen)
{
    MP3EncoderSettings().Save();
    MP3EncoderSettings settings{.cbr_bit_rate = 128, .vbr_quality = 9, .lowpass = 7};
    WhenModal([](platform::Window& box) {
        LWindow& dialog = *LGetOwnerWindow(box.contentView());
        EXPECT_EQ(dialog.PullDownGetSelectedText(kConstantRate), "128");
        dialog.RadioSetCheck(kVariable, true);
        Choose(dialog, {{kLowestRate, "64"}, {kHighestRate, "192"}, {kChannelMode, "Joint"}});
        Press(box, "OK");
    });
    ASSERT_TRUE(LRunMP3EncoderOptionsDialog(settings, nullptr));
    MP3EncoderSettings stored;
    stored.Load();
    for (const MP3EncoderSettings& each : {settings, stored}) {
        EXPECT_FALSE(each.constant_bit_rate);
        EXPECT_EQ(each.cbr_bit_rate, 128);
        EXPECT_EQ(each.vbr_min_bit_rate, 64);
        EXPECT_EQ(each.vbr_max_bit_rate, 192);
        EXPECT_EQ(each.vbr_quality, 9);
        EXPECT_EQ(each.channel_mode, MP3EncoderSettings::kJoint);
        EXPECT_EQ(each.lowpass, 7);
    }
}

TEST(MP3SettingsDialog, RefusesLimitsThatTheEncoderCannotKeep)
{
    EXPECT_TRUE(Takes({{kLowestRate, "32"}, {kHighestRate, "320"}}));
    EXPECT_TRUE(Takes({{kLowestRate, "16"}, {kHighestRate, "160"}}));
    EXPECT_FALSE(Takes({{kLowestRate, "16"}, {kHighestRate, "320"}}));
    EXPECT_FALSE(Takes({{kLowestRate, "64"}, {kHighestRate, "48"}}));
}

TEST(MP3SettingsDialog, HasOneChannelWhereTwoWouldSoundBad)
{
    MP3EncoderSettings settings;
    WhenModal([](platform::Window& box) {
        LWindow& dialog = *LGetOwnerWindow(box.contentView());
        Choose(dialog, {{kConstantRate, "16"}});
        EXPECT_EQ(dialog.PullDownGetSelectedText(kChannelMode), "Mono");
        Choose(dialog, {{kConstantRate, "128"}});
        EXPECT_EQ(dialog.PullDownGetSelectedText(kChannelMode), "Auto");
        Choose(dialog, {{kChannelMode, "Mono"}, {kConstantRate, "192"}});
        EXPECT_EQ(dialog.PullDownGetSelectedText(kChannelMode), "Mono");
        Choose(dialog, {{kConstantRate, "16"}});
        Press(box, "Restore Defaults");
        EXPECT_EQ(dialog.PullDownGetSelectedText(kConstantRate), "224");
        EXPECT_EQ(dialog.PullDownGetSelectedText(kChannelMode), "Auto");
        Press(box, "Cancel");
    });
    EXPECT_FALSE(LRunMP3EncoderOptionsDialog(settings, nullptr));
}

} // namespace
