/*
 * Checks the functions that take paths apart, join them, make names valid or unique and match
 * patterns. Most work on text alone and run through tables of cases; only the search for unique
 * names looks at a disk. Sizes are counted in bytes, as Linux limits a name to 255 of them, and a
 * shortened name must not end inside a UTF-8 character. A backslash is a plain character, except
 * in template paths and where names are made valid.
 */
#include "foundation/files/paths.h"

#include "foundation/files/folders.h"
#include "support/temporary_folder.h"

#include <gtest/gtest.h>

TEST(Paths, AreTakenApart)
{
    struct Case {
        std::string path, folder, name, title, extension, changed, root;
    };
    // Only a dot in the last name counts, so "/a.b/c" has no extension. ".hidden" is title and
    // extension at once, so changing its extension replaces the whole name and gives "/a/.lck".
    for (const Case& c : std::vector<Case>{
             {"/file", "/", "file", "file", "", "/file.lck", "/file"},
             {"file", "", "file", "file", "", "file.lck", "file"},
             {"/a.b/c", "/a.b", "c", "c", "", "/a.b/c.lck", "/a.b"},
             {"/a/c.tar.gz", "/a", "c.tar.gz", "c.tar", ".gz", "/a/c.tar.lck", "/a"},
             {"/a/.hidden", "/a", ".hidden", ".hidden", ".hidden", "/a/.lck", "/a"},
             {"/music/AC\\DC.mp3", "/music", "AC\\DC.mp3", "AC\\DC", ".mp3", "/music/AC\\DC.lck", "/music"},
             {"", "", "", "", "", ".lck", ""},
         }) {
        SCOPED_TRACE(c.path);
        EXPECT_EQ(LGetFolderFromPath(c.path), c.folder);
        EXPECT_EQ(LGetFileNameFromPath(c.path), c.name);
        EXPECT_EQ(LGetFileTitle(c.path), c.title);
        EXPECT_EQ(LGetFileExtension(c.path), c.extension);
        EXPECT_EQ(LChangeExtension(c.path, ".lck"), c.changed);
        EXPECT_EQ(LGetRootFolder(c.path), c.root);
    }
}

TEST(Paths, ArePutTogether)
{
    EXPECT_EQ(LMakePath("/a/", "b"), "/a/b");
    EXPECT_EQ(LMakePath("/a", "b", ".c"), "/a/b.c");
    EXPECT_EQ(LMakePath("", "b"), "b");
    EXPECT_EQ(LMakePath("x\\", "b"), "x\\/b");
    // 300 letters, a slash and one more letter: nothing may be cut to a fixed length.
    EXPECT_EQ(LMakePath(std::string(300, 'x'), "b").size(), 302u);
}

TEST(Paths, OfTemplatesCountFromTheirBase)
{
    struct Case {
        std::string base, path, absolute;
    };
    // Each leading "../" takes one name off the base: "./../../a.png" drops "classic" and
    // "templates" and leaves "/x/a.png". At "/" nothing is left to drop, so the dots stay. The dot
    // of ".hidden" belongs to the name and must not be taken for "./".
    for (const Case& c : std::vector<Case>{
             {"/x/templates/classic", "../images/a.png", "/x/templates/images/a.png"},
             {"/x/templates/classic/", "..\\images/a.png", "/x/templates/images/a.png"},
             {"/x/templates/classic", "./../../a.png", "/x/a.png"},
             {"/x/templates/a", "../a.png", "/x/templates/a.png"},
             {"/templates", "../a.png", "/a.png"},
             {"/", "../a.png", "/../a.png"},
             {"/x", ".hidden/a.png", "/x/.hidden/a.png"},
             {"/x", "a.png", "/x/a.png"},
             {"/x", "/abs/p.png", "/abs/p.png"},
             {"/x", "C:\\p.png", "C:\\p.png"},
         }) {
        SCOPED_TRACE(c.base + " " + c.path);
        EXPECT_EQ(LMakeAbsolutePath(c.base, c.path), c.absolute);
    }
}

TEST(Paths, AreMadeUnique)
{
    const TemporaryFolder folder;
    // Creates what it was given, so the same name is taken at the next call. A folder blocks a
    // name as well as a file does.
    const auto take = [&](const std::string& name) {
        const std::string path = LMakeUniquePath(folder.Path(), name, ".wav");
        EXPECT_TRUE(LCreateFolder(path)) << path;
        return path.substr(folder.Path().size() + 1);
    };
    EXPECT_EQ(take("Track"), "Track.wav");
    EXPECT_EQ(take("Track"), "Track_0.wav");
    EXPECT_EQ(take("Track"), "Track_1.wav");

    // Ends at 250 bytes, 254 with ".wav". Adding "_0" would make 256, so one whole "ü" has to go;
    // cutting a single byte would leave half a character.
    std::string longest;
    while (longest.size() + 2 <= 251)
        longest += "ü";
    take(longest);
    EXPECT_TRUE(take(longest).ends_with("ü_0.wav"));
    EXPECT_TRUE(take(longest).ends_with("ü_1.wav"));
    EXPECT_TRUE(take(std::string(255, 'x')).ends_with("x.wav"));
}

TEST(Paths, GetValidFileNames)
{
    // Dots go only at the start, while separators, colons and control characters go everywhere;
    // the space and the later dot stay.
    EXPECT_EQ(LMakeValidFileName("..:.A/B\\C:\x01 ü.mp3"), "ABC ü.mp3");
    // Nothing valid may be left, so callers have to expect an empty name.
    EXPECT_EQ(LMakeValidFileName("../"), "");
    EXPECT_EQ(LMakeValidFileName(std::string(300, 'x')).size(), 255u);
}

TEST(WildcardMatch, MatchesWholeNamesInTime)
{
    struct Case {
        const char* pattern;
        const char* name;
        bool matches;
    };
    for (const Case& c : std::vector<Case>{
             {"*.mp3", "song.mp3", true},
             {"?.wav", "ab.wav", false},
             {"a*b*c", "aXbXbc", true},
             {"a*b*c", "aXbXbcX", false},
             {"*", "", true},
             {"", "a", false},
             {"a?", "a", false},
             {"*\\?", "AC\\D", true},
         }) {
        SCOPED_TRACE(c.pattern);
        EXPECT_EQ(LWildcardMatch(c.pattern, c.name), c.matches);
    }
    // Trying each way to spread 50 stars over 250 letters would practically never end, so the
    // matcher must not go back over all of them.
    std::string pattern;
    for (int i = 0; i < 50; ++i)
        pattern += "*a";
    EXPECT_FALSE(LWildcardMatch(pattern + "b", std::string(250, 'a')));
}
