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
    int64_t start; // in the track, in samples
    std::string path;
};

class Import {
public:
    Import(std::string folder, LTaskProgress& progress) : m_folder(std::move(folder)), m_progress(progress) {}

    LSoundSource Run(const LXmlNode& project);
    int PieceCount() const { return m_pieces; }
    int MissingPieces() const { return m_missing; }

private:
    std::vector<Piece> FindPieces(const LXmlNode& track, int32_t sample_rate) const;
    std::string PathOf(const std::string& name) const;
    LSoundSource ReadTrack(const LXmlNode& track);
    bool ReadPiece(const Piece& piece, LSoundClipList& clips);

    const std::string m_folder;
    LTaskProgress& m_progress;
    int m_pieces = 0;
    int m_missing = 0;
};

// The sum of all tracks.
LSoundSource Import::Run(const LXmlNode& project)
{
    LSoundSource mix;
    for (LXmlChildIterator track(project, "wavetrack"); track; ++track) {
        const LSoundSource sound = ReadTrack(*track);
        if (m_progress.IsCancelled())
            return {};
        if (mix->GetError() != kSoundHealthy)
            mix = sound;
        else if (sound->GetError() == kSoundHealthy)
            mix = LConvertSoundFormat(
                LSoundSource(std::make_shared<LStereoJoinSource>(mix, sound)), mix->GetSampleRate(), 1);
    }
    return mix;
}

LSoundSource Import::ReadTrack(const LXmlNode& track)
{
    LSoundClipList clips(int32_t(LStringToInt64(track.GetAttribute("rate", "44100"))), 1);
    for (const Piece& piece : FindPieces(track, clips.sample_rate)) {
        if (m_progress.IsCancelled())
            return {};
        ++m_pieces;
        if (!ReadPiece(piece, clips))
            ++m_missing;
    }
    return LMakeClipSource(clips);
}

std::vector<Piece> Import::FindPieces(const LXmlNode& track, int32_t sample_rate) const
{
    std::vector<Piece> pieces;
    for (LXmlChildIterator clip(track, "waveclip"); clip; ++clip) {
        const double offset = LStringToDouble(clip->GetAttribute("offset", "0")) * sample_rate;
        for (LXmlChildIterator sequence(*clip, "sequence"); sequence; ++sequence) {
            for (LXmlChildIterator block(*sequence, "waveblock"); block; ++block) {
                constexpr double kLast = 1e12; // a year
                const double start = std::round(offset) + LStringToDouble(block->GetAttribute("start", "0"));
                const bool is_possible = start >= 0 && start < kLast;
                for (const LXmlNode* file = block->FirstChild(); file; file = file->NextSibling()) {
                    const bool is_readable = is_possible && file->Name() == "simpleblockfile"; // others name songs
                    if (!file->Name().empty() && file->Name() != "silentblockfile")
                        pieces.push_back({is_possible ? int64_t(start) : 0,
                            is_readable ? PathOf(file->GetAttribute("filename")) : std::string()});
                }
            }
        }
    }
    std::ranges::stable_sort(pieces, {}, &Piece::start);
    return pieces;
}

// "e0a0b123.au" lies in "e0a/d0b". Empty for other names: they come from a stranger.
std::string Import::PathOf(const std::string& name) const
{
    unsigned first, second;
    if (sscanf(name.c_str(), "e%2x%2x", &first, &second) != 2 || name.find('/') != std::string::npos)
        return "";
    return LMakePath(m_folder, LFormat("e%02x/d%02x/%s", first, second, name));
}

bool Import::ReadPiece(const Piece& piece, LSoundClipList& clips)
{
    LSoundSource sound = piece.path.empty() ? LSoundSource() : LOpenAuSource(piece.path);
    if (sound->GetError() != kSoundHealthy)
        return false;
    sound = LConvertSoundFormat(sound, sound->GetSampleRate(), 1);
    LSoundClip clip;
    LSubTaskProgress progress(m_progress, 0, 1);
    if (RenderSourceAsClip(progress, sound, clip) != LTaskResult::Done)
        return false;
    clips.Insert(piece.start, {clip});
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
    const std::string name = project ? project->GetAttribute("projname") : "";
    if (!project || name.find('/') != std::string::npos)
        return LSoundSource(kSoundCorrupt);

    progress.SetIndeterminate();
    Import import(LMakePath(LGetFolderFromPath(path), name), progress);
    const LSoundSource mix = import.Run(*project);
    progress.SetDeterminate();
    if (mix->GetError() != kSoundHealthy)
        return LSoundSource(kSoundMissing);
    if (import.MissingPieces() > 0)
        progress.ShowErrorF(
            "%d of %d pieces of sound in the project \"%s\" can't be read. There is silence in their place.",
            import.MissingPieces(), import.PieceCount(), path);
    return mix;
}
