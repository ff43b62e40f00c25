/*
 * Adapts the platform's text view to the edit flags and commands of a window. The flags are
 * translated once, at construction; afterwards changes and the end of editing are sent to the
 * owner window as separate commands.
 */
#include "controls/edit_view.h"

#include "controls/alignment.h"
#include "foundation/system/open_url.h"
#include "platform/ui/window.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"


namespace {

constexpr int kLongestLine = 32767;

platform::TextView::Options ToOptions(const LEditFlags& flags)
{
    // Links are looked for in rich text alone, and lower case wins if both cases are asked for.
    return {
        .readOnly = flags.readOnly,
        .rich = flags.richText,
        .findsLinks = flags.richText && flags.detectLinks,
        .letterCase = flags.lowerCase   ? platform::LetterCase::Lower
                      : flags.upperCase ? platform::LetterCase::Upper
                                        : platform::LetterCase::AsTyped,
        .singleLine = flags.singleLine,
        .horizontalScroller = flags.horizontalScroller,
        .verticalScroller = flags.verticalScroller,
        .bordered = flags.border,
    };
}

std::string Digits(std::string text)
{
    // Drops everything but the digits, so pasting -12.5 leaves 125.
    std::erase_if(text, [](char character) { return character < '0' || character > '9'; });
    return text;
}

} // namespace

LEditView::LEditView(const platform::Rect& frame, const LEditFlags& flags) : TextView(frame, ToOptions(flags))
{
    setAlignment(LToPlatform(flags.align));
    if (flags.singleLine)
        setMaximumLength(kLongestLine);
    if (flags.numbersOnly)
        setInputRule(Digits);
}

void LEditView::setText(const std::string& text)
{
    const std::string before = this->text();
    if (text == before)
        return;
    TextView::setText(text);
    // Compares what the view holds now, not what was passed in, since the view may have altered
    // the text.
    if (this->text() != before) // line ends may have been all that was new
        didChangeText();
}

void LEditView::didChangeText()
{
    // A plain text that the program sets while the keyboard is elsewhere sends nothing, so a
    // handler is not called for the program's own filling of the field.
    if (isRichText() || (window() && window()->firstResponder() == this))
        sendCommandWithKey(*this, LCommandKeyTextChange, LGetOwnerWindow(this));
}

void LEditView::didEndEditing()
{
    sendCommandWithKey(*this, LCommandKeyEditEnd, LGetOwnerWindow(this));
}

void LEditView::didClickLink(const std::string& address)
{
    LOpenURL(address);
}
