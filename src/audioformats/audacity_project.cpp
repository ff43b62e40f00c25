/*
 * Mixes an Audacity project down to one sound, mono or stereo. Import::Run goes through the tracks
 * of the project's XML; ReadTrack makes a list of clips from the pieces that FindPieces gathers,
 * and AddTo mixes it into the left side, the right or both. A piece that can't be read leaves
 * silence of its stated length and is counted, so that LImportAudacityProject can report the
 * number at the end. Cancelling is noticed between pieces and after each track.
 */
#include "audioformats/audacity_project.h"

#include "audioformats/au_reader.h"
#include "audioformats/sound_clips.h"
#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"
#include "foundation/xml/xml_node.h"
#include "sound/convert_format.h"
#include "sound/stereo_join.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

// Audacity keeps its sound in pieces of some seconds.
struct Piece {
    int64_t start = 0; // in the track, in samples
    int64_t length = 0;
    bool is_silence = false; // which has no file
    std::string path = {};
};

class Import {
public:
    Import(std::string folder, LTaskProgress& progress) : m_folder(std::move(folder)), m_progress(progress) {}

    LSoundSource Run(const LXmlNode& project);
    int PieceCount() const { return m_pieces; }
    int MissingPieces() const { return m_missing; }

private:
    std::vector<Piece> FindPieces(const LXmlNode& track, int32_t sample_rate) const;
    Piece MakePiece(const LXmlNode& file, double start) const;
    std::string PathOf(const std::string& name) const;
    LSoundClipList ReadTrack(const LXmlNode& track);
    bool ReadPiece(const Piece& piece, LSoundClip& clip);

    const std::string m_folder;
    LTaskProgress& m_progress;
    // Only pieces that aren't silence are counted; m_missing is the part of them that couldn't be
    // read.
    int m_pieces = 0;
    int m_missing = 0;
};

// A mix without usable sound, as at the start, is simply replaced. Otherwise the track is joined
// to it as a second channel and both are turned into one, at the rate of the mix. A track with an
// error leaves a good mix alone.
void AddTo(LSoundSource& mix, const LSoundClipList& track)
{
    const LSoundSource sound = LMakeClipSource(track);
    if (mix->GetError() != kSoundHealthy)
        mix = sound;
    else if (sound->GetError() == kSoundHealthy)
        mix =
            LConvertSoundFormat(LSoundSource(std::make_shared<LStereoJoinSource>(mix, sound)), mix->GetSampleRate(), 1);
}

// The sum of all tracks that are heard. Two tracks make a stereo recording; others are in the middle.
LSoundSource Import::Run(const LXmlNode& project)
{
    LSoundSource left, right;
    bool is_stereo = false;
    for (LXmlChildIterator track(project, "wavetrack"); track; ++track) {
        if (track->GetAttribute("mute", "0") == "1")
            continue;
        const LSoundClipList clips = ReadTrack(*track);
        // ReadTrack stops early when cancelled, so its clips may be incomplete and mustn't be
        // mixed.
        if (m_progress.IsCancelled())
            return {};
        const std::string channel = track->GetAttribute("channel", "2");
        is_stereo = is_stereo || channel == "0" || channel == "1";
        // Channel "0" goes to the left only and "1" to the right only; any other value goes to
        // both.
        if (channel != "1")
            AddTo(left, clips);
        if (channel != "0")
            AddTo(right, clips);
    }
    // Also true when both are zero, as for a project with nothing but silence.
    if (m_pieces == m_missing)
        return LSoundSource(kSoundMissing);
    // If no track was on one side, both sides got the same tracks, so the left one is the whole
    // mix.
    return is_stereo ? LSoundSource(std::make_shared<LStereoJoinSource>(left, right)) : left;
}

LSoundClipList Import::ReadTrack(const LXmlNode& track)
{
    LSoundClipList clips(int32_t(LStringToInt64(track.GetAttribute("rate", "44100"))), 1);
    for (const Piece& piece : FindPieces(track, clips.sample_rate)) {
        if (m_progress.IsCancelled())
            break;
        // Begins as silence as long as the piece. ReadPiece replaces it on success and doesn't
        // touch it on failure, so a missing piece still fills its time.
        LSoundClip clip{.length = piece.length};
        if (!piece.is_silence) {
            ++m_pieces;
            if (!ReadPiece(piece, clip))
                ++m_missing;
        }
        if (clip.length > 0)
            clips.Insert(piece.start, {clip});
    }
    return clips;
}

// Other files than its own are named by songs that were never copied into the project: those aren't read.
Piece Import::MakePiece(const LXmlNode& file, double start) const
{
    constexpr int64_t kLast = 1'000'000'000'000, kLongest = 1 << 24;
    if (start < 0 || start >= double(kLast))
        return {};
    const int64_t length = LStringToInt64(file.GetAttribute("len", file.GetAttribute("aliaslen", "0")));
    return {.start = int64_t(start),
        .length = length > 0 && length <= kLongest ? length : 0,
        .is_silence = file.Name() == "silentblockfile",
        .path = file.Name() == "simpleblockfile" ? PathOf(file.GetAttribute("filename")) : std::string()};
}

// A clip's offset is in seconds, a block's start in samples within the clip. At 44100, an offset
// of 1.5 and a start of 1000 give 66150 + 1000 = 67150.
std::vector<Piece> Import::FindPieces(const LXmlNode& track, int32_t sample_rate) const
{
    std::vector<Piece> pieces;
    for (LXmlChildIterator clip(track, "waveclip"); clip; ++clip) {
        const double offset = LStringToDouble(clip->GetAttribute("offset", "0")) * sample_rate;
        for (LXmlChildIterator sequence(*clip, "sequence"); sequence; ++sequence) {
            for (LXmlChildIterator block(*sequence, "waveblock"); block; ++block) {
                const double start = LStringToDouble(block->GetAttribute("start", "0"));
                for (const LXmlNode* file = block->FirstChild(); file; file = file->NextSibling())
                    if (!file->Name().empty())
                        pieces.push_back(MakePiece(*file, std::round(offset) + start));
            }
        }
    }
    // Stable, so pieces with the same start keep the order of the document.
    std::ranges::stable_sort(pieces, {}, &Piece::start);
    return pieces;
}

// "e0a0b123.au" lies in "e0a/d0b". Empty for other names: they come from a stranger.
std::string Import::PathOf(const std::string& name) const
{
    unsigned first, second;
    // Both folders come from the four hexadecimal digits after the "e". A slash is refused because
    // the name goes into the path as it is and must stay inside the project's folder.
    if (sscanf(name.c_str(), "e%2x%2x", &first, &second) != 2 || name.find('/') != std::string::npos)
        return "";
    return LMakePath(m_folder, LFormat("e%02x/d%02x/%s", first, second, name));
}

bool Import::ReadPiece(const Piece& piece, LSoundClip& clip)
{
    // Without a path the source stays empty, which is an error like that of an unreadable file.
    LSoundSource sound = piece.path.empty() ? LSoundSource() : LOpenAuSource(piece.path);
    if (sound->GetError() != kSoundHealthy)
        return false;
    sound = LConvertSoundFormat(sound, sound->GetSampleRate(), 1);
    LSoundClip rendered;
    LSubTaskProgress progress(m_progress, 0, 1);
    if (RenderSourceAsClip(progress, sound, rendered) != LTaskResult::Done)
        return false;
    clip = rendered;
    return true;
}

} // namespace

LSoundSource LImportAudacityProject(const std::string& path, LTaskProgress& progress)
{
    LXmlNode document;
    std::string error;
    LNullTaskProgress unseen;
    document.LoadFile(unseen, path, error);
    const LXmlNode* const project = document.FindChild("project");
    // The pieces lie in a folder of this name next to the project file, so a slash in it would
    // lead elsewhere.
    const std::string name = project ? project->GetAttribute("projname") : "";
    if (!project || name.find('/') != std::string::npos)
        return LSoundSource(kSoundCorrupt);

    progress.SetIndeterminate();
    Import import(LMakePath(LGetFolderFromPath(path), name), progress);
    const LSoundSource mix = import.Run(*project);
    progress.SetDeterminate();
    // A cancelled import ends here too, since Run then returns an empty source.
    if (mix->GetError() != kSoundHealthy)
        return LSoundSource(kSoundMissing);
    if (import.MissingPieces() > 0)
        progress.ShowErrorF(
            "%d of %d pieces of sound in the project \"%s\" can't be read. There is silence in their place.",
            import.MissingPieces(), import.PieceCount(), path);
    return mix;
}
