/*
 * Stores settings that differ from the expected defaults, lets two buttons of the modal dialog be
 * pressed and reads back what is stored, once for each of two settings sections.
 */
#include "app/raw_options_dialog.h"
#include "audioformats/raw_audio.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <gtest/gtest.h>

TEST(RawOptionsDialog, RestoresWhatSuchFilesMostlyHave)
{
    for (const std::string_view section : {kVoxAudioSection, kRawAudioSection}) {
        // None of these three values is expected below, so a button that did nothing would be
        // noticed.
        LRawAudioFormat{.sample_rate = 22050, .channels = 2, .codec = LRawAudioFormat::kUInt8}.Store(section);
        // Set up before the call, because the dialog is modal and the call returns only once the
        // box is closed.
        WhenModal([](platform::Window& box) {
            Press(box, "Restore Defaults");
            Press(box, "OK");
        });
        ASSERT_TRUE(RunRawEncoderOptionsDialog(nullptr, section));
        const LRawAudioFormat stored = LLoadRawAudioFormat(section);
        const bool is_vox = section == kVoxAudioSection;
        EXPECT_EQ(stored.codec, is_vox ? LRawAudioFormat::kDialogicAdpcm : LRawAudioFormat::kInt16);
        EXPECT_EQ(stored.sample_rate, is_vox ? 8000 : 44100);
        EXPECT_EQ(stored.channels, 1);
    }
}
