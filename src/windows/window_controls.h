#pragma once

#include "windows/bubble_tip.h"
#include "windows/layout/layout_item.h"
#include "windows/window_base.h"

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class LGuiFont;
namespace platform {
class Font;
class TextEditing;
} // namespace platform
struct LAccelerator;
struct LFontStyleChange;
struct LGuiBrush;
struct LGuiColor;
class LGuiImage;

// How a button shows its picture and its title.
struct LButtonStyle {
    bool hasImage = false;
    bool staysDown = false; // while it is checked
    enum class Title { Left, Centred, BelowImage } title = Title::Centred;
};

struct LStaticTextFormat {
    enum class Cut { No, Middle, End } cut = Cut::No;
    enum class Align { Left, Centre, Right } align = Align::Left;
    enum class VerticalAlign { Top, Centre, Bottom } verticalAlign = VerticalAlign::Top;
};

// What a text control takes and how it looks. Each kind of control reads those that make sense for it.
struct LEditFlags {
    bool password = false;
    bool numbersOnly = false;
    bool readOnly = false;
    bool lowerCase = false;
    bool upperCase = false;
    bool singleLine = false;
    bool richText = false;
    bool detectLinks = true; // in rich texts
    bool border = true;
    bool horizontalScroller = false;
    bool verticalScroller = true;
    LStaticTextFormat::Align align = LStaticTextFormat::Align::Left;
};

struct LPaintControlFlags {
    bool horizontalScroller = false;
    bool verticalScroller = false;
    bool ignoresMouse = false;
};

struct LToolTipText {
    int32_t id;
    const char* text;
};

// In pixels, above and below the base line.
struct LFontMetrics {
    int32_t ascender = 0;
    int32_t descender = 0;
};

// The operations on a window's controls. Each names its control by id: an id that no control of the right kind has
// makes setters do nothing and getters answer 0, -1 or an empty text.
//
// A control that is made without a rectangle waits outside the window until the layout places it. Rectangles are in
// points where a creator ends in "At", else in pixels of the client area.
//
// The code lies in src/controls, beside the controls that it makes.
class LWindowControls : public LWindowBase, public LGUILayoutOwner {
public:
    float CharacterWidth() const override { return CharacterSize().widthPixels; }
    float CharacterHeight() const override { return CharacterSize().heightPixels; }

    // The view with this id, also inside up-down fields.
    platform::View* GetItem(int32_t id) const;
    platform::View* GetControlView(int32_t id) const; // what a scroll view shows, instead of the scroll view

    // The same when it is a control of this kind, else null.
    template<class Control>
    Control* FindItem(int32_t id) const
    {
        return dynamic_cast<Control*>(GetItem(id));
    }

    // Takes a new control in. A text that was made just before it tells those who can't see the window what it is for.
    void AddItem(int32_t id, const std::shared_ptr<platform::View>& control);

    // Any control.

    void SetViewFrame(platform::View* view, int32_t x, int32_t y, int32_t width, int32_t height);
    void SetItemRect(int32_t id, int x, int y, int width, int height) override;
    void SetItemPosition(int32_t id, int32_t x, int32_t y);
    void MoveItemBy(int32_t id, int32_t dx, int32_t dy);
    void SetItemWidth(int32_t id, int32_t width);
    void SetItemHeight(int32_t id, int32_t height);
    LRectangle GetItemRect(int32_t id) const;
    LRectangle GetItemClientRect(int32_t id) const;

    void ShowItem(int32_t id, bool show) override;
    void ShowItemRange(int32_t first, int32_t last, bool show);
    bool IsItemVisible(int32_t id) const override { return IsViewVisible(GetItem(id)); }
    bool IsViewVisible(const platform::View* view) const;

    void SetFocus(int32_t id);
    void SetFocusView(platform::View* view);
    bool IsViewFocused(const platform::View* view) const;
    bool IsItemFocused(int32_t id) const;
    bool IsFocusEditable() const;
    bool IsFocusRichText() const;

    // The standard row at the bottom: Help at the left; Cancel and OK at the right.

    int32_t GetButtonWidth(int32_t id) const;
    int32_t GetCancelButtonWidth() const;
    int32_t GetCheckBoxWidth(int32_t id) const;
    void PlaceDialogButtons(int32_t x, int32_t y, int32_t width, int32_t height);
    void PlaceDialogButtonsWithExtra(int32_t extra_id, int32_t x, int32_t y, int32_t width, int32_t height);

    // Texts and their sizes, in pixels.

    void SetItemText(int32_t id, std::string_view text);
    std::string GetItemText(int32_t id) const;
    int32_t GetItemInt(int32_t id) const;
    void SetItemTextSelection(int32_t id, int32_t first, int32_t last);
    void SelectAllItemText(int32_t id);
    platform::TextEditing* GetFieldEditorOfItem(int32_t id) const; // null while nobody edits the field

    // The font is the control's, or the system font for an id below 1. Heights are those of a static text.
    int32_t MeasureText(std::string_view text) const;
    int32_t MeasureItemText(int32_t id, std::string_view text) const;
    int32_t MeasureTextHeight(std::string_view text, int32_t width) const;
    int32_t MeasureItemTextHeight(int32_t id, std::string_view text, int32_t width) const;
    int32_t MeasureItemContentHeight(int32_t id, int32_t width) const;
    std::string GetItemCaption(int32_t id) const;
    std::string GetButtonCaption(int32_t id) const;
    int32_t GetItemTextWidth(int32_t id) const;
    int32_t GetItemContentWidth(int32_t id) const;
    int32_t GetItemCaptionHeight(int32_t id, int32_t width) const;
    int32_t GetPushButtonWidth(std::string_view title) const;
    LPixelSize GetCommandLinkSize(int32_t id) const;
    LFontMetrics GetItemFontMetrics(int32_t id) const;
    void SetItemFont(platform::View* view, const LGuiFont& font); // made for painting, so in pixels
    LGuiFont CreateScaledFont(const LFontStyleChange& change, double factor = 1) const; // the system font with changes

    // Message boxes with one button.

    void ShowErrorBox(std::string_view text, std::string_view caption);
    void ShowProductErrorBox(std::string_view text);
    void ShowWarningBox(std::string_view text, std::string_view caption);
    void ShowInfoBox(std::string_view text, std::string_view caption);

    // Buttons, check boxes, radio buttons. A click sends the button's id.

    void CreateButton(int32_t id, std::string_view title = {}, const LButtonStyle& style = {});
    void CreateButtonAt(
        int32_t id, std::string_view title, const LButtonStyle& style, double x, double y, double width, double height);
    void CreatePushButton(int32_t id, std::string_view title);
    void CreatePushButtonAt(int32_t id, std::string_view title, double x, double y, double width, double height);
    void CreateOkButtonAt(double x, double y, double width, std::string_view title = "OK");
    void CreateCancelButtonAt(double x, double y, double width);
    void CreateHelpButtonAt(double x, double y);
    void CreateCoolButton(int32_t id);
    void CreateCoolTextButton(int32_t id, std::string_view title);
    void CreateCommandLinkButton(int32_t id, std::string_view title, std::string_view note);
    void CreateCheckBox(int32_t id, std::string_view title);
    void CreateCheckBoxAt(int32_t id, std::string_view title, double x, double y, double width, double height);
    void RadioBeginGroup(); // a group box begins one, too
    void CreateRadioButtonAt(int32_t id, std::string_view title, double x, double y, double width, double height);

    void ButtonSetText(int32_t id, std::string_view title);
    void ButtonSetImage(int32_t id, int32_t image_id);
    void ButtonSetDefault(int32_t id); // pressed by Return
    void ButtonSetCancel(int32_t id);  // pressed by Escape
    void SetItemCheck(int32_t id, bool checked);
    bool GetItemCheck(int32_t id) const;
    void RadioSetCheck(int32_t id, bool checked) { SetItemCheck(id, checked); }

    // Texts, links, frames and pictures to look at.

    void CreateStaticText(int32_t id, std::string_view text = {}, const LStaticTextFormat& format = {});
    void CreateStaticTextAt(int32_t id, std::string_view text, const LStaticTextFormat& format, double x, double y,
        double width, double height);
    void StaticTextSetText(int32_t id, std::string_view text);
    void StaticTextSetColor(int32_t id, const LGuiColor& color);
    void StaticTextSetBackground(int32_t id, const LGuiBrush& background);
    void StaticTextSetColors(int32_t id, const LGuiColor& color, const LGuiBrush& background);
    void StaticTextSetAlignment(int32_t id, LStaticTextFormat::Align align);

    void CreateHyperLink(int32_t id, std::string_view text); // without an address a click sends the id
    platform::View* CreateHyperLinkAt(int32_t id, std::string_view text, std::string_view address, int32_t x, int32_t y,
        int32_t width, int32_t height = 0, LStaticTextFormat::Align align = LStaticTextFormat::Align::Left); // pixels
    void HyperLinkSetURL(int32_t id, std::string_view address);
    void HyperLinkClearURL(int32_t id) { HyperLinkSetURL(id, {}); }

    void CreateGroupAt(int32_t id, std::string_view title, double x, double y, double width, double height);
    void CreateSeparator(int32_t id);
    void CreateSeparatorAt(int32_t id, double x, double y, double width);

    void CreateImage(int32_t id);
    void CreateImageAt(int32_t id, int32_t x, int32_t y, int32_t width, int32_t height); // pixels
    void CreateResourceImage(int32_t id) { CreateImage(id); }
    void CreateResourceImageAt(int32_t id, int32_t image_id, int32_t x, int32_t y, int32_t width, int32_t height);
    void ImageSet(int32_t id, const LGuiImage& image);
    void ImageSetResource(int32_t id, int32_t image_id);

    // Text fields, up-down fields, edit views.

    using TextFilter = std::function<bool(LWindow* window, std::string_view text)>;

    void CreateTextInput(int32_t id, const LEditFlags& flags = {});
    void CreateTextInputAt(int32_t id, const LEditFlags& flags, double x, double y, double width);
    void TextInputSetMaxLength(int32_t id, int32_t characters);
    void TextInputSetPrompt(int32_t id, std::string_view text);
    void SetItemFilter(int32_t id, TextFilter accepts);

    void CreateUpDownAt(int32_t id, const LEditFlags& flags, double x, double y, double width); // its field: id + 1
    void UpDownSetRange(int32_t id, double minimum, double maximum, double step);
    void UpDownSetValue(int32_t id, double value);
    int32_t UpDownGetValue(int32_t id) const; // within the range
    int32_t UpDownGetRawValue(int32_t id) const;
    void UpDownSetCommand(int32_t id, int32_t command); // of any text control: sent when its text changes
    // Whether all numbers that can be changed are within their ranges. The person is led to the first that isn't.
    bool CheckNumbers() const;

    void CreateEditView(int32_t id, const LEditFlags& flags = {});
    void CreateEditViewAt(int32_t id, const LEditFlags& flags, double x, double y, double width, double height);

    // Track bars and progress bars.

    void CreateTrackBar(int32_t id);
    void TrackBarSetRange(int32_t id, int32_t minimum, int32_t maximum);
    void TrackBarSetPos(int32_t id, int32_t position);
    int32_t TrackBarGetPos(int32_t id) const;
    void TrackBarSetKnobThickness(int32_t id, int32_t thickness); // pixels, along the way that the knob goes
    void TrackBarSetCommand(int32_t id, int32_t command);

    void CreateProgressBar(int32_t id);
    void CreateProgressBarAt(int32_t id, double x, double y, double width);
    void ProgressSetPos(int32_t id, double fraction);
    void ProgressSetIndeterminate(int32_t id);
    void ProgressClearIndeterminate(int32_t id);

    // Pull-down lists. A choice sends the list's id, or the command set for it.

    void CreatePullDown(int32_t id);
    platform::View* CreatePullDownAt(int32_t id, double x, double y, double width, double height);
    int32_t PullDownAddItem(int32_t id, std::string_view title);
    int32_t PullDownAddItemWithData(int32_t id, std::string_view title, void* data);
    void PullDownAddItems(int32_t id, std::span<const char* const> titles);
    void PullDownClear(int32_t id);
    int32_t PullDownGetCount(int32_t id) const;
    void PullDownSelect(int32_t id, int32_t index);
    void PullDownSelectText(int32_t id, std::string_view title);
    int32_t PullDownGetSelection(int32_t id) const;
    std::string PullDownGetSelectedText(int32_t id) const;
    int32_t PullDownGetSelectedInt(int32_t id) const;
    std::string PullDownGetItemText(int32_t id, int32_t index) const;
    void* PullDownGetItemData(int32_t id, int32_t index) const;
    int32_t PullDownFindData(int32_t id, void* data) const;
    void PullDownSetCommand(int32_t id, int32_t command);

    // Combo boxes.

    void CreateComboBoxAt(int32_t id, double x, double y, double width);
    void ComboSetExtended(int32_t id, bool extended);
    void ComboSetNumeric(int32_t id);
    void ComboAddItems(int32_t id, std::span<const char* const> texts);
    int32_t ComboAddItemWithData(
        int32_t id, std::string_view text, const LGuiImage& image, const LGuiImage& selected_image, void* data);
    int32_t ComboGetCount(int32_t id) const;
    void* ComboGetItemData(int32_t id, int32_t index) const;
    std::string ComboGetText(int32_t id) const;
    void ComboSetText(int32_t id, std::string_view text);
    int32_t ComboFindText(int32_t id, std::string_view text) const;
    void ComboSelect(int32_t id, int32_t index);
    int32_t ComboGetSelection(int32_t id) const;
    int32_t ComboGetInt(int32_t id) const;
    void ComboSetInt(int32_t id, int32_t value);
    void ComboPasteText(int32_t id, std::string_view text);
    void ComboSelectText(int32_t id, int32_t from, int32_t to);
    void ComboSetCommand(int32_t id, int32_t command); // sent when editing ends

    // Tabs. What lies under them are controls of the window, which it shows and hides.

    void CreateTabView(int32_t id);
    platform::View* CreateTabViewAt(int32_t id, double x, double y, double width, double height);
    void TabInsert(int32_t id, std::string_view title, int32_t index);
    void TabInsertTabs(int32_t id, std::span<const char* const> titles);
    void TabRemove(int32_t id, int32_t index);
    void TabRemoveAll(int32_t id);
    int32_t TabGetCount(int32_t id) const;
    int32_t TabGetCurrent(int32_t id) const;
    void TabSelect(int32_t id, int32_t index);
    std::string TabGetLabel(int32_t id, int32_t index) const;
    void TabSetCommand(int32_t id, int32_t command);

    // Views that the library paints itself.

    platform::View* CreatePaintControlView(int32_t id);
    void CreatePaintControl(int32_t id, const LPaintControlFlags& flags = {});
    platform::View* CreatePaintControlAt(
        int32_t id, double x, double y, double width, double height, const LPaintControlFlags& flags);

    // Tips. A bubble points at a control; positions are pixels of the screen. Nothing shows while the window is hidden.

    void ShowBubbleTip(BubbleTip& tip, int32_t id, std::string_view text);
    void ShowBubbleTip(int32_t id, std::string_view text) { ShowBubbleTip(m_bubble_tip, id, text); } // the window's own
    void HideBubbleTip(BubbleTip& tip);
    void HideBubbleTip() { HideBubbleTip(m_bubble_tip); }
    void HideBubbleTipElsewhere(const platform::View& control); // unless it points at this one
    void SetBubbleTipText(BubbleTip& tip, std::string_view text);
    void ShowBubbleTipAtControl(BubbleTip& tip);
    void ShowControlBubbleTipAt(BubbleTip& tip, int32_t x, int32_t y);
    void ShowBubbleTipAtPixel(BubbleTip& tip, int32_t x, int32_t y);
    void ShowBubbleTipAtPoint(std::string_view text, int32_t x, int32_t y);
    void SetToolTipText(BubbleTip& tip, std::string_view text);
    void ShowToolTipAtPixel(BubbleTip& tip, int32_t x, int32_t y);
    void ShowToolTipAtScreen(BubbleTip& tip, std::string_view text, int32_t x, int32_t y);
    void ShowToolTipAt(BubbleTip& tip, std::string_view text, int32_t x, int32_t y); // client pixels
    void HideToolTip(BubbleTip& tip);
    void SetItemToolTip(int32_t id, std::string_view text, std::span<const LAccelerator> shortcuts);
    void SetItemToolTips(std::span<const LToolTipText> texts, std::span<const LAccelerator> shortcuts);

    // Sent when a volume appears or goes.

    void SetVolumeMountedCommand(int32_t command, bool optical_only);
    void SetVolumeUnmountedCommand(int32_t command, bool optical_only);

private:
    void ButtonSetKey(int32_t id, uint16_t key_code);
    int32_t ButtonRowTop(int32_t y, int32_t height) const;
    int32_t PlaceButtonRow(int32_t help_x, int32_t top, int32_t width, int32_t separator_height);
    int32_t PlaceButtonFromRight(int32_t id, int32_t right, int32_t top, int32_t width);
    std::optional<platform::Font> FontOfItem(int32_t id) const;
    double LineHeight() const; // points, of a static text

    BubbleTip m_bubble_tip;
    int m_radio_group = 0;
};

void LSetViewVisible(platform::View* view, bool show);
void LSetViewEnabled(platform::View* view, bool enable);
bool LIsViewEnabled(const platform::View* view);
void LFocusView(platform::View* view); // brings its window to the keyboard, too
platform::View* LGetKeyWindowFocusView();

// The font of a control as one for painting, in pixels; that of the system for other views.
LGuiFont LGetViewFont(const platform::View* view);
