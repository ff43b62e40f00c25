/*
 * Checks how a filter string becomes a list of named file types, and which of them is preselected.
 * Describe flattens the list to text, so that each case can state its whole result in one literal.
 */
#include "windows/file_type_filter.h"

#include <gtest/gtest.h>

namespace {

using namespace std::literals;

// Gives one line per type, such as "A: *.a" or "B: *.b *.c", each ended by a line break.
std::string Describe(const std::vector<platform::FileType>& types)
{
    std::string text;
    for (const platform::FileType& type : types) {
        text += type.name + ":";
        for (const std::string& pattern : type.patterns)
            text += " " + pattern;
        text += "\n";
    }
    return text;
}

TEST(FileTypeFilter, NamesKindsOfFiles)
{
    struct Case {
        const char* name;
        // A view with its length, because the filters contain null characters at which a plain C
        // string would end.
        std::string_view filter;
        const char* extension;
        // Goes in as the group chosen last, -1 for none, and is overwritten with the one to
        // select.
        int32_t group;
        const char* types;
        int32_t expected_group;
    };
    // ".C" selects group 1 through "*.c", so neither the dot nor the case matters. A group chosen
    // before wins: 0 stays although "b" would match group 1. Patterns after a description replace
    // those in its brackets, so "Other (*.x)" followed by "*.y" gives only *.y.
    for (const Case& c : {
             Case{"none", "", "iso", -1, "", 0},
             Case{"pairs", "Video Files\0*.avi; *.MPG\0All Files\0*\0\0"sv, "mpg", -1,
                 "Video Files: *.avi *.MPG\nAll Files: *\n", 0},
             Case{"the default extension's group", "A\0*.a\0B\0*.b;*.c\0"sv, ".C", -1, "A: *.a\nB: *.b *.c\n", 1},
             Case{"the group that was chosen last", "A\0*.a\0B\0*.b\0"sv, "b", 0, "A: *.a\nB: *.b\n", 0},
             Case{"patterns in the description", "ISO Image (*.iso,*.img)"sv, "iso", -1, "ISO Image: *.iso *.img\n", 0},
             Case{"several descriptions", "Project (*.ovp)\0All Files (*)"sv, "ovp", -1,
                 "Project: *.ovp\nAll Files: *\n", 0},
             Case{"both", "Sound (old) (*.wav)\0Other (*.x)\0*.y\0"sv, "", -1, "Sound (old): *.wav\nOther: *.y\n", 0},
             Case{"a description alone", "Anything"sv, "", -1, "", 0},
         }) {
        SCOPED_TRACE(c.name);
        int32_t group = c.group;
        EXPECT_EQ(Describe(LParseFileTypeFilter(c.filter, c.extension, group)), c.types);
        EXPECT_EQ(group, c.expected_group);
    }
}

} // namespace
