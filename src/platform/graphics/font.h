#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The size of the desktop's own texts, in points.
inline constexpr double kSystemFontPoints = 13;

struct FontStyle {
    bool bold = false;
    bool italic = false;
    int weight = 0; // 100 to 900; 0: as bold says

    bool isBold() const { return weight ? weight >= 600 : bold; }

    bool operator==(const FontStyle&) const = default;
};

// A font at a size. One point is one unit of the canvas that it is drawn on. A value, cheap to copy, for any thread.
class Font {
public:
    // The desktop's own font.
    explicit Font(double points = kSystemFontPoints, FontStyle style = {});

    // The font of a family, or the one with this full or PostScript name. Nothing when neither it nor one with the same
    // widths is installed: no other font is put in its place.
    static std::optional<Font> named(std::string_view name, double points, FontStyle style = {});

    // The first font of a font file.
    static std::optional<Font> fromFile(const std::string& path, double points);

    // The name that was asked for, also when a font with the same widths stands in; for the desktop's own font its
    // name.
    const std::string& family() const;
    double points() const;
    FontStyle style() const;

    Font withPoints(double points) const;
    Font withStyle(FontStyle style) const;

    double ascent() const;
    double descent() const;
    double leading() const;
    double lineHeight() const { return ascent() + descent() + leading(); }

    bool operator==(const Font& other) const;

    struct Face;
    explicit Font(std::shared_ptr<const Face> face) : m_face(std::move(face)) {}
    const Face& face() const { return *m_face; }

private:
    std::shared_ptr<const Face> m_face;
};

} // namespace platform
