// What people ask for, what lies in the recorder meanwhile, and how it ends. A new way to lose something is a new row.

#include "app/program.h"
#include "discrec/types/disk_type.h"
#include "foundation/settings/settings.h"
#include "simulated_burner/simulated_burner.h"
#include "support/command.h"
#include "support/temporary_folder.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <sstream>

namespace files = std::filesystem;

namespace {

#define DRIVE "-drive 'ORVELLE SIMULATED BURNER' "
// Until the test is over.
#define USED_ELSEWHERE                                                                                                 \
    "flock $SIMULATED_BURNER/in-use sh -c 'while [ -e $SIMULATED_BURNER/disc.txt ]; do sleep 0.1; done' >/dev/null "   \
    "2>&1 &"
// As on a disk that others fill meanwhile, or where the person's quota ends.
#define HALF_THE_ROOM "env --ignore-signal=XFSZ prlimit --fsize=500000"
constexpr const char* kDisc = "the disc"; // among the files

// The program starts in a folder with "photos" to burn and "old.iso", an image that holds the folder "old".
struct Case {
    const char* name;
    std::string disc = {};      // the lines of its disc.txt; "full" puts old.iso on it, and $LAST is the last block
    std::string settings = {};  // of burning, such as "Verify Finalize=0": those without a number are on
    std::string prepare = {};   // a shell line in the folder, before the start
    std::string runner = {};    // a command that runs the program, such as one that limits it
    std::string arguments = {}; // "-hide" and "-exit" are added
    int status = 0;
    std::vector<std::string> words = {}; // that the person reads
    std::string changed = {};            // the only file that is new or another one: a path, or kDisc
    std::string holds = {};              // the folder that it then holds
};

void PrintTo(const Case& c, std::ostream* out)
{
    *out << c.arguments;
}

class Situation : public testing::Test {
protected:
    Situation()
    {
        files::current_path(m_folder.Path());
        OutputOf("mkdir photos photos/Ünder old temp home && echo 'Dear all,' >photos/letter.txt && "
                 "seq 50000 >photos/Ünder/numbers && seq 300000 >old/z && "
                 "xorriso -as mkisofs -quiet -J -r -no-pad -V OLD -o old.iso -graft-points /old=old 2>&1");
        setenv("ORVELLE_HOME", (m_folder / "home").c_str(), 1);
        LSettings::SetString("Settings", "TempFolder", m_folder / "temp");
    }
    ~Situation() override
    {
        setenv("ORVELLE_HOME", m_home_before.c_str(), 1);
        files::current_path("/");
    }

    void Insert(std::string disc) { Insert(m_burner, std::move(disc)); }
    static void Insert(SimulatedBurner& burner, std::string disc)
    {
        const auto blocks = files::file_size("old.iso") / 2048;
        const auto replace = [&disc](std::string_view what, const std::string& with) {
            if (const size_t at = disc.find(what); at != disc.npos)
                disc.replace(at, what.size(), with);
        };
        const bool is_full = disc.find("full") != disc.npos;
        replace("full", "formatted\ntrack 1 0 " + std::to_string(blocks) + " data\ncomplete");
        replace("$LAST", std::to_string(blocks - 1));
        burner.Insert(disc);
        if (is_full)
            files::copy_file("old.iso", burner.Data());
    }

    // Of all files, hidden ones too, except the program's own; and of what is on the disc.
    std::map<std::string, std::string> Checksums() const
    {
        std::map<std::string, std::string> sums;
        std::istringstream lines(OutputOf(
            "find . " + m_burner.Data() + " -path ./home -prune -o -type f -exec sha256sum {} + 2>/dev/null || true"));
        for (std::string sum, path; lines >> sum && std::getline(lines >> std::ws, path);)
            sums[path == m_burner.Data() ? kDisc : path.substr(2)] = sum;
        return sums;
    }

    Outcome Run(const std::string& arguments, const std::string& runner = {}) const
    {
        return Orvelle(arguments + " -hide -exit",
            "SIMULATED_BURNER=" + m_burner.Folder() + " LD_PRELOAD=" SIMULATED_BURNER_LIBRARY " " + runner);
    }

    // Does something as soon as somebody waits for this file or drive.
    static void Meanwhile(const std::string& hangs, const std::string& action)
    {
        OutputOf("touch " + hangs + "; (" + Once(hangs, action) + ") >/dev/null 2>&1 &");
    }

    // The shell lines for that, when the file or drive hangs already.
    static std::string Once(const std::string& hangs, const std::string& action)
    {
        return "until [ -s " + hangs + " ]; do sleep 0.01; done; " + action + " rm -f " + hangs + "; ";
    }

    // For an action of Meanwhile: something else that is to wait, and what happens then.
    static std::string Then(const std::string& hangs, const std::string& action)
    {
        return "touch " + hangs + "; rm $SIMULATED_BURNER/hangs; " + Once(hangs, action);
    }

    SimulatedBurner m_burner;

private:
    const TemporaryFolder m_folder;
    const std::string m_home_before = getenv("ORVELLE_HOME");
};

class Outcomes : public Situation, public testing::WithParamInterface<Case> {};

TEST_P(Outcomes, AreToldAndNothingElseIsTouched)
{
    const Case& c = GetParam();
    if (!c.disc.empty())
        Insert(c.disc);
    OutputOf(c.prepare + " :");
    std::istringstream settings(c.settings);
    for (std::string name; settings >> name;) {
        const size_t end = name.find('=');
        LSettings::SetString("CDRecorder", name.substr(0, end), end == name.npos ? "1" : name.substr(end + 1));
    }

    auto before = Checksums();
    const Outcome run = Run(c.arguments, c.runner);
    EXPECT_EQ(run.status, c.status) << run.output;
    for (const std::string& words : c.words)
        EXPECT_THAT(run.output, testing::HasSubstr(words));

    auto after = Checksums();
    if (!c.changed.empty()) {
        EXPECT_NE(before[c.changed], after[c.changed]) << c.changed;
        EXPECT_TRUE(c.holds.empty() || ImageHolds(c.changed == kDisc ? m_burner.Data() : c.changed, c.holds));
        before.erase(c.changed);
        after.erase(c.changed);
    }
    EXPECT_EQ(before, after);
}

std::string NameOf(const testing::TestParamInfo<Case>& info)
{
    return info.param.name;
}

// clang-format off
INSTANTIATE_TEST_SUITE_P(Burning, Outcomes, testing::Values(
    Case{.name = "ABlankDisc", .disc = "type dvd+r", .settings = "Verify CDLoadEject",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ABlurayDiscThatAnotherProgramHasOnlyFormatted", .disc = "type bd-r\nformatted",
        .arguments = DRIVE "-type databluray -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "NoBlurayDiscInADvdRecorder", .disc = "type bd-r", .prepare = "touch $SIMULATED_BURNER/dvd-recorder;",
        .arguments = DRIVE "-type databluray -file photos -burn",
        .status = 1, .words = {"The drive cannot write to discs of this kind"}},
    Case{.name = "AnEmptyDiscInADriveThatOnlyReads", .disc = "type dvd-r", .prepare = "touch $SIMULATED_BURNER/reader;"
            "mkdir -p $SIMULATED_BURNER/proc/sys/dev/cdrom; printf "
            "'\\ndrive name: sr0\\ndrive speed: 48\\nCan write CD-R: 0\\n' >$SIMULATED_BURNER/proc/sys/dev/cdrom/info;",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"it can only read discs"}},
    Case{.name = "NoDiscInABlurayRecorder", .disc = "type bd-r", .prepare = "rm $SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-type databluray -file photos -burn",
        .status = 1, .words = {"There is no disc in the drive"}},
    Case{.name = "ADriveByItsDevice", .disc = "type dvd+r",
        .arguments = "-drive /dev/sr0 -type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ADriveThatIsUnpluggedIsNoImageFile", .disc = "type dvd+r",
        .arguments = "-drive /dev/sr7 -type datadvd -file photos -burn",
        .status = 1, .words = {"/dev/sr7: there is no such drive"}},
    Case{.name = "AWordIsNoNumber", .disc = "type dvd+r",
        .arguments = DRIVE "-type datadvd -file photos -copies two -normalize loud -burn",
        .status = 1, .words = {"-copies two: this is no number", "-normalize loud: this is no number"}},
    Case{.name = "AWriteErrorIsTold", .disc = "type dvd+r\nfail-at 100",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"Try another disc or a lower speed.\nError Writing to Disc - "}, .changed = kDisc},
    Case{.name = "ADriveThatLosesItsCableIsNoBadDisc", .disc = "type dvd+r\nspeed 4000",
        .prepare = "truncate -s 9000000 large; (until [ -s $SIMULATED_BURNER/disc.img ]; do sleep 0.01; done; "
                   "touch $SIMULATED_BURNER/unplugged) >/dev/null 2>&1 &",
        .arguments = DRIVE "-type datadvd -file large -burn",
        .status = 1, .words = {"The drive is missing or does not respond"}, .changed = kDisc},
    Case{.name = "AWornDiscThatLosesItsBeginningIsNotCalledGood", .disc = "type dvd+rw\nlasts 1",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"Failed to synchronize drive cache"}, .changed = kDisc},
    Case{.name = "ADiscThatForgetsIsNotCalledGood", .disc = "type dvd+r\nforgets 100", .settings = "Verify",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"Verification of the burn failed"}, .changed = kDisc},
    Case{.name = "AScratchAmongEqualBlocksIsNotCalledGood", .disc = "type dvd+r\nscratch 700", .settings = "Verify",
        .prepare = "truncate -s 3000000 photos/zeros;",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"Verification of the burn failed"}, .changed = kDisc},
    Case{.name = "SongsThatTheDiskHasNoRoomForCostNoDisc", .disc = "type cd-r",
        .prepare = "sox -n -r 44100 -c 2 song.wav synth 5 sine;", .runner = HALF_THE_ROOM,
        .arguments = DRIVE "-type audio -file song.wav -burn",
        .status = 1, .words = {"temp: File too large"}},
    Case{.name = "ADiscThatIsTakenOutWhileItIsComparedIsNotCalledBad", .disc = "type dvd+r\ntaken-at 100",
        .settings = "Verify",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"Not all of the disc was compared. There is no disc in the drive."},
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ADiscIsGoodThoughTheComputerSleptWhileItWasCompared", .disc = "type dvd+r\nrestarts-at 100",
        .settings = "Verify",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ADiscIsGoodThoughItsCableLostAnAnswer", .disc = "type dvd+r\nstumbles-at 100",
        .settings = "Verify",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "MusicIsGoodBehindAnOldUsbAdapter", .disc = "type cd-r", .settings = "Verify",
        .prepare = "sox -n -r 44100 -c 2 song.wav synth 5 sine; touch $SIMULATED_BURNER/adapter;",
        .arguments = DRIVE "-type audio -file song.wav -burn"},
    Case{.name = "ADiscIsComparedWhenTheComputerSleptDuringTheBurn", .disc = "type dvd+rw\nformatted\nsleeps-at 640",
        .arguments = DRIVE "-isowrite old.iso",
        .status = 1, .words = {"The disc does not hold what was written to it"}, .changed = kDisc},
    Case{.name = "ACdIsComparedToItsLastBlock", .disc = "type cd-r\nforgets $LAST", .settings = "Verify",
        .arguments = DRIVE "-isowrite old.iso",
        .status = 1, .words = {"Verification of the burn failed"}, .changed = kDisc},
    Case{.name = "AnImageThatEndsWithinABlock", .disc = "type dvd+r", .prepare = "truncate -s -1700 old.iso;",
        .arguments = DRIVE "-isowrite old.iso",
        .changed = kDisc, .holds = "old"},
    Case{.name = "ComparesWithoutATrayThatNobodyPushes", .disc = "type dvd+r", .settings = "Verify CDLoadEject",
        .prepare = "touch $SIMULATED_BURNER/laptop;",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "AFolderIsNoImage", .disc = "type dvd+r",
        .arguments = DRIVE "-isowrite photos",
        .status = 1, .words = {"photos: it is no file"}},
    Case{.name = "AFullDiscIsKept", .disc = "type dvd+rw\ncapacity 4000\nfull",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"The inserted disc is not empty"}},
    Case{.name = "ADriveThatAnotherProgramUsesIsNoBadDisc", .disc = "type dvd+r", .prepare = USED_ELSEWHERE,
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"If it writes a disc, wait until that is finished"}},
    Case{.name = "ADriveThatOthersMayUseIsNotMissing", .disc = "type dvd+r", .prepare = "touch $SIMULATED_BURNER/forbidden;",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"You have no right to use the drive"}},
    Case{.name = "ADiscThatAnotherProgramWritesIsNotErased", .disc = "type dvd+rw\nfull", .prepare = USED_ELSEWHERE,
        .arguments = DRIVE "-erase",
        .status = 1, .words = {"If it writes a disc, wait until that is finished"}}
), NameOf);

// Settings of earlier versions kept what had been ticked for one disc.
INSTANTIATE_TEST_SUITE_P(TicksOfAnotherDay, Outcomes, testing::Values(
    Case{.name = "EraseNothing", .disc = "type dvd+rw\ncapacity 4000\nfull", .settings = "EraseCDRW",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .status = 1, .words = {"The inserted disc is not empty"}},
    Case{.name = "WriteNoMoreThanADiscHolds", .disc = "type dvd+r\ncapacity 4000", .settings = "Overburn",
        .prepare = "truncate -s 9000000 large;",
        .arguments = DRIVE "-type datadvd -file large -burn",
        .status = 1, .words = {"The files do not fit on the disc"}},
    Case{.name = "MakeNoDiscBootable", .disc = "type dvd+r", .settings = "Bootable BootFile=gone.img",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "AskForNoSecondDisc", .disc = "type dvd+r", .settings = "Copies=2",
        .arguments = DRIVE "-type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "TitlesThatTheRecorderLeavesOutAreTold", .disc = "type cd-r\nhides-lead-in",
        .prepare = "ffmpeg -v error -f lavfi -i sine=d=5 -metadata title=Waves waves.flac;",
        .arguments = DRIVE "-type audio -file waves.flac -burn",
        .words = {"The drive cannot write CD-Text"}}
), NameOf);

INSTANTIATE_TEST_SUITE_P(ImageFiles, Outcomes, testing::Values(
    Case{.name = "ANewOne",
        .arguments = "-type datadvd -file photos -drive ./new.iso -burn",
        .changed = "new.iso", .holds = "photos"},
    Case{.name = "ChosenInTheWindowIsNoMissingDrive", .disc = "type dvd+rw\nfull", .settings = "CDDrive=255",
        .arguments = "-erase",
        .status = 1, .words = {"An image file is chosen in the window, and no drive"}},
    Case{.name = "WhereNothingMoreCanBeWritten",
        .arguments = "-type datadvd -file photos -drive /dev/full -burn",
        .status = 1, .words = {"No space left on device"}},
    Case{.name = "ALinkToNothingIsNamedAndTheRestIsWritten",
        .prepare = "ln -s /mnt/usb/Photos photos/Italy;",
        .arguments = "-type datadvd -file photos -drive ./new.iso -burn",
        .status = 1, .words = {"photos/Italy: left out", "/mnt/usb/Photos"}, .changed = "new.iso"},
    Case{.name = "NotWithPhotosThatAreOnlyInTheCloud",
        .prepare = "printf ' ' >photos/Rome.jpg.nextcloud; printf ' ' >photos/Bari.jpg.owncloud;",
        .arguments = "-type datadvd -file photos -drive ./new.iso -burn",
        .status = 1, .words = {"photos/Rome.jpg.nextcloud: it is only in the cloud", "photos/Bari.jpg.owncloud: "}},
    Case{.name = "ThePicturesBesideACopiedVideoDiscAreSaved",
        .prepare = "mkdir -p Videos/Film/VIDEO_TS; touch Videos/Film/VIDEO_TS/poster.jpg;",
        .arguments = "-type datadvd -file Videos -drive ./new.iso -burn",
        .changed = "new.iso", .holds = "Videos"},
    Case{.name = "WhatDoesNotBelongInAVideoFolderIsNamedAndTheRestIsWritten",
        .prepare = "mkdir VIDEO_TS; touch VIDEO_TS/notes.txt VIDEO_TS/VIDEO_TS.IFO;",
        .arguments = "-type datadvd -file VIDEO_TS -drive ./new.iso -burn",
        .status = 1, .words = {"VIDEO_TS/notes.txt: left out", "Video DVD is incomplete"}, .changed = "new.iso"},
    Case{.name = "TheFilmOfAVideoFolderThatWasCopiedInPartIsNamed",
        .prepare = "mkdir VIDEO_TS; cd VIDEO_TS; touch VIDEO_TS.BUP VTS_01_0.BUP; cp ../old.iso VTS_01_1.VOB; "
                   "(printf DVDVIDEO-VMG; head -c 51 /dev/zero; printf '\\2') > VIDEO_TS.IFO; " // tells of two films
                   "(printf DVDVIDEO-VTS; head -c 207 /dev/zero; printf '\\1'; head -c 7 /dev/zero; printf '\\1'; "
                   "head -c 1827 /dev/zero; printf '\\23'; head -c 9 /dev/zero; printf '\\1\\0\\0') > VTS_01_0.IFO; "
                   "cd ..;", // tells of 65537 sectors, and of as many for the menu
        .arguments = "-type datadvd -file VIDEO_TS -drive ./new.iso -burn",
        .status = 1, .words = {"VTS_01_0.VOB\" isn't complete", "VTS_01_1.VOB\" isn't complete",
            "VTS_02_1.VOB\" isn't complete. Copy its whole folder again, then remove it from the list"},
        .changed = "new.iso"},
    Case{.name = "TheProtectedFilmOfACopiedVideoFolderIsNamed",
        .prepare = "mkdir VIDEO_TS; cd VIDEO_TS; touch VIDEO_TS.BUP VIDEO_TS.IFO VTS_01_0.BUP VTS_01_0.IFO; "
                   "(printf '\\0\\0\\1\\272'; head -c 10 /dev/zero; printf '\\0\\0\\1\\340\\0\\0\\220'; "
                   "head -c 2027 /dev/zero) > VTS_01_1.VOB; cd ..;", // an encrypted sector
        .arguments = "-type datadvd -file VIDEO_TS -drive ./new.iso -burn",
        .status = 1, .words = {"VTS_01_1.VOB\" is copy protected"}, .changed = "new.iso"},
    Case{.name = "TheProtectedFilmOfACopiedBlurayFolderIsNamed",
        .prepare = "mkdir -p BDMV/CLIPINF BDMV/PLAYLIST BDMV/STREAM; "
                   "touch BDMV/index.bdmv BDMV/MovieObject.bdmv BDMV/CLIPINF/00001.clpi BDMV/PLAYLIST/00000.mpls; "
                   "(printf '\\300\\0\\0\\0G'; head -c 6139 /dev/zero) > BDMV/STREAM/00001.m2ts;",
        .arguments = "-type databluray -file BDMV -drive ./new.iso -burn",
        .status = 1, .words = {"00001.m2ts\" is copy protected"}, .changed = "new.iso"},
    Case{.name = "TheProtectedFilmInTheImageOfADvdIsNamed", .disc = "type dvd+r",
        .prepare = "mkdir f; (printf '\\0\\0\\1\\272'; head -c 10 /dev/zero; printf '\\0\\0\\1\\340\\0\\0\\220'; "
                   "head -c 2027 /dev/zero) > f/film; for i in $(seq 10); do cat f/film f/film > more; mv more f/film; "
                   "done; genisoimage -quiet -o film.iso f;",
        .arguments = DRIVE "-isowrite film.iso",
        .status = 1, .words = {"film.iso\" is copy protected"}, .changed = kDisc},
    Case{.name = "TheProtectedFilmInTheImageOfABlurayDiscIsNamed", .disc = "type bd-r",
        .prepare = "mkdir f; echo >f/a; (printf '\\300\\0\\0\\0G'; head -c 6139 /dev/zero) > f/film; for i in $(seq 9); "
                   "do cat f/film f/film > more; mv more f/film; done; genisoimage -quiet -o film.iso f;",
        .arguments = DRIVE "-isowrite film.iso",
        .status = 1, .words = {"film.iso\" is copy protected"}, .changed = kDisc},
    Case{.name = "WhatABlurayFolderLacksThatWasCopiedInPartIsNamed",
        .prepare = "mkdir -p BDMV/CLIPINF BDMV/stream; cp old.iso BDMV/stream/00001.m2ts; (printf HDMV0100; "
                   "head -c 48 /dev/zero; printf '\\1\\0\\0\\0') > BDMV/CLIPINF/00001.clpi;", // tells of 3 GB
        .arguments = "-type databluray -file BDMV -drive ./new.iso -burn",
        .status = 1, .words = {"BDMV/index.bdmv\" isn't complete", "stream/00001.m2ts\" isn't complete"},
        .changed = "new.iso"},
    Case{.name = "TheFilmThatCameIntoAVideoFolderAfterItWasAddedIsNamed",
        .prepare = "mkdir VIDEO_TS; (echo \"<OrvelleProject type='7'><Folder name='VIDEO_TS'>\"; "
                   "for name in VIDEO_TS.BUP VIDEO_TS.IFO VTS_01_0.BUP VTS_01_0.IFO VTS_01_1.VOB; do touch VIDEO_TS/$name; "
                   "echo \"<File size='0' name='$name'>$PWD/VIDEO_TS/$name</File>\"; done; "
                   "echo '</Folder></OrvelleProject>') >dvd.ovp; touch VIDEO_TS/VIDEO_TS.VOB VIDEO_TS/VTS_01_2.VOB;",
        .arguments = "-load dvd.ovp -drive ./new.iso -burn",
        .status = 1, .words = {"VIDEO_TS.VOB\" isn't on the list", "VTS_01_2.VOB\" isn't on the list"},
        .changed = "new.iso"},
    Case{.name = "ABlurayFolderWhoseFilmsWereCopiedFirstAndNoFurtherIsNamed",
        .prepare = "mkdir -p BDMV/CLIPINF BDMV/PLAYLIST BDMV/STREAM; touch BDMV/index.bdmv BDMV/PLAYLIST/00000.mpls;",
        .arguments = "-type databluray -file BDMV -drive ./new.iso -burn",
        .status = 1, .words = {"BDMV/CLIPINF\" isn't complete"}, .changed = "new.iso"},
    Case{.name = "AFileThatGetsTheNameWhileFilmsAreEncodedIsKept",
        .prepare = "ffmpeg -v error -f lavfi -i testsrc=d=5 -f lavfi -i sine=d=5 film.mp4; "
                   "(until ls temp/orvelle-work-*; do sleep 0.01; done; cp old.iso new.iso) >/dev/null 2>&1 &",
        .arguments = "-type videodvd -file film.mp4 -drive ./new.iso -burn",
        .status = 1, .words = {"new.iso: another file has got this name meanwhile"},
        .changed = "new.iso", .holds = "old"},
    Case{.name = "WhatOnlySeemsToBeAFilmIsNamed",
        .prepare = "mkdir films; cp photos/letter.txt films/letter.avi;",
        .arguments = "-type videodvd -file films",
        .status = 1, .words = {"not appear to be a valid video file", "films/letter.avi"}},
    Case{.name = "AFilmOfWhichAPartIsMissingIsNamed",
        .prepare = "for codec in mp2 ac3; do ffmpeg -v error -f lavfi -i testsrc=d=2 -f lavfi -i sine=d=2 -c:a $codec -f mpegts -; "
                   "done >films.ts;",
        .arguments = "-type videodvd -file films.ts",
        .status = 1, .words = {"films.ts", "missing from 0:00:02 on"}},
    Case{.name = "AChangedNameIsTold",
        .prepare = "touch 'photos/what?';",
        .arguments = "-type datadvd -file photos -drive ./new.iso -burn",
        .words = {"\"photos/what?\" is called \"what_\""}, .changed = "new.iso"},
    Case{.name = "AFolderIsNoList",
        .arguments = "-type datadvd -file photos -list old -drive ./new.iso -burn",
        .status = 1, .words = {"old: the list cannot be read"}},
    Case{.name = "NotWhenOnlyTheFirstOfAListWouldBeSeen", .prepare = "find photos -type f -print0 >list;",
        .arguments = "-type datadvd -list list -drive ./new.iso -burn",
        .status = 1, .words = {"one path on each line"}},
    Case{.name = "NotInPlaceOfTheList", .prepare = "echo photos >list.txt;",
        .arguments = "-type datadvd -list list.txt -drive list.txt -burn",
        .status = 1, .words = {"list.txt: this is the list of files"}},
    Case{.name = "AMissingFileIsNamed",
        .arguments = "-type datadvd -file photos -file photos/gone -drive ./new.iso -burn",
        .status = 1, .words = {"photos/gone: there is no such file"}}
), NameOf);

#define A_SECOND_SESSION                                                                                               \
    "mkdir later; seq 50 >later/x; "                                                                                   \
    "xorriso -as mkisofs -quiet -J -r -M old.iso -C 0,12400 -o more -graft-points /later=later 2>&1; "                 \
    "dd if=more of=$SIMULATED_BURNER/disc.img bs=2048 seek=12400 conv=notrunc 2>&1; "                                  \
    "echo track 2 12400 $(($(stat -c %s more) / 2048)) data >>$SIMULATED_BURNER/disc.txt;"
INSTANTIATE_TEST_SUITE_P(ReadingDiscs, Outcomes, testing::Values(
    Case{.name = "AWholeDisc", .disc = "type dvd-r\nfull",
        .arguments = DRIVE "-isocreate new.iso",
        .changed = "new.iso", .holds = "old"},
    Case{.name = "HalfADisc", .disc = "type dvd-r\nfull",
        .prepare = "sed -i 's/^track.*/track 1 0 500 data/' $SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"it is incomplete: 1 of 3 MB are there"}},
    Case{.name = "HalfARewritableDisc", .disc = "type dvd+rw\ncapacity 4000\nfull",
        .prepare = "printf 'type dvd+rw\\nformatted-to 500\\nformatted\\n' >$SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"it is incomplete: 1 of 3 MB are there"}},
    Case{.name = "ARewritableDiscThatIsFormattedAsItFills", .disc = "type dvd+rw",
        .prepare = "truncate -s 80M u; mkudffs -b 2048 --media-type=dvdrw --udfrev=0x0201 u >u.txt 2>&1; "
                   "head -c $((8528 * 2048)) u >$SIMULATED_BURNER/disc.img; rm u u.txt; "
                   "printf 'type dvd+rw\\nformatted-to 8528\\nformatted\\n' >$SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-isocreate new.iso",
        .changed = "new.iso"},
    Case{.name = "AScratchedDisc", .disc = "type dvd-r\nfull\nscratch 247",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"A part of the source disc could not be read"}},
    Case{.name = "ACdWhoseLastBlockIsScratched", .disc = "type cd-r\nfull\nscratch $LAST",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"A part of the source disc could not be read"}},
    Case{.name = "ARewritableDiscThatIsScratchedBehindItsData", .disc = "type dvd+rw\ncapacity 4000\nfull\nscratch 3000",
        .arguments = DRIVE "-isocreate new.iso",
        .changed = "new.iso", .holds = "old"},
    Case{.name = "AllSessionsOfACd", .disc = "type cd-r\nfull\n", .prepare = A_SECOND_SESSION,
        .arguments = DRIVE "-isocreate new.iso",
        .changed = "new.iso", .holds = "later"},
    Case{.name = "ASecondSessionWhoseSizeCountsTheFirst", .disc = "type cd-r\nfull\n",
        .prepare = A_SECOND_SESSION "perl -e 'print pack(\"VN\", (12400 + (-s \"more\") / 2048) x 2)' | "
                   "dd of=$SIMULATED_BURNER/disc.img bs=1 seek=$((12416 * 2048 + 80)) conv=notrunc 2>&1;",
        .arguments = DRIVE "-isocreate new.iso",
        .changed = "new.iso", .holds = "later"},
    Case{.name = "ACdWhoseLaterSessionIsScratched", .disc = "type cd-r\nfull\nscratch 12424\n",
        .prepare = A_SECOND_SESSION,
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"A part of the source disc could not be read"}},
    Case{.name = "ACdWhoseSecondTrackIsScratched", .disc = "type cd-r\nfull\n",
        .prepare = "end=$(($(stat -c %s old.iso) / 2048)); "
                   "printf \"track 1 $end 500 data\\nscratch $((end + 100))\\n\" >>$SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"A part of the source disc could not be read"}},
    Case{.name = "WhereNothingMoreCanBeWritten", .disc = "type dvd-r\nfull",
        .arguments = DRIVE "-isocreate /dev/full",
        .status = 1, .words = {"No space left on device"}},
    Case{.name = "HalfASecondSession", .disc = "type cd-r\nfull\n",
        .prepare = "xorriso -as mkisofs -quiet -J -r -M old.iso -C 0,12400 -o more -graft-points /again=old 2>&1; "
                   "dd if=more of=$SIMULATED_BURNER/disc.img bs=2048 seek=12400 conv=notrunc 2>&1; "
                   "echo track 2 12400 500 data >>$SIMULATED_BURNER/disc.txt;",
        .arguments = DRIVE "-isocreate new.iso",
        .status = 1, .words = {"it is incomplete: 26 of 28 MB are there"}},
    Case{.name = "WithoutAName", .disc = "type dvd-r\nfull",
        .arguments = DRIVE "-isocreate",
        .status = 1, .words = {"-isocreate: the image is not named"}},
    Case{.name = "NotOntoADisc", .disc = "type dvd+rw\ncapacity 4000\nfull",
        .arguments = "-isocreate /dev/sr0",
        .status = 1, .words = {"/dev/sr0: this is a drive"}}
), NameOf);

INSTANTIATE_TEST_SUITE_P(Copying, Outcomes, testing::Values(
    Case{.name = "NotIntoWhatIsBurnedAsWell", .disc = "type dvd+r\nfull",
        .arguments = "-type datadvd -file photos -burn -copy ./new.iso",
        .status = 1, .words = {"-copy: another job writes to its target"}},
    Case{.name = "WithOneDriveNeedsAPerson", .disc = "type dvd+rw\ncapacity 4000\nfull",
        .arguments = "-copy",
        .status = 1, .words = {"The inserted disc is not empty"}},
    Case{.name = "ToAnImageFile", .disc = "type dvd+r\nfull",
        .arguments = "-copy ./new.iso",
        .changed = "new.iso", .holds = "old"},
    Case{.name = "OfMusicIsNoImage", .disc = "type cd-r\ntrack 1 0 900 audio\ncomplete",
        .arguments = DRIVE "-copy ./new.iso",
        .status = 1, .words = {"Music CDs cannot be copied to an image file"}},
    Case{.name = "OfMusicThatTheDiskHasNoRoomFor", .disc = "type cd-r\ntrack 1 0 900 audio\ncomplete",
        .prepare = "mkdir $SIMULATED_BURNER/second; echo type cd-r >$SIMULATED_BURNER/second/disc.txt;",
        .runner = HALF_THE_ROOM,
        .arguments = DRIVE "-copy 'ORVELLE SECOND BURNER'",
        .status = 1, .words = {"temp: File too large"}},
    Case{.name = "OfABlankDisc", .disc = "type dvd+r",
        .arguments = "-copy ./new.iso",
        .status = 1, .words = {"The disc could not be read - it is blank"}}
), NameOf);

// The disc is kept when what is to follow can't be done.
#define FULL .disc = "type dvd+rw\ncapacity 4000\nfull"
#define MOUNTED "$SIMULATED_BURNER/mounted"
#define SONGS_PROJECT                                                                                                  \
    "sox -n song.wav synth 5 sine; echo \"<OrvelleProject type='0'><TrackList><Audiotrack file='$PWD/song.wav'/>"       \
    "</TrackList></OrvelleProject>\" >songs.ovp;"
INSTANTIATE_TEST_SUITE_P(Erasing, Outcomes, testing::Values(
    Case{.name = "ForANewDisc", FULL,
        .arguments = DRIVE "-erase -type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ForMoreThanItWasFormattedFor", .disc = "type dvd+rw\nformatted-to 192\nfull",
        .prepare = "truncate -s 9000000 photos/large;",
        .arguments = DRIVE "-erase -type datadvd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ACdWhoseWritingWasBrokenOff", .disc = "type cd-rw\ntrack 1 0 500 data\nunclosed",
        .arguments = DRIVE "-erase -type datacd -file photos -burn",
        .changed = kDisc, .holds = "photos"},
    Case{.name = "ForSongsAsLongAsTheWholeDisc", .disc = "type cd-rw\ncapacity 1500\nfull",
        .prepare = "sox -n -r 44100 -c 2 song.wav synth 15 sine;",
        .arguments = DRIVE "-erase -type audio -file song.wav -burn"},
    Case{.name = "AWornDiscIsNotCalledErased", .disc = "type dvd+rw\ncapacity 4000\nfail-at 0\nfull",
        .arguments = DRIVE "-erase",
        .status = 1, .words = {"The disc could not be erased. Try another disc"}},
    Case{.name = "AWornDiscWhoseRecorderTellsItLateIsNotCalledErased", .disc = "type dvd+rw\nlasts 0\nfull",
        .arguments = DRIVE "-erase",
        .status = 1, .words = {"The disc could not be erased. Try another disc"}, .changed = kDisc},
    Case{.name = "ADvdRam", .disc = "type dvd-ram\ncapacity 20000\nfull",
        .arguments = DRIVE "-erase",
        .changed = kDisc},
    Case{.name = "ADvdRamForFilms", .disc = "type dvd-ram\ncapacity 20000\nfull",
        .prepare = "ffmpeg -v error -f lavfi -i testsrc=d=1 -f lavfi -i sine=d=1 film.mp4;",
        .arguments = DRIVE "-type videodvd -file film.mp4 -erase -burn",
        .changed = kDisc},
    Case{.name = "NotForADiscThatCannotStart", FULL,
        .prepare = "head -c 2048 old/z >boot; echo \"<OrvelleProject type='9'><BootFile>$PWD/boot</BootFile>"
                   "<File name='l'>$PWD/photos/letter.txt</File></OrvelleProject>\" >boot.ovp;",
        .arguments = DRIVE "-load boot.ovp -erase -burn",
        .status = 1, .words = {"no computer can start from a disc with UDF alone"}},
    Case{.name = "InAnOpenTray", .disc = "type cd-rw\nfull", .prepare = "touch $SIMULATED_BURNER/tray-open;",
        .arguments = DRIVE "-erase"},
    Case{.name = "NotBeforeItsImageIsMade", FULL,
        .arguments = DRIVE "-isocreate new.iso -erase",
        .status = 1, .words = {"-erase: the disc would be empty before it is read"}},
    Case{.name = "NotBeforeItIsCopied", FULL,
        .arguments = DRIVE "-copy -erase",
        .status = 1, .words = {"-erase: the disc would be empty before it is read"}},
    Case{.name = "NotWithAFileToBurn", FULL, .prepare = "mkdir " MOUNTED " && cp old/z " MOUNTED ";",
        .arguments = DRIVE "-type datadvd -file photos " MOUNTED "/z -erase -burn",
        .status = 1, .words = {"mounted/z lies on the disc"}},
    Case{.name = "NotWithTheImageToWrite", FULL, .prepare = "mkdir " MOUNTED " && cp old.iso " MOUNTED ";",
        .arguments = DRIVE "-erase -isowrite " MOUNTED "/old.iso",
        .status = 1, .words = {"mounted/old.iso lies on the disc"}},
    Case{.name = "NotForFilesThatNobodyBurns", FULL,
        .arguments = DRIVE "-type datadvd -file photos -erase",
        .status = 1, .words = {"The named files go nowhere without -burn"}},
    Case{.name = "NotForAnImageWhileTheListHasAFileOfTheDisc", FULL,
        .prepare = "mkdir " MOUNTED " && cp old/z " MOUNTED ";",
        .arguments = DRIVE "-type datadvd -file " MOUNTED "/z -erase -isowrite old.iso",
        .status = 1, .words = {"mounted/z lies on it"}},
    Case{.name = "NotForAnImageThatIsMissing", FULL,
        .arguments = DRIVE "-erase -isowrite gone.iso",
        .status = 1, .words = {"gone.iso: there is no such file"}},
    Case{.name = "NotForAnImageWithoutAName", FULL,
        .arguments = DRIVE "-erase -isowrite",
        .status = 1, .words = {"-isowrite: the image is not named"}},
    Case{.name = "NotBeforeTheImageFileIsThere", FULL,
        .arguments = DRIVE "-erase -type datadvd -file photos/letter.txt -drive photos/letter.txt -burn",
        .status = 1, .words = {"The image file is one of the files to burn"}},
    Case{.name = "NotWithTheBootFileOfAnImage", FULL,
        .prepare = "mkdir " MOUNTED " && cp old/z " MOUNTED "/boot; echo \"<OrvelleProject type='7'><BootFile>" MOUNTED
                   "/boot</BootFile><File name='l'>$PWD/photos/letter.txt</File></OrvelleProject>\" >boot.ovp;",
        .arguments = "-load boot.ovp -drive ./new.iso -erase -burn",
        .status = 1, .words = {"mounted/boot lies on the disc"}},
    Case{.name = "NotWithTheImageFileMadeBefore", FULL, .prepare = "mkdir " MOUNTED ";",
        .arguments = DRIVE "-type datadvd -file photos -drive " MOUNTED "/new.iso -burn -erase",
        .status = 1, .words = {"mounted/new.iso would lie on the disc"}},
    Case{.name = "NotWithTheListOfFiles", FULL, .prepare = "mkdir " MOUNTED "; echo photos >" MOUNTED "/list;",
        .arguments = DRIVE "-type datadvd -list " MOUNTED "/list -burn -erase",
        .status = 1, .words = {"mounted/list lies on the disc"}},
    Case{.name = "NotWithTheProject", FULL,
        .prepare = "mkdir " MOUNTED "; echo \"<OrvelleProject type='7'><File name='l'>$PWD/photos/letter.txt</File>"
                   "</OrvelleProject>\" >" MOUNTED "/disc.ovp;",
        .arguments = DRIVE "-load " MOUNTED "/disc.ovp -erase -burn",
        .status = 1, .words = {"mounted/disc.ovp lies on the disc"}},
    Case{.name = "NotWithTheListThatAnotherStartHasRead", FULL,
        .prepare = "mkdir " MOUNTED "; echo photos >" MOUNTED "/list;",
        .arguments = DRIVE "-type datadvd -file photos -listed " MOUNTED "/list -burn -erase",
        .status = 1, .words = {"mounted/list lies on the disc"}},
    Case{.name = "NotForNothing", FULL,
        .arguments = DRIVE "-type datadvd -erase -burn",
        .status = 1, .words = {"There is nothing to burn"}},
    Case{.name = "NotForTheFolderOfADiskThatIsNotConnected", FULL, .prepare = "mkdir -p disk/letters;",
        .arguments = DRIVE "-type datadvd -file disk -erase -burn",
        .status = 1, .words = {"There is nothing to burn"}},
    Case{.name = "NorWhenOthersAreSavedWithIt", FULL, .prepare = "mkdir disk;",
        .arguments = DRIVE "-type datadvd -file photos disk -erase -burn",
        .status = 1, .words = {"/disk: this folder has no files, or only empty ones. If a disk belongs there, connect it."}},
    Case{.name = "NorForMusic", .disc = "type cd-rw\ntrack 1 0 600 audio\ncomplete",
        .prepare = "sox -n -r 44100 -c 2 song.wav synth 5 sine; mkdir disk;",
        .arguments = DRIVE "-type audio -file song.wav disk -erase -burn",
        .status = 1, .words = {"/disk: this folder has no files"}},
    Case{.name = "NorForAnOlderImage", .prepare = "mkdir disk;",
        .arguments = "-type datadvd -file photos disk -drive ./old.iso -burn",
        .status = 1, .words = {"/disk: this folder has no files"}},
    Case{.name = "NorForAnImageThatNeedsNoDisc", FULL,
        .arguments = "-type datadvd -file photos -drive ./new.iso -erase -burn",
        .status = 1, .words = {"-erase: an image needs no disc"}},
    Case{.name = "NorWhenNothingIsBurned", FULL,
        .arguments = "-type datadvd -file photos -drive ./new.iso",
        .status = 1, .words = {"The named files go nowhere without -burn"}},
    Case{.name = "NorForAProjectThatIsNotBurned", FULL,
        .prepare = "echo \"<OrvelleProject type='7'><File name='a'>$PWD/photos/letter.txt</File></OrvelleProject>\" >a.ovp;",
        .arguments = DRIVE "-load a.ovp -erase",
        .status = 1, .words = {"The named files go nowhere without -burn"}},
    Case{.name = "NorForAProjectInPlaceOfItsFiles", FULL, .prepare = "echo '<OrvelleProject/>' >photos.ovp;",
        .arguments = DRIVE "-type datadvd -file photos.ovp -burn",
        .status = 1, .words = {"photos.ovp: this is a project. Name it with -load"}},
    Case{.name = "NorForADumpThatHasFailed", FULL, .prepare = "touch shop.sql;",
        .arguments = DRIVE "-type datadvd -file photos shop.sql -erase -burn",
        .status = 1, .words = {"shop.sql: this file is empty"}},
    Case{.name = "NorForAProjectWithSuchADump", FULL,
        .prepare = "touch shop.sql; echo \"<OrvelleProject type='7'><File>$PWD/photos/letter.txt</File>"
                   "<File size='900'>$PWD/shop.sql</File></OrvelleProject>\" >a.ovp;",
        .arguments = DRIVE "-load a.ovp -erase -burn",
        .status = 1, .words = {"shop.sql: this file is empty now"}},
    Case{.name = "NorForAnOlderProjectWithSuchADump", // which doesn't tell how large its files were
        FULL,
        .prepare = "touch shop.sql; echo \"<OrvelleProject type='7'><File>$PWD/photos/letter.txt</File>"
                   "<File>$PWD/shop.sql</File></OrvelleProject>\" >a.ovp;",
        .arguments = DRIVE "-load a.ovp -erase -burn",
        .status = 1, .words = {"shop.sql: this file is empty now"}},
    Case{.name = "NorForPhotosThatAPowerCutHasEmptied", FULL,
        .prepare = "touch sea.jpg; echo \"<OrvelleProject type='7'><File>$PWD/photos/letter.txt</File>"
                   "<File size='900'>$PWD/sea.jpg</File></OrvelleProject>\" >a.ovp;",
        .arguments = DRIVE "-load a.ovp -erase -burn",
        .status = 1, .words = {"sea.jpg: this file is empty now"}},
    Case{.name = "NorForPhotosBesideAProjectOfSongs", FULL,
        .prepare = SONGS_PROJECT,
        .arguments = DRIVE "-load songs.ovp -file photos -erase -burn",
        .status = 1, .words = {"songs.ovp: its disc is one of music or films"}},
    Case{.name = "NorWithASongAmongThem", FULL,
        .prepare = SONGS_PROJECT "cp song.wav photos/memo.wav;",
        .arguments = DRIVE "-type datadvd -load songs.ovp -file photos -erase -burn",
        .status = 1, .words = {"songs.ovp: its disc is one of music or films"}},
    Case{.name = "UnlessItWasEmptyBefore", FULL,
        .prepare = "touch shop.sql; echo \"<OrvelleProject type='7'><File>$PWD/photos/letter.txt</File>"
                   "<File size='0'>$PWD/shop.sql</File></OrvelleProject>\" >a.ovp;",
        .arguments = DRIVE "-load a.ovp -erase -burn",
        .changed = kDisc},
    Case{.name = "NorForPackedOnes", FULL,
        .prepare = ": | gzip >a.sql.gz; touch b.sql; gzip b.sql; : | xz >c.xz; tar cf d.tar usb 2>&1; tar czf e.tgz usb 2>&1;",
        .arguments = DRIVE "-type datadvd -file photos a.sql.gz b.sql.gz c.xz d.tar e.tgz -erase -burn",
        .status = 1, .words = {"a.sql.gz: this file is empty", "b.sql.gz: this", "c.xz: this", "d.tar: this", "e.tgz: this"}},
    Case{.name = "NorForAFolderOfDumpsBesideOthers", FULL,
        .prepare = "mkdir dumps; touch dumps/shop.sql; echo failed | tee dumps/Thumbs.db >dumps/dump.log;",
        .arguments = DRIVE "-type datadvd -file photos dumps -erase -burn",
        .status = 1, .words = {"dumps: this folder has no files, or only empty ones"}},
    Case{.name = "ForPackedFilesThatHoldLittleOrEndInZeros", FULL,
        .prepare = "echo '@daily backup' | gzip >crontab.gz; (head -c 9000 /dev/urandom; : | gzip) >samples.vcf.gz; "
                   "tar cf a.tar photos; touch b; tar czf b.tgz b;",
        .arguments = DRIVE "-type datadvd -file crontab.gz samples.vcf.gz a.tar b.tgz -erase -burn",
        .changed = kDisc},
    Case{.name = "NorForListedOnesThatHaveNothing", FULL, .prepare = "touch shop.sql; mkdir disk; ls >list;",
        .arguments = DRIVE "-type datadvd -list list -erase -burn",
        .status = 1, .words = {"shop.sql: this file is empty", "disk: this folder has no files"}},
    Case{.name = "NorForAFolderOfSuchDumps", FULL, .prepare = "mkdir dumps; touch dumps/shop.sql;",
        .arguments = DRIVE "-type datadvd -file dumps -erase -burn",
        .status = 1, .words = {"All of these files are empty"}},
    Case{.name = "NorInANewImageThatTheNextRunReplaces", .prepare = "mkdir disk;",
        .arguments = "-type datadvd -file photos disk -drive ./new.iso -burn",
        .status = 1, .words = {"/disk: this folder has no files"}},
    Case{.name = "NorForAnImageOnADiskThatIsNotConnected",
        .prepare = "mkdir -p usb/weeks $SIMULATED_BURNER/etc; "
                   "echo \"LABEL=a $PWD/usb ext4 nofail\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = "-type datadvd -file photos -drive ./usb/weeks/new.iso -burn",
        .status = 1, .words = {"weeks/new.iso: the disk that belongs in ", "/usb is not connected"}},
    Case{.name = "NorForOneOnADiskThatIsConnectedByHand",
        .prepare = "mkdir -p usb $SIMULATED_BURNER/etc; "
                   "echo \"LABEL=a $PWD/usb ext4 noauto,user\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = "-type datadvd -file photos -drive ./usb/new.iso -burn",
        .status = 1, .words = {"usb/new.iso: the disk that belongs in ", "/usb is not connected"}},
    Case{.name = "NorInPlaceOfALinkToSuchADisk", .prepare = "ln -s /mnt/usb/new.iso new.iso;",
        .arguments = "-type datadvd -file photos -drive ./new.iso -burn",
        .status = 1, .words = {"new.iso: this is a link to /mnt/usb/new.iso, which isn't there"}},
    Case{.name = "NorForTheSongsAloneWhenTheLastDiscWasOneOfMusic", FULL,
        .prepare = "sox -n -r 44100 -c 2 photos/song.wav synth 5 sine;",
        .arguments = DRIVE "-file photos -erase -burn",
        .status = 1, .words = {"Without -type, this would be a disc of music or films"}},
    Case{.name = "NorForMusicOnADiskOfItsOwn", FULL,
        .prepare = "mkdir -p disk home/.config $SIMULATED_BURNER/etc; "
                   "echo \"XDG_MUSIC_DIR=\\\"$PWD/disk\\\"\" >home/.config/user-dirs.dirs; "
                   "echo \"LABEL=a $PWD/disk ext4 noauto,user\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = DRIVE "-type datadvd -file photos disk -erase -burn",
        .status = 1, .words = {"/disk: this folder has no files"}},
    Case{.name = "NorForWhatLiesInTheFolderOfAnAbsentDisk", FULL,
        .prepare = "mkdir -p disk $SIMULATED_BURNER/etc; touch disk/NOT_MOUNTED; "
                   "echo \"LABEL=a $PWD/disk ext4 noauto,user\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = DRIVE "-type datadvd -file photos disk -erase -burn",
        .status = 1, .words = {"/disk: the disk that belongs in "}},
    Case{.name = "NorForTheFilmsThatAShellNames", FULL,
        .prepare = "ffmpeg -nostdin -v error -f lavfi -i testsrc=d=2 -f lavfi -i sine=d=2 a.mp4; cp a.mp4 b.mp4;",
        .arguments = DRIVE "-file *.mp4 -erase -burn",
        .status = 1, .words = {"Without -type, this would be a disc of music or films"}},
    Case{.name = "NorForDisksInsideANamedFolder", FULL,
        .prepare = "mkdir -p 'photos/last year' nas $SIMULATED_BURNER/etc; ln -s ../nas photos/nas; "
                   "touch 'photos/last year/while-it-was-away.jpg'; "
                   "printf '%s\\n' \"LABEL=a $PWD/photos/last\\\\040year ext4 nofail 0 2\" "
                   "\"server:/all $PWD/nas/ nfs defaults 0 0\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = DRIVE "-type datadvd -file ./photos -erase -burn",
        .status = 1, .words = {"photos/last year is not connected", "/nas is not connected"}},
    Case{.name = "NorForOneRoundWhatIsNamed", FULL,
        .prepare = "mkdir -p $SIMULATED_BURNER/etc; echo \"LABEL=a $PWD/photos ext4\" >$SIMULATED_BURNER/etc/fstab;",
        .arguments = DRIVE "-type datadvd -file photos/* -erase -burn",
        .status = 1, .words = {"letter.txt: the disk that belongs in ", "nder: the disk that belongs in "}},
    Case{.name = "ThoughNobodyHasTemplatesOrMusic", FULL,
        .prepare = "mkdir Vorlagen Musik lost+found home/.config; echo \"XDG_TEMPLATES_DIR=\\\"$PWD/Vorlagen\\\"\n"
                   "XDG_MUSIC_DIR=\\\"$PWD/Musik\\\"\" >home/.config/user-dirs.dirs;",
        .arguments = DRIVE "-type datadvd -file photos Vorlagen Musik lost+found -erase -burn",
        .changed = kDisc},
    Case{.name = "AnEmptyFolderOnABlankDisc", .disc = "type dvd+r", .prepare = "mkdir photos/new new;",
        .arguments = DRIVE "-type datadvd -file photos new -burn",
        .changed = kDisc},
    Case{.name = "NotForTooMuch", FULL, .prepare = "truncate -s 9000000 large",
        .arguments = DRIVE "-type datadvd -file large -erase -burn",
        .status = 1, .words = {"The files do not fit on the disc"}},
    Case{.name = "NotForTooLargeAnImage", FULL, .prepare = "truncate -s 9000000 large.iso",
        .arguments = DRIVE "-erase -isowrite large.iso",
        .status = 1, .words = {"The files do not fit on the disc"}},
    Case{.name = "NotForAnEmptyImage", FULL, .prepare = "touch empty.iso",
        .arguments = DRIVE "-erase -isowrite empty.iso",
        .status = 1, .words = {"empty.iso: the file is empty"}},
    Case{.name = "NotForHalfAnImage", FULL, .prepare = "head -c 1000000 old.iso >half.iso;",
        .arguments = DRIVE "-erase -isowrite half.iso",
        .status = 1, .words = {"half.iso is incomplete: 1 of 3 MB are there"}},
    Case{.name = "NotForFilesOfAnotherKindOfDisc", FULL,
        .arguments = DRIVE "-type datacd -file photos -erase -burn",
        .status = 1, .words = {"The disc in the drive is of another kind"}},
    Case{.name = "NotByABurnBeforeItsImageIsMade", FULL,
        .arguments = DRIVE "-type datadvd -file photos -burn -isocreate new.iso",
        .status = 1, .words = {"The inserted disc is not empty"}},
    Case{.name = "NotForTwoJobs", FULL,
        .arguments = DRIVE "-type datadvd -file photos -burn -isowrite old.iso",
        .status = 1, .words = {"-isowrite: the disc would be burned already"}},
    Case{.name = "NotForTheImageBeforeThisOne", FULL,
        .arguments = DRIVE "-isocreate old.iso -erase -isowrite ./old.iso",
        .status = 1, .words = {"-isocreate: the older image would be burned first"}},
    Case{.name = "NotForTheLastOfTwoImages", FULL, .prepare = "cp old.iso other.iso;",
        .arguments = DRIVE "-erase -isowrite old.iso -isowrite other.iso",
        .status = 1, .words = {"-isowrite: this can be done once in a run"}}
), NameOf);

INSTANTIATE_TEST_SUITE_P(FilesOfOthers, Outcomes, testing::Values(
    Case{.name = "CalledLikeOptionsEraseNothing", FULL, .prepare = "touch ./-erase ./-exit ./-hide;",
        .arguments = DRIVE "*",
        .status = 1, .words = {"-erase is also the name of a file in this folder. Write ./-erase for the file."}},
    Case{.name = "CalledLikeOptionsAreOnlyLinks", FULL, .prepare = "ln -s nowhere ./-erase;",
        .arguments = DRIVE "*",
        .status = 1, .words = {"-erase is also the name of a file"}},
    Case{.name = "CalledLikeTheDesktopsOptionAreNotLeftOut", .prepare = "touch ./-show;",
        .arguments = "-type datadvd -drive ./new.iso -burn *",
        .status = 1, .words = {"-show is also the name of a file"}},
    Case{.name = "CalledLikeAQuestionAreNoAnswer", .prepare = "touch ./-testapi;",
        .arguments = "*",
        .status = 1, .words = {"-testapi is also the name of a file"}},
    Case{.name = "BehindFileAreFiles", .disc = "type dvd+r", .prepare = "mkdir ./-platform ./-TYPE && seq 9 >./-platform/a;",
        .arguments = DRIVE "-type datadvd -file -TYPE -file -platform -burn",
        .changed = kDisc, .holds = "./-platform"},
    Case{.name = "MayNameADiscWithABook",
        .prepare = "echo \"<OrvelleProject type='9'><DiskLabel>$(printf %02000000d 0)</DiskLabel>"
                   "<File name='letter.txt'>$PWD/photos/letter.txt</File></OrvelleProject>\" >book.ovp;",
        .arguments = "-load book.ovp -drive ./new.iso -burn",
        .changed = "new.iso"},
    Case{.name = "HaveLongNamesOnADiscOfTheNamedType",
        .prepare = "echo \"<OrvelleProject type='7'><File name='$(printf %070d 0)'>$PWD/photos/letter.txt</File>"
                   "</OrvelleProject>\" >long.ovp;",
        .arguments = "-type udfdvd -load long.ovp -drive ./new.iso -burn",
        .changed = "new.iso"},
    Case{.name = "MayNameASongWithABook", .disc = "type cd-r",
        .prepare = "sox -n song.wav synth 5 sine; echo \"<OrvelleProject type='0'><TrackList><Audiotrack "
                   "file='$PWD/song.wav' title='$(printf %02000000d 0)'/></TrackList></OrvelleProject>\" >book.ovp;",
        .arguments = DRIVE "-load book.ovp -burn", .words = {"000...000", "on the disc, as CD-Text allows"}},
    Case{.name = "MayHaveFoldersThousandsDeep",
        .prepare = "(echo \"<OrvelleProject type='7'>\"; yes \"<Folder name='$(printf %0200d 0)'>\" | head -n 4000; "
                   "echo \"<File name='l'>$PWD/photos/letter.txt</File>\"; yes '</Folder>' | head -n 4000; "
                   "echo '</OrvelleProject>') >deep.ovp;",
        .arguments = "-load deep.ovp -drive ./new.iso -burn",
        .status = 1, .words = {"orvelle: Names longer than 64 characters need a UDF disc (-type udfdvd)"}}
), NameOf);
// clang-format on

// An image takes its time, and the disc is erased once it is there.
TEST_F(Situation, AnotherDiscThatWasPutInMeanwhileIsNotErased)
{
    Insert("type dvd+rw\ncapacity 4000\nfull");
    Meanwhile("$SIMULATED_BURNER/hangs",
        Then("photos/letter.txt.hangs",
            "printf holiday | dd of=$SIMULATED_BURNER/disc.img bs=2048 seek=17 conv=notrunc;"));
    const Outcome run = Run(DRIVE "-type datadvd -file photos -drive ./new.iso -burn -erase");
    EXPECT_EQ(run.status, 1);
    EXPECT_THAT(run.output, testing::HasSubstr("It is another one than before"));
    EXPECT_EQ(OutputOf("grep -c holiday " + m_burner.Data()), "1\n");
    EXPECT_TRUE(ImageHolds("new.iso", "photos"));
}

class TwoDrives : public Situation {
protected:
    TwoDrives()
    {
        Insert("type dvd+rw\ncapacity 4000\nfull");
        Insert(m_other, "type dvd+rw\ncapacity 4000\nfull");
    }

    SimulatedBurner m_other{&m_burner};
};

// The list of drives changes while the first one is asked for its disc.
class AnUnpluggedDrive : public TwoDrives, public testing::WithParamInterface<const char*> {};

TEST_P(AnUnpluggedDrive, HandsItsWorkToNoOther)
{
    auto before = Checksums();
    Meanwhile("$SIMULATED_BURNER/hangs", "rm -r $SIMULATED_BURNER/sys/block/sr0;");
    const Outcome run = Run(std::string(DRIVE) + GetParam());
    EXPECT_EQ(run.status, 1) << run.output;
    EXPECT_THAT(run.output, testing::HasSubstr("drive"));
    EXPECT_TRUE(ImageHolds(m_other.Data(), "old"));
    EXPECT_EQ(Checksums(), before);
}

INSTANTIATE_TEST_SUITE_P(WhateverIsDone, AnUnpluggedDrive,
    testing::Values("-erase", "-type datadvd -file photos -erase -burn", "-erase -isowrite old.iso",
        "-isocreate new.iso", "-copy ./new.iso"));

constexpr const char* kSwapNumbers =
    "(cd $SIMULATED_BURNER/sys/block && mv sr0 chosen && mv sr1 sr0 && mv chosen sr1);";

// As when both hang on a hub that fails for a moment.
TEST_F(TwoDrives, ThatChangeTheirNumbersDoNotLoseEachOthersDisc)
{
    const auto before = Checksums();
    Meanwhile("$SIMULATED_BURNER/hangs", kSwapNumbers);
    const Outcome run = Run(DRIVE "-erase");
    EXPECT_EQ(run.status, 1) << run.output;
    EXPECT_THAT(run.output, testing::HasSubstr("The drive is missing"));
    EXPECT_EQ(Checksums(), before);
}

TEST_F(TwoDrives, AreToldApartAlsoUnderOtherNumbers)
{
    Run("-drive /dev/sr0");
    OutputOf(kSwapNumbers);
    EXPECT_EQ(Run("-type datadvd -file photos -erase -burn").status, 0);
    EXPECT_TRUE(ImageHolds(m_burner.Data(), "old"));
    EXPECT_TRUE(ImageHolds(m_other.Data(), "photos"));

    OutputOf("rm -r $SIMULATED_BURNER/sys/block/sr1");
    const auto before = Checksums();
    for (const std::string job : {"-erase", "-type datadvd -file photos -erase -burn", "-erase -isowrite old.iso",
             "-isocreate new.iso", "-copy ./new.iso"}) {
        const Outcome run = Run(job);
        EXPECT_EQ(run.status, 1) << job;
        EXPECT_THAT(run.output, testing::HasSubstr("The chosen drive is not connected")) << job;
    }
    EXPECT_EQ(Checksums(), before);
}

// Else the next script that names none would erase what this one has written.
TEST_F(TwoDrives, StayChosenAsTheyWereWhenAScriptNamesTheOther)
{
    Run("-drive /dev/sr1");
    EXPECT_EQ(Run(DRIVE "-type datadvd -file photos -erase -burn").status, 0);
    EXPECT_EQ(Run("-erase").status, 0);
    EXPECT_TRUE(ImageHolds(m_burner.Data(), "photos"));
    EXPECT_FALSE(ImageHolds(m_other.Data(), "old"));
}

TEST_F(TwoDrives, OfWhichNoneWasChosenAreNotGuessedBetween)
{
    EXPECT_EQ(Run("-drive /dev/sr1 -isocreate saved.iso").status, 0) << "it was only read";
    const auto before = Checksums();
    for (const std::string job : {"-erase", "-type datadvd -file photos -erase -burn", "-erase -isowrite old.iso"}) {
        const Outcome run = Run(job);
        EXPECT_EQ(run.status, 1) << job;
        EXPECT_THAT(run.output, testing::HasSubstr("none was chosen yet")) << job;
    }
    EXPECT_EQ(Checksums(), before);
    EXPECT_EQ(Run(DRIVE "-erase").status, 0);
}

TEST_F(TwoDrives, WithTheSameNameAreNotGuessedBetween)
{
    OutputOf("echo SIMULATED BURNER >$SIMULATED_BURNER/usb/sr1/interface/host/target/drive/model");
    const auto before = Checksums();
    for (const std::string job : {DRIVE "-erase", DRIVE "-type datadvd -file photos -erase -burn",
             "-drive /dev/sr1 -copy 'ORVELLE SIMULATED BURNER'"}) {
        const Outcome run = Run(job);
        EXPECT_EQ(run.status, 1) << job;
        EXPECT_THAT(run.output, testing::HasSubstr("several drives are called so"));
    }
    EXPECT_EQ(Run("-drive /dev/sr1 -type datadvd -file photos -erase -burn").status, 0);
    EXPECT_TRUE(ImageHolds(m_other.Data(), "photos"));
    EXPECT_EQ(Checksums(), before);
}

TEST_F(TwoDrives, TellAScriptWhyTheDiscForItsCopyWillNotDo)
{
    Insert(m_other, "type cd-r\ncapacity 1000");
    const Outcome run = Run(DRIVE "-copy 'ORVELLE SECOND BURNER'");
    EXPECT_EQ(run.status, 1);
    EXPECT_THAT(run.output, testing::HasSubstr("do not fit on the disc - it holds 1 MB, and 2 MB are needed"));
}

TEST_F(TwoDrives, OfWhichTheTargetOfACopyIsUnpluggedMakeNoImageFile)
{
    const auto before = Checksums();
    Meanwhile("$SIMULATED_BURNER/hangs", "rm -r $SIMULATED_BURNER/sys/block/sr1;");
    const Outcome run = Run(DRIVE "-copy 'ORVELLE SECOND BURNER'");
    EXPECT_EQ(run.status, 1) << run.output;
    EXPECT_EQ(Checksums(), before);
}

struct DiscKind {
    DiskType type;
    bool is_of_dvd = false; // made of a DVD's film, which goes on in a second file
};

void PrintTo(const DiscKind& kind, std::ostream* out)
{
    *out << GetDiskTypeName(kind.type);
}

// Every kind of disc has to protect what it is made of.
std::vector<DiscKind> AllKinds()
{
    std::vector<DiscKind> kinds;
    for (int number = 0; number < 100; number++) {
        const auto type = FindDiskType(number);
        if (type != DiskType(number) || *type == kDiscImage ||
            GetDiskTypeClass(*type) == DiscClass::HdDvd) // no drive writes any
            continue;
        kinds.push_back({*type});
        if (GetDiscFamily(*type) == DiscFamily::Video)
            kinds.push_back({*type, true});
    }
    return kinds;
}

class Originals : public Situation, public testing::WithParamInterface<DiscKind> {
protected:
    Originals()
    {
        OutputOf(MakingSource(6));
        LSettings::SetInt("Settings", "DiskType", m_type);
        Insert(m_disc);
    }

    std::string MakingSource(int seconds) const
    {
        const std::string length = std::to_string(seconds);
        const std::string film = "ffmpeg -v error -nostdin -y -f lavfi -i testsrc=s=320x240:r=25:d=" + length +
                                 " -f lavfi -i sine=d=" + length;
        return m_family == DiscFamily::Audio  ? "sox -n -r 44100 -c 2 source.wav synth " + length + " sine 400; "
               : m_family == DiscFamily::Data ? "seq " + length + "0000 >source.txt; "
               : GetParam().is_of_dvd
                   ? film + " -target pal-dvd - | (head -c 409600 >VTS_01_1.VOB; cat >VTS_01_2.VOB); "
                   : film + " source.mp4; ";
    }

    Outcome Burn(const std::string& source) const { return Run(DRIVE "-file " + source + " -erase -burn"); }

    // Does something once the source has been added, and nobody has looked at the disc yet.
    Outcome BurnAfter(const std::string& meanwhile) const
    {
        Meanwhile("$SIMULATED_BURNER/hangs", meanwhile);
        return Burn(m_added);
    }

    void ExpectRefusal(const Outcome& run, const std::string& words) const
    {
        EXPECT_EQ(run.status, 1);
        EXPECT_THAT(run.output, testing::HasSubstr(words));
    }

    const DiskType m_type = GetParam().type;
    const DiscFamily m_family = GetDiscFamily(m_type);
    const std::string m_source = GetParam().is_of_dvd            ? "VTS_01_2.VOB"
                                 : m_family == DiscFamily::Audio ? "source.wav"
                                 : m_family == DiscFamily::Video ? "source.mp4"
                                                                 : "source.txt";
    const std::string m_added = GetParam().is_of_dvd ? "VTS_01_1.VOB" : m_source;
    const DiscClass m_class = GetDiskTypeClass(m_type);
    const std::string m_disc = m_class == DiscClass::Cd    ? "type cd-rw\nfull"
                               : m_class == DiscClass::Dvd ? "type dvd+rw\nfull"
                                                           : "type bd-re\nfull";
};

TEST_P(Originals, OnTheDiscInTheDriveAreKept)
{
    const std::string mounted = m_burner.Folder() + "/mounted/";
    OutputOf("mkdir " + mounted + "; mv *.* " + mounted);
    const auto before = Checksums();
    ExpectRefusal(Burn(mounted + m_added), m_source + " lies on the disc. Copy it to the hard drive first");
    EXPECT_EQ(Checksums(), before);
}

TEST_P(Originals, OfTheMenuAndTheBootSectorsAreKeptAsWell)
{
    if (m_type == kAudioCd)
        return; // it has neither
    const bool has_menu = m_family == DiscFamily::Video;
    const std::string mounted = m_burner.Folder() + "/mounted/";
    const std::string original = mounted + (has_menu ? "menu.png" : "boot.bin");
    OutputOf("mkdir " + mounted + "; " +
             (has_menu ? "ffmpeg -v error -f lavfi -i color=red:size=64x48 -frames:v 1 " : "seq 5000 >") + original);
    const std::string song_or_film = " file='" + m_added + "'/>";
    std::ofstream project("disc.ovp");
    project << "<OrvelleProject type='" << int(m_type) << "'>";
    if (has_menu)
        project << "<VideoList><Video" << song_or_film << "</VideoList><MenuTemplate><template><type>3</type>"
                << "<BaseFolder>gradient_list</BaseFolder><menu><background file='" << original
                << "'/></menu></template></MenuTemplate>";
    else if (m_family == DiscFamily::Audio)
        project << "<TrackList><Audiotrack" << song_or_film << "</TrackList>";
    else
        project << "<File>" << m_source << "</File>";
    if (!has_menu)
        project << "<BootFile>" << original << "</BootFile>";
    project << "</OrvelleProject>";
    project.close();
    const auto before = Checksums();
    ExpectRefusal(Run(DRIVE "disc.ovp -erase -burn"), original + " lies on ");
    EXPECT_EQ(Checksums(), before);
}

TEST_P(Originals, AreNotReplacedByTheirImage)
{
    const auto before = Checksums();
    ExpectRefusal(Run("-drive ./" + m_source + " -file " + m_added + " -burn"),
        m_type == kAudioCd ? "audio CDs can only be written to a disc" : "The image file is one of the files to burn");
    EXPECT_EQ(Checksums(), before);
}

TEST_P(Originals, ThatAreGoneAreNamed)
{
    const Outcome run = BurnAfter("rm " + m_source + "; ");
    if (m_family == DiscFamily::Audio && m_type != kAudioCd) {
        EXPECT_EQ(run.status, 0) << "it has become an MP3 file already: " << run.output;
        return;
    }
    ExpectRefusal(run, m_source);
    EXPECT_THAT(run.output, testing::HasSubstr("No such file or directory"));
    EXPECT_TRUE(ImageHolds(m_burner.Data(), "old"));
}

// Of a text, what is there by now is what a person wants.
TEST_P(Originals, ThatHaveLostTheirEndAreNamed)
{
    const Outcome run = BurnAfter(MakingSource(3));
    if (m_family == DiscFamily::Data) {
        EXPECT_EQ(run.status, 0) << run.output;
        return;
    }
    ExpectRefusal(run, m_source + ": It is shorter than when it was added. If it is whole, try again");
    EXPECT_TRUE(ImageHolds(m_burner.Data(), "old"));
}

// As when the next memory card of a camera lies in the reader: its files have the same paths.
TEST_P(Originals, WhosePlaceAnotherFileHasTakenAreNamed)
{
    for (const int seconds : {9, 6, 3}) { // recorders make many of the same size
        SCOPED_TRACE(seconds);
        Insert(m_disc);
        OutputOf("rm -rf card next first; mkdir card next; cd card; " + MakingSource(6) + "cd ../next; " +
                 MakingSource(seconds) + "touch -d '9030 minutes ago' *; sleep 1"); // both are older than the program
        Meanwhile("$SIMULATED_BURNER/hangs", "mv card first; mv next card; ");
        const Outcome run = Burn("card/" + m_added);
        if (m_family == DiscFamily::Audio && m_type != kAudioCd) { // it has become an MP3 file already
            EXPECT_EQ(run.status, 0) << run.output;
            OutputOf("7z e -y -r -oburned " + m_burner.Data() + " '*.mp3' >7z.log");
            EXPECT_THAT(OutputOf("ffprobe -v error -show_entries format=duration -of csv=p=0 burned/*.mp3"),
                testing::StartsWith("6."));
            continue;
        }
        ExpectRefusal(run, m_added);
        EXPECT_THAT(run.output, testing::HasSubstr("another file has taken its place. Remove it from the list"));
        EXPECT_TRUE(ImageHolds(m_burner.Data(), "old"));
    }
}

// The caches are empty, so an MP3 disc reads its songs again.
TEST_P(Originals, ThatChangeWhileTheyAreReadAreNamed)
{
    OutputOf(MakingSource(6));
    Insert(m_disc);
    const std::string sum = "sha256sum " + m_source;
    const Outcome run = BurnAfter(
        "rm -rf temp/*; " + Then(m_source + ".stalls", "echo more >>" + m_source + "; " + sum + " >changed;"));
    ExpectRefusal(run, m_source);
    EXPECT_THAT(run.output, testing::HasSubstr("hanged while"));
    EXPECT_EQ(OutputOf(sum), OutputOf("cat changed"));
    EXPECT_TRUE(m_family == DiscFamily::Data || ImageHolds(m_burner.Data(), "old"));
}

// Somebody has used the drive since the person began.
TEST_P(Originals, OtherPeoplesDiscsAreNotErased)
{
    ExpectRefusal(BurnAfter(Then(m_source + ".hangs",
                      "printf holiday | dd of=" + m_burner.Data() + " bs=2048 seek=17 conv=notrunc;")),
        "The inserted disc is not empty");
    EXPECT_EQ(OutputOf("grep -c holiday " + m_burner.Data()), "1\n");
}

TEST_P(Originals, OfWhomTheDriveIsUnpluggedGoToNoOtherDrive)
{
    SimulatedBurner other(&m_burner);
    Insert(other, m_disc);
    ExpectRefusal(BurnAfter("rm -r $SIMULATED_BURNER/sys/block/sr0; "), "drive");
    EXPECT_TRUE(ImageHolds(other.Data(), "old"));
}

INSTANTIATE_TEST_SUITE_P(OfEveryKind, Originals, testing::ValuesIn(AllKinds()), [](const auto& info) {
    const DataFileSystem file_system = GetDiskTypeFacts(info.param.type).file_system;
    std::string name = GetDiskTypeName(info.param.type);
    std::erase_if(name, [](char c) { return !isalnum(c); });
    return name + (info.param.is_of_dvd                       ? "OfADvd"
                      : file_system == DataFileSystem::Udf    ? "Udf"
                      : file_system == DataFileSystem::Hybrid ? "Hybrid"
                                                              : "");
});

TEST_F(Situation, TheImageOfLastNightIsNotMissedInTheFolderOfItsProject)
{
    OutputOf("echo \"<OrvelleProject type='7'><Folder name='old' path='$PWD/old'><File name='z'>$PWD/old/z</File>"
             "</Folder></OrvelleProject>\" >backup.ovp");
    for (const char* const night : {"first", "second"}) {
        const Outcome run = Run("-load backup.ovp -drive old/backup.iso -burn");
        EXPECT_EQ(run.status, 0) << run.output;
        EXPECT_THAT(run.output, testing::Not(testing::HasSubstr("backup.iso"))) << night;
    }
}

// The choice is stored, and another program with the same settings may choose another drive meanwhile.
TEST_F(Situation, AScriptStaysWithItsDrive)
{
    const SimulatedBurner beside(&m_burner);
    std::ofstream("disc.ovp") << "<OrvelleProject type='7'><File>photos/letter.txt</File></OrvelleProject>";
    OutputOf("mkfifo list");
    for (const std::string job : {"-load disc.ovp -erase -burn", "-isocreate copy.iso"}) {
        SCOPED_TRACE(job);
        Insert("type dvd+rw\nfull");
        if (!files::exists(beside.Data()))
            std::ofstream(beside.Folder() + "/disc.txt") << "type dvd+r";
        std::ofstream(beside.Folder() + "/tray-open");
        auto run = std::async(
            std::launch::async, [&] { return Run("-drive 'ORVELLE SECOND BURNER' -type datadvd -list list " + job); });
        std::ofstream list("list"); // opens when the script reads it
        LSettings::SetInt("CDRecorder", "CDDrive", 0);
        list << "photos\n";
        list.close();
        const Outcome outcome = run.get();
        EXPECT_EQ(outcome.status, 0) << outcome.output;
        EXPECT_TRUE(ImageHolds(m_burner.Data(), "old")) << "the other drive has its disc still";
    }
    EXPECT_THAT(OutputOf("7z l copy.iso"), testing::HasSubstr("letter.txt"));
}

} // namespace
