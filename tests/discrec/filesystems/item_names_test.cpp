#include "discrec/filesystems/item_names.h"

#include <gtest/gtest.h>
#include <set>

static std::u16string Times(char16_t c, size_t count)
{
    return std::u16string(count, c);
}

TEST(ItemNames, FitTheirFileSystem)
{
    std::u16string discs;
    for (int i = 0; i < 70; ++i)
        discs += u"\xD83D\xDCBF";

    struct Case {
        const char* about;
        ItemNameRule rule;
        std::u16string name;
        std::u16string expected;
        bool is_folder = false;
        unsigned number = 0;
    };
    for (const Case& c : std::vector<Case>{
             {"capital letters", IsoName, u"Read me.txt", u"READ_ME.TXT"},
             {"one point only", IsoName, u"a.tar.gz", u"A_TAR.GZ"},
             {"no point in folders", IsoName, u"v1.2", u"V1_2", true},
             {"hidden file", IsoName, u".profile", u"_PROFILE"},
             {"31 characters with the point", IsoName, Times(u'a', 40) + u".jpeg", Times(u'A', 26) + u".JPEG"},
             {"30 without it, for it is added", IsoName, Times(u'a', 40), Times(u'A', 30)},
             {"a number", IsoName, Times(u'a', 40) + u".jpeg", Times(u'A', 23) + u"_12.JPEG", false, 12},

             {"letters of all countries", JolietName, u"\u00E4 \u6587.txt", u"\u00E4 \u6587.txt"},
             {"forbidden characters", JolietName, u"a*b/c:d;e?f\\g\n", u"a_b_c_d_e_f_g_"},
             {"points at the end, which readers drop", JolietName, u"Wait...", u"Wait___"},
             {"blanks at the end, which Windows drops", JolietName, u" My photos. ", u" My photos__"},
             {"shortened before the extension", JolietName, Times(u'a', 70) + u".mp3", Times(u'a', 60) + u".mp3"},
             {"64 characters stay", JolietName, Times(u'a', 60) + u".mp3", Times(u'a', 60) + u".mp3"},
             {"never half a character", JolietName, u"a" + discs, u"a" + discs.substr(0, 62)},

             {"254 of Latin-1", UdfName, Times(u'\u00E4', 255), Times(u'\u00E4', 254)},
             {"127 of others", UdfName, Times(u'a', 130) + u"\u6587.txt", Times(u'a', 123) + u".txt"},
             {"what is too long for an extension", UdfName, u"a." + Times(u'b', 260), u"a." + Times(u'b', 252)},
             {"the names that mean folders", UdfName, u"..", u"__"},
             {"what DVD players look for", DvdVideoName, u"vts_01_0.ifo", u"VTS_01_0.IFO"},
             {"and where", DvdVideoName, u"video_ts", u"VIDEO_TS", true},
             {"where Blu-ray players look", BluRayVideoName, u"stream", u"STREAM", true},
             {"a second one", BluRayVideoName, u"stream", u"STREAM_2", true, 2},
             {"and for what", BluRayVideoName, u"MOVIEOBJECT.BDMV", u"MovieObject.bdmv"},
             {"the films themselves", BluRayVideoName, u"00001.M2TS", u"00001.m2ts"},
             {"other files beside it", DvdVideoName, u"Read me.txt", u"Read me.txt"},
             {"a path in a name", UdfName, u"../a", u".._a"},
         }) {
        SCOPED_TRACE(c.about);
        EXPECT_EQ(c.rule(c.name, c.is_folder, c.number), c.expected);
    }
}

TEST(ItemNames, OfDiscsFitToo)
{
    EXPECT_EQ(JolietLabel(u"Rome: 2024, the second week"), u"Rome_ 2024, the ");
    EXPECT_EQ(JolietLabel(u"123456789012345\xD83D\xDCBF"), u"123456789012345") << "no half characters";
    EXPECT_EQ(JolietLabel(u""), u"");
}

TEST(ItemNames, DifferWithinAFolder)
{
    LAbstractFileSystem tree;
    for (const char* name : {"a:b", "a_b", "a?b", "a_b_2", "A B", "a b", "a-b", "\u0439", "\u0438\u0306", "\u0622",
             "\u0627\u0653", "I\u0307", "i\u0307", "I\u0307?", "i\u0307_"})
        tree.GetRoot()->AddChild(std::make_unique<LFileSystemNode>(name, false, 0, 1));
    std::vector<ImageItem> items = {{.node = tree.GetRoot(), .first_child = 1, .child_count = 15}};
    for (const auto& child : tree.GetRoot()->GetChildren())
        items.push_back({.node = child.get()});

    for (ItemNameRule rule : {IsoName, JolietName, UdfName}) {
        std::set<std::u16string> names;
        for (const NamedItem& named : NameItems(items, rule)) {
            EXPECT_TRUE(names.insert(named.name).second);
            if (rule != IsoName && items[named.item].node->Name() == "a_b")
                EXPECT_EQ(named.name, u"a_b") << "a name that may stay goes before one that was changed";
        }
        EXPECT_EQ(names.contains(u"\u0439_2"), rule == JolietName) << "readers that join accents see one name";
        EXPECT_EQ(names.contains(u"\u0627\u0653_2"), rule == JolietName) << "whichever of them comes first";
        EXPECT_EQ(names.contains(u"i\u0307_2"), rule == JolietName) << "and others do here, where nothing is joined";
        EXPECT_EQ(names.contains(u"I\u0307__2"), rule == JolietName) << "also behind one that may stay";
    }
}
