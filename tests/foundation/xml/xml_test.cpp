/*
 * Checks the XML reader, the writer and the tree between them. Document parses a text and keeps
 * the first error beside the tree, so a test can compare both with what it expects. Sound
 * documents are judged by xmllint, and damaged ones by exact trees and messages or just by
 * surviving. The later tests build and change trees directly, walk them while removing nodes, and
 * load and save files.
 */
#include "foundation/xml/xml_node.h"

#include "foundation/files/file.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <fstream>
#include <gtest/gtest.h>

namespace {

// The object itself is the nameless root; the declaration, comments and elements at the top are
// its children.
struct Document : LXmlNode {
    explicit Document(std::string_view text) { Parse(text, error); }

    // On one line.
    std::string Text() const
    {
        std::string out;
        // The root has no tag of its own, so its children are written one by one.
        for (const LXmlNode* child = FirstChild(); child; child = child->NextSibling())
            child->Write(out, -1);
        return out;
    }

    std::string error;
};

} // namespace

TEST(Xml, ReadsTheTreeThatXmllintReads)
{
    const char* documents[] = {
        "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<a/>",
        "<?xml version='1.0' ?><a b = \"1\"\n\tc\n=\n'2'  />",
        "<a t=\"Why?\" u='really?'/>",
        "<a b='/&lt;=&gt; \"x\"'>&amp;&#x41;&#66;&#x1F4BF;&apos;&quot;</a>",
        "<a><b>text</b><b/><c d='1'><e>more</e></c></a>",
        "<a><!-- a > b < c - d --><b>x</b></a>",
        "<!DOCTYPE a [\n<!ELEMENT a ANY>\n<!ATTLIST a b CDATA 'x>y'>\n]>\n<a b=\"z\">x</a>",
        "<a>one\r\ntwo\rthree</a>",
        "<?style href=\"a?b\" type=\"text/css\"?><a>x</a>",
        "<\xC3\xA4 \xC3\xB6='\xC3\xBC'>\xE2\x82\xAC</\xC3\xA4>",
    };
    TemporaryFolder folder;
    for (const char* text : documents) {
        const Document document(text);
        EXPECT_EQ(document.error, "") << text;
        std::ofstream(folder / "theirs") << text;
        std::ofstream(folder / "ours") << document.Text();
        // The canonical form evens out quotes, the order of attributes, entities and empty tags.
        // What still differs is a difference in content.
        const std::string canonical = "xmllint --noblanks --c14n '";
        EXPECT_EQ(OutputOf(canonical + folder / "ours" + "'"), OutputOf(canonical + folder / "theirs" + "'")) << text;
    }
}

TEST(Xml, GoesOnAfterAnError)
{
    const std::string terminated = " Check you have terminated your element properly.";
    // The tree shows how reading goes on. A wrong closing tag ends the open element: </b> closes
    // <a>, and <c/> becomes its sibling. A closing tag with nothing open ends the reading, so <c/>
    // is lost there. With both <b> and <a> open at the end, the message names <b>, the first one
    // found.
    const struct {
        const char *text, *tree;
        std::string error;
    } cases[] = {
        {"<a>Tom & Jerry<b/></a>", "<a>Tom &amp; Jerry<b/></a>",
            "Ln 1, Col 8: Strings starting with an ampersand (&) must end with a semicolon (;). Either replace the '&' "
            "with '&amp;' or add a ';' at the end of the control string."},
        {"<x>\n<a>1</b><c/></x>", "<x><a>1</a><c/></x>",
            "Ln 2, Col 5: Element <a> should be terminated with </a>, was with b." + terminated},
        {"<a><b>1", "<a><b>1</b></a>", "Ln 1, Col 8: (EOF) Element <b> should be terminated with </b>." + terminated},
        {"<a/></b><c/>", "<a/>", "Ln 1, Col 5: Misplaced </b> which does not match a <b>."},
        {"<a>1 < 2</a>", "<a>1 </a>2", "Ln 1, Col 6: Misplaced < without name. Use &lt; instead of < if appropriate."},
        {"<a b='1'", "<a b=\"1\"/>", "Ln 1, Col 1: Tag <a> does not have a closing '>'"},
        {"<a><!-- x", "<a><!-- x--></a>",
            "Ln 1, Col 10: (EOF) Element <!--> should be terminated with </!-->." + terminated},
        {"<a>&nbsp;&#0;&;</a>", "<a>&amp;&amp;</a>", ""},
        {"", "", ""},
    };
    for (const auto& c : cases) {
        const Document document(c.text);
        EXPECT_EQ(document.Text(), c.tree);
        EXPECT_EQ(document.error, c.error);
    }
}

// Whatever comes, the reader must end and its tree must be sound.
TEST(Xml, SurvivesDamagedFiles)
{
    // One sample with a declaration, a document type, attributes, a comment, entities and CDATA,
    // so that the damage can hit each of them.
    const std::string whole = "<?xml version='1.0'?><!DOCTYPE a [<!ELEMENT a>]><a b=\"&lt;1\" c='2'><!-- d --><e f=g/>"
                              "&#x41;<![CDATA[ <h> ]]></a>";
    // A fixed start makes the sequence the same in every run, so a failure can be repeated. The
    // unsigned product wraps by design.
    unsigned random = 1;
    for (size_t i = 0; i < 20'000; i++) {
        // The length runs from 1 up to the whole sample and starts again. It is never 0, which the
        // remainder below relies on.
        std::string text = whole.substr(0, 1 + i % whole.size());
        for (int k = 0; k < 3; k++) {
            random = random * 1664525 + 1013904223;
            // Characters with a meaning in XML are the likeliest to confuse the reader. The 19
            // include the zero byte in the middle and the one that ends the literal.
            text[(random >> 8) % text.size()] = "<>/?!&;'\"= -[]\n\r\0a"[(random >> 4) % 19];
        }
        // What was made of the damaged text is written and read once more. Nothing is compared;
        // the test fails by crashing or by never ending.
        const Document again(Document(text).Text());
    }
}

TEST(Xml, LimitsTheDepth)
{
    const auto nested = [](size_t depth) {
        std::string text;
        for (size_t i = 0; i < depth; i++)
            text += "<a>";
        for (size_t i = 0; i < depth; i++)
            text += "</a>";
        return text;
    };
    EXPECT_EQ(Document(nested(4096)).error, "");
    // 4096 opening tags of three characters take 12288 columns, so the error stands at the first
    // tag beyond the limit.
    EXPECT_EQ(Document(nested(1'000'000)).error, "Ln 1, Col 12289: Element <a> is nested too deeply.");

    // A tree that we build may be deeper; copying, writing and deleting it is no danger.
    LXmlNode root("a");
    LXmlNode* last = &root;
    for (int i = 0; i < 200'000; i++)
        last = &last->AddChild("a");
    const LXmlNode copy = root;
    std::string text;
    EXPECT_TRUE(copy.Write(text, -1));
    // Each of the 200,000 outer elements takes seven characters, and the innermost is written as
    // <a/> with four. With a recursive walk, this depth could exhaust the stack.
    EXPECT_EQ(text.size(), 200'000 * 7 + 4u);
}

TEST(Xml, WritesTabsLinesAndEntities)
{
    LXmlNode section("section");
    // The carriage return is written as &#13; because an XML reader turns a raw one in an
    // attribute into a blank. The apostrophe can stay, as the value stands in double quotes.
    section.SetAttribute("b", "\"<&>' \r");
    section.SetAttribute("a", std::string("1\0", 2)); // as some tags end
    section.AddChild("key").SetAttribute("value", "x");
    section.AddChild("text").SetText("a < b\r\nc");
    // A text of nothing but white space is not written, so the element comes out empty.
    section.AddChild("blank").SetText(" \n ");
    // A comment is a node with the name !-- and its words as a text child.
    section.AddChild("!--").AddTextChild(" note ");

    std::string out;
    EXPECT_TRUE(section.Write(out));
    EXPECT_EQ(out, "<section a=\"1\" b=\"&quot;&lt;&amp;&gt;' &#13;\">\n"
                   "\t<key value=\"x\"/>\n"
                   "\t<text>a &lt; b\nc</text>\n"
                   "\t<blank/>\n"
                   "\t<!-- note -->\n"
                   "</section>\n");
    // Reading the output again must give back the value as it was set, with the carriage return.
    EXPECT_EQ(Document(out).FindChild("section")->GetAttribute("b"), "\"<&>' \r");

    const Document declaration("<?xml encoding='UTF-8' version='1.0'?>");
    // The declaration puts version before encoding, whatever order it was read in, since XML
    // demands this order. Other attributes come out sorted by name.
    EXPECT_EQ(declaration.Text(), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>");
}

TEST(Xml, TrimsTextsWhenAsked)
{
    const char* text = "<a>\n\t<b>\n x \n</b>\n</a>";
    std::string error;
    LXmlNode document;
    // This has to be set before Parse, which decides about white space while reading.
    document.preserveSpace = false;
    document.Parse(text, error);
    // The white space between the tags has made no node, so <b> is the first child of <a>.
    EXPECT_EQ(document.FirstChild()->FirstChild()->Name(), "b");
    // Line breaks at the ends are cut, but the blanks next to x stay.
    EXPECT_EQ(document.FirstChild()->FirstChild()->GetText(), " x ");

    // Parsing again replaces the earlier tree.
    document.Parse("<a xml:space='default'><b>\nx</b></a>", error);
    EXPECT_EQ(document.FirstChild()->FirstChild()->GetText(), "\nx");
    // By default white space is kept, and the first child is the text between the two tags.
    EXPECT_EQ(Document(text).FirstChild()->FirstChild()->GetText(), "\n\t");
}

TEST(Xml, ChangesTheTree)
{
    LXmlNode list("list");
    for (const char* name : {"track", "title", "track", "track"})
        list.AddChild(name).SetText(std::to_string(list.GetAttributes().size()));
    int number = 0;
    // The iterator stops only at children with this name, so the title gets no number and three
    // tracks are counted.
    for (LXmlChildIterator track(list, "track"); track; ++track)
        track->SetAttribute("number", std::to_string(++number));
    EXPECT_EQ(number, 3);

    LXmlNode* last = list.FirstChild()->NextSibling()->NextSibling()->NextSibling();
    EXPECT_EQ(last->GetAttribute("number"), "3");
    EXPECT_EQ(last->GetAttribute("artist", "unknown"), "unknown");
    // Removing the last child and then the first tests both ends of the chain of siblings.
    list.RemoveChild(last);
    list.RemoveChild(list.FirstChild());
    list.AddChild("end"); // behind the new last one
    std::string out;
    list.Write(out, -1);
    EXPECT_EQ(out, "<list><title>0</title><track number=\"2\">0</track><end/></list>");

    // The source is a child of the target, so it must be copied before the target lets go of its
    // children.
    list = *list.FindChild("title");
    EXPECT_EQ(list.Name(), "title");
    // Here, too, the new text comes from the node that is being changed.
    list.SetText(list.GetText());
    EXPECT_EQ(list.GetText(), "0");
}

TEST(Xml, LosesChildrenWhileTheyAreWalked)
{
    LXmlNode list("list");
    for (const char* name : {"track", "track", "title", "track", "track"})
        list.AddChild(name);
    int count = 0;
    // Remove already moves on to the next track, so the loop has no step of its own. The second
    // track is kept by calling Next, and the other three are removed.
    for (LXmlChildLinkIterator track(list, "track"); track;)
        ++count == 2 ? track.Next() : track.Remove();
    EXPECT_EQ(count, 4);
    list.AddChild("end"); // behind the new last one
    std::string out;
    list.Write(out, -1);
    EXPECT_EQ(out, "<list><track/><title/><end/></list>");
}

TEST(Xml, StopsWhenCancelled)
{
    struct : LNullTaskProgress {
        // The third question is answered with yes.
        bool IsCancelled() override { return checks++ == 2; }
        int checks = 0;
    } progress;
    std::string error, text;
    for (int i = 0; i < 100'000; i++)
        text += "<a/>";
    LXmlNode document;
    EXPECT_EQ(document.Parse(text, error, &progress), LTaskResult::Cancelled);
    // Exactly three questions mean that the reader asks during the work and stops at the first
    // yes.
    EXPECT_EQ(progress.checks, 3);
}

TEST(Xml, LoadsAndSavesFiles)
{
    TemporaryFolder folder;
    LNullTaskProgress progress;
    LXmlNode document;
    std::string error;
    EXPECT_EQ(document.LoadFile(progress, folder / "none", error), LTaskResult::Failed);
    EXPECT_EQ(error, "File does not exist: " + folder / "none");
    // A folder exists but can't be read as a file, which gives a different message from a missing
    // one.
    EXPECT_EQ(document.LoadFile(progress, folder.Path(), error), LTaskResult::Failed);
    EXPECT_EQ(error, "Cannot open xml file: " + folder.Path());

    // Several elements at the top, and more than is written at once.
    for (int i = 0; i < 20'000; i++)
        document.AddChild("disc").SetAttribute("n\u00E4me", LFormat("%d", i));
    LFile file;
    ASSERT_TRUE(file.Open(folder / "discs", O_WRONLY | O_CREAT));
    EXPECT_TRUE(document.SaveToFile(file));
    LXmlNode again;
    // The file is still open for writing here, so SaveToFile must have handed over all its data
    // before it returned.
    EXPECT_EQ(again.LoadFile(progress, folder / "discs", error), LTaskResult::Done);
    EXPECT_EQ(error, "");
    int count = 0;
    // The count rises only while each number equals the count so far, so the full 20,000 prove
    // that no disc is missing or out of order.
    for (LXmlChildIterator disc(again, "disc"); disc; ++disc)
        count += disc->GetAttribute("n\u00E4me") == LFormat("%d", count);
    EXPECT_EQ(count, 20'000);

    LFile full;
    // On Linux every write to this device fails as if the disk were full, and SaveToFile must
    // report that.
    ASSERT_TRUE(full.Open("/dev/full", O_WRONLY));
    EXPECT_FALSE(document.SaveToFile(full));
}
