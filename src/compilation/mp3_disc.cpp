/*
 * Brings the songs of a compilation into MP3 files and lists these in the folder that goes on the
 * disc. ConvertTracksToMp3 gathers files and failures first and changes the list afterwards,
 * leaving out songs that failed. BringMp3FilesToLevel instead ends at the first failure, and runs
 * before CollectMp3Files in MakeMp3Files. Both conversions go through ConvertSongs, with the level
 * from GetNormalizeLevel.
 */
#include "compilation/mp3_disc.h"

#include "compilation/disc_types.h"
#include "compilation/file_to_add.h"
#include "compilation/mp3_conversion.h"
#include "discrec/filesystems/item_names.h"
#include "discrec/writejobs/mp3_file.h"
#include "foundation/files/paths.h"
#include "foundation/settings/settings.h"
#include "foundation/system/components.h"
#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/run_or_leave.h"

#include <algorithm>
#include <functional>
#include <memory>

static std::optional<int> g_level_of_line;

int GetNormalizeLevel()
{
    // A level of 0 from the command line counts too, and hides the setting.
    return g_level_of_line ? *g_level_of_line : LSettings::GetInt32("Settings", "NormalizeLevel", 0);
}

void SetNormalizeLevelOfLine(std::optional<int> percent)
{
    g_level_of_line = percent;
}

std::string DescribeFailedConversion(const LAudioCDTrack& track, const BurnErrorCode& error)
{
    return LFormat("Unable to convert %s to MP3\n\n%s", track.path,
        error.message.empty() ? BurnErrorCode::GetCodeMessage(error.code) : error.message);
}

bool HasAllMp3Files(const std::vector<LAudioCDTrack>& tracks)
{
    return std::ranges::all_of(
        tracks, [level = GetNormalizeLevel()](const LAudioCDTrack& track) { return HasMp3File(track, level); });
}

LTaskResult ConvertTracksToMp3(LPerson& person, Compilation& compilation)
{
    std::vector<std::shared_ptr<const Mp3File>> files;
    std::vector<std::string> failed;
    std::vector<size_t> failed_rows;
    const int level = GetNormalizeLevel();
    if (HasAllMp3Files(compilation->tracks))
        return LTaskResult::Done;
    const LTaskResult result =
        person.Watch({.title = "Convert files", .run = [&](LTaskProgress& progress) {
                          std::string lame;
                          if (!LEnsureComponent(progress, "lame", lame))
                              return LTaskResult::Cancelled; // no song could be converted
                          return ConvertSongs(progress, compilation->tracks, level, [&](ConvertedSong& song) {
                              // Failed songs get an entry as well, so that the index in files is
                              // the row in the list. When the third song fails, files has 3
                              // entries and its row is 2.
                              files.push_back(song.track.mp3);
                              if (song.result == LTaskResult::Done)
                                  return LTaskResult::Done;
                              failed.push_back(DescribeFailedConversion(song.track, song.error));
                              failed_rows.push_back(files.size() - 1);
                              // A full disk would fail the songs after this one too, so it ends
                              // the conversion. Other failures concern one song, and the rest go
                              // on.
                              return song.error == kNoHardDriveSpace ? LTaskResult::Failed : LTaskResult::Done;
                          });
                      }});
    if (result == LTaskResult::Failed) { // no song is the worse for a full disk: all of them stay
        person.Ask({.text = failed.back(),
            .caption = "Conversion error",
            .for_script = failed.back(),
            .kind = LQuestion::Kind::Error});
        return LTaskResult::Cancelled;
    }
    if (result != LTaskResult::Done)
        return result;
    for (size_t row = 0; row < files.size(); row++)
        compilation.SetMp3File(row, files[row]);
    if (!AcceptsDiscWithout(person, failed))
        return LTaskResult::Cancelled;
    // From the last row to the first, as each removal moves the rows behind it. With rows 1 and 3,
    // removing 1 first would make the old row 3 row 2.
    for (auto row = failed_rows.rbegin(); row != failed_rows.rend(); ++row)
        compilation.RemoveRow(*row);
    if (!person.IsThere())
        person.TellLeftOut(failed, {});
    return LTaskResult::Done;
}

// False when a folder doesn't answer and nobody waits for it.
static bool ChangeMp3Files(
    LPerson& person, Compilation& compilation, const std::function<void(LTaskProgress&, LAudioCDTrack&)>& change)
{
    // The task works on copies of the tracks and of change, and the compilation is changed only
    // after its answer. A task that nobody waits for any more leaves it as it was.
    const auto changed =
        LFindOrLeave(person, "Looking at the files", [change, tracks = compilation->tracks](LTaskProgress& progress) {
            std::vector<LAudioCDTrack> changed = tracks;
            for (LAudioCDTrack& track : changed)
                change(progress, track);
            return changed;
        });
    if (!changed)
        return false;
    for (size_t row = 0; row < changed->size(); row++)
        if ((*changed)[row].mp3 != compilation->tracks[row].mp3)
            compilation.SetMp3File(row, (*changed)[row].mp3);
    return true;
}

// They lie among the caches, which cleaning programs empty; and songs are edited.
static void ForgetOldFile(LTaskProgress&, LAudioCDTrack& track)
{
    if (!IsMp3FileUpToDate(track))
        track.mp3 = nullptr;
}

static BurnErrorCode GiveFilesTheirTitles(LPerson& person, Compilation& compilation)
{
    // Shared with the task, which may go on after the person has left. After the first error the
    // other tracks pass unchanged, but those done before it keep their new files.
    const auto error = std::make_shared<BurnErrorCode>(kNoErrors);
    const bool is_done = ChangeMp3Files(person, compilation, [error](LTaskProgress& progress, LAudioCDTrack& track) {
        if (*error == kNoErrors)
            GiveMp3FileItsTitles(progress, track, *error);
    });
    return is_done ? *error : kCanceled;
}

static BurnErrorCode ConvertToLevel(LPerson& person, Compilation& compilation)
{
    const int level = GetNormalizeLevel();
    if (HasAllMp3Files(compilation->tracks))
        return kNoErrors;
    // Counts the songs done. They come in list order and the first failure ends the conversion, so
    // row is then that of the failed song: after two good ones it is 2. The error stays kCanceled
    // when no song has failed, which is the answer for a cancelled conversion.
    size_t row = 0;
    BurnErrorCode error = kCanceled;
    const LTaskResult result =
        person.Watch({.title = level ? LFormat("Normalizing Audio to %d%%", level) : "Convert files",
            .run = [&](LTaskProgress& progress) {
                return ConvertSongs(progress, compilation->tracks, level, [&](ConvertedSong& song) {
                    if (song.result == LTaskResult::Done)
                        compilation.SetMp3File(row++, song.track.mp3);
                    else
                        error = song.error;
                    return song.result;
                });
            }});
    if (result == LTaskResult::Done)
        return kNoErrors;
    if (error == kAudioConversion)
        error = BurnErrorCode(kAudioConversion,
            LFormat(level ? "Unable to encode %s after normalization. %s" : "Unable to convert %s to MP3. %s",
                compilation->tracks[row].path, error.message));
    return error;
}

BurnErrorCode BringMp3FilesToLevel(LPerson& person, Compilation& compilation)
{
    if (compilation->disk_type == kAudioCd)
        return kNoErrors;
    // Outdated files have to go first, or ConvertToLevel could take them for ready. Titles come
    // last, so that newly made files get them too.
    if (!ChangeMp3Files(person, compilation, ForgetOldFile))
        return kCanceled;
    const BurnErrorCode converted = ConvertToLevel(person, compilation);
    return converted == kNoErrors ? GiveFilesTheirTitles(person, compilation) : converted;
}

// Songs of one album often differ only behind the end of what the disc can hold of their names. Players that don't know
// Joliet go by the first characters, and most make no difference between "abba" and "ABBA".
static bool AreInOrderOnDisc(const std::string& name, const std::string& next)
{
    const auto beginning = [](const std::string& whole) {
        constexpr size_t kIsoTitle = 27;
        return JolietName(LUTF8ToUTF16(whole), false, 0).substr(0, kIsoTitle);
    };
    const std::u16string first = beginning(name), second = beginning(next);
    // Both have to be strictly ascending, so equal beginnings are not in order. "B" comes before
    // "a" by character codes but after it in small letters, so this pair is not in order either.
    return first < second && InSmallLetters(first) < InSmallLetters(second);
}

bool CollectMp3Files(LPerson& person, const std::vector<LAudioCDTrack>& tracks, LFileSystemNode& folder)
{
    std::vector<std::string> names, paths;
    for (const LAudioCDTrack& track : tracks) {
        paths.push_back(PathOfMp3(track));
        std::string& name = names.emplace_back(LMakeValidFileName(track.name));
        if (LStrToLower(LGetFileExtension(name)) != ".mp3")
            name += ".mp3";
    }
    bool in_order = true;
    // The paths have to ascend as well. A single pair out of order is enough to number all songs.
    for (size_t row = 1; row < names.size(); row++)
        in_order &= tracks[row - 1].path < tracks[row].path && AreInOrderOnDisc(names[row - 1], names[row]);
    const std::vector<FileToAdd> files = ExamineFiles(person, paths);
    // Below, files[row] is taken for tracks[row], so a shorter answer ends here, before anything
    // is in the folder.
    if (files.size() < tracks.size())
        return false;
    // As many digits as the last number has, but at least two: the first of 12 songs becomes
    // "MP301-Intro.mp3", of 120 songs "MP3001-Intro.mp3".
    const size_t digits = std::max<size_t>(2, std::to_string(names.size()).size());
    for (size_t row = 0; row < names.size(); row++) {
        const std::string number = std::to_string(row + 1);
        if (!in_order)
            names[row] = "MP3" + std::string(digits - number.size(), '0') + number + "-" + names[row];
        const FileToAdd& file = files[row];
        LFileSystemNode* const song =
            folder.AddChild(std::make_unique<LFileSystemNode>(file.path, false, file.size, file.time));
        song->Rename(names[row]);
        // Only a song that goes on the disc as it is keeps its listed value; a file made of it
        // does not get it.
        if (file.path == tracks[row].path)
            song->SetListed(tracks[row].listed);
    }
    return true;
}

BurnErrorCode MakeMp3Files(LPerson& person, Compilation& compilation, LFileSystemNode& folder)
{
    if (!folder.GetChildren().empty())
        return kNoErrors;
    const BurnErrorCode result = BringMp3FilesToLevel(person, compilation);
    // The files are collected only after a conversion without errors. When that is given up, the
    // answer is kCanceled.
    return result != kNoErrors || CollectMp3Files(person, compilation->tracks, folder) ? result : kCanceled;
}
