// The texts of a window's controls, and how much room they take.

#include "controls/button.h"
#include "controls/edit_view.h"
#include "controls/number_text.h"
#include "painting/gui_font.h"
#include "platform/graphics/text_layout.h"
#include "platform/ui/label.h"
#include "platform/ui/pull_down.h"
#include "platform/ui/window.h"
#include "windows/content_view.h"
#include "windows/screens.h"
#include "windows/scroll_view.h"
#include "windows/window_controls.h"

#include <algorithm>
#include <cmath>
#include <optional>

using platform::Control;
using platform::Font;
using platform::Label;
using platform::TextEditing;
using platform::TextField;
using platform::TextView;
using platform::View;

namespace {

// What a label shows or the user has typed.
std::string TextOf(const View* view)
{
    // A null view fails all the casts and so gives an empty text.
    if (const auto* const text = dynamic_cast<const TextView*>(view))
        return text->text();
    if (const auto* const field = dynamic_cast<const TextField*>(view))
        return field->text();
    const auto* const label = dynamic_cast<const Label*>(view);
    return label ? label->text() : std::string();
}

// Goes further than TextOf: a pull-down gives the title of its selected entry and a button its
// title. The measuring methods for content use it, so that they measure what the control shows at
// the moment.
std::string ContentOf(const View* view)
{
    if (const auto* const list = dynamic_cast<const platform::PullDown*>(view))
        return list->itemTitle(list->selectedIndex());
    const auto* const button = dynamic_cast<const platform::Button*>(view);
    return button ? button->title() : TextOf(view);
}

} // namespace

// The text goes to the first kind that fits; an id without a view, or with a view of another kind,
// changes nothing.
void LWindowControls::SetItemText(int32_t id, std::string_view text)
{
    View* const view = GetItem(id);
    if (auto* const editor = dynamic_cast<TextView*>(view))
        editor->setText(std::string(text));
    else if (auto* const field = dynamic_cast<TextField*>(view))
        field->setText(std::string(text));
    else if (auto* const label = dynamic_cast<Label*>(view))
        label->setText(std::string(text));
}

std::string LWindowControls::GetItemText(int32_t id) const
{
    return TextOf(GetItem(id));
}

int32_t LWindowControls::GetItemInt(int32_t id) const
{
    return LTextToInt(GetItemText(id));
}

TextEditing* LWindowControls::GetFieldEditorOfItem(int32_t id) const
{
    auto* const field = FindItem<TextField>(id);
    // There is an editor only while the field is being edited. The caller gets a plain pointer
    // that keeps nothing alive, so it is to be used at once and not stored.
    return field && field->isEditing() ? field->editor().get() : nullptr;
}

// A text field is edited through its editor, other controls directly if they are TextEditing
// themselves. Null for a field that is not being edited, which makes the selection methods below
// do nothing.
static TextEditing* EditedText(const LWindowControls& window, int32_t id)
{
    return window.FindItem<TextField>(id) ? window.GetFieldEditorOfItem(id) : window.FindItem<TextEditing>(id);
}

void LWindowControls::SetItemTextSelection(int32_t id, int32_t first, int32_t last)
{
    // The last position is included, while select takes a start and a length: 2 to 4 becomes a
    // length of 3, and 5 to 4 a length of 0. The sum is done in 64 bits because 0 to INT32_MAX
    // would overflow 32; it is then cut to INT32_MAX.
    if (TextEditing* const text = EditedText(*this, id))
        text->select(first, int32_t(std::clamp<int64_t>(int64_t(last) - first + 1, 0, INT32_MAX)));
}

void LWindowControls::SelectAllItemText(int32_t id)
{
    if (TextEditing* const text = EditedText(*this, id))
        text->selectAll();
}

std::string LWindowControls::GetItemCaption(int32_t id) const
{
    const auto* const label = FindItem<Label>(id);
    return label ? label->text() : GetButtonCaption(id);
}

std::string LWindowControls::GetButtonCaption(int32_t id) const
{
    const auto* const button = FindItem<LButton>(id);
    return button ? button->title() : std::string();
}

// The system font for an id below 1; nothing for a control without a font.
std::optional<Font> LWindowControls::FontOfItem(int32_t id) const
{
    if (id < 1)
        return Font();
    const auto* const control = dynamic_cast<const Control*>(GetControlView(id));
    return control ? std::optional(control->font()) : std::nullopt;
}

int32_t LWindowControls::MeasureText(std::string_view text) const
{
    // Id 0 stands for the system font in FontOfItem, so no control is needed.
    return MeasureItemText(0, text);
}

int32_t LWindowControls::MeasureItemText(int32_t id, std::string_view text) const
{
    const std::optional<Font> font = FontOfItem(id);
    // Text is measured in points and returned in pixels, rounded up so that the last character
    // still fits: 40.3 points at scale 2 are 80.6, so 81.
    return font && !text.empty() ? int32_t(std::ceil(platform::measureText(text, *font).width * GetScaleFactor())) : 0;
}

int32_t LWindowControls::GetItemTextWidth(int32_t id) const
{
    return MeasureItemText(id, GetItemCaption(id));
}

int32_t LWindowControls::GetItemContentWidth(int32_t id) const
{
    return MeasureItemText(id, ContentOf(GetControlView(id)));
}

int32_t LWindowControls::MeasureTextHeight(std::string_view text, int32_t width) const
{
    return MeasureItemTextHeight(0, text, width);
}

int32_t LWindowControls::MeasureItemTextHeight(int32_t id, std::string_view text, int32_t width) const
{
    const std::optional<Font> font = FontOfItem(id);
    const double scale = GetScaleFactor();
    // The width comes in pixels, but the layout works in points, so it is divided before and the
    // height multiplied after. At scale 2, 300 pixels break the lines at 150 points, and a height
    // of 33.5 points returns 67 pixels.
    return font ? int32_t(std::ceil(Label::heightOf(std::string(text), *font, width / scale) * scale)) : 0;
}

int32_t LWindowControls::GetItemCaptionHeight(int32_t id, int32_t width) const
{
    return MeasureItemTextHeight(id, GetItemCaption(id), width);
}

int32_t LWindowControls::MeasureItemContentHeight(int32_t id, int32_t width) const
{
    return MeasureItemTextHeight(id, ContentOf(GetControlView(id)), width);
}

int32_t LWindowControls::GetPushButtonWidth(std::string_view title) const
{
    // This button is made only to be asked for its size and goes away on return. The width is
    // rounded to whole points before it is scaled: 80.4 points at scale 2 give 160, not 161.
    const auto button = std::make_shared<LButton>(platform::Rect(), 0, title);
    return int32_t(std::round(button->preferredSize().width) * GetScaleFactor());
}

LPixelSize LWindowControls::GetCommandLinkSize(int32_t id) const
{
    const auto* const link = FindItem<LButton>(id);
    // Buttons of other types give an empty size, just as a missing one does.
    if (!link || link->type() != LButton::Type::CommandLink)
        return {};
    const platform::Size size = link->preferredSize();
    const double scale = GetScaleFactor();
    return {int32_t(std::ceil(size.width * scale)), int32_t(std::ceil(size.height * scale))};
}

LFontMetrics LWindowControls::GetItemFontMetrics(int32_t id) const
{
    const std::optional<Font> font = FontOfItem(id);
    if (!font)
        return {};
    const double scale = GetScaleFactor();
    // Both parts are rounded up on their own, so their sum can exceed the rounded height: 11.2 and
    // 2.3 points at scale 2 give 23 and 5, together 28, though 13.5 points are 27 pixels.
    return {int32_t(std::ceil(font->ascent() * scale)), int32_t(std::ceil(font->descent() * scale))};
}

LGuiFont LWindowControls::CreateScaledFont(const LFontStyleChange& change, double factor) const
{
    LGuiFont font;
    font.CreateScaled(GetScaleFactor(), {}, change, factor);
    return font;
}

void LWindowControls::SetItemFont(View* view, const LGuiFont& font)
{
    // The scroll view is only the frame around the text; the font belongs to the view inside.
    if (const auto* const scroll_view = dynamic_cast<const LNativeScrollView*>(view))
        view = scroll_view->documentView();
    auto* const control = dynamic_cast<Control*>(view);
    if (!control || font.IsEmpty())
        return;
    const Font native = font.Native();
    // An LGuiFont is sized in pixels and a control's font in points, so the size is divided by the
    // scale: 26 becomes 13 at scale 2. LGetViewFont goes the other way.
    control->setFont(native.withPoints(native.points() / GetScaleFactor()), font.IsUnderline(), font.IsStrikeOut());
}

LGuiFont LGetViewFont(const View* view)
{
    if (const auto* const scroll_view = dynamic_cast<const LNativeScrollView*>(view))
        view = scroll_view->documentView();
    const auto* const control = dynamic_cast<const Control*>(view);
    // A view that is no control gives the system font, without underline or strike-out.
    const Font font = control ? control->font() : Font();
    const double pixels = font.points() * LGetViewBackingScale(view);
    LGuiFont result;
    result.CreateFont(font.family(),
        {.bold = font.style().bold,
            .italic = font.style().italic,
            .underline = control && control->isUnderlined(),
            .strikeOut = control && control->isStruckOut(),
            .weight = font.style().weight},
        pixels);
    return result;
}
