/*
 * Builds a gLabels document as a tree of LXmlNode, writes it into a string and hands that to
 * LReplaceFile, whose answer is returned. The sheet and its label come first, then the objects:
 * one bold text above the hole and, through AddTitles, one or two columns below it. Both go
 * through AddText, which strips control characters from each line. Places and sizes are in
 * millimetres, font sizes in points.
 */
#include "services/disc_label.h"

#include "foundation/files/file.h"
#include "foundation/texts/format.h"
#include "foundation/xml/xml_node.h"

#include <algorithm>
#include <initializer_list>

namespace {

using Attributes = std::initializer_list<std::pair<const char*, std::string>>;

LXmlNode& Add(LXmlNode& parent, const char* name, const Attributes& attributes)
{
    LXmlNode& node = parent.AddChild(name);
    for (const auto& [key, value] : attributes)
        node.SetAttribute(key, value);
    return node;
}

struct Box {
    double x, y, width, height; // millimetres, from the corner of the square around the label
};

// XML has no way to write control characters, and gLabels refuses a document with them.
std::string WithoutControlCharacters(std::string text)
{
    // Without the cast, the bytes of UTF-8 letters such as "é" would be negative where char is
    // signed, and would be dropped as smaller than a space. Tabs and line breaks inside a name go,
    // too.
    std::erase_if(text, [](char c) { return uint8_t(c) < ' ' || c == 0x7F; });
    return text;
}

void AddText(LXmlNode& objects, const Box& box, const std::vector<std::string>& lines, const char* align,
    double font_points, const char* weight)
{
    const auto millimetres = [](double length) { return LFormat("%.2fmm", length); };
    // Without the matrix gLabels prints nothing.
    LXmlNode& text = Add(objects, "Object-text",
        {{"x", millimetres(box.x)}, {"y", millimetres(box.y)}, {"w", millimetres(box.width)},
            {"h", millimetres(box.height)}, {"justify", align}, {"valign", "Top"}, {"auto_shrink", "False"},
            {"a0", "1"}, {"a1", "0"}, {"a2", "0"}, {"a3", "1"}, {"a4", "0"}, {"a5", "0"}});
    LXmlNode& span = Add(text, "Span",
        {{"font_family", "Sans"}, {"font_size", LFormat("%.1f", font_points)}, {"font_weight", weight},
            {"font_italic", "False"}, {"color", "0x000000ff"}, {"line_spacing", "1"}});
    for (const std::string& line : lines) {
        // Only between lines: the first line finds the span still empty.
        if (span.FirstChild())
            span.AddChild("NL");
        span.AddTextChild(WithoutControlCharacters(line));
    }
}

void AddTitles(LXmlNode& objects, const std::vector<std::string>& titles)
{
    constexpr size_t kMostInOneColumn = 9;
    constexpr Box kBelowHole = {27, 82, 64, 26};
    constexpr double kPointsInMillimetre = 2.83, kLineHeight = 1.35, kSmallest = 4, kLargest = 8;
    const size_t columns = titles.size() > kMostInOneColumn ? 2 : 1;
    // Rounded up, so the first column takes the odd title: 11 titles make 2 columns with 6 rows,
    // filled with 6 and 5. Without titles there are 0 rows and the loop doesn't run.
    const size_t rows = (titles.size() + columns - 1) / columns;
    for (size_t first = 0; first < titles.size(); first += rows) {
        Box box = kBelowHole;
        box.width /= double(columns);
        // Only the second column moves, by its halved width: from 27 to 59 mm.
        box.x += first == 0 ? 0 : box.width;
        // The height in points, shared among the rows: 9 rows give 73.58 / 12.15, about 6.1
        // points. 5 rows would give 10.9 and are held at 8; from 14 rows on the lower limit of 4
        // applies.
        const double points = kBelowHole.height * kPointsInMillimetre / (double(rows) * kLineHeight);
        const auto begin = titles.begin() + ptrdiff_t(first);
        AddText(objects, box, {begin, begin + ptrdiff_t(std::min(rows, titles.size() - first))},
            columns == 1 ? "Center" : "Left", std::clamp(points, kSmallest, kLargest), "Regular");
    }
}

} // namespace

bool WriteDiscLabel(const std::string& path, const std::string& disc_name, const std::vector<std::string>& titles)
{
    LXmlNode root("Glabels-document");
    root.SetAttribute("xmlns", "http://glabels.org/xmlns/3.0/");
    LXmlNode& sheet = Add(
        root, "Template", {{"brand", "Avery"}, {"part", "L6043"}, {"size", "A4"}, {"description", "CD/DVD labels"}});
    LXmlNode& label =
        Add(sheet, "Label-cd", {{"id", "0"}, {"radius", "58.7mm"}, {"hole", "20.6mm"}, {"waste", "3.175mm"}});
    Add(label, "Markup-margin", {{"size", "3.2mm"}});
    Add(label, "Layout",
        {{"nx", "1"}, {"ny", "2"}, {"x0", "46mm"}, {"y0", "21.8mm"}, {"dx", "123.75mm"}, {"dy", "137mm"}});

    LXmlNode& objects = Add(root, "Objects", {{"id", "0"}, {"rotate", "False"}});
    constexpr Box kAboveHole = {23, 14, 71.4, 22};
    AddText(objects, kAboveHole, {disc_name}, "Center", 16, "Bold");
    AddTitles(objects, titles);

    std::string text = "<?xml version=\"1.0\"?>\n";
    root.Write(text, -1);
    return LReplaceFile(path, text);
}
