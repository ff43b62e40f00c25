// Files that lie on a share of another computer, in a cloud or on a phone, and the discs that are made of them.

#include "support/share.h"

#include "app/program.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sstream>

namespace {

std::string ContentOf(const std::string& path)
{
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

struct Case {
    const char* name;
    const char* type;
    const char* disc;
    SharedFile file = {};
    const char* reason = ""; // why the disc isn't whole
};

void PrintTo(const Case& c, std::ostream* out)
{
    *out << c.type;
}

class DiscsOfShares : public testing::TestWithParam<Case> {
protected:
    // Answers what is on the disc then; nothing when nothing was written.
    std::string Burn(const std::string& folder, const std::string& name, Outcome& run)
    {
        m_burner.Insert(GetParam().disc);
        std::filesystem::remove(m_burner.Data());
        run = Orvelle("-drive /dev/sr0 -type " + std::string(GetParam().type) + " -file " + folder + "/" + name +
                          " -burn -hide -exit",
            "SIMULATED_BURNER=" + m_burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY);
        return ContentOf(m_burner.Data());
    }

private:
    SimulatedBurner m_burner;
};

TEST_P(DiscsOfShares, AreWholeOrTheFileIsNamed)
{
    const TemporaryFolder local;
    OutputOf(
        "cd " + local.Path() + " && sox -n -r 44100 -c 2 song.flac synth 5 sine 400 vol 0.3 && seq 100000 >numbers");
    const std::string name = std::string(GetParam().type) == "audio" ? "song.flac" : "numbers";
    SharedFile file = GetParam().file;
    file.content = ContentOf(local / name);
    OnShare({{name, file}}, [&](const std::string& share) {
        Outcome run;
        const std::string disc = Burn(share, name, run), reason = GetParam().reason;
        EXPECT_EQ(run.status, reason.empty() ? 0 : 1) << run.output;
        EXPECT_THAT(run.output, testing::HasSubstr(reason));
        if (!reason.empty())
            EXPECT_THAT(run.output, testing::HasSubstr(name));
        else if (name == "numbers")
            EXPECT_NE(disc.find(file.content), disc.npos);
        else
            EXPECT_TRUE(disc == Burn(local.Path(), name, run));
    });
}

constexpr const char* kHidden = "it tells its size only when it is read. Copy it to the hard drive first";

INSTANTIATE_TEST_SUITE_P(Shares, DiscsOfShares,
    testing::Values(Case{"Data", "datadvd", "type dvd+r"}, Case{"Audio", "audio", "type cd-r"},
        Case{"DataWithAHiddenSize", "datadvd", "type dvd+r", {.hides_size = true}, kHidden},
        Case{"AudioWithAHiddenSize", "audio", "type cd-r", {.hides_size = true}, kHidden},
        Case{"FilmWithAHiddenSize", "videodvd", "type dvd+r", {.hides_size = true}, kHidden},
        Case{"DataAfterAFailure", "datadvd", "type dvd+r", {.failures = 1}},
        Case{"UdfAfterTwoFailures", "udfbluray", "type bd-r", {.failures = 2}},
        Case{"DataThatStaysAway", "datadvd", "type dvd+r", {.failures = 1000}, "Input/output error"}),
    [](const auto& info) { return info.param.name; });

} // namespace
