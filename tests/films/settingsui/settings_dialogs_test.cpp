/*
 * Runs the video output dialog for a table of cases and compares the preferences before and after.
 * A case saves the defaults, lays its own texts over them and loads the result; a callback given
 * to WhenModal then works the controls and presses OK. Find locates a control by its spoken name,
 * Make operates it, and Stored reads the preferences back. A refused value leaves the dialog open,
 * which the callback notes before it presses Cancel. The last test opens the dialog several times,
 * each time on what the time before has stored.
 */
#include "films/settingsui/show_settings.h"

#include "controls/combo_box.h"
#include "foundation/settings/settings.h"
#include "platform/base/preferences.h"
#include "platform/ui/pull_down.h"
#include "support/desktop.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <gmock/gmock.h>
#include <map>

namespace {

using Texts = std::map<std::string, std::string>;

// Stands in Change::to for a click. Make checks for it before it takes the text as something to
// choose or type.
constexpr const char* kClick = "";

struct Change {
    std::string line; // as a screen reader names the control
    std::string to;   // chosen from its list, or typed
};

struct Case {
    const char* what;
    VideoFormat format;
    // Laid over the saved defaults before the dialog opens.
    Texts stored;
    // Made in this order, for example kCustom before the bitrates that are typed after it.
    std::vector<Change> changes;
    // Holds only what differs from the state just before the dialog, so a text from stored that
    // keeps its value is not repeated here.
    Texts changed = {};       // afterwards, beside the defaults
    // Empty when OK is to be accepted. The cases that name a line here also expect that nothing
    // was stored.
    std::string refused = {}; // the line whose field has the keyboard then
};

// gtest finds this through the namespace of Case, and prints the name where it would otherwise
// print the bytes of the struct.
void PrintTo(const Case& c, std::ostream* out)
{
    *out << c.what;
}

// Searches depth first and returns the first match, or null. The view tree owns the result, so it
// is good only while the dialog exists.
platform::View* Find(const platform::View& view, const std::string& line)
{
    for (const auto& inner : view.subviews()) {
        // Other views may have the same spoken name, such as a label beside its field, so only the
        // kinds that Make can operate count.
        const bool is_control = dynamic_cast<platform::Button*>(inner.get()) ||
                                dynamic_cast<platform::TextField*>(inner.get()) ||
                                dynamic_cast<platform::PullDown*>(inner.get());
        if (is_control && desktop::spokenName(*inner) == line)
            return inner.get();
        if (platform::View* const deeper = Find(*inner, line))
            return deeper;
    }
    return nullptr;
}

// Returns void because ASSERT_TRUE requires it. A control that is not found ends only this change;
// the caller goes on with the next one.
void Make(platform::Window& dialog, const Change& change)
{
    LWindow& window = *LGetOwnerWindow(dialog.contentView());
    platform::View* const control = Find(*dialog.contentView(), change.line);
    ASSERT_TRUE(control) << change.line;
    // The point lies 12 from the control's left edge and halfway down, and is converted because
    // click takes coordinates of the window.
    if (change.to == kClick)
        return desktop::click(dialog, control->toWindow(platform::Point{12, control->frame().height / 2}));
    const auto id = int32_t(control->tag());
    // A text that the list has is selected. Any other goes on to the typing at the end, since a
    // combo box can be typed into as well.
    if (auto* const combo = dynamic_cast<LComboBox*>(control); combo && combo->findItem(change.to) >= 0)
        return window.ComboSelect(id, combo->findItem(change.to));
    if (dynamic_cast<platform::PullDown*>(control)) {
        window.PullDownSelectText(id, change.to);
        // Fails here, close to the cause, when the list has no such text.
        EXPECT_EQ(window.PullDownGetSelectedText(id), change.to);
        return;
    }
    // Typed text goes to the focused item and replaces what is selected there. Without these two
    // steps the digits could land elsewhere or be added to the old number.
    window.SetFocus(id);
    window.SelectAllItemText(id);
    desktop::type(dialog, change.to);
}

// The whole section.
Texts Stored()
{
    Texts texts;
    // The name is what follows the first slash. Without a slash find gives npos, npos + 1 is 0,
    // and the whole key is the name.
    for (const std::string& key : platform::preferenceKeys("com.tavrinsoftware.orvelle"))
        if (const std::string name = key.substr(key.find('/') + 1); key.starts_with("VideoOutput"))
            texts[name] = LSettings::GetString(VideoOutputSettings::kSection, name);
    return texts;
}

// A person opens the dialog, changes lines, presses OK, and Cancel when the dialog is still open.
class FilmSettings : public testing::TestWithParam<Case> {};

} // namespace

TEST_P(FilmSettings, AreStoredAsChosen)
{
    platform::Application::shared();
    const Case& c = GetParam();
    VideoOutputSettings settings(c.format);
    // The cases write to the same preferences, so each begins by putting the defaults there.
    settings.SetDefaults();
    settings.Save();
    LSettings::SetStrings(VideoOutputSettings::kSection, c.stored);
    // Taken after the case's own texts were written, so that they don't count as changes.
    const Texts before = Stored();

    // Until here the object holds the defaults; this brings in the texts that were stored behind
    // its back.
    settings.Load();
    std::string focused;
    WhenModal([&](platform::Window& dialog) {
        for (const Change& change : c.changes)
            Make(dialog, change);
        Press(dialog, "OK");
        desktop::handleEvents();
        // Only the address is compared, since OK may have closed the dialog. focused stays empty
        // then, as an accepted case expects.
        if (platform::Application::shared().modalWindow() != &dialog)
            return;
        const platform::View* const control = Find(*dialog.contentView(), c.refused);
        const bool is_focused =
            control && LGetOwnerWindow(dialog.contentView())->IsItemFocused(int32_t(control->tag()));
        // If the keyboard is at a different line, this text makes the comparison with c.refused
        // fail.
        focused = is_focused ? c.refused : "another one";
        // Closes the dialog that OK left open; otherwise the call that shows it would not return.
        Press(dialog, "Cancel");
    });
    EXPECT_EQ(ShowVideoOutputSettingsDialog(nullptr, settings), c.refused.empty());
    EXPECT_EQ(focused, c.refused);

    Texts changed = Stored();
    // Leaves what the dialog has altered. at() throws for a key that was not there before, which
    // gtest reports as a failure.
    std::erase_if(changed, [&before](const auto& each) { return before.at(each.first) == each.second; });
    EXPECT_EQ(changed, c.changed);
}

// Lines that several cases use, worded exactly as the dialog speaks them; with any other wording
// Find returns null.
constexpr const char* kCustom = "Custom settings (may produce a non-compliant DVD)";
constexpr const char* kAverage = "Average Video Bitrate:";
constexpr const char* kMaximum = "Maximum Video Bitrate:";
constexpr const char* kFilmQuality = "Video Quality/Bitrate (kbps):";

// The first member also names the test, so it has to be unique and made of letters and digits. An
// average equal to the maximum of 1150 is accepted, while 5000 above 4000 is refused at the
// average, although the maximum was typed last. Stored numbers out of range are replaced, such as
// a maximum of 0 by 9000. At 16:9 a GIF width of 1000 gives a height of 562.5, stored as the even
// 564, and a height of 1000 gives a width of 1777.8, stored as 1778; the odd width 1279 is
// refused.
INSTANTIATE_TEST_SUITE_P(Each, FilmSettings,
    testing::Values(Case{"DvdStaysAsItIs", VideoFormat::Vob, {{"VOB_PAL", "1"}, {"VOB_AudioBitrate", "192"}}, {}},
        Case{"DvdOfMediumQuality", VideoFormat::Vob, {},
            {{"PAL", kClick}, {"Medium Quality (faster encoding and moderate size)", kClick}},
            {{"VOB_PAL", "1"}, {"VOB_Quality", "1"}, {"VOB_MaximumBitrate", "4000"}, {"VOB_AverageBitrate", "1150"}}},
        Case{"DvdOfOnesOwn", VideoFormat::Vob, {},
            {{kCustom, kClick}, {kMaximum, "2520"}, {kAverage, "400"}, {"Audio Bitrate:", "256"},
                {"Two Pass Encoding", kClick}, {"Interlaced Video", kClick}},
            {{"VOB_Quality", "2"}, {"VOB_MaximumBitrate", "2520"}, {"VOB_AverageBitrate", "400"},
                {"VOB_AudioBitrate", "256"}, {"VOB_TwoPass", "1"}, {"VOB_Interlaced", "1"}}},
        Case{"DvdOfHighQualityAfterOnesOwn", VideoFormat::Vob,
            {{"VOB_Quality", "2"}, {"VOB_MaximumBitrate", "500"}, {"VOB_AverageBitrate", "400"},
                {"VOB_AudioBitrate", "384"}, {"VOB_TwoPass", "1"}, {"VOB_Interlaced", "1"}},
            {{"High Quality (slow encoding and larger size)", kClick}},
            {{"VOB_Quality", "0"}, {"VOB_MaximumBitrate", "9000"}, {"VOB_AverageBitrate", "4000"},
                {"VOB_AudioBitrate", "192"}, {"VOB_TwoPass", "0"}, {"VOB_Interlaced", "0"}}},
        Case{"DvdWithNumbersThatNobodyCanChoose", VideoFormat::Vob,
            {{"VOB_MaximumBitrate", "0"}, {"VOB_AudioBitrate", "20000"}}, {},
            {{"VOB_MaximumBitrate", "9000"}, {"VOB_AudioBitrate", "192"}}},
        Case{"DvdWithEqualBitrates", VideoFormat::Vob, {}, {{kCustom, kClick}, {kMaximum, "1150"}, {kAverage, "1150"}},
            {{"VOB_Quality", "2"}, {"VOB_MaximumBitrate", "1150"}, {"VOB_AverageBitrate", "1150"}}},
        Case{"DvdTooSmall", VideoFormat::Vob, {}, {{"PAL", kClick}, {kCustom, kClick}, {kAverage, "23"}}, {}, kAverage},
        Case{"DvdTooLarge", VideoFormat::Vob, {}, {{kCustom, kClick}, {kMaximum, "9001"}}, {}, kMaximum},
        Case{"DvdAverageAboveMaximum", VideoFormat::Vob, {},
            {{kCustom, kClick}, {kAverage, "5000"}, {kMaximum, "4000"}}, {}, kAverage},
        Case{"DvdDefaults", VideoFormat::Vob,
            {{"VOB_PAL", "1"}, {"VOB_Quality", "2"}, {"VOB_MaximumBitrate", "500"}, {"VOB_WideScreen", "1"}},
            {{"Restore Defaults", kClick}}, {{"VOB_Quality", "0"}, {"VOB_MaximumBitrate", "9000"}}},
        Case{"BlurayByName", VideoFormat::M2ts, {},
            {{kFilmQuality, "Medium Quality / Average Filesize"}, {"Interlaced, 25fps", kClick}},
            {{"M2TS_CRF", "2"}, {"M2TS_FrameRate", "3"}}},
        Case{"BlurayByBitrate", VideoFormat::M2ts, {}, {{kFilmQuality, "7500"}},
            {{"M2TS_USE_QUALITY", "0"}, {"M2TS_BITRATE", "7500"}}},
        Case{"BlurayKeepsAnOddBitrate", VideoFormat::M2ts, {{"M2TS_USE_QUALITY", "0"}, {"M2TS_BITRATE", "3000"}}, {}},
        Case{"BlurayWithoutBitrate", VideoFormat::M2ts, {}, {{"Interlaced, 30fps", kClick}, {kFilmQuality, "0"}}, {},
            kFilmQuality},
        Case{"BlurayTooLarge", VideoFormat::M2ts, {}, {{kFilmQuality, "60000"}}, {}, kFilmQuality},

        Case{"Mp4WithALargeBitrate", VideoFormat::Mp4, {}, {{"Video Quality/Bitrate:", "8000"}},
            {{"VIDEO_USE_QUALITY_SCALE", "0"}, {"VIDEO_BITRATE", "8000"}, {"VIDEO_MAX_BITRATE", "8000"}}},
        Case{
            "Mp4WithoutBitrate", VideoFormat::Mp4, {}, {{"Video Quality/Bitrate:", "0"}}, {}, "Video Quality/Bitrate:"},
        Case{"MkvWithTheChannelsOfTheFilm", VideoFormat::Mkv, {{"AUDIO_KEEP_CHANNEL", "0"}},
            {{"Preferred Channel Numbers:", "Same as input"}}, {{"AUDIO_KEEP_CHANNEL", "1"}}},
        Case{"WebMWithMoreThanVorbisCan", VideoFormat::WebM, {}, {{"Audio Quality/Bitrate:", "96"}}, {},
            "Audio Quality/Bitrate:"},
        Case{"OggWithAStoredBitrateThatVorbisCant", VideoFormat::Ogg,
            {{"AUDIO_USE_QUALITY_SCALE", "0"}, {"AUDIO_BITRATE", "128"}}, {},
            {{"AUDIO_BITRATE", "64"}, {"AUDIO_KEEP_CHANNEL", "0"}}},
        Case{"MpegWithValuesThatTheListsLack", VideoFormat::Mpg,
            {{"MPG_Samplerate", "22050"}, {"MPG_AudioBitrate", "100"}}, {},
            {{"MPG_Samplerate", "44100"}, {"MPG_AudioBitrate", "128"}}},
        Case{"WmvAverageAboveMaximum", VideoFormat::Wmv, {},
            {{"Average bitrate (kbits per second):", "8192"}, {"Maximum bitrate (kbits per second):", "4096"}}, {},
            "Average bitrate (kbits per second):"},
        Case{"AviWithAnotherSound", VideoFormat::Avi, {}, {{"Sound Format:", "22050 Hz, 64 kbps, Mono"}},
            {{"AVI_FFMPEG_Samplerate", "22050"}, {"AVI_FFMPEG_Channels", "1"}, {"AVI_FFMPEG_AudioBitrate", "64"}}},
        Case{"ThreeGpTooLarge", VideoFormat::ThreeGp, {},
            {{"Custom bit rate", kClick}, {"Average bitrate (kbits per second):", "2600"}}, {},
            "Average bitrate (kbits per second):"},
        Case{"DivxOfAnotherProfile", VideoFormat::DivX, {},
            {{"Target Profile:", "Divx HD 720p (up to 1280 x 720)"}, {"Sound Bitrate:", "256"}},
            {{"DIVX_Profile", "2"}, {"DIVX_AudioBitrate", "256"}}},
        Case{"AmvWithALargerPicture", VideoFormat::Amv, {}, {{"Resolution:", "208x176"}},
            {{"AMV_WIDTH", "208"}, {"AMV_HEIGHT", "176"}}},
        Case{"GifOfAnotherSize", VideoFormat::Gif, {},
            {{"Resize Video", kClick}, {"Aspect Ratio:", "16:9 (Widescreen TV)"}, {"Width:", "1000"}},
            {{"EditOutput_Resize", "1"}, {"EditOutput_Width", "1000"}, {"EditOutput_Height", "564"}}},
        Case{"GifByItsHeight", VideoFormat::Gif, {},
            {{"Resize Video", kClick}, {"Aspect Ratio:", "16:9 (Widescreen TV)"}, {"Height:", "1000"}},
            {{"EditOutput_Resize", "1"}, {"EditOutput_Width", "1778"}, {"EditOutput_Height", "1000"}}},
        Case{"GifOfAnOddWidth", VideoFormat::Gif, {},
            {{"Resize Video", kClick}, {"Constrain Aspect Ratio", kClick}, {"Width:", "1279"}}, {}, "Width:"},
        Case{"GifTooSlow", VideoFormat::Gif, {}, {{"Limit Frame Rate", kClick}, {"Frames Per Second:", "9.99"}}, {},
            "Frames Per Second:"}),
    [](const auto& each) { return each.param.what; });

// Which television is made for when nobody has chosen one depends on the films.
TEST(FilmSettingsOfADvd, HaveNoTelevisionThatNobodyChose)
{
    platform::Application::shared();
    // A film of 16:9 with 25 pictures a second, so the dialog shows PAL while nobody has chosen.
    constexpr LFilmLook kWidePal = {16.0 / 9, 25};
    // Each call opens the dialog on a new object and leaves its result in the preferences for the
    // next, so the calls below depend on their order. It returns both texts, with "-" for a key
    // that is not stored.
    const auto show = [&](const std::vector<Change>& changes) {
        VideoOutputSettings settings(VideoFormat::Vob);
        settings.SuitFilm(kWidePal);
        WhenModal([&](platform::Window& dialog) {
            for (const Change& change : changes)
                Make(dialog, change);
            Press(dialog, "OK");
        });
        EXPECT_TRUE(ShowVideoOutputSettingsDialog(nullptr, settings));
        const Texts stored = Stored();
        const auto text_of = [&](const char* key) { return stored.contains(key) ? stored.at(key) : "-"; };
        return text_of("VOB_PAL") + " " + text_of("VOB_WideScreen");
    };
    LSettings::SetStrings(VideoOutputSettings::kSection, {{"VOB_PAL", "0"}, {"VOB_WideScreen", "0"}});
    EXPECT_EQ(show({{kCustom, kClick}}), "0 0") << "a choice stays";
    EXPECT_EQ(show({{"Restore Defaults", kClick}}), "- -");
    // OK after an unrelated change doesn't turn what was guessed from the film into a choice; both
    // keys stay absent.
    EXPECT_EQ(show({{kCustom, kClick}}), "- -");
    EXPECT_EQ(show({{"NTSC", kClick}}), "0 -");
    EXPECT_EQ(show({{"PAL", kClick}}), "1 -");
    EXPECT_EQ(show({{"Restore Defaults", kClick}, {"PAL", kClick}}), "1 -") << "also where it was shown already";
    EXPECT_EQ(show({{"Restore Defaults", kClick}, {"NTSC", kClick}}), "0 -");
}
