/*
 * Finds a reader for a sound file, and words for the person when none can open it.
 * LOpenAudioFileSource lets OpenWithAnyReader try the reader that kReaders has for the extension,
 * then FFmpeg; HasSound decides after each whether the source counts as opened. If both refuse,
 * the error that tells more is kept in the source, and Reason turns it into text. A file that
 * opens but has lost a part gives LTaskResult::Done together with a warning.
 */
#include "audioformats/open_audio_file.h"

#include "audioformats/aiff_reader.h"
#include "audioformats/au_reader.h"
#include "audioformats/audacity_project.h"
#include "audioformats/audio_cache.h"
#include "audioformats/dart_source.h"
#include "audioformats/dct_source.h"
#include "audioformats/ds2_source.h"
#include "audioformats/flac_source.h"
#include "audioformats/gsm_source.h"
#include "audioformats/moh_source.h"
#include "audioformats/mp3_source.h"
#include "audioformats/raw_audio.h"
#include "audioformats/shorten_file.h"
#include "audioformats/voc_source.h"
#include "audioformats/wave_reader.h"
#include "foundation/files/file.h"
#include "foundation/files/paths.h"
#include "foundation/system/components.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/threads/listening_progress.h"
#include "sound/ext_audio_file_source.h"
#include "sound/midi/midi_source.h"
#include "sound/missing_end.h"

#include <algorithm>
#include <filesystem>
#include <map>

// Of most such files only the person can tell the format; what was told last is stored. On Sun and NeXT computers AU
// files had the same names.
static LSoundSource OpenRaw(const std::string& path, LTaskProgress&)
{
    // A ".vox" file gets the format stored for such files, a ".raw" or ".snd" file the other one.
    // The section is empty when the content is that of an AU file.
    const std::string_view section = LFindRawAudioSection(path);
    return section.empty() ? LOpenAuSource(path) : LOpenRawAudioFile(path, LLoadRawAudioFormat(section));
}

static LSoundSource OpenMP3(const std::string& path, LTaskProgress&)
{
    // The first try doesn't count all frames and is enough when the length is exact. Otherwise the
    // file is opened a second time and counted through, which takes longer.
    auto source = std::make_shared<LMP3FileSource>(path, false);
    if (!source->IsLengthExact()) // which a disc needs
        source = std::make_shared<LMP3FileSource>(path, true);
    return source->ChangesFormat() ? LSoundSource() : LSoundSource(source); // FFmpeg converts what follows
}

// Gives openers that know no progress the signature that the table wants. As the opener is a
// template argument, each use is a plain function pointer.
template<LSoundSource (*open)(const std::string& path)>
static LSoundSource Open(const std::string& path, LTaskProgress&)
{
    return open(path);
}

// What we read ourselves, by extension in small letters. A file that its reader refuses goes on to FFmpeg. Threads may
// outlive main.
using Readers = std::map<std::string_view, LSoundSource (*)(const std::string& path, LTaskProgress& progress)>;
// The keys have their dot and small letters, because OpenWithOwnReader looks for them so: "A.WAV"
// is found as ".wav". They are views, so a new key has to be a literal or live as long as the
// table.
static const Readers& kReaders = *new Readers{
    {".aif", Open<LOpenAiffSource>},
    {".aifc", Open<LOpenAiffSource>},
    {".aiff", Open<LOpenAiffSource>},
    {".au", Open<LOpenAuSource>},
    {".aud", Open<LOpenAudioCacheFile>},
    {".aup", LImportAudacityProject},
    {".mid", LOpenMidiFileSource},
    {".midi", LOpenMidiFileSource},
    {".smf", LOpenMidiFileSource},
    {".dart", LOpenDartSource},
    {".dct", LOpenDctSource},
    {".ds2", Open<LOpenDs2Source>},
    {".flac", Open<LOpenFlacSource>},
    {".gsm", Open<LOpenGsmSource>},
    {".moh", Open<LOpenMohSource>},
    {".mp3", OpenMP3},
    {".wav", Open<LOpenWaveFile>},
    {".raw", OpenRaw},
    {".shn", LOpenShortenFile},
    {".snd", OpenRaw},
    {".voc", Open<LOpenVocSource>},
    {".vox", OpenRaw},
};

static LSoundSource OpenWithOwnReader(const std::string& path, LTaskProgress& progress)
{
    const auto reader = kReaders.find(LStrToLower(LGetFileExtension(path)));
    return reader != kReaders.end() ? reader->second(path, progress) : LSoundSource();
}

// A healthy source without sound would be burned as silence.
static bool HasSound(LSoundSource& source)
{
    // This changes the caller's source: afterwards it holds kSoundMissing, which Reason words as
    // no sound being in the file.
    if (source->GetError() == kSoundHealthy && source->GetLength() <= 0)
        source = LSoundSource(kSoundMissing);
    return source->GetError() == kSoundHealthy;
}

// A song seems damaged, too, when its share or memory stick fails.
static bool CanBeRead(const std::string& path)
{
    LFile file = LOpenToRead(path);
    file.ReadAt(0, 1);
    // The last byte as well, since a medium can fail behind a good start. With 1000 bytes these
    // are places 0 and 999; for an empty file max turns -1 into 0.
    file.ReadAt(std::max<int64_t>(0, file.Size() - 1), 1);
    return file.Error() == 0;
}

static LTaskResult OpenWithAnyReader(LSoundSource& source, const std::string& path, LListeningProgress& listening,
    const std::optional<LRawAudioFormat>& raw_format)
{
    // A format that is passed in goes before the extension, whatever the file is called.
    source = raw_format ? LOpenRawAudioFile(path, *raw_format) : OpenWithOwnReader(path, listening);
    // Asked before the source is judged, so that stopping isn't reported as a broken file.
    if (listening.IsCancelled())
        return LTaskResult::Cancelled;
    if (HasSound(source))
        return LTaskResult::Done;

    // Kept because FFmpeg's source takes its place. HasSound may already have made it
    // kSoundMissing.
    const LSoundSource refused = source;
    source = LOpenExtAudioFileSource(path, listening);
    if (listening.IsCancelled())
        return LTaskResult::Cancelled;
    if (HasSound(source)) {
        // What was noted on the way no longer matters once the file is open; left here, it would
        // be shown as an error.
        listening.reason.clear();
        return LTaskResult::Done;
    }
    // kSoundFailed tells nothing in particular, so then FFmpeg's error stays. Any other error of
    // the first reader wins, for example kSoundMissing for a file without samples, unless the file
    // can't be read at either end.
    if (refused->GetError() != kSoundFailed)
        // The reader of this format knows better what is wrong.
        source = CanBeRead(path) ? refused : LSoundSource(kSoundUnreadable);
    return LTaskResult::Failed;
}

static std::string DescribeMissingEnd(const LSoundSource& source, const std::string& path)
{
    // With 441000 frames there and 882000 missing at 44100 a second, the text speaks of the first
    // 10 seconds of 30.
    const LSoundTime there = source->GetLength(), whole = there + source->GetMissing();
    const auto time = [&source](LSoundTime frames) {
        return LFormatTimeHMSRounded(LSamplesToMs(frames, source->GetSampleRate()));
    };
    return LFormat(
        "The file \"%s\" isn't complete. Only the first %s of %s are there.", path, time(there), time(whole));
}

LTaskResult LOpenAudioFileSource(LSoundSource& source, const std::string& path, LTaskProgress& progress, bool quiet,
    const std::optional<LRawAudioFormat>& raw_format)
{
    LListeningProgress listening(progress);
    const LTaskResult result = OpenWithAnyReader(source, path, listening, raw_format);
    // Only one warning is given, the most exact one first: a known missing length, then gaps, then
    // an end inside a packet. The result stays Done, so the caller can use the source.
    if (result == LTaskResult::Done && source->GetMissing() > 0)
        listening.reason = DescribeMissingEnd(source, path);
    else if (result == LTaskResult::Done && source->HasGaps())
        listening.reason = LFormat("The file \"%s\" isn't complete. A part of it is damaged.", path);
    else if (result == LTaskResult::Done && LEndsInPacket(path))
        listening.reason = LFormat("The file \"%s\" isn't complete. Its end is missing.", path);
    // A reason that was noted while opening goes before the general text made from the error code.
    if (result == LTaskResult::Failed && listening.reason.empty())
        listening.reason = LDescribeAudioOpenError(source, path);
    if (!quiet && !listening.reason.empty() && result != LTaskResult::Cancelled)
        progress.ShowError(listening.reason);
    return result;
}

static bool IsMidi(const std::string& extension)
{
    // Compares function pointers, so MIDI extensions must stand in the table with
    // LOpenMidiFileSource itself; behind a wrapper they would get the texts for FFmpeg.
    const auto reader = kReaders.find(extension);
    return reader != kReaders.end() && reader->second == LOpenMidiFileSource;
}

static std::string Reason(uint8_t error, const std::string& path)
{
    // With an error code file_size doesn't throw. When it fails it returns the largest number,
    // which isn't taken for an empty file.
    std::error_code unknown;
    std::string component, packages;
    // The order matters from here on: the first match is told. Each text follows the closing quote
    // of the file name directly and so brings its own space or full stop.
    if (error == kSoundUnreadable)
        return ". Check it exists and you have read access.";
    if (error == kSoundNoMemory)
        return " because there is too little memory.";
    if (std::filesystem::file_size(path, unknown) == 0)
        return " because it is empty.";
    if (error == kSoundEncrypted)
        return " because it is encrypted.";
    if (error == kSoundMissing)
        return " because there is no sound in it.";
    const std::string extension = LStrToLower(LGetFileExtension(path));
    // Asked before the codec errors, since without these programs the advice to install them helps
    // more than the code does.
    if (!LGetComponentPath(IsMidi(extension) ? "fluidsynth" : "ffmpeg", component, &packages))
        return ". That needs the packages \"" + packages + "\", which are not installed.";
    // Both cases return, so what follows is about other files only. For MIDI, kSoundNoCodec means
    // that the sound font is missing.
    if (IsMidi(extension))
        return error == kSoundNoCodec
                   ? " because there is no sound font. The package \"timgm6mb-soundfont\" brings one."
                   : ": unable to decode MIDI file.";
    if (error == kSoundNoCodec && extension == ".wav")
        return " because the required codec (\"" + LWaveFormatName(path) + "\") is not installed.";
    if (error == kSoundNoCodec)
        return " because there is no decoder for it.";
    if (LIsFilmCut(path)) // or a song's, whose index would be at its end
        return " because a part of it is missing.";
    // Stands before kSoundCorrupt, so that a corrupt MP3 file gets this text, too.
    if (extension == ".mp3")
        return ". It is possibly either corrupt or not a true layer-3 MPEG file.";
    if (error == kSoundCorrupt)
        return " because it is corrupt.";
    return ". It is possible the file format is not supported by Orvelle.";
}

std::string LDescribeAudioOpenError(const LSoundSource& failed, const std::string& path)
{
    return "Cannot open the file \"" + path + "\"" + Reason(failed->GetError(), path);
}
