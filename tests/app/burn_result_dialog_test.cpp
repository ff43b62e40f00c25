/*
 * Checks what a person is told after a burn: the title, introduction, error and detail rows for
 * changed names, missing features, failures and the drive's sense data. All tests but the last go
 * through Show, which arranges for a callback to read the open box and press OK, then makes the
 * call that opens it. The last one passes in a person who records the question instead.
 */
#include "app/burn_result_dialog.h"
#include "discrec/drives/disk_burn_settings.h"
#include "discrec/drives/media_types.h"
#include "windows/content_view.h"
#include "windows/dialogs/during_modal.h"
#include "windows/window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::HasSubstr;
using testing::StartsWith;

// These have to agree with the ids that the dialog gives its controls.
constexpr int32_t kIntroduction = 101, kError = 103, kDetails = 104;

// What the person reads, and whether it has room.
struct Shown {
    std::string title;
    std::string introduction;
    std::string error;
    std::string details;
    bool is_whole = true;
};

// Runs the dialog once and returns copies of its texts, since the box is gone afterwards. The
// callback has to be set up first because ShowBurnResult waits for an answer; it may write to the
// local by reference, as it runs before this function returns.
Shown Show(const BurnErrorCode& result, bool is_image = false, std::optional<DiskType> disk_type = kDataDvd)
{
    Shown shown;
    WhenModal([&shown](platform::Window& box) {
        const LWindow& dialog = *LGetOwnerWindow(box.contentView());
        shown.title = box.title();
        shown.introduction = dialog.GetItemText(kIntroduction);
        shown.error = dialog.GetItemText(kError);
        for (int32_t row = 0; row < dialog.ListGetRowCount(kDetails); row++) {
            const std::string text = dialog.ListGetRowText(kDetails, row);
            shown.details += text + "\n";
            // The two added spaces demand some room to spare. One row that is too wide makes the
            // whole result false, whatever follows.
            shown.is_whole &= dialog.MeasureText(text + "  ") <= dialog.ListGetCellRect(kDetails, row, 0).Width();
        }
        // Checked here, so each test that calls Show also proves that its box fits the screen.
        EXPECT_LE(box.frame().width, box.screen().visibleFrame.width);
        EXPECT_LE(box.frame().height, box.screen().visibleFrame.height);
        Press(box, "OK");
    });
    LNobody nobody;
    ShowBurnResult(nobody, nullptr, "", result, disk_type, false, is_image);
    return shown;
}

TEST(BurnResult, HasOkInSightWhenAllIsLarge)
{
    platform::Application::shared();
    // 216 is 2.25 times the 96 set again at the end. The setting outlasts the test, so the later
    // ones depend on its being put back.
    desktop::setScale(0, 216);
    BurnErrorCode result = kWriteFailed;
    result.entries.push_back({kFileChanged, "/home/me/mailbox", {}});
    EXPECT_EQ(Show(result).title, "Burning Errors");
    desktop::setScale(0, 96);
}

TEST(BurnResult, ACompleteDiscWithChangedNamesIsNoError)
{
    BurnErrorCode result;
    // Two entries, to match the "2 names" expected below; the second is long enough to try the
    // width of the rows.
    for (const char* name : {"makefile", "photos of our holidays in the mountains/what did we see there?.jpg"})
        result.entries.push_back({kNameChanged, std::string(name) + " is called makefile_2 on the disc.", {}});
    Shown shown = Show(result);
    EXPECT_EQ(shown.title, "The Disc Is Complete");
    EXPECT_THAT(shown.introduction, HasSubstr("2 names"));
    EXPECT_THAT(shown.details, HasSubstr("what did we see there?.jpg"));
    EXPECT_TRUE(shown.is_whole);
    shown = Show(result, true);
    EXPECT_EQ(shown.title, "The Image File Is Complete");
    EXPECT_THAT(shown.introduction, StartsWith("Your image file is complete."));

    // One changed file among the changed names is enough to turn a complete disc into an error.
    result.entries.push_back({kFileChanged, "/home/me/mailbox", {}});
    shown = Show(result);
    EXPECT_EQ(shown.title, "Burning Errors");
    EXPECT_TRUE(shown.is_whole);
}

TEST(BurnResult, ACompleteDiscMayLackWhatTheDriveDoesNotDo)
{
    BurnErrorCode result;
    result.entries.push_back({kNoErrors, "The drive does not read what is hidden before track 1.", {}});
    Shown shown = Show(result);
    EXPECT_THAT(shown.introduction, HasSubstr("not quite as wanted")) << "also when it is no copy";
    EXPECT_EQ(shown.title, "The Disc Is Complete");
    EXPECT_EQ(shown.details, "The drive does not read what is hidden before track 1.\n");

    // Without a message of its own the entry gets a standard text ending in "CD-Text". It stands
    // in front, so its row comes before the drive's.
    result.entries.insert(result.entries.begin(), {kTextsMissing, {}, {}});
    shown = Show(result);
    EXPECT_THAT(shown.introduction, HasSubstr("can't show its titles"));
    EXPECT_THAT(shown.details, HasSubstr("CD-Text\nThe drive does not read"));
    EXPECT_TRUE(shown.is_whole);

    // A message of its own takes the place of the standard text.
    result.entries.front().message = "Tracks that are written one by one have no texts";
    EXPECT_THAT(Show(result).details, StartsWith("Tracks that")) << "the drive could write them";
}

TEST(BurnResult, NamesWhatWasDone)
{
    const BurnErrorCode failed = kWriteFailed;
    EXPECT_EQ(Show(failed).introduction, "There were errors burning your DVD disc.");
    EXPECT_EQ(Show(failed, false, kDiscImage).introduction, "There were errors burning your disc.");
    EXPECT_EQ(Show(failed, true, kDiscImage).introduction, "There were errors saving your image file.");
    // No disc type stands for erasing. In the line before, is_image decides the wording; the type
    // kDiscImage alone still speaks of a disc.
    EXPECT_EQ(Show(failed, false, {}).introduction, "There were errors erasing your disc.");
}

TEST(BurnResult, BeginsWithWordsForPeople)
{
    // The technical message belongs in the details, while the error field has the advice.
    const Shown shown = Show(BurnErrorCode(kWriteFailed, "SCSI error on write(16,16)", {3, 0x0c, 0}));
    EXPECT_THAT(shown.error, HasSubstr("Try another disc"));
    EXPECT_THAT(shown.details, HasSubstr("SCSI error on write(16,16)"));
}

TEST(BurnResult, ShowsTheReasonBehindALongPath)
{
    std::string path;
    // Ten parts of 29 characters make a path of 290. With it the details repeat the full reason,
    // while the short path below leaves them empty.
    for (int depth = 0; depth < 10; depth++)
        path += "/Photographs of the mountains";
    EXPECT_EQ(Show(BurnErrorCode(kImageNotRead, path + ": the file is empty")).details,
        "The image file could not be read - " + path + ": the file is empty\n");
    EXPECT_EQ(Show(BurnErrorCode(kImageNotRead, "/disc.iso: the file is empty")).details, "");
}

TEST(BurnResult, GivesAdviceForWhatTheDriveSays)
{
    struct Case {
        platform::SenseData sense;
        const char* advice;
    };
    // The burn error carries an empty message, so the advice can only come from the sense data.
    for (const Case& c : {Case{{5, 0x63, 0}, "try again with less data"}, {{3, 0x73, 3}, "try a different brand"}}) {
        struct : LNobody {
            // The comma stores the text first and then answers 0.
            int Ask(const LQuestion& question) override { return text = question.text, 0; }
            std::string text;
        } person;
        ShowBurnResult(person, nullptr, "", BurnErrorCode(kWriteFailed, {}, c.sense), kDataDvd, true);
        EXPECT_THAT(person.text, HasSubstr(c.advice));
    }
}

} // namespace
