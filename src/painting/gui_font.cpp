/*
 * Makes fonts from a face, a style and a size in points, changes them and measures text. The
 * functions that create a font, and SetFamily, end in CreateFont, which replaces the font and all
 * that is kept beside it. The other setters here derive a new native font and leave the rest as it
 * is, or do nothing when there is no font.
 */
#include "painting/gui_font.h"

#include "platform/graphics/text_layout.h"

#include <cmath>
#include <cstdlib>

void LGuiFont::CreateFont(std::string_view face, const LFontStyle& style, double points)
{
    const platform::FontStyle native{style.bold, style.italic, style.weight};
    const auto named = face.empty() ? std::nullopt : platform::Font::named(face, points, native);
    m_font = named ? *named : platform::Font(points, native);
    m_system_font = !named;
    // Empty for an installed face and for no face at all; GetFamilyName then asks the font itself.
    m_asked_name = named ? "" : face;
    m_underline = style.underline;
    m_strike_out = style.strikeOut;
}

void LGuiFont::Create(int32_t height, const LFontStyle& style, std::string_view face)
{
    CreateFont(face, style, LGuiFontHeightToPoints(height));
}

void LGuiFont::CreateFrom(const LGuiFont& font, std::string_view face, const LFontStyleChange& change, double factor)
{
    // The weight stays 0, so only bold or not bold is taken over from the other font.
    const LFontStyle style{
        .bold = change.bold.value_or(font.IsBold()),
        .italic = change.italic.value_or(font.IsItalic()),
        .underline = change.underline.value_or(font.IsUnderline()),
        .strikeOut = change.strikeOut.value_or(font.IsStrikeOut()),
    };
    CreateFont(face, style, font.Native().points() * factor);
}

void LGuiFont::CreateControlFamily(const LGuiFont& font, int32_t extra_height, bool bold, bool underline)
{
    CreateFont(font.GetFamilyName(), {.bold = bold, .underline = underline},
        font.Native().points() + LGuiFontHeightToPoints(extra_height));
}

void LGuiFont::CreateScaled(double scale, std::string_view face, const LFontStyleChange& change, double factor)
{
    // An empty font stands for the desktop's here, as Native gives that one.
    CreateFrom({}, face, change, factor * scale);
}

void LGuiFont::CreateSystemFont(double scale, int32_t extra_height, bool bold, bool underline)
{
    // The extra height isn't scaled: 17 pixels more are 13 points more at any scale.
    const double points = platform::kSystemFontPoints * scale + LGuiFontHeightToPoints(extra_height);
    CreateFont({}, {.bold = bold, .underline = underline}, points);
}

bool LGuiFont::LoadFromFile(const std::string& path)
{
    // 12 points until SetHeight says otherwise.
    const auto font = platform::Font::fromFile(path, 12);
    if (!font)
        return false;
    m_font = font;
    m_system_font = false;
    m_asked_name.clear();
    return true;
}

std::string LGuiFont::GetFamilyName() const
{
    if (!m_font)
        return {};
    return m_asked_name.empty() ? m_font->family() : m_asked_name;
}

int32_t LGuiFont::GetHeight() const
{
    return m_font ? LGuiFontPointsToHeight(m_font->points()) : 0;
}

void LGuiFont::SetHeight(int32_t height)
{
    if (m_font)
        m_font = m_font->withPoints(LGuiFontHeightToPoints(std::abs(height)));
}

void LGuiFont::SetFamily(std::string_view name)
{
    if (!m_font || name.empty())
        return;
    const platform::FontStyle style = m_font->style();
    CreateFont(name, {style.bold, style.italic, m_underline, m_strike_out, style.weight}, m_font->points());
}

void LGuiFont::SetBold(bool bold)
{
    // The new style names no weight, so a font that already is as bold as asked is left alone and
    // keeps its own.
    if (m_font && bold != IsBold())
        m_font = m_font->withStyle({.bold = bold, .italic = IsItalic()});
}

void LGuiFont::SetItalic(bool italic)
{
    if (!m_font)
        return;
    platform::FontStyle style = m_font->style();
    style.italic = italic;
    m_font = m_font->withStyle(style);
}

LPixelSize LGuiFont::MeasureText(std::string_view text, int32_t length) const
{
    std::string one_line;
    for (const char character : text) {
        const bool begins_character = (character & 0xC0) != 0x80;
        // Counts the first bytes of UTF-8 characters, so that none is cut in two. Line breaks
        // count as well, though they are left out: of a, line break, b the first two give just a.
        // A negative length takes all.
        if (begins_character && length >= 0 && length-- == 0)
            break;
        if (character != '\r' && character != '\n')
            one_line += character;
    }
    if (one_line.empty())
        return {};
    const platform::Size size = platform::measureText(one_line, Native());
    return {int32_t(std::ceil(size.width)), int32_t(std::ceil(size.height))};
}
