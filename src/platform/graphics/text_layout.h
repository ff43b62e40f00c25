#pragma once

#include "platform/graphics/color.h"
#include "platform/graphics/font.h"
#include "platform/graphics/geometry.h"
#include "platform/graphics/path.h"

#include <limits>
#include <memory>
#include <string_view>

namespace platform {

class Canvas;

enum class TextAlignment { Left, Center, Right, Natural };

// What becomes of a line that is too long: the only line of a text that doesn't wrap, or the last line that fits the
// height of one that does (the lines before it always break between words).
enum class LineEnd {
    Clip,           // cut at the edge of the box
    Character,      // goes on in the next line after any character
    Word,           // goes on in the next line after a word
    Ellipsis,       // ends in "…", and no line follows
    MiddleEllipsis, // has "…" in its middle; for texts that don't wrap
};

struct TextBox {
    static constexpr double kUnlimited = std::numeric_limits<double>::infinity();

    double width = kUnlimited;
    double height = kUnlimited;
    TextAlignment alignment = TextAlignment::Left;
    bool wrap = true;
    LineEnd lineEnd = LineEnd::Word;
    double linePitch = 0; // from line to line, with the letters in the middle; 0: as the font has it
};

struct TextColors {
    Color text = {};
    bool underline = false;
    bool strikeOut = false;

    // The width of an outline round the letters in percent of the font's size; negative: the letters are filled too.
    double outlinePercent = 0;
    Color outline = {};
};

// A text as shapes, both for the non-zero rule.
struct TextOutline {
    Path letters;
    Path rules; // under the letters and through them
};

// A text broken into lines. Measuring and drawing use the same lines. For one thread at a time.
class TextLayout {
public:
    TextLayout(std::string_view text, const Font& font, const TextBox& box = {});
    ~TextLayout();
    TextLayout(TextLayout&&) noexcept;
    TextLayout& operator=(TextLayout&&) noexcept;

    // Of the lines together: the longest line's width and the sum of their heights, which may exceed the box.
    Size size() const;
    int lineCount() const;

    // With the top left corner of the box at the point.
    void draw(Canvas& canvas, Point origin, const TextColors& colors) const;
    TextOutline outline(Point origin, bool underline = false, bool strike_out = false) const; // never clipped

private:
    struct Lines;
    std::unique_ptr<Lines> m_lines;
};

// The size of a text on as many lines as it has itself.
Size measureText(std::string_view text, const Font& font);

} // namespace platform
