#pragma once

#include "painting/gui_font.h"
#include "platform/graphics/path.h"
#include "platform/graphics/text_layout.h"

// An outline that grows at its end: what is added continues from the last point.
class LGuiPath {
public:
    explicit LGuiPath(platform::FillRule rule = platform::FillRule::EvenOdd) : m_rule(rule) {}

    void AddLine(platform::Point from, platform::Point to);

    // A part of the ellipse in the box, which may itself be turned. Degrees, from the right downwards.
    void AddArc(const platform::Rect& box, double start, double sweep, double rotation = 0);

    struct Corners {
        bool topLeft = true;
        bool topRight = true;
        bool bottomLeft = true;
        bool bottomRight = true;
    };

    // Corners that are not named stay square.
    void AddRoundRect(const Corners& rounded, const platform::Rect& rect, double radius);

    void AddPath(const platform::Path& path) { m_path.addPath(path); } // as it stands, with its own beginnings and ends

    // The letters as shapes. Lines go downwards from the position, which is the upper left corner of the text; they are
    // aligned to the longest one.
    void AddText(platform::Point position, std::string_view text, const LGuiFont& font,
        platform::TextAlignment align = platform::TextAlignment::Left);
    void SetTextMatrix(const platform::Transform& matrix) { m_text_matrix = matrix; } // for all texts of the path

    const platform::Path& GetPath() const { return m_path; } // without the texts
    platform::FillRule GetRule() const { return m_rule; }
    const std::vector<platform::TextOutline>& GetTexts() const { return m_texts; }
    const platform::Transform& GetTextMatrix() const { return m_text_matrix; }

private:
    void Continue(platform::Point point);

    platform::Path m_path;
    platform::FillRule m_rule;
    std::vector<platform::TextOutline> m_texts;
    platform::Transform m_text_matrix;
};
