#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Conversions between our UTF-8 and the other encodings of discs, tags and old files.
// What is no valid character becomes U+FFFD; the text around it stays.
std::u32string LUTF8ToUTF32(std::string_view text);
std::string LUTF32ToUTF8(std::u32string_view text);
std::u16string LUTF8ToUTF16(std::string_view text);
std::string LUTF16ToUTF8(std::u16string_view text);
std::string LLatin1ToUTF8(std::string_view text);
std::string LUTF8ToLatin1(std::string_view text);
std::string LUTF8ToNearestLatin1(std::string_view text); // what it lacks becomes what looks most like it, or "?"
std::string LWindows1252ToUTF8(std::string_view text);

// Of text that doesn't tell its encoding: UTF-8 if it can be that, else what Windows programs write.
std::string LAnyToUTF8(std::string_view text);

// Converts as far as the input is valid; empty when one of the character sets is unknown.
std::string LIconvConvert(std::string_view text, const char* to, const char* from);

// False when the Windows code page is unknown; out is empty then, and also when the text isn't valid in it.
bool LCodePageToUTF8(int code_page, std::string_view text, std::string& out);

// Names of disc structures as big-endian units, at most unit_count of them; returns how many the text has taken. Blanks
// fill the rest of the field; a closing zero follows the text directly and may lie behind the field.
enum class LNameEnd { Blanks, Zero };
size_t LUTF16ToBigEndian(std::u16string_view text, uint8_t* out, size_t unit_count, LNameEnd end = LNameEnd::Blanks);

bool LIsValidUTF8(std::string_view text);
size_t LUTF8CharCount(std::string_view text);
// Bytes taken by the first char_count characters.
size_t LUTF8ByteCount(std::string_view text, size_t char_count);
// The longest beginning of text that fits into byte_count bytes and ends with a whole character.
std::string_view LCutUTF8(std::string_view text, size_t byte_count);
// Copies as much of text into a field of this size, with a closing zero; returns the length.
size_t LCopyUTF8(char* out, std::string_view text, size_t size);
