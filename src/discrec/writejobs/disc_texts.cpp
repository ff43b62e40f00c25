#include "discrec/writejobs/disc_texts.h"

#include "foundation/texts/encodings.h"
#include "foundation/texts/text_utilities.h"
#include "platform/base/accents.h"
#include "platform/optical/cd_text.h"

#include <algorithm>

// As the person reads it: files tell their texts, and folders their names, in any encoding.
static std::string Readable(const std::string& text)
{
    return LUTF16ToUTF8(platform::joinAccents(LUTF8ToUTF16(LAnyToUTF8(text))));
}

// Players would show a row of question marks in place of "Track 1": what keeps no letter is left out.
static std::string ToDiscText(const std::string& text)
{
    const std::string wanted = Readable(text), written = LUTF8ToNearestLatin1(wanted);
    const bool has_letters = std::ranges::any_of(
        written, [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || uint8_t(c) >= 0xC0; });
    return has_letters || LLatin1ToUTF8(written) == wanted ? written : "";
}

// A disc has one genre: that of its tracks, when they agree.
static std::string GenreOf(const std::vector<LAudioCDTrack>& tracks)
{
    const bool is_one = std::ranges::all_of(
        tracks, [&tracks](const LAudioCDTrack& track) { return track.genre == tracks.front().genre; });
    return is_one && !tracks.empty() ? ToDiscText(tracks.front().genre) : std::string();
}

std::vector<std::string> FindTextsWithoutLatin(const AudioCdBurnJob& job)
{
    std::vector<std::string> found;
    const auto look = [&found](const std::string& text) {
        constexpr ptrdiff_t kFew = 2; // a quotation mark or a picture, which nobody misses
        const std::string written = ToDiscText(text);
        const bool is_cut = std::ranges::count(written, '?') - std::ranges::count(text, '?') > kFew;
        if (!text.empty() && (written.empty() || is_cut) && std::ranges::find(found, text) == found.end())
            found.push_back(text);
    };
    look(job.album_title);
    look(job.album_artist);
    for (const LAudioCDTrack& track : job.tracks) {
        look(track.title);
        look(track.artist);
    }
    return found;
}

std::vector<uint8_t> MakeDiscTexts(const AudioCdBurnJob& job, std::vector<BurnErrorEntry>& remarks)
{
    platform::CdTexts texts{.genre = GenreOf(job.tracks), .entries = {}};
    const auto add = [&texts](const std::string& title, const std::string& artist) {
        texts.entries.push_back({ToDiscText(title), ToDiscText(artist)});
    };
    add(job.album_title, job.album_artist);
    for (const LAudioCDTrack& track : job.tracks)
        add(track.title, track.artist);
    std::vector<uint8_t> packs = makeCdTextPacks(texts);

    const auto compare = [&remarks](const std::string& wanted, const std::string& written) {
        constexpr size_t kLongest = 200; // some files have a whole book there
        const std::string text = LLatin1ToUTF8(written), shown = LEllipsizeMiddle(wanted, kLongest);
        const std::string remark =
            text.empty() ? LFormat("Players don't show \"%s\", because CD-Text has only Latin letters.", shown)
                         : LFormat("\"%s\" is called \"%s\" on the disc, as CD-Text allows.", shown,
                               LEllipsizeMiddle(text, kLongest));
        if (text != wanted && std::ranges::find(remarks, remark, &BurnErrorEntry::message) == remarks.end())
            remarks.push_back({kNameChanged, remark, {}});
    };
    for (size_t i = 0; i < texts.entries.size(); i++) {
        const platform::CdTexts::Entry& entry = texts.entries[i];
        compare(Readable(i ? job.tracks[i - 1].title : job.album_title), entry.title);
        compare(Readable(i ? job.tracks[i - 1].artist : job.album_artist), entry.artist);
    }
    return packs;
}
