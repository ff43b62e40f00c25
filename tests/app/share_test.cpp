// Files that lie on a share of another computer, in a cloud or on a phone, and the discs that are made of them.

#include "support/share.h"

#include "app/program.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/film.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace {

// Answers an empty string when the file can't be opened. Burn relies on that for a disc on which
// nothing was written.
std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// One row of the table at the end. The job is run on the file twice at most: from the share and,
// for a song, from the local folder.
struct Case {
    const char* name;
    const char* job; // the file's path comes behind it
    // What lies in the simulated drive, as SimulatedBurner::Insert takes it.
    const char* disc;
    // The name of one of the files that the test makes, used both in the local folder and on the
    // share.
    const char* source;
    // How the share behaves for this file. The content is left out here, because the test fills it
    // in from the local file.
    SharedFile file = {};
    // Empty means that the run must succeed. Otherwise it must end with status 1 and print this
    // text and the name of the file.
    const char* reason = ""; // why the disc isn't whole
};

// GoogleTest finds this by its name and signature and uses it in messages; otherwise it would
// print the bytes of the struct.
void PrintTo(const Case& c, std::ostream* out)
{
    *out << c.job;
}

class DiscsOfShares : public testing::TestWithParam<Case> {
protected:
    // Answers what is on the disc then; nothing when nothing was written.
    std::string Burn(const std::string& folder, const std::string& name, Outcome& run)
    {
        m_burner.Insert(GetParam().disc);
        // The song cases burn twice. Data left by an earlier burn would be taken for that of a run
        // that wrote nothing.
        std::filesystem::remove(m_burner.Data());
        run = Orvelle("-hide -exit -drive /dev/sr0 " + std::string(GetParam().job) + " " + folder + "/" + name,
            "SIMULATED_BURNER=" + m_burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);
        return ContentOf(m_burner.Data());
    }

private:
    SimulatedBurner m_burner;
};

TEST_P(DiscsOfShares, AreWholeOrTheFileIsNamed)
{
    const TemporaryFolder local;
    // All sources are made for each case, though it uses one. The lines of numbers are all
    // different, so a portion that was lost, repeated or swapped on the way would be noticed.
    OutputOf("cd " + local.Path() +
             " && sox -n -r 44100 -c 2 song.flac synth 5 sine 400 vol 0.3 && sox song.flac song.wav && "
             "seq 100000 >numbers && "
             "genisoimage -quiet -o image numbers");
    MakeFilm(local / "film.avi", 2);
    const std::string name = GetParam().source;
    // The parameter is constant, so the content goes into a copy.
    SharedFile file = GetParam().file;
    file.content = ContentOf(local / name);
    OnShare({{name, file}}, [&](const std::string& share) {
        Outcome run;
        // A data disc or image holds the bytes of the file, which can be searched for. A song is
        // decoded first, so its disc is compared with one burned from the local copy.
        const std::string disc = Burn(share, name, run), reason = GetParam().reason;
        EXPECT_EQ(run.status, reason.empty() ? 0 : 1) << run.output;
        // With an empty reason this matches any output.
        EXPECT_THAT(run.output, testing::HasSubstr(reason));
        if (!reason.empty())
            EXPECT_THAT(run.output, testing::HasSubstr(name));
        else if (name == "song.flac")
            EXPECT_TRUE(disc == Burn(local.Path(), name, run));
        else
            EXPECT_NE(disc.find(file.content), disc.npos);
    });
}

// A file manager may be at work in the folder, or the share goes away.
TEST(FolderOfAShare, IsNotBurnedWithoutAFileOfIt)
{
    const TemporaryFolder local;
    // In turn the photo gets another name, the listing breaks off, and reading is refused. The
    // letter beside it is fine each time, so a program that skipped what it can't get would still
    // make a disc and end with 0.
    const std::pair<SharedFile, const char*> cases[] = {{{.is_renamed = true}, "/photo: No such file or directory"},
        {{.ends_list = true}, ": Input/output error"},
        {{.is_refused = true}, "/photo\" cannot be read: Permission denied"}};
    for (const auto& [photo, reason] : cases)
        OnShare({{"letter", {.content = "Dear all,"}}, {"photo", photo}}, [&](const std::string& share) {
            const Outcome run =
                Orvelle("-hide -exit -type datadvd -burn -drive " + (local / "x.iso") + " -file " + share);
            EXPECT_EQ(run.status, 1);
            EXPECT_THAT(run.output, testing::HasSubstr(reason));
        });
}

// A cloud without a network still tells the names and sizes of its files.
TEST(FolderOfAShare, CostsNoDiscWhileItsFilesAreAway)
{
    // Two failures must be overcome by trying again: the run ends with 0 and names no file. With
    // 1000 it must give up, name both files, not only the first, and leave the disc blank.
    for (const int failures : {2, 1000}) {
        SCOPED_TRACE(failures);
        const SharedFile photo{.content = "p", .failures = failures};
        OnShare({{"a.jpg", photo}, {"b.jpg", photo}}, [&](const std::string& share) {
            SimulatedBurner burner;
            burner.Insert("type dvd-r");
            const Outcome run = Orvelle("-hide -exit -type datadvd -burn -drive /dev/sr0 -file " + share,
                "SIMULATED_BURNER=" + burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);
            const bool comes_back = failures == 2;
            EXPECT_EQ(run.status, comes_back ? 0 : 1) << run.output;
            // The text is still what was inserted only if nothing was written to the disc.
            EXPECT_EQ(burner.DiscText() == "type dvd-r", !comes_back);
            for (const char* name : {"a.jpg", "b.jpg"})
                EXPECT_EQ(run.output.find(name) == run.output.npos, comes_back);
        });
    }
}

// Parts of the messages that rows below expect as their reason. One or two failures have no reason
// there, as the program must get over them; 1000 stand for a file that stays away.
constexpr const char* kInOneGo = "it can only be read from its beginning to its end";
constexpr const char* kAway = "Input/output error";
constexpr const char* kHidden = "it tells its size only when it is read. Copy it to the hard drive first";

// clang-format off
INSTANTIATE_TEST_SUITE_P(Shares, DiscsOfShares, testing::Values(
    Case{"Data", "-type datadvd -burn -file", "type dvd+r", "numbers"},
    Case{"DataWithoutANumber", "-type datadvd -burn -file", "type dvd+r", "numbers", {.has_inode = false}},
    Case{"DataWithAHiddenSize", "-type datadvd -burn -file", "type dvd+r", "numbers", {.hides_size = true}, kHidden},
    Case{"DataAfterAFailure", "-type datadvd -burn -file", "type dvd+r", "numbers", {.failures = 1}},
    Case{"DataThatStaysAway", "-type datadvd -burn -file", "type dvd+r", "numbers", {.failures = 1000}, kAway},
    Case{"UdfAfterTwoFailures", "-type udfbluray -burn -file", "type bd-r", "numbers", {.failures = 2}},
    Case{"ImageWithAHiddenSize", "-isowrite", "type dvd+r", "image", {.hides_size = true}, kHidden},
    Case{"ImageAfterAFailure", "-isowrite", "type dvd+r", "image", {.failures = 1}},
    Case{"ImageThatStaysAway", "-isowrite", "type dvd+r", "image", {.failures = 1000}, kAway},
    Case{"Audio", "-type audio -burn -file", "type cd-r", "song.flac"},
    Case{"AudioWithAHiddenSize", "-type audio -burn -file", "type cd-r", "song.flac", {.hides_size = true}, kHidden},
    Case{"AudioInOneGo", "-type audio -burn -file", "type cd-r", "song.wav", {.in_one_go = true}, kInOneGo},
    Case{"AudioAfterAFailure", "-type audio -burn -file", "type cd-r", "song.flac", {.failures = 1}},
    Case{"AudioThatStaysAway", "-type audio -burn -file", "type cd-r", "song.flac", {.failures = 1000}, "Cannot open"},
    Case{"FilmWithAHiddenSize", "-type videodvd -burn -file", "type dvd+r", "film.avi", {.hides_size = true}, kHidden},
    Case{"FilmThatStaysAway", "-type videodvd -burn -file", "type dvd+r", "film.avi", {.failures = 1000}, kAway}
), [](const auto& info) { return info.param.name; });
// clang-format on

} // namespace
