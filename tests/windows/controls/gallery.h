/*
 * Fills a test window with controls and places them in two columns. OnInitDialog makes the
 * controls first, some of them with a makeshift rectangle, and then calls Layout, because the
 * sizes asked for there depend on the captions set before. Layout walks down each column with a
 * running y that Row and Plain hand back, and has the dialog buttons placed at the end. A control
 * and its label are tied by number alone, so Label and Row must use the same offset.
 */
#pragma once

#include "../test_window.h"

// A window with one of each control, placed as dialogs place them: by their ids, in pixels.
class Gallery : public TestWindow {
public:
    // The numbers run on from 10 to 30 and the labels lie 100 above, as 111 for kName, so an id
    // must not grow into that range. kSpeedField is not created by itself: it is the field that
    // the up-down control brings along, so nothing may come between it and kSpeed.
    enum Id : int32_t {
        kText = 10,
        kName,
        kPassword,
        kSpeed,
        kSpeedField, // inside of it
        kList,
        kCombo,
        kCheck,
        kRadio1,
        kRadio2,
        kSlider,
        kProgress,
        kTabs,
        kLink,
        kCoolText,
        kCool,
        kCheckButton,
        kCommandLink,
        kEdit,
        kImage,
        kGroup,
        kLabels = 100, // of the control with the number that follows
    };

    void OnInitDialog() override
    {
        CreateTabView(kTabs);
        TabInsertTabs(kTabs, std::vector{"General", "Audio", "Video"});
        CreateStaticText(kText,
            "Write the compilation to a disc. Every character of this text is shown, whatever the font and the scale.");
        CreateGroupAt(kGroup, "Recorder", 0, 0, 10, 10);
        Label(kName, "Disc name:");
        CreateTextInput(kName);
        Label(kPassword, "Password:");
        CreateTextInput(kPassword, {.password = true});
        Label(kSpeed, "Copies:");
        CreateUpDownAt(kSpeed, {}, 0, 0, 60);
        UpDownSetRange(kSpeed, 1, 99, 1);
        Label(kList, "Write speed:");
        CreatePullDown(kList);
        PullDownAddItems(kList, std::vector{"Maximum", "16x (22,160 kB/s)", "8x (11,080 kB/s)"});
        Label(kCombo, "Bit rate:");
        CreateComboBoxAt(kCombo, 0, 0, 10);
        ComboAddItems(kCombo, std::vector{"128 kbps", "------------------------------", "320 kbps"});
        CreateCheckBox(kCheck, "Verify the disc after writing");
        CreateRadioButtonAt(kRadio1, "Disc at once", 0, 0, 10, 10);
        CreateRadioButtonAt(kRadio2, "Track at once", 0, 0, 10, 10);
        // Tab stops at the chosen one of the two radio buttons, so this makes kRadio1 the stop and
        // leaves kRadio2 to be chosen by a click.
        SetItemCheck(kRadio1, true);
        Label(kSlider, "Volume:");
        CreateTrackBar(kSlider);
        TrackBarSetRange(kSlider, 0, 10);
        Label(kProgress, "Progress:");
        CreateProgressBar(kProgress);
        CreateHyperLink(kLink, "More about discs");
        CreateCoolTextButton(kCoolText, "Add files");
        ButtonSetImage(kCoolText, 300);
        CreateCoolButton(kCool);
        ButtonSetImage(kCool, 300);
        SetItemToolTip(kCool, "Options", {});
        CreateButton(kCheckButton, "Bold", {.staysDown = true});
        SetItemCheck(kCheckButton, true);
        CreateCommandLinkButton(kCommandLink, "Copy a disc", "Read a disc and write it to another one.");
        Label(kEdit, "Comment:");
        CreateEditView(kEdit);
        CreateImage(kImage);
        ImageSetResource(kImage, 300);

        CreateSeparator(kButtonRowSeparator);
        CreateButton(kCommandHelp);
        CreatePushButton(kCommandOK, "OK");
        ButtonSetDefault(kCommandOK);
        CreatePushButton(kCommandCancel, "Cancel");
        ButtonSetCancel(kCommandCancel);
        Layout();
        TestWindow::OnInitDialog();
    }

private:
    void Label(int32_t id, const char* text) { CreateStaticText(kLabels + id, text); }

    // The label and its control in one row of a column; answers the row below.
    int Row(int32_t id, int x, int y, int width, float lines = 1.23f)
    {
        const int label_width = LCharactersWide(*this, 12);
        const int height = LCharactersHigh(*this, lines);
        // The label stays one line high even beside the four lines of kEdit, and begins one pixel
        // lower than the control.
        SetItemRect(kLabels + id, x, y + 1, label_width, LCharactersHigh(*this, 1.23f));
        SetItemRect(id, x + label_width, y, width - label_width, height);
        return y + height + LCharactersHigh(*this, 0.59f);
    }

    // For controls without a label, with their size given in full. The gap below is the same as in
    // Row, so both can follow each other in one column.
    int Plain(int32_t id, int x, int y, int width, int height)
    {
        SetItemRect(id, x, y, width, height);
        return y + height + LCharactersHigh(*this, 0.59f);
    }

    void Layout()
    {
        const LPixelSize size = GetClientSize();
        const int margin = LCharactersWide(*this, 2);
        const int line = LCharactersHigh(*this, 1.23f);
        // Three margins go off: left, middle and right. With a client width of 700 and a margin of
        // 10, each column is 335 wide and the second one begins at 355.
        const int width = (size.width - 3 * margin) / 2;

        int y = LCharactersHigh(*this, 0.94f);
        // The height of this text depends on the width it is given, so the column width must be
        // known first.
        y = Plain(kText, margin, y, width, GetItemCaptionHeight(kText, width));
        for (const int32_t id : {kName, kPassword, kSpeed, kList, kCombo, kSlider, kProgress})
            y = Row(id, margin, y, width);
        y = Row(kEdit, margin, y, width, 4);
        y = Plain(kCheck, margin, y, GetCheckBoxWidth(kCheck), line);
        y = Plain(kRadio1, margin, y, GetCheckBoxWidth(kRadio1), line);
        Plain(kRadio2, margin, y, GetCheckBoxWidth(kRadio2), line);

        const int x = 2 * margin + width;
        y = Plain(kTabs, x, LCharactersHigh(*this, 0.94f), width, LCharactersHigh(*this, 5));
        y = Plain(kGroup, x, y, width, LCharactersHigh(*this, 5));
        y = Plain(kLink, x, y, GetItemTextWidth(kLink), line);
        y = Plain(kCoolText, x, y, GetButtonWidth(kCoolText), 2 * line);
        y = Plain(kCool, x, y, 2 * line, 2 * line);
        y = Plain(kCheckButton, x, y, GetButtonWidth(kCheckButton), line);
        y = Plain(kImage, x, y, 3 * line, 2 * line);
        const LPixelSize link = GetCommandLinkSize(kCommandLink);
        Plain(kCommandLink, x, y, link.width, link.height);
        PlaceDialogButtons(0, 0, size.width, size.height);
    }
};
