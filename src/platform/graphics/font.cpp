/*
 * Builds fonts as shared, unchanging faces, each holding what was asked for, the family really
 * used and a font prepared for layout. Names are resolved by findInstalledFont and files by
 * loadFontFile; both then go through makeFace, as do withPoints and withStyle, which make a new
 * face instead of changing one. Measurements are taken at the layout size and divided by the
 * layout scale to get back to the size asked for.
 */
#include "platform/graphics/font_qt.h"
#include "platform/graphics/installed_fonts.h"

#include <QFile>
#include <QFontDatabase>
#include <QFontMetricsF>
#include <QGuiApplication>
#include <QImage>
#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

namespace platform {

struct Font::Face {
    std::string asked_name;
    QString family;
    double points;
    FontStyle style;
    LayoutFont layout;
};

namespace {

// So 13 points become 9.75 for Qt, which are 13 pixels at 96 dpi.
constexpr double kPointsToQt = 72.0 / 96; // what Qt calls a point is a 72nd of an inch, ours is a 96th

QFont sized(const QString& family, double points, FontStyle style)
{
    QFont font(family);
    font.setPointSizeF(points * kPointsToQt);
    font.setWeight(
        style.weight ? QFont::Weight(std::clamp(style.weight, 1, 1000)) : (style.bold ? QFont::Bold : QFont::Normal));
    font.setItalic(style.italic);
    // Widths don't depend on the desktop's settings, and grow evenly with the size.
    font.setHintingPreference(QFont::PreferVerticalHinting);
    return font;
}

// Every face is made here, so that the layout font always agrees with the other fields. The
// one-pixel image only lends its resolution to the QFont, which keeps layouts independent of the
// screen.
std::shared_ptr<const Font::Face> makeFace(
    const std::string& asked_name, const QString& family, double points, FontStyle style)
{
    static const QImage device = [] {
        QImage image(1, 1, QImage::Format_ARGB32_Premultiplied);
        image.setDotsPerMeterX(3780); // 96 dpi
        image.setDotsPerMeterY(3780);
        return image;
    }();
    // Keeps the division below away from zero and negative sizes.
    points = std::max(points, 0.001);
    // For 13.4 points the layout uses 13 and a scale of about 0.97. Tiny sizes would lose too much
    // to rounding, so 2 points are laid out at 64 with a scale of 32.
    const double layout_points = points < 4 ? 64 : std::round(points);
    const LayoutFont layout{QFont(sized(family, layout_points, style), &device), layout_points / points};
    return std::make_shared<Font::Face>(Font::Face{asked_name, family, points, style, layout});
}

// The lock is held throughout, so that a file is registered with Qt once even when threads ask
// together. Failures are not stored and are tried again next time. Since forgetMissingFonts takes
// its own lock inside this one, code under that lock must not call back here.
std::optional<InstalledFont> loadFontFile(const std::string& path)
{
    static std::mutex mutex;
    static std::map<std::string, InstalledFont> loaded;
    const std::lock_guard lock(mutex);
    if (const auto known = loaded.find(path); known != loaded.end())
        return known->second;
    const auto font = readFontFile(path);
    if (!font || QFontDatabase::addApplicationFont(QFile::decodeName(path.c_str())) < 0)
        return std::nullopt;
    // A name looked up in vain before may be answered by the font just added.
    forgetMissingFonts();
    return loaded[path] = *font;
}

} // namespace

Font::Font(double points, FontStyle style)
{
    const QString family = QGuiApplication::font().family();
    m_face = makeFace(family.toStdString(), family, points, style);
}

std::optional<Font> Font::named(std::string_view name, double points, FontStyle style)
{
    const std::string asked(name);
    const auto found = findInstalledFont(asked);
    if (!found)
        return std::nullopt;
    // A full name can mean one face of a family, say of weight 300. Only the family goes to Qt, so
    // the weight must travel in the style; a weight or bold from the caller wins.
    if (style.weight == 0 && !style.bold && found->weight != 400)
        style.weight = found->weight;
    style.italic |= found->italic;
    return Font(makeFace(asked, QString::fromStdString(found->family), points, style));
}

std::optional<Font> Font::fromFile(const std::string& path, double points)
{
    const std::optional<InstalledFont> font = loadFontFile(path);
    if (!font)
        return std::nullopt;
    // Regular becomes 0, the value of a default style, so that it compares equal to one.
    const FontStyle style = {.italic = font->italic, .weight = font->weight == 400 ? 0 : font->weight};
    return Font(makeFace(font->family, QString::fromStdString(font->family), points, style));
}

const std::string& Font::family() const
{
    return m_face->asked_name;
}
double Font::points() const
{
    return m_face->points;
}
FontStyle Font::style() const
{
    return m_face->style;
}

Font Font::withPoints(double points) const
{
    return Font(makeFace(m_face->asked_name, m_face->family, points, m_face->style));
}

Font Font::withStyle(FontStyle style) const
{
    return Font(makeFace(m_face->asked_name, m_face->family, m_face->points, style));
}

// With a scale of 32, a measured ascent of 58 comes back as 1.8125 points.
double Font::ascent() const
{
    return QFontMetricsF(m_face->layout.font).ascent() / m_face->layout.scale;
}
double Font::descent() const
{
    return QFontMetricsF(m_face->layout.font).descent() / m_face->layout.scale;
}
double Font::leading() const
{
    return QFontMetricsF(m_face->layout.font).leading() / m_face->layout.scale;
}

bool Font::operator==(const Font& other) const
{
    return m_face->family == other.m_face->family && m_face->asked_name == other.m_face->asked_name &&
           m_face->points == other.m_face->points && m_face->style == other.m_face->style;
}

const LayoutFont& layoutFont(const Font& font)
{
    return font.face().layout;
}

// Takes the exact points and no 96 dpi device, leaving the resolution to Qt.
QFont widgetFont(const Font& font)
{
    return sized(font.face().family, font.points(), font.style());
}

} // namespace platform
