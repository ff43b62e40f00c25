/*
 * Lets the person edit the texts of an album in two fields and those of its tracks in a list with
 * a row for each. CreateControls() fills the controls from the caller's CdText and then takes a
 * snapshot of them. GetShownText() reads the controls for that snapshot, for the comparison on
 * cancel and for the result. The caller's object is replaced only on OK.
 */
#include "discrec/burnui/cd_text_dialog.h"

#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"
#include "windows/dialogs/message_box.h"

namespace {

enum : int32_t { kTitleLabel = 101, kTitle, kArtistLabel, kArtist, kTracks };
// The column numbers must follow the order of kColumns and of the texts given to
// ListAddRowTexts().
enum : int32_t { kNumberColumn, kTitleColumn, kArtistColumn, kGenreColumn };

constexpr int kWidth = 560, kHeight = 420;
constexpr int kLongestText = 159; // what players can take

class CdTextDialog : public LDialog {
public:
    explicit CdTextDialog(CdText& text) : m_text(text) {}

    bool Ask(platform::View* parent)
    {
        return DoModal(parent, {.title = "CD-Text",
                                   .width = kWidth,
                                   .height = kHeight,
                                   .createControls = [this](LWindow&, int32_t, int32_t, bool) { CreateControls(); },
                                   .soft_line = 200}); // the tracks
    }

protected:
    bool OnOK() override
    {
        m_text = GetShownText();
        return true;
    }

    // Escape ends the editing of a cell; one more must not cost the titles of twenty songs.
    bool OnCancel() override
    {
        // Without a change the dialog closes at once. Otherwise the person is asked, and anything
        // but "Discard" keeps it open.
        return GetShownText() == m_text_before ||
               LAskTwoButtonsSecondDefault(
                   ContentView(), "Do you want to discard the changed texts?", "CD-Text", "Discard", "Cancel");
    }

private:
    CdText GetShownText()
    {
        CdText text{.album_title = GetItemText(kTitle), .album_artist = GetItemText(kArtist), .tracks = {}};
        // The rows are counted by m_text, whose tracks stay the same until OK. The number column
        // is not read, as it only repeats the row's position.
        for (int32_t row = 0; row < int32_t(m_text.tracks.size()); row++)
            text.tracks.push_back({ListGetItemText(kTracks, row, kTitleColumn),
                ListGetItemText(kTracks, row, kArtistColumn), ListGetItemText(kTracks, row, kGenreColumn)});
        return text;
    }

    void CreateControls()
    {
        constexpr double kLeft = 18, kColumn = 130, kLine = 21, kInputWidth = kWidth - kColumn - kLeft;
        CreateStaticTextAt(kTitleLabel, "Album title:", {}, kLeft, 16, 104, kLine);
        CreateTextInputAt(kTitle, {}, kColumn, 14, kInputWidth);
        CreateStaticTextAt(kArtistLabel, "Album artist:", {}, kLeft, 46, 104, kLine);
        CreateTextInputAt(kArtist, {}, kColumn, 44, kInputWidth);
        for (int32_t id : {kTitle, kArtist})
            TextInputSetMaxLength(id, kLongestText);
        SetItemText(kTitle, m_text.album_title);
        SetItemText(kArtist, m_text.album_artist);

        // The entry without a name ends the list.
        static constexpr LVColDynamicGlobal kColumns[] = {
            {"Track", 6}, {"Title", 30, {}, true}, {"Artist", 25}, {"Genre", 15}, {nullptr, 0}};
        CreateListViewAt(kTracks, {.editable = true, .singleSelection = true}, kLeft, 78, kWidth - 2 * kLeft, 280);
        SetItemToolTip(kTracks, "Texts of the tracks", {});
        ListSetColumns(kTracks, kColumns);
        ListSetColumnEditable(kTracks, kNumberColumn, false);
        for (size_t i = 0; i < m_text.tracks.size(); i++) {
            const CdText::Track& track = m_text.tracks[i];
            // Tracks are numbered from 1 for the person, so tracks[0] is shown as 1.
            ListAddRowTexts(kTracks, {LFormat("%d", i + 1), track.title, track.artist, track.genre});
        }
        // Read from the controls instead of copied from m_text, so that a text which a control
        // shows differently does not count as a change. This has to come after the last row is
        // added.
        m_text_before = GetShownText();
        CreateSeparator(kButtonRowSeparator);
        CreateOkButtonAt(0, 0, 100);
        CreateCancelButtonAt(0, 0, 100);
    }

    CdText& m_text;
    CdText m_text_before; // as it was shown
};

} // namespace

bool RunCdTextDialog(platform::View* parent, CdText& text)
{
    return CdTextDialog(text).Ask(parent);
}
