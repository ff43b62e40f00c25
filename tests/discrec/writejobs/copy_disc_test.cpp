/*
 * Tests the copying of discs against simulated recorders, whose discs are described by lines of
 * text and whose content lies in files. A test puts a disc in, calls CopyDisc with a BurnOrder and
 * a scripted person, and compares the text and bytes of the disc that is there afterwards with
 * what it expects. Some scripted persons change the disc inside Ask, before they answer, so the
 * number and order of the questions decide which disc is found next. Positions and lengths in disc
 * texts count blocks, 2352 bytes each for sound and 2048 for data.
 */
#include "discrec/writejobs/disc_tools.h"
#include "discrec/writejobs/other_program.h"
#include "support/recording_progress.h"
#include "support/viewer.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <random>
#include <sstream>
#include <utility>

using testing::HasSubstr;

namespace {

// Gives an empty string for a file that doesn't exist, because a stream that failed to open yields
// no characters. A comparison with expected content then fails, but two missing files would
// compare as equal.
std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Puts another disc in when asked for one.
class Helper : public LNobody {
public:
    // Keeps a reference, so the burner has to be declared before the Helper and outlive it.
    explicit Helper(SimulatedBurner& burner) : burner(burner) {}

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        asked += question.text + "\n";
        // Only this question changes the disc. The others get answer 0 and leave the drive as it
        // is, so a copy that never asks for a disc finds the source still there.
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
    // Twelve seconds at 75 blocks a second make 900 blocks for each track. With -R sox makes the
    // same noise in each run.
    for (const char* track : {"1", "2"})
        OutputOf("sox -R -n -r 44100 -c 2 -b 16 " + (folder / track) + ".wav synth 12 pinknoise vol 0.5");
    // Builds one CD_TEXT block with an English and a German entry, languages 0 and 1. The map that
    // tells which language each number means stands in the block of the disc; the tracks pass an
    // empty one.
    const auto texts = [](const char* map, const char* english, const char* german) {
        constexpr const char* kText = "LANGUAGE %d { TITLE \"%s\" PERFORMER \"Me\" }\n";
        return LFormat("CD_TEXT { %s\n", map) + LFormat(kText, 0, english) + LFormat(kText, 1, german) + "}\n";
    };
    // The stream is a temporary that is closed at the end of this statement, so the list is
    // completely on the disk when cdrdao reads it. The pause of 0:2:50 is 2 * 75 + 50 = 200
    // blocks, which puts the start of the second track's sound at 900 + 200 = 1100.
    std::ofstream(folder / "album.toc") << "CD_DA\n"
                                        << texts("LANGUAGE_MAP { 0 : EN 1 : 8 }", "Sounds", "Laute") << "TRACK AUDIO\n"
                                        << texts("", "One", "Eins") << "FILE \"" << folder / "1"
                                        << ".wav\" 0\n"
                                        << "TRACK AUDIO\n"
                                        << texts("", "Two", "Zwei") << "PREGAP 0:2:50\nFILE \"" << folder / "2"
                                        << ".wav\" 0\n";
    // The album takes 1100 + 900 = 2000 blocks and fills this capacity to the last one. What a
    // caller adds, such as a scratch, becomes a further line of the disc's text.
    burner.Insert("type cd-r\ncapacity 2000\n" + more);
    OutputOfProgram(burner, "cdrdao write --device /dev/sr0 --driver generic-mmc:0x10 -n " + (folder / "album.toc"));
}

// Copies from drive 0 and agrees to whatever choose is asked. The blank disc comes from the
// Helper, so the person has to belong to the burner that holds the source.
BurnErrorCode Copy(Helper& person, bool with_texts = true)
{
    BurnOrder order;
    order.settings.CDText = with_texts;
    order.settings.CDDrive = 0;
    order.settings.AudioPause = 2; // is of no matter: the disc would be too small
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    return CopyDisc(person, order);
}

} // namespace

TEST(CopyOfAMusicCd, HasTheSameSoundTracksAndTexts)
{
    SimulatedBurner burner;
    InsertAlbum(burner);
    // Sound and texts have to be fetched before the copy, since the Helper puts the new disc into
    // the same drive and the files then belong to that one.
    const std::string sound = ContentOf(burner.Folder() + "/disc.audio");
    const std::string texts = ContentOf(burner.Folder() + "/disc.cdtext");
    // The 200 at the end is the pause before the second track. These asserts make sure that the
    // source has the pause and the German texts; without them the comparisons below would prove
    // little.
    ASSERT_THAT(burner.DiscText(), HasSubstr("track 1 0 1100 audio\ntrack 1 1100 900 audio 200\n"));
    ASSERT_THAT(texts, HasSubstr("Laute"));

    Helper person(burner);
    const BurnErrorCode result = Copy(person);
    EXPECT_EQ(result.code, kNoErrors) << result.message;
    EXPECT_THAT(person.asked, HasSubstr("Please insert"));
    // The copy keeps the start of the second track at 1100, and the pause is no longer marked as
    // one: its 200 blocks count as the end of the first track.
    EXPECT_THAT(burner.DiscText(), HasSubstr("track 1 0 1100 audio\ntrack 1 1100 900 audio\n"));
    EXPECT_TRUE(ContentOf(burner.Folder() + "/disc.audio") == sound);
    EXPECT_EQ(ContentOf(burner.Folder() + "/disc.cdtext"), texts);

    // The source is now the copy made above, which still lies in the drive and has texts. So the
    // note about missing titles can only come from the setting.
    const BurnErrorCode bare = Copy(person, false);
    EXPECT_THAT(std::ranges::find(bare.entries, "The copy has no titles, because \"Write titles and artists\" was off.",
                    &BurnErrorEntry::message),
        testing::Ne(bare.entries.end()));
}

// The computer may sleep meanwhile, and wake with it.
TEST(CopyOfAMusicCd, HoldsNoPartOfAnotherOne)
{
    SimulatedBurner burner;
    // The disc has to take a while to read, because the other one is put in by the progress object
    // while the task is running. The two differ by a single block in length, 200000 against
    // 200001, so the kind of disc and the number of tracks don't give the exchange away.
    burner.Insert("type cd-r\ntrack 1 0 200000 audio\ncomplete");
    struct : LNobody {
        // Runs the task with the test's own progress object, through which the test gets a chance
        // to act in the middle of it.
        LTaskResult Watch(const LLongTask& task) override { return task.run(progress); }
        MeanwhileProgress progress;
    } script;
    script.progress.change = [&] { burner.Insert("type cd-r\ntrack 1 0 200001 audio\ncomplete"); };
    BurnOrder order;
    order.settings.CDDrive = 0;
    const BurnErrorCode result = CopyDisc(script, order);
    EXPECT_EQ(result.code, kDiscUnreadable);
    EXPECT_EQ(result.message, "Another disc was put in while it was read");
}

TEST(CopyOfAMusicCd, EndsWhereTheDiscIsScratched)
{
    SimulatedBurner burner;
    // Block 1250 lies 150 blocks after the start of track 2 at 1100. That is 2 seconds at 75
    // blocks a second, hence the place named in the message below.
    InsertAlbum(burner, "scratch 1250");
    const std::string disc = burner.DiscText();
    Helper person(burner);
    const BurnErrorCode result = Copy(person);
    EXPECT_EQ(result.code, kBlockUnreadable);
    EXPECT_THAT(result.message, HasSubstr("track 2 at 0:00:02"));
    // The Helper would have put a blank disc in if it had been asked for one. The unchanged text
    // shows that the copy ended before that, with the source still in the drive.
    EXPECT_EQ(burner.DiscText(), disc);
}

namespace {

constexpr size_t kSound = 2352, kData = 2048; // bytes in a block

// The blocks of a disc that its copy has, too, one behind the other.
struct Part {
    // Both count blocks of the source's content. For a silent part only the count matters and
    // first is ignored; such parts are written with 0 there.
    size_t first, count;
    bool is_silent = false;
};

struct Source {
    const char* name;
    const char* disc;  // as the simulated recorder is told
    const char* blank; // that it is copied to
    // An empty string also turns the expectations round: CopyDisc has to fail, no copy may be
    // collected, and the blank disc in the second drive has to stay as it was. Otherwise it is a
    // piece of the text that both copies must contain.
    std::string copy;  // its tracks; none: there is no copy
    std::vector<Part> parts;
    // Looked for in the questions, the result and its entries together, so it doesn't matter in
    // which of them the person reads it.
    const char* words = ""; // that the person reads
    // Becomes the SAO setting. When false, the tracks are expected as a recorder makes them that
    // writes one after the other: in the music case below the second track moves from 400 to 550,
    // behind 150 blocks of silence.
    bool in_one_session = true;
};

// GoogleTest finds this function by the type of its argument and prints the name for a failed case
// instead of the bytes of the struct.
void PrintTo(const Source& source, std::ostream* out)
{
    *out << source.name;
}

// The parts follow from the two disc texts. With short tracks, each track of 100 blocks is filled
// up with 200 silent ones to 300, or 4 seconds, so the second begins at 40 + 300 = 340 and the
// third at 640. With packets of 200, the 7 blocks between them come out as zeros: 200 + 7 + 200 +
// 7 + 86 = 500. Content is only made for 1500 blocks, so a session at 11800 is expected to be
// silent.
const std::vector<Source> kSources = {
    {"music", "type cd-rom\ntrack 1 0 400 audio\ntrack 1 400 500 audio\ncomplete", "type cd-rw",
        "track 1 0 400 audio\ntrack 1 400 500 audio\n", {{0, 900}}},
    {"a song before track 1", "type cd-rom\ntrack 1 500 400 audio\ntrack 1 900 400 audio\ncomplete", "type cd-rw",
        "track 1 500 400 audio\ntrack 1 900 400 audio\n", {{0, 1300}}},
    {"the same in a drive that doesn't read it",
        "type cd-rom\ntrack 1 500 400 audio\ntrack 1 900 400 audio\nhides-start\ncomplete", "type cd-rw",
        "track 1 500 400 audio\ntrack 1 900 400 audio\n", {{0, 500, true}, {500, 800}}, "hidden before track 1"},
    {"a beginning that neither drive reads", "type cd-rom\ntrack 1 33 400 audio\nhides-start\ncomplete",
        "type cd-rw\nhides-start", "track 1 33 400 audio\n", {{0, 33, true}, {33, 400}}},
    {"a beginning that is scratched", "type cd-rom\ntrack 1 33 400 audio\nscratch 0 20\ncomplete", "type cd-rw",
        "track 1 33 400 audio\n", {{0, 20, true}, {20, 413}}},
    {"pre-emphasis", "type cd-rom\ntrack 1 0 400 audio-with-emphasis\ntrack 1 400 400 audio\ncomplete", "type cd-rw",
        "track 1 0 400 audio-with-emphasis\ntrack 1 400 400 audio\n", {{0, 800}}},
    {"short tracks", "type cd-rom\ntrack 1 40 100 audio\ntrack 1 140 100 audio\ntrack 1 240 400 audio\ncomplete",
        "type cd-rw", "track 1 40 300 audio\ntrack 1 340 300 audio\ntrack 1 640 400 audio\n",
        {{0, 140}, {0, 200, true}, {140, 100}, {0, 200, true}, {240, 400}}},
    {"music written track by track", "type cd-r\ntrack 1 0 400 audio\ntrack 1 552 400 audio\ncomplete", "type cd-rw",
        "track 1 0 552 audio\ntrack 1 552 400 audio\n", {{0, 400}, {0, 152, true}, {552, 400}}},
    {"music in two sessions", "type cd-r\ntrack 1 0 400 audio\ntrack 2 11800 500 audio\ncomplete", "type cd-rw",
        "track 1 0 400 audio\ntrack 1 400 500 audio\n", {{0, 400}, {0, 500, true}}},
    {"music for a recorder that writes track by track",
        "type cd-rom\ntrack 1 0 400 audio\ntrack 1 400 500 audio\ncomplete", "type cd-rw",
        "track 1 0 400 audio\ntrack 1 550 500 audio\n", {{0, 400}, {0, 150, true}, {400, 500}}, "pauses of 2 seconds",
        false},
    {"a hidden song for such a recorder", "type cd-rom\ntrack 1 500 400 audio\ncomplete", "type cd-rw",
        "track 1 0 900 audio\n", {{0, 900}}, "hidden before track 1 is its beginning", false},
    {"music with a scratch that players hide", "type cd-rom\ntrack 1 0 900 audio\ncrackles 500\ncomplete", "type cd-rw",
        "track 1 0 900 audio\n", {{0, 500}, {0, 1, true}, {501, 399}}},
    {"music in a drive that hides no scratches", "type cd-rom\ntrack 1 0 900 audio\nbare-sound\ncomplete", "type cd-rw",
        "track 1 0 900 audio\n", {{0, 900}}},
    {"scratched music", "type cd-rom\ntrack 1 0 400 audio\ntrack 1 400 400 audio\nscratch 550\ncomplete", "type cd-rw",
        "", {}, "track 2 at 0:00:02"},
    {"a scratch before track 1", "type cd-rom\ntrack 1 500 400 audio\nscratch 150\ncomplete", "type cd-rw", "", {},
        "hidden before track 1, at 0:00:02"},
    {"a list of tracks against copies", "type cd-rom\ntrack 1 500 400 audio\ntrack 1 100 400 audio\ncomplete",
        "type cd-rw", "", {}, "list of tracks is wrong"},
    {"music and data", "type cd-rom\ntrack 1 0 400 audio\ntrack 2 11800 400 data\ncomplete", "type cd-rw", "", {},
        "holds music"},
    {"data", "type cd-rom\ntrack 1 0 500 data\ncomplete", "type cd-r", "track 1 0 500 data\n", {{0, 500}}},
    {"data for a disc that holds music", "type cd-rom\ntrack 1 0 500 data\ncomplete",
        "type cd-rw\ntrack 1 0 500 audio\ncomplete", "track 1 0 500 data\n", {{0, 500}}},
    {"music for a disc that holds data", "type cd-rom\ntrack 1 0 500 audio\ncomplete",
        "type cd-rw\ntrack 1 0 500 data\ncomplete", "track 1 0 500 audio\n", {{0, 500}}},
    {"two tracks of data", "type cd-rom\ntrack 1 0 500 data\ntrack 1 500 600 data\ncomplete", "type cd-r",
        "track 1 0 1100 data\n", {{0, 1100}}},
    {"data written alone", "type cd-r\ntrack 1 0 502 data-alone\ncomplete", "type cd-rw", "track 1 0 500 data\n",
        {{0, 500}}},
    {"data written in packets", "type cd-r\ntrack 1 0 500 data\npackets 200\ncomplete", "type cd-rw",
        "track 1 0 500 data\n", {{0, 200}, {0, 7, true}, {207, 200}, {0, 7, true}, {414, 86}}},
    {"a DVD", "type dvd-rom\ntrack 1 0 512 data\ncomplete", "type dvd-rw", "track 1 0 512 data\n", {{0, 512}}},
    {"a rewritable DVD", "type dvd+rw\ncapacity 512\nformatted", "type dvd+r", "track 1 0 512 data\n", {{0, 512}}},
    {"a Blu-ray disc", "type bd-rom\ntrack 1 0 512 data\ncomplete", "type bd-re\ncapacity 2000", "formatted",
        {{0, 512}}},
    {"a DVD with three sessions, of which the drive lists two",
        "type dvd-r\ntrack 1 0 320 data\ntrack 2 352 320 data\ntrack 3 704 320 data\ncomplete\nlists-ends",
        "type dvd+r", "track 1 0 1024 data\n", {{0, 320}, {0, 32, true}, {352, 320}, {0, 32, true}, {704, 320}}},
    {"a scratched DVD", "type dvd-rom\ntrack 1 0 512 data\nscratch 500\ncomplete", "type dvd-r", "", {}, "block 500"},
    {"a protected DVD", "type dvd-rom\ntrack 1 0 512 data\nprotected\ncomplete", "type dvd-r", "", {}, "copyrighted"},
    {"a DVD whose list of tracks is scratched", "type dvd-rom\ntrack 1 0 512 data\nhides-tracks\ncomplete",
        "type dvd-r", "", {}, "list of tracks can't be read"},
    {"a Video CD", "type cd-rom\ntrack 1 0 500 data\ntrack 1 650 500 video\ncomplete", "type cd-r", "", {},
        "films of a Video CD"},
    {"a game with sound between its data", "type cd-rom\ntrack 1 0 500 data\npackets 7 1\ncomplete", "type cd-r", "",
        {}, "films of a Video CD"},
    {"a disc that was never closed", "type dvd-r\ntrack 1 0 512 data\nunclosed", "type dvd-r", "", {},
        "never closed. If a camera or TV recorder wrote it"},
    {"a second session that was never closed", "type cd-r\ntrack 1 0 500 data\ntrack 2 11900 400 data\nunclosed",
        "type cd-r", "track 1 0 500 data\n", {{0, 500}}, "holds more, which can't be read"},
    {"nothing", "type cd-r", "type cd-r", "", {}, "blank"},
};

// Puts the expected content together from the parts in their order. With a block of 2048 bytes,
// {0, 200}, {0, 7, true}, {207, 200} gives 200 blocks of the source, 14336 zero bytes, and then
// the source again from byte 423936. A part that begins behind the end of the content would make
// substr throw, so such parts have to be marked as silent.
std::string Take(const std::string& content, const std::vector<Part>& parts, size_t block)
{
    std::string taken;
    for (const Part& part : parts)
        taken += part.is_silent ? std::string(part.count * block, 0)
                                : content.substr(part.first * block, part.count * block);
    return taken;
}

// Wants two copies, and each time presses Return before there is another disc.
class Collector : public LNobody {
public:
    Collector(SimulatedBurner& burner, const Source& source) : m_burner(burner), m_source(source) {}

    bool IsThere() const override { return true; }
    int Ask(const LQuestion& question) override
    {
        told += question.text + "\n";
        if (question.caption == "Confirmation") // no other disc would take it
            return 1;
        const bool wants_disc = question.text.find("nsert ") != std::string::npos;
        // The flag is turned over only when a disc is asked for, as && stops before it otherwise.
        // The first such question sets it and nothing is put in, the second clears it and brings
        // the blank disc, and so on for the next copy. The code under test therefore has to notice
        // that the old disc is still there and ask again.
        if (wants_disc && !(m_is_hasty = !m_is_hasty)) {
            // Has to come before the exchange, as the finished copy can't be read from the drive
            // afterwards.
            Collect();
            m_burner.Insert(m_source.blank);
        }
        return 0;
    }
    // Checks for each task that the disc is only changed by one that declares writes_disc, by
    // comparing the disc's text before and after it.
    LTaskResult Watch(const LLongTask& task) override
    {
        const std::string before = m_burner.DiscText();
        const LTaskResult result = LNobody::Watch(task);
        EXPECT_TRUE(task.writes_disc || m_burner.DiscText() == before) << "a closed laptop would sleep meanwhile";
        return result;
    }

    void Collect()
    {
        const std::string disc = m_burner.DiscText();
        // Leaves out what is no copy: a blank disc nobody has written to, and the source itself,
        // which lies in the drive at the first exchange. The source is recognized by the beginning
        // of its text, so a source text must not be how the text of its copy begins.
        if (disc != m_source.blank && !disc.starts_with(m_source.disc))
            copies.push_back({disc, ContentOf(m_burner.Folder() + "/disc.audio") + ContentOf(m_burner.Data())});
    }

    struct Copy {
        std::string disc, content;
    };
    std::vector<Copy> copies;
    std::string told;

private:
    SimulatedBurner& m_burner;
    // Only a reference, so the Source has to live as long as the Collector. Of its fields the
    // Collector uses just disc and blank; tests further down leave the others empty.
    const Source& m_source;
    bool m_is_hasty = false;
};

} // namespace

class CopyOf : public testing::TestWithParam<Source> {};

// Runs each source twice, with one drive and with two. The person collects the finished copies at
// each exchange, and the test compares them with the parts from the table.
TEST_P(CopyOf, IsTheSameDiscOrThereIsNone)
{
    const Source& source = GetParam();
    const bool is_music = std::string_view(source.disc).find("audio") != std::string_view::npos;
    std::string content(1500 * (is_music ? kSound : kData), 0);
    // The generator has its default seed, so the content is the same in each run, and blocks that
    // get mixed up or left out show in the comparison.
    std::ranges::generate(content, std::minstd_rand());
    for (const bool has_two_drives : {false, true}) {
        SCOPED_TRACE(has_two_drives ? "with two drives" : "with one drive");
        // The second recorder is there in both rounds, but the person changes discs in it only in
        // the second one. If no copy is expected, it holds the blank disc from the beginning, so
        // that writing in spite of an error would be noticed at the end.
        SimulatedBurner first, second(&first);
        // With two drives, too, the disc may be put in again by mistake.
        second.Insert(source.copy.empty() ? source.blank : source.disc);
        first.Insert(source.disc);
        for (const SimulatedBurner* burner : {&first, &second})
            std::ofstream(burner->Folder() + (is_music ? "/disc.audio" : "/disc.img"), std::ios::binary) << content;

        Collector person(has_two_drives ? second : first, source);
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.settings.Verify = order.settings.EraseCDRW = true;
        order.settings.SAO = source.in_one_session;
        order.copies = 2;
        order.choose = [has_two_drives](BurnOrder& chosen, uint64_t) {
            // The bool serves as the number of the drive: false is 0, the drive that is read, and
            // true is 1, the second one.
            chosen.settings.ChooseDrive(has_two_drives);
            return true;
        };
        const BurnErrorCode result = CopyDisc(person, order);
        // No question follows the last copy, so it is still in the drive and has to be fetched
        // here. Without this call one copy of the two would be missing from the count.
        person.Collect();
        std::string told = person.told + BurnErrorCode::GetCodeMessage(result.code) + result.message;
        for (const BurnErrorEntry& entry : result.entries)
            told += BurnErrorCode::GetCodeMessage(entry.code) + entry.message;
        EXPECT_THAT(told, HasSubstr(source.words));
        EXPECT_EQ(result == kNoErrors, !source.copy.empty()) << result.code << result.message;
        EXPECT_EQ(person.copies.size(), source.copy.empty() ? 0 : 2);
        for (const Collector::Copy& copy : person.copies) {
            EXPECT_THAT(copy.disc, HasSubstr(source.copy));
            EXPECT_TRUE(copy.content == Take(content, source.parts, is_music ? kSound : kData));
        }
        if (source.copy.empty())
            EXPECT_EQ(second.DiscText(), source.blank);
    }
}

// With one drive nobody sees before what the next disc is, and an hour may have gone into reading the first.
TEST(ACopyThatWasRead, WaitsForADiscThatTakesIt)
{
    struct Disc {
        std::string blank;
        const char* words = ""; // with which another one is asked for
    };
    const std::string bad = "type dvd+r\ncapacity 5000\nfail-at 20", bad_cd = "type cd-r\nfail-at 20";
    const std::string used = "type dvd-rw\ncapacity 5000\ntrack 1 0 500 data\ncomplete\n";
    const struct {
        const char* disc;
        int copies;
        std::vector<Disc> blanks;
        bool may_erase = false; // the first one
    } cases[] = {
        {"type dvd-rom\ntrack 1 0 1200 data\ncomplete", 1,
            {{"type cd-r\ncapacity 1000", "do not fit on the disc - it holds 1 MB, and 3 MB are needed."},
                {bad, "Error Writing to Disc"}, {"type dvd+r\ncapacity 5000"}}},
        {"type dvd-rom\ntrack 1 0 1200 data\ncomplete", 2,
            {{"type dvd+r\ncapacity 5000"},
                {bad, "Error Writing to Disc (copy 2 of 2; the ones before it are complete).\n"},
                {"type dvd-rom\ntrack 1 0 500 data\ncomplete", "is not empty"}, {"type dvd+r\ncapacity 5000"}}},
        {"type cd-rom\ntrack 1 0 1200 audio\ncomplete", 1,
            {{"type dvd+r", "of another kind than is needed - use a CD."},
                {"type cd-r\ncapacity 1000", "it holds 0:00:13, and 0:00:16 are needed."},
                {bad_cd, "Error Writing to Disc"}, {"type cd-r"}}},
        {"type dvd-rom\ntrack 1 0 1200 data\ncomplete", 1,
            {{used + "fail-at 20", "Error Writing to Disc"}, {used, "is not empty"}, {"type dvd+r\ncapacity 5000"}},
            true},
    };
    for (const auto& [disc, copies, blanks, may_erase] : cases) {
        SCOPED_TRACE(disc);
        const bool is_music = std::string_view(disc).find("audio") != std::string_view::npos;
        std::string content(1200 * (is_music ? kSound : kData), 0);
        std::ranges::generate(content, std::minstd_rand());
        SimulatedBurner burner;
        burner.Insert(disc);
        // Worked out once and read again after each exchange, so it has to be the place where the
        // later discs of the case have their content too.
        const std::string data = is_music ? burner.Folder() + "/disc.audio" : burner.Data();
        std::ofstream(data, std::ios::binary) << content;

        struct : Viewer {
            int Ask(const LQuestion& question) override
            {
                // The first time, the person keeps the copy, and the question isn't noted in told.
                // A second one would be noted and upset the count of questions at the end.
                if (question.caption == "Discard Copy" && std::exchange(keeps_copy, false))
                    return 1;
                told.push_back(question.text);
                if (!inserts_next())
                    return question.buttons.front() == "Discard" ? 0 : 1;
                return 0;
            }
            std::vector<std::string> told;
            std::function<bool()> inserts_next;
            bool keeps_copy = true;
        } person;
        int good = 0;
        size_t inserted = 0;
        person.inserts_next = [&] {
            // Counts the disc that is about to be taken out, if it is a complete copy. The first
            // time it is the source that lies there, with the same content, and the check of
            // inserted keeps it from being counted.
            good += inserted && ContentOf(data) == content;
            if (inserted == blanks.size())
                return false;
            burner.Insert(blanks[inserted++].blank);
            return true;
        };
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.settings.EraseCDRW = may_erase;
        order.settings.Copies = copies;
        int chosen = 0;
        order.choose = [&](BurnOrder& choice, uint64_t) {
            // Also checked after the closed question, which left copy.iso behind: a choice that
            // was broken off must not reach the next one.
            EXPECT_EQ(choice.image_path, "") << "it would not be asked for";
            // In the case with two copies the first is complete when the second fails. From then
            // on the person has to be offered 2 - 1 = 1 copy.
            EXPECT_EQ(choice.settings.Copies, copies - good) << "the others are complete";
            choice.copies = choice.settings.Copies;
            constexpr int kClosed = 2; // by Escape, after the first bad disc: the question where the image goes
            if (++chosen == kClosed)
                choice.image_path = "copy.iso";
            return chosen != kClosed;
        };
        const BurnErrorCode result = CopyDisc(person, order);
        EXPECT_EQ(result.code, kNoErrors) << result.message;
        // One call of choose comes before the first disc, one after each refused disc, and one
        // more after the closed question. For three discs and one copy that is 1 + 2 + 1 = 4, so 3
        // remain. A complete copy that is followed by another doesn't lead to a call, which is why
        // copies - 1 is taken off.
        EXPECT_EQ(chosen - 1, int(blanks.size()) - (copies - 1)) << "without another disc, an image file is chosen";
        // The last disc was never taken out, so inserts_next hasn't counted it.
        EXPECT_EQ(good + (ContentOf(data) == content), copies);
        ASSERT_EQ(person.told.size(), blanks.size());
        // The question at i is asked with the disc i - 1 in the drive, so it has to tell what is
        // wrong with that one. The first question has no disc before it.
        for (size_t i = 1; i < blanks.size(); i++)
            EXPECT_THAT(person.told[i], HasSubstr(blanks[i - 1].words));
        // The image that was read has to serve for the later discs, too, however many of them
        // fail.
        EXPECT_EQ(std::ranges::count(person.tasks, "Reading Source Disc"), 1);
    }
}

TEST(ACopyThatWasRead, IsNotLostWithOneEscape)
{
    SimulatedBurner burner;
    burner.Insert("type dvd-rom\ntrack 1 0 512 data\ncomplete");
    std::string content(512 * kData, 0);
    std::ranges::generate(content, std::minstd_rand());
    std::ofstream(burner.Data(), std::ios::binary) << content;
    struct : Viewer {
        int Ask(const LQuestion& question) override
        {
            constexpr int kKeep = 1;
            if (question.caption == "Discard Copy") {
                discards++;
                return kKeep;
            }
            burner->Insert("type dvd+r");
            return 0;
        }
        SimulatedBurner* burner;
        int discards = 0;
    } person;
    person.burner = &burner;
    BurnOrder order;
    order.settings.CDDrive = 0;
    // Says no until the person has been asked about discarding the copy. The first call is
    // therefore the Escape; the person keeps the copy, and the second call lets it go on.
    order.choose = [&person](BurnOrder&, uint64_t) { return person.discards > 0; };
    EXPECT_EQ(CopyDisc(person, order).code, kNoErrors);
    EXPECT_EQ(ContentOf(burner.Data()), content);
    EXPECT_EQ(person.discards, 1);
}

// What is there when the person is asked for the next disc, and may be erased, is none to write to.
static void CopyAndExpectAnotherQuestion(const std::function<void()>& when_asked)
{
    Viewer person;
    person.answers = {{"Copy Disc", [&] {
                           when_asked();
                           return std::ranges::count(person.questions, "Copy Disc") > 1;
                       }}};
    BurnOrder order;
    order.settings.CDDrive = 0;
    // The assignment is also the value that is returned: it gives leave to erase and agrees at the
    // same time. So it isn't a missing permission that protects the disc.
    order.choose = [](BurnOrder& choice, uint64_t) { return choice.settings.EraseCDRW = true; };
    EXPECT_EQ(CopyDisc(person, order).code, kCanceled);
    EXPECT_THAT(person.questions, testing::ElementsAre("Copy Disc", "Copy Disc", "Discard Copy"));
}

// It need not be as long as its disc: a DVD+RW tells only how much it holds, and two blocks of many CDs can't be read.
TEST(ACopyMadeEarlier, IsNotErasedForAnotherOne)
{
    const std::string cd = "type cd-rom\ntrack 1 0 900 audio\ntrack 1 900 900 audio\ncomplete";
    // Each pair holds a source and a copy whose text differs from it: no length at all, 1202
    // blocks against 1200, and a second track at 1050 instead of 900 because of a pause of 150
    // blocks.
    for (const auto& [disc, copy] :
        {std::pair<std::string, std::string>("type dvd-rom\ntrack 1 0 1200 data\ncomplete", "type dvd+rw\nformatted"),
            {"type cd-r\ntrack 1 0 1202 data-alone\ncomplete", "type cd-rw\ntrack 1 0 1200 data\ncomplete"},
            {cd, "type cd-rw\ntrack 1 0 900 audio\ntrack 1 1050 900 audio\ncomplete"}}) {
        SCOPED_TRACE(copy);
        SimulatedBurner burner;
        std::string content(1200 * kData, 0);
        std::ranges::generate(content, std::minstd_rand());
        const auto insert = [&](const std::string& text) {
            burner.Insert(text);
            std::ofstream(burner.Data(), std::ios::binary) << content;
        };
        insert(disc);
        CopyAndExpectAnotherQuestion([&, copy = copy] { insert(copy); });
    }
}

// Who has only one rewritable disc begins anew with it.
TEST(ACopyThatWasBrokenOff, IsErasedForTheNextTry)
{
    SimulatedBurner burner;
    std::string content(1200 * kData, 0);
    std::ranges::generate(content, std::minstd_rand());
    const auto insert = [&](const std::string& text, size_t blocks) {
        burner.Insert(text);
        std::ofstream(burner.Data(), std::ios::binary) << content.substr(0, blocks * kData);
    };
    insert("type dvd-rom\ntrack 1 0 1200 data\ncomplete", 1200);
    Viewer person;
    person.answers = {{"Copy Disc", [&] {
                           insert("type cd-rw\ntrack 1 0 700 data\ncomplete", 700);
                           // A second question would be answered with 1 and cancel the copy. The
                           // expected kNoErrors therefore means that the disc was taken at the
                           // first question.
                           return std::ranges::count(person.questions, "Copy Disc") > 1;
                       }}};
    BurnOrder order;
    order.settings.CDDrive = 0;
    order.choose = [](BurnOrder& choice, uint64_t) { return choice.settings.EraseCDRW = true; };
    EXPECT_EQ(CopyDisc(person, order).code, kNoErrors);
    EXPECT_TRUE(ContentOf(burner.Data()) == content);
}

// The disc that was read may still lie there when the drive can be asked again.
TEST(CopyOfADisc, WaitsWhileNobodyCanTellWhichDiscLiesInTheDrive)
{
    for (const char* const content : {"data", "audio"}) {
        SCOPED_TRACE(content);
        SimulatedBurner burner;
        burner.Insert(LFormat("type cd-rw\ntrack 1 0 1200 %s\ncomplete", content));
        // It is enough that the file exists; it is put there when the next disc is asked for,
        // after the source has been read.
        CopyAndExpectAnotherQuestion([&burner] { std::ofstream(burner.Folder() + "/forbidden") << ""; });
    }
}

// Players want nothing else. Some people make CDs with such films for other players, and data discs may hold them.
TEST(CopyOfFilms, NeedsADiscOfTheirKind)
{
    const TemporaryFolder folder;
    const struct {
        // An empty reason means that the copy has to succeed. The cases go in pairs: the folder
        // counts at the top of a DVD or Blu-ray disc, but not inside another folder, and VIDEO_TS
        // on a CD is no obstacle.
        const char *disc, *films, *reason;
    } cases[] = {{"type dvd-rom", "VIDEO_TS", "use a DVD"}, {"type dvd-rom", "Films/VIDEO_TS", ""},
        {"type cd-r", "VIDEO_TS", ""}, {"type bd-r", "BDMV", "use a Blu-ray"}, {"type bd-r", "Films/BDMV", ""}};
    for (const auto& [disc, films, reason] : cases) {
        SCOPED_TRACE(LFormat("%s %s", disc, films));
        const std::string files = folder / "files", image = folder / "image";
        // The folder is used for all cases, so the files of the one before are removed first;
        // otherwise its films would get into this image as well.
        OutputOf("rm -rf " + files + "; mkdir -p " + files + "/AUDIO_TS " + files + "/" + films + "; head -c 900000 " +
                 "/dev/urandom > " + files + "/" + films + "/VTS_01_1.VOB; xorriso -as mkisofs -quiet -o " + image +
                 " " + files);
        const auto block_count = std::filesystem::file_size(image) / kData;
        SimulatedBurner reader, recorder(&reader);
        reader.Insert(LFormat("%s\ntrack 1 0 %d data\ncomplete", disc, block_count));
        std::filesystem::copy_file(image, reader.Data());
        recorder.Insert("type cd-r");
        LNobody script;
        BurnOrder order;
        order.settings.CDDrive = 0;
        // Names the second recorder as the target. With it set, the copy needs neither choose nor
        // a person to put a disc in.
        order.image_path = "/dev/sr1";
        const BurnErrorCode copied = CopyDisc(script, order);
        EXPECT_EQ(copied.code, *reason ? kWrongDisc : kNoErrors);
        EXPECT_EQ(copied.message, reason);
        // A refusal has to come before anything is written: the disc in the recorder may only be
        // changed if there was no reason against it.
        EXPECT_EQ(recorder.DiscText() == "type cd-r", *reason != '\0');
    }
}

// The last block that was written tells where the files are.
TEST(CopyOfADiscUsedLikeAStick, IsOnlyMadeWhereItCanBeRead)
{
    const TemporaryFolder folder;
    const std::string image = folder / "image", saved = folder / "saved";
    EXPECT_THAT(OutputOf("truncate -s 20M " + image + " && mkudffs --media-type=dvdr --minblocks=300 " + image),
        HasSubstr("vatblock=303\n"));
    // Cuts the image off right behind block 303, which mkudffs names as the place of the table, so
    // 304 blocks remain and the table is in the last one.
    std::filesystem::resize_file(image, 304 * kData);
    for (const char* blank : {"type dvd-r", "type bd-r", "type dvd+rw"})
        for (const char* way : {"as a copy", "from an image", "from an image by another program"}) {
            SCOPED_TRACE(std::string(blank) + " " + way);
            const bool is_saved_before = way == std::string("from an image"), is_copy = way == std::string("as a copy");
            const Source source{"", "type dvd-r\ntrack 1 0 304 data\ncomplete", blank, "", {}};
            SimulatedBurner burner;
            burner.Insert(source.disc);
            std::filesystem::copy_file(image, burner.Data());
            Collector person(burner, source);
            BurnOrder order;
            order.settings.CDDrive = 0;
            order.choose = [](BurnOrder&, uint64_t) { return true; };
            // Saving gets an order of its own, so that writing begins with the one set up above in
            // each of the three ways.
            if (BurnOrder saving = order; is_saved_before)
                EXPECT_EQ(CreateIsoFromDisc(person, saving, saved, {}).code, kNoErrors);
            // A copy needs the source in the drive and gets the blank disc when it asks. The other
            // two ways write an image that is there already, so the disc is changed beforehand.
            if (!is_copy)
                burner.Insert(blank);
            // A DVD+RW is refused in each of the three ways and has to remain blank, while the two
            // kinds that are written once take the files.
            const bool is_written_once = blank != std::string("type dvd+rw");
            const BurnErrorCode result =
                is_copy ? CopyDisc(person, order) : WriteIsoToDisc(person, order, is_saved_before ? saved : image);
            EXPECT_EQ(result.code, is_written_once ? kNoErrors : kWrongDisc);
            EXPECT_THAT(person.told, testing::Not(HasSubstr("incomplete"))) << "it has room for more files";
            EXPECT_EQ(burner.DiscText() == blank, !is_written_once);
            if (!is_written_once)
                continue;
            // The size of what was written tells the last block, since it need not be 303 any
            // more. udfinfo is told to look for the table there and complains if the table was
            // made for another place.
            const auto last = std::filesystem::file_size(burner.Data()) / kData - 1;
            EXPECT_THAT(OutputOf(LFormat("udfinfo --vatblock=%d %s 2>&1", last, burner.Data())),
                testing::Not(HasSubstr("expected at block")));
        }
}

// Looking at its files and taking it out change it: its UDF notes when that was.
TEST(CopyOfADiscUsedLikeAStick, NeverGoesOverTheDisc)
{
    const TemporaryFolder folder;
    const std::string image = folder / "image";
    OutputOf("truncate -s 20M " + image + " && mkudffs -b 2048 --media-type=dvdram --udfrev=2.01 " + image);
    const Source source{"", "type dvd-ram\nformatted", "type dvd-ram", "", {}};
    SimulatedBurner burner;
    std::string used = ContentOf(image);
    constexpr size_t kTakenOut = 27, kLookedAt = 91; // where the times end
    size_t notes = 0;
    for (size_t block = 0; block < used.size(); block += kData) {
        // The length has to be given because the second byte is zero: as a plain C string the text
        // would end after one byte and never equal the two from the image.
        const bool was_taken_out = used.compare(block, 2, {"\x09\0", 2}) == 0;
        if (was_taken_out || used.compare(block, 2, "\x0a\x01") == 0) {
            // One changed byte in each such block stands for a later time. The rest stays as it
            // was read, so the disc is the same one with slightly different content.
            used[block + (was_taken_out ? kTakenOut : kLookedAt)]++;
            notes++;
        }
    }
    // Makes sure that something was changed. With an unchanged image the test would pass without
    // having tried anything.
    ASSERT_GE(notes, 2u);
    for (const std::string fingerprint : {"", "\nscratch 100"}) { // a part of it can no longer be read then
        burner.Insert(source.disc);
        std::filesystem::copy_file(image, burner.Data(), std::filesystem::copy_options::overwrite_existing);
        Collector person(burner, source);
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.settings.EraseCDRW = true;
        // Called after the disc has been read and before another is asked for, the moment at which
        // the person may have looked at it. Since erasing is allowed and the Collector first
        // presses Return with the old disc in place, only recognizing the disc in spite of the
        // changes saves it.
        order.choose = [&](BurnOrder&, uint64_t) {
            burner.Insert(source.disc + fingerprint);
            std::ofstream(burner.Data(), std::ios::binary) << used;
            return true;
        };
        EXPECT_EQ(CopyDisc(person, order).code, kNoErrors) << fingerprint;
        EXPECT_THAT(person.told, HasSubstr("Please insert the disc to write to")) << fingerprint;
    }
}

// Its image begins with the list of files of the last session, and the disc with that of the first.
TEST(CopyOfADiscWithTwoSessions, NeverGoesOverTheDisc)
{
    const Source source{"", "type cd-rw\ntrack 1 0 500 data\ntrack 2 1000 500 data\ncomplete", "type cd-rw", "", {}};
    std::string content(1500 * kData, 0);
    content.replace(16 * kData, 7, "\1CD001\1");
    // The second session begins at 1000, so its block 16 is block 1016 of the disc. The four added
    // characters tell the two lists apart.
    content.replace(1016 * kData, 11, "\1CD001\1 NEW");
    SimulatedBurner burner;
    burner.Insert(source.disc);
    std::ofstream(burner.Data(), std::ios::binary) << content;
    Collector person(burner, source);
    BurnOrder order;
    order.settings.CDDrive = 0;
    order.settings.EraseCDRW = true;
    order.choose = [](BurnOrder&, uint64_t) { return true; };
    EXPECT_EQ(CopyDisc(person, order).code, kNoErrors);
    EXPECT_THAT(person.told, HasSubstr("Please insert the disc to write to"));
    // Block 16 of the finished copy has to hold the list of the second session, so that the later
    // files are found there.
    EXPECT_EQ(ContentOf(burner.Data()).substr(16 * kData, 11), "\1CD001\1 NEW");
}

// Such a drive knows no more of a track than where the next one begins, and nobody can read what lies between sessions.
TEST(CopyOfADiscWithTwoSessions, IsMadeFromADriveThatCannotWrite)
{
    const std::vector<Source> discs = {
        {"data", "type cd-r\ntrack 1 0 500 data\ntrack 2 11900 400 data\ncomplete", "type cd-r",
            "track 1 0 12300 data\n", {{0, 500}, {0, 11400, true}, {11900, 400}}},
        {"music", "type cd-r\ntrack 1 0 400 audio\ntrack 2 11800 500 audio\ncomplete", "type cd-r",
            "track 1 0 400 audio\ntrack 1 400 500 audio\n", {{0, 400}, {11800, 500}}},
    };
    for (const Source& disc : discs) {
        SCOPED_TRACE(disc.name);
        const bool is_music = disc.name == std::string("music");
        const std::string file = is_music ? "/disc.audio" : "/disc.img";
        const size_t block = is_music ? kSound : kData;
        std::string content(12300 * block, 0);
        std::ranges::generate(content, std::minstd_rand());
        SimulatedBurner reader, recorder(&reader);
        std::ofstream(reader.Folder() + "/reader").put('\n');
        reader.Insert(disc.disc);
        std::ofstream(reader.Folder() + file, std::ios::binary) << content;
        recorder.Insert(disc.blank);

        LNobody nobody;
        BurnOrder order;
        order.settings.CDDrive = 0;
        order.image_path = "/dev/sr1";
        const BurnErrorCode result = CopyDisc(nobody, order);
        EXPECT_EQ(result.code, kNoErrors) << result.message;
        EXPECT_THAT(recorder.DiscText(), HasSubstr(disc.copy));
        EXPECT_TRUE(ContentOf(recorder.Folder() + file) == Take(content, disc.parts, block));
    }
}

// GoogleTest takes only letters, digits and underscores in such a name, so the rest is dropped: "a
// DVD" becomes aDVD. The names in the table have to differ after that, too.
INSTANTIATE_TEST_SUITE_P(EachKind, CopyOf, testing::ValuesIn(kSources), [](const auto& source) {
    std::string name = source.param.name;
    std::erase_if(name, [](char c) { return !isalnum(c); });
    return name;
});
