#include "controls/edit_view.h"

#include "controls/alignment.h"
#include "foundation/texts/text_utilities.h"
#include "windows/command_routing.h"
#include "windows/content_view.h"

#include <algorithm>

namespace {

constexpr int kLongestLine = 32767;

platform::TextView::Options ToOptions(const LEditFlags& flags)
{
    return {
        .readOnly = flags.readOnly,
        .rich = flags.richText,
        .singleLine = flags.singleLine,
        .horizontalScroller = flags.horizontalScroller,
        .verticalScroller = flags.verticalScroller,
        .bordered = flags.border,
    };
}

std::string Digits(std::string text)
{
    std::erase_if(text, [](char character) { return character < '0' || character > '9'; });
    return text;
}

std::string UpperCase(std::string text)
{
    for (char& character : text)
        if (character >= 'a' && character <= 'z')
            character += 'A' - 'a';
    return text;
}

} // namespace

LCocoaEditViewImpl::LCocoaEditViewImpl(const platform::Rect& frame, const LEditFlags& flags)
    : TextView(frame, ToOptions(flags))
{
    setAlignment(LToPlatform(flags.align));
    if (flags.singleLine)
        setMaximumLength(kLongestLine);
    if (flags.numbersOnly)
        setInputRule(Digits);
    else if (flags.lowerCase)
        setInputRule([](const std::string& typed) { return LStrToLower(typed); });
    else if (flags.upperCase)
        setInputRule(UpperCase);
}

void LCocoaEditViewImpl::didChangeText()
{
    sendCommandWithKey(*this, LCommandKeyTextChange, LGetOwnerWindow(this));
}

void LCocoaEditViewImpl::didEndEditing()
{
    sendCommandWithKey(*this, LCommandKeyEditEnd, LGetOwnerWindow(this));
}
