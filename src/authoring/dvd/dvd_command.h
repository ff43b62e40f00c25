#pragma once

#include <array>
#include <cstdint>

// What a DVD player can be told to do. It only obeys in the right place: these say where a command may stand.
//
// Program chains are counted from 1, those of each menu for themselves. A player's registers keep numbers; the first
// one holds the chapter that a title is to begin with, or 0.
using DvdCommand = std::array<uint8_t, 8>;

namespace dvd {

constexpr DvdCommand kNothing = {};
constexpr DvdCommand kStop = {0x30, 0x01};

// When the disc is inserted, and in its menu.
constexpr DvdCommand PlayTitle(int title)
{
    return {0x30, 0x02, 0, 0, 0, uint8_t(title)};
}
constexpr DvdCommand JumpToTitleMenu(int title)
{
    return {0x30, 0x06, 0, 1, uint8_t(title), 0x83};
}

// There, and in the menu of a title.
constexpr DvdCommand JumpToDiscMenu(int chain)
{
    return {0x30, 0x06, uint8_t(chain >> 8), uint8_t(chain), 0, 0xC0};
}

// In a title.
constexpr DvdCommand CallDiscMenu(int chain)
{
    return {0x30, 0x08, uint8_t(chain >> 8), uint8_t(chain), 0x01, 0xC0};
}

// In the menu of a title: a chapter of that one.
constexpr DvdCommand PlayChapter(int chapter)
{
    return {0x30, 0x05, 0, uint8_t(chapter), 0, 1};
}

// In any menu: another of its chains.
constexpr DvdCommand GoToChain(int chain)
{
    return {0x20, 0x04, 0, 0, 0, 0, uint8_t(chain >> 8), uint8_t(chain)};
}
constexpr DvdCommand NoteChapterAndGoToChain(int chapter, int chain)
{
    return {0x71, 0x04, 0, 1, 0, uint8_t(chapter), uint8_t(chain >> 8), uint8_t(chain)};
}

// Before a title: goes on at a line, counted from 1, unless this chapter was noted.
constexpr DvdCommand SkipUnlessNoted(int chapter, int line)
{
    return {0x00, 0xB1, 0, 1, 0, uint8_t(chapter), 0, uint8_t(line)};
}
constexpr DvdCommand ForgetNoteAndGoToChapter(int chapter)
{
    return {0x71, 0x05, 0, 1, 0, 0, 0, uint8_t(chapter)};
}

// Before a page of a menu: both together light a button.
constexpr DvdCommand NoteButton(int button)
{
    return {0x71, 0, 0, 0x0C, uint8_t(4 * button)};
}
constexpr DvdCommand kLightNotedButton = {0x46, 0, 0, 0, 0, 0x0C};

} // namespace dvd
