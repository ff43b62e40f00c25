/*
 * Copies music CDs on a simulated burner and checks that the copy has the same sound and texts, or
 * that an unreadable sector ends it. InsertAlbum has sox and cdrdao write a two-track album, Copy
 * runs CopyDisc with fixed settings, and Helper swaps in an empty disc when asked. All of them
 * work on one burner, so what a test compares must be read before Copy replaces the disc.
 */
#include "discrec/writejobs/disc_tools.h"
#include "discrec/writejobs/other_program.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>

using testing::HasSubstr;

namespace {

std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Puts another disc in when asked for one.
class Helper : public LNobody {
public:
    explicit Helper(SimulatedBurner& burner) : burner(burner) {}

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        // Collects all questions, so that a test can find one among several.
        asked += question.text + "\n";
        if (question.text.starts_with("Please insert"))
            burner.Insert("type cd-r\ncapacity 2000");
        return 0;
    }

    SimulatedBurner& burner;
    std::string asked;
};

// A full disc with a pause and texts, as another program has written it.
void InsertAlbum(SimulatedBurner& burner, const std::string& more = {})
{
    const TemporaryFolder folder;
    for (const char* track : {"1", "2"})
        OutputOf("sox -R -n -r 44100 -c 2 -b 16 " + (folder / track) + ".wav synth 12 pinknoise vol 0.5");
    const auto texts = [](const char* map, const char* english, const char* german) {
        constexpr const char* kText = "LANGUAGE %d { TITLE \"%s\" PERFORMER \"Me\" }\n";
        return LFormat("CD_TEXT { %s\n", map) + LFormat(kText, 0, english) + LFormat(kText, 1, german) + "}\n";
    };
    // Twelve seconds at 75 sectors each make 900 per track. The pregap of 2 * 75 + 50 = 200
    // sectors counts to track 1, so track 2 begins at 1100.
    std::ofstream(folder / "album.toc") << "CD_DA\n"
                                        << texts("LANGUAGE_MAP { 0 : EN 1 : 8 }", "Sounds", "Laute") << "TRACK AUDIO\n"
                                        << texts("", "One", "Eins") << "FILE \"" << folder / "1"
                                        << ".wav\" 0\n"
                                        << "TRACK AUDIO\n"
                                        << texts("", "Two", "Zwei") << "PREGAP 0:2:50\nFILE \"" << folder / "2"
                                        << ".wav\" 0\n";
    burner.Insert("type cd-r\ncapacity 2000\n" + more);
    OutputOfProgram(burner, "cdrdao write --device /dev/sr0 --driver generic-mmc:0x10 -n " + (folder / "album.toc"));
}

BurnErrorCode Copy(Helper& person)
{
    BurnOrder order;
    order.settings.CDDrive = 0;
    // The tracks fill 1100 + 900 = 2000 sectors, the whole capacity, so no added pause would fit.
    order.settings.AudioPause = 2; // is of no matter: the disc would be too small
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    return CopyDisc(person, order);
}

} // namespace

TEST(CopyOfAMusicCd, HasTheSameSoundTracksAndTexts)
{
    SimulatedBurner burner;
    InsertAlbum(burner);
    const std::string sound = ContentOf(burner.Folder() + "/disc.audio");
    const std::string texts = ContentOf(burner.Folder() + "/disc.cdtext");
    ASSERT_THAT(burner.DiscText(), HasSubstr("track 1 0 1100 audio\ntrack 1 1100 900 audio 200\n"));
    ASSERT_THAT(texts, HasSubstr("Laute"));

    Helper person(burner);
    const BurnErrorCode result = Copy(person);
    EXPECT_EQ(result.code, kNoErrors) << result.message;
    EXPECT_THAT(person.asked, HasSubstr("Please insert"));
    // The copy has no pregap of its own: those 200 sectors stay as sound at the end of track 1.
    EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 1100 audio\ntrack 1 1100 900 audio\n"));
    EXPECT_TRUE(ContentOf(burner.Folder() + "/disc.audio") == sound);
    EXPECT_EQ(ContentOf(burner.Folder() + "/disc.cdtext"), texts);
}

TEST(CopyOfAMusicCd, EndsWhereTheDiscIsScratched)
{
    SimulatedBurner burner;
    InsertAlbum(burner, "scratch 1250");
    const std::string disc = burner.DiscText();
    Helper person(burner);
    const BurnErrorCode result = Copy(person);
    EXPECT_EQ(result.code, kBlockUnreadable);
    // Sector 1250 is 150 past the start of track 2, and 150 / 75 = 2 seconds.
    EXPECT_THAT(result.message, HasSubstr("track 2 at 0:00:02"));
    // Helper would have swapped the disc if asked, so an unchanged text shows that no empty disc
    // was called for.
    EXPECT_EQ(burner.DiscText(), disc);
}
