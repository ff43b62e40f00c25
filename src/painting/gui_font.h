#pragma once

#include "painting/pixels.h"
#include "platform/graphics/font.h"

#include <optional>
#include <string>
#include <string_view>

// Fonts are asked for by the height of a line of the system font. That relation is fixed: what is burned on a disc must
// not depend on the desktop.
inline constexpr double LGuiFontPixelsPerPoint = 17.0 / 13;

constexpr double LGuiFontHeightToPoints(int32_t height)
{
    return height / LGuiFontPixelsPerPoint;
}

constexpr int32_t LGuiFontPointsToHeight(double points)
{
    return int32_t(points * LGuiFontPixelsPerPoint + 0.5);
}

constexpr int32_t LGetSystemFontHeight()
{
    return LGuiFontPointsToHeight(platform::kSystemFontPoints);
}

struct LFontStyle {
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    int weight = 0; // 100 to 900; 0: as bold says
};

// What is to differ from another font's style.
struct LFontStyleChange {
    std::optional<bool> bold = {};
    std::optional<bool> italic = {};
    std::optional<bool> underline = {};
    std::optional<bool> strikeOut = {};
};

// A font with the lines that are drawn with its letters. Where a face is empty or not installed, the desktop's own font
// takes its place; GetFamilyName goes on telling the name that was asked for, so that a project keeps it.
class LGuiFont {
public:
    LGuiFont() = default; // no font
    explicit LGuiFont(const platform::Font& font) : m_font(font) {}

    void CreateFont(std::string_view face, const LFontStyle& style, double points);
    void Create(int32_t height, const LFontStyle& style = {}, std::string_view face = {});

    // The style of another font with changes, at its size times the factor.
    void CreateFrom(
        const LGuiFont& font, std::string_view face, const LFontStyleChange& change = {}, double factor = 1);

    // The family and size of another font, with some extra height.
    void CreateControlFamily(const LGuiFont& font, int32_t extra_height = 0, bool bold = false, bool underline = false);

    // For painting in pixels, with so many in a point. The size is the system font's, times the factor or with some
    // extra height.
    void CreateScaled(double scale, std::string_view face, const LFontStyleChange& change = {}, double factor = 1);
    void CreateSystemFont(double scale, int32_t extra_height = 0, bool bold = false, bool underline = false);

    // The first font of a font file. False, and no change, when there is none.
    bool LoadFromFile(const std::string& path);

    bool IsEmpty() const { return !m_font; }
    bool IsSystemFont() const { return m_system_font; }
    bool IsBold() const { return m_font && m_font->style().isBold(); }
    bool IsItalic() const { return m_font && m_font->style().italic; }
    bool IsUnderline() const { return m_underline; }
    bool IsStrikeOut() const { return m_strike_out; }
    std::string GetFamilyName() const;
    int32_t GetHeight() const;

    void SetHeight(int32_t height); // the sign doesn't matter
    void SetFamily(std::string_view name);
    void SetBold(bool bold);
    void SetItalic(bool italic);
    void SetUnderline(bool underline) { m_underline = underline; }

    // The size of a text on one line, or of its first characters.
    LPixelSize MeasureText(std::string_view text, int32_t length = -1) const;

    // The font itself; the desktop's when there is none.
    platform::Font Native() const { return m_font.value_or(platform::Font()); }

private:
    std::optional<platform::Font> m_font;
    std::string m_asked_name; // when the desktop's font stands in
    bool m_system_font = true;
    bool m_underline = false;
    bool m_strike_out = false;
};
