#include "discrec/writejobs/disc_texts.h"

#include "foundation/texts/encodings.h"
#include "platform/optical/cd_text.h"

#include <algorithm>

// A disc has one genre: that of its tracks, when they agree.
static std::string GenreOf(const std::vector<LAudioCDTrack>& tracks)
{
    const bool is_one = std::ranges::all_of(
        tracks, [&tracks](const LAudioCDTrack& track) { return track.genre == tracks.front().genre; });
    return is_one && !tracks.empty() ? LUTF8ToNearestLatin1(tracks.front().genre) : std::string();
}

std::vector<uint8_t> MakeDiscTexts(const AudioCdBurnJob& job, std::vector<BurnErrorEntry>& remarks)
{
    platform::CdTexts texts{.genre = GenreOf(job.tracks), .entries = {}};
    const auto add = [&texts](const std::string& title, const std::string& artist) {
        texts.entries.push_back({LUTF8ToNearestLatin1(title), LUTF8ToNearestLatin1(artist)});
    };
    add(job.album_title, job.album_artist);
    for (const LAudioCDTrack& track : job.tracks)
        add(track.title, track.artist);
    std::vector<uint8_t> packs = makeCdTextPacks(texts);

    const auto compare = [&remarks](const std::string& wanted, const std::string& written) {
        const std::string text = LLatin1ToUTF8(written);
        const std::string remark = LFormat("\"%s\" is called \"%s\" on the disc, as CD-Text allows.", wanted, text);
        if (text != wanted && std::ranges::find(remarks, remark, &BurnErrorEntry::message) == remarks.end())
            remarks.push_back({kNameChanged, remark, {}});
    };
    for (size_t i = 0; i < texts.entries.size(); i++) {
        const platform::CdTexts::Entry& entry = texts.entries[i];
        compare(i ? job.tracks[i - 1].title : job.album_title, entry.title);
        compare(i ? job.tracks[i - 1].artist : job.album_artist, entry.artist);
    }
    return packs;
}
