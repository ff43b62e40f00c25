/*
 * Breaks a text into lines with QTextLayout and then measures it, draws it or turns it into
 * outlines, all from that one layout. The constructor of Lines does the work: breakLines sets
 * where lines end and how high they lie, dots are put in before it or, for text that wraps, after
 * a first pass, and placeLines comes last. Inside, lengths are in the units of layoutFont's scale;
 * size, draw and outline divide by it on the way out.
 */
#include "platform/graphics/text_layout.h"
#include "platform/graphics/canvas_qt.h"
#include "platform/graphics/font_qt.h"

#include <QFontMetricsF>
#include <QGlyphRun>
#include <QPainterPath>
#include <QRawFont>
#include <QTextLayout>
#include <algorithm>
#include <cmath>

namespace platform {

namespace {

constexpr double kEndless = 1e7; // Qt's own limit for the width of a line is a little above
constexpr double kRounding = 0.01;

QString withLineSeparators(std::string_view text)
{
    QString result = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size()));
    // Must come first, or each pair would count as two ends of line and "a\r\nb" would have three
    // lines, not two.
    result.replace("\r\n", "\n");
    for (const char16_t end : {u'\n', u'\r', char16_t(QChar::ParagraphSeparator)})
        result.replace(QChar(end), QChar(QChar::LineSeparator));
    return result;
}

QColor toQt(Color color)
{
    return QColor(color.red, color.green, color.blue, color.alpha);
}

Path fromQt(const QPainterPath& path)
{
    const auto point = [&path](int i) { return Point{path.elementAt(i).x, path.elementAt(i).y}; };
    Path result;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo()) {
            result.moveTo(point(i));
        } else if (element.isLineTo()) {
            result.lineTo(point(i));
        } else {
            // Qt stores a curve as three elements in a row: both control points, then the end.
            result.curveTo(point(i), point(i + 1), point(i + 2));
            i += 2;
        }
    }
    return result;
}

} // namespace

struct TextLayout::Lines {
    Lines(std::string_view text, const Font& font, const TextBox& box);

    void breakLines(int unbroken_from);
    QTextOption::WrapMode wrapMode(const QTextLine& line, int unbroken_from) const;
    bool isLastThatFits(double top) const;
    QString elided(const QString& line) const;
    void endInEllipsis();
    void placeLines();
    QPainterPath letters() const;
    std::vector<QRectF> rules(bool underline, bool strike_out) const;
    void drawLetters(QPainter& painter, const TextColors& colors) const;
    void drawRules(QPainter& painter, const TextColors& colors) const;
    double lineWidth() const { return box.width + kRounding; } // enough for a text that was measured to be that wide
    bool endsInDots() const { return box.lineEnd == LineEnd::Ellipsis || box.lineEnd == LineEnd::MiddleEllipsis; }
    bool isClipped() const { return !endsInDots() && widest > box.width; }

    // The order of these members matters: line_height and layout are made from font, so it has to
    // come before them.
    double scale;
    QFont font;
    double line_height;
    TextBox box; // scaled, as everything here
    QTextLayout layout;
    double widest = 0;
    double height = 0;
};

TextLayout::Lines::Lines(std::string_view text, const Font& asked, const TextBox& asked_box)
    : scale(layoutFont(asked).scale)
    , font(layoutFont(asked).font)
    , line_height(QFontMetricsF(font).lineSpacing())
    , box(asked_box)
    , layout(withLineSeparators(text), font)
{
    // An unlimited width becomes kEndless here, and placeLines recognises it by that value.
    box.width = std::min(box.width * scale, kEndless);
    box.height *= scale;
    // box.linePitch itself isn't scaled; from here on it just tells whether a pitch was asked for.
    if (box.linePitch > 0)
        line_height = box.linePitch * scale;
    if (!box.wrap && endsInDots()) {
        QStringList lines = layout.text().split(QChar::LineSeparator);
        for (QString& line : lines)
            line = elided(line);
        layout.setText(lines.join(QChar::LineSeparator));
    }
    // The number says where unbroken lines begin: at the end of the text if it wraps, at its start
    // if it doesn't.
    breakLines(box.wrap ? layout.text().size() : 0);
    if (box.wrap && endsInDots())
        endInEllipsis();
    placeLines();
}

// Lines that begin at the given character or after it only end where the text has an end of line.
void TextLayout::Lines::breakLines(int unbroken_from)
{
    height = 0;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLeadingIncluded(true);
        // The position comes first because wrapMode reads line.y(), and the wrap mode comes before
        // the width because setLineWidth is what breaks the line.
        line.setPosition({0, height});
        QTextOption option;
        option.setWrapMode(wrapMode(line, unbroken_from));
        layout.setTextOption(option);
        line.setLineWidth(option.wrapMode() == QTextOption::ManualWrap ? kEndless : lineWidth());
        height += box.linePitch > 0 ? line_height : line.height();
    }
    layout.endLayout();
}

// Picks how one line is broken. Only the last line that fits follows box.lineEnd; with Clip it
// runs on to the next end of line in the text. The others break between words, or inside a word
// that is wider than the box.
QTextOption::WrapMode TextLayout::Lines::wrapMode(const QTextLine& line, int unbroken_from) const
{
    if (line.textStart() >= unbroken_from)
        return QTextOption::ManualWrap;
    if (isLastThatFits(line.y()) && box.lineEnd == LineEnd::Character)
        return QTextOption::WrapAnywhere;
    if (isLastThatFits(line.y()) && box.lineEnd == LineEnd::Clip)
        return QTextOption::ManualWrap;
    return QTextOption::WrapAtWordBoundaryOrAnywhere;
}

// The first line counts as fitting always.
bool TextLayout::Lines::isLastThatFits(double top) const
{
    const auto fits = [&](double bottom) { return bottom <= box.height + kRounding; };
    // With a height of 50 and lines of 20, the line at 0 isn't the last, as 40 still fits; the
    // line at 20 is, as 40 fits and 60 doesn't. With an unlimited height no line is the last.
    return (top == 0 || fits(top + line_height)) && !fits(top + 2 * line_height);
}

QString TextLayout::Lines::elided(const QString& line) const
{
    const auto where = box.lineEnd == LineEnd::MiddleEllipsis ? Qt::ElideMiddle : Qt::ElideRight;
    return QFontMetricsF(font).elidedText(line, where, lineWidth());
}

// Looks for the last line that fits while others follow it, shortens the text from there and
// breaks it again. The lines before it come out as they were, since their text is the same. If no
// line follows, nothing has to be left out.
void TextLayout::Lines::endInEllipsis()
{
    for (int i = 0; i + 1 < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        if (!isLastThatFits(line.y()))
            continue;
        const QString text = layout.text();
        const int start = line.textStart();
        const QString rest = text.sliced(start);
        const qsizetype end = rest.indexOf(QChar::LineSeparator);
        // Where the text has an end of line, the dots are added by hand, since what stands before
        // it may fit and would be left whole: "ab" with "cd" below it becomes "ab…".
        layout.setText(text.first(start) + elided(end < 0 ? rest : rest.first(end) + u'…'));
        breakLines(start);
        return;
    }
}

void TextLayout::Lines::placeLines()
{
    for (int i = 0; i < layout.lineCount(); ++i)
        widest = std::max(widest, layout.lineAt(i).naturalTextWidth());

    double part = 0; // of the free width that goes to the left
    if (box.alignment == TextAlignment::Center)
        part = 0.5;
    else if (box.alignment == TextAlignment::Right ||
             (box.alignment == TextAlignment::Natural && layout.text().isRightToLeft()))
        part = 1;
    // Without a limit the widest line takes the place of the box, and the shorter ones are aligned
    // to it.
    const double width = box.width < kEndless ? box.width : widest;
    const QFontMetricsF metrics(font);
    for (int i = 0; i < layout.lineCount(); ++i) {
        QTextLine line = layout.lineAt(i);
        double y = line.y();
        // With a pitch of 30, a spacing of 20 and an ascent of 15, the base line lies 5 + 15 = 20
        // below the top, whatever the ascent of this line, which is taken off again.
        if (box.linePitch > 0) // other fonts may stand in for some letters: the base lines keep their distance
            y += (line_height - metrics.lineSpacing()) / 2 + metrics.ascent() - line.ascent();
        line.setPosition({part * std::max(width - line.naturalTextWidth(), 0.0), y});
    }
}

QPainterPath TextLayout::Lines::letters() const
{
    QPainterPath result;
    result.setFillRule(Qt::WindingFill);
    for (const QGlyphRun& run : layout.glyphRuns()) {
        const QList<quint32> glyphs = run.glyphIndexes();
        const QList<QPointF> places = run.positions();
        for (qsizetype i = 0; i < glyphs.size(); ++i)
            result.addPath(run.rawFont().pathForGlyph(glyphs[i]).translated(places[i]));
    }
    return result;
}

std::vector<QRectF> TextLayout::Lines::rules(bool underline, bool strike_out) const
{
    const QFontMetricsF metrics(font);
    std::vector<QRectF> result;
    for (int i = 0; i < layout.lineCount(); ++i) {
        const QTextLine line = layout.lineAt(i);
        const auto add = [&](double below_baseline) {
            if (line.naturalTextWidth() > 0)
                result.emplace_back(
                    line.x(), line.y() + line.ascent() + below_baseline, line.naturalTextWidth(), metrics.lineWidth());
        };
        if (underline) {
            // The lowest position of all fonts in the line wins, so that the underline is one
            // straight rule.
            double below_baseline = metrics.underlinePos();
            for (const QGlyphRun& run : line.glyphRuns()) // other fonts may stand in for some letters
                below_baseline = std::max(below_baseline, run.rawFont().underlinePosition());
            add(below_baseline);
        }
        if (strike_out)
            add(-metrics.ascent() / 4);
    }
    return result;
}

void TextLayout::Lines::drawLetters(QPainter& painter, const TextColors& colors) const
{
    if (colors.outlinePercent <= 0) {
        painter.setPen(toQt(colors.text));
        for (const QGlyphRun& run : layout.glyphRuns())
            painter.drawGlyphRun({}, run);
    }
    if (colors.outlinePercent == 0)
        return;
    // The pen follows the edges of the letters, so half of the outline lies inside them, on top of
    // the filling. An outline of -5 percent at a size of 20 is 1 wide.
    const double size = QFontInfo(font).pixelSize();
    painter.strokePath(letters(), QPen(toQt(colors.outline), std::abs(colors.outlinePercent) / 100 * size));
}

void TextLayout::Lines::drawRules(QPainter& painter, const TextColors& colors) const
{
    for (const QRectF& rule : rules(colors.underline, colors.strikeOut)) {
        // Whole units and at least one: 0.3 and 1.4 become 1, and 1.6 becomes 2. outline() keeps
        // the exact values.
        const double thickness = std::max(1.0, std::round(rule.height()));
        painter.fillRect(QRectF(rule.x(), std::round(rule.y()), rule.width(), thickness), toQt(colors.text));
    }
}

TextLayout::TextLayout(std::string_view text, const Font& font, const TextBox& box)
    : m_lines(std::make_unique<Lines>(text, font, box))
{
}

// Defined here because unique_ptr needs the complete Lines to delete it. A layout that was moved
// from has no lines left: it may only be assigned to or destroyed.
TextLayout::~TextLayout() = default;
TextLayout::TextLayout(TextLayout&&) noexcept = default;
TextLayout& TextLayout::operator=(TextLayout&&) noexcept = default;

Size TextLayout::size() const
{
    const double width = m_lines->isClipped() ? m_lines->box.width : m_lines->widest;
    return {width / m_lines->scale, m_lines->height / m_lines->scale};
}

int TextLayout::lineCount() const
{
    return m_lines->layout.lineCount();
}

void TextLayout::draw(Canvas& canvas, Point origin, const TextColors& colors) const
{
    canvas.save();
    canvas.translate(origin.x, origin.y);
    canvas.scale(1 / m_lines->scale, 1 / m_lines->scale);
    canvas.setAntialiasing(true);
    // Cuts at the sides only: the clip is practically endless upwards and downwards, so lines
    // below the box are still drawn.
    if (m_lines->isClipped())
        canvas.clip(Rect{0, -kEndless, m_lines->box.width, 2 * kEndless});
    m_lines->drawLetters(*canvas.surface().painter, colors);
    m_lines->drawRules(*canvas.surface().painter, colors);
    canvas.restore();
}

TextOutline TextLayout::outline(Point origin, bool underline, bool strike_out) const
{
    const double scale = 1 / m_lines->scale;
    // Scaling has to come first: with a scale of 4 and an origin of 10, the layout's 40 lands at
    // 20; the other way round it would be 12.5.
    const Transform place = Transform::scaling(scale, scale).then(Transform::translation(origin.x, origin.y));
    TextOutline result;
    result.letters.addPath(fromQt(m_lines->letters()), place);
    for (const QRectF& rule : m_lines->rules(underline, strike_out)) {
        Path rectangle;
        rectangle.addRect({rule.x(), rule.y(), rule.width(), rule.height()});
        result.rules.addPath(rectangle, place);
    }
    return result;
}

Size measureText(std::string_view text, const Font& font)
{
    return TextLayout(text, font).size();
}

} // namespace platform
