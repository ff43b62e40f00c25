#pragma once

namespace platform {

// A to Z in names, options and keys. The C library follows the language, and in Turkish "I" isn't the capital of "i".
template<class Character>
constexpr Character smallLetter(Character c)
{
    return c >= 'A' && c <= 'Z' ? Character(c + 32) : c;
}

template<class Character>
constexpr Character capitalLetter(Character c)
{
    return c >= 'a' && c <= 'z' ? Character(c - 32) : c;
}

} // namespace platform
